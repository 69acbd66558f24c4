import { refusedWhileCalculating } from '../modelEdits/replaceModel';
import { useModelStore } from '../store/modelStore';
import type { Step } from '../store/steps';

/** The ends of the history when the user began to use the model: what lies beyond them was built, and stays. */
let built: { past?: Step; future?: Step } = {};

useModelStore.subscribe(({ usageMode, past, future }, before) => {
  if (usageMode === before.usageMode) return;
  built = usageMode === 'use' ? { past: past.at(-1), future: future[0] } : {};
});

/** Undo by a key or button. Who has a calculation running is told that it is in the way. */
export function undoLastStep(): void {
  const { past, undo } = useModelStore.getState();
  if (canTake(past.at(-1), built.past)) undo();
}

export function redoNextStep(): void {
  const { future, redo } = useModelStore.getState();
  if (canTake(future[0], built.future)) redo();
}

/** Edits of data tables lie beside the model, which a calculation holds as it is. */
function canTake(step: Step | undefined, last: Step | undefined): boolean {
  return !!step && step !== last && !(step.model && refusedWhileCalculating());
}
