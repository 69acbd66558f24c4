import { resolve, sep } from 'node:path';

/** Whether a path lies below a folder, however it is written. */
export function folderContains(folder: string, path: string): boolean {
  const base = resolve(folder);
  return resolve(path).startsWith(base.endsWith(sep) ? base : base + sep);
}
