/*
 * Checks the route that answers a dynamic network from its written-out copies. The engine unrolls
 * a small plan, the test adds by hand which copies stand for the end and for the paths, and the
 * calculation turns their draws into means, end values and runs. A clash of names has to stop it
 * before the engine is asked.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { engineForTests } from '../client/testing/realEngine';
import { unrollDbn } from '../routes/dbnRoutes';
import { calculateWrittenOut } from './writtenOutRun';

const engine = engineForTests();

/**
 * Two rows and a horizon of 1 make three steps, with copies x_0 to x_2. The null leaves the second
 * step without a finding.
 */
const step: DbnStepPlan = {
  nodes: [
    { id: 'x', role: 'dynamic', expression: 'Normal(Previous(x) + 1, 0.1)', initial: 'Normal(5, 0.1)' },
    { id: 'y', role: 'dynamic', expression: 'Gamma(x, 1)' },
  ],
  table: { columns: ['x'], rows: [[5], [null]] },
  horizon: 1,
};
const model: Model = {
  id: 'M',
  networks: [{ id: 'D', name: 'D', kind: 'dynamic', nodes: [], links: [] }],
  links: [],
  dataSets: [],
  settings: { particle: { count: 400 } },
};

test('a network that no route over time takes is answered from its written-out steps', async () => {
  const written = await unrollDbn(step);
  // "gone" has no copy. It stays in the list of nodes but contributes no column to the particles.
  const answer = {
    ...written,
    class: 'E',
    route: 'unrolled',
    endLaws: { nodes: ['x', 'gone'], form: 'copies', copies: { x: 'x_2' } },
    paths: {
      nodes: ['x', 'y'],
      form: 'copies',
      copies: { x: ['x_0', 'x_1', 'x_2'], y: ['y_0', 'y_1', 'y_2'] },
    },
  } as DbnResult;
  const result = await calculateWrittenOut(model, 'D', step, answer, new AbortController().signal);
  // From the observed 5, x grows by 1 per step to 6 and 7; zero digits allow a deviation of 0.5.
  const [, second, third] = result.nodes!.x.mean as number[];
  expect(second).toBeCloseTo(6, 0);
  expect(third).toBeCloseTo(7, 0);
  // Two nodes at three steps make six written-out nodes.
  expect(result).toMatchObject({ class: 'E', route: 'unrolled', steps: 3, writtenOut: { total: 6 } });

  const { nodes, particles } = result.endLaws as { nodes: string[]; particles: { values: number[][] } };
  expect(nodes).toEqual(['x', 'gone']);
  const ends = particles.values.map(([x]) => x);
  expect(ends.reduce((sum, x) => sum + x, 0) / ends.length).toBeCloseTo(third, 1);
  const { values, steps } = result.paths as { values: Record<string, number[][]>; steps: number };
  expect(steps).toBe(3);
  // One row is one run: its last value is the same draw as at the end of the run.
  expect(values.x.map((path) => path[2])).toEqual(ends);
});

test('names that cannot be told apart are refused before anything is calculated', async () => {
  // Copies count from 0, so x_1 is x at the second step, which is the name this static node
  // already has.
  const clash: DbnStepPlan = {
    ...step,
    nodes: [...step.nodes, { id: 'x_1', role: 'static', expression: 'Normal(0, 1)' }],
  };
  // The list may still hold requests of the test before, which would spoil the check that none
  // were sent.
  engine.requests.length = 0;
  const answer = { subgraph: { nodes: [], links: [] } } as DbnResult;
  await expect(calculateWrittenOut(model, 'D', clash, answer, new AbortController().signal)).rejects.toThrow(
    'x_1 has the name that x gets at step 2',
  );
  expect(engine.requests).toEqual([]);
});
