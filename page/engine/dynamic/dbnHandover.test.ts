import { afterEach, expect, test, vi } from 'vitest';
import type { Case, Model, NetworkLink, Node } from '../../../common/document/documentTypes';
import { answeringEngine } from '../client/testing/realEngine';
import {
  dbnMarginalsHandover,
  downstreamAnswersToResults,
  endLawOutputs,
  outputsByStep,
} from './dbnHandover';
import { dbnStandInsFor } from './dbnStandIns';
import { registerDistinctDraws, widenErrorsByDistinctDraws } from './distinctDraws';

afterEach(() => {
  vi.unstubAllGlobals();
});

const nodes = (...ids: string[]): Node[] =>
  ids.map((id) => ({ id, name: id.toUpperCase(), configuration: { type: 'ContinuousInterval' } }));
/**
 * Ends are written as "network.node", so 'steps.x' splits into network 'steps' and node 'x';
 * `members` adds or overrides fields such as the step or type.
 */
const link = (source: string, target: string, members: Partial<NetworkLink> = {}): NetworkLink => {
  const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = [source, target].map((each) =>
    each.split('.'),
  );
  return { sourceNetwork, sourceNode, targetNetwork, targetNode, ...members };
};
const finding = (place: string, value: number) => {
  const [network, node] = place.split('.');
  return { network, node, entries: [{ value }] };
};
const caseOf = (id: string, ...observations: Case['observations']): Case => ({
  id,
  observations,
  results: [],
});

/** "steps" feeds "after", which feeds "far". */
const model = (...dataSets: Case[]): Model => ({
  networks: [
    { id: 'steps', name: 'Steps', kind: 'dynamic', nodes: nodes('x', 'y'), links: [] },
    { id: 'after', name: 'After', nodes: nodes('a', 'b'), links: [{ parent: 'a', child: 'b' }] },
    { id: 'far', name: 'Far', nodes: nodes('c', 'd'), links: [] },
  ],
  links: [
    link('steps.x', 'after.a'),
    link('steps.y', 'after.b', { step: 2, type: 'Mean' }),
    link('after.b', 'far.c'),
  ],
  dataSets,
});

test('findings on the networks that it feeds belong to the run of a dynamic network', () => {
  const own = finding('steps.x', 1);
  const fed = finding('after.b', 1);
  const given = model(caseOf('1', own), caseOf('2', own, fed));
  // A finding on the dynamic network itself is not handed over, so a case with nothing else gives
  // undefined.
  expect(dbnMarginalsHandover(given, 'steps', given.dataSets[0])).toBeUndefined();
  // "after" is fed by two links, but the one from y has type 'Mean' and stays out of the handover.
  // "far" is fed by "after" rather than by "steps", so it is left out too.
  expect(dbnMarginalsHandover(given, 'steps', given.dataSets[1])).toMatchObject({
    dbnId: 'steps',
    networks: [{ id: 'after' }],
    links: [link('steps.x', 'after.a')],
    observations: [fed],
  });
  // The link from y names step 2, so y counts as read at a step and x alone as read at the end.
  expect(endLawOutputs(given, 'steps')).toEqual(['x']);
  expect(outputsByStep(given, 'steps')).toEqual([{ nodes: ['y'], step: 2 }]);
});

test('a network is taken from the answer only when every node was answered', () => {
  const { results, declined } = downstreamAnswersToResults(model(), {
    nodes: {
      after: { a: { value: 3 }, b: { mean: 1, var: 4, kind: 'exact' } },
      far: { c: { value: 1 }, d: { declined: 'too wide' } },
      gone: {},
    },
  });
  expect(results.get('after')).toEqual([
    {
      network: 'after',
      node: 'a',
      resultValues: [{ label: '3', value: 1 }],
      summaryStatistics: { mean: 3, standardDeviation: 0, variance: 0 },
    },
    {
      network: 'after',
      node: 'b',
      resultValues: [],
      summaryStatistics: { mean: 1, standardDeviation: 2, variance: 4, exact: true },
    },
  ]);
  // One declined node costs "far" its good answer for c as well. "gone" is no network of the model
  // and is passed over without a message.
  expect([results.size, declined]).toEqual([1, ['Far: D - too wide']]);
  expect(downstreamAnswersToResults(model(), { nodes: { far: {} } }).declined).toEqual([
    'Far: C was not answered',
  ]);
});

test('few different draws make every node below them less certain', () => {
  const summaryStatistics = { standardDeviation: 2, particleSamplingError: 0.1 };
  const results = ['after.a', 'after.b', 'far.c', 'far.d'].map((place) => {
    const [network, node] = place.split('.');
    return { network, node, resultValues: [], summaryStatistics };
  });
  const given = model({ ...caseOf('1'), results });
  // A hundred draws that cycle through `distinct` values: with 4 they run 0, 1, 2, 3, 0 and so on.
  const prior = (node: string, distinct: number) => ({
    network: 'after',
    nodes: [node],
    values: Array.from({ length: 100 }, (_, i) => [i % distinct]),
  });
  const awaiting = { dbns: [], blocked: [] };
  const standIns = { model: given, notes: [], awaiting, particlePriors: [prior('a', 16), prior('b', 4)] };
  registerDistinctDraws(['1'], standIns);
  const widened = widenErrorsByDistinctDraws(given).dataSets[0].results;
  // With a standard deviation of 2, 16 distinct draws give 2 / sqrt(16) = 0.5 and 4 give 2 /
  // sqrt(4) = 1. far.c reads after.b and so takes its 1, while far.d reads nothing and keeps 0.1.
  expect(widened.map((each) => each.summaryStatistics!.particleSamplingError)).toEqual([0.5, 1, 1, 0.1]);
  // Registering a calculation without priors clears the case, after which the very same model
  // object comes back.
  registerDistinctDraws(['1'], { ...standIns, particlePriors: [] });
  expect(widenErrorsByDistinctDraws(given)).toBe(given);
});

test('stand-ins are asked for once, and again after a failure', async () => {
  const given = model();
  const options = { prepare: (each: Model) => each };
  answeringEngine({});
  // The failed request must leave the cache, or the calls below would get this rejection again.
  await expect(dbnStandInsFor(given, options)).rejects.toThrow('no DBN stand-ins route');
  const requests = answeringEngine({
    'dbn/standins': () => ({ status: 'success', results: { model: given } }),
  });
  // Both calls start before an answer is there and share one pending request; the third call gets
  // the settled one.
  await Promise.all([dbnStandInsFor(given, options), dbnStandInsFor(given, options)]);
  expect(await dbnStandInsFor(given, options)).toMatchObject({ notes: [], particlePriors: [] });
  expect(requests).toHaveLength(1);
  // Without "steps" no link leaves a dynamic network, so even this new model object is served
  // without the engine.
  await dbnStandInsFor({ ...given, networks: given.networks.slice(1) }, options);
  expect(requests).toHaveLength(1);
});
