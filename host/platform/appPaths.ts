import { chmodSync, mkdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { userFolder } from './userFolders';

export interface AppPaths {
  /** This application's own settings and stores. */
  userData: string;
  /** The same for what no other computer needs: companies copy `userData` at each log-on to Windows. */
  localData: string;
  /** Where `.zorvik` (shared with other applications of the maker) and `Zorvik vedodive` (the user's library) lie. */
  home: string;
  documents: string;
  temporary: string;
}

const FOLDER_NAME = 'Zorvik vedodive';
let known: { asked: string | undefined; paths: AppPaths } | undefined;

/** The folders this run may use. `ZORVIK_USER_DATA` moves all of them, so that runs side by side share no file. */
export function appPaths(): AppPaths {
  const asked = process.env.ZORVIK_USER_DATA || undefined;
  if (!known || known.asked !== asked) known = { asked, paths: asked ? movedPaths(asked) : usualPaths() };
  return known.paths;
}

function movedPaths(asked: string): AppPaths {
  const folder = resolve(asked);
  const paths = {
    userData: folder,
    localData: folder,
    home: folder,
    documents: join(folder, 'Documents'),
    temporary: join(folder, 'temporary'),
  };
  for (const path of Object.values(paths)) mkdirSync(path, { recursive: true });
  return paths;
}

function usualPaths(): AppPaths {
  const home = homedir();
  const settings = {
    win32: () => process.env.APPDATA || join(home, 'AppData', 'Roaming'),
    darwin: () => join(home, 'Library', 'Application Support'),
  }[process.platform as string];
  const userData = join(settings?.() ?? (process.env.XDG_CONFIG_HOME || join(home, '.config')), FOLDER_NAME);
  const local = process.platform === 'win32' && process.env.LOCALAPPDATA;
  const localData = local ? join(local, FOLDER_NAME) : userData;
  for (const folder of [userData, localData]) keepPrivate(folder);
  return { userData, localData, home, documents: userFolder(home, 'Documents'), temporary: tmpdir() };
}

/** It holds copies of the user's models. */
function keepPrivate(folder: string) {
  try {
    mkdirSync(folder, { recursive: true });
    chmodSync(folder, 0o700);
  } catch {
    // Whoever writes into it tells why that fails.
  }
}
