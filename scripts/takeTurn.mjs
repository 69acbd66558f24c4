// Lets one process at a time install or build, as when the modeller is started twice at once.
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';

const LOOK_MS = 100;
/** A turn that takes longer was left by a process that ended badly, whose id another program has now. */
const LONGEST_MS = 10 * 60_000;

/** Waits until no other process holds the file, then holds it. Call what it gives back to let go. */
export function takeTurn(file) {
  for (;;) {
    try {
      writeFileSync(file, String(process.pid), { flag: 'wx' });
      return () => rmSync(file, { force: true });
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
    }
    if (isHeld(file)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, LOOK_MS);
    else rmSync(file, { force: true });
  }
}

function isHeld(file) {
  try {
    const age = Date.now() - statSync(file).mtimeMs;
    const holder = Number(readFileSync(file, 'utf8'));
    // Its holder has yet to write into it.
    if (!holder) return age < 1000;
    process.kill(holder, 0);
    return age < LONGEST_MS;
  } catch (error) {
    return error.code === 'EPERM';
  }
}
