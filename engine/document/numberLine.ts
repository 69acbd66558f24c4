import type { Formula } from '../../common/expressions/formula';
import { lawOf } from '../../common/laws/lawTable';
import type { CalculationGroup, CaseSetting, Finding, ModelNode, NodeStates, Variable } from './networkModel';
import { nodeKey } from './networkModel';
import type { NodeExpression } from './nodeExpression';

const made = new WeakMap<CalculationGroup, Map<string, LinedGroup>>();

/** Positions of variables that stand on the number line. */
export interface LinePositions {
  onLine: readonly number[];
  /** Those among them of which tables read the state all the same, and others whose table gives the state alone. */
  stated?: readonly number[];
}

/** A group whose variables may stand at other positions than in the one that it was made of. */
export interface LinedGroup {
  group: CalculationGroup;
  /** By position there: where its number stands, and its state, if that is known apart. */
  places: readonly { number: number; state?: number }[];
}

/**
 * The group with these variables on the number line in place of their states: what reads them can tell all their values apart.
 * Where a state is read as well, it is a variable of its own.
 */
export function onNumberLine(group: CalculationGroup, { onLine, stated = [] }: LinePositions): LinedGroup {
  const known = made.get(group) ?? new Map<string, LinedGroup>();
  made.set(group, known);
  const key = `${onLine.join()} ${stated.join()}`;
  const found = known.get(key) ?? linedGroup(group, new Set(onLine), new Set(stated));
  known.set(key, found);
  return found;
}

function linedGroup(
  group: CalculationGroup,
  onLine: ReadonlySet<number>,
  stated: ReadonlySet<number>,
): LinedGroup {
  const variables: Variable[] = [];
  const places: { number: number; state?: number }[] = [];
  // All are new objects: what is kept of a variable also speaks of its neighbours.
  const add = (variable: Omit<Variable, 'index' | 'children'>) =>
    variables.push({ ...variable, index: variables.length, children: [] }) - 1;
  for (const variable of group.variables) {
    const { index, node } = variable;
    const own = { ...variable, ...parentsRead(variable, places) };
    if (!stated.has(index))
      places.push({
        number: add(onLine.has(index) ? numberOnly(own, group.variables[variable.parents[0]]?.node) : own),
      });
    else if (onLine.has(index)) {
      const number = add(numberOnly(own, group.variables[variable.parents[0]]?.node));
      const copy = { ...node, parents: [], lags: [] };
      places.push({
        number,
        state: add({ node: copy, as: [], parents: [number], names: new Map(), copies: true }),
      });
    } else {
      const state = add(own);
      places.push({
        state,
        number: add({ node: numberWithin(node), as: [], parents: [state], names: new Map() }),
      });
    }
  }
  for (const { index, parents } of variables)
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  const positions = new Map(
    variables.flatMap(({ as, index }) => as.map((node) => [nodeKey(node), index] as const)),
  );
  return { group: { ...group, variables, positions }, places };
}

/** Tables, and the choice of an expression, go by the state of a parent; formulas read its number. */
function parentsRead(
  { parents, names, copies, node: { table } }: Variable,
  places: LinedGroup['places'],
): Pick<Variable, 'parents' | 'names'> {
  const isTable = !copies && table.kind !== 'expressions';
  const partitions = !copies && table.kind === 'expressions' ? table.partitions : [];
  const read = parents.map((parent, position) => {
    const { number, state = number } = places[parent];
    return isTable || partitions.includes(position) ? state : number;
  });
  const all = [...read];
  const moved = new Map(
    [...names].map(([name, position]) => {
      const { number } = places[parents[position]];
      return [name, isTable || read[position] === number ? position : all.push(number) - 1] as const;
    }),
  );
  return { parents: all, names: moved };
}

