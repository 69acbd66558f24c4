import type { Model, Network, Node, NodeConfiguration } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { networkById, withNetwork } from '../document/modelLookUps';
import type { StoreState } from '../store/storeState';

// What the actions on one node of a network share.

type Place = Pick<StoreState, 'model' | 'activeNetworkId'>;

/** The network with the id, else the active one. */
export function networkOrActive({ model, activeNetworkId }: Place, networkId?: string): Network | undefined {
  return networkById(model, networkId) ?? networkById(model, activeNetworkId);
}

export function nodeOf(network: Network | undefined, nodeId: string): Node | undefined {
  return network?.nodes.find(({ id }) => id === nodeId);
}

/** How the modification log names a node. */
export function nodeTitle(network: Network | undefined, nodeId: string): string {
  return nodeOf(network, nodeId)?.name || nodeId;
}

/** The model with one node changed; the same model when the change gives the same node. */
export function withNode(
  model: Model,
  networkId: string,
  nodeId: string,
  change: (node: Node, network: Network) => Node,
): Model {
  return withNetwork(model, networkId, (network) => {
    const node = nodeOf(network, nodeId);
    const changed = node && change(node, network);
    if (!changed || changed === node) return network;
    return { ...network, nodes: network.nodes.map((each) => (each === node ? changed : each)) };
  });
}

/** The node with some members of its configuration changed; those given as undefined are left out. */
export function withConfiguration(node: Node, changes: Partial<NodeConfiguration>): Node {
  return { ...node, configuration: withMembers(node.configuration, changes) };
}

export function withTable(node: Node, table: NodeTable): Node {
  return { ...node, configuration: { ...node.configuration, table } };
}

/** The record with changed members; those given as undefined are left out. */
export function withMembers<T extends object>(record: T, changes: Partial<T>): T {
  const entries = Object.entries({ ...record, ...changes });
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined)) as T;
}
