import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { linkedModel } from '../store/testing/storeFixture';
import { addFavorite, addRecent, readFavorites, readRecents, removeFavorite } from './recentModels';
import { deleteRecoverySnapshot, listRecoverySnapshots, writeRecoverySnapshot } from './recoverySnapshots';
import { modelCounts, readVersionIndex, readVersionText, removeVersion, writeVersion } from './versions';

const stored = new Map<string, string>();
let room = Number.POSITIVE_INFINITY;

beforeEach(() => {
  stored.clear();
  room = Number.POSITIVE_INFINITY;
  vi.stubGlobal('window', {
    desktop: {
      storeGet: async (key: string) => stored.get(key) ?? null,
      storeSet: async (key: string, text: string) => !!stored.set(key, text),
      storeDel: async (key: string) => stored.delete(key) || true,
      storeList: async (prefix: string) => [...stored.keys()].filter((key) => key.startsWith(prefix)),
    },
  });
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => {
      if (text.length > room) throw new Error('QuotaExceededError');
      stored.set(key, text);
    },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

test('recovery snapshots come newest first, whatever the model’s id is and what else is stored', async () => {
  const snapshot = (modelKey: string, at: number) => ({
    modelKey,
    at,
    fileName: null,
    contents: '{}',
    counts: modelCounts(linkedModel()),
  });
  await writeRecoverySnapshot(snapshot('../../a', 1));
  await writeRecoverySnapshot(snapshot('b', 2));
  stored.set('recovery/broken', '{"at":9');
  expect([...stored.keys()][0]).toBe('recovery/%2E%2E%2F%2E%2E%2Fa');
  expect((await listRecoverySnapshots()).map(({ modelKey }) => modelKey)).toEqual(['b', '../../a']);
  await deleteRecoverySnapshot('../../a');
  expect(await listRecoverySnapshots()).toMatchObject([snapshot('b', 2)]);
});

test('versions written at the same time are all kept', async () => {
  await Promise.all([3, 1, 2].map((at) => writeVersion('m', { id: `v${at}`, at }, [`text ${at}`])));
  expect((await readVersionIndex('m')).map(({ id }) => id)).toEqual(['v3', 'v2', 'v1']);
  await Promise.all([removeVersion('m', 'v3'), writeVersion('m', { id: 'v4', at: 4 }, ['text ', '4'])]);
  expect((await readVersionIndex('m')).map(({ id }) => id)).toEqual(['v4', 'v2', 'v1']);
  expect([await readVersionText('m', 'v3'), await readVersionText('m', 'v4')]).toEqual([null, 'text 4']);
});

test('a model opened again goes first, and old entries make room', () => {
  const model = linkedModel({ view: { home: 'analyse' } });
  for (let i = 0; i < 25; i++) addRecent(`m${i}`, model, `/m${i}`);
  addRecent('m10', model, '/m10');
  addRecent('unsaved', model);
  const recents = readRecents();
  expect(recents).toHaveLength(20);
  expect(recents.slice(0, 3).map(({ name }) => name)).toEqual(['unsaved', 'm10', 'm24']);
  expect(recents[0].model).toEqual(model);
  expect(recents[1]).toEqual({ name: 'm10', path: '/m10', analysis: true, ts: expect.any(Number) });

  room = 2000;
  addRecent('next', model, '/next');
  expect(readRecents()[1]).toEqual({ name: 'unsaved', ts: expect.any(Number) });
  stored.set('zorvik.recents.v1', '{"name":"x"}');
  expect(readRecents()).toEqual([]);
});

test('there are six favourites', () => {
  for (let i = 0; i < 7; i++) addFavorite(`m${i}`, undefined, `/m${i}`);
  removeFavorite('m6', '/m6');
  expect(readFavorites().map(({ name }) => name)).toEqual(['m5', 'm4', 'm3', 'm2', 'm1']);
});
