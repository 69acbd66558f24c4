/*
 * Looks up a node's result in a case, either the one that the model holds now or the last one
 * remembered for the active network. Without a case id both take the active case, and both answer
 * null when they find nothing. The remembered look-up does not check for a current result, so its
 * caller has to ask for that first.
 */
import { entryOf } from '../../../common/document/entryOf';
import type { NodeResult } from '../../../common/document/resultTypes';
import { memoryKey } from '../basis/currentResults';
import { contentDigest } from '../basis/networkDigest';
import { findObservationEntry } from '../cases/observationIndex';
import { caseById, networkById } from '../document/modelLookUps';
import type { StoreTools } from './storeActions';

export interface ResultActions {
  /** The result that a node of the active network had last, shown while it has no current one. */
  staleResultFor(nodeId: string, caseId?: string): NodeResult | null;
  nodeResultFor(networkId: string, nodeId: string, caseId?: string): NodeResult | null;
}

export function resultActions({ get }: StoreTools): ResultActions {
  const staleResultFor: ResultActions['staleResultFor'] = (nodeId, caseId = get().activeCaseId) => {
    const { model, activeNetworkId, remembered } = get();
    const network = networkById(model, activeNetworkId);
    const each = caseById(model, caseId);
    const [last] =
      (each && network && entryOf(entryOf(remembered.results, memoryKey(each)), network.id)) ?? [];
    // A remembered result counts only while the network's content has the same digest as then.
    // `network` is surely there, since `last` is found only through it.
    if (!last || last.content !== contentDigest(network!)) return null;
    const result = last.results.find(({ node }) => node === nodeId);
    return result?.resultValues ? result : null;
  };
  const nodeResultFor: ResultActions['nodeResultFor'] = (networkId, nodeId, caseId = get().activeCaseId) =>
    findObservationEntry(caseById(get().model, caseId)?.results, networkId, nodeId) ?? null;

  return {
    staleResultFor,
    nodeResultFor,
  };
}
