/*
 * Checks how typed edits get from openEdits into the model, also when more is typed or a
 * calculation runs meanwhile. The real store is used and only the engine call is mocked, which
 * lets a test act in the middle of a save. Edits are kept by table object, so the tests look the
 * table up again after each save.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { withCell } from './dataTableDraft';
import { hasOpenEdits, keepEdits, openEditsOf, storeOpenEdits } from './openEdits';

vi.mock('../../engine/routes/constructRoutes', () => ({
  buildConstructSubgraph: vi.fn(async () => ({ nodes: [], links: [] })),
}));
const engine = vi.mocked(buildConstructSubgraph);

const table = { id: 't', name: 'Pumps', columns: ['a'], rows: [['1']] };
/**
 * It reads table t, so that saving the table rebuilds it and calls the mocked engine.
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

beforeEach(() => {
  const model = linkedModel({ dataTables: [table], constructs: [construct] as never });
  useModelStore.setState({ model, calculating: false, past: [], appDialog: null });
});

test('what is typed while the edits before it are stored stays open', async () => {
  const typed = withCell(table, 0, 0, '12');
  keepEdits(table, typed);
  // Types on while 12 is being saved. The old table is still the key then, and the newer edit has
  // to move to the table that replaces it.
  engine.mockImplementationOnce(async () => {
    keepEdits(table, withCell(typed, 0, 0, '123'));
    return { nodes: [], links: [] };
  });
  await storeOpenEdits();
  expect(tableNow().rows).toEqual([['12']]);
  expect(openEditsOf(tableNow())!.rows).toEqual([['123']]);
  // Both the button of the grid and Ctrl+S may ask for it.
  await Promise.all([storeOpenEdits(), storeOpenEdits()]);
  expect(tableNow().rows).toEqual([['123']]);
  expect(hasOpenEdits()).toBe(false);
  // One step for 12 and one for 123: the two simultaneous calls share a single save.
  expect(store().past).toHaveLength(2);
  store().undo();
  expect(tableNow().rows).toEqual([['12']]);
  expect(hasOpenEdits()).toBe(false);
});

test('during a calculation the edits stay open, and the user knows', async () => {
  keepEdits(table, withCell(table, 0, 0, '2'));
  useModelStore.setState({ calculating: true });
  await storeOpenEdits();
  expect(store().appDialog?.title).toBe('A calculation is running');
  // The refused save leaves the same table in the model, so its edits are not dropped and can be
  // stored later.
  expect(hasOpenEdits()).toBe(true);
});
