import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import { timeTableOf } from '../document/timeTable';

/** Times that a time table skips although its rows are evenly spaced. */
export interface TimeGaps {
  /** The time column. */
  column: string;
  step: number;
  missing: number[];
}

/** More missing times than this are no gaps but another kind of column. */
const MOST_MISSING = 10_000;

/** The times that the network's table skips; nodes that reckon with the gap between rows have none. */
export function timeTableGaps(model: Model, network: Network): TimeGaps | null {
  const table = timeTableOf(model, network);
  const column = network.dbn?.timeColumn;
  const place = table?.columns.indexOf(column ?? '') ?? -1;
  if (!table || !column || place < 0 || table.rows.length < 3) return null;
  const expressions = network.nodes.flatMap(({ configuration: { table: own } }) => [
    ...(own?.expressions ?? []),
    ...(own?.initialExpressions ?? []),
  ]);
  if (expressions.some((expression) => /\bdt\b/.test(expression))) return null;
  return missingSteps(
    table.rows.map((row) => row[place] ?? ''),
    column,
  );
}

export function missingSteps(cells: readonly string[], column: string): TimeGaps | null {
  // A blank cell is no 0.
  const times = cells.map((cell) => (cell.trim() ? Number(cell) : Number.NaN));
  if (times.length < 3 || !times.every(Number.isFinite)) return null;
  const gaps = times.slice(1).map((time, i) => time - times[i]);
  const step = Math.min(...gaps);
  if (!(step > 0)) return null;
  const regular = gaps.filter((gap) => Math.abs(gap - step) <= 1e-9 * Math.max(1, step));
  if (regular.length < gaps.length / 2) return null;
  const ratios = gaps.map((gap) => gap / step);
  if (ratios.some((ratio) => Math.abs(ratio - Math.round(ratio)) > 1e-6 * Math.max(1, ratio))) return null;

  const skipped = ratios.map((ratio) => Math.round(ratio) - 1);
  const count = skipped.reduce((sum, each) => sum + each, 0);
  if (count < 1 || count > MOST_MISSING) return null;
  const missing = skipped.flatMap((length, i) =>
    Array.from({ length }, (_, k) => Number((times[i] + (k + 1) * step).toPrecision(12))),
  );
  return { column, step, missing };
}

/** The table with an empty row for every missing time. */
export function withMissingSteps(table: DataTable, { column, missing }: TimeGaps): DataTable {
  const place = table.columns.indexOf(column);
  if (place < 0 || !missing.length) return table;
  const added = missing.map((time) => table.columns.map((_, i) => (i === place ? String(time) : '')));
  const rows = [...table.rows, ...added].sort((a, b) => Number(a[place]) - Number(b[place]));
  return { ...table, rows };
}
