import type { SummaryStatistics } from '../../common/document/resultTypes';
import type { JointDraws } from '../document/groupAnswer';
import { drawsQuantile, mergedRuns, runsOf, type SortedDraws, sortDraws } from './sortedDraws';
import { percentileFigures } from './statistics';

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

/** The standard error of a figure from its values in independent runs; NaN from fewer than two. */
export function standardError(values: readonly number[]): number {
  const known = values.filter((value) => !Number.isNaN(value));
  if (known.length < 2) return Number.NaN;
  const mean = known.reduce((sum, value) => sum + value, 0) / known.length;
  const squares = known.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  return Math.sqrt(squares / (known.length - 1) / known.length);
}

/** A node's draws in ascending order, all together and run by run. */
export function sortedRuns(
  draws: JointDraws,
  column: Float64Array,
): { all: SortedDraws; runs: SortedDraws[] } {
  const size = Math.floor(draws.count / draws.replicates);
  if (draws.weights) {
    const all = sortDraws(column, draws.weights);
    return { all, runs: runsOf(all as Required<SortedDraws>, size) };
  }
  const runs = replicatesOf(draws).map(([from, to]) => sortDraws(column.subarray(from, to)));
  return { all: size * runs.length === column.length ? mergedRuns(runs) : sortDraws(column), runs };
}

/** Errors of the mean and the percentiles of a sampled node, from those of its runs. */
export function samplingErrors(runs: SortedDraws[], whole: boolean): SummaryStatistics {
  const means = runs.map(({ values, upTo }) => {
    let sum = 0;
    let weight = 0;
    for (let i = 0; i < values.length; i++) {
      if (!Number.isFinite(values[i])) continue;
      const share = upTo ? upTo[i] - (i ? upTo[i - 1] : 0) : 1;
      sum += share * values[i];
      weight += share;
    }
    return sum / weight;
  });
  const error = standardError(means);
  return {
    ...(Number.isFinite(error) && { particleSamplingError: error }),
    percentileSamplingErrors: percentileFigures((share) =>
      standardError(runs.map((run) => drawsQuantile(run, share, whole))),
    ),
  };
}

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

/** Errors of the states' probabilities; `possible` tells the states that the model doesn't rule out. */
export function stateErrors(
  draws: JointDraws,
  column: Float64Array,
  shares: Float64Array,
  labels: string[],
  possible: (state: number) => boolean,
): SummaryStatistics {
  const runs = replicatesOf(draws).map(([from, to]) =>
    drawnShares(column.subarray(from, to), shares.length, draws.weights?.subarray(from, to)),
  );
  const unreached = shares.findIndex((share, state) => share === 0 && possible(state));
  return {
    ...relativeStateErrors(shares, (state) => runs.map((run) => run[state])),
    ...(unreached >= 0 && {
      unresolvedState: {
        state: labels[unreached],
        particles: draws.count,
        bound: unreachedBound(draws.count),
      },
    }),
  };
}

/** From the probabilities that each state has in independent runs. */
export function relativeStateErrors(
  shares: Float64Array,
  runsOf: (state: number) => number[],
): SummaryStatistics {
  const errors = Array.from(shares, (_, state) => standardError(runsOf(state)) || 0);
  const relative = errors.map((error, state) => {
    const share = shares[state];
    return share > 0 && share < 1 ? error / Math.max(share, Math.sqrt(share * (1 - share))) : 0;
  });
  return { stateSamplingErrors: errors, particleRelativeError: Math.max(...relative) };
}

/** The probability that something may still have which none of the draws shows. */
export function unreachedBound(draws: number): number {
  return UNREACHED / (draws + UNREACHED);
}

/** How many draws of equal weight would tell as much. */
export function effectiveSize({ count, weights }: Pick<JointDraws, 'count' | 'weights'>): number {
  if (!weights) return count;
  let sum = 0;
  let squares = 0;
  for (const weight of weights) {
    sum += weight;
    squares += weight * weight;
  }
  return squares > 0 ? (sum * sum) / squares : 0;
}
