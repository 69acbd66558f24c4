import type { SummaryStatistics } from '../../common/document/resultTypes';
import { keptFor } from '../../common/lists/keptFor';
import type { Distribution } from '../../common/results/distribution';
import type { JointDraws } from '../document/groupAnswer';
import type { ModelNode } from '../document/networkModel';
import { statesDistribution } from './distribution';
import { drawsQuantile, moments, negatedDraws, runsOf, type SortedDraws, sortDraws } from './sortedDraws';
import { percentileFigures } from './statistics';
import { type TailOptions, tailErrors } from './tailErrors';

/** χ² with one degree of freedom reaches this in 95 of 100 cases: the bound for a state that no draw reached. */
const UNREACHED = 3.841458820694124;

/** Replicates that carry any weight, as pieces of the columns. */
export function replicatesOf({ count, replicates, weights }: JointDraws): [from: number, to: number][] {
  const size = Math.floor(count / replicates);
  const pieces = Array.from({ length: replicates }, (_, r): [number, number] => [r * size, (r + 1) * size]);
  return weights
    ? pieces.filter(([from, to]) => weights.subarray(from, to).some((weight) => weight > 0))
    : pieces;
}

/**
 * The standard error of a figure from its values in independent runs, which may weigh differently; NaN from fewer than
 * two. It is how far the figure moves when one of them is left out (the jackknife): far where it rests on that one alone.
 */
export function standardError(values: readonly number[], weights?: readonly number[]): number {
  // Reckoned from one of them, so that equal values leave no rounding error.
  const first = values.find((value) => !Number.isNaN(value)) ?? 0;
  const meanWithout = (left?: number) => {
    let [total, sum] = [0, 0];
    for (let i = 0; i < values.length; i++) {
      if (i === left || Number.isNaN(values[i])) continue;
      const weight = weights ? weights[i] : 1;
      total += weight;
      sum += weight * (values[i] - first);
    }
    return sum / total;
  };
  const mean = meanWithout();
  let [count, squares] = [0, 0];
  for (let i = 0; i < values.length; i++) {
    if (Number.isNaN(values[i])) continue;
    count++;
    squares += (meanWithout(i) - mean) ** 2;
  }
  return count < 2 ? Number.NaN : Math.sqrt((squares * (count - 1)) / count);
}

/** Figures that others read are also taken with each of so many parts of the runs left out. */
export const PARTS = 4;

/** The standard error of a figure, from what it is with each part left out. */
export function errorWithoutParts(whole: number, without: readonly number[]): number {
  const squares = without.reduce((sum, figure) => sum + (figure - whole) ** 2, 0);
  return Math.sqrt((squares * (PARTS - 1)) / PARTS);
}

/**
 * How far a figure of which nothing but its error is known may move when a part is left out. `which` tells figures apart
 * whose errors have nothing in common.
 */
export function movedBy(error: number, part: number, which: number): number {
  const way = [part & 1, part & 2, part === 1 || part === 2][which % (PARTS - 1)] ? -1 : 1;
  return (way * error) / Math.sqrt(PARTS - 1);
}

/** The same for the probabilities of states, which stay 1 together. */
export function movedShares(
  shares: ArrayLike<number>,
  errors: readonly number[],
  part: number,
  which: number,
): Float64Array {
  const own = errors.map((error, state) =>
    error > 0 ? movedBy(error / Math.sqrt(Math.max(1 - shares[state], error)), part, which + state) : 0,
  );
  const all = own.reduce((sum, by) => sum + by, 0);
  const moved = Float64Array.from(shares, (share, state) => Math.max(0, share + own[state] - share * all));
  const total = moved.reduce((sum, share) => sum + share, 0);
  return moved.map((share) => share / total);
}

/** A column of draws, or their weights, with one part of the runs left out. */
export function withoutPart(
  { count, replicates }: Pick<JointDraws, 'count' | 'replicates'>,
  column: Float64Array,
  part: number,
): Float64Array {
  const size = Math.floor(count / replicates);
  const [from, to] = [part, part + 1].map((each) => size * Math.floor((each * replicates) / PARTS));
  const rest = new Float64Array(column.length - (to - from));
  rest.set(column.subarray(0, from));
  rest.set(column.subarray(to), from);
  return rest;
}

/** A node's draws in ascending order, all together and run by run. */
export function sortedRuns(
  draws: JointDraws,
  column: Float64Array,
): { all: SortedDraws; runs: SortedDraws[] } {
  const all = sortDraws(column, draws.weights);
  return { all, runs: runsOf(all, draws.replicates, Math.floor(draws.count / draws.replicates)) };
}

