/*
 * Checks that a dynamic network written out into ordinary networks gives the answers that the
 * dynamic network gives, through the real store, commands and engine. Each test sets a model,
 * calculates it, unrolls it and, where answers are compared, calculates again before reading
 * results. The calculation before the unrolling matters to the last test, where a common source
 * must be found to have learned from data. Written-out nodes are found by id and step, such as
 * `level_3`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, NetworkLink, Node } from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { numberNode } from '../../engine/client/testing/numberNode';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { plannedStepNow } from '../../engine/dynamicRun/dynamicStepKeys';
import { nodeResultAtStep } from '../../model/dynamic/dbnNodeResults';
import { shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { unrollToStepNetworks } from './unrollToStepNetworks';

engineForTests();
// Console output is silenced anew before each test.
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Steps count from 0, so the last of the four is read as `level_3`.
 */
const STEPS = 4;

/** "Level" grows at each step by what another network says. */
function levelModel(source: Node[], feeds: (Partial<NetworkLink> & { sourceNode: string })[]): Model {
  const level = numberNode('level', 'Normal(Previous(level) + growth, 0.01)');
  // The first step has no previous level, so it starts from growth alone. After four steps the
  // level is the sum of four growths plus four noises of variance 0.01.
  level.configuration.table!.initialExpressions = ['Normal(growth, 0.01)'];
  // The feed is spread last, so a case can add a step or a link type to these defaults.
  const links = feeds.map((feed) => ({
    sourceNetwork: 'prices',
    targetNetwork: 'sales',
    targetNode: 'growth',
    ...feed,
  }));
  return {
    id: 'unrolled',
    networks: [
      {
        id: 'prices',
        name: 'Prices',
        nodes: source,
        links: source.slice(1).map(({ id }) => ({ parent: source[0].id, child: id })),
      },
      {
        id: 'sales',
        name: 'Sales',
        kind: 'dynamic',
        nodes: [numberNode('growth', 'Normal(0, 1)', { timeRole: 'input' }), level],
        links: [
          { parent: 'level', child: 'level', lag: 1 },
          { parent: 'growth', child: 'level' },
        ],
        dbn: { horizon: STEPS },
      },
    ],
    links,
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle', particle: { count: 4000 } },
  } as unknown as Model;
}

/**
 * Each case gives the name, the source nodes, the links, and the mean and standard deviation
 * expected at the last step. One Gamma(2, 1) growth shared by the run has mean 2 and variance 2,
 * so four times it has mean 8 and variance 32; drawing it afresh at each step would give a
 * variance of 8. The four `u` nodes nearly equal one standard normal, hence 0 and 4. Passing just
 * the mean leaves the noise: the root of 4 × 0.01 is 0.2.
 */
const sources: [string, Node[], (Partial<NetworkLink> & { sourceNode: string })[], number, number][] = [
  ['for the run', [numberNode('g', 'Gamma(2, 1)')], [{ sourceNode: 'g' }], 8, Math.sqrt(32)],
  [
    'step by step',
    [
      numberNode('u', 'Normal(0, 1)'),
      ...[1, 2, 3, 4].map((step) => numberNode(`u${step}`, 'Normal(u, 0.01)')),
    ],
    [1, 2, 3, 4].map((step) => ({ sourceNode: `u${step}`, step, type: 'MarginalForward' })),
    0,
    4,
  ],
  ['one number', [numberNode('g', 'Gamma(2, 1)')], [{ sourceNode: 'g', type: 'Mean' }], 8, 0.2],
];

test.each(sources)(
  'the steps written out read others as the network does: %s',
  async (_, source, feeds, mean, sd) => {
    useModelStore.getState().setModel(levelModel(source, feeds), {});
    await calculateCommand();
    // Once with the run in one network and once as two networks of two steps, so the second round
    // also tests the links between networks.
    for (const perNetwork of [STEPS, 2]) {
      await unrollToStepNetworks('sales', plannedStepNow('sales').step!, { perNetwork, link: 'Marginals' });
      await calculateCommand();
      const { model, calcError, dbnResults } = useModelStore.getState();
      expect(calcError ?? '').toBe('');
      const last = model.dataSets[0].results.find(({ node }) => node === 'level_3')!.summaryStatistics!;
      const own = nodeResultAtStep(dbnResults.sales.result, 'level', 3)!.summaryStatistics!;
      // The written-out node and the dynamic network's own last step are both held to the computed
      // figures, not just to each other.
      for (const each of [last, own]) {
        // The mean may be off by a tenth of the standard deviation, which is about 0.57 for the
        // first case and 0.02 for the last; sampled answers don't match exactly.
        expect(Math.abs(each.mean! - mean)).toBeLessThan(0.1 * sd + 1e-9);
        expect(Math.abs(each.standardDeviation! / sd - 1)).toBeLessThan(0.1);
      }
    }
  },
);

