/** Ctrl or Cmd with one of these edits text. */
const TEXT_KEYS = 'acvxyz';
/** Cmd with one of these hides, minimises or ends an application. */
const SYSTEM_KEYS = 'hmq';

/** Keeps what belongs to a browser out of the window: its menu, its zoom by the wheel, its shortcuts, its windows. */
export function guardPage(target: Window = window) {
  // The browser's menu with spelling, Cut, Copy and Paste is right for a field; the page has its own elsewhere.
  guard(target, 'contextmenu', (event) => !isField(event.composedPath()[0]));
  guard(target, 'wheel', (event) => event.ctrlKey);
  guard(target, 'keydown', isBrowserShortcut);
  // A link pressed with the middle button, Ctrl or Shift opens a browser window, of which the host is not asked.
  guard(target, 'auxclick', isOnLink);
  guard(target, 'click', (event) => (event.ctrlKey || event.metaKey || event.shiftKey) && isOnLink(event));
}

/** Tells of each window that the page opens, before the page draws in it. */
export function onWindowOpened(tell: (child: Window) => void) {
  const open = window.open;
  const known = new WeakSet<Window>();
  window.open = (...given) => {
    const child = open.apply(window, given);
    if (child && !known.has(child)) {
      known.add(child);
      tell(child);
    }
    return child;
  };
}

/**
 * The browser learns at once that the event is taken, since the page may stop it on its way.
 * The page sees it as if nobody had touched it.
 */
function guard<Type extends 'contextmenu' | 'wheel' | 'keydown' | 'auxclick' | 'click'>(
  target: Window,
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
  target.addEventListener(type, take, { capture: true, passive: false });
}

function isOnLink(event: Event): boolean {
  return event.composedPath().some((each) => (each as Element).localName === 'a');
}

/** By its name: elements of another window are of other classes. */
function isField(target: EventTarget | undefined): boolean {
  const { localName, type = '', isContentEditable } = (target ?? {}) as Partial<HTMLInputElement>;
  if (localName === 'input') return !['button', 'checkbox', 'radio', 'range'].includes(type);
  return localName === 'textarea' || isContentEditable === true;
}

/** Text fields of a Mac know more keys: Alt with an arrow moves by words, Ctrl with a letter as in a terminal. */
const isMac = () => /^Mac/.test(navigator.platform);

/** Such as a new window (Ctrl+N), the history (Ctrl+H) or the page before (Alt+Left); those of developers stay. */
function isBrowserShortcut({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  if (altKey) return !isMac() && ['ArrowLeft', 'ArrowRight', 'Home'].includes(key);
  if (/^F\d+$/.test(key)) return key !== 'F5' && key !== 'F12';
  if (key === 'Escape') return shiftKey;
  if (!metaKey && (!ctrlKey || isMac())) return false;
  if (key === ',') return metaKey;
  if (key === 'Delete') return shiftKey;
  const kept = TEXT_KEYS + (metaKey ? SYSTEM_KEYS : '') + (shiftKey ? 'rij' : 'r');
  return /^[a-z0-9]$/i.test(key) && !kept.includes(key.toLowerCase());
}
