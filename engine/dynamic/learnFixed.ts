import type { DbnNodeSeries, DbnParameter } from '../../common/document/resultTypes';
import type { RandomKey } from '../numeric/random';
import { valuesOf } from '../particles/sampling';
import { Refusal } from '../work/refusal';
import { varianceFromOrigins } from './givenDraws';
import type { Parameters, Points } from './parameters';
import { type Calculation, type LearnedPoints, type LikelihoodOf, pointsAt } from './pointLikelihoods';
import { posteriorPoints } from './posteriorPoints';
import { fixedStateSeries, parameterOf, stateShares } from './series';
import type { StepModel } from './stepModel';

/** What the time table says of the nodes that are fixed for the run. */
export interface FixedPosterior {
  points: Points;
  /** Sums to 1. */
  weights: Float64Array;
  logEvidence: number;
  /** All points that are possible are there, with their own probabilities. */
  complete: boolean;
}

/** So many points stand for the posterior of what cannot be listed. */
export const POSTERIOR_POINTS = 400;
/** Points that weigh less than this are not worth a calculation. */
const LEAST_WEIGHT = 1e-9;

export const IMPOSSIBLE = 'The time table is inconsistent with the network: it has probability 0.';

/** `likelihoodOf`: the logarithm of the time table's probability at each of so many points. */
export async function learnFixed(
  parameters: Parameters,
  likelihoodOf: LikelihoodOf,
  key: RandomKey,
  wanted = POSTERIOR_POINTS,
  { learned, isMoved }: Pick<Calculation, 'learned' | 'isMoved'> = {},
): Promise<FixedPosterior> {
  const { uncertain, listed, dimensions, at } = parameters;
  if (!uncertain.length) {
    const points = at([], 1);
    const [logEvidence] = await likelihoodOf(points, 1);
    return { points, weights: Float64Array.of(1), logEvidence, complete: true };
  }
  if (listed) {
    const logs = await likelihoodOf(listed.points, listed.weights.length);
    const largest = logs.reduce(
      (most, log, i) => (listed.weights[i] > 0 ? Math.max(most, log) : most),
      -Infinity,
    );
    if (largest === -Infinity) throw new Refusal(IMPOSSIBLE);
    const weights = listed.weights.map((weight, i) =>
      weight > 0 ? weight * Math.exp(logs[i] - largest) : 0,
    );
    const sum = weights.reduce((total, weight) => total + weight, 0);
    return {
      points: listed.points,
      weights: weights.map((weight) => weight / sum),
      logEvidence: largest + Math.log(sum),
      complete: true,
    };
  }
  const known = isMoved && learned?.get(key.seed);
  if (known) return movedPosterior(parameters, likelihoodOf, known);
  const found = await posteriorPoints(
    dimensions,
    wanted,
    (normal) => likelihoodOf(at(normal, wanted), wanted),
    key,
  );
  learned?.set(key.seed, { normal: found.normal.map((column) => column.filter(isOneOf(MOVED_POINTS))) });
  return {
    points: at(found.normal, wanted),
    weights: new Float64Array(wanted).fill(1 / wanted),
    logEvidence: found.logEvidence,
    complete: false,
  };
}

/** So many points tell how far figures move. */
const MOVED_POINTS = 24;

/** Evenly spaced places of a list, about so many. */
function isOneOf(wanted: number) {
  return (_: unknown, i: number, { length }: ArrayLike<unknown>) => i % Math.ceil(length / wanted) === 0;
}

/** The points of the run before, weighed by how much more or less likely a small change makes the time table at each. */
async function movedPosterior(
  { at }: Parameters,
  likelihoodOf: LikelihoodOf,
  known: LearnedPoints,
): Promise<FixedPosterior> {
  const count = known.normal[0].length;
  const points = at(known.normal, count);
  const logs = await likelihoodOf(points, count);
  const before = (known.logs ??= logs);
  const changes = logs.map((log, i) => (before[i] > -Infinity ? log - before[i] : -Infinity));
  const largest = changes.reduce((most, change) => Math.max(most, change), -Infinity);
  if (largest === -Infinity) throw new Refusal(IMPOSSIBLE);
  const weights = changes.map((change) => Math.exp(change - largest));
  const sum = weights.reduce((total, weight) => total + weight, 0);
  return {
    points,
    weights: weights.map((weight) => weight / sum),
    logEvidence: largest + Math.log(sum / count),
    complete: false,
  };
}

