import type { CalculationGroup, CaseSetting, Variable } from '../document/networkModel';
import { normalQuantiles, placedNumbers, type RandomKey } from '../numeric/random';
import type { Stop } from '../work/stop';
import { drawsAlike, type LawSource, lawSource, valueSet } from './lawSource';
import { numbersInside } from './stateNumbers';
import { type ParentColumns, type VariableColumns, variableColumns } from './variableColumns';
import type { OutsideValues } from './variableScope';

/** Draws of a group, as far as they have been made, for expressions that read other nodes as whole laws. */
export interface DrawnGroup {
  group: CalculationGroup;
  setting: CaseSetting;
  outside: OutsideValues;
  /** The draws of a variable that stands before the reader. */
  drawn(variable: number): ParentColumns;
  count: number;
  /** The laws of variables that another group passes on. Their draws here may be weighed, or know of findings. */
  fed?: ReadonlyMap<number, FedLaw>;
  /** Without `node` and `purpose`. */
  key: RandomKey;
  /**
   * What happens by chance in a draw follows from its seeds, of which each event takes one: a draw that was copied has the
   * same events. Absent where draws still stand where they were made.
   */
  seeds?: readonly Float64Array[];
  stop: Stop;
}

/** Draws of equal weight, where these are all that is known; those in one position belong together. */
export type FedLaw = { draws: Float64Array } | { law: VariableColumns };

/** Nodes that a table's row sets: positions of states, or numbers. */
export type FixedValues = ReadonlyMap<number, number>;

/** Draws a law again and again. What it gives is valid until the next call. */
export interface FreshDraws {
  source: LawSource;
  /** One draw for each of `rows`, which says to which draw of the group it belongs; `places`: which of its events it is. */
  draw(rows: Int32Array, places: Int32Array, count: number, fixed?: FixedValues): ParentColumns;
  /** So many draws that tell the law itself, as it is for one draw of the group. */
  sample(row: number, count: number, fixed?: FixedValues): ParentColumns;
}

/** `use` tells apart what one reader draws of the same law. */
export function freshDraws(drawn: DrawnGroup, variable: Variable, reader: number, use = 0): FreshDraws {
  const { group, setting, outside, stop, fed } = drawn;
  const source = lawSource(drawn, variable, reader);
  const laws = new Map<Variable, VariableColumns>();
  const numbers = new Map<string, DrawnNumbers>();
  const numbersOf = (kind: Kind, node = 0) => {
    const name = `${kind} ${node}`;
    let found = numbers.get(name);
    if (!found) numbers.set(name, (found = drawnNumbers(drawn, reader, { kind, node, use })));
    return found;
  };

  const drawEach = (rows: Int32Array, count: number, fixed: FixedValues | undefined, fill: Fill) => {
    const columns = new Map<number, ParentColumns>();
    const noise = new Float64Array(count);
    for (const each of source.shared) {
      const value = fixed?.get(each.index);
      const known = value === undefined ? undefined : new Float64Array(count).fill(value);
      const column = known
        ? columnsOf(each, known, () => noise.fill(0.5), noise, count)
        : gathered(drawn.drawn(each.index), rows, count);
      columns.set(each.index, column);
    }
    let picked: Float64Array | undefined;
    for (const each of source.own) {
      stop.check();
      const out = new Float64Array(count);
      const value = fixed?.get(each.index) ?? valueSet(setting, each);
      const passed = fed?.get(each.index);
      if (value !== undefined) out.fill(value);
      else if (passed && 'draws' in passed) {
        if (!picked) fill((picked = new Float64Array(count)), numbersOf('pick'));
        const { draws } = passed;
        for (let i = 0; i < count; i++) out[i] = draws[Math.floor(picked[i] * draws.length)];
      } else {
        let law = passed?.law ?? laws.get(each);
        if (!law) laws.set(each, (law = variableColumns(group, each, setting, outside)));
        if (!law.determined) {
          fill(noise, numbersOf('value', each.index));
          normalQuantiles(noise, noise, count);
        }
        law.draw(
          out,
          noise,
          each.parents.map((parent) => columns.get(parent)!),
          count,
        );
      }
      const fillPlaces = () => fill(noise, numbersOf('place', each.index));
      columns.set(each.index, columnsOf(each, out, fillPlaces, noise, count));
    }
    return columns.get(variable.index)!;
  };

  return {
    source,
    draw: (rows, places, count, fixed) =>
      drawEach(rows, count, fixed, (out, { at }) => {
        for (let i = 0; i < count; i++) out[i] = at(rows[i], places[i]);
      }),
    sample: (row, count, fixed) =>
      drawEach(new Int32Array(count).fill(row), count, fixed, (out, numbers) => {
        const next = source.shared.length ? (place: number) => numbers.at(row, place) : numbers.common;
        fillEvenly(out, numbers.order(count), next);
      }),
  };
}

