import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { calculateForAnalysis } from '../../calculation/run/calculateForAnalysis';
import { type AnalysisRun, useAnalysisCancel } from '../../calculation/run/useAnalysisCancel';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { heldCalculation } from '../../engine/client/heldBases';
import { markedError } from '../../engine/routes/routeClient';
import { stripErrorPrefix } from '../../kit/charts/chartText';
import { MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import type { ResultOrigin } from '../../model/modelEdits/analysisEdits';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { storeAnalysisResult } from '../run/storeAnalysisResult';
import {
  casesReadiness,
  type ParticleReadiness,
  type ParticleTrouble,
  particleReadiness,
  particleTrouble,
} from './particleReadiness';

/** What the reading of a page gets: pass `signal` and `calcId` to every request. */
export interface ReadingRun extends AnalysisRun {
  /** The model whose particles are read. */
  model: Model;
  /**
   * For an answer without some of the nodes' networks, before it is stored: ends the reading, and these networks are
   * calculated first. An answer that lacks them even then is stored as it is.
   */
  networksMissing(): void;
  /** Stores the result, unless the run was cancelled. Fails when the analysis does not take it. */
  store(
    analysisId: string,
    data: unknown,
    engine: string,
    origin?: Omit<ResultOrigin, 'from'>,
  ): Promise<void>;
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
}

interface ParticleReadOptions {
  /** The case, or several. */
  caseId: string | readonly string[];
  /** Cases on discretisation are read as they are; what has no results is calculated as the model says. */
  anyEngine?: boolean;
  /** For the run history. */
  source: string;
  /** False while the page reads no particles: nothing is then calculated first. */
  needsParticles?: boolean;
  /** Words a failure for the user. */
  explain?(error: Error): string;
}

const NETWORKS_MISSING = 'The last calculation of this case did not include every network of the nodes.';

/** What the last run leaves to tell. */
interface ReadEnd {
  error: string | undefined;
  /** What the engine lacked, for these cases as they were calculated then. */
  trouble: { cases: string; calculated: (object | undefined)[]; kind: ParticleTrouble } | undefined;
}

/** The one way in which analysis pages read particles: ready, read, calculate first, read again, cancel. */
export function useParticleRead({
  caseId,
  anyEngine = false,
  source,
  needsParticles = true,
  explain = ({ message }) => stripErrorPrefix(message),
}: ParticleReadOptions): ParticleRead {
  const model = useModelStore((state) => state.model);
  const failures = useModelStore((state) => state.caseCalcErrors);
  const { begin, end, cancel, wasCancelled, tell, told, ...state } =
    useAnalysisCancel<ReadEnd>(clearProgress);
  const { trouble, error } = told;
  const caseIds = [caseId].flat().filter(Boolean);
  const cases = caseIds.join('\0');
  const isOwnTrouble =
    trouble?.cases === cases && caseIds.every((id, i) => heldCalculation(id) === trouble.calculated[i]);
  const ownTrouble = isOwnTrouble ? trouble.kind : undefined;
  const troubleNow = (kind: ParticleTrouble) => ({ cases, calculated: caseIds.map(heldCalculation), kind });
  const each = caseIds.map((id) => particleReadiness(model, id, failures, ownTrouble));
  const readiness = casesReadiness(each, anyEngine);
  if (!needsParticles) readiness.mustCalc = false;

  const run: ParticleRead['run'] = async (read, networkIds) => {
    if (state.running || refusedWhileCalculating()) return false;
    tell({ error: undefined });
    const current = begin();
    const attempt = (isLast: boolean) =>
      read({
        ...readingRun(current),
        networksMissing() {
          if (!isLast) throw markedError(NETWORKS_MISSING, { reason: 'networks_not_calculated' });
          tell({ trouble: troubleNow('scoped') });
        },
      });
    try {
      if (!(await linkedFilesRead())) throw new Error(MODEL_CHANGED_MEANWHILE);
      throwIfCancelled(current.signal);
      const needed = readiness.mustCalc
        ? calculationNeeded(readiness)
        : await troubleOf(() => attempt(false), current.signal);
      if (needed) {
        const isScoped = needed === 'scoped';
        await calculateForAnalysis(isScoped ? caseIds.filter((_, i) => !each[i].calcedDD) : caseIds, {
          ...current,
          source,
          particle: isScoped || !anyEngine || modelDefaultEngine(model) === 'particle',
          networkIds: isScoped ? networkIds : undefined,
          read: networkIds,
        });
        tell({ trouble: undefined });
        await attempt(true);
      }
      end();
      return true;
    } catch (failure) {
      if (wasCancelled(current.signal, failure)) {
        if (!current.signal.aborted) end();
        return false;
      }
      const kind = particleTrouble(failure);
      tell({ error: explain(failure as Error), ...(kind && { trouble: troubleNow(kind) }) });
      end();
      return false;
    }
  };

  return {
    ...readiness,
    ...state,
    error,
    setError: (text) => tell({ error: text }),
    run,
    cancel,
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
    const kind = !signal.aborted && particleTrouble(error);
    if (!kind) throw error;
    return kind;
  }
}

function readingRun(run: AnalysisRun): Omit<ReadingRun, 'networksMissing'> {
  const { model } = useModelStore.getState();
  return {
    ...run,
    model,
    async store(analysisId, data, engine, origin) {
      await calculationEnded();
      throwIfCancelled(run.signal);
      const isStored = await storeAnalysisResult(
        analysisId,
        data,
        engine,
        { ...origin, from: model },
        run.signal,
      );
      if (!isStored)
        throw new Error('The analysis was locked or deleted meanwhile, so its new result was not stored.');
    },
  };
}
