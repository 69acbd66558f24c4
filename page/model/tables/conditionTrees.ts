import { trueStateIndex } from '../../../common/document/booleanStates';
import type { NodeType } from '../../../common/document/documentTypes';
import type {
  ConditionGroup,
  ConditionTree,
  DecisionRule,
  DiscreteTest,
} from '../../../common/document/tableTypes';
import { type ExpressionCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { quoteState, unquoteState } from '../../../common/expressions/quotedStates';
import { laggedParentText, parentReadBy } from '../dynamic/lagRules';
import { comparisonText, findComparisonOperator, splitTopLevel, stripOuterParens } from './conditionText';

/** The parents whose states conditions test, by id. */
export type ParentInfo = ReadonlyMap<string, TestedParent>;

interface TestedParent {
  id: string;
  type: NodeType;
  states: string[];
  /** How many steps back its states are tested; nothing within the step. */
  lag?: number;
}

/** Boolean parents: id → the label of the true state. */
export type TrueStates = ReadonlyMap<string, string>;

type Join = ConditionGroup['join'];

/** The gates that are read as groups. */
const BOOLEAN_JOINS: Readonly<Record<string, { join: Join; negate: boolean }>> = {
  and: { join: 'all', negate: false },
  nand: { join: 'all', negate: true },
  or: { join: 'any', negate: false },
  nor: { join: 'any', negate: true },
  xor: { join: 'odd', negate: false },
  xnor: { join: 'odd', negate: true },
};

const JOINS: Record<Join, { gate: string; sign: string; holds: (truths: boolean[]) => boolean }> = {
  all: { gate: 'and', sign: ' && ', holds: (truths) => truths.every(Boolean) },
  any: { gate: 'or', sign: ' || ', holds: (truths) => truths.some(Boolean) },
  odd: { gate: 'xor', sign: '', holds: (truths) => truths.filter(Boolean).length % 2 === 1 },
};

/** The rule's condition as a group; older rules hold a flat list of tests. */
export function ruleConditionGroup({ condition, conds = [], join }: DecisionRule): ConditionGroup {
  if (condition?.kind === 'group') return condition;
  if (condition) return { kind: 'group', join: 'all', children: [condition] };
  const children = conds.map((test): DiscreteTest => ({ ...test, kind: 'discrete' }));
  return { kind: 'group', join: join === 'any' ? 'any' : 'all', children };
}

/** Whether the condition tests a state of one of the parents. */
function conditionUsesParents(tree: ConditionTree, ids: { has(id: string): boolean }): boolean {
  if (tree.kind === 'group') return tree.children.some((child) => conditionUsesParents(child, ids));
  return tree.kind === 'discrete' && ids.has(tree.parentId);
}

/** The condition as an expression; "" when it tests nothing. `top`: it is the whole condition of a rule. */
export function conditionTreeExpression(
  tree: ConditionTree,
  parentJoin: Join | undefined,
  trueStates: TrueStates,
  top: boolean,
  parents: ParentInfo,
): string {
  if (tree.kind !== 'group') return conditionExpression(tree, !!tree.negate, trueStates, top, parents);
  const children = filledChildren(tree);
  const { join, negate } = tree;
  if (!children.length) return '';
  if (children.length === 1 && !negate)
    return conditionTreeExpression(children[0], parentJoin, trueStates, top, parents);

  const { gate, sign } = JOINS[join];
  const written = (within?: Join) =>
    children.map((child) => conditionTreeExpression(child, within, trueStates, false, parents));
  // The engine reads a bare Boolean parent as a truth value only as an argument of a gate.
  const testsTruth = conditionUsesParents(tree, trueStates);
  if (join === 'odd' || testsTruth) {
    const call = `${gate}(${written().join(', ')})`;
    if (!negate) return call;
    return testsTruth ? `not(${call})` : `!(${call})`;
  }
  const text = written(join).join(sign);
  if (negate) return `!(${text})`;
  return parentJoin && parentJoin !== join ? `(${text})` : text;
}

/** One test as an expression. */
export function conditionExpression(
  test: Exclude<ConditionTree, ConditionGroup>,
  negate: boolean,
  trueStates: TrueStates,
  top: boolean,
  parents: ParentInfo,
): string {
  if (test.kind === 'numeric') {
    const [lhs, rhs] = [test.lhs.trim(), test.rhs.trim()];
    return negate ? `!(${lhs} ${test.op} ${rhs})` : comparisonText(lhs, test.op, rhs);
  }
  const { parentId, state } = test;
  const { type, states = [], lag = 0 } = parents.get(parentId) ?? {};
  const read = laggedParentText(parentId, lag);
  // A state that the parent has no more is written as such, so that it is told.
  if (trueStates.has(parentId) && states.includes(state)) {
    const isTrue = (state === trueStates.get(parentId)) !== negate;
    if (!isTrue) return `not(${read})`;
    return top ? `not(not(${read}))` : read;
  }
  if (type === 'Ranked') return `Indicator(${read},${quoteState(state)}) ${negate ? '<' : '>'} 0.5`;
  const op = negate ? '!=' : '==';
  if (type === 'DiscreteReal' && stateOfNumber(states, state) !== undefined)
    return `${read} ${op} ${Number(state)}`;
  return comparisonText(read, op, quoteState(state));
}

/**
 * Whether the condition holds for the parents' states, by parent id; nothing when it compares numbers, which a
 * column of a table can't tell. No state is that of a node that is no parent any more. A condition without tests
 * always holds.
 */
export function evaluateCondition(
  tree: ConditionTree,
  states: ReadonlyMap<string, string>,
): boolean | undefined {
  if (tree.kind === 'numeric') return undefined;
  if (tree.kind === 'discrete') return (states.get(tree.parentId) === tree.state) !== !!tree.negate;
  const children = filledChildren(tree);
  if (!children.length) return true;
  const truths = children.map((child) => evaluateCondition(child, states));
  if (truths.includes(undefined)) return undefined;
  return JOINS[tree.join].holds(truths as boolean[]) !== !!tree.negate;
}

function filledChildren({ children }: ConditionGroup) {
  return children.filter((child) => !isEmptyGroup(child));
}

function isEmptyGroup(tree: ConditionTree): boolean {
  return tree.kind === 'group' && tree.children.every(isEmptyGroup);
}

/** Reads a condition back; nothing for a text that is none. */
export function parseCondition(text: string, parents: ParentInfo): ConditionTree | undefined {
  const condition = stripOuterParens(text);
  for (const join of ['any', 'all'] as const) {
    const parts = splitTopLevel(condition, JOINS[join].sign.trim());
    if (parts.length > 1) return parsedGroup(join, false, parts, parents);
  }
  // Before "!", which binds more tightly than a comparison.
  if (findComparisonOperator(condition)) return parseComparison(condition, parents);
  if (condition.startsWith('!')) return negated(parseCondition(condition.slice(1), parents));
  const parent = testedParent(condition, parents);
  const call = parent ? undefined : parseExpressionCall(condition);
  if (call) return parseGate(call, parents);
  const state = parent?.type === 'Boolean' && parent.states[trueStateIndex(parent.states)];
  return state ? { kind: 'discrete', parentId: parent.id, state } : undefined;
}

/** The parent that the text reads as tests do: "rain", or "Previous(rain)" where only the step before is linked. */
export function testedParent(text: string, parents: ParentInfo): TestedParent | undefined {
  const plain = parents.get(text);
  if (plain || !text.startsWith('Previous')) return plain;
  const steps = new Map([...parents.values()].map(({ id, lag = 0 }) => [id, lag]));
  return parents.get(parentReadBy(text, steps) ?? '');
}

function parseGate({ token, args }: ExpressionCall, parents: ParentInfo) {
  const name = token.toLowerCase();
  if (name === 'not') return args.length === 1 ? negated(parseCondition(args[0], parents)) : undefined;
  if (!Object.hasOwn(BOOLEAN_JOINS, name) || args.length < 2) return undefined;
  const { join, negate } = BOOLEAN_JOINS[name];
  return parsedGroup(join, negate, args, parents);
}

function parsedGroup(
  join: Join,
  negate: boolean,
  parts: string[],
  parents: ParentInfo,
): ConditionGroup | undefined {
  const children = parts.map((part) => parseCondition(part, parents)).filter((child) => !!child);
  if (children.length < parts.length) return undefined;
  return { kind: 'group', join, ...(negate && { negate }), children };
}

function negated(tree: ConditionTree | undefined): ConditionTree | undefined {
  return tree && { ...tree, negate: !tree.negate };
}

function parseComparison(condition: string, parents: ParentInfo): ConditionTree | undefined {
  const test = parseStateTest(condition, parents);
  if (test) return { kind: 'discrete', ...test };
  const { index, op } = findComparisonOperator(condition)!;
  const [lhs, rhs] = [condition.slice(0, index).trim(), condition.slice(index + op.length).trim()];
  if (!lhs || !rhs) return undefined;
  const state = unquoteState(rhs);
  if (state === undefined) return { kind: 'numeric', lhs, op, rhs };
  const parent = testedParent(lhs, parents);
  const isLabel = parent?.type === 'Labelled' || parent?.type === 'Boolean';
  if (!isLabel || !parent.states.includes(state) || (op !== '==' && op !== '!=')) return undefined;
  return { kind: 'discrete', parentId: parent.id, state, ...(op === '!=' && { negate: true }) };
}

const INDICATOR_TEST_PATTERN =
  /^Indicator\s*\(\s*(\w+|Previous\s*\([^()]*\))\s*,\s*("(?:\\.|[^"\\])*")\s*\)\s*([<>])\s*0?\.5$/is;
const NUMERIC_EQUALITY_PATTERN = /^(\w+|Previous\s*\([^()]*\))\s*([=!]=)\s*(-?\d+(?:\.\d+)?(?:e[-+]?\d+)?)$/i;

/** A test of a Ranked or DiscreteReal parent, whose states are numbers to the engine. */
export function parseStateTest(
  text: string,
  parents: ParentInfo,
): Pick<DiscreteTest, 'parentId' | 'state' | 'negate'> | undefined {
  const [, rankedRead = '', label, side] = INDICATOR_TEST_PATTERN.exec(text.trim()) ?? [];
  const ranked = testedParent(rankedRead, parents);
  if (ranked?.type === 'Ranked') {
    const state = unquoteState(label)!;
    return ranked.states.includes(state) ? { parentId: ranked.id, state, negate: side === '<' } : undefined;
  }
  const [, realRead = '', op, number] = NUMERIC_EQUALITY_PATTERN.exec(text.trim()) ?? [];
  const real = testedParent(realRead, parents);
  const state = real?.type === 'DiscreteReal' ? stateOfNumber(real.states, number) : undefined;
  return real && state !== undefined ? { parentId: real.id, state, negate: op === '!=' } : undefined;
}

function stateOfNumber(states: string[], number: string) {
  if (!number.trim() || !Number.isFinite(Number(number))) return undefined;
  return states.find((state) => state.trim() && Number(state) === Number(number));
}
