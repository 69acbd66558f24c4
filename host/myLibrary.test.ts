/*
 * Runs the library's requests against a real folder made for each test. The test platform takes
 * the handlers from registerMyLibrary, and host.invoke calls them as the page would, while item()
 * and slugs() prepare and sum up what is on disk. The module is loaded anew each time because it
 * remembers its notice between calls. Covered are saving and deleting, odd folder names, refused
 * paths, the rename of the earlier folder and the user's own choice.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import type { UserLibraryEntry } from '../common/bridge/bridgeTypes';
import { testPlatform, testUserFolder } from './testing/testPlatform';

let folder: string;
let dir: string;
let host: ReturnType<typeof testPlatform>;
/**
 * Only the type is taken here; a normal import would bring in one module for the whole run, with
 * the notice of an earlier test.
 */
let library: typeof import('./myLibrary');

beforeEach(async () => {
  folder = testUserFolder();
  dir = join(folder, 'Zorvik vedodive', 'My Library');
  // The notice is kept for a whole run.
  vi.resetModules();
  library = await import('./myLibrary');
  host = testPlatform(library.registerMyLibrary);
  // Many tests provoke failures that the handlers log, which would clutter the output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/**
 * Writes past the requests, so a test can set up names and damaged contents that saveItem is not
 * asked to produce.
 */
function item(slug: string, files: Record<string, string> = { 'item.json': '{"title":"x"}' }) {
  mkdirSync(join(dir, slug), { recursive: true });
  for (const [name, text] of Object.entries(files)) writeFileSync(join(dir, slug, name), text);
}

const slugs = async () =>
  (await host.invoke<{ items: UserLibraryEntry[] }>('userlib:list')).items.map(({ slug }) => slug).sort();

it('saves, lists, reads and deletes an item', async () => {
  const files = {
    'item.json': { text: '{"title":"Dam"}' },
    'a.png': { base64: 'AP8=' },
    'b.png': { text: '' },
  };
  // b.png is both written and removed: removals come last, so it must be gone afterwards. The name
  // "gone" was never there and must not make the request fail.
  const saved = await host.invoke('userlib:saveItem', { slug: 'Dam: 1', files, remove: ['b.png', 'gone'] });
  expect(saved).toEqual({ ok: true, dir });
  // The list leaves out both folders: this one because its item.json cannot be parsed, the next
  // because it has none.
  item('damaged', { 'item.json': '{' });
  item('no item', {});
  expect(await host.invoke('userlib:list')).toEqual({
    dir,
    items: [{ slug: 'Dam_ 1', item: { title: 'Dam' }, story: '' }],
  });
  const image = { slug: 'Dam_ 1', file: 'a.png', binary: true };
  expect(await host.invoke('userlib:readFile', image)).toBe('AP8=');
  expect(readdirSync(join(dir, 'Dam_ 1')).sort()).toEqual(['a.png', 'item.json']);
  expect(await host.invoke('userlib:deleteItem', { slug: 'Dam_ 1' })).toEqual({ ok: true });
  expect(await slugs()).toEqual([]);
});

it('takes an existing folder by its own name, and deletes items only', async () => {
  item('Dämme é');
  // A second folder with a similar, plainer name shows that a request for the first reaches
  // exactly that one.
  item('D_mme _');
  item('papers', { 'thesis.doc': 'keep' });
  expect(await host.invoke('userlib:readFile', { slug: 'Dämme é', file: 'item.json' })).toContain('title');
  expect(await host.invoke('userlib:deleteItem', { slug: 'Dämme é' })).toEqual({ ok: true });
  expect(await slugs()).toEqual(['D_mme _']);
  // Without an item.json a folder is no item, so deleting is refused, just as for a folder that
  // doesn't exist.
  for (const slug of ['papers', 'gone'])
    expect(await host.invoke('userlib:deleteItem', { slug })).toMatchObject({ ok: false });
  expect(existsSync(join(dir, 'papers', 'thesis.doc'))).toBe(true);
});

it('never takes a folder that exists for a new item', async () => {
  // The damaged item is missing from the list, yet its folder still holds the name.
  item('dam', { 'item.json': '{' });
  const files = { 'item.json': { text: '{}' } };
  const request = { slug: 'dam', files, create: true };
  expect(await host.invoke('userlib:saveItem', request)).toMatchObject({ ok: false, exists: true });
  expect(readFileSync(join(dir, 'dam', 'item.json'), 'utf8')).toBe('{');

  // The item.json is written before pics/a.png fails. The folder must be removed again, or the
  // next request with the same slug would find the name taken.
  const failing = { slug: 'dam _2_', files: { ...files, 'pics/a.png': { text: '' } }, create: true };
  expect(await host.invoke('userlib:saveItem', failing)).toMatchObject({ ok: false });
  expect(await host.invoke('userlib:saveItem', { ...request, slug: 'dam _2_' })).toEqual({ ok: true, dir });
});

it('refuses every path that leads out of the library or the item', async () => {
  item('dam');
  item('other');
  writeFileSync(join(dir, 'item.json'), 'outside');
  const refusals = [
    ['..', 'item.json', 'Refused: not an item name.'],
    ['', 'item.json', 'Refused: not an item name.'],
    ['dam', '../item.json', 'Refused: outside the item folder.'],
    ['dam', '../other/item.json', 'Refused: outside the item folder.'],
    ['dam', join(dir, 'item.json'), 'Refused: outside the item folder.'],
    ['dam', '', 'Refused: outside the item folder.'],
  ];
  // Reading, writing and removing each resolve the file's path in a call of their own, so each is
  // tried with every pair.
  for (const [slug, file, message] of refusals) {
    expect(await host.invoke('userlib:readFile', { slug, file })).toBeNull();
    const write = { slug, files: { [file]: { text: 'new' } } };
    expect(await host.invoke('userlib:saveItem', write)).toEqual({ ok: false, message });
    expect(await host.invoke('userlib:saveItem', { slug, remove: [file] })).toEqual({ ok: false, message });
  }
  expect(await host.invoke('userlib:deleteItem', { slug: '.' })).toMatchObject({ ok: false });
  // The slash is replaced, which leaves one plain name inside the library instead of a way up.
  expect(await library.yourLibraryPath('../x')).toBe(join(dir, '.._x'));
  expect(readFileSync(join(dir, 'item.json'), 'utf8')).toBe('outside');
  expect(await slugs()).toEqual(['dam', 'other']);
});

it('moves the folder of the earlier name once, and only when nothing stands in its place', () => {
  const earlier = join(folder, 'Zorvik vedodive', 'Your Library');
  mkdirSync(join(earlier, 'dam'), { recursive: true });
  expect(library.yourLibraryDir()).toBe(dir);
  expect(existsSync(join(dir, 'dam'))).toBe(true);
  expect(library.myLibraryNotice()).toContain(`renamed to ${dir}`);

  // Now both folders exist. This resolves to a different notice, but the first one of the run
  // stays, hence "renamed" below.
  mkdirSync(earlier);
  expect(library.yourLibraryDir()).toBe(dir);
  expect(existsSync(earlier)).toBe(true);
  expect(library.myLibraryNotice()).toContain('renamed');
});

it('uses the folder that the user chose from then on', async () => {
  mkdirSync(join(folder, 'Zorvik vedodive', 'Your Library'), { recursive: true });
  const own = join(folder, 'own é');
  host.chosen.push(own);
  // An earlier choice must be in place: otherwise working out the dialog's starting folder would
  // rename Your Library to My Library, and the last check would fail.
  writeFileSync(join(folder, 'your-library.json'), JSON.stringify({ dir: folder }));
  expect(await host.invoke('userlib:chooseDir')).toEqual({ dir: own });
  expect(await host.invoke('userlib:info')).toEqual({ dir: own });
  expect(await host.invoke('userlib:chooseDir')).toBeNull();
  expect(existsSync(dir)).toBe(false);
});
