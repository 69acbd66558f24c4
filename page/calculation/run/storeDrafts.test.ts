/*
 * Checks how typed drafts reach the model: while the engine is busy, across undo and redo, during
 * a calculation, and for the steps ahead of a dynamic network. The tests drive the real store,
 * which is reset before each of them; only the building of construct graphs is mocked. `type`
 * writes a draft of the table, `tableNow` reads what is stored and `typed` what is still open.
 * Importing `storeDrafts` also subscribes it to the store, so that drafts which reappear marked as
 * stored are put into the model again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { draftAt, FORECAST_STEPS, isUnsaved } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel, yesNoNode } from '../../model/store/testing/storeFixture';
import { storeDrafts, storeEach } from './storeDrafts';

vi.mock('../../engine/routes/constructRoutes', () => ({
  buildConstructSubgraph: vi.fn(async () => ({ nodes: [], links: [] })),
}));
const engine = vi.mocked(buildConstructSubgraph);

const table: DataTable = { id: 't', name: 'Pumps', columns: ['a'], rows: [['1'], ['2']] };
/**
 * It reads table `t`, so storing that table sets off a rebuild through the mocked engine.
 */
const construct = {
  id: 'c',
  kind: 'unknown',
  network: 'weather',
  group: '',
  spec: {},
  dataTable: { id: 't' },
};
const store = useModelStore.getState;
const tableNow = () => store().model.dataTables![0];
const type = (...cells: string[]) =>
  store().setDraft({ table: 't' }, { ...table, rows: cells.map((cell) => [cell]) });
const typed = () => (draftAt(store().drafts, { table: 't' }) as DataTable | undefined)?.rows.flat();

// The queue inside `storeDrafts` is not reset here: a test that left a storing unfinished would
// hold up the next one.
beforeEach(() => {
  const model = linkedModel({ dataTables: [table], constructs: [construct] as never });
  useModelStore.setState({ model, drafts: [], calculating: false, dirty: false, past: [], appDialog: null });
});

test('edits are stored while the engine hangs, and what is typed then stays open, also the old text', async () => {
  // This build never settles. Storing must end all the same, since it waits for the table and not
  // for the networks built from it.
  engine.mockReturnValueOnce(new Promise(() => {}));
  type('12', '2');
  const stored = storeDrafts();
  await vi.waitFor(() => expect(tableNow().rows.flat()).toEqual(['12', '2']));
  // '1' is what the cell held at first. The draft must survive although it matches older text.
  type('1', '23');
  await stored;
  expect([tableNow().rows.flat(), typed()]).toEqual([
    ['12', '2'],
    ['1', '23'],
  ]);
  // Both the button of the grid and Ctrl+S may ask for it.
  await Promise.all([storeDrafts(), storeDrafts()]);
  // `dirty` is overridden so that `isUnsaved` answers for the drafts alone.
  expect([tableNow().rows.flat(), isUnsaved({ ...store(), dirty: false })]).toEqual([['1', '23'], false]);
  // Saves are no steps.
  expect(store().past).toHaveLength(2);
  store().undo();
  expect([tableNow().rows.flat(), typed()]).toEqual([['12', '2'], undefined]);
});

test('what was stored and not taken back stays in the model when something else is undone', async () => {
  const state = () => [store().model.networks[0].name, tableNow().rows.flat().join(), typed()?.join()];
  type('discarded', '2');
  // Without a value, `setDraft` discards the draft.
  store().setDraft({ table: 't' });
  type('10', '2');
  store().renameNetwork('weather', 'Climate');
  type('10', '20');
  await storeDrafts();
  const steps = [
    ['Climate', '10,20', undefined],
    ['Climate', '10,2', undefined],
    ['Weather', '10,2', undefined],
    ['Weather', '1,2', undefined],
  ];
  expect(state()).toEqual(steps[0]);
  // Storing runs through promises, so the state may settle only some time after the undo itself.
  for (const step of steps.slice(1)) {
    store().undo();
    await vi.waitFor(() => expect(state()).toEqual(step));
  }
  for (const step of steps.slice(0, -1).reverse()) {
    store().redo();
    await vi.waitFor(() => expect(state()).toEqual(step));
  }
  // Three undos lead back to the table of the start; the fourth takes back the discarding, which
  // opens that draft again.
  for (const _ of [1, 2, 3, 4]) store().undo();
  await storeDrafts();
  // Nobody stored this one before.
  expect(state()).toEqual(['Weather', 'discarded,2', undefined]);
});

