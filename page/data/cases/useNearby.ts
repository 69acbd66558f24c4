import { type PointerEvent, useEffect, useMemo, useRef, useState } from 'react';

/**
 * Whether the pointer is over a part of the page or the focus is in it. Lists and windows that open from it
 * count as its own.
 */
export function useNearby() {
  const [pointed, setPointed] = useState(false);
  const [focused, setFocused] = useState(false);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(leaving.current), []);
  const handlers = useMemo(
    () => ({
      // While cells are being selected by dragging, the pointer only passes.
      onPointerMove: ({ buttons }: PointerEvent) => !buttons && setPointed(true),
      onPointerLeave: () => setPointed(false),
      onFocus() {
        clearTimeout(leaving.current);
        setFocused(true);
      },
      // The focus may only be on its way to a window that opened from here.
      onBlur() {
        clearTimeout(leaving.current);
        leaving.current = setTimeout(() => setFocused(false));
      },
    }),
    [],
  );
  return { near: pointed || focused, focused, handlers };
}
