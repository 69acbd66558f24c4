import { type RefObject, useLayoutEffect } from 'react';
import { useFocusReturn } from './useFocusReturn';

/** For a page over the workbench: the keyboard starts here, and goes on where it was once the page has closed. */
export function useFocusInside(first: RefObject<HTMLElement | null>) {
  useFocusReturn();
  useLayoutEffect(() => first.current?.focus(), [first]);
}
