/*
 * Tests the calculation of models in which networks over time stand between ordinary ones, from
 * the command through the engine to what the store then shows. A test puts a model in the shared
 * store, runs calculateCommand and compares results, notes and the plan; an empty plan means that
 * nothing is left to calculate. Some tests change or cancel something halfway, for which `during`
 * waits until the engine has been asked. The recorded engine requests tell which routes ran and
 * how often, so they are emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { numberNode } from '../../engine/client/testing/numberNode';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { planNow } from '../../engine/planNow';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { calculateCommand } from './calculateCommand';

const engine = engineForTests();
// Notes and requests outlive a test, as does the store. The store is not emptied here: the tests
// set a model of their own first.
beforeEach(() => {
  dismissAllNotes();
  engine.requests.length = 0;
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Reads the state anew at each call; a state kept from before an await would still show the old
 * results.
 */
const store = () => useModelStore.getState();
const titles = () => shownNotes().map(({ title }) => title);

/**
 * Gives a copy of the node whose first step has its own expression, because `Previous(x)` has
 * nothing to read there. The node must already have a table.
 */
function withFirstStep(node: Node, expression: string): Node {
  const { configuration } = node;
  const table = { ...configuration.table!, initialExpressions: [expression] };
  return { ...node, configuration: { ...configuration, table } };
}

/** "Season" sets the drift of a level that is measured each month; "Plan" reads the level of month 3. */
function levelModel(): Model {
  // The column `y` holds three readings, and the horizon adds one step: 3 + 1 = 4. The link from
  // `x` to itself with lag 1 goes with `Previous(x)`. Link steps count from 1, so step 3 is index
  // 2 in the result arrays.
  return {
    id: 'levels',
    networks: [
      { id: 'season', name: 'Season', nodes: [numberNode('drift', 'Normal(1, 0.01)')], links: [] },
      {
        id: 'level',
        name: 'Level',
        kind: 'dynamic',
        nodes: [
          numberNode('drift', 'Normal(0, 1)', { timeRole: 'static' }),
          withFirstStep(numberNode('x', 'Normal(Previous(x) + drift, 1)'), 'Normal(10, 1)'),
          numberNode('y', 'Normal(x, 0.5)'),
        ],
        links: [
          { parent: 'x', child: 'x', lag: 1 },
          { parent: 'drift', child: 'x' },
          { parent: 'x', child: 'y' },
        ],
        dbn: { tableId: 'months', horizon: 1 },
      },
      { id: 'plan', name: 'Plan', nodes: [numberNode('level', 'Normal(0, 1)')], links: [] },
    ],
    links: [
      { sourceNetwork: 'season', sourceNode: 'drift', targetNetwork: 'level', targetNode: 'drift' },
      { sourceNetwork: 'level', sourceNode: 'x', targetNetwork: 'plan', targetNode: 'level', step: 3 },
    ],
    dataTables: [{ id: 'months', name: 'Months', columns: ['y'], rows: [['10'], ['11'], ['12.5']] }],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle', particle: { count: 500 } },
  } as Model;
}

test('a network over time is calculated between those that feed it and those that read it', async () => {
  store().setModel(levelModel(), {});
  await calculateCommand();
  expect(store().calcError).toBeNull();
  const { result } = store().dbnResults.level;
  expect(result.steps).toBe(4);
  // The level starts near 10 and drifts by about 1, so step 3 would be near 12. The reading of
  // 12.5 pulls it up to roughly 12.4, well within the limits below.
  const [, , third] = result.nodes!.x.mean as number[];
  expect(third).toBeGreaterThan(11.5);
  expect(third).toBeLessThan(13);
  // The reader's own `Normal(0, 1)` has mean 0, so a mean near 12 can only have come through the
  // link. The margin leaves room for sampling.
  const read = store().nodeResultFor('plan', 'level', 'Case 1');
  expect(Math.abs(read!.summaryStatistics!.mean! - third)).toBeLessThan(0.2);
  // Index 2 is the third step, the last one with a reading; the forecast step has index 3.
  expect(store().dbnStepIndex.level).toBe(2);
  expect(titles()).toEqual([]);
  // What can be calculated again needs no save.
  expect(store().dirty).toBe(false);
  expect(planNow().stages).toEqual([]);

  // A longer horizon makes the stored answer outdated, so the network is first in the plan again.
  // The new run has 3 + 3 = 6 steps.
  store().setDbnSettings('level', { horizon: 3 });
  expect(planNow().stages[0]).toMatchObject({ kind: 'dbn', id: 'level' });
  await calculateCommand();
  expect(store().dbnResults.level.result.steps).toBe(6);
  expect(planNow().stages).toEqual([]);
});

