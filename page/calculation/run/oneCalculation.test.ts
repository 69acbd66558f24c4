/*
 * Calculates small models in which ordinary networks read dynamic ones, and compares one request
 * for the whole with a calculation stage by stage. The helpers build a model, put it into the
 * model store and run calculateCommand; the tests then read the figures from the store, the way
 * taken from lastDbnPath and the requests from the engine's list. The dbnPlan capability decides
 * which way is open; it is shared by the tests and set anew before each. The last two tests
 * calculate nothing and check the merging of answers and the judgement of structures by
 * themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { numberNode } from '../../engine/client/testing/numberNode';
import { engineForTests } from '../../engine/client/testing/realEngine';
import {
  coreRunsDbns,
  lastDbnPath,
  structureNotCovered,
  withCoreDbnAnswers,
} from '../../engine/dynamicRun/coreDbnRun';
import { planNow } from '../../engine/planNow';
import { engineCaps, engineCapsNow } from '../../engine/routes/engineCaps';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { calculateCommand } from './calculateCommand';

const engine = engineForTests();
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  await engineCaps();
  // The capabilities are a shared object in which figures may have left this flag false. They are
  // awaited first, because engineCapsNow is read without waiting.
  engineCapsNow().dbnPlan = true;
  dismissAllNotes();
  // Emptied in place, since inOneRequests counts what this same list has gathered since the test
  // began.
  engine.requests.length = 0;
});

const network = (id: string, more: Partial<Network> = {}): Network => ({
  id,
  name: id,
  nodes: [numberNode('x', 'Normal(1, 1)')],
  links: [],
  ...more,
});
const steps = (id: string) => network(id, { kind: 'dynamic', dbn: { horizon: 3 } });
/**
 * A step of 0 is treated like one left out: the spread then adds no step key.
 */
const link = (sourceNetwork: string, targetNetwork: string, step?: number): NetworkLink => ({
  sourceNetwork,
  sourceNode: 'x',
  targetNetwork,
  targetNode: 'x',
  ...(step && { step }),
});
const model = (networks: Network[], ...links: NetworkLink[]): Model => ({
  id: 'M',
  networks,
  links,
  dataSets: ['1', '2', '3'].map((id) => ({ id, observations: [], results: [] })),
});

/** A walk that two networks read, beside one that has nothing to do with it. */
function walk(seed: number): Model {
  // One seed makes all the choices: it is divided by turn, rounded down and wrapped at the number
  // of items. Seed 13 gives 13 % 2 = 1 at turn 1, the second walk, and floor(13 / 2) % 3 = 0 at
  // turn 2, the shift Normal(2, 1).
  const pick = <T>(items: T[], turn: number) => items[Math.floor(seed / turn) % items.length];
  const level = numberNode('x', pick(['Normal(Previous(x), 1)', 'Normal(sqrt(1 + Previous(x)^2), 1)'], 1));
  // The first step has no previous x to read, so it needs an expression of its own.
  level.configuration.table!.initialExpressions = ['Normal(0, 1)'];
  const shift = numberNode('shift', pick(['Normal(2, 1)', 'Uniform(0, 3)', 'Arithmetic(3)'], 2), {
    timeRole: 'static',
  });
  const seen = numberNode('seen', 'Normal(x + shift, 1)');
  const sum = numberNode('sum', pick(['Normal(x + y, 1)', 'Arithmetic(x * y)'], 4));
  const run: Network = {
    ...network('D', { kind: 'dynamic', dbn: { tableId: 't', horizon: 2 } }),
    nodes: [level, shift, seen],
    links: [
      { parent: 'x', child: 'x', lag: 1 },
      { parent: 'x', child: 'seen' },
      { parent: 'shift', child: 'seen' },
    ],
  };
  // R and S hold the same sum object, so a change made to it through one of them shows in the
  // other.
  const reader = (id: string) => ({
    ...network(id),
    nodes: [numberNode('x', 'Normal(0, 1)'), numberNode('y', 'Normal(0, 1)'), sum],
    links: [
      { parent: 'x', child: 'sum' },
      { parent: 'y', child: 'sum' },
    ],
  });
  const type = pick(['Marginals', 'MarginalForward'] as const satisfies string[], 8);
  // R takes x at a certain step and also shift, in place of its y. S takes only x, by a link that
  // names no step, and keeps its own y.
  const links = [
    link('D', 'R', pick([1, 2, 4], 3)),
    { ...link('D', 'R'), sourceNode: 'shift', targetNode: 'y' },
    link('D', 'S'),
  ].map((each) => ({ ...each, type }));
  // Tests reach into this list by place: networks[0] is the one apart and networks[1] is D.
  return {
    ...model([network('apart'), run, reader('R'), reader('S')], ...links),
    id: `walk ${seed}`,
    dataTables: [{ id: 't', name: 'Times', columns: ['seen'], rows: [['3'], [''], ['4']] }],
    settings: { engine: 'particle' },
  };
}

