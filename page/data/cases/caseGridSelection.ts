/** From the first to the last position chosen, in either direction. */
interface Span {
  /** Where it began. */
  from: number;
  /** The end that moves. */
  to: number;
}

/** The cells chosen. Without a span all rows, or all cases, are meant; without both nothing is chosen. */
export interface CaseSelection {
  rows: Span | null;
  cases: Span | null;
}

export const NO_SELECTION: CaseSelection = { rows: null, cases: null };

export function hasSelection({ rows, cases }: CaseSelection): boolean {
  return !!rows || !!cases;
}

/** The first and one past the last position that a span covers. */
export function spanEnds(span: Span | null, count: number): [first: number, end: number] {
  return span ? [Math.min(span.from, span.to), Math.max(span.from, span.to) + 1] : [0, count];
}

export function spanItems<T>(span: Span | null, items: readonly T[]): T[] {
  return items.slice(...spanEnds(span, items.length));
}

export function isInSpan(span: Span | null, position: number): boolean {
  return !span || (position >= Math.min(span.from, span.to) && position <= Math.max(span.from, span.to));
}

/** One position, or with `extend` everything from where the span began. */
export function extendedSpan(span: Span | null, position: number, extend: boolean): Span {
  return extend && span ? { ...span, to: position } : { from: position, to: position };
}

/** Without the spans that reach past what is there now. */
export function fittingSelection(selection: CaseSelection, rows: number, cases: number): CaseSelection {
  const fits = (span: Span | null, count: number) => !span || Math.max(span.from, span.to) < count;
  if (fits(selection.rows, rows) && fits(selection.cases, cases)) return selection;
  return {
    rows: fits(selection.rows, rows) ? selection.rows : null,
    cases: fits(selection.cases, cases) ? selection.cases : null,
  };
}

/** The selection after an arrow key: one cell beside the moving end, or up to there. */
export function movedSelection(
  { rows, cases }: CaseSelection,
  [down, right]: readonly [rows: number, cases: number],
  extend: boolean,
  counts: { rows: number; cases: number },
): CaseSelection {
  const moved = (span: Span | null, step: number, count: number) => {
    const at = Math.min(Math.max((span?.to ?? 0) + step, 0), count - 1);
    return extendedSpan(span ?? { from: 0, to: 0 }, at, extend);
  };
  return { rows: moved(rows, down, counts.rows), cases: moved(cases, right, counts.cases) };
}

/** The sides on which the selection ends at a cell, as letters of "trbl"; nothing for a cell outside. */
export function selectionEdges(
  { rows, cases }: CaseSelection,
  row: number,
  column: number,
  counts: { rows: number; cases: number },
): string | undefined {
  if ((!rows && !cases) || !isInSpan(rows, row) || !isInSpan(cases, column)) return undefined;
  const [top, bottom] = spanEnds(rows, counts.rows);
  const [left, right] = spanEnds(cases, counts.cases);
  return [
    row === top ? 't' : '',
    column === right - 1 ? 'r' : '',
    row === bottom - 1 ? 'b' : '',
    column === left ? 'l' : '',
  ].join('');
}
