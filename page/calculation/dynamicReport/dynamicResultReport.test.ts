/*
 * Checks the error texts, headline and last facts that dbnHowCalculated builds for a small dynamic
 * network of three steps. The fixtures share one network and vary only the run's diagnostics and
 * the links that read node x, as those decide which steps count and whether an error can be given
 * at all.
 */
import { expect, test } from 'vitest';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { dbnHowCalculated } from './dynamicResultReport';

const node = (id: string, more: Partial<Node> = {}): Node => ({
  id,
  name: id,
  configuration: { type: 'ContinuousInterval' },
  ...more,
});
const network: Network = {
  id: 'D',
  name: 'D',
  kind: 'dynamic',
  nodes: [
    node('x'),
    node('y'),
    node('u', { timeRole: 'input' }),
    node('s', { configuration: { type: 'Labelled', states: ['a', 'b'] } }),
  ],
  links: [],
};
/**
 * Makes one link from x to the other network per given step, so model() has no links and model(1,
 * 2) has two.
 */
const model = (...steps: number[]): Model => ({
  networks: [network, { id: 'R', name: 'R', nodes: [], links: [] }],
  links: steps.map((step) => ({
    sourceNetwork: 'D',
    sourceNode: 'x',
    targetNetwork: 'R',
    targetNode: 'r',
    step,
  })),
  dataSets: [],
});
/**
 * x has errors that grow by step, y is observed throughout and s puts all probability on one state
 * at each step. The input u has no series.
 */
const sampled = (diagnostics: object): DbnResult => ({
  class: 'E',
  route: 'sequential',
  diagnostics,
  nodes: {
    x: { mean: [10, 10, 10], sd: [1, 1, 1], meanSe: [0.1, 0.2, 0.5], sampled: true },
    y: { mean: [1, 2, 3], observed: [1, 2, 3] },
    s: {
      states: ['a', 'b'],
      probabilities: [
        [1, 0],
        [0, 1],
        [1, 0],
      ],
    },
  },
});
const errorsOf = (result: DbnResult, given = model()) =>
  Object.fromEntries(dbnHowCalculated(network, result, given).nodes.map(({ id, error }) => [id, error]));

test('a node is as precise as at the steps that others read', () => {
  // At step 3 the error of x is 0.5 on a mean of 10; times a factor of about 1.645 that is 8.2%.
  // Step 2 has 0.2, which gives 3.3%.
  const several = sampled({ replicates: 20, errorDf: 19 });
  expect(errorsOf(several)).toEqual({
    x: '±8.2% at the end',
    y: undefined,
    u: undefined,
    s: 'certain at every step: no sampling error',
  });
  expect(errorsOf(several, model(2)).x).toBe('±3.3% at step 2 · worst ±8.2% at step 3');
  expect(errorsOf(several, model(1, 2)).x).toBe(
    '±3.3% at step 2 (the widest of its 2 linked steps) · worst ±8.2% at step 3',
  );
});

test('one run alone has no errors', () => {
  expect(errorsOf(sampled({ replicates: 1 })).x).toContain('Run to precision gives one');
  // A precision record with a verdict changes the wording: the run was already made to a
  // precision, so advising one would be pointless.
  const precision = { precision: 'met', replicates: 1, relCi: 0.0312, target: 0.05, elapsedMs: 1260 };
  const report = dbnHowCalculated(network, sampled({ precision }), model());
  expect(report.nodes[0]).toMatchObject({
    error: 'no error reported by the engine for this route',
    noError: true,
  });
  expect(report.headline).toMatch(/^Sampled step by step/);
  expect(report.facts.slice(-2)).toEqual([
    { label: 'Precision', value: 'met: ±3.1% (9 in 10 figures), target ±5%' },
    { label: 'Time', value: '1.3 s' },
  ]);
});
