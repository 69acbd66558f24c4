import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { testUserFolder } from '../testing/testPlatform';
import type { BrowserPipe } from './browserPipe';
import { sharePageStorage } from './pageStorage';

const slowDisk = vi.hoisted(() => ({ ready: Promise.resolve() }));
vi.mock('../files/writeFileWhole', async (original) => {
  const { writeFileWhole } = await original<typeof import('../files/writeFileWhole')>();
  const late: typeof writeFileWhole = (...given) => slowDisk.ready.then(() => writeFileWhole(...given));
  return { writeFileWhole: late };
});

it('loses no setting that was changed while the last was still being written, or the disk was full', async () => {
  const folder = testUserFolder();
  const listeners: Record<string, (message: object, from: string) => void> = {};
  const pipe = {
    on: (event: string, listener: (typeof listeners)[string]) => void (listeners[event] = listener),
    send: async () => ({}),
  } as unknown as BrowserPipe;
  const origin = 'http://127.0.0.1:1';
  const storage = await sharePageStorage(pipe, 'page', origin);
  const change = (key: string) => {
    const storageId = { isLocalStorage: true, storageKey: origin };
    listeners['DOMStorage.domStorageItemAdded']!({ storageId, key, newValue: 'x' }, 'page');
  };

  let goOn = () => {};
  slowDisk.ready = new Promise((settle) => {
    goOn = settle;
  });
  change('first');
  const firstWrite = storage.finish();
  change('second');
  const secondWrite = storage.finish();
  goOn();
  await Promise.all([firstWrite, secondWrite]);
  slowDisk.ready = Promise.reject(new Error('ENOSPC'));
  change('third');
  await storage.finish();
  slowDisk.ready = Promise.resolve();
  await storage.finish();
  expect(JSON.parse(readFileSync(join(folder, 'page-storage.json'), 'utf8'))).toEqual({
    first: 'x',
    second: 'x',
    third: 'x',
  });
});
