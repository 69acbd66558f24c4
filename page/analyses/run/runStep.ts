import type { Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';

/** The last run that changed the model, and the model before its first change; none where no step was before. */
let last: { runOf: string; signal?: AbortSignal; before?: Model } | undefined;

/** What the run changes belongs to the user's last step: the run began by itself after it. */
export function followLastStep(runOf: string, signal: AbortSignal): void {
  last = { runOf, signal, before: useModelStore.getState().past.at(-1) };
}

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
  const joins = isSameRun && past.at(-1) === last!.before;
  const answer = change();
  const after = useModelStore.getState();
  if (after.past === past) return answer;
  if (joins && last!.before) after.squashUndoSince(last!.before, past.slice(0, -1));
  else {
    after.squashUndoSince(model, past);
    // There is no step that it could belong to, and nothing of the user's to take back.
    if (joins) after.forgetLastStep();
    else last = { runOf, signal, before: model };
  }
  return answer;
}
