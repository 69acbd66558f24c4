/*
 * Checks the column layout that grids share, in which the last parent changes fastest, and what
 * must follow it: headers, reordered links, moved states, computed grids and asymmetric rules.
 * Most expectations can be worked out from parents with 2 and 3 states, or 2 and 2.
 */
import { expect, test } from 'vitest';
import type { Model, ParentLink } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { buildAsymmetricTable } from './asymmetricTables';
import { clearCompiledTable, clearStaleCompiledTables } from './compiledTables';
import { movedCombinations } from './stateMoves';
import { tableColumnsReordered, tableHeaders } from './tableShapes';
import { childNetwork, nodeIn, nodeOf } from './testing/tableTestNetwork';

const A = nodeOf('A', 'Labelled', ['a1', 'a2']);
/**
 * The raw labels differ from the shown ones on purpose: 2.0 - 4.6 appears as 2 - 5, and 5 - 5 as
 * 5.
 */
const B = nodeOf('B', 'IntegerInterval', ['0 - 1', '2.0 - 4.6', '5 - 5']);

test('headers span the columns of the parents', () => {
  // The link from `gone` has no node and must add neither a header row nor columns.
  const links: ParentLink[] = [
    { parent: 'A', child: 'N', lag: 2 },
    { parent: 'gone', child: 'N' },
    { parent: 'B', child: 'N' },
  ];
  // Lags are shown only in a dynamic network; in another kind A would stand without its t−2.
  const network = {
    ...childNetwork([A, B, nodeOf('N', 'Boolean', ['False', 'True'])], links),
    kind: 'dynamic' as const,
  };
  const { columnHeaders, columns } = tableHeaders(network, nodeIn(network, 'N'));
  const states = [
    { label: '0 - 1', index: 0 },
    { label: '2 - 5', index: 1 },
    { label: '5', index: 2 },
  ];
  expect(columns).toBe(6);
  // The name spans 7, the 6 columns and the one for row labels. Each state of A covers the 3
  // states of B, whose row is repeated 6 / 3 = 2 times and has no colSpan, as its span is 1.
  expect(columnHeaders).toEqual([
    [{ label: 'N', colSpan: 7 }],
    [{ label: 'A (t−2)' }, { label: 'a1', index: 0, colSpan: 3 }, { label: 'a2', index: 1, colSpan: 3 }],
    [{ label: 'B' }, ...states, ...states],
  ]);
});

test('columns and their constants follow links that change places, also of one parent', () => {
  // Each cell holds its own old column number, so the result shows directly where a column came
  // from.
  const table: NodeTable = { probabilities: [[0, 1, 2, 3, 4, 5]], cellRefs: { '0,1': 'k' } };
  // With B first, new column 1 is B's first state with a2, which was column 3. The constant of old
  // column 1 lands in column 2.
  expect(tableColumnsReordered(table, [A, B], [1, 0])).toEqual({
    probabilities: [[0, 3, 1, 4, 2, 5]],
    cellRefs: { '0,2': 'k' },
  });
  // The same parent twice can be told apart by place only, not by id.
  expect(tableColumnsReordered({ probabilities: [[0, 1, 2, 3]] }, [A, A], [1, 0]).probabilities).toEqual([
    [0, 2, 1, 3],
  ]);
});

test('what belongs to states that moved, came or went', () => {
  const placesFrom = (...from: (number | undefined)[]) =>
    movedCombinations([2, 3], [undefined, { before: 3, from }]);
  // The second parent's order 1, 2, 0 repeats for each state of the first, with 3 added in the
  // second block.
  expect(placesFrom(1, 2, 0)).toEqual([1, 2, 0, 4, 5, 3]);
  expect(placesFrom(2, undefined)).toEqual([2, undefined, 5, undefined]);
});

test('a computed grid goes once it no longer fits, a typed one stays', () => {
  const expression = (width: number): NodeTable => ({
    type: 'Expression',
    expressions: ['x'],
    probabilities: [Array(width).fill(0.5), Array(width).fill(0.5)],
    nptCompiled: true,
  });
  const modelWith = (table: NodeTable): Model => ({
    networks: [childNetwork([A, nodeOf('N', 'Boolean', ['False', 'True'], table)])],
    dataSets: [],
  });
  const fitting = modelWith(expression(2));
  // The very same object must come back when nothing is cleared.
  expect(clearStaleCompiledTables(fitting)).toBe(fitting);
  // A has 2 states, so a grid 3 columns wide no longer fits.
  const cleared = clearStaleCompiledTables(modelWith(expression(3)));
  expect(cleared.networks[0].nodes[1].configuration.table).toEqual({
    type: 'Expression',
    expressions: ['x'],
    nptCompiled: false,
  });
  const manual = nodeOf('M', 'Boolean', ['False', 'True'], {
    type: 'Manual',
    probabilities: [[1], [0]],
    nptCompiled: true,
  });
  expect(clearCompiledTable(manual).configuration.table).toMatchObject({
    probabilities: [[1], [0]],
    nptCompiled: false,
  });
});

test('asymmetric rules give each column the first fragment that matches', () => {
  const conditions = [
    { parentId: 'A', state: 'a1' },
    { parentId: 'C', state: 'c1' },
  ];
  // Fragment g has one share for two states; the second row is then 0. Rule 0 has no conditions
  // and must match nothing, or h would fill every column.
  const spec = {
    fragments: [
      { id: 'f', name: '', probs: [1, 0] },
      { id: 'g', name: '', probs: [0.3] },
      { id: 'h', name: '', probs: [0, 1] },
    ],
    rules: [
      { id: '0', conditions: [], fragmentId: 'h' },
      { id: '1', join: 'all', conditions, fragmentId: 'f' },
      { id: '2', join: 'any', conditions, fragmentId: 'g' },
    ],
    defaultFragmentId: 'h',
  };
  const parents = ['A', 'C'].map((id) => ({
    id,
    name: id,
    states: [`${id.toLowerCase()}1`, `${id.toLowerCase()}2`],
  }));
  // The columns are a1c1, a1c2, a2c1, a2c2. The first meets both rules and takes f, the earlier
  // one; the next two meet only `any` and take g; the last falls to the default h.
  expect(buildAsymmetricTable(parents, 2, spec)).toEqual([
    [1, 0.3, 0.3, 0],
    [0, 0, 0, 1],
  ]);
  // Without parents there is a single column, filled from the default fragment.
  expect(buildAsymmetricTable([], 2, spec)).toEqual([[0], [1]]);
});