test('who reads a probability that was sampled over time gets its error', async () => {
  const model = levelModel();
  const [season, level, plan] = model.networks;
  const stateNode = (id: string, table: Node['configuration']['table']): Node => ({
    id,
    name: id,
    configuration: { type: 'Boolean', states: ['No', 'Yes'], table },
  });
  const expressions = ['Comparative(if(x > 13, "Yes", "No"))'];
  const high = stateNode('high', { type: 'Expression', expressions });
  // The reader starts with even chances, which the chance of `high` at step 3 is to replace. The
  // two nodes have different ids, so the link alone pairs them.
  const even = stateNode('flood', { type: 'Manual', probabilities: [[0.5], [0.5]] });
  const link = {
    sourceNetwork: 'level',
    sourceNode: 'high',
    targetNetwork: 'plan',
    targetNode: 'flood',
    step: 3,
  };
  const networks = [
    season,
    { ...level, nodes: [...level.nodes, high], links: [...level.links, { parent: 'x', child: 'high' }] },
    { ...plan, nodes: [even] },
  ];
  // The first link still feeds the drift; the new one takes the place of the link to `level` in
  // Plan, a node that this model no longer has.
  store().setModel({ ...model, networks, links: [model.links![0], link] }, {});
  await calculateCommand();
  expect(store().calcError).toBeNull();
  const run = store().dbnResults.level.result.nodes!.high;
  const { resultValues, summaryStatistics } = store().nodeResultFor('plan', 'flood', 'Case 1')!;
  // Index 2 is step 3 and index 1 is "Yes". Nine decimals mean that the reader takes over the
  // sampled share itself and does not sample it again.
  expect(resultValues[1].value).toBeCloseTo(run.probabilities![2]![1], 9);
  // The reader's figure rests on a sampled one, so it must not be marked exact, and the error of
  // the share comes along per state.
  expect(summaryStatistics!.exact).toBeUndefined();
  expect(summaryStatistics!.stateSamplingErrors![1]).toBeCloseTo(run.probabilitiesSe![2][1]!, 3);
});

/** Two cases in which the season drifts differently. */
function openWithTwoSeasons() {
  // The drift is a finding of 0.8 in one case and 1.2 in the other, while both share the same time
  // table. Differences between their answers therefore come from the season.
  const model = levelModel();
  const drifts = [0.8, 1.2].map((value) => [{ network: 'season', node: 'drift', entries: [{ value }] }]);
  store().setModel(
    {
      ...model,
      dataSets: drifts.map((observations, i) => ({ id: `Case ${i + 1}`, observations, results: [] })),
    },
    {},
  );
}

test('cases that feed a network differently get an answer each', async () => {
  openWithTwoSeasons();
  await calculateCommand();
  const { dbnCaseResults } = store().model.networks[1];
  // The last step lies after the readings, so nothing corrects it. Its drift alone sets the cases
  // 1.2 - 0.8 = 0.4 apart, and the part of the difference that the readings left at step 3 adds to
  // that.
  const last = ['Case 1', 'Case 2'].map((id) => dbnCaseResults![id].result.nodes!.x.mean!.at(-1)!);
  expect(last[1] - last[0]).toBeGreaterThan(0.4);
  const read = ['Case 1', 'Case 2'].map(
    (id) => store().nodeResultFor('plan', 'level', id)!.summaryStatistics!.mean!,
  );
  expect(read[1]).toBeGreaterThan(read[0]);
  expect(planNow().stages).toEqual([]);

  // Changing the season in the second case must leave the answers of the first one valid.
  store().setObservation('drift', 2, 'Case 2', 'season');
  expect(planNow().stages.every(({ caseIds }) => caseIds?.join() === 'Case 2')).toBe(true);
});

test('findings on a reader that do not weigh the run are told', async () => {
  store().setModel(levelModel(), {});
  // A finding of 14 on the reader could tell something about the level, but the run over time does
  // not take it in. The user gets a note, and the answer still counts as current.
  store().setObservation('level', 14, 'Case 1', 'plan');
  await calculateCommand();
  expect(titles()).toContain('Level: findings not fed back');
  expect(store().dbnResults.level).toBeDefined();
  expect(planNow().stages).toEqual([]);
});

