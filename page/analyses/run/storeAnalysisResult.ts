import type { ResultOrigin } from '../../model/modelEdits/analysisEdits';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';

/**
 * Writes a result into its analysis. The store takes none while a calculation runs, so it waits for the end.
 * Answers false when the analysis is locked or gone, or another model is open.
 */
export async function storeAnalysisResult(
  analysisId: string,
  data: unknown,
  engine: string,
  origin: ResultOrigin,
): Promise<boolean> {
  await calculationEnded();
  return useModelStore.getState().setAnalysisResult(analysisId, data, engine, origin);
}
