/*
 * Answers hypothesis questions about the fixed nodes of a dynamic network. Draws from after and
 * before learning become beliefs and priors, node by node, and `parameterReport` does the
 * comparing. There is one parameter set, so it is both the chosen set and the whole list.
 */
import type { HypothesisConfig } from '../../../common/routes/analysisRouteTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import type { HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import { fixedDraws } from '../../dynamic/fixedDraws';
import type { Calculation } from '../../dynamic/pointLikelihoods';
import { differentDraws } from '../../learning/effectiveSample';
import { beliefFrom, EVEN_DRAWS, type Parameter } from './parameter';
import { parameterReport } from './parameterReport';

const SET = { id: 'static', label: 'Fixed nodes' };

/** Questions about what a dynamic network learns for the whole run; nodes go by their ids. */
export async function dynamicHypothesisReport(
  step: DbnStepPlan,
  { credibleLevel = 0.95, thresholds, equivalence }: HypothesisConfig,
  calculation: Calculation,
): Promise<HypothesisReport> {
  const { nodes, after, before } = await fixedDraws(step, EVEN_DRAWS, calculation);
  // Returned as a report, not thrown; it also guarantees that `parameters[0]` exists below.
  if (!nodes.length)
    return { error: 'This network learns no number for the whole run: all its fixed nodes are known.' };
  const parameters = nodes.map((node): Parameter => {
    // The figures rest on these draws, so nothing is marked exact, and precision follows
    // `differentDraws` instead of the plain count.
    const draws = after.get(node)!.numbers;
    return {
      ...beliefFrom(draws),
      node,
      label: node,
      exact: false,
      effective: differentDraws(draws),
      prior: beliefFrom(before.get(node)!.numbers),
    };
  });
  return {
    ...parameterReport(parameters, { credibleLevel, thresholds, equivalence }),
    particles: parameters[0].draws.length,
    priorDraws: EVEN_DRAWS,
    set: SET,
    parameterSets: [SET],
  };
}
