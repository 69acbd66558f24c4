/** Whether the user types into the element, so that keys belong to it. */
export function isEditableTarget(target: EventTarget | null): boolean {
  const { tagName, isContentEditable } = (target ?? {}) as Partial<HTMLElement>;
  return !!tagName && (['INPUT', 'TEXTAREA', 'SELECT'].includes(tagName) || isContentEditable === true);
}

const CHOICES = ['checkbox', 'radio', 'range', 'button', 'submit', 'color'];

/** Whether the element takes typed text: letters and undo then belong to it. */
export function isTextTarget(target: EventTarget | null): boolean {
  const { tagName, type = '' } = (target ?? {}) as Partial<HTMLInputElement>;
  return isEditableTarget(target) && tagName !== 'SELECT' && !CHOICES.includes(type);
}

/** Who seeks or chooses something has nothing to lose, and a secret is written nowhere. */
const NO_ENTRIES =
  '[type="search"], [role="combobox"], [aria-label^="Search"], [aria-label^="Find"], [aria-label^="Filter"], [type="password"], [autocomplete="new-password"]';

/** Whether the element takes a text that is to be kept. */
export function isEntryTarget(target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement {
  return isTextTarget(target) && !(target as Element).matches(NO_ENTRIES);
}
