import type { NodeStates } from '../document/networkModel';
import type { ReadNode } from './compile';

/** The number that stands for each state of a numeric node: its middle. Nothing for named states. */
export function stateNumbers({ type, states }: Pick<ReadNode, 'type' | 'states'>): Float64Array | undefined {
  if (!states?.lower || !states.upper) return undefined;
  return states.lower.map((_, state) => {
    const [lower, upper] = closedRange(states, state);
    const middle = (lower + upper) / 2;
    return type === 'IntegerInterval' ? Math.floor(middle) : middle;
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
  const ranges = states.labels.map((_, state) => closedRange(states, state));
  const from = Float64Array.from(ranges, ([lower]) => lower);
  const whole = type === 'IntegerInterval';
  const width = Float64Array.from(ranges, ([lower, upper]) => upper - lower + (whole ? 1 : 0));
  for (let i = 0; i < count; i++) {
    const inside = width[positions[i]] * place[i];
    out[i] = from[positions[i]] + (whole ? Math.floor(inside) : inside);
  }
}

/** A state's range; an open end takes the width of the neighbour. */
export function closedRange({ lower, upper }: NodeStates, state: number): [lower: number, upper: number] {
  const [from, to] = [lower![state], upper![state]];
  const width = (neighbour: number) => {
    const size = upper![neighbour] - lower![neighbour];
    return size > 0 && size < Infinity ? size : 1;
  };
  if (Number.isFinite(from) && Number.isFinite(to)) return [from, to];
  if (Number.isFinite(to)) return [to - width(state + 1), to];
  if (Number.isFinite(from)) return [from, from + width(state - 1)];
  return [0, 0];
}
