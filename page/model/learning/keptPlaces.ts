import type { Network, Node, Position } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { withPosition } from '../layout/nodePositions';
import { LAYER, layOutLearningNetwork } from './learningLayout';

/**
 * Where the nodes of a learned network stand after a rebuild. `before` is the network that was, and `nodes` those of now,
 * where the engine's layout would have them. What somebody has moved stays, and new nodes come below.
 */
export function withPlacesKept(
  nodes: Node[],
  before: Network,
  construct: Pick<LearningConstruct, 'roles'>,
): Node[] {
  const old = new Map(before.nodes.map((node) => [node.id, placeOf(node)]));
  const added = nodes.filter(({ id }) => !old.has(id));
  if ((added.length || nodes.length < old.size) && isLaidOut(before, construct)) return nodes;
  const lowest = Math.max(0, ...[...old.values()].map(({ y }) => y));
  const top = Math.min(...added.map((node) => placeOf(node).y));
  return nodes.map((node) => {
    const { x, y } = placeOf(node);
    return withPosition(node, old.get(node.id) ?? { x, y: lowest + LAYER + y - top });
  });
}

function isLaidOut(network: Network, construct: Pick<LearningConstruct, 'roles'>): boolean {
  const { nodes } = layOutLearningNetwork(
    network,
    construct,
    network.nodes.map(({ id }) => id),
  );
  return nodes.every((node, i) => {
    const [place, now] = [placeOf(node), placeOf(network.nodes[i])];
    return place.x === now.x && place.y === now.y;
  });
}

function placeOf({ graphics }: Node): Position {
  return graphics?.graph?.position ?? { x: 0, y: 0 };
}
