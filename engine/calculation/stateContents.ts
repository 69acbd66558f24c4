import { standardNormalQuantile } from '../../common/laws/standardNormal';
import type {
  GroupAddress,
  GroupAnswer,
  GroupTask,
  JointDraws,
  StateContents,
} from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import type {
  CalculationGroup,
  CaseSetting,
  EngineModel,
  ModelNode,
  NodeStates,
  Variable,
} from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import type { NodeExpression } from '../document/nodeExpression';
import { preparedGroup } from '../document/preparedGroup';
import { stateHolding } from '../document/states';
import { evenNumbers, isEndless, meanInside, numbersInside } from '../expressions/stateNumbers';
import { type ParentColumns, variableColumns } from '../expressions/variableColumns';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { randomStream } from '../numeric/random';
import { emptyDraws } from '../particles/plan';
import { withRareStatesRaised } from '../particles/raisedStates';
import { rangeDraws } from '../particles/ranges';
import { columnsFor, type Sampling, samplingOf } from '../particles/sampling';
import { ancestorsOf } from '../particles/solving';
import { type Step, stepOf } from '../particles/steps';
import { equalWeightIndex } from '../results/equalWeights';
import { distributionOf, sharesOf } from '../results/nodeResult';
import { Refusal } from '../work/refusal';
import { neverStop } from '../work/stop';
import { isCoarse } from './coarseStates';

/** Numbers that stand for equal shares of what lies in a state. */
const NUMBERS = 200;
/** Draws that tell what laws put into states; more where a law depends on nothing. */
export const DRAWS = 4000;
const DRAWS_ALONE = 50_000;
/** For each state that hardly any of them reaches. */
const DRAWS_RARE = 1000;

type StateInside = NonNullable<NodeStates['inside']>;

/** By variable; nothing for those that can't be drawn yet. */
type Laws = ReadonlyMap<number, StateInside>;

/**
 * What lies in states that tell too little of it: in those of a node of which one has no end, or that are very wide, by the
 * node's own law, in one whose number the case knows that number. `isOpen`: a solution of the group tells it better. `left`: variables that need no states.
 */
export function stateContents(
  task: GroupTask,
  left: ReadonlySet<number> = new Set(),
): {
  contents: StateContents;
  isOpen: boolean;
  setting: CaseSetting;
} {
  const { group, setting, feeds } = task;
  const wanted = lawfulVariables(task).filter(({ index }) => !feeds.has(index) && !left.has(index));
  const isFound = ({ as }: Variable) => as.some((node) => setting.findings.has(nodeKey(node)));
  const laws: Laws = wanted.length ? priorLaws(task, wanted) : new Map();
  const moving = wanted.filter(({ parents }) => parents.length);
  return {
    contents: contentsBy(task, laws),
    isOpen:
      moving.some(({ index }) => !laws.has(index)) || (moving.length > 0 && group.variables.some(isFound)),
    setting: settingBy(task, laws),
  };
}

/** The case, with ranges found that weigh each state by how much of what lies in it they hold. */
function settingBy({ group, setting, address }: GroupTask, laws: Laws): CaseSetting {
  const findings = new Map(setting.findings);
  for (const { index, node, as } of rangedVariables(group)) {
    const law = laws.get(index) ?? address.contents?.get(nodeKey(node));
    for (const key of law ? as.map(nodeKey) : []) {
      const finding = findings.get(key);
      if (finding?.kind !== 'likelihood' || !finding.range) continue;
      const { lower, upper } = finding.range;
      const weights = finding.weights.map((weight, state) => {
        const numbers = law![state];
        if (!numbers || !weight) return weight;
        // So few that none of the numbers stands for them are possible all the same.
        return Math.max(0.5, numbers.filter((x) => x >= lower && x <= upper).length) / numbers.length;
      });
      findings.set(key, { ...finding, weights });
    }
  }
  return { ...setting, findings };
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
    const inside = insideKnown(variable, task.setting) ?? laws.get(index) ?? variable.node.states?.inside;
    const column = columns.get(index) ?? columnsOf(variable, drawn(variable), inside);
    columns.set(index, column);
    return column;
  };
  let isRead = false;
  for (const variable of lawfulVariables(task)) {
    const { index, parents, node, children } = variable;
    const states = node.states!;
    if (feeds.has(index) || !parents.length) continue;
    const read = parents.map(columnFor);
    // What is known of the variable's state, by itself or by others below it, is known of its number.
    const values = draws
      ? valuesInStates(task, variable, read, drawn(variable))
      : valuesByLaw(task, variable, read, read[0].numbers.length);
    const inside = insideOf(node, values, states.inside);
    laws.set(index, inside);
    isRead ||= children.length > 0 && hasMoved(states, inside, values);
  }
  return { contents: contentsBy(task, laws), isRead };
}

