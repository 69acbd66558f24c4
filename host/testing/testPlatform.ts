import { mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import type { MessageBoxOptions, OpenDialogOptions, Platform } from '../platform/index';

type Handler = (payload: unknown, page: unknown) => unknown;

/** Stands for the window in tests: requests go straight to their handlers, dialogs answer what the test chose. */
export function testPlatform(...register: ((platform: Platform) => void)[]) {
  const handlers = new Map<string, Handler>();
  const chosen: (string | null)[] = [];
  const dialogs: OpenDialogOptions[] = [];
  const boxes: MessageBoxOptions[] = [];
  const choose = async (options: OpenDialogOptions) => {
    dialogs.push(options);
    return chosen.shift() ?? null;
  };
  const platform = {
    onRequest: (channel: string, handler: Handler) => handlers.set(channel, handler),
    showOpenDialog: choose,
    showSaveDialog: choose,
    showFolderDialog: choose,
    showMessageBox: async (options: MessageBoxOptions) => boxes.push(options),
  } as unknown as Platform;
  for (const add of register) add(platform);
  return {
    /** Paths that the next dialogs answer; a cancelled one when none is left. */
    chosen,
    dialogs,
    boxes,
    /** What the page gets for a request. */
    invoke: async <Answer = unknown>(channel: string, payload?: unknown) =>
      (await handlers.get(channel)!(payload, {})) as Answer,
  };
}

const folders: string[] = [];
afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true });
});

/** A new folder that the host takes for the user's; tests write nowhere else. */
export function testUserFolder(): string {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'modeller-host-')));
  folders.push(folder);
  process.env.ZORVIK_USER_DATA = folder;
  return folder;
}
