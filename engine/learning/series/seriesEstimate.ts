import type { SeriesSpec } from '../../../common/document/learningTypes';
import { logChoose, logFactorial } from '../../../common/laws/specialFunctions';
import { parseMatricesText } from '../../../common/learning/matricesText';
import { isChangeKind } from '../../../common/learning/seriesKinds';
import type { Stop } from '../../work/stop';
import type { Estimate } from '../classicalTerms';
import { highestLikelihood, type LikelihoodMaximum } from '../likelihoodSearch';
import { priorLaw } from '../priorLaws';
import { placedChanges } from './changeEstimate';
import { advance, filter, type LinearSeries } from './kalman';
import { leastSquaresSeries } from './lagRegression';
import type { SeriesData } from './seriesData';
import type { SeriesModel, SeriesParameter } from './seriesModel';
import { type Course, courses } from './smoother';

/** The textbook's answer: the parameters that make the series most likely. */
export interface SeriesEstimate {
  method: string;
  failures: string[];
  parameters: EstimatedParameter[];
  logLik: number;
  /** Values that it counts, and numbers that were free to fit them. */
  n: number;
  free: number;
  /** By series: the law of each value given those before it, and of those after the data; NaN where nothing is said. */
  ahead?: Course[];
  later?: Course[];
  /** The covariance of two forecasts, the first no later than the second. */
  together?: (a: ForecastPlace, b: ForecastPlace) => number;
  /** In place of `later`: the model's own parameters, to draw from it. */
  own?: Float64Array;
  granger?: { from: string; to: string; p: number }[];
}

/** A forecast, by its step from 1 and its series. */
export interface ForecastPlace {
  step: number;
  k: number;
}

export interface EstimatedParameter extends Estimate {
  name: string;
}

/** Of a regime, as a part of that of the whole series. */
const LEAST_SPREAD = 0.05;
/** What starts somewhere starts anywhere. */
const ANYWHERE = 1e4;

export function seriesEstimate(
  spec: SeriesSpec,
  data: SeriesData,
  model: SeriesModel,
  stop: Stop,
): SeriesEstimate {
  if (spec.model === 'ar' || spec.model === 'var') return leastSquaresSeries(spec, data, model);
  if (isChangeKind(spec.model)) return placedChanges(spec, data, model, stop);
  const linear = model.linear ?? model.severalLinear;
  return linear
    ? linearEstimate(spec, data, { ...model, state: linear }, stop)
    : plainEstimate(spec, data, model, stop);
}

function plainEstimate(spec: SeriesSpec, data: SeriesData, model: SeriesModel, stop: Stop): SeriesEstimate {
  const shown = (values: Float64Array) => Array.from(model.shown?.(values) ?? values);
  // A regime that holds a few equal values and nothing else would be infinitely likely.
  const least = LEAST_SPREAD * data.deviation;
  const spreads = model.parameters.flatMap(({ id }, k) => (/^sigma(_\d)?$/.test(id) ? [k] : []));
  const isRegime = spec.model === 'hiddenMarkov' || spec.model === 'regimeSwitching';
  const likelihood = (own: Float64Array) =>
    isRegime && spreads.some((k) => own[k] < least)
      ? -Infinity
      : model.logLikelihood(own) + (model.besides?.(own) ?? 0);
  const { values, logLik, ...found } = search(model.parameters, likelihood, shown, stop);
  const volatility = model.course?.(values).volatility;
  const added = model.effects?.(values);
  const centre = spec.model === 'garch' ? values[0] : data.mean;
  return {
    method: 'maximum likelihood',
    ...found,
    parameters: named(model.parameters, found),
    logLik: logLik + countTerm(spec, data),
    n: valuesIn(data),
    free: model.parameters.length,
    ...(volatility && {
      ahead: [
        {
          mean: volatility.map((_, row) => centre + (added?.[row] ?? 0)),
          variance: volatility.map((spread) => spread ** 2),
        },
      ],
    }),
    own: values,
  };
}

export function valuesIn({ values }: SeriesData): number {
  return values.reduce((sum, column) => sum + column.filter((value) => !Number.isNaN(value)).length, 0);
}

/** What the likelihoods leave out, as it is the same for all parameters; the evidence needs it. */
export function countTerm({ model, emission }: SeriesSpec, { values, trials }: SeriesData): number {
  const poisson = (count: number, exposure: number) => count * Math.log(exposure) - logFactorial(count);
  const terms: Partial<Record<SeriesSpec['model'], (count: number, size: number) => number>> = {
    counts: poisson,
    changeRate: poisson,
    proportions: (count, tested) => logChoose(tested, count),
    ...(emission === 'poisson' && { hiddenMarkov: (count: number) => -logFactorial(count) }),
  };
  const term = terms[model];
  return term
    ? values[0].reduce((sum, value, row) => sum + (Number.isNaN(value) ? 0 : term(value, trials[row])), 0)
    : 0;
}