/** How far the mean may be off for taking from draws what lies in the states. Nothing where they say it all. */
export function contentsError({ inside }: NodeStates, shares: ArrayLike<number>): number | undefined {
  if (!inside) return undefined;
  const variance = inside.reduce((sum, numbers, state) => {
    if (!numbers) return sum;
    const mean = numbers.reduce((total, x) => total + x, 0) / numbers.length;
    const squares = numbers.reduce((total, x) => total + (x - mean) ** 2, 0);
    return sum + (shares[state] * squares) / numbers.length;
  }, 0);
  return 2 * Math.sqrt(variance / DRAWS);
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

/** The variable's number, where the case knows it, whatever its law says. */
function insideKnown(variable: Variable, setting: CaseSetting): StateInside | undefined {
  const { lower, upper } = foundIn(variable, setting) ?? {};
  return lower === undefined || lower !== upper
    ? undefined
    : variable.node.states?.labels.map(() => Float64Array.of(lower));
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

/** Those of which a state has no end, or that are too wide to be read evenly, but the law tells what lies there. */
export function lawfulVariables(task: GroupTask): Variable[] {
  const numbered = numberedVariables(task);
  const coarse = numbered.some(isClosed) ? coarseNodes(task) : undefined;
  return numbered.filter((variable) => !isClosed(variable) || coarse!.has(nodeKey(variable.node)));
}

/** Those whose own law or formula gives a number, whatever their states are. */
export function numberedVariables({ group }: GroupTask): Variable[] {
  return rangedVariables(group).filter(isNumbered);
}

function isNumbered({ copies, node: { table } }: Variable) {
  return (
    copies || (table.kind === 'expressions' && table.expressions.every(({ kind }) => NUMBERED.has(kind)))
  );
}

function isClosed({ node: { states } }: Variable) {
  return !states!.labels.some((_, state) => isEndless(states!, state));
}

const KEPT = 4;

/** What was made for these constants, and what else `key` names, is kept for further cases. */
function keptFor<Made>(
  kept: WeakMap<object, Map<string, Made>>,
  holder: object,
  key: string,
  make: () => Made,
): Made {
  const known = kept.get(holder) ?? new Map<string, Made>();
  kept.set(holder, known);
  const made = known.get(key) ?? make();
  known.delete(key);
  known.set(key, made);
  if (known.size > KEPT) known.delete(known.keys().next().value!);
  return made;
}

function traceOf({ constants, interventions }: CaseSetting) {
  return JSON.stringify([[...interventions], [...constants].map(([node, values]) => [node, [...values]])]);
}

/** What is known of the states that earlier groups pass on. All else is found out for each case. */
export function contentsOfSources(
  model: EngineModel,
  { place, feeds, contents }: GroupAddress,
): StateContents {
  const { variables } = preparedGroup(model, place).group;
  const fed = new Set([...feeds.keys()].map((index) => nodeKey(variables[index].node)));
  return new Map([...(contents ?? [])].filter(([node]) => fed.has(node)));
}

const coarse = new WeakMap<object, Map<string, ReadonlySet<string>>>();
/** Draws that tell whether states are fine. */
const LOOKS = 400;

/**
 * Nodes whose closed states are too wide to be read evenly, whatever is found or done: so all cases read a node alike. Those
 * that can't be drawn yet are among them.
 */
function coarseNodes({ group: { model }, address }: GroupTask): ReadonlySet<string> {
  const { group, numbers } = preparedGroup(model, address.place);
  // A number that a link passes is no do().
  const passed = new Set(numbers.flatMap(({ name, target }) => (name === undefined ? nodeKey(target) : [])));
  const setting: CaseSetting = {
    ...address.setting,
    findings: new Map(),
    interventions: new Map([...address.setting.interventions].filter(([node]) => passed.has(node))),
  };
  const contents = contentsOfSources(model, address);
  const holder = address.feeds.size ? address.feeds : group;
  return keptFor(coarse, holder, traceOf(setting), () => {
    const task = groupTask(model, { ...address, setting, contents, without: undefined, onLine: undefined });
    const closed = rangedVariables(task.group).filter(
      (variable) => isClosed(variable) && isNumbered(variable) && !task.feeds.has(variable.index),
    );
    const found = new Set(closed.map(({ node }) => nodeKey(node)));
    const told = ({ node }: Variable, values: Float64Array) => {
      if (isCoarse(node, values)) return insideOf(node, values);
      found.delete(nodeKey(node));
      return [];
    };
    lawsFromDraws(task, closed, { count: LOOKS, draw: valuesOnLine, told });
    return found;
  });
}

const prior = new WeakMap<object, Map<string, Laws>>();

/** What the laws of these variables put into their states without findings. */
function priorLaws(task: GroupTask, wanted: Variable[]): Laws {
  const told: Draft['told'] = (variable, values, parents, weight) => {
    const { node } = variable;
    const drawn = () => (weight.some(Boolean) ? insideWeighed(node, values, weight) : insideOf(node, values));
    return withRareStates(task, variable, parents, parents.length ? drawn() : insideAlone(task, variable));
  };
  const make = () => lawsFromDraws(task, wanted, { count: DRAWS, draw: valuesByLaw, told, showsRare: true });
  return task.feeds.size ? make() : keptFor(prior, task.group, traceOf(task.setting), make);
}

interface Draft {
  count: number;
  draw: typeof valuesOnLine;
  /** What values of a variable say of its states; `weight`: logarithms of what each of them counts. */
  told(variable: Variable, values: Float64Array, parents: ParentColumns[], weight: Float64Array): StateInside;
  /** Rare states above are drawn more often and weighed less: what only they lead to may matter most. */
  showsRare?: boolean;
}

function lawsFromDraws(task: GroupTask, wanted: Variable[], draft: Draft): Laws {
  const { count, draw, told } = draft;
  const { variables } = task.group;
  const sampling = samplingFor(task);
  const withoutFindings = { ...task.setting, findings: new Map() };
  const draws = emptyDraws(count, { seed: SEED, group: task.address.place }, neverStop);
  const needed = ancestorsOf(
    variables,
    wanted.map(({ index }) => index),
  );
  const laws = new Map<number, StateInside>();
  const plainStep = (variable: Variable) =>
    stepOf(sampling, variable, { known: { set: sampling.known[variable.index].set } });
  const causes = variables.filter((each) => needed.has(each.index) && !wanted.includes(each));
  const raised = draft.showsRare ? raisedSteps(sampling, causes, plainStep, count) : undefined;
  const drawn = (variable: Variable): ParentColumns => {
    const { index, parents, node } = variable;
    const { set } = sampling.known[index];
    const read = parents.map((parent) => draws.columns[parent]);
    let out = new Float64Array(count);
    const isWanted = wanted.includes(variable);
    if (isWanted) {
      const values = draw(task, variable, read, count);
      laws.set(index, told(variable, values, read, draws.weight));
      out = values.map((value) => holding(node.states!, value));
    }
    if (!isWanted || set !== undefined) {
      const step = raised?.get(index) ?? plainStep(variable);
      draws.columns[index] = columnsFor(task.group, variable, out);
      const noise = Array.from({ length: step.noises }, (_, i) => evenNoise(read, count, index, OWN + 2 * i));
      step.run(draws, noise);
    }
    // Tables too read any number of a state, whatever led to the state.
    const inside =
      insideKnown(variable, withoutFindings) ?? laws.get(index) ?? task.address.contents?.get(nodeKey(node));
    return columnsOf(variable, out, inside);
  };
  for (const variable of variables) {
    const { index, parents } = variable;
    if (!needed.has(index) || !parents.every((parent) => draws.columns[parent])) continue;
    try {
      draws.columns[index] = drawn(variable);
    } catch (error) {
      // What is learned from data has no law yet. Whatever else is wrong is told when the group is solved.
      if (!(error instanceof Refusal)) throw error;
      delete draws.columns[index];
    }
  }
  return laws;
}

/** By variable. None where something can't be drawn yet: that is told when the group is solved. */
function raisedSteps(
  sampling: Sampling,
  variables: readonly Variable[],
  plainStep: (variable: Variable) => Step,
  count: number,
): Map<number, Step> | undefined {
  try {
    const steps = withRareStatesRaised(sampling, variables.map(plainStep), count);
    return new Map(steps.map((step) => [step.variable.index, step]));
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/**
 * The same with what the law puts into states that hardly any draw reached. One without an end stays a guess where the law has
 * parents: of a rare cause that none of the draws shows, much greater values may lie there.
 */
function withRareStates(
  task: GroupTask,
  variable: Variable,
  parents: ParentColumns[],
  inside: StateInside,
): StateInside {
  const states = variable.node.states!;
  return inside.map((numbers, state) => {
    const [lower, upper] = [states.lower![state], states.upper![state]];
    if (numbers || lower === upper || (parents.length && isEndless(states, state))) return numbers;
    const drawn = drawnWithin(task, variable, parents, [lower, upper], DRAWS_RARE);
    if (!drawn) return undefined;
    const most = Math.max(...drawn.weight.filter((each) => each > -Infinity));
    if (most === -Infinity) return undefined;
    const weights = drawn.weight.map((each) => (each > -Infinity ? Math.exp(each - most) : 0));
    const alike = equalWeightIndex({ count: DRAWS_RARE, weights }, SEED, 0);
    return equalShares((alike ? gathered(drawn.values, alike) : drawn.values).sort());
  });
}

const alone = new WeakMap<ModelNode, StateInside>();

/** For a law that depends on nothing. */
function insideAlone(task: GroupTask, variable: Variable): StateInside {
  const { node } = variable;
  const known = task.setting.constants.has(nodeKey(node)) ? undefined : alone.get(node);
  const inside = known ?? insideOf(node, valuesOnLine(task, variable, [], DRAWS_ALONE, noiseAlone()));
  if (!task.setting.constants.has(nodeKey(node))) alone.set(node, inside);
  return inside;
}

let ascending: Float64Array | undefined;

function noiseAlone(): Float64Array {
  ascending ??= Float64Array.from({ length: DRAWS_ALONE }, (_, i) =>
    standardNormalQuantile((i + 0.5) / DRAWS_ALONE),
  );
  return ascending;
}

/** The values that a variable has in its states. */
function valuesByLaw(
  task: GroupTask,
  variable: Variable,
  parents: ParentColumns[],
  count: number,
): Float64Array {
  const [least, greatest] = outerEnds(variable);
  const isCut = least > -Infinity || greatest < Infinity;
  const cut = isCut ? drawnWithin(task, variable, parents, [least, greatest], count) : undefined;
  return cut?.values ?? valuesOnLine(task, variable, parents, count);
}

/** The same as if it stood on the number line: those of a law may lie beyond all states. */
function valuesOnLine(
  { group, setting }: GroupTask,
  variable: Variable,
  parents: ParentColumns[],
  count: number,
  noise = evenNoise(parents, count, variable.index, OWN),
): Float64Array {
  const { copies, node } = variable;
  const values = new Float64Array(count);
  const onLine = { ...variable, node: { ...node, states: undefined } };
  variableColumns(group, onLine, setting, NOTHING_OUTSIDE).draw(values, noise, parents, count);
  const isValue =
    node.table.kind === 'expressions' && node.table.expressions.every(({ kind }) => kind === 'value');
  if (!copies && !isValue) return values;
  // What is calculated beyond all states counts as the end of the last one there.
  const [least, greatest] = outerEnds(variable);
  return values.map((value) => Math.min(greatest, Math.max(least, value)));
}

function outerEnds({ node: { states } }: Variable): [least: number, greatest: number] {
  const { lower, upper } = states!;
  return [lower![0], upper![upper!.length - 1]];
}

const samplings = new WeakMap<GroupTask, Sampling>();

function samplingFor(task: GroupTask): Sampling {
  const sampling = samplings.get(task) ?? samplingOf(task);
  samplings.set(task, sampling);
  return sampling;
}

/** Draws of a variable's law within a range, with the logarithm of its probability; NaN where it has no law. */
function drawnWithin(
  task: GroupTask,
  variable: Variable,
  parents: ParentColumns[],
  [lower, upper]: [number, number],
  count: number,
) {
  const onLine = { ...variable, node: { ...variable.node, states: undefined } };
  const draw = rangeDraws(samplingFor(task), onLine, [{ lower, upper, weight: 1 }]);
  const [values, weight] = [new Float64Array(count), new Float64Array(count)];
  draw?.(values, weight, evenNoise(parents, count, variable.index, OWN), parents, count);
  return draw && { values, weight };
}

/** The value of a variable in each draw, whose state there is known. */
function valuesInStates(
  task: GroupTask,
  variable: Variable,
  parents: ParentColumns[],
  own: Float64Array,
): Float64Array {
  const { lower, upper, labels } = variable.node.states!;
  // Numbers that were drawn together with the state fit it, so the law is only cut to it.
  const isCut = parents.some(({ states }) => !states);
  const onLine = { ...variable, node: { ...variable.node, states: undefined } };
  const values = isCut
    ? new Float64Array(own.length).fill(Number.NaN)
    : valuesThatFit(task, variable, parents, own, MOST_USES);
  for (let state = 0; state < labels.length; state++) {
    const rows = Int32Array.from(own.keys()).filter((i) => own[i] === state && Number.isNaN(values[i]));
    if (!rows.length) continue;
    const range = { lower: lower![state], upper: upper![state], weight: 1 };
    const draw = rangeDraws(samplingFor(task), onLine, [range]);
    if (!draw) return valuesThatFit(task, variable, parents, own);
    const given = parents.map(({ states, numbers }) => ({
      states: states && gathered(states, rows),
      numbers: gathered(numbers, rows),
    }));
    const found = new Float64Array(rows.length);
    const noise = evenNoise(given, rows.length, variable.index, OWN);
    draw(found, new Float64Array(rows.length), noise, given, rows.length);
    for (const [i, row] of rows.entries()) values[row] = found[i];
  }
  return values;
}

/** So often a value may stand for others that are alike: in a rare state it would soon be the only one. */
const MOST_USES = 20;

/**
 * The parents' states fit the variable's, but not the numbers inside of them, which may lead to another state: each draw takes
 * a value in its own state from those that agree in the parents' states, NaN where there are too few.
 */
function valuesThatFit(
  task: GroupTask,
  variable: Variable,
  parents: ParentColumns[],
  own: Float64Array,
  mostUses = Infinity,
): Float64Array {
  const states = variable.node.states!;
  const above = combinationsOf(parents, own.length);
  const keyOf = (i: number, state: number) => above[i] * (states.labels.length + 1) + state + 1;
  const found = new Map<number, { values: number[]; taken: number }>();
  for (const [i, value] of valuesByLaw(task, variable, parents, own.length).entries()) {
    const key = keyOf(i, holding(states, value));
    const alike = found.get(key);
    if (alike) alike.values.push(value);
    else found.set(key, { values: [value], taken: 0 });
  }
  return own.map((state, i) => {
    const alike = found.get(keyOf(i, state));
    if (!alike || alike.taken >= mostUses * alike.values.length) return Number.NaN;
    return alike.values[alike.taken++ % alike.values.length];
  });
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
const MOST_STATES = 1e6;
/** What random numbers are for. */
const PLACES = 1;
const ALONE = 2;
const OWN = 3;

/** Even among all draws, and among those of each combination of the parents' states. */
function evenNoise(
  parents: readonly ParentColumns[],
  count: number,
  node: number,
  purpose: number,
): Float64Array {
  const shares = evenShares(count, node, purpose);
  if (!parents.some(({ states }) => states)) return shares.map((share) => standardNormalQuantile(share));
  const alike = new Map<number, number[]>();
  for (const [i, combination] of combinationsOf(parents, count).entries()) {
    const rows = alike.get(combination);
    if (rows) rows.push(i);
    else alike.set(combination, [i]);
  }
  const inPart = evenShares(count, node, purpose + 1);
  const noise = new Float64Array(count);
  for (const rows of alike.values()) {
    rows.sort((a, b) => shares[a] - shares[b]);
    for (const [i, row] of rows.entries())
      noise[row] = standardNormalQuantile((i + inPart[row]) / rows.length);
  }
  return noise;
}

/** A number for each combination of the parents' states: draws that agree in all have the same. */
function combinationsOf(parents: readonly ParentColumns[], count: number): Int32Array {
  const found = new Int32Array(count);
  for (const { states } of parents) {
    if (!states) continue;
    const numbers = new Map<number, number>();
    for (let i = 0; i < count; i++) {
      const pair = found[i] * MOST_STATES + states[i];
      const number = numbers.get(pair) ?? numbers.size;
      numbers.set(pair, number);
      found[i] = number;
    }
  }
  return found;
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
export function insideOf(
  { states }: Pick<ModelNode, 'states'>,
  drawn: Float64Array,
  before?: StateInside,
): StateInside {
  const { labels, lower, upper } = states!;
  const values = finiteInOrder(drawn);
  const held = labels.map(() => [0, 0]);
  for (let i = 0, state = -1; i < values.length; i++) {
    const value = values[i];
    if (!(value > lower![state] && value < upper![state])) state = stateHolding(states!, value);
    if (state < 0) continue;
    if (!held[state][1]) held[state][0] = i;
    held[state][1] = i + 1;
  }
  return held.map(([from, to], state) => equalShares(values.subarray(from, to)) ?? before?.[state]);
}

/** The same of values that count differently. */
function insideWeighed(
  { states }: Pick<ModelNode, 'states'>,
  values: Float64Array,
  weight: Float64Array,
): StateInside {
  const held = states!.labels.map((): number[] => []);
  for (const [i, value] of values.entries()) {
    if (Number.isFinite(value) && weight[i] > -Infinity) held[stateHolding(states!, value)]?.push(i);
  }
  return held.map((rows) => {
    if (rows.length < LEAST_VALUES) return undefined;
    rows.sort((a, b) => values[a] - values[b]);
    const shares = Float64Array.from(rows, (row) => Math.exp(weight[row]));
    const part = shares.reduce((sum, share) => sum + share, 0) / NUMBERS;
    const areSingle = new Set(rows.map((row) => values[row])).size < Math.min(rows.length, NUMBERS) / 2;
    // What lies below a value counts up to here, and what it adds to the numbers before it.
    let [below, sum, i] = [0, 0, 0];
    const upTo = (end: number) => {
      while (i < rows.length - 1 && below + shares[i] < end) {
        sum += shares[i] * values[rows[i]];
        below += shares[i++];
      }
      return sum + (end - below) * values[rows[i]];
    };
    return Float64Array.from({ length: NUMBERS }, (_, k) => {
      if (areSingle) {
        upTo((k + 0.5) * part);
        return values[rows[i]];
      }
      const before = upTo(k * part);
      return (upTo((k + 1) * part) - before) / part;
    });
  });
}

/** The finite numbers among them, ascending. */
function finiteInOrder(drawn: Float64Array): Float64Array {
  const values = new Float64Array(drawn.length);
  let [count, isAscending] = [0, true];
  for (let i = 0; i < drawn.length; i++) {
    if (!Number.isFinite(drawn[i])) continue;
    isAscending &&= !(drawn[i] < values[count - 1]);
    values[count++] = drawn[i];
  }
  const finite = values.subarray(0, count);
  return isAscending ? finite : finite.sort();
}

/** Fewer tell nothing of how far they reach. */
const LEAST_VALUES = 3;

/** Means of equal shares of ascending values; where values come again and again the middle ones. */
function equalShares(values: Float64Array): Float64Array | undefined {
  const { length } = values;
  if (length < LEAST_VALUES) return undefined;
  const most = Math.min(length, NUMBERS) / 2;
  let distinct = 1;
  for (let i = 1; i < length && distinct < most; i++) if (values[i] !== values[i - 1]) distinct++;
  const areSingle = distinct < most;
  return Float64Array.from({ length: NUMBERS }, (_, k) => {
    const [from, to] = [(k * length) / NUMBERS, ((k + 1) * length) / NUMBERS];
    if (areSingle || Math.floor(from) === Math.ceil(to) - 1) return values[Math.floor((from + to) / 2)];
    let sum = 0;
    for (let i = Math.floor(from); i < to; i++) sum += (Math.min(to, i + 1) - Math.max(from, i)) * values[i];
    return sum / (to - from);
  });
}
