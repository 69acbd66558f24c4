import {
  type ParentEntry,
  parentCombinationCount,
  statePositions,
} from '../../../common/document/parentCombinations';
import { checkTableSize, NptTooLargeError } from '../../../common/document/tableSize';

/**
 * A probability grid whose columns are worked out from the states of the parents, by their ids; a missing value is 0.
 * Of a parent that is linked at several steps, whatever their order, the state at the latest counts.
 * Throws an NptTooLargeError before anything too large is built.
 */
export function gridByColumns(
  rowCount: number,
  parents: ParentEntry[],
  columnOf: (states: ReadonlyMap<string, string>) => ArrayLike<number>,
  subject?: string,
): number[][] {
  checkTableSize(
    rowCount,
    parents.map(({ states }) => states.length),
    subject,
  );
  const columns = parentCombinationCount(parents);
  const latestLast = parents.map((_, i) => i).sort((a, b) => (parents[b].lag ?? 0) - (parents[a].lag ?? 0));
  const rows = Array.from({ length: rowCount }, () => new Array<number>(columns).fill(0));
  for (let column = 0; column < columns; column++) {
    const positions = statePositions(column, parents);
    const values = columnOf(new Map(latestLast.map((i) => [parents[i].id, parents[i].states[positions[i]]])));
    for (let row = 0; row < rowCount; row++) rows[row][column] = values[row] ?? 0;
  }
  return rows;
}

/** What is built, or the other where it would be too large. */
export function builtWithinLimit<T>(build: () => T, other: T): T {
  try {
    return build();
  } catch (error) {
    if (error instanceof NptTooLargeError) return other;
    throw error;
  }
}

/** How the message of a table that is too large names it. */
export function tableSubject({ name, id }: { name: string; id: string }): string {
  return `The table for "${name || id}"`;
}
