/*
 * Fits a model to values in the order of time and forecasts what follows. `modelOf` is the way in:
 * it picks the maker for the spec's model, prepares the data and settles each parameter's id and
 * law, and building, sampling and classical fitting all start from its result. In a network the
 * whole series is one `TimeSeries` node, whose settings text and flat numbers `specOfSeries` turns
 * back into a spec, so the writing and the reading side must change together. Sampling finds the
 * sought parameters first, then draws the closed ones and the course ahead given them, and weighs
 * the draws if forecasts or the level are already known. Column names of the draws must equal the
 * node ids that `build` writes.
 */
import { isReservedName, safeIdentifiers } from '../../../common/document/identifiers';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { isChangeKind, isMultiSeriesKind, wavesOfSeason } from '../../../common/learning/seriesKinds';
import { seriesKindEntry, type TimeSeriesKind } from '../../../common/learning/timeSeriesCatalogue';
import type { Alternative, PriorSlot } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { neverStop } from '../../work/stop';
import { waldTerm } from '../classicalTerms';
import { priorLaw } from '../priorLaws';
import { findingsOf, heldTo, UNLIKELY_COURSE, weighLevels } from '../series/ahead';
import { autoregressive, movingAverages } from '../series/autoregression';
import { counts, proportions } from '../series/countPaths';
import { forecastText, writeForecasts } from '../series/forecastNodes';
import {
  commonTrend,
  dampedTrend,
  localLevel,
  localTrend,
  seasonal,
  timeVaryingRegression,
  tracking,
} from '../series/linearModels';
import { hiddenMarkov, regimeSwitching } from '../series/regimes';
import { changePoint, changeRate } from '../series/segments';
import { ofAverageRow, type SeriesData, seriesData } from '../series/seriesData';
import { countTerm, seriesEstimate, valuesIn } from '../series/seriesEstimate';
import type { SeriesMaker, SeriesModel, SeriesParameter } from '../series/seriesModel';
import { stateSpace } from '../series/stateSpace';
import { vectorAutoregressive } from '../series/vectorSeries';
import { garch, stochasticVolatility } from '../series/volatility';
import { soughtPosterior } from '../soughtPosterior';
import { weighedPosterior } from '../weighedPosterior';
import type { KindRules, PosteriorRequest } from './kindRules';

/**
 * One maker can serve several kinds, as `movingAverages` does for three, and receives the spec
 * along with the data. A new kind needs an entry here before `modelOf` accepts it.
 */
const MODELS: Record<TimeSeriesKind, SeriesMaker> = {
  ar: autoregressive,
  ma: movingAverages,
  arma: movingAverages,
  arima: movingAverages,
  localLevel,
  localTrend,
  dampedTrend,
  seasonal,
  garch,
  stochasticVolatility,
  changePoint,
  changeRate,
  counts,
  proportions,
  var: vectorAutoregressive,
  hiddenMarkov,
  regimeSwitching,
  tracking,
  timeVaryingRegression,
  commonTrend,
  stateSpace,
};
/** Columns beside those of the nodes: how likely a draw's course meets what is known of it, and its level. */
const [WEIGHT, LEVEL] = ['weight of the course', 'level of the course'];
/** On which scale the effects of regressors add up, where it is not that of the values. */
const SCALES: Partial<Record<TimeSeriesKind, string>> = {
  counts: 'log rate',
  changeRate: 'log rate',
  proportions: 'logit prevalence',
};

/** What regressors add to the model as it stands without them. */
function regressorLines({ model, log }: SeriesSpec, { covariates, covariateIds }: SeriesData): string[] {
  // A count model with the covariate Price of id `price` gives “To the log rate come
  // b_price·(Price(t) − average).” The scale in `SCALES` goes before the log setting.
  if (!covariates.length || model === 'timeVaryingRegression') return [];
  const terms = covariates.map((name, k) => `b_${covariateIds[k]}·(${name}(t) − average)`);
  return [`To the ${SCALES[model] ?? (log ? 'log of y(t)' : 'mean of y(t)')} come ${terms.join(' + ')}.`];
}

