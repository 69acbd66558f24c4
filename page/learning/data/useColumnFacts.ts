import { useEffect, useState } from 'react';
import { type ColumnProfile, columnFactsCached, columnProfile } from './columnProfile';

/** So long may the page stand still for columns, in milliseconds. */
const SLICE = 25;

type Rows = readonly string[][];
type Facts = (ColumnProfile | undefined)[];

function factsNow(rows: Rows, count: number): Facts {
  return Array.from({ length: count }, (_, column) =>
    columnFactsCached(rows, column) ? columnProfile(rows, column) : undefined,
  );
}

/** What is known of each column, a few columns at a time, so that the page stays live over large tables. */
export function useColumnFacts(rows: Rows, count: number): { facts: Facts; done: number } {
  const [made, setMade] = useState<{ rows: Rows; facts: Facts }>();
  useEffect(() => {
    let next = 0;
    let timer = setTimeout(slice);
    function slice() {
      const end = performance.now() + SLICE;
      do {
        while (next < count && columnFactsCached(rows, next)) next++;
        if (next < count) columnProfile(rows, next);
      } while (next < count && performance.now() < end);
      setMade({ rows, facts: factsNow(rows, count) });
      if (next < count) timer = setTimeout(slice);
    }
    return () => clearTimeout(timer);
  }, [rows, count]);
  const facts = made?.rows === rows && made.facts.length === count ? made.facts : factsNow(rows, count);
  return { facts, done: facts.filter(Boolean).length };
}
