/*
 * Follows draws through storage: they are sorted, reduced to labelled ranges and summary
 * statistics, and turned back into a law by `storedDistribution`. The answers of that law are
 * compared with closed formulas of the law drawn from, so what storing loses must stay within the
 * tolerances. One case skips the draws and begins with a stored range.
 */
import { expect, test } from 'vitest';
import { askedFigures } from '../../common/results/askedFigures';
import { storedDistribution } from '../../common/results/distribution';
import { randomStream } from '../numeric/random';
import { drawnValues } from './drawnRanges';
import { drawsDistribution, sortDraws } from './sortedDraws';
import { numericStatistics } from './statistics';

const COUNT = 20_000;

/** What is stored of a node whose draws are these. */
function stored(of: (uniform: () => number) => number, type: 'ContinuousInterval' | 'IntegerInterval') {
  const { uniform } = randomStream({ seed: 5 });
  const whole = type === 'IntegerInterval';
  const draws = sortDraws(Float64Array.from({ length: COUNT }, () => of(uniform)));
  const summaryStatistics = { ...numericStatistics(drawsDistribution(draws, whole), true), effective: COUNT };
  return storedDistribution(
    { ...drawnValues(draws, { whole, effective: COUNT }), summaryStatistics },
    { type },
  )!;
}

test('what is stored of draws answers as their law does, also for single values and in the tail', () => {
  // In 12 of 100 cases a loss of 100 and more, half as likely with each further 50.
  const loss = stored(
    (uniform) => (uniform() < 0.12 ? 100 - 50 * Math.log2(uniform()) : 0),
    'ContinuousInterval',
  );
  expect(loss.above(0)).toBeCloseTo(0.12, 2);
  expect(loss.mass(0)).toBeCloseTo(0.88, 2);
  // Two halvings after 100 leave 0.12 / 4 = 0.03. Dividing by the truth makes the tolerance
  // relative: 5 per cent.
  expect(loss.above(200) / 0.03).toBeCloseTo(1, 1);
  // 0.12 must shrink twelvefold to reach 0.01, which takes log2(12) halvings of 50 each: about
  // 279. Beyond any such point the mean excess is 50 / ln 2, about 72, hence the tail mean of
  // about 351.
  expect(loss.quantile(0.99) / (100 + 50 * Math.log2(12))).toBeCloseTo(1, 1);
  expect(loss.tailMean(0.99) / (100 + 50 * Math.log2(12) + 50 / Math.LN2)).toBeCloseTo(1, 1);
  expect([loss.above(1e6), loss.above(-1)]).toEqual([0, 1]);

  const count = stored((uniform) => [1, 2, 3, 7][Math.floor(4 * uniform())], 'IntegerInterval');
  expect([2, 3, 6.5].map(count.above)).toEqual([0.5, 0.25, 0.25].map((share) => expect.closeTo(share, 1)));
  expect(count.mass(7)).toBeCloseTo(0.25, 1);
});

test('a range of whole numbers holds no others, also in its tail', () => {
  const result = { resultValues: [{ label: '4 - 6', value: 1 }] };
  const { tailMean } = storedDistribution(result, { type: 'IntegerInterval', states: ['4 - 6'] })!;
  // 4, 5 and 6 have a third each. The upper half is all of 6 and a sixth from 5: (6/3 + 5/6) / 0.5
  // = 17/3. The upper fifth is 6 alone.
  expect([0, 0.5, 0.8].map(tailMean)).toEqual([5, 17 / 3, 6].map((mean) => expect.closeTo(mean, 9)));
});

test('a chance has the error of its draws, and one that no draw shows a bound', () => {
  const law = stored((uniform) => uniform(), 'ContinuousInterval');
  const [half, never] = askedFigures(law, { exceed: [0.5, 2] }).exceed!;
  // The standard error of a share, sqrt(0.5 * 0.5 / COUNT). For a chance of which no draw shows a
  // case, 3 / COUNT is the usual 95 per cent bound.
  expect(half.error).toBeCloseTo(0.5 / Math.sqrt(COUNT), 4);
  expect(never).toMatchObject({ value: 0, error: 3 / COUNT });
});
