import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { writeFileWhole } from '../files/writeFileWhole';
import { appPaths } from '../platform/index';
import { powershell } from './powershell';

/** The key file that the maker's applications share. */
interface StoredKey {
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

const keyFile = () => join(appPaths().home, '.zorvik', 'llm', 'openrouter.json');

let cached: { modified: number; key: string } | undefined;

/** The stored OpenRouter key; "" when there is none or it cannot be read. */
export async function readLlmKey(): Promise<string> {
  const status = await stat(keyFile()).catch(() => undefined);
  if (!status) {
    cached = undefined;
    return '';
  }
  const modified = status.mtimeMs;
  if (cached?.modified === modified) return cached.key;
  try {
    const key = (await readStored()).trim();
    if (key) checkKey(key);
    cached = { modified, key };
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
  // The other applications could not read what only this one can decrypt: elsewhere the file's mode protects the key.
  const stored: StoredKey =
    process.platform === 'win32'
      ? { version: 1, protection: 'dpapi-user', key: (await powershell(PROTECT, key)).trim() }
      : { version: 1, protection: 'file-permissions', key };
  const file = keyFile();
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  await writeFileWhole(file, JSON.stringify(stored, null, 2), { mode: 0o600 });
  cached = { modified: (await stat(file)).mtimeMs, key };
}

export async function hasLlmKey(): Promise<boolean> {
  return existsSync(keyFile());
}

async function readStored() {
  const { protection, key } = parsed(await readFile(keyFile(), 'utf8'));
  if (typeof key !== 'string') return '';
  if (protection === 'dpapi-user') return powershell(UNPROTECT, key);
  return protection === 'file-permissions' ? key : '';
}

/** The parser's own message quotes the text, and with it the key. */
function parsed(text: string): Partial<StoredKey> {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    throw new Error('The key file is not valid JSON.');
  }
}

async function removeKey() {
  await rm(keyFile(), { force: true }).catch((error) =>
    console.error('[llmKey] could not remove the stored key', error),
  );
  cached = undefined;
}

/** A request with any other character in its headers fails, with a message that quotes the key. */
function checkKey(key: string) {
  if (!/^[\x21-\x7e]+$/.test(key)) {
    throw new Error('The key holds blanks or letters that no OpenRouter key has. Copy it again.');
  }
}
