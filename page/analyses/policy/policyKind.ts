import { TargetArrowRegular } from '@fluentui/react-icons';
import type { PolicyObjective } from '../../../common/routes/causalRouteTypes';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { outcomeName } from '../causal/counterfactualKind';

/** A node that policies may set. The other members are as typed, for a node without states. */
export interface PolicyVariable {
  /** Its key. */
  node: string;
  min?: string;
  max?: string;
  steps?: string;
}

export interface PolicySearchSettings {
  wholeModel?: boolean;
  /** Keys of the nodes whose figure is to be best. */
  outcomeNode?: string;
  utilityNode?: string;
  levers?: PolicyVariable[];
  objective?: PolicyObjective['kind'];
  statistic?: PolicyObjective['statistic'];
  /** A percentile in per cent, as typed; older files have it as a share in `q`. */
  pct?: string;
  q?: number;
  /** The threshold as typed. */
  t?: string;
  /** The case that is shown. */
  caseId?: string;
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    policySearch: PolicySearchSettings;
  }
}

export const policyKind = defineAnalysis({
  kind: 'policySearch',
  title: 'Policy search',
  word: 'Policy search',
  icon: TargetArrowRegular,
  page: async () => (await import('./PolicySearchPage')).PolicySearchPage,
  section: 'Causal',
  commandId: 'network.causal.policy',
  keywords: 'best policy, optimise, optimize, decision, utility, intervention, do, design of experiments',
  subtitle: (model, { scope, settings }) =>
    outcomeName(model, scope.networkId, {
      outcomeNode: settings.statistic === 'utility' ? settings.utilityNode : settings.outcomeNode,
    }),
  engines: { tpx: 'model' },
});
