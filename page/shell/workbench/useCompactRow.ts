import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** Keeps the row from changing to and fro at one width. */
const MARGIN = 6;

/**
 * What gave way: nothing, the workspaces' labels, also those of the buttons, of the search, most of the case's name,
 * all of it.
 * At last the row takes a second line.
 */
type Compactness = 0 | 1 | 2 | 3 | 4 | 5 | 6;

/**
 * How many labels have to go so that the row holds everything. `spacer` is the part that takes up the free room.
 * `content` tells what the row holds: with another one all labels come back as far as they fit.
 */
export function useCompactRow(
  row: RefObject<HTMLElement | null>,
  spacer: RefObject<HTMLElement | null>,
  content: string,
): Compactness {
  const [compactness, setCompactness] = useState<Compactness>(0);
  /** By compactness: the room that the next step brought. */
  const saved = useRef<number[]>([]);
  /** What all parts needed when they last had too little room. */
  const before = useRef<number>(undefined);
  const measured = useRef(content);
  // After every change of the row, and of the window.
  useLayoutEffect(() => {
    if (measured.current !== content) {
      measured.current = content;
      saved.current = [];
      before.current = undefined;
      if (compactness > 0) return setCompactness(0);
    }
    const measure = () => {
      const { scrollWidth, clientWidth } = row.current!;
      if (compactness === 6) {
        if (clientWidth <= before.current! + MARGIN) return;
        before.current = undefined;
        return setCompactness(5);
      }
      const overflows = scrollWidth > clientWidth + 1;
      const free = spacer.current!.clientWidth;
      const width = overflows ? scrollWidth : clientWidth - free;
      if (before.current !== undefined) saved.current[compactness - 1] = before.current - width;
      before.current = overflows ? width : undefined;
      if (overflows) setCompactness((compactness + 1) as Compactness);
      else if (free > saved.current[compactness - 1] + MARGIN)
        setCompactness((compactness - 1) as Compactness);
    };
    measure();
    const observer = new ResizeObserver(measure);
    // Its parts grow by themselves, as with a longer case name.
    for (const part of [row.current!, ...row.current!.children]) observer.observe(part);
    return () => observer.disconnect();
  });
  return compactness;
}