/** Stands for a missing value in a node's data. */
const MISSING = -1e308;

/** Values in the order of time: what they follow from, and what comes next. */
export const timeSeries: KindRules<SeriesSpec> = {
  // Writes the parameters and future regressors first, because the series node names them as
  // arguments, and then the nodes that read the level, the changes and the forecasts off the
  // series node.
  build(spec, network) {
    const { data, model, parameters } = modelOf(spec);
    const own = (parameter: SeriesParameter) =>
      network.numeric(
        { id: network.id(parameter.id), name: parameter.name },
        parameter.shownLaw ?? parameter.law,
        { role: 'parameter' },
      );
    // The order is part of the node's text: sought parameters, closed ones, then inputs, all by
    // position after the settings.
    const all = [...parameters.sought, ...parameters.closed].map(own);
    const inputs = futureInputs(spec).map(({ id, name, value }) =>
      network.input({ id: network.id(id), name }, value),
    );
    const series = network.numeric(
      { id: network.id('y'), name: spec.valueName || 'Series' },
      `TimeSeries("${settingsText(spec, data)}"${[...all, ...inputs].map((id) => `, ${id}`).join('')})`,
      { role: 'likelihood', working: true },
    );
    // The numbers go in row by row, in the order of the `cols` entry of the settings text. Without
    // that entry they could not be cut into rows again.
    network.constants(series, dataOf(spec, data));
    if (model.hasLevel)
      network.numeric(
        { id: network.id('level_now'), name: model.linear ? ofAverageRow('Level now', data) : 'Level now' },
        `SeriesState(${series})`,
        {
          role: 'prediction',
        },
      );
    // Counted from 1, as the `change_…` columns that `posterior` fills.
    for (let k = 1; k <= (model.changes ?? 0); k++)
      network.numeric(
        { id: network.id(`change_${k}`), name: `Change ${k}: rows before it` },
        `SeriesChangeTime(${series}, ${k})`,
        { role: 'prediction' },
      );
    for (const step of forecastSteps(spec, data)) {
      data.names.forEach((_, k) => {
        // The number of the series is an argument only where there are several, and it counts from
        // 1: the second series three steps ahead is asked for with `3, 2`.
        const several = data.names.length > 1;
        const text = forecastText(spec, data, step, k);
        network.numeric(
          { ...text, id: network.id(text.id) },
          `SeriesForecast(${series}, ${step}${several ? `, ${k + 1}` : ''})`,
          { role: 'prediction' },
        );
      });
    }
  },

  priors(spec) {
    const { data, parameters } = modelOf(spec);
    // What is summed out has the prior that its sums know.
    const slots = parameters.sought
      .filter(({ shownLaw }) => !shownLaw)
      .map(({ id, key, name, law, standard }): PriorSlot => {
        // `law` is what holds now, `standard` what the model would take without an override, so a
        // reader can go back to it.
        return { key, node: id, label: name, default: standard, value: law, form: 'free', exact: false };
      });
    const { assumption } = seriesKindEntry(spec.model) ?? { assumption: '' };
    const laws = slots.map(({ node, value }) => `${node} ~ ${value}`);
    return { model: [assumption, ...regressorLines(spec, data), ...laws], slots };
  },

  checks(spec) {
    const { data, parameters } = modelOf(spec);
    const values = data.values[0].filter((value) => !Number.isNaN(value)).length;
    const sought = parameters.sought.length + parameters.closed.length;
    // Closed parameters count too: with 3 sought and 1 closed the warning comes below 8 values.
    // Missing values do not count, and the values are those of the first series.
    return values < 2 * sought
      ? [`There are ${values} values for ${sought} parameters: the priors decide much.`]
      : [];
  },

  data: ({ series, log }) => [series?.map(({ y, n }) => [y, n]), !!log],

  // Effects that sum to zero over a season leave period − 1 free, and each wave has two
  // coefficients. With a period of 12, 3 waves give min(11, 6) = 6; without `harmonics` the result
  // is min(11, 24) = 11.
  priorEffects: ({ model, period = 12, harmonics }) => ({
    count: model === 'seasonal' ? Math.min(period - 1, 2 * (harmonics || period)) : 0,
    name: 'seasonal effects',
  }),

  hasClosedEvidence: ({ model, covariates = [] }) =>
    model === 'var' || (isChangeKind(model) && !covariates.length),

  // Compares with undefined, since `level_now` has step 0, which is a valid answer.
  takesFindings: (node, { model, variables = [] }) =>
    stepOf(node) !== undefined && !isMultiSeriesKind(model) && variables.length < 2,
  takesRanges: true,

  // Sampling goes on in two stages: `soughtPosterior` finds the parameters from the data alone,
  // and what is known of the level or the forecasts then enters through weights on the draws.
  posterior(spec, asked) {
    const { found, inputs, within = new Map() } = asked;
    const { data, model, parameters } = modelOf(spec, inputs);
    // Relies on `takesFindings`: a node without a step would be filed under the key “undefined”
    // and so be lost.
    const byStep = <T>(known: ReadonlyMap<string, T>) =>
      Object.fromEntries([...known].map(([node, value]) => [stepOf(node)!, value]));
    const findings = findingsOf({ points: byStep(found), ranges: byStep(within) }, !!spec.log);
    // Decides on both stages at once: only held draws get the weight and level columns that
    // `weigh` needs below.
    const isHeld = found.size + within.size > 0;
    const steps = forecastSteps(spec, data);
    // With `log` the data hold logarithms. The density of y is that of ln y divided by y, so
    // `turn` takes the sum of the logarithms off: values of 10 and 100 take off 2.303 + 4.605 =
    // 6.908. Models with and without a log can then be compared.
    const known = data.values.flatMap((column) => Array.from(column)).filter((value) => !Number.isNaN(value));
    const back = (value: number) => (spec.log ? Math.exp(value) : value);
    const forecastIds = new Map(
      steps.map((step) => [step, data.names.map((_, k) => forecastText(spec, data, step, k).id)]),
    );
    const free = soughtPosterior(
      {
        model: spec.model,
        rows: data.values[0].length,
        quantiles: parameters.sought.map(({ law, name, support }) => priorLaw(law, name, support).quantile),
        work: model.work,
        logLikelihood: model.logLikelihood,
        // On a log scale the density of the values themselves.
        turn: countTerm(spec, data) - (spec.log ? known.reduce((sum, each) => sum + each, 0) : 0),
        show(values, stream, put) {
          const ahead = isHeld ? heldTo(findings, stream) : undefined;
          // The order matters: `ahead` must exist before the draw that is guided by it, and its
          // weight is stored only after that draw.
          const drawn = model.draw(values, stream, ahead);
          if (ahead) {
            put(WEIGHT, ahead.logWeight);
            put(LEVEL, drawn.level ?? 0);
          }
          // A model may show its parameters otherwise than it seeks them. The result must keep the
          // order of `parameters.sought`, as the ids are matched by position.
          const shown = model.shown?.(values) ?? values;
          parameters.sought.forEach(({ id }, k) => {
            put(id, shown[k]);
          });
          parameters.closed.forEach(({ id }, k) => {
            // Matched by position too: the model's draw must give its closed parameters in the
            // order in which it lists them.
            put(id, drawn.closed[k]);
          });
          // Back on the scale of the values, unlike the `LEVEL` column, which stays on the model's
          // own scale for the weighing.
          if (drawn.level !== undefined) put('level_now', back(drawn.level));
          drawn.changes?.forEach((row, k) => {
            put(`change_${k + 1}`, row);
          });
          for (const step of steps) {
            drawn.forecasts.forEach((forecast, k) => {
              // Steps count from 1 and the array from 0, so the forecast for step 3 is at index 2.
              put(forecastIds.get(step)![k], back(forecast[step - 1]));
            });
          }
        },
      },
      asked,
    );
    // Without a posterior there is nothing to weigh, and without findings the draws count alike,
    // so both cases return as they are.
    if (!free || !isHeld) return free;
    const weigh = (columns: Map<string, Float64Array>) => {
      const logWeights = columns.get(WEIGHT)!;
      // For models that are not linear the level of each draw is weighed as well. The result goes
      // into `logWeights` in place, so this must come before that array is returned.
      if (!model.linear) weighLevels(columns.get(LEVEL)!, findings, logWeights);
      // The two helper columns belong to no node and must not stay among the results. The array of
      // weights lives on through the reference taken above.
      columns.delete(WEIGHT);
      columns.delete(LEVEL);
      return logWeights;
    };
    return weighedPosterior(free, weigh, UNLIKELY_COURSE);
  },

  classical(spec, stop = neverStop) {
    const { data, model } = modelOf(spec);
    // `free` is the number of fitted parameters, for the AIC: 3 of them with a log likelihood of
    // −120 give 6 + 240 = 246. A single series also reports the values that served only as a
    // start.
    const { method, failures, parameters, logLik, n, free } = seriesEstimate(spec, data, model, stop);
    return {
      method,
      failures,
      terms: parameters.map((parameter) => waldTerm({ ...parameter, id: freeId(parameter.id) })),
      fitStats: {
        ...{ logLik, aic: 2 * free - 2 * logLik, nUsed: n },
        ...(data.names.length === 1 &&
          n < valuesIn(data) && {
            rowsLeftOut: valuesIn(data) - n,
            rowsLeftOutWhy: 'the first values only tell where the series starts',
          }),
      },
    };
  },

  writeFitted(spec, network, learned) {
    const { data, model } = modelOf(spec);
    const steps = forecastSteps(spec, data);
    if (!steps.length)
      throw new Refusal(
        'A fitted series is written as its forecasts, and nothing is forecast: choose forecast steps in Settings.',
      );
    const estimate = seriesEstimate(spec, data, model, neverStop);
    // Without learned means the classical estimates would be written as they are, and a rate of 0
    // would rule an event out for good. Undefined says that no fitted form is to be had this way.
    if (!learned && estimate.parameters.some(isNever)) return undefined;
    // Learned means replace the estimates one by one, looked up by the id that the node has in the
    // network. A parameter without one keeps its estimate.
    const found = learned
      ? {
          ...estimate,
          parameters: estimate.parameters.map((each) => ({
            ...each,
            estimate: learned.get(freeId(each.id))?.mean ?? each.estimate,
          })),
        }
      : estimate;
    writeForecasts({ spec, data, model, found, steps, network });
    const path = found.own && model.regimePath?.(found.own);
    return {
      n: data.values[0].length,
      method: found.method,
      failures: found.failures,
      ...(path && { notes: { regimePath: JSON.stringify(path) } }),
    };
  },

  alternatives: seriesAlternatives,
};

