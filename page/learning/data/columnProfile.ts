import type { DataTable } from '../../../common/document/documentTypes';
import { summariseColumnCached } from '../../model/dataTables/columnSummaries';
import { columnCells, columnFacts, numberOrNull } from '../../model/dataTables/columnTypes';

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

/** The part of the profile that is found quickly. */
export function columnOutline(rows: Rows, column: number): Pick<ColumnProfile, 'kind' | 'levels' | 'label'> {
  const { guess, present } = columnFacts(rows, column);
  const kind = KINDS[guess.type];
  return { kind, levels: present.length, label: kind === 'yes/no' || kind === 'text' };
}

/** Whether the column holds numbers and nothing else. */
export function isNumericColumn(
  { columns, rows }: Pick<DataTable, 'columns' | 'rows'>,
  name: string,
): boolean {
  const { label, levels } = columnOutline(rows, columns.indexOf(name));
  return !label && levels > 0;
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
  const summary = summariseColumnCached(rows, column);
  const ordered = [...counts].sort((a, b) => b[1] - a[1]);
  const bars =
    summary.kind === 'number' ? summary.bins : ordered.slice(0, MOST_BARS).map(([, count]) => count);
  const highest = bars.reduce((most, bar) => Math.max(most, bar), 0);
  const [commonest] = ordered;
  return {
    ...columnOutline(rows, column),
    missing: rows.length ? summary.missing / rows.length : 0,
    dist: bars.map((bar) => bar / highest),
    ...(commonest && { commonest: { value: commonest[0], share: commonest[1] / rows.length } }),
  };
}

/** Fewer rows say nothing about what a column is. */
const FEW_ROWS = 20;

/** A different text in every row: a name or a number of the row, not something that was measured. */
export function looksLikeRowId(
  facts: Pick<ColumnProfile, 'kind' | 'levels'> | undefined,
  rowCount: number,
): boolean {
  if (!facts || rowCount <= FEW_ROWS || facts.levels !== rowCount) return false;
  return facts.kind === 'count' || facts.kind === 'text';
}

/** Why a column is no measurement; nothing when it may be one. */
export function notMeasurementReason(
  facts: Pick<ColumnProfile, 'kind' | 'levels'> | undefined,
  rowCount: number,
): string | undefined {
  if (!facts || rowCount <= FEW_ROWS) return undefined;
  if (looksLikeRowId(facts, rowCount)) return 'every value different: a row id, not a measurement';
  if (facts.levels === 1) return 'one value: a yes/no or a group, not a measurement';
  return facts.levels === 2 ? 'two values: a yes/no or a group, not a measurement' : undefined;
}

/** A number such as -1 or 999 that fills half of a column probably stands for "not known". */
export function suspectedMissingCode(
  facts: ColumnProfile | undefined,
  rowCount: number,
): ColumnProfile['commonest'] {
  if (!facts || facts.label || rowCount < FEW_ROWS || facts.levels < 3) return undefined;
  const { commonest } = facts;
  if (!commonest || commonest.share < 0.5) return undefined;
  const value = numberOrNull(commonest.value);
  return (value !== null && value < 0) || /^9{2,}$/.test(commonest.value) ? commonest : undefined;
}

export function missingShareText(share: number): string {
  if (share > 0 && share < 0.01) return '<1%';
  return `${Math.round(share * 100)}%`;
}
