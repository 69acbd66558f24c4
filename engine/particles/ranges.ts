import type { Law } from '../../common/laws/lawTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import {
  isSingle,
  massBetween,
  measureWindow,
  truncatedQuantile,
  type Window,
} from '../../common/laws/truncation';
import type { Variable } from '../document/networkModel';
import type { ParentColumns } from '../expressions/variableColumns';
import type { WeighedRange } from './knowledge';
import { rowLaws } from './rowLaws';
import type { Sampling } from './sampling';

/**
 * Draws a variable within ranges and adds the logarithm of what they weigh, all summed, to `weight`: no draw is lost
 * outside of them.
 */
type RangeDraws = (
  out: Float64Array,
  weight: Float64Array,
  noise: Float64Array,
  parents: readonly ParentColumns[],
  count: number,
) => void;

/** Nothing for a variable that is no law on the number line. */
export function rangeDraws(
  sampling: Sampling,
  variable: Variable,
  ranges: WeighedRange[],
): RangeDraws | undefined {
  const rows = rowLaws(sampling, variable);
  if (!rows) return undefined;
  const { whole } = rows;
  const inside = rows.laws.map((law) => rangesInside(law, ranges, whole));
  return (out, weight, noise, parents, count) => {
    rows.calculate(parents, count);
    for (let i = 0; i < count; i++) {
      const law = rows.load(i);
      if (law < 0) {
        out[i] = weight[i] = Number.NaN;
        continue;
      }
      const [a, b, c, d] = rows.values;
      const { total, value } = inside[law](noise[i], rows.window(), a, b, c, d);
      weight[i] += Math.log(total);
      out[i] = whole ? Math.round(value) : value;
    }
  };
}

/** Weighs the ranges of a law and finds the place in them that a standard normal number stands for. */
function rangesInside(law: Law, ranges: WeighedRange[], whole: boolean) {
  const discrete = whole || law.kind === 'discrete';
  // A single value has no share of a law with a density, unless there is nothing else.
  const points = !discrete && ranges.every(({ lower, upper }) => lower === upper);
  const from = ranges.map(({ lower }) => (discrete ? Math.ceil(lower) - 0.5 : lower));
  const to = ranges.map(({ upper }) => (discrete ? Math.floor(upper) + 0.5 : upper));
  const masses = new Float64Array(ranges.length);
  const window: Window = { lower: 0, upper: 0, below: 0, above: 0, mass: 0 };
  const result = { total: 0, value: 0 };
  return (z: number, own: Window | undefined, a: number, b: number, c: number, d: number) => {
    let total = 0;
    const single = own && isSingle(own);
    for (let k = 0; k < ranges.length; k++) {
      const inWindow = !own || (from[k] >= own.lower && from[k] <= own.upper);
      const mass =
        points && !single
          ? inWindow
            ? law.density(from[k], a, b, c, d) / (own?.mass ?? 1)
            : 0
          : massBetween(law, own, from[k], to[k], a, b, c, d);
      masses[k] = mass * ranges[k].weight;
      total += masses[k];
    }
    result.total = total;
    if (single) {
      result.value = own.lower;
      return result;
    }
    let share = standardNormalCdf(z);
    let rest = standardNormalCdf(-z);
    let k = 0;
    if (ranges.length > 1) {
      let left = share * total;
      while (k < ranges.length - 1 && left >= masses[k]) left -= masses[k++];
      share = Math.min(1, masses[k] > 0 ? left / masses[k] : 0);
      rest = 1 - share;
    }
    if (points || !(total > 0)) {
      result.value = from[k];
      return result;
    }
    const [low, high] = own ? [Math.max(from[k], own.lower), Math.min(to[k], own.upper)] : [from[k], to[k]];
    measureWindow(window, law, low, high, a, b, c, d);
    result.value = truncatedQuantile(law, window, share, a, b, c, d, rest);
    return result;
  };
}
