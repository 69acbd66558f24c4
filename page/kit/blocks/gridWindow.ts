import { type RefObject, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';

/** Drawn beyond each edge of what is in view, so that most steps of scrolling draw nothing. */
const AHEAD_PX = 160;

/** Where each thing begins, and after the last one their whole length. */
function startsOf(sizes: readonly number[]): number[] {
  const starts = [0];
  for (const size of sizes) starts.push(starts[starts.length - 1] + size);
  return starts;
}

/** The position of the last thing that begins at or before the place. */
function positionAt(starts: readonly number[], place: number): number {
  let low = 0;
  let high = Math.max(0, starts.length - 2);
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (starts[middle] <= place) low = middle;
    else high = middle - 1;
  }
  return low;
}

interface GridSizes {
  /** Heights of the lines, and of the head over them. */
  lines: readonly number[];
  head: number;
  /** Widths of the columns, and of the one at their left that stays in view. */
  columns: readonly number[];
  side: number;
}

export interface GridWindow {
  frame: RefObject<HTMLDivElement | null>;
  lineStarts: number[];
  columnStarts: number[];
  /** What is to be drawn, in order. */
  lines: number[];
  columns: number[];
  update(): void;
  reveal(line: number, column: number): void;
  /** Keeps a cell drawn wherever the grid is scrolled to: somebody types there. */
  hold(line: number, column: number): void;
}

/** Which part of a large grid is drawn: the one in view. */
export function useGridWindow({ lines, head, columns, side }: GridSizes): GridWindow {
  const frame = useRef<HTMLDivElement>(null);
  const lineStarts = useMemo(() => startsOf(lines), [lines]);
  const columnStarts = useMemo(() => startsOf(columns), [columns]);
  const [view, setView] = useState({ top: 0, bottom: 900, left: 0, right: 1600 });
  const [held, setHeld] = useState({ line: -1, column: -1 });
  const update = useCallback(() => {
    if (!frame.current) return;
    const { scrollTop, scrollLeft, clientWidth, clientHeight } = frame.current;
    const step = (place: number) => Math.floor(place / AHEAD_PX) * AHEAD_PX;
    const next = {
      top: step(scrollTop) - AHEAD_PX,
      bottom: step(scrollTop + clientHeight - head) + 2 * AHEAD_PX,
      left: step(scrollLeft) - AHEAD_PX,
      right: step(scrollLeft + clientWidth - side) + 2 * AHEAD_PX,
    };
    setView((now) =>
      Object.entries(next).every(([key, at]) => now[key as keyof typeof now] === at) ? now : next,
    );
  }, [head, side]);
  useLayoutEffect(() => {
    update();
    if (!frame.current) return;
    const observer = new ResizeObserver(update);
    observer.observe(frame.current);
    return () => observer.disconnect();
  }, [update]);
  const reveal = (line: number, column: number) => {
    const element = frame.current;
    if (!element) return;
    const scrolled = (at: number, size: number, start: number, end: number) =>
      start < at ? start : end > at + size ? end - size : at;
    const { scrollTop, scrollLeft, clientHeight, clientWidth } = element;
    element.scrollTop = scrolled(scrollTop, clientHeight - head, lineStarts[line], lineStarts[line + 1]);
    element.scrollLeft = scrolled(
      scrollLeft,
      clientWidth - side,
      columnStarts[column],
      columnStarts[column + 1],
    );
  };
  return {
    ...{ frame, lineStarts, columnStarts, update, reveal },
    lines: drawn(lineStarts, view.top, view.bottom, held.line),
    columns: drawn(columnStarts, view.left, view.right, held.column),
    hold: useCallback(
      (line, column) =>
        setHeld((now) => (now.line === line && now.column === column ? now : { line, column })),
      [],
    ),
  };
}

function drawn(starts: readonly number[], from: number, to: number, held: number): number[] {
  const count = starts.length - 1;
  if (!count) return [];
  const first = positionAt(starts, from);
  const last = positionAt(starts, to);
  const inView = Array.from({ length: last - first + 1 }, (_, i) => first + i);
  if (held < 0 || held >= count || (held >= first && held <= last)) return inView;
  return held < first ? [held, ...inView] : [...inView, held];
}
