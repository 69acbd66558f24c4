import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

export interface AppPaths {
  /** This application's own settings and stores. */
  userData: string;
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
  return { userData, home, documents: documentsFolder(home), temporary: tmpdir() };
}

/** The user may have moved or renamed the folder; the system keeps where it is. */
function documentsFolder(home: string) {
  try {
    if (process.platform === 'win32') {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
      const answer = execFileSync('reg.exe', ['query', key, '/v', 'Personal'], {
        encoding: 'utf8',
        windowsHide: true,
      });
      const folder = answer.match(/REG_(?:EXPAND_)?SZ\s+(.+?)\s*$/m)?.[1];
      if (folder) return folder.replace(/%([^%]+)%/g, (whole, name) => process.env[name] ?? whole);
    }
    if (process.platform === 'linux') {
      const file = join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs');
      const folder = readFileSync(file, 'utf8').match(/^XDG_DOCUMENTS_DIR="(.+)"/m)?.[1];
      if (folder) return folder.replace('$HOME', home);
    }
  } catch {
    // The usual place then.
  }
  return join(home, 'Documents');
}
