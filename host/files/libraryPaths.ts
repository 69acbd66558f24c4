import { realpath } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { yourLibraryDir } from '../myLibrary';
import { exists } from './exists';
import { folderContains } from './folderContains';

const LIBRARY_INDEXES = ['catalogue.json', 'library-index.json'];
/** Folders looked at above a file, so that a deep path stays quick. */
const MOST_FOLDERS = 40;

/** The folder of the models installed with the application. */
export function modelLibraryDir(): string {
  return process.env.ZORVIK_MODEL_LIBRARY || 'C:\\Program Files\\Zorvik vedodive\\Model Library';
}

/** Whether a file belongs to a read-only library; My Library is the user's own and never counts. */
export async function isLibraryPath(path: string): Promise<boolean> {
  if (!path) return false;
  try {
    const file = resolve(path);
    if (contains(yourLibraryDir(), file)) return false;
    return (await liesInLibrary(file)) || (await liesInLibrary(await realPath(file)));
  } catch {
    return false;
  }
}

/** Where symbolic links lead to, also for a file that is yet to be written. */
async function realPath(file: string): Promise<string> {
  return realpath(file).catch(async () => join(await realpath(dirname(file)), basename(file)));
}

async function liesInLibrary(file: string): Promise<boolean> {
  if (contains(modelLibraryDir(), file)) return true;
  let folder = dirname(file);
  if (await exists(join(folder, 'item.json'))) return true;
  for (let level = 0; level < MOST_FOLDERS; level++) {
    for (const name of LIBRARY_INDEXES) if (await exists(join(folder, name))) return true;
    const above = dirname(folder);
    if (above === folder) return false;
    folder = above;
  }
  return false;
}

/** Letter case doesn't count: a path typed in capitals leads to the same file on most systems. */
function contains(folder: string, file: string): boolean {
  return folderContains(folder.toLowerCase(), file.toLowerCase());
}
