import type { DesktopBridge } from '../../../common/bridge/bridgeTypes';
import { newUuid } from '../../../common/document/ids';

/** Texts that the page keeps outside model files. */
interface AppStorage {
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  /** Sets a long text and lets the page go on after each part. The old text stays when the signal comes first. */
  setInParts(key: string, parts: Iterable<string>, signal?: AbortSignal): Promise<void>;
  delete(key: string): Promise<void>;
  /** The keys that begin with the prefix. */
  list(prefix: string): Promise<string[]>;
}

/** Sending so many characters takes a few milliseconds. */
export const PART_LENGTH = 500_000;

const DATABASE = 'zorvik-modeller-store';
const OBJECTS = 'kv';
const NETWORK_CLIPBOARD = 'clipboard/networks';

/** The host's store, or the browser's database where the page runs without the host. */
export const appStorage: AppStorage = {
  get: (key) => storage().get(key),
  set: (key, text) => storage().set(key, text),
  setInParts: (key, parts, signal) => storage().setInParts(key, parts, signal),
  delete: (key) => storage().delete(key),
  list: (prefix) => storage().list(prefix),
};

/** A model's id as part of a key. Ids come from files, and keys become paths. */
export function modelKeyPart(modelId: string): string {
  return modelId.replace(
    /[^A-Za-z0-9_-]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`,
  );
}

/** Keeps copied networks for another window or a later start; without a store they are only in the clipboard. */
export async function storeNetworkClipboard(text: string): Promise<void> {
  await appStorage.set(NETWORK_CLIPBOARD, text).catch(() => {});
}

export async function readStoredNetworkClipboard(): Promise<string | null> {
  return appStorage.get(NETWORK_CLIPBOARD).catch(() => null);
}

function storage(): AppStorage {
  const desktop = typeof window === 'undefined' ? undefined : window.desktop;
  return desktop?.storeGet ? hostStorage(desktop) : databaseStorage;
}

function hostStorage(desktop: DesktopBridge): AppStorage {
  const done = (ok: boolean) => {
    if (!ok) throw new Error('The application’s own store could not be changed.');
  };
  return {
    get: (key) => desktop.storeGet(key),
    set: async (key, text) => done(await desktop.storeSet(key, text)),
    async setInParts(key, parts, signal) {
      const upload = newUuid();
      const encoder = new TextEncoder();
      let position = 0;
      const send = async (text: string, isLast: boolean) => {
        signal?.throwIfAborted();
        const part = { key, upload, position: position++, text: encoder.encode(text), isLast };
        done(await desktop.storeSetPart(part));
      };
      for (const part of parts) await send(part, false);
      await send('', true);
    },
    delete: async (key) => done(await desktop.storeDel(key)),
    list: (prefix) => desktop.storeList(prefix),
  };
}

const databaseStorage: AppStorage = {
  get: async (key) => (await request<string | undefined>('readonly', (store) => store.get(key))) ?? null,
  set: async (key, text) => {
    await request('readwrite', (store) => store.put(text, key));
  },
  async setInParts(key, parts, signal) {
    const text = [...parts].join('');
    signal?.throwIfAborted();
    await databaseStorage.set(key, text);
  },
  delete: async (key) => {
    await request('readwrite', (store) => store.delete(key));
  },
  list: async (prefix) => {
    const keys = await request('readonly', (store) => store.getAllKeys());
    return keys.map(String).filter((key) => key.startsWith(prefix));
  },
};

let database: Promise<IDBDatabase> | undefined;

function openDatabase(): Promise<IDBDatabase> {
  database ??= new Promise((resolve, reject) => {
    const opening = indexedDB.open(DATABASE, 1);
    opening.onupgradeneeded = () => {
      if (!opening.result.objectStoreNames.contains(OBJECTS)) opening.result.createObjectStore(OBJECTS);
    };
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error);
  });
  return database;
}

async function request<T>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<T>,
): Promise<T> {
  const transaction = (await openDatabase()).transaction(OBJECTS, mode);
  const asked = ask(transaction.objectStore(OBJECTS));
  return new Promise((resolve, reject) => {
    // A write counts once the whole transaction is through.
    transaction.oncomplete = () => resolve(asked.result);
    transaction.onerror = () => reject(asked.error ?? transaction.error);
    transaction.onabort = () => reject(transaction.error);
  });
}
