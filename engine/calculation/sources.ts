import type { NodeResult, ResultValue } from '../../common/document/resultTypes';
import { rangeOf } from '../../common/document/stateIntervals';
import { storedDistribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type { JointDraws, Marginal } from '../document/groupAnswer';
import type { ModelNode } from '../document/networkModel';
import { isNumber } from '../document/states';
import { statesDistribution } from '../results/distribution';
import type { ReadableNode } from '../results/figures';
import { numbersWithin } from '../results/nodeResult';
import type { Solved } from './solveInStages';

/** A node of an earlier group that a later one reads: solved in this run, or known from stored results. */
export interface Source {
  node: ModelNode;
  solved?: Solved;
  marginal?: Marginal;
  /** Of a number that is told by states: how likely these are. */
  states?: Marginal;
  readable?: ReadableNode;
  stored?: NodeResult;
  /** The node's draws, where they are still held, in the only column. */
  draws?: JointDraws;
}

/** What a stored result says of a node. */
export function sourceFromResult(node: ModelNode, result: NodeResult): Source {
  const { resultValues, summaryStatistics } = result;
  const shares =
    node.states && Float64Array.from(node.states.labels, (_, state) => resultValues[state]?.value ?? 0);
  const states: Marginal | undefined = shares && { kind: 'states', shares };
  if (shares && !isNumber(node)) {
    const distribution = node.states!.lower && statesDistribution(node.states!, shares, isWhole(node));
    return { node, marginal: states, states, readable: { node, shares, distribution } };
  }
  const form = summaryStatistics?.exactForm;
  if (form)
    return {
      node,
      marginal: { kind: 'form', form },
      states,
      readable: { node, shares, distribution: exactDistribution(form) },
    };
  const told = shares ? (result.numbers ?? numbersWithin(node.states!, shares)) : resultValues;
  const distribution = storedDistribution({ resultValues: told, summaryStatistics }, { type: node.type });
  return { node, marginal: binsOfResult(told), states, readable: { node, shares, distribution } };
}

function isWhole({ type }: ModelNode) {
  return type === 'IntegerInterval';
}

function binsOfResult(values: readonly ResultValue[]): Marginal {
  const ranges = values.map(({ label }) => rangeOf(label));
  return {
    kind: 'bins',
    lower: Float64Array.from(ranges, ([lower]) => lower),
    upper: Float64Array.from(ranges, ([, upper]) => upper),
    shares: Float64Array.from(values, ({ value }) => value),
  };
}
