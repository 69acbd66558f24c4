/*
 * Runs the linked tables against the real model store, with the host's file functions and the
 * engine's building of networks replaced. Each test that reads files calls `open`, which puts a
 * model with a linked table into the store and a pretend desktop on `window`; it then reads,
 * reloads or relocates and looks at the table and its state. The store and the remembered
 * computers outlive a test, so `open` resets the parts of the store that matter here. The last
 * test needs none of this, as it works on paths alone.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { linkedFilesRead, missingDataProblem } from '../../model/dataTables/linkedFiles';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { linkCandidatePaths } from './dataLinks';
import {
  readAllLinkedTables,
  reloadLinkedTable,
  relocateLinkedFile,
  saveDataTableToFile,
} from './linkedTables';

// Building succeeds with an empty network unless a test says otherwise, so no engine has to run.
vi.mock('../../engine/routes/constructRoutes', () => ({
  buildConstructSubgraph: vi.fn(async () => ({ nodes: [], links: [] })),
}));
const engine = vi.mocked(buildConstructSubgraph);

/**
 * From /models/m.cmpx the relative path leads to /data/x.csv, the same place as absPath. The hash
 * “old” stands for unchanged content.
 */
const link = {
  absPath: '/data/x.csv',
  path: '../data/x.csv',
  format: 'csv',
  fingerprint: { size: 1, modified: 1, hash: 'old' },
};
const table: DataTable = { id: 't', name: 'Sales', columns: ['x'], rows: [], link };
const learned = { id: 'c', kind: 'unknown', network: 'weather', spec: {}, dataTable: { id: 't' } };

/**
 * These are functions so that each look takes the store's present state; a value kept from before
 * a reload would be out of date.
 */
const store = useModelStore.getState;
const tableNow = () => store().model.dataTables![0];
const stateNow = () => store().dataLinkStates.t;

/** The host's files: what the first known path holds. */
function open(files: Record<string, { hash: string; text: string }>, changes: Partial<Model> = {}) {
  const model = linkedModel({ dataTables: [table], ...changes });
  useModelStore.setState({
    model,
    dataLinkStates: {},
    dirty: false,
    calculating: false,
    saveTarget: { kind: 'desktop', path: '/models/m.cmpx' },
  });
  // Size and time are 9 where the link has 1. A file with the hash “old” still counts as the same,
  // so the hash decides.
  const fileAt = (path: string) => ({
    ok: true,
    path,
    name: path.split('/').at(-1),
    format: 'csv',
    size: 9,
    modified: 9,
    ...files[path],
  });
  const desktop = {
    readDataFile: vi.fn(async (paths: string[]) => {
      // Looks into `files` at the time of the call, so a test can change the disk after `open`.
      const path = paths.find((each) => files[each]);
      return path ? fileAt(path) : { ok: false, missing: true, message: 'gone' };
    }),
    pickDataFile: async () => fileAt(Object.keys(files)[0]),
    saveDataFile: vi.fn(async () => fileAt(Object.keys(files)[0])),
  };
  vi.stubGlobal('window', { desktop });
  return desktop;
}
afterEach(() => vi.unstubAllGlobals());

test('opening reads every link once, and leaves a model whose files are the same unchanged', async () => {
  // Without a relative path, and with its file absent from the disk, this link has one candidate
  // and ends as missing.
  const second = { ...table, id: 'u', link: { ...link, path: undefined, absPath: '/gone.csv' } };
  const desktop = open({ '/data/x.csv': { hash: 'old', text: 'a\n1' } }, { dataTables: [table, second] });
  await Promise.all([readAllLinkedTables(), readAllLinkedTables()]);
  // Two links and two calls at once give two readings, not four: the second call shares the work
  // of the first.
  expect(desktop.readDataFile).toHaveBeenCalledTimes(2);
  expect(tableNow()).toMatchObject({ columns: ['a'], rows: [['1']], link: { path: '../data/x.csv' } });
  expect(stateNow()).toMatchObject({ status: 'ok', path: '/data/x.csv' });
  expect(store().dataLinkStates.u).toMatchObject({ status: 'missing', message: 'File not found: /gone.csv' });
  // The rows did come into the model, yet that must neither ask for saving nor leave a step to
  // undo.
  expect(store().dirty).toBe(false);
  expect(store().past).toEqual([]);
});

