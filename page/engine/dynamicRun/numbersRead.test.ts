/*
 * Checks which number a node of a network over time takes from a source node that has ranges,
 * ranks, counts or decimals for states. The helper `run` builds a source network and a reading
 * network, calculates them through the model store, and returns the mean of `y` at the first step
 * together with the ordinary results. As `y` is centred on `x`, its mean shows what `x` has read.
 * Most cases are run twice, once with one value for the whole run and once with a value for each
 * step.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type {
  Model,
  NetworkLink,
  NetworkLinkType,
  Node,
  NodeType,
} from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { numberNode } from '../client/testing/numberNode';
import { engineForTests } from '../client/testing/realEngine';

engineForTests();
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

const TENS = ['0 - 10', '10 - 20', '20 - 30', '30 - 40', '40 - 50'];

/**
 * The id is fixed to "s", the node that `run` links from. Each share becomes a row with a single
 * column, so the node can have no parents.
 */
function typed(type: NodeType, states: string[], shares: number[]): Node {
  const table = { type: 'Manual' as const, probabilities: shares.map((share) => [share]) };
  return { id: 's', name: 's', configuration: { type, states, table } };
}

/**
 * Keeps the formula but gives the node fixed ranges instead of simulated ones, so its result is a
 * share for each range.
 */
function inRanges(type: NodeType, states: string[], law: string): Node {
  const { configuration, ...node } = numberNode('s', law);
  return { ...node, configuration: { ...configuration, type, states, simulated: false } };
}

interface Feed {
  /** Several steps read it one by one; absent: it is read for the whole run. */
  steps?: number;
  /**
   * "Marginals" lets findings in the run reach back to the source, as the test with a time table
   * needs.
   */
  type?: NetworkLinkType;
  /**
   * One row for each step, holding the value observed for `y` as text.
   */
  rows?: string[][];
  /** `x` takes whole numbers. */
  whole?: boolean;
}

/** Calculates a network over time whose `x` reads `s`, with `y` normal around `x`. */
async function run(source: Node[], { steps = 0, type = 'MarginalForward', rows = [], whole }: Feed = {}) {
  // With steps, `x` is an input that has a link for each step; without, it keeps one value
  // throughout.
  const role = steps ? { timeRole: 'input' as const, perStepLink: true } : { timeRole: 'static' as const };
  const link = { sourceNetwork: 'source', sourceNode: 's', targetNetwork: 'run', targetNode: 'x', type };
  // Link steps count from 1, while the arrays in the results start at 0.
  const links: NetworkLink[] = steps
    ? Array.from({ length: steps }, (_, i) => ({ ...link, step: i + 1 }))
    : [link];
  // The own law of `x` has mean 0, which none of the tests expects, so a link that was not
  // followed would show.
  const x = numberNode('x', 'Normal(0, 1)', role);
  if (whole) x.configuration.type = 'IntegerInterval';
  const model = {
    id: 'm',
    networks: [
      {
        id: 'source',
        name: 'Source',
        nodes: source,
        links: source.slice(1).map(({ id }) => ({ parent: id, child: 's' })),
      },
      {
        id: 'run',
        name: 'Run',
        kind: 'dynamic',
        nodes: [x, numberNode('y', 'Normal(x, 4)')],
        links: [{ parent: 'x', child: 'y' }],
        dbn: { tableId: 't', horizon: rows.length ? 0 : steps || 1 },
      },
    ],
    links,
    dataTables: [{ id: 't', name: 'Times', columns: ['y'], rows }],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle', particle: { count: 4000 } },
  } as unknown as Model;
  // The order matters: the results are read from the store only after the calculation has finished
  // writing there.
  useModelStore.getState().setModel(model, {});
  await calculateCommand();
  const { dbnResults, model: calculated } = useModelStore.getState();
  // The lookup is optional all the way, because a refused run leaves no result; `mean` is then
  // undefined.
  return { mean: dbnResults.run?.result.nodes?.y.mean?.[0], results: calculated.dataSets[0].results };
}

