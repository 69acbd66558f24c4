import type { FactEvidence, FactMap } from '../../common/routes/comparisonRouteTypes';
import { factComparison, factPlan } from '../analyses/facts';

/** What to calculate so that networks can be compared by the facts that they explain. */
export function plan(map: FactMap) {
  return { plan: factPlan(map) };
}

/** Which of the networks explains the facts best, from what those calculations found. */
export function evidence(found: FactEvidence) {
  return { compare: factComparison(found) };
}
