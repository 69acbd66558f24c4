import { expect, it } from 'vitest';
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

const statistics = { percentiles: { '99.95': 30, '5': 0, '50': 10 } };
const bins = buildMarginalBins([{ label: '0 - 100', value: 1 }], false)!;

it('reads inside the grid, and says when a reading lies beyond it', () => {
  expect(valueAtPercentile(27.5, { statistics, bins })).toEqual({ value: 5, source: 'grid' });
  expect(percentileOfValue(5, { statistics, bins })).toEqual({ pct: 27.5, source: 'grid' });
  const beyond = quantileAt(99.99, { statistics, bins });
  expect(beyond).toEqual({ x: 30, read: { value: null, source: 'outside', side: 'above', edge: 99.95 } });
  expect(quantileReadText(beyond.read, String)).toBe('beyond P99.95');
  expect(percentileReadText(percentileOfValue(-1, { statistics }))).toBe('<5.0%');
});

it('takes particle draws before it gives up or turns to the bins', () => {
  const samples = [40, 10, 30, 20];
  expect(valueAtPercentile(50, { samples, bins })).toEqual({ value: 25, source: 'population' });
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
  expect(quantileReadText(valueAtPercentile(75, { bins: times }), String)).toBe('beyond P40');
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
  const half = { percentiles: Object.fromEntries([0, 25, 50, 75, 100].map((p) => [p, Math.max(0, p - 50)])) };
  expect(percentileOfValue(0, { statistics: half as never }).pct).toBe(50);
  const counts = [0.05, 0.15, 0.8].map((value, i) => ({ label: `${i} - ${i}`, value }));
  const whole = buildMarginalBins(counts, true)!;
  expect([0, 1, 1.5, 2].map((value) => Math.round(percentileOfValue(value, { bins: whole }).pct!))).toEqual([
    5, 20, 20, 100,
  ]);
  // A grid knows them only to its nearest percent.
  const coarse = { percentiles: { '5': 0, '50': 2, '95': 2 } };
  expect(binsOrGridPercentile(whole.bins, 1.5, coarse as never).pct).toBeCloseTo(20);
});
