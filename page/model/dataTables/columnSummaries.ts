import { columnCells, numberOrNull } from './columnTypes';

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

export function summariseColumn(cells: readonly string[]): ColumnSummary {
  const texts = cells.map((cell) => cell.trim()).filter(Boolean);
  const count = texts.length;
  const missing = cells.length - count;
  if (!count) return { kind: 'empty', count: 0, missing };
  const values = texts.map(numberOrNull);
  return values.includes(null)
    ? { kind: 'category', count, missing, levels: levelCounts(texts) }
    : { kind: 'number', count, missing, ...spreadOf(values as number[]) };
}

function levelCounts(texts: string[]) {
  const counts = new Map<string, number>();
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1);
  return [...counts].map(([label, n]) => ({ label, n })).sort((a, b) => b.n - a.n);
}

function spreadOf(values: number[]) {
  const sorted = values.toSorted((a, b) => a - b);
  const [min, max] = [sorted[0], sorted.at(-1)!];
  const middle = sorted.length / 2;
  const median = (sorted[Math.ceil(middle) - 1] + sorted[Math.floor(middle)]) / 2;
  const bins: number[] = Array(BINS).fill(0);
  for (const value of sorted)
    bins[max > min ? Math.min(BINS - 1, Math.floor(((value - min) / (max - min)) * BINS)) : 0]++;
  return { min, median, max, bins };
}

/** Rows are never changed in place. */
const known = new WeakMap<readonly string[][], Map<number, ColumnSummary>>();

export function summariseColumnCached(rows: readonly string[][], column: number): ColumnSummary {
  let summary = peekColumnSummary(rows, column);
  if (summary) return summary;
  summary = summariseColumn(columnCells(rows, column));
  const columns = known.get(rows) ?? new Map<number, ColumnSummary>();
  known.set(rows, columns.set(column, summary));
  return summary;
}

/** The summary when it was made before. */
export function peekColumnSummary(rows: readonly string[][], column: number): ColumnSummary | undefined {
  return known.get(rows)?.get(column);
}
