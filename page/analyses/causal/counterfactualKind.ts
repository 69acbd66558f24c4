import { BranchCompareRegular } from '@fluentui/react-icons';
import type { Model } from '../../../common/document/documentTypes';
import { nodeRefName } from '../blocks/nodeRefs';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { analysisCases, caseDataOf, withCaseData } from './causalCases';
import type { StoredIntervention } from './causalRequests';
import { causalNodeEntries } from './causalScope';
import { counterfactualQuestion, NOTHING_ASKED } from './counterfactualQuery';
import { type CounterfactualCaseData, runCounterfactual } from './counterfactualRun';

export interface CounterfactualSettings {
  /** The outcome's key. */
  outcomeNode?: string;
  /** The state of the outcome that is asked about. */
  event?: string;
  /** The page's own, beside those of the cases. */
  interventions?: StoredIntervention[];
  wholeModel?: boolean;
  /** The case that is shown. */
  caseId?: string;
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    counterfactual: CounterfactualSettings;
  }
}

export const counterfactualKind = defineAnalysis({
  kind: 'counterfactual',
  title: 'Counterfactual analysis',
  word: 'Counterfactual',
  icon: BranchCompareRegular,
  page: async () => (await import('./CounterfactualPage')).CounterfactualPage,
  section: 'Causal',
  commandId: 'network.causal.counterfactual',
  keywords: 'what if, would have been, twin network, necessity, sufficiency, probability of causation, pns',
  subtitle: (model, { scope, settings }) => outcomeName(model, scope.networkId, settings),
  engines: { tpx: 'model' },
  async recompute({ model, signal, calcId }, analysis) {
    const { scope, settings, data: before } = analysis;
    const questions = analysisCases(model)
      .map((caseId) => counterfactualQuestion(model, scope.networkId, settings, caseId))
      .filter(({ forced }) => forced.length);
    if (!questions.length) throw new Error(NOTHING_ASKED);
    let data: object = {};
    const generated: string[] = [];
    for (const question of questions) {
      const run = { model, signal, calcId, caseId: question.caseId };
      const answer = await runCounterfactual(run, question, analysis);
      if (answer.generated) generated.push(answer.generated.networkId);
      // It is asked by itself, and tells its own age.
      const { necessity } = caseDataOf<CounterfactualCaseData>({ data: before }, question.caseId) ?? {};
      data = withCaseData(model, data, { ...answer, ...(necessity && { necessity }) });
    }
    const caseIds = questions.map(({ caseId }) => caseId);
    return { data, engine: 'tpx', caseIds, generated };
  },
});

/** What a causal analysis is about, on its card. */
export function outcomeName(
  model: Model,
  networkId: string,
  { outcomeNode }: { outcomeNode?: string },
): string | undefined {
  return outcomeNode && nodeRefName(model, causalNodeEntries(model, networkId).refOf(outcomeNode));
}
