/*
 * Runs a causal analysis one case at a time, with the calculation chosen by the analysis's kind.
 * Results travel through the model store, from which the finished analysis is read at the end.
 */
import type { Analysis } from '../../../../common/document/analysisTypes';
import { useModelStore } from '../../../model/store/modelStore';
import { calculatePolicy } from '../../policy/policyRun';
import { analysisCases } from '../causalCases';
import { calculateEffects } from '../causalEffectsRun';
import { calculateCounterfactual } from '../counterfactualRun';
import type { CaseRun } from '../useCaseRuns';

/**
 * The calculations take differently typed analyses, so the parameter is `never` and the caller
 * casts.
 */
const CALCULATIONS: Record<string, (run: CaseRun, analysis: never) => Promise<void>> = {
  counterfactual: calculateCounterfactual,
  causalEffects: calculateEffects,
  policySearch: calculatePolicy,
};

/** Only its page runs it. */
export const isCausalAnalysis = ({ kind }: Analysis) => kind in CALCULATIONS;

/** Answers an analysis of the open model in all its cases, as its page does. */
export async function answerCausal({ id, kind }: Analysis): Promise<Analysis> {
  const analysis = () => useModelStore.getState().model.analyses!.find((each) => each.id === id)!;
  const { signal } = new AbortController();
  for (const caseId of analysisCases(useModelStore.getState().model)) {
    // Read anew for each case, so that a case starts from what the earlier ones stored.
    const { model } = useModelStore.getState();
    await CALCULATIONS[kind]({ caseId, model, signal, calcId: id }, analysis() as never);
  }
  return analysis();
}
