import { type Formula, partsOf } from '../../common/expressions/formula';
import { withParts } from '../document/preparedGroup';
import type { Named, Scope } from '../expressions/compile';

/*
 * Values that are calculated from the same others rise and fall together, of which bins know little. So a formula that
 * reads several of them reads what they are made of instead, where that is no more: b - c is a - 2 * a for b = a and
 * c = 2 * a.
 */

/** Formulas by which a value follows from others, whose names are those of `axisName`. */
export interface Written {
  formula: Formula;
  axes: ReadonlySet<number>;
}

/** By axis: its formula, then the same with all that is calculated written out. */
export type WrittenValues = ReadonlyMap<number, readonly Written[]>;

/** Values that a formula reads, at most, for the ways to write them out to be tried. */
const MOST_VALUES = 4;
const LONGEST = 200;

export const axisName = (axis: number) => `#${axis}`;

/** The formula with its names and the functions of all parents spelled by their axes. */
export function inAxes(formula: Formula, scope: Scope): Formula {
  const { at } = formula;
  const spelled = (named: Named): Formula => {
    if (named.kind === 'column') return { kind: 'name', name: axisName(named.position), at };
    const { value } = named;
    return typeof value === 'string' ? { kind: 'text', value, at } : { kind: 'number', value, at };
  };
  if (formula.kind === 'name') {
    const named = scope.named(formula.name);
    return named ? spelled(named) : formula;
  }
  if (formula.kind === 'call' && formula.name.endsWith(PARENTS))
    return { ...formula, name: formula.name.slice(0, -PARENTS.length), args: scope.parents.map(spelled) };
  return withParts(formula, (part) => inAxes(part, scope));
}

const PARENTS = 'Parents';

/** What is known of a calculated value, for its readers. */
export function writtenValue(formula: Formula, known: WrittenValues): Written[] {
  const own = written(formula);
  if (lengthOf(formula) > LONGEST) return [];
  const all = replaced(formula, (axis) => known.get(axis)?.at(-1)?.formula);
  return all === formula || lengthOf(all) > LONGEST ? [own] : [own, written(all)];
}

/** The formulas of one table, in axes, with the values written out that have sources in common. */
export function writtenOut(
  formulas: readonly Formula[],
  known: WrittenValues,
  sizeOf: (axis: number) => number,
): readonly Formula[] {
  const read = [...new Set(formulas.flatMap((formula) => [...written(formula).axes]))];
  const values = read.filter((axis) => known.get(axis)?.length);
  if (!values.length || values.length > MOST_VALUES || read.length < 2) return formulas;
  const cellsOf = (axes: Iterable<number>) => [...axes].reduce((product, axis) => product * sizeOf(axis), 1);
  let least = cellsOf(read);
  let best: ReadonlyMap<number, Written> | undefined;
  for (const ways of waysOf(values, known)) {
    const parts = read.map((axis) => ways.get(axis)?.axes ?? new Set([axis]));
    const axes = new Set(parts.flatMap((part) => [...part]));
    const isShared = parts.reduce((sum, { size }) => sum + size, 0) > axes.size;
    const cells = cellsOf(axes);
    if (!isShared || cells > least || (best && cells === least)) continue;
    [least, best] = [cells, ways];
  }
  if (!best) return formulas;
  const found = formulas.map((formula) => replaced(formula, (axis) => best.get(axis)?.formula));
  return found.some((formula) => lengthOf(formula) > LONGEST) ? formulas : found;
}

/** All choices of values to write out, and by which formula; those with the fewest first. */
function waysOf(values: readonly number[], known: WrittenValues): ReadonlyMap<number, Written>[] {
  let ways: ReadonlyMap<number, Written>[] = [new Map()];
  for (const axis of values)
    ways = ways.flatMap((way) => [way, ...known.get(axis)!.map((each) => new Map([...way, [axis, each]]))]);
  return ways.slice(1).sort((a, b) => a.size - b.size);
}

function written(formula: Formula): Written {
  const axes = new Set<number>();
  const visit = (part: Formula) => {
    const axis = axisOfName(part);
    if (axis !== undefined) axes.add(axis);
    partsOf(part).forEach(visit);
  };
  visit(formula);
  return { formula, axes };
}

function axisOfName(part: Formula): number | undefined {
  return part.kind === 'name' && part.name.startsWith('#') ? Number(part.name.slice(1)) : undefined;
}

/** The same formula where nothing is replaced. */
function replaced(formula: Formula, by: (axis: number) => Formula | undefined): Formula {
  let isChanged = false;
  const change = (part: Formula): Formula => {
    const axis = axisOfName(part);
    const other = axis === undefined ? undefined : by(axis);
    if (other) isChanged = true;
    return other ?? withParts(part, change);
  };
  const found = change(formula);
  return isChanged ? found : formula;
}

function lengthOf(formula: Formula): number {
  return partsOf(formula).reduce((sum, part) => sum + lengthOf(part), 1);
}
