/*
 * Checks that values which a dynamic network reads from the same origin keep their dependence on
 * each other, instead of being read as if they were unrelated. Each test feeds two or more linked
 * values into the run and combines them there in a node whose result differs between the two
 * readings. `runWith` builds both networks from short descriptions, calculates them through the
 * model store and returns the run's result. The last test builds its own model, because its values
 * come from two networks in a chain.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, NetworkLink, Node } from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { nodeResultAtStep } from '../../model/dynamic/dbnNodeResults';
import { useModelStore } from '../../model/store/modelStore';
import { numberNode } from '../client/testing/numberNode';
import { engineForTests } from '../client/testing/realEngine';

engineForTests();
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

const STATES = {
  season: ['Dry', 'Wet'],
  soil: ['Clay', 'Sand', 'Rock'],
  flood: ['no', 'yes'],
};

/**
 * The node is named after its states, which are looked up by id. `more` replaces whole fields;
 * tests that need a second node with the same states spread the result and change its id
 * afterwards.
 */
function stateNode(id: keyof typeof STATES, probabilities: number[][], more: Partial<Node> = {}): Node {
  const table = { type: 'Manual' as const, probabilities };
  return { id, name: id, configuration: { type: 'Labelled', states: STATES[id], table }, ...more };
}

/** Wet 80 %. Clay 10 %, a little more where it is wet. */
const SITE = [
  stateNode('season', [[0.2], [0.8]]),
  stateNode('soil', [
    [0.05, 0.1125],
    [0.5, 0.5],
    [0.45, 0.3875],
  ]),
];
/**
 * One column for each pair of parents, with the soil changing fastest: first Dry with Clay, Sand
 * and Rock, then Wet with the same three. Clay on wet ground stands out with 0.5.
 */
const FLOOD = [
  [0.82, 0.92, 0.92, 0.5, 0.8, 0.8],
  [0.18, 0.08, 0.08, 0.5, 0.2, 0.2],
];
/** Yes where it is wet and there is a flood. */
const BOTH = [
  [1, 1, 1, 0],
  [0, 0, 0, 1],
];
/**
 * Gives a node one value for the whole run, which is what a single link from the source can
 * supply.
 */
const FIXED = { timeRole: 'static' } as const;

interface Parts {
  nodes: Node[];
  links: string[];
}

/** Calculates the dynamic network "run", whose nodes read those of "source": "a > b" is a link. */
async function runWith(
  source: Parts,
  run: Parts,
  feeds: string[],
  more: { rows?: string[][]; over?: boolean } = {},
) {
  // The spaces around ">" are part of the separator; without them the text is not split.
  const ends = (text: string) => text.split(' > ');
  const within = (links: string[]) => links.map(ends).map(([parent, child]) => ({ parent, child }));
  // Without rows the time table is empty and the run has no observations. `over` turns the source
  // itself into a dynamic network of one step.
  const { rows = [], over } = more;
  const model = {
    id: 'm',
    networks: [
      {
        id: 'source',
        name: 'Source',
        nodes: source.nodes,
        links: within(source.links),
        ...(over && { kind: 'dynamic', dbn: { horizon: 1 } }),
      },
      {
        id: 'run',
        name: 'Run',
        kind: 'dynamic',
        nodes: run.nodes,
        links: within(run.links),
        dbn: { tableId: 't', horizon: 1 },
      },
    ],
    links: feeds.map(ends).map(
      ([sourceNode, targetNode]): NetworkLink => ({
        sourceNetwork: 'source',
        sourceNode,
        targetNetwork: 'run',
        targetNode,
      }),
    ),
    dataTables: [{ id: 't', name: 'Times', columns: ['level'], rows }],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle' },
  } as unknown as Model;
  useModelStore.getState().setModel(model, {});
  await calculateCommand();
  return useModelStore.getState().dbnResults.run.result;
}