/** Draws of a series' parameters as its model seeks them; `upTo`: the model that knows the first rows alone. */
export function seriesReading(
  spec: SeriesSpec,
  count: number,
  asked: Pick<PosteriorRequest, 'random' | 'stop' | 'run' | 'search'>,
) {
  // The draws are collected by `show`, so `draws` stays empty until `found.draw` has run. The
  // arrays are kept as they come, without a copy.
  const { data, model, parameters } = modelOf(spec);
  const draws: Float64Array[] = [];
  const found = soughtPosterior(
    {
      model: spec.model,
      rows: data.values[0].length,
      quantiles: parameters.sought.map(({ law, name, support }) => priorLaw(law, name, support).quantile),
      work: model.work,
      logLikelihood: model.logLikelihood,
      show: (values) => draws.push(values),
    },
    asked,
  );
  if (!found) throw new Refusal('The parameters of the series could not be found from its data.');
  found.draw(count, asked.random);
  // Builds the model anew on the first rows, as for testing one-step forecasts. `upTo(10)` sees 10
  // values but 11 trials, because the count to forecast depends on its own number of trials.
  // `subarray` gives views that share memory with `data`, so neither may be written to.
  const upTo = (rows: number): SeriesModel =>
    MODELS[spec.model](spec, {
      ...data,
      values: data.values.map((column) => column.subarray(0, rows)),
      // With those of the row that comes next.
      trials: data.trials.subarray(0, rows + 1),
      horizon: 1,
    });
  return { data, model, draws, upTo };
}

