/*
 * Checks that a sampling error travels with a value when a network over time reads a sampled
 * network, and when another network reads that one in turn. Small models are built from formulas,
 * put into the shared model store, calculated, and read back from the same store, so the
 * calculation has to be awaited before results are looked up. The expected figures follow by hand
 * from the laws. One test repeats its calculation over several seeds, since a stated error is
 * judged by how often it covers the right value.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, NetworkLink, Node } from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { nodeResultAtStep } from '../../model/dynamic/dbnNodeResults';
import { useModelStore } from '../../model/store/modelStore';
import { numberNode } from '../client/testing/numberNode';
import { engineForTests } from '../client/testing/realEngine';

engineForTests();
// The spies are set again before each test, so that messages logged during a calculation stay out
// of the test output.
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

const STATES = ['no', 'yes'];

function stateNode(id: string, table: Node['configuration']['table'], more: Partial<Node> = {}): Node {
  return { id, name: id, configuration: { type: 'Labelled', states: STATES, table }, ...more };
}

/**
 * `law` holds for the later steps and refers to the step before; `first` replaces it at the first
 * step, where there is no earlier value to refer to.
 */
const overTime = (id: string, law: string, first: string) => {
  const node = numberNode(id, law);
  node.configuration.table!.initialExpressions = [first];
  return node;
};

/**
 * Both ends are written "network.node", so neither id may contain a dot. `more` is spread last and
 * can therefore replace the default link type.
 */
const link = (source: string, target: string, more: Partial<NetworkLink> = {}): NetworkLink => {
  const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = [source.split('.'), target.split('.')];
  return { sourceNetwork, sourceNode, targetNetwork, targetNode, type: 'MarginalForward', ...more };
};

/** "source" is sampled; "run" reads it, and "reader" the end of that. */
function modelOf(run: Node[], lagged: string[], reader: Node, links: NetworkLink[]): Model {
  // With s of mean 1.5 and variance 1, the mean of s * s is 1.5² + 1 = 3.25, which the expected
  // values of the runs build on.
  const square = numberNode('square', 'Arithmetic(s * s)');
  const high = stateNode('high', {
    type: 'Expression',
    expressions: ['Comparative(if(square > 3, "yes", "no"))'],
  });
  // The order of `run` matters: the first node becomes the parent of the second. Further nodes get
  // no link within a step, which suits a forecast node.
  const [input, last] = run;
  return {
    networks: [
      {
        id: 'source',
        name: 'Source',
        nodes: [numberNode('s', 'Normal(1.5, 1)'), square, high],
        links: [
          { parent: 's', child: 'square' },
          { parent: 'square', child: 'high' },
        ],
      },
      {
        id: 'run',
        name: 'Run',
        kind: 'dynamic',
        nodes: run,
        links: [
          { parent: input.id, child: last.id },
          ...lagged.map((id) => ({ parent: id, child: id, lag: 1 })),
        ],
        dbn: { horizon: 3 },
      },
      { id: 'reader', name: 'Reader', nodes: [reader], links: [] },
    ],
    links,
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  } as unknown as Model;
}

const fixed = { timeRole: 'static' as const };
/**
 * A stand-by table for nodes that take their value through a link. Left in force, it would give
 * 0.5, well away from the 0.345 that is expected.
 */
const even = { type: 'Manual' as const, probabilities: [[0.5], [0.5]] };
/**
 * Hands over a single number, the mean of the square, so `input` has no spread of its own in the
 * runs that use this link.
 */
const mean = link('source.square', 'run.input', { type: 'Mean' });
const atEnd = link('run.level', 'reader.end');
// P(s² > 3), and where the curved steps lead on average.
const HIGH = 0.40889;
/**
 * Roughly: the first step is 3.25, the second exp(0.325) + 3.25 ≈ 4.634, the third exp(0.4634) +
 * 3.25 ≈ 4.839. The noise of variance 0.1 in each step lifts the average of the curve slightly
 * above that.
 */
