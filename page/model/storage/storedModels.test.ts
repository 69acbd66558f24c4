/*
 * Runs snapshots, versions, recent models, favourites and settings against stores held in memory.
 * Snapshots go to the stubbed desktop host, lists and settings to local storage. Both are renewed
 * before each test, and the fake clock starts at 0, so entries get small, known times that decide
 * their order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { linkedModel } from '../store/testing/storeFixture';
import { readAppSettings, writeAppSettings } from './appSettings';
import { addFavorite, addRecent, readFavorites, readRecents, removeFavorite } from './recentModels';
import { deleteRecoverySnapshot, listRecoverySnapshots, writeRecoverySnapshot } from './recoverySnapshots';
import { TestStorage } from './testing/testStorage';
import { modelCounts, readVersionIndex, readVersionText, removeVersion, writeVersion } from './versions';

const stored = new Map<string, string>();
/**
 * Handed to the storage as a function, so a test can lower it after the storage was made.
 */
let room = Number.POSITIVE_INFINITY;

beforeEach(() => {
  stored.clear();
  room = Number.POSITIVE_INFINITY;
  vi.stubGlobal('window', {
    desktop: {
      storeGet: async (key: string) => stored.get(key) ?? null,
      storeSet: async (key: string, text: string) => !!stored.set(key, text),
      // Map.delete answers false for a key that isn't there; the host's answer must still be true,
      // or the delete would throw.
      storeDel: async (key: string) => stored.delete(key) || true,
      storeList: async (prefix: string) => [...stored.keys()].filter((key) => key.startsWith(prefix)),
    },
  });
  vi.stubGlobal('localStorage', new TestStorage(() => room));
  vi.useFakeTimers({ now: 0 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Nobody opens two models in the same moment. */
const open = (name: string, model: Model, path?: string) => {
  // Lists are sorted by time, so entries of the same millisecond would have no order of their own.
  vi.advanceTimersByTime(1);
  addRecent(name, model, path);
};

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
  // The text is cut off and can't be parsed, so the listing has to leave it out instead of
  // failing.
  stored.set('recovery/broken', '{"at":9');
  expect([...stored.keys()][0]).toBe('recovery/%2E%2E%2F%2E%2E%2Fa');
  expect((await listRecoverySnapshots()).map(({ modelKey }) => modelKey)).toEqual(['b', '../../a']);
  await deleteRecoverySnapshot('../../a');
  expect(await listRecoverySnapshots()).toMatchObject([snapshot('b', 2)]);
});

test('versions written at the same time are all kept', async () => {
  await Promise.all([3, 1, 2].map((at) => writeVersion('m', { id: `v${at}`, at }, [`text ${at}`])));
  expect((await readVersionIndex('m')).map(({ id }) => id)).toEqual(['v3', 'v2', 'v1']);
  // Neither change may undo the other, though both start before either is through. The slices of
  // v4 read back as one text.
  await Promise.all([removeVersion('m', 'v3'), writeVersion('m', { id: 'v4', at: 4 }, ['text ', '4'])]);
  expect((await readVersionIndex('m')).map(({ id }) => id)).toEqual(['v4', 'v2', 'v1']);
  expect([await readVersionText('m', 'v3'), await readVersionText('m', 'v4')]).toEqual([null, 'text 4']);
});

test('a model opened again goes first, and old entries make room', () => {
  const model = linkedModel({ view: { home: 'analyse' } });
  // Only m5 to m24 fit the limit of 20. Opening m10 again moves it without adding one, and the
  // unsaved model then pushes out m5.
  for (let i = 0; i < 25; i++) open(`m${i}`, model, `/m${i}`);
  open('m10', model, '/m10');
  open('unsaved', model);
  const recents = readRecents();
  expect(recents).toHaveLength(20);
  expect(recents.slice(0, 3).map(({ name }) => name)).toEqual(['unsaved', 'm10', 'm24']);
  expect(recents[0].model).toEqual(model);
  // An entry with a path is read from its file again, so it keeps no copy of the model, only the
  // mark for its analyses.
  expect(recents[1]).toEqual({ name: 'm10', path: '/m10', analysis: true, ts: expect.any(Number) });

  // The list no longer fits with the whole unsaved model in it, so it is written a second time
  // with only names, times and paths.
  room = 2000;
  open('next', model, '/next');
  expect(readRecents()[1]).toEqual({ name: 'unsaved', ts: expect.any(Number) });
});

test('a list of an earlier version goes on', () => {
  // The first two have no name and are dropped. The times lie below 0, so that c, added at 0,
  // comes before a.
  const older = [1, 'nonsense', { name: 'b', ts: -1, path: '/b' }, { name: 'a', ts: -2, path: '/a' }];
  localStorage.setItem('zorvik.favorites.v1', JSON.stringify(older));
  removeFavorite('b', '/b');
  addFavorite('c', undefined, '/c');
  expect(readFavorites().map(({ name }) => name)).toEqual(['c', 'a']);
  // What is stored whole counts only as an array; a single record gives no entries.
  localStorage.setItem('zorvik.recents.v1', '{"name":"x"}');
  expect(readRecents()).toEqual([]);
});

test('there are six favourites', () => {
  for (let i = 0; i < 7; i++) {
    vi.advanceTimersByTime(1);
    addFavorite(`m${i}`, undefined, `/m${i}`);
  }
  // The seventh favourite has already pushed out m0 for good, so removing m6 leaves five.
  removeFavorite('m6', '/m6');
  expect(readFavorites().map(({ name }) => name)).toEqual(['m5', 'm4', 'm3', 'm2', 'm1']);
});

test('what two windows change at the same time is all there afterwards', () => {
  addFavorite('old', undefined, '/old');
  const [before, after] = [{ ...localStorage }, { ...localStorage } as Record<string, string>];
  const changes = [
    () => {
      addRecent('a', linkedModel(), '/a');
      writeAppSettings({ theme: 'dark' });
    },
    () => {
      addRecent('b', linkedModel(), '/b');
      removeFavorite('old', '/old');
      writeAppSettings({ uiScale: 1.25 });
    },
  ];
  // The host hands on which keys a window has changed.
  for (const change of changes) {
    // Each window starts from the same earlier state and doesn't see the other's changes.
    vi.stubGlobal('localStorage', Object.assign(new TestStorage(), before));
    change();
    // Only removed and changed keys are carried over. Were a list one single key, the second
    // window's text would replace the first one's, and a would be lost from the recent models.
    for (const key of Object.keys(before)) if (!(key in localStorage)) delete after[key];
    for (const [key, text] of Object.entries(localStorage)) if (before[key] !== text) after[key] = text;
  }
  vi.stubGlobal('localStorage', Object.assign(new TestStorage(), after));
  expect(readAppSettings()).toMatchObject({ theme: 'dark', uiScale: 1.25 });
  expect([readRecents().length, readFavorites().length]).toEqual([2, 0]);
});
