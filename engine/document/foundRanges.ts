import type { ModelNode, NodeStates, Piece, WeighedRange } from './networkModel';
import { closedRange, stateHolding } from './states';

/** A state's range. An open one reaches beyond all that was found there, in steps that double it. */
export function reachOf(
  states: NodeStates,
  state: number,
  found: readonly Pick<WeighedRange, 'lower' | 'upper'>[],
): [from: number, to: number] {
  let [from, to] = closedRange(states, state);
  const [least, greatest] = [states.lower![state], states.upper![state]];
  const width = to - from || 1;
  // Of a range without an end, as much belongs to it as to the state.
  const ends = found.flatMap(({ lower, upper }) => [
    lower > least && upper === Infinity ? lower + width : upper,
    upper < greatest && lower === -Infinity ? upper - width : lower,
  ]);
  for (const end of ends) {
    if (!Number.isFinite(end) || end < least || end > greatest) continue;
    while (greatest === Infinity && end >= to) to += to - from || 1;
    while (least === -Infinity && end <= from) from -= to - from || 1;
  }
  return [from, to];
}

/** A value that is a state by itself has a chance, beside which one with a density counts only where the first can't be. */
const BESIDE_STATE = 1e-12;

export function isSingleState({ lower, upper }: NodeStates, state: number) {
  return state >= 0 && lower![state] === upper![state];
}

/** Where in a state a number may lie that was found in ranges, ascending: without them, it lies evenly in the state. */
export function piecesFound(
  { type }: Pick<ModelNode, 'type'>,
  states: NodeStates,
  state: number,
  found: readonly WeighedRange[],
): Piece[] {
  const [from, to] = reachOf(states, state, found);
  const possible = found.filter(({ weight }) => weight > 0);
  if (from === to) {
    const share = possible.reduce(
      (sum, { lower, upper, weight }) => (lower <= from && from <= upper ? sum + weight : sum),
      0,
    );
    return share > 0 ? [{ lower: from, upper: to, share }] : [];
  }
  // A whole number k stands for k ± ½, so that a range holds the whole numbers between its ends.
  const half = type === 'IntegerInterval' ? 0.5 : 0;
  if (!half && found.every(({ lower, upper }) => lower === upper)) {
    const holding = (value: number) => stateHolding(states, value);
    // Of single values, their densities decide. The levels of a scale are all alike.
    const width = type === 'Ranked' ? 1 : to - from;
    const isBesideState = possible.some(({ lower }) => isSingleState(states, holding(lower)));
    const density = (isBesideState ? BESIDE_STATE : 1) / width;
    return possible
      .filter(({ lower }) => holding(lower) === state)
      .map(({ lower, upper, weight }) => ({ lower, upper, share: weight * density }))
      .sort((a, b) => a.lower - b.lower);
  }
  const inside = possible
    .map(({ lower, upper, weight }) => ({
      lower: Math.max(from - half, half ? Math.ceil(lower) - half : lower),
      upper: Math.min(to + half, half ? Math.floor(upper) + half : upper),
      weight,
    }))
    .filter(({ lower, upper }) => lower < upper);
  const edges = [...new Set(inside.flatMap(({ lower, upper }) => [lower, upper]))].sort((a, b) => a - b);
  return edges.slice(1).flatMap((upper, i) => {
    const lower = edges[i];
    const weight = inside.reduce(
      (sum, each) => (each.lower <= lower && upper <= each.upper ? sum + each.weight : sum),
      0,
    );
    const share = (weight * (upper - lower)) / (to - from + 2 * half);
    return share > 0 ? [{ lower: lower + half, upper: upper - half, share }] : [];
  });
}

/** Where in a state its number lies: evenly in each piece, whose shares sum to 1. */
export function piecesOf(states: NodeStates, state: number): Piece[] {
  const known = states.pieces?.[state] ?? [];
  if (!known.length) {
    const [lower, upper] = closedRange(states, state);
    return [{ lower, upper, share: 1 }];
  }
  const total = known.reduce((sum, { share }) => sum + share, 0);
  return known.map((piece) => ({ ...piece, share: piece.share / total }));
}

/** What two findings leave of the line together. */
export function overlaps(first: readonly WeighedRange[], second: readonly WeighedRange[]): WeighedRange[] {
  return first.flatMap((a) =>
    second.flatMap((b) => {
      const [lower, upper] = [Math.max(a.lower, b.lower), Math.min(a.upper, b.upper)];
      return lower <= upper ? [{ lower, upper, weight: a.weight * b.weight }] : [];
    }),
  );
}