const CURVED = 4.8402;

/**
 * Each row holds a title, the model, the right value at the third step and, for nodes with states,
 * the state whose share is compared. For the states this is 0.1 · (1 − HIGH) + 0.7 · HIGH = 0.1 +
 * 0.6 · HIGH ≈ 0.345; for the linear run the input is added three times, 3 · 3.25 = 9.75.
 */
const runs: [string, Model, number, string?][] = [
  [
    'exact sums over states',
    modelOf(
      [
        stateNode('input', even, fixed),
        stateNode('level', {
          type: 'Manual',
          probabilities: [
            [0.9, 0.3],
            [0.1, 0.7],
          ],
        }),
      ],
      [],
      stateNode('end', even),
      [link('source.high', 'run.input'), atEnd],
    ),
    0.1 + 0.6 * HIGH,
    'yes',
  ],
  [
    'a linear run',
    modelOf(
      [
        numberNode('input', 'Normal(0, 1)', fixed),
        overTime('level', 'Arithmetic(Previous(level) + input)', 'Arithmetic(input)'),
      ],
      ['level'],
      numberNode('end', 'Normal(0, 1)'),
      [mean, atEnd],
    ),
    3 * 3.25,
  ],
  [
    'a sampled run',
    modelOf(
      [
        numberNode('input', 'Normal(0, 1)', fixed),
        overTime('level', 'Normal(exp(0.1 * Previous(level)) + input, 0.1)', 'Normal(input, 0.1)'),
      ],
      ['level'],
      numberNode('end', 'Normal(0, 1)'),
      [mean, atEnd],
    ),
    CURVED,
  ],
];

test.each(runs)(
  '%s that reads a sampled source is as far off as its ± says',
  async (_, model, right, state) => {
    const SEEDS = 8;
    // Hits for the run itself and for its reader, in the same order as `shown` below.
    const inside = [0, 0];
    for (let seed = 1; seed <= SEEDS; seed++) {
      const settings = { engine: 'particle' as const, particle: { count: 1000, seed } };
      useModelStore.getState().setModel({ ...model, id: `seed ${seed}`, settings }, {});
      await calculateCommand();
      const { model: calculated, dbnResults } = useModelStore.getState();
      // Step index 2 is the third and last step of horizon 3, the one that the reader takes. The
      // reader has a single node, so its network id is enough to find the result.
      const shown = [
        nodeResultAtStep(dbnResults.run.result, 'level', 2),
        calculated.dataSets[0].results.find(({ network }) => network === 'reader'),
      ];
      for (const [i, result] of shown.entries()) {
        // `mean` is the calculated statistic here and hides the link of the same name.
        const { exact, mean, particleSamplingError, stateSamplingErrors } = result!.summaryStatistics!;
        // Even a run that is summed exactly over its states may not call itself exact, because
        // what it read was sampled.
        expect(exact).toBeFalsy();
        const value = state ? result!.resultValues[1].value : mean!;
        // A missing error counts as 0. It passes the upper limit below but can never cover a
        // value, so the count of hits after the loop fails.
        const error = (state ? stateSamplingErrors?.[1] : particleSamplingError) ?? 0;
        // Without an upper limit, a huge error would cover the right value every time. For 9.75 it
        // has to stay under 0.0975.
        expect(error).toBeLessThan(0.01 * right);
        if (Math.abs(value - right) < 2.353 * error) inside[i]++;
      }
    }
    // Some misses are to be expected from random draws, so 6 of the 8 seeds are enough.
    for (const count of inside) expect(count).toBeGreaterThanOrEqual(SEEDS - 2);
  },
  60_000,
);

