import { constants } from 'node:fs';
import { access, open, readdir, readlink, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** What a folder answers that takes no new file, or no other file in this one's place. */
const NO_NEW_FILE = ['EACCES', 'EPERM', 'EROFS', 'EBUSY', 'ENAMETOOLONG'];
const MAX_LINKS = 40;
/** On Windows a virus scanner or a reader may hold the old file for a moment. */
const HELD = ['EPERM', 'EACCES', 'EBUSY'];
const PATIENCE_MS = 1000;
const PAUSE_MS = 20;
/** Nobody writes any more into a temporary file that has been still for so long. */
const ABANDONED_MS = 600_000;

/** The last change of each file, so that of two changes the later one stands in the end. */
const writing = new Map<string, Promise<void>>();
let count = 0;

/**
 * Writes a file so that a crash or a full disk leaves the old content or the new, never a part:
 * a temporary file beside it takes its place. Writes in place where the folder accepts no new file.
 * The file keeps its permissions, unless `mode` sets them.
 */
export async function writeFileWhole(
  file: string,
  data: string | Uint8Array,
  { mode }: { mode?: number } = {},
): Promise<void> {
  await inTurn(file, (target) => replace(target, data, mode));
}

/** Removes a file, if there is one, for good: a write that is under way would bring it back. */
export async function removeFile(file: string): Promise<void> {
  await inTurn(file, (target) => rm(target, { force: true }));
}

async function inTurn(file: string, change: (target: string) => Promise<void>): Promise<void> {
  const key = resolve(file);
  const turn = (writing.get(key) ?? Promise.resolve()).catch(() => {}).then(() => change(key));
  writing.set(key, turn);
  try {
    await turn;
  } catch (error) {
    // The system names the temporary file, or none.
    throw Object.assign(error as Error, { path: file });
  } finally {
    if (writing.get(key) === turn) writing.delete(key);
  }
}

/** Settles when every change under way has ended, well or badly. */
export async function allWritten(): Promise<void> {
  await Promise.allSettled(writing.values());
}

async function replace(file: string, data: string | Uint8Array, mode?: number): Promise<void> {
  const target = await followLinks(file);
  const old = await stat(target).catch(() => null);
  // A rename would also replace a file that is protected against writing.
  if (old) await access(target, constants.W_OK);
  if (old && !old.isFile()) return writeFile(target, data);

  const temporary = `${target}.${process.pid}-${++count}.tmp`;
  try {
    await writeNew(temporary, data, mode ?? (old ? old.mode & 0o7777 : undefined));
    await takePlace(temporary, target);
  } catch (error) {
    if (!NO_NEW_FILE.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    await writeFile(target, data, { mode });
  } finally {
    await rm(temporary, { force: true }).catch(() => {});
  }
  await removeRemains(target);
}

/** A crash during a write leaves the temporary file. */
async function removeRemains(target: string): Promise<void> {
  const start = `${basename(target)}.`;
  const isTemporary = (name: string) =>
    name.startsWith(start) && /^\d+-\d+\.tmp$/.test(name.slice(start.length));
  for (const name of (await readdir(dirname(target)).catch(() => [])).filter(isTemporary)) {
    const file = join(dirname(target), name);
    const found = await stat(file).catch(() => null);
    if (found && found.mtimeMs < Date.now() - ABANDONED_MS) await rm(file, { force: true }).catch(() => {});
  }
}

async function takePlace(from: string, to: string): Promise<void> {
  for (const deadline = Date.now() + PATIENCE_MS; ; await wait(PAUSE_MS)) {
    try {
      return await rename(from, to);
    } catch (error) {
      const held = process.platform === 'win32' && HELD.includes((error as NodeJS.ErrnoException).code ?? '');
      if (!held || Date.now() > deadline) throw error;
    }
  }
}

/** Writes a file that must not exist yet. */
export async function writeNew(file: string, data: string | Uint8Array, mode?: number): Promise<void> {
  const handle = await open(file, 'wx', mode);
  try {
    // The mode given on opening is cut by the process's mask.
    if (mode !== undefined) await handle.chmod(mode);
    await handle.writeFile(data);
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** The file that a symbolic link leads to, also when that does not exist yet. */
async function followLinks(file: string): Promise<string> {
  let target = file;
  for (let links = 0; links < MAX_LINKS; links++) {
    const link = await readlink(target).catch(() => null);
    if (link === null) return target;
    target = resolve(await realpath(dirname(target)), link);
  }
  throw new Error(`${file} is a symbolic link that leads back to itself`);
}
