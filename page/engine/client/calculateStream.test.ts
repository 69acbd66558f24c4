/*
 * Runs the calculation client against the engine that engineForTests gives, from sending a model
 * to reading what the engine still holds of it. The models are small: a leak with a chance of 0.1,
 * a depth around 10 and nodes computed from these. The recorded requests show whether the document
 * or just its token was sent. The token is held outside the models, so tests that look at requests
 * count from a point noted beforehand or look at the latest ones.
 */
import { expect, test, vi } from 'vitest';
import type { Case, Model, Node, Observation } from '../../../common/document/documentTypes';
import { updateCurrentBounds } from '../../rules/entries/currentBounds';
import { addSmoothCurves } from '../results/addSmoothCurves';
import { fetchFullMarginal, fetchNodeSamples, generateNpt, runSensitivity } from '../routes/analysisRoutes';
import { causalEffects } from '../routes/causalRoutes';
import { evaluateLaw } from '../routes/evaluateRoute';
import { applyResults } from './applyResults';
import { calculate, calculatePerCase } from './calculatePerCase';
import { calculateStream } from './calculateStream';
import { inspectJunctionTrees } from './junctionTreeInspection';
import { forgetModelToken, heldToken, rememberModelToken } from './modelToken';
import { type EngineRun, setEngineRunRecorder } from './runResources';
import { engineForTests } from './testing/realEngine';

const engine = engineForTests();

function leak(): Node {
  // Row 0 is False and row 1 is True. The cells are bound to dry and p, two separate constants, so
  // a case that changes one has to change the other for the column to add up to 1.
  const table = {
    type: 'Manual' as const,
    probabilities: [[0.9], [0.1]],
    cellRefs: { '0,0': 'dry', '1,0': 'p' },
  };
  const variables = [
    { name: 'p', value: 0.1 },
    { name: 'dry', value: 0.9 },
  ];
  return {
    id: 'leak',
    name: 'Leak',
    configuration: { type: 'Boolean', states: ['False', 'True'], variables, table },
  };
}

function depth(expression = 'Normal(10, 4)'): Node {
  const table = { type: 'Expression' as const, expressions: [expression] };
  return {
    id: 'depth',
    name: 'Depth',
    configuration: { type: 'ContinuousInterval', simulated: true, table },
  };
}

/**
 * A finding with a constantName sets a constant of the node's table for its case instead of
 * observing a state.
 */
const constant = (constantName: string, value: number): Observation => ({
  network: 'dam',
  node: 'leak',
  constantName,
  entries: [{ value }],
});

const caseOf = (id: string, observations: Observation[] = []): Case => ({ id, observations, results: [] });

const damModel = (id: string, dataSets: Case[], nodes = [leak(), depth()]): Model => ({
  id,
  networks: [{ id: 'dam', name: 'Dam', nodes, links: [] }],
  dataSets,
});

/**
 * Index 1 is True, since the states are listed as False, True.
 */
const chanceOfLeak = (results: { results: Case['results'] }) =>
  results.results.find(({ node }) => node === 'leak')!.resultValues[1].value;

test('the document goes to the engine once, also when findings change and after results were applied', async () => {
  const model = damModel('once', [caseOf('a')]);
  const options = { particle: true };
  const results = await calculateStream(model, options);
  // Results and current bounds change the model object but must not change the document that is
  // sent; otherwise the second run would send it whole.
  let next = updateCurrentBounds(applyResults(model, results), 'a');
  // Makes sure that there are bounds at all, without which the check on the requests would prove
  // less.
  expect(next.networks[0].nodes[1].currentBounds).toBeDefined();
  next = {
    ...next,
    dataSets: [caseOf('a', [{ network: 'dam', node: 'leak', entries: [{ value: 'True' }] }])],
  };
  const [second] = await calculateStream(next, options);
  // The finding says True, so the chance is exactly 1 and not the 0.1 of the table: the case is
  // read anew although the document is not sent.
  expect(chanceOfLeak(second)).toBe(1);
  // The first key of a request's body tells which of the two was sent.
  const sent = engine.requests.slice(-2).map(({ params }) => Object.keys(params)[0]);
  expect(sent).toEqual(['model', 'modelToken']);
  expect(second.retained).toMatchObject({ token: heldToken(), nets: { dam: { count: 1000 } } });
});

test('a token that the engine has dropped costs one more request', async () => {
  const model = damModel('dropped', [caseOf('a')]);
  await calculateStream(model);
  // Puts a token the engine does not know in the place of the real one, for the very text of the
  // document sent before. The next run therefore finds a token and tries it.
  rememberModelToken('', JSON.stringify(engine.requests.at(-1)!.params.model), 'gone', model.id);
  const before = engine.requests.length;
  expect(chanceOfLeak((await calculateStream(model))[0])).toBeCloseTo(0.1);
  // First the unknown token, then a request with none, which carries the document.
  expect(engine.requests.slice(before).map(({ params }) => params.modelToken)).toEqual(['gone', undefined]);
  expect(heldToken()).not.toBe('gone');
});

