/*
 * Checks mixtures of weighted components against values worked out by hand: their law, their
 * distribution function and the curve drawn for their density. Point masses count towards the
 * distribution function but stay out of the curve, so a curve's area is the continuous weight
 * alone. The last test reads a tabulated law directly, without a mixture.
 */
import { expect, it } from 'vitest';
import type { ExactForm, MixtureComponent } from '../document/resultTypes';
import { exactMixtureCdf, mixtureDensityCurve, mixtureLaw } from './exactMixture';
import { tabulatedCdf, tabulatedDensity } from './tabulatedLaw';

const mixture = (...components: MixtureComponent[]): ExactForm => ({ kind: 'mixture', components });
/**
 * Trapezoid rule. The slice shifts the index by one, so curve[i] is the point before [x, y].
 */
const area = (curve: [number, number][]) =>
  curve.slice(1).reduce((sum, [x, y], i) => sum + ((x - curve[i]![0]) * (y + curve[i]![1])) / 2, 0);

it('draws the density beside a point mass', () => {
  // Weights are relative: 3 and 7 become 0.3 and 0.7. The normal law takes its variance, so 4
  // means a standard deviation of 2.
  const form = mixture(
    { family: 'Atom', params: [0], weight: 3 },
    { family: 'Normal', params: [5, 4], weight: 7 },
  );
  expect(mixtureLaw(form)).toMatchObject({ atoms: [{ x: 0, w: 0.3 }], continuousWeight: 0.7 });
  const curve = mixtureDensityCurve(form)!;
  expect(area(curve)).toBeCloseTo(0.7, 2);
  expect(curve[0]![0]).toBeCloseTo(5 - 2 * 3.2905, 3); // the range is that of the normal law alone
  // The atom at 0 is included, and 0 lies 2.5 deviations below the mean.
  expect(exactMixtureCdf(form)!(0)).toBeCloseTo(0.3 + 0.7 * 0.00621, 5);
});

it('rescales a truncated component to its window', () => {
  const form = mixture({ family: 'Exponential', params: [1], weight: 1, truncation: [1, null] });
  const law = mixtureLaw(form)!;
  expect(law.pdf(0.99)).toBe(0);
  // The window from 1 upwards holds exp(-1), so exp(-2) / exp(-1) remains.
  expect(law.pdf(2)).toBeCloseTo(Math.exp(-1), 12);
});

it('shows the step between two pieces and closes the gap that rounding left', () => {
  // The pieces have densities 1/4 and 3/4, and the first ends 4e-9 short of 1. A gap left open
  // would pull the minimum down to 0.
  const form = mixture(
    { family: 'Tabulated', params: [0, 0.25 - 1e-9, 0.25, 0.5, 0.75, 1], weight: 1 },
    { family: 'Tabulated', params: [1, 0.5, 0.5, 1], weight: 3 },
  );
  const curve = mixtureDensityCurve(form, 80, [0, 2])!;
  const nearStep = curve.filter(([x]) => Math.abs(x - 1) < 1e-6).map(([, y]) => y);
  expect(Math.min(...nearStep)).toBeCloseTo(0.25, 6);
  expect(Math.max(...nearStep)).toBeCloseTo(0.75, 6);
});

it('follows a law that falls steeply beside a long tail', () => {
  const curve = mixtureDensityCurve(mixture({ family: 'LogNormal', params: [0, 2], weight: 1 }))!;
  expect(area(curve)).toBeCloseTo(1, 1);
});

it('gives no law when a component has none or all of it is points', () => {
  const normal = { family: 'Normal', params: [0, 1], weight: 1 };
  const forms = [
    undefined,
    mixture(),
    mixture({ family: 'Atom', params: [1], weight: 1 }),
    mixture(normal, { family: 'Poisson', params: [4], weight: 1 }),
    mixture(normal, { family: 'Atom', params: [], weight: 1 }),
  ];
  expect(forms.map((form) => mixtureDensityCurve(form))).toEqual([null, null, null, null, null]);
});

it('reads a tabulated law as a smooth density with the cells’ probabilities', () => {
  // Start, cell width, then the cumulative share at each cell's end. The cell from 1 to 2 holds
  // 0.6 - 0.1 = 0.5, and half of it by 1.5 gives 0.35.
  const law = [0, 1, 0.1, 0.6, 1];
  const places = Array.from({ length: 1001 }, (_, i) => 1 + i / 1000);
  const density = places.map((x): [number, number] => [x, tabulatedDensity(law, x)]);
  expect(area(density)).toBeCloseTo(0.5, 6);
  expect([tabulatedDensity(law, 3), tabulatedDensity(law, -0.1)]).toEqual([0, 0]);
  expect([tabulatedCdf(law, 0), tabulatedCdf(law, 1.5), tabulatedCdf(law, 3)]).toEqual([0, 0.35, 1]);
});
