/*
 * Checks the shapes that laws get as pictures: draws, computed ranges and typed ranges go in, and
 * the tests read back single values, curve heights, humps and shares of probability. Sampled cases
 * mostly run through one helper, which sorts the draws, takes their mean and variance and hands
 * all of it to pictureOfDraws. The random helpers are set up once for the whole module, so a draw
 * added or removed in one test changes what later ones get. Tolerances are therefore wide where
 * chance plays a part and tight where shares are given.
 */
import { expect, test } from 'vitest';
import type { LawPicture } from '../../common/document/resultTypes';
import { seededRandom } from '../../common/learning/seededRandom';
import { countPeaks } from '../../common/results/kernelDensity';
import { lineHeight, shareBetween } from '../../common/results/lawPicture';
import { pictureOfDraws, pictureOfMarginal, pictureOfStates } from './picture';
import { drawsDistribution, sortDraws } from './sortedDraws';

const { rnd: random, gauss: normal } = seededRandom();
/**
 * Turns an even number into an exponential one of mean 1: 0.5 gives about 0.69. Subtracting from 1
 * keeps a drawn 0 out of the logarithm.
 */
const exponential = () => -Math.log(1 - random());
/**
 * Multiplies even numbers until the product is no longer above exp(-mean), and counts the factors
 * before that. For mean 1 the limit is about 0.37: factors 0.8, 0.6 and 0.5 give 0.8, 0.48 and
 * 0.24, so the count is 2. Means must stay far below about 745, where the limit would underflow to
 * 0.
 */
const poisson = (mean: number) => {
  let count = 0;
  for (let product = random(); product > Math.exp(-mean); product *= random()) count++;
  return count;
};

/**
 * The draws are independent and weigh the same, so the effective number is simply their count. The
 * result is undefined only without a finite draw, so samplers used here must give some.
 */
function drawn(draw: () => number, { whole = false, count = 1000 } = {}): LawPicture {
  const sorted = sortDraws(Float64Array.from({ length: count }, draw));
  const { mean, variance } = drawsDistribution(sorted, whole);
  return pictureOfDraws(sorted, { whole, effective: count, mean, variance })!;
}

/**
 * Looks at the curve alone: single values are no humps, and a law of nothing but them counts 0.
 */
const humps = ({ curve }: LawPicture) => countPeaks(curve.map(([, height]) => height));
const held = (picture: LawPicture) => shareBetween(picture, -Infinity, Infinity);

// Each row gives a sampler, its number of humps and its exact single values. In the heap at 0, the
// draw is cut off whenever the exponential is at most 2.2, which is about 89% of the time.
test.each<[string, () => number, number, number[]]>([
  ['a long tail', () => Math.exp(1 + normal()), 1, []],
  ['a fall from the lower end', exponential, 1, []],
  ['two humps far apart', () => (random() < 0.92 ? 5 + normal() : 5000 + 1000 * normal()), 1, []],
  ['one even law over another', () => random() * (random() < 0.92 ? 1 : 1000), 1, []],
  ['a heap at 0 and few other draws', () => Math.max(0, 5 * exponential() - 11), 1, [0]],
  ['a layer with both ends', () => Math.min(10, Math.max(0, 5 * exponential() - 3)), 1, [0, 10]],
  ['few values', () => 0.1 * Math.floor(3 * random()), 0, [0, 0.1, 0.2]],
])(
  'draws of %s have no hump that the law has not, and single values where it has some',
  (_, draw, count, single) => {
    const picture = drawn(draw);
    // Two digits mean a difference below 0.005.
    expect(held(picture)).toBeCloseTo(1, 2);
    expect(picture.points.map(([x]) => x)).toEqual(single);
    expect(humps(picture)).toBe(count);
  },
);

