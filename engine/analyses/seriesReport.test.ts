/*
 * Checks the series report on small series whose structure is built in, so that the answer is
 * known beforehand. Two tests go below the report and compare the smoother and the crossing
 * chances with results worked out by hand. The rest pass a spec through one helper and look at
 * bands, chances and refusals. Most of them share one seeded list of normal numbers, shifted by
 * some rows where a second, different noise is needed.
 */
import { expect, test } from 'vitest';
import type { LearningConstruct, SeriesSpec } from '../../common/document/learningTypes';
import type { TimeSeriesKind } from '../../common/learning/timeSeriesCatalogue';
import type { SeriesConfig } from '../../common/routes/analysisRouteTypes';
import type { SeriesClassicalFit } from '../../common/routes/seriesReportTypes';
import { filter, type LinearSeries } from '../learning/series/kalman';
import type { SeriesModel } from '../learning/series/seriesModel';
import { courses } from '../learning/series/smoother';
import { randomStream } from '../numeric/random';
import { neverStop } from '../work/stop';
import { crossingChances } from './seriesCrossing';
import { seriesReport } from './seriesReport';

/**
 * The bounds in the tests below hold for the numbers of this seed; another seed may need other
 * bounds.
 */
const random = randomStream({ seed: 5 });
const noise = Array.from({ length: 60 }, () => random.normal());

/**
 * The horizon is 3 unless the spec brings its own, since the spec is spread last.
 */
function report(model: TimeSeriesKind, spec: Partial<SeriesSpec>, settings: SeriesConfig = {}) {
  const construct = {
    kind: 'timeSeries',
    spec: { model, horizon: 3, ...spec },
  } as unknown as LearningConstruct;
  return seriesReport(construct, settings, { stop: neverStop });
}

test('what later rows say of a level is what conditioning says', () => {
  // A level that wanders by variance 1 and is seen with variance 2; two rows, so that all can be written down.
  const model: LinearSeries = {
    size: 1,
    mean: Float64Array.of(0),
    variance: Float64Array.of(4),
    transition: [{ columns: [0], factors: [1] }],
    noise: Float64Array.of(1),
    window: () => [1],
    error: [2],
  };
  const values = Float64Array.of(3, 6);
  const { ahead, level, value } = courses(model, values);
  // Covariances of the values: 6, 4 and 7; of the first level with them: 4 and 4.
  const determinant = 6 * 7 - 4 * 4;
  // These solve the two equations of conditioning: the determinant is 26, and the weights are 12 /
  // 26 and 8 / 26.
  const weights = [(4 * 7 - 4 * 4) / determinant, (4 * 6 - 4 * 4) / determinant];
  // That is 3 * 0.462 + 6 * 0.308, about 3.23.
  expect(level.mean[0]).toBeCloseTo(3 * weights[0] + 6 * weights[1], 9);
  expect(level.variance[0]).toBeCloseTo(4 - 4 * (weights[0] + weights[1]), 9);
  // The forecast of the second row knows only the first value: 3 times the covariance 4 over the
  // variance 6 gives 2.
  expect(ahead.mean[1]).toBeCloseTo((3 * 4) / 6, 9);
  // Without the first value the variance is 4 + 1 + 2 = 7, and knowing it takes off 16 / 6.
  expect(ahead.variance[1]).toBeCloseTo(7 - 16 / 6, 9);
  const last = filter(model, [values]);
  // No row follows the last one, so looking back adds nothing there and smoothing must agree with
  // filtering.
  expect(level.mean[1]).toBeCloseTo(last.mean[0], 9);
  expect(value.mean[1]).toBeCloseTo(last.mean[0], 9);
  // A value varies as its level does, plus the variance 2 with which it is seen.
  expect(value.variance[1]).toBeCloseTo(last.covariance[0] + 2, 9);
});

