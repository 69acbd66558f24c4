/*
 * Turns a filled-in time series form, with its chosen columns and table, into the spec of the
 * series. It checks first and builds afterwards: seriesSpec refuses bad input itself or through
 * checkSeveral and checkOne, then gathers the members from settingsOf and matricesOf and passes
 * the result with the table to injectDataTable. A problem travels as a thrown error whose message
 * is the sentence for the user, so the first one found ends the work. No state is kept between
 * calls, but the order matters: checkRows relies on checkOne having made sure that a value column
 * is chosen.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import type { DataSourceInfo, SeriesSpec } from '../../../common/document/learningTypes';
import { inputsOfMatrices, parseMatricesText } from '../../../common/learning/matricesText';
import {
  allowsLogScale,
  isArmaKind,
  isChangeKind,
  isMultiSeriesKind,
  isRegimeKind,
  readsTimeColumn,
  takesSeriesOrder,
} from '../../../common/learning/seriesKinds';
import type { TestValidation } from '../../../common/learning/timeSeriesCatalogue';
import { withTypedFuture } from '../../engine/constructs/typedFuture';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { injectDataTable } from '../../model/dataTables/constructTables';
import { forecastRowsProblem, regressorProblem } from '../../model/dataTables/dataChecks';
import { timeAxisValues } from '../../model/dataTables/timeAxis';
import { ROW_ORDER_PROBLEMS } from '../../model/dataTables/timeOrder';
import { MOST_FORECAST_STEPS } from '../../model/dynamic/forecastTable';
import { type SeriesColumns, seriesRoles, timesOfRows } from './seriesColumns';
import type { SeriesForm, TestTexts } from './seriesForm';

/**
 * The number is also written out in the sentence that checkSeveral throws, so the two change
 * together.
 */
const MOST_SERIES = 4;
/** More coefficients of previous values cannot be learned together. */
const MOST_LAGS = 18;
/** What a network can hold, its parameters and forecasts set aside. */
const MOST_INPUTS = 19_000;

/**
 * What the spec needs beyond the form and the table. `numberOf` serves the error sentences only,
 * so that they point to the row the user sees.
 */
interface SeriesContext {
  source?: DataSourceInfo;
  /** How the test did where the truth was known; null without mistakes. */
  test: TestTexts | null;
  /** The row's place in the table as the user sees it, from 1. */
  numberOf(row: string[]): number;
}

/** The series as the form describes it. Throws a sentence for the user when something is missing or wrong. */
export function seriesSpec(
  form: SeriesForm,
  columns: SeriesColumns,
  table: DataTable,
  context: SeriesContext,
): SeriesSpec {
  const { kind, horizon, priors } = form;
  const { time, value, trials, series, covariates } = columns;
  // Refused first, so that the later checks can count on at least one row.
  if (!table.rows.length)
    throw new Error('Paste or upload the series first (one row per time point, in time order).');
  if (horizon > MOST_FORECAST_STEPS)
    throw new Error(`At most ${MOST_FORECAST_STEPS.toLocaleString('en-GB')} steps can be forecast.`);
  const forecastNodes = stepsWithNodes(form);
  // An undefined order counts as rising. An order is accepted when ROW_ORDER_PROBLEMS has no
  // sentence for it.
  const { order = 'rising', season } = timesOfRows(columns, table);
  const orderProblem = ROW_ORDER_PROBLEMS[order];
  if (orderProblem) throw new Error(orderProblem);
  const isMulti = isMultiSeriesKind(kind);
  if (isMulti) checkSeveral(form, columns, table, context);
  else checkOne(form, columns, table, context);

  // Spreading false, 0 or undefined adds nothing, so a member without a setting is absent rather
  // than empty. Later spreads win: a prior would replace a setting of the same name. The season
  // found in the times is left out for the seasonal kind, which takes its period from the form,
  // and for several series.
  const own: SeriesSpec = {
    ...{ model: kind, series: [], horizon, output: true },
    ...(forecastNodes.length && { forecastNodes }),
    ...(time !== undefined && { timeName: time }),
    ...(isMulti ? { variables: series } : { valueName: value }),
    ...(trials !== undefined && { trialsName: trials }),
    ...settingsOf(form, context.test),
    ...(season && kind !== 'seasonal' && !isMulti && { season }),
    ...(kind === 'stateSpace' ? matricesOf(form, covariates) : covariates.length && { covariates }),
    ...priors,
    ...(context.source && { dataSource: context.source }),
  };
  // Roles without a chosen column are dropped, so the map names only columns the user picked.
  const map = Object.entries(seriesRoles(columns)).flatMap(([key, name]) =>
    name === undefined ? [] : [[key, name]],
  );
  const read = injectDataTable({ kind: 'timeSeries' }, own, table, Object.fromEntries(map)) as SeriesSpec;
  // What was set on the network stays where the data say what they said before.
  return withTypedFuture(read, form.typedFuture);
}

