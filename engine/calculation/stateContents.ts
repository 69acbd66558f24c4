import { standardNormalQuantile } from '../../common/laws/standardNormal';
import type { GroupAnswer, GroupTask, JointDraws, StateContents } from '../document/groupAnswer';
import type {
  CalculationGroup,
  CaseSetting,
  ModelNode,
  NodeStates,
  Variable,
} from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import type { NodeExpression } from '../document/nodeExpression';
import { stateHolding } from '../document/states';
import { evenNumbers, isEndless, meanInside, numbersInside } from '../expressions/stateNumbers';
import { type ParentColumns, variableColumns } from '../expressions/variableColumns';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { randomStream } from '../numeric/random';
import { emptyDraws } from '../particles/plan';
import { columnsFor, samplingOf } from '../particles/sampling';
import { ancestorsOf } from '../particles/solving';
import { stepOf } from '../particles/steps';
import { equalWeightIndex } from '../results/equalWeights';
import { distributionOf, sharesOf } from '../results/nodeResult';
import { Refusal } from '../work/refusal';
import { neverStop } from '../work/stop';

/** Numbers that stand for equal shares of what lies in a state. */
const NUMBERS = 200;
/** Draws that tell what laws put into states; more where a law depends on nothing. */
const DRAWS = 4000;
const DRAWS_ALONE = 50_000;

type StateInside = NonNullable<NodeStates['inside']>;

/** By variable. */
type Laws = ReadonlyMap<number, StateInside>;
const NO_LAWS: Laws = new Map();

/**
 * What lies in states that tell too little of it: in those of a node of which one has no end by the node's own law, in one
 * whose number the case knows that number. `isOpen`: a solution of the group tells it better.
 */
export function stateContents(task: GroupTask): { contents: StateContents; isOpen: boolean } {
  const { group, setting, feeds } = task;
  const wanted = lawfulVariables(group).filter(({ index }) => !feeds.has(index));
  const isFound = ({ as }: Variable) => as.some((node) => setting.findings.has(nodeKey(node)));
  const laws = wanted.length ? priorLaws(task, wanted) : NO_LAWS;
  return {
    contents: contentsBy(task, laws),
    isOpen:
      wanted.some(({ parents }) => parents.length) && (laws === NO_LAWS || group.variables.some(isFound)),
  };
}

/**
 * The same in the light of a solution. `isRead`: others have read numbers that were far off, so the group must be solved
 * again.
 */
export function contentsAfter(
  task: GroupTask,
  answer: GroupAnswer,
): { contents: StateContents; isRead: boolean } {
  const { group, feeds } = task;
  const draws = answer.draws ?? answer.drawJointly?.(DRAWS) ?? answer.drawRoughly?.(DRAWS);
  const rows = draws && someOf(draws);
  const drawn = (variable: Variable) =>
    draws ? gathered(draws.columns[variable.index], rows!) : drawnAlone(variable, answer);
  const laws = new Map<number, StateInside>();
  const columns = new Map<number, ParentColumns>();
  const columnFor = (index: number) => {
    const variable = group.variables[index];
    const inside = laws.get(index) ?? variable.node.states?.inside;
    const column = columns.get(index) ?? columnsOf(variable, drawn(variable), inside);
    columns.set(index, column);
    return column;
  };
  let isRead = false;
  for (const variable of lawfulVariables(group)) {
    const { index, parents, node, children } = variable;
    const states = node.states!;
    if (feeds.has(index) || !parents.length) continue;
    const read = parents.map(columnFor);
    // What is known of the variable's state, by itself or by others below it, is known of its number.
    const own = draws && drawn(variable);
    const values = valuesOnLine(task, variable, read, read[0].numbers.length).map((value, i) =>
      !own || holding(states, value) === own[i] ? value : Number.NaN,
    );
    const inside = insideOf(node, values, states.inside);
    laws.set(index, inside);
    isRead ||= children.length > 0 && hasMoved(states, inside, values);
  }
  return { contents: contentsBy(task, laws), isRead };
}

