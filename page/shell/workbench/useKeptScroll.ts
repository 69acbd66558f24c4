import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { useModelStore } from '../../model/store/modelStore';

/**
 * Keeps the user's place as the tabs of the left pane change: the network at the top stays there when the next
 * tab lists it too, else the tab shows what it showed last. Rows of networks carry `data-network-id`.
 */
export function useKeptScroll(area: RefObject<HTMLElement | null>, tab: string): void {
  const left = useRef({ scrolled: {} as Record<string, number>, network: '' });
  // The store tells before the next tab is drawn.
  useEffect(
    () =>
      useModelStore.subscribe(({ leftPanelTab }, { leftPanelTab: before }) => {
        if (leftPanelTab === before || !area.current) return;
        left.current.scrolled[before] = area.current.scrollTop;
        left.current.network = area.current.scrollTop ? topNetwork(area.current) : '';
      }),
    [area],
  );
  useLayoutEffect(() => {
    const { scrolled, network } = left.current;
    const row = network && rowsOf(area.current!).find((each) => each.dataset.networkId === network);
    if (row) area.current!.scrollTop += row.getBoundingClientRect().top - topOf(area.current!);
    else area.current!.scrollTop = scrolled[tab] ?? 0;
  }, [area, tab]);
}

/** Where the rows begin: some tabs have a head that stays in view. */
function topOf(area: HTMLElement) {
  const head = area.querySelector<HTMLElement>('[data-sticky-head]');
  return area.getBoundingClientRect().top + (head?.offsetHeight ?? 0);
}

function topNetwork(area: HTMLElement) {
  const top = topOf(area);
  const row = rowsOf(area).find((each) => each.getBoundingClientRect().bottom > top + 1);
  return row?.dataset.networkId ?? '';
}

const rowsOf = (area: HTMLElement) => [...area.querySelectorAll<HTMLElement>('[data-network-id]')];
