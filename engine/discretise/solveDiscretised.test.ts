/*
 * Checks dynamic discretisation from a small model to the figures told for its nodes. Models are
 * given as nodes, links and findings, and solving one yields both the raw answer, whose marginals
 * hold the bins, and results looked up by node. Expected numbers come mainly from closed forms, so
 * a failure points at bins that are too coarse, mass that is lost or dependence that is dropped.
 * Tests share no changing state and can run in any order. The last group looks only at the sizes
 * of junction trees, without solving them.
 */
import { describe, expect, it } from 'vitest';
import type { Model } from '../../common/document/documentTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import { rangesDistribution } from '../../common/results/distribution';
import type { Marginal } from '../document/groupAnswer';
import { type SmallModel, smallDocument, solveSmall } from '../particles/testing/smallModels';
import { CancelledError, neverStop } from '../work/stop';
import { givenStep } from './given';
import { discretisedModel, treeSizes } from './inspect';
import { KNOWN_ANSWERS, solveKnown } from './testing/knownAnswers';

describe.each([
  [0.01, 0.01, 0.02],
  [0.001, 0.002, 0.005],
])('at a convergence of %d', (convergence, ofMean, ofDeviation) => {
  it.each(KNOWN_ANSWERS)('$name', async ({ truth, ...known }) => {
    const { results } = await solveKnown(known, { convergence });
    for (const [node, [mean, deviation]] of Object.entries(truth)) {
      const found = results.get(node)!.summaryStatistics!;
      // The error is measured against the larger of the mean's size and the deviation, so a mean
      // near 0 isn't held to an impossible precision. The 1e-9 is needed where the truth is 0, as
      // nothing is less than a limit of 0.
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
  // Half of a standard normal lies below 0, and max puts all of it on 0 itself. This has to stay a
  // single value with the label “0”, not become part of a range beside it.
  expect(resultValues[0]).toEqual({ label: '0', value: expect.closeTo(0.5, 2) });
  // A range gives two ends and a single value one. Neighbours may share an end, so the comparison
  // with the sorted copy allows equal numbers.
  const ends = resultValues.flatMap(({ label }) => label.split(' - ').map(Number));
  expect(ends).toEqual([...ends].sort((x, y) => x - y));
  expect(resultValues.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(1, 9);
  expect(summaryStatistics!.entropyError).toBeLessThan(0.02);
  for (const field of ['percentiles', 'percentileSamplingErrors', 'particleSamplingError', 'exact']) {
    expect(summaryStatistics).not.toHaveProperty(field);
  }
});

// f0 and f1 reach the product directly and through the sum as well, so the steps of the product
// have to keep them in common. With a mean square of 1 + 0.04 / 12 for each factor, the mean is 2
// * 1.00333 - 1 = 1.0067. No time is measured: slowness shows only as a timeout of the test.
it('is quick for a long product beside what its first factors are in, too', async () => {
  const factors = Array.from({ length: 26 }, (_, i) => `f${i}`);
  const { results } = await solveKnown({
    nodes: {
      ...Object.fromEntries(factors.map((id) => [id, 'Uniform(0.9, 1.1)'])),
      sum: 'Arithmetic(f0 + f1)',
      left: `Arithmetic(${factors.join(' * ')} * sum - f0)`,
    },
    links: [...factors.map((id) => `${id} left`), 'sum left', 'f0 sum', 'f1 sum'].join(', '),
  });
  expect(results.get('left')!.summaryStatistics!.mean).toBeCloseTo(1.007, 1);
});

it('keeps the value that costs have when nothing happens', async () => {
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
  // Neither event happens with 0.9 * 0.9 = 0.81. Nine digits can be asked for because this share
  // comes from tables alone: it fails as soon as the value 0 is merged with small costs near it.
  expect(resultValues[0]).toEqual({ label: '0', value: expect.closeTo(0.81, 9) });
});

describe('rare events', () => {
  // A relative error, because an absolute one would accept 0 for a chance of 1e-5.
  const off = (found: number, truth: number) => Math.abs(found / truth - 1);
  const yes = (condition: string) => ({
    type: 'Boolean' as const,
    states: ['No', 'Yes'],
    expression: `Comparative(if(${condition}, "Yes", "No"))`,
  });

  it.each([0.2, 0.004, 1e-5])(
    'have the mean, spread and tail of their losses at a chance of %d',
    async (p) => {
      const { answer, results } = await solveKnown({
        nodes: {
          event: { type: 'Boolean', states: ['No', 'Yes'], grid: [[1 - p], [p]] },
          loss: { each: ['Arithmetic(0)', 'LogNormal(6, 1)'] },
        },
        links: 'event loss',
      });
      const { mean, standardDeviation } = results.get('loss')!.summaryStatistics!;
      // The loss has the mean exp(6 + 1 / 2) and the mean square exp(2 * 6 + 2 * 1) = exp(14) if
      // the event happens, and 0 otherwise. Both are multiplied by p, and the square of the
      // overall mean is taken off for the variance.
      const truth = p * Math.exp(6.5);
      expect(off(mean!, truth)).toBeLessThan(0.01);
      expect(off(standardDeviation!, Math.sqrt(p * Math.exp(14) - truth ** 2))).toBeLessThan(0.01);
      const { marginal } = answer.variables[1];
      // The worst p / 20 of all cases are the worst 5 % of those with the event, so the expected
      // tail mean is the same for each p: exp(6.5) * Φ(1 - 1.645) / 0.05, about 3452.
      const worst = rangesDistribution(marginal as Extract<Marginal, { kind: 'bins' }>).tailMean(1 - p / 20);
      expect(off(worst, 3452.3)).toBeLessThan(0.02);
    },
  );

  // The chance that a life with the rate 0.00001 ends before 720: the exponent is 720 * 0.00001 =
  // 0.0072, which gives about 0.00717.
  const p = 1 - Math.exp(-0.0072);
  // Two of three is 3p² for the pairs, less 2p³ because all three together were counted three
  // times. In order, a before b is half of p² by symmetry. The load exceeds the strength where a
  // difference with mean -16 and variance 9 + 16 is above 0, which is Φ(-16 / 5). The rounded sum
  // is below 0 just where a + b is, with mean 4 and variance 8, hence Φ(-4 / √8) = Φ(-√2).
  it.each<[string, SmallModel, number]>([
    ['a life that ends early', { nodes: { a: 'Exponential(0.00001)', f: yes('a < 720') }, links: 'a f' }, p],
    [
      'two of three lives that end early',
      {
        nodes: {
          a: 'Exponential(0.00001)',
          b: 'Exponential(0.00001)',
          c: 'Exponential(0.00001)',
          f: yes('mfromn(2, a < 720, b < 720, c < 720)'),
        },
        links: 'a f, b f, c f',
      },
      3 * p ** 2 - 2 * p ** 3,
    ],
    [
      'one after the other, early',
      {
        nodes: {
          a: 'Exponential(0.00001)',
          b: 'Exponential(0.00001)',
          t: 'Arithmetic(pand(a, b))',
          f: yes('t < 720'),
        },
        links: 'a t, b t, t f',
      },
      p ** 2 / 2,
    ],
    [
      'a load above a strength',
      { nodes: { a: 'Normal(20, 9)', b: 'Normal(36, 16)', f: yes('a > b') }, links: 'a f, b f' },
      standardNormalCdf(-3.2),
    ],
    [
      'a rounded sum below 0',
      {
        nodes: { a: 'Normal(3, 4)', b: 'Normal(1, 4)', s: 'Arithmetic(floor(a + b))', f: yes('s < 0') },
        links: 'a s, b s, s f',
      },
      standardNormalCdf(-Math.SQRT2),
    ],
  ])('are as likely as they are: %s', async (_, model, truth) => {
    const { results } = await solveKnown(model);
    expect(off(results.get('f')!.resultValues[1].value, truth)).toBeLessThan(0.01);
  });
});

describe('what has no value', () => {
  // The root has no value where x is below 0, one deviation under its mean: Φ(-1) = 0.1587. Among
  // the other cases “high” has 0.5 / 0.8413 = 0.5943, and the alarm 0.1 * 0.4057 + 0.8 * 0.5943 =
  // 0.516.
  const nodes: SmallModel['nodes'] = {
    x: 'Normal(1, 1)',
    root: 'Arithmetic(sqrt(x))',
    near: 'Normal(root, 0.1)',
    high: { type: 'Boolean', states: ['No', 'Yes'], expression: 'Comparative(if(root > 1, "Yes", "No"))' },
    alarm: {
      type: 'Boolean',
      states: ['No', 'Yes'],
      grid: [
        [0.9, 0.2],
        [0.1, 0.8],
      ],
    },
  };
  const links = 'x root, root near, root high, high alarm';

  it('is told of each node that hangs on it, whose figures are those of the other cases', async () => {
    const { results } = await solveKnown({ nodes, links });
    // The missing share must pass unchanged through a law (near), a comparison (high) and a plain
    // table (alarm), though the last two have states and not numbers.
    for (const node of ['root', 'near', 'high', 'alarm'])
      expect(results.get(node)!.summaryStatistics!.undefined, node).toBeCloseTo(0.1587, 3);
    expect(results.get('high')!.resultValues[1].value).toBeCloseTo(0.5943, 2);
    expect(results.get('alarm')!.resultValues[1].value).toBeCloseTo(0.516, 2);
  });

  // An alarm that was seen must have had a value, so x is above 0, with the weight 0.1 up to 1 and
  // 0.8 beyond. That moves its mean from 1 to 0.7376 / 0.4341 = 1.699. Once nothing is missing,
  // the field is absent and not 0.
  it('is ruled out by a finding on what hangs on it', async () => {
    const { results } = await solveKnown({ nodes, links, findings: { alarm: 'Yes' } });
    expect(results.get('x')!.summaryStatistics!.mean).toBeCloseTo(1.699, 2);
    expect(results.get('high')!.summaryStatistics!.undefined).toBeUndefined();
  });

  it('may be all of a node', async () => {
    // x0 lies between 0.3 and 0.9, so the root is taken of negative numbers alone.
    const { results } = await solveKnown(uncertain(1, 'Arithmetic(sqrt(0 - x0))'));
    expect(results.get('y')).toMatchObject({
      resultValues: [],
      summaryStatistics: { undefined: 1, mean: null },
    });
  });
});

it('comes to an end where bins without a share look possible once they are joined', async () => {
  // Above 2, z is x / 2 + 1 and so more than 2; up to 2 it is x + 1. The finding thus leaves only
  // x from -1 to 0, where a normal law with mean 2 and deviation 2 has the mean -0.4487. The jump
  // of y at 2 must not bring the other branch back.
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
  // With “No” the formula is x, with mean 1; with “Yes” it is x + 1, with mean 2, as the indicator
  // has to count as 1 there. Half of each is 1.5. An indicator of 0 would give 1, and taking the 9
  // would give 5.5.
  expect(results.get('y')!.summaryStatistics!.mean).toBeCloseTo(1.5, 1);
});

it('tells no moment that a law does not have, unless a formula cuts its tail', async () => {
  // A straight formula keeps the heavy tails, so b has no moments either, though its median of 1
  // stays. Clamping to -1 and 1 leaves c with a mean, which is 0 by symmetry.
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
  expect(statistics('b').median).toBeCloseTo(1, 1);
  expect(statistics('c').mean).toBeCloseTo(0, 2);
});

it.each<[string, string | undefined, string | undefined]>([
  ['GeneralisedPareto(0, 1, 1.1, 1, 1e30)', 'no finite mean', 'no finite mean'],
  ['GeneralisedPareto(0, 1, 1.1, 1, 50)', undefined, undefined],
  ['Cauchy(0, 1, 0, 1e30)', 'no finite mean', 'no finite mean'],
  ['Pareto(1, 1.5, 2, 1e30)', 'no finite variance', 'no finite mean'],
  ['Pareto(1, 3)', undefined, 'no finite variance'],
  ['LogNormal(0, 1)', undefined, undefined],
])('tells which moments are left of a law that is cut, and of its square: %s', async (law, own, ofSquare) => {
  const { results } = await solveKnown({ nodes: { a: law, b: 'Arithmetic(a ^ 2)' }, links: 'a b' });
  expect(results.get('a')!.summaryStatistics!.momentsReason).toBe(own);
  expect(results.get('b')!.summaryStatistics!.momentsReason).toBe(ofSquare);
});

describe('what was found where hardly any values are', () => {
  // Far out, a normal law falls so fast that the mean lies about variance / distance beyond the
  // near end: 55 + 4 / 50, or 24 + 2 / 24 where two variances add up. For the two values, the
  // given weights multiply the density and don't replace it: exp(-2) = 0.135 at 1 and exp(-0.5) =
  // 0.607 at 7 give 5.905, not 4.
  it.each<[string, SmallModel, number]>([
    ['a range', { nodes: { a: 'Normal(5, 4)' }, findings: { a: '55 - 1000' } }, 55.0797],
    [
      'a range of a law that hangs on others',
      { nodes: { b: 'Normal(0, 1)', a: 'Normal(b, 1)' }, links: 'b a', findings: { a: '24 - 1000' } },
      24.083,
    ],
    ['a count', { nodes: { a: 'Poisson(5)' }, findings: { a: '60 - 100' } }, 60.089],
    [
      'a range of a formula',
      { nodes: { a: 'Normal(0, 1)', b: 'Arithmetic(2 * a)' }, links: 'a b', findings: { b: '20 - 40' } },
      10.098,
    ],
    ['one of two values', { nodes: { a: 'Normal(5, 4)' }, findings: { a: { 1: 0.5, 7: 0.5 } } }, 5.9054],
  ])('is possible: %s', async (_, model, mean) => {
    const { results } = await solveKnown(model);
    expect(Math.abs(results.get('a')!.summaryStatistics!.mean! - mean)).toBeLessThan(0.02);
  });

  it('is possible: a state', async () => {
    const states = ['-Infinity - 0', '0 - 55', '55 - Infinity'];
    const grid = [
      [0.9, 0.5, 0.2],
      [0.1, 0.5, 0.8],
    ];
    const { results } = await solveKnown({
      nodes: {
        a: { states, expression: 'Normal(5, 4)' },
        b: { type: 'Boolean', states: ['No', 'Yes'], grid },
      },
      links: 'a b',
      findings: { a: '55 - Infinity' },
    });
    // The finding picks the third column of the grid, so 0.8 is exact. A state 25 deviations out
    // must not be rounded to a chance of 0 on the way.
    expect(results.get('b')!.resultValues[1].value).toBeCloseTo(0.8, 9);
  });
});

it('gives each state what its law has there, between gaps and far out', async () => {
  const shares = async (
    type: 'IntegerInterval' | 'ContinuousInterval',
    states: string[],
    expression: string,
  ) => {
    const { results } = await solveKnown({ nodes: { a: { type, states, expression } } });
    return results.get('a')!.resultValues.map(({ value }) => value);
  };
  const far = await shares(
    'ContinuousInterval',
    ['-Infinity - 15', '15 - 17', '17 - Infinity'],
    'Normal(5, 4)',
  );
  // Dividing by the truth makes this a relative check, as toBeCloseTo compares absolute
  // differences and would accept 0. The ends lie 5 and 6 deviations above the mean: Φ(-5) - Φ(-6)
  // = 2.8566e-7.
  expect(far[1] / 2.8566e-7).toBeCloseTo(1, 3);
  expect(far[2] / 9.8659e-10).toBeCloseTo(1, 3);
  // The counts 4 and 5 belong to no state, so what remains is scaled up to 1: 0.26503 / (0.26503 +
  // 0.35221) = 0.42937.
  const apart = await shares('IntegerInterval', ['0 - 3', '6 - 9'], 'Poisson(5)');
  expect(apart).toEqual([expect.closeTo(0.42937, 5), expect.closeTo(0.57063, 5)]);
});

it('passes on how much lies below any value', async () => {
  const { answer } = await solveKnown({ nodes: { a: 'Normal(5, 4)' } });
  const { distribution } = givenStep(0, answer.variables[0], false);
  for (const x of [0, 1.7, 4, 5.3, 8, 11])
    expect(distribution.cdf(x)).toBeCloseTo(standardNormalCdf((x - 5) / 2), 3);
});

// Beyond 2 ^ 53 adding 1 may change nothing: near 1e17 neighbouring doubles are 16 apart. A loop
// that walks from one whole number to the next by adding 1 would never end there.
it.each(['2 ^ 60', 'Normal(1e17, 1)', 'Uniform(1e17, 1e17 + 64)', 'Normal(1e308, 1e307)'])(
  'comes to an end with whole numbers that have no next one: %s',
  async (text) => {
    const expression = text.startsWith('2') ? `Arithmetic(${text})` : text;
    const model: SmallModel = { nodes: { a: { type: 'IntegerInterval', expression } } };
    // The same model goes through the particle engine too, as both have to cope with such numbers.
    for (const { results } of [await solveKnown(model), await solveSmall(model)]) {
      const values = results.get('a')!.resultValues;
      expect(values.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(1, 9);
    }
  },
);

describe('quotients', () => {
  // The variance sets how near the divisor comes to 0: with 400 that is 5 deviations from its mean
  // of 100, with 2500 only 2.
  const price = (variance: number) => ({
    nodes: {
      cost: 'Normal(500, 2500)',
      volume: `Normal(100, ${variance})`,
      price: 'Arithmetic(cost / volume)',
      bill: 'Arithmetic(30 * price)',
    },
    links: 'cost price, volume price, price bill',
  });

  // Strictly, a normal divisor leaves no mean at all, however rarely it is near 0. At 5 deviations
  // the figures are expected without that sliver: about 5 * (1 + 0.04 + 0.005) = 5.23 for the
  // price, and 30 times as much for the bill.
  it('have the moments that they keep without what hardly ever happens', async () => {
    const { answer, results } = await solveKnown(price(400));
    const { mean, standardDeviation } = results.get('price')!.summaryStatistics!;
    expect(mean).toBeCloseTo(5.23, 1);
    expect(standardDeviation).toBeCloseTo(1.35, 1);
    expect(results.get('bill')!.summaryStatistics!.mean).toBeCloseTo(157, 0);
    const { marginal } = answer.variables[2];
    const worst = rangesDistribution(marginal as Extract<Marginal, { kind: 'bins' }>).tailMean(0.99);
    expect(worst).toBeCloseTo(11.3, 0);
  });

  // Near its pole such a quotient grows as 1 / x², whose area is infinite, and it has one sign, so
  // nothing cancels. The poles lie 1.5 and 1 deviations from the mean of a, too near to be left
  // out.
  it.each(['1 / (a * a)', '1 / (a - 1) ^ 2'])(
    'have no mean where a square reaches 0: %s',
    async (quotient) => {
      const nodes = { a: 'Normal(3, 4)', b: `Arithmetic(${quotient})` };
      const { results } = await solveKnown({ nodes, links: 'a b' });
      expect(results.get('b')!.summaryStatistics!.momentsReason).toBe('no finite mean');
    },
  );

  it('are told by whole numbers where they are rounded', async () => {
    const whole = (expression: string) => ({ type: 'IntegerInterval' as const, expression });
    const nodes = { a: whole('Normal(5, 4)'), b: whole('Arithmetic(a / (1 + a))') };
    const { results } = await solveKnown({ nodes, links: 'a b' });
    // At a = 0 the quotient is 0, for large a it comes near 1, and at a = -2 it is 2. At a = -1 it
    // has no value.
    expect(results.get('b')!.resultValues.map(({ label }) => label)).toEqual(['0', '1', '2']);
  });

  it('have no mean where the divisor is often near 0', async () => {
    const { results } = await solveKnown(price(2500));
    for (const node of ['price', 'bill'])
      expect(results.get(node)!.summaryStatistics).toMatchObject({
        mean: null,
        momentsReason: 'no finite mean',
      });
  });
});

// The division fails only for n = 0, with the chance 1 / 8. The law needs a variance above 0, so n
// = 1 fails as well: 1 / 8 + 3 / 8 = 1 / 2.
it.each([
  ['a division by a count', 'Arithmetic(a / n)', 1 / 8],
  ['a law', 'Normal(a, n - 1)', 1 / 2],
])('tells what has no value by %s, also where a formula takes it off again', async (_, share, none) => {
  const { results } = await solveKnown({
    nodes: {
      a: 'Normal(5, 1)',
      b: 'Normal(2, 9)',
      n: { type: 'IntegerInterval', expression: 'Binomial(3, 0.5)' },
      share,
      all: 'Arithmetic(share + b)',
      rest: 'Arithmetic(all - share)',
    },
    links: 'a share, n share, share all, b all, all rest, share rest',
  });
  const { mean, undefined: missing } = results.get('rest')!.summaryStatistics!;
  // Although the rest is b in numbers, it was reached through the share and is missing wherever
  // that is. The mean of the remaining cases is still that of b, which doesn't depend on n.
  expect(missing).toBeCloseTo(none, 3);
  expect(mean).toBeCloseTo(2, 1);
});

// The lots share the design, with mean (80 + 4 * 100 + 180) / 6 = 110, and each adds 20 and a
// deviation of 2. The second number is the expected greatest of so many standard normals, times 2:
// 1.0294 * 2 for four.
it.each([
  [4, 2.0588],
  [8, 2.8472],
])('keeps apart what %d lots that begin together have in common', async (count, greatest) => {
  const lots = Array.from({ length: count }, (_, i) => `lot${i}`);
  const last = 'Comparative(if(lot0 >= all, "Yes", "No"))';
  const { results } = await solveKnown({
    nodes: {
      design: 'BetaPert(100, 4, 80, 180)',
      ...Object.fromEntries(lots.map((lot) => [lot, 'Normal(design + 20, 4)'])),
      all: `Arithmetic(max(${lots.join(', ')}))`,
      ...Object.fromEntries(lots.map((lot) => [`${lot}Waits`, `Arithmetic(all - ${lot})`])),
      isLast: { type: 'Boolean', states: ['No', 'Yes'], expression: last },
    },
    links: [
      ...lots.flatMap((lot) => [`design ${lot}`, `${lot} all`, `${lot} ${lot}Waits`, `all ${lot}Waits`]),
      'lot0 isLast, all isLast',
    ].join(', '),
  });
  expect(results.get('all')!.summaryStatistics!.mean).toBeCloseTo(130 + greatest, 1);
  // The design cancels out in a wait only if the lots and their maximum are still tied to the same
  // one. By symmetry each lot is the last with the chance 1 / count.
  expect(results.get('lot2Waits')!.summaryStatistics!.mean).toBeCloseTo(greatest, 1);
  expect(results.get('isLast')!.resultValues[1].value).toBeCloseTo(1 / count, 2);
});

it('learns from a value found as much far from 0 as near it', async () => {
  const { results } = await solveKnown({
    nodes: { a: 'Normal(1005, 4)', b: 'Arithmetic(max(a, 0))' },
    links: 'a b',
    findings: { b: 1003 },
  });
  const { mean, standardDeviation } = results.get('a')!.summaryStatistics!;
  // Far above 0 the formula is a itself, so the value found fixes a. The limits are absolute: bins
  // as wide as some fraction of 1003 would be too coarse.
  expect(mean).toBeCloseTo(1003, 2);
  expect(standardDeviation).toBeLessThan(0.02);
});

it('stops after the iterations set, and says how far it came', async () => {
  const nodes = { a: 'Normal(0, 1)' };
  // The solver leaves its loop after the round set here, before it refines, so the error told is
  // that of the first bins.
  const once = (await solveKnown({ nodes }, { convergence: 1e-4, iterations: 1 })).results.get('a')!;
  const often = (await solveKnown({ nodes }, { convergence: 1e-4 })).results.get('a')!;
  expect(once.summaryStatistics!.entropyError).toBeGreaterThan(0.01);
  expect(often.summaryStatistics!.entropyError).toBeLessThan(1e-4);
});

/**
 * Builds a node y that reads the given number of independent uniform inputs, whose names take the
 * place of “…”. As a const, it has to stand above the code that calls it while tests are
 * collected, such as the tables below; bodies of earlier tests run later and may use it.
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
const ROOT_OF_MANY = uncertain(7, 'Arithmetic(IRR(0 - 1, …))');

describe('what cannot be calculated', () => {
  it.each<[string, SmallModel, string]>([
    [
      'a root of many values',
      ROOT_OF_MANY,
      '“y” has too many uncertain inputs for dynamic discretisation: use the particle engine.',
    ],
    ['a name that nobody knows', uncertain(1, 'Normal(x0, other)'), 'The name “other” is neither a parent'],
  ])('%s', async (_, model, words) => {
    await expect(solveKnown(model)).rejects.toThrow(words);
  });

  it('a tree that memory has no room for', async () => {
    // The very first round is already too large, so there is no earlier solution to fall back on
    // and the solver refuses. Had a round succeeded before, the same lack of memory would just end
    // the refinement.
    await expect(solveKnown(uncertain(2, 'Arithmetic(x0 + x1)'), {}, { memoryLimit: 1000 })).rejects.toThrow(
      /^The junction-tree size of “Net” exceeds available heap \(\d+ MB needed, \d+ MB allowed\)\.$/,
    );
  });

  // Each finding lies outside what can be reached: y is at most 1.9 in the first model, and the
  // product at most 0.81 in the last. This is an answer with no variables and not an error. Where
  // the plan doesn't show it at once, the solver first searches with more bins for some rounds.
  it.each<[string, SmallModel]>([
    ['a value', { ...uncertain(1, 'Uniform(x0, x0 + 1)'), findings: { y: 5 } }],
    ['a range', { nodes: { a: 'Uniform(0, 1)' }, findings: { a: '3 - 4' } }],
    ['the value of a formula', { ...uncertain(2, 'Arithmetic(x0 * x1)'), findings: { y: 2 } }],
  ])('is impossible: %s that the model rules out', async (_, model) => {
    expect((await solveKnown(model)).answer).toMatchObject({ logEvidence: -Infinity, variables: [] });
  });

  it('what was cancelled', async () => {
    let asked = 0;
    const check = () => {
      if (++asked > 10) throw new CancelledError();
    };
    const stop = { ...neverStop, check };
    await expect(solveKnown(KNOWN_ANSWERS[2], {}, { stop })).rejects.toThrow(CancelledError);
    // The eleventh call throws, and a count of exactly 11 shows that the work neither went on nor
    // was tried again afterwards.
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
    // Five inputs and the sum in one table would take 20 ** 6 cells. Added one after another, each
    // step has two inputs and one result, and three such steps come before y itself.
    expect(Math.max(...cliques.map(({ cells }) => cells))).toBe(20 ** 3);
    expect(names.filter((name) => name === 'y (step)')).toHaveLength(3);
    expect(error).toBeUndefined();
  });

  it('says what cannot be cut', () => {
    // Here the refusal comes back as a field beside the sizes, whereas solving the same model
    // throws.
    expect(sizesOf(ROOT_OF_MANY, 20).error).toContain('“y” has too many uncertain inputs');
  });
});
