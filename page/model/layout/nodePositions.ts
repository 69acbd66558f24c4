import type { Model, Network, Node, Position } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import { LAYOUT_NODE_HEIGHT, layeredNodePositions } from './layeredPositions';

export { LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from './layeredPositions';

/** Places the nodes of a network (else of the first) that have no place yet, or that all lie on one spot. */
export function ensureNodePositions(model: Model, networkId: string | null | undefined): Model {
  const network = model.networks.find(({ id }) => id === networkId) ?? model.networks[0];
  const placed = network && withPositions(network);
  if (!placed || placed === network) return model;
  return { ...model, networks: model.networks.map((each) => (each === network ? placed : each)) };
}

export function layoutUnplacedNetworks(model: Model): Model {
  const networks = model.networks.map(withPositions);
  return networks.every((each, i) => each === model.networks[i]) ? model : { ...model, networks };
}

export function hasPosition(node: Node): boolean {
  const position = positionOf(node);
  return typeof position?.x === 'number' && typeof position.y === 'number';
}

/** Several nodes, all on one spot. */
function allAtOnePosition(nodes: Node[]): boolean {
  if (nodes.length < 2 || !nodes.every(hasPosition)) return false;
  const { x, y } = positionOf(nodes[0])!;
  return nodes.every((node) => positionOf(node)!.x === x && positionOf(node)!.y === y);
}

export function withPosition(node: Node, position: Position): Node {
  const { graphics } = node;
  return { ...node, graphics: { ...graphics, graph: { ...graphics?.graph, position } } };
}

function positionOf(node: Node) {
  return node.graphics?.graph?.position;
}

function withPositions(network: Network): Network {
  const { nodes, links } = network;
  const stacked = allAtOnePosition(nodes);
  if (!stacked && nodes.every(hasPosition)) return network;
  const positions = layeredNodePositions(
    nodes.map(({ id }) => id),
    (links ?? []).map(({ parent, child }) => ({ source: parent, target: child })),
    new Map(nodes.map((node) => [node.id, calculatedHeight(node)])),
  );
  return {
    ...network,
    nodes: nodes.map((node) =>
      hasPosition(node) && !stacked ? node : withPosition(node, positions.get(node.id)!),
    ),
  };
}

const HEAD_HEIGHT = 50;
const BAR_HEIGHT = 19.5;
/** More states are drawn as a chart of this height. */
const MOST_BARS = 10;

/** The height of a node's card once it shows results, so that cards don't grow into one another. */
function calculatedHeight(node: Node): number {
  const bars = Math.min(stateCount(node), MOST_BARS);
  return Math.max(LAYOUT_NODE_HEIGHT, HEAD_HEIGHT + bars * BAR_HEIGHT);
}
