import type { Variable } from '../document/networkModel';
import { type DrawnGroup, type FreshDraws, freshDraws } from './freshDraws';

/** Steps of the time axis, and draws of each law, where one curve serves all draws of the group. */
const STEPS = 2000;
const TIMES = 100_000;
/** The same where each draw has a curve of its own. */
const STEPS_EACH = 200;
const TIMES_EACH = 1000;

/**
 * The probability that a unit works at a time, when it fails and is repaired again and again. Writes one for each draw
 * of the group.
 */
export function pointAvailabilities(
  out: Float64Array,
  times: Float64Array,
  drawn: DrawnGroup,
  failure: Variable,
  repair: Variable,
  reader: number,
): void {
  const [toFailure, toRepair] = [failure, repair].map((law, i) => freshDraws(drawn, law, reader, i));
  const shared = toFailure.source.shared.length + toRepair.source.shared.length > 0;
  if (shared) {
    for (let draw = 0; draw < drawn.count; draw++) {
      drawn.stop.check();
      const curve = availabilityCurve(toFailure, toRepair, draw, TIMES_EACH, times[draw], STEPS_EACH);
      out[draw] = valueAt(curve, times[draw], times[draw]);
    }
    return;
  }
  let latest = 0;
  for (let i = 0; i < drawn.count; i++) if (times[i] > latest) latest = times[i];
  const curve = availabilityCurve(toFailure, toRepair, 0, TIMES, latest, STEPS);
  for (let i = 0; i < drawn.count; i++) out[i] = valueAt(curve, times[i], latest);
}

/** A(t) = 1 − F(t) + ∫ A(t − u) dG(u) at even steps up to a time; F is time to failure, G that of a whole cycle. */
function availabilityCurve(
  toFailure: FreshDraws,
  toRepair: FreshDraws,
  draw: number,
  count: number,
  end: number,
  steps: number,
): Float64Array {
  const availability = new Float64Array(steps + 1).fill(1);
  if (!(end > 0)) return availability;
  const failures = toFailure.sample(draw, count).numbers;
  const repairs = toRepair.sample(draw, count).numbers;
  const failed = new Float64Array(steps + 2);
  const cycles = new Float64Array(steps + 2);
  for (let i = 0; i < count; i++) {
    add(failed, (Math.max(0, failures[i]) / end) * steps, 1 / count);
    add(cycles, ((Math.max(0, failures[i]) + Math.max(0, repairs[i])) / end) * steps, 1 / count);
  }
  let down = 0;
  for (let k = 0; k <= steps; k++) {
    down += failed[k];
    let repaired = 0;
    for (let j = 1; j <= k; j++) repaired += availability[k - j] * cycles[j];
    // Cycles shorter than a step bring the unit back within it.
    availability[k] = Math.min(1, (1 - down + repaired) / (1 - Math.min(cycles[0], 1 - 1e-9)));
  }
  return availability;
}

/** Divides a weight between the two steps around a place. */
function add(histogram: Float64Array, place: number, weight: number) {
  const k = Math.floor(place);
  if (!(k < histogram.length - 1)) return;
  histogram[k] += weight * (k + 1 - place);
  histogram[k + 1] += weight * (place - k);
}

function valueAt(curve: Float64Array, time: number, end: number) {
  if (!(time >= 0)) return Number.NaN;
  const place = end > 0 ? (time / end) * (curve.length - 1) : 0;
  const k = Math.min(Math.floor(place), curve.length - 2);
  return curve[k] + (place - k) * (curve[k + 1] - curve[k]);
}
