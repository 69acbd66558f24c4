import type { CalculationGroup, CaseSetting, Variable } from '../document/networkModel';
import { type RandomKey, randomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import { eventsOf, type LawSource, lawSource, valueSet } from './lawSource';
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
  /** For variables whose law is their draws alone: they were passed on by another group. */
  fed?: ReadonlySet<number>;
  /** Without `node` and `purpose`. */
  key: RandomKey;
  stop: Stop;
}

/** Nodes that a table's row sets: positions of states, or numbers. */
export type FixedValues = ReadonlyMap<number, number>;

/** Draws a law again and again; `purpose` keeps its random numbers apart from others of the same reader. */
export interface FreshDraws {
  source: LawSource;
  /** One draw for each of `rows`, which says to which draw of the group it belongs. Valid until the next call. */
  draw(rows: Int32Array, count: number, fixed?: FixedValues): ParentColumns;
}

export function freshDraws(
  drawn: DrawnGroup,
  variable: Variable,
  reader: number,
  purpose: number,
): FreshDraws {
  const { group, setting, outside, key, stop, fed } = drawn;
  const source = lawSource(drawn, variable, reader);
  const laws = new Map<Variable, VariableColumns>();
  const events = eventsOf(group.variables, group.variables[reader]);
  // Sums over the same events add up the same ones: what was paid and what was kept of a loss belong together.
  const streamOf = (node: number, place: number) =>
    events === undefined
      ? randomStream({ ...key, node: reader, purpose: purpose + 1000 * (place + 1) })
      : randomStream({ ...key, node, purpose: SAME_EVENTS - events });
  const streams = new Map(source.own.map((each, i) => [each, streamOf(each.index, i)]));
  const picks = streamOf(PICKS, source.own.length);

  return {
    source,
    draw(rows, count, fixed) {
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
      let picked: Int32Array | undefined;
      for (const each of source.own) {
        stop.check();
        const stream = streams.get(each)!;
        const out = new Float64Array(count);
        const value = fixed?.get(each.index) ?? valueSet(setting, each);
        if (value !== undefined) out.fill(value);
        else if (fed?.has(each.index)) {
          // What is known of it are its draws; those of one row belong together.
          picked ??= Int32Array.from({ length: count }, () => Math.floor(picks.uniform() * drawn.count));
          const { states, numbers } = drawn.drawn(each.index);
          for (let i = 0; i < count; i++) out[i] = (states ?? numbers)[picked[i]];
        } else {
          let law = laws.get(each);
          if (!law) laws.set(each, (law = variableColumns(group, each, setting, outside)));
          stream.fillNormal(noise);
          law.draw(
            out,
            noise,
            each.parents.map((parent) => columns.get(parent)!),
            count,
          );
        }
        columns.set(
          each.index,
          columnsOf(each, out, () => stream.fillUniform(noise), noise, count),
        );
      }
      return columns.get(variable.index)!;
    },
  };
}

/** In place of a node, and of a purpose: random numbers that no others share. */
const PICKS = -1;
const SAME_EVENTS = -1000;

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
