/*
 * Reads values at percents and percents of values from several sources, and checks which source
 * answers and what a reading says when none reaches far enough. A percentile grid, particle draws,
 * bins and an exact law are passed in different combinations, with the grid and bins at the top
 * shared by several cases. The later cases build their percentiles from a known law, so that
 * readings between them can be held against its true values.
 */
import { expect, it } from 'vitest';
import type { ExactForm } from '../document/resultTypes';
import { exactDistribution } from './exactForm';
import { buildMarginalBins } from './marginalBins';
import {
  binsOrGridPercentile,
  gridValueAt,
  percentileOfValue,
  quantileAt,
  valueAtPercentile,
} from './percentileReading';
import {
  distributionScale,
  formatRelativeToScale,
  formatVariance,
  percentileReadText,
  quantileReadText,
} from './resultTexts';

// Evenly spread.
const statistics = { percentiles: { '99.95': 21.1, '5': 0, '50': 10 } };
/**
 * The bins disagree with the grid, so a reading shows its source: at 27.5 percent they would give
 * 27.5, the grid gives 5.
 */
const bins = buildMarginalBins([{ label: '0 - 100', value: 1 }], false)!;

it('reads inside the grid, and says when a reading lies beyond it', () => {
  expect(valueAtPercentile(27.5, { statistics, bins }).value).toBeCloseTo(5);
  expect(percentileOfValue(5, { statistics, bins }).pct).toBeCloseTo(27.5);
  const beyond = quantileAt(99.99, { statistics, bins });
  expect(beyond).toEqual({ x: 21.1, read: { value: null, source: 'outside', side: 'above', edge: 99.95 } });
  expect(quantileReadText(beyond.read, String)).toBe('beyond P99.95');
  expect(percentileReadText(percentileOfValue(-1, { statistics }))).toBe('<5.0%');
});

it('takes particle draws before it gives up or turns to the bins', () => {
  const samples = [40, 10, 30, 20];
  expect(valueAtPercentile(50, { samples, bins })).toEqual({ value: 25, source: 'population' });
  // The grid ends at 99.95 percent, so the largest draw answers here; likewise 35 below lies past
  // the grid's last value, 21.1.
  expect(valueAtPercentile(100, { statistics, samples }).value).toBe(40);
  expect(percentileOfValue(35, { statistics, samples })).toEqual({ pct: 75, source: 'population' });
  expect(valueAtPercentile(50, { bins })).toEqual({ value: 50, source: 'bins' });
  expect(valueAtPercentile(50, {})).toEqual({ value: null, source: 'none' });
});

it('knows no number for percents of what never happens', () => {
  const times = buildMarginalBins(
    [
      { label: '0 - 10', value: 0.4 },
      { label: 'Infinity', value: 0.6 },
    ],
    false,
  )!;
  expect(valueAtPercentile(20, { bins: times }).value).toBe(5);
  // The finite mass ends at 40 percent, so 75 percent falls among what never happens.
  expect(quantileReadText(valueAtPercentile(75, { bins: times }), String)).toBe('∞');
});

it('reads statistics only inside their grid, but a bare grid up to its ends', () => {
  expect(gridValueAt(statistics, 1)).toBeNull();
  expect(
    gridValueAt(
      [
        [5, 0],
        [50, 10],
      ],
      1,
    ),
  ).toBe(0);
  expect(gridValueAt([], 1)).toBeNaN();
});

it('writes rounding noise as 0', () => {
  expect(distributionScale({ iqr: 1, median: 0, mode: 1e7 })).toBe(1);
  expect(distributionScale({ iqr: 1, mode: 5 })).toBe(5);
  expect([1e-13, 2e-9].map((x) => formatRelativeToScale(x, 0))).toEqual(['0', '2e-9']);
  expect(formatRelativeToScale(5e-10, 1)).toBe('0');
  // A variance has the size of the figures' squares.
  expect([4e-18, 1e-40].map((x) => formatVariance(x, 2e-9))).toEqual(['4e-18', '0']);
});