test('networks that read a common source are calculated with it, and inform it', async () => {
  const { networks, dataTables = [], ...model } = levelModel();
  const years = [1, 2, 3].map((year) => numberNode(`rain_${year}`, 'Normal(1, 1)'));
  const fed = (id: string): Network => {
    // Makes a copy of the level network whose drift is an input, so that it can differ per step;
    // the links below feed it from `rain_1` to `rain_3` at steps 1 to 3. No horizon is given, so
    // only the table sets the length.
    const [, level] = networks;
    const nodes = level.nodes.map((node) =>
      node.id === 'drift' ? { ...node, timeRole: 'input' as const } : node,
    );
    // A scale that is off by as much in every month.
    nodes.push(
      numberNode('off', 'Normal(0, 1)', { timeRole: 'static' }),
      numberNode('scale', 'Normal(off, 0.01)'),
    );
    const links = [...level.links, { parent: 'off', child: 'scale' }];
    return { ...level, id, name: id, nodes, links, dbn: { tableId: 'months' } };
  };
  // Plan reads both nodes of `north`, which depend on each other. Their own wide distributions
  // stand only until the links supply better ones.
  const read = ['scale', 'off'].map((id) => numberNode(id, 'Normal(0, 9)'));
  const plan: Network = {
    id: 'plan',
    name: 'Plan',
    nodes: [...read, numberNode('noise', 'Arithmetic(scale - off)')],
    links: read.map(({ id }) => ({ parent: id, child: 'noise' })),
  };
  // Both networks take their drift from the same rain nodes, which is what makes Rain a common
  // source: it cannot be finished before either of them has been heard.
  store().setModel(
    {
      ...model,
      dataTables,
      networks: [{ id: 'rain', name: 'Rain', nodes: years, links: [] }, fed('north'), fed('south'), plan],
      links: [
        ...read.map(({ id }) => ({
          sourceNetwork: 'north',
          sourceNode: id,
          targetNetwork: 'plan',
          targetNode: id,
        })),
        ...['north', 'south'].flatMap((targetNetwork) =>
          years.map(({ id }, i) => ({
            sourceNetwork: 'rain',
            sourceNode: id,
            targetNetwork,
            targetNode: 'drift',
            step: i + 1,
          })),
        ),
      ],
    },
    {},
  );
  await calculateCommand();
  expect(store().calcError).toBeNull();
  expect(engine.requests.map(({ route }) => route)).toContain('dbn/shared');
  // With zero decimals `toBeCloseTo` allows a difference below 0.5, so the mean of step 3 must lie
  // between 11.7 and 12.7.
  for (const id of ['north', 'south']) {
    const { result } = store().dbnResults[id];
    expect(result.class).toBe('shared');
    expect(result.nodes!.x.mean![2]).toBeCloseTo(12.2, 0);
  }
  expect(titles()).toEqual([]);
  // The levels rose by more than the rain alone would tell.
  const rain = store().nodeResultFor('rain', 'rain_3', 'Case 1')!.summaryStatistics!;
  // By itself the rain has a variance of 1, thus a standard deviation of 1. A smaller one shows
  // that the levels have informed it.
  expect(rain.standardDeviation).toBeLessThan(0.95);
  // What is fixed for the run comes with it.
  expect(store().dbnResults.north.result.parameters!.off.sd).toBeCloseTo(1, 0);
  // The second argument of Normal is a variance: `scale` strays from `off` by 0.01, whose root is
  // the expected 0.1. Were the two read as independent, each with a deviation near 1, their
  // difference would have one near 1.4. So this fails when the reader loses how they hang
  // together.
  const noise = store().nodeResultFor('plan', 'noise', 'Case 1')!.summaryStatistics!;
  expect(noise.standardDeviation).toBeCloseTo(0.1, 1);
  expect(planNow().stages).toEqual([]);
});

/** Runs `act` as soon as the engine has been asked for the dynamic network. */
async function during(act: () => void, request?: RunRequest) {
  // An earlier request for a dynamic network would satisfy this at once, and `act` would come too
  // soon. A test that calls this twice must empty the requests in between.
  const isAsked = () => engine.requests.some(({ route }) => route === 'dbn/calculate');
  // Not awaited yet, so that `act` falls within the run; the caller gets the outcome at the end.
  const running = calculateCommand(request);
  await vi.waitFor(() => expect(isAsked()).toBe(true), { interval: 1, timeout: 20_000 });
  act();
  return running;
}

test('a cancelled run keeps the earlier answer and stops what waits for it', async () => {
  store().setModel(levelModel(), {});
  await during(() => store().calcCancel!());
  expect(store().dbnResults).toEqual({});
  // The first note is for the network that was cancelled, the second for what was to follow it.
  expect(titles()).toEqual(['Level: calculation cancelled', 'Not calculated']);
  expect(store().lastRunFailure?.reason).toContain('cancelled');
  // The marks of a running calculation must be gone after a cancel too, or the store would go on
  // looking busy.
  expect([store().dbnCalculating, store().calcProgress, store().calcSequence]).toEqual([null, null, false]);
});

