import { applyResults } from '../../engine/client/applyResults';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { answerStillFits, MODEL_CHANGED_MEANWHILE } from '../../model/store/calculationContext';
import { useModelStore } from '../../model/store/modelStore';
import { smoothCurves } from './engineRun';
import type { AnalysisRun } from './useAnalysisCancel';

interface AnalysisCalculation extends AnalysisRun {
  /** For the run history. */
  source: string;
  /** All networks when absent. */
  networkIds?: readonly string[];
  /** With the particle engine, else by discretisation. */
  particle?: boolean;
  /** What the progress shows. */
  label?: string;
}

/** Calculates the cases that an analysis reads, all when none is named, and puts the results into them. */
export async function calculateForAnalysis(
  dataSetIds: readonly string[],
  {
    networkIds,
    source,
    signal,
    calcId,
    particle = true,
    label = `Calculating (${particle ? 'TRAVEX' : 'DD'})…`,
  }: AnalysisCalculation,
): Promise<void> {
  await calculationEnded();
  throwIfCancelled(signal);
  const { model, setCalcProgress } = useModelStore.getState();
  try {
    const results = await calculatePerCase(model, {
      ...(particle && { particle }),
      forAnalysis: true,
      source,
      signal,
      calcId,
      ...(dataSetIds.length && { dataSetIds: [...dataSetIds] }),
      ...(networkIds?.length && { networkIds: [...new Set(networkIds)] }),
      onProgress: (current, total, message) => setCalcProgress({ label, current, total, message }),
    });
    await calculationEnded();
    throwIfCancelled(signal);
    const { model: open, ...store } = useModelStore.getState();
    const caseIds = results.map(({ id }) => id);
    if (!answerStillFits(model, open, { caseIds })) throw new Error(MODEL_CHANGED_MEANWHILE);
    store.applyCaseCalcOutcome(caseIds, {});
    if (!store.setModel(applyResults(open, results, { merge: true })))
      throw new Error(MODEL_CHANGED_MEANWHILE);
    store.rememberCalcSnapshot(caseIds);
    void smoothCurves(caseIds);
  } finally {
    if (!signal.aborted) setCalcProgress(null);
  }
}