/** Student's t for 90 % intervals, by the number of replicates. */
const FACTORS = [Number.NaN, Number.NaN, 6.314, 2.92, 2.353, 2.132, 2.015, 1.943, 1.895, 1.86, 1.833];

/** Standard errors from so many replicates make a half-width of 90 % when multiplied by it. */
export function intervalFactor(replicates: number): number {
  return FACTORS[replicates] ?? 1.645;
}

/** What one of several independent runs tells of a numeric node. */
interface RunLaw extends Pick<Distribution, 'mean' | 'quantile'> {
  /** What its draws weigh together. */
  weight: number;
}

function drawnRunLaw(run: SortedDraws, whole: boolean): RunLaw {
  const [mean] = moments(run);
  return { mean, weight: run.weight ?? 1, quantile: (share) => drawsQuantile(run, share, whole) };
}

/** Errors of the mean and the percentiles of a sampled node, from those of its runs. `far`: those that the runs don't tell. */
export function samplingErrors(
  runs: readonly RunLaw[],
  far?: (share: number) => number | undefined,
): SummaryStatistics {
  const weights = runs.map(({ weight }) => weight);
  const errorOf = (figure: (run: RunLaw) => number) => standardError(runs.map(figure), weights);
  const error = errorOf(({ mean }) => mean);
  return {
    ...(Number.isFinite(error) && { particleSamplingError: error }),
    // Without any value there is no figure that could be unsure.
    ...(runs.length === 1 && UNKNOWN_ERROR),
    percentileSamplingErrors: percentileFigures(
      (share) => far?.(share) ?? errorOf(({ quantile }) => quantile(share)),
    ),
  };
}

export const UPPER_TAIL = 0.9;
/** There each run must have so many draws beyond a percentile to tell its error. Those of whole numbers agree by chance. */
const ENOUGH_BEYOND = 10;

/** The same of a number that was drawn. */
export function drawnErrors(
  draws: JointDraws,
  { all, runs }: ReturnType<typeof sortedRuns>,
  law: Distribution,
  options: TailOptions,
): SummaryStatistics {
  const { whole, distinct = Infinity } = options;
  const tail = tailErrors(all, law, options);
  const perRun = Math.min(effectiveSize(draws), distinct) / draws.replicates;
  const isFar = (share: number) =>
    share >= UPPER_TAIL && share < 1 && (whole || (1 - share) * perRun < ENOUGH_BEYOND);
  const errors = samplingErrors(
    runs.map((run) => drawnRunLaw(run, whole)),
    (share) => (isFar(share) ? tail.quantile(share) / intervalFactor(draws.replicates) : undefined),
  );
  const { particleSamplingError: error } = errors;
  if (!error) return errors;
  // All runs spread their draws evenly and may miss the same end of a long tail: they then differ too little.
  const [low, middle, high] = [0.001, 0.5, 0.999].map((share) => law.quantile(share));
  const { ofMean } = middle - low > 2 * (high - middle) ? tailErrors(negatedDraws(all), law, options) : tail;
  const both = Math.hypot(error, ofMean / intervalFactor(draws.replicates));
  // What lies apart from the other draws only looks like a long tail, so the runs tell how far this may go.
  return { ...errors, particleSamplingError: Math.min(2 * error, both) };
}

/** A single run tells nothing of how far others would come out: perhaps as far as the figure is large. */
const UNKNOWN_ERROR: SummaryStatistics = { particleRelativeError: 1 };

/** The probability of each state among draws of state positions. */
export function drawnShares(column: Float64Array, states: number, weights?: Float64Array): Float64Array {
  const shares = new Float64Array(states);
  let sum = 0;
  for (let i = 0; i < column.length; i++) {
    const weight = weights ? weights[i] : 1;
    if (!(column[i] >= 0) || !(weight > 0)) continue;
    shares[column[i]] += weight;
    sum += weight;
  }
  for (let state = 0; state < states; state++) shares[state] /= sum;
  return shares;
}

/** The share of draws in which the node is in no state, as when its expression gives a number that is none of them. */
export function statelessShare(column: Float64Array, weights?: Float64Array): number {
  let missing = 0;
  let sum = 0;
  for (let i = 0; i < column.length; i++) {
    const weight = weights ? weights[i] : 1;
    if (!(weight > 0)) continue;
    sum += weight;
    if (!(column[i] >= 0)) missing += weight;
  }
  return missing / sum;
}

