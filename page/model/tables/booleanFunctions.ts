import { TRUE_STATE_NAMES, trueStateIndex } from '../../../common/document/booleanStates';
import type { Model, Network, Node, NodeConstant } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { type ParentEntry, parentStates } from '../../../common/document/parentCombinations';
import type {
  BooleanFunctionName,
  BooleanFunctionSpec,
  NodeTable,
} from '../../../common/document/tableTypes';
import {
  type ExpressionCall,
  joinCall,
  parseExpressionCall,
} from '../../../common/expressions/expressionCall';
import { quoteState, unquoteState } from '../../../common/expressions/quotedStates';
import { laggedParentText, latestEarlierSteps, parentReadBy } from '../dynamic/lagRules';
import { splitTopLevel } from './conditionText';
import type { CompiledRules } from './decisionRules';
import { gridByColumns, tableSubject } from './gridByColumns';
import { refreshTables } from './refreshTables';

/** The gates that are written inside a call of `if`. */
const BOOLEAN_IF_FUNCTIONS: readonly BooleanFunctionName[] = [
  'and',
  'or',
  'xor',
  'not',
  'nand',
  'nor',
  'xnor',
];

const NEGATED_BOOLEAN_FUNCTIONS: Partial<Record<BooleanFunctionName, BooleanFunctionName>> = {
  and: 'nand',
  nand: 'and',
  or: 'nor',
  nor: 'or',
  xor: 'xnor',
  xnor: 'xor',
};

/** How strongly an input of a noisy gate acts until the user says it. */
export const FIRST_STRENGTH = '0.5';

const NOISY_FUNCTIONS: readonly BooleanFunctionName[] = ['noisyor', 'noisyand'];

export function isUnaryBooleanFunction(fn: BooleanFunctionName): boolean {
  return fn === 'not';
}

/** The true and the false state of a node with two states. */
export function trueFalseStates({ configuration }: Node): [string, string] | undefined {
  const states = configuration.states ?? [];
  const trueIndex = trueStateIndex(states);
  return states.length === 2 ? [states[trueIndex], states[1 - trueIndex]] : undefined;
}

export function booleanParents(network: Network, node: Node): ParentEntry[] {
  const booleans = new Set(
    network.nodes.filter(({ configuration }) => configuration.type === 'Boolean').map(({ id }) => id),
  );
  return parentStates(network, node).filter(({ id }) => booleans.has(id));
}

/** How a gate names a parent: with the state that counts as true, where its label doesn't say so. */
export function gateInputName({ id, name, states }: Pick<ParentEntry, 'id' | 'name' | 'states'>): string {
  const state = states[trueStateIndex(states)];
  const label = name || id;
  return state === undefined || TRUE_STATE_NAMES.includes(state) ? label : `${label} = ${state}`;
}

/** The function of those of its parents that the node still has; the record keeps the others, which may come back. */
export function functionOfParents(
  network: Network,
  node: Node,
  spec: BooleanFunctionSpec,
): BooleanFunctionSpec {
  const parents = new Set(booleanParents(network, node).map(({ id }) => id));
  const parentIds = spec.parentIds.filter((id) => parents.has(id));
  return parentIds.length === spec.parentIds.length ? spec : { ...spec, parentIds };
}

/** The inputs of a function that has lost all of them, by id. Nobody knows what it gives now. */
export function lostInputs({ nodes, links }: Network, node: Node): string[] {
  const { boolean: spec, mode } = node.configuration.table ?? {};
  const isInput = (id: string) =>
    links.some(({ parent, child }) => parent === id && child === node.id) &&
    nodes.find((each) => each.id === id)?.configuration.type === 'Boolean';
  return !spec || mode !== 'boolean' || spec.parentIds.some(isInput) ? [] : spec.parentIds;
}

interface GateInput {
  truths: boolean[];
  /** One for each truth. */
  probabilities: number[];
  leak: number;
  m: number;
}

const TRUTH_VALUES: Record<BooleanFunctionName, (input: GateInput) => number> = {
  and: ({ truths }) => Number(truths.length > 0 && truths.every(Boolean)),
  nand: (input) => 1 - TRUTH_VALUES.and(input),
  or: ({ truths }) => Number(truths.some(Boolean)),
  nor: (input) => 1 - TRUTH_VALUES.or(input),
  xor: ({ truths }) => countTrue(truths) % 2,
  xnor: (input) => 1 - TRUTH_VALUES.xor(input),
  not: ({ truths }) => Number(!truths[0]),
  mfromn: ({ truths, m }) => Number(countTrue(truths) >= m),
  noisyor: (input) => 1 - chanceWithout(input, true),
  noisyand: (input) => chanceWithout(input, false),
};

/** The chance of the true state for one combination of parents. */
function booleanTruthValue(
  { fn, m = 1 }: BooleanFunctionSpec,
  truths: boolean[],
  probabilities: number[],
  leak: number,
): number {
  return TRUTH_VALUES[fn]?.({ truths, probabilities, leak, m }) ?? 0;
}

