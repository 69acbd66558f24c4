import { formulaNames } from '../../common/expressions/formula';
import type { CalculationGroup, CaseSetting, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { lawNodesOf, valueFormulasOf } from '../document/nodeExpression';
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
  const { variables } = group;
  const own = new Set([variable]);
  const shared = new Set<Variable>();
  const ofEvents = tellingOfEvents(group, setting, reader);
  // Children first: whether an ancestor is private depends on all that read it.
  for (let index = variable.index - 1; index >= 0; index--) {
    const each = variables[index];
    if (![...own].some(({ parents }) => parents.includes(index))) continue;
    const copied = variable.copies && variable.parents[0] === index;
    const alone = each.children.every(
      (child) => own.has(variables[child]) || ofEvents.has(child) || !valuesRead(variables[child]).has(index),
    );
    if (copied || (alone && !isKnown(setting, each) && !fed?.has(index))) own.add(each);
    else shared.add(each);
  }
  const inOrder = (set: Set<Variable>) => [...set].sort((a, b) => a.index - b.index);
  return { variable, own: inOrder(own), shared: inOrder(shared) };
}

/** Variables that say something of each event alone: they are summed, and nothing else becomes of them. */
function tellingOfEvents(
  { variables }: CalculationGroup,
  setting: CaseSetting,
  reader: number,
): ReadonlySet<number> {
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
function valuesRead({ parents, names, node: { table } }: Variable): ReadonlySet<number> {
  if (table.kind !== 'expressions' || !table.expressions.some(({ kind }) => kind === 'builder'))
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
export function eventsOf(variables: Variable[], sum: Variable): number | undefined {
  const own = summedBy(sum);
  if (!own) return undefined;
  const times = new Map<number, number>();
  const sums = variables.flatMap((each) => {
    const { count, severity } = summedBy(each) ?? {};
    if (count !== own.count || severity === undefined) return [];
    const before = own.isCounted ? 0 : (times.get(severity) ?? 0);
    times.set(severity, before + 1);
    return { index: each.index, before };
  });
  const { before } = sums.find(({ index }) => index === sum.index)!;
  return sums.find((each) => each.before === before)!.index;
}

/** The severity of a sum, and what says how many events there are: another node, or a number. */
function summedBy({ parents, names, node: { table } }: Variable) {
  const [expression] = table.kind === 'expressions' ? table.expressions : [];
  if (expression?.kind !== 'builder' || !['CompoundSum', 'nFold'].includes(expression.name)) return undefined;
  const [severity] = lawNodesOf(expression).map((id) => parents[names.get(id) ?? -1]);
  const [, count] = expression.call.args;
  const counter = count.kind === 'name' ? parents[names.get(count.name) ?? -1] : undefined;
  if (counter !== undefined) return { severity, count: `node ${counter}`, isCounted: true };
  return count.kind === 'number' ? { severity, count: String(count.value), isCounted: false } : undefined;
}
