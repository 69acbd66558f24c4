import type { NodeType } from '../../../common/document/documentTypes';

export interface NodeTypeInfo {
  type: NodeType;
  label: string;
  /** The text of the type's badge on node cards. */
  code: string;
  /** The states are named values. */
  discrete: boolean;
  /** The engine may derive the states from the node's expression. */
  canSimulate: boolean;
  editor: 'boolean' | 'labels' | 'ranked' | 'points' | 'bins';
  /** A new list at every call. */
  defaultStates: () => string[];
}

/** In the order in which the types are offered. */
export const NODE_TYPE_ORDER: readonly NodeType[] = [
  'Boolean',
  'Labelled',
  'Ranked',
  'DiscreteReal',
  'ContinuousInterval',
  'IntegerInterval',
];

export const NODE_TYPES: Readonly<Record<NodeType, NodeTypeInfo>> = {
  Boolean: named('Boolean', 'Boolean', 'Bool', 'boolean', ['False', 'True']),
  Labelled: named('Labelled', 'Labelled', 'Lbl', 'labels', ['State 1', 'State 2']),
  Ranked: named('Ranked', 'Ranked', 'Rank', 'ranked', ['Low', 'Medium', 'High']),
  DiscreteReal: named('DiscreteReal', 'Discrete real', 'Real', 'points', ['0', '1', '2']),
  ContinuousInterval: interval('ContinuousInterval', 'Continuous', 'Cont', '-1 - 1'),
  IntegerInterval: interval('IntegerInterval', 'Integer', 'Int', '0'),
};

function named(
  type: NodeType,
  label: string,
  code: string,
  editor: NodeTypeInfo['editor'],
  states: string[],
): NodeTypeInfo {
  return { type, label, code, discrete: true, canSimulate: false, editor, defaultStates: () => [...states] };
}

function interval(type: NodeType, label: string, code: string, middle: string): NodeTypeInfo {
  const defaultStates = () => ['-Infinity - -1', middle, '1 - Infinity'];
  return { type, label, code, discrete: false, canSimulate: true, editor: 'bins', defaultStates };
}

/** A type that is none of the six counts as Labelled. */
export function nodeTypeInfo(type: string | null | undefined): NodeTypeInfo {
  return type && Object.hasOwn(NODE_TYPES, type) ? NODE_TYPES[type as NodeType] : NODE_TYPES.Labelled;
}

/** State lists to choose from, by the text that offers them. */
export const STATE_PRESETS = {
  Boolean: {
    'False / True': ['False', 'True'],
    'No / Yes': ['No', 'Yes'],
  },
  Ranked: {
    '3 — Low…High': ['Low', 'Medium', 'High'],
    '5 — Very Low…Very High': ['Very Low', 'Low', 'Medium', 'High', 'Very High'],
  },
} as const satisfies Partial<Record<NodeType, Record<string, readonly string[]>>>;
