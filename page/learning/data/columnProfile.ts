import { summariseColumnCached } from '../../model/dataTables/columnSummaries';
import { columnCells, columnFacts } from '../../model/dataTables/columnTypes';

/** What is known of a column of cells. */
export interface ColumnProfile {
  kind: 'count' | 'number' | 'yes/no' | 'text';
  /** How many different values it has. */
  levels: number;
  /** The share of blank cells. */
  missing: number;
  /** The heights of its bars, the highest being 1. */
  dist: number[];
  /** It holds labels, not numbers. */
  label: boolean;
  commonest?: { value: string; share: number };
}

const KINDS = {
  integer: 'count',
  continuous: 'number',
  boolean: 'yes/no',
  labelled: 'text',
  ranked: 'text',
} as const;

const MOST_BARS = 12;

type Rows = readonly string[][];

/** Rows are never changed in place. */
const known = new WeakMap<Rows, Map<number, ColumnProfile>>();

export function columnProfile(rows: Rows, column: number): ColumnProfile {
  let columns = known.get(rows);
  if (!columns) known.set(rows, (columns = new Map()));
  let profile = columns.get(column);
  if (!profile) columns.set(column, (profile = profileOf(rows, column)));
  return profile;
}

/** Whether the column's profile was made before. */
export function columnFactsCached(rows: Rows, column: number): boolean {
  return !!known.get(rows)?.has(column);
}

function profileOf(rows: Rows, column: number): ColumnProfile {
  const counts = new Map<string, number>();
  for (const cell of columnCells(rows, column)) {
    const text = cell.trim();
    if (text) counts.set(text, (counts.get(text) ?? 0) + 1);
  }
  const kind = KINDS[columnFacts(rows, column).guess.type];
  const summary = summariseColumnCached(rows, column);
  const ordered = [...counts].sort((a, b) => b[1] - a[1]);
  const bars =
    summary.kind === 'number' ? summary.bins : ordered.slice(0, MOST_BARS).map(([, count]) => count);
  const highest = bars.reduce((most, bar) => Math.max(most, bar), 0);
  const [commonest] = ordered;
  return {
    kind,
    levels: counts.size,
    missing: rows.length ? summary.missing / rows.length : 0,
    dist: bars.map((bar) => bar / highest),
    label: kind === 'yes/no' || kind === 'text',
    ...(commonest && { commonest: { value: commonest[0], share: commonest[1] / summary.count } }),
  };
}

export function missingShareText(share: number): string {
  if (share > 0 && share < 0.01) return '<1%';
  return `${Math.round(share * 100)}%`;
}