test('how likely a value is passed is what the joint law says', () => {
  // Known to be 0 at the last row, it wanders by variance 1 and is seen with variance 2.
  const model: LinearSeries = {
    size: 1,
    mean: Float64Array.of(0),
    variance: Float64Array.of(0),
    transition: [{ columns: [0], factors: [1] }],
    noise: Float64Array.of(1),
    window: () => [1],
    error: [2],
  };
  // The only row is missing, so filtering learns nothing and the level is still exactly 0 when the
  // steps begin.
  const ahead = { series: Float64Array.of(Number.NaN), horizon: 2 };
  // The model takes no parameters, so all 200 draws pose the same problem and only the uniform
  // numbers differ.
  const draws = Array.from({ length: 200 }, () => Float64Array.of());
  const known = { linear: () => model } as unknown as SeriesModel;
  for (const below of [false, true]) {
    const crossing = { value: 0, below, limit: 0 };
    const found = crossingChances(known, draws, ahead, crossing, randomStream({ seed: 3 }), neverStop);
    // The limit is the mean of each step, so this half comes from the normal law itself and can be
    // asked for to 12 digits.
    expect(found.atStep[1]).toBeCloseTo(0.5, 12);
    // Both values lie on one side of their means with this probability.
    const neither = 1 / 4 + Math.asin(1 / Math.sqrt(3 * 4)) / (2 * Math.PI);
    // The two values have variances 3 and 4 and covariance 1, so neither is about 0.297 and the
    // chance of crossing about 0.703. The estimate has to lie within the error it states for
    // itself.
    expect(Math.abs(found.byStep[1] - (1 - neither))).toBeLessThan(found.integrationError!);
    expect(found.integrationError).toBeLessThan(0.002);
  }
});

test('a wandering level is followed, and its forecasts take account of what is entered', async () => {
  let level = 10;
  const series = noise.map((step, i) => {
    level += 0.5 * step;
    // The same numbers, seven rows on, serve as the error of seeing, so that it differs from the
    // step of the level.
    return { y: level + noise[(i + 7) % 60] };
  });
  // No side is given, so the chance is that of lying above -1000, which is practically certain at
  // each step.
  const found = await report('localLevel', { series }, { threshold: { value: -1000 } });
  expect(found.oneStep).toHaveLength(60);
  expect(found.oneStepCoverage).toBeGreaterThan(0.75);
  // The level goes on wandering, so the outer band must widen from the first step to the third.
  expect(found.forecast[2][4] - found.forecast[2][0]).toBeGreaterThan(
    found.forecast[0][4] - found.forecast[0][0],
  );
  expect('threshold' in found && found.threshold).toMatchObject({
    atStep: [1, 1, 1].map((p) => expect.closeTo(p, 6)),
  });
  const known = await report('localLevel', { series }, { future: { points: { 2: 30 } } });
  // Step 2 has index 1, and its middle must be the point that was entered.
  expect(known.forecast[1][2]).toBeCloseTo(30, 6);
  // A point at step 2 also draws the step before it upwards, as the level has to get there.
  expect(known.forecast[0][2]).toBeGreaterThan(found.forecast[0][2] + 3);
  // Entered with a little room, it says nearly the same.
  const point = await report('localLevel', { series }, { future: { points: { 2: 13 } } });
  const near = await report('localLevel', { series }, { future: { ranges: { 2: [12.9, 13.1] } } });
  expect(Math.abs(near.forecast[0][2] - point.forecast[0][2])).toBeLessThan(0.3);
  // Even the lowest quantile must stay inside the range, since courses outside it may not count.
  expect(near.forecast[1][0]).toBeGreaterThanOrEqual(12.9);
  // Step 0 is the end of the data and not a step to come; what is entered for it moves the first
  // forecast.
  const raised = await report('localLevel', { series }, { future: { points: { 0: 12 } } });
  expect(Math.abs(raised.forecast[0][2] - 12)).toBeLessThan(0.3);
});

test('a series is followed with its season, as its forecasts have one', async () => {
  const season = (row: number) => 10 * Math.sin((Math.PI * row) / 6);
  const series = noise.map((y, row) => ({ y: 50 + season(row) + y }));
  const { smoothed, forecast } = await report('seasonal', { series, period: 12 });
  // The forecasts follow the 60 smoothed rows, so the index is the row throughout and 60 to 62 are
  // still to come.
  const middles = [...smoothed!, ...forecast].map((band) => band[2]);
  // Row 51 is a peak of the season and row 57 a trough; a fit that ignored the season would miss
  // both by about 10.
  for (const row of [51, 57, 59, 60, 62]) expect(Math.abs(middles[row] - 50 - season(row))).toBeLessThan(3);
});

// Run without findings and with a point, because the courses are made in different ways in the two
// cases.
test.each([undefined, { points: { 2: 18 } }])(
  'to ask for a chance moves no forecast, and as many draws are told as there are (%j)',
  async (future) => {
    const series = noise.map((each, i) => ({ y: 10 + each + i / 10 }));
    const [plain, asked] = [
      await report('localLevel', { series }, { future }),
      await report('localLevel', { series }, { future, threshold: { value: 9, below: true } }),
    ];
    expect(asked.threshold!.atStep).toHaveLength(3);
    // The threshold must not take random numbers that the forecasts would have used, or the two
    // reports would differ.
    expect([asked.forecast, asked.particles]).toEqual([plain.forecast, plain.particles]);
    expect(plain.particles).toBe(200);
  },
);