/** `inputs`: what a network says of the forecast rows' regressors. */
export function modelOf(spec: SeriesSpec, inputs?: ReadonlyMap<string, number>) {
  // `hasOwn` keeps a model called “constructor” or the like from finding a member that every
  // object inherits.
  const make = Object.hasOwn(MODELS, String(spec.model)) && MODELS[spec.model];
  if (!make) throw new Refusal(`This engine does not know the series model “${spec.model ?? ''}”.`);
  // A regressor that the network gives no value for becomes NaN. Without `inputs` no reader is
  // passed on at all.
  const data = seriesData(spec, inputs && ((row, k) => inputs.get(inputId(spec, row, k)) ?? Number.NaN));
  const model: SeriesModel = make(spec, data);
  const sought = model.parameters.map((parameter): SoughtParameter => {
    // Built from the model's own id, before `freeId` changes it: an id that formulas reserve still
    // has its prior under the plain name.
    const key = `${parameter.id}Prior` as const;
    const own = spec[key];
    // An override holds only if it is text that is not blank, and not for a parameter with a shown
    // law, whose prior is built into the model's sums.
    const law = typeof own === 'string' && own.trim() && !parameter.shownLaw ? own : parameter.law;
    // The result is dropped: the call is here so that a law it refuses stops the work before
    // anything is built on it. `canBeLearned` then counts that spec out.
    priorLaw(law, parameter.name, parameter.support);
    return { ...parameter, id: freeId(parameter.id), key, law, standard: parameter.law };
  });
  const closed = model.closed.map((parameter) => ({ ...parameter, id: freeId(parameter.id) }));
  return { data, model, parameters: { sought, closed } };
}

