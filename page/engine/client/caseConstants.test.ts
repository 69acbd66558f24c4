/*
 * Runs one-column tables through modelInCase and checks the probabilities that come back once a
 * case sets the constant p. gridWith wraps a table in a network with one node and a case, then
 * reads the resolved column; cells ties constants to rows of that column. The first test follows
 * how the rows without a constant make room, the second the errors for sums other than 1 and for
 * values outside 0–1.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { childNetwork, nodeOf } from '../../model/tables/testing/tableTestNetwork';
import { modelInCase } from './caseConstants';

/** What the engine gets of a node with the constants p = 0.2 and q = 0.5 in a case that sets p. */
function gridWith(p: number, table: NodeTable, states = ['a', 'b', 'c']) {
  const node = nodeOf('pump', 'Labelled', states, table);
  node.configuration.variables = [
    { name: 'p', value: 0.2 },
    { name: 'q', value: 0.5 },
  ];
  const set = { node: 'pump', constantName: 'p', entries: [{ value: p }] };
  const model: Model = {
    networks: [childNetwork([node])],
    dataSets: [{ id: 'Case 2', observations: [set], results: [] }],
  };
  const [shown] = modelInCase(model, model.dataSets[0]).networks[0].nodes;
  // Reads the first column only, one share for each state; rounding to nine decimals keeps
  // floating-point noise out of the exact comparisons.
  return shown.configuration.table!.probabilities!.map(([share]) => Number(share.toFixed(9)));
}

/**
 * Names are bound from the top row down: 'p', 'q' become the keys "0,0" and "1,0", and the rows
 * after them stay free.
 */
const cells = (shares: number[], ...names: string[]): NodeTable => ({
  type: 'Manual',
  probabilities: shares.map((share) => [share]),
  cellRefs: Object.fromEntries(names.map((name, row) => [`${row},0`, name])),
});

test('the probability that a case sets is the one that is calculated with, and the others share the rest', () => {
  expect(gridWith(0.6, cells([0.2, 0.8], 'p'), ['a', 'b'])).toEqual([0.6, 0.4]);
  // With p at 0.6, 0.4 is left for shares of 0.6 and 0.2; they keep their ratio of 3 to 1 and
  // become 0.3 and 0.1.
  expect(gridWith(0.6, cells([0.2, 0.6, 0.2], 'p'))).toEqual([0.6, 0.3, 0.1]);
  expect(gridWith(0.1, cells([0.2, 0.5, 0.3], 'p', 'q'))).toEqual([0.1, 0.5, 0.4]);
  const fragment = { id: 'f', name: 'F', probs: [0.2, 0.6, 0.2], probRefs: ['p', null, null] };
  const asymmetric = { fragments: [fragment], rules: [], defaultFragmentId: 'f' };
  expect(gridWith(0.6, { ...cells([0.2, 0.6, 0.2]), mode: 'asymmetric', asymmetric })).toEqual([
    0.6, 0.3, 0.1,
  ]);
  const chosen: NodeTable = { mode: 'boolean', boolean: { fn: 'noisyor', parentIds: [], leak: 'p' } };
  expect(gridWith(0.6, { ...cells([0.3, 0.7]), ...chosen }, ['False', 'True'])).toEqual([0.3, 0.7]);
  // A column that never added up to 1 is scaled, as without a constant.
  expect(gridWith(0.2, cells([0.2, 0.9], 'p'), ['a', 'b'])).toEqual([0.2, 0.9]);
});

test('constants that leave no room are refused by name', () => {
  // 0.7 and 0.5 are both fixed and already exceed 1, so the free third row keeps its 0.3 and the
  // sum is 1.5.
  expect(() => gridWith(0.7, cells([0.2, 0.5, 0.3], 'p', 'q'))).toThrow(
    'Case "Case 2": “pump” has probabilities that add up to 1.5, not 1 — check constants p, q.',
  );
  // Free shares of zero have no ratio to grow by, so the column stays at 0.35.
  expect(() => gridWith(0.35, cells([0.2, 0, 0], 'p'))).toThrow('add up to 0.35, not 1');
  expect(() => gridWith(1.5, cells([0.2, 0.8], 'p'), ['a', 'b'])).toThrow('resolves to a probability of 1.5');
});