test('networks that read a changed file are built again, those that fail with the next reading', async () => {
  open({ '/data/x.csv': { hash: 'new', text: 'a\n2' } }, { constructs: [learned] as never });
  // Fails one build; the next falls back to the mock that succeeds.
  engine.mockRejectedValueOnce(new Error('No prior.'));
  await reloadLinkedTable('t');
  expect(stateNow()).toMatchObject({
    status: 'changed',
    message: 'The file has changed since this model was saved. Could not update Weather: No prior.',
  });
  expect(tableNow().rows).toEqual([['2']]);
  expect(store().dirty).toBe(true);
  // The file is the same as at the reload before, but the failed build is still owed and is tried
  // again.
  await reloadLinkedTable('t');
  expect(stateNow()!.message).toMatch(/saved: Weather was rebuilt from it and needs calculating\.$/);
  // Nothing is owed any more, so the change is no longer reported.
  await reloadLinkedTable('t');
  expect(stateNow()).toMatchObject({ status: 'ok', path: '/data/x.csv' });
});

test('figures that rest on a file are told to be gone, also when a column changed that no network reads', async () => {
  // The network reads column “a” alone. Between the two reloads just “note” changes, from 2 to 3,
  // and the message must still say that calculating is needed.
  const map = { category: 'a' };
  const shares = { ...learned, kind: 'multinomial', spec: { predict: {} }, dataTable: { id: 't', map } };
  const files = { '/data/x.csv': { hash: 'new', text: 'a,note\nx,1\ny,2' } };
  open(files, { constructs: [shares] as never });
  await reloadLinkedTable('t');
  files['/data/x.csv'] = { hash: 'newer', text: 'a,note\nx,1\ny,3' };
  await reloadLinkedTable('t');
  expect(stateNow()!.message).toMatch(/saved: Weather was rebuilt from it and needs calculating\.$/);
});

test('Undo brings back no older content of a file, and a calculation never finds a table without its rows', async () => {
  // The expression names the table by its name, “Sales”, in a node of the road network; weather
  // does not read it.
  const aggregate = { expressions: ['AggregateLoss("Sales", x)'] };
  const [weather, road] = linkedModel().networks;
  const [first, ...nodes] = road.nodes;
  const reader = { ...first, configuration: { ...first.configuration, table: aggregate } };
  const files = { '/data/x.csv': { hash: 'old', text: 'a\n1' } };
  open(files, { networks: [weather, { ...road, nodes: [reader, ...nodes] }] as never });
  // Renaming before the file is read leaves an undo step whose table has no rows, which is the
  // state that Undo returns to below.
  store().renameNetwork('weather', 'Sky');
  expect(missingDataProblem(['weather'])).toBeUndefined();
  expect(missingDataProblem(['road'])).toMatch('“Sales” is missing');
  await linkedFilesRead();
  expect(missingDataProblem()).toBeUndefined();
  store().undo();
  expect(tableNow().rows).toEqual([]);
  expect(missingDataProblem()).toMatch('“Sales” is missing');
  // Waiting for the files after Undo fills the rows again from the disk.
  await linkedFilesRead();
  expect(tableNow().rows).toEqual([['1']]);
  store().redo();
  expect(store().model.networks[0].name).toBe('Sky');

  // The disk starts empty and is filled below through the same object, as if the file had come
  // back.
  const disk: typeof files | Record<string, never> = {};
  open(disk, { networks: store().model.networks });
  await linkedFilesRead();
  expect(missingDataProblem()).toMatch('is missing: /data/x.csv. Show where it is');
  Object.assign(disk, files);
  await linkedFilesRead();
  expect(missingDataProblem()).toBeUndefined();
});

