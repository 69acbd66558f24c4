/*
 * Checks that links to a step and inputs set ahead keep to their times when a table's rows change.
 * Each test builds a small model around one table, swaps the table through withTable, and reads
 * back the link's step and the inputs.
 */
import { expect, test } from 'vitest';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { editedRow } from '../dataTables/movedRows';
import { withTable } from '../dataTables/withTable';

const table = (months: string, changes: Partial<DataTable> = {}): DataTable => ({
  ...{ id: 't', name: 'Sales', columns: ['month', 'sold'] },
  rows: months.split(' ').map((month) => [month, '5']),
  ...changes,
});

const YEAR = table('Jan Feb Mar Apr');

/** "March sales" reads step 3, and promotions are set for the two months ahead. */
const budget = (data: DataTable, timeColumn?: string): Model => ({
  networks: [
    {
      ...{ id: 'sales', name: 'Sales', kind: 'dynamic', nodes: [], links: [] },
      dbn: { tableId: 't', horizon: 2, timeColumn, futureInputs: { promotion: [1, 0] } },
    },
    { id: 'budget', name: 'Budget', nodes: [], links: [] },
  ],
  links: [
    { sourceNetwork: 'sales', sourceNode: 'sold', targetNetwork: 'budget', targetNode: 'march', step: 3 },
  ],
  dataSets: [],
  dataTables: [data],
});

const [jan, feb, mar, apr] = YEAR.rows;
const may = ['May', '7'];

// A deleted row leaves its old step negated, here -3. Inputs belong to steps 5 and 6 at first:
// once May fills step 5, only the 0 is still ahead; with April gone the table ends at step 3, so
// step 4 gets null before them.
test.each([
  ['the oldest row goes', [feb, mar, apr], 2, [1, 0]],
  ['a row is put in', [jan, ['', ''], feb, mar, apr], 4, [1, 0]],
  ['the order turns', [apr, mar, feb, jan], 2, [1, 0]],
  ['a month has come', [jan, feb, mar, apr, may], 3, [0]],
  ['the window moves on', [feb, mar, apr, may], 2, [0]],
  ['the last row goes', [jan, feb, mar], 3, [null, 1, 0]],
  ['its cell is edited', [jan, feb, editedRow(['Mar', '9'], mar), apr], 3, [1, 0]],
  ['its month is written otherwise', [feb, editedRow(['March', '5'], mar), apr], 2, [1, 0]],
  ['it is deleted', [jan, feb, apr], -3, [1, 0]],
])('a link follows its row, and inputs their months, when %s', (_, rows, step, promotion) => {
  for (const timeColumn of ['month', undefined]) {
    const { links, networks } = withTable(budget(YEAR, timeColumn), { ...YEAR, rows });
    expect(links![0].step).toBe(step);
    expect(networks[0].dbn!.futureInputs).toEqual({ promotion });
  }
});

test('the rows of other data are known by their times', () => {
  const stepIn = (months: string, timeColumn?: string) =>
    withTable(budget(YEAR, timeColumn), table(months)).links![0].step;
  // March moves from the third row to the second.
  expect(stepIn('Feb Mar Apr May', 'month')).toBe(2);
  // None of the old months is left, so the link's step 3 turns into -3.
  expect(stepIn('May Jun Jul', 'month')).toBe(-3);
  // Nothing tells them.
  expect(stepIn('Feb Mar Apr May')).toBe(3);
});

test('the first reading of a linked file moves nothing', () => {
  // With no rows before, the inputs would count from step 1, and the four rows now read would put
  // both in the past.
  const link = { absPath: '/sales.csv', format: 'csv', fingerprint: { size: 1, modified: 1, hash: 'h' } };
  const model = budget({ ...YEAR, rows: [], link });
  const { links, networks } = withTable(model, { ...YEAR, link });
  expect([links, networks]).toEqual([model.links, model.networks]);
});

test('a row that waits for its month is not the next one that does', () => {
  // The blank fifth row becomes May and a new blank sixth follows, so the input for step 6 has
  // passed. Taking the new blank for the old one would leave both inputs in place.
  const waiting = ['', ''];
  const before = { ...YEAR, rows: [...YEAR.rows, waiting] };
  const now = { ...before, rows: [...YEAR.rows, editedRow(may, waiting), ['', '']] };
  expect(withTable(budget(before, 'month'), now).networks[0].dbn!.futureInputs).toEqual({ promotion: [0] });
});
