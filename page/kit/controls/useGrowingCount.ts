import { type RefObject, useEffect, useRef, useState } from 'react';

/** So many items are drawn at first, and again each time the end comes near. */
const STEP = 40;

/** How many items of a long list to draw so far. The element of `end` stands behind them while there are more. */
export function useGrowingCount<End extends HTMLElement>(
  count: number,
): { drawn: number; end?: RefObject<End | null> } {
  const [drawn, setDrawn] = useState(STEP);
  const end = useRef<End>(null);
  const isWhole = drawn >= count;
  // biome-ignore lint/correctness/useExhaustiveDependencies: an end that stays in view is only told once
  useEffect(() => {
    if (isWhole || !end.current) return;
    const observer = new IntersectionObserver(
      ([{ isIntersecting }]) => isIntersecting && setDrawn((before) => before + STEP),
      // The second counts where the list scrolls in a part of the page.
      { rootMargin: '400px', scrollMargin: '400px' } as IntersectionObserverInit,
    );
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [isWhole, drawn]);
  return { drawn: Math.min(drawn, count), ...(!isWhole && { end }) };
}