test('courses that cannot be are refused, and likely ones weigh more', async () => {
  // The series ends in its high regime, so a first step of at most 2 favours courses that switch
  // to the low one.
  const series = noise.map((y, i) => ({ y: y + (i < 40 ? 0 : 6) }));
  const spec = { states: 2, series };
  const low = await report('hiddenMarkov', spec, { future: { ranges: { 1: [null, 2] } } });
  expect(low.forecast[1][2]).toBeLessThan((await report('hiddenMarkov', spec)).forecast[1][2] - 3);
  // A null end leaves the range open. No plausible course reaches a million, so too little weight
  // remains and the report is refused.
  await expect(report('garch', spec, { future: { ranges: { 0: [1e6, null] } } })).rejects.toThrow(
    'Hardly any course',
  );
});

test('the regime of each row is told', async () => {
  const high = (row: number) => row % 20 >= 10;
  const { regimes } = await report('hiddenMarkov', {
    states: 2,
    series: noise.map((y, i) => ({ y: y + (high(i) ? 6 : 0) })),
  });
  // Regimes are sorted by level, so the second chance belongs to the high one. It must be on the
  // right side of one half in all 60 rows.
  expect(regimes!.every(([, chance], row) => chance > 0.5 === high(row))).toBe(true);
});

test.each(['garch', 'stochasticVolatility'] as const)(
  'the spread of each row is told by %s',
  async (model) => {
    // Rows 30 to 44 are six times as wide as the rest.
    const series = noise.map((y, i) => ({ y: y * (i >= 30 && i < 45 ? 6 : 1) }));
    const { volatility } = await report(model, { series });
    // Row 44 ends the wide stretch, when the model has seen most of it, and row 20 lies in the
    // calm before. The factor asked for is well below six, as a volatility that moves gradually
    // smooths the jump.
    expect(volatility![44][2]).toBeGreaterThan(1.8 * volatility![20][2]);
  },
);

/**
 * Counts near 10 in the first half and near 30 in the second. Over 50 trials these are shares of
 * 0.2 and 0.6, over 10 units rates of 1 and 3.
 */
const seen = noise.map((z, i) => Math.round(50 * (i < 30 ? 0.2 : 0.6) + 2 * z));

test('the share behind each row is told', async () => {
  const shares = await report('proportions', { series: seen.map((y) => ({ y, n: 50 })) });
  expect(shares.latentLabel).toBe('prevalence');
  // One digit here means within 0.05.
  expect(shares.latent![10][2]).toBeCloseTo(0.2, 1);
  expect(shares.latent![50][2]).toBeCloseTo(0.6, 1);
  expect(shares.latentObserved![50]).toBe(seen[50] / 50);
});

test('the rate behind each row is told', async () => {
  const rates = await report('changeRate', { changes: 1, series: seen.map((y) => ({ y, n: 10 })) });
  // No digits means within 0.5, so rates of 1 and 3 can't be confused.
  expect(rates.latent![10][2]).toBeCloseTo(1, 0);
  expect(rates.latent![50][2]).toBeCloseTo(3, 0);
});

test('what a regressor does is a part of the level behind each row and of what comes next', async () => {
  // The regressor is on in odd rows only, so neighbouring rows differ by its whole effect of 10.
  const x = noise.map((_, i) => i % 2);
  const { smoothed, oneStep, forecast } = await report('changePoint', {
    ...{ changes: 1, covariates: ['sale'], future: [[1], [0], [1]] },
    series: noise.map((y, i) => ({ y: y + (i < 30 ? 0 : 5) + 10 * x[i], x: [x[i]] })),
  });
  // The level is 0 before row 30 and 5 from there on. Row 51 is odd and gives 5 + 10 = 15, while
  // the second forecast has its regressor at 0 and gives 5.
  for (const [band, value] of [
    [smoothed![10], 0],
    [smoothed![11], 10],
    [smoothed![51], 15],
    [oneStep[55], 15],
    [forecast[0], 15],
    [forecast[1], 5],
  ] as const)
    expect(Math.abs(band[2] - value)).toBeLessThan(1);
});

