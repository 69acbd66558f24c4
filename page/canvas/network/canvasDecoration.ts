import type { CanvasEdge, FloatingEdgeData } from './canvasEdges';

/** The figures of a link that the influence overlay adds. */
export type EdgeInfluence = Pick<FloatingEdgeData, 'arcStrength' | 'arcStrengthMi' | 'arcStrengthTip'>;

interface Decoration {
  /** The ids of links that are traced. */
  highlighted: ReadonlySet<string>;
  selectedEdges: ReadonlySet<string>;
  selectedNodes: ReadonlySet<string>;
  /** By "<parent>|<child>". */
  influence?: ReadonlyMap<string, EdgeInfluence>;
}

const RAISED = 999;

/** The links with what the selection, a trace and the influence overlay change; all others stay the same objects. */
export function decorateEdges(edges: CanvasEdge[], decoration: Decoration): CanvasEdge[] {
  const { highlighted, selectedEdges, selectedNodes, influence } = decoration;
  return edges.map((edge): CanvasEdge => {
    const { id, source, target } = edge;
    const figures = edge.type === 'floating' ? influence?.get(`${source}|${target}`) : undefined;
    const selected = selectedEdges.has(id);
    if (edge.type === 'confounder') return selected ? { ...edge, selected } : edge;
    const raised = selected || selectedNodes.has(source) || selectedNodes.has(target);
    if (!figures && !raised && !highlighted.has(id)) return edge;
    const changes = { ...(selected && { selected }), ...(raised && { zIndex: RAISED }) };
    const isBrand = highlighted.has(id) || selected || figures?.arcStrength !== undefined;
    return {
      ...edge,
      ...changes,
      data: figures ? { ...edge.data, ...figures } : edge.data,
      markerEnd: isBrand ? { ...edge.markerEnd, color: 'var(--colorBrandStroke1)' } : edge.markerEnd,
    };
  });
}
