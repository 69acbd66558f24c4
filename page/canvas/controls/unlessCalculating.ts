import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';

/** What a button does to the model; while a calculation holds it, the user is told so instead. */
export function unlessCalculating<Given extends unknown[]>(
  act: (...given: Given) => void,
): (...given: Given) => void {
  return (...given) => {
    if (!refusedWhileCalculating()) act(...given);
  };
}
