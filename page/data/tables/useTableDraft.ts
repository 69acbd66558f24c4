import { useCallback, useEffect, useRef, useState } from 'react';
import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import {
  type ColumnSummary,
  peekColumnSummary,
  summariseColumnCached,
} from '../../model/dataTables/columnSummaries';
import { columnTypeOf } from '../../model/dataTables/columnTypes';
import { sameTable } from './dataTableDraft';

/** Tables with so many rows are drawn first and summed up afterwards, a column at a time. */
const EAGER_SUMMARY_ROWS = 20_000;

const DATA_MEMBERS = ['columns', 'rows', 'types', 'levels'] as const;

export interface ColumnFacts {
  type: DataColumnType;
  /** Absent until there was time for it. */
  summary?: ColumnSummary;
}

interface Draft {
  table: DataTable;
  facts: ColumnFacts[];
}

export interface TableDraft extends Draft {
  /** With `column` nothing but that column was changed. */
  change(table: DataTable, column?: number): void;
}

/** The edits of tables that are not saved yet, so that looking at another table loses nothing. */
const unsaved = new WeakMap<DataTable, DataTable>();

export function hasUnsavedEdits(table: DataTable): boolean {
  return !sameTable(unsaved.get(table) ?? table, table);
}

/**
 * The working copy of a data table, with what is known of its columns. It starts anew when the table's data
 * change; with `keeps` it is there again when the table is shown the next time.
 */
export function useTableDraft(table: DataTable, keeps: boolean): TableDraft {
  const [draft, setDraft] = useState<Draft>(() => draftOf((keeps && unsaved.get(table)) || table));
  const shown = useRef(table);
  if (shown.current !== table) {
    const hasSameData = DATA_MEMBERS.every((member) => shown.current[member] === table[member]);
    shown.current = table;
    setDraft(
      hasSameData
        ? { ...draft, table: { ...draft.table, name: table.name, link: table.link } }
        : draftOf(table),
    );
  }
  useEffect(() => {
    if (keeps) unsaved.set(table, draft.table);
  }, [keeps, table, draft.table]);
  useEffect(() => {
    const missing = draft.facts.findIndex(({ summary }) => !summary);
    if (missing < 0) return;
    const timer = setTimeout(() => {
      const summary = summariseColumnCached(draft.table.rows, missing);
      setDraft((now) =>
        now === draft ? { ...now, facts: now.facts.with(missing, { ...now.facts[missing], summary }) } : now,
      );
    });
    return () => clearTimeout(timer);
  }, [draft]);
  const change = useCallback((next: DataTable, column?: number) => {
    setDraft((now) =>
      now.table === next ? now : draftOf(next, column === undefined ? undefined : { now, column }),
    );
  }, []);
  return { ...draft, change };
}

function draftOf(table: DataTable, edit?: { now: Draft; column: number }): Draft {
  const summaryOf = table.rows.length < EAGER_SUMMARY_ROWS ? summariseColumnCached : peekColumnSummary;
  const facts = table.columns.map((name, i) =>
    edit && edit.column !== i
      ? edit.now.facts[i]
      : { type: columnTypeOf(table, name), summary: summaryOf(table.rows, i) },
  );
  return { table, facts };
}
