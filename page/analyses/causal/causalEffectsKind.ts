import { BranchForkRegular } from '@fluentui/react-icons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { analysisCases } from './causalCases';
import { effectsQuestion } from './causalEffectsQuery';
import { type CausalEffectsData, runEffects, withEffects } from './causalEffectsRun';
import { outcomeName } from './counterfactualKind';
import type { Policy } from './effectPolicies';

export interface CausalEffectsSettings {
  wholeModel?: boolean;
  /** Keys of the policy variables. */
  levers?: string[];
  /** The outcome's key. */
  outcomeNode?: string;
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
  page: async () => (await import('./CausalEffectsPage')).CausalEffectsPage,
  section: 'Causal',
  commandId: 'network.causal.effects',
  keywords: 'average causal effect, ace, policy, do, treatment effect, back door, confounding, intervention',
  subtitle: (model, { scope, settings }) => outcomeName(model, scope.networkId, settings),
  engines: { tpx: 'model' },
  async recompute({ model, signal, calcId }, analysis) {
    const { scope, settings } = analysis;
    const caseIds = analysisCases(model);
    let data: CausalEffectsData = {};
    for (const caseId of caseIds) {
      const question = effectsQuestion(model, scope.networkId, settings);
      if (question.incomplete) throw new Error(question.incomplete);
      data = withEffects(
        data,
        question,
        caseId,
        await runEffects({ model, signal, calcId, caseId }, question, analysis),
      );
    }
    const generated = Object.values(data.generated?.networkIds ?? {});
    return { data, engine: 'tpx', caseIds, generated };
  },
});
