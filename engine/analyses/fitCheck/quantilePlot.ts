/*
 * Compares sorted values with sorted simulated sets, point by point, and counts those outside a
 * 95% band. Both kinds of panel go through the same routine and differ in the simulated sets and
 * in the expected position of a point. Simulated sets are first brought to the mean and spread of
 * the values, so only the shape is judged.
 */
import { standardNormalQuantile } from '../../../common/laws/standardNormal';
import type { FitCheck, QuantilePanel } from '../../../common/routes/learningRouteTypes';
import { deviationOf, meanOf } from '../../numeric/moments';
import type { RandomStream } from '../../numeric/random';
import { checkOf, quantileOf } from './fitChecks';

/** From so many values on a line can be told from chance. */
const ENOUGH = 8;
/** Numbers that the bands of scores may take. */
const MOST_NUMBERS = 10_000_000;

/** Values in order against where the network expects them; each of its data sets has the data's own mean and spread. */
export function dataPanel(label: string, values: Float64Array, made: readonly Float64Array[]) {
  return panelOf(label, values, made, (sorted) => sorted.expected);
}

/** Normal scores against normal quantiles. */
export function scorePanel(label: string, scores: Float64Array, random: RandomStream) {
  const { length } = scores;
  // 1,000 values get 2000 sets and 20,000 get 500; from 50,000 on it stays at 200, even beyond the
  // limit.
  const sets = Math.max(200, Math.min(2000, Math.floor(MOST_NUMBERS / length)));
  const made = Array.from({ length: sets }, () => {
    const set = new Float64Array(length);
    random.fillNormal(set);
    return set;
  });
  // The smallest of 10 scores is set against the quantile of 0.625 / 10.25 ≈ 0.061, so no point
  // lands at infinity.
  return panelOf(label, scores, made, (_, i) => standardNormalQuantile((i + 1 - 0.375) / (length + 0.25)));
}

function panelOf(
  label: string,
  values: Float64Array,
  made: readonly Float64Array[],
  expectedAt: (point: { expected: number }, i: number) => number,
): { panel: QuantilePanel; check?: FitCheck } {
  // Sorts a copy, as the caller's array must keep its order.
  const observed = values.slice().sort();
  const [mean, sd] = [meanOf(values), deviationOf(values)];
  const sets = made.map((set) => {
    const [own, spread] = [meanOf(set), deviationOf(set)];
    // A set without spread becomes flat at the mean, which avoids dividing by zero.
    return set.map((value) => mean + (spread > 0 ? ((value - own) / spread) * sd : 0)).sort();
  });
  // One buffer for all points: it is refilled before each sort.
  const column = new Float64Array(sets.length);
  const points = Array.from(observed, (value, i) => {
    sets.forEach((set, k) => {
      column[k] = set[i];
    });
    column.sort();
    const [lo, hi] = [quantileOf(column, 0.025), quantileOf(column, 0.975)];
    const expected = expectedAt({ expected: quantileOf(column, 0.5) }, i);
    return {
      observed: value,
      expected,
      lo,
      hi,
      middle: quantileOf(column, 0.5),
      outside: value < lo || value > hi,
    };
  });
  // Mean squared distance from the middle, in widths of the band; both sets must be sorted, as
  // points go by rank.
  const distance = (set: Float64Array) =>
    meanOf(points.map(({ lo, hi, middle }, i) => (hi > lo ? ((set[i] - middle) / (hi - lo)) ** 2 : 0)));
  const panel = {
    label,
    points: points.map(({ middle: _, ...point }) => point),
    outside: points.filter(({ outside }) => outside).length,
  };
  if (values.length < ENOUGH) return { panel };
  return { panel, check: checkOf('distance from the line', distance(observed), sets.map(distance), true) };
}
