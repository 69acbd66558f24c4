import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, parse, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isDeviceName, withoutTail } from '../../common/files/folderNames';
import { errorSentence } from '../../common/files/systemErrors';
import { exists, isFolder } from '../files/exists';
import { appPaths } from './appPaths';
import type { FolderEntry, FolderListing, FoundPath, Place } from './dialogTypes';
import { userFolder } from './userFolders';

/** Files that the system hides without a leading dot: in any folder, at the top of a drive, in the home folder. */
const HIDDEN_ANYWHERE = /^(desktop\.ini|thumbs\.db)$/i;
const HIDDEN_ON_DRIVES =
  /^(\$.*|.*\.sys|system volume information|recovery|programdata|documents and settings|config\.msi)$/i;
const HIDDEN_AT_HOME: Partial<Record<string, RegExp>> = {
  win32:
    /^(ntuser\..*|appdata|application data|cookies|local settings|my documents|nethood|printhood|recent|sendto|start menu|templates)$/i,
  darwin: /^library$/i,
};
/** A network drive that is out of reach may not answer for minutes; one that sleeps takes a moment. */
const DRIVE_TIME = 300;
const START_TIME = 3000;
const SAVE_TIME = 10_000;
const REFUSED_ON_WINDOWS = /[<>:"|?*]/;
/** Windows takes 255 letters, and answers a longer name as if the folder were missing. A file being written has more. */
const LONGEST_ON_WINDOWS = 230;

/** What a file dialog shows of a folder: no hidden files, folders first. */
export async function listFolder(path: string): Promise<FolderListing> {
  const found = await readdir(path, { withFileTypes: true });
  const visible = found.filter(({ name }) => !name.startsWith('.') && !isHidden(path, name));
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

export function isHidden(
  folder: string,
  name: string,
  platform: string = process.platform,
  home = homedir(),
) {
  if (HIDDEN_ANYWHERE.test(name)) return true;
  if (platform === 'win32' && /^[a-z]:\\?$/i.test(folder)) return HIDDEN_ON_DRIVES.test(name);
  return folder === home && HIDDEN_AT_HOME[platform]?.test(name) === true;
}

function trailOf(path: string): FolderListing['trail'] {
  const above = dirname(path);
  if (above === path) return [{ name: parse(path).root === '/' ? 'Computer' : path, path }];
  return [...trailOf(above), { name: basename(path), path }];
}

/** Follows a typed name or path, also one that begins with "~". Its folder must exist. */
export async function findPath(folder: string, text: string): Promise<FoundPath> {
  const fromHome = typedPath(text).replace(/^~(?=$|[\\/])/, () => homedir());
  const path = isAbsolute(fromHome) ? resolve(fromHome) : resolve(folder, fromHome);
  const facts = await stat(path).catch(() => undefined);
  if (facts) return { path, kind: facts.isDirectory() ? 'folder' : 'file' };
  if (!(await isFolder(dirname(path)))) throw new Error(`There is no folder ${dirname(path)}`);
  checkName(basename(path));
  return { path, kind: 'missing' };
}

/** Windows copies a path with quotes around it, and takes a bare "D:" for the folder last used on that drive. */
export function typedPath(text: string, platform: string = process.platform): string {
  if (platform !== 'win32') return text;
  const path = text.trim().replace(/^"(.*)"$/, '$1');
  if (/^\\\\[^\\/]+[\\/]?$/.test(path))
    throw new Error(`Type the name of a shared folder too: ${path}\\folder`);
  return /^[a-z]:$/i.test(path) ? `${path}\\` : withoutTail(path);
}

export async function makeFolder(folder: string, typed: string) {
  const name = process.platform === 'win32' ? withoutTail(typed) : typed;
  if (!/[^. ]/.test(name) || /[\\/]/.test(name)) throw new Error('Type a name for the folder.');
  checkName(name);
  const path = join(folder, name);
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    throw new Error(error.code === 'EEXIST' ? `"${name}" exists already.` : errorSentence(error));
  });
  return path;
}

/** The folders that people keep files in, and the drives. */
export async function dialogPlaces(): Promise<Place[]> {
  const home = homedir();
  const places: Place[] = [
    { name: 'Documents', path: appPaths().documents, icon: 'document' },
    { name: 'Desktop', path: userFolder(home, 'Desktop'), icon: 'desktop' },
    { name: 'Downloads', path: userFolder(home, 'Downloads'), icon: 'download' },
    { name: 'Home', path: home, icon: 'home' },
  ];
  const drives: Place[] =
    process.platform === 'win32'
      ? Array.from('CDEFGHIJKLMNOPQRSTUVWXYZAB', (letter) => ({
          name: `Drive ${letter}:`,
          path: `${letter}:\\`,
          icon: 'drive',
        }))
      : [{ name: 'Computer', path: '/', icon: 'drive' }];
  if (process.platform === 'darwin') drives.push({ name: 'Disks', path: '/Volumes', icon: 'drive' });
  const all = [...places, ...drives];
  const there = await Promise.all(all.map(({ path }) => answers(path, DRIVE_TIME)));
  return all.filter((_, at) => there[at]);
}

interface Look {
  found: Promise<boolean>;
  since: number;
}

const looks = new Map<string, Look>();

/**
 * Whether something is there; undefined when nothing has told so long after the first question. A drive that owes an
 * answer is not asked again: each question would keep one of the few threads for files busy.
 */
function look(path: string, time: number): Promise<boolean | undefined> {
  const { found, since } = looks.get(path) ?? newLook(path);
  return Promise.race([found, wait(Math.max(0, since + time - Date.now()), undefined, { ref: false })]);
}

function newLook(path: string): Look {
  const made = { found: exists(path).finally(() => looks.delete(path)), since: Date.now() };
  looks.set(path, made);
  return made;
}

/** The same, after its drive has answered: one question is then enough for all folders of one that is gone. */
async function lookOnDrive(path: string, time: number): Promise<boolean | undefined> {
  return (await look(parse(path).root, time)) === undefined ? undefined : look(path, time);
}

const answers = async (path: string, time: number) => (await lookOnDrive(path, time)) === true;

/** For a folder that a dialog would start in: one that does not answer must not hold the dialog up. */
export const isFolderInReach = async (path: string) => (await answers(path, START_TIME)) && isFolder(path);

/** Fails with a sentence for a name that the system does not take. */
export function checkName(name: string, platform: string = process.platform) {
  if (platform !== 'win32') return;
  if (REFUSED_ON_WINDOWS.test(name))
    throw new Error('A name cannot hold any of these characters: < > : " | ? *');
  if (isDeviceName(name)) throw new Error(`Windows keeps the name "${name}" for itself. Choose another.`);
  if (name.length > LONGEST_ON_WINDOWS) throw new Error('That name is too long.');
}

/** Whether the disk that holds a file, such as a network drive that is gone, says nothing at all. */
export const isDiskSilent = async (file: string) =>
  (await lookOnDrive(dirname(resolve(file)), SAVE_TIME)) === undefined;