/**
 * Calculates the model in the way asked for and asserts that this way was really taken, without
 * fallbacks. Otherwise two runs could agree merely because both went the same way. The model is
 * cloned, so that the caller can hand in the same one for a second run.
 */
async function figures(given: Model, isInOne: boolean, request?: RunRequest) {
  engineCapsNow().dbnPlan = isInOne;
  useModelStore.getState().setModel(structuredClone(given), {});
  expect(await calculateCommand(request)).toBe('ok');
  expect(lastDbnPath()).toEqual({ path: isInOne ? 'core' : 'vedodive', fallbacks: [] });
  expect(planNow().stages).toEqual([]);
  const { dbnResults, dbnStepIndex, model: calculated } = useModelStore.getState();
  const { diagnostics: _, ...run } = dbnResults.D.result;
  // Keyed by network and node, so that the order in which a case stores its results makes no
  // difference to toEqual.
  const results = calculated.dataSets.map((each) =>
    Object.fromEntries(
      each.results.map(({ network: id, node, resultValues, summaryStatistics }) => [
        `${id} ${node}`,
        { resultValues, summaryStatistics },
      ]),
    ),
  );
  return { run, results, step: dbnStepIndex.D };
}

// Between them these seeds reach both walks, all three shifts, both sums and both link types; 13
// is the one that gives MarginalForward, by floor(13 / 8) % 2 = 1.
test.each([0, 3, 4, 13])('one calculation gives the figures of its stages (%i)', async (seed) => {
  const given = walk(seed);
  expect(await figures(given, true)).toEqual(await figures(given, false));
});

test('what reads a run on the particle engine may stand in a model on dynamic discretisation', async () => {
  const given = walk(0);
  given.settings = { engine: 'dd' };
  // Each network is pinned, including the one apart, so the figures must equal those of the same
  // walk with the particle engine set for the whole model.
  for (const each of given.networks) each.settings = { engine: 'particle' };
  const { results } = await figures(given, true);
  expect(results).toEqual((await figures(walk(0), true)).results);
});

const noted = () => shownNotes().map(({ title }) => title);
const inOneRequests = () => engine.requests.filter(({ params }) => params.dbnRuns).length;

test('what the engine takes only stage by stage is calculated so, and not asked for again', async () => {
  const given = model([network('S'), steps('D'), network('R')], link('S', 'D'), link('D', 'R'));
  given.networks[1].nodes[0].timeRole = 'static';
  useModelStore.getState().setModel({ ...given, id: 'fed', settings: { engine: 'particle' } }, {});
  expect(await calculateCommand()).toBe('ok');
  expect(lastDbnPath()).toEqual({
    path: 'vedodive',
    fallbacks: [
      '“D” and the networks that it reads are not calculated in one calculation by this engine yet.',
    ],
  });
  expect(useModelStore.getState().calcError).toBeNull();
  expect(useModelStore.getState().caseCalcErrors).toEqual({});
  expect(planNow().stages).toEqual([]);
  expect(await calculateCommand({ force: true })).toBe('ok');
  // Counted over both calculations: the first asked for the whole in one and fell back, the forced
  // second went stage by stage at once.
  expect(inOneRequests()).toBe(1);
});

test('a run that may last goes by itself, so that the model can be edited meanwhile', async () => {
  const given = walk(1);
  given.networks[1].dbn!.horizon = 30;
  useModelStore.getState().setModel({ ...given, id: 'lasting' }, {});
  expect(await calculateCommand()).toBe('ok');
  expect(lastDbnPath()).toEqual({
    path: 'vedodive',
    fallbacks: ['Dynamic networks that take long are not calculated in one calculation by this engine yet.'],
  });
});

