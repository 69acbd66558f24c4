import { expect, test } from 'vitest';
import type { LearningConstruct, SeriesSpec } from '../../common/document/learningTypes';
import type { TimeSeriesKind } from '../../common/learning/timeSeriesCatalogue';
import { filter, type LinearSeries } from '../learning/series/kalman';
import { courses } from '../learning/series/smoother';
import { randomStream } from '../numeric/random';
import { neverStop } from '../work/stop';
import { type SeriesSettings, seriesReport } from './seriesReport';

const random = randomStream({ seed: 5 });
const noise = Array.from({ length: 60 }, () => random.normal());

function report(model: TimeSeriesKind, spec: Partial<SeriesSpec>, settings: Partial<SeriesSettings> = {}) {
  const construct = {
    kind: 'timeSeries',
    spec: { model, horizon: 3, ...spec },
  } as unknown as LearningConstruct;
  return seriesReport(construct, settings, neverStop);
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
  const weights = [(4 * 7 - 4 * 4) / determinant, (4 * 6 - 4 * 4) / determinant];
  expect(level.mean[0]).toBeCloseTo(3 * weights[0] + 6 * weights[1], 9);
  expect(level.variance[0]).toBeCloseTo(4 - 4 * (weights[0] + weights[1]), 9);
  expect(ahead.mean[1]).toBeCloseTo((3 * 4) / 6, 9);
  expect(ahead.variance[1]).toBeCloseTo(7 - 16 / 6, 9);
  const last = filter(model, [values]);
  expect(level.mean[1]).toBeCloseTo(last.mean[0], 9);
  expect(value.mean[1]).toBeCloseTo(last.mean[0], 9);
  expect(value.variance[1]).toBeCloseTo(last.covariance[0] + 2, 9);
});

test('a wandering level is followed, and its forecasts take account of what is entered', () => {
  let level = 10;
  const series = noise.map((step, i) => {
    level += 0.5 * step;
    return { y: level + noise[(i + 7) % 60] };
  });
  const found = report('localLevel', { series }, { threshold: { value: -1000 } });
  expect(found.oneStep).toHaveLength(60);
  expect(found.oneStepCoverage).toBeGreaterThan(0.75);
  expect(found.forecast[2][4] - found.forecast[2][0]).toBeGreaterThan(
    found.forecast[0][4] - found.forecast[0][0],
  );
  expect('threshold' in found && found.threshold).toMatchObject({
    atStep: [1, 1, 1].map((p) => expect.closeTo(p, 6)),
  });
  const known = report('localLevel', { series }, { future: { points: { 2: 30 } } });
  expect(known.forecast[1][2]).toBeCloseTo(30, 6);
  expect(known.forecast[0][2]).toBeGreaterThan(found.forecast[0][2] + 3);
  expect(() => report('localLevel', { series }, { future: { ranges: { 1: [0, null] } } })).toThrow(
    'Remove them',
  );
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
] as [TimeSeriesKind, Partial<SeriesSpec>][])('one-step bands of %s hold most values', (model, spec) => {
  const found = report(model, spec);
  expect(found.oneStepCoverage).toBeGreaterThan(0.75);
  expect(found.forecast).toHaveLength(3);
  expect(found.forecast.every((band) => band.length === 5 && band[0] <= band[4])).toBe(true);
  if ('changeTimes' in found && found.changeTimes) expect(found.changeTimes[0][2]).toBeCloseTo(30, -0.5);
  if ('series' in found && found.series) expect(found.series).toHaveLength(2);
});
