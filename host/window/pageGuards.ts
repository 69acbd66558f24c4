/** Ctrl or Cmd with one of these edits text. */
const TEXT_KEYS = 'acvxyz';
/** Cmd with one of these hides, minimises or ends an application. */
const SYSTEM_KEYS = 'hmq';

/** Keeps what belongs to a browser out of the window: its menu, its zoom by the wheel and its shortcuts. */
export function guardPage() {
  // The browser's menu with spelling, Cut, Copy and Paste is right for a field; the page has its own elsewhere.
  guard('contextmenu', (event) => !isField(event.composedPath()[0]));
  guard('wheel', (event) => event.ctrlKey);
  guard('keydown', isBrowserShortcut);
}

/**
 * The browser learns at once that the event is taken, since the page may stop it on its way.
 * The page sees it as if nobody had touched it.
 */
function guard<Type extends 'contextmenu' | 'wheel' | 'keydown'>(
  type: Type,
  isBrowsers: (event: WindowEventMap[Type]) => boolean,
) {
  const take = (event: WindowEventMap[Type]) => {
    if (!isBrowsers(event)) return;
    event.preventDefault();
    let prevented = false;
    Object.defineProperties(event, {
      defaultPrevented: { get: () => prevented },
      preventDefault: { value: () => (prevented = true) },
    });
  };
  window.addEventListener(type, take, { capture: true, passive: false });
}

function isField(target: EventTarget | undefined): boolean {
  if (target instanceof HTMLInputElement)
    return !['button', 'checkbox', 'radio', 'range'].includes(target.type);
  return target instanceof HTMLTextAreaElement || (target instanceof HTMLElement && target.isContentEditable);
}

/** Such as a new window (Ctrl+N), the history (Ctrl+H) or the page before (Alt+Left); those of developers stay. */
function isBrowserShortcut({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  if (altKey) return ['ArrowLeft', 'ArrowRight', 'Home'].includes(key);
  if (/^F\d+$/.test(key)) return key !== 'F5' && key !== 'F12';
  if (key === 'Escape') return shiftKey;
  if (!ctrlKey && !metaKey) return false;
  if (key === 'Delete') return shiftKey;
  const kept = TEXT_KEYS + (metaKey ? SYSTEM_KEYS : '') + (shiftKey ? 'rij' : 'r');
  return /^[a-z0-9]$/i.test(key) && !kept.includes(key.toLowerCase());
}
