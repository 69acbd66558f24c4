import { isEditableTarget } from '../../kit/blocks/editableTarget';
import { useModelStore } from '../../model/store/modelStore';

const ZOOM_KEYS: Record<string, 'in' | 'out' | 'reset'> = { '+': 'in', '=': 'in', '-': 'out', '0': 'reset' };

/**
 * Keeps the browser from acting on its own: its menu, its keys, its zoom, and opening a dropped file in place
 * of the page. The events go on, so the application still gets all of them.
 */
export function installGlobalGuards(): void {
  const cancel = (event: Event) => event.preventDefault();
  document.addEventListener('contextmenu', (event) => isEditableTarget(event.target) || cancel(event), true);
  document.addEventListener('keydown', guardKey, true);
  document.addEventListener('wheel', (event) => event.ctrlKey && cancel(event), {
    capture: true,
    passive: false,
  });
  window.addEventListener('dragover', cancel);
  window.addEventListener('drop', cancel);
}

function guardKey(event: KeyboardEvent) {
  if (isBrowserKey(event)) event.preventDefault();
  const zoom = (event.ctrlKey || event.metaKey) && ZOOM_KEYS[event.key];
  if (zoom) useModelStore.getState().nudgeUiScale(zoom);
}

function isBrowserKey({ key, ctrlKey, metaKey, shiftKey, target }: KeyboardEvent) {
  if (key === 'F5' || key === 'F12') return true;
  if (!ctrlKey && !metaKey) return false;
  const letter = key.toLowerCase();
  if (letter === 'a') return !isEditableTarget(target);
  return letter in ZOOM_KEYS || 'fspur'.includes(letter) || (shiftKey && 'ijc'.includes(letter));
}
