/*
 * Runs whole models through the engine to check that values read from one run stay correlated when
 * other networks combine them. Models go into the store, the calculate command runs, and results
 * are read back from the store. Expected figures are worked out by hand so that independently
 * drawn values would miss them by far. The last test covers the opposite trouble, a finding that
 * few draws agree with.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, NetworkLink, Node } from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { useModelStore } from '../../model/store/modelStore';
import { numberNode } from '../client/testing/numberNode';
import { engineForTests } from '../client/testing/realEngine';
import { planNow } from '../planNow';

engineForTests();
beforeEach(() => {
  // Silences the console for these levels, so that messages of the calculation do not clutter the
  // test output.
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Has two states, so a table needs two rows, "no" before "yes", with a column for each combination
 * of parent states. Anything in the last argument overrides the defaults.
 */
function stateNode(id: string, table: object, more: Partial<Node> = {}): Node {
  return { id, name: id, configuration: { type: 'Labelled', states: ['no', 'yes'], table }, ...more } as Node;
}

/** Tables of nodes without parents, with one and with two. */
const EVEN = [[0.5], [0.5]];
/**
 * The child repeats its parent's state with probability 0.9.
 */
const MOSTLY_SAME = [
  [0.9, 0.1],
  [0.1, 0.9],
];
/**
 * "yes" is certain in the last column, where both parents are "yes", and impossible elsewhere, so
 * the node's probability of "yes" is that of both parents together.
 */
const BOTH = [
  [1, 1, 1, 0],
  [0, 0, 0, 1],
];

/**
 * Takes both ends as "network.node", so "stock.size" becomes network "stock" and node "size". Ids
 * must therefore contain no dot.
 */
const link = (source: string, target: string, more: Partial<NetworkLink> = {}): NetworkLink => {
  const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = [source, target].map((each) =>
    each.split('.'),
  );
  return { sourceNetwork, sourceNode, targetNetwork, targetNode, ...more };
};

/** "Stock" grows by a rate that nobody knows, is counted and may be ill; others read it. */
function stockModel(links: NetworkLink[]): Model {
  // The second parameter of Normal is a variance. Over ten steps the size gathers its initial
  // variance, nine step variances and nine times the rate: 0.01 + 9 × 0.01 + 81 × 1 = 81.1.
  const first = numberNode('size', 'Normal(Previous(size) + rate, 0.01)');
  first.configuration.table!.initialExpressions = ['Normal(0, 0.01)'];
  return {
    id: 'stocks',
    networks: [
      {
        id: 'stock',
        name: 'Stock',
        kind: 'dynamic',
        nodes: [
          numberNode('rate', 'Normal(0, 1)', { timeRole: 'static' }),
          first,
          numberNode('count', 'Normal(size, 4)'),
          stateNode('ill', { type: 'Manual', probabilities: EVEN }),
          stateNode('seen', { type: 'Manual', probabilities: MOSTLY_SAME }),
        ],
        links: [
          { parent: 'size', child: 'size', lag: 1 },
          { parent: 'rate', child: 'size' },
          { parent: 'size', child: 'count' },
          { parent: 'ill', child: 'seen' },
        ],
        dbn: { horizon: 10 },
      },
      {
        id: 'plan',
        name: 'Plan',
        nodes: [
          ...['a', 'b', 'c'].map((id) => numberNode(id, 'Normal(0, 1)')),
          numberNode('rest', 'Arithmetic(a - 9 * b)'),
          numberNode('error', 'Arithmetic(c - a)'),
          stateNode('i', { type: 'Manual', probabilities: EVEN }),
          stateNode('s', { type: 'Manual', probabilities: EVEN }),
          stateNode('both', { type: 'Manual', probabilities: BOTH }),
        ],
        links: [
          { parent: 'a', child: 'rest' },
          { parent: 'b', child: 'rest' },
          { parent: 'c', child: 'error' },
          { parent: 'a', child: 'error' },
          { parent: 'i', child: 'both' },
          { parent: 's', child: 'both' },
        ],
      },
      { id: 'left', name: 'Left', nodes: [numberNode('l', 'Normal(0, 1)')], links: [] },
      { id: 'right', name: 'Right', nodes: [numberNode('r', 'Normal(0, 1)')], links: [] },
      {
        id: 'last',
        name: 'Last',
        nodes: [
          numberNode('l', 'Normal(0, 1)'),
          numberNode('r', 'Normal(0, 1)'),
          numberNode('growth', 'Arithmetic(l - r)'),
        ],
        links: [
          { parent: 'l', child: 'growth' },
          { parent: 'r', child: 'growth' },
        ],
      },
    ],
    links,
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle', particle: { count: 4000 } },
  } as Model;
}

