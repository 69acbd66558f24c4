import type { TimeRole } from '../../common/document/documentTypes';
import type { ParentEntry } from '../../common/document/parentCombinations';
import type {
  BooleanFunctionName,
  ComparisonOperator,
  ConditionGroup,
  DiscreteTest,
  NumericComparison,
} from '../../common/document/tableTypes';

/** A grid with more columns is filled by pasting, not cell by cell. */
export const GRID_MAX_COLUMNS = 64;
/** A cell under the pointer shows its tip after so many milliseconds. */
export const GRID_TIP_DELAY_MS = 250;
/** Tables with more columns are not drawn where they are only read. */
export const TABLE_VIEW_MAX_COLUMNS = 64;
/** A ranked node's computed table with more columns is not fetched for display. */
export const RANKED_PREVIEW_MAX_COLUMNS = 10_000;
/** Groups of conditions at this depth hold no further groups; the outermost has depth 0. */
export const CONDITION_MAX_DEPTH = 4;

interface Choice<Key> {
  key: Key;
  label: string;
  help: string;
}

/** In the order in which they are offered. */
export const BOOLEAN_FUNCTIONS: readonly Choice<BooleanFunctionName>[] = [
  {
    key: 'or',
    label: 'OR',
    help: 'True when any selected parent is True. (Fault-tree OR gate: output fails if any input fails.)',
  },
  {
    key: 'and',
    label: 'AND',
    help: 'True only when every selected parent is True. (Fault-tree AND gate: output fails only if all inputs fail.)',
  },
  { key: 'xor', label: 'XOR', help: 'True when an odd number of selected parents are True (a⊕b⊕c…).' },
  {
    key: 'mfromn',
    label: 'm-from-n',
    help: 'True when at least m of the selected parents are True. (Fault-tree VOTING / k-out-of-n gate.)',
  },
  {
    key: 'noisyor',
    label: 'NoisyOR',
    help: 'Each True parent independently makes the child True with its probability.',
  },
  {
    key: 'noisyand',
    label: 'NoisyAND',
    help: 'Each False parent independently makes the child False with its probability.',
  },
  { key: 'nand', label: 'NAND', help: 'False only when every selected parent is True (NOT AND).' },
  { key: 'nor', label: 'NOR', help: 'True only when no selected parent is True (NOT OR).' },
  { key: 'xnor', label: 'XNOR', help: 'True when an even number of selected parents are True (NOT XOR).' },
  {
    key: 'not',
    label: 'NOT',
    help: 'True when the single selected parent is False. Takes exactly one parent. (Fault-tree NOT gate.)',
  },
];

export const NODE_TIME_ROLES: readonly Choice<TimeRole>[] = [
  {
    key: 'dynamic',
    label: 'Changes over time',
    help: 'A value at every step, from its expression (which may read earlier steps with Previous).',
  },
  {
    key: 'static',
    label: 'Fixed for the whole run',
    help: 'One value for every step: a known number, or a parameter learned from the time table when it has a distribution.',
  },
  {
    key: 'input',
    label: 'Set each step',
    help: 'Its value at each step comes from its column in the time table (and, for forecast steps, from the values given there).',
  },
];

export const RULE_JOINS: Record<ConditionGroup['join'], string> = {
  all: 'match all',
  any: 'match any',
  odd: 'an odd number match',
};

export const RULE_OPERATORS: readonly (readonly [ComparisonOperator, words: string])[] = [
  ['<', 'is below'],
  ['<=', 'is at most'],
  ['>', 'is above'],
  ['>=', 'is at least'],
  ['==', 'equals'],
  ['!=', 'is not'],
];

/** What a parent with named states may be compared by. */
export const DISCRETE_COMPARISON_OPERATORS: readonly ComparisonOperator[] = ['==', '!='];

export function newComparison(): NumericComparison {
  return { kind: 'numeric', lhs: '', op: '>', rhs: '0' };
}

/** Tests the first of the parents in its first state. */
export function newStateTest([parent]: readonly ParentEntry[]): DiscreteTest {
  return { kind: 'discrete', parentId: parent?.id ?? '', state: parent?.states[0] ?? '' };
}

let madeRules = 0;

export function newRuleId(): string {
  return `r${Date.now().toString(36)}${++madeRules}`;
}

/** The prefix with the smallest number from 1 that no id has. */
export function nextFreeId(prefix: string, ids: readonly string[]): string {
  let number = 1;
  while (ids.includes(prefix + number)) number++;
  return prefix + number;
}

export function fitErrorPercent(value: number | null | undefined): string {
  if (value === null || value === undefined || !Number.isFinite(value)) return '–';
  return `${(100 * value).toFixed(value < 0.01 ? 2 : 1)}%`;
}
