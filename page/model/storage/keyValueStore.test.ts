/*
 * Checks the store through a stubbed desktop host, which is looked up anew at each call, and the
 * escaping of model ids.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { appStorage, modelKeyPart, readStoredNetworkClipboard, storeNetworkClipboard } from './keyValueStore';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('the host’s store is used where there is one, and a refused write is a failure', async () => {
  const kept = new Map<string, string>();
  let full = false;
  vi.stubGlobal('window', {
    desktop: {
      storeGet: async (key: string) => kept.get(key) ?? null,
      // Map.set answers the map, so a write gives true; when full, nothing is written and false
      // makes set throw.
      storeSet: async (key: string, text: string) => !full && !!kept.set(key, text),
    },
  });
  await storeNetworkClipboard('copied');
  expect(await readStoredNetworkClipboard()).toBe('copied');
  full = true;
  await expect(appStorage.set('recovery/m', '{}')).rejects.toThrow();
  // The clipboard swallows the same refusal, and the older text stays.
  await storeNetworkClipboard('more');
  expect(await readStoredNetworkClipboard()).toBe('copied');
});

test('an id from a file can’t leave its place in a key', () => {
  expect(modelKeyPart('../a\\b é')).toBe('%2E%2E%2Fa%5Cb%20%E9');
  expect(modelKeyPart('3f2a-9_B')).toBe('3f2a-9_B');
});
