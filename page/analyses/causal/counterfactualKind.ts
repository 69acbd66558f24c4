import { BranchCompareRegular } from '@fluentui/react-icons';
import type { Model } from '../../../common/document/documentTypes';
import { nodeRefName } from '../blocks/nodeRefs';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import type { StoredIntervention } from './causalRequests';
import { causalNodeEntries } from './causalScope';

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
});

/** What a causal analysis is about, on its card. */
export function outcomeName(
  model: Model,
  networkId: string,
  { outcomeNode }: { outcomeNode?: string },
): string | undefined {
  return outcomeNode && nodeRefName(model, causalNodeEntries(model, networkId).refOf(outcomeNode));
}
