/*
 * Turns a column number into readable text with one state for each parent, in the order of
 * `parents`.
 */
import type { Node } from '../../../common/document/documentTypes';
import { statePositions } from '../../../common/document/parentCombinations';

export { linkedParents as parentNodes } from '../../../common/document/parentCombinations';

/** The parents' states behind a column of a table: "High, Yes". */
export function parentStateCombination(column: number, parents: Node[], separator = ', '): string {
  const states = parents.map(({ configuration }) => configuration.states ?? []);
  const positions = statePositions(
    column,
    states.map((each) => ({ states: each })),
  );
  // A parent with no state at its position, such as one without states, shows as "?".
  return states.map((each, i) => each[positions[i]] ?? '?').join(separator);
}
