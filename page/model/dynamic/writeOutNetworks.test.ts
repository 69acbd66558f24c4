/*
 * Tests the way from a dynamic network to ordinary networks and back. writeOutNetworks gets an
 * unrolled network written by hand, with copies named by id and step, and must split it into
 * blocks that hand values on through links. tooBigToUnroll must refuse plans with too many nodes
 * or clashing names, and resultFromWrittenOut must gather the results of the copies into one
 * series for each node.
 */
import { expect, it } from 'vitest';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { DbnStepPlan, StepNode } from '../../../common/routes/dynamicTypes';
import { tooBigToUnroll, writeOutNetworks } from './writeOutNetworks';
import { resultFromWrittenOut } from './writtenOutResult';

/**
 * The name is the id in capitals, so a mix-up of the two would show. `changes` is spread last and
 * replaces a whole key, not parts of it.
 */
const node = (id: string, expression: string, changes: Partial<Node> = {}): Node => ({
  id,
  name: id.toUpperCase(),
  configuration: { type: 'ContinuousInterval', table: { type: 'Expression', expressions: [expression] } },
  ...changes,
});

/**
 * The rows are empty because only their number matters: rows plus horizon make the steps.
 */
const planOf = (nodes: StepNode[], rows: number, horizon = 0): DbnStepPlan => ({
  nodes,
  table: { columns: [], rows: Array.from({ length: rows }, () => []) },
  horizon,
});

/** Ten steps of x, which reads its last value, the fixed rate and the unchanging factor. */
const network: Network = {
  id: 'run',
  name: 'Run',
  kind: 'dynamic',
  nodes: [
    node('x', 'Normal(Previous(x) * factor, 1)'),
    node('factor', 'Arithmetic(rate * 2)'),
    node('rate', 'Normal(0, 1)', { timeRole: 'static' }),
  ],
  links: [
    { parent: 'x', child: 'x', lag: 1 },
    { parent: 'factor', child: 'x' },
    { parent: 'rate', child: 'factor' },
  ],
  dbn: { horizon: 10 },
};
const model: Model = { networks: [network], dataSets: [] };
const steps = Array.from({ length: 10 }, (_, step) => step);
/**
 * Copies count from 0. x_0 has no parents, as it takes the first-step law, and every copy of
 * factor has the same expression and the same parent.
 */
const unrolled = {
  nodes: [
    node('rate', 'Normal(0, 1)'),
    ...steps.map((t) => node(`factor_${t}`, 'Arithmetic(rate * 2)')),
    ...steps.map((t) => node(`x_${t}`, t ? `Normal(x_${t - 1} * factor_${t}, 1)` : 'Normal(0, 1)')),
  ],
  links: steps.flatMap((t) => [
    { parent: 'rate', child: `factor_${t}` },
    ...(t
      ? [
          { parent: `x_${t - 1}`, child: `x_${t}` },
          { parent: `factor_${t}`, child: `x_${t}` },
        ]
      : []),
  ]),
};

it('lays the steps out over networks that hand their values on', () => {
  const observed = [{ node: 'x_4', entries: [{ value: 3, weight: 1 }] }];
  const { networks, links, observations, aliases } = writeOutNetworks(
    model,
    network,
    unrolled,
    observed,
    'run_unrolled',
    'Run (unrolled)',
    { perNetwork: 3, link: 'MarginalForward' },
  );
  // Ten steps in blocks of three make 3 + 3 + 3 + 1, with the fixed network in front. The titles
  // count steps from 1 and the ids from 0, so x_3 belongs to [+4 to +6].
  expect(networks.map(({ id, name }) => [id, name])).toEqual([
    ['run_unrolled_fixed', 'Run (unrolled) [fixed for the run]'],
    ['run_unrolled_1', 'Run (unrolled) [+1 to +3]'],
    ['run_unrolled_2', 'Run (unrolled) [+4 to +6]'],
    ['run_unrolled_3', 'Run (unrolled) [+7 to +9]'],
    ['run_unrolled_4', 'Run (unrolled) [+10]'],
  ]);
  // factor reads nothing but the fixed rate, so its ten copies are equal. One is kept beside rate
  // and the others become aliases of it.
  expect(networks[0].nodes.map(({ id }) => id).sort()).toEqual(['factor_0', 'rate']);
  expect(aliases).toMatchObject({ factor_1: 'factor_0', factor_9: 'factor_0' });
  const second = networks[2];
  // factor_3 no longer exists, so the expression must name the copy that stands for it.
  expect(second.nodes.find(({ id }) => id === 'x_3')?.configuration.table?.expressions).toEqual([
    'Normal(x_2 * factor_0, 1)',
  ]);
  // Both values come from outside the block: factor_0 from the fixed network and x_2 from the
  // block before.
  expect(
    second.nodes
      .filter(({ configuration }) => configuration.input)
      .map(({ id }) => id)
      .sort(),
  ).toEqual(['factor_0', 'x_2']);
  // Every reader finds its parents in its own network.
  for (const { nodes, links: inside } of networks) {
    const ids = new Set(nodes.map(({ id }) => id));
    expect(inside.every(({ parent, child }) => ids.has(parent) && ids.has(child))).toBe(true);
  }
  expect(links).toContainEqual({
    sourceNetwork: 'run_unrolled_1',
    sourceNode: 'x_2',
    targetNetwork: 'run_unrolled_2',
    targetNode: 'x_2',
    type: 'MarginalForward',
  });
  // The observation gains the network that holds x_4, and its weight of 1 isn't expected back.
  expect(observations).toEqual([{ node: 'x_4', network: 'run_unrolled_2', entries: [{ value: 3 }] }]);
});

