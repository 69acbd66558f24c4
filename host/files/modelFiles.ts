/*
 * Answers the page's requests to open, read and save model files. Opening and reading end in
 * readModelFile, which gives text, base64 for the older binary files, or just the path for another
 * tool's format. Saving either asks for a place in a dialog or goes straight to a known path once
 * several checks have passed. Such a direct save answers only true or false, and the reason for a
 * refusal is kept for the page to ask for. Stamps noted when text is read and after each write let
 * a later direct save notice changes made by others.
 */
import { open, readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { constants, gunzipSync } from 'node:zlib';
import type { ModelFileContent, ModelSaveFailure } from '../../common/bridge/bridgeTypes';
import { cmpxNameFor, FOREIGN_MODEL_EXTENSIONS, fileExtensionOf } from '../../common/files/modelFormats';
import { errorSentence } from '../../common/files/systemErrors';
import { type FileFilter, isDiskSilent, type PageLoad, type Platform } from '../platform/index';
import { exists } from './exists';
import { isChangedByOthers, noteStamp } from './fileStamps';
import { isLibraryPath, modelLibraryDir } from './libraryPaths';
import { ALL_FILES, chooseSavePath, readLastDir, rememberDir } from './saveDialogs';
import { writeFileWhole } from './writeFileWhole';

const OWN = ['cmpx', 'json', 'ast', 'cmp'];
/**
 * Whether an "xml" file is foreign shows only in its content, so the dialog offers them all.
 */
const FOREIGN = [...FOREIGN_MODEL_EXTENSIONS, 'xml', 'gz'];

const OPEN_FILTERS: FileFilter[] = [
  { name: 'Models (Zorvik, Hugin, GeNIe, Netica, BIF, XMLBIF)', extensions: [...OWN, ...FOREIGN] },
  { name: 'Zorvik model', extensions: OWN },
  { name: 'Hugin, GeNIe, Netica, BIF or XMLBIF (opened as a new Zorvik model)', extensions: FOREIGN },
  ALL_FILES,
];

const SAVE_FILTERS: FileFilter[] = [
  { name: 'Zorvik model', extensions: ['cmpx'] },
  { name: 'JSON', extensions: ['json'] },
];

/** The older binary model files, which the engine converts. */
const LEGACY_FILE = /\.(ast|cmp)$/i;
const GZIPPED = /\.gz$/i;
/** Bytes read to tell a BIF file from other XML; gzipped ones hold at least as much text. */
const START_LENGTH = 8192;

/** The page's requests for model files. */
export function registerModelFiles(platform: Platform) {
  platform.onRequest<{ contents: string; defaultName?: string }>('file:saveModel', (request, page) =>
    saveModel(platform, request, page),
  );
  platform.onRequest<SaveRequest>('file:saveModelToPath', saveModelToPath);
  // Null when the last save there went well or none was tried. The path must be written just as it
  // was in the save request.
  platform.onRequest<{ path: string }>('file:modelSaveFailure', ({ path }) => failures.get(path) ?? null);
  platform.onRequest('file:openModel', (_, page) => openModel(platform, page));
  platform.onRequest('file:openLibraryModel', (_, page) => openLibraryModel(platform, page));
  platform.onRequest<{ path: string }>('file:readModel', ({ path }) => readModel(path));
  platform.onRequest<{ path: string }>('file:isLibraryPath', ({ path }) => isLibraryPath(path));
}

/**
 * Asks until the name is one the modeller may write or the user cancels, which gives null. A
 * failed write is not caught: the request rejects, and the folder is not remembered.
 */
async function saveModel(
  platform: Platform,
  { contents, defaultName }: { contents: string; defaultName?: string },
  page: PageLoad,
) {
  let path = await chooseSavePath(platform, defaultName || 'model.cmpx', SAVE_FILTERS, page);
  while (path && notAModelTarget(path)) {
    await platform.showMessageBox(
      {
        type: 'warning',
        title: 'Save as .cmpx',
        message:
          'The modeller saves models as .cmpx. It opens Hugin, GeNIe, Netica, BIF or XMLBIF files, but never writes them.',
        detail: 'Your model is kept as a Zorvik model, and the file it came from stays as it is.',
        buttons: ['Choose another name'],
      },
      page,
    );
    // The refused name is offered again with the right ending, so report.net.gz comes back as
    // report.cmpx.
    path = await chooseSavePath(platform, cmpxNameFor(basename(path)), SAVE_FILTERS, page);
  }
  if (!path) return null;
  await writeFileWhole(path, contents);
  // Must follow the write. With an older stamp, the next save to this path would take our own
  // write for somebody else's.
  await noteStamp(path);
  await rememberDir(path);
  return path;
}

interface SaveRequest {
  path: string;
  contents: string;
  /**
   * Skips only the comparison with the file's stamp; library files and other formats are still
   * refused.
   */
  overwrite?: boolean;
}

/** By path: why the last save there failed. */
const failures = new Map<string, ModelSaveFailure>();

/**
 * The first check that fails decides the reason the page can ask for. An empty path answers false
 * without one.
 */
async function saveModelToPath({ path, contents, overwrite = false }: SaveRequest) {
  if (!path) return false;
  // Cleared at the start, so that a save that succeeds leaves no old reason behind.
  failures.delete(path);
  const refuse = (failure: ModelSaveFailure) => {
    failures.set(path, failure);
    return false;
  };
  const name = `“${basename(path)}”`;
  // Comes first because the checks below reach for the disk themselves, and could wait long for
  // one that is gone.
  if (await isDiskSilent(path)) {
    const message = `The disk of ${name} does not answer. Check the connection to it, or choose another place.`;
    return refuse({ message });
  }
  if (await isLibraryPath(path)) {
    console.error('[file:saveModelToPath] refused: a library file', path);
    return refuse({ message: `${name} belongs to a library and stays as it is.` });
  }
  if (notAModelTarget(path)) {
    console.error('[file:saveModelToPath] refused: not a model file the modeller writes', path);
    return refuse({ message: `${name} is not a file that the modeller writes.` });
  }
  // A path that was never read or written here has no stamp and passes.
  if (!overwrite && (await isChangedByOthers(path)))
    return refuse({ message: `${name} was changed by another program or window.`, changed: true });
  try {
    await writeFileWhole(path, contents);
    await noteStamp(path);
    return true;
  } catch (error) {
    console.error('[file:saveModelToPath] write failed', error);
    return refuse({ message: errorSentence(error, path) });
  }
}

/**
 * The folder is remembered before the file is read, so it counts even if reading fails. Such a
 * failure rejects the request, where readModel would answer null.
 */
async function openModel(platform: Platform, page: PageLoad) {
  const defaultPath = await readLastDir();
  const path = await platform.showOpenDialog(
    { title: 'Open model', defaultPath, filters: OPEN_FILTERS },
    page,
  );
  if (!path) return null;
  await rememberDir(path);
  return readModelFile(path);
}

/** A model of a library comes without its path, so that the page has nowhere to save over it. */
async function openLibraryModel(platform: Platform, page: PageLoad): Promise<ModelFileContent | null> {
  // Without an installed library the system chooses where the dialog opens.
  const defaultPath = (await exists(modelLibraryDir())) ? modelLibraryDir() : undefined;
  const options = { title: 'Open example library', defaultPath, filters: OPEN_FILTERS };
  const chosen = await platform.showOpenDialog(options, page);
  if (!chosen) return null;
  const file = await readModelFile(chosen);
  // A foreign file comes without contents, so its path is all the page has to get at them.
  if (file.foreign) return file;
  const { path, ...content } = file;
  return content;
}

async function readModel(path: string) {
  // The disk is asked before the file, as looking for a file on a silent disk could wait long.
  if (!path || (await isDiskSilent(path)) || !(await exists(path))) return null;
  try {
    return await readModelFile(path);
  } catch (error) {
    console.error('[file:readModel] failed', error);
    return null;
  }
}

async function readModelFile(path: string): Promise<ModelFileContent> {
  const name = basename(path);
  if (await isForeignModelPath(path)) return { name, foreign: true, path };
  // Bytes that are not valid UTF-8 would be lost if read as text, so these travel as base64.
  if (LEGACY_FILE.test(name)) return { name, base64: await readFile(path, 'base64'), path };
  // Before the text: what is written meanwhile then counts as a change.
  await noteStamp(path);
  return { name, contents: await readFile(path, 'utf8'), path };
}

/** Another tool's format, or compressed: the modeller writes neither. */
function notAModelTarget(path: string) {
  // The second test refuses every name that ends in ".gz", whatever format lies beneath it.
  return FOREIGN_MODEL_EXTENSIONS.includes(fileExtensionOf(path)) || GZIPPED.test(path);
}

/**
 * Only XML has to be opened; for the rest the name decides. An XML file that can't be opened
 * counts as not foreign, and the caller's own read then meets the error.
 */
async function isForeignModelPath(path: string): Promise<boolean> {
  const extension = fileExtensionOf(path);
  if (extension !== 'xml') return FOREIGN_MODEL_EXTENSIONS.includes(extension);
  try {
    // The cut may split a letter of several bytes. That spoils only the last character, which the
    // search can do without.
    const start = (await startOfFile(path)).subarray(0, 4096).toString('utf8');
    // A blank or ">" must follow, so "<BIF VERSION=" matches and "<BIFOCAL>" does not.
    return /<BIF[\s>]/.test(start);
  } catch {
    return false;
  }
}

async function startOfFile(path: string): Promise<Buffer> {
  const file = await open(path);
  try {
    // A short file fills only part of the buffer, and bytesRead cuts off the zeros after it.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(START_LENGTH), 0, START_LENGTH, 0);
    const start = buffer.subarray(0, bytesRead);
    // The flush makes a stream that is cut off here give what it holds.
    return GZIPPED.test(path) ? gunzipSync(start, { finishFlush: constants.Z_SYNC_FLUSH }) : start;
  } finally {
    // Runs also when unpacking throws, so that no file handle stays open.
    await file.close();
  }
}