function countTrue(truths: boolean[]) {
  return truths.filter(Boolean).length;
}

/** The chance that neither the leak nor a parent in the given truth value acts. */
function chanceWithout({ truths, probabilities, leak }: GateInput, acting: boolean) {
  return truths.reduce(
    (chance, truth, i) => (truth === acting ? chance * (1 - probabilities[i]) : chance),
    1 - leak,
  );
}

/** A probability given as a number or by the name of a constant; one out of range is brought into it. */
export function readConstantProbability(
  text: string | number,
  constants: NodeConstant[] = [],
): { value: number; valid: boolean } {
  const name = String(text).trim();
  const written = constants.find((constant) => constant.name === name)?.value ?? name;
  const value = String(written).trim() ? Number(written) : Number.NaN;
  const valid = value >= 0 && value <= 1;
  return { value: Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0, valid };
}

/** The function as a probability grid. Throws an NptTooLargeError. */
export function buildBooleanTable(network: Network, node: Node, record: BooleanFunctionSpec): number[][] {
  const spec = functionOfParents(network, node, record);
  const { states = [], variables } = node.configuration;
  const trueRow = Math.max(0, trueStateIndex(states));
  const falseRow = trueRow === 0 ? 1 : 0;
  const probabilityOf = (text: string | number = '') => readConstantProbability(text, variables).value;
  const probabilities = spec.parentIds.map((id) => probabilityOf(entryOf(spec.probs, id)));
  const leak = probabilityOf(spec.leak);
  const trueStates = spec.parentIds.map((id) => {
    const labels = network.nodes.find((each) => each.id === id)?.configuration.states ?? [];
    return labels[trueStateIndex(labels)];
  });
  return gridByColumns(
    states.length,
    parentStates(network, node),
    (parents) => {
      const truths = spec.parentIds.map(
        (id, i) => trueStates[i] !== undefined && parents.get(id) === trueStates[i],
      );
      const chance = booleanTruthValue(spec, truths, probabilities, leak);
      const column: number[] = [];
      column[trueRow] = chance;
      column[falseRow] = 1 - chance;
      return column;
    },
    tableSubject(node),
  );
}

/** The function as the node's expression; nothing without parents or for a node that hasn't two states. */
export function booleanFunctionExpression(
  network: Network,
  node: Node,
  { fn, parentIds, probs = {}, leak = '0', m = 1 }: BooleanFunctionSpec,
): string | undefined {
  const states = trueFalseStates(node);
  if (!states || !parentIds.length) return undefined;
  const steps = latestEarlierSteps(network, node.id);
  const reads = parentIds.map((id) => laggedParentText(id, steps.get(id) ?? 0));
  if (NOISY_FUNCTIONS.includes(fn)) {
    const pairs = parentIds.flatMap((id, i) => [reads[i], entryOf(probs, id) ?? '0']);
    return `Comparative(${fn}(${[...pairs, leak].join(',')}))`;
  }
  if (fn === 'mfromn') return `Comparative(mfromn(${[m, ...reads].join(',')}))`;
  if (!BOOLEAN_IF_FUNCTIONS.includes(fn)) return undefined;
  const read = isUnaryBooleanFunction(fn) ? reads.slice(0, 1) : reads;
  return joinCall('Comparative', [joinCall('if', [`${fn}(${read.join(',')})`, ...states.map(quoteState)])]);
}

/**
 * What the function's record makes of the table. One that has lost its last input goes on naming it, which is an error:
 * anything else would be a certain answer. May throw an NptTooLargeError.
 */
export function tableOfFunction(network: Network, node: Node, table: NodeTable): CompiledRules {
  const { boolean, type, expressions } = table;
  const spec = functionOfParents(network, node, boolean!);
  const isLost = !spec.parentIds.length;
  if (isLost && type === 'Expression' && expressions?.length) return { type, expressions };
  const expression = booleanFunctionExpression(network, node, isLost ? boolean! : spec);
  return expression === undefined
    ? { type: 'Manual', probabilities: buildBooleanTable(network, node, spec) }
    : { type: 'Expression', expressions: [expression] };
}

/** Reads an expression back; nothing for one that is no Boolean function of the node's Boolean parents. */
export function parseBooleanFunction(
  network: Network,
  node: Node,
  expression: string,
): BooleanFunctionSpec | undefined {
  const states = trueFalseStates(node);
  const whole = parseExpressionCall(withPlainReads(expression, latestEarlierSteps(network, node.id)));
  const call = whole?.args.length === 1 ? parseExpressionCall(whole.args[0]) : undefined;
  if (!states || whole?.token !== 'Comparative' || !call) return undefined;
  const parents = new Map(booleanParents(network, node).map((parent) => [parent.id, parent.states]));
  const spec = parseNoisyGate(call) ?? parseMFromN(call, parents) ?? parseIf(call, states, parents);
  return spec?.parentIds.length && spec.parentIds.every((id) => parents.has(id)) ? spec : undefined;
}

