/*
 * Runs calculateSharedGroup on a small model in which two dynamic networks read one weather
 * network, and reads the outcome back from the model store. The first two tests stub the routes,
 * to check the single regime step and the joint draws that follow when it is declined. The last
 * two start a real engine and compare its figures with posteriors worked out by Bayes' rule. The
 * store outlives a test, so each begins with a fresh model, and a test that alters its own copy
 * must set it before calculating.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Case, Model, Network, Node } from '../../common/document/documentTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { dismissAllNotes, shownNotes } from '../model/notices/notifications';
import { useModelStore } from '../model/store/modelStore';
import { answeringEngine, realEngine } from './client/testing/realEngine';
import type { SharedHubsRequest } from './commonSources/sharedHubsRequest';
import { planNow } from './planNow';
import { engineCaps } from './routes/engineCaps';
import { calculateSharedGroup } from './sharedHubsCalc';

/**
 * The id a__1 itself holds the two underscores that join network and node in the joint step, so
 * a__1__x shows whether names are split back rightly.
 */
const GROUP = { hubs: ['weather'], chains: ['a__1', 'b'] };

/**
 * A row of `probabilities` is a state and a column a state of the parent, so [[0.7], [0.3]] is dry
 * 0.7 and wet 0.3 without a parent.
 */
function states(id: string, probabilities: number[][], more: Partial<Node> = {}): Node {
  const table = { type: 'Manual' as const, probabilities };
  return { id, name: id, configuration: { type: 'Labelled', states: ['dry', 'wet'], table }, ...more };
}

/** A level that rises by 1 in a step, or by 3 when it was wet; its id is quoted in its own expression. */
function level(id: string, name: string): Network {
  const table = {
    type: 'Expression' as const,
    expressions: ['Normal(Previous(x) + if(rain == "rain", 3, 1), 1)'],
    initialExpressions: ['Normal(0, 1)'],
  };
  // `rain` has no law of its own to keep: as an input it is filled step by step from the weather
  // network. Later tests replace `nodes[1]`, so `x` must stay second.
  return {
    id,
    name,
    kind: 'dynamic',
    nodes: [
      states('rain', [[0.5], [0.5]], { timeRole: 'input' }),
      { id: 'x', name: 'x', configuration: { type: 'ContinuousInterval', simulated: true, table } },
    ],
    links: [{ parent: 'x', child: 'x', lag: 1 }],
    dbn: { tableId: 'rows' },
  };
}

const results = ['rain_1', 'rain_2'].map((node) => ({
  network: 'weather',
  node,
  resultValues: [
    { label: 'dry', value: 0.7 },
    { label: 'wet', value: 0.3 },
  ],
}));

/**
 * Two years stand for two steps: rain_1 feeds step 1 and rain_2 step 2 of both networks, which
 * makes four links. The table has a reading of 1 in the first step and none in the second. The
 * results are copied into the case, so that a test can add to them without changing the shared
 * list.
 */
function weatherModel(): Model {
  const rains = [1, 2].map((year) => states(`rain_${year}`, [[0.7], [0.3]]));
  return {
    id: 'M',
    networks: [
      { id: 'weather', name: 'Weather', nodes: rains, links: [] },
      level('a__1', 'A'),
      level('b', 'B'),
    ],
    links: GROUP.chains.flatMap((targetNetwork) =>
      [1, 2].map((step) => ({
        sourceNetwork: 'weather',
        sourceNode: `rain_${step}`,
        targetNetwork,
        targetNode: 'rain',
        step,
      })),
    ),
    dataTables: [{ id: 'rows', name: 'Rows', columns: ['x'], rows: [['1'], ['']] }],
    dataSets: [{ id: 'Case 1', observations: [], results: [...results] }],
    settings: { engine: 'particle', particle: { count: 40, seed: 3 } },
  } as Model;
}

/** The engine calculates the common source by itself first, on a model of another id. */
const SOURCE_ALONE = {
  'calculate/stream': ({ dataSets }: { dataSets: Case[] }) => ({
    type: 'result',
    status: 'success',
    engine: 'particle',
    dataSets: dataSets.map(({ id }) => ({ id, results })),
  }),
};

const store = () => useModelStore.getState();
/**
 * Fails outright when the store holds no result for the node, so a missing answer can't pass as a
 * figure.
 */
const wetIn = (node: string) =>
  store()
    .nodeResultFor('weather', node, 'Case 1')!
    .resultValues.find(({ label }) => label === 'wet')!.value;

