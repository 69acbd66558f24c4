import dagre from '@dagrejs/dagre';
import type { Position } from '../../../common/document/documentTypes';

/** The size of a node's card that has not been measured yet, in canvas units. */
export const LAYOUT_NODE_WIDTH = 184;
export const LAYOUT_NODE_HEIGHT = 140;

/** From here on the best ranks cost more time than they are worth. */
const MANY_BOXES = 400;

interface LayeredBox {
  id: string;
  width: number;
  height: number;
}

/** Distances between the boxes of a rank, between ranks, and around all. */
interface LayerSpacing {
  nodesep: number;
  ranksep: number;
  margin: number;
}

/** Top-left corners of a layered layout of nodes whose ranks run from left to right. */
export function layeredNodePositions(
  nodeIds: string[],
  edges: { source: string; target: string }[],
  heights?: ReadonlyMap<string, number>,
): Map<string, Position> {
  return layeredBoxPositions(
    nodeIds.map((id) => ({ id, width: LAYOUT_NODE_WIDTH, height: heights?.get(id) ?? LAYOUT_NODE_HEIGHT })),
    edges,
    { nodesep: 36, ranksep: 90, margin: 16 },
  );
}

/** The same for boxes of any size. */
export function layeredBoxPositions(
  boxes: readonly LayeredBox[],
  edges: readonly { source: string; target: string }[],
  { nodesep, ranksep, margin }: LayerSpacing,
): Map<string, Position> {
  const graph = new dagre.graphlib.Graph();
  const ranker = boxes.length > MANY_BOXES ? 'tight-tree' : 'network-simplex';
  graph.setGraph({ rankdir: 'LR', ranker, nodesep, ranksep, marginx: margin, marginy: margin });
  graph.setDefaultEdgeLabel(() => ({}));
  const known = new Set(boxes.map(({ id }) => id));
  for (const { id, width, height } of boxes) graph.setNode(id, { width, height });
  for (const { source, target } of edges)
    if (known.has(source) && known.has(target)) graph.setEdge(source, target);
  dagre.layout(graph);
  return new Map(
    boxes.map(({ id, width, height }) => {
      const { x, y } = graph.node(id) as Position;
      return [id, { x: x - width / 2, y: y - height / 2 }];
    }),
  );
}
