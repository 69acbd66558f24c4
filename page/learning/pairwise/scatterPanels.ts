import type { PairVariable } from '../../../common/routes/learningRouteTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import { type AxisRange, paddedRange } from '../../kit/charts/scales';

/** With more points a panel counts them in a grid. */
export const MOST_POINTS = 2000;

/** What is said of the rows that stand out, by row from 0. */
export type RowFlags = ReadonlyMap<number, string>;

/** A column with labels, which have places from 0 on its axis. */
export function isCategorical({ kind, states }: PairVariable): boolean {
  return kind === 'categorical' && !!states?.length;
}

export function axisRangeOf(variable: PairVariable): AxisRange {
  return isCategorical(variable) ? [-0.5, variable.states!.length - 0.5] : paddedRange(variable.values);
}

export function valueText(variable: PairVariable, value: number | null | undefined): string {
  return isCategorical(variable) ? (variable.states![Math.round(value ?? -1)] ?? '—') : axisNumber(value);
}

export interface ScatterPoint {
  row: number;
  x: number;
  y: number;
}

/** One column across and another up. */
interface ScatterPanelData {
  /** Those that don't stand out; none where they are counted. */
  points: ScatterPoint[];
  flagged: ScatterPoint[];
  grid?: CountedCell[];
}

/** Some of the points, in a cell that is named by its place from the top left. */
interface CountedCell {
  row: number;
  column: number;
  count: number;
  /** The rows in it that stand out. */
  flagged: number[];
}

export function scatterPanel(
  across: PairVariable,
  up: PairVariable,
  flags: RowFlags,
  bins: number,
): ScatterPanelData {
  const xs = drawnValues(across, 0);
  const ys = drawnValues(up, 7);
  const isKnown = (row: number) => Number.isFinite(xs[row]) && Number.isFinite(ys[row]);
  const pointAt = (row: number): ScatterPoint => ({ row, x: xs[row], y: ys[row] });
  const flagged = [...flags.keys()].filter(isKnown).map(pointAt);
  const rows = Array.from({ length: Math.min(xs.length, ys.length) }, (_, row) => row).filter(isKnown);
  if (rows.length <= MOST_POINTS)
    return { points: rows.filter((row) => !flags.has(row)).map(pointAt), flagged };

  const columnOf = placeIn(axisRangeOf(across), bins);
  const rowOf = placeIn(axisRangeOf(up), bins);
  const cells = new Map<number, CountedCell>();
  for (const each of rows) {
    const [row, column] = [bins - 1 - rowOf(ys[each]), columnOf(xs[each])];
    const key = row * bins + column;
    let cell = cells.get(key);
    if (!cell) {
      cell = { row, column, count: 0, flagged: [] };
      cells.set(key, cell);
    }
    cell.count++;
    if (flags.has(each)) cell.flagged.push(each);
  }
  return { points: [], flagged, grid: [...cells.values()] };
}

function placeIn([low, high]: AxisRange, bins: number) {
  return (value: number) =>
    Math.min(bins - 1, Math.max(0, Math.floor(((value - low) / (high - low)) * bins)));
}

const DRAWN = new WeakMap<PairVariable['values'], Map<number, Float64Array>>();
const GOLDEN_PART = 0.618034;

/** Where the values are drawn: rows with the same label lie side by side. `offset` sets both axes of a panel apart. */
function drawnValues(variable: PairVariable, offset: number): Float64Array {
  const { values } = variable;
  const known = DRAWN.get(values) ?? new Map<number, Float64Array>();
  DRAWN.set(values, known);
  let drawn = known.get(offset);
  if (!drawn) {
    const spread = isCategorical(variable) ? 0.5 : 0;
    const besideAt = (row: number) => (((row + offset) * GOLDEN_PART) % 1) - 0.5;
    drawn = Float64Array.from(values, (value, row) => (value ?? Number.NaN) + spread * besideAt(row));
    known.set(offset, drawn);
  }
  return drawn;
}

const MOST_NAMED = 8;

/** What the tip of a counted cell says. */
export function cellTitle(
  { row, column, count, flagged }: CountedCell,
  across: PairVariable,
  up: PairVariable,
  bins: number,
): string {
  const named = flagged.slice(0, MOST_NAMED).map((each) => each + 1);
  const more = flagged.length - named.length;
  const points = `${count.toLocaleString('en-GB')} ${count === 1 ? 'point' : 'points'}`;
  return [
    `${across.name} ${partText(across, column, bins)}, ${up.name} ${partText(up, bins - 1 - row, bins)}: ${points}`,
    flagged.length &&
      `ringed: ${flagged.length === 1 ? 'row' : 'rows'} ${named.join(', ')}${more > 0 ? ` and ${more} more` : ''}`,
  ]
    .filter(Boolean)
    .join('\n');
}

function partText(variable: PairVariable, part: number, bins: number) {
  const [low, high] = axisRangeOf(variable);
  const at = (share: number) => low + (share / bins) * (high - low);
  if (isCategorical(variable)) return valueText(variable, at(part + 0.5));
  return `${axisNumber(at(part))} to ${axisNumber(at(part + 1))}`;
}
