import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { SEED } from './calculateStep';
import { type FixedPosterior, learnFixed } from './learnFixed';
import { type Points, priorPoints } from './parameters';
import { resampled } from './particleSteps';
import { type Calculation, likelihoodsOf } from './pointLikelihoods';

import type { StepRoute } from './stepRoute';
import { stepRoute } from './stepRoute';

/** Points of the posterior: each takes a pass over the table, or one of many particles where no exact filter serves. */
const POINTS = { exact: 1000, sampled: 200 };

/** What the time table leaves of the nodes that are fixed for the run. */
export function learnedFixed(
  { model, parameters, kind }: Omit<StepRoute, 'core'>,
  calculation: Calculation,
): Promise<FixedPosterior> {
  const key = { seed: SEED };
  const likelihoodOf = likelihoodsOf(model, kind.route, key, calculation);
  const count = kind.class === 'E' ? POINTS.sampled : POINTS.exact;
  return learnFixed(parameters, likelihoodOf, key, count);
}

interface FixedDraws {
  /** Ids of the fixed nodes that are numbers and not certain. */
  nodes: string[];
  /** Joint draws of equal weight, and draws of the same nodes before the table. */
  after: Points;
  before: Points;
}

/** Draws of the numbers that are fixed for a run, with and without what the time table says of them. */
export async function fixedDraws(
  plan: DbnStepPlan,
  priorCount: number,
  calculation: Calculation,
): Promise<FixedDraws> {
  const whole = stepRoute(plan);
  const route = whole.core ?? whole;
  const { points, weights } = await learnedFixed(route, calculation);
  const order = resampled(weights, 0.5);
  const own = new Set(plan.nodes.flatMap(({ id, role }) => (role === 'static' ? [id] : [])));
  const nodes = route.parameters.uncertain.flatMap(({ node }) =>
    own.has(node.id) && !node.states ? [node.id] : [],
  );
  const after = new Map(
    nodes.map((id) => {
      const { numbers } = points.get(id)!;
      return [id, { numbers: Float64Array.from(order, (place) => numbers[place]) }];
    }),
  );
  return { nodes, after, before: priorPoints(route.parameters, priorCount, { seed: SEED }) };
}
