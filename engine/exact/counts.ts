import { rangeOf } from '../../common/document/stateIntervals';
import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import { FormulaError } from '../../common/expressions/formula';
import { LAWS } from '../../common/laws/lawTable';
import type { DataColumns, Variable } from '../document/networkModel';
import { stateHolding, stateNamed } from '../document/states';
import { comparedState } from '../expressions/compile';
import { addCompoundSums } from '../expressions/compoundSums';
import { type DrawnGroup, drawnNumbers, type FixedValues, freshDraws } from '../expressions/freshDraws';
import { lawColumns } from '../expressions/lawColumns';
import { type LawSource, lawSource, valueSet } from '../expressions/lawSource';
import { variableTable } from '../expressions/variableTable';
import { normalQuantiles } from '../numeric/random';
import type { Factor } from './factors';
import { exactSolver } from './propagate';

/** Draws that tell a unit's probability for one draw of the group, and for all where they share nothing. */
const UNITS_EACH = 1000;
const UNITS_ALONE = 100_000;

/** The probability of each of a unit's states in the draws of the group, and how it was found. */
export interface UnitShares {
  source: LawSource;
  shares: Float64Array[];
  exact: boolean;
}

export function stateOfUnit(unit: Variable, label: string): number {
  const state = unit.node.states ? comparedState(unit.node, label) : -1;
  if (state < 0) throw new FormulaError(`“${label}” is not a state of “${unit.node.name}”`, 0);
  return state;
}

/** The law of a unit given what all units share; what is private to each is summed out. */
export function unitShares(
  drawn: DrawnGroup,
  unit: Variable,
  reader: number,
  fixed?: FixedValues,
  use = 0,
): UnitShares {
  const source = lawSource(drawn, unit, reader);
  const shares = unit.node.states!.labels.map(() => new Float64Array(drawn.count));
  const factors = ownFactors(drawn, source);
  if (factors) exactShares(shares, drawn, source, factors, fixed);
  else drawnShares(shares, drawn, unit, reader, fixed, use);
  return { source, shares, exact: !!factors };
}

/** The tables of what is drawn anew; nothing when one has none, or a parent is on the number line. */
function ownFactors({ group, setting, outside, fed }: DrawnGroup, { own, shared }: LawSource) {
  if ([...own, ...shared].some(({ node }) => !node.states)) return undefined;
  const places = new Map([...own, ...shared].map(({ index }, place) => [index, place]));
  const factors: Factor[] = [];
  for (const variable of own) {
    const { node, parents, copies } = variable;
    const sizes = parents.map((parent) => group.variables[parent].node.states!.labels.length);
    const cells = sizes.reduce((product, size) => product * size, node.states!.labels.length);
    if (copies || cells > NPT_CELL_LIMIT || new Set(parents).size < parents.length) return undefined;
    const passed = fed?.get(variable.index);
    const known = passed && ('law' in passed ? passed.law.table : undefined);
    if (passed && !known) return undefined;
    const table =
      known?.cells ??
      (node.table.kind === 'grid' ? node.table.cells : variableTable(group, variable, setting, outside));
    const child = places.get(variable.index)!;
    factors.push({ variables: [...parents.map((parent) => places.get(parent)!), child], table, child });
  }
  return { sizes: [...own, ...shared].map(({ node }) => node.states!.labels.length), factors, places };
}

function exactShares(
  out: Float64Array[],
  { drawn, setting, count, stop }: DrawnGroup,
  { variable, own, shared }: LawSource,
  { sizes, factors, places }: NonNullable<ReturnType<typeof ownFactors>>,
  fixed?: FixedValues,
) {
  // Shared variables are always known, so any table does for them.
  const alone = shared.map(({ index }): Factor => {
    const place = places.get(index)!;
    return { variables: [place], table: new Float64Array(sizes[place]).fill(1 / sizes[place]), child: place };
  });
  const solver = exactSolver({ sizes, factors: [...factors, ...alone] });
  const columns = shared.map(({ index }) => drawn(index).states!);
  const set = [...own, ...shared].flatMap((each): [number, number][] => {
    const isShared = shared.includes(each);
    const value = fixed?.get(each.index) ?? (isShared ? undefined : valueSet(setting, each));
    return value === undefined ? [] : [[places.get(each.index)!, value]];
  });
  const target = places.get(variable.index)!;
  const known = new Map<string, ArrayLike<number> | undefined>();
  for (let i = 0; i < count; i++) {
    const states = columns.map((column) => column[i]);
    const key = states.join();
    if (!known.has(key)) {
      stop.check();
      const observed = new Map(
        shared.map(({ index }, k): [number, number] => [places.get(index)!, states[k]]),
      );
      for (const [place] of set) observed.delete(place);
      const unusable = states.some(Number.isNaN);
      const solution = unusable
        ? undefined
        : solver.solve({ observed, fixed: new Map(set) }, { wanted: [target], stop });
      known.set(key, solution?.marginals[target]);
    }
    const marginal = known.get(key);
    for (let state = 0; state < out.length; state++) out[state][i] = marginal ? marginal[state] : Number.NaN;
  }
}

function drawnShares(
  out: Float64Array[],
  drawn: DrawnGroup,
  unit: Variable,
  reader: number,
  fixed: FixedValues | undefined,
  use: number,
) {
  const fresh = freshDraws(drawn, unit, reader, use);
  const addShares = (draw: number, units: number) => {
    const { states } = fresh.sample(draw, units, fixed);
    for (let i = 0; i < units; i++) if (states![i] >= 0) out[states![i]][draw] += 1 / units;
  };
  if (fresh.source.shared.length) for (let draw = 0; draw < drawn.count; draw++) addShares(draw, UNITS_EACH);
  else {
    addShares(0, UNITS_ALONE);
    for (const share of out) share.fill(share[0]);
  }
}

