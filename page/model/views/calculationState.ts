import type { RunRecord } from '../../../common/document/resultTypes';
import { engineModeOf } from '../store/engineModes';
import { type FieldSetters, fieldSetters } from '../store/fieldSetters';
import type { StoreTools } from '../store/storeActions';

const FIELDS = {
  setCalculating: 'calculating',
  setCalcIsAuto: 'calcIsAuto',
  setCalcCancel: 'calcCancel',
  setCalcSequence: 'calcSequence',
  setCalcStage: 'calcStage',
  setCalcStartedAt: 'calcStartedAt',
  setEngineStatus: 'engineStatus',
  setEngineFailureMessage: 'engineFailureMessage',
  setLastCalcPhases: 'lastCalcPhases',
  setLastFullCalcMs: 'lastFullCalcMs',
  setLastRunFailure: 'lastRunFailure',
  setLastAccuracyRun: 'lastAccuracyRun',
  setLastRunRequest: 'lastRunRequest',
} as const;

/** What the calculation runs tell of themselves. */
export interface CalculationStateActions extends FieldSetters<typeof FIELDS> {
  /** Also kept for the engine mode in use. */
  setLastCalcMs(ms: number): void;
  /** The record goes into the model with the next model set or saved. */
  queueRun(record: RunRecord): void;
  /** Adds to the last record of the action, still queued or already in the model. */
  annotateRunAction(action: string, patch: Partial<RunRecord>): void;
}

export function calculationStateActions({
  get,
  guardedUpdate,
  silentUpdate,
}: StoreTools): CalculationStateActions {
  return {
    ...fieldSetters(FIELDS, guardedUpdate),
    setLastCalcMs(ms) {
      const { model, particle, engineCalcMs } = get();
      guardedUpdate({
        lastCalcMs: ms,
        engineCalcMs: { ...engineCalcMs, [engineModeOf(model, particle)]: ms },
      });
    },
    queueRun: (record) => void guardedUpdate({ pendingRuns: [...get().pendingRuns, record] }),
    annotateRunAction(action, patch) {
      const { model, pendingRuns } = get();
      const queued = annotated(pendingRuns, action, patch);
      if (queued) {
        guardedUpdate({ pendingRuns: queued });
        return;
      }
      const runHistory = annotated(model.runHistory, action, patch);
      if (runHistory) silentUpdate({ model: { ...model, runHistory } }, { dirty: 'asBefore' });
    },
  };
}

/** Nothing when no record is of the action. */
function annotated(records: RunRecord[] = [], action: string, patch: Partial<RunRecord>) {
  const last = records.findLastIndex((record) => record.action === action);
  return last < 0 ? undefined : records.with(last, { ...records[last], ...patch });
}
