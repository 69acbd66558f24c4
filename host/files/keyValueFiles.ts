import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { appPaths, type Platform } from '../platform/index';
import { writeFileWhole } from './writeFileWhole';

/** The page's own larger records, one file for each key such as "recovery/<model id>". */
export function registerKeyValueFiles(platform: Platform) {
  platform.onRequest<{ key: string }>('store:get', ({ key }) => getValue(key));
  platform.onRequest<{ key: string; value: string }>('store:set', ({ key, value }) => setValue(key, value));
  platform.onRequest<{ key: string }>('store:del', ({ key }) => deleteValue(key));
  platform.onRequest<{ prefix: string }>('store:list', ({ prefix }) => listKeys(prefix));
}

async function getValue(key: string): Promise<string | null> {
  const file = fileOfKey(key);
  return file ? readFile(file, 'utf8').catch(() => null) : null;
}

async function setValue(key: string, value: string): Promise<boolean> {
  const file = fileOfKey(key);
  if (!file) return false;
  try {
    if (typeof value !== 'string') throw new TypeError('The value is not text');
    await mkdir(dirname(file), { recursive: true });
    await writeFileWhole(file, value);
    return true;
  } catch (error) {
    console.error('[store:set] write failed', error);
    return false;
  }
}

async function deleteValue(key: string): Promise<boolean> {
  const file = fileOfKey(key);
  if (!file) return false;
  return rm(file, { force: true }).then(
    () => true,
    () => false,
  );
}

/** The keys directly under a prefix that ends in "/"; those in deeper folders are not listed. */
async function listKeys(prefix: string): Promise<string[]> {
  if (typeof prefix !== 'string' || prefix.includes('..')) return [];
  const names = await readdir(join(storeDir(), ...prefix.split('/').filter(Boolean))).catch(() => []);
  return names
    .filter((name) => name.endsWith('.json'))
    .map((name) => prefix + name.slice(0, -'.json'.length));
}

/** Undefined for a key that could lead out of the store. */
function fileOfKey(key: string): string | undefined {
  if (typeof key !== 'string' || !key || /\.\.|^\/|\\/.test(key)) return undefined;
  return `${join(storeDir(), ...key.split('/'))}.json`;
}

function storeDir() {
  return join(appPaths().userData, 'vedodive-store');
}
