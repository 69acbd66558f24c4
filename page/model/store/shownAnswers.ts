import type { Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResultEntry } from '../../../common/document/resultTypes';
import type { StoreState } from './storeState';

type Shown = Pick<StoreState, 'model' | 'activeCaseId' | 'dbnResults'>;

/**
 * The answers of dynamic networks that the store shows once another model stands in the place of the one
 * before: an answer that the networks no longer hold (undone, deleted) goes, and what they hold instead comes.
 */
export function answersAfter(
  { model: before, activeCaseId: caseBefore, dbnResults }: Shown,
  { model, activeCaseId }: Omit<Shown, 'dbnResults'>,
): StoreState['dbnResults'] {
  if (model.networks === before.networks && activeCaseId === caseBefore) return dbnResults;
  const held = storedAnswers(before.networks, caseBefore);
  const holds = storedAnswers(model.networks, activeCaseId);
  const changed = [...new Set([...held.keys(), ...holds.keys()])].filter((id) => {
    const [old, now] = [held.get(id), holds.get(id)];
    return old?.result !== now?.result || old?.key !== now?.key;
  });
  if (!changed.length) return dbnResults;
  const shown = { ...dbnResults };
  for (const id of changed) {
    const answer = holds.get(id);
    if (answer) shown[id] = { result: answer.result, key: answer.key, at: answer.at };
    else delete shown[id];
  }
  return shown;
}

/** By network id. A network that was run for each case shows the answer of the active one. */
export function storedAnswers(networks: Network[], caseId: string): Map<string, DbnResultEntry> {
  return new Map(
    networks.filter(isDynamicNetwork).flatMap(({ id, dbnResult, dbnCaseResults }) => {
      const answer = entryOf(dbnCaseResults, caseId) ?? dbnResult;
      return answer?.result ? [[id, answer] as const] : [];
    }),
  );
}
