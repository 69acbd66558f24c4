/*
 * Checks the example data of the catalogue, together with the generator and the stored series
 * behind them. Entries are looked up by kind, their CSV text is parsed or matched line by line,
 * and shapes, ranges and repeatability are compared with fixed figures. For the kinds named here,
 * a change of columns, row count or origin has to be made in these figures too.
 */
import { expect, test } from 'vitest';
import { parseDelimitedText } from '../files/delimitedText';
import { COAL_DISASTERS } from './coalDisasters';
import { exampleSeriesCsv, salesAdvertsExampleCsv } from './exampleSeries';
import { seededRandom } from './seededRandom';
import { seriesKindEntry, TimeSeriesCatalogue } from './timeSeriesCatalogue';
import { WEEK_ENDINGS, WEEKLY_RETURNS } from './weeklyReturns';

// The state times the multiplier can reach about 2^61, past the 2^53 up to which doubles hold each
// whole number, so low digits are rounded and the rounding feeds the next draw.
test('the generator keeps the rounding of floating-point arithmetic', () => {
  const { rnd } = seededRandom();
  const draws = Array.from({ length: 1000 }, rnd);
  // Exact whole-number arithmetic would give 0.7468… here.
  expect(draws.at(-1)).toBe(435338496 / 2 ** 31);
});

test.each([
  ['ar', 'month,value', 120],
  ['seasonal', 'month,value', 96],
  ['garch', 'day,return', 500],
  ['stochasticVolatility', 'week_ending,return_pct', 520],
  ['counts', 'year,disasters', 112],
  ['proportions', 'week,positives,tested', 52],
  ['var', 'month,sales,adverts', 120],
  ['tracking', 'time,position', 60],
  ['timeVaryingRegression', 'month,value,x', 85],
  ['commonTrend', 'month,gauge_a,gauge_b,gauge_c', 96],
])('the example of %s has the columns %s and %i rows', (kind, header, count) => {
  const { columns, rows } = parseDelimitedText(seriesKindEntry(kind)!.example)!;
  expect([columns.join(','), rows.length]).toEqual([header, count]);
  expect(rows.flat().every((cell) => cell !== 'NaN')).toBe(true);
});

test('forecast rows hold only the regressor', () => {
  const lines = seriesKindEntry('timeVaryingRegression')!.example.split('\n');
  // Index 0 is the header, so index 80 is the last row that has a value.
  expect(lines[80]).toMatch(/^80,-?\d\.\d{3},-?\d\.\d{3}$/);
  // Five rows are left of the 85; a newline at the end of the text would add an empty sixth and
  // fail this.
  expect(lines.slice(81).map((line) => /^\d+,,-?\d\.\d{3}$/.test(line))).toEqual(Array(5).fill(true));
});

test('no survey finds more positives than it tested', () => {
  for (const [, positives, tested] of parseDelimitedText(seriesKindEntry('proportions')!.example)!.rows) {
    expect(Number(tested)).toBeGreaterThanOrEqual(900);
    expect(Number(tested)).toBeLessThan(1100);
    // Even at a 6% share only about 5.9% test positive, far below a quarter.
    expect(Number(positives)).toBeLessThan(Number(tested) / 4);
  }
});

test('a series is the same each time and keeps no trailing zeros', () => {
  expect(exampleSeriesCsv('arma')).toBe(exampleSeriesCsv('arma'));
  // Matches 12.0 and 12.50 but not 12.5.
  expect(salesAdvertsExampleCsv()).not.toMatch(/\.\d?0(,|\n|$)/);
});

test('the stored data are whole', () => {
  expect(COAL_DISASTERS.reduce((sum, count) => sum + count, 0)).toBe(191);
  expect([WEEKLY_RETURNS.length, WEEK_ENDINGS[0], WEEK_ENDINGS.at(-1)]).toEqual([
    520,
    '2016-10-21',
    '2026-10-02',
  ]);
  expect([Math.min(...WEEKLY_RETURNS), Math.max(...WEEKLY_RETURNS)]).toEqual([-16.2279, 11.4237]);
});

test('only the coal-mining data are called real', () => {
  // Entries without a note give undefined here and drop out.
  const real = TimeSeriesCatalogue.filter(({ exampleNote }) => exampleNote?.startsWith('Real data'));
  expect(real.map(({ value }) => value)).toEqual(['changeRate', 'counts', 'hiddenMarkov']);
});