beforeEach(() => {
  dismissAllNotes();
  store().setModel(weatherModel(), {});
});
afterEach(() => vi.unstubAllGlobals());

test('the group is one step when the engine takes the common source as regimes', async () => {
  let sent: DbnStepPlan | undefined;
  const figures = { mean: [1, 2], sd: [0, 1] };
  const requests = answeringEngine({
    ...SOURCE_ALONE,
    'dbn/classify': () => ({ status: 'success', results: { regimeMixture: true } }),
    'dbn/calculate': ({ step }: { step: DbnStepPlan }) => {
      sent = step;
      // A row is a step and a column a state: wet is 0.6 in step 1 and 0.1 in step 2, which must
      // come back as rain_1 and rain_2.
      const rain = {
        states: ['dry', 'wet'],
        probabilities: [
          [0.4, 0.6],
          [0.9, 0.1],
        ],
      };
      const nodes = { weather__rain: rain, a__1__x: figures, b__x: { ...figures, mean: [5, 6] } };
      return { status: 'success', results: { exact: 'exact', steps: 2, nodes } };
    },
  });
  // The finding is on the second year, so it must arrive in the second row of the table under
  // weather__rain.
  store().setObservation('rain_2', 'wet', 'Case 1', 'weather');
  expect(await calculateSharedGroup(GROUP)).toBe(true);
  // The source is calculated alone first, since the steps are planned from it. No request for
  // joint draws follows.
  expect(requests.map(({ route }) => route)).toEqual(['calculate/stream', 'dbn/classify', 'dbn/calculate']);
  // The two years become one node that both networks share, in place of a `rain` for each.
  expect(sent!.nodes.map(({ id }) => id)).toEqual(['weather__rain', 'a__1__x', 'b__x']);
  // What is quoted is no node.
  expect(sent!.nodes[1].expression).toBe('Normal(Previous(a__1__x) + if(weather__rain == "rain", 3, 1), 1)');
  // Cells become numbers where the column is numeric, and an empty cell becomes null.
  expect(sent!.table).toEqual({
    columns: ['a__1__x', 'b__x', 'weather__rain'],
    rows: [
      [1, 1, null],
      [null, null, 'wet'],
    ],
  });
  expect([wetIn('rain_1'), wetIn('rain_2')]).toEqual([0.6, 0.1]);
  const means = GROUP.chains.map((id) => store().dbnResults[id].result.nodes!.x.mean);
  expect(means).toEqual([
    [1, 2],
    [5, 6],
  ]);
  // Nothing is left to calculate, so the stored keys and bases count as current.
  expect(planNow().stages).toEqual([]);
});

test('otherwise every network is run at joint draws of the common source', async () => {
  let sent: SharedHubsRequest | undefined;
  // Forty paths of two steps: 1 in the first step, and 0 to 39 in the second, whose mean is 780 /
  // 40 = 19.5.
  const draws = Array.from({ length: 40 }, (_, i) => [1, i]);
  answeringEngine({
    ...SOURCE_ALONE,
    'dbn/classify': () => ({ status: 'success', results: { regimeMixture: 'too many regimes' } }),
    'dbn/shared': (request: SharedHubsRequest) => {
      sent = request;
      const chains = { a__1: { paths: { x: draws } }, b: { refused: 'It has no steps.' } };
      const hubs = { weather: { rain_1: { states: ['dry', 'wet'], marginal: [0.2, 0.8] } } };
      return { status: 'success', results: { chains, hubs, ess: 12.34, outer: 40, method: 'Drawn' } };
    },
  });
  // The group counts as calculated although b was refused, because the other answer is stored and
  // the refusal told.
  expect(await calculateSharedGroup(GROUP)).toBe(true);
  expect(sent).toMatchObject({ outer: 40, seed: 3, hubs: [{ id: 'weather' }] });
  // The nodes of the source stand in the order of the steps that they feed.
  expect(sent!.chains[0]).toMatchObject({
    id: 'a__1',
    paths: ['x'],
    inputs: { rain: { hub: 'weather', nodes: ['rain_1', 'rain_2'] } },
  });
  // Rain comes from the draws here, so the step must carry no separate laws for it.
  expect(sent!.chains[0].step.inputLaws).toBeUndefined();
  const { result } = store().dbnResults.a__1;
  expect(result.nodes!.x.mean).toEqual([1, 19.5]);
  expect(result.nodes!.x.observed).toEqual([1, null]);
  expect(result.warnings![0]).toContain('carry 12.3 effective particles');
  expect(wetIn('rain_1')).toBe(0.8);
  expect(store().dbnResults.b).toBeUndefined();
  expect(shownNotes()).toMatchObject([{ title: 'B was not calculated', body: 'It has no steps.' }]);
});