test('an edit ends the run, which then answers nothing, and another model gets no answer', async () => {
  store().setModel(levelModel(), {});
  // The horizon changes the very network that is running, so its answer would belong to settings
  // that no longer hold. It is dropped, and the network stays first in the plan.
  await during(() => store().setDbnSettings('level', { horizon: 2 }));
  expect(store().dbnResults.level).toBeUndefined();
  expect(planNow().stages[0]).toMatchObject({ kind: 'dbn', id: 'level' });

  engine.requests.length = 0;
  dismissAllNotes();
  store().setModel(levelModel(), {});
  // The other model differs only in its id and also has a network `level`. The late answer must
  // not land there merely because the network ids match.
  await during(() => store().setModel({ ...levelModel(), id: 'another' }, {}));
  expect(store().dbnResults).toEqual({});
  expect(titles()).toContain('Level was not calculated');
});

test('what changes in the model while one network runs is heeded by the next', async () => {
  const { networks, ...model } = levelModel();
  const [season, level] = networks;
  const walk = withFirstStep(numberNode('x', 'Normal(Previous(x), 1)'), 'Normal(0, 1)');
  const first: Network = {
    id: 'first',
    name: 'First',
    kind: 'dynamic',
    nodes: [walk],
    links: [{ parent: 'x', child: 'x', lag: 1 }],
    dbn: { horizon: 2 },
  };
  // Only the link from Season to Level is kept, as Plan is not in this model. First reads nothing
  // from Season.
  const opened = { ...model, networks: [season, first, level], links: model.links!.slice(0, 1) };
  store().setModel(opened, {});
  // The finding arrives while First is running. First does not depend on it and keeps its answer;
  // Level does, so it is refused with a note instead of running on an outdated drift.
  await during(() => store().setObservation('drift', 3, 'Case 1', 'season'));
  expect(Object.keys(store().dbnResults)).toEqual(['first']);
  expect(shownNotes().map(({ body }) => body)).toEqual([
    'Level: the model changed meanwhile. Calculate again.',
  ]);
  // Calculating again takes up the new finding and leaves no note behind.
  expect(await calculateCommand()).toBe('ok');
  expect(titles()).toEqual([]);

  engine.requests.length = 0;
  store().setModel({ ...opened, id: 'again' }, {});
  // Deleting a network that is still waiting is no failure: there is nothing left to calculate for
  // it, and the run ends with "ok".
  expect(await during(() => store().deleteNetwork('level'), { auto: true })).toBe('ok');
  expect(Object.keys(store().dbnResults)).toEqual(['first']);
});

test('a value of the time table that a node does not take is refused with the name of the node', async () => {
  const model = levelModel();
  const table = { type: 'Manual' as const, probabilities: [[0.5], [0.5]] };
  const configuration = { type: 'Labelled' as const, states: ['Clear', 'Cloudy'], table };
  model.networks[1].nodes.push({ id: 'sky', name: 'Sky at noon', configuration });
  // The columns go by node id, while the message below must give the node's name. "x" in the
  // second row is not among the states. The model is made anew for each test, so it can be changed
  // in place.
  Object.assign(model.dataTables![0], {
    columns: ['y', 'sky'],
    rows: [
      ['10', 'Clear'],
      ['11', 'x'],
    ],
  });
  store().setModel(model, {});
  await calculateCommand();
  expect(shownNotes().map(({ body }) => body)).toContainEqual(
    'Row 2 of the time table: “Sky at noon” takes one of its states, not “x”.',
  );
});

