import type { DataTable } from '../../../common/document/documentTypes';
import { editedRow, origin } from './movedRows';

/** Whether nothing was changed, or all of it was changed back. */
export function sameTable(a: DataTable, b: DataTable): boolean {
  if (a === b) return true;
  return (
    a.name === b.name &&
    sameTexts(a.columns, b.columns) &&
    factsText(a) === factsText(b) &&
    a.rows.length === b.rows.length &&
    a.rows.every((row, i) => sameTexts(row, b.rows[i]))
  );
}

const factsText = ({ types = {}, levels = {}, chosenTypes = [], unclear = [] }: DataTable) =>
  JSON.stringify([types, levels, chosenTypes, unclear]);

const sameTexts = (a: readonly string[], b: readonly string[]) =>
  a === b || (a.length === b.length && a.every((text, i) => text === b[i]));

/**
 * The edited copy of a table that has changed meanwhile too (a column called otherwise, rows put in, an undo): with
 * both changes. Where they meet, what the user typed stays.
 */
export function carriedEdits(edited: DataTable, before: DataTable, now: DataTable): DataTable {
  const hasTypedCells = (was: number, typed: number) => {
    const cells = new Set(before.rows.map((row) => row[was]));
    return edited.rows.some((row) => row[typed]?.trim() && !cells.has(row[typed]));
  };
  const columns = linesOfBoth(before.columns, now.columns, edited.columns, nameOf, nameOf, hasTypedCells);
  const names = columns.map(
    ({ was, is, typed }) => merged(before.columns[was], now.columns[is], edited.columns[typed])!,
  );
  const facts = <Fact>(of: (table: DataTable) => Record<string, Fact> | undefined) => {
    const factOf = (table: DataTable, column: number) => of(table)?.[table.columns[column]];
    const found = columns.flatMap(({ was, is, typed }, i) => {
      const fact = merged(factOf(before, was), factOf(now, is), factOf(edited, typed));
      return fact === undefined ? [] : [[names[i], fact] as const];
    });
    return found.length ? Object.fromEntries(found) : undefined;
  };
  const areSame = columns.every(({ was, is, typed }, i) => was === i && is === i && typed === i);
  const rows = linesOfBoth(before.rows, now.rows, edited.rows, (row) => row.join('\t'), origin).map(
    (line) => {
      const [was, is, typed] = [before.rows[line.was], now.rows[line.is], edited.rows[line.typed]];
      // A row that is the same object needs no second look later.
      if (areSame && typed && (!is || is === was)) return typed;
      if (areSame && is && (!typed || typed === was)) return is;
      const both = columns.map(
        (column) => merged(was?.[column.was], is?.[column.is], typed?.[column.typed]) ?? '',
      );
      return editedRow(both, is ?? typed);
    },
  );
  const { types: _types, levels: _levels, ...others } = now;
  const [types, levels] = [facts((table) => table.types), facts((table) => table.levels)];
  const { chosenTypes, unclear, isOther } = edited;
  const columnsBefore = columns.map(({ is }) => now.columns[is] ?? null);
  return {
    ...others,
    ...{ columns: names, rows },
    ...(types && { types }),
    ...(levels && { levels }),
    ...(chosenTypes && { chosenTypes }),
    ...(unclear && { unclear }),
    // What the copy notes of its edits.
    ...(columnsBefore.some((name, i) => name !== names[i]) && { columnsBefore }),
    ...(isOther && { isOther }),
  };
}

const nameOf = (name: string) => name;

function merged<Value>(was: Value | undefined, is: Value | undefined, typed: Value | undefined) {
  return typed === undefined || (is !== undefined && typed === was) ? is : typed;
}

/** The places of one row or column in the table as it was, as it is and as it was edited; -1 without one. */
interface Line {
  was: number;
  is: number;
  typed: number;
}

/** The lines that both changes left, with those that either brought. */
function linesOfBoth<T>(
  before: T[],
  now: T[],
  edited: T[],
  textOf: (line: T) => string,
  keyOf: (line: T) => unknown,
  hasMore: (was: number, typed: number) => boolean = () => false,
): Line[] {
  const known = new Set(before.map(keyOf));
  const [inNow, inEdited] = [now, edited].map((after) => {
    // What was read from a file or a text has no line of the old one, but perhaps equal ones.
    const isKnown = after.some((line) => known.has(keyOf(line)));
    return placesIn(before, after, isKnown ? keyOf : textOf);
  });
  const lines: Line[] = [];
  let [is, typed] = [0, 0];
  const addNew = (isEnd: number, typedEnd: number) => {
    while (is < isEnd || typed < typedEnd) {
      // A part of the edits may be stored already.
      const isBoth = is < isEnd && typed < typedEnd && textOf(now[is]) === textOf(edited[typed]);
      const ofNow = isBoth || is < isEnd;
      lines.push({ was: -1, is: ofNow ? is++ : -1, typed: isBoth || !ofNow ? typed++ : -1 });
    }
  };
  before.forEach((line, was) => {
    const places = { was, is: inNow[was], typed: inEdited[was] };
    addNew(places.is < 0 ? is : places.is, places.typed < 0 ? typed : places.typed);
    if (places.is >= 0) is++;
    if (places.typed >= 0) typed++;
    // What was taken away elsewhere comes back only with what was typed into it.
    if (places.typed < 0) return;
    const isTyped = () => textOf(edited[places.typed]) !== textOf(line) || hasMore(was, places.typed);
    if (places.is >= 0 || isTyped()) lines.push(places);
  });
  addNew(now.length, edited.length);
  return lines;
}

/** Where each line has gone to, -1 for one that is no longer there: equal lines match, and so do as many between them. */
function placesIn<T>(before: T[], after: T[], keyOf: (line: T) => unknown): number[] {
  const places = new Array<number>(before.length).fill(-1);
  const isSame = (i: number, k: number) => keyOf(before[i]) === keyOf(after[k]);
  let start = 0;
  let [end, endAfter] = [before.length, after.length];
  while (start < end && start < endAfter && isSame(start, start)) places[start] = start++;
  while (end > start && endAfter > start && isSame(end - 1, endAfter - 1)) places[--end] = --endAfter;

  const found = new Map<unknown, number[]>();
  for (let k = endAfter - 1; k >= start; k--) {
    const key = keyOf(after[k]);
    const places = found.get(key);
    if (places) places.push(k);
    else found.set(key, [k]);
  }
  let [from, fromAfter] = [start, start];
  const matchUpTo = (to: number, toAfter: number) => {
    if (to - from === toAfter - fromAfter) while (from < to) places[from++] = fromAfter++;
    [from, fromAfter] = [to, toAfter];
  };
  for (let i = start; i < end; i++) {
    const next = found.get(keyOf(before[i])) ?? [];
    while (next.length && next.at(-1)! < fromAfter) next.pop();
    if (!next.length) continue;
    const place = next.pop()!;
    matchUpTo(i, place);
    matchUpTo(i + 1, place + 1);
  }
  matchUpTo(end, endAfter);
  return places;
}
