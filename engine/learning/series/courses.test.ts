/*
 * Checks how the engine follows unseen states against answers worked out by other means: summing
 * over all regime courses of a short series, conditioning on a future value as if it had been
 * seen, and adding up precisions by hand. Two further tests pin down what a gap at the end does to
 * a forecast and where a volatility begins. The tests that draw at random have fixed seeds, and
 * their tolerances leave room for sampling error.
 */
import { expect, test } from 'vitest';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { randomStream } from '../../numeric/random';
import { courseThrough, heldCourse } from './heldCourse';
import { filter, type LinearSeries } from './kalman';
import { localTrend } from './linearModels';
import { hiddenMarkov, regimeSwitching } from './regimes';
import { seriesData } from './seriesData';
import { seenThrough } from './severalSeries';
import { courses } from './smoother';
import { garch } from './volatility';

/**
 * Eight rows keep the enumeration at 2 ** 8 = 256 courses, and the null makes a gap that has to be
 * bridged.
 */
const VALUES = [1, 2.5, null, 6, 5, 7.5, 2, 1.5];
const spec = {
  model: 'hiddenMarkov',
  states: 2,
  horizon: 2,
  series: VALUES.map((y) => ({ y })),
} as SeriesSpec;
const data = seriesData(spec);

test.each([
  ['hidden regimes', hiddenMarkov, 10],
  // A missing value's distance is taken as one normal law.
  ['regimes that keep a part of the last distance', regimeSwitching, 2],
])('the chances of %s are those of all their courses', (_, make, digits) => {
  // Levels 1.5 and 6, spreads 1 and 2, chances to stay 0.8 and 0.6, persistence 0.4.
  const own = Float64Array.of(1.5, 4.5, 1, 2, 0.8, 0.6, 0.4);
  // The second parameter is how far the second level lies above the first, so 1.5 and 4.5 stand
  // for the levels 1.5 and 6 below.
  const { regimes } = make(spec, data).course!(own);
  const [levels, spreads, stays] = [
    [1.5, 6],
    [1, 2],
    [0.8, 0.6],
  ];
  const rows = VALUES.length;
  const high = new Float64Array(rows);
  let all = 0;
  for (let code = 0; code < 2 ** rows; code++) {
    // Bit `row` of `code` is the regime of that row, 1 being the high one.
    const at = (row: number) => (code >> row) & 1;
    let chance = 0.5;
    for (let row = 0; row < rows; row++) {
      // Moves between regimes count in the gap as well; just the factor of the value is skipped
      // there.
      if (row) chance *= at(row) === at(row - 1) ? stays[at(row)] : 1 - stays[at(row - 1)];
      const value = VALUES[row];
      if (value === null) continue;
      // A missing value passes on what it keeps of the one before, with noise of its own.
      const share = make === regimeSwitching ? 0.4 : 0;
      // Looks back over one missing row: the 6 hangs on the 2.5 two rows before by 0.4 ** 2 = 0.16
      // of its distance, which is 0.16 * (2.5 - 1.5) if that row was low.
      const isGap = row > 0 && VALUES[row - 1] === null;
      const from = isGap ? row - 2 : row - 1;
      const part = isGap ? share ** 2 : share;
      const kept = from < 0 ? 0 : part * (VALUES[from]! - levels[at(from)]);
      const spread = Math.hypot(spreads[at(row)], isGap ? share * spreads[at(row - 1)] : 0);
      const z = (value - levels[at(row)] - kept) / spread;
      // The factor 1 / sqrt(2π) is left out, as it cancels when divided by `all`.
      chance *= Math.exp(-0.5 * z * z) / spread;
    }
    all += chance;
    for (let row = 0; row < rows; row++) if (at(row)) high[row] += chance;
  }
  regimes![1].chances.forEach((chance, row) => {
    expect(chance).toBeCloseTo(high[row] / all, digits);
  });
});

