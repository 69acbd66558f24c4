import type { Position } from '../../../common/document/documentTypes';

export interface SizedBox extends Position {
  w: number;
  h: number;
}

const MOST_PASSES = 100;

/** Where a dropped box comes to lie so that it keeps the gap from all others. */
export function placeClearOfOthers(box: SizedBox, others: SizedBox[], gap = 12): Position {
  const { w, h } = box;
  let { x, y } = box;
  for (let pass = 0, moved = true; moved && pass < MOST_PASSES; pass++) {
    moved = false;
    for (const other of others) {
      const overlapX = Math.min(x + w, other.x + other.w) - Math.max(x, other.x);
      const overlapY = Math.min(y + h, other.y + other.h) - Math.max(y, other.y);
      if (overlapX <= -gap || overlapY <= -gap) continue;
      const [pushX, pushY] = [overlapX + gap, overlapY + gap];
      if (pushX < pushY) x += x + w / 2 <= other.x + other.w / 2 ? -pushX : pushX;
      else y += y + h / 2 <= other.y + other.h / 2 ? -pushY : pushY;
      moved = true;
    }
  }
  return { x, y };
}

/** What the canvas knows of a node that it draws. */
export interface DrawnNode {
  measured?: { width?: number; height?: number };
  internals: { positionAbsolute: Position };
}

/** Where the line from the node's middle towards the point leaves its box. */
export function boxBorderPoint(node: DrawnNode, x: number, y: number): Position {
  const { positionAbsolute } = node.internals;
  const w = (node.measured?.width ?? 0) / 2;
  const h = (node.measured?.height ?? 0) / 2;
  const centre = { x: positionAbsolute.x + w, y: positionAbsolute.y + h };
  const [dx, dy] = [x - centre.x, y - centre.y];
  if (!w || !h || (!dx && !dy)) return centre;
  const share = 1 / Math.max(Math.abs(dx) / w, Math.abs(dy) / h);
  return { x: centre.x + share * dx, y: centre.y + share * dy };
}
