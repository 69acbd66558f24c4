import type { NodeStates } from '../document/networkModel';
import type { ReadNode } from './compile';

/** The number that stands for each state of a numeric node: the mean of what lies inside. Nothing for named states. */
export function stateNumbers({ type, states }: Pick<ReadNode, 'type' | 'states'>): Float64Array | undefined {
  if (!states?.lower || !states.upper) return undefined;
  return states.lower.map((_, state) => {
    const mean = meanInside(states, state);
    if (type !== 'IntegerInterval') return mean;
    return states.inside?.[state] ? Math.round(mean) : Math.floor(mean);
  });
}

export function meanInside(states: NodeStates, state: number): number {
  const inside = states.inside?.[state];
  if (inside) return meanOf(inside);
  const [lower, upper] = closedRange(states, state);
  return (lower + upper) / 2;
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
  const ranges = states.labels.map((_, state) => closedRange(states, state));
  const from = Float64Array.from(ranges, ([lower]) => lower);
  const whole = type === 'IntegerInterval';
  const width = Float64Array.from(ranges, ([lower, upper]) => upper - lower + (whole ? 1 : 0));
  for (let i = 0; i < count; i++) {
    const inside = states.inside?.[positions[i]];
    if (inside) {
      out[i] = numberAt(inside, place[i], whole);
      continue;
    }
    const above = width[positions[i]] * place[i];
    out[i] = from[positions[i]] + (whole ? Math.floor(above) : above);
  }
}

/** The number below which a share of those lies that stand for equal shares. */
export function numberAt(inside: Float64Array, share: number, whole: boolean): number {
  const last = inside.length - 1;
  if (whole) return inside[Math.min(last, Math.floor(share * inside.length))];
  const place = Math.min(last, Math.max(0, share * inside.length - 0.5));
  const i = Math.min(last, Math.floor(place));
  if (i === last) return inside[last];
  // Between values that come again and again there are no others.
  const areSingle = inside[i] === inside[i - 1] || inside[i + 1] === inside[i + 2];
  const part = areSingle ? Math.round(place - i) : place - i;
  return inside[i] + part * (inside[i + 1] - inside[i]);
}

const EVEN_NUMBERS = 50;

/** Numbers that stand for equal shares of a range in which each is as likely as another. */
export function evenNumbers(from: number, to: number, whole: boolean): Float64Array {
  const width = to - from + Number(whole);
  return Float64Array.from({ length: EVEN_NUMBERS }, (_, i) => {
    const above = ((i + 0.5) / EVEN_NUMBERS) * width;
    return from + (whole ? Math.floor(above) : above);
  });
}

/** Whether numbers that stand for equal shares tell of more than a range in which each is as likely as another. */
export function areUneven(numbers: Float64Array): boolean {
  const [first, last] = [numbers[0], numbers[numbers.length - 1]];
  const step = (last - first) / Math.max(1, numbers.length - 1);
  const near = numbers.every(Number.isInteger) ? 1 : step / 2;
  return numbers.some((number, i) => Math.abs(number - first - i * step) > near);
}

function meanOf(numbers: Float64Array) {
  return numbers.reduce((sum, x) => sum + x, 0) / numbers.length;
}

/**
 * The values that stand for each state of a parent: its position for labels, else points spread over its range.
 * `pointsInside`: for states of which more is known than their ends.
 */
export function statePoints(
  { type, states }: Pick<ReadNode, 'type' | 'states'>,
  points: number,
  pointsInside: number,
): Float64Array[] {
  if (!states) return [];
  return states.labels.map((_, state) => {
    if (!states.lower) return Float64Array.of(state);
    const inside = states.inside?.[state];
    if (inside) {
      const count = Math.min(inside.length, pointsInside);
      return Float64Array.from({ length: count }, (_, j) =>
        numberAt(inside, (j + 0.5) / count, type === 'IntegerInterval'),
      );
    }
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
    if (states!.inside?.[state]) return Float64Array.of(own[0], own[own.length - 1]);
    const [lower, upper] = closedRange(states!, state);
    const step = type === 'IntegerInterval' ? 0 : INSIDE * (upper - lower);
    return Float64Array.of(lower + step, upper - step);
  });
}

export function isEndless({ lower, upper }: NodeStates, state: number): boolean {
  return lower![state] === -Infinity || upper![state] === Infinity;
}

/**
 * A state's range. Where more is known of what lies inside, an even range with the same mean and spread; else an open end
 * takes the width of the neighbour.
 */
export function closedRange(
  { lower, upper, inside }: NodeStates,
  state: number,
): [lower: number, upper: number] {
  const [from, to] = [lower![state], upper![state]];
  const known = inside?.[state];
  if (known) {
    const mean = meanOf(known);
    const variance = known.reduce((sum, x) => sum + (x - mean) ** 2, 0) / known.length;
    const reach = Math.min(Math.sqrt(3 * variance), mean - from, to - mean);
    if (!known.every(Number.isInteger)) return [mean - reach, mean + reach];
    const least = Math.round(mean - reach);
    return [least, Math.max(least, Math.round(2 * mean) - least)];
  }
  const width = (neighbour: number) => {
    const size = upper![neighbour] - lower![neighbour];
    return size > 0 && size < Infinity ? size : 1;
  };
  if (Number.isFinite(from) && Number.isFinite(to)) return [from, to];
  if (Number.isFinite(to)) return [to - width(state + 1), to];
  if (Number.isFinite(from)) return [from, from + width(state - 1)];
  return [0, 0];
}
