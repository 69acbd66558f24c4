/*
 * Checks how the size and shape of a regression's network are foretold from the form and the data,
 * and which notes the user gets before building it. Small generated tables with a known number of
 * distinct rows go through `regressionColumns` first, as the functions under test need both the
 * form and its columns. One table of cases covers the network form, and two further tests cover
 * the notes.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { networkForm, notesAhead, rowNodesNote } from './networkForm';
import { regressionColumns } from './regressionColumns';
import { REGRESSION_START, type RegressionForm, withKind } from './regressionForm';

/** `distinct` different values of x; y has four labels or numbers, and a site of three levels may stand beside. */
function tableOf(rows: number, distinct: number, withSite = false): DataTable {
  // Row i has x = (i % distinct) / 2, so 60 rows with 20 distinct values run from 0 to 9.5 three
  // times over.
  return {
    ...{ id: 't', name: 'Data', columns: ['x', ...(withSite ? ['site'] : []), 'y'] },
    rows: Array.from({ length: rows }, (_, i) => [
      String((i % distinct) / 2),
      ...(withSite ? [`s${i % 3}`] : []),
      String(i % 4),
    ]),
  };
}

const cases: [string, RegressionForm['kind'], Partial<RegressionForm>, DataTable, object][] = [
  ['many different rows', 'poisson', {}, tableOf(60, 60), { isCollapsed: true }],
  [
    'rows that repeat',
    'poisson',
    {},
    tableOf(60, 20),
    { isCollapsed: false, canSummarise: true, summaryNodes: 20 },
  ],
  // Three of the four labels are counted at each x.
  [
    'labels of rows that repeat',
    'multinomial',
    {},
    tableOf(60, 10),
    { isCollapsed: false, canSummarise: true, summaryNodes: 30, mergesNothing: false },
  ],
  [
    'labels of different rows',
    'multinomial',
    {},
    tableOf(12, 12),
    { canSummarise: true, summaryNodes: 12, mergesNothing: true },
  ],
  ['a learned scale', 'poisson', { coefficients: 'learned' }, tableOf(60, 60), { isCollapsed: false }],
  // Intercept, slope, two effects and the scatter.
  [
    'a linear one with a category',
    'linear',
    {},
    tableOf(60, 60, true),
    { canSummarise: true, summaryNodes: 5 },
  ],
  ['fewer rows than coefficients', 'linear', {}, tableOf(2, 2), { summaryNodes: 2 }],
  [
    'random effects',
    'linear',
    { factors: [{ name: 'site', effect: 'random' }] },
    tableOf(60, 60, true),
    { isCollapsed: false, canSummarise: false },
  ],
];

test.each(cases)('the network of %s', (_, kind, more, table, expected) => {
  // `more` is spread last, so a case can override anything the kind sets.
  const form = { ...withKind(REGRESSION_START, kind), unused: [], ...more };
  // Only the properties a case lists are compared; the rest may take any value.
  expect(networkForm(form, regressionColumns(form, table), table)).toMatchObject(expected);
});

test('tells what a regression in one node lacks, and what keeps it from being one', () => {
  const table = tableOf(60, 60);
  const notes = (more: Partial<RegressionForm>) => {
    const form = { ...withKind(REGRESSION_START, 'poisson'), unused: [], ...more };
    return notesAhead(form, regressionColumns(form, table), table).join(' ');
  };
  // These 60 distinct rows collapse into one node, which is what brings up the note on prediction.
  expect(notes({ predict: { ...REGRESSION_START.predict, on: true } })).toMatch(
    /prediction will not be built/,
  );
  expect(notes({ coefficients: 'learned' })).toMatch(/The fixed wide prior collapses it/);
  // Joining no notes gives an empty string, so this proves that there are none.
  expect(notes({})).toBe('');
});

test('many rows as nodes are asked about, and more than a network can hold refused', () => {
  const table = tableOf(20_000, 30);
  const form = { ...withKind(REGRESSION_START, 'poisson'), unused: [], layout: 'rows' as const };
  const note = (own: RegressionForm) => rowNodesNote(own, regressionColumns(own, table), table);
  expect(note(form)).toMatchObject({ isRefused: true });
  // The summary layout returns before the number of rows is looked at, so even 20,000 raise no
  // note.
  expect(note({ ...form, layout: 'summary' })).toBeUndefined();
  const fewer = tableOf(2000, 2000, true);
  const linear = { ...REGRESSION_START, layout: 'rows' as const, unused: ['site'] };
  // 2,000 rows plus intercept and slope make 2,002 nodes, and two links per row make 4,000. The
  // size is 2,000 × (700 + 90) bytes, or about 1.5 MB. Leaving `site` unused keeps its levels out
  // of these sums.
  expect(rowNodesNote(linear, regressionColumns(linear, fewer), fewer)).toEqual({
    isRefused: false,
    text: 'This regression is built one node per row: about 2,002 nodes and 4,000 links, about 1.5 MB in the model.',
  });
});
