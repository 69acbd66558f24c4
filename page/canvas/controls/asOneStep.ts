import { useModelStore } from '../../model/store/modelStore';

/** Makes several changes of the model that the user takes back as one. */
export function asOneStep(change: () => void): void {
  const { model, past, squashUndoSince } = useModelStore.getState();
  change();
  squashUndoSince(model, past);
}