/** A state that moves on linearly; its constants are solved for at every step of the search. */
function linearEstimate(
  spec: SeriesSpec,
  data: SeriesData,
  model: SeriesModel & { state(own: Float64Array): LinearSeries },
  stop: Stop,
): SeriesEstimate {
  const { values, horizon } = data;
  const [series] = values;
  // Effects that change are a part of what moves, and are told as they are at the end.
  const changing = spec.model === 'timeVaryingRegression';
  // Held at its best value, the constant of a series that shares its trend would meet the first value without any noise.
  const isShared = spec.model === 'commonTrend';
  const fixed = changing || isShared ? 0 : model.closed.length;
  const known = [...series.keys()].filter((row) => !Number.isNaN(series[row]));
  const { size } = model.state(new Float64Array(model.parameters.length).fill(0.5));
  const isSeason = spec.model === 'seasonal';
  // The effects of a season sum to 0.
  const starting = isShared
    ? values.length
    : startingValues(spec, size - fixed - (isSeason && !spec.harmonics ? 1 : 0));
  // The first values only tell where the series start.
  const first = isShared
    ? values.map((column) => {
        const start = column.findIndex((value) => !Number.isNaN(value));
        return column.map((value, row) => (row === start ? value : Number.NaN));
      })
    : [series.subarray(0, starting ? known[starting - 1] + 1 : 0)];
  const widened = (own: Float64Array): LinearSeries => {
    const linear = model.state(own);
    const factor = (i: number) => (i >= size - fixed || starting ? ANYWHERE : 1);
    const { joint } = linear;
    return {
      ...linear,
      variance: linear.variance.map((each, i) => each * factor(i)),
      ...(isSeason &&
        joint && { joint: { ...joint, covariance: joint.covariance.map((each) => each * ANYWHERE) } }),
    };
  };
  const solve = (own: Float64Array) => {
    const linear = widened(own);
    if (!model.closed.length) return { linear, closed: [], variances: [] };
    const { mean, covariance } = filter(linear, values);
    const from = size - model.closed.length;
    const closed = Array.from(mean.subarray(from));
    const held = widened(own);
    for (let i = size - fixed; i < size; i++) {
      held.mean[i] = mean[i];
      held.variance[i] = 0;
    }
    return { linear: held, closed, variances: closed.map((_, k) => covariance[(from + k) * (size + 1)]) };
  };
  const likelihood = (own: Float64Array) => {
    const { linear } = solve(own);
    const all = filter(linear, values).logLikelihood;
    return starting ? all - filter(linear, first).logLikelihood : all;
  };
  const shown = (place: Float64Array) => [
    ...Array.from(model.shown?.(place) ?? place),
    ...solve(place).closed,
  ];
  const { values: own, ...found } = search(model.parameters, likelihood, shown, stop);
  const { linear, variances } = solve(own);
  const errors = found.errors.map((error, i) => {
    const variance = variances[i - model.parameters.length];
    return variance === undefined ? error : Math.hypot(error ?? 0, Math.sqrt(variance));
  });
  const result = {
    method: 'maximum likelihood',
    ...found,
    parameters: named([...model.parameters, ...model.closed], { ...found, errors }),
    n: valuesIn(data) - starting,
    free: model.parameters.length + fixed,
    own,
    ...forecastLaws(linear, values, horizon),
  };
  if (!model.linear) return result;
  const { ahead } = courses(linear, series);
  ahead.mean.fill(Number.NaN, 0, first[0].length);
  return { ...result, ahead: [ahead] };
}

/** The joint normal law of what comes after the data. */
function forecastLaws(
  model: LinearSeries,
  values: readonly Float64Array[],
  horizon: number,
): Pick<SeriesEstimate, 'later' | 'together'> {
  const { size } = model;
  const rows = values[0].length;
  const { mean, covariance } = filter(model, values);
  const steps = Array.from({ length: horizon }, (_, step) => {
    advance(model, mean, covariance, rows + step);
    return {
      mean: mean.slice(),
      covariance: covariance.slice(),
      transition: model.transition.slice(),
      windows: values.map((__, k) => Float64Array.from(model.window(rows + step, k))),
    };
  });
  const together = (a: ForecastPlace, b: ForecastPlace) => {
    // How the later view looks from the earlier step.
    let view = steps[b.step - 1].windows[b.k];
    for (let step = b.step; step > a.step; step--) {
      const before = new Float64Array(size);
      steps[step - 1].transition.forEach(({ columns, factors }, i) => {
        columns.forEach((column, at) => {
          before[column] += factors[at] * view[i];
        });
      });
      view = before;
    }
    const { covariance: own, windows } = steps[a.step - 1];
    let sum = a.step === b.step && a.k === b.k ? model.error[a.k] : 0;
    for (let i = 0; i < size; i++)
      for (let j = 0; j < size; j++) sum += windows[a.k][i] * own[i * size + j] * view[j];
    return sum;
  };
  const later = values.map((_, k) => ({
    mean: Float64Array.from(steps, (step) =>
      step.windows[k].reduce((sum, factor, i) => sum + factor * step.mean[i], 0),
    ),
    variance: Float64Array.from(steps, (__, i) => together({ step: i + 1, k }, { step: i + 1, k })),
  }));
  return { later, together };
}

/** How many values a series needs before the next one can be told from them. */
function startingValues({ model, d = 0, matrices = '' }: SeriesSpec, moving: number): number {
  if (model === 'ma' || model === 'arma') return 0;
  if (model === 'stateSpace') {
    const { T, P0 } = parseMatricesText(matrices);
    return P0 ? 0 : T.length;
  }
  if (model === 'arima') return Math.max(1, Math.min(2, Math.round(d)));
  return moving;
}

function named(
  parameters: readonly SeriesParameter[],
  { estimates, errors }: Pick<LikelihoodMaximum, 'estimates' | 'errors'>,
): EstimatedParameter[] {
  return parameters.map(({ id, name, support }, i) => ({
    id,
    name,
    estimate: estimates[i],
    ...(support === 'positive' && { positive: true }),
    ...(support === 'unit' && { share: true }),
    ...(errors[i] !== undefined && { se: errors[i] }),
  }));
}

function search(
  parameters: readonly SeriesParameter[],
  logLikelihood: (own: Float64Array) => number,
  shown: (own: Float64Array) => number[],
  stop: Stop,
) {
  const quantiles = parameters.map(({ law, name, support }) => priorLaw(law, name, support).quantile);
  const names = parameters.map(({ name }) => name);
  return highestLikelihood({ quantiles, names, logLikelihood, shown }, stop);
}
