import { sameValues } from './calculationGroup';
import { cutTable, evenly } from './cutTable';
import { isSingleState, overlaps, piecesFound, reachOf } from './foundRanges';
import type { GroupTask } from './groupAnswer';
import type {
  CalculationGroup,
  CaseSetting,
  EngineModel,
  Finding,
  HardFinding,
  ModelNode,
  ModelTable,
  NodeStates,
  Variable,
  WeighedRange,
} from './networkModel';
import { hidden, nodeKey } from './networkModel';
import { sourceOf } from './numberNodes';
import { closedRange, endsOf, isEndless, isNumber, stateHolding } from './states';

/** What a case says of nodes that are numbers, told by numbers and ranges: for the variables that `withNumberNodes` has made. */
export function settingOfNumbers(group: CalculationGroup, setting: CaseSetting): CaseSetting {
  const findings = new Map(setting.findings);
  const interventions = new Map(setting.interventions);
  const constants = new Map(setting.constants);
  for (const key of new Set([...findings.keys(), ...interventions.keys()])) {
    const known = numberNode(group, key);
    if (!known) continue;
    const { node, isFirst, state } = known;
    const ofState = nodeKey(hidden(node));
    const [found, set] = [findings.get(key), interventions.get(key)];
    if (set?.kind === 'state') {
      const value = numberTold(node.states!, set);
      if (value === undefined) interventions.delete(key);
      else interventions.set(key, { kind: 'value', value });
      if (state) interventions.set(ofState, { kind: 'state', state: set.state });
    }
    if (!found || found.kind === 'value' || found.kind === 'ranges') continue;
    const certain = certainState(found, node.states!);
    const value = found.kind === 'state' ? numberTold(node.states!, found) : undefined;
    const isOfState = isFirst && !(found.kind === 'likelihood' && found.ranges);
    // A value that is a state by itself follows from it, and is as likely.
    const isState = isFirst && value !== undefined && isSingleState(node.states!, certain!);
    if (isState && !set) interventions.set(key, { kind: 'value', value });
    if (value !== undefined && !isState) findings.set(key, { kind: 'value', value });
    else if (isOfState) findings.delete(key);
    else findings.set(key, { kind: 'ranges', ranges: rangesOf(found, node.states!) });
    if (isOfState)
      findings.set(ofState, found.kind === 'state' ? { kind: 'state', state: found.state } : found);
    // The state follows from the number. Where it is known, what goes by it is cut off.
    else if (state && !isFirst && !set && certain !== undefined)
      interventions.set(ofState, { kind: 'state', state: certain });
  }
  for (const [key, values] of setting.constants) {
    const known = numberNode(group, key);
    if (known?.isFirst) constants.set(nodeKey(hidden(known.node)), values);
  }
  return { ...setting, findings, interventions, constants };
}

/** A node of that key which is a number in the group. `isFirst`: its state has the table. */
function numberNode({ variables, positions }: CalculationGroup, key: string) {
  const variable = variables[positions.get(key) ?? -1];
  const node = variable?.as.find((each) => nodeKey(each) === key);
  if (!node || variable.node.states || !isNumber(node)) return undefined;
  const { state, index } = variable;
  return { variable, node, state: variables[state ?? -1], isFirst: state !== undefined && state < index };
}

/** The number that was told, or the only one of the state. */
export function numberTold({ lower, upper }: NodeStates, known: HardFinding): number | undefined {
  if (known.kind === 'value') return known.value;
  const { state, value } = known;
  return value ?? (lower![state] === upper![state] ? lower![state] : undefined);
}

/** The only state that a finding leaves. */
function certainState(
  found: Exclude<Finding, { kind: 'value' | 'ranges' }>,
  states: NodeStates,
): number | undefined {
  if (found.kind === 'state') return found.state;
  // The end of a range may belong to the next state, and be likely by itself.
  const [least, greatest] = endsOf(states);
  const left = found.ranges
    ? found.ranges
        .filter(({ weight }) => weight > 0)
        .flatMap(({ lower, upper }) => [Math.max(lower, least), Math.min(upper, greatest)])
        .map((end) => stateHolding(states, end))
    : [...found.weights.keys()].filter((state) => found.weights[state] > 0);
  return new Set(left).size === 1 ? left[0] : undefined;
}