interface SoughtParameter extends SeriesParameter {
  /** The member of the spec that overrides its law. */
  key: string;
  /**
   * The model's own law, kept beside `law` even where the spec overrides it.
   */
  standard: string;
}

/** A rate at which nothing ever happens, or a regime that never ends: a quiet stretch does not show that. */
function isNever({ id, estimate }: { id: string; estimate: number }): boolean {
  // Both bounds leave room for a numerical search that comes close to 0 or 1 without reaching it.
  return (id.startsWith('rate_') && estimate < 1e-9) || (id.startsWith('stay_') && estimate > 1 - 1e-6);
}

/** Formulas know some of these names already. */
function freeId(id: string): string {
  // Every id that is matched with a node must pass through here, on the side of the learned means
  // and of the classical terms alike, or the two no longer meet.
  return isReservedName(id) ? `${id}_2` : id;
}

/** How many steps ahead a node tells of the series; 0 of its level now. */
function stepOf(node: string): number | undefined {
  if (node === 'level_now') return 0;
  // The pattern takes the whole name, so `forecast_3` gives 3, while a name with anything after
  // the digits gives undefined.
  const [, step] = /^forecast_(\d+)$/.exec(node) ?? [];
  return step === undefined ? undefined : Number(step);
}

/**
 * Sorted, without doubles and within the horizon: nodes 5, 1, 5 and 9 with a horizon of 5 become 1
 * and 5. With a horizon of 0 nothing is left, which `writeFitted` refuses.
 */
function forecastSteps({ forecastNodes }: SeriesSpec, { horizon }: SeriesData): number[] {
  const steps = forecastNodes?.length ? forecastNodes : [1, horizon];
  return [...new Set(steps)].filter((step) => step >= 1 && step <= horizon).sort((a, b) => a - b);
}

/**
 * Both the input nodes and the lookup in `modelOf` take their ids from here. Row 0 of a covariate
 * `price` is `price_at_1` in an autoregressive model and `x1_at_1` in the others.
 */
function inputId({ model, covariates = [], labelIds }: SeriesSpec, row: number, k: number): string {
  return model === 'ar'
    ? `${safeIdentifiers(covariates, labelIds?.covariate)[k]}_at_${row + 1}`
    : `x${k + 1}_at_${row + 1}`;
}

