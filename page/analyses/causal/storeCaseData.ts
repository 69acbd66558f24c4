import { throwIfCancelled } from '../../engine/client/calculateStream';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { inRunStep } from '../run/runStep';
import { caseDataOf, withCaseData } from './causalCases';
import type { CaseRun } from './useCaseRuns';

type Origin = Pick<CaseRun, 'model' | 'signal' | 'caseId' | 'alike'>;

/**
 * Stores the result of a case, and of those that know the same, beside those of the others. `change` gets what the analysis holds now. `adds`: the rest
 * of the case's result stays as old as it is. Answers false when the analysis did not take it.
 */
export async function storeCaseResult<Data>(
  { model: from, signal, caseId, alike = [] }: Origin,
  analysisId: string,
  change: (before: Data | undefined) => unknown,
  { adds = false } = {},
): Promise<boolean> {
  await calculationEnded();
  throwIfCancelled(signal);
  const { model, setAnalysisResult } = useModelStore.getState();
  const before = model.analyses?.find(({ id }) => id === analysisId)?.data as Data | undefined;
  const origin = { from, caseIds: adds ? [] : [caseId, ...alike], besideOthers: true };
  return inRunStep(analysisId, signal, () => setAnalysisResult(analysisId, change(before), 'tpx', origin));
}

/** The same for analyses that hold a record of each case. */
export function storeCaseData<Data extends { caseId: string }>(
  origin: Origin,
  analysisId: string,
  change: (before: Data | undefined) => Data,
  options?: { adds?: boolean },
): Promise<boolean> {
  return storeCaseResult(
    origin,
    analysisId,
    (data) => {
      const { model } = useModelStore.getState();
      const changed = [origin.caseId, ...(origin.alike ?? [])].map((caseId) => ({
        ...change(caseDataOf<Data>({ data }, caseId)),
        caseId,
      }));
      return withCaseData(model, data, changed);
    },
    options,
  );
}
