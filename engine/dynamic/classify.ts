import type { CalculationMode } from '../../common/document/documentTypes';
import { fitsForwardBackward, MOST_JOINT_STATES } from './discreteSteps';
import { firstCurvedNode } from './linearSteps';
import type { Parameters } from './parameters';
import type { StepModel } from './stepModel';

export interface StepClass {
  class: 'A' | "A'" | 'B' | "B'" | 'E';
  route: 'kalman' | 'kalman mixture' | 'forward-backward' | 'sequential';
  exact: 'exact' | 'exact given the parameters' | 'sampled' | typeof APPROXIMATE | typeof STEPS_APART;
  /** A sentence without its full stop. */
  method: string;
  /** Why no exact route takes the step. */
  reason?: string;
  /** Ids of nodes that are sampled, and of those that are exact once the sampled ones are known. */
  sampled?: string[];
  exactGiven?: string[];
}

/** Clients know these by their first word. */
const APPROXIMATE = 'approximate: an input by its mean and variance';
const STEPS_APART = 'approximate: an input with each step by itself';

/** Another network's law is only stood for by some of its figures. */
function isApproximate({ plan: { nodes, inputLaws = {} } }: StepModel): boolean {
  return (
    nodes.some(({ approximation }) => approximation) ||
    Object.values(inputLaws).some((laws) => laws.some((law) => 'approximate' in law))
  );
}

/** How the step is calculated: the first of the exact routes that takes it, else particles. */
export function classifyStep(
  model: StepModel,
  parameters: Parameters,
  mode: CalculationMode = 'auto',
): StepClass {
  const { changing } = model;
  const ids = changing.map(({ id }) => id);
  const learned = parameters.uncertain.map(({ node }) => node.id);
  const sampled = (reason: string): StepClass => ({
    class: 'E',
    route: 'sequential',
    exact: 'sampled',
    method: 'Particles carried from step to step, then whole runs drawn backwards through them',
    reason,
    sampled: [...ids, ...learned],
  });
  if (mode === 'sampled') return sampled('The calculation mode asks for sampling only');

  const given = { exact: 'exact given the parameters', sampled: learned, exactGiven: ids } as const;
  if (changing.every(({ states }) => states)) {
    // Of draws that another network gave there are only these few.
    const withStates = !parameters.originsOf && parameters.uncertain.every(({ node }) => node.states);
    const known = new Set([...parameters.known.keys(), ...(withStates ? [] : learned)]);
    if (!fitsForwardBackward(model, known))
      return sampled(
        `One step has more than ${MOST_JOINT_STATES} joint states, or its tables are too large for exact sums`,
      );
    const method = 'Sums over the joint states of each step, forwards and backwards';
    const approximate = isApproximate(model) && ({ exact: STEPS_APART } as const);
    return withStates
      ? { class: 'B', route: 'forward-backward', exact: 'exact', method, ...approximate }
      : {
          class: "B'",
          route: 'forward-backward',
          ...given,
          method: `${method}, at values of the fixed nodes drawn from their posterior`,
          ...approximate,
        };
  }
  const curved = firstCurvedNode(model);
  if (curved !== undefined) {
    return sampled(
      changing.some(({ states }) => states)
        ? `The step has nodes with states beside nodes on the number line`
        : `“${curved}” is not a sum of multiples of other nodes with normal noise of a known size`,
    );
  }
  const method = 'A Kalman filter and smoother';
  const approximate = isApproximate(model) && ({ exact: APPROXIMATE } as const);
  if (!learned.length) return { class: 'A', route: 'kalman', exact: 'exact', method, ...approximate };
  const listed = parameters.listed && !model.plan.particlePrior;
  return listed
    ? {
        class: 'A',
        route: 'kalman mixture',
        exact: 'exact',
        method: `${method} for each combination of the fixed nodes' states`,
        ...approximate,
      }
    : {
        class: "A'",
        route: 'kalman',
        ...given,
        method: `${method}, at values of the fixed nodes drawn from their posterior`,
        ...approximate,
      };
}
