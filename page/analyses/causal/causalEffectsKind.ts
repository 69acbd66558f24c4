/*
 * Defines the causal effects analysis for the catalogue and the shape of what it stores. The
 * settings join the shared AnalysisSettings under the same key that the definition has as its
 * kind.
 */
import { BranchForkRegular } from '@fluentui/react-icons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { outcomeName } from './counterfactualKind';
import type { Policy } from './effectPolicies';

export interface CausalEffectsSettings {
  wholeModel?: boolean;
  /** Keys of the policy variables. */
  levers?: string[];
  /** The outcome's key. */
  outcomeNode?: string;
  /**
   * Their order counts, since referenceIndex points into this list by position.
   */
  policies?: Policy[];
  /** The policy that the others are held against. */
  referenceIndex?: number;
  /** The case that is shown. */
  caseId?: string;
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    causalEffects: CausalEffectsSettings;
  }
}

export const causalEffectsKind = defineAnalysis({
  kind: 'causalEffects',
  title: 'Causal effects analysis',
  word: 'Causal effects',
  icon: BranchForkRegular,
  // The page's module is imported only when this is called, so listing the analysis does not load
  // it.
  page: async () => (await import('./CausalEffectsPage')).CausalEffectsPage,
  section: 'Causal',
  commandId: 'network.causal.effects',
  keywords: 'average causal effect, ace, policy, do, treatment effect, back door, confounding, intervention',
  subtitle: (model, { scope, settings }) => outcomeName(model, scope.networkId, settings),
  engines: { tpx: 'model' },
});
