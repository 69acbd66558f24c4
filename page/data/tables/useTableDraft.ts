import { useEffect, useState } from 'react';
import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { type ColumnSummary, peekColumnSummary } from '../../model/dataTables/columnSummaries';
import { columnLevels, columnTypeOf } from '../../model/dataTables/columnTypes';
import { columnSummary } from '../charts/chartData';
import { editOf, type TableEdits } from './useTableEdits';

/** Tables with so many rows are drawn first and gone through afterwards, a column at a time. */
const EAGER_SUMMARY_ROWS = 20_000;
/** Until then these rows tell what a column holds. */
const TELLING_ROWS = 1000;

/** Who leaves one cell of a long column often types into the next, and can't while the column is gone through. */
const LEAVING_PAUSE_MS = 400;

interface ColumnFacts {
  type: DataColumnType;
  /** Of a ranked column, lowest first. */
  levels: string[];
  /** Absent until there was time for it. */
  summary?: ColumnSummary;
}

interface Shown {
  table: DataTable;
  facts: ColumnFacts[];
  /** A cell is being typed into, or was just left: what is missing of its column can wait. */
  typing?: 'now' | 'left';
}

export interface TableDraft extends Shown {
  /** It differs from the table, which has yet to take it. */
  isChanged: boolean;
  /** With `column` nothing but that column was changed. */
  change(table: DataTable, column?: number): void;
  /** The same for a letter in a cell or in the column's name. */
  type(table: DataTable, column: number): void;
  /** The field that was typed into is left. */
  leaveField(): void;
}

/** The table as it is edited, with what is known of its columns. */
export function useTableDraft(table: DataTable, { edited, put, leaveField }: TableEdits): TableDraft {
  const current = edited ?? table;
  const [shown, show] = useState<Shown>(() => shownOf(current));
  // Saved, discarded, undone, or changed from elsewhere.
  if (shown.table !== current) show(shownOf(current));
  useEffect(() => {
    const missing = shown.facts.findIndex(({ summary }) => !summary);
    if (missing < 0 || shown.typing === 'now') return;
    const sumUp = () => {
      const facts = factsOf(shown.table, missing);
      show((now) => (now === shown ? { ...now, facts: now.facts.with(missing, facts) } : now));
    };
    const timer = setTimeout(sumUp, shown.typing ? LEAVING_PAUSE_MS : 0);
    return () => clearTimeout(timer);
  }, [shown]);

  const change = (next: DataTable, column?: number, typed?: boolean) => {
    if (shown.table === next) return;
    const changed = shownOf(next, column === undefined ? undefined : { now: shown, column });
    const edit = editOf(table, next);
    show({ ...changed, table: edit ?? table });
    put(edit, typed);
  };
  return {
    ...shown,
    isChanged: !!edited,
    change,
    type: (next, column) => change(next, column, true),
    leaveField() {
      show((now) => (now.typing === 'now' ? { ...now, typing: 'left' } : now));
      leaveField();
    },
  };
}

function shownOf(table: DataTable, edit?: { now: Shown; column: number }): Shown {
  const isLong = table.rows.length >= EAGER_SUMMARY_ROWS;
  const first = isLong ? { ...table, rows: table.rows.slice(0, TELLING_ROWS) } : table;
  const isTyped = !!edit && edit.now.table.rows !== table.rows;
  const facts = table.columns.map((_, i): ColumnFacts => {
    if (edit && edit.column !== i) return edit.now.facts[i];
    // What was known before holds until there is time to go through the column anew.
    if (isTyped && isLong) return { ...edit.now.facts[i], summary: undefined };
    const isKnown = !isLong || peekColumnSummary(table.rows, i);
    return isKnown ? factsOf(table, i) : { ...factsOf(first, i), summary: undefined };
  });
  return { table, facts, typing: isTyped ? 'now' : undefined };
}

function factsOf(table: DataTable, column: number): ColumnFacts {
  const name = table.columns[column];
  const summary = columnSummary(table, column);
  const type = columnTypeOf(table, name);
  const levels = type === 'ranked' ? columnLevels(table, name) : [];
  return { type, levels, summary };
}
