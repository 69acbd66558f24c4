/*
 * Answers the page's requests to pick, read and save data files. Picking and reading end in
 * dataFileInfo, which loads the whole file and describes it by format, size, time and hash; their
 * failures come back as values with a sentence for the user. The three saves share saveChosen,
 * which asks for a path, writes and remembers the folder, and gives null when the dialog is
 * cancelled. Only saving a data file then reads the result back.
 */
import { createHash } from 'node:crypto';
import { open, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import type { DataFileFailure, DataFileInfo, DataFilePayload } from '../../common/bridge/bridgeTypes';
import { dataFileFormatIn } from '../../common/files/dataFileFormats';
import { errorSentence } from '../../common/files/systemErrors';
import { textOfBytes } from '../../common/files/textOfBytes';
import { type FileFilter, isDiskSilent, type PageLoad, type Platform } from '../platform/index';
import { exists } from './exists';
import { ALL_FILES, chooseSavePath, rememberDir, saveDefaultPath } from './saveDialogs';
import { writeFileWhole } from './writeFileWhole';

const OPEN_FILTERS: FileFilter[] = [
  { name: 'Data files', extensions: ['csv', 'tsv', 'txt', 'gz', 'parquet', 'zip', 'qups'] },
  { name: 'CSV', extensions: ['csv'] },
  { name: 'Tab-separated', extensions: ['tsv', 'txt'] },
  { name: 'Compressed CSV or tab-separated', extensions: ['gz'] },
  { name: 'Parquet', extensions: ['parquet'] },
  { name: 'Zip of data files', extensions: ['zip'] },
  { name: 'Particle set', extensions: ['qups'] },
  ALL_FILES,
];

/** The page's requests for data files, and for texts and bytes saved by a dialog. */
export function registerDataFiles(platform: Platform) {
  platform.onRequest('file:pickDataFile', (_, page) => pickDataFile(platform, page));
  platform.onRequest<{ candidates: string[] }>('file:readDataFile', ({ candidates }) =>
    readFirst(candidates),
  );
  platform.onRequest<{ defaultName?: string } & DataFilePayload>(
    'file:saveDataFile',
    async ({ defaultName, ...payload }, page) => {
      // An empty name falls back as well as an absent one, which a default in the parameter list
      // would not do.
      const name = defaultName || 'data.csv';
      const path = await saveChosen(platform, name, filtersFor(name), payload, page);
      // A cancelled dialog's null passes straight through. Otherwise the page gets the hash and
      // time of what is now on disk, to compare with later.
      return path && dataFileInfo(path);
    },
  );
  platform.onRequest<{ contents: string; defaultName?: string }>(
    'file:saveText',
    ({ contents, defaultName = '' }, page) => {
      const name = defaultName || 'export.csv';
      return saveChosen(platform, name, filtersFor(name), { text: contents }, page);
    },
  );
  platform.onRequest<{ base64: string; defaultName?: string }>(
    'file:saveBinary',
    ({ base64, defaultName = '' }, page) => {
      const name = defaultName || 'export.bin';
      return saveChosen(platform, name, filtersFor(name), { base64 }, page);
    },
  );
}

async function pickDataFile(platform: Platform, page: PageLoad) {
  const defaultPath = await saveDefaultPath('');
  const path = await platform.showOpenDialog({ defaultPath, filters: OPEN_FILTERS }, page);
  if (!path) return null;
  // Remembered before the file is read, so the next dialog starts here even if reading fails.
  await rememberDir(path);
  return dataFileInfo(path).catch(failureAt(path));
}

async function readFirst(candidates: string[]): Promise<DataFileInfo | DataFileFailure> {
  // The first candidate that exists decides, even when reading it then fails. A disk found silent
  // is skipped before exists is asked about the path.
  for (const path of candidates)
    if (path && !(await isDiskSilent(path)) && (await exists(path)))
      return dataFileInfo(path).catch(failureAt(path));
  // Only this answer carries missing; a file that exists but cannot be read gives its path and a
  // message instead.
  return { ok: false, missing: true, message: 'File not found' };
}

function failureAt(path: string) {
  return (error: Error): DataFileFailure => ({ ok: false, path, message: errorSentence(error, path) });
}

async function saveChosen(
  platform: Platform,
  defaultName: string,
  filters: FileFilter[],
  { text, base64 }: DataFilePayload,
  page: PageLoad,
): Promise<string | null> {
  const path = await chooseSavePath(platform, defaultName, filters, page);
  if (!path) return null;
  // Bytes win when both are given. Comparing with undefined keeps base64 of no length from being
  // taken for absent.
  await writeFileWhole(path, base64 === undefined ? text : Buffer.from(base64, 'base64'));
  await rememberDir(path);
  return path;
}

/** Only the kind that is written: it gives its ending to a name without one. */
function filtersFor(name: string): FileFilter[] {
  // Only the last ending counts, in lower case: cases.TSV gives tsv, and data.txt.gz gives gz.
  const extension = extname(name).slice(1).toLowerCase();
  return extension ? [{ name: extension.toUpperCase(), extensions: [extension] }, ALL_FILES] : [ALL_FILES];
}

/** The file's content with what tells later whether it has changed. */
async function dataFileInfo(path: string): Promise<DataFileInfo> {
  // A device or a pipe has no end, and may wait for somebody already when it is opened.
  const found = await stat(path);
  // Folders pass here so that the read below fails with the system's own error, which becomes the
  // sentence about a folder.
  if (!found.isFile() && !found.isDirectory()) throw new Error(`“${basename(path)}” is not a data file.`);
  const file = await open(path);
  try {
    // Taken before the bytes are read, so a write during the read leaves a later time on disk than
    // the one answered.
    const { mtimeMs, size } = await file.stat();
    // Files that the system makes up as they are read say that they are empty, and some have no end. So do folders on
    // Windows, which are refused when they are read.
    const bytes = size || found.isDirectory() ? await file.readFile() : Buffer.alloc(0);
    const name = basename(path);
    // Content can overrule the name. What is not recognised counts as CSV and so goes out as text.
    const format = dataFileFormatIn(name, bytes) ?? 'csv';
    const hash = createHash('sha256').update(bytes).digest('hex');
    // The size counts the bytes actually read, not what the system reported.
    const facts = { ok: true, path, name, format, size: bytes.length, modified: mtimeMs, hash } as const;
    return format === 'csv' || format === 'tsv'
      ? { ...facts, text: textOfBytes(bytes) }
      : { ...facts, base64: bytes.toString('base64') };
  } finally {
    await file.close();
  }
}
