import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import { FormulaError } from '../../common/expressions/formula';
import { LAWS } from '../../common/laws/lawTable';
import type { DataColumns, Variable } from '../document/networkModel';
import { rangeOf, stateHolding, stateNamed } from '../document/states';
import { comparedState } from '../expressions/compile';
import { addCompoundSums } from '../expressions/compoundSums';
import { type DrawnGroup, type FixedValues, freshDraws } from '../expressions/freshDraws';
import { lawColumns } from '../expressions/lawColumns';
import { type LawSource, lawSource, valueSet } from '../expressions/lawSource';
import { variableTable } from '../expressions/variableTable';
import { randomStream } from '../numeric/random';
import type { Factor } from './factors';
import { exactSolver } from './propagate';

/** Draws that tell a unit's probability for one draw of the group, and for all where they share nothing. */
const UNITS_EACH = 1000;
const UNITS_ALONE = 100_000;

/** The probability of a unit's state in each draw of the group, and how it was found. */
interface UnitShares {
  source: LawSource;
  shares: Float64Array;
  exact: boolean;
}

export function stateOfUnit(unit: Variable, label: string): number {
  const state = unit.node.states ? comparedState(unit.node, label) : -1;
  if (state < 0) throw new FormulaError(`“${label}” is not a state of “${unit.node.name}”`, 0);
  return state;
}

/** P(unit = state) given what all units share; what is private to each is summed out. */
export function unitShares(
  drawn: DrawnGroup,
  unit: Variable,
  state: number,
  reader: number,
  fixed?: FixedValues,
): UnitShares {
  const source = lawSource(drawn, unit, reader);
  const shares = new Float64Array(drawn.count);
  const factors = ownFactors(drawn, source);
  if (factors) exactShares(shares, drawn, source, factors, state, fixed);
  else drawnShares(shares, drawn, unit, state, reader, fixed);
  return { source, shares, exact: !!factors };
}

/** The tables of what is drawn anew; nothing when one of them, or a parent, is on the number line. */
function ownFactors({ group, setting, outside, fed }: DrawnGroup, { own, shared }: LawSource) {
  if ([...own, ...shared].some(({ node }) => !node.states) || own.some(({ index }) => fed?.has(index)))
    return undefined;
  const places = new Map([...own, ...shared].map(({ index }, place) => [index, place]));
  const factors: Factor[] = [];
  for (const variable of own) {
    const { node, parents, copies } = variable;
    const sizes = parents.map((parent) => group.variables[parent].node.states!.labels.length);
    const cells = sizes.reduce((product, size) => product * size, node.states!.labels.length);
    if (copies || cells > NPT_CELL_LIMIT || new Set(parents).size < parents.length) return undefined;
    const table =
      node.table.kind === 'grid' ? node.table.cells : variableTable(group, variable, setting, outside);
    const child = places.get(variable.index)!;
    factors.push({ variables: [...parents.map((parent) => places.get(parent)!), child], table, child });
  }
  return { sizes: [...own, ...shared].map(({ node }) => node.states!.labels.length), factors, places };
}

function exactShares(
  out: Float64Array,
  { drawn, setting, count, stop }: DrawnGroup,
  { variable, own, shared }: LawSource,
  { sizes, factors, places }: NonNullable<ReturnType<typeof ownFactors>>,
  state: number,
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
  const known = new Map<string, number>();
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
      known.set(key, solution?.marginals[target][state] ?? Number.NaN);
    }
    out[i] = known.get(key)!;
  }
}

function drawnShares(
  out: Float64Array,
  drawn: DrawnGroup,
  unit: Variable,
  state: number,
  reader: number,
  fixed?: FixedValues,
) {
  const fresh = freshDraws(drawn, unit, reader, 2);
  const shareOf = (draw: number, units: number) => {
    const { states } = fresh.draw(new Int32Array(units).fill(draw), units, fixed);
    let found = 0;
    for (let i = 0; i < units; i++) if (states![i] === state) found++;
    return found / units;
  };
  if (!fresh.source.shared.length) out.fill(shareOf(0, UNITS_ALONE));
  else for (let draw = 0; draw < drawn.count; draw++) out[draw] = shareOf(draw, UNITS_EACH);
}

/** Adds a binomial number of units to each draw. */
export function addBinomials(
  out: Float64Array,
  trials: Float64Array,
  shares: Float64Array,
  { key, count }: DrawnGroup,
  reader: number,
  purpose = 3,
) {
  const none = new Float64Array(count);
  const noise = new Float64Array(count);
  const drawn = new Float64Array(count);
  randomStream({ ...key, node: reader, purpose }).fillNormal(noise);
  lawColumns(LAWS.Binomial, [trials.map(Math.round), shares, none, none]).fromNormal(drawn, noise, count);
  for (let i = 0; i < count; i++) out[i] += drawn[i];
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
  const trials = new Float64Array(drawn.count);
  table.rows.forEach((fixed, row) => {
    if (!table.counts[row]) return;
    const { shares } = unitShares(drawn, unit, state, reader, fixed);
    trials.fill(table.counts[row]);
    const purpose = 10 + 2 * row;
    if (!payout) {
      addBinomials(out, trials, shares, drawn, reader, purpose);
      return;
    }
    const events = new Float64Array(drawn.count);
    addBinomials(events, trials, shares, drawn, reader, purpose);
    addCompoundSums(out, events, drawn, payout, reader, fixed, purpose + 1);
  });
}