/**
 * One input per covariate and step, step by step. Rows beyond the horizon are dropped, and a text
 * given for an input goes before the figure in `future`.
 */
function futureInputs(spec: SeriesSpec) {
  const { covariates = [], future = [], horizon = 5 } = spec;
  const given = spec.futureInputs ?? {};
  return future.slice(0, horizon).flatMap((values, row) =>
    covariates.map((name, k) => {
      const id = inputId(spec, row, k);
      const text = given[id];
      return {
        id,
        name: `${name} at step ${row + 1}`,
        value: typeof text === 'string' ? text : String(values[k]),
      };
    }),
  );
}

/**
 * Serves three sides: `settingsText` writes these members, `specOfSeries` reads them, and a change
 * of model clears them, apart from `log`. A setting that is not listed is lost on the way through
 * a network.
 */
const SETTINGS = [
  'order',
  'p',
  'd',
  'q',
  'mean',
  'period',
  'trend',
  'damped',
  'harmonics',
  'changes',
  'changeIn',
  'trends',
  'states',
  'emission',
  'sharedSpread',
  'orderBy',
  'log',
] as const;

/** The model's name and settings, and what the node's data are, column by column. */
function settingsText(spec: SeriesSpec, { names, covariates, ids, covariateIds }: SeriesData): string {
  // An autoregression of order 2 on Sales with the regressor Price reads
  // `ar;order=2;names=Sales,Price;cols=y,x1`. Members that are undefined leave no entry.
  const settings = SETTINGS.flatMap((key) => (spec[key] === undefined ? [] : [`${key}=${spec[key]}`]));
  // Encoding also escapes the semicolon, comma, equals sign and quotation mark, which would
  // otherwise break the text apart or end it early.
  const labels = [...names, ...covariates].map(encodeURIComponent);
  const matrices = spec.matrices ? [`matrices=${encodeURIComponent(spec.matrices)}`] : [];
  const usual = [safeIdentifiers(names), safeIdentifiers(covariates)];
  // Ids are written only where they differ from those that the names alone would give, which keeps
  // the usual text short.
  const own = String([ids, covariateIds]) === String(usual) ? [] : [`ids=${[...ids, ...covariateIds]}`];
  const columns = `cols=${columnNames(spec, names)}`;
  return [spec.model, ...settings, ...matrices, `names=${labels}`, ...own, columns].join(';');
}

/** The spec that a node's text and data stand for. `steps`: those that the network forecasts. */
export function specOfSeries(text: string, data: number[], steps: number[]): SeriesSpec {
  // Undoes `settingsText` and `dataOf`. `names` holds the series first and the covariates after
  // them, so the number of y columns tells where to cut.
  const [model, ...settings] = text.split(';');
  const given = new Map(settings.map((setting) => setting.split('=') as [string, string]));
  const columns = given.get('cols')!.split(',');
  const labels = given.get('names')!.split(',').map(decodeURIComponent);
  const known = (value: number) => (value === MISSING ? null : value);
  const series = columns.filter((column) => column.startsWith('y'));
  const covariates = labels.slice(series.length);
  const ids = given.get('ids')?.split(',');
  const idsFrom = (names: string[], first: number) =>
    Object.fromEntries(names.map((name, k) => [name, ids![first + k]]));
  const rows = Array.from({ length: data.length / columns.length }, (_, row) => {
    const cells = new Map(columns.map((column, k) => [column, known(data[row * columns.length + k])]));
    const values = series.map((column) => cells.get(column)!);
    return {
      y: series.length > 1 ? values : values[0],
      ...(cells.has('n') && { n: cells.get('n')! }),
      ...(cells.has('t') && { t: cells.get('t')! }),
      ...(covariates.length && { x: covariates.map((_name, k) => cells.get(`x${k + 1}`)!) }),
    };
  });
  // The horizon is not in the text: it is the farthest step asked for, or 0 if there is none.
  const horizon = steps.reduce((most, step) => Math.max(most, step), 0);
  const values = SETTINGS.flatMap((key) => {
    const value = given.get(key);
    return value === undefined
      ? []
      : [[key, value === 'true' ? true : Number.isNaN(Number(value)) ? value : Number(value)]];
  });
  return {
    ...Object.fromEntries(values),
    model: model as TimeSeriesKind,
    ...(ids && {
      labelIds: {
        variable: idsFrom(labels.slice(0, series.length), 0),
        covariate: idsFrom(covariates, series.length),
      },
    }),
    ...(given.has('matrices') && { matrices: decodeURIComponent(given.get('matrices')!) }),
    series: rows,
    ...(series.length > 1 ? { variables: labels.slice(0, series.length) } : { valueName: labels[0] }),
    horizon,
    forecastNodes: steps,
    // The network's input nodes say what the regressors are.
    ...(covariates.length && {
      covariates,
      future: Array.from({ length: horizon }, () => covariates.map(() => 0)),
    }),
  };
}

