import { mkdir, readFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { appPaths, type FileFilter, isFolderInReach, type PageLoad, type Platform } from '../platform/index';
import { isLibraryPath } from './libraryPaths';
import { writeFileWhole } from './writeFileWhole';

export const ALL_FILES: FileFilter = { name: 'All files', extensions: ['*'] };

/** Asks for a path to write to, again and again while it lies in a read-only library; null when cancelled. */
export async function chooseSavePath(
  platform: Platform,
  defaultName: string,
  filters: FileFilter[],
  page?: PageLoad,
): Promise<string | null> {
  let defaultPath = await saveDefaultPath(defaultName);
  for (;;) {
    const path = await platform.showSaveDialog({ defaultPath, filters }, page);
    if (!path || !(await isLibraryPath(path))) return path || null;
    await platform.showMessageBox(
      {
        type: 'warning',
        title: 'Library folder',
        message:
          'That folder belongs to the library, and the library’s models and data files are kept as they are.',
        detail:
          'Save your copy somewhere of your own - Documents is suggested. To keep a model in the library, open Library > My Library and choose Add to My Library.',
        buttons: ['Choose another place'],
      },
      page,
    );
    defaultPath = join(appPaths().documents, basename(path));
  }
}

/** Where a save dialog starts: the folder last used, or Documents in place of a library. */
export async function saveDefaultPath(name: string): Promise<string> {
  const lastDir = await readLastDir();
  const path = lastDir && join(lastDir, name);
  return path && !(await isLibraryPath(path)) ? path : join(appPaths().documents, name);
}

/** The folder of the last file opened or saved through a dialog, while it still exists. */
export async function readLastDir(): Promise<string | undefined> {
  const { lastDir } = await readUiState();
  if (typeof lastDir !== 'string' || !lastDir) return undefined;
  return (await isFolderInReach(lastDir)) ? lastDir : undefined;
}

export async function rememberDir(file: string): Promise<void> {
  if (!file) return;
  try {
    const state = { ...(await readUiState()), lastDir: dirname(file) };
    await mkdir(appPaths().userData, { recursive: true });
    await writeFileWhole(uiStateFile(), JSON.stringify(state));
  } catch (error) {
    console.error('[ui-state] could not persist lastDir', error);
  }
}

async function readUiState(): Promise<Record<string, unknown>> {
  try {
    const state: unknown = JSON.parse(await readFile(uiStateFile(), 'utf8'));
    return state && typeof state === 'object' && !Array.isArray(state)
      ? (state as Record<string, unknown>)
      : {};
  } catch {
    return {};
  }
}

function uiStateFile() {
  return join(appPaths().userData, 'ui-state.json');
}
