import type { KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';

/** What is typed next takes the place of a number that is there. */
export function enter(place: HTMLElement | null) {
  place?.focus();
  if (place instanceof HTMLInputElement) place.select();
}

export function boxesIn(section: HTMLElement | null): HTMLInputElement[] {
  return [...(section?.querySelectorAll<HTMLInputElement>('input:not([type=checkbox], [type=radio])') ?? [])];
}

/**
 * Enter and Tab lead from answer to answer. The buttons between them, some of which come with an answer, would swallow
 * the next number: they are reached backwards.
 */
export function toNextBox(event: KeyboardEvent<HTMLElement>) {
  const { key, shiftKey, target, currentTarget } = event;
  const isOnwards = key === 'Enter' || (key === 'Tab' && !shiftKey);
  if (!isOnwards || !(target instanceof HTMLInputElement)) return;
  const boxes = boxesIn(currentTarget);
  const upToHere = boxes.slice(0, boxes.indexOf(target) + 1);
  // A box reads its text when it is left, which may open the one after it, or take away a case that is asked no more.
  flushSync(() => target.blur());
  const { length: passed } = upToHere.filter(({ isConnected }) => isConnected);
  const next = boxesIn(currentTarget)
    .slice(passed)
    .find(({ disabled }) => !disabled);
  if (!next && key === 'Tab') return;
  event.preventDefault();
  enter(next ?? target);
}
