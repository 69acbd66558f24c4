import { type KeyboardEvent, useRef } from 'react';

/**
 * The key handlers of a frame that Escape closes, unless something inside has used the key. A tip takes
 * Escape before all others; the frame closes at the same press.
 */
export function useEscape(close: (event: KeyboardEvent) => void) {
  const isTakenByTip = useRef(false);
  return {
    onKeyDownCapture(event: KeyboardEvent) {
      isTakenByTip.current = event.isDefaultPrevented();
    },
    onKeyDown(event: KeyboardEvent) {
      const isUsed = event.isDefaultPrevented() && !isTakenByTip.current;
      // Menus and lists of the frame lie elsewhere on the page, though their keys come by.
      const isInside = event.currentTarget.contains(event.target as Element);
      if (event.key !== 'Escape' || isUsed || !isInside || event.nativeEvent.isComposing) return;
      event.preventDefault();
      event.stopPropagation();
      close(event);
    },
  };
}
