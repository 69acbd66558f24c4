import { refusedWhileCalculating } from '../modelEdits/replaceModel';
import { useModelStore } from '../store/modelStore';
import type { Step } from '../store/steps';

/** Undo by a key or button. Who has a calculation running is told that it is in the way. */
export function undoLastStep(): void {
  const { past, undo } = useModelStore.getState();
  if (!isRefused(past.at(-1))) undo();
}

export function redoNextStep(): void {
  const { future, redo } = useModelStore.getState();
  if (!isRefused(future[0])) redo();
}

/** Edits of data tables lie beside the model, which a calculation holds as it is. */
const isRefused = (step: Step | undefined) => !!step?.model && refusedWhileCalculating();