/** What one of several independent runs tells of a node with states. */
interface RunShares {
  shares: Float64Array;
  /** What its draws weigh together. */
  weight: number;
}

function runShares(draws: JointDraws, column: Float64Array, states: number): RunShares[] {
  return replicatesOf(draws).map(([from, to]) => {
    const weights = draws.weights?.subarray(from, to);
    return {
      shares: drawnShares(column.subarray(from, to), states, weights),
      weight: weights?.reduce((a, b) => a + b, 0) ?? 1,
    };
  });
}

/** The same of a node whose states are ranges of numbers, as of any numeric node. */
export function stateRunLaws({ type, states }: ModelNode, runs: readonly RunShares[]): RunLaw[] {
  const whole = type === 'IntegerInterval';
  return runs.map(({ shares, weight }) => ({ ...statesDistribution(states!, shares, whole), weight }));
}

export function runLaws(node: ModelNode, draws: JointDraws, column: Float64Array): RunLaw[] {
  return node.states
    ? stateRunLaws(node, runShares(draws, column, node.states.labels.length))
    : sortedRuns(draws, column).runs.map((run) => drawnRunLaw(run, node.type === 'IntegerInterval'));
}

/** Errors of the states' probabilities; `possible` tells the states that the model doesn't rule out. */
export function stateErrors(
  draws: JointDraws,
  column: Float64Array,
  shares: Float64Array,
  labels: string[],
  possible: (state: number) => boolean,
): SummaryStatistics {
  const runs = runShares(draws, column, shares.length);
  const weights = runs.map(({ weight }) => weight);
  const unreached = shares.findIndex((share, state) => share === 0 && possible(state));
  const least = leastShareErrors(draws, column, shares);
  return {
    ...relativeStateErrors(shares, (state) => runs.map((run) => run.shares[state]), weights, least),
    ...(unreached >= 0 && {
      unresolvedState: {
        state: labels[unreached],
        particles: draws.count,
        bound: unreachedBound(draws.count),
      },
    }),
  };
}

/**
 * The least error of a probability that is counted. Each run spreads its draws evenly, so all may round alike, and their
 * differences don't show it: by up to half a draw of one of them.
 */
export function leastCounted({ count, replicates }: Pick<JointDraws, 'count' | 'replicates'>): number {
  return replicates / count / Math.sqrt(12);
}

/** The same for states, of which rare ones may have been drawn more often and weigh the less. */
function leastShareErrors(draws: JointDraws, column: Float64Array, shares: Float64Array): number[] {
  const drawn = new Float64Array(shares.length);
  for (const state of column) if (state >= 0) drawn[state]++;
  return Array.from(shares, (share, state) => {
    const [own, others] = [share / drawn[state], (1 - share) / (draws.count - drawn[state])];
    return draws.count * (Math.min(own, others) || 0) * leastCounted(draws);
  });
}

/** From the probabilities that each state has in independent runs. */
export function relativeStateErrors(
  shares: Float64Array,
  runsOf: (state: number) => number[],
  weights?: readonly number[],
  least?: readonly number[],
): SummaryStatistics {
  if (runsOf(0).length < 2) return UNKNOWN_ERROR;
  const errors = Array.from(shares, (_, state) =>
    Math.max(standardError(runsOf(state), weights) || 0, least?.[state] ?? 0),
  );
  return toldStateErrors(shares, errors);
}

export function toldStateErrors(shares: ArrayLike<number>, errors: number[]): SummaryStatistics {
  const relative = errors.map((error, state) => {
    if (!(shares[state] > 0 && shares[state] < 1)) return 0;
    // Where it may as well be far greater, next to nothing is no measure.
    const share = Math.max(shares[state], Math.min(error, 0.5));
    return error / Math.max(share, Math.sqrt(share * (1 - share)));
  });
  return { stateSamplingErrors: errors, particleRelativeError: Math.max(...relative) };
}

/** The probability that something may still have which none of the draws shows. */
export function unreachedBound(draws: number): number {
  return UNREACHED / (draws + UNREACHED);
}

/** How many draws of equal weight would tell as much: Kish's effective sample size. */
export function effectiveSize({ count, weights }: Pick<JointDraws, 'count' | 'weights'>): number {
  return weights ? weightedSize(weights) : count;
}

const weightedSize = keptFor((weights: Float64Array) => {
  let sum = 0;
  let squares = 0;
  for (const weight of weights) {
    sum += weight;
    squares += weight * weight;
  }
  return squares > 0 ? (sum * sum) / squares : 0;
});