test('cases with other constants get tables of their own, and the runs count as one', async () => {
  const cases = [caseOf('a', [constant('p', 0.3), constant('dry', 0.7)]), caseOf('b'), caseOf('c')];
  const model = damModel('constants', cases);
  const runs: EngineRun[] = [];
  setEngineRunRecorder((run) => runs.push(run));
  // Two groups give one bar of 2 × 1000 steps, so each report has the total 2000.
  const progress: [number, number][] = [];
  const results = await calculatePerCase(model, {
    source: 'Test',
    onProgress: (current, total) => progress.push([current, total]),
  });
  setEngineRunRecorder(undefined);
  expect(results.map((each) => [each.id, chanceOfLeak(each)])).toEqual([
    ['a', expect.closeTo(0.3)],
    ['b', expect.closeTo(0.1)],
    ['c', expect.closeTo(0.1)],
  ]);
  // Both groups are parts of one entry in the run history.
  expect(runs).toMatchObject([{ source: 'Test', networks: null, modelId: 'constants', parts: [{}, {}] }]);
  for (const [current, total] of progress) expect(current <= total && total === 2000).toBe(true);

  const before = engine.requests.length;
  // Only p is set, to 1.2, while dry keeps 0.9. The message names both, as both are bound to the
  // table.
  const wrong = damModel('constants', [caseOf('a', [constant('p', 1.2)])]);
  await expect(calculatePerCase(wrong)).rejects.toThrow(
    'Case "a": “Leak” resolves to a probability of 1.2, which is outside 0–1 — check constants dry, p.',
  );
  // The table is checked while it is resolved, before anything goes to the engine.
  expect(engine.requests).toHaveLength(before);
});

test('a sensitivity that is calculated anew, and a causal question, have the constants of their case', async () => {
  // wet repeats the state of leak, so its chance of True is the constant p of the case, and what
  // leak tells of it is the entropy of leak.
  const expressions = ['Comparative(if(leak == "True", "True", "False"))'];
  const configuration = { type: 'Boolean' as const, states: ['False', 'True'] };
  const wet = {
    ...{ id: 'wet', name: 'Wet' },
    configuration: { ...configuration, table: { type: 'Expression' as const, expressions } },
  };
  const cases = [caseOf('a', [constant('p', 0.5), constant('dry', 0.5)]), caseOf('b')];
  const model = damModel('anew', cases, [leak(), wet]);
  model.networks[0].links = [{ parent: 'leak', child: 'wet' }];
  const outcome = { network: 'dam', node: 'wet' };
  const policies = [{ interventions: [] }];
  // Asks both questions for one case, so that each answer can be checked against the same
  // constants.
  const asked = async (dataSet: string) => {
    const sensitivity = { network: 'dam', targetNode: 'wet', sensitivityNodes: ['leak'], dataSet };
    const { mutualInformation } = await runSensitivity(model, sensitivity);
    const { outcomeLaws } = await causalEffects(model, { outcome, policies, outcomeLaws: true, dataSet });
    return [mutualInformation![0].mi, outcomeLaws![0].result.resultValues[1].value];
  };
  // What one state tells of an equal one is its entropy.
  expect(await asked('a')).toEqual([expect.closeTo(1), expect.closeTo(0.5)]);
  // Case b keeps p at 0.1: −0.1·log2(0.1) − 0.9·log2(0.9) = 0.332 + 0.137 = 0.469 bits. Case a has
  // 0.5 and 0.5, which gives 1 bit.
  expect(await asked('b')).toEqual([expect.closeTo(0.469, 3), expect.closeTo(0.1)]);
});

test('a finding that the engine cannot read is named, and a cancelled run ends as one', async () => {
  // A depth needs a number, and this word is none.
  const finding = { network: 'dam', node: 'depth', entries: [{ value: 'deep' }] };
  const refused = calculateStream(damModel('refused', [caseOf('a', [finding])]), { particle: true });
  await expect(refused).rejects.toMatchObject({
    name: 'EngineObservationRefusedError',
    observation: { dataSet: 'a', node: 'depth' },
  });
  const stop = new AbortController();
  const model = damModel('stopped', [caseOf('a')]);
  // A million particles keep the engine busy long enough for the abort to arrive during the run.
  model.settings = { particle: { count: 1_000_000, calculationMode: 'sampled' } };
  const before = engine.requests.length;
  const running = calculateStream(model, { particle: true, signal: stop.signal });
  // Waits until the engine has the request; an abort before that would end the run while it is
  // still being prepared.
  await vi.waitUntil(() => engine.requests.length > before, { interval: 1 });
  stop.abort();
  await expect(running).rejects.toMatchObject({ name: 'AbortError' });
});