/** The expression with the bare ids of parents that the node reads at an earlier step. */
function withPlainReads(expression: string, steps: ReadonlyMap<string, number>) {
  if (!steps.size) return expression;
  return expression.replace(/\bPrevious\s*\([^()]*\)/g, (read) => parentReadBy(read, steps) ?? read);
}

type StatesById = ReadonlyMap<string, string[]>;

function parseNoisyGate({ token, args }: ExpressionCall): BooleanFunctionSpec | undefined {
  const fn = NOISY_FUNCTIONS.find((name) => name === token);
  if (!fn || args.length < 3 || args.length % 2 === 0) return undefined;
  const parentIds = args.slice(0, -1).filter((_, i) => i % 2 === 0);
  const probs = Object.fromEntries(parentIds.map((id, i) => [id, args[2 * i + 1]]));
  return { fn, parentIds, probs, leak: args[args.length - 1] };
}

function parseMFromN({ token, args }: ExpressionCall, parents: StatesById): BooleanFunctionSpec | undefined {
  const [m, ...operands] = args;
  if (token !== 'mfromn' || !m || !Number.isInteger(Number(m))) return undefined;
  const parentIds = operandIds(operands, parents);
  return parentIds && { fn: 'mfromn', parentIds, m: Number(m) };
}

function parseIf(
  { token, args }: ExpressionCall,
  states: [string, string],
  parents: StatesById,
): BooleanFunctionSpec | undefined {
  if (token !== 'if' || args.length !== 3) return undefined;
  const spec = parseGate(args[0], parents);
  const outcomes = args.slice(1).map(unquoteState);
  if (states.every((state, i) => state === outcomes[i])) return spec;
  const fn = spec && NEGATED_BOOLEAN_FUNCTIONS[spec.fn];
  return fn && states.every((state, i) => state === outcomes[1 - i]) ? { ...spec, fn } : undefined;
}

function parseGate(condition: string, parents: StatesById): BooleanFunctionSpec | undefined {
  const call = parseExpressionCall(condition);
  if (call) {
    const fn = BOOLEAN_IF_FUNCTIONS.find((name) => name === call.token);
    if (!fn) return parseMFromN(call, parents);
    if (isUnaryBooleanFunction(fn) && call.args.length !== 1) return undefined;
    return { fn, parentIds: call.args };
  }
  const [all, any] = ['&&', '||'].map((sign) => splitTopLevel(condition, sign));
  if (all.length > 1 === any.length > 1) return undefined;
  const parentIds = operandIds(all.length > 1 ? all : any, parents);
  return parentIds && { fn: all.length > 1 ? 'and' : 'or', parentIds };
}

/** The parents that are true in the operands: `A`, or `A == "True"`. */
function operandIds(operands: string[], parents: StatesById) {
  const ids = operands.map((operand) => {
    const [, id, label] = /^(\w+)(?:\s*==\s*(".*"))?$/s.exec(operand.trim()) ?? [];
    const states = parents.get(id);
    if (!states || label === undefined) return id;
    const position = trueStateIndex(states);
    const state = unquoteState(label);
    // The engine takes "True" for the second state, whatever the labels are.
    const isTrue = state === states[position] || (position === 1 && (state === 'True' || state === 'Yes'));
    return isTrue ? id : undefined;
  });
  return ids.every((id) => id !== undefined) ? ids : undefined;
}

/** Whether the expression is empty or still the function of the record. */
export function booleanSpecMatches(
  network: Network,
  node: Node,
  spec: BooleanFunctionSpec,
  expression: string,
): boolean {
  if (!expression.trim()) return true;
  const read = parseBooleanFunction(network, node, expression);
  const { fn, parentIds } = functionOfParents(network, node, spec);
  const named = isUnaryBooleanFunction(fn) ? parentIds.slice(0, 1) : parentIds;
  return read?.fn === fn && read.parentIds.join() === named.join();
}

/** The record with the numbers that the expression has now: only these may have been edited since. */
export function withNumbersOf(
  network: Network,
  node: Node,
  spec: BooleanFunctionSpec,
  expression: string,
): BooleanFunctionSpec {
  const { probs, leak, m } = parseBooleanFunction(network, node, expression) ?? {};
  if (probs) return { ...spec, leak, probs: { ...spec.probs, ...probs } };
  return m === undefined ? spec : { ...spec, m };
}

/** Writes the Boolean-function tables of a model that was read from a file anew, in place; answers the networks that this changes. */
export function refreshBooleanTables(model: Model): string[] {
  return refreshTables(model, (network, node, table) => {
    const { boolean: spec, mode, manualEdited, expressions } = table;
    const isOwnForm = !manualEdited && (!mode || mode === 'boolean');
    if (!spec?.parentIds.length || !isOwnForm) return undefined;
    if (!booleanSpecMatches(network, node, spec, expressions?.[0] ?? '')) return undefined;
    const { probabilities: _probabilities, ...rest } = table;
    return { ...rest, ...tableOfFunction(network, node, table) };
  });
}
