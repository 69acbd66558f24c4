import { columnCells, columnFacts, guessColumnType, numbersIn, numbersInColumn } from './columnTypes';

const BINS = 12;

export type ColumnSummary = { missing: number } & (
  | { kind: 'empty'; count: 0 }
  | {
      kind: 'number';
      count: number;
      min: number;
      median: number;
      max: number;
      /** Counts of 12 bins of equal width from min to max. */
      bins: number[];
    }
  | {
      kind: 'category';
      count: number;
      /** The most frequent first. */
      levels: { label: string; n: number }[];
    }
);

export function summariseColumn(cells: readonly string[], numbers = numbersIn(cells)): ColumnSummary {
  const levels = numbers ? [] : levelCounts(cells);
  const count = numbers?.length ?? levels.reduce((sum, { n }) => sum + n, 0);
  const missing = cells.length - count;
  if (!count) return { kind: 'empty', count: 0, missing };
  return numbers
    ? { kind: 'number', count, missing, ...spreadOf(numbers) }
    : { kind: 'category', count, missing, levels };
}

/** The different texts and how often each occurs, the most frequent first. */
export function levelCounts(cells: readonly string[]) {
  const counts = new Map<string, number>();
  for (const cell of cells) {
    const text = cell.trim();
    if (text) counts.set(text, (counts.get(text) ?? 0) + 1);
  }
  return [...counts].map(([label, n]) => ({ label, n })).sort((a, b) => b.n - a.n);
}

function spreadOf(numbers: Float64Array) {
  const values = numbers.toSorted();
  const [min, max] = [values[0], values.at(-1)!];
  const middle = values.length / 2;
  const median = (values[Math.ceil(middle) - 1] + values[Math.floor(middle)]) / 2;
  const bins: number[] = Array(BINS).fill(0);
  for (const value of values)
    bins[max > min ? Math.min(BINS - 1, Math.floor(((value - min) / (max - min)) * BINS)) : 0]++;
  return { min, median, max, bins };
}

/** Rows are never changed in place. */
const known = new WeakMap<readonly string[][], Map<number, ColumnSummary>>();

export function summariseColumnCached(rows: readonly string[][], column: number): ColumnSummary {
  let summary = peekColumnSummary(rows, column);
  if (summary) return summary;
  const cells = columnCells(rows, column);
  const numbers = numbersInColumn(rows, column);
  // Reading a long column's numbers takes longest, and its type rests on them too.
  columnFacts(rows, column).guess = guessColumnType(cells, numbers);
  summary = summariseColumn(cells, numbers);
  const columns = known.get(rows) ?? new Map<number, ColumnSummary>();
  known.set(rows, columns.set(column, summary));
  return summary;
}

/** The summary when it was made before. */
export function peekColumnSummary(rows: readonly string[][], column: number): ColumnSummary | undefined {
  return known.get(rows)?.get(column);
}