/**
 * Takes away what the engine told of the shape of its results, so that addSmoothCurves has to work
 * it out.
 */
const withoutPictures = (model: Model): Model => ({
  ...model,
  dataSets: model.dataSets.map((each) => ({
    ...each,
    results: each.results.map(({ summaryStatistics, ...result }) => ({
      ...result,
      summaryStatistics: { ...summaryStatistics, picture: undefined },
    })),
  })),
});

test('what the engine holds of a calculation can be read until the page forgets it', async () => {
  // load is depth² + 1, so with a depth around 10 its median lies near 101.
  const load = { ...depth('Arithmetic(depth * depth + 1)'), id: 'load', name: 'Load' };
  const model = damModel('held', [caseOf('a')], [depth(), load]);
  model.networks[0].links = [{ parent: 'depth', child: 'load' }];
  const applied = applyResults(model, await calculateStream(model, { particle: true }));
  const { samples, count } = await fetchNodeSamples(model, { node: 'load', network: 'dam' });
  expect([samples.length, count]).toEqual([1000, 1000]);
  const place = { node: 'load', network: 'dam', dataSet: 'a' };
  const marginal = await fetchFullMarginal(applied, place);
  expect(marginal.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(1);
  const figures = await evaluateLaw({ modelId: 'held', node: place }, { quantiles: [50] });
  // A precision of −1 allows a difference of less than 5, enough room for the noise of 1000
  // particles.
  expect(figures.quantiles![0].value).toBeCloseTo(101, -1);

  // What these results look like is told; other engines leave that to the page.
  expect(await addSmoothCurves(applied)).toBe(applied);
  const untold = withoutPictures(applied);
  const smooth = await addSmoothCurves(untold);
  const result = smooth.dataSets[0].results.find(({ node }) => node === 'load')!;
  expect(result.smoothCurve ?? result.curveShape).toBeTruthy();
  // A second pass finds nothing left to add and returns the same object, so callers can compare by
  // identity.
  expect(await addSmoothCurves(smooth)).toBe(smooth);

  // The samples stay with the engine and not in the model, so without the token the full marginal
  // is out of reach.
  forgetModelToken();
  await expect(fetchFullMarginal(applied, place)).rejects.toThrow('calculate, then copy');
});

test('tables, tree sizes, laws and single answers without a stream', async () => {
  const ranked: Node = {
    id: 'risk',
    name: 'Risk',
    configuration: {
      type: 'Boolean',
      states: ['False', 'True'],
      table: { type: 'Expression', expressions: ['Comparative(if(leak == "True", "True", "False"))'] },
    },
  };
  const model = damModel('tables', [caseOf('a')], [leak(), ranked]);
  model.networks[0].links = [{ parent: 'leak', child: 'risk' }];
  // Rows are the states of risk and columns the states of leak, so a node that repeats its parent
  // gives the identity.
  expect(await generateNpt(model, { node: 'risk', network: 'dam' })).toEqual([
    [1, 0],
    [0, 1],
  ]);
  // In a dynamic network the steps are parents of their own, in the order of the links.
  ranked.configuration.table!.expressions = ['Comparative(if(or(leak, Previous(risk)), "True", "False"))'];
  // The earlier risk comes first and leak second, two states each, which makes four columns. Only
  // the first, with both False, leaves risk False.
  const links = [
    { parent: 'risk', child: 'risk', lag: 1 },
    { parent: 'leak', child: 'risk' },
  ];
  const overTime = { ...model, networks: [{ ...model.networks[0], kind: 'dynamic' as const, links }] };
  expect(await generateNpt(overTime, { node: 'risk', network: 'dam' })).toEqual([
    [1, 0, 0, 0],
    [0, 1, 1, 1],
  ]);
  // The node is shared with model and was changed in place, so the expression without Previous has
  // to return before the static network is used again.
  ranked.configuration.table!.expressions = ['Comparative(if(leak == "True", "True", "False"))'];
  // leak and risk form one clique of 2 × 2 = 4 cells.
  expect((await inspectJunctionTrees(model)).networks?.[0].maxCliqueCells).toBe(4);
  expect(engine.requests.at(-1)!.params).toHaveProperty('modelToken');
  expect(chanceOfLeak((await calculate(model))[0])).toBeCloseTo(0.1);
  // A law can also be given by itself, with no model; half of this one lies below its mean of 0.
  const law = { law: { family: 'Normal', params: [0, 1] } };
  expect((await evaluateLaw(law, { cdf: [0] })).cdf).toEqual([{ x: 0, value: expect.closeTo(0.5) }]);
});
