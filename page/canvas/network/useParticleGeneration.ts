import { useEffect, useRef, useState } from 'react';
import { newUuid } from '../../../common/document/ids';
import { calculateForAnalysis } from '../../calculation/run/calculateForAnalysis';
import { cancelCalculation } from '../../engine/client/calculatePerCase';
import { hasWarmModel } from '../../engine/client/modelToken';
import { isSmallModel } from '../../engine/planning/workEstimate';
import { useModelStore } from '../../model/store/modelStore';
import { isModelLocked } from '../../widgets/useModelLocked';

const store = useModelStore.getState;

export interface ParticleGeneration {
  isRunning: boolean;
  /** Why the last one came to nothing. */
  failure: string;
  start(): void;
  cancel(): void;
}

interface ParticlesWanted {
  /** Something waits for particles. A small model gets them by itself, once. */
  isWanted: boolean;
  isShown: boolean;
  onEnd(): void;
}

/** Calculates the active case with particles, so that the engine holds them. */
export function useParticleGeneration({ isWanted, isShown, onEnd }: ParticlesWanted): ParticleGeneration {
  const calculating = useModelStore((state) => state.calculating);
  const opening = useModelStore((state) => state.opening);
  const running = useRef<AbortController>(undefined);
  const [isRunning, setRunning] = useState(false);
  const [failure, setFailure] = useState('');
  const start = async () => {
    if (running.current || isModelLocked(store())) return;
    const controller = new AbortController();
    running.current = controller;
    setRunning(true);
    setFailure('');
    try {
      const calcId = newUuid();
      controller.signal.addEventListener('abort', () => void cancelCalculation(calcId));
      const { activeCaseId: caseId, activeNetworkId } = store();
      await calculateForAnalysis(caseId ? [caseId] : [], {
        read: [activeNetworkId],
        source: 'Arc strengths',
        label: 'Generating particle cloud (TRAVEX)…',
        signal: controller.signal,
        calcId,
      });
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

  const isTried = useRef(false);
  useEffect(() => {
    if (!isShown) {
      isTried.current = false;
      setFailure('');
    }
  }, [isShown]);
  // What went wrong with one model says nothing of the next.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opened model is another one
  useEffect(() => setFailure(''), [opening]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these decide when it starts by itself
  useEffect(() => {
    const { model, lastFullCalcMs } = store();
    if (!isWanted || isTried.current || isRunning || calculating) return;
    // What was changed since the last calculation is the user's to calculate.
    if (hasWarmModel(undefined, model.id) || !isSmallModel(model, lastFullCalcMs)) return;
    isTried.current = true;
    void start();
  }, [isWanted, isRunning, calculating]);
  return { isRunning, failure, start, cancel };
}