/**
 * Adds links to those already in the store, so successive calls within a test build on one
 * another. The empty stages afterwards show that the plan has nothing left to calculate.
 */
async function calculateWith(...links: NetworkLink[]) {
  const { model, setModel } = useModelStore.getState();
  setModel({ ...model, links: [...(model.links ?? []), ...links] });
  await calculateCommand();
  expect(planNow().stages).toEqual([]);
}

function resultOf(network: string, node: string) {
  return useModelStore.getState().nodeResultFor(network, node, 'Case 1')!;
}

/**
 * The tolerance is relative: for an expected 2, anything between 1.88 and 2.12 passes. The result
 * must also not be marked exact.
 */
function expectSpread(network: string, node: string, expected: number) {
  const { standardDeviation, exact } = resultOf(network, node).summaryStatistics!;
  expect(Math.abs(standardDeviation! / expected - 1)).toBeLessThan(0.06);
  expect(exact).toBeFalsy();
}

test('values of one run stay together, whatever they are and whenever their links were drawn', async () => {
  // The first run knows a single link. The values asked for later therefore belong to a network
  // that was calculated before their links existed.
  useModelStore.getState().setModel(stockModel([link('stock.size', 'plan.a')]), {});
  await calculateWith();

  await calculateWith(link('stock.count', 'plan.c'), link('stock.rate', 'plan.b', { step: 3 }));
  // Count minus size leaves the counting variance of 4, hence 2. Separate draws would give about
  // 12.9.
  expectSpread('plan', 'error', 2);
  // Size at the last step minus nine times the rate leaves ten variances of 0.01. The rate is
  // static, so reading it at step 3 gives the same value as at any other step.
  expectSpread('plan', 'rest', Math.sqrt(0.1));

  // Both states are read at step 4, since "ill" is drawn anew at each step and "seen" agrees only
  // with the one of its own step. The two sizes go to separate networks, the left one without a
  // step and the right one at step 9.
  await calculateWith(
    link('stock.ill', 'plan.i', { step: 4 }),
    link('stock.seen', 'plan.s', { step: 4 }),
    link('stock.size', 'left.l'),
    link('stock.size', 'right.r', { step: 9 }),
  );
  // Both are "yes" with probability 0.5 × 0.9 = 0.45; independent values would give 0.25.
  expect(Math.abs(resultOf('plan', 'both').resultValues[1].value - 0.45)).toBeLessThan(0.03);

  // What others made of them belongs together too.
  await calculateWith(link('left.l', 'last.l'), link('right.r', 'last.r'));
  // The sizes are one step apart, so their difference is the rate plus one step's noise: 1 + 0.01.
  // Unrelated draws would spread by about 12.
  expectSpread('last', 'growth', Math.sqrt(1.01));
});

