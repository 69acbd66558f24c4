/*
 * Keeps the user's own library on disk, one folder an item, with an item.json that makes it an
 * item and perhaps a story.md. Requests from the page arrive through registerMyLibrary.
 * yourLibraryDir works out the library's folder anew at each call, and yourLibraryPath turns slugs
 * and file names into paths below it, so reading, saving and deleting go through its checks.
 * Failures there are logged and answered with null or a message. The only state in memory is the
 * notice.
 */
import { existsSync, readFileSync, renameSync, statSync } from 'node:fs';
import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type {
  DoneOrMessage,
  UserLibraryEntry,
  UserLibraryFiles,
  UserLibrarySaved,
} from '../common/bridge/bridgeTypes';
import { safeFolderName } from '../common/files/folderNames';
import { exists, isFolder } from './files/exists';
import { folderContains } from './files/folderContains';
import { loggedFailure } from './files/loggedFailure';
import { writeFileWhole } from './files/writeFileWhole';
import { appPaths, type PageLoad, type Platform } from './platform/index';

interface SaveItemRequest {
  slug: string;
  files?: UserLibraryFiles;
  remove?: string[];
  /** A new item: its folder must not exist yet. */
  create?: boolean;
}

/** What resolving the folder had to tell the user first; shown once a run. */
let notice: string | undefined;

/** The page's requests for the user's own library: one folder an item. */
export function registerMyLibrary(platform: Platform) {
  platform.onRequest('userlib:info', () => ({ dir: yourLibraryDir() }));
  platform.onRequest('userlib:chooseDir', (_, page) => chooseDir(platform, page));
  platform.onRequest('userlib:list', listItems);
  platform.onRequest('userlib:readFile', readItemFile);
  platform.onRequest('userlib:saveItem', saveItem);
  platform.onRequest('userlib:deleteItem', deleteItem);
}

/** The My Library folder now: the one the user chose, else the default one. */
export function yourLibraryDir(): string {
  // Asking for the folder can rename the earlier one on disk, but only while no choice is stored.
  const resolved = chosenDir() ?? defaultDir();
  // The first notice stays: after a rename the next call finds nothing to tell, and a plain
  // assignment would wipe the message.
  notice ??= resolved.notice;
  return resolved.dir;
}

export function myLibraryNotice(): string | undefined {
  return notice;
}

/** The folder of an item, or a file inside it; fails when that would lie outside. */
export async function yourLibraryPath(slug: string, file?: string): Promise<string> {
  const base = resolve(yourLibraryDir());
  // A folder that exists under exactly this name comes first, since cleaning its name could lead
  // to another folder or none. The slug comes from the page, so a missing one becomes an empty
  // text.
  const name = (await isFolderIn(base, slug)) ? slug : safeFolderName(String(slug ?? ''));
  // An empty name or "." would resolve to the library itself and ".." to its parent, and
  // deleteItem works on whatever folder comes back.
  if (/^\.*$/.test(name)) throw new Error('Refused: not an item name.');
  const folder = resolve(base, name);
  if (!folderContains(base, folder)) throw new Error('Refused: outside My Library.');
  if (file === undefined) return folder;
  const path = resolve(folder, file);
  // resolve() lets a file name climb or start afresh: "../other/item.json" from dam ends in other,
  // and an absolute path ignores the folder altogether. An empty name gives the item folder
  // itself, which is refused too.
  if (!folderContains(folder, path)) throw new Error('Refused: outside the item folder.');
  return path;
}

/** Folders that the user made or copied there may have names that the modeller itself wouldn't give. */
async function isFolderIn(base: string, name: string): Promise<boolean> {
  // Before the first save there may be no library folder; then no name matches and the slug is
  // cleaned.
  const names = await readdir(base).catch((): string[] => []);
  // The listing holds plain names only, so "..", or a slug with a slash in it, never matches,
  // though join() would find a folder there.
  return names.includes(name) && isFolder(join(base, name));
}

/**
 * A missing or damaged file, or one without a usable dir, counts as no choice. Whether the chosen
 * folder exists is not checked here.
 */
function chosenDir(): { dir: string; notice?: string } | undefined {
  try {
    const { dir } = JSON.parse(readFileSync(choiceFile(), 'utf8'));
    return typeof dir === 'string' && dir ? { dir } : undefined;
  } catch {
    return undefined;
  }
}

/** The folder was called "Your Library" once; it is renamed with all its items, never merged. */
function defaultDir(): { dir: string; notice?: string } {
  const dir = join(appPaths().home, 'Zorvik vedodive', 'My Library');
  const earlier = join(appPaths().home, 'Zorvik vedodive', 'Your Library');
  // Nothing at that path, or a file instead of a folder, means there is nothing to rename.
  if (!statSync(earlier, { throwIfNoEntry: false })?.isDirectory()) return { dir };
  if (existsSync(dir)) {
    return {
      dir,
      notice: `Your Library is now My Library. Both folders exist, so nothing was moved: My Library is used (${dir}); the items in ${earlier} are still there - move the ones you want into My Library.`,
    };
  }
  try {
    renameSync(earlier, dir);
    return {
      dir,
      notice: `Your Library is now My Library: its folder was renamed to ${dir}, with all your items.`,
    };
  } catch (error) {
    // The items stay within reach: the earlier folder serves as the library, and the next call
    // tries the rename again.
    return {
      dir: earlier,
      notice: `Your Library is now My Library, but its folder could not be renamed (${(error as Error).message}); your items stay in ${earlier}.`,
    };
  }
}

