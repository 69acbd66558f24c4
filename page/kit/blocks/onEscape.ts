import type { KeyboardEvent } from 'react';

/** The key handler of a frame that Escape closes, unless something inside has used the key. */
export function onEscape(close: (event: KeyboardEvent) => void) {
  return (event: KeyboardEvent) => {
    // Menus and lists of the frame lie elsewhere on the page, though their keys come by.
    const isInside = event.currentTarget.contains(event.target as Element);
    if (event.key !== 'Escape' || event.isDefaultPrevented() || !isInside || event.nativeEvent.isComposing)
      return;
    event.preventDefault();
    event.stopPropagation();
    close(event);
  };
}