test.each([false, true])('states of one source that is over time: %s', async (over) => {
  // A source over time needs the fixed role as well, so that its nodes have one value to hand on.
  const own = over ? FIXED : {};
  const source = { nodes: SITE.map((node) => ({ ...node, ...own })), links: ['season > soil'] };
  const run = {
    nodes: [...SITE.map((node) => ({ ...node, ...FIXED })), stateNode('flood', FLOOD)],
    links: ['season > flood', 'soil > flood'],
  };
  // Unlike in the source, soil has no parent here and a different table. Its dependence on the
  // season can therefore come only through the links, and so can the share of 0.1.
  run.nodes[1] = stateNode('soil', [[0.4], [0.3], [0.3]], FIXED);
  const { exact, nodes } = await runWith(source, run, ['season > season', 'soil > soil'], { over });
  const shares = [nodes!.season, nodes!.soil, nodes!.flood].map((each) => each.probabilities![0]!);
  // In order: Wet, Clay and flood "yes". The last is 0.2 · (0.05 · 0.18 + 0.95 · 0.08) + 0.8 ·
  // (0.1125 · 0.5 + 0.8875 · 0.2) = 0.017 + 0.187 = 0.204. With soil independent of the season it
  // would be 0.202, a difference that shows only within the narrow tolerance of the exact case.
  for (const [i, expected] of [0.8, 0.1, 0.204].entries())
    expect(Math.abs(shares[i][i === 1 ? 0 : 1] - expected)).toBeLessThan(over ? 0.08 : 1e-9);
  expect(exact === 'exact').toBe(!over);
  // The sampled source leaves a standard error on what is read, and the run has to report it.
  if (over) expect(nodes!.season.probabilitiesSe![0]![1]).toBeGreaterThan(0.02);
});

test('one value that two nodes read', async () => {
  // `flood` is "yes" where its two parents differ. They read the same value, so that never
  // happens; two independent readings would differ in 2 · 0.8 · 0.2 = 32 % of the cases.
  const run = {
    nodes: [
      stateNode('season', [[0.5], [0.5]], FIXED),
      { ...stateNode('season', [[0.5], [0.5]], FIXED), id: 'again' },
      stateNode('flood', [
        [1, 0, 0, 1],
        [0, 1, 1, 0],
      ]),
    ],
    links: ['season > flood', 'again > flood'],
  };
  const { nodes } = await runWith({ nodes: SITE, links: ['season > soil'] }, run, [
    'season > season',
    'season > again',
  ]);
  expect(nodes!.again.probabilities![0]![1]).toBeCloseTo(0.8, 9);
  expect(nodes!.flood.probabilities![0]![1]).toBeCloseTo(0, 9);
});

test('numbers of one source, with a time table far from what they lead to expect', async () => {
  // "constructor" is also a property that ordinary JavaScript objects inherit, so a plain lookup
  // by node id would find something even where no entry exists.
  const source = {
    nodes: [
      numberNode('a', 'Normal(0, 1)'),
      numberNode('b', 'Normal(a, 1)'),
      numberNode('constructor', 'Gamma(2, 1)'),
    ],
    links: ['a > b'],
  };
  const run = {
    nodes: [
      ...['a', 'b', 'constructor'].map((id) => numberNode(id, 'Normal(0, 1)', FIXED)),
      numberNode('level', 'Normal(a + b, 1)'),
    ],
    links: ['a > level', 'b > level'],
  };
  // The level has variance 6 before it is observed, so 12 lies almost five standard deviations
  // out, where few draws from the source would fall.
  const result = await runWith(source, run, ['a > a', 'b > b', 'constructor > constructor'], {
    rows: [['12']],
  });
  // The covariance of a with the level is 1 + 1 = 2, so its mean becomes 2 / 6 · 12 = 4 and its
  // variance 1 − 4 / 6 = 1 / 3. With a and b read as independent, the mean would be 3.
  expect(Math.abs(result.parameters!.a.mean! - 4)).toBeLessThan(0.1);
  expect(Math.abs(result.parameters!.a.sd! - Math.sqrt(1 / 3))).toBeLessThan(0.06);
  // What has nothing to do with the others goes by its own law, whatever it is called.
  const { mean } = nodeResultAtStep(result, 'constructor', 0)!.summaryStatistics!;
  expect(Math.abs(mean! - 2)).toBeLessThan(0.25);
});