/** Positions of draws that weigh alike, as many as are enough. */
function someOf(draws: JointDraws): Int32Array {
  const step = Math.ceil(draws.count / DRAWS);
  const alike = equalWeightIndex(draws, SEED, 0);
  const rows = new Int32Array(Math.ceil(draws.count / step));
  for (let i = 0; i < rows.length; i++) rows[i] = alike ? alike[i * step] : i * step;
  return rows;
}

function gathered(column: Float64Array, rows: Int32Array): Float64Array {
  const values = new Float64Array(rows.length);
  for (let i = 0; i < rows.length; i++) values[i] = column[rows[i]];
  return values;
}

/** Where nothing tells how variables go together. */
function drawnAlone(variable: Variable, answer: GroupAnswer): Float64Array {
  const { index, node } = variable;
  const places = evenShares(DRAWS, index, ALONE);
  if (!node.states) {
    const { quantile } = distributionOf(variable, answer)!;
    return places.map((place) => quantile(place));
  }
  const shares = sharesOf(answer, index, node.states.labels.length);
  return places.map((place) => {
    let left = place;
    const state = shares.findIndex((share) => (left -= share) < 0);
    return state < 0 ? shares.findLastIndex((share) => share > 0) : state;
  });
}

/** Means that move by less of the node's spread are no reason to solve a group again. */
const MOVED = 0.03;

function hasMoved(states: NodeStates, inside: StateInside, values: Float64Array): boolean {
  const finite = values.filter(Number.isFinite);
  const mean = finite.reduce((sum, x) => sum + x, 0) / finite.length;
  const spread = Math.sqrt(finite.reduce((sum, x) => sum + (x - mean) ** 2, 0) / finite.length);
  const change = states.labels.map((_, state) =>
    Math.abs(meanInside({ ...states, inside }, state) - meanInside(states, state)),
  );
  const moved = finite.reduce((sum, x) => sum + change[holding(states, x)], 0) / finite.length;
  return moved > MOVED * spread;
}

/** What the laws say, and what the case knows of the numbers themselves. */
function contentsBy({ group, setting, address }: GroupTask, laws: Laws): StateContents {
  const contents = new Map(address.contents);
  for (const variable of rangedVariables(group)) {
    const { node, as, index } = variable;
    const states = node.states!;
    const found = foundIn(variable, setting);
    const law = laws.get(index) ?? contents.get(nodeKey(node));
    if (!found && !law) continue;
    // What do() sets no longer follows the law, which then only says how far an open end reaches.
    const isSet = as.some((each) => setting.interventions.has(nodeKey(each)));
    const inside = states.labels.map((_, state) =>
      asFound(node, state, isSet && !isEndless(states, state) ? undefined : law?.[state], found),
    );
    contents.set(nodeKey(node), inside);
  }
  return contents;
}

/** The range that the case names for a variable's number; without width where it is known. */
function foundIn({ as }: Variable, { findings, interventions }: CaseSetting) {
  for (const node of as)
    for (const known of [interventions.get(nodeKey(node)), findings.get(nodeKey(node))]) {
      if (known?.kind === 'state' && known.value !== undefined)
        return { lower: known.value, upper: known.value };
      if (known?.kind === 'likelihood' && known.range) return known.range;
    }
  return undefined;
}

/** What lies in a state after a range was found. */
function asFound(
  { states, type }: ModelNode,
  state: number,
  inside: Float64Array | undefined,
  found: ReturnType<typeof foundIn>,
) {
  const [least, greatest] = [states!.lower![state], states!.upper![state]];
  const from = Math.max(least, found?.lower ?? -Infinity);
  const to = Math.min(greatest, found?.upper ?? Infinity);
  if (from > to || (from === least && to === greatest)) return inside;
  if (from === to) return Float64Array.of(from);
  const left = inside?.filter((number) => number >= from && number <= to);
  if (left?.length) return left;
  const whole = type === 'IntegerInterval';
  const ends: [number, number] = whole ? [Math.ceil(from), Math.floor(to)] : [from, to];
  return to - from < Infinity && ends[0] <= ends[1] ? evenNumbers(...ends, whole) : undefined;
}

const ranged = new WeakMap<CalculationGroup, Variable[]>();

