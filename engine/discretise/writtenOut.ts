import { type Formula, partsOf } from '../../common/expressions/formula';
import { keptFor } from '../../common/lists/keptFor';
import { withParts } from '../document/changedFormulas';
import type { Named, Scope } from '../expressions/compile';
import { cutFormulas, EXPECTED_BINS, isTruth, MOST_COLUMNS, MOST_TOGETHER, type Steps } from './chains';
import { withoutSharedTerms } from './sharedTerms';
import { divisorsIn, hasLimits } from './turns';

/*
 * Values that are calculated from the same others rise and fall together, of which bins know little. So a formula that
 * reads several of them reads what they are made of instead, where that is no more: b - c is a - 2 * a for b = a and
 * c = 2 * a.
 */

/** By axis: the formula by which it follows from others, then the same with all that is calculated written out. */
type WrittenValues = ReadonlyMap<number, readonly Formula[]>;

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
export function writtenValue(formula: Formula, known: WrittenValues): Formula[] {
  if (lengthOf(formula) > LONGEST) return [];
  const all = replaced(formula, (axis) => known.get(axis)?.at(-1));
  return all === formula || lengthOf(all) > LONGEST ? [formula] : [formula, all];
}

/** What is known of axes. */
export interface Sources {
  /** Bins that an axis has, or will have. */
  sizeOf(axis: number): number;
  /** All numbers that an axis is made of, itself included. */
  sourcesOf(axis: number): ReadonlySet<number>;
  /** Whether an axis always has a value. */
  isSure(axis: number): boolean;
  /** Whether no single value of an axis has a probability. */
  isSpread(axis: number): boolean;
  /** As for the steps in which the formulas are calculated then. */
  keepsRepeated: boolean;
}

/**
 * The formulas of one table, in axes, by expression, with values written out so that those which are read together have the
 * fewest sources in common, as long as the last step stays small.
 */
export function writtenOut(
  formulas: readonly (readonly Formula[])[],
  known: WrittenValues,
  sources: Sources,
): readonly (readonly Formula[])[] {
  const read = [...new Set(formulas.flat().flatMap((formula) => [...axesIn(formula)]))];
  const values = read.filter((axis) => known.get(axis)?.length);
  if (!values.length || read.length < 2) return formulas;
  const before = judged(formulas, sources);
  let best = { formulas, ...before };
  for (const way of best.shared ? waysOf(values, known) : []) {
    const formulaOf = (axis: number) => way.get(axis);
    const found = formulas.map((own) =>
      own.map((formula) => withoutSharedTerms(replaced(formula, formulaOf), isSure)),
    );
    if (found.flat().some((formula) => lengthOf(formula) > LONGEST)) continue;
    const { shared, cells } = judged(found, sources);
    const isBetter = shared < best.shared || (shared === best.shared && cells < best.cells);
    const most = shared ? MOST_COLUMNS : MOST_TOGETHER;
    if (isBetter && cells <= Math.max(before.cells, most)) best = { formulas: found, shared, cells };
    if (!best.shared) break;
  }
  return best.formulas;

  function isSure(part: Formula): boolean {
    const all = [part, ...[...axesIn(part)].flatMap((axis) => known.get(axis)?.at(-1) ?? [])];
    const axes = all.flatMap((formula) => [...axesIn(formula)]);
    return (
      !all.some(hasLimits) &&
      axes.every((axis) => known.get(axis)?.length || sources.isSure(axis)) &&
      all.flatMap(divisorsIn).every(isSpread)
    );
  }

  /** Whether the formula is never just 0. */
  function isSpread(formula: Formula): boolean {
    const axis = axisOfName(formula);
    if (axis !== undefined) {
      const written = known.get(axis)?.at(-1);
      return written ? isSpread(written) : sources.isSpread(axis);
    }
    if (formula.kind === 'number') return formula.value !== 0;
    if (formula.kind !== 'binary') return false;
    const sides = [formula.left, formula.right];
    if (formula.operator === '*' || formula.operator === '/') return sides.every(isSpread);
    const isSum = formula.operator === '+' || formula.operator === '-';
    return isSum && sides.some((side) => side.kind !== 'number' && isSpread(side));
  }
}

/** What the steps of formulas would read: sources in common, and the cells of the last one. */
function judged(formulas: readonly (readonly Formula[])[], { sizeOf, sourcesOf, keepsRepeated }: Sources) {
  const steps: { size: number; sources: ReadonlySet<number> }[] = [];
  const sources = (axis: number) => steps[-axis - 1]?.sources ?? sourcesOf(axis);
  const size = (axis: number) => steps[-axis - 1]?.size ?? sizeOf(axis);
  let shared = 0;
  const joined = (axes: Iterable<number>) => {
    const all = new Set<number>();
    for (const axis of axes)
      for (const source of sources(axis)) {
        if (all.has(source)) shared++;
        all.add(source);
      }
    return all;
  };
  const cutter: Steps = {
    axesOf: axesIn,
    sizeOf: size,
    keepsRepeated,
    add(part) {
      const all = joined(axesIn(part));
      steps.push(isTruth(part) ? { size: 2, sources: new Set() } : { size: EXPECTED_BINS, sources: all });
      return { kind: 'name', name: axisName(-steps.length), at: part.at };
    },
  };
  const last = new Set(
    formulas.flatMap((own) => cutFormulas(own, cutter).flatMap((formula) => [...axesIn(formula)])),
  );
  joined(last);
  return { shared, cells: [...last].reduce((product, axis) => product * size(axis), 1) };
}

/** Choices of values to write out, and by which formula: those with the fewest first, of many values all at once. */
function waysOf(values: readonly number[], known: WrittenValues): ReadonlyMap<number, Formula>[] {
  if (values.length > MOST_VALUES)
    return [0, -1].map((place) => new Map(values.map((axis) => [axis, known.get(axis)!.at(place)!])));
  let ways: ReadonlyMap<number, Formula>[] = [new Map()];
  for (const axis of values)
    ways = ways.flatMap((way) => [way, ...known.get(axis)!.map((each) => new Map([...way, [axis, each]]))]);
  return ways.slice(1).sort((a, b) => a.size - b.size);
}

/** The axes that a formula names. */
const axesIn = keptFor((formula: Formula): ReadonlySet<number> => {
  const axis = axisOfName(formula);
  const found = new Set(axis === undefined ? partsOf(formula).flatMap((part) => [...axesIn(part)]) : [axis]);
  return found;
});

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