test('a dynamic network that fails is told as by itself, and leaves the others their figures', async () => {
  const given = walk(0);
  // The products with 0 keep x and shift in the formula while the range stays 0 to 1. The time
  // table observes 3 and 4 for this node, which that range cannot give, so D fails and R, which
  // reads it, gets nothing.
  given.networks[1].nodes[2] = numberNode('seen', 'Uniform(0, 1 + x * 0 + shift * 0)');
  useModelStore.getState().setModel({ ...given, id: 'faulty' }, {});
  expect(await calculateCommand()).toBe('failed');
  expect(inOneRequests()).toBe(1);
  expect(noted()).toEqual(expect.arrayContaining(['D was not calculated', 'Not calculated']));
  const { nodeResultFor, calcError } = useModelStore.getState();
  expect(calcError).toBeNull();
  expect(nodeResultFor('apart', 'x', '2')).toBeTruthy();
  expect(nodeResultFor('R', 'x', '2')).toBeFalsy();
});

test('a dynamic network has its figures when another engine is chosen for what reads it', async () => {
  const given = model([steps('D'), network('R')], link('D', 'R', 2));
  useModelStore.getState().setModel({ ...given, id: 'other engine', settings: { engine: 'dd' } }, {});
  expect(await calculateCommand()).toBe('failed');
  const { dbnResults, calcError } = useModelStore.getState();
  expect(dbnResults.D.result.nodes?.x.mean).toHaveLength(3);
  expect(calcError).toMatch(/^“R” is calculated with DD/);
});

test('one calculation is cancelled with its dynamic networks', async () => {
  const given = walk(4);
  // So many particles keep the engine at work long enough for the cancel to arrive during the
  // calculation.
  const settings: Model['settings'] = { engine: 'particle', particle: { count: 2_000_000 } };
  useModelStore.getState().setModel({ ...given, id: 'long', settings }, {});
  const ended = calculateCommand();
  // Waits until the request is out, so that the cancel meets a calculation under way and not one
  // still being prepared.
  await vi.waitFor(() => expect(inOneRequests()).toBe(1));
  useModelStore.getState().calcCancel!();
  expect(await ended).toBe('cancelled');
  const { calculating, calcSequence, dbnResults, model: open } = useModelStore.getState();
  expect({ calculating, calcSequence, dbnResults }).toEqual({
    calculating: false,
    calcSequence: false,
    dbnResults: {},
  });
  expect(open.dataSets.flatMap(({ results }) => results)).toEqual([]);
});

test('an answer for all cases may come with any of them, one for each must come with its own', () => {
  const given = model([steps('D'), network('R')], link('D', 'R', 2));
  useModelStore.getState().setModel(given, {});
  // Answers are keyed by case and then by network, and only case 3 has one. That is enough for a
  // run without caseIds, while a run for cases 2 and 3 finds nothing for case 2 and throws.
  const answers = new Map([['3', { D: { steps: 3, nodes: { x: { mean: [5, 5, 5] } } } }]]);
  const [D] = withCoreDbnAnswers(given, [{ id: 'D' }], answers).networks;
  expect(D.dbnResult?.result.nodes?.x.mean).toEqual([5, 5, 5]);
  expect(() => withCoreDbnAnswers(given, [{ id: 'D', caseIds: ['2', '3'] }], answers)).toThrow(
    'The engine calculated the model but gave no answer for D.',
  );
});

// The first column is the expected reason, null for a structure that is covered. In the last model
// E depends on D through two ordinary networks, R and S, so it could not start before they are
// calculated.
test.each([
  [null, model([steps('D'), network('R')], link('D', 'R', 2))],
  ['no dynamic network', model([network('R')])],
  ['two dynamic networks linked not step by step', model([steps('D'), steps('E')], link('D', 'E'))],
  [
    'a dynamic network reading a network a dynamic network feeds',
    model(
      [steps('D'), network('R'), network('S'), steps('E')],
      link('D', 'R', 2),
      link('R', 'S'),
      link('S', 'E', 1),
    ),
  ],
])('what one calculation cannot cover: %s', (reason, given) => {
  expect(structureNotCovered(given)).toBe(reason);
  const stages = [{ kind: 'dbn' as const, id: 'D' }];
  // Two conditions must hold together: a structure without a reason against it and an engine with
  // dbnPlan. Without the capability even the covered structure is turned down.
  expect(coreRunsDbns(given, stages, { caps: { dbnPlan: true } })).toBe(reason === null);
  expect(coreRunsDbns(given, stages, { caps: {} })).toBe(false);
});
