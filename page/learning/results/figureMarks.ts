import type { NodeRole } from '../../../common/document/learningTypes';

interface MarkedFigure {
  source: 'posterior' | 'classical';
  scale?: 'perSD' | 'raw';
  /** The id of the node or parameter. */
  quantity: string;
  stat: 'mean' | 'sd' | 'median' | 'interval' | 'estimate' | 'se';
  /** Of an interval: 0.95. */
  level?: number;
}

/** Says in the page itself what the figure of a cell is, for whoever reads the page by program. */
export function figureMarks({ source, scale, quantity, stat, level }: MarkedFigure) {
  return {
    'data-source': source,
    'data-scale': scale,
    'data-quantity': quantity,
    'data-stat': stat,
    'data-level': level,
  };
}

/** The scale of a node's figures, where its network says it. */
export function markedScale(role: NodeRole | undefined): 'perSD' | 'raw' | undefined {
  if (!role?.scale) return undefined;
  return role.scale === 'standardised' ? 'perSD' : 'raw';
}
