import { useCallback, useEffect, useRef, useState } from 'react';
import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import {
  type ColumnSummary,
  peekColumnSummary,
  summariseColumnCached,
} from '../../model/dataTables/columnSummaries';
import { columnTypeOf } from '../../model/dataTables/columnTypes';

/** Tables with so many rows are drawn first and summed up afterwards, a column at a time. */
const EAGER_SUMMARY_ROWS = 20_000;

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

/** The working copy of a data table, with what is known of its columns. It starts anew with another table. */
export function useTableDraft(table: DataTable): TableDraft {
  const [draft, setDraft] = useState<Draft>(() => draftOf(table));
  const shown = useRef(table);
  if (shown.current !== table) {
    shown.current = table;
    setDraft(draftOf(table));
  }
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