test.each(['ordinary', 'dynamic'])('a network over time reads values of an %s one together', async (kind) => {
  const over = kind === 'dynamic';
  // For the ordinary source this is false, and spreading false adds no properties. In the dynamic
  // source it makes the shared nodes static, leaving "seen" as the one node that changes over
  // time.
  const own = over && { timeRole: 'static' as const };
  // The level moves by the difference of two nearly equal values, so its spread reveals whether
  // they were drawn together.
  const level = numberNode('level', 'Normal(Previous(level) + up - down, 0.0001)');
  level.configuration.table!.initialExpressions = ['Normal(0, 0.0001)'];
  const model = {
    id: kind,
    networks: [
      {
        id: 'source',
        name: 'Source',
        nodes: [
          numberNode('up', 'Normal(0, 1)', { ...own }),
          numberNode('down', 'Normal(up, 0.01)', { ...own }),
          stateNode('wet', { type: 'Manual', probabilities: EVEN }, { ...own }),
          stateNode('flood', { type: 'Manual', probabilities: MOSTLY_SAME }, { ...own }),
          ...(over ? [numberNode('seen', 'Normal(up, 1)')] : []),
        ],
        links: [
          { parent: 'up', child: 'down' },
          { parent: 'wet', child: 'flood' },
          ...(over ? [{ parent: 'up', child: 'seen' }] : []),
        ],
        ...(over && { kind, dbn: { horizon: 2 } }),
      },
      {
        id: 'run',
        name: 'Run',
        kind: 'dynamic',
        nodes: [
          ...['up', 'down'].map((id) => numberNode(id, 'Normal(0, 1)', { timeRole: 'static' })),
          level,
          ...['wet', 'flood'].map((id) =>
            stateNode(id, { type: 'Manual', probabilities: EVEN }, { timeRole: 'static' }),
          ),
          stateNode('both', { type: 'Manual', probabilities: BOTH }),
        ],
        links: [
          { parent: 'level', child: 'level', lag: 1 },
          { parent: 'up', child: 'level' },
          { parent: 'down', child: 'level' },
          { parent: 'wet', child: 'both' },
          { parent: 'flood', child: 'both' },
        ],
        dbn: { horizon: 2 },
      },
    ],
    links: ['up', 'down', 'wet', 'flood'].map((id) => link(`source.${id}`, `run.${id}`)),
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle', particle: { count: 4000 } },
  } as unknown as Model;
  useModelStore.getState().setModel(model, {});
  await calculateWith();
  const { level: drawn, both } = useModelStore.getState().dbnResults.run.result.nodes!;
  // At the second step the variance is 0.01 from up minus down, plus 0.0001 each from the start
  // and the step. That gives a deviation of about 0.1, against about 1.42 if the two were drawn
  // separately.
  expect(Math.abs(drawn.sd![1]! / Math.sqrt(0.01 + 0.0002) - 1)).toBeLessThan(0.15);
  // Again 0.5 × 0.9. The wider tolerance still rules out the 0.25 of independent states.
  expect(Math.abs(both.probabilities![1]![1] - 0.45)).toBeLessThan(0.1);
});

test('figures tell how few values of a run agree with what is found below them', async () => {
  // Takes links as pairs of parent and child and leaves out everything that makes a network
  // dynamic, which the caller adds.
  const network = (id: string, nodes: Node[], ...links: [string, string][]) => ({
    id,
    name: id,
    nodes,
    links: links.map(([parent, child]) => ({ parent, child })),
  });
  // Both values have mean 2, so their sum is about 4 on average and the observed 14 to 14.5 lies
  // far out in the tail.
  const wear = [numberNode('x', 'Gamma(2, 1)'), numberNode('y', 'Gamma(x, 1)')];
  const costs = [numberNode('x', 'Normal(0, 1)'), numberNode('y', 'Normal(0, 1)')];
  useModelStore.getState().setModel(
    {
      id: 'wear',
      networks: [
        { ...network('run', wear, ['x', 'y']), kind: 'dynamic', dbn: { horizon: 2 } },
        network('costs', [...costs, numberNode('sum', 'Arithmetic(x + y)')], ['x', 'sum'], ['y', 'sum']),
      ],
      links: ['x', 'y'].map((id) => link(`run.${id}`, `costs.${id}`, { type: 'MarginalForward' })),
      dataSets: [
        {
          id: 'Case 1',
          observations: [
            { network: 'costs', node: 'sum', entries: [{ value: '', censoring: { min: 14, max: 14.5 } }] },
          ],
          results: [],
        },
      ],
      settings: { engine: 'particle', particle: { count: 4000 } },
    },
    {},
  );
  // So few agreeing draws do not make the calculation fail; they show in the sampling error and in
  // a warning.
  expect(await calculateCommand()).toBe('ok');
  const { model, calcWarnings } = useModelStore.getState();
  // An average over ten draws errs by about 1/√10 ≈ 0.32 of their spread, against 0.016 for all
  // 4000.
  const [x] = model.dataSets[0].results.filter(({ network: id, node }) => id === 'costs' && node === 'x');
  // Of 4000 values about ten agree.
  expect(x.summaryStatistics!.particleSamplingError).toBeGreaterThan(0.2);
  // Exactly one warning may appear, so a second one about the same finding would fail the test.
  expect(calcWarnings).toEqual([expect.stringContaining('agrees with only about')]);
});
