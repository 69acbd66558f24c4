/*
 * Runs the comparison of networks through a bundled engine, from the plan of cases over their
 * calculation to the verdict. Two tiny networks, whose results can be worked out by hand, and a
 * map of two facts are shared by the tests. The first test feeds the calculated evidence back into
 * the comparison and checks the figures against products of table entries. The others pass made-up
 * evidence, or look at the plan alone. They all need the engine that is started beforehand.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Case, Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  // One engine serves all tests, and starting it may take up to a minute before the hook fails.
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * Each row of `probabilities` belongs to a state of the node and each column to a state of its
 * parent, so every column adds up to 1. A node without parents has a single column.
 */
const labelled = (id: string, states: string[], probabilities: number[][]): Node => ({
  id,
  name: id,
  configuration: { type: 'Labelled', states, table: { type: 'Manual', probabilities } },
});
/** Guilt and a clue; the second network words the clue its own way and knows nothing of the colour. */
const first = {
  id: 'first',
  name: 'First',
  nodes: [
    labelled('guilt', ['no', 'yes'], [[0.5], [0.5]]),
    labelled(
      'clue',
      ['absent', 'found'],
      [
        [0.9, 0.2],
        [0.1, 0.8],
      ],
    ),
    labelled('colour', ['red', 'blue', 'green', 'black'], [[0.4], [0.2], [0.2], [0.2]]),
  ],
  links: [{ parent: 'guilt', child: 'clue' }],
};
/**
 * The chance of trace “1” is 0.9 × 0.1 + 0.1 × 0.5 = 0.14 here, against 0.5 × 0.2 + 0.5 × 0.8...
 * that is 0.1 × 0.5 + 0.8 × 0.5 = 0.45 for the clue in the first network.
 */
const second = {
  id: 'second',
  name: 'Second',
  nodes: [
    labelled('guilt', ['No', 'Yes'], [[0.9], [0.1]]),
    labelled(
      'trace',
      ['0', '1'],
      [
        [0.9, 0.5],
        [0.1, 0.5],
      ],
    ),
  ],
  links: [{ parent: 'guilt', child: 'trace' }],
};
const model: Model = { id: 'facts', networks: [first, second], dataSets: [], settings: {} };
/**
 * Only the second network has a prior. The first counts 1 beside its 3, which makes the shares
 * 0.25 and 0.75. The second fact is held by the first network alone.
 */
const map = {
  networks: [
    { id: 'first', label: 'First', assertion: { node: 'guilt', state: 'yes' } },
    { id: 'second', label: 'Second', prior: 3 },
  ],
  facts: [
    {
      id: 'f1',
      label: 'clue',
      kind: 'state',
      states: 2,
      in: { first: { node: 'clue', state: 'found' }, second: { node: 'trace', state: '1' } },
    },
    { id: 'f2', label: 'colour', kind: 'state', states: 4, in: { first: { node: 'colour', state: 'red' } } },
  ],
  chain: true,
};

