import { useLayoutEffect, useRef } from 'react';
import { onEscape } from '../../kit/blocks/onEscape';
import { useFocusReturn } from '../../kit/blocks/useFocusReturn';

/** Spread on a panel that opens over the map: it takes the keyboard, and Escape closes it. */
export function useKeyboardPanel(onClose: () => void) {
  const ref = useRef<HTMLDivElement>(null);
  useFocusReturn(ref);
  useLayoutEffect(() => ref.current?.focus({ preventScroll: true }), []);
  return { ref, role: 'dialog', tabIndex: -1, onKeyDown: onEscape(onClose) };
}
