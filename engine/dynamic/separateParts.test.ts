import { afterAll, beforeAll, expect, test } from 'vitest';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.stop());

test('a known number that changes by step is read by parts that have nothing else in common', async () => {
  const nodes = [
    { id: 'mu', role: 'static', expression: 'Arithmetic(3)' },
    { id: 'e', role: 'dynamic', expression: 'Arithmetic(mu * t)' },
    { id: 'more', role: 'dynamic', expression: 'Arithmetic(e + 1)' },
    { id: 'even', role: 'dynamic', expression: 'Normal(more, 1)' },
    { id: 'curved', role: 'dynamic', expression: 'Normal(exp(0.1 * e), 0.0001)' },
  ];
  const step = { nodes, table: { columns: [], rows: [] }, horizon: 2 };
  const { results } = await engine.ask('dbn/calculate', { step });
  const means = Object.fromEntries(nodes.slice(1).map(({ id }) => [id, results.nodes[id].mean[1]]));
  expect(means).toMatchObject({ e: 6, more: 7, even: 7 });
  expect(means.curved).toBeCloseTo(Math.exp(0.6), 2);
});
