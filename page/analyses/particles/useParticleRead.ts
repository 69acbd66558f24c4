import { useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { applyResults } from '../../engine/client/applyResults';
import { calculateStream, throwIfCancelled } from '../../engine/client/calculateStream';
import type { ResultOrigin } from '../../model/modelEdits/analysisEdits';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { answerStillFits, MODEL_CHANGED_MEANWHILE } from '../../model/store/calculationContext';
import { useModelStore } from '../../model/store/modelStore';
import { stripErrorPrefix } from '../blocks/chartText';
import { storeAnalysisResult } from '../run/storeAnalysisResult';
import { type AnalysisRun, useAnalysisCancel } from '../run/useAnalysisCancel';
import {
  type ParticleReadiness,
  type ParticleTrouble,
  particleReadiness,
  particleTrouble,
} from './particleReadiness';

/** What the reading of a page gets: pass `signal` and `calcId` to every request. */
export interface ReadingRun extends AnalysisRun {
  /** The model whose particles are read. */
  model: Model;
  /** Stores the result, unless the run was cancelled. Answers false when the analysis did not take it. */
  store(
    analysisId: string,
    data: unknown,
    engine: string,
    origin?: Omit<ResultOrigin, 'from'>,
  ): Promise<boolean>;
}

export interface ParticleRead extends ParticleReadiness {
  running: boolean;
  cancelling: boolean;
  cancelled: boolean;
  error?: string;
  setError(error: string | undefined): void;
  /**
   * Reads; when the engine lacks particles for it, the case is calculated first, and only `networkIds` when the
   * last calculation left some of them out. Answers true when `read` came to its end.
   */
  run(read: (run: ReadingRun) => Promise<unknown>, networkIds?: readonly string[]): Promise<boolean>;
  cancel(): void;
  /** The result tells that the last calculation left out a network. */
  markNetworksMissing(): void;
}

interface ParticleReadOptions {
  caseId: string;
  /** For the run history. */
  source: string;
  /** False while the page reads no particles: nothing is then calculated first. */
  needsParticles?: boolean;
  /** Words a failure for the user. */
  explain?(message: string): string;
}

/** The one way in which analysis pages read particles: ready, read, calculate first, read again, cancel. */
export function useParticleRead({
  caseId,
  source,
  needsParticles = true,
  explain = stripErrorPrefix,
}: ParticleReadOptions): ParticleRead {
  const model = useModelStore((state) => state.model);
  const failures = useModelStore((state) => state.caseCalcErrors);
  const [trouble, setTrouble] = useState<{ caseId: string; kind: ParticleTrouble }>();
  const [error, setError] = useState<string>();
  const { begin, end, cancel, wasCancelled, ...state } = useAnalysisCancel(clearProgress);
  const ownTrouble = trouble?.caseId === caseId ? trouble.kind : undefined;
  const readiness = particleReadiness(model, caseId, failures, ownTrouble);
  if (!needsParticles) readiness.mustCalc = false;

  const run: ParticleRead['run'] = async (read, networkIds) => {
    if (state.running || refusedWhileCalculating()) return false;
    setError(undefined);
    const current = begin();
    const attempt = () => read(readingRun(current));
    try {
      const needed = readiness.mustCalc
        ? calculationNeeded(readiness)
        : await troubleOf(attempt, current.signal);
      if (needed) {
        await calculateCase(caseId, {
          ...current,
          source,
          networkIds: needed === 'scoped' ? networkIds : undefined,
        });
        setTrouble(undefined);
        await attempt();
      }
      end();
      return true;
    } catch (failure) {
      if (wasCancelled(current.signal, failure)) {
        if (!current.signal.aborted) end();
        return false;
      }
      const { message } = failure as Error;
      const kind = particleTrouble(message);
      if (kind) setTrouble({ caseId, kind });
      setError(explain(message));
      end();
      return false;
    }
  };

  return {
    ...readiness,
    ...state,
    error,
    setError,
    run,
    cancel,
    markNetworksMissing: () => setTrouble({ caseId, kind: 'scoped' }),
  };
}

function clearProgress() {
  useModelStore.getState().setCalcProgress(null);
}

/** The rest of the case's particles can stay when only some networks lack them. */
function calculationNeeded({ notInLastCalc, swarmReady }: ParticleReadiness): ParticleTrouble {
  return notInLastCalc && swarmReady ? 'scoped' : 'full';
}

/** What keeps the engine from reading; nothing when it has read. */
async function troubleOf(attempt: () => Promise<unknown>, signal: AbortSignal) {
  try {
    await attempt();
  } catch (error) {
    const kind = !signal.aborted && particleTrouble((error as Error).message);
    if (!kind) throw error;
    return kind;
  }
}

function readingRun(run: AnalysisRun): ReadingRun {
  const { model } = useModelStore.getState();
  return {
    ...run,
    model,
    async store(analysisId, data, engine, origin) {
      await calculationEnded();
      throwIfCancelled(run.signal);
      return storeAnalysisResult(analysisId, data, engine, { ...origin, from: model });
    },
  };
}

interface CaseCalculation extends AnalysisRun {
  source: string;
  networkIds?: readonly string[];
}

/** Calculates a case with the particle engine and puts the results into it. */
async function calculateCase(caseId: string, { networkIds, source, signal, calcId }: CaseCalculation) {
  await calculationEnded();
  throwIfCancelled(signal);
  const { model, setCalcProgress } = useModelStore.getState();
  try {
    const results = await calculateStream(model, {
      particle: true,
      forAnalysis: true,
      source,
      signal,
      calcId,
      ...(caseId && { dataSetIds: [caseId] }),
      ...(networkIds?.length && { networkIds: [...new Set(networkIds)] }),
      onProgress: (current, total, message) =>
        setCalcProgress({ label: 'Calculating (TRAVEX)…', current, total, message }),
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
  } finally {
    if (!signal.aborted) setCalcProgress(null);
  }
}
