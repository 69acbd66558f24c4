import type { Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { renameKey } from '../networks/idRenames';
import { renameNodeId } from '../networks/nodeIdRenames';
import { renamedDrafts } from '../store/drafts';
import { nextNonce } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';

/** What the store keeps beside the model of a node that gets another id; spread it into the rename's update. */
export function renamedNodeState(
  state: StoreState,
  network: Network,
  from: string,
  to: string,
): Partial<StoreState> {
  const renamed = <T extends string | null>(id: T) => (id === from ? (to as T) : id);
  const pinnedCards = state.pinnedCards.map((card) =>
    card.networkId === network.id && card.nodeId === from
      ? { ...card, nodeId: to, key: `${card.kind}:${network.id}:${to}` }
      : card,
  );
  const here = <T extends { network: string; node: string }>(record: T | null) =>
    record && record.network === network.id ? { ...record, node: renamed(record.node) } : record;
  return {
    pinnedCards,
    elicitationFocus: here(state.elicitationFocus),
    refusedFinding: here(state.refusedFinding),
    cardPositions: pinnedCards.reduce(
      (positions, { key }, i) => renameKey(positions, state.pinnedCards[i].key, key),
      state.cardPositions,
    ),
    drafts: renamedDrafts(state.drafts, (place) =>
      place.network === network.id && place.node === from ? { ...place, node: to } : place,
    ),
    dbnResults: dynamicAnswersRenamed(state.dbnResults, network, from, to),
    ...(network.id === state.activeNetworkId && {
      selectedNodeId: renamed(state.selectedNodeId),
      selectedNodeIds: state.selectedNodeIds.map(renamed),
      // To the canvas it is a new card.
      selectRequest: {
        ids: state.selectedNodeIds.map(renamed),
        nonce: nextNonce(state.selectRequest),
      },
      expandedChartNodeId: renamed(state.expandedChartNodeId),
      dcFocus: renamed(state.dcFocus),
      pristineExprNodeIds: state.pristineExprNodeIds.map(renamed),
    }),
  };
}

/** The answer shown names nodes as the one stored in the network does, so the model's own rename serves it. */
function dynamicAnswersRenamed(
  dbnResults: StoreState['dbnResults'],
  { id }: Network,
  from: string,
  to: string,
) {
  const dbnResult = entryOf(dbnResults, id);
  if (!dbnResult) return dbnResults;
  const answer = { networks: [{ id, name: id, nodes: [], links: [], dbnResult }], dataSets: [] };
  return { ...dbnResults, [id]: renameNodeId(answer, id, from, to).networks[0].dbnResult! };
}
