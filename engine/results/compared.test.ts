/*
 * Checks how independent laws compare against expected numbers: which is greater or greatest, how
 * well densities agree, how near two numbers lie. One helper builds a law from a single mixture
 * component, another turns counted successes into a Beta law. Tiny results are divided by the
 * expected number first, because toBeCloseTo looks at absolute decimals and would take 0 for
 * 5.84e-9.
 */
import { expect, test } from 'vitest';
import { exactDistribution } from '../../common/results/exactForm';
import { compared, greatestOf, logAgreement, nearness } from './compared';

const law = (family: string, ...params: number[]) =>
  exactDistribution({ kind: 'mixture', components: [{ family, params, weight: 1 }] });
/** A chance after so many successes, of which nothing was known. */
const learned = (successes: number, trials: number) => law('Beta', 1 + successes, 1 + trials - successes);
const [few, half, many] = [30, 52, 70].map((successes) => learned(successes, 100));

test('chances that were learned apart compare as their laws do, also far out', () => {
  expect(compared(few, many).greater / 5.84e-9).toBeCloseTo(1, 2);
  expect(compared(many, few).less / 5.84e-9).toBeCloseTo(1, 2);
  expect(few.above(0.9) / 1.86e-47).toBeCloseTo(1, 2);
  const shares = greatestOf([few, half, many]);
  expect(shares.reduce((sum, share) => sum + share, 0)).toBeCloseTo(1, 9);
  // Beating many but not few needs few above many as well, about 5.84e-9, too little to show in
  // five decimals.
  expect(shares[1]).toBeCloseTo(compared(half, many).greater, 5);

  // The second parameter is a variance: a − b has mean −20 and variance 1, a normal tail 20
  // deviations out.
  const apart = compared(law('Normal', 0, 0.5), law('Normal', 20, 0.5));
  expect(Math.log(apart.greater)).toBeCloseTo(-203.917, 2);
});

test.each([
  [30, 52, 100, 25.49],
  [41, 23, 63, 37.17],
])('%i and %i successes of %i speak for different chances', (a, b, trials, factor) => {
  // With even priors, the integral of both densities is the probability of the counts under one
  // shared chance divided by that under two, so its inverse speaks for a difference.
  const same = logAgreement([learned(a, trials), learned(b, trials)]);
  expect(Math.exp(-same)).toBeCloseTo(factor, 1);
});

/** Of 0 in 30, 0 in 12 and 1 in 20; reckoned by another program. */
test.each([
  [0.001, [0.000495407, 0.000972895], 0.49953],
  [0.01, [0.0048025, 0.00953488], 0.495363],
  [0.5, [0.08104, 0.2454505], 0.36082],
])('a chance of which little is known piles up at the ends: prior %d', (prior, largest, greater) => {
  const chances = [
    [0, 30],
    [0, 12],
    [1, 19],
  ].map((counts) => counts.map((count) => prior + count));
  const [a, b, c] = chances.map((params) => law('Beta', ...params));
  const found = greatestOf([a, b, c]);
  expect([found[0] / largest[0], found[1] / largest[1]]).toEqual([
    expect.closeTo(1, 5),
    expect.closeTo(1, 5),
  ]);
  expect(compared(a, b).greater).toBeCloseTo(greater, 5);
  // Swapped parameters mirror x to 1 − x, so the order turns round and the mass piles up at 1,
  // where doubles are coarser than at 0.
  const [d, e] = chances.map(([yes, no]) => law('Beta', no, yes));
  expect(compared(d, e).less).toBeCloseTo(greater, 5);
});

test('densities without an end have no agreement', () => {
  // The squared density goes as 1/x near 0, whose integral diverges.
  const open = law('Beta', 0.5, 0.5);
  expect(logAgreement([open, open])).toBeNaN();
});

test('a rare single value counts as much as any other', () => {
  const normal = { family: 'Normal', params: [0, 1] };
  const a = exactDistribution({
    kind: 'mixture',
    components: [
      { ...normal, weight: 0.98 },
      { family: 'Atom', params: [100], weight: 0.02 },
    ],
  });
  // 0.98 · 0.5 + 0.02 = 0.51.
  const { greater, less } = compared(a, law('Normal', 0, 1));
  expect([greater, less]).toEqual([expect.closeTo(0.51, 4), expect.closeTo(0.49, 4)]);
});

test('counts may be equal, and numbers nearly so', () => {
  const [rare, frequent] = [law('Poisson', 1), law('Poisson', 2)];
  const { greater, less, equal } = compared(rare, frequent);
  expect(equal).toBeCloseTo(0.2117, 4);
  expect(greater + less + equal).toBeCloseTo(1, 9);
  // The difference has mean −1 and variance 1, so yes is Φ(2) − Φ(0) = 0.47725.
  const { yes, no } = nearness(law('Normal', 0, 0.5), law('Normal', 1, 0.5), 1);
  expect([yes, no]).toEqual([expect.closeTo(0.47725, 5), expect.closeTo(0.52275, 5)]);
});
