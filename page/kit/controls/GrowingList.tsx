import { Fragment, type ReactNode } from 'react';
import { useGrowingCount } from './useGrowingCount';

/** A long list of controls that is drawn as far as the user has scrolled. */
export function GrowingList({ count, item }: { count: number; item(index: number): ReactNode }) {
  const { drawn, end } = useGrowingCount<HTMLDivElement>(count);
  return (
    <>
      {Array.from({ length: drawn }, (_, i) => (
        <Fragment key={i}>{item(i)}</Fragment>
      ))}
      {end && <div ref={end} style={{ height: 1 }} />}
    </>
  );
}
