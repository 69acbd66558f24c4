import { type Formula, partsOf } from '../../common/expressions/formula';
import { STATISTIC_FUNCTIONS } from '../../common/expressions/nodeReferences';
import { calculationGroup, sameValues } from './calculationGroup';
import { withFormulas, withParts } from './changedFormulas';
import { passesDistribution } from './links';
import type { CalculationGroup, EngineModel, ModelLink, ModelNode, Variable } from './networkModel';
import { nodeKey } from './networkModel';
import { formulasOf } from './nodeExpression';
import { numbersRead, withNumberNodes } from './numberNodes';

/**
 * A group with all that reaches it from outside made part of it, so that solvers see variables and constants only.
 * The same for every case.
 */
interface PreparedGroup {
  group: CalculationGroup;
  /** Variables that take the distribution of another group's node. */
  fed: FedVariable[];
  /** Single numbers that nodes take from others: through links, or by calls such as mean(X). */
  numbers: ReadNumber[];
}

interface FedVariable {
  /** Position in `group.variables`. */
  variable: number;
  source: ModelNode;
}

export interface ReadNumber {
  source: ModelNode;
  /** Position of the source in `group.variables`; absent when it belongs to an earlier group. */
  variable?: number;
  figure: FigureCall;
  target: ModelNode;
  /** The name by which the target's expressions read it; absent when it takes the place of the node's table. */
  name?: string;
}

/** Which figure of a node: a statistic function with what it says after the node. */
interface FigureCall {
  function: string;
  /** Formulas of constants. */
  args: Formula[];
}

const prepared = new WeakMap<EngineModel, Map<number, PreparedGroup>>();

/** The group at that position of `model.groups`, made once. */
export function preparedGroup(model: EngineModel, place: number): PreparedGroup {
  const known = prepared.get(model) ?? new Map<number, PreparedGroup>();
  prepared.set(model, known);
  if (!known.has(place)) known.set(place, prepare(model, place));
  return known.get(place)!;
}

function prepare(model: EngineModel, place: number): PreparedGroup {
  const base = calculationGroup(model, model.groups[place]);
  const readings = base.variables.flatMap((variable) => readingsOf(model, variable));
  const sources = new Map<string, Reading[]>();
  for (const reading of readings) {
    const key = nodeKey(reading.source);
    sources.set(key, [...(sources.get(key) ?? []), reading]);
  }
  const direct = new Map<Variable, ModelNode>();
  const apart: ModelNode[] = [];
  for (const [first, ...others] of sources.values()) {
    const alone = first.name === undefined && !others.length && sameValues(first.variable.node, first.source);
    if (alone) direct.set(first.variable, first.source);
    else apart.push(first.source);
  }
  const numbers: ReadNumber[] = [];
  const group = apart.length || readings.length ? withSources(base, apart, readings, direct) : base;
  const variables = group.variables.map((variable) => withNumbers(group, variable, numbers));
  const fed = new Map([
    ...apart.map((source, variable): [number, ModelNode] => [variable, source]),
    ...[...direct].map(([{ index }, source]): [number, ModelNode] => [index + apart.length, source]),
  ]);
  const isRead = ({ node, as }: Variable) =>
    (as.length ? as : [node]).some((each) => numbersRead(model).has(nodeKey(each)));
  const read = new Set(variables.filter(isRead).map(({ index }) => index));
  const numbered = withNumberNodes({ ...group, variables }, { read, fed });
  return {
    group: numbered.group,
    fed: [...fed].map(([variable, source]) => ({ variable: numbered.places[variable], source })),
    numbers: numbers.map(({ variable, ...number }) => ({
      ...number,
      variable: variable === undefined ? undefined : numbered.places[variable],
    })),
  };
}

/** A distribution that a variable takes from another group, by name or in place of its table. */
interface Reading {
  variable: Variable;
  source: ModelNode;
  name?: string;
}

function readingsOf(model: EngineModel, variable: Variable): Reading[] {
  const { node } = variable;
  const from = (link: ModelLink) => !link.inside && passesDistribution(link);
  const named = [...node.passed]
    .filter(([, position]) => from(model.links[position]))
    .map(([name, position]) => ({ variable, source: sourceOf(model, model.links[position]), name }));
  const link = node.fedBy === undefined ? undefined : model.links[node.fedBy];
  return link && from(link) ? [...named, { variable, source: sourceOf(model, link) }] : named;
}

function sourceOf(model: EngineModel, link: ModelLink): ModelNode {
  return model.networks[link.sourceNetwork].nodes[link.sourceNode];
}

