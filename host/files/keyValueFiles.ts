import { execFile } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { readdir, readFile, rename, stat } from 'node:fs/promises';
import { uptime } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import type { StorePart } from '../../common/bridge/bridgeTypes';
import { appPaths, type Platform } from '../platform/index';
import { removeFile, writeFileWhole } from './writeFileWhole';

/** Parts of a value whose page has gone are forgotten after so long. */
const UPLOAD_PAUSE_MS = 60_000;

/** The page's own larger records, one file for each key such as "recovery/<model id>". */
export function registerKeyValueFiles(platform: Platform) {
  platform.onRequest<{ key: string }>('store:get', ({ key }) => getValue(key));
  platform.onRequest<{ key: string; value: string }>('store:set', ({ key, value }) => setValue(key, value));
  platform.onRequest<StorePart>('store:setPart', setValuePart);
  platform.onRequest<{ key: string }>('store:del', ({ key }) => deleteValue(key));
  platform.onRequest<{ prefix: string }>('store:list', ({ prefix }) => listKeys(prefix));
}

async function getValue(key: string): Promise<string | null> {
  const file = fileOfKey(key);
  return file ? readFile(file, 'utf8').catch(() => null) : null;
}

async function setValue(key: string, value: string | Buffer): Promise<boolean> {
  const file = fileOfKey(key);
  if (!file) return false;
  try {
    if (typeof value !== 'string' && !Buffer.isBuffer(value)) throw new TypeError('The value is not text');
    // At once, so that the write has its turn before whatever is asked next, be it the end of the application.
    mkdirSync(dirname(file), { recursive: true });
    await writeFileWhole(file, value);
    return true;
  } catch (error) {
    console.error('[store:set] write failed', error);
    return false;
  }
}

/** Values of which more is to come. */
const uploads = new Map<string, { parts: Uint8Array[]; expiry: NodeJS.Timeout }>();

/** The value takes its place only once it is complete. */
async function setValuePart({ key, upload, position, text, isLast }: StorePart): Promise<boolean> {
  const parts = uploads.get(upload)?.parts ?? [];
  clearTimeout(uploads.get(upload)?.expiry);
  uploads.delete(upload);
  if (position !== parts.length || !(text instanceof Uint8Array)) return false;
  parts.push(text);
  if (isLast) return setValue(key, Buffer.concat(parts));
  const expiry = setTimeout(() => uploads.delete(upload), UPLOAD_PAUSE_MS).unref();
  uploads.set(upload, { parts, expiry });
  return true;
}

async function deleteValue(key: string): Promise<boolean> {
  const file = fileOfKey(key);
  if (!file) return false;
  return removeFile(file).then(
    () => true,
    () => false,
  );
}

/** The keys directly under a prefix that ends in "/"; those in deeper folders are not listed. */
async function listKeys(prefix: string): Promise<string[]> {
  if (typeof prefix !== 'string' || prefix.includes('..')) return [];
  const folder = join(storeDir(), ...prefix.split('/').filter(Boolean));
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.json'));
  const hidden = await Promise.all(names.map((name) => belongsToOtherRun(join(folder, name))));
  return names.filter((_, i) => !hidden[i]).map((name) => prefix + name.slice(0, -'.json'.length));
}

/** A key that ends in "~" and a process id is that run's own, and no other sees it in a list before that has ended. */
async function belongsToOtherRun(file: string): Promise<boolean> {
  const owner = Number(/~(\d+)\.json$/.exec(file)?.[1]);
  if (!owner || owner === process.pid) return false;
  try {
    // Fails for a process that has ended, and for one of another user, which can't be ours.
    process.kill(owner, 0);
    // The ids are given anew after each start of the computer, which Windows' fast start does not count as one.
    if ((await stat(file)).mtimeMs <= Date.now() - 1000 * uptime()) return false;
    return process.platform !== 'win32' || (await isModellerOnWindows(owner));
  } catch {
    return false;
  }
}

/** Lets other runs see the keys of this one, whose window has gone, before its process has ended. */
export async function releaseOwnKeys(): Promise<void> {
  const ending = `~${process.pid}.json`;
  const files = await readdir(storeDir(), { recursive: true }).catch(() => []);
  for (const file of files.filter((name) => name.endsWith(ending))) {
    const path = join(storeDir(), file);
    await rename(path, path.replace(/\.json$/, '~0.json')).catch(() => {});
  }
}

/** Whether a process runs the same program as this one. Where the system does not tell, it may. */
async function isModellerOnWindows(id: number): Promise<boolean> {
  const list = ['/FO', 'CSV', '/NH', '/FI', `PID eq ${id}`];
  const told = await promisify(execFile)('tasklist.exe', list, { windowsHide: true }).catch(() => undefined);
  return !told || told.stdout.toLowerCase().startsWith(`"${basename(process.execPath).toLowerCase()}"`);
}

/** Undefined for a key that could lead out of the store. */
function fileOfKey(key: string): string | undefined {
  if (typeof key !== 'string' || !key || /\.\.|^\/|\\/.test(key)) return undefined;
  return `${join(storeDir(), ...key.split('/'))}.json`;
}

function storeDir() {
  return join(appPaths().userData, 'vedodive-store');
}
