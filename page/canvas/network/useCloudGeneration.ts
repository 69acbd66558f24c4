/*
 * Runs a particle calculation and merges its answer into the open model, while the hook reports
 * progress, failure and end. A run begins by start() or, for a small model, by an effect. One
 * AbortController in a ref stands for the run: it bars a second start and carries the cancelling
 * down to the engine.
 */
import { useEffect, useRef, useState } from 'react';
import { newUuid } from '../../../common/document/ids';
import { smoothCurves } from '../../calculation/run/engineRun';
import { applyResults } from '../../engine/client/applyResults';
import { calculatePerCase, cancelCalculation } from '../../engine/client/calculatePerCase';
import { isSmallModel } from '../../engine/planning/workEstimate';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { answerStillFits, MODEL_CHANGED_MEANWHILE } from '../../model/store/calculationContext';
import { useModelStore } from '../../model/store/modelStore';

const store = useModelStore.getState;

export interface CloudGeneration {
  isRunning: boolean;
  /** Why the last one came to nothing. */
  failure: string;
  start(): void;
  cancel(): void;
}

interface CloudRequest {
  /** Something waits for particles. A small model gets them by itself, once. */
  isWanted: boolean;
  isShown: boolean;
  onEnd(): void;
}

/** Calculates the active case with particles, so that the engine holds them. */
export function useCloudGeneration({ isWanted, isShown, onEnd }: CloudRequest): CloudGeneration {
  const calculating = useModelStore((state) => state.calculating);
  // A ref and not state, because a second start may come before the next render.
  const running = useRef<AbortController>(undefined);
  const [isRunning, setRunning] = useState(false);
  const [failure, setFailure] = useState('');
  const start = async () => {
    if (running.current || store().calculating) return;
    const controller = new AbortController();
    running.current = controller;
    setRunning(true);
    setFailure('');
    try {
      await generateCloud(controller.signal);
      // A cancelled run ends quietly, with neither onEnd nor a failure.
      if (!controller.signal.aborted) onEnd();
    } catch (error) {
      if (!controller.signal.aborted) setFailure((error as Error).message);
    } finally {
      running.current = undefined;
      store().setCalcProgress(null);
      setRunning(false);
    }
  };
  const cancel = () => running.current?.abort();
  useEffect(() => () => running.current?.abort(), []);

  // Set when a run starts by itself and cleared only on hiding. Without it, a failed run would
  // turn isRunning back to false, wake the effect below and start again without end.
  const isTried = useRef(false);
  useEffect(() => {
    if (!isShown) {
      isTried.current = false;
      setFailure('');
    }
  }, [isShown]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these decide when it starts by itself
  useEffect(() => {
    const { model, lastFullCalcMs } = store();
    if (!isWanted || isTried.current || isRunning || calculating || !isSmallModel(model, lastFullCalcMs))
      return;
    isTried.current = true;
    void start();
  }, [isWanted, isRunning, calculating]);
  return { isRunning, failure, start, cancel };
}

async function generateCloud(signal: AbortSignal) {
  const { model, activeDataSetId: caseId, setCalcProgress } = store();
  // Without an active data set, all data sets of the model are calculated.
  const caseIds = caseId ? [caseId] : model.dataSets.map(({ id }) => id);
  const calcId = newUuid();
  signal.addEventListener('abort', () => void cancelCalculation(calcId));
  const answer = await calculatePerCase(model, {
    particle: true,
    forAnalysis: true,
    source: 'Arc strengths',
    signal,
    calcId,
    dataSetIds: caseIds,
    onProgress(current, total, message) {
      // Progress that arrives late must not bring back the label that the end of the run has
      // cleared.
      if (!signal.aborted)
        setCalcProgress({ label: 'Generating particle cloud (TRAVEX)…', current, total, message });
    },
  });
  await calculationEnded();
  if (signal.aborted) return;
  // The model is read again, as it may have changed during the waiting. The answer is merged into
  // the one open now, if it still fits; otherwise the error thrown here becomes the failure shown.
  const { model: open, setModel } = store();
  if (!answerStillFits(model, open, { caseIds })) throw new Error(MODEL_CHANGED_MEANWHILE);
  // Smoothing starts only if the model was taken over, and onEnd does not wait for it.
  if (setModel(applyResults(open, answer, { merge: true }))) void smoothCurves(caseIds);
}
