import type { NodeResult, SummaryStatistics } from '../../common/document/resultTypes';
import { gridValueAt } from '../../common/results/percentileReading';
import type { Marginal } from '../document/groupAnswer';
import type { ModelNode } from '../document/networkModel';
import { rangeOf } from '../document/states';
import { type Distribution, rangesDistribution, statesDistribution } from '../results/distribution';
import { exactDistribution } from '../results/exactForm';
import type { ReadableNode } from '../results/figures';
import type { Solved } from './solveInStages';

/** A node of an earlier group that a later one reads: solved in this run, or known from stored results. */
export interface Source {
  node: ModelNode;
  solved?: Solved;
  marginal?: Marginal;
  readable?: ReadableNode;
  /** The stored result was drawn. */
  sampled?: boolean;
  /** Draws of equal weight that are still held. */
  draws?: Float64Array;
}

/** What a stored result says of a node. */
export function sourceFromResult(node: ModelNode, { resultValues, summaryStatistics }: NodeResult): Source {
  const whole = node.type === 'IntegerInterval';
  const values = resultValues.map(({ value }) => value);
  if (node.states) {
    const shares = Float64Array.from(node.states.labels, (_, state) => values[state] ?? 0);
    const distribution = node.states.lower && statesDistribution(node.states, shares, whole);
    return { node, marginal: { kind: 'states', shares }, readable: { node, shares, distribution } };
  }
  const form = summaryStatistics?.exactForm;
  if (form)
    return {
      node,
      marginal: { kind: 'form', form },
      readable: { node, distribution: exactDistribution(form) },
    };
  const ranges = resultValues.map(({ label }) => rangeOf(label));
  const bins = {
    lower: Float64Array.from(ranges, ([lower]) => lower),
    upper: Float64Array.from(ranges, ([, upper]) => upper),
    shares: Float64Array.from(values),
  };
  return {
    node,
    marginal: { kind: 'bins', ...bins },
    readable: {
      node,
      distribution: withOwnFigures(rangesDistribution({ ...bins, whole }), summaryStatistics, whole),
    },
  };
}

/** The figures that the result tells itself, which its ranges only come near. */
function withOwnFigures(
  ranges: Distribution,
  statistics: SummaryStatistics | undefined,
  whole: boolean,
): Distribution {
  const { mean, variance, mode } = statistics ?? {};
  return {
    ...ranges,
    ...(mean !== undefined && { mean: mean ?? Number.NaN }),
    ...(variance !== undefined && { variance: variance ?? Number.NaN }),
    ...(mode !== undefined && { mode: mode ?? Number.NaN }),
    // Between two percentiles lie values that a whole number cannot take.
    quantile: (share) => (whole ? null : gridValueAt(statistics, 100 * share)) ?? ranges.quantile(share),
  };
}
