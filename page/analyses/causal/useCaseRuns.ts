import type { Model } from '../../../common/document/documentTypes';
import { type AnalysisRun, useAnalysisCancel } from '../../calculation/run/useAnalysisCancel';
import { stripErrorPrefix } from '../../kit/charts/chartText';
import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';

export interface CaseRun extends AnalysisRun {
  caseId: string;
  /** Further cases that know the same, so that the answer is theirs too. */
  alike?: readonly string[];
  /** The cases of all answers of the run. */
  asked?: readonly string[];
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
  /** Asks once for each list of cases that know the same. Answers true when every case came to its end. */
  run(cases: readonly (readonly string[])[], answer: (run: CaseRun) => Promise<unknown>): Promise<boolean>;
  cancel(): void;
  /** The question is another one now. */
  clearErrors(): void;
}

/**
 * Answers a question in one case after another. A case that fails does not keep the others from their turn; a cancel
 * does, and what was answered before it stays. `part` names the question, where a page asks several.
 */
export function useCaseRuns(part?: string): CaseRuns {
  const { begin, end, cancel, wasCancelled, tell, told, ...state } = useAnalysisCancel<
    Pick<CaseRuns, 'errors' | 'answered'>
  >(clearProgress, part);
  const { errors = {}, answered = 0 } = told;
  return {
    ...state,
    errors,
    answered,
    cancel,
    clearErrors: () => tell({ errors: {} }),
    async run(cases, answer) {
      if (state.running || refusedWhileCalculating()) return false;
      const current = begin();
      const found: Record<string, string> = {};
      let done = 0;
      tell({ errors: found, answered: done });
      if (!(await linkedFilesRead())) {
        end();
        return false;
      }
      const asked = cases.map(([caseId]) => caseId);
      for (const [caseId, ...alike] of cases) {
        if (current.signal.aborted) return false;
        try {
          await answer({ ...current, caseId, alike, asked, model: useModelStore.getState().model });
          done += 1 + alike.length;
          tell({ answered: done });
        } catch (error) {
          if (wasCancelled(current.signal, error)) {
            if (!current.signal.aborted) end();
            return false;
          }
          for (const id of [caseId, ...alike]) found[id] = stripErrorPrefix((error as Error).message);
          tell({ errors: { ...found } });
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
  if (!answered) return 'Calculation cancelled - nothing was kept.';
  return `Calculation cancelled - only ${answered === 1 ? '1 case has a new result' : `${answered} cases have new results`}.`;
}

function clearProgress() {
  useModelStore.getState().setCalcProgress(null);
}
