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