it('counts a value with all the probability that it holds', () => {
  // The value is 0 from 0 up to 50 percent, and the reading has to be the upper end of that flat
  // stretch.
  const half = { percentiles: Object.fromEntries([0, 25, 50, 75, 100].map((p) => [p, Math.max(0, p - 50)])) };
  expect(percentileOfValue(0, { statistics: half as never }).pct).toBe(50);
  const counts = [0.05, 0.15, 0.8].map((value, i) => ({ label: `${i} - ${i}`, value }));
  const whole = buildMarginalBins(counts, true)!;
  expect([0, 1, 1.5, 2].map((value) => Math.round(percentileOfValue(value, { bins: whole }).pct!))).toEqual([
    5, 20, 20, 100,
  ]);
  // A grid knows them only to its nearest percent.
  const coarse = { percentiles: { '5': 0, '50': 2, '95': 2 } };
  // A straight line between the grid's pairs would put 1.5 at 38.75 percent; the bins count 0 and
  // 1 in full, 5 + 15.
  expect(binsOrGridPercentile(whole.bins, 1.5, coarse as never).pct).toBeCloseTo(20);
});

const percents = [0.1, 0.5, 1, 5, 10, 20, 30, 40, 50, 60, 70, 80, 90, 95, 98, 99, 99.5, 99.9, 99.95, 99.99];

/**
 * Without `told` the percentiles stay the same but the law is left out, as for a result that was
 * only sampled.
 */
function toldLaw(family: string, params: number[], told = true) {
  const exactForm: ExactForm = { kind: 'mixture', components: [{ family, params, weight: 1 }] };
  const { quantile } = exactDistribution(exactForm);
  const percentiles = Object.fromEntries(percents.map((percent) => [percent, quantile(percent / 100)]));
  return { percentiles, ...(told && { exact: true, exactForm }) };
}

it('reads between the percentiles that were told as the law runs there', () => {
  const loss = toldLaw('LogNormal', [8, 1]);
  const drawn = toldLaw('LogNormal', [8, 1], false);
  for (const [percent, value] of [
    [99.6, 42_280],
    [99.8, 53_006],
    [99.97, 92_191],
  ]) {
    // Four digits allow an error of 0.00005, the 1.9 further down about 0.006. A straight line
    // from P99.5 to P99.9 would give some 45,760 at 99.6 percent, about 8 percent too much, and
    // fail both.
    expect(valueAtPercentile(percent, { statistics: loss }).value! / value).toBeCloseTo(1, 4);
    expect(percentileOfValue(value, { statistics: loss }).pct).toBeCloseTo(percent, 4);
    // Draws tell no law, but their tail has a shape.
    expect(valueAtPercentile(percent, { statistics: drawn }).value! / value).toBeCloseTo(1, 1.9);
    expect(percentileOfValue(value, { statistics: drawn }).pct).toBeCloseTo(percent, 1.9);
  }
});

it('has whole percentiles for whole numbers, with a known law or without', () => {
  const counts = toldLaw('Poisson', [3]);
  const { mass } = exactDistribution(counts.exactForm!);
  const values = Array.from({ length: 15 }, (_, i) => ({ label: String(i), value: mass(i) }));
  const bins = buildMarginalBins(values, true)!;
  const { percentiles } = counts;
  // The second source has the same percentiles without the law, so the bins have to supply the
  // steps between them.
  for (const source of [{ statistics: counts }, { statistics: { percentiles }, bins }]) {
    // Up to 3 the law holds about 64.7 percent and up to 7 about 98.8, so 64.8 and 98.9 lie just
    // past a step and must give the next number.
    const read = [62, 64.8, 98.5, 98.9].map((percent) => valueAtPercentile(percent, source).value);
    expect(read).toEqual([3, 4, 7, 8]);
  }
});
