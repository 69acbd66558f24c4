import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

/**
 * Gives back the memory of what this worker no longer needs. The runtime does so only when more is asked for, which
 * a worker at rest never does. What it keeps for the next calculation stays.
 */
export function collectGarbage() {
  // The function is found only in contexts made after the flag was set.
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
  return {};
}
