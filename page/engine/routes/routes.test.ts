/*
 * Checks the route functions against a stubbed engine: what a request carries, and how refusals,
 * missing routes and dropped calculations reach the caller. answeringEngine takes a table from
 * route to handler and returns the list of requests, which grows as they are made and is read
 * afterwards. A token is remembered for the model before each test, so that routes which read a
 * calculation have one to send. Tokens, stubs and timers are shared between tests, hence the
 * clearing after each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { forgetModelToken, heldToken, rememberModelToken } from '../client/modelToken';
import { answeringEngine } from '../client/testing/realEngine';
import {
  fetchNodeValueSamples,
  runAcross,
  runDependency,
  runFitCheck,
  runHypothesisFilled,
  runSensitivity,
} from './analysisRoutes';
import { arcStrengths } from './arcStrengths';
import { causalCounterfactual, causalGenerate, causalPolicy } from './causalRoutes';
import { buildConstructSubgraph, classicalFit, isClassicalRouteMissing } from './constructRoutes';
import { getEngineVersion } from './engineVersion';
import { evaluateLaw } from './evaluateRoute';

const model: Model = { id: 'm', networks: [], dataSets: [] };
const good = (members: object) => () => ({ status: 'success', ...members });

// The text kept with the token is not that of `model`. askHeld still finds the token through the
// model, but a lookup by document text misses it, which the counterfactual test relies on.
beforeEach(() => rememberModelToken('', '{}', 'token', 'm'));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  forgetModelToken();
});

test('what reads a calculation sends its token, and never the model in its place', async () => {
  const requests = answeringEngine({
    'tools/dependency': good({ results: { cells: [] } }),
    'tools/fitcheck': good({ fit: { verdict: {} } }),
  });
  expect(await runDependency(model, { estimate: true })).toEqual({ cells: [] });
  await runFitCheck(model, { construct: 'normal' });
  expect(requests.map(({ params }) => params)).toEqual([
    { modelToken: 'token', config: { estimate: true } },
    { modelToken: 'token', construct: 'normal' },
  ]);
  // With no token askHeld throws before it posts anything, so the count of requests stays at two.
  forgetModelToken();
  await expect(runSensitivity(model, { engine: 'tpx' })).rejects.toThrow('has not been calculated');
  expect(requests).toHaveLength(2);
});

test('a calculation that the engine has dropped is forgotten', async () => {
  answeringEngine({ 'tools/dependency': () => ({ status: 'failure', reason: 'model_not_cached' }) });
  await expect(runDependency(model, {})).rejects.toThrow('no longer loaded');
  // Forgetting comes before the throw in askHeld, so the next attempt reports an uncalculated case
  // instead of sending the dead token again.
  expect(heldToken()).toBeNull();
});

// The stub's failures come with HTTP status 200, so it is the status inside the answer that
// decides. Messages are joined by a line break; without any, the fallback gets the HTTP status in
// brackets.
test.each([
  ['with its own words', { status: 'failure', messages: ['One.', 'Two.'] }, 'One.\nTwo.'],
  ['without words', { status: 'failure' }, 'Dependency matrix failed (200)'],
  ['as it was cancelled', { status: 'failure', reason: 'cancelled' }, 'Dependency matrix cancelled'],
])('the engine fails %s', async (_, answer, message) => {
  answeringEngine({ 'tools/dependency': () => answer });
  await expect(runDependency(model, {})).rejects.toThrow(message);
});

test('an engine without a route says so in the words of the feature', async () => {
  // An empty table leaves every route missing. Some functions then throw in their own words and
  // others give null, so callers of each must expect its own form.
  const requests = answeringEngine({});
  await expect(runAcross({}, { modelId: 'm' })).rejects.toThrow('older than this analysis');
  await expect(causalPolicy(model, {})).rejects.toMatchObject({ unavailable: true });
  expect(await causalGenerate(model, {})).toBeNull();
  expect(await getEngineVersion()).toBeNull();
  expect(await fetchNodeValueSamples('x', 'n', 'c', { model })).toBeNull();
  await expect(classicalFit('normal', {})).rejects.toSatisfy(isClassicalRouteMissing);

  // Only Date is faked, so promises and real timers still run. A missing route is remembered for a
  // while: two calls make one request, and after 60,000 ms the next call asks again.
  vi.useFakeTimers({ toFake: ['Date'] });
  const before = requests.length;
  const evaluate = () => evaluateLaw({ expression: 'Normal(0, 1)' }, { cdf: [0] });
  for (let i = 0; i < 2; i++) await expect(evaluate()).rejects.toThrow('Needs the current engine');
  expect(requests).toHaveLength(before + 1);
  vi.advanceTimersByTime(60_000);
  await expect(evaluate()).rejects.toThrow();
  expect(requests).toHaveLength(before + 2);
});

test('where there is no joint law, figures are read from samples when the engine offers it', async () => {
  const row = (child: string, members: object) => ({ network: 'n', parent: 'a', child, ...members });
  const missing = { noExactJoint: true, offer: 'sampled', message: 'why' };
  // The handlers answer by `config.sample`: the first ask gets the exact figures and the offer,
  // the second the sampled ones.
  const sampled = ({ config }: { config: { sample?: boolean } }) => config.sample;
  answeringEngine({
    'tools/arcstrength': (params: never) => ({
      status: 'success',
      results: {
        arcs: sampled(params)
          ? [row('b', { normalisedMi: 0.9 }), row('c', { normalisedMi: 0.5 })]
          : [row('b', { normalisedMi: 0.1 }), row('c', missing)],
      },
    }),
    'tools/hypothesis': (params: never) => ({
      status: 'success',
      results: sampled(params) ? { p: 1 } : { ...missing, noExactJointMessage: 'why' },
    }),
  });
  // Only the row without a joint law is filled from samples. Row b keeps its exact 0.1 although
  // the sampled answer says 0.9, while c takes 0.5 and the message of the refusal.
  expect(await arcStrengths(model)).toEqual([
    row('b', { normalisedMi: 0.1 }),
    row('c', { normalisedMi: 0.5, noExactJoint: false, noJointSampled: true, message: 'why' }),
  ]);
  expect(await runHypothesisFilled(model, {})).toEqual({
    p: 1,
    noExactJoint: false,
    sampledNoExactJoint: true,
    noExactJointMessage: 'why',
  });
});

test('a counterfactual names the model only by the token of just this document, and sends it when that is dropped', async () => {
  // A request with a token is refused as not cached, and one with the whole model succeeds, so
  // both ways through askWithDocument can be told apart.
  const requests = answeringEngine({
    'causal/counterfactual': ({ modelToken }: { modelToken?: string }) =>
      modelToken
        ? { status: 'failure', reason: 'model_not_cached' }
        : { status: 'success', results: { pn: 1 } },
  });
  const ask = () => causalCounterfactual(model, { dataSet: 'c' }, { calcId: 'run' });
  expect(await ask()).toEqual({ pn: 1 });
  const { model: sent } = requests[0].params as { model: object };
  expect(requests).toMatchObject([
    { params: { model: { id: 'm' }, config: { dataSet: 'c', calcId: 'run' } } },
  ]);
  // Now the token belongs to exactly the text that was sent. The second ask tries it, is refused,
  // and sends the whole model: requests two and three.
  rememberModelToken('', JSON.stringify(sent), 'token', 'm');
  expect(await ask()).toEqual({ pn: 1 });
  expect(requests.slice(1)).toMatchObject([{ params: { modelToken: 'token' } }, { params: { model: sent } }]);
});

test('built Boolean nodes have their states', async () => {
  // The node arrives without states, which the builder must add in this order.
  const nodes = [{ id: 'x', name: 'X', configuration: { type: 'Boolean' } }];
  answeringEngine({ 'constructs/build': good({ subgraph: { nodes, links: [] } }) });
  const { nodes: built } = await buildConstructSubgraph({ construct: 'normal', spec: {} });
  expect(built[0].configuration.states).toEqual(['False', 'True']);
});
