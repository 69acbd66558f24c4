/*
 * Checks the library's index, search, favourites, My Library entries and the opening of items,
 * with the network, browser storage and desktop host replaced by stubs. Storage and `window` are
 * fresh for every test, but the model store and the remembered index are module state that carries
 * over from one test to the next. Tests that open something therefore set the store fields they
 * depend on before they act.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestStorage } from '../../model/storage/testing/testStorage';
import { useModelStore } from '../../model/store/modelStore';
import { readFavourites, toggleFavourite } from './libraryFavourites';
import { facetCounts, itemFacts, libraryImageUrl, loadLibraryIndex, readLibraryFile } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';
import { filterLibraryItems } from './librarySearch';
import { listMyLibraryItems } from './myLibraryItems';
import { addLibraryDataSet, libraryModelFileKeys, openLibraryItemModel } from './openLibraryItem';

const item = (title: string, more: Partial<LibraryIndexEntry> = {}): LibraryIndexEntry => ({
  id: `zorvik/${title}`,
  shelf: 'example',
  title,
  summary: '',
  facets: {},
  files: {},
  path: title,
  ...more,
});

beforeEach(() => {
  vi.stubGlobal('localStorage', new TestStorage());
  vi.stubGlobal('window', {});
});
afterEach(() => vi.unstubAllGlobals());

/**
 * Answers by exact address and gives 404 for the rest, so a test also checks the path that is
 * built from the item's folder and file name.
 */
const files = (contents: Record<string, string>) =>
  vi.stubGlobal('fetch', async (address: string) =>
    address in contents ? new Response(contents[address]) : new Response('', { status: 404 }),
  );

test('the index is read once, and again only after a failure', async () => {
  // The failure has to come first: once an index has loaded, its promise is kept and nothing is
  // fetched again.
  const fetch = vi.fn(async () => new Response('', { status: 404 }));
  vi.stubGlobal('fetch', fetch);
  await expect(loadLibraryIndex()).rejects.toThrow('The library index could not be read (404).');
  fetch.mockImplementation(async () => new Response('{"items":[]}'));
  expect(await Promise.all([loadLibraryIndex(), loadLibraryIndex()])).toEqual([{ items: [] }, { items: [] }]);
  // One failed fetch and one that both parallel calls share make two.
  expect(fetch).toHaveBeenCalledTimes(2);
});

test('a search goes through every shelf and ranks by where the words stand', () => {
  const entries = [
    item('Storms', { summary: 'A flood', storyText: 'what a risk' }),
    item('Flood plain', { shelf: 'dataSet', storyText: 'the risk' }),
    item('Flood risk', { shelf: 'caseStudy', facets: { domain: 'water' } }),
    item('Bridges', { facets: { domain: ['water', 'roads'], task: ['decide'] } }),
  ];
  const find = (query: Partial<Parameters<typeof filterLibraryItems>[1]>, starred: string[] = []) =>
    filterLibraryItems(
      entries,
      { shelf: 'example', text: '', facets: {}, ...query },
      new Set(starred.map((title) => `zorvik/${title}`)),
    ).map(({ title }) => title);
  // `Flood risk` scores 4 + 4 for two words in the title, `Flood plain` 4 + 1 with `risk` in its
  // story, and `Storms` 2 + 1 with `flood` in its summary.
  expect(find({ text: ' FLOOD  risk' })).toEqual(['Flood risk', 'Flood plain', 'Storms']);
  expect(find({})).toEqual(['Bridges', 'Storms']);
  // Favourites stay a limit even when words are given: `Bridges` is starred but lacks the word.
  expect(find({ shelf: 'favourites', text: 'flood' }, ['Storms', 'Bridges'])).toEqual(['Storms']);
  // One matching value per facet is enough and the empty `task` list limits nothing; both titles
  // hold an `r`, so the tie at 4 goes by title.
  expect(find({ text: 'r', facets: { domain: ['water', 'air'], task: [] } })).toEqual([
    'Bridges',
    'Flood risk',
  ]);
  expect(find({ text: 'r', facets: { domain: ['water'], task: ['decide'] } })).toEqual(['Bridges']);
  expect(facetCounts(entries, 'domain')).toEqual(new Map([['water', 2], ['roads', 1]])); // biome-ignore format: a table
});

test('a card tells rows and at most two domains', () => {
  const facets = { domain: ['health', 'water', 'energy'] };
  expect(itemFacts(item('A', { shelf: 'dataSet', rows: 12345, facets }))).toEqual([
    '12,345 rows',
    'health, water',
  ]);
  expect(itemFacts(item('B', { rows: 5 }))).toEqual([]);
});

test('favourites outlive a store that holds nonsense', () => {
  // Valid JSON that is no list, and two texts that do not parse.
  for (const nonsense of ['{}', 'x', '["a", 3']) {
    localStorage.setItem('zorvik.libraryFavorites.v1', nonsense);
    expect(readFavourites()).toEqual(new Set());
  }
  expect(toggleFavourite('a')).toEqual(new Set(['a']));
  expect(toggleFavourite('b')).toEqual(new Set(['a', 'b']));
  toggleFavourite('a');
  expect(readFavourites()).toEqual(new Set(['b']));
});

