/*
 * Runs a policy search for one case and stores its answer with the analysis. `calculatePolicy`
 * derives the question from the stored settings, `askPolicy` joins it with the findings and
 * interventions of the case and waits for the engine, and the record is stored last. An unfinished
 * question, a failure or a cancel throws before that, so earlier results stay as they were.
 */
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { PolicyConfig, PolicyReport } from '../../../common/routes/causalRouteTypes';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { causalPolicy } from '../../engine/routes/causalRoutes';
import { caseFacts, caseInterventions } from '../causal/causalCases';
import { heldInterventions, questionInCase } from '../causal/causalRequests';
import type { CausalSetting } from '../causal/causalScope';
import { withEngineProgress } from '../causal/engineProgress';
import { storeCaseData } from '../causal/storeCaseData';
import type { CaseRun } from '../causal/useCaseRuns';
import { type PolicyQuestion, policyQuestion } from './policyQuestion';

/** The case of a request in a model without cases. */
const POLICY_DATASET = 'policy';

/** What the analysis keeps of one case. */
export interface PolicyCaseData {
  caseId: string;
  /**
   * The request as sent, kept beside the results because the texts compare the recommended values
   * with the ranges tried.
   */
  request: PolicyConfig;
  results: PolicyReport;
}

/** Searches in one case, and keeps the answer in the analysis. */
export async function calculatePolicy(run: CaseRun, analysis: AnalysisOf<'policySearch'>): Promise<void> {
  const question = policyQuestion(run.model, analysis.scope.networkId, analysis.settings);
  const answer = await askPolicy(run, question);
  await storeCaseData<PolicyCaseData>(run, analysis.id, () => answer);
}

async function askPolicy(run: CaseRun, question: PolicyQuestion): Promise<PolicyCaseData> {
  const { model, signal, calcId, caseId } = run;
  // The reason shown for an unfinished question becomes the error message.
  if (!question.request) throw new Error(question.incomplete);
  const { networkId } = question;
  // Later members win, so what belongs to the case is spread over the general question. An empty
  // case id is replaced by a fixed name.
  const request: PolicyConfig = {
    ...question.request,
    ...questionInCase(question.request.outcome as CausalSetting, caseFacts(model, caseId, networkId)),
    dataSet: caseId || POLICY_DATASET,
    interventions: heldInCase(model, caseId, question),
  };
  const results = await withEngineProgress(run, causalPolicy(model, request, { signal, calcId }));
  // A cancel may arrive while the answer is on its way; checking after the wait keeps such an
  // answer from being stored.
  throwIfCancelled(signal);
  return { caseId, request, results };
}

/** The case's do(), which holds under every policy that does not set the node itself. */
export function heldInCase(
  model: Model,
  caseId: string,
  { networkId, levers, scope }: PolicyQuestion,
): CausalSetting[] {
  return heldInterventions(
    caseInterventions(model, caseId, networkId),
    levers.map(({ node }) => scope.refOf(node)),
  );
}
