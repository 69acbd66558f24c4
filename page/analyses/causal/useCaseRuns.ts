import { useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { type AnalysisRun, useAnalysisCancel } from '../../calculation/run/useAnalysisCancel';
import { stripErrorPrefix } from '../../kit/charts/chartText';
import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';

export interface CaseRun extends AnalysisRun {
  caseId: string;
  /** As it is when the case has its turn. */
  model: Model;
}

export interface CaseRuns {
  running: boolean;
  cancelling: boolean;
  /** The last run was cancelled. */
  cancelled: boolean;
  /** How many cases the last run has answered. */
  answered: number;
  /** What went wrong, by case id. */
  errors: Readonly<Record<string, string>>;
  /** Answers true when every case came to its end. */
  run(caseIds: readonly string[], answer: (run: CaseRun) => Promise<unknown>): Promise<boolean>;
  cancel(): void;
  /** The question is another one now. */
  clearErrors(): void;
}

/**
 * Answers a question in one case after another. A case that fails does not keep the others from their turn; a cancel
 * does, and what was answered before it stays.
 */
export function useCaseRuns(): CaseRuns {
  const { begin, end, cancel, wasCancelled, ...state } = useAnalysisCancel(clearProgress);
  const [errors, setErrors] = useState<Record<string, string>>({});
  const [answered, setAnswered] = useState(0);
  return {
    ...state,
    errors,
    answered,
    cancel,
    clearErrors: () => setErrors({}),
    async run(caseIds, answer) {
      if (state.running || refusedWhileCalculating()) return false;
      const current = begin();
      const found: Record<string, string> = {};
      setErrors(found);
      setAnswered(0);
      await linkedFilesRead();
      for (const caseId of caseIds) {
        if (current.signal.aborted) return false;
        try {
          await answer({ ...current, caseId, model: useModelStore.getState().model });
          setAnswered((count) => count + 1);
        } catch (error) {
          if (wasCancelled(current.signal, error)) {
            if (!current.signal.aborted) end();
            return false;
          }
          found[caseId] = stripErrorPrefix((error as Error).message);
          setErrors({ ...found });
        }
      }
      if (current.signal.aborted) return false;
      end();
      return !Object.keys(found).length;
    },
  };
}

/** What a cancel left. */
export function cancelledText({ answered }: Pick<CaseRuns, 'answered'>): string {
  return answered
    ? `Calculation cancelled - only the ${answered === 1 ? 'first case has a new result' : `first ${answered} cases have new results`}.`
    : 'Calculation cancelled - nothing was kept.';
}

function clearProgress() {
  useModelStore.getState().setCalcProgress(null);
}