test('numbers of which one has ranges for states', async () => {
  const a = numberNode('a', 'Normal(5, 1)');
  // Turns the simulated number into one with fixed ranges, while its formula stays.
  Object.assign(a.configuration, { simulated: false, states: ['0 - 4', '4 - 6', '6 - 10'] });
  // b is three times a, so `left` would be 0 for each pair of numbers kept together. Ranges may
  // blur a, which is why the test sets a limit on the spread and does not ask for 0.
  const source = { nodes: [a, numberNode('b', 'Arithmetic(3 * a)')], links: ['a > b'] };
  const run = {
    nodes: [
      ...['a', 'b'].map((id) => numberNode(id, 'Normal(0, 1)', FIXED)),
      numberNode('left', 'Arithmetic(b - 3 * a)'),
    ],
    links: ['a > left', 'b > left'],
  };
  const result = await runWith(source, run, ['a > a', 'b > b']);
  // Three times a number that spreads by 1, had the two nothing to do with each other.
  const { standardDeviation } = nodeResultAtStep(result, 'left', 0)!.summaryStatistics!;
  expect(standardDeviation).toBeLessThan(3);
});

test('a node whose id means something else in a formula', async () => {
  const run = {
    nodes: [numberNode('e', 'Normal(0, 1)', FIXED), numberNode('again', 'Normal(0, 1)', FIXED)],
    links: [],
  };
  const { parameters } = await runWith({ nodes: [numberNode('a', 'Normal(0, 1)')], links: [] }, run, [
    'a > e',
    'a > again',
  ]);
  // Compared for identity, not closeness: both nodes read the same number, so their means may not
  // differ even by sampling.
  expect(parameters!.again.mean).toBe(parameters!.e.mean);
  expect(Math.abs(parameters!.again.sd! - 1)).toBeLessThan(0.2);
});

test('values of a network and of one that reads it', async () => {
  const site = { id: 'site', name: 'Site', nodes: SITE, links: [{ parent: 'season', child: 'soil' }] };
  // The river's season keeps the site's table, but its value comes through a link from the site.
  const [season] = SITE;
  // Copies the season: "yes" exactly where it is Wet.
  const wet = stateNode('flood', [
    [1, 0],
    [0, 1],
  ]);
  // The season reaches the run directly from the site, and once more through the river's flood.
  // The two paths start from one value and meet again in `both`.
  const model = {
    id: 'chain',
    networks: [
      site,
      { id: 'river', name: 'River', nodes: [season, wet], links: [{ parent: 'season', child: 'flood' }] },
      {
        id: 'run',
        name: 'Run',
        kind: 'dynamic',
        nodes: [
          { ...season, ...FIXED },
          { ...wet, ...FIXED },
          { ...stateNode('flood', BOTH), id: 'both' },
        ],
        links: ['season', 'flood'].map((parent) => ({ parent, child: 'both' })),
        dbn: { horizon: 1 },
      },
    ],
    links: [
      ['site', 'season', 'river', 'season'],
      ['site', 'season', 'run', 'season'],
      ['river', 'flood', 'run', 'flood'],
    ].map(([sourceNetwork, sourceNode, targetNetwork, targetNode]) => ({
      ...{ sourceNetwork, sourceNode, targetNetwork, targetNode },
      type: 'MarginalForward',
    })),
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle' },
  } as unknown as Model;
  useModelStore.getState().setModel(model, {});
  await calculateCommand();
  const { nodes } = useModelStore.getState().dbnResults.run.result;
  // Flood follows the season, so both hold whenever it is wet, in 80 % of the cases. Read as
  // independent, they would give 0.8 · 0.8 = 0.64.
  expect(nodes!.both.probabilities![0]![1]).toBeCloseTo(0.8, 9);
});
