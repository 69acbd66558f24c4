/*
 * Turns draws into the figures of one node, with their errors. The outer index of groups is the
 * step and the inner one the group, so the spread between groups at a step gives a standard error.
 * To this comes a lasting part computed from origins, if there are some. Nodes with states are
 * told by shares, others by mean and spread, and both return errors relative to the size of the
 * figure.
 */
import type { DbnNodeSeries } from '../../common/document/resultTypes';
import { standardError } from '../results/errors';
import { drawnFigures } from './drawnFigures';
import { type Origins, varianceFromOrigins } from './givenDraws';
import { numberSeries, stateSeries, stateShares } from './series';
import type { ChangingNode } from './stepModel';

interface SampledSeries {
  series: DbnNodeSeries;
  /** By step: the standard error against the size of the figure; NaN where nothing was sampled. */
  errors: Float64Array;
  /** The part of it that more particles leave. */
  lasting: Float64Array;
}

interface SampledFrom {
  filteredAt?: (step: number) => Weighted;
  /** What all draws, one group after another, were made of. */
  origins?: readonly Origins[];
}

interface Weighted {
  values: Float64Array;
  weights: Float64Array;
}

/** A node's figures at each step from draws in groups alike, whose differences tell the errors. */
export function sampledSeries(
  node: ChangingNode,
  groups: Float64Array[][],
  curves: boolean,
  { filteredAt, origins = [] }: SampledFrom = {},
): SampledSeries {
  const errors = new Float64Array(groups.length).fill(Number.NaN);
  const lasting = new Float64Array(errors);
  // Variances from separate origins are added before the root is taken. The columns are joined in
  // group order, which the origins must share; without origins the result is 0.
  const lastingIn = (columns: Float64Array[]) => {
    const all = concatenated(origins.length ? columns : []);
    return Math.sqrt(origins.reduce((sum, each) => sum + varianceFromOrigins(all, each), 0));
  };
  const isOpen = (step: number) => Number.isNaN(node.observed[step]);
  if (node.states) {
    const count = node.states.labels.length;
    const shares = groups.map((each) => each.map((column) => stateShares(column, count)));
    const probabilities = shares.map((each) =>
      each[0].map((_, state) => mean(each.map((own) => own[state]))),
    );
    // A state's share is the mean of a column of zeros and ones, so its lasting error is found
    // like that of a mean.
    const lastingSe = groups.map((each) =>
      Array.from({ length: count }, (_, state) =>
        lastingIn(each.map((column) => column.map((value) => Number(value === state)))),
      ),
    );
    // Both parts combine as squares: 0.03 and 0.04 give 0.05.
    const probabilitiesSe = shares.map((each, step) =>
      Array.from(each[0], (_, state) =>
        Math.hypot(standardError(each.map((own) => own[state])), lastingSe[step][state]),
      ),
    );
    const relative = (all: number[], step: number) =>
      all.map((error, state) => {
        // For p = 0.1 the size is max(0.1, 0.3) = 0.3, so an error of 0.03 counts as 0.1. Small
        // shares thus don't blow up the figure.
        const p = probabilities[step][state];
        return p > 0 ? error / Math.max(p, Math.sqrt(p * (1 - p))) : 0;
      });
    probabilitiesSe.forEach((all, step) => {
      // An observed step keeps NaN; elsewhere the worst state decides.
      if (!isOpen(step)) return;
      errors[step] = Math.max(...relative(all, step));
      lasting[step] = Math.max(...relative(lastingSe[step], step));
    });
    const filtered =
      filteredAt &&
      groups.map((_, step) => {
        const { values, weights } = filteredAt(step);
        return stateShares(values, count, weights);
      });
    const series = stateSeries(node, probabilities, filtered);
    return { series: { ...series, probabilitiesSe, exact: false, sampled: true }, errors, lasting };
  }
  const { whole } = node;
  const smoothed = groups.map((each) => drawnFigures(concatenated(each), undefined, { curves, whole }));
  const filtered =
    filteredAt &&
    groups.map((_, step) => {
      const { values, weights } = filteredAt(step);
      return drawnFigures(values, weights, { curves, whole });
    });
  const lastingSe = groups.map(lastingIn);
  const meanSe = groups.map((each, step) => Math.hypot(standardError(each.map(mean)), lastingSe[step]));
  meanSe.forEach((error, step) => {
    // The spread keeps a mean near zero from making the error look huge.
    const size = Math.max(Math.abs(smoothed[step].mean), smoothed[step].sd);
    // Written as a negation so that a size of NaN is skipped as well.
    if (!isOpen(step) || !(size > 1e-9)) return;
    errors[step] = error / size;
    lasting[step] = lastingSe[step] / size;
  });
  const series = numberSeries(node, smoothed, filtered);
  return { series: { ...series, meanSe, exact: false, sampled: true }, errors, lasting };
}

export function concatenated(columns: Float64Array[]): Float64Array {
  const out = new Float64Array(columns.reduce((sum, { length }) => sum + length, 0));
  let next = 0;
  for (const column of columns) {
    out.set(column, next);
    next += column.length;
  }
  return out;
}

/**
 * An empty list gives NaN.
 */
export function mean(values: ArrayLike<number>): number {
  let sum = 0;
  for (let i = 0; i < values.length; i++) sum += values[i];
  return sum / values.length;
}
