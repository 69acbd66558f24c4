import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** Keeps the row from changing to and fro at one width. */
const MARGIN = 24;

/** What gave way: nothing, the workspaces' labels, also those of the buttons, of the search, the case's name. */
type Compactness = 0 | 1 | 2 | 3 | 4;

/** How many labels have to go so that the row holds everything. The spacer takes the width that is free. */
export function useCompactRow(
  row: RefObject<HTMLElement | null>,
  spacer: RefObject<HTMLElement | null>,
): Compactness {
  const [compactness, setCompactness] = useState<Compactness>(0);
  /** By compactness: what the row needed when it last overflowed. */
  const needed = useRef<number[]>([]);
  // After every change of the row, and of the window.
  useLayoutEffect(() => {
    const measure = () => {
      const { scrollWidth, clientWidth } = row.current!;
      if (scrollWidth > clientWidth + 1) {
        needed.current[compactness] = scrollWidth;
        if (compactness < 4) setCompactness((compactness + 1) as Compactness);
      } else if (compactness > 0) {
        const free = spacer.current!.offsetWidth;
        const extra = Math.max(0, needed.current[compactness - 1] - (clientWidth - free));
        if (free > extra + MARGIN) setCompactness((compactness - 1) as Compactness);
      }
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(row.current!);
    return () => observer.disconnect();
  });
  return compactness;
}
