import { type KeyboardEvent, useEffect, useRef } from 'react';

/**
 * Where the keyboard goes while questions are answered: Enter leads from box to box, then to the button that leads on,
 * and the next question begins in its first box. `place` says which question is shown, if any.
 */
export function useAnswerFocus(place: string) {
  const section = useRef<HTMLElement>(null);
  const onwards = useRef<HTMLButtonElement>(null);
  const isFollowing = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a question is entered once
  useEffect(() => {
    if (!isFollowing.current) return;
    isFollowing.current = false;
    boxesIn(section.current)[0]?.focus();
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
      (boxes[at + 1] ?? onwards.current)?.focus();
    },
  };
}

function boxesIn(section: HTMLElement | null): HTMLInputElement[] {
  return [...(section?.querySelectorAll<HTMLInputElement>('input:not([type=checkbox], [type=radio])') ?? [])];
}
