import { trueStateIndex } from '../../common/document/booleanStates';
import type { Node } from '../../common/document/documentTypes';
import { isLabelType } from '../../common/document/nodeTypeClasses';
import { namedState } from '../../common/document/readFinding';
import { rangeOf } from '../../common/document/stateIntervals';
import type { ModelNode, NodeStates } from './networkModel';

/** The node's states; nothing for a node without any, and a sentence when they cannot be read. */
export function statesOf({ configuration }: Node): NodeStates | undefined | string {
  const { type, states, simulated } = configuration;
  const labels = Array.isArray(states) ? states.map(String) : [];
  const count = labels.length;
  if (!count || (simulated && !isNamed(type))) return undefined;
  if (type === 'Boolean') {
    const trueState = trueStateIndex(labels);
    return trueState < 0 ? { labels } : { labels, trueState };
  }
  if (isLabelType(type)) return { labels };
  if (type === 'Ranked') {
    return {
      labels,
      lower: Float64Array.from(labels, (_, i) => i / count),
      upper: Float64Array.from(labels, (_, i) => (i + 1) / count),
    };
  }
  const ranges = labels.map(rangeOf);
  const unreadable = ranges.findIndex(([lower, upper]) => !(lower <= upper));
  if (unreadable >= 0) return `its state “${labels[unreadable]}” is neither a number nor a range of numbers`;
  const lower = Float64Array.from(ranges, ([least]) => least);
  const upper = Float64Array.from(ranges, ([, greatest]) => greatest);
  if (type !== 'DiscreteReal') {
    const misplaced = labels.findIndex((_, i) => i > 0 && lower[i] < upper[i - 1]);
    if (misplaced > 0) {
      return `its state “${labels[misplaced]}” begins before “${labels[misplaced - 1]}” ends`;
    }
  }
  if (type === 'IntegerInterval') shareEnds(lower, upper);
  return { labels, lower, upper };
}

/** A whole number at which one state ends and the next begins belongs to the upper, unless the lower is that number alone. */
function shareEnds(lower: Float64Array, upper: Float64Array) {
  for (let i = 1; i < lower.length; i++) {
    if (lower[i] !== upper[i - 1]) continue;
    if (lower[i - 1] < upper[i - 1]) upper[i - 1]--;
    else if (lower[i] < upper[i]) lower[i]++;
  }
}

/** Whether the type has named states, which a node keeps even when it is marked as simulated. */
function isNamed(type: Node['configuration']['type']) {
  return type !== 'ContinuousInterval' && type !== 'IntegerInterval';
}

/** The state that a label names; -1 for none. */
export function stateNamed({ type, states }: Pick<ModelNode, 'type' | 'states'>, label: string): number {
  return states ? namedState({ type, states: states.labels }, label) : -1;
}

/** The state of a numeric node whose range holds the number; -1 for none. A number between two belongs to the upper. */
export function stateHolding({ lower, upper }: NodeStates, value: number): number {
  if (!lower || !upper || Number.isNaN(value)) return -1;
  let last = -1;
  for (let i = 0; i < lower.length; i++) {
    if (value >= lower[i] && value <= upper[i]) {
      if (lower[i] === upper[i]) return i;
      last = i;
    }
  }
  return last;
}

/** It is a number, and its states are ranges that it may lie in. */
export function isNumber({ type, states }: Pick<ModelNode, 'type' | 'states'>): boolean {
  const isRange = type === 'ContinuousInterval' || type === 'IntegerInterval';
  return isRange && !!states?.lower?.some((lower, state) => lower < states.upper![state]);
}

/** The least and the greatest number that the states hold. */
export function endsOf({ lower, upper }: NodeStates): [least: number, greatest: number] {
  return [lower![0], upper![upper!.length - 1]];
}

/** Whether there are numbers between the states that none of them holds. */
export function hasGaps({ type, states }: Pick<ModelNode, 'type' | 'states'>): boolean {
  const { lower, upper } = states!;
  const step = type === 'IntegerInterval' ? 1 : 0;
  return lower!.some((from, state) => state > 0 && from > upper![state - 1] + step);
}

export function isEndless({ lower, upper }: NodeStates, state: number): boolean {
  return lower![state] === -Infinity || upper![state] === Infinity;
}

/** A state's range; an open end takes the width of the neighbour. */
export function closedRange({ lower, upper }: NodeStates, state: number): [lower: number, upper: number] {
  const [from, to] = [lower![state], upper![state]];
  const width = (neighbour: number) => {
    const size = upper![neighbour] - lower![neighbour];
    return size > 0 && size < Infinity ? size : 1;
  };
  if (Number.isFinite(from) && Number.isFinite(to)) return [from, to];
  if (Number.isFinite(to)) return [to - width(state + 1), to];
  if (Number.isFinite(from)) return [from, from + width(state - 1)];
  return [0, 0];
}
