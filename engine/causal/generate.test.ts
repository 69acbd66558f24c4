/*
 * Checks generated networks by calculating them and comparing the results with values worked out
 * by hand or with the direct counterfactual route. A single model holds small networks of Boolean
 * tables and of linear normal nodes, plus one with a Gamma node. The helper `calculated` asks the
 * engine to generate a network, feeds the returned observations and interventions into a
 * calculation, and hands back a lookup of results by node. One engine serves all tests, so it must
 * be started before them and stopped after the last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { renamed } from './renamed';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

// The letter “a” inside “ab” and “max” must survive, so a plain text replacement would fail here.
test('names are replaced as a whole', () => {
  const names = new Map([['a', 'a_2']]);
  expect(renamed('Normal(a + ab * max(a, 2), 1)', names)).toBe('Normal(a_2 + ab * max(a_2, 2), 1)');
});

/**
 * Takes the probability of True for each column of the table and fills the False row with the
 * rest: 0.2, 0.7 gives the rows 0.8, 0.3 and 0.2, 0.7.
 */
const truth = (id: string, ...yes: number[]): Node => ({
  id,
  name: id,
  configuration: {
    type: 'Boolean',
    states: ['False', 'True'],
    table: { type: 'Manual', probabilities: [yes.map((p) => 1 - p), yes] },
  },
});
const numeric = (id: string, expression: string): Node => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    states: [],
    table: { type: 'Expression', expressions: [expression] },
  },
});
/**
 * Links are written as pairs of letters, parent first: “zx zy” makes z a parent of x and of y. An
 * empty text yields a pair without a child, which is dropped, so the network has no links.
 */
const network = (id: string, nodes: Node[], links: string) => ({
  id,
  name: id,
  kind: 'causal' as const,
  nodes,
  links: links.split(' ').flatMap(([parent, child]) => (child ? [{ parent, child }] : [])),
});
/**
 * Node ids repeat across these networks, so a reference is clear only together with its network.
 * In “upper” and “lower” the linked nodes have different ids, b and a.
 */
const model: Model = {
  id: 'generate',
  networks: [
    network('truths', [truth('z', 0.4), truth('x', 0.2, 0.7), truth('y', 0.1, 0.5, 0.3, 0.9)], 'zx zy xy'),
    network(
      'numbers',
      [numeric('a', 'Normal(0, 1)'), numeric('b', 'Normal(2 * a, 1)'), numeric('c', 'Normal(a + 3 * b, 4)')],
      'ab ac bc',
    ),
    network(
      'counts',
      [numeric('a', 'Normal(0, 1)'), numeric('g', 'Gamma(2, exp(a))'), numeric('h', 'Normal(a, 1)')],
      'ag ah',
    ),
    network('upper', [numeric('a', 'Normal(0, 1)'), numeric('b', 'Normal(2 * a, 1)')], 'ab'),
    network('lower', [numeric('a', 'Normal(0, 1)'), numeric('b', 'Normal(5 * a, 1)')], 'ab'),
    network('beside', [numeric('a', 'Normal(0, 1)')], ''),
  ],
  links: [
    { sourceNetwork: 'upper', sourceNode: 'b', targetNetwork: 'lower', targetNode: 'a' },
    { sourceNetwork: 'upper', sourceNode: 'b', targetNetwork: 'beside', targetNode: 'a' },
  ],
  dataSets: [],
  settings: { particle: { count: 20_000 } },
};

interface Setting {
  node: string;
  network?: string;
  state?: string;
  value?: number;
}

/** Generates a network and calculates it as its analysis would. */
async function calculated(part: string, config: object) {
  const { generate } = await engine.ask('causal/generate', { model, config });
  const { network: made, observations, interventions, read, split } = generate[part];
  const given = observations.map(({ state, value, ...reference }: Setting) => ({
    ...reference,
    entries: [{ value: state ?? value, weight: 1 }],
  }));
  // The generated network brings interventions of its own in derivedFrom.do, which have to be set
  // beside those returned with it.
  const data = {
    id: 'Case',
    observations: given,
    interventions: [...interventions, ...made.derivedFrom.do],
    results: [],
  };
  // A question across networks comes back split, with its own links; otherwise the generated
  // network stands alone.
  const { dataSets, message } = await engine.ask('calculate/stream', {
    model: { ...model, networks: split?.networks ?? [made], links: split?.links },
    dataSets: [data],
    particle: true,
  });
  if (message) throw new Error(message);
  const [{ results, diagnostics }] = dataSets;
  // Matching the network as well matters when the result is split, since ids may repeat between
  // the parts.
  const resultOf = (id: string) =>
    results.find(({ node, network }: Setting) => node === id && network === made.id);
  return { read, resultOf, contrasts: diagnostics[made.id].contrasts, made, split };
}