test('draws that can’t be told from a simple law are drawn as one', () => {
  // Two points are one straight line, which an even law needs and a smoothed sample would hardly
  // give.
  expect(drawn(() => 10 + 10 * random()).curve).toHaveLength(2);
  const { curve } = drawn(normal);
  expect(lineHeight(curve, 0)).toBeCloseTo(0.4, 1);
  expect(lineHeight(curve, -2) / lineHeight(curve, 2)).toBeCloseTo(1, 0);
});

test('a broad hump and two close ones are no even law', () => {
  // The middle one of three even quantities.
  const hump = drawn(() => [random(), random(), random()].sort()[1]);
  // The true density is 6x(1 - x): 1.5 in the middle against 0.54 at 0.1, where an even law would
  // have a ratio of 1.
  expect(lineHeight(hump.curve, 0.5)).toBeGreaterThan(2 * lineHeight(hump.curve, 0.1));
  const two = drawn(() => 10 + 2 * normal() + (random() < 0.5 ? -5 : 5));
  expect(lineHeight(two.curve, 10)).toBeLessThan(0.7 * lineHeight(two.curve, 15));
  // A bell does not reach where no draw lies.
  const time = drawn(() => 10 * exponential() ** (1 / 3.6));
  // simpleLaw cuts a recognised bell at the lowest and highest draw, and the lowest is above 0
  // here.
  expect(time.curve[0][0]).toBeGreaterThan(0);
});

test('a few rare draws far out hold no more than they are', () => {
  const far = Array.from({ length: 8 }, (_, i) => 1e6 * (i + 0.5));
  // Eight of 1000 draws are 0.008 of the probability, so the limit of 0.02 leaves room for
  // smoothing but not for a wide tail.
  const draws = sortDraws(Float64Array.from([...far, ...Array.from({ length: 992 }, () => 5 + normal())]));
  const rare = pictureOfDraws(draws, { whole: false, effective: 1000 })!;
  expect(shareBetween(rare, 15, Infinity)).toBeLessThan(0.02);
});

test('draws that were copied as often as they weigh make no single values', () => {
  // Makes 4 values ten times, 36 twice and 880 once: 992 draws. Ten copies weigh about 0.01, below
  // the 0.02 that a value inside the range needs to count as single.
  const copied = Array.from({ length: 920 }, (_, i) => Array(i < 4 ? 10 : i < 40 ? 2 : 1).fill(normal()));
  const pictureFrom = (least: number) => {
    const draws = sortDraws(Float64Array.from(copied.flat(), (x) => Math.max(least, x)));
    return pictureOfDraws(draws, { whole: false, effective: 900 })!;
  };
  // Cutting at -1.7 heaps up about 4% of the draws, at -2.4 only about 0.8%. The latter is too
  // light by weight and is kept because it lies at the end of the draws.
  const pictures = [-Infinity, -1.7, -2.4].map(pictureFrom);
  expect(pictures.map(({ points }) => points.map(([x]) => x))).toEqual([[], [-1.7], [-2.4]]);
  expect(pictures.map(humps)).toEqual([1, 1, 1]);
});

test('many draws show what only looks simple, and leave no gaps between each other', () => {
  const sloping = drawn(() => 10 * random() + 2 * random(), { count: 8000 });
  expect(sloping.curve.length).toBeGreaterThan(2);
  expect(sloping.curve.at(-1)![0]).toBeGreaterThan(11.5);
  const magnitudes = drawn(() => 10 ** (-12 * random()), { count: 64_000 });
  expect(magnitudes.points).toEqual([]);
  // The exponents are even over twelve decades, and this range covers three of them: 3 / 12 =
  // 0.25.
  expect(shareBetween(magnitudes, 1e-3, 1)).toBeCloseTo(0.25, 1);
  // The last point is left out, as a curve may end at 0; a 0 before it would be a gap.
  expect(magnitudes.curve.slice(0, -1).filter(([, height]) => height === 0)).toEqual([]);
});

