import { renameSync } from 'node:fs';

const HELD = ['EPERM', 'EACCES', 'EBUSY'];
const PATIENCE_MS = 1000;
const PAUSE_MS = 20;

/** Puts a file in another's place. On Windows a virus scanner or a reader may hold the old one for a moment. */
export function replaceFile(from: string, to: string): void {
  for (const deadline = Date.now() + PATIENCE_MS; ; ) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      const held = process.platform === 'win32' && HELD.includes((error as NodeJS.ErrnoException).code ?? '');
      if (!held || Date.now() > deadline) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
  }
}