it('carries a value through a network on the way to a later reader', () => {
  const chain = { ...network, nodes: [network.nodes[0]], links: [{ parent: 'x', child: 'x', lag: 2 }] };
  const written = {
    nodes: [0, 1, 2].map((t) => node(`x_${t}`, t < 2 ? 'Normal(0, 1)' : 'Normal(x_0, 1)')),
    links: [{ parent: 'x_0', child: 'x_2' }],
  };
  // With one step in each network, x_0 and its reader x_2 lie two networks apart, so the middle
  // one has to pass the value on.
  const options = { perNetwork: 1, link: 'Marginals' } as const;
  const { networks, links } = writeOutNetworks(model, chain, written, [], 'u', 'U', options);
  // The middle network reads x_0 as it comes in and hands it on under a name of its own, so no
  // link skips a network.
  expect(networks[1].links).toEqual([{ parent: 'x_0', child: 'x_0_carry' }]);
  expect(
    links.map(({ sourceNetwork, sourceNode, targetNetwork }) => [sourceNetwork, sourceNode, targetNetwork]),
  ).toEqual([
    ['u_1', 'x_0', 'u_2'],
    ['u_2', 'x_0_carry', 'u_3'],
  ]);
});

it('refuses what would be too large or could not be told apart', () => {
  const nodes = (fixed: string[]): StepNode[] => [
    ...['a', 'b', 'c', 'x'].map((id) => ({ id, role: 'dynamic' as const })),
    ...fixed.map((id) => ({ id, role: 'static' as const })),
  ];
  // 113 rows and 12 steps of horizon make 125 steps; times 4 nodes that is 500, which is still
  // accepted.
  expect(tooBigToUnroll(planOf(nodes([]), 113, 12), 'Run')).toBeNull();
  // 132 steps times 4 nodes are 528, and the 2 fixed nodes bring it to 530.
  const notice = tooBigToUnroll(planOf(nodes(['p', 'q']), 120, 12), 'Run');
  expect(notice?.title).toBe('Run is too big to unroll');
  expect(notice?.body).toContain(
    '530 nodes (132 steps x 4 nodes that change over time, plus 2 fixed for the run)',
  );

  // Three steps give x the copies x_0 to x_2, so a name like x_2020 clashes with none of them.
  expect(tooBigToUnroll(planOf(nodes(['x_2020']), 3), 'Run')).toBeNull();
  // x_1 is the second copy of x, which the message calls step 2 as it counts from 1.
  const clash = planOf(nodes(['x_1']), 3);
  expect(tooBigToUnroll(clash, 'Run')?.body).toContain('x_1 has the name that x gets at step 2');
  expect(() => resultFromWrittenOut(clash, {}, [])).toThrow('x_1');
});

it('puts the copies back together into the result of the whole run', () => {
  const plan: DbnStepPlan = {
    ...planOf(
      [
        { id: 'x', role: 'dynamic' },
        { id: 'k', role: 'dynamic', states: ['a', 'b'] },
        { id: 'rate', role: 'static' },
      ],
      2,
    ),
    forecastNodes: [{ id: 'next', of: 'x', step: 1 }],
  };
  // With a standard deviation of 0 all five band values equal the mean.
  const figure = (id: string, mean: number, exact = false): NodeResult => ({
    node: id,
    resultValues: [],
    summaryStatistics: { mean, standardDeviation: 0, ...(exact && { exact }) },
  });
  // The labels stand in the opposite order to the plan's states and the values don't add up to 1.
  // Expected are shares in the plan's order: a is 1 / 4 = 0.25 and b is 3 / 4 = 0.75.
  const states = {
    node: 'k_1',
    resultValues: [
      { label: 'b', value: 3 },
      { label: 'a', value: 1 },
    ],
  };
  // k_0 is left out on purpose, so the first step of k must come back as null. Only x_0 is marked
  // exact, which gives 1 of the 5 results.
  const results = [figure('x_0', 1, true), figure('x_1', 2), states, figure('rate', 5), figure('next', 7)];
  expect(resultFromWrittenOut(plan, { class: 'E', route: 'unrolled' }, results)).toMatchObject({
    steps: 2,
    nodes: {
      x: {
        mean: [1, 2],
        sd: [0, 0],
        exact: [true, false],
        bands: [
          [1, 1, 1, 1, 1],
          [2, 2, 2, 2, 2],
        ],
      },
      k: { probabilities: [null, [0.25, 0.75]], mostProbable: [null, 'b'] },
    },
    parameters: { rate: { mean: 5, result: { node: 'rate' } } },
    forecasts: { next: { forecastOf: 'x', forecastStep: 1, mean: 7 } },
    writtenOut: { exact: 1, total: 5 },
  });
});