/**
 * Reads the typed steps into a sorted list without repeats: “3, 1 3” becomes [1, 3] when the
 * horizon is at least 3. Blank text gives an empty list, which seriesSpec leaves out of the spec.
 */
function stepsWithNodes({ forecastNodes, horizon }: SeriesForm): number[] {
  const steps = forecastNodes.split(/[\s,;]+/).filter(Boolean);
  if (steps.some((step) => !isWhole(step) || Number(step) < 1 || Number(step) > horizon))
    throw new Error(`Forecast nodes: whole steps between 1 and ${horizon}, separated by commas.`);
  return [...new Set(steps.map(Number))].sort((a, b) => a - b);
}

function checkSeveral(
  { kind, trends, order, log }: SeriesForm,
  { series }: SeriesColumns,
  { columns, rows }: DataTable,
  { numberOf }: SeriesContext,
) {
  const { length: count } = series;
  if (count < 2 || count > MOST_SERIES) throw new Error('Choose 2 to 4 series to explain together.');
  for (const name of series) {
    const column = columns.indexOf(name);
    for (const row of rows) {
      // A blank cell, or a row too short to have one, passes as a missing value.
      const cell = row[column]?.trim();
      if (cell && numberOrNull(cell) === null)
        throw new Error(`Row ${numberOf(row)}: “${cell}” in ${name} is not a number.`);
      // Written as “not above 0” so that NaN is refused as well.
      if (cell && log && !(Number(cell) > 0)) throw new Error(NO_LOG);
    }
  }
  // The trends must be fewer than the series: 2 trends pass with 3 series but not with 2.
  if (kind === 'commonTrend' && trends >= count)
    throw new Error(`${trends} common trends need more than ${trends} series.`);
  // Each series has a coefficient for each series at each lag. Three series of order 2 give 3 × 3
  // × 2 = 18, which just passes; four series of order 2 give 32 and are refused.
  const lags = count * count * order;
  if (kind === 'var' && lags > MOST_LAGS)
    throw new Error(
      `A VAR(${order}) of ${count} series has ${lags} lag coefficients; at most ${MOST_LAGS} — use fewer series or a lower order.`,
    );
}

/**
 * Shared by checkSeveral and checkRows. It may stand below checkSeveral because it is read only
 * when the function runs, after the module has loaded.
 */
const NO_LOG = 'A log scale needs every value above 0.';

/**
 * Checks a single series: first that the columns the kind needs are chosen, then the times, the
 * cells and the sizes. The cell check needs the value column, so the choice of columns must stay
 * in front.
 */
