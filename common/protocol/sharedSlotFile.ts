import { createHash } from 'node:crypto';
import { join } from 'node:path';

/** The file of a text that the user's programs share, in the engine service's own folder. It outlives the service. */
export function sharedSlotFile(engineHome: string, name: string): string {
  return join(engineHome, 'shared', `${createHash('sha256').update(name).digest('hex')}.json`);
}
