/*
 * Checks laws against figures known from theory or worked out by hand. Text or stored statistics
 * first become a subject, which evaluateRequests then answers, with one list of answers for each
 * kind of request. The cases share no state, and the last one expects errors while the law is
 * still being made.
 */
import { describe, expect, test } from 'vitest';
import { evaluateRequests, lawOfSpec, lawOfStatistics, lawOfText } from './evaluate';

describe('figures of a law', () => {
  test.each([
    [
      'Normal(0, 1)',
      { quantiles: [97.5], tailMeans: [95], exceed: [8] },
      [1.959963984540054, 2.0627128, 6.22e-16],
    ],
    ['Uniform(0, 10)', { quantiles: [25], tailMeans: [80], exceed: [9] }, [2.5, 9, 0.1]],
    ['Binomial(2, 0.5)', { quantiles: [50], tailMeans: [50], exceed: [1] }, [1, 1.5, 0.25]],
    ['Normal(0, 1, 0, 1e30)', { quantiles: [50], tailMeans: [0], exceed: [0] }, [0.6744898, 0.7978846, 1]],
    ['Cauchy(0, 1)', { quantiles: [75], tailMeans: [90], exceed: [1] }, [1, 'no finite mean', 0.25]],
  ])('%s', (expression, requests, [quantile, tail, exceed]) => {
    const answer = evaluateRequests(lawOfText(expression), requests);
    expect(answer.quantiles![0].value).toBeCloseTo(quantile as number, 6);
    // At 50, the upper half of Binomial(2, 0.5) holds 2 and 1 with 0.25 each, hence 1.5. Cauchy
    // answers in words.
    if (typeof tail === 'string') expect(answer.tailMeans![0].value).toBe(tail);
    else expect(answer.tailMeans![0].value).toBeCloseTo(tail as number, 6);
    // A ratio, because 6.22e-16 would pass as close to 0. One minus a rounded 0.999… moves in
    // steps of 1.1e-16 and would miss the tolerance.
    const ratio = Number(answer.exceed![0].value) / (exceed as number);
    expect(ratio).toBeCloseTo(1, 3);
  });

  test('a curve shows the ends of the support where the density reaches them', () => {
    const ends = (expression: string) => {
      const { points } = evaluateRequests(lawOfText(expression), {
        curve: { points: 50, range: 'auto' },
      }).curve!;
      return [points[0], points[49]].flat();
    };
    expect(ends('Uniform(2, 4)')).toEqual([2, 0.5, 4, 0.5]);
    expect(ends('Exponential(1)').slice(0, 2)).toEqual([0, 1]);
    // This density is 0 at 0, so the curve begins further in.
    expect(ends('Beta(5, 5)')[0]).toBeGreaterThan(0.05);
    const { kind, points } = evaluateRequests(lawOfText('Binomial(400, 0.5)'), {
      curve: { points: 30, range: 'auto' },
    }).curve!;
    expect(kind).toBe('pmf');
    expect(points.length).toBeLessThanOrEqual(30);
    // The 30 likeliest single outcomes hold only about 0.87 together, so points must stand for
    // several numbers.
    expect(points.reduce((sum, [, y]) => sum + y, 0)).toBeCloseTo(0.999, 3);
  });

  test('a mixture is inverted as a whole', () => {
    const normal = (mean: number) => ({ family: 'Normal', params: [mean, 1], weight: 0.25 });
    const components = [normal(-5), { family: 'Atom', params: [0], weight: 0.5 }, normal(5)];
    const { quantiles, cdf } = evaluateRequests(
      lawOfStatistics({ exactForm: { kind: 'mixture', components } }),
      {
        quantiles: [12.5, 50, 87.5],
        cdf: [-1e-9, 0],
      },
    );
    // Half of the first normal's 0.25 gives 12.5 % at -5; the atom spans 25 % to 75 %.
    expect(quantiles!.map(({ value }) => value)).toEqual([-5, 0, 5].map((value) => expect.closeTo(value, 9)));
    // The atom's 0.5 counts from 0 itself, not just below.
    expect(cdf!.map(({ value }) => value)).toEqual([expect.closeTo(0.25, 6), expect.closeTo(0.75, 6)]);
  });

  test('percentiles answer between their ends and nothing beyond', () => {
    const subject = lawOfStatistics({ percentiles: { 10: 1, 50: 3, 90: 5 } });
    const { quantiles, cdf } = evaluateRequests(subject, { quantiles: [5, 30, 90], cdf: [4, 8] });
    // 30 lies halfway between 10 and 50, hence 2 between 1 and 3; 5 lies below the lowest
    // percentile.
    expect(quantiles!.map(({ value }) => value)).toEqual([null, expect.closeTo(2, 9), 5]);
    expect(cdf!.map(({ value }) => value)).toEqual([expect.closeTo(0.7, 9), null]);
  });

  test('numbers that make no law are refused in words', () => {
    expect(() => lawOfSpec({ family: 'Normal', params: [0, -1] })).toThrow(/variance must be above 0/);
    expect(() => lawOfSpec({ family: 'Gamma', params: [1] })).toThrow(/takes these numbers/);
    expect(() => lawOfText('Normal(a, 1)')).toThrow(/cannot be read/);
  });
});