test('a series goes on from its last value also when further rows are missing', () => {
  const own = Float64Array.of(0, 10, 1, 1, 0.99, 0.99, 0.9);
  const forecast = (values: (number | null)[], step: number) => {
    const rows = values.map((y) => ({ y }));
    const switching = { model: 'regimeSwitching', states: 2, horizon: 2, series: rows } as SeriesSpec;
    const model = regimeSwitching(switching, seriesData(switching));
    const random = randomStream({ seed: 5 });
    let sum = 0;
    for (let i = 0; i < 4000; i++) sum += model.draw(own, random).forecasts[0][step - 1] / 4000;
    return sum;
  };
  const known = [0, 1, 0.5, -1, 2, 4, 5];
  // Zero digits allow a difference below 0.5. From 5 in the regime around 0, two steps leave 0.81
  // * 5 = 4.05; a forecast that had forgotten the 5 would lie near 0 and miss the bound of 3.8.
  expect(forecast([...known, null], 1)).toBeCloseTo(forecast(known, 2), 0);
  expect(forecast([...known, null], 1)).toBeGreaterThan(3.8);
});

test('a volatile series begins with the variance that it has on average', () => {
  const model = garch(spec, data);
  // Shares that sum to nearly 1 would make a first variance of 1000, by which an early crash would be no surprise.
  const [first] = model.course!(Float64Array.of(3, 1, 0.099, 0.9)).volatility!;
  // Volatility is on the scale of the values, hence the deviation and not its square.
  expect(first).toBeCloseTo(data.deviation, 9);
});

test.each([
  ['weighed courses', false],
  ['courses led through it', true],
])('%s of a known future are those that conditioning gives', (_, through) => {
  const model = localTrend({ ...spec, model: 'localTrend' }, data);
  const own = Float64Array.of(0.8, 0.3, 1.2);
  const linear = model.linear!(own);
  const series = data.values[0];
  const known = new Float64Array(series.length + 3).fill(Number.NaN);
  known.set(series);
  // This index is the second step ahead, which `points` below calls step 2.
  known[series.length + 1] = 4;
  // Smoothing with the future value entered as a seen one gives the exact law that both ways of
  // drawing must match.
  const exact = courses(linear, known).value;
  const end = filter(linear, [series]);
  const random = randomStream({ seed: 4 });
  const points = new Map([[2, 4]]);
  const places = { rows: series.length, horizon: 3 };
  const [sums, squares] = [new Float64Array(3), new Float64Array(3)];
  let all = 0;
  for (let i = 0; i < 20_000; i++) {
    const { forecast, logWeight } = through
      ? { forecast: courseThrough(linear, series, 3, points, random), logWeight: 0 }
      : heldCourse(linear, end, places, { points, ranges: new Map() }, random);
    // Courses led through the point count equally, with a log weight of 0; the others count by how
    // well they fit it.
    const weight = Math.exp(logWeight);
    all += weight;
    forecast.forEach((value, step) => {
      sums[step] += weight * value;
      squares[step] += weight * value ** 2;
    });
  }
  // The step between is held at 4, so its variance is no use as a divisor; its mean is checked by
  // itself below.
  for (const step of [0, 2]) {
    const row = series.length + step;
    const mean = sums[step] / all;
    expect(Math.abs(mean - exact.mean[row])).toBeLessThan(0.06);
    expect((squares[step] / all - mean ** 2) / exact.variance[row]).toBeCloseTo(1, 1);
  }
  expect(sums[1] / all).toBeCloseTo(4, 9);
});

test('several series tell of what they share as one row of joint values does', () => {
  // A level with variance 4 that moves on by variance 1; two views of it with noise 1 and 2, in two rows.
  const model: LinearSeries = {
    size: 1,
    mean: Float64Array.of(0),
    variance: Float64Array.of(4),
    transition: [{ columns: [0], factors: [1] }],
    noise: Float64Array.of(1),
    window: (_row, series) => [series ? 2 : 1],
    error: [1, 2],
  };
  const seen = seenThrough(model, [Float64Array.of(3, Number.NaN), Float64Array.of(5, 8)], [1]);
  // Precisions add up: the second row's value says of the first level what its own noise and the step let through.
  const own = 1 / 4 + 1 + 4 / 2;
  // An 8 seen at twice the level speaks for 4 with variance 2 / 4, to which the step between the
  // rows adds 1.
  const later = 1 / (1 + 2 / 4);
  expect(seen.variance[0]).toBeCloseTo(1 / (own + later), 10);
  // Comes to (8 + 2.67) / 3.92, about 2.72.
  expect(seen.mean[0]).toBeCloseTo((3 + 2 * 2.5 + later * 4) / (own + later), 10);
});
