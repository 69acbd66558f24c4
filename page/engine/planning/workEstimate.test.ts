/*
 * Checks the estimate of a calculation's work against sums done by hand, then the place that a
 * given share of that work points to.
 */
import { expect, test } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import { isSmallModel, modelWork, workEntries, workPosition } from './workEstimate';

/**
 * Two networks of ten nodes and three cases; the first `simulated` nodes of each network are
 * simulated.
 */
function model(simulated: number, changes: Partial<Model> = {}): Model {
  const network = (id: string): Network => ({
    id,
    name: id,
    nodes: Array.from({ length: 10 }, (_, i) => ({
      id: `n${i}`,
      name: `n${i}`,
      configuration: { type: 'ContinuousInterval', simulated: i < simulated },
    })),
    links: [],
  });
  const dataSets = ['1', '2', '3'].map((id) => ({ id, observations: [], results: [] }));
  return { networks: [network('a'), network('b')], dataSets, settings: { engine: 'dd' }, ...changes };
}

test('the work grows with simulation nodes, particles, findings and cases', () => {
  expect(modelWork(model(0))).toBe(60);
  // Each network counts 9 plain nodes and one simulated node of 40, so 2 × 49 × 3 cases = 294.
  expect(modelWork(model(1))).toBe(294);
  const observations = [{ network: 'a', node: 'n1', entries: [{ value: 1 }] }];
  const dataSets = [{ id: '1', observations, results: [] }];
  expect(modelWork(model(0, { settings: { engine: 'particle' }, dataSets }))).toBe(20 * 10 * 3);
  expect([undefined, 1500, 1600].map((ms) => isSmallModel(model(1), ms))).toEqual([true, true, false]);
  const isSmallAfter = (ms: number) => {
    const runHistory = [{ at: '', source: '', engine: 'particle', scope: 'all', ms }] as Model['runHistory'];
    // 20 nodes × 1000 × 3 cases = 60,000 is far above the limit for small models, so only the
    // saved time can decide.
    const settings = { engine: 'particle', particle: { count: 100_000 } } as const;
    return isSmallModel(model(1, { settings, runHistory }));
  };
  expect([300, 1600].map(isSmallAfter)).toEqual([true, false]);
});

test('names the network and node that a calculation has reached', () => {
  const link = { sourceNetwork: 'b', sourceNode: 'n0', targetNetwork: 'a', targetNode: 'n0' };
  const entries = workEntries(model(0, { links: [link] }));
  const at = (fraction: number) => {
    const { entry, nodeInNetwork } = workPosition(entries, fraction)!;
    return `${entry.id} ${nodeInNetwork}`;
  };
  // Each network has work 30. Position 30 is already past "b", and at 60 the last network is kept.
  expect([0, 0.25, 0.5, 1].map(at)).toEqual(['b 0', 'b 5', 'a 0', 'a 10']);
  expect(workPosition({ entries: [], total: 0 }, 0.5)).toBeNull();
});