test('a forecast of a sampled run tells its error, and so does a run that reads it', async () => {
  // The forecast has no table: its values come from `level`, three steps on.
  const later = stateNode('later', undefined, { timeRole: 'forecast', forecastOf: 'level', forecastStep: 3 });
  later.configuration = { type: 'ContinuousInterval', simulated: true };
  const model = modelOf(
    [numberNode('input', 'Normal(1, 1)', fixed), numberNode('level', 'Normal(exp(0.3 * input), 1)'), later],
    [],
    numberNode('end', 'Normal(0, 1)'),
    [link('run.later', 'next.read', { type: 'Mean' })],
  );
  // `then` is centred on `read`, so an error in the mean that was read shifts the mean of `then`
  // by the same amount. That is why the two errors can be compared directly.
  const read = [numberNode('read', 'Normal(0, 1)', fixed), numberNode('then', 'Normal(read, 1)')];
  const links = [{ parent: 'read', child: 'then' }];
  model.networks.push({ id: 'next', name: 'Next', kind: 'dynamic', nodes: read, links, dbn: { horizon: 2 } });
  useModelStore.getState().setModel({ ...model, id: 'forecast', settings: { engine: 'particle' } }, {});
  await calculateCommand();
  const { dbnResults } = useModelStore.getState();
  const [forecast, reader] = [
    nodeResultAtStep(dbnResults.run.result, 'later', 0)!.summaryStatistics!,
    nodeResultAtStep(dbnResults.next.result, 'then', 1)!.summaryStatistics!,
  ];
  expect(forecast.particleSamplingError).toBeGreaterThan(0);
  expect(reader.exact).toBeFalsy();
  // Equal to six decimals: the error is passed on in full, with none added by the second network.
  expect(reader.particleSamplingError).toBeCloseTo(forecast.particleSamplingError!, 6);
});

test.each(['Marginals', 'MarginalForward'] as const)(
  'a surprising finding on values of one run blames them as their joint law does: %s',
  async (type) => {
    const ids = ['a', 'b'];
    // The finding lies five standard deviations out. The sum has variance 1 + 3 + 2 · 1 + 0.01 =
    // 6.01, so `found` is about 12.26.
    const sum = numberNode('sum', 'Normal(a + b, 0.01)');
    const found = 5 * Math.sqrt(6.01);
    const model = {
      id: `surprise ${type}`,
      networks: [
        {
          id: 'walk',
          name: 'Walk',
          kind: 'dynamic',
          nodes: [overTime('level', 'Normal(Previous(level), 1)', 'Normal(0, 1)')],
          links: [{ parent: 'level', child: 'level', lag: 1 }],
          dbn: { horizon: 3 },
        },
        {
          id: 'reader',
          name: 'Reader',
          nodes: [...ids.map((id) => numberNode(id, 'Normal(0, 1)')), sum],
          links: ids.map((parent) => ({ parent, child: 'sum' })),
        },
      ],
      links: ids.map((id, i) => link('walk.level', `reader.${id}`, { type, step: 1 + 2 * i })),
      dataSets: [
        {
          id: 'Case 1',
          observations: [{ network: 'reader', node: 'sum', entries: [{ weight: 1, value: String(found) }] }],
          results: [],
        },
      ],
      settings: { engine: 'particle' },
    } as unknown as Model;
    useModelStore.getState().setModel(model, {});
    await calculateCommand();
    const { results } = useModelStore.getState().model.dataSets[0];
    // Each mean is the covariance with the sum, divided by 6.01, times the finding: (1 + 1) / 6.01
    // gives a ≈ 4.08 and (3 + 1) / 6.01 gives b ≈ 8.16. Taken as independent, a would come out
    // near 3.06 and b near 9.17.
    const meanOf = (id: string) => results.find(({ node }) => node === id)!.summaryStatistics!.mean;
    // Variances 1 and 3, covariance 1.
    expect(meanOf('a')).toBeCloseTo((2 / 6.01) * found, 6);
    expect(meanOf('b')).toBeCloseTo((4 / 6.01) * found, 6);
  },
);
