import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileWhole } from '../files/writeFileWhole';
import { appPaths } from './appPaths';
import type { BrowserPipe } from './browserPipe';

const WRITE_AFTER = 200;

type Texts = Record<string, string>;

/**
 * Keeps the page's local storage in one file, since every copy of the application that runs has a browser
 * folder of its own. A new window starts with what the file holds. Of a key that two windows change, the later text
 * stands: what is changed by itself has a key of its own.
 */
export async function sharePageStorage(pipe: BrowserPipe, session: string, origin: string) {
  const file = join(appPaths().userData, 'page-storage.json');
  let changes: Record<string, string | null> = {};
  let timer: NodeJS.Timeout | undefined;
  let written: Promise<void> = Promise.resolve();

  const note = (key: string, value: string | null) => {
    changes[key] = value;
    timer ??= setTimeout(write, WRITE_AFTER);
  };
  const write = () => {
    timer = undefined;
    // Settings that cannot be written stop nothing.
    written = written.then(writeChanges).catch(() => {});
  };
  // Read again before each write, and after the last: another copy may have changed other keys.
  const writeChanges = async () => {
    const taken = changes;
    changes = {};
    const all = Object.entries({ ...readTexts(file), ...taken }).filter(([, value]) => value !== null);
    try {
      await writeFileWhole(file, JSON.stringify(Object.fromEntries(all)), { mode: 0o600 });
    } catch (error) {
      // They go with the next change, or when the window closes.
      changes = { ...taken, ...changes };
      throw error;
    }
  };

  const listen = (event: string, take: (message: { key: string; newValue: string }) => void) =>
    pipe.on(`DOMStorage.${event}`, (message, from) => {
      const { isLocalStorage, storageKey, securityOrigin = storageKey } = message.storageId;
      if (from === session && isLocalStorage && securityOrigin?.startsWith(origin)) take(message);
    });
  listen('domStorageItemAdded', ({ key, newValue }) => note(key, newValue));
  listen('domStorageItemUpdated', ({ key, newValue }) => note(key, newValue));
  listen('domStorageItemRemoved', ({ key }) => note(key, null));
  listen('domStorageItemsCleared', () => {
    for (const key of Object.keys(readTexts(file) ?? {})) note(key, null);
  });
  await pipe.send('DOMStorage.enable', {}, session);

  const kept = readTexts(file);
  return {
    /** A script for the first load only: it gives the page what the file holds. */
    start: kept ? `if (window === top) (${fillStorage})(${JSON.stringify(kept)});` : '',
    /** Settles when all changes are in the file. */
    async finish() {
      clearTimeout(timer);
      if (Object.keys(changes).length) write();
      await written;
    },
  };
}

/** Runs in the page, as text. */
const fillStorage = `function (kept) {
  for (const key of Object.keys(localStorage)) if (!(key in kept)) localStorage.removeItem(key);
  for (const key in kept) if (localStorage.getItem(key) !== kept[key]) localStorage.setItem(key, kept[key]);
}`;

function readTexts(file: string): Texts | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? undefined;
  } catch {
    return undefined;
  }
}
