/*
 * Turns a state space model and a choice of data into the series specification, from simulated
 * rows or from a table. The requested horizon is checked first, and the data part is then laid
 * over it. For a table, the columns that the formulas read are found first, then the end of the
 * measured rows, and only then are times and inputs checked, because the rows after that end serve
 * as forecast rows.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import type { SeriesRow, SeriesSpec } from '../../../common/document/learningTypes';
import { type StateSpaceModel, stateSpaceMatricesText } from '../../../common/learning/matricesText';
import { seededRandom } from '../../../common/learning/seededRandom';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { MOST_FORECAST_STEPS } from '../../model/dynamic/forecastTable';
import { choleskyFactor } from './stateSpaceChecks';
import { matrixReader, modelParameters } from './stateSpaceModel';

/** The data of a model written as its matrices. */
export type MatrixDataChoice = { kind: 'example'; steps: number } | TableChoice;

interface TableChoice {
  kind: 'table';
  tableId?: string;
  /** Absent: the rows are numbered from 1. */
  timeColumn?: string;
  /** In the order of the model's series. */
  seriesColumns: string[];
}

/**
 * Fewer example rows than this are raised to it, while a table with fewer than FEWEST_DATA_ROWS is
 * refused.
 */
const FEWEST_EXAMPLE_ROWS = 5;
const FEWEST_DATA_ROWS = 3;

/** The time series that the engine writes as a dynamic network; throws an error in words for the user. */
export function stateSpaceSeriesSpec(
  model: StateSpaceModel,
  data: MatrixDataChoice,
  forecastSteps: number,
  tables: readonly DataTable[] = [],
): SeriesSpec {
  const { series } = model;
  // Checked even when forecast rows of the table replace it later.
  const horizon = checkedCount(forecastSteps, 'forecast steps');
  // The data part is spread last, so a `horizon` from tableData wins over the one asked for.
  return {
    model: 'stateSpace',
    ...(series.length === 1 ? { valueName: series[0] } : { variables: series }),
    horizon,
    ...(data.kind === 'example' ? exampleData(model, data.steps) : tableData(model, data, tables)),
  };
}

function checkedCount(count: number, what: string) {
  // NaN and negative counts become 0 and 2.6 becomes 3; infinity stays as it is and fails the
  // limit below.
  const whole = Math.max(0, Math.round(count) || 0);
  if (whole <= MOST_FORECAST_STEPS) return whole;
  throw new Error(`At most ${MOST_FORECAST_STEPS.toLocaleString('en')} ${what} are possible.`);
}

function exampleData(model: StateSpaceModel, steps: number) {
  const count = Math.max(FEWEST_EXAMPLE_ROWS, checkedCount(steps, 'rows of example data'));
  const rows = simulateStateSpaceSeries(model, count);
  return {
    matrices: stateSpaceMatricesText(model),
    timeName: 'step',
    times: rows.map(([t]) => String(t)),
    series: rows.map(([t, ...values]): SeriesRow => {
      // Six significant digits are kept, so 12.3456789 becomes 12.3457.
      const rounded = values.map((value) => Number(value.toPrecision(6)));
      return { y: rounded.length === 1 ? rounded[0] : rounded, t };
    }),
  };
}

/** Rows of the row's number from 1 and the series' values, made up at the example values of the parameters. */
export function simulateStateSpaceSeries(model: StateSpaceModel, steps: number, seed?: number): number[][] {
  const { gauss } = seededRandom(seed);
  // No input columns are passed, so a column's name that the formulas read counts as a parameter
  // too, at 1 unless it has an example value.
  const { parameters } = modelParameters(model);
  const example = Object.fromEntries(parameters.map((name) => [name, model.example[name] ?? 1]));
  // The first mean is wrapped as a matrix of one row so that the same reader serves it; without
  // one, the states start at 0.
  const [T, Z, a0] = [model.T, model.Z, [model.a0 ?? model.states.map(() => '0')]].map((matrix) =>
    matrixReader(matrix),
  );
  const [Q, H] = [model.Q, model.H].map((matrix) => matrixReader(matrix, true));
  // Independent normal draws multiplied by the lower factor have the wanted covariance. A matrix
  // that has no factor gives noise of 0, and the simulation goes on.
  const noise = (covariance: number[][]) => {
    const normal = covariance.map(() => gauss());
    const factor = choleskyFactor(covariance);
    return factor ? times(factor, normal) : normal.map(() => 0);
  };
  let [state] = a0({ ...example, dt: 1, t: 0 });
  return Array.from({ length: steps }, (_, t) => {
    const values = { ...example, dt: 1, t };
    // The first row shows the starting state before any move. Each later one moves the state left
    // by the row before, so the rows must be made in order.
    if (t > 0) state = sum(times(T(values), state), noise(Q(values)));
    return [t + 1, ...sum(times(Z(values), state), noise(H(values)))];
  });
}

