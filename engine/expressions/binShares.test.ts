/*
 * Checks `addLawShares` against a slow but plain count: the density of each whole number from 0 to
 * 99 is added to the state that `stateHolding` finds for it. Each law is paired with each set of
 * ranges, and the shares, the part outside and, where the ranges allow it, `lawBinMasses` must
 * agree with that count.
 */
import { describe, expect, it } from 'vitest';
import { cumulativeEnds, lawBinMasses } from '../../common/laws/lawBins';
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import { stateHolding } from '../document/states';
import { addLawShares } from './binShares';

describe('the ranges of a count', () => {
  const parameters = {
    Poisson: [3],
    Binomial: [10, 0.4],
    Geometric: [0.3],
    NegativeBinomial: [3, 0.5],
    Hypergeometric: [30, 12, 10],
  };
  const ranges: [string, number[], number[]][] = [
    ['ranges', [0, 2, 5], [2, 5, 100]],
    ['ranges between the numbers', [-0.5, 1.5, 4.2], [1.5, 4.2, 99.9]],
    ['a number alone below a range', [0, 2, 2, 5], [2, 2, 5, 100]],
    ['a gap', [0, 4], [2, 100]],
    ['an upper end that is reached', [0, 2], [2, 5]],
  ];
  const cases = Object.entries(parameters).flatMap(([name, given]) =>
    ranges.map(([what, lower, upper]) => ({ name, given, what, lower, upper })),
  );

  it.each(cases)('hold each number once: $name, $what', ({ name, given, lower, upper }) => {
    const law = lawOf(name)!;
    const [a, b, c, d] = lawParameters(law, given);
    const states = {
      labels: lower.map(String),
      lower: Float64Array.from(lower),
      upper: Float64Array.from(upper),
    };
    const truth = lower.map(() => 0);
    for (let k = 0; k < 100; k++) {
      // A number that no state holds is left out of `truth` and so belongs to the part outside:
      // with the gap between 2 and 4, that is 3.
      const state = stateHolding(states, k);
      if (state >= 0) truth[state] += law.density(k, a, b, c, d);
    }
    const all = truth.reduce((sum, share) => sum + share, 0);
    const shares = new Float64Array(lower.length);
    const outside = addLawShares(shares, 0, cumulativeEnds(law, lower, upper), law, undefined, a, b, c, d);
    shares.forEach((share, i) => {
      expect(share).toBeCloseTo(truth[i] / all, 9);
    });
    expect(outside).toBeCloseTo(1 - all, 9);
    // `lawBinMasses` takes a single list of ends, so it can be compared only where ranges touch
    // and have a width. The gap and the number alone, from 2 to 2, are skipped.
    if (lower.every((from, i) => i === 0 || (from === upper[i - 1] && from < upper[i]))) {
      const shown = lawBinMasses(name, given, [...lower, upper[upper.length - 1]])!;
      expect(shown.map(({ mass }) => mass)).toEqual(truth.map((share) => expect.closeTo(share / all, 9)));
    }
  });
});
