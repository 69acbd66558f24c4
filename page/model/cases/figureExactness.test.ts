/*
 * Checks how figures are told apart as exact, sampled or exact but unverified, and the wording
 * built from that for one node and for a whole network. The tests share a small model with one
 * network and one case, then alter its routing, tables or statistics before asking.
 */
import { expect, it } from 'vitest';
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import type { RoutingNode } from '../../../common/document/resultTypes';
import {
  exactMark,
  exactnessWording,
  figureExactness,
  networkExactnessCounts,
  sampledResultCounts,
  unverifiedExactText,
} from './figureExactness';

/**
 * Each id becomes a node with an empty result and no summary statistics, so nothing is marked
 * exact until a test says so.
 */
function setUp(ids: string[], nodes: Record<string, RoutingNode> = {}, links: Network['links'] = []) {
  const node = (id: string): Node => ({ id, name: id, configuration: { type: 'ContinuousInterval' } });
  const model: Model = { networks: [{ id: 'n', name: 'N', nodes: ids.map(node), links }], dataSets: [] };
  const dataSet: Case = {
    id: 'c',
    observations: [],
    results: ids.map((id) => ({ network: 'n', node: id, resultValues: [] })),
    diagnostics: { n: { routing: { nodes } } },
  };
  return { model, dataSet };
}

it('names the node whose shape keeps a figure from being verified', () => {
  const own: RoutingNode = { kind: 'sum', unlawed: true, missingLaw: 'product of Gammas' };
  // c has no missing law of its own. Its text names b, counts a as the "1 more" and takes the law
  // from them.
  const { model, dataSet } = setUp(
    ['a', 'b', 'c'],
    { a: own, b: own, c: { kind: 'sum', unlawed: true, upstream: 'a' } },
    [
      { parent: 'b', child: 'c' },
      { parent: 'a', child: 'c' },
    ],
  );
  const of = (id: string, exact = false) => figureExactness(model, dataSet, 'n', id, { exact });
  expect(unverifiedExactText(of('c'))).toBe(
    'exact - no law yet claims the shape of b and 1 more (product of Gammas)',
  );
  expect(unverifiedExactText(of('a'))).toBe('exact - no law yet claims this shape (product of Gammas)');
  // Statistics that say exact outweigh the unlawed routing.
  expect(of('c', true)).toEqual({ state: 'exact' });
  // Unlawed nodes are not counted as sampled, even without exact statistics.
  expect(sampledResultCounts(model, dataSet)).toEqual({ results: 3, sampled: 0 });
});

it('does not call a computed figure exact that rests on probabilities which were scaled', () => {
  const { model, dataSet } = setUp(['a', 'b']);
  // The two probabilities add up to 1.22 instead of 1, so they have to be scaled.
  const table = { type: 'Manual' as const, probabilities: [[0.7], [0.52]] };
  model.networks[0].nodes[0].configuration = { type: 'Boolean', states: ['No', 'Yes'], table };
  const of = (statistics: object) => figureExactness(model, dataSet, 'n', 'b', statistics);
  expect(of({ computed: true })).toEqual({ state: 'exact', scaled: ['a'] });
  // A computed figure keeps the state exact but loses the mark because of the scaled table; one
  // flagged `exact` keeps it.
  expect([exactMark(of({ computed: true })), exactMark(of({ exact: true }))]).toEqual(['', 'exact']);
  expect(of({ stateSamplingErrors: [0.01, 0.01] })).toEqual({ state: 'sampled' });
});

it('tells how much of a network is exact, in words that suit a regression', () => {
  // "age" and "Age" clash as identifiers, so the second has the suffix _2 in its node id, yet the
  // wording must show the column's own name.
  const { model, dataSet } = setUp([
    'b0_old',
    'b_age_sq_old',
    'b_Age_2_old',
    'sigma',
    'row1',
    'row2',
    'mean',
  ]);
  // Two columns whose names give the same identifier.
  const spec = {
    ...{ family: 'categorical', outcome: 'y', covariates: ['age', 'Age', 'age_sq'] },
    rows: ['new', 'old'].map((y) => ({ x: [1, 2, 3], y })),
  };
  // Nodes with the working role are summed up in one phrase instead of being named row by row.
  const roles = { row1: { working: true }, row2: { working: true } };
  model.constructs = [{ id: 'k', kind: 'glm', network: 'n', group: '', spec, roles }];
  // Index 6 is `mean`, the only exact node, which leaves 6 of 7 sampled.
  dataSet.results[6].summaryStatistics = { exact: true };
  const counts = networkExactnessCounts(model, dataSet, 'n');
  expect(counts).toEqual({
    state: 'partly',
    exact: 1,
    total: 7,
    nSampled: 6,
    sampled: [
      'the intercept (old)',
      "age_sq's coefficient (old)",
      "Age's coefficient (old)",
      'sigma',
      '2 per-row values',
    ],
  });
  // Three phrases are spelled out and "2 more" counts the remaining phrases, not nodes: sigma and
  // the per-row values, which stand for three nodes.
  expect(exactnessWording(counts, 16_000).header).toBe(
    "partly exact: 1 of 7 nodes (sampled: the intercept (old), age_sq's coefficient (old), Age's coefficient (old) and 2 more, 16,000 particles)",
  );
  // A network that the model does not have gets no state.
  expect(networkExactnessCounts(model, dataSet, 'other').state).toBeNull();
});
