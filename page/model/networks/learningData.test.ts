/*
 * Checks that `mergeLearningData` holds a learning network's data equal on its construct and in
 * every case. The tests build small models around one construct, pass an earlier and a current
 * state, and compare observation values or object identity. Only `y1` has a working role, so `mu`
 * shows what the merge must leave alone.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Observation } from '../../../common/document/documentTypes';
import { mergeLearningData } from './learningData';

const datum = (node: string, value: number, network = 'learned'): Observation => ({
  network,
  node,
  entries: [{ value }],
});
const inCase = (id: string, ...observations: Observation[]): Case => ({ id, observations, results: [] });

function learningModel(dataSets: Case[], data?: Observation[]): Model {
  return {
    networks: [{ id: 'learned', name: 'Learned', nodes: [], links: [] }],
    constructs: [
      {
        id: 'construct1',
        kind: 'normal',
        group: '',
        network: 'learned',
        spec: {},
        roles: { y1: { role: 'likelihood', working: true }, mu: { role: 'parameter' } },
        ...(data && { data }),
      },
    ],
    dataSets,
  };
}

const valuesOf = (model: Model) =>
  model.dataSets.map(({ observations }) => observations.map(({ entries }) => entries[0].value));

test('data that differ between cases become the active case’s, and the others are named', () => {
  const model = learningModel([
    inCase('Case 1', datum('y1', 1), datum('mu', 5)),
    inCase('Case 2', datum('y1', 2)),
    inCase('Case 3'),
  ]);
  // The differing id keeps the merge from looking for edited cases, so a construct without data
  // takes the preferred case's.
  const another = { ...learningModel([inCase('Case 1')]), id: 'open before' };
  const merged = mergeLearningData(another, model, 'Case 2');
  // `mu` comes first in Case 1 because shared data are appended after the observations that stay.
  expect(valuesOf(merged.model)).toEqual([[5, 2], [2], [2]]);
  expect(merged.model.constructs![0].data).toEqual([datum('y1', 2)]);
  expect(merged.conflicts).toEqual([{ network: 'learned', kept: 'Case 2', cases: ['Case 1'] }]);
  expect(mergeLearningData(merged.model, merged.model, 'Case 1')).toEqual({
    model: merged.model,
    conflicts: [],
  });
});

test('an edit of the data in one case goes into all, new data of the construct too', () => {
  const data = [datum('y1', 1)];
  const before = learningModel([inCase('Case 1', datum('y1', 1)), inCase('Case 2', datum('y1', 1))], data);
  // Only Case 2 differs from `before`, so its 7 wins although Case 1 is preferred.
  const edited = { ...before, dataSets: [before.dataSets[0], inCase('Case 2', datum('y1', 7))] };
  expect(valuesOf(mergeLearningData(before, edited, 'Case 1').model)).toEqual([[7], [7]]);

  // The case list is the same array here, so no case counts as changed and the construct's 9 goes
  // out.
  const relearned = learningModel(before.dataSets, [datum('y1', 9)]);
  expect(valuesOf(mergeLearningData(before, relearned, 'Case 1').model)).toEqual([[9], [9]]);

  const other = { ...before, name: 'renamed' };
  expect(mergeLearningData(before, other, 'Case 1').model).toBe(other);
});

test('data from older files that name no network settle once', () => {
  const [untagged] = [{ node: 'y1', entries: [{ value: 1 }] }];
  // Data are compared by node and entries alone, so the missing network is no difference.
  const model = learningModel([inCase('Case 1', datum('y1', 1))], [untagged]);
  expect(mergeLearningData(model, model, 'Case 1').model).toBe(model);
});