/**
 * Must name the columns in the order in which `dataOf` writes them: series, trials, times,
 * regressors. One row with `n` or `t` is enough for the column to exist in all rows.
 */
function columnNames({ series, covariates = [] }: SeriesSpec, names: string[]): string[] {
  return [
    ...names.map((_, k) => (names.length > 1 ? `y${k + 1}` : 'y')),
    ...(series.some(({ n }) => n !== undefined) ? ['n'] : []),
    ...(series.some(({ t }) => t !== undefined) ? ['t'] : []),
    ...covariates.map((_, k) => `x${k + 1}`),
  ];
}

function dataOf({ series, covariates = [] }: SeriesSpec, { names, trials, times }: SeriesData): number[] {
  const known = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : MISSING);
  const [hasTrials, hasTimes] = [
    series.some(({ n }) => n !== undefined),
    series.some(({ t }) => t !== undefined),
  ];
  // The values go in as the spec has them, not as logarithms; `log` travels in the settings, and
  // the reader's own `modelOf` applies it.
  return series.flatMap(({ y, x }, row) => [
    ...names.map((_, k) => known(Array.isArray(y) ? y[k] : y)),
    ...(hasTrials ? [trials[row]] : []),
    ...(hasTimes ? [times[row]] : []),
    ...covariates.map((_, k) => known(x?.[k])),
  ]);
}

/** What the series could be instead. What cannot be learned from it, as a season longer than the series, is none. */
function seriesAlternatives(spec: SeriesSpec): Alternative[] {
  const { model, period } = spec;
  const season = spec.season ?? (model === 'seasonal' ? period : undefined);
  // Priors belong to the parameters of their own model, and settings to the model itself.
  const without = (isLeft: (key: string) => boolean) =>
    Object.fromEntries(Object.entries(spec).filter(([key]) => !isLeft(key))) as SeriesSpec;
  const plain = without((key) => key.endsWith('Prior'));
  const bare = without((key) => key.endsWith('Prior') || OWN_SETTINGS.includes(key));
  return rivalsOf(spec).flatMap(({ id, label, members }): Alternative[] => {
    // A rival is the present model if all its members equal those of the spec; it then keeps the
    // spec itself, own priors included.
    const current = Object.entries({ model, ...members }).every(
      ([key, value]) => value === spec[key as keyof SeriesSpec],
    );
    const isOther = members.model !== undefined && members.model !== model;
    // Remembers the season while a model without one is chosen: from a seasonal model with period
    // 12, AR(1) carries `season: 12`, so the seasonal forms can still be offered from there.
    const known = season && members.model !== 'seasonal' ? { season } : {};
    // Another model starts from the bare spec. The same model with another setting, as AR(2)
    // beside AR(1), keeps its remaining settings and drops only the priors.
    const own = current ? spec : { ...(isOther ? { ...bare, ...known } : plain), ...members };
    if (!current && !canBeLearned(own)) return [];
    const description = seriesKindEntry(own.model)?.assumption ?? '';
    return [{ id, type: 'model', label, description, spec: own, ...(current && { current: true }) }];
  });
}

/**
 * `log` is left off the list because it concerns the values rather than the model, so it survives
 * a change of model.
 */
