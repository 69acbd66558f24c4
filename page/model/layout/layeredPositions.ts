import dagre from '@dagrejs/dagre';
import type { Position } from '../../../common/document/documentTypes';

/** The size of a node's card that has not been measured yet, in canvas units. */
export const LAYOUT_NODE_WIDTH = 184;
export const LAYOUT_NODE_HEIGHT = 140;

/** Top-left corners of a layered layout whose ranks run from left to right. */
export function layeredNodePositions(
  nodeIds: string[],
  edges: { source: string; target: string }[],
): Map<string, Position> {
  const graph = new dagre.graphlib.Graph();
  graph.setGraph({ rankdir: 'LR', nodesep: 36, ranksep: 90, marginx: 16, marginy: 16 });
  graph.setDefaultEdgeLabel(() => ({}));
  const known = new Set(nodeIds);
  for (const id of nodeIds) graph.setNode(id, { width: LAYOUT_NODE_WIDTH, height: LAYOUT_NODE_HEIGHT });
  for (const { source, target } of edges)
    if (known.has(source) && known.has(target)) graph.setEdge(source, target);
  dagre.layout(graph);
  return new Map(
    nodeIds.map((id) => {
      const { x, y } = graph.node(id) as Position;
      return [id, { x: x - LAYOUT_NODE_WIDTH / 2, y: y - LAYOUT_NODE_HEIGHT / 2 }];
    }),
  );
}
