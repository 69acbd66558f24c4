/*
 * Draws large samples from known laws and checks the curves, hump counts and shapes made from them
 * against figures that follow from those laws. Some samples go straight to the kernel estimate or
 * the shape recognition; whole numbers first become a histogram, whose shares are turned back into
 * counts before smoothing. Small handmade curves cover the trimming and interpolation, where exact
 * results can be stated.
 */
import { expect, it } from 'vitest';
import type { CurvePoint } from '../document/resultTypes';
import { seededRandom } from '../learning/seededRandom';
import { binsPeakCount } from './binShapes';
import {
  integerSmoothCurve,
  monotoneDensityCurve,
  smoothStepCurve,
  validatedDensityCurve,
} from './densityCurves';
import { countPeaks, kernelDensity } from './kernelDensity';
import { buildMarginalBins } from './marginalBins';
import { recogniseSampleShape } from './sampleShape';

/**
 * The tests share this one generator, so a draw added or moved in one changes the samples of those
 * after it.
 */
const { rnd: random, gauss: normal } = seededRandom();
const draws = (count: number, draw: () => number) => Array.from({ length: count }, draw);

/** A result as the engine gives it for an integer node: the share of the draws that have each value. */
function histogram(sample: number[]) {
  // Each share is a multiple of one draw's weight, which lets `countedDraws` recover the counts.
  const counts = new Map<number, number>();
  for (const value of sample) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts]
    .sort(([a], [b]) => a - b)
    .map(([value, count]) => ({ label: String(value), value: count / sample.length }));
}

const area = (curve: CurvePoint[]) =>
  curve.slice(1).reduce((sum, [x, y], i) => sum + ((x - curve[i][0]) * (y + curve[i][1])) / 2, 0);

it('finds the density behind a sample, also at an end that it does not pass', () => {
  const bell = kernelDensity(draws(4000, normal))!;
  expect(area(bell)).toBeCloseTo(1, 1);
  expect(Math.max(...bell.map(([, y]) => y))).toBeCloseTo(0.4, 1);

  const exponential = kernelDensity(
    draws(4000, () => -Math.log(1 - random())),
    { lower: 0 },
  )!;
  expect(exponential[0][0]).toBe(0);
  // The true density at 0 is 1; a kernel that spilled over the end would show about half of that.
  expect(exponential[0][1]).toBeGreaterThan(0.75);
  expect(area(exponential)).toBeCloseTo(1, 1);
  expect(kernelDensity(Array<number>(16).fill(3))).toBeNull();

  // Twelve powers of ten, each as likely: the long tail is no row of needles, one for each draw.
  const crowded = kernelDensity(
    draws(4000, () => 10 ** (-12 * random())),
    { lower: 0, upper: 1 },
  )!;
  // The true density is 1 / (12 ln(10) x), about 0.18 at x = 0.2, so gaps between needles would
  // fall below this floor.
  expect(Math.min(...crowded.flatMap(([x, y]) => (x > 0.1 && x < 0.2 ? [y] : [])))).toBeGreaterThan(0.05);
});

it('counts humps, not the noise of a sample', () => {
  expect([countPeaks([1, 0.5, 1]), countPeaks([1, 0.7, 1])]).toEqual([2, 1]);
  const one = histogram(draws(1000, () => Math.round(500 + 30 * normal())));
  const two = histogram(draws(1000, () => Math.round((random() < 0.5 ? 400 : 600) + 25 * normal())));
  // Neighbouring values are pooled to about 25 draws a group: 190 cells with 1000 draws give 4.75,
  // so five values each.
  expect(binsPeakCount(buildMarginalBins(one, true)!)).toBe(1);
  expect(binsPeakCount(buildMarginalBins(two, true)!)).toBe(2);
  expect(area(integerSmoothCurve(one, 1)!)).toBeCloseTo(1, 1);
  // Two humps rule out smoothing, so there is no curve at all.
  expect(integerSmoothCurve(two, 1)).toBeUndefined();
});

it('draws no curve that contradicts the bins', () => {
  const curve: CurvePoint[] = [
    [-1, 0],
    [0, 0.5],
    [1, 0.5],
    [2, 0.5],
    [3, 0],
  ];
  const bins = [{ label: '0 - 2', value: 1 }];
  expect(validatedDensityCurve(curve, bins)).toEqual([
    [0, 0.5],
    [1, 0.5],
    [2, 0.5],
  ]);
  const withPoint = [
    { label: '0 - 2', value: 0.95 },
    { label: '2', value: 0.05 },
  ];
  // The curve's area of 1 exceeds 1 - 0.05 / 2 = 0.975, so it claims mass that the point at 2
  // holds.
  expect(validatedDensityCurve(curve, withPoint)).toBeUndefined();
  expect(validatedDensityCurve(curve, [{ label: '9 - 10', value: 1 }])).toBeUndefined();
});

it('smooths steps without new humps', () => {
  const steps = [1, 3, 4, 2].flatMap((y, i): CurvePoint[] => [
    [i, y],
    [i + 0.9, y],
  ]);
  const smooth = smoothStepCurve(steps);
  expect([smooth[0][0], smooth.at(-1)![0]]).toEqual([0, 3.9]);
  // The tangent is 0 where the slope changes sign, so the line turns exactly at the highest step's
  // middle.
  expect(Math.max(...smooth.map(([, y]) => y))).toBe(4);
  const flat = monotoneDensityCurve(
    [
      [0, 0],
      [1, 0],
      [2, 5],
      [3, 5],
    ],
    8,
  );
  expect(flat.every(([, y]) => y >= 0 && y <= 5)).toBe(true);
});

it('recognises plain laws, and nothing in others', () => {
  const facts = (mean: number, variance: number) => ({ mean, variance, effectiveN: 2000 });
  expect(recogniseSampleShape(draws(2000, normal), facts(0, 1))?.kind).toBe('normal');
  expect(recogniseSampleShape(draws(2000, random), facts(0.5, 1 / 12))?.kind).toBe('uniform');
  const triangle = recogniseSampleShape(
    draws(2000, () => random() + random()),
    {
      ...facts(1, 1 / 6),
      triangle: true,
      lower: 0,
      upper: 2,
    },
  );
  expect(triangle).toEqual({ kind: 'triangle', a: 0, m: 1, b: 2 });
  // Mean 1/5 and variance 1/9 - 1/25 fit the draws, so only their shape can rule out a plain law.
  expect(
    recogniseSampleShape(
      draws(2000, () => random() ** 4),
      facts(0.2, 0.071),
    ),
  ).toBeNull();
});

it('sinks where the draws of a whole number thin out, and stays up where they end at once', () => {
  const ends = (draw: () => number) => {
    const curve = integerSmoothCurve(histogram(draws(4000, draw)), 1)!;
    return [curve[0][1], curve.at(-1)![1]];
  };
  const bell = ends(() => Math.round(100 + 15 * normal()));
  // The bell's peak is about 0.027, so its ends must sink to a small fraction of that.
  expect(Math.max(...bell)).toBeLessThan(0.001);
  // A thirtieth of the draws stands at 0.
  expect(ends(() => Math.floor(-30 * Math.log(1 - random())))[0]).toBeGreaterThan(0.025);
});
