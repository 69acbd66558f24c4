/*
 * Holds every row of the law table to its own promises, without outside reference values.
 * Quantiles are fed back into cdf and survival, densities are compared with slopes or jumps of the
 * cdf, and means and variances with integrals over the quantiles. Parameter lists go through
 * `lawParameters` first, since the functions of a law take four numbers. A second table of lists
 * must be refused, and draws from a repeatable source must spread evenly.
 */
import { describe, expect, it } from 'vitest';
import { evaluateFormula } from '../expressions/evaluateFormula';
import { parseFormula } from '../expressions/formula';
import { LAWS, lawParameters } from './lawTable';
import { shareMoments } from './shareMoments';
import { standardNormalQuantile } from './standardNormal';

/** Ordinary and extreme parameters of every law. */
const CASES: Record<string, number[][]> = {
  Normal: [
    [0, 4],
    [1e6, 1e-6],
  ],
  TNormal: [
    [0.4, 0.01, 0, 1],
    [0, 1, 8, 9],
    [0, 1, -61, -60],
    [5, 100, 0, 1e-3],
    [0, 1, -1, 50],
  ],
  Uniform: [[-2, 10]],
  LogUniform: [
    [1, 100],
    [1e-9, 1e9],
  ],
  Triangle: [
    [0, 10, 3],
    [0, 1, 0],
    [0, 1, 1],
  ],
  Exponential: [[1], [1e-8]],
  Gamma: [
    [2, 1.5],
    [0.3, 1],
    [1e-3, 2],
    [25, 1],
    [1e6, 3],
  ],
  Beta: [
    [2, 3],
    [0.5, 0.5, -1, 3],
    [0.01, 0.01],
    [0.01, 400],
    [30, 1e6],
    [4e5, 6e5],
  ],
  Sensitivity: [
    [153, 160],
    [30, 30, 2, 0.5],
  ],
  Specificity: [[369, 371]],
  BetaPert: [
    [0.35, 4, 0, 1],
    [10, 4, 0, 10],
  ],
  LogNormal: [
    [0, 0.5],
    [3, 4],
  ],
  Weibull: [
    [2, 1],
    [0.2, 5],
    [1e4, 5],
  ],
  Logistic: [[0, 1]],
  ChiSquared: [[3], [1], [1e5]],
  Student: [[5], [1], [2.5], [40], [1e6]],
  ExtremeValue: [
    [0, 2, 3],
    [1, 2, 3],
  ],
  Cauchy: [[0, 1]],
  Pareto: [
    [1, 3],
    [2, 0.5],
  ],
  Laplace: [[0, 1]],
  GEV: [
    [0, 1, 0.1],
    [0, 1, -0.4],
    [0, 1, 1e-6],
    [0, 1, 0],
    [1, 2, 1.5],
  ],
  GeneralisedPareto: [
    [0, 1, 0.2],
    [1, 2, -0.5],
    [0, 1, 0],
  ],
  Binomial: [
    [10, 0.5],
    [1e6, 0.3],
    [1e6, 3e-6],
    [7, 0],
    [7, 1],
  ],
  Poisson: [[4], [1e-3], [1e9], [0]],
  Geometric: [[0.3], [1e-7], [1]],
  NegativeBinomial: [
    [3, 0.5],
    [0.2, 1e-3],
    [1e4, 0.2],
  ],
  Hypergeometric: [
    [100, 50, 10],
    [1e7, 2e5, 3e5],
    [20, 20, 5],
  ],
};

/** Parameters of which each set breaks one rule. */
const REFUSED: Record<string, string> = {
  Normal: '0 0',
  TNormal: '0 0 0 1, 0 1 2 2',
  Uniform: '2 2',
  LogUniform: '0 1, 3 2',
  Triangle: '1 1 1, 0 1 2',
  Logistic: '0 0',
  Laplace: '0 0',
  Cauchy: '0 0',
  Student: '0',
  Exponential: '0',
  Gamma: '0 1, 1 0',
  ChiSquared: '0',
  LogNormal: '0 0',
  Weibull: '0 1, 1 0',
  Pareto: '0 1, 1 0',
  Beta: '0 1 0 1, 1 0 0 1, 1 1 1 1',
  Sensitivity: '-1 10, 11 10, 3 10 0 1',
  Specificity: '-1 10, 11 10, 3 10 1 0',
  BetaPert: '2 4 0 1, 0.5 -1 0 1, 1 4 1 1',
  ExtremeValue: '2 0 1, 0 0 0',
  GEV: '0 0 0',
  GeneralisedPareto: '0 0 0',
  Poisson: '-1',
  Binomial: '2.5 0.5, -1 0.5, 10 1.5, 10 -0.1',
  Geometric: '0, 1.1',
  NegativeBinomial: '0 0.5, 3 0, 3 1.1',
  Hypergeometric: '10.5 5 5, 10 11 5, 10 5 11',
};

