/*
 * Checks the texts a user reads or copies from a result: tables of marginals, the precision beside
 * a state, and rows of statistics. The functions are called directly with small results made by
 * hand, so nothing is rendered and no engine runs. The later tests share one distribution and one
 * sampled summary, and replace just the parts they are about. Expected texts are mostly written
 * out in full, so a change in rounding or wording shows up here.
 */
import { expect, test } from 'vitest';
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { marginalBins } from '../../../common/results/marginalBins';
import { formatProbability } from '../../engine/figures/figureTexts';
import { wilsonUpperBound } from '../../engine/figures/unreachedStates';
import { marginalsTsv } from './marginalsTable';
import { statePrecision, stateProbabilitiesTsv } from './StateProbabilitiesCard';
import { parsePercentileList, type StatisticsSource, statisticsOf, statisticsTsv } from './statisticsRows';

test('copied marginals: open ranges have no middle, single values no density, and no cell is a formula', () => {
  const intervals = [
    { label: '-Infinity - 0', value: 0.25 },
    { label: '0 - 2', value: 0.5 },
    { label: '1 - 1', value: 1e-7 },
  ];
  // For "0 - 2" the middle is (0 + 2) / 2 = 1 and the density 0.5 / 2 = 0.25. The open range keeps
  // both cells empty, so its columns still line up with the heads.
  expect(marginalsTsv(intervals, { intervals: true, integer: false }).split('\n')).toEqual([
    'Interval\tMid point\tProbability\tDensity',
    'minus infinity - 0\t\t0.25\t',
    '0 - 2\t1\t0.5\t0.25',
    '1\t1\t1e-7\t',
  ]);
  // The first two labels begin with characters that a spreadsheet reads as a formula, and the
  // third holds the characters that separate cells and rows.
  const states = [
    { label: '=SUM', value: 0.5 },
    { label: '-1', value: 0.25 },
    { label: 'a\tb\nc', value: 0.25 },
  ];
  expect(marginalsTsv(states, { intervals: false, integer: false })).toBe(
    "State\tProbability\n'=SUM\t0.5\n'-1\t0.25\na b c\t0.25",
  );
});

test('the density of a range of whole numbers is that of each of them', () => {
  // Both ends count for whole numbers: 4 - 0 + 1 = 5 values, so 0.5 / 5 = 0.1. Taken as a
  // continuous range it would be 0.5 / 4 = 0.125.
  const text = marginalsTsv([{ label: '0 - 4', value: 0.5 }], { intervals: true, integer: true });
  expect(text.split('\n')[1]).toMatch(/\t0.5\t0.1$/);
});

test('what stands beside a state depends on the particles behind it', () => {
  const figure = {
    particles: 1000,
    display: 'interval' as const,
    sampled: true,
    impossible: false,
    error: 0.01,
  };
  // Four runs tell an error less surely than many.
  expect(statePrecision({ ...figure, value: 0.4, replicates: 4 })?.text).toBe('±0.02353');
  // The same error of 0.01 is multiplied by 1.645 here and by about 2.353 with four replicates.
  expect(statePrecision({ ...figure, value: 0.4, replicates: 30 })?.text).toBe('±0.01645');
  expect(statePrecision({ ...figure, value: 0.4, display: 'se' })?.text).toBe('±0.01');
  // About 4 of 1000 particles are in this state, and an upper bound replaces the ± figure.
  expect(statePrecision({ ...figure, value: 0.004 })?.text).toBe(
    `≤ ${formatProbability(wilsonUpperBound(0.004, 1000))}`,
  );
  expect(statePrecision({ ...figure, value: 0, impossible: true })?.text).toBe('logical zero');
  expect(statePrecision({ ...figure, value: 0.4, sampled: false, error: undefined })).toBeNull();

  const result = {
    resultValues: [
      { label: 'low', value: 0.004 },
      { label: 'never', value: 0 },
    ],
    summaryStatistics: { impossibleStates: ['never'] },
  };
  // The impossible state shows its reason in the error column instead of its error of 0.
  expect(stateProbabilitiesTsv(result, [0.002, 0], 'se')).toBe(
    'State\tProbability\t± SE\nlow\t0.004\t0.002\nnever\t0\tlogical zero',
  );
  expect(stateProbabilitiesTsv(result, undefined, 'se').split('\n')[0]).toBe('State\tProbability');
});