/** Where the number lies by a finding on its node. */
export function rangesOf(
  found: Exclude<Finding, { kind: 'value' | 'ranges' }>,
  states: NodeStates,
): WeighedRange[] {
  const { lower, upper } = states;
  // A number between two states belongs to a single one of them, as `stateHolding` says.
  const isRange = (state: number) => lower![state] < upper![state];
  if (found.kind === 'likelihood' && found.ranges) {
    const isBetween = (value: number) => {
      const state = stateHolding(states, value);
      return isRange(state) && upper![state - 1] === value;
    };
    return found.ranges.map((range) => {
      if (range.lower < range.upper || !isBetween(range.lower)) return range;
      const value = nextTo(range.lower, 1);
      return { ...range, lower: value, upper: value };
    });
  }
  const weight = (state: number) =>
    found.kind === 'state' ? Number(state === found.state) : found.weights[state];
  const ranges = Array.from(lower!, (from, state) => {
    const to = upper![state];
    const isTakenBelow = isRange(state) && upper![state - 1] === from && !isRange(state - 1);
    const isTakenAbove = isRange(state) && lower![state + 1] === to;
    return {
      lower: isTakenBelow ? nextTo(from, 1) : from,
      upper: isTakenAbove ? nextTo(to, -1) : to,
      weight: weight(state),
    };
  });
  return ranges.filter((range) => range.weight > 0);
}

/** Of a distance from 0, also the square is one. */
const LEAST = 1e-150;

/** So much of itself from any number, the next one is the nearest. */
const NEXT = 0.7 * Number.EPSILON;

/** The number next to it, above or below. */
export function nextTo(x: number, way: 1 | -1): number {
  return x + way * Math.max(LEAST, Math.abs(x) * NEXT);
}

/** A variable whose state has the table, with its states cut to what the case knows of the number. */
export function asKnown(
  variable: Variable,
  { group, setting }: Pick<GroupTask, 'group' | 'setting'>,
): Variable {
  const { as, index, state } = variable;
  const isFirst = state !== undefined && state < index;
  const node = isFirst ? as.find(isNumber) : variable.node;
  if (!node || !isNumber(node)) return variable;
  const found = foundOf(as, group.model, setting);
  if (!found.length) return variable;
  const within = found.reduce(overlaps).filter(({ weight }) => weight > 0);
  const states = node.states!;
  const pieces = states.labels.map((_, state) => piecesFound(node, states, state, within));
  // How likely a state without an end is beside others hangs on its width, which is a guess.
  const isOnly = pieces.filter(({ length }) => length).length < 2;
  const ranges = states.labels.map((_, state): [number, number] => {
    const [from, to] = [states.lower![state], states.upper![state]];
    const held = within.filter(({ lower, upper }) => lower <= to && upper >= from);
    if (!isOnly || !held.length) return [from, to];
    return [
      Math.max(from, Math.min(...held.map(({ lower }) => lower))),
      Math.min(to, Math.max(...held.map(({ upper }) => upper))),
    ];
  });
  const [lower, upper] = [0, 1].map((end) => Float64Array.from(ranges, (range) => range[end]));
  const known = { ...node, states: { ...states, lower, upper, pieces } };
  return isFirst
    ? { ...variable, as: as.map((each) => (each === node ? known : each)) }
    : { ...variable, node: known };
}

/** The ranges in which the number of some nodes was found, or that of the node from which a link takes their states. */
function foundOf(as: readonly ModelNode[], model: EngineModel, { findings, interventions }: CaseSetting) {
  const found: WeighedRange[][] = [];
  const asked = new Set(as.map((node) => (node.index < 0 ? hidden(node) : node)));
  for (const node of asked) {
    const set = interventions.get(nodeKey(node));
    const known = set ?? findings.get(nodeKey(node));
    const ranges = known && rangesFound(known);
    const source = set || ranges ? undefined : sourceOf(model, node);
    if (ranges) found.push(...ranges);
    else if (source && sameValues(node, source)) asked.add(source);
  }
  return found;
}

/** The ranges in which a number was found, where that says more than its state; in a list of their own. */
function rangesFound(known: Finding): [WeighedRange[]] | undefined {
  if (known.kind === 'ranges' || known.kind === 'likelihood') return known.ranges && [known.ranges];
  const { value } = known;
  return value === undefined ? undefined : [[{ lower: value, upper: value, weight: 1 }]];
}

/**
 * The logarithm of how dense the numbers are that were found in states of which nothing more is calculated: so that a finding
 * weighs the same whatever else is read of its node.
 */
export function densityInStates({ variables }: CalculationGroup, { findings, interventions }: CaseSetting) {
  let sum = 0;
  for (const { node, as } of findings.size ? variables : []) {
    if (!isNumber(node) || as.some((each) => interventions.has(nodeKey(each)))) continue;
    const found = as.map((each) => findings.get(nodeKey(each))).find((each) => each?.kind === 'state');
    if (found?.kind !== 'state' || found.value === undefined) continue;
    const { state, value } = found;
    const [lower, upper] = reachOf(node.states!, state, [{ lower: value, upper: value }]);
    sum -= Math.log(upper - lower + Number(node.type === 'IntegerInterval') || 1);
  }
  return sum;
}

