import { type RefObject, useLayoutEffect } from 'react';

/** For a page over the workbench: the keyboard starts here, and goes on where it was once the page has closed. */
export function useFocusInside(first: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const before = document.activeElement;
    first.current?.focus();
    return () => {
      // The workbench can take the focus only after it is uncovered.
      if (before instanceof HTMLElement) setTimeout(() => before.focus());
    };
  }, [first]);
}
