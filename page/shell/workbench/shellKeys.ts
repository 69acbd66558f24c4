import { useEffect } from 'react';
import { isTextTarget } from '../../kit/blocks/editableTarget';
import { useModelStore } from '../../model/store/modelStore';
import { redoNextStep, undoLastStep } from '../../model/views/historyKeys';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { DIALOGS } from './workbenchPanes';

/** Find, undo and redo, wherever the focus is in the workbench. */
export function useShellKeys(): void {
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    window.addEventListener('input', onInput, true);
    window.addEventListener('focusin', onFocus);
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      window.removeEventListener('input', onInput, true);
      window.removeEventListener('focusin', onFocus);
    };
  }, []);
}

/** The field that was typed into since it got the focus. */
let typedInto: EventTarget | null = null;

function onInput({ target }: Event) {
  typedInto = target;
}

function onFocus() {
  typedInto = null;
}

function onKeyDown(event: KeyboardEvent) {
  if (!(event.ctrlKey || event.metaKey) || event.altKey || isWorkCovered()) return;
  // An editor has used the key. The canvas marks every key as used while Ctrl is held, and the browser's own
  // search is kept off beforehand.
  if (event.defaultPrevented && isTextTarget(event.target) && event.key.toLowerCase() !== 'f') return;
  const action = actionOf(event);
  if (!action) return;
  event.preventDefault();
  action();
}

function actionOf({ key, shiftKey, target }: KeyboardEvent) {
  const { toggleFind } = useModelStore.getState();
  const letter = key.toLowerCase();
  if (letter === 'f') return DIALOGS.find && toggleFind;
  // A field undoes what was typed into it.
  if (target === typedInto && isTextTarget(target)) return undefined;
  if (letter === 'z') return shiftKey ? redoNextStep : undoLastStep;
  return letter === 'y' ? redoNextStep : undefined;
}
