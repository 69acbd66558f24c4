import type { NodeResult } from '../../common/document/resultTypes';
import { storedDistribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type { JointDraws, Marginal } from '../document/groupAnswer';
import type { ModelNode, NodeStates } from '../document/networkModel';
import { rangeOf } from '../document/states';
import { evenNumbers } from '../expressions/stateNumbers';
import { statesDistribution } from '../results/distribution';
import type { ReadableNode } from '../results/figures';
import type { Solved } from './solveInStages';

/** A node of an earlier group that a later one reads: solved in this run, or known from stored results. */
export interface Source {
  node: ModelNode;
  solved?: Solved;
  marginal?: Marginal;
  readable?: ReadableNode;
  stored?: NodeResult;
  /** The node's draws, where they are still held, in the only column. */
  draws?: JointDraws;
  /** What lies in the node's states. */
  inside?: NodeStates['inside'];
}

/** What a stored result says of a node. */
export function sourceFromResult(node: ModelNode, { resultValues, summaryStatistics }: NodeResult): Source {
  const whole = node.type === 'IntegerInterval';
  const values = resultValues.map(({ value }) => value);
  if (node.states) {
    const shares = Float64Array.from(node.states.labels, (_, state) => values[state] ?? 0);
    const inside = node.states.labels.map((_, state) => {
      const within = resultValues[state]?.within;
      return within && evenNumbers(...within, whole);
    });
    const states = { ...node.states, inside };
    const distribution = states.lower && statesDistribution(states, shares, whole);
    return { node, marginal: { kind: 'states', shares }, readable: { node, shares, distribution }, inside };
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
  const distribution = storedDistribution({ resultValues, summaryStatistics }, { type: node.type });
  return { node, marginal: { kind: 'bins', ...bins }, readable: { node, distribution } };
}