/** Variables whose states are ranges that a node chose for itself. */
function rangedVariables(group: CalculationGroup): Variable[] {
  const isRanged = ({ node: { type, states } }: Variable) =>
    states?.lower && (type === 'ContinuousInterval' || type === 'IntegerInterval');
  const known = ranged.get(group) ?? group.variables.filter(isRanged);
  ranged.set(group, known);
  return known;
}

/** Expressions that tell more of a number than the state that holds it. */
const NUMBERED = new Set<NodeExpression['kind']>(['law', 'value', 'histogram']);

/** Those of which a state has no end, but the law tells what lies there. */
function lawfulVariables(group: CalculationGroup): Variable[] {
  return rangedVariables(group).filter(
    ({ copies, node: { states, table } }) =>
      states!.labels.some((_, state) => isEndless(states!, state)) &&
      (copies || (table.kind === 'expressions' && table.expressions.every(({ kind }) => NUMBERED.has(kind)))),
  );
}

const prior = new WeakMap<CalculationGroup, Map<string, Laws>>();
const KEPT = 4;

/** What the laws of these variables put into their states without findings; `NO_LAWS` where they can't be drawn. */
function priorLaws(task: GroupTask, wanted: Variable[]): Laws {
  const { group, setting, feeds } = task;
  if (feeds.size) return drawnLaws(task, wanted);
  const kept = prior.get(group) ?? new Map<string, Laws>();
  prior.set(group, kept);
  const constants = [...setting.constants].map(([node, values]) => [node, [...values]]);
  const key = JSON.stringify([[...setting.interventions], constants]);
  const made = kept.get(key) ?? drawnLaws(task, wanted);
  kept.delete(key);
  kept.set(key, made);
  if (kept.size > KEPT) kept.delete(kept.keys().next().value!);
  return made;
}

function drawnLaws(task: GroupTask, wanted: Variable[]): Laws {
  try {
    return lawsFromDraws(task, wanted);
  } catch (error) {
    // What is learned from data has no law yet. Whatever else is wrong is told when the group is solved.
    if (error instanceof Refusal) return NO_LAWS;
    throw error;
  }
}

function lawsFromDraws(task: GroupTask, wanted: Variable[]): Laws {
  const { variables } = task.group;
  const sampling = samplingOf(task);
  const draws = emptyDraws(DRAWS, { seed: SEED, group: task.address.place }, neverStop);
  const needed = ancestorsOf(
    variables,
    wanted.map(({ index }) => index),
  );
  const laws = new Map<number, StateInside>();
  for (const variable of variables) {
    const { index, parents, node } = variable;
    if (!needed.has(index)) continue;
    const { set } = sampling.known[index];
    let out = new Float64Array(DRAWS);
    const isWanted = wanted.includes(variable);
    if (isWanted) {
      const read = parents.map((parent) => draws.columns[parent]);
      const values = valuesOnLine(task, variable, read, DRAWS);
      laws.set(index, parents.length ? insideOf(node, values) : insideAlone(task, variable));
      out = values.map((value) => holding(node.states!, value));
    }
    if (!isWanted || set !== undefined) {
      const step = stepOf(sampling, variable, { known: { set } });
      draws.columns[index] = columnsFor(task.group, variable, out);
      const noise = Array.from({ length: step.noises }, (_, i) => evenNoise(DRAWS, index, OWN + i));
      step.run(draws, noise);
    }
    // Tables too read any number of a state, whatever led to the state.
    const inside = laws.get(index) ?? task.address.contents?.get(nodeKey(node));
    draws.columns[index] = columnsOf(variable, out, inside);
  }
  return laws;
}

const alone = new WeakMap<ModelNode, StateInside>();

/** For a law that depends on nothing. */
function insideAlone(task: GroupTask, variable: Variable): StateInside {
  const { node } = variable;
  const known = task.setting.constants.has(nodeKey(node)) ? undefined : alone.get(node);
  const inside = known ?? insideOf(node, valuesOnLine(task, variable, [], DRAWS_ALONE));
  if (!task.setting.constants.has(nodeKey(node))) alone.set(node, inside);
  return inside;
}

