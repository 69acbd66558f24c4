import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { dataFitConstruct } from '../../engine/figures/dataFitNetworks';
import { runFitCheck } from '../../engine/routes/analysisRoutes';
import { analysisNeedsRecompute } from '../../model/store/analysisStaleness';

/** A result, with the verdict whether its network could have made its data. */
export interface CheckedResult {
  ppc?: FitCheckReport['verdict'];
}

interface Checked {
  networkId: string;
  /** The case. */
  caseId: string;
}

/**
 * The result with the verdict on its network, where that was fitted to values: from a fit check that still holds, else
 * from a new one. Without a verdict, and when the check fails, it stays as it is.
 */
export async function addPredictiveCheck<Result extends object>(
  { model, signal, calcId }: AnalysisRun & { model: Model },
  { networkId, caseId }: Checked,
  result: Result,
): Promise<Result & CheckedResult> {
  const construct = dataFitConstruct(model, networkId);
  if (!construct) return result;
  const known = model.analyses?.find((analysis) => isCurrentCheck(model, analysis, { networkId, caseId }));
  const fit =
    (known?.data as { fit?: FitCheckReport } | undefined)?.fit ??
    (await runFitCheck(model, { networkId, dataSet: caseId, ...construct, calcId }, { signal }).catch(
      () => undefined,
    ));
  return fit?.verdict ? { ...result, ppc: fit.verdict } : result;
}

function isCurrentCheck(model: Model, analysis: Analysis, { networkId, caseId }: Checked) {
  const { kind, locked, scope, data } = analysis;
  return (
    kind === 'dataFit' &&
    !locked &&
    !!data &&
    scope.networkId === networkId &&
    (scope.dataSetId ?? '') === caseId &&
    !analysisNeedsRecompute(model, analysis)
  );
}