test('after a cancel the next calculation runs what is left, each network once', async () => {
  const { networks, ...model } = levelModel();
  const [, level] = networks;
  const walk = (id: string, expression: string, more: Partial<Network>): Network => ({
    ...level,
    id,
    name: id,
    nodes: [withFirstStep(numberNode('x', `Normal(Previous(x) + sin(${expression}), 1)`), 'Normal(0, 1)')],
    links: [{ parent: 'x', child: 'x', lag: 1 }],
    dbn: { horizon: 3 },
    ...more,
  });
  // `upper` has one node and `lower` gets a second one below. The number of nodes in a request
  // thus tells which network it is for.
  const upper = walk('upper', 'Previous(x)', {});
  const lower = walk('lower', 'inflow', {});
  lower.nodes.push(numberNode('inflow', 'Normal(0, 1)', { timeRole: 'input' }));
  lower.links.push({ parent: 'inflow', child: 'x' });
  const links = [1, 2, 3].map((step) => ({
    sourceNetwork: 'upper',
    sourceNode: 'x',
    targetNetwork: 'lower',
    targetNode: 'inflow',
    step,
  }));
  // Long enough to be cancelled.
  const settings = { engine: 'particle' as const, particle: { count: 20_000 } };
  // `lower` is listed first although it reads `upper`, so the order of the runs has to come from
  // the links.
  store().setModel({ ...model, networks: [lower, upper], links, settings }, {});
  const runs = () =>
    engine.requests.flatMap(({ route, params }) =>
      route === 'dbn/calculate' ? (params.step as { nodes: Node[] }).nodes.length : [],
    );
  const running = calculateCommand();
  // [1, 2] means that `upper` has been asked for and then `lower`, so the cancel hits the second
  // run.
  await vi.waitFor(() => expect(runs()).toEqual([1, 2]), { interval: 1, timeout: 20_000 });
  store().calcCancel!();
  expect(await running).toBe('cancelled');
  expect(await calculateCommand()).toBe('ok');
  // One more 2 and no second 1: the finished answer of `upper` outlived the cancel, and only
  // `lower` ran again.
  expect(runs()).toEqual([1, 2, 2]);
  expect(planNow().stages).toEqual([]);
});

test('gates and rules read a parent at the step of its link', async () => {
  const states = ['No', 'Yes'];
  const node = (
    id: string,
    table: Node['configuration']['table'],
    type: 'Boolean' | 'Ranked' = 'Boolean',
  ) => ({
    id,
    name: id,
    configuration: { type, states, table },
  });
  const even = { type: 'Manual' as const, probabilities: [[0.5], [0.5]] };
  // Fixes the first step at "No"; the gate and the rules set below apply from the second step on.
  const first = { ...even, initialExpressions: ['Comparative("No")'] };
  const network: Network = {
    id: 'plant',
    name: 'Plant',
    kind: 'dynamic',
    nodes: [
      node('shock', { type: 'Manual', probabilities: [[0.9], [0.1]] }),
      node('failed', first),
      node('wear', even, 'Ranked'),
      node('alarm', first),
    ],
    links: [
      { parent: 'shock', child: 'failed' },
      { parent: 'failed', child: 'failed', lag: 1 },
      { parent: 'wear', child: 'alarm', lag: 1 },
      { parent: 'shock', child: 'alarm', lag: 2 },
    ],
    dbn: { tableId: 'months', horizon: 3 },
  };
  // No node is called `t`, so the single row gives no reading but still counts as a step: 1 + 3 =
  // 4.
  const dataTables = [{ id: 'months', name: 'Months', columns: ['t'], rows: [['1']] }];
  store().setModel({ ...levelModel(), id: 'plant', networks: [network], links: [], dataTables }, {});
  // The gate names `failed` as its own parent. That link has lag 1, so it means the state one step
  // earlier, whereas `shock` is read at the current step.
  store().setBooleanNpt('failed', { fn: 'or', parentIds: ['shock', 'failed'] });
  // Both tests must hold at once, each at the lag of its link: `wear` one step back and `shock`
  // two steps back.
  const tests = ['wear', 'shock'].map((parentId) => ({ kind: 'discrete' as const, parentId, state: 'Yes' }));
  const condition = { kind: 'group' as const, join: 'all' as const, children: tests };
  store().setDecisionRules('alarm', {
    rules: [{ id: 'r', condition, outcome: { kind: 'state', state: 'Yes' } }],
    otherwise: { kind: 'state', state: 'No' },
  });
  await calculateCommand();
  expect(store().calcError).toBeNull();
  const { failed, alarm } = store().dbnResults.plant.result.nodes!;
  const chances = (run: typeof failed) => run.probabilities!.map((shares) => Number(shares![1].toFixed(3)));
  // Once failed, it stays so, and each later step adds a chance of 0.1: 1 - 0.9 = 0.1, 1 - 0.9² =
  // 0.19, 1 - 0.9³ = 0.271.
  expect(chances(failed)).toEqual([0, 0.1, 0.19, 0.271]);
  // From step 3 on the chance is 0.5 · 0.1 = 0.05. At step 2 the shock of two steps back would lie
  // before the start, so the alarm stays off; reading `shock` at the current step would already
  // give 0.05 there.
  expect(chances(alarm)).toEqual([0, 0, 0.05, 0.05]);
});
