import type { Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';

/** The last run that changed the model, and the model before its first change. */
let last: { analysisId: string; signal?: AbortSignal; before: Model } | undefined;

/**
 * Makes a change of an analysis's run. The networks that a run generates and the results of all its cases are one undo
 * step, unless the user changed something in between. Without a signal the change belongs to the analysis's last run.
 */
export function inRunStep<Answer>(
  analysisId: string,
  signal: AbortSignal | undefined,
  change: () => Answer,
): Answer {
  const { model, past } = useModelStore.getState();
  const joins =
    last?.analysisId === analysisId && (!signal || last.signal === signal) && past.at(-1) === last.before;
  const answer = change();
  const after = useModelStore.getState();
  if (after.past === past) return answer;
  if (joins) after.squashUndoSince(last!.before, past.slice(0, -1));
  else {
    after.squashUndoSince(model, past);
    last = { analysisId, signal, before: model };
  }
  return answer;
}
