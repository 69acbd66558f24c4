import { cutTable, evenly } from './cutTable';
import type {
  CalculationGroup,
  CaseSetting,
  Finding,
  HardFinding,
  ModelNode,
  ModelTable,
  NodeStates,
  Variable,
  WeighedRange,
} from './networkModel';
import { hidden, nodeKey } from './networkModel';
import { closedRange, isEndless, isNumber } from './states';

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
    const certain = certainState(found);
    const value = found.kind === 'state' ? numberTold(node.states!, found) : undefined;
    const isOfState = isFirst && !(found.kind === 'likelihood' && found.ranges);
    if (value !== undefined) findings.set(key, { kind: 'value', value });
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
function certainState(found: Exclude<Finding, { kind: 'value' | 'ranges' }>): number | undefined {
  if (found.kind === 'state') return found.state;
  const left = [...found.weights.keys()].filter((state) => found.weights[state] > 0);
  return left.length === 1 ? left[0] : undefined;
}

function rangesOf(
  found: Exclude<Finding, { kind: 'value' | 'ranges' }>,
  { lower, upper }: NodeStates,
): WeighedRange[] {
  if (found.kind === 'likelihood' && found.ranges) return found.ranges;
  const weight = (state: number) =>
    found.kind === 'state' ? Number(state === found.state) : found.weights[state];
  // A number between two states belongs to a single one of them, as `stateHolding` says.
  const isRange = (state: number) => lower![state] < upper![state];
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
function nextTo(x: number, way: 1 | -1): number {
  return x + way * Math.max(LEAST, Math.abs(x) * NEXT);
}

/** A variable of which only the state is calculated, with its states cut to what the case knows of the number. */
export function asKnown(variable: Variable, { findings, interventions }: CaseSetting): Variable {
  const { node, as } = variable;
  if (!isNumber(node)) return variable;
  const known = as.flatMap((each) => {
    const key = nodeKey(each);
    return interventions.get(key) ?? findings.get(key) ?? [];
  });
  const within = known.flatMap((each): WeighedRange[] => {
    if (each.kind === 'state' && each.value !== undefined)
      return [{ lower: each.value, upper: each.value, weight: 1 }];
    return (each.kind === 'likelihood' && each.ranges?.filter(({ weight }) => weight > 0)) || [];
  });
  if (!within.length) return variable;
  const states = node.states!;
  const ranges = states.labels.map((_, state): [number, number] => {
    const [from, to] = [states.lower![state], states.upper![state]];
    const held = within.filter(({ lower, upper }) => lower <= to && upper >= from);
    if (!held.length) return [from, to];
    return [
      Math.max(from, Math.min(...held.map(({ lower }) => lower))),
      Math.min(to, Math.max(...held.map(({ upper }) => upper))),
    ];
  });
  const [lower, upper] = [0, 1].map((end) => Float64Array.from(ranges, (range) => range[end]));
  return { ...variable, node: { ...node, states: { ...states, lower, upper } } };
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
    const [lower, upper] = closedRange(node.states!, found.state);
    sum -= Math.log(upper - lower + Number(node.type === 'IntegerInterval') || 1);
  }
  return sum;
}

const made = new WeakMap<CalculationGroup, Map<string, CalculationGroup>>();
const KEPT = 4;

/**
 * The group in which numbers that do() sets to a range lie evenly in it; where that has no end, as their own law has it there.
 * `fed`: variables whose law an earlier group tells.
 */
export function withRangesSet(
  group: CalculationGroup,
  { interventions }: Pick<CaseSetting, 'interventions'>,
  fed: { has(index: number): boolean },
): CalculationGroup {
  const set = new Map<number, RangeSet>();
  for (const [key, known] of interventions) {
    const found = numberNode(group, key);
    if (!found || found.isFirst || known.kind !== 'state') continue;
    if (numberTold(found.node.states!, known) === undefined) {
      const { index } = found.variable;
      set.set(index, { state: known.state, isFed: fed.has(index) });
    }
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
}

function withLawsSet(group: CalculationGroup, set: ReadonlyMap<number, RangeSet>): CalculationGroup {
  // All are new objects: what is kept of a variable also speaks of its neighbours.
  const variables = group.variables.map((variable): Variable => {
    const range = set.get(variable.index);
    return { ...variable, ...(range && lawWithin(variable, range)), children: [] };
  });
  for (const { index, parents } of variables)
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  return { ...group, variables };
}

function lawWithin({ node, as, copies }: Variable, { state, isFed }: RangeSet): Partial<Variable> {
  const states = as.find((each: ModelNode) => each.states)!.states!;
  const { table } = node;
  if (!copies && !isFed && isEndless(states, state) && table.kind === 'expressions') {
    const ends = [states.lower![state], states.upper![state]] as const;
    return { node: { ...node, ends, table: cutTable(node.uncut ?? table, { ...node, ends }) } };
  }
  const even: ModelTable = {
    kind: 'expressions',
    partitions: [],
    expressions: [evenly(closedRange(states, state))],
  };
  const alone = { ...node, parents: [], lags: [], table: even, uncut: undefined };
  return { node: alone, parents: [], names: new Map(), copies: undefined };
}