test('counts lose the hills that chance makes, but keep a number that stands out', () => {
  const usual = drawn(() => poisson(30), { whole: true });
  expect([usual.step, humps(usual)]).toEqual([1, 1]);
  const capped = drawn(() => Math.min(20, poisson(20)), { whole: true });
  expect(capped.curve.at(-1)![0]).toBe(20);
  // About 53% of the counts reach 20 or more and are all put on 20, so smoothing must not flatten
  // the end.
  expect(capped.curve.at(-1)![1]).toBeGreaterThan(0.4);
  const rare = drawn(() => (random() < 0.9 ? 0 : 300 + poisson(30)), { whole: true });
  expect(shareBetween(rare, 0, 0)).toBeCloseTo(0.9, 1);
  expect(held(rare)).toBeCloseTo(1, 2);
  // Hardly a number of the rare ones comes twice, and one by one they would not be seen.
  const wide = drawn(() => (random() < 0.92 ? 0 : Math.round(1000 + 32 * normal())), { whole: true });
  expect([wide.points, wide.step]).toEqual([[], 1]);
  // The true height is about 0.08 / (32 × 2.5) = 0.001; half of it is enough to be seen.
  expect(lineHeight(wide.curve, 1000)).toBeGreaterThan(5e-4);
  const inSteps = drawn(() => 25 * poisson(12), { whole: true });
  expect(inSteps.points.every(([x]) => x % 25 === 0)).toBe(true);
  const squares = drawn(() => poisson(12) ** 2, { whole: true });
  // Squares have no common step, so a line would give chances to numbers that can't occur.
  expect([squares.curve, squares.points.every(([x]) => Number.isInteger(Math.sqrt(x)))]).toEqual([[], true]);
});

test.each([50_000, 5_000_000])('whole numbers up to %d are a line, beside one that stands out', (most) => {
  const customers = () => Math.floor((random() < 0.5 ? 0.1 : 1) * most * random());
  const wide = drawn(customers, { whole: true });
  expect([wide.points, humps(wide)]).toEqual([[], 1]);
  // Half of the draws lie below a tenth of the range, and a tenth of the other half too: 0.5 +
  // 0.05.
  expect(shareBetween(wide, 0, most / 10)).toBeCloseTo(0.55, 1);
  const mostlyNone = drawn(() => (random() < 0.8 ? 0 : customers()), { whole: true });
  expect(mostlyNone.points.map(([x]) => x)).toEqual([0]);
});

test('numbers that come again hold their share beside a wide range', () => {
  const many = { whole: true, count: 16_000 };
  const usual = drawn(() => (random() < 0.7 ? poisson(10) : Math.round(1e5 * exponential())), many);
  // Counts near 10 each pass the weight of a great heap, but their neighbours come about as often,
  // so none stands alone.
  expect(shareBetween(usual, 0, 60)).toBeCloseTo(0.7, 1);
  // One hump, without a gap where the most usual ones lie.
  expect([usual.points, humps(usual)]).toEqual([[], 1]);
  const single = drawn(() => (random() < 0.04 ? 777 : Math.round(60_000 * random())), many);
  // The repeated number adds 0.04 and the even rest 0.96 / 6 = 0.16. At 0.04 it is below the 0.05
  // for a single whole number, yet its share must not get lost.
  expect(shareBetween(single, 0, 10_000)).toBeCloseTo(0.2, 1);
});

test('infinite values leave the rest its own probability', () => {
  const draws = Float64Array.from({ length: 1000 }, (_, i) => (i % 4 ? normal() : Infinity));
  const picture = pictureOfDraws(sortDraws(draws), { whole: false, effective: 1000 })!;
  // Every fourth draw is infinite; the curve is scaled to the remaining 0.75 rather than to 1.
  expect(held(picture)).toBeCloseTo(0.75, 2);
});

const bins = (...ranges: [from: number, to: number, share: number][]) => ({
  kind: 'bins' as const,
  lower: Float64Array.from(ranges, ([from]) => from),
  upper: Float64Array.from(ranges, ([, to]) => to),
  shares: Float64Array.from(ranges, ([, , share]) => share),
});