function checkOne(form: SeriesForm, columns: SeriesColumns, table: DataTable, context: SeriesContext) {
  const { kind, horizon, period, harmonics } = form;
  const { value, trials, time, covariates } = columns;
  if (value === undefined) throw new Error('Choose the column that holds the values.');
  if (kind === 'proportions' && trials === undefined)
    throw new Error('Choose the column that holds the number tested in each row.');
  if (kind === 'timeVaryingRegression' && !covariates.length)
    throw new Error('Choose at least one regressor whose coefficient may drift.');

  const { rows } = table;
  const place = (name: string) => table.columns.indexOf(name);
  const column = place(value);
  // With regressors, rows after the last value are the future ones, which hold regressors but no
  // value yet. In 12 rows whose last 3 values are blank, `observed` is 9 and 3 rows are left for
  // the forecast. A blank between two values still counts as observed. Without regressors every
  // row does.
  const observed = covariates.length ? rows.findLastIndex((row) => row[column]?.trim()) + 1 : rows.length;
  if (time !== undefined && readsTimeColumn(kind)) {
    const times = timeAxisValues(rows.slice(0, observed).map((row) => row[place(time)]));
    // Two equal times are refused too, as each must be later than the one before. Only the
    // observed rows are compared.
    if (!times.every((moment, i) => Number.isFinite(moment) && (i === 0 || moment > times[i - 1])))
      throw new Error(
        'The time column must hold numbers, or dates and times, that increase row by row (the time of each value).',
      );
  }
  // This covers the future rows as well, so their regressors are checked like those of the
  // observed rows.
  checkRows(form, columns, table, context);
  const unknown = covariates.length ? forecastRowsProblem(rows.length - observed, horizon) : undefined;
  if (unknown) throw new Error(unknown);
  // One input is counted for each regressor at each forecast step; a product of exactly
  // MOST_INPUTS still passes.
  if (covariates.length * horizon > MOST_INPUTS)
    throw new Error(
      `${covariates.length} regressors over ${horizon} steps are too many for one network: forecast fewer steps.`,
    );
  // Called only for the error it may throw. settingsOf reads the same texts again for the spec.
  if (context.test && kind === 'proportions') validationOf(context.test);
  // An odd period rounds down: 12 allows up to 6 harmonics, 7 allows up to 3.
  const half = Math.floor(period / 2);
  if (kind === 'seasonal' && harmonics > half)
    throw new Error(`Harmonics: 0 (the full pattern) to ${half} (half the period).`);
}

/** The first cell that the series cannot read. */
function checkRows(
  { kind, emission, log }: SeriesForm,
  { value, trials, covariates }: SeriesColumns,
  { columns, rows }: DataTable,
  { numberOf }: SeriesContext,
) {
  const place = (name: string) => columns.indexOf(name);
  // The value column is certain here because checkOne throws when none is chosen.
  const column = place(value!);
  // With -1, `row[size]` is undefined for every row, so without a trials column neither check of
  // the size can fail.
  const size = trials === undefined ? -1 : place(trials);
  const regressors = covariates.map((name) => ({ name, column: place(name) }));
  const areCounts = kind === 'hiddenMarkov' && emission === 'poisson';
  const sizeName = kind === 'proportions' ? 'number tested' : 'exposure';
  for (const row of rows) {
    // It throws, so the first problem of the first bad row is the one reported.
    const refuse = (problem: string) => {
      throw new Error(`Row ${numberOf(row)}: ${problem}`);
    };
    const cell = row[column]?.trim();
    const number = numberOrNull(cell);
    if (cell && number === null) refuse(`“${cell}” is not a number.`);
    // This comes before rows without a value are skipped, because a future row has no value but
    // still needs its regressors.
    const missing = regressorProblem(row, regressors);
    if (missing) refuse(missing);
    const typedSize = row[size]?.trim();
    if (typedSize && !(Number(typedSize) > 0)) refuse(`the ${sizeName} must be above 0.`);
    // Without it the row would count as one trial, or as one unit of exposure.
    if (size >= 0 && cell && !typedSize) refuse(`the ${sizeName} is blank.`);
    // Blank values are allowed, and the remaining checks need a number. A size typed beside a
    // blank value has already been checked above.
    if (number === null) continue;
    if (areCounts && !(Number.isInteger(number) && number >= 0))
      throw new Error('Counts: every value a whole number, 0 or more.');
    // The log setting counts only for kinds that allow it, the same condition under which
    // settingsOf writes it.
    if (log && allowsLogScale(kind) && number <= 0) throw new Error(NO_LOG);
  }
}