/**
 * How many of so many units are in a state: multinomial counts from binomial ones. They are parted in halves of the states
 * again and again, by the same numbers for all who count them: of a hundred houses those that are damaged and those that
 * are not make a hundred.
 */
export function countUnits(
  units: Float64Array,
  { shares }: UnitShares,
  drawn: DrawnGroup,
  state: number,
  reader: number,
  use = 0,
): Float64Array {
  const { count } = drawn;
  const { at } = drawnNumbers(drawn, reader, { kind: 'units', use });
  const left = units.map(Math.round);
  const none = new Float64Array(count);
  const [noise, chances, found] = [0, 0, 0].map(() => new Float64Array(count));
  const draw = (place: number, chanceOf: (i: number) => number) => {
    for (let i = 0; i < count; i++) {
      noise[i] = at(i, place);
      chances[i] = left[i] === 0 ? 0 : chanceOf(i);
    }
    normalQuantiles(noise, noise, count);
    lawColumns(LAWS.Binomial, [left, chances, none, none]).fromNormal(found, noise, count);
  };
  const shareOf = (i: number, from: number, to: number) => {
    let sum = 0;
    for (let k = from; k < to; k++) sum += shares[k][i];
    return sum;
  };
  let [from, to] = [0, shares.length];
  // Units without a value are in no state.
  if (left.some((_, i) => shareOf(i, from, to) < 1 - 1e-9)) {
    draw(0, (i) => Math.min(1, shareOf(i, from, to)));
    left.set(found);
  }
  while (to - from > 1) {
    const middle = (from + to) >> 1;
    draw(middle, (i) => shareOf(i, from, middle) / shareOf(i, from, to));
    const isBelow = state < middle;
    for (let i = 0; i < count; i++) left[i] = isBelow ? found[i] : left[i] - found[i];
    if (isBelow) to = middle;
    else from = middle;
  }
  return left;
}

/** A table whose rows are groups of equal units: how many there are, and what is the same for all in a row. */
interface UnitTable {
  counts: Float64Array;
  /** For each row: values of the nodes that the other columns are named for. */
  rows: FixedValues[];
}

export function unitTable(
  { group }: DrawnGroup,
  data: DataColumns | undefined,
  name: string,
  column: string,
  targets: Variable[],
): UnitTable {
  const counts = data?.columns.get(column);
  if (!data) throw new FormulaError(`the model has no data table “${name}”`, 0);
  // A total over nothing would read as a total of 0.
  if (data.fileWithoutRows)
    throw new FormulaError(`the file of the data table “${name}” gave no rows: ${data.fileWithoutRows}`, 0);
  if (!counts) throw new FormulaError(`the table “${name}” has no column “${column}”`, 0);
  const ancestors = withAncestors(group.variables, targets);
  const named = [...data.columns].flatMap(([title, cells]) => {
    const wanted = title.trim().toLowerCase();
    const variable = ancestors.find(({ as }) =>
      as.some(({ id, name: other }) => id.toLowerCase() === wanted || other.trim().toLowerCase() === wanted),
    );
    return variable && title !== column ? [{ variable, cells }] : [];
  });
  return {
    counts: Float64Array.from(counts, (cell, row) => {
      const count = cell.trim() ? Number(cell) : 0;
      if (count >= 0 && count < Infinity) return count;
      throw new FormulaError(`“${cell}” in row ${row + 1} of “${name}” is not a number of units`, 0);
    }),
    rows: counts.map((_, row) => {
      const set = named.filter(({ cells }) => cells[row].trim());
      return new Map(
        set.map(({ variable, cells }) => [variable.index, cellValue(variable, cells[row], name)]),
      );
    }),
  };
}

function cellValue({ node }: Variable, cell: string, table: string): number {
  const named = node.states ? stateNamed(node, cell) : -1;
  if (named >= 0) return named;
  const [value] = rangeOf(cell);
  const known = node.states ? stateHolding(node.states, value) : value;
  if (Number.isNaN(known) || (node.states && known < 0)) {
    throw new FormulaError(`“${cell}” in the table “${table}” is not a value of “${node.name}”`, 0);
  }
  return known;
}

function withAncestors(variables: Variable[], targets: Variable[]): Variable[] {
  const found = new Set(targets);
  for (const { parents } of found) for (const parent of parents) found.add(variables[parent]);
  return [...found];
}

/** The number of units in the state over all rows of a table, or the sum of their payouts. */
export function addAggregate(
  out: Float64Array,
  table: UnitTable,
  drawn: DrawnGroup,
  unit: Variable,
  state: number,
  reader: number,
  payout?: Variable,
) {
  const { count } = drawn;
  table.rows.forEach((fixed, row) => {
    if (!table.counts[row]) return;
    const use = row * (unit.node.states!.labels.length + 1);
    const shares = unitShares(drawn, unit, reader, fixed, use);
    const units = new Float64Array(count).fill(table.counts[row]);
    const found = countUnits(units, shares, drawn, state, reader, use);
    if (payout) addCompoundSums(out, found, drawn, payout, reader, fixed, use + 1 + state);
    else for (let i = 0; i < count; i++) out[i] += found[i];
  });
}
