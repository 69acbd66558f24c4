import { type RefCallback, type RefObject, useCallback, useEffect, useLayoutEffect, useState } from 'react';

/** What has had the focus and is still on the page, the last first. */
let trail: HTMLElement[] = [];
const LONGEST_TRAIL = 50;

/** The pane in which a control was, also once it has gone. */
const panes = new WeakMap<HTMLElement, HTMLElement | null>();

/** The control that gets the focus next, while another one is still being left. */
let coming: HTMLElement | null = null;

if (typeof document !== 'undefined') {
  // Before the control that is left stores what was typed and so changes the page.
  document.addEventListener(
    'focusout',
    ({ relatedTarget }) => {
      coming = relatedTarget as HTMLElement | null;
    },
    true,
  );
  document.addEventListener('focusin', ({ target }) => {
    coming = null;
    // The kit's unseen stops before and after a dialog only lead on.
    if ((target as HTMLElement).matches('[data-tabster-dummy]')) return;
    const element = target as HTMLElement;
    const earlier = trail.filter((each) => each !== element && each.isConnected);
    panes.set(element, element.closest<HTMLElement>('[data-focus-pane]'));
    trail = [element, ...earlier].slice(0, LONGEST_TRAIL);
  });
}

/** Spread on the element that takes the keyboard when nothing else had it before. */
export const FOCUS_HOME = { tabIndex: -1, 'data-focus-home': '' };

/** Spread on a pane that takes it from a control in it that has gone. */
export const FOCUS_PANE = { tabIndex: -1, 'data-focus-pane': '' };

/**
 * For whatever opens over the work: once it has closed, the keyboard goes on where it was before. Where
 * that has gone it goes to its pane, or else (an entry of a menu, a button of a page that closed too) to what led there.
 * A frame says that the user may work beside it: then only a focus that was in the frame returns.
 */
export function useFocusReturn(frame?: RefObject<HTMLElement | null>) {
  // Read before anything inside takes the focus.
  const [places] = useState(placesBefore);
  useLayoutEffect(
    () => () => {
      // A button that closes it may have been switched off by the press.
      const last = isFocusLost() && hasGone(trail[0]) ? trail[0] : document.activeElement;
      if (frame && !frame.current?.contains(last ?? null)) return;
      // What it covered can take the focus only after it has gone.
      queueMicrotask(() => returnFocus(places));
    },
    [frame, places],
  );
}

function placesBefore(): HTMLElement[] {
  // Whoever has pressed on an empty place has left what had the focus.
  const hasLeft = isFocusLost() && !hasGone(trail[0]);
  return hasLeft ? [] : trail;
}

/** What had the focus has gone, or takes no more keys. */
function isFocusLost() {
  if (coming && !hasGone(coming)) return false;
  const focused = document.activeElement;
  return !focused || focused === document.body || focused.matches(':disabled');
}

const hasGone = (element: HTMLElement | undefined) => !element?.isConnected || element.matches(':disabled');

/** By which a control with the focus goes. */
const CHANGES = { subtree: true, childList: true, attributeFilter: ['disabled'] };

/** For a dialog that nobody can work beside: when the control with the focus goes, another one gets it. */
export function useFocusKept(frame: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const dialog = frame.current;
    if (dialog?.ariaModal !== 'true') return;
    // Between two controls nothing has the focus for a moment, and a control that is left may change the page.
    const observer = new MutationObserver(() => hasGone(trail[0]) && returnFocus(trail));
    observer.observe(dialog, CHANGES);
    // The host's dialogs stand beside the page's body. What opened below one could not take the focus, and the
    // browser gives it to what had it before, which may be covered now.
    const leave = ({ target }: FocusEvent) => {
      if (document.body.contains(target as Node)) return;
      queueMicrotask(() => {
        const focused = document.activeElement as HTMLElement | null;
        if (!topDialog()?.contains(focused)) focused?.blur();
        returnFocus(trail);
      });
    };
    document.addEventListener('focusout', leave);
    return () => {
      observer.disconnect();
      document.removeEventListener('focusout', leave);
    };
  }, [frame]);
}

/** Focus events that an inner part has taken for its own. */
const taken = new WeakSet<Event>();

/**
 * The ref of a part of the page that people also work beside: when the control with the focus goes, as a button does
 * whose work is done, the keyboard goes on at `next`. `of` names the controls, unless it does so for all.
 */
export function useFocusOnwards(next: RefObject<HTMLElement | null>, of = '*'): RefCallback<HTMLElement> {
  return useCallback(
    (part) => {
      if (!part) return;
      let inside: EventTarget | null = null;
      const enter = (event: FocusEvent) => {
        inside = !taken.has(event) && (event.target as Element).matches(of) ? event.target : null;
        taken.add(event);
      };
      const observer = new MutationObserver(() => {
        if (inside === trail[0] && hasGone(trail[0]) && isFocusLost())
          next.current?.focus({ preventScroll: true });
      });
      part.addEventListener('focusin', enter);
      observer.observe(part, CHANGES);
      return () => {
        part.removeEventListener('focusin', enter);
        observer.disconnect();
      };
    },
    [next, of],
  );
}

/** For a view that has taken the place of the one with the keyboard. */
export function takeLostFocus(view: HTMLElement | null) {
  if (isFocusLost() && hasGone(trail[0]) && !topDialog()) view?.focus({ preventScroll: true });
}

const topDialog = () => [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')].at(-1);

function returnFocus(places: HTMLElement[]) {
  if (!isFocusLost()) return;
  const cover = topDialog();
  const reachable = cover
    ? [...places.filter((place) => cover.contains(place)), firstOfDialog(cover), cover]
    : [
        ...places.flatMap((place) => (hasGone(place) ? panes.get(place) : place)),
        document.querySelector<HTMLElement>('[data-focus-home]'),
      ];
  reachable.some((element) => {
    element?.focus({ preventScroll: true });
    return !!element && element === document.activeElement;
  });
}

/** Where the keyboard begins in a dialog: not at its cross. */
const firstOfDialog = (dialog: Element) =>
  firstControl(dialog.querySelector('.fui-DialogContent') ?? dialog) ?? firstControl(dialog);

const CONTROLS =
  'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [contenteditable="true"], [tabindex="0"]:not([aria-hidden="true"])';

/** Where the keyboard begins in a part of the page; of radio buttons at the one that is chosen. */
export function firstControl(part: ParentNode): HTMLElement | null {
  const first = part.querySelector<HTMLElement>(CONTROLS);
  if (!(first instanceof HTMLInputElement) || first.type !== 'radio') return first;
  return part.querySelector<HTMLElement>(`input[name="${CSS.escape(first.name)}"]:checked`) ?? first;
}