test('several series show what they share, and which of them leads', async () => {
  let shared = 5;
  const both = noise.map((step, i) => {
    shared += step;
    // The second series moves against the first and twice as far, so the two share one wandering
    // course.
    return { y: [shared + 0.3 * noise[(i + 5) % 60], 20 - 2 * shared + 0.3 * noise[(i + 11) % 60]] };
  });
  const { trend } = await report('commonTrend', { variables: ['u', 'v'], series: both });
  // The trend is told on the scale of the first series, whose own error is only 0.3 times the
  // noise.
  expect(Math.abs(trend![59][2] - both[59].y[0])).toBeLessThan(1);

  // Index i + 59 modulo 60 is the row before, so v repeats twice what u was one step earlier; row
  // 0 takes the last number instead.
  const led = noise.map((y, i) => ({ y: [y, 2 * noise[(i + 59) % 60] + 0.3 * noise[(i + 31) % 60]] }));
  const { cross, classical } = await report('var', { order: 1, variables: ['u', 'v'], series: led });
  // Effects are listed by the series that receives them: first the one on u, then the one on v.
  const [back, forth] = cross!;
  expect([forth.from, forth.to]).toEqual(['u', 'v']);
  expect(forth.quantiles[2]).toBeCloseTo(2, 0);
  expect(forth.pPositive).toBe(1);
  // Nothing leads from v to u, so the draws of that effect must not all be positive.
  expect(back.pPositive).toBeLessThan(1);
  const { granger } = classical as SeriesClassicalFit;
  expect(granger!.find(({ from }) => from === 'u')!.p).toBeLessThan(1e-6);
});

const plain = noise.map((y) => ({ y }));
test.each([
  ['garch', { series: plain }],
  ['arima', { p: 1, d: 1, q: 1, series: plain }],
  ['changePoint', { changes: 1, series: noise.map((y, i) => ({ y: y + (i < 30 ? 0 : 8) })) }],
  ['hiddenMarkov', { states: 2, series: noise.map((y, i) => ({ y: y + (i % 20 < 10 ? 0 : 6) })) }],
  ['counts', { series: noise.map((y) => ({ y: Math.round(Math.exp(1.5 + 0.3 * y)) })) }],
  [
    'var',
    { order: 1, variables: ['u', 'v'], series: noise.map((y, i) => ({ y: [y, noise[(i + 9) % 60]] })) },
  ],
] as [TimeSeriesKind, Partial<SeriesSpec>][])(
  'one-step bands of %s hold most values',
  async (model, spec) => {
    const found = await report(model, spec);
    // The outer band is meant to hold 90 of 100 values; the lower bound leaves room for a series
    // of only 60.
    expect(found.oneStepCoverage).toBeGreaterThan(0.75);
    expect(found.forecast).toHaveLength(3);
    expect(found.forecast.every((band) => band.length === 5 && band[0] <= band[4])).toBe(true);
    // A precision of -0.5 allows a distance of 10 ** 0.5 / 2, about 1.6 rows, from the change that
    // was built in at row 30.
    if ('changeTimes' in found && found.changeTimes) expect(found.changeTimes[0][2]).toBeCloseTo(30, -0.5);
    if ('series' in found && found.series) expect(found.series).toHaveLength(2);
  },
);

test.each([
  ['regimeSwitching', { states: 2 }],
  ['stochasticVolatility', {}],
  ['counts', {}],
] as [TimeSeriesKind, Partial<SeriesSpec>][])(
  'a long series has its bands of %s in every row',
  async (model, spec) => {
    const { normal } = randomStream({ seed: 8 });
    let hidden = 0;
    const series = Array.from({ length: 700 }, (_, i) => {
      // The hidden course keeps nine tenths of itself at each step, which settles at a deviation
      // of 0.2 / sqrt(1 - 0.81), about 0.46.
      hidden = 0.9 * hidden + 0.2 * normal();
      const value =
        model === 'regimeSwitching' ? (i % 200 < 100 ? 0 : 5) + normal() : Math.exp(hidden) * normal();
      return { y: model === 'counts' ? Math.round(Math.exp(1.5 + hidden)) : value };
    });
    const { oneStep, oneStepCoverage } = await report(model, { ...spec, series });
    // At most nine of the 700 rows may lack a band, so no long part of the series can go without.
    expect(oneStep.filter((band) => band.length).length).toBeGreaterThan(690);
    // The band reaches from the 5 to the 95 percent quantile, so it should hold 0.9. Counts move
    // in whole numbers and can't meet that share as closely, hence the wider margin.
    expect(Math.abs(oneStepCoverage! - 0.9)).toBeLessThan(model === 'counts' ? 0.1 : 0.04);
  },
);

test('where nothing moves, the errors of what stands still are those of a steady law', async () => {
  const { classical } = await report('stochasticVolatility', { series: noise.map((y) => ({ y })) });
  // The second parameter is passed over; only the level and the movement are looked at.
  const [level, , movement] = (classical as SeriesClassicalFit).params;
  expect(movement.estimate).toBeLessThan(0.01);
  // Of the logarithm of a variance told by 60 values.
  expect(level.se).toBeCloseTo(Math.sqrt(2 / 60), 2);
});
