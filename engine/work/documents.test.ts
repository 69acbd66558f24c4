/*
 * Checks what the held store drops and what it keeps as memory runs short. The sizes matter:
 * documents and spare values start to go above 0.6 of the limit given to the store, so each test
 * picks its limit and packet sizes to land just where it wants.
 */
import { expect, test } from 'vitest';
import { createHeldStore } from './documents';

const text = new Uint8Array(new SharedArrayBuffer(1));
const packet = (columnBytes: number) => ({
  bytes: new Uint8Array(0),
  columns: [new SharedArrayBuffer(columnBytes)],
});

test('documents of many windows stay while there is room, but not all edits of one', () => {
  const store = createHeldStore(1000);
  for (let i = 0; i < 30; i++) store.keepDocument({ token: `a${i}`, modelId: `${i}`, text });
  // The documents take 38 bytes at most, far below 600, so only the limit of eight per model acts:
  // edits 22 to 29 remain.
  for (let i = 0; i < 30; i++) store.keepDocument({ token: `edit ${i}`, modelId: 'edited', text });
  expect(store.document('a0')).toBeDefined();
  expect(store.document('edit 29')).toBeDefined();
  expect(store.document('edit 20')).toBeUndefined();
});

test('when memory is short, values live as long as a document of their model', () => {
  // The threshold is 0.6 bytes, so anything held exceeds it and only the minimum of eight
  // documents stays.
  const store = createHeldStore(1);
  store.keepDocument({ token: 'a1', modelId: 'a', text });
  store.put('a', 'case', packet(1), false);
  store.keepDocument({ token: 'a2', modelId: 'a', text });
  // With `b6` there are nine documents, so `a1` goes; `a2` still holds the values of `a`.
  for (let i = 0; i < 7; i++) store.keepDocument({ token: `b${i}`, modelId: 'b', text });
  expect(store.document('a1')).toBeUndefined();
  expect(store.get('a', 'case')).toBeDefined();

  // Reading a token keeps its document, so the next to go is another one.
  expect(store.document('a2')).toBeDefined();
  store.keepDocument({ token: 'c', modelId: 'c', text });
  expect(store.document('b0')).toBeUndefined();
  // `d0` to `d5` push out `b1` to `b6`, then `d6` pushes out `a2`, the last document of `a`, and
  // its values go with it.
  for (let i = 0; i < 8; i++) store.keepDocument({ token: `d${i}`, modelId: 'd', text });
  expect(store.get('a', 'case')).toBeUndefined();
});

test('when memory gets short, the longest unused draws go and figures stay', () => {
  const store = createHeldStore(1000);
  store.put('a', 'figures', packet(200), false);
  store.put('a', 'draws 1', packet(150), true);
  store.put('a', 'draws 2', packet(150), true);
  store.get('a', 'draws 1');
  // This makes 700 bytes against 600; `draws 1` was just read, so `draws 2` goes and 550 remain.
  store.put('b', 'draws 3', packet(200), true);
  expect(store.keys('a')).toEqual(['figures', 'draws 1']);

  // A group of networks shares its columns: they count once.
  const shared = packet(100);
  // Now 650 bytes, so `draws 1` goes too, leaving 500.
  store.put('b', 'draws 4', shared, true);
  expect(store.keys('a')).toEqual(['figures']);
  for (let i = 0; i < 20; i++) store.put('b', `network ${i}`, shared, true);
  expect(store.keys('b')).toHaveLength(22);
});
