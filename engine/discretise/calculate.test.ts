/*
 * Solves small models end to end and checks the answers against closed-form values, the shape of
 * the results and the errors raised. Most cases hand a handful of formulas to one solver helper
 * and read the statistics by node name; a builder makes models with a chosen number of uniform
 * inputs. The last group measures the tables of a tree instead of solving it.
 */
import { describe, expect, it } from 'vitest';
import type { Model } from '../../common/document/documentTypes';
import { type SmallModel, smallDocument } from '../particles/smallModels';
import { CancelledError, neverStop } from '../work/stop';
import { discretisedModel, treeSizes } from './inspect';
import { KNOWN_ANSWERS, solveKnown } from './knownAnswers';

// Each row holds the convergence, then the relative error allowed for the mean and for the
// deviation, so a tighter setting must also give tighter answers.
describe.each([
  [0.01, 0.01, 0.02],
  [0.001, 0.002, 0.005],
])('at a convergence of %d', (convergence, ofMean, ofDeviation) => {
  it.each(KNOWN_ANSWERS)('$name', async ({ truth, ...known }) => {
    const { results } = await solveKnown(known, { convergence });
    for (const [node, [mean, deviation]] of Object.entries(truth)) {
      const found = results.get(node)!.summaryStatistics!;
      // Measured against the larger of mean and deviation, so a true mean of 0 still has room:
      // with deviation 1 and 0.01 the bound is 0.01. The 1e-9 keeps the bound above 0 for a
      // constant 0.
      expect(Math.abs(found.mean! - mean), `mean of ${node}`).toBeLessThan(
        ofMean * Math.max(Math.abs(mean), deviation) + 1e-9,
      );
      expect(Math.abs(found.standardDeviation! - deviation), `deviation of ${node}`).toBeLessThan(
        ofDeviation * deviation + 1e-9,
      );
    }
  });
});