/** The members that the kind reads. */
function settingsOf(form: SeriesForm, test: TestTexts | null): Partial<SeriesSpec> {
  // The form holds the settings of all kinds at once; those of other kinds are left out here, so
  // that a value remaining from an earlier choice does not reach the spec.
  const { kind, order, p, d, q, mean, period, trend, damped, harmonics } = form;
  const { changes, changeIn, trends, states, emission, sharedSpread, orderBy, log } = form;
  // A shared spread rules out ordering by spread, so it is looked at first. Any other `orderBy` is
  // not written.
  const spreads = sharedSpread ? { sharedSpread } : orderBy === 'spread' && { orderBy };
  const areCounts = kind === 'hiddenMarkov' && emission === 'poisson';
  // An ARIMA gets p, d, q and mean, while the `ma` kind gets only q and mean. Damping is kept only
  // together with a trend, and 0 harmonics, the full pattern, is expressed by leaving the member
  // out.
  return {
    ...((takesSeriesOrder(kind) || kind === 'tracking') && { order }),
    ...(isArmaKind(kind) && { ...(kind !== 'ma' && { p }), ...(kind === 'arima' && { d }), q, mean }),
    ...(kind === 'seasonal' && { period, trend, damped: trend && damped, ...(harmonics && { harmonics }) }),
    ...(isChangeKind(kind) && { changes }),
    ...(kind === 'changePoint' && { changeIn }),
    ...(kind === 'commonTrend' && { trends }),
    ...(isRegimeKind(kind) && { states, ...(areCounts ? { emission } : spreads) }),
    ...(kind === 'proportions' && test && { test: validationOf(test) }),
    ...(allowsLogScale(kind) && log && { log }),
  } as Partial<SeriesSpec>;
}

/**
 * Reads the four counts of the test's validation or throws. With 45 detected of 50 infected and 98
 * cleared of 100 uninfected it passes; 51 detected of 50 is refused.
 */
function validationOf(test: TestTexts): TestValidation {
  // Text that is not a whole number becomes NaN. Every comparison with NaN is false, so the checks
  // below refuse it without a test of their own. Number alone would turn blank text into 0.
  const counts = Object.entries(test).map(([key, text]) => [key, isWhole(text) ? Number(text) : Number.NaN]);
  const read: TestValidation = Object.fromEntries(counts);
  const { detected, infectedTested, cleared, uninfectedTested } = read;
  const isSound = detected <= infectedTested && cleared <= uninfectedTested;
  // Both groups need someone tested: 0 of 0 would satisfy the comparisons above.
  if (isSound && infectedTested > 0 && uninfectedTested > 0) return read;
  throw new Error(
    'The test’s validation: whole numbers, the detected no more than the infected tested, the cleared no more than the uninfected tested.',
  );
}

/**
 * Digits only, with spaces around them allowed. Blank text, signs, decimals and forms such as 1e3
 * are refused.
 */
function isWhole(text: string) {
  return /^\d+$/.test(text.trim());
}

/** The matrices read the ticked columns, whatever the text itself says. */
function matricesOf({ matrices: typed }: SeriesForm, names: string[]): Partial<SeriesSpec> {
  // Blank matrices are refused here with a sentence of their own, before anything tries to parse
  // them.
  if (!typed.trim()) throw new Error('Write the model as its matrices: T, Z, Q and H.');
  const { inputs, matrices } = inputsOfMatrices(typed);
  // Only names in the text without a ticked column are refused. A ticked column that the text
  // doesn't name is accepted, because the list of inputs is written anew below.
  const missing = inputs.find((name) => !names.includes(name));
  if (missing !== undefined)
    throw new Error(`The matrices name the input “${missing}”: tick its column among the inputs.`);
  try {
    // Parsed only to find errors. The spec keeps the text, not the parsed matrices.
    parseMatricesText(matrices);
  } catch (error) {
    throw new Error(`The matrices cannot be read: ${(error as Error).message}`);
  }
  if (!names.length) return { matrices };
  // Ticked columns a and b put “inputs = a, b; ” in front of the matrices. Each input starts with
  // an empty list, since no cells are read here.
  return {
    matrices: `inputs = ${names.join(', ')}; ${matrices}`,
    inputs: Object.fromEntries(names.map((name) => [name, []])),
  };
}
