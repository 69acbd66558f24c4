import { useCallback, useEffect, useState } from 'react';
import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { sameTable } from '../../model/dataTables/carriedEdits';
import { type ColumnSummary, peekColumnSummary } from '../../model/dataTables/columnSummaries';
import { columnLevels, columnTypeOf } from '../../model/dataTables/columnTypes';
import { UNDO_LIMIT } from '../../model/store/storeModelHelpers';
import { columnSummary } from '../charts/chartData';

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
  history?: EditHistory;
}

interface EditHistory {
  /** The table that is edited: what is stored is taken back by the model's own steps. */
  of: DataTable;
  past: DataTable[];
  /** What was taken back, the next to redo first. */
  future: DataTable[];
}

export interface TableDraft extends Shown {
  /** It differs from the table, which has yet to take it. */
  isChanged: boolean;
  /** With `column` nothing but that column was changed. */
  change(table: DataTable, column?: number): void;
  /** The cell that was typed into is left. */
  leaveCell(): void;
  /** Each answers false when there is nothing to take back or to repeat. */
  undo(): boolean;
  redo(): boolean;
}

/** The edited copy of a data table, with what is known of its columns. Nothing stands for a copy without edits. */
export function useTableDraft(
  table: DataTable,
  edited: DataTable | undefined,
  setEdited: (edited: DataTable | undefined) => void,
): TableDraft {
  const current = edited ?? table;
  const [shown, show] = useState<Shown>(() => shownOf(current));
  // Saved, discarded, or changed from elsewhere.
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
  const leaveCell = useCallback(() => {
    show((now) => (now.typing === 'now' ? { ...now, typing: 'left' } : now));
  }, []);

  const { history } = shown;
  const { past, future } = history && hasSameData(history.of, table) ? history : NO_HISTORY;
  const put = (next: Shown, past: DataTable[], future: DataTable[]) => {
    // It may have got another name since that edit.
    const { name, link } = table;
    const edit = next.table.name === name ? next.table : { ...next.table, name, link };
    const isSame = sameTable(edit, table);
    show({ ...next, table: isSame ? table : edit, history: { of: table, past, future } });
    setEdited(isSame ? undefined : edit);
  };
  return {
    ...shown,
    isChanged: !!edited,
    change(next, column) {
      if (shown.table === next) return;
      const changed = shownOf(next, column === undefined ? undefined : { now: shown, column });
      // All that is typed into a cell is one edit.
      const goesOn = shown.typing === 'now' && changed.typing === 'now';
      put(changed, goesOn ? past : [...past, shown.table].slice(-UNDO_LIMIT), []);
    },
    leaveCell,
    undo() {
      const before = past.at(-1);
      if (before) put(shownOf(before), past.slice(0, -1), [shown.table, ...future]);
      return !!before;
    },
    redo() {
      const [next, ...later] = future;
      if (next) put(shownOf(next), [...past, shown.table], later);
      return !!next;
    },
  };
}

const NO_HISTORY = { past: [], future: [] };

const DATA_MEMBERS = ['columns', 'rows', 'types', 'levels'] as const;

function hasSameData(a: DataTable, b: DataTable) {
  return DATA_MEMBERS.every((member) => a[member] === b[member]);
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