const made = new WeakMap<CalculationGroup, Map<string, CalculationGroup>>();
const KEPT = 4;

/**
 * The group in which numbers that do() sets to a range lie evenly in it; where that has no end, as their own law has it there.
 * Those of open states reach to what was found of them. `fed`: variables whose law an earlier group tells.
 */
export function withRangesSet(
  group: CalculationGroup,
  { interventions, findings }: Pick<CaseSetting, 'interventions' | 'findings'>,
  fed: { has(index: number): boolean },
): CalculationGroup {
  const set = new Map<number, RangeSet | Reach>();
  for (const [key, known] of interventions) {
    const found = numberNode(group, key);
    if (!found || found.isFirst || known.kind !== 'state') continue;
    if (numberTold(found.node.states!, known) === undefined) {
      const { index } = found.variable;
      set.set(index, { state: known.state, isFed: fed.has(index) });
    }
  }
  for (const [key, known] of findings) {
    const number = interventions.has(key) ? undefined : numberNode(group, key);
    const found = rangesFound(known)?.[0];
    if (!number || !found) continue;
    const { node, isFirst, variable } = number;
    const farther = farFound(node.states!, found);
    if (!farther) continue;
    const { index, knownByState } = variable;
    if (isFirst) set.set(index, { reach: farther.reach });
    else if (knownByState && farther.state !== undefined)
      set.set(index, { state: farther.state, isFed: true, range: farther.reach[farther.state] });
  }
  if (!set.size) return group;
  const kept = made.get(group) ?? new Map<string, CalculationGroup>();
  made.set(group, kept);
  const key = JSON.stringify([...set]);
  const changed = kept.get(key) ?? withLawsSet(group, set);
  kept.delete(key);
  kept.set(key, changed);
  if (kept.size > KEPT) kept.delete(kept.keys().next().value!);
  return changed;
}

interface RangeSet {
  state: number;
  isFed: boolean;
  range?: [from: number, to: number];
}

/** Where a number lies evenly, by its state. */
interface Reach {
  reach: [from: number, to: number][];
}

/** How far states reach, if farther than is guessed; `state`: the one in which all that was found lies beyond the guess. */
function farFound(states: NodeStates, found: readonly WeighedRange[]) {
  const guessed = states.labels.map((_, state) => closedRange(states, state));
  const reach = guessed.map((_, state) => reachOf(states, state, found));
  if (reach.every(([from, to], state) => from === guessed[state][0] && to === guessed[state][1]))
    return undefined;
  const beyond = guessed.findIndex(([from, to], state) =>
    found.every(({ lower, upper }) =>
      lower > to ? upper <= states.upper![state] : upper < from && lower >= states.lower![state],
    ),
  );
  return { reach, state: beyond < 0 ? undefined : beyond };
}

function withLawsSet(group: CalculationGroup, set: ReadonlyMap<number, RangeSet | Reach>): CalculationGroup {
  // All are new objects: what is kept of a variable also speaks of its neighbours.
  const variables = group.variables.map((variable): Variable => {
    const range = set.get(variable.index);
    return { ...variable, ...(range && lawWithin(variable, range)), children: [] };
  });
  for (const { index, parents } of variables)
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  return { ...group, variables };
}

function lawWithin({ node, as, copies }: Variable, range: RangeSet | Reach): Partial<Variable> {
  if ('reach' in range)
    return {
      node: {
        ...node,
        table: { kind: 'expressions', partitions: [0], expressions: range.reach.map(evenly) },
      },
    };
  const { state, isFed, range: ends } = range;
  const states = as.find((each: ModelNode) => each.states)!.states!;
  const { table } = node;
  if (!copies && !isFed && isEndless(states, state) && table.kind === 'expressions') {
    const [{ lower, upper }] = rangesOf({ kind: 'state', state }, states);
    const own = { ...node, ends: [lower, upper] as const };
    return { node: { ...own, table: cutTable(node.uncut ?? table, own) } };
  }
  const even: ModelTable = {
    kind: 'expressions',
    partitions: [],
    expressions: [evenly(ends ?? closedRange(states, state))],
  };
  const alone = { ...node, parents: [], lags: [], table: even, uncut: undefined };
  return { node: alone, parents: [], names: new Map(), copies: undefined };
}