function choiceFile() {
  return join(appPaths().userData, 'your-library.json');
}

async function chooseDir(platform: Platform, page: PageLoad): Promise<{ dir: string } | null> {
  const title = 'Choose the folder for My Library';
  const dir = await platform.showFolderDialog({ title, defaultPath: yourLibraryDir() }, page);
  // Closing the dialog leaves the stored choice as it was.
  if (!dir) return null;
  try {
    await mkdir(appPaths().userData, { recursive: true });
    // chosenDir reads this file at each call, so the choice holds from the next request on,
    // without a restart.
    await writeFileWhole(choiceFile(), JSON.stringify({ dir }));
  } catch (error) {
    console.error('[userlib:chooseDir] could not remember the folder', error);
  }
  return { dir };
}

async function listItems(): Promise<{ dir: string; items: UserLibraryEntry[] }> {
  const dir = yourLibraryDir();
  const items: UserLibraryEntry[] = [];
  if (!(await exists(dir))) return { dir, items };
  try {
    for (const slug of await readdir(dir)) {
      // Other folders and loose files may lie in the library; they are passed over without a
      // message.
      if (!(await exists(join(dir, slug, 'item.json')))) continue;
      // Caught for each item, so that one damaged item.json doesn't hide the rest of the library.
      try {
        items.push(await readItem(dir, slug));
      } catch (error) {
        console.error('[userlib:list] unreadable item', slug, error);
      }
    }
  } catch (error) {
    console.error('[userlib:list] failed', error);
  }
  return { dir, items };
}

async function readItem(dir: string, slug: string): Promise<UserLibraryEntry> {
  const item: unknown = JSON.parse(await readFile(join(dir, slug, 'item.json'), 'utf8'));
  // null and arrays are objects to typeof as well, so both are ruled out by themselves.
  if (!item || typeof item !== 'object' || Array.isArray(item)) throw new Error('item.json holds no record');
  const story = join(dir, slug, 'story.md');
  return {
    slug,
    item: item as Record<string, unknown>,
    story: (await exists(story)) ? await readFile(story, 'utf8') : '',
  };
}

async function readItemFile(request: {
  slug: string;
  file: string;
  binary?: boolean;
}): Promise<string | null> {
  try {
    const path = await yourLibraryPath(request.slug, String(request.file ?? ''));
    // Read as UTF-8, the bytes of an image would be damaged, so binary files travel as base64
    // text.
    return await readFile(path, request.binary === true ? 'base64' : 'utf8');
  } catch (error) {
    console.error('[userlib:readFile] failed', error);
    return null;
  }
}

async function saveItem(request: SaveItemRequest): Promise<UserLibrarySaved> {
  const { slug, create } = request;
  try {
    const dir = yourLibraryDir();
    // Resolved before anything is created, so a refused slug leaves no folder behind.
    const folder = await yourLibraryPath(slug);
    // For a new item only the library is made here. Making the item's folder too would leave
    // makeNew nothing to create, and each new item would be reported as existing.
    await mkdir(create ? dir : folder, { recursive: true });
    if (create && !(await makeNew(folder))) {
      return { ok: false, exists: true, message: `My Library already has a folder “${slug}”.` };
    }
    try {
      await changeFiles(request);
    } catch (error) {
      // Half a new item would only take the name from the next attempt.
      if (create) await rm(folder, { recursive: true, force: true });
      throw error;
    }
    return { ok: true, dir };
  } catch (error) {
    return loggedFailure('[userlib:saveItem] failed', error);
  }
}

/**
 * Writes the files one after another, then removes, so a name in both ends up removed. A failure
 * stops at that file: in an existing item, what was written before it stays.
 */
async function changeFiles({ slug, files = {}, remove = [] }: SaveItemRequest) {
  for (const [name, { text = '', base64 }] of Object.entries(files)) {
    // Compared with undefined, so that an empty base64 text still counts as binary data. With
    // neither member given, the file becomes empty.
    const data = base64 === undefined ? text : Buffer.from(base64, 'base64');
    await writeFileWhole(await yourLibraryPath(slug, name), data);
  }
  // With force, a name that is already gone is no failure.
  for (const name of remove) await rm(await yourLibraryPath(slug, name), { force: true });
}

/** False when there is one of that name already, also in other letter case where the system sees no difference. */
async function makeNew(folder: string): Promise<boolean> {
  // Without recursive, mkdir fails on a folder that exists, so checking and creating are one step
  // and two requests can't both get the name.
  try {
    await mkdir(folder);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

async function deleteItem({ slug }: { slug: string }): Promise<DoneOrMessage> {
  try {
    const folder = await yourLibraryPath(slug);
    // Only a folder with an item.json is deleted, because the user may keep other folders in the
    // library, and the removal takes everything in it.
    if (!(await exists(join(folder, 'item.json')))) {
      return { ok: false, message: `My Library has no item in a folder “${slug}”.` };
    }
    await rm(folder, { recursive: true });
    return { ok: true };
  } catch (error) {
    return loggedFailure('[userlib:deleteItem] failed', error);
  }
}
