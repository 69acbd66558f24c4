import type { Model } from '../../../common/document/documentTypes';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { generatedNetworksOf } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import type { Recomputed } from '../catalogue/analysisDefinition';
import { inRunStep } from '../run/runStep';

/**
 * Writes what an analysis was computed anew to into the model. All results of a run are one undo step. Answers false
 * when the analysis did not take it.
 */
export async function storeRecomputed(
  analysisId: string,
  { data, engine, caseIds, replacesGenerated }: Recomputed,
  { from, signal }: { from: Model; signal: AbortSignal },
): Promise<boolean> {
  await calculationEnded();
  const { setAnalysisResult, dropDerivedNetworks } = useModelStore.getState();
  return inRunStep('recompute', signal, () => {
    if (!setAnalysisResult(analysisId, data, engine, { from, caseIds })) return false;
    const old = replacesGenerated ? generatedNetworksOf(useModelStore.getState().model, analysisId) : [];
    if (old.length) dropDerivedNetworks(old.map(({ id }) => id));
    return true;
  });
}
