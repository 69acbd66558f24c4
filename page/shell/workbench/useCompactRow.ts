import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** Keeps the row from changing to and fro at one width. */
const MARGIN = 24;

/**
 * What gave way: nothing, the workspaces' labels, also those of the buttons, of the search, the case's name.
 * At last the row takes a second line.
 */
type Compactness = 0 | 1 | 2 | 3 | 4 | 5;

/**
 * How many labels have to go so that the row holds everything.
 * `content` tells what the row holds: with another one all labels come back as far as they fit.
 */
export function useCompactRow(row: RefObject<HTMLElement | null>, content: string): Compactness {
  const [compactness, setCompactness] = useState<Compactness>(0);
  /** By compactness: what the row needed when it last overflowed. */
  const needed = useRef<number[]>([]);
  const measured = useRef(content);
  // After every change of the row, and of the window.
  useLayoutEffect(() => {
    if (measured.current !== content) {
      measured.current = content;
      needed.current = [];
      if (compactness > 0) return setCompactness(0);
    }
    const measure = () => {
      const { scrollWidth, clientWidth } = row.current!;
      if (scrollWidth > clientWidth + 1) {
        needed.current[compactness] = scrollWidth;
        if (compactness < 5) setCompactness((compactness + 1) as Compactness);
      } else if (clientWidth > needed.current[compactness - 1] + MARGIN)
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
