const GLOW = 'zm-assistant-glow';
const GLOW_MS = 2600;

let fading: { element: Element; timer: ReturnType<typeof setTimeout> } | undefined;

/** The button of the command, while it is on the page. */
export function commandElement(commandId: string): Element | null {
  return document.querySelector(`[data-command-id="${CSS.escape(commandId)}"]`);
}

/** Points the user at the element; false without one. */
export function glowCommand(element: Element | null | undefined): boolean {
  if (!element) return false;
  element.scrollIntoView?.({ block: 'nearest', inline: 'nearest' });
  if (fading) endGlow(fading);
  // Reading the layout lets a glow that has just ended start anew.
  element.getBoundingClientRect();
  element.classList.add(GLOW);
  const glow = { element, timer: setTimeout(() => endGlow(glow), GLOW_MS) };
  fading = glow;
  return true;
}

function endGlow({ element, timer }: NonNullable<typeof fading>) {
  clearTimeout(timer);
  element.classList.remove(GLOW);
  fading = undefined;
}
