import { type Formula, formulaNames } from '../../common/expressions/formula';
import { keptFor } from '../../common/lists/keptFor';
import type { CalculationGroup, CaseSetting, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { isBuilt, lawNodesOf, valueFormulasOf } from '../document/nodeExpression';
import type { DrawnGroup } from './freshDraws';

/** The law of a node as one reader sees it. */
export interface LawSource {
  variable: Variable;
  /** Drawn anew for every event or unit: the node and the ancestors that nothing else reads. Parents first. */
  own: Variable[];
  /** Drawn once: what `own` reads beside. */
  shared: Variable[];
}

/**
 * Splits the ancestors of a node. What other nodes read is drawn once, so that they go together with the events. Other
 * sums over these events don't count as such. What is known of an ancestor holds for every event.
 */
export function lawSource(
  { group, setting, fed }: Pick<DrawnGroup, 'group' | 'setting' | 'fed'>,
  variable: Variable,
  reader: number,
): LawSource {
  const { variables } = group.asWritten ?? group;
  const own = new Set([variable.index]);
  // A number and its state are drawn together.
  const halves = new Map(
    variables.flatMap(({ index, state = -1 }) =>
      state < 0
        ? []
        : [
            [index, state],
            [state, index],
          ],
    ),
  );
  const readersOf = (index: number) => {
    const half = halves.get(index);
    const children = [...variables[index].children, ...(variables[half ?? -1]?.children ?? [])];
    return children.filter((child) => child !== index && child !== half);
  };
  const reads = (child: number, index: number) => {
    const read = valuesRead(variables[child]);
    return read.has(index) || read.has(halves.get(index) ?? -1);
  };
  const ofEvents = tellingOfEvents(variables, setting, reader);
  const summed = summedWith(variables, reader);
  // Children first: whether an ancestor is private depends on all that read it.
  for (let index = variable.index - 1; index >= 0; index--) {
    const each = variables[index];
    if (![...own].some((child) => variables[child].parents.includes(index))) continue;
    const copied = variable.copies && variable.parents[0] === index;
    const alone = readersOf(index).every(
      (child) => own.has(child) || ofEvents.has(child) || !reads(child, index),
    );
    const readThere = fed?.has(index) && isReadAtSource(group, each);
    if (
      copied ||
      own.has(halves.get(index) ?? -1) ||
      summed.has(index) ||
      (alone && !isKnown(setting, each) && !readThere)
    )
      own.add(index);
  }
  const read = [...own].flatMap((index) => group.variables[index].parents);
  const inOrder = (positions: Iterable<number>) =>
    [...new Set(positions)].sort((a, b) => a - b).map((index) => group.variables[index]);
  return { variable, own: inOrder(own), shared: inOrder(read.filter((index) => !own.has(index))) };
}

/** What is summed over the same events, and all that reads it: each of them has its own, whoever else reads one. */
function summedWith(variables: Variable[], reader: number): ReadonlySet<number> {
  const events = eventsOf(variables, variables[reader]);
  if (events === undefined) return new Set();
  const summed = new Set(
    variables.flatMap((each) => (eventsOf(variables, each) === events ? severityOf(each) : [])),
  );
  for (const each of variables)
    if ([...valuesRead(each)].some((parent) => summed.has(parent))) summed.add(each.index);
  return summed;
}

/** Whether others read a variable in the network that it comes from. */
function isReadAtSource({ model: { links, networks } }: CalculationGroup, { node }: Variable): boolean {
  const { sourceNetwork, sourceNode } = links[node.fedBy ?? -1] ?? {
    sourceNetwork: node.network,
    sourceNode: node.index,
  };
  return networks[sourceNetwork].nodes.some(
    ({ parents, table }) => parents.includes(sourceNode) && !isBuilt(table),
  );
}

/** Variables that say something of each event alone: they are summed, and nothing else becomes of them. */
function tellingOfEvents(variables: Variable[], setting: CaseSetting, reader: number): ReadonlySet<number> {
  const telling = new Set<number>();
  const events = eventsOf(variables, variables[reader]);
  for (const each of [...variables].reverse()) {
    const { index, children } = each;
    if (!children.length || isFound(setting, each)) continue;
    // What happens by chance in other events goes together with these by what both read.
    const isSummed = (sum: Variable) =>
      isCalculated(each) || (events !== undefined && eventsOf(variables, sum) === events);
    const tells = children.every((child) =>
      valuesRead(variables[child]).has(index) ? telling.has(child) : isSummed(variables[child]),
    );
    if (tells) telling.add(index);
  }
  return telling;
}

function isCalculated({ copies, node: { table } }: Variable): boolean {
  return (
    !!copies || (table.kind === 'expressions' && table.expressions.every(({ kind }) => kind === 'value'))
  );
}

function isKnown(setting: CaseSetting, variable: Variable): boolean {
  return isFound(setting, variable) || valueSet(setting, variable) !== undefined;
}

function isFound({ findings }: CaseSetting, { as }: Variable): boolean {
  return as.some((node) => findings.has(nodeKey(node)));
}

/**
 * The value that all events have in place of the law: one that do() or another network sets, or a number that was found.
 * What else is found was found of one event, and leaves the law of the others as it is.
 */
export function valueSet({ interventions, findings }: CaseSetting, { as }: Variable): number | undefined {
  const keys = as.map(nodeKey);
  const set = keys.flatMap((key) => interventions.get(key) ?? []).at(0);
  if (set) return set.kind === 'state' ? set.state : set.value;
  const found = keys.flatMap((key) => findings.get(key) ?? []).find(({ kind }) => kind === 'value');
  return found?.kind === 'value' ? found.value : undefined;
}

/** The parents whose values a variable reads, not only their laws. */
function valuesRead({ copies, parents, names, node: { table } }: Variable): ReadonlySet<number> {
  if (copies || table.kind !== 'expressions' || !table.expressions.some(({ kind }) => kind === 'builder'))
    return new Set(parents);
  const read = table.expressions.flatMap(valueFormulasOf).flatMap(formulaNames);
  return new Set([
    ...table.partitions.map((position) => parents[position]),
    ...read.flatMap((name) => parents[names.get(name) ?? -1] ?? []),
  ]);
}

/**
 * The events that a sum goes over, named by the first sum over them: those that another node counts, or a fixed number.
 * A severity that is summed over a fixed number again happens in other events there.
 */
function eventsOf(variables: Variable[], sum: Variable): number | undefined {
  return summedBy(sum) && firstsOf(variables)[sum.index];
}

/** The first variable that draws the same events or units as this one. */
export function drawsAlike({ variables }: CalculationGroup, { index }: Variable): number {
  return firstsOf(variables)[index];
}

const firstsOf = keptFor((variables: readonly Variable[]): readonly number[] => {
  const times = new Map<string, number>();
  const firsts = new Map<string, number>();
  const each = variables.map((variable) => {
    const repeated = repeatedBy(variable);
    if (!repeated) return variable.index;
    const { count, what, isCounted } = repeated;
    const asked = JSON.stringify([count, what]);
    const before = isCounted ? 0 : (times.get(asked) ?? 0);
    times.set(asked, before + 1);
    const name = `${before} ${count}`;
    const first = firsts.get(name) ?? variable.index;
    firsts.set(name, first);
    return first;
  });
  return each;
});

/** Something that is drawn again and again. */
interface Repeated {
  /** The node, and what is asked of it. */
  what: string;
  /** Tells which events or units there are. */
  count: string;
  /** By another node, or by a table: then all who name it go over the same. */
  isCounted: boolean;
}

function repeatedBy(variable: Variable): Repeated | undefined {
  return summedBy(variable) ?? countedBy(variable);
}

function summedBy(sum: Variable): Repeated | undefined {
  const builder = builderOf(sum, SUMS);
  return builder && repeated(sum, builder.call.args[1], `${builder.law}`);
}

function countedBy(variable: Variable): Repeated | undefined {
  const builder = builderOf(variable, ['CountTrue', 'AggregateCount', 'AggregateLoss']);
  if (!builder) return undefined;
  const { name, call, law } = builder;
  const texts = call.args.map((each) => (each.kind === 'text' ? each.value : ''));
  if (name !== 'CountTrue')
    return { what: `${law}`, count: JSON.stringify([...texts.slice(0, 2), law]), isCounted: true };
  const counted = repeated(variable, call.args[0], `${law} ${texts[2]}`);
  return counted && { ...counted, count: `${counted.count} of ${law}` };
}

function repeated({ parents, names }: Variable, count: Formula, what: string): Repeated | undefined {
  const counter = count.kind === 'name' ? parents[names.get(count.name) ?? -1] : undefined;
  if (counter !== undefined) return { what, count: `node ${counter}`, isCounted: true };
  return count.kind === 'number' ? { what, count: String(count.value), isCounted: false } : undefined;
}

function severityOf(sum: Variable): number | [] {
  return builderOf(sum, SUMS)?.law ?? [];
}

const SUMS = ['CompoundSum', 'nFold'];

function builderOf({ copies, parents, names, node: { table } }: Variable, wanted: readonly string[]) {
  const expressions = !copies && table.kind === 'expressions' ? table.expressions : [];
  // In some states there may be nothing to sum.
  const builder = expressions.find((each) => each.kind === 'builder');
  if (builder?.kind !== 'builder' || !wanted.includes(builder.name)) return undefined;
  return { ...builder, law: parents[names.get(lawNodesOf(builder)[0]) ?? -1] };
}
