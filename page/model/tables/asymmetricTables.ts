import type { ParentEntry } from '../../../common/document/parentCombinations';
import type { AsymmetricSpec } from '../../../common/document/tableTypes';
import { gridByColumns } from './gridByColumns';

/** The grid of the rules, with the fragments' numbers as they are. Throws an NptTooLargeError. */
export function buildAsymmetricTable(
  parents: ParentEntry[],
  childStateCount: number,
  spec: AsymmetricSpec,
): number[][] {
  const probsById = new Map(spec.fragments.map(({ id, probs }) => [id, probs]));
  return gridByColumns(
    childStateCount,
    parents,
    (states) => probsById.get(asymmetricFragmentFor(spec, states) ?? '') ?? [],
  );
}

/** The fragment of the first rule that matches the parents' states; a rule without conditions never does. */
function asymmetricFragmentFor(
  { rules, defaultFragmentId }: AsymmetricSpec,
  states: ReadonlyMap<string, string>,
): string | undefined {
  const matching = rules.find(({ join, conditions }) => {
    const holds = conditions.map(({ parentId, state }) => states.get(parentId) === state);
    return join === 'any' ? holds.includes(true) : holds.length > 0 && !holds.includes(false);
  });
  return matching?.fragmentId ?? defaultFragmentId;
}
