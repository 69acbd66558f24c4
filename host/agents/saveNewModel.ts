import { link, rm } from 'node:fs/promises';
import { dirname, extname, isAbsolute } from 'node:path';
import type { ModelFileText } from '../../common/bridge/bridgeTypes';
import { exists } from '../files/exists';
import { noteStamp } from '../files/fileStamps';
import { writeNew } from '../files/writeFileWhole';

let count = 0;

/** Writes a model for an AI app as a new file: never over one that exists, and never half. */
export async function saveNewModel(
  path: string,
  contents: ModelFileText,
  refusedPath: (path: string) => Promise<boolean>,
): Promise<{ path: string } | { error: string }> {
  if (!isAbsolute(path)) return { error: 'The path must be absolute.' };
  if (extname(path).toLowerCase() !== '.cmpx') return { error: 'The file must end in .cmpx.' };
  if (await refusedPath(path)) {
    return { error: `${path} is in a model library, which the modeller never writes to.` };
  }
  const folder = dirname(path);
  if (!(await exists(folder))) return { error: `The folder ${folder} does not exist.` };
  try {
    await writeNewFile(path, contents);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    const taken = `${path} already exists, and the modeller never writes over a file: choose a new name.`;
    return { error: code === 'EEXIST' ? taken : `Could not write ${path}: ${message}` };
  }
  await noteStamp(path);
  return { path };
}

/** Fails with the code "EEXIST" when the name is taken. */
async function writeNewFile(path: string, contents: ModelFileText): Promise<void> {
  const temporary = `${path}.${process.pid}-${++count}.tmp`;
  try {
    await writeNew(temporary, contents);
    // Gives the file its name in one step, and unlike a move never takes the place of another.
    await link(temporary, path).catch((error) => {
      if (error.code === 'EEXIST') throw error;
      // A disk that knows no such links.
      return writeInPlace(path, contents);
    });
  } finally {
    await rm(temporary, { force: true }).catch(() => {});
  }
}

async function writeInPlace(path: string, contents: ModelFileText): Promise<void> {
  try {
    await writeNew(path, contents);
  } catch (error) {
    // Half a file would keep its name taken.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') await rm(path, { force: true }).catch(() => {});
    throw error;
  }
}