test('states that belong together stay so when they are written out', async () => {
  const states = ['no', 'yes'];
  // In the tables below a row is a state and a column a combination of parent states, so each
  // column sums to 1.
  const stateNode = (id: string, probabilities: number[][], more: Partial<Node> = {}): Node => {
    const table = { type: 'Manual' as const, probabilities };
    return { id, name: id, configuration: { type: 'Labelled', states, table }, ...more };
  };
  // `b` takes the state of `a` with probability 0.9, which makes the two strongly dependent.
  const same = [
    [0.9, 0.1],
    [0.1, 0.9],
  ];
  // "yes" just in the last column, where both parents are "yes".
  const both = [
    [1, 1, 1, 0],
    [0, 0, 0, 1],
  ];
  const even = [[0.5], [0.5]];
  const parents = ['a', 'b'];
  const model = levelModel([], []);
  model.networks = [
    {
      id: 'site',
      name: 'Site',
      nodes: [stateNode('a', even), stateNode('b', same)],
      links: [{ parent: 'a', child: 'b' }],
    },
    {
      id: 'sales',
      name: 'Sales',
      kind: 'dynamic',
      nodes: [...parents.map((id) => stateNode(id, even, { timeRole: 'static' })), stateNode('both', both)],
      links: parents.map((parent) => ({ parent, child: 'both' })),
      dbn: { horizon: STEPS },
    },
  ];
  // Both static nodes read from the same site network, so their dependence has to survive the
  // links.
  model.links = parents.map((id) => ({
    sourceNetwork: 'site',
    sourceNode: id,
    targetNetwork: 'sales',
    targetNode: id,
  }));
  useModelStore.getState().setModel(model, {});
  await calculateCommand();
  await unrollToStepNetworks('sales', plannedStepNow('sales').step!, { link: 'Marginals' });
  await calculateCommand();
  const { results } = useModelStore.getState().model.dataSets[0];
  const last = results.find(({ node }) => node === 'both_3')!;
  // P(a yes) × P(b yes given a yes) = 0.5 × 0.9 = 0.45. Had the two been passed on as independent,
  // it would be 0.5 × 0.5 = 0.25.
  expect(last.resultValues[1].value).toBeCloseTo(0.45, 9);

  // What is found in one step's network tells of the value that all of them share.
  model.networks[1].dbn = { tableId: 't', horizon: 2 };
  // One data row and a horizon of 2 make three steps, `both_0` to `both_2`. "yes" at the first
  // step forces `a` and `b` to "yes", and as they are static, the last step must be "yes" too.
  model.dataTables = [{ id: 't', name: 'Times', columns: ['both'], rows: [['yes']] }];
  useModelStore.getState().setModel({ ...model, id: 'found' }, {});
  await calculateCommand();
  // With one step per network, the observation and the node that is checked lie in different
  // networks.
  await unrollToStepNetworks('sales', plannedStepNow('sales').step!, { perNetwork: 1, link: 'Marginals' });
  await calculateCommand();
  const found = useModelStore.getState().model.dataSets[0].results;
  expect(found.find(({ node }) => node === 'both_2')!.resultValues[1].value).toBeCloseTo(1, 9);
});

test('steps whose common source has learned from their data are not written out', async () => {
  // Reuses the step-by-step feeds, but links them as 'Marginals' in place of 'MarginalForward'.
  const [, , feeds] = sources[1];
  const model = levelModel(
    sources[1][1],
    feeds.map((feed) => ({ ...feed, type: 'Marginals' })),
  );
  const [prices, sales] = model.networks;
  // The single data row plus this horizon again gives four steps.
  const dbn = { tableId: 't', horizon: STEPS - 1 };
  model.networks = [prices, ...['sales', 'others'].map((id) => ({ ...sales, id, name: id, dbn }))];
  const apart = { ...sales, id: 'apart', name: 'apart', dbn };
  model.networks.push(apart);
  // Every link is doubled, so `prices` feeds both `sales` and `others` and is a source they have
  // in common.
  model.links = model.links!.flatMap((link) => [link, { ...link, targetNetwork: 'others' }]);
  // `apart` gets one link without a step, so it reads the same value for the whole run.
  model.links.push({ ...model.links[0], targetNetwork: 'apart', step: undefined });
  model.dataTables = [{ id: 't', name: 'Times', columns: ['level'], rows: [['1']] }];
  useModelStore.getState().setModel(model, {});
  await calculateCommand();
  await unrollToStepNetworks('sales', plannedStepNow('sales').step!, { link: 'Marginals' });
  // Still prices, sales, others and apart: the refusal added nothing.
  expect(useModelStore.getState().model.networks).toHaveLength(4);
  expect(shownNotes().at(-1)).toMatchObject({ title: 'sales cannot be written out' });

  // Its own time table has told the source nothing.
  await unrollToStepNetworks('apart', plannedStepNow('apart').step!, { link: 'Marginals' });
  // Without `perNetwork` the run becomes a single network, so the count rises by one.
  expect(useModelStore.getState().model.networks).toHaveLength(5);
});