test('a network of two worlds says what the question says', async () => {
  const factual = {
    observations: [
      { node: 'a', value: 1 },
      { node: 'b', value: 3 },
      { node: 'c', value: 8 },
    ],
  };
  const numbers = {
    network: 'numbers',
    outcome: { node: 'c' },
    interventions: [{ node: 'a', value: 2 }],
    factual,
  };
  // The observed values fix the noise: b = 2 * 1 + 1 and c = 1 + 3 * 3 - 2. With a at 2 the same
  // noise gives b = 5 and c = 2 + 15 - 2 = 15, which is 7 more than the observed 8.
  const { read, resultOf, made } = await calculated('counterfactual', numbers);
  expect(resultOf(read.counterfactualOutcome).summaryStatistics.mean).toBeCloseTo(15, 6);
  expect(resultOf(read.effect).summaryStatistics.mean).toBeCloseTo(7, 6);
  expect(made.derivedFrom.worlds).toMatchObject({
    a: 'factual',
    [read.counterfactualOutcome]: 'counterfactual',
  });

  const config = {
    network: 'truths',
    outcome: { node: 'y' },
    interventions: [{ node: 'x', state: 'True' }],
    factual: {
      observations: [
        { node: 'x', state: 'False' },
        { node: 'y', state: 'False' },
      ],
    },
  };
  const twin = await calculated('counterfactual', config);
  const { results } = await engine.ask('causal/counterfactual', { model, config });
  // Position 1 is True, as the states are listed False first.
  const share = twin.resultOf(twin.read.counterfactualOutcome).resultValues[1].value;
  expect(share).toBeCloseTo(results.counterfactualOutcome.resultValues[1].value, 9);
});

test('a network of policies is calculated with their contrasts', async () => {
  const { contrasts } = await calculated('effects', {
    kind: 'effects',
    network: 'numbers',
    outcome: { node: 'c' },
    referenceIndex: 1,
    policies: [1, 0, 3].map((value) => ({ interventions: [{ node: 'b', value }] })),
  });
  // Policy 1 is the reference, so it has no contrast with itself, and the others keep their
  // original positions.
  expect(contrasts.map(({ policyIndex }: { policyIndex: number }) => policyIndex)).toEqual([0, 2]);
  // Entry 1 belongs to policy 2, which sets b to 3 against 0 in the reference; c changes by 3 * 3
  // = 9.
  expect(contrasts[1].contrasts[0]).toMatchObject({ name: 'ace', value: expect.closeTo(9, 6) });
});

test('a question that spans networks becomes one for each, which share their noise', async () => {
  const { read, resultOf, split, made } = await calculated('counterfactual', {
    network: 'lower',
    outcome: { node: 'b' },
    interventions: [{ node: 'a', network: 'upper', value: 3 }],
    factual: {
      observations: [
        { node: 'a', network: 'upper', value: 1 },
        { node: 'b', network: 'lower', value: 11 },
      ],
    },
  });
  // “beside” also hangs on “upper”, but the outcome does not depend on it, so it is left out.
  expect(split.networks.map(({ id }: { id: string }) => id)).toEqual(['lower', 'upper']);
  expect(made.derivedFrom.homeOf.a).toEqual({ network: 'upper', node: 'b' });
  // What was seen tells of the noise between; the effect is the same whatever it was.
  expect(resultOf(read.effect).summaryStatistics).toMatchObject({
    mean: expect.closeTo(20, 6),
    variance: expect.closeTo(0, 6),
  });
  // Raising a in “upper” from 1 to 3 moves its b by 4, and the outcome in “lower” by 5 * 4 = 20,
  // from 11 to 31.
  expect(resultOf(read.counterfactualOutcome).summaryStatistics.mean).toBeCloseTo(31, 6);
});

test('what has no closed form is left to the other routes', async () => {
  const config = { network: 'counts', outcome: { node: 'g' }, interventions: [{ node: 'a', value: 2 }] };
  expect(await engine.ask('causal/generate', { model, config })).toMatchObject({
    service: 'engine',
    status: 'ok',
  });
  // Another outcome has nothing to do with it.
  const { read, made } = await calculated('counterfactual', { ...config, outcome: { node: 'h' } });
  // h depends on a alone, so the Gamma node need not be copied into the other world and the
  // network can be written.
  expect(read.counterfactualOutcome).toBe('h_counterfactual');
  expect(made.derivedFrom.worlds).toMatchObject({ g: 'factual', h: 'factual' });
  expect(made.nodes.map(({ id }: Node) => id)).not.toContain('g_counterfactual');
});
