import type { Case } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';

/**
 * What a network's figures in a case are calculated from. Clients say it in words of their own, which are compared
 * with those that they name later; for others it is the document with all that the case sets.
 */
export function basisOf(
  { bases, observations, interventions }: Partial<Case>,
  networkId: string,
  token: string,
): string {
  return entryOf(bases, networkId) ?? `${token} ${JSON.stringify([observations, interventions])}`;
}