/** The points worth a calculation of their own, with their share of all. */
export function weightyPoints({ weights }: FixedPosterior): { point: number; weight: number }[] {
  const kept = Array.from(weights, (weight, point) => ({ point, weight })).filter(
    ({ weight }) => weight > LEAST_WEIGHT,
  );
  const sum = kept.reduce((total, { weight }) => total + weight, 0);
  return kept.map(({ point, weight }) => ({ point, weight: weight / sum }));
}

/**
 * The standard error of a figure that is known at each of the points, which stand for more than themselves; undefined
 * where they are all that is possible.
 */
export function pointErrors(
  { points, complete }: FixedPosterior,
  { originsOf }: Parameters,
  used: readonly { point: number; weight: number }[],
): ((values: readonly number[]) => number) | undefined {
  if (complete && !originsOf) return undefined;
  const weights = used.map(({ weight }) => weight);
  const each = Int32Array.from(used, ({ point }) => point);
  const origins = [
    ...(originsOf ? [originsOf(pointsAt(points, each))] : []),
    ...(complete ? [] : [{ of: each.map((_, place) => place), copies: new Int32Array(used.length).fill(1) }]),
  ];
  return (values) =>
    Math.sqrt(origins.reduce((sum, one) => sum + varianceFromOrigins(values, one, weights), 0));
}

/** The standard error of the share that a state has among points, whose states are given; see `pointErrors`. */
export type ShareError = (states: ArrayLike<number>, state: number) => number;

/** What is told of the nodes fixed for the run: `nodes` those with states, `parameters` the others. */
export function fixedAnswers(
  { plan, slices: [{ fixed }], steps }: StepModel,
  { known }: Parameters,
  points: Points,
  weights: Float64Array | undefined,
  exact: boolean,
  errorOfShare?: ShareError,
): { nodes: Record<string, DbnNodeSeries>; parameters: Record<string, DbnParameter> } {
  const nodes: Record<string, DbnNodeSeries> = {};
  const parameters: Record<string, DbnParameter> = {};
  const own = new Set(plan.nodes.map(({ id }) => id));
  for (const { node } of fixed) {
    if (!own.has(node.id)) continue;
    const value = known.get(node.id);
    const certain = value !== undefined;
    if (node.states) {
      const count = node.states.labels.length;
      const shares = certain
        ? stateShares([value], count)
        : stateShares(valuesOf(points.get(node.id)!), count, weights);
      const own = !certain && errorOfShare && valuesOf(points.get(node.id)!);
      const errors = own ? node.states.labels.map((_, state) => errorOfShare(own, state)) : undefined;
      nodes[node.id] = {
        ...fixedStateSeries(node.states.labels, shares, steps, errors),
        exact: exact || certain,
      };
    } else if (certain) {
      parameters[node.id] = { mean: value, sd: 0, bands: Array<number>(5).fill(value), exact: true };
    } else {
      const law = plan.nodes.find(({ id }) => id === node.id)!.expression;
      parameters[node.id] = {
        ...parameterOf(valuesOf(points.get(node.id)!), weights),
        ...(exact ? { exact } : errorOf(valuesOf(points.get(node.id)!))),
        ...(law && { prior: law }),
      };
    }
  }
  return { nodes, parameters };
}

/** The error of a mean of draws that weigh alike. */
function errorOf(values: Float64Array): Pick<DbnParameter, 'particleSamplingError'> {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  const variance = values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length;
  return { particleSamplingError: Math.sqrt(variance / new Set(values).size) };
}
