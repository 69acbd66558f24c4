import { type Formula, formulaNames, partsOf } from '../../common/expressions/formula';
import { STATISTIC_FUNCTIONS } from '../../common/expressions/nodeReferences';
import { keptFor } from '../../common/lists/keptFor';
import { sameValues } from './calculationGroup';
import { withFormulas, withParts } from './changedFormulas';
import { cutTable, evenly } from './cutTable';
import { passesDistribution } from './links';
import type { CalculationGroup, EngineModel, ModelNode, ModelTable, Variable } from './networkModel';
import { hidden, nodeKey } from './networkModel';
import { countedNodeOf, formulasOf, lawNodesOf, type NodeExpression } from './nodeExpression';
import { closedRange, endsOf, hasGaps, isNumber } from './states';

/*
 * A node whose states are ranges is one number, and its state is where that number lies. Formulas, links and statistics read
 * the number; typed tables, and the choice of an expression, go by the state. So such a node becomes up to two variables, each
 * only if something reads it. A law, a formula or another group gives the number, and the state follows from it; a typed table
 * gives the state, and the number lies evenly in it.
 */

interface Asked {
  /** Positions of variables whose numbers something reads. */
  read: ReadonlySet<number>;
  /** Variables that take what an earlier group found, with its node there. */
  fed: ReadonlyMap<number, ModelNode>;
}

/** Where a variable of the group stands among the new ones: as a number, as a state, or as both. */
interface Place {
  number?: number;
  state?: number;
}

/** `places`: for each variable of the group, the position of the one that speaks for its nodes now. */
export function withNumberNodes(
  group: CalculationGroup,
  { read, fed }: Asked,
): { group: CalculationGroup; places: readonly number[] } {
  const { variables: all, model } = group;
  if (!all.some(({ node }) => isNumber(node))) return { group, places: all.map(({ index }) => index) };
  const places: Place[] = [];
  const givesState = ({ index, node, copies, parents: [first] }: Variable) => {
    const source = fed.get(index);
    if (source) return isKnownByState(model, source);
    return copies ? isNamed(all[first].node) : tableGivesState(node.table);
  };
  const stated = new Set(all.flatMap((variable) => (fed.has(variable.index) ? [] : statesRead(variable))));
  const variables: Variable[] = [];
  const add = (variable: Omit<Variable, 'index' | 'children'>) =>
    variables.push({ ...variable, index: variables.length, children: [] }) - 1;
  for (const variable of all) {
    const { index, node, as } = variable;
    const own = fed.has(index) ? variable : { ...variable, ...parentsRead(variable, places) };
    if (!isNumber(node)) places.push(node.states ? { state: add(own) } : { number: add(own) });
    else if (givesState(variable) && !read.has(index)) places.push({ state: add(own) });
    else if (givesState(variable) && !fed.has(index)) {
      const state = add({ ...own, node: hidden(own.node), as: as.map(hidden) });
      const number = { node: numberWithin(node), as, parents: [state], names: new Map(), state };
      places.push({ state, number: add(number) });
    } else {
      const source = variable.copies && all[variable.parents[0]].node;
      const number = add({
        ...own,
        ...(fed.has(index) ? { node: numberOf(node) } : cutNumber(own, source)),
        ...(fed.has(index) && givesState(variable) && { knownByState: true }),
      });
      // What a law has between the states belongs to all of them alike, so its state has to be looked at.
      const state =
        stated.has(index) || (!fed.has(index) && hasGaps(node))
          ? add({ ...stateOf(node), as: as.map(hidden), parents: [number] })
          : undefined;
      if (state !== undefined) variables[number].state = state;
      places.push({ number, state });
    }
  }
  for (const { index, parents } of variables)
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  const positions = new Map(
    variables.flatMap(({ as, index }) => as.map((node) => [nodeKey(node), index] as const)),
  );
  return {
    group: { ...group, variables, positions },
    places: places.map(({ number, state }) => (number ?? state)!),
  };
}

/** Expressions that give a number, whatever the states are. */
const NUMBERED = new Set<NodeExpression['kind']>(['law', 'value', 'histogram', 'builder']);

function tableGivesState(table: ModelTable): boolean {
  return table.kind !== 'expressions' || table.expressions.some(({ kind }) => !NUMBERED.has(kind));
}