test('ranges of discretisation keep their probability, smooth on slopes and sharp at jumps', () => {
  const slope = [0.02, 0.08, 0.2, 0.3, 0.22, 0.12, 0.06].map((share, i) => [i, i + 1, share] as const);
  const smooth = pictureOfMarginal(bins(...(slope as unknown as [number, number, number][])), false)!;
  for (const [from, to, share] of slope) expect(shareBetween(smooth, from, to)).toBeCloseTo(share, 2);
  expect(humps(smooth)).toBe(1);
  const cliff = pictureOfMarginal(
    bins([0, 0.5, 0.46], [0.5, 1, 0.46], [1, 500, 0.04], [500, 1000, 0.04]),
    false,
  )!;
  // No steps are given here: the fall at 1 is found from the heights, 0.92 on both sides of 0.5
  // and then about 0.00008.
  expect(shareBetween(cliff, 0, 1)).toBeCloseTo(0.92, 3);
  const typed = bins([0, 25, 0.175], [25, 50 - 1e-9, 0.175], [50 - 1e-9, 100, 0.3], [100, 200, 0.35]);
  const { curve } = pictureOfMarginal(typed, false, [0, 50, 100])!;
  // Heights are 0.175 / 25, 0.3 / 50 and 0.35 / 100. They differ too little to be taken for jumps,
  // so only the known steps keep them level up to the edge. The bound just below 50 is first moved
  // onto the step.
  expect([1, 49, 51, 99, 101, 199].map((x) => lineHeight(curve, x).toFixed(4))).toEqual(
    ['0.0070', '0.0060', '0.0035'].flatMap((height) => [height, height]),
  );
  // However far the last state reaches.
  const far = bins([0, 0.5, 0.35], [0.5, 1, 0.35], [1, 100, 0.2], [100, 1e11, 0.1]);
  // The trace within which bounds move to a step is limited by the distance to the next step.
  // Measured by the whole width it would be 100, and the ranges below 1 would collapse.
  expect(shareBetween(pictureOfMarginal(far, false, [0, 1, 100])!, 0, 1)).toBeCloseTo(0.7, 3);
  const apart = pictureOfMarginal(bins([20, 30, 0.35], [30, 40, 0.45], [40, 60, 0], [60, 80, 0.2]), false)!;
  // Exactly 0, as the empty range becomes a stretch of its own whose heights all stay 0.
  expect(shareBetween(apart, 41, 59)).toBe(0);
  // Single bins and ranges of the same numbers in steps.
  const counted = bins(
    [0, 0, 0.2],
    [1, 24, 0],
    [25, 25, 0.3],
    [26, 49, 0],
    [50, 50, 0.3],
    [51, 74, 0],
    [75, 78, 0.2],
  );
  // The sure numbers 0, 25 and 50 give the step 25. The range from 75 to 78 holds one multiple of
  // it, so 75 gets its whole share.
  expect(pictureOfMarginal(counted, true)!.points.map(([x]) => x)).toEqual([0, 25, 50, 75]);
});

test('typed ranges are steps', () => {
  const states = {
    labels: ['0 - 10', '10 - 50'],
    lower: Float64Array.of(0, 10),
    upper: Float64Array.of(10, 50),
  };
  // 0.2 / 10 and 0.8 / 40 are the same height, so the bound at 10 leaves no point.
  expect(pictureOfStates(states, [0.2, 0.8], false).curve).toEqual([
    [0, 0.02],
    [50, 0.02],
  ]);
  // With 0.6 / 10 against 0.4 / 40, the bound appears twice, which draws an upright fall.
  expect(pictureOfStates(states, [0.6, 0.4], false).curve).toEqual([
    [0, 0.06],
    [10, 0.06],
    [10, 0.01],
    [50, 0.01],
  ]);
});
