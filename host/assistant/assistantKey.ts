import { mkdir, readFile, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { writeFileWhole } from '../files/writeFileWhole';
import { appPaths, secureStore } from '../platform/index';
import { powershell } from './powershell';

/** The key file that the maker's applications share. */
interface SharedKey {
  version: 1;
  /** "dpapi-user": `key` is protected for the Windows user, in Base64. "file-permissions": it is the key itself. */
  protection: 'dpapi-user' | 'file-permissions';
  key: string;
}

/** Tells this use of the data protection from others; no secret. Every application that shares the file has the same. */
const ENTROPY = 'zorvik-openrouter-1';
const [PROTECT, UNPROTECT] = [
  ['Protect', '[Text.Encoding]::UTF8.GetBytes($text)', '[Convert]::ToBase64String($result)'],
  ['Unprotect', '[Convert]::FromBase64String($text.Trim())', '[Text.Encoding]::UTF8.GetString($result)'],
].map(
  ([step, bytes, output]) =>
    'Add-Type -AssemblyName System.Security; $text = [Console]::In.ReadToEnd(); ' +
    `$entropy = [Text.Encoding]::UTF8.GetBytes('${ENTROPY}'); ` +
    `$result = [Security.Cryptography.ProtectedData]::${step}(${bytes}, $entropy, 'CurrentUser'); ` +
    `[Console]::Out.Write(${output})`,
) as [string, string];

const windows = process.platform === 'win32';
const sharedFile = () => join(appPaths().home, '.zorvik', 'llm', 'openrouter.json');
const ownFile = () => join(appPaths().userData, 'assistant-key.dat');

let cached: { file: string; modified: number; key: string } | undefined;

/** The stored OpenRouter key; "" when there is none or it cannot be read. */
export async function readLlmKey(): Promise<string> {
  const stored = await newestFile();
  if (!stored) {
    cached = undefined;
    return '';
  }
  if (cached?.file === stored.file && cached.modified === stored.modified) return cached.key;
  try {
    const key = (stored.file === ownFile() ? await readOwn() : await readShared()).trim();
    if (key) checkKey(key);
    cached = { ...stored, key };
    return key;
  } catch (error) {
    console.error('[llmKey] could not read the stored key', error);
    return '';
  }
}

/** Stores the key; an empty one removes it. */
export async function writeLlmKey(text: string): Promise<void> {
  const key = text.trim();
  if (!key) return removeKey();
  checkKey(key);
  const file = windows ? sharedFile() : ownFile();
  await mkdir(dirname(file), { recursive: true });
  if (windows) {
    const shared: SharedKey = {
      version: 1,
      protection: 'dpapi-user',
      key: (await powershell(PROTECT, key)).trim(),
    };
    await writeFileWhole(file, JSON.stringify(shared, null, 2), { mode: 0o600 });
  } else {
    await secureStore(file).write(key);
  }
  cached = { file, modified: (await stat(file)).mtimeMs, key };
}

export async function hasLlmKey(): Promise<boolean> {
  return Boolean(await newestFile());
}

/**
 * Only Windows can protect the shared file so that the other applications can read it. Elsewhere the key saved here is
 * encrypted in a file of our own, and the key that was saved last counts.
 */
async function newestFile() {
  const files = windows ? [sharedFile()] : [ownFile(), sharedFile()];
  const found = await Promise.all(
    files.map(async (file) => {
      const status = await stat(file).catch(() => undefined);
      return status ? [{ file, modified: status.mtimeMs }] : [];
    }),
  );
  return found.flat().sort((one, other) => other.modified - one.modified)[0];
}

async function readOwn() {
  const key = await secureStore(ownFile()).read();
  if (key === null) throw new Error('It was encrypted for another user or computer, or the file is damaged.');
  return key;
}

async function readShared() {
  const { protection, key } = parsed(await readFile(sharedFile(), 'utf8'));
  if (typeof key !== 'string') return '';
  if (protection === 'dpapi-user') return powershell(UNPROTECT, key);
  return protection === 'file-permissions' ? key : '';
}

/** The parser's own message quotes the text, and with it the key. */
function parsed(text: string): Partial<SharedKey> {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    throw new Error('The key file is not valid JSON.');
  }
}

async function removeKey() {
  for (const file of [ownFile(), sharedFile()]) {
    await rm(file, { force: true }).catch((error) =>
      console.error('[llmKey] could not remove the stored key', error),
    );
  }
  cached = undefined;
}

/** A request with any other character in its headers fails, with a message that quotes the key. */
function checkKey(key: string) {
  if (!/^[\x21-\x7e]+$/.test(key)) {
    throw new Error('The key holds blanks or letters that no OpenRouter key has. Copy it again.');
  }
}