/** The values of a variable as if it stood on the number line. */
function valuesOnLine(
  { group, setting }: GroupTask,
  variable: Variable,
  parents: ParentColumns[],
  count: number,
): Float64Array {
  const values = new Float64Array(count);
  const noise = evenNoise(count, variable.index, OWN);
  const onLine = { ...variable, node: { ...variable.node, states: undefined } };
  variableColumns(group, onLine, setting, NOTHING_OUTSIDE).draw(values, noise, parents, count);
  const { table, states } = variable.node;
  if (table.kind === 'expressions' && table.expressions.some(({ kind }) => kind !== 'value')) return values;
  // What is calculated beyond all states counts as the end of the last one there.
  const [least, greatest] = [states!.lower![0], states!.upper![states!.upper!.length - 1]];
  return values.map((value) => Math.min(greatest, Math.max(least, value)));
}

/** Positions of states with numbers inside of them. */
function columnsOf(
  { index, node }: Variable,
  out: Float64Array,
  inside: StateInside | undefined,
): ParentColumns {
  const { states } = node;
  if (!states?.lower) return states ? { states: out, numbers: out } : { numbers: out };
  const numbers = new Float64Array(out.length);
  const places = evenShares(out.length, index, PLACES);
  numbersInside(numbers, out, places, { ...node, states: { ...states, inside } }, out.length);
  return { states: out, numbers };
}

/** The state of a value; those that lie beyond all states belong to the last one there. */
function holding(states: NodeStates, value: number): number {
  const state = stateHolding(states, value);
  if (state >= 0 || Number.isNaN(value)) return state;
  return value < states.lower![0] ? 0 : states.labels.length - 1;
}

const SEED = 1;
/** What random numbers are for. */
const PLACES = 1;
const ALONE = 2;
const OWN = 3;

function evenNoise(count: number, node: number, purpose: number): Float64Array {
  return evenShares(count, node, purpose).map((share) => standardNormalQuantile(share));
}

/** The middles of equal parts of a whole, in random order. */
function evenShares(count: number, node: number, purpose: number): Float64Array {
  const { uniform } = randomStream({ seed: SEED, node, purpose });
  const shares = new Float64Array(count);
  for (let i = 0; i < count; i++) {
    const other = Math.floor(uniform() * (i + 1));
    shares[i] = shares[other];
    shares[other] = (i + 0.5) / count;
  }
  return shares;
}

/** Numbers that stand for equal shares of the values in each state; `before`: where there are none. */
function insideOf({ states, type }: ModelNode, drawn: Float64Array, before?: StateInside): StateInside {
  const values = drawn.filter(Number.isFinite).sort();
  const half = type === 'IntegerInterval' ? 0.5 : 0;
  return states!.labels.map((_, state) => {
    const from = firstAbove(values, states!.lower![state] - half);
    const to = firstAbove(values, states!.upper![state] + half);
    return equalShares(values.subarray(from, to)) ?? before?.[state];
  });
}

/** Position of the first of ascending numbers that lies above a limit; their number where none does. */
function firstAbove(numbers: Float64Array, limit: number): number {
  let [from, to] = [0, numbers.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (numbers[middle] > limit) to = middle;
    else from = middle + 1;
  }
  return from;
}

/** Fewer tell nothing of how far they reach. */
const LEAST_VALUES = 3;

/** Means of equal shares of ascending values; where values come again and again the middle ones. */
function equalShares(values: Float64Array): Float64Array | undefined {
  const { length } = values;
  if (length < LEAST_VALUES) return undefined;
  const areSingle = new Set(values).size < Math.min(length, NUMBERS) / 2;
  return Float64Array.from({ length: NUMBERS }, (_, k) => {
    const [from, to] = [(k * length) / NUMBERS, ((k + 1) * length) / NUMBERS];
    if (areSingle || Math.floor(from) === Math.ceil(to) - 1) return values[Math.floor((from + to) / 2)];
    let sum = 0;
    for (let i = Math.floor(from); i < to; i++) sum += (Math.min(to, i + 1) - Math.max(from, i)) * values[i];
    return sum / (to - from);
  });
}
