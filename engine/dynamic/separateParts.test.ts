/*
 * Asks a running engine for a two-step plan in which known numbers feed otherwise unconnected
 * nodes, and checks the means at the second step.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.stop());

test('a known number that changes by step is read by parts that have nothing else in common', async () => {
  const nodes = [
    { id: 'rising', role: 'dynamic', expression: 'Arithmetic(3 * t)' },
    { id: 'more', role: 'dynamic', expression: 'Arithmetic(rising + 1)' },
    { id: 'even', role: 'dynamic', expression: 'Normal(more, 1)' },
    {
      ...{ id: 'curved', role: 'dynamic', initial: 'Normal(rising, 0.0001)' },
      expression: 'Normal(exp(0.1 * Previous(curved)) + rising, 0.0001)',
    },
    { id: 'seen', role: 'dynamic', expression: 'Normal(curved^2, 100)' },
  ];
  const step = { nodes, table: { columns: ['seen'], rows: [[9], [54]] }, horizon: 0 };
  const { results } = await engine.ask('dbn/calculate', { step });
  const means = Object.fromEntries(nodes.map(({ id }) => [id, results.nodes[id].mean[1]]));
  expect(means).toMatchObject({ rising: 6, more: 7, even: 7 });
  // At the first step curved lies close to rising, which is 3, so the next mean is near exp(0.1 *
  // 3) + 6, about 7.35. Its square is about 54, in line with the second value of seen.
  expect(means.curved).toBeCloseTo(6 + Math.exp(0.3), 1);
});
