/*
 * Measures how often the error bounds of tail figures hold. For each seed a fresh sample is drawn,
 * sorted and read as a law, and its quantiles and tail means are compared with known truths; the
 * share of runs within the bounds is what counts. A separate case checks a tail that is all one
 * value, where the error should vanish unless few draws are distinct.
 */
import { expect, test } from 'vitest';
import { type RandomStream, randomStream } from '../numeric/random';
import { drawsDistribution, sortDraws } from './sortedDraws';
import { tailErrors } from './tailErrors';

const RUNS = 150;
const DRAWS = 1000;

interface Draw {
  value: number;
  weight?: number;
}

/** In how many of the runs the truth lies within the half-width, level by level. */
function held(
  draw: (random: RandomStream) => Draw,
  truths: Record<number, [quantile: number, tailMean: number]>,
) {
  // `inside` is made anew for each level: first the runs whose quantile held, then those whose
  // tail mean did.
  const levels = Object.entries(truths).map(([level, truth]) => ({
    share: Number(level),
    truth,
    inside: [0, 0],
  }));
  for (let seed = 1; seed <= RUNS; seed++) {
    const random = randomStream({ seed });
    const all = Array.from({ length: DRAWS }, () => draw(random));
    // The first draw decides for all, so a law must give every draw a weight or none, and the
    // first weight must not be 0.
    const weights = all[0].weight && Float64Array.from(all, ({ weight }) => weight!);
    const draws = sortDraws(
      Float64Array.from(all, ({ value }) => value),
      weights || undefined,
    );
    const law = drawsDistribution(draws);
    const errors = tailErrors(draws, law, { whole: false });
    for (const { share, truth, inside } of levels) {
      if (Math.abs(law.quantile(share) - truth[0]) <= errors.quantile(share)) inside[0]++;
      if (Math.abs(law.tailMean(share) - truth[1]) <= errors.tailMean(share)) inside[1]++;
    }
  }
  // The worst level and figure decides, so a good quantile can't hide a poor tail mean.
  return Math.min(...levels.flatMap(({ inside }) => inside)) / RUNS;
}

/**
 * `mean` and `spread` are those of the logarithm: with 8 and 1 the quantile at 0.95 is exp(8 +
 * 1.645), about 15,443.
 */
const lognormal = (random: RandomStream, mean: number, spread: number) =>
  Math.exp(mean + spread * random.normal());

test.each<[string, (random: RandomStream) => Draw, Parameters<typeof held>[1]]>([
  [
    'a loss with a long tail',
    (random) => ({ value: lognormal(random, 8, 1) }),
    { 0.95: [15443, 25622], 0.995: [39178, 55806], 0.999: [65535, 88698] },
  ],
  [
    'a sum of ten losses, whose tail is longer than its greatest tenth shows',
    (random) => ({
      value: Array.from({ length: 10 }, () => lognormal(random, 8, 1)).reduce((a, b) => a + b),
    }),
    { 0.95: [86369, 106469], 0.995: [132906, 160712], 0.999: [175268, 212648] },
  ],
  [
    // Half of the draws are fires, which come once in 2,000 times.
    'a rare loss that is drawn often, among heavy draws that reach as far',
    (random) => {
      const isFire = random.uniform() < 0.5;
      const value = lognormal(random, 8, 1) + (isFire ? 50000 : 0);
      // The weights average 0.5 * 0.001 + 0.5 * 1.999 = 1, so fires carry 0.0005 of the whole
      // though they are half of the draws.
      return { value, weight: isFire ? 0.001 : 1.999 };
    },
    { 0.95: [15519, 25935], 0.995: [40753, 58259], 0.999: [65960, 90768] },
  ],
])('the truth lies within the errors of %s', (_, draw, truths) => {
  // More than 123 of the 150 runs must hold.
  expect(held(draw, truths)).toBeGreaterThan(0.82);
});

test('a limit that many draws reach has no error, unless they are copies of few', () => {
  const random = randomStream({ seed: 1 });
  // About a tenth of the draws reach the limit, so the upper hundredth consists of nothing else.
  const values = Float64Array.from({ length: DRAWS }, () => Math.min(20000, lognormal(random, 8, 1.5)));
  const draws = sortDraws(values);
  const law = drawsDistribution(draws);
  expect(law.quantile(0.99)).toBe(20000);
  expect(tailErrors(draws, law, { whole: false }).tailMean(0.99)).toBeCloseTo(0, 6);
  // With only 30 distinct draws, about three would stand at the limit: too few to be sure of it.
  expect(tailErrors(draws, law, { whole: false, distinct: 30 }).tailMean(0.99)).toBeGreaterThan(5000);
});