const cases = Object.entries(CASES).flatMap(([name, lists]) => lists.map((list) => [name, list] as const));
const prepared = (name: string, list: number[]) => {
  const law = LAWS[name]!;
  return { law, parameters: lawParameters(law, list) };
};
/**
 * These run from far out in a tail to near the other end, and most tests also measure them from
 * the top, as 1 − share.
 */
const SHARES = [1e-12, 1e-3, 0.1, 0.4, 0.5, 0.77, 0.999];

describe('every law agrees with itself', () => {
  // `LAWS` is keyed by plain strings, so the compiler can't notice a law without a case; this
  // comparison does.
  it('has a case for each law', () => expect(Object.keys(CASES).sort()).toEqual(Object.keys(LAWS).sort()));

  it.each(Object.values(LAWS))('$name refuses what it cannot be', (law) => {
    const problem = (list: number[]) => law.check(...lawParameters(law, list));
    expect(CASES[law.name].map(problem).filter(Boolean)).toEqual([]);
    // A comma parts the sets and a blank the numbers: '0 1, 1 0' is tried as [0, 1] and then [1,
    // 0]. The message must name the law.
    for (const list of REFUSED[law.name].split(', '))
      expect(problem(list.split(' ').map(Number)), list).toContain(law.name);
  });

  it.each(cases.filter(([name]) => LAWS[name]!.moved))(
    '%s %j, its values moved and multiplied',
    (name, list) => {
      const { law, parameters } = prepared(name, list);
      // A law that begins at 0 may leave its family when shifted. `moved` then gives undefined,
      // and the loop below has nothing to check.
      for (const shift of [0, -7]) {
        const moved = law.moved!(3, shift, ...parameters);
        for (const share of moved ? [0.1, 0.5, 0.77] : [])
          expect(law.quantile(share, ...lawParameters(law, moved!))).toBeCloseTo(
            3 * law.quantile(share, ...parameters) + shift,
            6,
          );
      }
    },
  );

  it.each(Object.values(LAWS).filter(({ sameNoise }) => sameNoise))('$name keeps its noise', (law) => {
    // The shift and the factor keep positive parameters positive while changing each of them: 0
    // becomes 0.25 and 1 becomes 1.75.
    const other = law.defaults.map((value) => 1.5 * value + 0.25);
    // Brackets keep a negative number whole when it lands behind a minus sign in the formula text.
    const written = (numbers: number[]) => numbers.map((value) => `(${value})`);
    const formula = parseFormula(law.sameNoise!('y', written(law.defaults), written(other)));
    for (const share of [0.03, 0.5, 0.9]) {
      // Equal noise means an equal share, so the formula must carry this quantile to the quantile
      // of the other parameters at the same share.
      const y = law.quantile(share, ...lawParameters(law, law.defaults));
      expect(evaluateFormula(formula, { y })).toBeCloseTo(
        law.quantile(share, ...lawParameters(law, other)),
        9,
      );
    }
  });

  it.each(cases.filter(([name]) => LAWS[name]!.kind === 'continuous'))('%s %j', (name, list) => {
    const { law, parameters } = prepared(name, list);
    expect(law.check(...parameters)).toBeNull();
    // A truncated x can be tiny beside the mean: with [5, 100, 0, 1e-3] it stays under 0.001 while
    // mean and deviation add up to 15. The rounding allowance must follow the larger size.
    const magnitude = name === 'TNormal' ? Math.abs(list[0]!) + Math.sqrt(list[1]!) : 0;
    for (const share of SHARES) {
      for (const upper of [false, true]) {
        // 1 − 1e-12 has lost most digits of the small share, so the share itself goes along as q.
        const x = upper ? law.quantile(1 - share, ...parameters, share) : law.quantile(share, ...parameters);
        const back = (at: number) => (upper ? law.survival(at, ...parameters) : law.cdf(at, ...parameters));
        const density = law.density(x, ...parameters);
        expect(x).not.toBeNaN();
        // Extreme shapes reach this in practice. For Beta with shapes 0.01 and 0.01 the share
        // 1e-12 lies near 1e-1170, which a double can only hold as 0.
        if (!(density > 0 && density < 1e290) || x === 0) continue; // the quantile is the end of the support
        // What the rounding of x alone may change.
        const grain = (Math.abs(x) + magnitude) * 2 ** -50 * density;
        expect(Math.abs(back(x) - share)).toBeLessThan(1e-12 * share + grain);
        expect(law.logDensity(x, ...parameters)).toBeCloseTo(Math.log(density), 8);
        // The step is small beside x and also beside the share on both sides; at share 0.5 it
        // moves the cdf by at most 2.5e-5.
        const step = Math.min(1e-3 * Math.abs(x), (1e-4 * share * (1 - share)) / density);
        // With a shorter step, the difference of two nearly equal shares would be mostly rounding
        // error.
        if (step < 1e-5 * Math.abs(x) + 1e-11 * magnitude || step * density < 1e-8 * share) continue;
        // The absolute value serves both directions, as survival falls where the cdf rises.
        const slope = Math.abs(back(x + step) - back(x - step)) / (2 * step);
        expect(slope / density).toBeCloseTo(1, 4);
      }
    }
  });

  it.each(cases.filter(([name]) => LAWS[name]!.kind === 'discrete'))('%s %j', (name, list) => {
    const { law, parameters } = prepared(name, list);
    expect(law.check(...parameters)).toBeNull();
    for (const share of SHARES) {
      for (const k of [law.quantile(share, ...parameters), law.quantile(1 - share, ...parameters, share)]) {
        const below = law.cdf(k, ...parameters);
        const before = law.cdf(k - 1, ...parameters);
        const mass = law.density(k, ...parameters);
        expect(below + law.survival(k, ...parameters)).toBeCloseTo(1, 11);
        expect(Math.abs(below - before - mass)).toBeLessThan(1e-9 * mass + 1e-15);
        // A share that equals the cdf at k must give k and not its neighbour. Close to 1 the cdf
        // of neighbours can no longer be told apart, so those are left out.
        if (below < 0.999) expect(law.quantile(below, ...parameters)).toBe(k);
      }
      // The slack of 1e-13 allows for rounding when the cdf meets the share exactly.
      expect(law.cdf(law.quantile(share, ...parameters), ...parameters)).toBeGreaterThanOrEqual(
        share * (1 - 1e-13),
      );
    }
    expect(law.density(law.lower(...parameters) + 0.5, ...parameters)).toBe(0);
  });

  it.each(cases.filter(([name]) => LAWS[name]!.kind === 'continuous'))(
    '%s %j: mean and variance',
    (name, list) => {
      const { law, parameters } = prepared(name, list);
      // `turn` is a place on the axis but the integral runs over shares, so the cdf translates it.
      // Laws without one pass undefined, which leaves the integral in one piece.
      const turn = law.turn && law.cdf(law.turn(...parameters), ...parameters);
      const summed = shareMoments((p, q) => law.quantile(p, ...parameters, q), turn);
      const mean = law.mean(...parameters);
      const variance = law.variance(...parameters);
      // NaN stands for a mean that isn't finite, where the sum has nothing to agree with. The
      // deviation in the tolerance matters for a mean of 0: a variance of 4 allows about 2e-9.
      if (!Number.isNaN(mean))
        expect(Math.abs(mean - summed.mean)).toBeLessThan(
          1e-9 * (Math.abs(mean) + Math.sqrt(summed.variance)),
        );
      if (!Number.isNaN(variance)) expect(variance / summed.variance).toBeCloseTo(1, 6);
    },
  );

  it.each([
    ['Normal', [3, 4]],
    ['TNormal', [0, 1, 3, 5]],
    ['Gamma', [0.3, 2]],
    ['Gamma', [50, 1]],
    ['Beta', [0.2, 0.5]],
    ['Student', [1.5]],
    ['LogNormal', [1, 2]],
  ] as const)('draws %s %j evenly over its shares', (name, list) => {
    const { law, parameters } = prepared(name, [...list]);
    const source = fixedSource();
    // The cdf of a draw is uniform on 0 to 1 if the draws follow the law, whatever the law is. Its
    // mean is then 1/2 and its mean square 1/3.
    const shares = Array.from({ length: 20_000 }, () =>
      law.cdf(law.draw(source, ...parameters), ...parameters),
    );
    const average = (of: (share: number) => number) =>
      shares.reduce((sum, share) => sum + of(share), 0) / shares.length;
    // A precision of 1.7 allows about 0.01, nearly five standard errors of an average over 20,000
    // uniform shares.
    expect(average((share) => share)).toBeCloseTo(1 / 2, 1.7);
    expect(average((share) => share * share)).toBeCloseTo(1 / 3, 1.7);
  });
});

/**
 * Each call starts the same sequence anew, so a test doesn't depend on which ran before it.
 */
function fixedSource() {
  let state = 1;
  const uniform = () => {
    // The modulus is the prime 2³¹ − 1, so the state never becomes 0 and the uniform numbers stay
    // strictly inside 0 to 1. The product stays below 2⁵³ and is exact.
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
  return { uniform, normal: () => standardNormalQuantile(uniform()) };
}
