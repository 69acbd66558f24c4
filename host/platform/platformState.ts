import { readFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileWhole } from '../files/writeFileWhole';
import { appPaths } from './appPaths';

/** What the platform remembers from run to run. */
interface PlatformState {
  /** Where a browser finds the page, so that its storage stays with it. */
  port?: number;
  /** The folder of the last file chosen. */
  folder?: string;
}

const stateFile = () => join(appPaths().userData, 'platform-state.json');

export function readPlatformState(): PlatformState {
  try {
    return JSON.parse(readFileSync(stateFile(), 'utf8')) ?? {};
  } catch {
    return {};
  }
}

/** A state that cannot be kept stops nothing. */
export async function keepPlatformState(change: PlatformState) {
  try {
    await mkdir(appPaths().userData, { recursive: true });
    await writeFileWhole(stateFile(), JSON.stringify({ ...readPlatformState(), ...change }));
  } catch {}
}
