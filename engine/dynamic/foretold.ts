/*
 * Places each reading of the time table within its forecast from the steps before it, as the
 * probability of a lower value and of one no higher. The plan is turned into a route, whose kind
 * picks one of three ways: normal forecasts from the linear filter, state probabilities from the
 * discrete solver, or weighted particles. Each way fills shares by node and step, summed over the
 * points that stand for the fixed nodes, and the readings are then gathered from them.
 */
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { valuesOf } from '../particles/sampling';
import { SEED } from './calculateStep';
import { discreteSolver } from './discreteSteps';
import { learnedFixed } from './fixedDraws';
import { weightyPoints } from './learnFixed';
import { linearSteps } from './linearSteps';
import { filterParticles } from './particleSteps';
import { blocksOf, type Calculation, POINT_PARTICLES } from './pointLikelihoods';
import type { StepModel } from './stepModel';
import { type StepRoute, stepRoute } from './stepRoute';

/** Where a reading lies in the law that the steps before it foretold. */
export interface Foretold {
  node: string;
  /** From 0. */
  step: number;
  /**
   * The label of the state, or the number itself.
   */
  value: number | string;
  /** How likely a lower one was, and one no higher. */
  below: number;
  /**
   * Equal to below for a normal forecast, where a single value has no chance of its own.
   */
  upTo: number;
}

/** Particles where nothing is learned for the whole run. */
const PARTICLES = 8000;

/** Every reading of the time table against its forecast from the steps before, the fixed nodes as the table leaves them. */
export async function foretoldReadings(
  plan: DbnStepPlan,
  calculation: Calculation,
): Promise<{ readings: Foretold[]; draws: number }> {
  // Only steps with readings count here, so no horizon and no forecast nodes are asked for.
  const whole = stepRoute({ ...plan, horizon: 0, forecastNodes: [] });
  const route = whole.core ?? whole;
  const { changing, steps } = route.model;
  const by = route.kind.class === 'E' ? sampled : route.kind.route === 'forward-backward' ? discrete : linear;
  const { shares, draws } = await by(route, calculation);
  const readings = changing.flatMap(({ id, observed, states }, node) =>
    Array.from({ length: steps }, (_, step): Foretold[] => {
      const share = shares[node][step];
      if (Number.isNaN(observed[step]) || !share) return [];
      const value = states ? states.labels[observed[step]] : observed[step];
      return [{ node: id, step, value, below: share[0], upTo: share[1] }];
    }).flat(),
  );
  return { readings, draws };
}

/** By changing node, then step: nothing where a reading follows from others without noise of its own. */
interface Places {
  shares: ([below: number, upTo: number] | undefined)[][];
  draws: number;
}

type Route = Omit<StepRoute, 'core'>;

function emptyShares({ changing }: StepModel): Places['shares'] {
  return changing.map(() => []);
}

async function linear(route: Route, calculation: Calculation): Promise<Places> {
  const { model } = route;
  const posterior = await learnedFixed(route, calculation);
  const filter = linearSteps(model, posterior.points, posterior.weights.length);
  const shares = emptyShares(model);
  const points = weightyPoints(posterior);
  // No paths are drawn, so constants can take the place of a random source.
  const source = { uniform: () => 0.5, normal: () => 0 };
  for (const { point, weight } of points) {
    const { nodes } = filter.solve(point, 0, source, calculation.run.stop);
    model.changing.forEach(({ observed }, node) => {
      const { mean, variance } = nodes[node].predicted;
      observed.forEach((value, step) => {
        // Rounding alone can leave a tiny variance. For a value and mean of 10 it must exceed
        // 2e-12; the negated test also skips a variance that is NaN.
        const least = 1e-14 * (value ** 2 + mean[step] ** 2);
        if (Number.isNaN(value) || !(variance[step] > least)) return;
        const share = standardNormalCdf((value - mean[step]) / Math.sqrt(variance[step]));
        // Adds this point's share to those before it; a continuous law gives both ends the same
        // sum.
        const sum = (shares[node][step]?.[0] ?? 0) + weight * share;
        shares[node][step] = [sum, sum];
      });
    });
  }
  return { shares, draws: points.length };
}

async function discrete(route: Route, calculation: Calculation): Promise<Places> {
  const { model, parameters, kind } = route;
  const { run } = calculation;
  const shares = emptyShares(model);
  const add = (numbers: ReadonlyMap<string, number>, weight: number) => {
    const ids = new Set(numbers.keys());
    const foretold = discreteSolver(model, ids).foretold(numbers, run);
    model.changing.forEach(({ observed }, node) => {
      observed.forEach((state, step) => {
        const law = foretold[node][step];
        // A state that is all but certain beforehand has no noise of its own, so its reading is
        // left without a share.
        if (Number.isNaN(state) || !law || law.some((share) => share > 1 - 1e-12)) return;
        // With law 0.2, 0.5, 0.3 and a reading in state 1, below is 0.2 and the upper end 0.2 +
        // 0.5 = 0.7.
        const below = law.subarray(0, state).reduce((sum, share) => sum + share, 0);
        const [lower, upper] = shares[node][step] ?? [0, 0];
        shares[node][step] = [lower + weight * below, upper + weight * (below + law[state])];
      });
    });
  };
  // The solver deals with fixed nodes that are not known itself, so one call with full weight
  // does.
  if (kind.class === 'B') {
    add(parameters.known, 1);
    return { shares, draws: 1 };
  }
  const posterior = await learnedFixed(route, calculation);
  const points = weightyPoints(posterior);
  for (const { point, weight } of points) {
    const values = [...posterior.points].map(
      ([id, columns]) => [id, valuesOf(columns)[point]] as [string, number],
    );
    add(new Map(values), weight);
  }
  return { shares, draws: points.length };
}

/** Particles of each value of what is fixed go their own way, so that none of these counts more than the table says. */
async function sampled(route: Route, calculation: Calculation): Promise<Places> {
  const { model, parameters } = route;
  const learned = parameters.uncertain.length > 0;
  // With nothing uncertain there is one block with weight 1, which holds all the particles.
  const { points, weights } = learned
    ? await learnedFixed(route, calculation)
    : { points: parameters.at([], 1), weights: Float64Array.of(1) };
  const blocks = weights.length;
  const size = learned ? POINT_PARTICLES : PARTICLES;
  const all = learned ? blocksOf(points, blocks) : parameters.at([], size);
  const shares = emptyShares(model);
  filterParticles(model, all, blocks * size, { seed: SEED }, calculation.run, {
    blocks,
    evidenceOnly: true,
    foretell(node, step, values, own) {
      const found = model.changing[node].observed[step];
      let [below, at] = [0, 0];
      let same = true;
      for (let i = 0; i < values.length; i++) {
        // Particles lie block after block: with size 4, particle 6 belongs to block 1. Its own
        // weight is scaled by that of the block's point.
        const weight = own[i] * weights[Math.floor(i / size)];
        if (values[i] < found) below += weight;
        else if (values[i] === found) at += weight;
        // If all values agree, the forecast has no spread to place a reading in, and the share
        // stays empty.
        same &&= values[i] === values[0];
      }
      if (!same) shares[node][step] = [below, below + at];
    },
  });
  return { shares, draws: blocks };
}
