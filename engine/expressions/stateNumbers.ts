import { piecesOf } from '../document/foundRanges';
import { closedRange } from '../document/states';
import type { ReadNode } from './compile';

/** The number that stands for each state of a numeric node: the mean of what lies inside. Nothing for named states. */
export function stateNumbers({ type, states }: Pick<ReadNode, 'type' | 'states'>): Float64Array | undefined {
  if (!states?.lower || !states.upper) return undefined;
  return states.lower.map((_, state) => {
    const [lower, upper] = closedRange(states, state);
    const mean = (lower + upper) / 2;
    return type === 'IntegerInterval' ? Math.floor(mean) : mean;
  });
}

/**
 * A number inside the state of each draw, as far up its range as `place` says (0 to 1): what formulas read of a node
 * whose states are ranges. Named states keep their positions.
 */
export function numbersInside(
  out: Float64Array,
  positions: Float64Array,
  place: Float64Array,
  { type, states }: Pick<ReadNode, 'type' | 'states'>,
  count: number,
): void {
  if (!states?.lower) {
    for (let i = 0; i < count; i++) out[i] = positions[i];
    return;
  }
  const whole = type === 'IntegerInterval';
  const pieces = states.labels.map((_, state) => piecesOf(states, state));
  for (let i = 0; i < count; i++) {
    const own = pieces[positions[i]] ?? [];
    let left = place[i];
    let k = 0;
    while (k < own.length - 1 && left >= own[k].share) left -= own[k++].share;
    const { lower, upper, share } = own[k] ?? { lower: Number.NaN, upper: 0, share: 1 };
    const above = (left / share) * (upper - lower + Number(whole));
    out[i] = lower + (whole ? Math.floor(above) : above);
  }
}

/** The values that stand for each state of a parent: its position for labels, else points spread over its range. */
export function statePoints(
  { type, states }: Pick<ReadNode, 'type' | 'states'>,
  points: number,
): Float64Array[] {
  if (!states) return [];
  return states.labels.map((_, state) => {
    if (!states.lower) return Float64Array.of(state);
    const [lower, upper] = closedRange(states, state);
    if (lower === upper) return Float64Array.of(lower);
    if (type !== 'IntegerInterval') {
      return Float64Array.from({ length: points }, (_, j) => lower + ((j + 0.5) / points) * (upper - lower));
    }
    const numbers = Math.floor(upper - lower) + 1;
    const kept = Math.min(numbers, points);
    return Float64Array.from({ length: kept }, (_, j) => lower + Math.floor(((j + 0.5) / kept) * numbers));
  });
}

/** How far inside of a range its ends are read: the very end belongs to the next one, and there 1 / x may have no bounds. */
const INSIDE = 0.01;

/** The first and the last number of each state that is a range, for parents that were read at these points. */
export function stateEnds({ type, states }: Pick<ReadNode, 'type' | 'states'>, points: Float64Array[]) {
  return points.map((own, state) => {
    if (own.length < 2) return own;
    const [lower, upper] = closedRange(states!, state);
    const step = type === 'IntegerInterval' ? 0 : INSIDE * (upper - lower);
    return Float64Array.of(lower + step, upper - step);
  });
}
