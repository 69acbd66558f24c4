/*
 * Fits a series by estimation instead of by draws of its parameters, and reports the result with
 * bands, tests and checks. The estimate's courses become bands through seriesBands; where it gives
 * no law for later steps, simulated courses stand in. Errors of the one-step forecasts then feed
 * the two tests for what the model left over. A refused fit comes back as an error text, so
 * callers must look for that before reading any figure.
 */
import type { SeriesSpec } from '../../common/document/learningTypes';
import { regularizedGammaQ, studentTail } from '../../common/laws/incompleteFunctions';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { SeriesClassicalFit } from '../../common/routes/seriesReportTypes';
import { modelOf } from '../learning/kinds/timeSeries';
import { seasonalEffects } from '../learning/series/decomposition';
import type { SeriesData } from '../learning/series/seriesData';
import {
  type EstimatedParameter,
  type SeriesEstimate,
  seriesEstimate,
} from '../learning/series/seriesEstimate';
import type { Course } from '../learning/series/smoother';
import { randomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { type Back, coverageOf, drawnBand, mixtureBands } from './seriesBands';

const PURPOSE = 342;
/** Courses behind forecasts that have no law in closed form. */
const PATHS = 1000;

/** The textbook's fit of a series beside the learned one; its reason where there is none. */
export function seriesClassical(
  spec: SeriesSpec,
  { stop }: { stop: Stop },
): SeriesClassicalFit | { error: string } {
  const { data, model } = modelOf(spec);
  // The seed is fixed, so the same series gets the same drawn forecasts at each call.
  const random = randomStream({ seed: 1, purpose: PURPOSE });
  const back: Back = spec.log ? Math.exp : (value) => value;
  const observed = observedOf(data, back);
  let found: SeriesEstimate;
  try {
    found = seriesEstimate(spec, data, model, stop);
  } catch (error) {
    // Only a refusal is an answer to show. Anything else that is thrown, a failure or a stop, has
    // to reach the caller.
    if (error instanceof Refusal) return { error: error.message };
    throw error;
  }
  const { method, failures, parameters, logLik, n, free, ahead, later, own, granger } = found;
  // With one course in the list, mixtureBands takes its short way: mean plus score times
  // deviation, then back, without a search. No course gives no bands.
  const bands = (courses: Course[] | undefined, k: number) =>
    courses?.[k] ? mixtureBands([courses[k]], back) : [];
  // Courses are drawn only where the estimate has parameters but no law for later steps. With
  // neither, the list stays empty and forecastOf falls through to empty bands.
  const drawn = !later && own ? Array.from({ length: PATHS }, () => model.draw(own, random)) : [];
  const forecastOf = (k: number) =>
    drawn.length
      ? Array.from({ length: data.horizon }, (_, step) =>
          drawnBand(
            drawn.map(({ forecasts }) => forecasts[k][step]),
            back,
          ),
        )
      : bands(later, k);
  const series = data.names.map((_, k) => ({ oneStep: bands(ahead, k), forecast: forecastOf(k) }));
  const [{ oneStep, forecast }] = series;
  // Both the values and the course are on the model's scale here, not taken back, because the
  // variance belongs to that scale.
  const errors = data.values.length === 1 && ahead ? scaledErrors(data.values[0], ahead[0]) : undefined;
  const supports = new Map([...model.parameters, ...model.closed].map(({ id, support }) => [id, support]));
  // The first series fills the fields at the top, and the list of all is added only where there
  // are several. The squared errors are tested without the spec, so they take at most 10 lags and
  // lose no degrees of freedom to fitted parameters.
  return {
    method,
    ...equalMethod(spec, parameters),
    failures,
    params: parameters.map((parameter) => tested(parameter, supports.get(parameter.id) === 'real')),
    logLik,
    n,
    aic: 2 * free - 2 * logLik,
    oneStep,
    forecast,
    oneStepCoverage: coverageOf(observed[0], oneStep),
    ...(errors && { ljungBox: ljungBox(errors, spec) }),
    ...(errors && { ljungBoxSquared: { p: ljungBox(errors.map((error) => error ** 2)).p } }),
    ...(spec.model === 'seasonal' && { decomposition: seasonalEffects(spec, observed[0]) }),
    ...(series.length > 1 && { series }),
    ...(granger && { granger }),
  };
}

/** The values as they were given. */
export function observedOf({ values }: SeriesData, back: Back): (number | null)[][] {
  // NaN marks a missing value inside the model; the report uses null, which coverageOf leaves out.
  return values.map((column) => Array.from(column, (value) => (Number.isNaN(value) ? null : back(value))));
}

/** Whether a parameter differs from 0; of spreads and chances that is no question. */
function tested({ name, estimate, se, freedom }: EstimatedParameter, isReal: boolean) {
  // A standard error that is absent, 0 or NaN allows no division, so the estimate stands alone.
  if (!se) return { name, estimate };
  if (!isReal) return { name, estimate, se };
  const t = estimate / se;
  // One tail is doubled for a test on both sides: without degrees of freedom, t = 2 gives 2 *
  // 0.0228, about 0.046.
  const p = freedom ? 2 * studentTail(Math.abs(t), freedom) : 2 * standardNormalCdf(-Math.abs(t));
  return { name, estimate, se, t, p };
}

/** Wandering levels forecast as the smoothing of textbooks does. */
function equalMethod({ model, covariates = [] }: SeriesSpec, parameters: EstimatedParameter[]) {
  if (covariates.length) return {};
  const estimateOf = (id: string) => parameters.find((parameter) => parameter.id === id)!.estimate;
  if (model === 'localLevel') {
    const ratio = (estimateOf('sw') / estimateOf('sv')) ** 2;
    // The weight of the newest value, from the ratio of the two variances: a ratio of 1 gives
    // (2.236 - 1) / 2 = 0.618. Where sv is 0 the ratio is not finite, and the forecast follows the
    // last value entirely.
    const alpha = Number.isFinite(ratio) ? (Math.sqrt(ratio ** 2 + 4 * ratio) - ratio) / 2 : 1;
    return { equivalent: 'simple exponential smoothing', alpha };
  }
  return model === 'localTrend' ? { equivalent: 'double exponential smoothing' } : {};
}

/** What each value was off by, in standard deviations of its forecast. */
function scaledErrors(values: Float64Array, { mean, variance }: Course): number[] {
  // Missing values are NaN and drop out here, so the result may be shorter than the series.
  return Array.from(values, (value, row) => (value - mean[row]) / Math.sqrt(variance[row])).filter(
    Number.isFinite,
  );
}

/** Whether errors go together over so many steps. */
function ljungBox(errors: number[], spec?: SeriesSpec) {
  const n = errors.length;
  const wanted = spec?.model === 'seasonal' ? 2 * Math.round(spec.period ?? 12) : 10;
  // At most a fifth of the errors, but at least one lag: 30 errors give 6 lags, 60 give the full
  // 10.
  const lags = Math.max(1, Math.min(wanted, Math.floor(n / 5)));
  const mean = errors.reduce((sum, error) => sum + error, 0) / n;
  const around = errors.map((error) => error - mean);
  // A sum, not yet divided by n; the products below are sums too, so the divisor would cancel.
  const variance = around.reduce((sum, error) => sum + error ** 2, 0);
  let q = 0;
  for (let lag = 1; lag <= lags; lag++) {
    let together = 0;
    for (let i = lag; i < n; i++) together += around[i] * around[i - lag];
    q += (together / variance) ** 2 / (n - lag);
  }
  q *= n * (n + 2);
  // Each fitted lag costs a degree of freedom: 10 lags with p = 1 and q = 1 leave 8. The floor of
  // 1 keeps the gamma function defined when the model has as many parameters as lags.
  const df = Math.max(1, lags - (spec ? fittedLags(spec) : 0));
  return { q, df, lags, p: regularizedGammaQ(df / 2, q / 2) };
}

/** Parameters that were fitted to how errors go together. */
function fittedLags({ model, order = 1, p = 0, q = 0 }: SeriesSpec): number {
  if (model === 'ar') return order;
  if (model === 'ma') return Math.max(1, q);
  return model === 'arma' || model === 'arima' ? p + q : 0;
}
