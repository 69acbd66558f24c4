import { execFile } from 'node:child_process';
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { powershell } from '../assistant/powershell';
import { writeFileWhole } from '../files/writeFileWhole';
import { appPaths } from './appPaths';

/** One text kept encrypted in a file. */
export interface SecureStore {
  /** The text, or null when none is kept or it cannot be decrypted by this user on this machine. */
  read(): Promise<string | null>;
  /** Keeps the text; null removes the file. */
  write(text: string | null): Promise<void>;
}

const KEY_FILE = 'secure-store.key';
const KEYCHAIN_ENTRY = 'Zorvik vedodive secure storage';
const WINDOWS_PROTECTION = ['Protect', 'Unprotect'].map(
  (step) =>
    'Add-Type -AssemblyName System.Security; ' +
    '$bytes = [Convert]::FromBase64String([Console]::In.ReadToEnd().Trim()); ' +
    `[Console]::Out.Write([Convert]::ToBase64String([Security.Cryptography.ProtectedData]::${step}($bytes, $null, 'CurrentUser')))`,
);

let key: Promise<Buffer> | undefined;

export function secureStore(file: string): SecureStore {
  return {
    async read() {
      try {
        const bytes = await readFile(file);
        const cipher = createDecipheriv('aes-256-gcm', await encryptionKey(), bytes.subarray(0, 12));
        cipher.setAuthTag(bytes.subarray(12, 28));
        return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString('utf8');
      } catch {
        return null;
      }
    },
    async write(text) {
      if (text === null) return rm(file, { force: true });
      const start = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', await encryptionKey(), start);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      await mkdir(dirname(file), { recursive: true });
      await writeFileWhole(file, Buffer.concat([start, cipher.getAuthTag(), body]));
    },
  };
}

/** One random key for this user, made at first use and kept by the operating system. */
function encryptionKey() {
  key ??= storedKey().catch((error) => {
    key = undefined;
    throw error;
  });
  return key;
}

async function storedKey() {
  // A run in a folder of its own leaves the user's key ring alone.
  const own = process.env.ZORVIK_USER_DATA;
  if (process.platform === 'win32') return windowsKey();
  if (process.platform === 'darwin' && !own) return keychainKey();
  return (!own && (await keyRingKey())) || keyFile((bytes) => bytes.toString('base64'), fromBase64);
}

/** Data protection binds the key to the user's account; the file alone is worthless elsewhere. */
function windowsKey() {
  const [protect, unprotect] = WINDOWS_PROTECTION;
  return keyFile(
    async (bytes) => (await powershell(protect!, bytes.toString('base64'))).trim(),
    async (text) => fromBase64(await powershell(unprotect!, text)),
  );
}

async function keychainKey() {
  const entry = ['-s', KEYCHAIN_ENTRY, '-a', 'modeller'];
  const found = await run('security', ['find-generic-password', ...entry, '-w']);
  if (found.code === 0) return fromBase64(found.output);
  const made = randomBytes(32);
  // The command goes in on standard input, since a command line can be read by others.
  const command = `add-generic-password -s "${KEYCHAIN_ENTRY}" -a modeller -w "${made.toString('base64')}"\n`;
  const added = await run('security', ['-i'], command);
  if (added.code !== 0) throw new Error('The keychain did not take the key for the stored sign-in.');
  return made;
}

/** The desktop's key ring, where there is one; else nothing. */
async function keyRingKey() {
  const entry = ['application', 'zorvik-vedodive'];
  const found = await run('secret-tool', ['lookup', ...entry]);
  if (found.code === 0 && found.output) return fromBase64(found.output);
  const made = randomBytes(32);
  const label = `--label=${KEYCHAIN_ENTRY}`;
  const stored = await run('secret-tool', ['store', label, ...entry], made.toString('base64'));
  return stored.code === 0 ? made : undefined;
}

/** A file that only the user may read, its text protected further where the system can do that. */
async function keyFile(
  protect: (bytes: Buffer) => string | Promise<string>,
  unprotect: (text: string) => Buffer | Promise<Buffer>,
) {
  const file = join(appPaths().userData, KEY_FILE);
  const text = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
  if (text) return unprotect(text);
  const made = randomBytes(32);
  await mkdir(dirname(file), { recursive: true });
  await writeFileWhole(file, await protect(made), { mode: 0o600 });
  return made;
}

const fromBase64 = (text: string) => Buffer.from(text.trim(), 'base64');

function run(command: string, commandArguments: string[], input = '') {
  return new Promise<{ code: number; output: string }>((settle) => {
    const child = execFile(command, commandArguments, { timeout: 30_000 }, (error, output) =>
      settle({ code: error ? 1 : 0, output }),
    );
    child.stdin?.on('error', () => {});
    child.stdin?.end(input);
  });
}
