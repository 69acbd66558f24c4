import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** Keeps the row from changing to and fro at one width. */
const MARGIN = 24;

/** Whether the row has no room for all its labels. The spacer takes the width that is free. */
export function useCompactRow(
  row: RefObject<HTMLElement | null>,
  spacer: RefObject<HTMLElement | null>,
): boolean {
  const [compact, setCompact] = useState(false);
  /** What the row needed when it last overflowed. */
  const needed = useRef(0);
  // After every change of the row, and of the window.
  useLayoutEffect(() => {
    const measure = () => {
      const { scrollWidth, clientWidth } = row.current!;
      if (!compact) {
        if (scrollWidth <= clientWidth + 1) return;
        needed.current = scrollWidth;
        setCompact(true);
      } else {
        const free = spacer.current!.offsetWidth;
        const extra = Math.max(0, needed.current - (clientWidth - free));
        if (free > extra + MARGIN) setCompact(false);
      }
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(row.current!);
    return () => observer.disconnect();
  });
  return compact;
}
