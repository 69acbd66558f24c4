import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UserLibraryBridge } from '../../../common/bridge/bridgeTypes';
import { listMyLibraryItems } from './myLibraryItems';
import { myLibrarySlug, saveMyLibraryItem, type UserItemDraft } from './saveMyLibraryItem';

let folder: string;

/** Keeps items on disk as the desktop host does. */
const library: Pick<UserLibraryBridge, 'list' | 'saveItem'> = {
  async list() {
    const items = readdirSync(folder).flatMap((slug) => {
      try {
        return [{ slug, item: JSON.parse(readFileSync(join(folder, slug, 'item.json'), 'utf8')), story: '' }];
      } catch {
        // A folder with a damaged item.json is left out of the list, yet its name stays taken on
        // disk.
        return [];
      }
    });
    return { dir: folder, items };
  },
  async saveItem(slug, files, remove = [], create = false) {
    const path = join(folder, slug);
    // Compares without regard to case, so 'dam' is refused beside 'Dam'. `exists` is what makes
    // the caller try another name.
    if (create && readdirSync(folder).some((name) => name.toLowerCase() === slug.toLowerCase()))
      return { ok: false, exists: true, message: 'Taken' };
    mkdirSync(path, { recursive: true });
    for (const [name, { text = '', base64 }] of Object.entries(files))
      writeFileSync(join(path, name), base64 === undefined ? text : Buffer.from(base64, 'base64'));
    // `force` lets a name that is already gone pass without an error.
    for (const name of remove) rmSync(join(path, name), { force: true });
    return { ok: true, dir: folder };
  },
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'my-library-'));
  vi.stubGlobal('window', { desktop: { userLibrary: library } });
});
afterEach(() => {
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true });
});

const draft = (title: string, more: Partial<UserItemDraft> = {}): UserItemDraft => ({
  ...{ title, summary: '', description: '', tags: [], domain: [], addImages: [], removeImages: [] },
  ...more,
});
const png = 'data:image/png;base64,AAAA';

test.each([
  ['Pumps: 2024/25 review', [], 'Pumps_ 2024_25 review'],
  [' Flood risk: v2/final ', [], 'Flood risk_ v2_final'],
  ['***', [], '_'],
  ['  ', [], 'Item'],
  ['Dam', ['Dam', 'Dam _2_'], 'Dam _3_'],
])('“%s” beside %j is kept in “%s”', (title, taken, slug) => {
  expect(myLibrarySlug(title, taken)).toBe(slug);
});

test('a new item never takes the folder of another, not even one that is not listed', async () => {
  mkdirSync(join(folder, 'Dam'));
  writeFileSync(join(folder, 'Dam', 'item.json'), 'damaged');
  expect(await saveMyLibraryItem(null, draft('dam'))).toBe('dam _2_');
  // Takes three attempts: 'Dam' and 'Dam _2_' both pass the case-sensitive check against the
  // listed 'dam _2_', but the host refuses them.
  expect(await saveMyLibraryItem(null, draft('Dam'))).toBe('Dam _3_');
  expect(readFileSync(join(folder, 'Dam', 'item.json'), 'utf8')).toBe('damaged');
});

test('an edited item keeps its model, and no new picture takes a removed one’s name', async () => {
  // 'x' is no data address, so it is skipped without using up a number: the pictures become 1 and
  // 2, not 1 and 3.
  const slug = await saveMyLibraryItem(null, draft('Pump', { modelText: 'M', addImages: [png, 'x', png] }));
  const [before] = await listMyLibraryItems();
  expect(before.images).toEqual(['image-1.png', 'image-2.png']);
  const changes = { addImages: ['data:image/jpeg;base64,AAAA'], removeImages: ['image-2.png'] };
  // Numbering goes on from the highest earlier name, removed ones included, hence image-3. The
  // draft has no `modelText`, so model.cmpx is not written and the old one stays.
  await saveMyLibraryItem(slug, draft('Pumps', changes), before);
  const [after] = await listMyLibraryItems();
  expect(after).toMatchObject({
    title: 'Pumps',
    images: ['image-1.png', 'image-3.jpg'],
    created: before.created,
  });
  expect(after).not.toHaveProperty('storyImages');
  expect(readdirSync(join(folder, slug)).sort()).toEqual([
    'image-1.png',
    'image-3.jpg',
    'item.json',
    'model.cmpx',
    'story.md',
  ]);
});

test('what the host says against a save reaches the user', async () => {
  // Without `exists` the refusal is final; the save throws its message instead of trying further
  // names.
  const saveItem = async () => ({ ok: false as const, message: 'Refused: not an item name.' });
  vi.stubGlobal('window', { desktop: { userLibrary: { ...library, saveItem } } });
  await expect(saveMyLibraryItem(null, draft('...'))).rejects.toThrow('Refused: not an item name.');
  vi.stubGlobal('window', {});
  await expect(saveMyLibraryItem(null, draft('A'))).rejects.toThrow('My Library needs the desktop app');
});
