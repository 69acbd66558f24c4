/*
 * Sifts the variables of one group task and returns the indexes of those that pass every test,
 * changing nothing in the task. A candidate must be normal and read a number; then its children
 * are searched for a calculated one that also reads a variable with a common source.
 */
import type { GroupTask } from '../document/groupAnswer';
import { nodeKey, type Variable } from '../document/networkModel';

/**
 * Variables whose law lies where others are, as Normal(d + 20, 4), and that a formula reads together with a relative. As
 * d + 20 and a chance of their own, what they have in common can be taken out of the formula.
 */
export function movingLaws({ group: { variables }, setting, feeds }: GroupTask): ReadonlySet<number> {
  const isSet = ({ index, as }: Variable) =>
    feeds.has(index) || as.some((node) => setting.interventions.has(nodeKey(node)));
  // Only a finding of a single value rules a variable out; one with another kind of finding can
  // still be chosen.
  const isFound = ({ as }: Variable) =>
    as.some((node) => setting.findings.get(nodeKey(node))?.kind === 'value');
  const numbersOf = ({ parents }: Variable) => parents.filter((parent) => !variables[parent].node.states);
  const known = new Map<number, ReadonlySet<number>>();
  // The variable itself and all it reaches through numeric parents, stopping at set ones, whose
  // parents no longer act on them. If x and y both read d, {x, d} and {y, d} meet in d. Sets are
  // stored only once complete, so parents must not form a cycle.
  const sourcesOf = (index: number): ReadonlySet<number> => {
    const before = known.get(index);
    if (before) return before;
    const found = new Set([index]);
    for (const parent of isSet(variables[index]) ? [] : numbersOf(variables[index]))
      for (const source of sourcesOf(parent)) found.add(source);
    known.set(index, found);
    return found;
  };
  const isRelated = (a: number, b: number) => {
    const others = sourcesOf(b);
    return [...sourcesOf(a)].some((source) => others.has(source));
  };
  const meetsRelative = ({ index, children }: Variable) =>
    children.some((child) => {
      const reader = variables[child];
      const isCalculated = !isSet(reader) && reader.node.table.kind === 'expressions';
      return isCalculated && numbersOf(reader).some((other) => other !== index && isRelated(index, other));
    });
  return new Set(
    variables.flatMap((variable) => {
      const { index, copies, node } = variable;
      const movesWithOthers = !copies && isNormal(variable) && numbersOf(variable).length > 0;
      const isFree = !node.states && !isSet(variable) && !isFound(variable);
      return movesWithOthers && isFree && meetsRelative(variable) ? index : [];
    }),
  );
}

function isNormal({ node: { type, table } }: Variable): boolean {
  if (type !== 'ContinuousInterval' || table.kind !== 'expressions' || table.expressions.length > 1)
    return false;
  const [expression] = table.expressions;
  // A normal law cut off by a window is no longer its mean plus an independent chance.
  return expression.kind === 'law' && expression.law.name === 'Normal' && !expression.window;
}