test('a file that is slow to read keeps no other model waiting, nor does it come into a copy of its own', async () => {
  const desktop = open({ '/data/x.csv': { hash: 'old', text: 'a\n2023' } });
  const file = await desktop.readDataFile(['/data/x.csv']);
  // Replaced at once by the promise's resolve, since a promise runs its executor immediately;
  // calling it later lets the slow file arrive.
  let answer = (_: typeof file) => {};
  desktop.readDataFile.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const reading = readAllLinkedTables();
  // The direct call above was the first. The second shows that the slow reading has asked for its
  // file before another model takes its place.
  await vi.waitFor(() => expect(desktop.readDataFile).toHaveBeenCalledTimes(2));
  // The copy has the same table id and link, so these cannot tell the two models apart.
  open({ '/data/x.csv': { hash: 'old', text: 'a\n2024' } });
  useModelStore.setState({ opening: { id: 'copy' } });
  await readAllLinkedTables();
  // The late answer holds 2023 and must not replace the copy's 2024.
  answer(file);
  await reading;
  expect(tableNow().rows).toEqual([['2024']]);
});

test('a file found in another place is read there and keeps its format', async () => {
  open({ '/new/y.csv': { hash: 'old', text: 'a\n3' } });
  await relocateLinkedFile('t');
  expect(tableNow()).toMatchObject({ rows: [['3']], link: { absPath: '/new/y.csv', format: 'csv' } });
  // The model is saved, and for a saved model a new link holds just the absolute path until the
  // next saving.
  expect(tableNow().link!.path).toBeUndefined();
});

test('a file on another computer waits until the user asks for it, or for the model there', async () => {
  const path = '\\\\server\\share\\x.csv';
  const away = { ...table, link: { ...link, path: undefined, absPath: path } };
  const desktop = open({ [path]: { hash: 'old', text: 'a\n1' } }, { dataTables: [away] });
  await readAllLinkedTables();
  // The path is held back before the host is asked, so the host gets an empty list.
  expect(desktop.readDataFile).toHaveBeenCalledWith([]);
  expect(stateNow()).toMatchObject({
    status: 'error',
    message: expect.stringContaining('“Reload” reads it'),
  });
  await reloadLinkedTable('t');
  expect(tableNow().rows).toEqual([['1']]);

  // Needs a computer not used so far: those asked for are kept in a set of the module, which
  // `open` does not clear.
  const elsewhere = path.replace('server', 'other');
  open(
    { [elsewhere]: { hash: 'old', text: 'a\n2' } },
    { dataTables: [{ ...away, link: { ...away.link, absPath: elsewhere } }] },
  );
  // The model lies on the same computer in capitals; names are compared in lower case, so no
  // asking is needed.
  useModelStore.setState({ saveTarget: { kind: 'desktop', path: '\\\\OTHER\\models\\m.cmpx' } });
  await readAllLinkedTables();
  expect(tableNow().rows).toEqual([['2']]);
});

test('rows stay in the model when a text file would not give them back', async () => {
  // The blank cell would be written as an empty last line, which reading does not give back as a
  // row.
  const own = { ...table, link: undefined, rows: [['1'], ['']] };
  const desktop = open({ '/data/x.csv': { hash: 'h', text: '' } }, { dataTables: [own] });
  await expect(saveDataTableToFile('t', 'csv')).rejects.toThrow('Choose Parquet');
  expect(desktop.saveDataFile).not.toHaveBeenCalled();
  expect(tableNow()).toBe(own);
});

test('a relative path is told from the model file, and is of no use without one', () => {
  // Both paths lead to the same place, which is listed once.
  expect(linkCandidatePaths(link, '/models/m.cmpx')).toEqual(['/data/x.csv']);
  expect(linkCandidatePaths({ ...link, path: 'x.csv' }, '/models/m.cmpx')).toEqual([
    '/models/x.csv',
    '/data/x.csv',
  ]);
  expect(linkCandidatePaths({ ...link, path: 'x.csv' }, undefined)).toEqual(['/data/x.csv']);
});