test.each<[string, unknown]>([
  ['diagram', { networks: [{ id: 'x', name: 'X', x: 0, y: 0, edges: [] }], links: [] }],
  ['diagram', { networks: [{ id: 'x', name: 'X', x: 0, y: 0, nodes: [], edges: [[0, 1]] }], links: [] }],
  ['diagram', { networks: [], links: [null] }],
  ['structures', { s1: { networks: [null], links: [] } }],
  ['columns', 'height'],
  ['columns', [null]],
  ['source', { url: 5 }],
])('an item written by hand is shown without a %s that can’t be drawn', async (field, value) => {
  const list = async () => ({
    dir: '/',
    items: [{ slug: 'Dam', item: { title: 'D', [field]: value }, story: '' }],
  });
  vi.stubGlobal('window', { desktop: { userLibrary: { list } } });
  const [dam] = await listMyLibraryItems();
  expect(dam).toMatchObject({ title: 'D' });
  expect(dam).not.toHaveProperty(field);
});

test('items of My Library are known by their folders, whatever their files say', async () => {
  // An answer that is no string, such as this `null`, counts as a failed read.
  const readFile = async (_: string, file: string) => (file === 'gone.md' ? null : 'AAAA');
  const list = async () => ({
    dir: '/',
    items: [
      {
        slug: 'Dam',
        item: { id: 'zorvik/x', shelf: 'example', tags: 5, files: { story: 'gone.md' } },
        story: '',
      },
    ],
  });
  vi.stubGlobal('window', { desktop: { userLibrary: { readFile, list } } });
  const [dam] = await listMyLibraryItems();
  // The folder's values are set after the item's own, so the written `id` and `shelf` lose; the
  // missing title falls back to the folder name.
  expect(dam).toMatchObject({ id: 'user/Dam', shelf: 'user', title: 'Dam', path: 'Dam', facets: {} });
  // A `tags` of 5 left in the entry would make the search throw when it spreads the tags.
  expect(filterLibraryItems([dam], { shelf: 'user', text: 'dam', facets: {} }, new Set())).toEqual([dam]);
  expect(await libraryImageUrl(dam, 'a.JPG')).toBe('data:image/jpeg;base64,AAAA');
  await expect(readLibraryFile(dam, 'story')).rejects.toThrow('gone.md could not be read from My Library.');
  await expect(readLibraryFile(dam, 'data')).rejects.toThrow('"Dam" has no data file.');
});

const store = () => useModelStore.getState();
const model = { networks: [{ id: 'n', name: 'N', nodes: [], links: [] }], links: [], dataSets: [] };
/**
 * Listed out of order, and with a 10, because sorting as text would put `model10` before `model2`.
 */
const lake = item('Lake', {
  files: { model2: 'b.cmpx', model: 'a.cmpx', model10: 'c.cmpx' },
  storyText: '# Lake',
});

test('a model opens unsaved with its story; a broken one leaves the open model', async () => {
  files({ './library/Lake/a.cmpx': JSON.stringify({ model }), './library/Lake/b.cmpx': 'nonsense' });
  useModelStore.setState({ calculating: false, dirty: false });
  // Set beforehand so that the `null` expected below proves that opening clears it; otherwise a
  // save could overwrite `/mine.cmpx`.
  store().setSaveTarget({ kind: 'desktop', path: '/mine.cmpx' });
  expect(libraryModelFileKeys(lake)).toEqual(['model', 'model2', 'model10']);
  await openLibraryItemModel(lake);
  const opened = store();
  expect(opened).toMatchObject({ fileName: 'a.cmpx', saveTarget: null, libraryOrigin: null, dirty: false });
  expect(opened.model.about).toBe('# Lake');
  await openLibraryItemModel(lake, 'model2');
  expect(store().appDialog).toMatchObject({ title: 'Could not open the library model' });
  // The same object, not just an equal one: parsing fails before `setModel` is reached.
  expect(store().model).toBe(opened.model);
});

test('nothing is opened while a calculation of the user runs', async () => {
  files({ './library/Lake/a.cmpx': JSON.stringify({ model }) });
  store().newModel();
  useModelStore.setState({ calculating: true, calcIsAuto: false, fileName: 'Mine.cmpx' });
  await openLibraryItemModel(lake);
  expect(store()).toMatchObject({ fileName: 'Mine.cmpx', appDialog: { title: 'A calculation is running' } });
  // No hook resets the store, so the flag would still be set in the next test.
  useModelStore.setState({ calculating: false });
});

test('a data set comes with its types and roles, under a name of its own each time', async () => {
  files({ './library/Pumps/p.csv': 'Day,Hours,Failures\n1,20,3\n' });
  // `date` has no table type and `Gone` is not in the file, so neither column appears among the
  // expected types, and `Gone` is no outcome either.
  const columns = [
    { name: 'Day', type: 'date' },
    { name: 'Hours', type: 'number', role: 'exposure' },
    { name: 'Failures', type: 'count', role: 'outcome', trials: 8 },
    { name: 'Gone', type: 'count', role: 'outcome' },
  ];
  const pumps = item('Pumps', { shelf: 'dataSet', files: { data: 'p.csv' }, columns });
  store().newModel();
  for (let i = 0; i < 3; i++) await addLibraryDataSet(pumps);
  const tables = store().model.dataTables!;
  // The second call finds `Pumps` taken and asks for `Pumps (copy)`; the third asks for the same
  // name and gets a number added.
  expect(tables.map(({ name }) => name)).toEqual(['Pumps', 'Pumps (copy)', 'Pumps (copy) 2']);
  expect(tables[0]).toMatchObject({
    rows: [['1', '20', '3']],
    types: { Hours: 'continuous', Failures: 'integer' },
    stated: { outcomes: ['Failures'], exposureColumn: 'Hours', trialsEach: { Failures: 8 } },
    origin: { kind: 'library', from: 'Pumps' },
  });
  expect(store()).toMatchObject({ workspace: 'data', focusDataTableId: tables[2].id });
});