test('a likelihood for the common source counts beside the data of the networks that read it', async () => {
  const engine = await realEngine();
  const model = weatherModel();
  // Both levels become a two-state node that reads rain: wet has 0.3 after a dry and 0.6 after a
  // wet one.
  for (const network of model.networks.slice(1)) {
    network.nodes[1] = states('x', [
      [0.7, 0.4],
      [0.3, 0.6],
    ]);
    network.links = [{ parent: 'rain', child: 'x' }];
  }
  model.dataTables![0].rows = [['wet'], ['']];
  model.settings!.particle!.count = 4000;
  // The weights are a likelihood, not a distribution: wet is three times as well supported as dry.
  const entries = [
    { value: 'dry', weight: 1 },
    { value: 'wet', weight: 3 },
  ];
  model.dataSets[0].observations = [{ network: 'weather', node: 'rain_1', entries }];
  store().setModel(model, {});
  expect(await calculateSharedGroup(GROUP)).toBe(true);
  await engine.stop();
  // Prior times likelihood, with the reading of wet in both networks: dry 0.7 × 0.3² = 0.063, and
  // wet 0.3 × 3 × 0.6² = 0.324. Wet is then 0.324 / 0.387, about 0.837.
  const [dry, wet] = [0.7 * 0.3 ** 2, 0.3 * 3 * 0.6 ** 2];
  const [, error] = store().nodeResultFor('weather', 'rain_1', 'Case 1')!.summaryStatistics!
    .stateSamplingErrors!;
  // The error is bounded first, as a large one would let the next comparison pass with almost any
  // figure.
  expect(error).toBeLessThan(0.01);
  expect(Math.abs(wetIn('rain_1') - wet / (dry + wet))).toBeLessThan(3 * error);
});

test.each(['Marginals', 'MarginalForward'] as const)(
  'what is fixed for a run learns with the common source of its steps: %s',
  async (type) => {
    const engine = await realEngine();
    await engineCaps();
    const model = weatherModel();
    const [weather, ...chains] = model.networks;
    // A child takes the state of its parent with probability 0.9.
    const likeYear = [
      [0.9, 0.1],
      [0.1, 0.9],
    ];
    weather.nodes = [
      states('year', [[0.7], [0.3]]),
      ...[1, 2].map((year) => states(`rain_${year}`, likeYear)),
    ];
    weather.links = [1, 2].map((year) => ({ parent: 'year', child: `rain_${year}` }));
    for (const network of chains) {
      network.nodes[1] = states('x', likeYear);
      network.links = [{ parent: 'rain', child: 'x' }];
    }
    // Only the first network has a `year` of its own, fixed for the run. Its even table is to be
    // replaced by the linked source, whose prior for wet is 0.3.
    chains[0].nodes.push(states('year', [[0.5], [0.5]], { timeRole: 'static' }));
    const ofYear = {
      sourceNetwork: 'weather',
      sourceNode: 'year',
      targetNetwork: 'a__1',
      targetNode: 'year',
    };
    model.links = [...model.links!, ofYear].map((link) => ({ ...link, type }));
    model.dataSets[0].results.push({ ...results[0], node: 'year' });
    model.dataTables![0].rows = [['wet'], ['wet']];
    model.settings!.particle!.count = 4000;
    store().setModel(model, {});
    expect(await calculateSharedGroup(GROUP)).toBe(true);
    await engine.stop();
    // Combined, the networks learn from each other's readings too.
    const readings = type === 'Marginals' ? 2 : 1;
    // The chance of the readings given the year: rain is wet with probability `wet`, each reading
    // then agrees with 0.9 or 0.1, and the square stands for two alike, independent years.
    const likelihood = (wet: number) => {
      const [hit, miss] = [0.9 ** readings, 0.1 ** readings];
      return (wet * hit + (1 - wet) * miss) ** 2;
    };
    // With two readings a year this is 0.3 × 0.73² against 0.7 × 0.09², so wet is about 0.966.
    // With one it is 0.3 × 0.82² against 0.7 × 0.18², about 0.899.
    const [inWet, inDry] = [0.3 * likelihood(0.9), 0.7 * likelihood(0.1)];
    // The first step's figure for wet will do, as the node is the same in every step.
    const found = store().dbnResults.a__1.result.nodes!.year.probabilities![0]![1];
    expect(Math.abs(found - inWet / (inWet + inDry))).toBeLessThan(0.03);
  },
);