/** The group with further variables in front, one for each source, which their readers have as parents. */
function withSources(
  base: CalculationGroup,
  apart: ModelNode[],
  readings: Reading[],
  direct: ReadonlyMap<Variable, ModelNode>,
): CalculationGroup {
  const shift = apart.length;
  const placeOf = new Map(apart.map((node, index) => [nodeKey(node), index]));
  const first = apart.map(
    (node, index): Variable => ({ index, node, as: [], parents: [], names: new Map(), children: [] }),
  );
  const rest = base.variables.map((variable): Variable => {
    const moved = { ...variable, index: variable.index + shift, children: [] };
    if (direct.has(variable)) return { ...moved, parents: [], names: new Map() };
    const own = readings.filter((reading) => reading.variable === variable);
    const copied = own.find(({ name }) => name === undefined);
    if (copied) {
      return { ...moved, parents: [placeOf.get(nodeKey(copied.source))!], names: new Map(), copies: true };
    }
    const parents = variable.parents.map((parent) => parent + shift);
    const names = new Map(variable.names);
    for (const { source, name } of own) {
      const parent = placeOf.get(nodeKey(source))!;
      if (!parents.includes(parent)) parents.push(parent);
      names.set(name!, parents.indexOf(parent));
    }
    return { ...moved, parents, names };
  });
  const variables = [...first, ...rest];
  for (const { index, parents } of variables) {
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  }
  const positions = new Map([...base.positions].map(([key, index]) => [key, index + shift]));
  return { ...base, variables, positions };
}

/** The variable with a name in place of every figure that it reads of another node; `numbers` says what they are. */
function withNumbers(group: CalculationGroup, variable: Variable, numbers: ReadNumber[]): Variable {
  const { model, positions } = group;
  const { node } = variable;
  if (!variable.as.length) return variable;
  const note = (source: ModelNode, figure: FigureCall, name?: string) =>
    numbers.push({ source, variable: positions.get(nodeKey(source)), figure, target: node, name });

  for (const [name, position] of node.passed) {
    const link = model.links[position];
    if (!passesDistribution(link)) note(sourceOf(model, link), linkFigure(link), name);
  }
  const link = node.fedBy === undefined ? undefined : model.links[node.fedBy];
  if (link && !passesDistribution(link)) note(sourceOf(model, link), linkFigure(link));

  let { table } = node;
  if (table.kind === 'expressions') {
    const named = new Map<string, true>();
    const change = (formula: Formula): Formula => {
      if (formula.kind !== 'call' || !STATISTIC_FUNCTIONS.includes(formula.name))
        return withParts(formula, change);
      const source = namedNode(group, variable, formula.args[0]);
      if (!source) return withParts(formula, change);
      const [, ...args] = formula.args;
      const name = `${formula.name}(${nodeKey(source)}${args.map((arg) => `, ${JSON.stringify(arg)}`).join('')})`;
      if (!named.has(name)) note(source, { function: formula.name, args }, name);
      named.set(name, true);
      return { kind: 'name', name, at: formula.at };
    };
    const reads = table.expressions.flatMap(formulasOf).some(hasFigure);
    if (reads) table = { ...table, expressions: table.expressions.map((each) => withFormulas(each, change)) };
  }
  if (table === node.table && !node.passed.size) return variable;
  return { ...variable, node: { ...node, table, passed: new Map() } };
}

function hasFigure(formula: Formula): boolean {
  return (
    (formula.kind === 'call' && STATISTIC_FUNCTIONS.includes(formula.name)) ||
    partsOf(formula).some(hasFigure)
  );
}

/** The node that a function's first argument names: a parent, another node of the network, or a passed value. */
function namedNode(
  { model, variables }: CalculationGroup,
  { node, names, parents }: Variable,
  subject?: Formula,
) {
  const name = subject?.kind === 'name' ? subject.name : subject?.kind === 'text' ? subject.value : undefined;
  if (name === undefined) return undefined;
  const position = names.get(name);
  if (position !== undefined) return variables[parents[position]].node;
  const network = model.networks[node.network];
  const place = network.positions.get(name);
  return place === undefined ? undefined : network.nodes[place];
}

function linkFigure({ type, percentile, passState }: ModelLink): FigureCall {
  const number = (value: number): Formula[] => [{ kind: 'number', value, at: 0 }];
  switch (type) {
    case 'Median':
      return { function: 'median', args: [] };
    case 'Mode':
      return { function: 'mode', args: [] };
    case 'Variance':
      return { function: 'variance', args: [] };
    case 'StandardDeviation':
      return { function: 'sd', args: [] };
    case 'LowerPercentile':
      return { function: 'percentile', args: number(percentile ?? 25) };
    case 'UpperPercentile':
      return { function: 'percentile', args: number(percentile ?? 75) };
    case 'State':
      return { function: 'pstate', args: number(passState ?? -1) };
    default:
      return { function: 'mean', args: [] };
  }
}
