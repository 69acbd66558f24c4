import { useModelStore } from '../../model/store/modelStore';
import type { Step } from '../../model/store/steps';

/** The last run that changed the model, and the step that its changes are. */
let last: { runOf: string; signal?: AbortSignal; step?: Step } | undefined;

/**
 * Makes a change of a run: that of an analysis, named by its id, or of several. The networks that it generates and all
 * its results are one undo step, unless the user changed something in between. Without a signal the change belongs to
 * the last run.
 */
export function inRunStep<Answer>(
  runOf: string,
  signal: AbortSignal | undefined,
  change: () => Answer,
): Answer {
  const { model, past } = useModelStore.getState();
  const isSameRun = signal ? last?.signal === signal : last?.runOf === runOf;
  const joined = isSameRun && past.at(-1) === last?.step ? last?.step?.model : undefined;
  const answer = change();
  const { past: after, squashUndoSince } = useModelStore.getState();
  if (after === past) return answer;
  squashUndoSince(joined ?? model, joined ? past.slice(0, -1) : past);
  last = { runOf, signal, step: useModelStore.getState().past.at(-1) };
  return answer;
}