const bins = marginalBins([
  { label: '0 - 1', value: 0.5 },
  { label: '1 - 2', value: 0.5 },
])!;
/**
 * Percentiles are known from 5 to 95 only, which leaves P99 out of reach, and the median has an
 * error made large on purpose.
 */
const sampled: SummaryStatistics = {
  mean: 1,
  standardDeviation: 0.5,
  particleSamplingError: 0.01,
  percentiles: { 5: 0.1, 50: 1, 95: 1.9 },
  percentileSamplingErrors: { 50: 0.9 },
};
/**
 * A changed property replaces the default as a whole: statistics passed here are not merged with
 * the sampled ones.
 */
const statistics = (changes: Partial<StatisticsSource>) =>
  statisticsOf({
    bins,
    statistics: sampled,
    percentiles: [95, 99],
    context: { sampled: true, reps: 4, particles: 1000 },
    display: 'interval',
    ...changes,
  });

test('statistics keep the order typed, carry their errors, and say what they cannot read', () => {
  // Empty pieces, a word and a number above 100 drop out, and the rest is not sorted.
  expect(parsePercentileList('95, 5,, abc, 150, 50,')).toEqual([95, 5, 50]);
  expect(parsePercentileList(' ,')).toEqual([5, 25, 50, 75, 95]);
  const { rows } = statistics({});
  const byLabel = Object.fromEntries(rows.map((row) => [row.label, row]));
  expect(Object.keys(byLabel).slice(-2)).toEqual(['P95', 'P99']);
  expect(byLabel.Mean.errorText).toBe('±0.02353');
  // The interval is about 2.353 × 0.9 = 2.12, wider than both the median of 1 and the deviation of
  // 0.5.
  expect(byLabel.Median.readable).toBe(false);
  expect(byLabel.P99.text).toBe('beyond P95');
  const copied = statisticsTsv(rows, 'interval').split('\n');
  expect(copied[0]).toBe('Statistic\tValue\t± 90% interval');
  expect(copied.at(-1)).toBe('P99\tbeyond P95\t');
});

test('a tiny deviation has a variance', () => {
  const tiny = statistics({ statistics: { mean: 5e-8, standardDeviation: 3e-8, variance: 9e-16 } });
  // The fourth and fifth rows are the standard deviation and the variance.
  expect(tiny.rows.slice(3, 5).map(({ text }) => text)).toEqual(['3e-8', '9e-16']);
  // Rounding can leave a point value with a variance that is not quite zero, and it should still
  // read as 0.
  const point = statistics({ statistics: { mean: 25, median: 25, standardDeviation: 0, variance: 1e-33 } });
  expect(point.rows[4].text).toBe('0');
});

test('each statistic of an exact result has the numerical error that belongs to it', () => {
  const { rows } = statistics({
    statistics: { ...sampled, exact: true },
    percentiles: [95],
    bound: { mean: 0.001, sd: 0.002, percentile: 0.003 },
  });
  // Reads the number after ± out of the tip, undefined where the tip has none.
  const errors = rows.map(({ label, tip }) => [label, /±(\S+)/.exec(tip)?.[1]]);
  expect(errors).toEqual([
    ['Mean', '0.001'],
    ['Median', '0.003'],
    ['Mode', undefined],
    ['Std dev', '0.002'],
    ['Variance', undefined],
    ['P95', '0.003'],
  ]);
});

test('an exact figure tells its numerical error, a missing moment its reason', () => {
  const exact = { ...sampled, exact: true };
  const { rows } = statistics({ statistics: exact, bound: { mean: 3.4e-4 } });
  expect(rows[0]).toMatchObject({ tip: expect.stringContaining('at most ±0.0003') });
  // No row has an error, so the column is left out although a display of errors was chosen.
  expect(statisticsTsv(rows, 'se').split('\n')[0]).toBe('Statistic\tValue');
  const heavy = statistics({ statistics: { momentsReason: 'the tail is too heavy' } }).rows[0];
  expect(heavy).toMatchObject({ text: 'no finite mean', tip: 'the tail is too heavy' });
});
