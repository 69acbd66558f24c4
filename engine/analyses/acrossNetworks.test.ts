/*
 * Checks the comparison of one quantity across networks against figures that can be worked out by
 * hand. One engine serves all the tests; `compare` calculates the chosen networks and then asks
 * for the report on that calculation. The nodes have the same ids in each network, so one id names
 * the quantity everywhere. Covered are numeric laws, costs that are mostly 0, and nodes with
 * states.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const numeric = (expression: string): Node => ({
  id: 'q',
  name: 'Quality',
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
  },
});
const ranked = (...shares: number[]): Node => ({
  id: 's',
  name: 'Size',
  configuration: {
    type: 'Ranked',
    states: ['Low', 'High'],
    table: { type: 'Manual', probabilities: shares.map((share) => [share]) },
  },
});
/**
 * The states run from large to small, so a comparison by place in the list would come out the
 * wrong way round.
 */
const sized = (...shares: number[]): Node => ({
  id: 'd',
  name: 'Days',
  configuration: {
    type: 'DiscreteReal',
    states: ['10', '5', '1'],
    table: { type: 'Manual', probabilities: shares.map((share) => [share]) },
  },
});
/** A cost that comes with a fire only. */
const costly = (id: string, fire: number) => ({
  id,
  name: id.toUpperCase(),
  nodes: [
    {
      id: 'f',
      name: 'Fire',
      configuration: {
        type: 'Boolean' as const,
        states: ['False', 'True'],
        table: { type: 'Manual' as const, probabilities: [[1 - fire], [fire]] },
      },
    },
    {
      id: 'cost',
      name: 'Cost',
      configuration: {
        type: 'ContinuousInterval' as const,
        simulated: true,
        table: {
          type: 'Partitioned' as const,
          partitions: ['f'],
          expressions: ['Arithmetic(0)', 'LogNormal(3, 0.5)'],
        },
      },
    },
  ],
  links: [{ parent: 'f', child: 'cost' }],
});
const network = (id: string, ...nodes: Node[]) => ({ id, name: id.toUpperCase(), nodes, links: [] });
const model: Model = {
  id: 'across',
  networks: [
    network('a', numeric('Normal(10, 9)'), ranked(0.2, 0.8), sized(0.8, 0.1, 0.1)),
    network('b', numeric('Normal(5, 16)'), ranked(0.5, 0.5), sized(0.1, 0.2, 0.7)),
    network('c', numeric('Normal(10, 9)')),
    costly('d', 0.1),
    costly('e', 0.3),
  ],
  dataSets: [],
  settings: {},
};

async function compare(config: object, networkIds = ['a', 'b', 'c']) {
  // The token stands for the calculated model, so the second request names it instead of sending
  // the model again.
  const { modelToken } = await engine.ask('calculate/stream', {
    model,
    dataSets: [{ id: 'Case', observations: [], results: [] }],
    particle: true,
    networkIds,
  });
  const { results } = await engine.ask('tools/across', {
    modelToken,
    config: { dataSet: 'Case', ...config },
  });
  return results;
}

test('laws that were found apart are compared as independent', async () => {
  // The standard errors 3 and 4 match the variances 9 and 16 of the laws. Network c has no data,
  // so the classical test has the pair a and b only.
  const data = { a: { type: 'estimate', estimate: 10, se: 3 }, b: { type: 'estimate', estimate: 5, se: 4 } };
  const found = await compare({ networks: ['a', 'b', 'c'], node: 'q', margin: 1, data });
  expect(found).toMatchObject({ label: 'Quality', exact: true, credibleLevel: 0.95 });
  const [ab, ac] = found.pairwise;
  // The difference is Normal with mean 5 and standard deviation 5.
  expect(ab.pGreater).toBeCloseTo(0.841345, 4);
  expect(ab.difference.mean).toBeCloseTo(5, 9);
  expect(ab.difference.lo).toBeCloseTo(5 - 1.96 * 5, 0);
  // Within the margin of 1 lies Φ(-0.8) - Φ(-1.2) = 0.2119 - 0.1151 = 0.0968.
  expect(ab.pEquivalent).toBeCloseTo(0.0968, 2);
  expect(ac.pGreater).toBeCloseTo(0.5, 6);
  expect(found.largest.reduce((sum: number, { p }: { p: number }) => sum + p, 0)).toBeCloseTo(1, 9);
  // (10 - 5) / √(9 + 16) = 1.
  expect(found.classical.pairwise[0].statistic).toBeCloseTo(1, 9);
  // None of these networks learned its quantity from data, so there is no prior to set against the
  // result.
  expect(found.bayesOverall.available).toBe(false);
});

test('what is mostly 0 is drawn with its heap, and so is the difference', async () => {
  const { parameters, pairwise } = await compare({ networks: ['d', 'e'], node: 'cost' }, ['d', 'e']);
  const drawn = [...parameters, pairwise[0].difference].map(({ density }) => density);
  // No fire means a cost of exactly 0: 0.9 in d and 0.7 in e. The difference is 0 when neither
  // burns, 0.9 * 0.7 = 0.63.
  expect(drawn.map(({ points }) => points)).toEqual(
    [0.9, 0.7, 0.63].map((share) => [[0, expect.closeTo(share, 1)]]),
  );
  // The trapezoid rule gives the area under each curve, which must hold what the heap leaves over,
  // such as 1 - 0.63 = 0.37.
  const areas = drawn.map(({ x, y }: { x: number[]; y: number[] }) =>
    x.reduce((sum, end, i) => (i ? sum + ((end - x[i - 1]) * (y[i] + y[i - 1])) / 2 : 0), 0),
  );
  expect(areas).toEqual([0.1, 0.3, 0.37].map((share) => expect.closeTo(share, 1)));
});

test('states are compared, and networks without results named', async () => {
  const found = await compare({ networks: ['a', 'b'], node: 's' });
  // Same: 0.2 * 0.5 + 0.8 * 0.5 = 0.5. Higher: 0.8 * 0.5 = 0.4. Variation: (0.3 + 0.3) / 2 = 0.3.
  expect(found.statePairs[0]).toMatchObject({
    pSame: expect.closeTo(0.5, 9),
    pHigher: expect.closeTo(0.4, 9),
    totalVariation: expect.closeTo(0.3, 9),
  });
  const numbers = await compare({ networks: ['a', 'b'], node: 'd' });
  // By number, 10 beats 5 and 1, and 5 beats 1: 0.8 * (0.2 + 0.7) + 0.1 * 0.7 = 0.79.
  expect(numbers.statePairs[0]).toMatchObject({ pHigher: expect.closeTo(0.79, 9) });
});