/**
 * Matrix times vector: [[1, 1], [0, 1]] and [2, 0.5] give [2.5, 0.5].
 */
function times(matrix: number[][], vector: number[]) {
  return matrix.map((row) => row.reduce((total, factor, i) => total + factor * vector[i], 0));
}

function sum(a: number[], b: number[]) {
  return a.map((value, i) => value + b[i]);
}

function tableData(
  model: StateSpaceModel,
  { tableId, timeColumn, seriesColumns }: TableChoice,
  tables: readonly DataTable[],
) {
  const table = tables.find(({ id }) => id === tableId);
  if (!table) throw new Error('The data set is not in this model.');
  if (model.series.some((_, i) => !seriesColumns[i]))
    throw new Error('Choose a column for every measured series.');
  const seriesPlaces = model.series.map((_, i) => table.columns.indexOf(seriesColumns[i]));
  // Only candidate columns whose names occur in the formulas become inputs; other columns of the
  // table are ignored.
  const { inputs } = modelParameters(model, inputCandidates(table, timeColumn, seriesColumns));
  const inputPlaces = inputs.map((name) => table.columns.indexOf(name));

  const numbers = (row: string[], places: number[]) => places.map((place) => numberOrNull(row[place]));
  const isMeasured = (row: string[]) => numbers(row, seriesPlaces).some((value) => value !== null);
  // The data end at the last row in which at least one series has a value, and gaps before it stay
  // data rows. With heights 2.5, none, 2.75, 3, none, none the count is 4 and two rows are left
  // over; with no value at all it is 0.
  const count = table.rows.findLastIndex(isMeasured) + 1;
  if (count < FEWEST_DATA_ROWS) throw new Error('The data set needs at least 3 rows with a value.');
  const rows = table.rows.slice(0, count);

  const timeCells = timeColumn && rows.map((row) => row[table.columns.indexOf(timeColumn)] ?? '');
  const read = timeCells ? timeCells.map(numberOrNull) : [];
  // One cell that is not a number is enough to number the rows from 1 instead; the cell texts
  // still serve as the labels in `times`.
  const t = read.length && read.every((time) => time !== null) ? read : rows.map((_, i) => i + 1);
  // Equal times are refused too. The position counts from 0, so the message adds 1: for 6, 4.5, 2
  // it names row 2.
  const back = t.findIndex((time, i) => i > 0 && !(time > t[i - 1]));
  if (back > 0) throw new Error(`The time column must increase from row to row (row ${back + 1}).`);

  // Read from the whole table, since rows after the last measured one still hold inputs for the
  // forecast.
  const inputRows = table.rows.map((row) => numbers(row, inputPlaces));
  const [given, future] = [inputRows.slice(0, count), inputRows.slice(count)];
  // When the formulas read no column, the rows are empty and neither check below can fail.
  const lacks = (cells: (number | null)[][]) => cells.flat().includes(null);
  if (lacks(given))
    throw new Error(`Every row needs a value of ${inputs.join(', ')} (read by the matrices).`);
  if (lacks(future)) throw new Error(`The forecast rows at the end need a value of ${inputs.join(', ')}.`);
  // The cast to number holds only after the two checks above have refused null.
  const columns = (cells: (number | null)[][]) =>
    Object.fromEntries(inputs.map((name, k) => [name, cells.map((row) => row[k] as number)]));

  // With inputs, the rows left over set the horizon, since each forecast step needs its own input
  // values. Without them nothing is added here, and the horizon asked for stands.
  return {
    matrices: stateSpaceMatricesText(model, inputs),
    timeName: timeColumn || 'row',
    times: timeCells || t.map(String),
    series: rows.map((row, i): SeriesRow => {
      const values = numbers(row, seriesPlaces);
      // A single missing value leaves `y` out of the row, while several series keep null in its
      // place so that the values stay in the order of the series.
      const y = values.length > 1 ? { y: values } : values[0] !== null && { y: values[0] };
      return { ...y, t: t[i], ...(inputs.length && { x: given[i] as number[] }) };
    }),
    ...(inputs.length && {
      horizon: future.length,
      inputs: columns(given),
      futureInputs: columns(future),
      future: future as number[][],
    }),
  };
}

/** The columns that formulas may read. */
export function inputCandidates(
  table: DataTable | undefined,
  timeColumn: string | undefined,
  seriesColumns: readonly string[],
): string[] {
  // Without a table there are no candidates. The time and series columns are left out, so a
  // formula name equal to one of them counts as a parameter.
  return (table?.columns ?? []).filter((name) => name !== timeColumn && !seriesColumns.includes(name));
}
