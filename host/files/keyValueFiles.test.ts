/*
 * Checks the key-value store through the same requests that a page sends, registered on a test
 * platform before each test. A test sets, gets, lists or deletes with host.invoke, and where the
 * answer alone proves too little it looks at the files in the user folder. Refused writes log an
 * error, so console.error is silenced.
 */
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import { testPlatform, testUserFolder } from '../testing/testPlatform';
import { registerKeyValueFiles, releaseOwnKeys } from './keyValueFiles';

let folder: string;
let host: ReturnType<typeof testPlatform>;

beforeEach(() => {
  folder = testUserFolder();
  host = testPlatform(registerKeyValueFiles);
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

it('keeps, lists and deletes values by key', async () => {
  // Three million letters of two bytes each make a file of about 6 MB, so a cut or wrongly decoded
  // text would show.
  const long = 'é'.repeat(3_000_000);
  expect(await host.invoke('store:set', { key: 'versions/m1/index', value: 'first' })).toBe(true);
  expect(await host.invoke('store:set', { key: 'versions/m1/index', value: long })).toBe(true);
  // An empty text is a value like others, and the "%2E" in the key must come back from the list
  // undecoded.
  expect(await host.invoke('store:set', { key: 'versions/m1/v%2E1', value: '' })).toBe(true);
  expect(await host.invoke('store:get', { key: 'versions/m1/index' })).toBe(long);
  const listed = await host.invoke<string[]>('store:list', { prefix: 'versions/m1/' });
  expect(listed.sort()).toEqual(['versions/m1/index', 'versions/m1/v%2E1']);
  // Only the folder m1 lies directly under "versions/", and the list takes names that end in
  // ".json".
  expect(await host.invoke('store:list', { prefix: 'versions/' })).toEqual([]);

  for (let time = 0; time < 2; time++)
    expect(await host.invoke('store:del', { key: 'versions/m1/index' })).toBe(true);
  expect(await host.invoke('store:get', { key: 'versions/m1/index' })).toBeNull();
});

it('puts a value that comes in parts in place once all are there, in their order', async () => {
  const key = 'recovery/m';
  const send = (upload: string, position: number, text: string, isLast = false) =>
    host.invoke('store:setPart', { key, upload, position, text: new TextEncoder().encode(text), isLast });
  await host.invoke('store:set', { key, value: 'old' });
  // Two uploads for one key run side by side, told apart by their upload name. Neither has sent
  // its last part, so the old value still stands.
  expect([await send('a', 0, '{é'), await send('b', 0, 'other'), await send('a', 1, 'x')]).toEqual(
    Array(3).fill(true),
  );
  expect(await host.invoke('store:get', { key })).toBe('old');
  expect(await send('a', 2, '}', true)).toBe(true);
  expect(await host.invoke('store:get', { key })).toBe('{éx}');
  // One was lost, or came twice.
  expect([await send('b', 2, '!', true), await send('c', 1, '!', true)]).toEqual([false, false]);
  // Upload b held one part, so position 2 came where 1 was due; c held none, so 1 came where 0 was
  // due.
  expect(await host.invoke('store:get', { key })).toBe('{éx}');
});

it.each(['../x', 'a/../../x', '/x', 'a\\b', '', 7])('refuses the key %j and touches no file', async (key) => {
  // From the store's folder, "../x" would lead to this very file.
  writeFileSync(join(folder, 'x.json'), 'outside');
  const before = readdirSync(folder, { recursive: true });
  expect(await host.invoke('store:get', { key })).toBeNull();
  expect(await host.invoke('store:set', { key, value: 'new' })).toBe(false);
  expect(await host.invoke('store:del', { key })).toBe(false);
  expect(readdirSync(folder, { recursive: true })).toEqual(before);
});

it('lists what a run keeps for itself to others only once that run has ended', async () => {
  const key = (run: number) => `recovery/m~${run}`;
  // This process is the run, its parent another, and no process has so large an id.
  const [own, other, ended] = [process.pid, process.ppid, 2 ** 30].map(key);
  for (const each of [own, other, ended]) await host.invoke('store:set', { key: each, value: 'x' });
  const listed = await host.invoke<string[]>('store:list', { prefix: 'recovery/' });
  // The parent still runs, so its key stays hidden. The key of this process is listed as its own,
  // and the last one because no process answers to 1073741824.
  expect(listed.sort()).toEqual([ended, own].sort());
  // One whose window has gone can take long to end.
  await releaseOwnKeys();
  // The key is renamed to end in "~0", and 0 counts as no owner, so other runs list it at once.
  expect(await host.invoke('store:list', { prefix: 'recovery/' })).toContain(`${own}~0`);
});

it('does not take a value that is no text', async () => {
  expect(await host.invoke('store:set', { key: 'a', value: { text: 'x' } })).toBe(false);
  // The type is checked before anything is written, so no file may appear.
  expect(existsSync(join(folder, 'vedodive-store', 'a.json'))).toBe(false);
  expect(await host.invoke('store:list', { prefix: '../' })).toEqual([]);
});
