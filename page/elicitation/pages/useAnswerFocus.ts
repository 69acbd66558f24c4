import { type KeyboardEvent, useCallback, useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { boxesIn, enter } from '../answers/answerBoxes';

/**
 * Where the keyboard goes while questions are answered: Enter leads from box to box, then to the button that leads on,
 * and the next question begins in its first box. `place` says which question is shown, if any. A page without boxes
 * begins at the element that it gives as its section.
 */
export function useAnswerFocus(place: string) {
  const shown = useRef<HTMLElement>(null);
  const onwards = useRef<HTMLButtonElement>(null);
  const isFollowing = useRef(false);
  const watch = useFocusOnwards(onwards);
  const section = useCallback(
    (element: HTMLElement | null) => {
      shown.current = element;
      return watch(element);
    },
    [watch],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a question is entered once
  useEffect(() => {
    if (!isFollowing.current) return;
    isFollowing.current = false;
    enter(boxesIn(shown.current)[0] ?? shown.current);
  }, [place]);
  return {
    section,
    onwards,
    /** The user goes to another question: a page that merely opens leaves the focus where it is. */
    follow() {
      isFollowing.current = true;
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const boxes = boxesIn(event.currentTarget);
      const at = boxes.indexOf(event.target as HTMLInputElement);
      if (event.key !== 'Enter' || at < 0) return;
      // The same key would press the button that it leads to.
      event.preventDefault();
      // A box reads its text when it is left; it keeps the keyboard when it can't.
      const box = boxes[at];
      flushSync(() => box.blur());
      enter(box.getAttribute('aria-invalid') === 'true' ? box : (boxes[at + 1] ?? onwards.current));
    },
  };
}