test('edits outlast an undo, another name and a deleted table', () => {
  type('1', 'typed');
  store().renameDataTable('t', 'Valves');
  expect(typed()).toEqual(['1', 'typed']);
  store().undo();
  expect([tableNow().name, typed()]).toEqual(['Pumps', ['1', 'typed']]);
  useModelStore.setState({ model: { ...store().model, constructs: [] } });
  store().removeDataTable('t');
  // A draft whose table is gone no longer counts as unsaved, but it must come back with the table.
  expect(isUnsaved({ ...store(), dirty: false })).toBe(false);
  store().undo();
  expect([isUnsaved({ ...store(), dirty: false }), typed()]).toEqual([true, ['1', 'typed']]);
});

test('during a calculation they wait for its end', async () => {
  type('5', '2');
  useModelStore.setState({ calculating: true });
  const stored = storeDrafts();
  // Gives the storing a chance to run too early before the draft is checked.
  await Promise.resolve();
  expect(typed()).toEqual(['5', '2']);
  useModelStore.setState({ calculating: false });
  await stored;
  expect([tableNow().rows.flat(), store().appDialog]).toEqual([['5', '2'], null]);
});

test('half an expert’s answer waits for no calculation, and goes when nobody can ask for the rest', async () => {
  // This place is no table, so `storeDrafts` passes it over and returns although `calculating` is
  // true; waiting here would hang the test.
  store().setDraft({ network: 'road', node: 'slip', field: 'answer' }, ['20', '']);
  useModelStore.setState({ calculating: true, activeNetworkId: 'road' });
  await storeDrafts();
  useModelStore.setState({ calculating: false });
  store().renameNode('slip', 'Slide');
  expect(store().drafts).toHaveLength(1);
  // Without the link there is no such question left, whereas the new name above kept the draft.
  store().deleteLink('wet', 'slip');
  expect(store().drafts).toEqual([]);
});

test('the time table of a network and its steps ahead leave the model with the edits', async () => {
  const pump = { ...yesNoNode('pump', 'Pump'), timeRole: 'input' as const };
  const days = { id: 'days', name: 'Days', kind: 'dynamic' as const, nodes: [pump], links: [] };
  const model = linkedModel({ dataTables: [table] });
  const networks = [...model.networks, { ...days, dbn: { tableId: 't', horizon: 1 } }];
  useModelStore.setState({ model: { ...model, networks } });
  const steps = { network: 'days', field: FORECAST_STEPS };
  const ahead = { id: 'days__forecast', name: '', columns: ['Forecast step', 'Pump'] };
  store().setDraft(steps, {
    ...ahead,
    rows: [
      ['1', 'Yes'],
      ['', 'No'],
    ],
  });
  // A step has come, and Enter in the last row has added a blank one.
  const rows = [
    ['1', '2020'],
    ['2', '2021'],
    ['3', '2022'],
    ['', ''],
  ];
  store().setDraft({ table: 't' }, { ...table, columns: ['a', 'Year'], rows });

  // The table is listed first, yet its steps ahead are stored before it, because they were typed
  // for the two rows it still has.
  await storeEach([{ table: 't' }, steps]);
  // The third row uses up the first step ahead, so 'Yes' goes and 'No' remains, while the horizon
  // stays at the two steps typed.
  expect(store().model.networks.at(-1)!.dbn).toEqual({
    ...{ tableId: 't', timeColumn: 'Year', horizon: 2 },
    futureInputs: { pump: ['No'] },
  });
  expect([tableNow().rows.length, store().drafts]).toEqual([3, []]);
  // One undo for the table and one for the steps ahead.
  store().undo();
  store().undo();
  expect([tableNow(), store().model.networks, store().past]).toEqual([table, networks, []]);
});
