import { Fragment, type ReactNode, useEffect, useRef, useState } from 'react';

/** So many items are drawn at first, and again each time the end comes near. */
const STEP = 40;

/** A long list of controls that is drawn as far as the user has scrolled. */
export function GrowingList({ count, item }: { count: number; item(index: number): ReactNode }) {
  const [drawn, setDrawn] = useState(STEP);
  const end = useRef<HTMLDivElement>(null);
  const isWhole = drawn >= count;
  // biome-ignore lint/correctness/useExhaustiveDependencies: an end that stays in view is only told once
  useEffect(() => {
    if (isWhole || !end.current) return;
    const observer = new IntersectionObserver(
      ([{ isIntersecting }]) => isIntersecting && setDrawn((before) => before + STEP),
      { rootMargin: '400px' },
    );
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [isWhole, drawn]);
  return (
    <>
      {Array.from({ length: Math.min(drawn, count) }, (_, i) => (
        <Fragment key={i}>{item(i)}</Fragment>
      ))}
      {!isWhole && <div ref={end} style={{ height: 1 }} />}
    </>
  );
}
