import type {
  Intervention,
  Model,
  Network,
  Node,
  ObservationEntry,
} from '../../../common/document/documentTypes';
import { readEntry } from '../../../common/document/readFinding';
import { typedNumber } from '../../kit/text/typedNumber';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { checkEntryValue, type EntryCheck, entryCheckMessage } from '../../rules/entries/entryChecks';
import { typedRange } from '../../rules/entries/entryText';
import { lostEntriesNote } from '../../rules/entries/lostEntries';
import { referenceCaseMarginal } from '../../rules/entries/valueBounds';
import { tellOfNoNumber } from '../../tables/tellOfNoNumber';

/** A node in a case. Without a case it is the active one, without a network the one that has the node. */
export interface EntryPlace {
  node: Node;
  caseId?: string;
  networkId?: string;
}

/**
 * Stores what was typed for a node of numbers: a value, a range, or nothing to clear it. A text that can't be stored
 * changes nothing. `shown` is the text that the field started with.
 */
export function commitNumericObservation(
  text: string,
  shown: string,
  { node, caseId, networkId }: EntryPlace,
  intervening = false,
): void {
  const typed = text.trim();
  if (typed === shown) return;
  const store = useModelStore.getState();
  const network = networkById(store.model, networkId ?? store.activeNetworkId);
  const isAllowed = (value: number) => {
    const problem = entryProblem(value, store.model, network, node, caseId ?? store.activeCaseId);
    if (problem?.level !== 'block') return true;
    store.showNotice(
      problem.source === 'count' ? 'Not a whole number' : 'Value out of range',
      problem.message,
    );
    return false;
  };

  const value = typedNumber(typed);
  if (intervening) {
    if (!typed) store.clearIntervention(node.id, caseId, network?.id);
    else if (value === undefined) tellOfNoNumber(typed);
    else if (isAllowed(value)) store.setIntervention(node.id, { value }, caseId, network?.id);
    return;
  }
  const censoring = typedRange(typed, node);
  if (!typed) store.clearObservation(node.id, caseId, networkId);
  else if (censoring) store.setObservationCensored(node.id, censoring, caseId, networkId);
  else if (value === undefined) tellOfNoNumber(typed);
  else if (isAllowed(value)) store.setObservation(node.id, value, caseId, networkId);
}

/** Why the one stored entry of a node of numbers looks wrong. */
export function storedEntryNote(
  entry: ObservationEntry | undefined,
  model: Model,
  network: Network | undefined,
  node: Node,
  caseId: string,
): string | null {
  if (!entry) return null;
  const found = readEntry(node, entry);
  const problem =
    found?.kind === 'value' ? entryProblem(found.value, model, network, node, caseId)?.message : undefined;
  return problem ?? lostEntriesNote(node, [entry]);
}

/** What is wrong with a value of the node, in words. */
export function entryProblem(
  value: number,
  model: Model,
  network: Network | undefined,
  node: Node,
  caseId: string,
): (EntryCheck & { message: string }) | null {
  const reference = referenceCaseMarginal(model, network, node.id);
  const check = checkEntryValue(
    value,
    network ? nodeInCase(network, node, caseById(model, caseId)) : node,
    network?.entryValidation,
    reference?.values,
    reference?.caseId,
    reference?.statistics,
  );
  const networkName = network?.name || network?.id || '';
  return (
    check && {
      ...check,
      message: entryCheckMessage(check, { value, nodeName: node.name, caseId, networkName }),
    }
  );
}

/** The do() setting of a node in a case. One of an older file, without a network, holds wherever the node is. */
export function interventionOn(
  model: Model,
  caseId: string,
  networkId: string,
  nodeId: string,
): Intervention | undefined {
  return caseById(model, caseId)?.interventions?.find(
    ({ node, network }) => node === nodeId && (!network || network === networkId),
  );
}
