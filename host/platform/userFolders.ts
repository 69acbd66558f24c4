import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

type UserFolder = 'Documents' | 'Desktop' | 'Downloads';

/** The names under which Windows and Linux keep where each folder lies. */
const WINDOWS_NAMES: Record<UserFolder, string> = {
  Documents: 'Personal',
  Desktop: 'Desktop',
  Downloads: '{374DE290-123F-4565-9164-39C4925E467B}',
};
const LINUX_NAMES: Record<UserFolder, string> = {
  Documents: 'XDG_DOCUMENTS_DIR',
  Desktop: 'XDG_DESKTOP_DIR',
  Downloads: 'XDG_DOWNLOAD_DIR',
};
const REGISTRY_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';

const isWindows = process.platform === 'win32';
let registered: string | undefined;

/** Where a folder lies: the user or a company may have moved it. */
export function userFolder(home: string, folder: UserFolder): string {
  registered ??= readRegistered(home);
  const known = registered && (isWindows ? windowsFolder : linuxFolder)(registered, folder);
  const places = [
    known?.replace('$HOME', home),
    // Where a company keeps users from reading the registry, OneDrive often holds these folders.
    isWindows && !registered && process.env.OneDrive && join(process.env.OneDrive, folder),
  ];
  return places.find((path) => path && existsSync(path)) || join(home, folder);
}

/** Empty when the system does not tell. */
function readRegistered(home: string): string {
  try {
    if (process.platform === 'linux') {
      return readFileSync(
        join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs'),
        'utf8',
      );
    }
    return isWindows ? exportRegistryKey() : '';
  } catch {
    return '';
  }
}

/** As a file, since what the program prints has lost all letters that the console's old code page lacks. */
function exportRegistryKey(): string {
  const file = join(tmpdir(), `modeller-folders-${process.pid}.reg`);
  try {
    execFileSync('reg.exe', ['export', REGISTRY_KEY, file, '/y'], {
      stdio: 'ignore',
      windowsHide: true,
      timeout: 5000,
    });
    return readFileSync(file, 'utf16le');
  } finally {
    rmSync(file, { force: true });
  }
}

const linuxFolder = (text: string, folder: UserFolder) =>
  text.match(new RegExp(`^${LINUX_NAMES[folder]}="(.+)"`, 'm'))?.[1];

/** Reads an exported registry key: a text stands there as it is, one with variables as the bytes of its letters. */
export function windowsFolder(text: string, folder: UserFolder, environment = process.env) {
  const entry = text
    .replace(/\\\r?\n\s*/g, '')
    .split(/\r?\n/)
    .find((line) => line.startsWith(`"${WINDOWS_NAMES[folder]}"=`));
  const value = entry?.slice(entry.indexOf('=') + 1);
  const bytes = value?.match(/^hex\(2\):([\da-f,]+)$/i)?.[1];
  const path = bytes
    ? Buffer.from(bytes.replaceAll(',', ''), 'hex').toString('utf16le').replace(/\0.*$/, '')
    : value?.match(/^"(.*)"$/)?.[1]?.replaceAll('\\\\', '\\');
  return path?.replace(/%([^%]+)%/g, (whole, name) => environment[name] ?? whole);
}