/** One number in each equal share of all: what is told of a law comes out much closer than from independent ones. */
function fillEvenly(out: Float64Array, order: Int32Array, next: (place: number) => number) {
  const count = out.length;
  const inside = next(0);
  const first = Math.floor(next(1) * count);
  for (let i = 0; i < count; i++) out[i] = (order[(first + i) % count] + inside) / count;
}

function shuffled(count: number, next: (place: number) => number): Int32Array {
  const order = new Int32Array(count);
  for (let i = 0; i < count; i++) {
    const j = Math.floor(next(i + 2) * (i + 1));
    order[i] = order[j];
    order[j] = i;
  }
  return order;
}

type Fill = (out: Float64Array, numbers: DrawnNumbers) => void;

interface DrawnNumbers {
  /** A uniform number for an event of a draw. */
  at(row: number, place: number): number;
  /** One that all draws have in common. */
  common(place: number): number;
  /** So many positions in random order, the same for all draws. */
  order(count: number): Int32Array;
}

/** What random numbers decide: a value, where in a range it lies, which of given draws, a whole sum, how many units. */
const KINDS = ['value', 'place', 'pick', 'sum', 'units'] as const;
type Kind = (typeof KINDS)[number];

/**
 * The random numbers of a reader. Those who read the same events or units have the same ones: what was paid and what was
 * kept of a loss belong together.
 */
export function drawnNumbers(
  { group, key, seeds }: DrawnGroup,
  reader: number,
  { kind, node = 0, use = 0 }: { kind: Kind; node?: number; use?: number },
): DrawnNumbers {
  const { variables } = group;
  const first = drawsAlike(group, variables[reader]);
  const number = placedNumbers({
    ...key,
    node: -1 - (variables.length * first + node),
    purpose: KINDS.length * use + KINDS.indexOf(kind),
  });
  const common = (place: number) => number(COMMON, place);
  let order: Int32Array = new Int32Array(0);
  return {
    at: seeds ? (row, place) => number(seeds[place % seeds.length][row], place) : number,
    common,
    order: (count) => (order.length === count ? order : (order = shuffled(count, common))),
  };
}

/** In place of a seed. */
const COMMON = -1;

/** What formulas read of drawn values: a number inside the state, where states are ranges. */
function columnsOf(
  { node }: Variable,
  out: Float64Array,
  fillPlaces: () => void,
  places: Float64Array,
  count: number,
) {
  if (!node.states) return { numbers: out };
  if (!node.states.lower) return { states: out, numbers: out };
  fillPlaces();
  const numbers = new Float64Array(count);
  numbersInside(numbers, out, places, node, count);
  return { states: out, numbers };
}

function gathered({ states, numbers }: ParentColumns, rows: Int32Array, count: number): ParentColumns {
  const pick = (column: Float64Array) => {
    const picked = new Float64Array(count);
    for (let i = 0; i < count; i++) picked[i] = column[rows[i]];
    return picked;
  };
  const picked = pick(numbers);
  return { numbers: picked, states: states && (states === numbers ? picked : pick(states)) };
}
