/*
 * Checks through the store that data table columns named for a node keep setting it after the node
 * or the column is renamed. The fixture counts the units of a table, one column of which says for
 * each house whether `rain` holds. The tests then watch two things: how the columns are called,
 * and whether the calculated results of `weather` survive.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';

/** Counts the wet among houses, some of them in the rain. */
function countingStore(changes: Partial<DataTable> = {}) {
  const model = linkedModel();
  const [weather] = model.networks;
  const expressions = ['AggregateCount("Houses", "number", wet, "Yes")'];
  const configuration = {
    type: 'IntegerInterval' as const,
    table: { type: 'Expression' as const, expressions },
  };
  weather.nodes.push({ id: 'count', name: 'Count', configuration });
  weather.links.push({ parent: 'wet', child: 'count' });
  // The name matches the column 'shower ' only once case and outer spaces are ignored, while the
  // id `rain` does not match it at all.
  weather.nodes[0] = yesNoNode('rain', 'Shower');
  const rows = [
    ['Yes', '100'],
    ['No', '300'],
  ];
  model.dataTables = [{ id: 't', name: 'Houses', columns: ['shower ', 'number'], rows, ...changes }];
  return storeWith(model);
}

const columnsOf = (store: ReturnType<typeof countingStore>) => store.getState().model.dataTables![0].columns;
/**
 * Falls to 0 when the store drops the results of `weather` as out of date.
 */
const figuresOf = (store: ReturnType<typeof countingStore>) =>
  store.getState().model.dataSets[0].results.filter(({ network }) => network === 'weather').length;

test('a column that tells for each unit what a node is follows the node’s new name or id, and no figure is lost', () => {
  const store = countingStore();
  const before = store.getState().model;
  const figures = figuresOf(store);
  store.getState().renameNode('rain', 'Downpour');
  expect(columnsOf(store)).toEqual(['Downpour', 'number']);
  expect(figuresOf(store)).toBe(figures);
  store.getState().undo();
  expect(store.getState().model).toEqual(before);

  store.getState().changeNodeId('rain', 'drizzle');
  // The column was found by the node's name, which a new id leaves alone, so it keeps even its
  // trailing space.
  expect(columnsOf(store)).toEqual(['shower ', 'number']);
  expect(figuresOf(store)).toBe(figures);
  // The name is another column’s.
  store.getState().renameNode('drizzle', 'Number');
  // 'Number' would clash with the column 'number', as case does not count, so the column takes the
  // node's id instead.
  expect(columnsOf(store)).toEqual(['drizzle', 'number']);
  store.getState().changeNodeId('drizzle', 'mist');
  // Now the column is named for the id, so it follows the id first.
  expect(columnsOf(store)).toEqual(['mist', 'number']);
});

test('a copy of the network that gets other names takes nothing from the first', () => {
  const store = countingStore();
  store.getState().copyNetwork('weather');
  store.getState().pasteNetwork();
  const figures = figuresOf(store);
  const copy = store.getState().model.networks.at(-1)!;
  store.getState().renameNode('rain', 'Downpour', copy.id);
  const [{ columns, rows }] = store.getState().model.dataTables!;
  // The first network still needs 'shower ', so the column stays and its cells are repeated at the
  // end under the copy's new name.
  expect([columns, ...rows]).toEqual([
    ['shower ', 'number', 'Downpour'],
    ['Yes', '100', 'Yes'],
    ['No', '300', 'No'],
  ]);
  expect(figuresOf(store)).toBe(figures);
});

test('where the column stays, as a file has it, the figures are out of date', () => {
  // A link marks the table as held by a file, so its columns are not renamed with the node.
  const fingerprint = { size: 1, modified: 1, hash: 'h' };
  const store = countingStore({ link: { absPath: '/houses.csv', format: 'csv', fingerprint } });
  expect(figuresOf(store)).toBeGreaterThan(0);
  store.getState().renameNode('rain', 'Downpour');
  expect(columnsOf(store)).toEqual(['shower ', 'number']);
  // No column is called Downpour or `rain`, so the node is no longer set by the cells and the old
  // results do not hold.
  expect(figuresOf(store)).toBe(0);
  store.getState().renameNode('rain', 'Shower');
  expect(figuresOf(store)).toBeGreaterThan(0);
});

test('a formula follows the new name of the column whose units it counts', () => {
  const store = countingStore();
  const [table] = store.getState().model.dataTables!;
  const columns = ['shower ', 'how "many"'];
  // `columnsBefore` gives the old name at each place, which tells that 'number' became the second
  // title. Its quotes have to be escaped inside the formula's string.
  store.getState().putDataTable({ ...table, columns, columnsBefore: table.columns });
  const { nodes } = store.getState().model.networks[0];
  expect(nodes.at(-1)!.configuration.table!.expressions).toEqual([
    'AggregateCount("Houses", "how \\"many\\"", wet, "Yes")',
  ]);
});
