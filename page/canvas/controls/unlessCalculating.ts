import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';

/** What a button does to the model; while a calculation holds it, the user is told so instead. */
export function unlessCalculating(act: () => void): () => void {
  return () => {
    if (!refusedWhileCalculating()) act();
  };
}