const OWN_SETTINGS: readonly string[] = [
  ...SETTINGS.filter((key) => key !== 'log'),
  ...['season', 'matrices', 'inputs', 'test'],
];

/**
 * Builds the model without fitting it. Only a refusal counts as “no”; any other error is thrown
 * on, so that a fault in the program does not pass for a missing alternative.
 */
function canBeLearned(spec: SeriesSpec): boolean {
  try {
    modelOf(spec);
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

/**
 * `members` are laid over the spec. Without a `model` among them the present one stays.
 */
interface Rival {
  id: string;
  label: string;
  members: Partial<SeriesSpec>;
}

const vectorForms = (...orders: number[]) =>
  orders.map(
    (order): Rival => ({ id: `var${order}`, label: `VAR(${order})`, members: { model: 'var', order } }),
  );

/**
 * Numbers of changes on offer; 0 is falsy, which the labels use to read “No changes”.
 */
const CHANGES = [0, 1, 2, 3];

/**
 * The tests go from the special to the general, and their order counts: a vector autoregression
 * has several variables too, and would otherwise get the common trends as rivals.
 */
function rivalsOf({ model, variables = [], period, season, harmonics }: SeriesSpec): Rival[] {
  if (model === 'var') return vectorForms(1, 2, 3);
  // There must be fewer trends than series: three variables get 1 and 2 common trends.
  if (isMultiSeriesKind(model) || variables.length > 1)
    return [
      ...[1, 2, 3]
        .filter((trends) => trends < variables.length)
        .map((trends) => ({
          id: `trends${trends}`,
          label: `${trends} common ${trends === 1 ? 'trend' : 'trends'}`,
          members: { model: 'commonTrend' as const, trends },
        })),
      ...vectorForms(1, 2),
    ];
  if (model === 'counts' || model === 'changeRate')
    return [
      { id: 'counts', label: 'Wandering rate', members: { model: 'counts' } },
      ...CHANGES.map((changes) => ({
        id: `changeRate${changes}`,
        label: `${changes || 'No'} ${changes === 1 ? 'change' : 'changes'} in rate`,
        members: { model: 'changeRate' as const, changes },
      })),
    ];
  if (model === 'changePoint')
    return CHANGES.map((changes) => ({
      id: `changes${changes}`,
      label: `${changes || 'No'} ${changes === 1 ? 'change' : 'changes'}`,
      members: { changes },
    }));
  if (model === 'garch' || model === 'stochasticVolatility')
    return [
      { id: 'garch', label: 'GARCH(1,1)', members: { model: 'garch' } },
      {
        id: 'stochasticVolatility',
        label: 'Stochastic volatility',
        members: { model: 'stochasticVolatility' },
      },
    ];
  const isSeasonal = model === 'seasonal';
  // Undefined where no season is known, and then the two seasonal forms are left out below.
  const length = isSeasonal ? (period ?? 12) : season;
  // A seasonal model keeps its own number of waves, even none; for other models it is worked out
  // from the length of the season.
  const waves = isSeasonal ? harmonics : wavesOfSeason(length ?? 0);
  const seasons = (trend: boolean): Partial<SeriesSpec> => ({
    ...{ model: 'seasonal', period: length, trend, damped: false },
    ...(waves && { harmonics: waves }),
  });
  return [
    { id: 'ar1', label: 'AR(1)', members: { model: 'ar', order: 1 } },
    { id: 'ar2', label: 'AR(2)', members: { model: 'ar', order: 2 } },
    { id: 'arma', label: 'ARMA(1, 1)', members: { model: 'arma', p: 1, q: 1, mean: true } },
    { id: 'localLevel', label: 'Local level', members: { model: 'localLevel' } },
    { id: 'localTrend', label: 'Local trend', members: { model: 'localTrend' } },
    { id: 'dampedTrend', label: 'Damped trend', members: { model: 'dampedTrend' } },
    ...(length
      ? [
          { id: 'seasonalLevel', label: 'Seasonal level', members: seasons(false) },
          { id: 'seasonal', label: 'Holt-Winters', members: seasons(true) },
        ]
      : []),
  ];
}
