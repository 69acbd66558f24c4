import type { ResultOrigin } from '../../model/modelEdits/analysisEdits';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { inRunStep } from './runStep';

/**
 * Writes a result into its analysis. The store takes none while a calculation runs, so it waits for the end.
 * Answers false when the analysis is locked or gone, or another model is open. Without the signal of its run it joins
 * the undo step of the last one.
 */
export async function storeAnalysisResult(
  analysisId: string,
  data: unknown,
  engine: string,
  origin: ResultOrigin,
  signal?: AbortSignal,
): Promise<boolean> {
  await calculationEnded();
  const { setAnalysisResult } = useModelStore.getState();
  return inRunStep(analysisId, signal, () => setAnalysisResult(analysisId, data, engine, origin));
}
