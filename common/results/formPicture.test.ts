/*
 * Holds drawn pictures of exact laws against the laws themselves: probability up to a place,
 * number of humps and number of curve points. Further cases cover single values, whole numbers,
 * and the far tails for logarithmic axes, where an unknown law must give undefined and not throw.
 */
import { expect, test } from 'vitest';
import type { ExactForm, LawPicture, MixtureComponent } from '../document/resultTypes';
import { exactDistribution } from './exactForm';
import { farPicture, pictureOfForm } from './formPicture';
import { countPeaks } from './kernelDensity';
import { shareBetween } from './lawPicture';

const mixture = (...components: [family: string, params: number[], weight: number][]): ExactForm => ({
  kind: 'mixture',
  components: components.map(([family, params, weight]): MixtureComponent => ({ family, params, weight })),
});
/**
 * Reads the probability off the picture, points and curve together, as the counterpart of the
 * law's cdf.
 */
const upTo = (picture: LawPicture, x: number) => shareBetween(picture, -Infinity, x);

test.each<[string, ExactForm, number]>([
  ['a bell far from 0', mixture(['Normal', [1e6, 1], 1]), 1],
  ['a long tail', mixture(['Pareto', [1, 1.5], 1]), 1],
  ['a jump at each end', mixture(['Uniform', [10, 20], 1]), 1],
  ['a rise without end', mixture(['Beta', [0.1, 5], 1]), 1],
  ['one at each end', mixture(['Beta', [0.5, 0.5], 1]), 2],
  ['a rare catastrophe', mixture(['Normal', [5, 1], 0.92], ['Normal', [5000, 1e6], 0.08]), 1],
  ['two humps', mixture(['Normal', [20, 4], 0.5], ['Normal', [60, 25], 0.5]), 2],
  ['one even law over another', mixture(['Uniform', [0, 1], 0.92], ['Uniform', [0, 1000], 0.08]), 1],
])('the picture of %s has all probability where the law has it', (_, form, humps) => {
  const picture = pictureOfForm(form, false)!;
  const law = exactDistribution(form);
  expect(upTo(picture, Infinity)).toBeCloseTo(1, 2);
  // The precision of 1.7 digits allows a difference of about 0.01, half of 10 ** -1.7.
  for (const share of [0.02, 0.1, 0.3, 0.5, 0.7, 0.9, 0.95, 0.98])
    expect(upTo(picture, law.quantile(share))).toBeCloseTo(share, 1.7);
  // Too coarse a line could lose a hump and a badly placed one could add some, while the limit
  // below keeps the halving of pieces in check.
  expect(countPeaks(picture.curve.map(([, height]) => height))).toBe(humps);
  expect(picture.curve.length).toBeLessThan(250);
});

test('single values stand beside the rest, and those that differ by rounding are one', () => {
  // 0.1 + 0.2 is 0.30000000000000004, and a normal law this narrow counts as one value. It joins
  // the 0.3 beside it, giving 0.1 + 0.1 = 0.2.
  const picture = pictureOfForm(
    mixture(
      ['Atom', [0], 0.5],
      ['Atom', [0.3], 0.1],
      ['Normal', [0.1 + 0.2, 4e-34], 0.1],
      ['Normal', [9, 1], 0.3],
    ),
    false,
  )!;
  expect(picture.points).toEqual([
    [0, 0.5],
    [0.3, 0.2],
  ]);
  expect(shareBetween(picture, 5, 13)).toBeCloseTo(0.3, 2);
});

test('whole numbers have their probabilities as heights, and those in larger steps stand alone', () => {
  const count = pictureOfForm(mixture(['Poisson', [12], 1]), true)!;
  expect(count).toMatchObject({ points: [], step: 1 });
  expect(count.curve.find(([x]) => x === 12)![1]).toBeCloseTo(0.1144, 3);
  const law = exactDistribution(mixture(['Poisson', [12], 1]));
  expect(upTo(count, 9)).toBeCloseTo(law.cdf(9), 2);
  // The values 0, 25 … 725 leave gaps between them, so all 30 become points and no curve remains.
  const values = Array.from({ length: 30 }, (_, i) => 25 * i);
  const inSteps = pictureOfForm({ kind: 'pmf', values, probs: values.map(() => 1 / 30) }, true)!;
  expect([inSteps.points.length, inSteps.curve.length]).toEqual([30, 0]);
});

test('rare values have a height too where an axis is logarithmic', () => {
  const exactForm = mixture(['LogNormal', [4, 1], 1]);
  const { curve } = farPicture({ exactForm }, false)!;
  // The share 1 - 1e-9 lies about 6 deviations out, near exp(4 + 6) ≈ 22 000; at 1 - 1e-4 it would
  // be near 2250.
  expect(curve.at(-1)![0]).toBeGreaterThan(10_000);
  // Logarithms are compared because heights this small would agree within any absolute tolerance.
  const [x, height] = curve.findLast(([, each]) => each > 1e-9)!;
  expect(Math.log(height)).toBeCloseTo(exactDistribution(exactForm).logDensity(x), 2);
  expect(farPicture({ exactForm: mixture(['Nobody', [1], 1]) }, false)).toBeUndefined();
});
