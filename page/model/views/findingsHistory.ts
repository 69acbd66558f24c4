import type { Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../store/modelStore';

/** The ends of the history when the user began to use the model: what lies beyond them was built. */
let built: { past?: Model; future?: Model } = {};

useModelStore.subscribe(({ usageMode, past, future }, before) => {
  if (usageMode === 'use' && before.usageMode !== 'use') built = { past: past.at(-1), future: future[0] };
});

/** Takes back the last change of the findings since then; nothing else of the model changes. */
export function undoFindings(): void {
  const { model, past, undo } = useModelStore.getState();
  const own = past.slice(past.lastIndexOf(built.past!) + 1);
  const last = own.findLast((earlier) => !hasSameFindings(earlier, model));
  if (!last) return;
  useModelStore.setState({ past: [...past.slice(0, past.lastIndexOf(last)), withFindingsOf(last, model)] });
  undo();
}

export function redoFindings(): void {
  const { model, future, redo } = useModelStore.getState();
  const [next, ...later] = future;
  if (!next || next === built.future) return;
  useModelStore.setState({ future: [withFindingsOf(next, model), ...later] });
  redo();
}

const withFindingsOf = ({ dataSets }: Model, model: Model): Model => ({ ...model, dataSets });

/** Results come and go without being steps. */
function hasSameFindings(a: Model, b: Model): boolean {
  const findings = ({ dataSets }: Model) =>
    dataSets.flatMap(({ id, observations, interventions }) => [id, observations, interventions]);
  const [ofA, ofB] = [findings(a), findings(b)];
  return ofA.length === ofB.length && ofA.every((each, i) => each === ofB[i]);
}
