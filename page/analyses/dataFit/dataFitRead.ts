import type { Model } from '../../../common/document/documentTypes';
import type { FitCheckReport, PairwiseDataReport } from '../../../common/routes/learningRouteTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { stepWithDraws } from '../../engine/dynamicRun/dynamicNetworkRun';
import { answerWithNames } from '../../engine/dynamicRun/refusalNames';
import { dataFitConstruct, isDynamicFitNetwork } from '../../engine/figures/dataFitNetworks';
import { runFitCheck } from '../../engine/routes/analysisRoutes';
import { fetchPairwise } from '../../engine/routes/constructRoutes';
import { checkDbnFit } from '../../engine/routes/dbnRoutes';
import { stripErrorPrefix } from '../../kit/charts/chartText';
import { networkById } from '../../model/document/modelLookUps';
import { particleTrouble } from '../particles/particleReadiness';
import { labelFitChecks } from './labelFitChecks';
import { withDataRows } from './placedRows';

/** The result that the analysis stores. */
export interface DataFitData {
  fit?: FitCheckReport;
  /** Of a regression. */
  pairwise?: PairwiseDataReport;
  /** Why a regression's data could be shown and its fit not be checked. */
  fitError?: string;
}

interface DataFitQuestion {
  networkId: string;
  caseId: string;
  /** The last result. */
  before?: DataFitData;
}

/** Asks whether a network could have made its data, and for a regression how these go together. */
export async function readDataFit(
  { model, signal, calcId }: AnalysisRun & { model: Model },
  { networkId, caseId, before }: DataFitQuestion,
): Promise<DataFitData> {
  if (isDynamicFitNetwork(model, networkId)) {
    const { step, problems } = await stepWithDraws(networkId, caseId, model, signal);
    if (!step) throw new Error(`The network cannot be calculated yet: ${problems.join(' ')}`);
    const answer = await answerWithNames(
      networkById(model, networkId),
      checkDbnFit(step, { calcId }, signal),
    );
    return { fit: labelFitChecks(model, networkId, answer) };
  }
  const request = dataFitConstruct(model, networkId);
  if (!request) throw new Error('Its network no longer fits values');
  const isRegression = request.construct === 'glm';
  const question = { networkId, dataSet: caseId, ...request, calcId };
  const found: DataFitData = {};
  try {
    found.fit = await runFitCheck(model, question, { signal });
  } catch (error) {
    // A regression's data can be shown all the same. They never take the place of a check that went well.
    if (!isRegression || before?.fit || signal.aborted || particleTrouble(error)) throw error;
    found.fitError = stripErrorPrefix((error as Error).message);
  }
  if (isRegression) found.pairwise = await fetchPairwise(request.construct, request.spec, { signal });
  return withDataRows(found, model, networkId);
}
