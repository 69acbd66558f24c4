import type { Analysis } from '../../../common/document/analysisTypes';
import type { ResultOrigin } from '../../model/modelEdits/analysisEdits';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import type { Recomputed } from '../catalogue/analysisDefinition';
import { inRunStep } from '../run/runStep';

/**
 * Writes what an analysis was computed anew to into the model. All results of a run are one undo step. Answers false
 * when the analysis did not take it, or has another result by now: its page may have run with other choices.
 */
export async function storeRecomputed(
  { id, computedAt }: Analysis,
  { data, engine, caseIds }: Recomputed,
  { signal, ...origin }: Pick<ResultOrigin, 'from' | 'byItself'> & { signal: AbortSignal },
): Promise<boolean> {
  await calculationEnded();
  const { model, setAnalysisResult } = useModelStore.getState();
  if (model.analyses?.find((each) => each.id === id)?.computedAt !== computedAt) return false;
  return inRunStep('recompute', signal, () => setAnalysisResult(id, data, engine, { ...origin, caseIds }));
}
