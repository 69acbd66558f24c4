import type { Model, Network } from '../../../common/document/documentTypes';
import { networkById } from '../document/modelLookUps';
import { ownedNetworkView } from '../document/ownedNetworkView';
import { nodeOf, withMembers, withNode } from '../networkEdits/editedNodes';
import { constructOfNetwork } from '../networks/constructLookups';
import { type FieldSetters, fieldSetters } from '../store/fieldSetters';
import type { StoreTools } from '../store/storeActions';
import { usageModeOf } from '../store/storeModelHelpers';
import { nextNonce } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';
import { groupIdOf } from './mapCards';

const FIELDS = { setSelectedGroupId: 'selectedGroupId' } as const;

/** A node is shown at least this large. */
const LEAST_ZOOM = 0.8;

export interface SelectionActions extends FieldSetters<typeof FIELDS> {
  selectNode(nodeId: string | null): void;
  /** Nodes and notes of the active network. `shown` is the one whose properties show; it stays when it is missing. */
  setSelectedNodeIds(nodeIds: string[], shown?: string): void;
  /** Cards of the model map; `shown` as for nodes. */
  setSelectedCards(cards: string[], shown?: string): void;
  /** Selects the node and brings it into view. */
  focusNode(nodeId: string): void;
  /** Opens the node's network where it belongs, with the node in view; a hidden node is shown. */
  goToNode(networkId: string, nodeId: string): void;
  focusNetwork(networkId: string): void;
  /** `select` is for cards that have just come to the map: they are selected, and move off others. */
  focusNetworks(networkIds: string[], select?: boolean): void;
  expandExplorer(open: boolean): void;
}

export function selectionActions({ get, guardedUpdate }: StoreTools): SelectionActions {
  /** The selection, which the enlarged chart follows, and the request to show it. */
  const focused = (id: string, networkId: string) => ({
    selectedNodeId: id,
    selectedNodeIds: [id],
    ...chartOf(get(), id),
    focusRequest: { id, networkId, minZoom: LEAST_ZOOM, nonce: nextNonce(get().focusRequest) },
  });

  return {
    ...fieldSetters(FIELDS, guardedUpdate),
    selectNode(selectedNodeId) {
      const selectedNodeIds = selectedNodeId === null ? [] : [selectedNodeId];
      guardedUpdate({ selectedNodeId, selectedNodeIds, ...chartOf(get(), selectedNodeId) });
    },
    setSelectedNodeIds(selectedNodeIds, shown = get().selectedNodeId ?? undefined) {
      const { model, activeNetworkId } = get();
      const isNode = (id: string) => !!nodeOf(networkById(model, activeNetworkId), id);
      const selectedNodeId =
        selectedNodeIds.find((id) => id === shown) ??
        selectedNodeIds.find(isNode) ??
        selectedNodeIds[0] ??
        null;
      guardedUpdate({ selectedNodeId, selectedNodeIds, ...chartOf(get(), selectedNodeId) });
    },
    setSelectedCards(selectedCards, shown = get().activeNetworkId) {
      const networks = selectedCards.filter((id) => networkById(get().model, id));
      const network = networks.find((id) => id === shown) ?? networks[0];
      if (network && network !== get().activeNetworkId) get().setActiveNetwork(network);
      guardedUpdate({
        selectedCards,
        selectedGroupId: network || !selectedCards.length ? null : groupIdOf(selectedCards[0]),
        modelSelected: !selectedCards.length,
      });
    },
    focusNode: (nodeId) => void guardedUpdate(focused(nodeId, get().activeNetworkId)),
    goToNode(networkId, nodeId) {
      const { model, usageMode } = get();
      const network = networkById(model, networkId);
      if (!network) return;
      const shown = withNodeShown(model, networkId, nodeId);
      guardedUpdate({
        ...(shown !== model && { model: shown }),
        ...viewOfNetwork(model, network, usageModeOf(usageMode, model)),
        activeNetworkId: networkId,
        selectedGroupId: null,
        selectedCards: [],
        modelSelected: false,
        ...focused(nodeId, networkId),
      });
    },
    focusNetwork(id) {
      if (!networkById(get().model, id)) return;
      const nonce = nextNonce(get().focusNetworkRequest);
      guardedUpdate({ activeNetworkId: id, focusNetworkRequest: { id, nonce } });
    },
    focusNetworks(ids, select = false) {
      const nonce = nextNonce(get().focusNetworksRequest);
      guardedUpdate({ focusNetworksRequest: { ids, nonce, ...(select && { select }) } });
    },
    expandExplorer(open) {
      guardedUpdate({ explorerExpandRequest: { open, nonce: nextNonce(get().explorerExpandRequest) } });
    },
  };
}

function chartOf({ expandedChartNodeId }: StoreState, nodeId: string | null) {
  return nodeId !== null && expandedChartNodeId !== null ? { expandedChartNodeId: nodeId } : {};
}

function withNodeShown(model: Model, networkId: string, nodeId: string): Model {
  return withNode(model, networkId, nodeId, (node) =>
    node.graphics?.visible === false
      ? { ...node, graphics: withMembers(node.graphics, { visible: undefined }) }
      : node,
  );
}

/** A network that belongs to an analysis is shown inside it. */
function viewOfNetwork(
  model: Model,
  network: Network,
  mode: ReturnType<typeof usageModeOf>,
): Partial<StoreState> {
  const owned = ownedNetworkView(model, network);
  if (owned) return owned;
  if (mode === 'analyse' && constructOfNetwork(model, network.id))
    return {
      workspace: 'analyses',
      analysePage: { networkId: network.id, tab: 'network' },
      openAnalysisId: null,
    };
  return { workspace: 'network' };
}
