import type { Position } from '../../../common/document/documentTypes';

export interface SizedBox extends Position {
  w: number;
  h: number;
}

/** The nearest place to which a dropped box can move so that it keeps the gap from all others. */
export function placeClearOfOthers(box: SizedBox, others: readonly SizedBox[], gap = 12): Position {
  const { x, y, w, h } = box;
  // The places of the box's corner where it would be too near.
  const taken = others.map((other) => ({
    left: other.x - w - gap,
    right: other.x + other.w + gap,
    top: other.y - h - gap,
    bottom: other.y + other.h + gap,
  }));
  let nearest: Position = box;
  let least = Number.POSITIVE_INFINITY;
  for (const column of [x, ...taken.flatMap(({ left, right }) => [left, right])]) {
    if (Math.abs(column - x) >= least) continue;
    const inColumn = taken.filter(({ left, right }) => left < column && column < right);
    for (const row of freeRows(y, inColumn)) {
      const distance = Math.hypot(column - x, row - y);
      if (distance >= least) continue;
      least = distance;
      nearest = { x: column, y: row };
    }
  }
  return { x: nearest.x, y: nearest.y };
}

/** Further out than any card lies. */
const FAR = 1e6;

/** How wide a note or a picture is until somebody draws it wider. */
export const NOTE_WIDTH = { text: 340, picture: 190 };

/** A note that has just come covers nothing, and stands in view if there is room. Of a text it shows a few lines. */
export function placeOfNote(
  at: Position,
  text: string | undefined,
  others: readonly SizedBox[],
  view: SizedBox,
): Position {
  const note = { ...at, w: NOTE_WIDTH.text, h: text?.trim() ? 110 : 58 };
  const { x, y, w, h } = view;
  const outside = [
    { x: x - FAR, y: y - FAR, w: FAR, h: 2 * FAR },
    { x: x + w, y: y - FAR, w: FAR, h: 2 * FAR },
    { x: x - FAR, y: y - FAR, w: 2 * FAR, h: FAR },
    { x: x - FAR, y: y + h, w: 2 * FAR, h: FAR },
  ];
  const seen = placeClearOfOthers(note, [...others, ...outside]);
  const isInView = seen.x >= x && seen.x < x + w && seen.y >= y && seen.y < y + h;
  return isInView ? seen : placeClearOfOthers(note, others);
}

/** The nearest free rows above and below. */
function freeRows(y: number, taken: { top: number; bottom: number }[]): [above: number, below: number] {
  let [above, below] = [y, y];
  for (const { top, bottom } of taken.sort((a, b) => b.bottom - a.bottom))
    if (top < above && above < bottom) above = top;
  for (const { top, bottom } of taken.sort((a, b) => a.top - b.top))
    if (top < below && below < bottom) below = bottom;
  return [above, below];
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
