import { readFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileWhole } from '../files/writeFileWhole';
import { appPaths } from './appPaths';

/** What the platform remembers from run to run. */
interface PlatformState {
  /** Where the page is served when it is free, so that the browser's storage and cache stay with it. */
  port?: number;
  /** The folder of the last file chosen. */
  folder?: string;
  /** The look of the last window, for the next until its page has its say. */
  theme?: 'light' | 'dark';
  /** The main window as it was last left. */
  window?: { width: number; height: number; maximized: boolean };
}

const stateFile = () => join(appPaths().userData, 'platform-state.json');

export function readPlatformState(): PlatformState {
  try {
    return JSON.parse(readFileSync(stateFile(), 'utf8')) ?? {};
  } catch {
    return {};
  }
}

let written: Promise<void> = Promise.resolve();

/** One change after the other, or one would be lost. A state that cannot be kept stops nothing. */
export function keepPlatformState(change: PlatformState) {
  written = written
    .then(async () => {
      await mkdir(appPaths().userData, { recursive: true });
      await writeFileWhole(stateFile(), JSON.stringify({ ...readPlatformState(), ...change }));
    })
    .catch(() => {});
}
