import type { Model } from '../../../common/document/documentTypes';
import { refusedWhileCalculating } from '../modelEdits/replaceModel';
import { useModelStore } from '../store/modelStore';
import { type Step, stepTo } from '../store/steps';

/** The ends of the history when the user began to use the model: what lies beyond them was built. */
let built: { past?: Step; future?: Step } = {};

useModelStore.subscribe(({ usageMode, past, future }, before) => {
  if (usageMode === 'use' && before.usageMode !== 'use') built = { past: past.at(-1), future: future[0] };
});

/** Takes back the last change of the findings since then; nothing else of the model changes. */
export function undoFindings(): void {
  const { model, past, undo } = useModelStore.getState();
  const own = past.slice(past.lastIndexOf(built.past!) + 1);
  const last = own.findLast((earlier) => earlier.model && !hasSameFindings(earlier.model, model));
  if (!last || refusedWhileCalculating()) return;
  useModelStore.setState({ past: [...past.slice(0, past.lastIndexOf(last)), stepToFindings(last)] });
  undo();
}

export function redoFindings(): void {
  const { future, redo } = useModelStore.getState();
  const [next, ...later] = future;
  if (!next?.model || next === built.future || refusedWhileCalculating()) return;
  useModelStore.setState({ future: [stepToFindings(next), ...later] });
  redo();
}

/** The way to the findings of the step, on which all else is as it is now. */
function stepToFindings({ model: earlier }: Step): Step {
  const state = useModelStore.getState();
  return stepTo({ ...state, model: { ...state.model, dataSets: earlier!.dataSets } });
}

/** Results come and go without being steps. */
function hasSameFindings(a: Model, b: Model): boolean {
  const findings = ({ dataSets }: Model) =>
    dataSets.flatMap(({ id, observations, interventions }) => [id, observations, interventions]);
  const [ofA, ofB] = [findings(a), findings(b)];
  return ofA.length === ofB.length && ofA.every((each, i) => each === ofB[i]);
}
