import { Fragment, type ReactNode } from 'react';
import { useGrowingCount } from './useGrowingCount';

interface GrowingListProps {
  count: number;
  item(index: number): ReactNode;
  /** An item that is drawn in any case. */
  needed?: number;
}

/** A long list of controls that is drawn as far as the user has scrolled. */
export function GrowingList({ count, item, needed = -1 }: GrowingListProps) {
  const { drawn, end } = useGrowingCount<HTMLDivElement>(count);
  return (
    <>
      {Array.from({ length: Math.max(drawn, needed + 1) }, (_, i) => (
        <Fragment key={i}>{item(i)}</Fragment>
      ))}
      {end && <div ref={end} style={{ height: 1 }} />}
    </>
  );
}