/** States that are names: what takes them has no number from there. */
function isNamed({ states }: ModelNode): boolean {
  return !!states && !states.lower;
}

/** Whether no more than its state is known of a node, through all links that pass it on. */
function isKnownByState(model: EngineModel, node: ModelNode): boolean {
  const passed = new Set([node]);
  for (const each of passed) {
    const source = sourceOf(model, each);
    if (!source || passed.has(source)) return tableGivesState(each.table);
    if (!sameValues(each, source)) return isNamed(source);
    passed.add(source);
  }
  return false;
}

/** The node whose distribution another one has in place of its table, or by a name. */
export function sourceOf(
  { links, networks }: EngineModel,
  { fedBy }: Pick<ModelNode, 'fedBy'>,
): ModelNode | undefined {
  const link = fedBy === undefined ? undefined : links[fedBy];
  return link && passesDistribution(link) ? networks[link.sourceNetwork].nodes[link.sourceNode] : undefined;
}

/** The nodes of a model whose numbers something reads, here or behind links, by `nodeKey`. */
export const numbersRead = keptFor((model: EngineModel): ReadonlySet<string> => {
  const { networks } = model;
  const read = new Map<string, ModelNode>();
  const add = (node: ModelNode | undefined) => node && read.set(nodeKey(node), node);
  for (const { nodes, positions } of networks)
    for (const node of nodes) {
      const { numbers, parents } = namesRead(node.table);
      for (const name of numbers) {
        const passed = node.passed.get(name);
        add(passed === undefined ? nodes[positions.get(name) ?? -1] : sourceOf(model, { fedBy: passed }));
      }
      if (parents) for (const parent of node.parents) add(nodes[parent]);
    }
  const linked = networks.flatMap(({ nodes }) =>
    nodes.flatMap((node) => {
      const source = isNamed(node) ? undefined : sourceOf(model, node);
      return source ? [{ node, source }] : [];
    }),
  );
  // Without states, or in others, it is the same number.
  for (const { node, source } of linked) if (!sameValues(node, source)) add(source);
  // What is known of a number is known of all that links make the same.
  for (let size = -1; size < read.size; ) {
    size = read.size;
    for (const pair of linked)
      if (read.has(nodeKey(pair.node)) || read.has(nodeKey(pair.source))) {
        add(pair.node);
        add(pair.source);
      }
  }
  return new Set(read.keys());
});

interface NamesRead {
  numbers: ReadonlySet<string>;
  /** Names of which only the state is asked for. */
  states: ReadonlySet<string>;
  /** A function goes over all parents. */
  parents: boolean;
}

const NOTHING_READ: NamesRead = { numbers: new Set(), states: new Set(), parents: false };

function namesRead(table: ModelTable): NamesRead {
  if (table.kind !== 'expressions') return NOTHING_READ;
  const [numbers, states] = [new Set<string>(), new Set<string>()];
  let parents = false;
  const visit = (formula: Formula) => {
    if (formula.kind === 'name') numbers.add(formula.name);
    if (formula.kind === 'text') return;
    if (formula.kind === 'call') {
      if (STATISTIC_FUNCTIONS.includes(formula.name)) return;
      if (formula.name === 'Indicator') {
        for (const name of formulaNames(formula)) states.add(name);
        return;
      }
      parents ||= formula.name.endsWith('Parents');
    }
    partsOf(formula).forEach(visit);
  };
  for (const expression of table.expressions) {
    const counted = countedNodeOf(expression);
    for (const name of lawNodesOf(expression)) (name === counted ? states : numbers).add(name);
    for (const formula of formulasOf(expression))
      if (!(formula.kind === 'name' && formula.name === counted)) visit(formula);
  }
  return { numbers, states, parents };
}

/** The variables of which one reads the state, as tables and the choice of an expression do. */
function statesRead({ node, copies, parents, names }: Variable): number[] {
  if (copies) return isNamed(node) ? parents : [];
  const { table } = node;
  if (table.kind !== 'expressions') return parents.slice(0, node.parents.length);
  const named = [...namesRead(table).states].flatMap((name) => names.get(name) ?? []);
  return [...table.partitions, ...named].map((position) => parents[position]);
}

type Read = Pick<Variable, 'node' | 'parents' | 'names'>;

