import { existsSync } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, parse, resolve, sep } from 'node:path';
import { errorSentence } from '../../common/files/systemErrors';
import { appPaths } from './appPaths';
import type { FolderEntry, FolderListing, FoundPath, Place } from './dialogTypes';

/** Files that the system keeps for itself without a leading dot. */
const SYSTEM_FILES =
  /^(desktop\.ini|thumbs\.db|ntuser\..*|\$.*|.*\.sys|system volume information|recovery)$/i;
const REFUSED_ON_WINDOWS = /[<>:"|?*]/;

/** What a file dialog shows of a folder: no hidden files, folders first. */
export async function listFolder(path: string): Promise<FolderListing> {
  const found = await readdir(path, { withFileTypes: true });
  const visible = found.filter(({ name }) => !name.startsWith('.') && !SYSTEM_FILES.test(name));
  const entries = await Promise.all(
    visible.map(async ({ name }): Promise<FolderEntry | undefined> => {
      // A link whose target is gone, or a file that may not be looked at, cannot be opened either.
      const facts = await stat(join(path, name)).catch(() => undefined);
      return facts && { name, folder: facts.isDirectory(), size: facts.size, modified: facts.mtimeMs };
    }),
  );
  const order = new Intl.Collator(undefined, { numeric: true });
  return {
    path,
    trail: trailOf(path),
    entries: entries
      .filter((entry) => entry !== undefined)
      .sort((a, b) => Number(b.folder) - Number(a.folder) || order.compare(a.name, b.name)),
  };
}

function trailOf(path: string): FolderListing['trail'] {
  const above = dirname(path);
  if (above === path) return [{ name: parse(path).root === '/' ? 'Computer' : path, path }];
  return [...trailOf(above), { name: basename(path), path }];
}

/** Follows a typed name or path, also one that begins with "~". Its folder must exist. */
export async function findPath(folder: string, text: string): Promise<FoundPath> {
  const fromHome = text.replace(/^~(?=$|[\\/])/, () => homedir());
  const path = isAbsolute(fromHome) ? resolve(fromHome) : resolve(folder, fromHome);
  const facts = await stat(path).catch(() => undefined);
  if (facts) return { path, kind: facts.isDirectory() ? 'folder' : 'file' };
  if (!(await isFolder(dirname(path)))) throw new Error(`There is no folder ${dirname(path)}`);
  checkName(basename(path));
  return { path, kind: 'missing' };
}

export async function makeFolder(folder: string, name: string) {
  if (!name || name === '.' || name === '..' || /[\\/]/.test(name))
    throw new Error('Type a name for the folder.');
  checkName(name);
  const path = join(folder, name);
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    throw new Error(error.code === 'EEXIST' ? `"${name}" exists already.` : errorSentence(error));
  });
  return path;
}

/** The folders that people keep files in, and the drives. */
export function dialogPlaces(): Place[] {
  const home = homedir();
  const places: Place[] = [
    { name: 'Documents', path: appPaths().documents, icon: 'document' },
    { name: 'Desktop', path: join(home, 'Desktop'), icon: 'desktop' },
    { name: 'Downloads', path: join(home, 'Downloads'), icon: 'download' },
    { name: 'Home', path: home, icon: 'home' },
  ];
  const drives: Place[] =
    process.platform === 'win32'
      ? Array.from('CDEFGHIJKLMNOPQRSTUVWXYZAB', (letter) => ({
          name: `Drive ${letter}:`,
          path: `${letter}:${sep}`,
          icon: 'drive',
        }))
      : [{ name: 'Computer', path: '/', icon: 'drive' }];
  return [...places, ...drives].filter(({ path }) => existsSync(path));
}

export const isFolder = async (path: string) =>
  (await stat(path).catch(() => undefined))?.isDirectory() ?? false;

function checkName(name: string) {
  if (process.platform === 'win32' && REFUSED_ON_WINDOWS.test(name)) {
    throw new Error('A name cannot hold any of these characters: < > : " | ? *');
  }
}
