import type { Node, NodeType } from './documentTypes';

/** States are compared as quoted labels. */
const LABEL_TYPES: readonly NodeType[] = ['Labelled', 'Boolean'];
/** Values lie on a number line. */
const NUMERIC_NODE_TYPES: readonly NodeType[] = [
  'Ranked',
  'DiscreteReal',
  'ContinuousInterval',
  'IntegerInterval',
];
/** A finite list of states, which tables, partitions and rules can go through. */
export const DISCRETE_STATE_TYPES: readonly NodeType[] = ['Labelled', 'Boolean', 'Ranked', 'DiscreteReal'];
export const INTERVAL_TYPES: readonly NodeType[] = ['ContinuousInterval', 'IntegerInterval'];
export const RANKED_OR_DISCRETE_REAL: readonly NodeType[] = ['Ranked', 'DiscreteReal'];

type MaybeType = NodeType | null | undefined;
type Typed = Pick<Node, 'configuration'>;

export function isLabelType(type: MaybeType): boolean {
  return !!type && LABEL_TYPES.includes(type);
}

export function isNumericNodeType(type: MaybeType): boolean {
  return !!type && NUMERIC_NODE_TYPES.includes(type);
}

export function isDiscreteStateType(type: MaybeType): boolean {
  return !!type && DISCRETE_STATE_TYPES.includes(type);
}

export function isDiscreteNode(node: Typed): boolean {
  return isDiscreteStateType(node.configuration.type);
}

/** The node's states are names or single values without a rank. */
export function isCategoricalType(node: Typed): boolean {
  return isDiscreteNode(node) && node.configuration.type !== 'Ranked';
}

export function nodeValueClass(node: Typed): 'discrete' | 'continuous' | undefined {
  if (isDiscreteNode(node)) return 'discrete';
  return INTERVAL_TYPES.includes(node.configuration.type) ? 'continuous' : undefined;
}

/** The values by which answers name the node's states, whatever a Boolean's own labels are. */
export function nodeStateValues({ configuration }: Typed): (string | number)[] {
  if (configuration.type === 'Boolean') return ['False', 'True'];
  const states = configuration.states ?? [];
  return configuration.type === 'DiscreteReal' ? states.map(Number) : states;
}