/** The variable with its parents as it reads them: tables and the choice of an expression by their states, formulas by their numbers. */
function parentsRead({ node, copies, parents, names }: Variable, places: readonly Place[]): Read {
  const own = parents.map((parent) => places[parent]);
  const { table } = node;
  const byState = copies ? isNamed(node) : table.kind !== 'expressions';
  if (copies || table.kind !== 'expressions')
    return {
      node,
      names,
      parents: own.map(({ number, state }) => (byState ? (state ?? number) : (number ?? state))!),
    };
  const asked = namesRead(table);
  const numbered = new Set([...asked.numbers].flatMap((name) => names.get(name) ?? []));
  if (asked.parents) for (const position of node.parents.keys()) numbered.add(position);
  const states = new Set([
    ...table.partitions,
    ...[...asked.states].flatMap((name) => names.get(name) ?? []),
  ]);
  const read = own.map(
    ({ number, state }, position) =>
      (states.has(position) && !numbered.has(position) ? (state ?? number) : (number ?? state))!,
  );
  /** Where the state of a parent stands, of which the number may be read as well. */
  const stateAt = (position: number) => {
    const { state = read[position] } = own[position];
    const place = read.indexOf(state);
    return place >= 0 ? place : read.push(state) - 1;
  };
  const partitions = table.partitions.map(stateAt);
  const moved = new Map(names);
  for (const name of asked.states) {
    const position = names.get(name);
    if (position !== undefined)
      moved.set(asked.numbers.has(name) ? stateName(name) : name, stateAt(position));
  }
  const isBoth = [...asked.states].some((name) => asked.numbers.has(name));
  const expressions = isBoth
    ? table.expressions.map((each) => withFormulas(each, (formula) => withStatesNamed(formula, asked)))
    : table.expressions;
  return { node: { ...node, table: { ...table, partitions, expressions } }, parents: read, names: moved };
}

/** The name of a node's state in formulas that read its number, too. */
function stateName(name: string) {
  return `state of ${name}`;
}

function withStatesNamed(formula: Formula, asked: NamesRead): Formula {
  if (formula.kind !== 'call' || formula.name !== 'Indicator')
    return withParts(formula, (part) => withStatesNamed(part, asked));
  const [subject, ...others] = formula.args;
  if (subject?.kind !== 'name' || !asked.numbers.has(subject.name)) return formula;
  return { ...formula, args: [{ ...subject, name: stateName(subject.name) }, ...others] };
}

function numberOf(node: ModelNode): ModelNode {
  const states = node.states!;
  return { ...node, states: undefined, edges: Array.from(states.lower!), ends: endsOf(states) };
}

const NO_TABLE = { kind: 'expressions', partitions: [], expressions: [] } satisfies ModelTable;

/** The state that a number lies in. */
function stateOf(node: ModelNode): Pick<Variable, 'node' | 'names' | 'copies'> {
  const state = { ...hidden(node), parents: [], lags: [], table: NO_TABLE };
  return { node: state, names: new Map(), copies: true };
}

/** A number of which only the state is known: as likely anywhere in it. */
function numberWithin(node: ModelNode): ModelNode {
  const expressions = node.states!.labels.map((_, state) => evenly(closedRange(node.states!, state)));
  const table: ModelTable = { kind: 'expressions', partitions: [0], expressions };
  return { ...numberOf(node), parents: [0], lags: [0], table };
}

/** A number by its own table, cut to where its states end. One that copies another takes the nearest that they hold. */
function cutNumber({ node, copies, names }: Read & Pick<Variable, 'copies'>, source?: ModelNode) {
  const number = numberOf(node);
  const [least, greatest] = number.ends!;
  if (copies) {
    const [from, to] = source?.states?.lower ? endsOf(source.states) : [-Infinity, Infinity];
    if (least <= from && greatest >= to) return { node: number };
    const formula: Formula = { kind: 'name', name: 'number', at: 0 };
    const table: ModelTable = { ...NO_TABLE, expressions: [{ kind: 'value', formula }] };
    const reader = { ...number, parents: [0], lags: [0], table: cutTable(table, number), uncut: table };
    return { node: reader, names: new Map([['number', 0]]), copies: undefined };
  }
  const table = cutTable(node.table, number);
  return { node: table === node.table ? number : { ...number, table, uncut: node.table }, names };
}
