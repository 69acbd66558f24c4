import { statePositions } from '../../../common/document/parentCombinations';

/** What became of a node's states when its list of them was edited. */
export interface StateMoves {
  /** How many there were. */
  before: number;
  /** For each state its old position; nothing for a new one. */
  from: (number | undefined)[];
}

/** The moves behind two lists of labels; nothing when all kept their places, or when none is known any more. */
export function stateMoves(before: readonly string[], after: readonly string[]): StateMoves | undefined {
  const from = placesOf(before, after);
  const isSame = before.length === after.length && from.every((old, i) => old === i);
  const isKnown = from.some((old) => old !== undefined);
  return isSame || !isKnown ? undefined : { before: before.length, from };
}

/** For each label its place in the list before; nothing for a new one. Repeated ones keep their order. */
export function placesOf(before: readonly string[], after: readonly string[]): (number | undefined)[] {
  const taken = new Set<number>();
  return after.map((label) => {
    const old = before.findIndex((each, i) => each === label && !taken.has(i));
    if (old < 0) return undefined;
    taken.add(old);
    return old;
  });
}

/**
 * For each combination of some parents' states the old combination, nothing where a state is new. `counts` are the old
 * numbers of states; the first parent changes slowest. One that is listed twice moves in both places.
 */
export function movedCombinations(
  counts: readonly number[],
  moves: readonly (StateMoves | undefined)[],
): (number | undefined)[] {
  const now = counts.map((count, i) => ({
    states: new Array<string>(moves[i]?.from.length ?? count).fill(''),
  }));
  const total = now.reduce((product, { states }) => product * Math.max(1, states.length), 1);
  return Array.from({ length: total }, (_, place) =>
    statePositions(place, now).reduce<number | undefined>((old, position, i) => {
      const state = moves[i] ? moves[i].from[position] : position;
      return old === undefined || state === undefined ? undefined : old * counts[i] + state;
    }, 0),
  );
}