/**
 * Typed ranges count by their middles: 0.5 · 15 + 0.5 · 45 = 30, and for "2 - 5" 0.2 · 0 + 0.3 · 1
 * + 0.5 · 3.5 = 2.05. Three ranks have their middles at 1/6, 1/2 and 5/6, which gives 0.6. The
 * open range "1 - Infinity" has no middle, so the count has to follow its law to reach 9.
 */
const SOURCES: [string, Node, number][] = [
  ['a law in ranges', inRanges('ContinuousInterval', TENS, 'Normal(24, 16)'), 24],
  ['a typed table of ranges', typed('ContinuousInterval', TENS, [0, 0.5, 0, 0, 0.5]), 30],
  [
    'a count in ranges',
    inRanges('IntegerInterval', ['-Infinity - -1', '0', '1 - Infinity'], 'Poisson(9)'),
    9,
  ],
  ['whole numbers, typed', typed('IntegerInterval', ['0', '1', '2 - 5'], [0.2, 0.3, 0.5]), 2.05],
  ['ranks', typed('Ranked', ['low', 'middle', 'high'], [0.2, 0.3, 0.5]), 0.6],
  ['single numbers', typed('DiscreteReal', ['1', '2', '5'], [0.2, 0.3, 0.5]), 3.3],
];

// The tolerance is relative, 7 % of the expected value: 1.68 for 24, but 0.042 for 0.6.
test.each(SOURCES)('a number reads %s for the whole run and by step', async (_, source, expected) => {
  for (const steps of [0, 2])
    expect(Math.abs((await run([source], { steps })).mean! - expected)).toBeLessThan(0.07 * expected);
});

// Values are rounded before they are averaged: 0.4, 1.7 and 2.6 become 0, 2 and 3, so the mean is
// 0.3 · 2 + 0.5 · 3 = 2.1, where the unrounded one is 1.89. The top rank lies between 2/3 and 1,
// and so rounds to 1.
test.each<[string, Node, number]>([
  ['ranks', typed('Ranked', ['low', 'middle', 'high'], [0, 0, 1]), 1],
  ['decimals', typed('DiscreteReal', ['0.4', '1.7', '2.6'], [0.2, 0.3, 0.5]), 2.1],
  ['a law', numberNode('s', 'Uniform(0.5, 1)'), 1],
])('a whole number is the one next to %s', async (_, source, expected) => {
  for (const steps of [0, 2])
    expect(Math.abs((await run([source], { steps, whole: true })).mean! - expected)).toBeLessThan(0.1);
});

// A mean is not a draw: rounding would turn 0.4 into 0, and rounding the draws first would give
// 0.375.
test('a whole number takes a mean as it is', async () => {
  const source = numberNode('s', 'Uniform(0, 0.8)');
  for (const steps of [0, 2])
    expect((await run([source], { steps, whole: true, type: 'Mean' })).mean).toBeCloseTo(0.4);
});

test('a source in ranges learns where its number lies', async () => {
  const source = inRanges('ContinuousInterval', TENS, 'Uniform(0, 50)');
  // The three values of `y` average 25 with variance 4 each, which leaves the source a spread of
  // about 2 / √3 ≈ 1.15. The borders of "20 - 30" are more than four such spreads away, so its
  // share comes out as 1.
  const feed = { steps: 3, type: 'Marginals' as const, rows: [['25'], ['24'], ['26']] };
  const { results } = await run([source], feed);
  const { resultValues, summaryStatistics } = results.find(({ node }) => node === 's')!;
  expect(resultValues[2]).toEqual({ label: '20 - 30', value: 1 });
  expect(Math.abs(summaryStatistics!.mean! - 25)).toBeLessThan(0.3);
});

test('draws without a number are told, not left out', async () => {
  // The root has no value where r is negative, in about 16 % of the draws. Leaving those out would
  // quietly describe another source, so the run gives no mean and a note tells how many there
  // were.
  const { mean } = await run([numberNode('s', 'Arithmetic(sqrt(r))'), numberNode('r', 'Normal(1, 1)')]);
  expect(mean).toBeUndefined();
  expect(shownNotes().map(({ body }) => body)).toContainEqual(
    expect.stringMatching(/^x takes its value from Source, where s has none in \d+ of 200 draws\.$/),
  );
});
