import { BranchCompareRegular } from '@fluentui/react-icons';
import type { Model } from '../../../common/document/documentTypes';
import { nodeRefName } from '../blocks/nodeRefs';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { analysisCases, withCaseData } from './causalCases';
import type { StoredIntervention } from './causalRequests';
import { causalNodeEntries } from './causalScope';
import { counterfactualQuestion } from './counterfactualQuery';
import { askCounterfactual } from './counterfactualRun';
import { dropUnusedCausalNetworks } from './generatedCausalNetworks';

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
  title: 'Counterfactual',
  word: 'Counterfactual',
  icon: BranchCompareRegular,
  page: async () => (await import('./CounterfactualPage')).CounterfactualPage,
  section: 'Causal',
  commandId: 'network.causal.counterfactual',
  keywords: 'what if, would have been, twin network, necessity, sufficiency, probability of causation, pns',
  subtitle: (model, { scope, settings }) => outcomeName(model, scope.networkId, settings),
  engines: { tpx: 'model' },
  async recompute({ model, signal, calcId }, { id, scope, settings }) {
    const caseIds = analysisCases(model);
    let data: object = {};
    for (const caseId of caseIds) {
      const question = counterfactualQuestion(model, scope.networkId, settings, caseId);
      data = withCaseData(model, data, await askCounterfactual({ model, signal, calcId, caseId }, question));
    }
    dropUnusedCausalNetworks(id, []);
    return { data, engine: 'tpx', caseIds };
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
