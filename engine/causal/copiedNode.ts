import type { Node } from '../../common/document/documentTypes';
import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import { parseExpressionCall } from '../../common/expressions/expressionCall';
import { formulaNames, parseFormula } from '../../common/expressions/formula';
import { lawOf } from '../../common/laws/lawTable';
import type { NodeSetting } from '../../common/routes/causalRouteTypes';
import type {
  CalculationGroup,
  EngineModel,
  HardFinding,
  ModelNode,
  Variable,
} from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { numberTold } from '../document/numberSetting';
import { preparedGroup } from '../document/preparedGroup';
import { isNumber } from '../document/states';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { variableTable } from '../expressions/variableTable';
import { renamed } from './renamed';

/** A node of another world with the ids of its parents, in order. */
interface CopiedNode {
  node: Node;
  parents: string[];
}

/** How the nodes that differ in a world are called there. */
type WorldNames = ReadonlyMap<string, string>;

/** A node that is forced, with what it is set to. */
export function forcedNode(
  model: EngineModel,
  own: ModelNode,
  node: Node,
  text: Pick<Node, 'id' | 'name'>,
  names: WorldNames,
  set: HardFinding,
): CopiedNode & { set: Pick<NodeSetting, 'state' | 'value'> } {
  const { states, fedBy } = own;
  const value = set.kind === 'value' ? set.value : isNumber(own) ? numberTold(states!, set) : undefined;
  if (value !== undefined || set.kind === 'value') {
    const table = { type: 'Expression' as const, expressions: [`Arithmetic(${value})`] };
    return { node: copyOf(node, text, table), parents: [], set: { value } };
  }
  const { labels } = states!;
  const told = { state: labels[set.state] };
  if (!isNumber(own) || fedBy !== undefined) {
    const table = { type: 'Manual' as const, probabilities: labels.map(() => [1 / labels.length]) };
    return { node: copyOf(node, text, table), parents: [], set: told };
  }
  // A number in a range without an end lies there as its own law has it.
  const there = (id: string) => names.get(id) ?? id;
  const { table } = node.configuration;
  const { expressions, partitions } = table ?? {};
  const ownLaw = table && {
    ...table,
    ...(expressions && { expressions: expressions.map((each) => renamed(each, names)) }),
    ...(partitions && { partitions: partitions.map(there) }),
  };
  const parents = own.parents.map((parent) => there(model.networks[own.network].nodes[parent].id));
  return { node: copyOf(node, text, ownLaw), parents, set: told };
}

/** An input that takes the value of a node which differs in its world. */
export function joinedNode(node: Node, text: Pick<Node, 'id' | 'name'>): CopiedNode {
  const { configuration, ...copy } = copyOf(node, text, node.configuration.table);
  return { node: { ...copy, configuration: { ...configuration, input: true } }, parents: [] };
}

/**
 * A node as it would be in another world, given what it is in the real one: it has the same noise. Nothing where that
 * has no closed form.
 */
export function copiedNode(
  model: EngineModel,
  own: ModelNode,
  node: Node,
  text: Pick<Node, 'id' | 'name'>,
  names: WorldNames,
): CopiedNode | undefined {
  const { nodes } = model.networks[own.network];
  const parents = [...new Set(own.parents)].map((parent) => nodes[parent].id);
  const { group } = preparedGroup(
    model,
    model.groups.findIndex(({ networks }) => networks.includes(own.network)),
  );
  const variable = group.variables[group.positions.get(nodeKey(own))!];
  if (variable.node.states) return copiedStates(group, variable, own, node, text, names);
  // Where its state is given, the number in it has a noise of its own.
  if (own.table.kind !== 'expressions') return undefined;
  const { table } = node.configuration;
  const expressions = table?.expressions ?? [];
  const partitions = table?.type === 'Partitioned' ? (table.partitions ?? []) : [];
  const copies = expressions.map((expression) => copiedExpression(expression, node.id, names));
  if (!copies.length || copies.some((copy) => !copy)) return undefined;
  const reads = copies.some((copy) => copy!.readsOwn);
  // Rounding has lost a part of the noise, and what is cut to its states has another law.
  if (reads && (own.type === 'IntegerInterval' || variable.node.uncut)) return undefined;
  // Which law is meant may itself differ: then the noise of one would have to go through another.
  if (reads && partitions.some((id) => names.has(id))) return undefined;
  const inFormulas = copies.flatMap((copy) => formulaNames(parseFormula(copy!.text)));
  // A rank that differs is read by a number somewhere inside it, which would be drawn anew.
  const isRank = (parent: number) => nodes[parent].type === 'Ranked';
  if (own.parents.some((parent) => isRank(parent) && inFormulas.includes(names.get(nodes[parent].id) ?? '')))
    return undefined;
  const written = {
    ...table!,
    expressions: copies.map((copy) => copy!.text),
    ...(partitions.length && { partitions: partitions.map((id) => names.get(id) ?? id) }),
  };
  const read = new Set([...(written.partitions ?? []), ...inFormulas]);
  const known = [node.id, ...parents, ...parents.flatMap((id) => names.get(id) ?? [])];
  return { node: copyOf(node, text, written), parents: known.filter((id) => read.has(id)) };
}