test('networks are weighed by how well they explain the same facts', async () => {
  const { plan } = await engine.ask('compare/plan', map);
  const evidence: Record<string, unknown> = {};
  // Each planned case is calculated in its own network only, and its evidence is kept under the id
  // of the case, by which the comparison looks it up.
  for (const { network, ...data } of plan.dataSets) {
    const { dataSets } = await engine.ask('calculate/stream', {
      model,
      dataSets: [{ ...data, results: [] }],
      networkIds: [network],
      flags: ['CALCULATE_LOGPE'],
    });
    evidence[data.id] = dataSets[0].diagnostics[network].evidence;
  }
  // The answers for guilt once the clue is found: 0.5 × 0.8 / 0.45 = 8/9 in the first network and
  // 0.1 × 0.5 / 0.14 = 5/14 in the second.
  const queries = {
    first: { labels: ['no', 'yes'], probabilities: [1 / 9, 8 / 9] },
    second: { labels: ['No', 'Yes'], probabilities: [9 / 14, 5 / 14] },
  };
  const { compare } = await engine.ask('compare/evidence', { map, evidence, queries });
  const [one, two] = compare.candidates;
  // The second network doesn't hold the colour, so it is charged one in four states for it: 0.14 /
  // 4 = 0.035 against 0.18.
  const [p1, p2] = [0.45 * 0.4, 0.14 / 4];
  expect(Math.exp(one.logPlausibility)).toBeCloseTo(p1, 9);
  expect(Math.exp(two.logPlausibility)).toBeCloseTo(p2, 9);
  expect(one.posterior).toBeCloseTo(p1 / (p1 + 3 * p2), 9);
  expect(two).toMatchObject({ best: false, strengthAgainst: 'positive', prior: 0.75 });
  // The chain splits 0.18 into 0.45 for the clue and 0.4 for the colour after it.
  expect(one.chain.map(({ log }: { log: number }) => Math.exp(log))).toEqual([
    expect.closeTo(0.45, 9),
    expect.closeTo(0.4, 9),
  ]);
  expect(two.chain[1]).toMatchObject({ fact: 'f2', ignored: true });
  // With guilt granted the facts have the probability 0.8 × 0.4 = 0.32, as the colour doesn't
  // depend on guilt.
  expect(one.granted.priorConclusion).toBeCloseTo(0.5, 9);
  expect(one.granted.posteriorConclusion).toBeCloseTo(8 / 9, 9);
  expect(Math.exp(one.granted.logPlausibility)).toBeCloseTo(0.8 * 0.4, 9);
  expect(compare.average.probabilities[1]).toBeCloseTo((one.posterior * 8) / 9 + (two.posterior * 5) / 14, 9);
  expect(compare.summary[0]).toBe(
    `**“First” explains the 2 observations best**, with a probability of **63%**.`,
  );
  // A prior of 300 outweighs the evidence: 0.18 / (0.18 + 300 × 0.035) is about 2%, though the
  // first network still explains the facts best.
  const [network, other] = map.networks;
  const believed = { ...map, networks: [network, { ...other, prior: 300 }] };
  const { compare: changed } = await engine.ask('compare/evidence', { map: believed, evidence, queries });
  expect(changed.summary[0]).toMatch(
    /^\*\*“First” explains .* best\*\*, but .* “Second” is more probable: \*\*98%\*\* against 2%\.$/,
  );
  expect(compare).toMatchObject({
    best: 'first',
    userPriors: true,
    logGuess: expect.closeTo(-Math.log(8), 9),
  });
});

test('the unit of a number does not matter, and a range without error is exact', async () => {
  const [fact] = map.facts;
  // Log evidence of -9 is far below guessing between two states, which is about -0.69. This brings
  // a warning for a state, but not for a number.
  const evidence = { 'mc:first:full': { log: -9, se: 0 }, 'mc:second:full': { log: -10, se: 0.1 } };
  const ask = async (kind: string) =>
    (await engine.ask('compare/evidence', { map: { ...map, facts: [{ ...fact, kind }] }, evidence })).compare;
  const number = await ask('value');
  expect(number.warnings).toEqual([]);
  expect(number.summary[0]).toContain('do not tell “First” and “Second” apart');
  expect(number.logGuess).toBeUndefined();
  expect(number.candidates.map(({ exact }: { exact: boolean }) => exact)).toEqual([true, false]);
  expect((await ask('state')).warnings).toHaveLength(1);
});

test('what is a range in one network can be a state in another', async () => {
  const fact = {
    ...{ id: 'f1', label: 'Tall', kind: 'range', min: 2 },
    in: { first: { node: 'height' }, second: { node: 'tall', state: 'Yes' } },
  };
  const { plan } = await engine.ask('compare/plan', { ...map, facts: [fact] });
  // The assertion of the first network adds cases for its conclusion, which are left out here.
  const whole: Case[] = plan.dataSets.filter(({ id }: Case) => id.endsWith(':full'));
  const findings = whole.flatMap(({ observations }) => observations);
  expect(findings.map(({ entries: [{ value, censoring }] }) => censoring ?? value)).toEqual([
    { min: 2 },
    'Yes',
  ]);
});

test('what leaves nothing to compare is said', async () => {
  const { plan } = await engine.ask('compare/plan', { ...map, networks: map.networks.slice(1) });
  expect(plan.error).toContain('at least two networks');
  // With every network at a probability of zero there is no best one to measure the others
  // against.
  const impossible = { 'mc:first:full': { impossible: true }, 'mc:second:full': { impossible: true } };
  const { compare } = await engine.ask('compare/evidence', { map, evidence: impossible });
  expect(compare.error).toContain('impossible');
});