/** A number of which only the state is known: as likely anywhere in it. */
function numberWithin(node: ModelNode): ModelNode {
  const { lower, upper } = node.states!;
  const number = (value: number): Formula => ({ kind: 'number', value, at: 0 });
  const expressions = Array.from(lower!, (from, state): NodeExpression => {
    const to = upper![state];
    return from === to
      ? { kind: 'value', formula: number(from) }
      : { kind: 'law', law: lawOf('Uniform')!, parameters: [number(from), number(to)] };
  });
  const table = { kind: 'expressions' as const, partitions: [0], expressions };
  return { ...node, states: undefined, parents: [0], lags: [0], table };
}

/** The variable without its states. One that copies a number takes the nearest that its own states hold. */
function numberOnly<Own extends Omit<Variable, 'index' | 'children'>>(own: Own, source?: ModelNode): Own {
  const { node, copies } = own;
  const [least, greatest] = endsOf(node.states!);
  const [from, to] = source?.states?.lower ? endsOf(source.states) : [-Infinity, Infinity];
  if (!copies || (least <= from && greatest >= to)) return { ...own, node: unstated(node) };
  const read: NodeExpression = { kind: 'value', formula: { kind: 'name', name: 'number', at: 0 } };
  const table = { kind: 'expressions' as const, partitions: [], expressions: [read] };
  const reader = unstated({ ...node, parents: [0], lags: [0], table });
  return { ...own, node: reader, names: new Map([['number', 0]]), copies: undefined };
}

/** What lies beyond all states never happens. */
function unstated(node: ModelNode): ModelNode {
  const { table, states, type } = node;
  const edges = Array.from(states!.lower!);
  if (table.kind !== 'expressions') return { ...node, states: undefined, edges };
  const ends = endsOf(states!);
  const expressions = ends.some(Number.isFinite)
    ? table.expressions.map((each) => bounded(each, ends, type === 'IntegerInterval'))
    : table.expressions;
  return { ...node, states: undefined, edges, table: { ...table, expressions } };
}

type Ends = [least: number, greatest: number];

function endsOf({ lower, upper }: NodeStates): Ends {
  return [lower![0], upper![upper!.length - 1]];
}

function bounded(expression: NodeExpression, [least, greatest]: Ends, whole: boolean): NodeExpression {
  const number = (value: number): Formula => ({ kind: 'number', value, at: 0 });
  if (expression.kind === 'value') {
    const call = (name: string, first: Formula, end: number): Formula =>
      Number.isFinite(end) ? { kind: 'call', name, args: [first, number(end)], at: 0 } : first;
    return { kind: 'value', formula: call('min', call('max', expression.formula, least), greatest) };
  }
  if (expression.kind !== 'law' || expression.window || !expression.law.truncatable) return expression;
  const half = whole && expression.law.kind === 'continuous' ? 0.5 : 0;
  return { ...expression, window: [number(least - half), number(greatest + half)] };
}

/** What a case says of such variables, told by ranges of numbers. */
export function settingOnLine(
  { variables }: CalculationGroup,
  setting: CaseSetting,
  positions: readonly number[],
): CaseSetting {
  const findings = new Map(setting.findings);
  for (const node of positions.flatMap((position) => variables[position].as)) {
    const finding = findings.get(nodeKey(node));
    if (finding && node.states) findings.set(nodeKey(node), rangesOf(finding, node.states));
  }
  return { ...setting, findings };
}

function rangesOf(finding: Finding, { lower, upper }: NodeStates): Finding {
  if (finding.kind !== 'state' && finding.kind !== 'likelihood') return finding;
  if (finding.kind === 'likelihood' && finding.range)
    return { kind: 'ranges', ranges: [{ ...finding.range, weight: 1 }] };
  const weight = (state: number) =>
    finding.kind === 'state' ? Number(state === finding.state) : finding.weights[state];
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
  return { kind: 'ranges', ranges: ranges.filter((range) => range.weight > 0) };
}

/** Of a distance from 0, also the square is one. */
const LEAST = 1e-150;

/** So much of itself from any number, the next one is the nearest. */
const NEXT = 0.7 * Number.EPSILON;

/** The number next to it, above or below. */
function nextTo(x: number, way: 1 | -1): number {
  return x + way * Math.max(LEAST, Math.abs(x) * NEXT);
}
