import { access, stat } from 'node:fs/promises';

/*
 * The host goes on meanwhile. Asked in the way that waits, a network drive that is gone would stop all of it for as long
 * as the system tries.
 */

export const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

export const isFolder = async (path: string): Promise<boolean> =>
  (await stat(path).catch(() => undefined))?.isDirectory() ?? false;
