import type { Position } from '../../../common/document/documentTypes';

/** So far from what was copied its copy lies. */
export const COPY_OFFSET: Position = { x: 40, y: 40 };

/** The offset, or one further on as long as the copy of what lies at `from` would lie exactly on another card. */
export function besideOthers(
  offset: Position,
  from: Position | undefined,
  others: readonly (Position | undefined)[],
): Position {
  const isTaken = from && others.some((at) => at?.x === from.x + offset.x && at.y === from.y + offset.y);
  const next = { x: offset.x + COPY_OFFSET.x, y: offset.y + COPY_OFFSET.y };
  return isTaken ? besideOthers(next, from, others) : offset;
}
