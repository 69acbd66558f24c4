import { useEffect, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { type ColumnProfile, columnFactsCached, columnProfile } from './columnProfile';

/** So long may the page stand still for columns, in milliseconds. */
const SLICE = 25;

type Facts = (ColumnProfile | undefined)[];

function factsNow(table: DataTable): Facts {
  return table.columns.map((name) =>
    columnFactsCached(table, name) ? columnProfile(table, name) : undefined,
  );
}

/** What is known of each column, a few columns at a time, so that the page stays live over large tables. */
export function useColumnFacts(table: DataTable): { facts: Facts; done: number } {
  const [made, setMade] = useState<{ table: DataTable; facts: Facts }>();
  useEffect(() => {
    const { columns } = table;
    let next = 0;
    let timer = setTimeout(slice);
    function slice() {
      const end = performance.now() + SLICE;
      do {
        while (next < columns.length && columnFactsCached(table, columns[next])) next++;
        if (next < columns.length) columnProfile(table, columns[next]);
      } while (next < columns.length && performance.now() < end);
      setMade({ table, facts: factsNow(table) });
      if (next < columns.length) timer = setTimeout(slice);
    }
    return () => clearTimeout(timer);
  }, [table]);
  const facts = made?.table === table ? made.facts : factsNow(table);
  return { facts, done: facts.filter(Boolean).length };
}
