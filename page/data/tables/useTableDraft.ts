import { useCallback, useEffect, useRef, useState } from 'react';
import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import {
  type ColumnSummary,
  peekColumnSummary,
  summariseColumnCached,
} from '../../model/dataTables/columnSummaries';
import { columnLevels, columnTypeOf } from '../../model/dataTables/columnTypes';
import { sameTable } from './dataTableDraft';
import { keepEdits, openEditsOf, savedEditsOf } from './openEdits';

/** Tables with so many rows are drawn first and gone through afterwards, a column at a time. */
const EAGER_SUMMARY_ROWS = 20_000;
/** Until then these rows tell what a column holds. */
const TELLING_ROWS = 1000;

/** Who leaves one cell of a long column often types into the next, and can't while the column is gone through. */
const LEAVING_PAUSE_MS = 400;

const DATA_MEMBERS = ['columns', 'rows', 'types', 'levels'] as const;

interface ColumnFacts {
  type: DataColumnType;
  /** Of a ranked column, lowest first. */
  levels: string[];
  /** Absent until there was time for it. */
  summary?: ColumnSummary;
}

interface Draft {
  table: DataTable;
  facts: ColumnFacts[];
  /** A cell is being typed into, or was just left: what is missing of its column can wait. */
  typing?: 'now' | 'left';
  /** What it was before each edit, and what was taken back, the next to redo first. */
  past?: DataTable[];
  future?: DataTable[];
}

export interface TableDraft extends Draft {
  /** With `column` nothing but that column was changed. */
  change(table: DataTable, column?: number): void;
  /** The cell that was typed into is left. */
  leaveCell(): void;
  /** Each answers false when there is nothing to take back or to repeat. */
  undo(): boolean;
  redo(): boolean;
}

/**
 * The working copy of a data table, with what is known of its columns. It starts anew when the table's data change;
 * with `keeps` its edits are open ones of the model, and there again when the table is shown the next time.
 */
export function useTableDraft(table: DataTable, keeps: boolean): TableDraft {
  const [draft, setDraft] = useState<Draft>(() => draftOf((keeps && openEditsOf(table)) || table));
  const shown = useRef(table);
  if (shown.current !== table) {
    const goesOn = hasSameData(shown.current, table) || (keeps && isTypedSince(draft, shown.current, table));
    // The edits are stored now, and undo may bring the old table back as it was.
    if (keeps && hasSameData(draft.table, table)) keepEdits(shown.current, shown.current);
    shown.current = table;
    const { name, link } = table;
    if (!goesOn) setDraft(draftOf((keeps && openEditsOf(table)) || table));
    // The owner is told of every other copy, and may answer with another table.
    else if (draft.table.name !== name || draft.table.link !== link)
      setDraft({ ...draft, table: { ...draft.table, name, link } });
  }
  useEffect(() => {
    if (keeps) keepEdits(table, draft.table);
  }, [keeps, table, draft.table]);
  useEffect(() => {
    const missing = draft.facts.findIndex(({ summary }) => !summary);
    if (missing < 0 || draft.typing === 'now') return;
    const sumUp = () => {
      const facts = factsOf(draft.table, missing);
      setDraft((now) => (now === draft ? { ...now, facts: now.facts.with(missing, facts) } : now));
    };
    const timer = setTimeout(sumUp, draft.typing ? LEAVING_PAUSE_MS : 0);
    return () => clearTimeout(timer);
  }, [draft]);
  const change = useCallback((next: DataTable, column?: number) => {
    setDraft((now) => {
      if (now.table === next) return now;
      const changed = draftOf(next, column === undefined ? undefined : { now, column });
      // All that is typed into a cell is one edit.
      const goesOn = now.typing === 'now' && changed.typing === 'now';
      return { ...changed, past: goesOn ? now.past : [...(now.past ?? []), now.table] };
    });
  }, []);
  const leaveCell = useCallback(() => {
    setDraft((now) => (now.typing === 'now' ? { ...now, typing: 'left' } : now));
  }, []);
  const { past = [], future = [] } = draft;
  const undo = () => {
    const before = past.at(-1);
    if (before) setDraft({ ...draftOf(before), past: past.slice(0, -1), future: [draft.table, ...future] });
    return !!before;
  };
  const redo = () => {
    const [next, ...later] = future;
    if (next) setDraft({ ...draftOf(next), past: [...past, draft.table], future: later });
    return !!next;
  };
  return { ...draft, change, leaveCell, undo, redo };
}

function hasSameData(a: DataTable, b: DataTable) {
  return DATA_MEMBERS.every((member) => a[member] === b[member]);
}

/** Whether the new table holds the edits that were sent to be saved, and more was typed meanwhile. */
function isTypedSince({ table: draft }: Draft, before: DataTable, table: DataTable) {
  const saved = savedEditsOf(before);
  return !!saved && saved !== draft && hasSameData(saved, table) && !sameTable(draft, before);
}

function draftOf(table: DataTable, edit?: { now: Draft; column: number }): Draft {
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
  const summary = summariseColumnCached(table.rows, column);
  const type = columnTypeOf(table, name);
  const levels = type === 'ranked' ? columnLevels(table, name) : [];
  return { type, levels, summary };
}
