/*
 * Solves a small network with and without a finding and checks into which parts it is divided.
 * Each part is flattened to its route, or its kind where it has none, followed by its sorted
 * nodes.
 */
import { expect, test } from 'vitest';
import { type SmallModel, solveSmall } from '../particles/testing/smallModels';
import { routingComponents } from './routingComponents';

const MODEL: SmallModel = {
  nodes: {
    wet: { type: 'Boolean', states: ['No', 'Yes'], grid: [[0.7], [0.3]] },
    level: { each: ['Normal(0, 1)', 'Normal(4, 1)'] },
    cost: 'Gamma(2, 3)',
    loss: 'Arithmetic(cost * exp(level))',
    read: 'Normal(loss, 1)',
  },
  links: 'wet level, cost loss, level loss, loss read',
};

async function componentsOf(findings?: SmallModel['findings']) {
  const { task, answer } = await solveSmall({ ...MODEL, findings });
  return routingComponents(task, answer, 0).map(({ kind, route, nodes }) =>
    [route ?? kind, ...nodes.sort()].join(' '),
  );
}

test('exact islands are told apart from what is sampled, and that from what only follows', async () => {
  expect((await componentsOf()).sort()).toEqual([
    'closed laws cost',
    'junction tree wet',
    'linear Gaussian level',
    'readers loss read',
  ]);
  // All other nodes are ancestors of `read`, so the finding informs each of them and one sampled
  // part remains.
  expect(await componentsOf({ read: 9 })).toEqual(['sampled cost level loss read wet']);
});