function copiedExpression(expression: string, own: string, names: WorldNames) {
  const call = parseExpressionCall(expression);
  if (!call) return { text: renamed(expression, names), readsOwn: false };
  const { token, args } = call;
  if (token === 'Arithmetic') return { text: renamed(expression, names), readsOwn: false };
  const law = lawOf(token);
  // More arguments cut the law to a window.
  if (!law?.sameNoise || args.length !== law.parameters.length) return undefined;
  const first = args.map((arg) => `(${arg})`);
  const other = args.map((arg) => `(${renamed(arg, names)})`);
  return { text: `Arithmetic(${law.sameNoise(own, first, other)})`, readsOwn: true };
}

/** Given the real state, each state of the copy has the part of its noise that both have in common. */
function copiedStates(
  group: CalculationGroup,
  variable: Variable,
  own: ModelNode,
  node: Node,
  text: Pick<Node, 'id' | 'name'>,
  names: WorldNames,
): CopiedNode | undefined {
  const { nodes } = group.model.networks[own.network];
  const parents = own.parents.map((parent) => nodes[parent]);
  const read = variable.parents.map((parent) => group.variables[parent].node);
  if (read.length !== parents.length || read.some(({ states }) => !states)) return undefined;
  const changed = parents.flatMap(({ id }, i) => (names.has(id) ? [i] : []));
  const sizes = parents.map(({ states }) => states!.labels.length);
  const count = own.states!.labels.length;
  const columns = sizes.reduce((a, b) => a * b, 1);
  const width = count * columns * changed.reduce((product, i) => product * sizes[i], 1);
  if (width * count > NPT_CELL_LIMIT) return undefined;
  const { table } = own;
  const cells =
    table.kind === 'grid'
      ? table.cells
      : variableTable(group, variable, { constants: new Map() }, NOTHING_OUTSIDE);

  const probabilities = Array.from({ length: count }, () => new Array<number>(width));
  const otherSizes = changed.map((i) => sizes[i]);
  for (let column = 0; column < width; column++) {
    // The node's own state changes slowest, then its parents, then their copies.
    const places = placesOf(column, [count, ...sizes, ...otherSizes]);
    const [state, ...rest] = places;
    const real = rest.slice(0, sizes.length);
    const there = real.slice();
    changed.forEach((i, k) => {
      there[i] = rest[sizes.length + k];
    });
    const shares = commonShares(cells, count, state, columnOf(real, sizes), columnOf(there, sizes));
    shares.forEach((share, j) => {
      probabilities[j][column] = share;
    });
  }
  return {
    node: copyOf(node, text, { type: 'Manual', probabilities }),
    parents: [node.id, ...parents.map(({ id }) => id), ...changed.map((i) => names.get(parents[i].id)!)],
  };
}

function commonShares(
  cells: Float64Array,
  count: number,
  state: number,
  real: number,
  there: number,
): number[] {
  let from = 0;
  for (let i = 0; i < state; i++) from += cells[real * count + i];
  const to = from + cells[real * count + state];
  // A state that cannot be needs some column too.
  if (!(to > from)) return Array.from({ length: count }, (_, j) => cells[there * count + j]);
  let below = 0;
  return Array.from({ length: count }, (_, j) => {
    const upTo = below + cells[there * count + j];
    const share = Math.max(0, Math.min(to, upTo) - Math.max(from, below)) / (to - from);
    below = upTo;
    return share;
  });
}

function columnOf(places: number[], sizes: number[]) {
  return places.reduce((column, place, i) => column * sizes[i] + place, 0);
}

function placesOf(column: number, sizes: number[]): number[] {
  const places: number[] = [];
  for (let i = sizes.length - 1, left = column; i >= 0; i--) {
    places[i] = left % sizes[i];
    left = Math.floor(left / sizes[i]);
  }
  return places;
}

function copyOf(
  { graphics: _, ...node }: Node,
  text: Pick<Node, 'id' | 'name'>,
  table: Node['configuration']['table'],
): Node {
  const { output: _output, input: _input, ...configuration } = node.configuration;
  return { ...node, ...text, configuration: { ...configuration, table } };
}
