/** Whether the user types into the element, so that keys belong to it. */
export function isEditableTarget(target: EventTarget | null): boolean {
  const { tagName, isContentEditable } = (target ?? {}) as Partial<HTMLElement>;
  return !!tagName && (['INPUT', 'TEXTAREA', 'SELECT'].includes(tagName) || isContentEditable === true);
}