it('tells results as ranges that ascend and sum to 1, without the fields of the other engine', async () => {
  const { results } = await solveKnown({
    nodes: { a: 'Normal(0, 1)', b: 'Arithmetic(max(a, 0))' },
    links: 'a b',
  });
  const { resultValues, summaryStatistics } = results.get('b')!;
  expect(resultValues[0]).toEqual({ label: '0', value: expect.closeTo(0.5, 2) });
  // A single value gives one number and a range gives two. Neighbours may share an end, so equal
  // numbers pass, but overlapping ranges would break the order.
  const ends = resultValues.flatMap(({ label }) => label.split(' - ').map(Number));
  expect(ends).toEqual([...ends].sort((x, y) => x - y));
  expect(resultValues.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(1, 9);
  expect(summaryStatistics!.entropyError).toBeLessThan(0.02);
  for (const field of ['percentiles', 'percentileSamplingErrors', 'particleSamplingError', 'exact']) {
    expect(summaryStatistics).not.toHaveProperty(field);
  }
});

it('keeps the value that costs have when nothing happens', async () => {
  // One row per state: No has 0.9 and Yes 0.1, whatever else happens.
  const happens = { type: 'Boolean' as const, states: ['No', 'Yes'], grid: [[0.9], [0.1]] };
  const { results } = await solveKnown({
    nodes: {
      fire: happens,
      flood: happens,
      burnt: { each: ['Arithmetic(0)', 'LogNormal(7, 0.25)'] },
      wet: { each: ['Arithmetic(0)', 'Triangle(200, 5000, 1500)'] },
      cost: 'Arithmetic(burnt + wet)',
    },
    links: 'fire burnt, flood wet, burnt cost, wet cost',
  });
  const { resultValues } = results.get('cost')!;
  // Both costs are 0 with 0.9 · 0.9 = 0.81. Nine digits leave no room for spreading that share
  // over a bin beside 0.
  expect(resultValues[0]).toEqual({ label: '0', value: expect.closeTo(0.81, 9) });
});

it('comes to an end where bins without a share look possible once they are joined', async () => {
  const { results } = await solveKnown(
    {
      nodes: {
        x: 'Normal(2, 4)',
        y: 'Arithmetic(if(x > 2, x, 0))',
        z: 'Arithmetic(x - y / 2 + 1)',
      },
      links: 'x y, x z, y z',
      findings: { z: '0 - 1' },
    },
    { convergence: 0.002 },
  );
  // The finding is the range from 0 to 1. Above 2, z is x / 2 + 1 and so more than 2, which rules
  // that branch out; otherwise z is x + 1, so x lies between −1 and 0. A normal with mean 2 and
  // variance 4 cut to that range has its mean at about −0.4487.
  expect(results.get('x')!.summaryStatistics!.mean).toBeCloseTo(-0.4487, 3);
});

it('reads the parent that chooses among formulas inside of them as well', async () => {
  const { results } = await solveKnown({
    nodes: {
      s: { type: 'Boolean', states: ['No', 'Yes'], grid: [[0.5], [0.5]] },
      x: 'Exponential(1)',
      y: { each: ['Arithmetic(if(s == "No", x, 9))', 'Arithmetic(x * Indicator(s, "True") + 1)'] },
    },
    links: 's y, x y',
  });
  // With No the formula gives x, mean 1; with Yes it gives x + 1, mean 2, provided "True" matches
  // the second state. Half of each is 1.5.
  expect(results.get('y')!.summaryStatistics!.mean).toBeCloseTo(1.5, 1);
});

it('tells no moment that a law does not have, unless a formula cuts its tail', async () => {
  const nodes = { a: 'Cauchy(0, 1)', b: 'Arithmetic(2 * a + 1)', c: 'Arithmetic(min(max(a, -1), 1))' };
  const { results } = await solveKnown({ nodes, links: 'a b, a c' });
  const statistics = (node: string) => results.get(node)!.summaryStatistics!;
  for (const node of ['a', 'b']) {
    expect(statistics(node)).toMatchObject({
      mean: null,
      standardDeviation: null,
      momentsReason: 'no finite mean',
    });
  }
  // The median exists without a mean: that of a is 0, so 2 · 0 + 1 = 1.
  expect(statistics('b').median).toBeCloseTo(1, 1);
  expect(statistics('c').mean).toBeCloseTo(0, 2);
});

it('stops after the iterations set, and says how far it came', async () => {
  const nodes = { a: 'Normal(0, 1)' };
  // Both runs ask for the same convergence, so only the limit on iterations can make them differ.
  const once = (await solveKnown({ nodes }, { convergence: 1e-4, iterations: 1 })).results.get('a')!;
  const often = (await solveKnown({ nodes }, { convergence: 1e-4 })).results.get('a')!;
  expect(once.summaryStatistics!.entropyError).toBeGreaterThan(0.01);
  expect(often.summaryStatistics!.entropyError).toBeLessThan(1e-4);
});

/**
 * Puts the names of the inputs, x0 onwards, where the first … stands; an expression without one is
 * used as written.
 */
const uncertain = (count: number, expression: string): SmallModel => {
  const ids = Array.from({ length: count }, (_, i) => `x${i}`);
  return {
    nodes: {
      ...Object.fromEntries(ids.map((id) => [id, 'Uniform(0.3, 0.9)'])),
      y: expression.replace('…', ids.join(', ')),
    },
    links: ids.map((id) => `${id} y`).join(','),
  };
};
/**
 * IRR has no spelling as operations on pairs, so cutting finds no smaller part that reads several
 * inputs, and one table would need all seven.
 */
const ROOT_OF_MANY = uncertain(7, 'Arithmetic(IRR(0 - 1, …))');

describe('what cannot be calculated', () => {
  it.each<[string, SmallModel, string]>([
    [
      'a root of many values',
      ROOT_OF_MANY,
      '“y” has too many uncertain inputs for dynamic discretisation: use the particle engine.',
    ],
    [
      'a formula without any value',
      uncertain(1, 'Arithmetic(sqrt(0 - x0))'),
      'The node “y” cannot be calculated: its expression has no value.',
    ],
    ['a name that nobody knows', uncertain(1, 'Normal(x0, other)'), 'The name “other” is neither a parent'],
  ])('%s', async (_, model, words) => {
    // A string need only occur somewhere in the message, so the last row gives just its beginning.
    await expect(solveKnown(model)).rejects.toThrow(words);
  });

  it('a tree that memory has no room for', async () => {
    await expect(solveKnown(uncertain(2, 'Arithmetic(x0 + x1)'), {}, { memoryLimit: 1000 })).rejects.toThrow(
      /^The junction-tree size of “Net” exceeds available heap \(\d+ MB needed, \d+ MB allowed\)\.$/,
    );
  });

  // The inputs lie between 0.3 and 0.9, so the first y stays below 1.9 and the product below 0.81;
  // 5 and 2 are out of reach.
  it.each<[string, SmallModel]>([
    ['a value', { ...uncertain(1, 'Uniform(x0, x0 + 1)'), findings: { y: 5 } }],
    ['a range', { nodes: { a: 'Uniform(0, 1)' }, findings: { a: '3 - 4' } }],
    ['the value of a formula', { ...uncertain(2, 'Arithmetic(x0 * x1)'), findings: { y: 2 } }],
  ])('is impossible: %s that the model rules out', async (_, model) => {
    // A contradiction is an answer, not an error: the promise resolves with evidence of
    // probability 0 and no variables.
    expect((await solveKnown(model)).answer).toMatchObject({ logEvidence: -Infinity, variables: [] });
  });

  it('what was cancelled', async () => {
    let asked = 0;
    const check = () => {
      if (++asked > 10) throw new CancelledError();
    };
    const stop = { ...neverStop, check };
    await expect(solveKnown(KNOWN_ANSWERS[2], {}, { stop })).rejects.toThrow(CancelledError);
    // The eleventh call throws, and nothing may ask again after that.
    expect(asked).toBe(11);
  });
});

describe('sizes of trees', () => {
  const sizesOf = (model: SmallModel | Model, states: number) => {
    const document = 'networks' in model ? model : smallDocument(model);
    return treeSizes(discretisedModel(document), 0, states);
  };

  it('cuts what reads many values into steps of two', () => {
    const { cliques, names, error } = sizesOf(uncertain(5, 'Arithmetic(sum(…))'), 20);
    // Two inputs and their result share a table, 20 bins each: 8000 cells.
    expect(Math.max(...cliques.map(({ cells }) => cells))).toBe(20 ** 3);
    // Five terms need four additions; the last one is y itself, which leaves three steps.
    expect(names.filter((name) => name === 'y (step)')).toHaveLength(3);
    expect(error).toBeUndefined();
  });

  it('says what cannot be cut', () => {
    // Here the message comes back beside the sizes, whereas solving the same model rejects.
    expect(sizesOf(ROOT_OF_MANY, 20).error).toContain('“y” has too many uncertain inputs');
  });
});
