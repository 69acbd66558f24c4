import type { Position } from '../../../common/document/documentTypes';

/** Cards that belong together, each at a column and a row of its own. */
export type Block = Map<string, Position>;

/** Drawings are this many times wider than high. */
export const DRAWING_SHAPE = 1.6;

/** Sets blocks beside and below one another, in their order, so that all are seen as large as possible. */
export function packedBlocks(blocks: Block[]): Block {
  const sizes = blocks.map((block) => ({
    width: 1 + Math.max(...[...block.values()].map(({ x }) => x)),
    height: 1 + Math.max(...[...block.values()].map(({ y }) => y)),
  }));
  const area = sizes.reduce((sum, { width, height }) => sum + width * height, 0);
  const widest = Math.max(...sizes.map(({ width }) => width));
  const narrow = Math.max(widest, Math.floor(Math.sqrt(area)));
  const tried = Array.from({ length: narrow + 1 }, (_, i) => placesWithin(narrow + i, sizes));
  const best = tried.reduce((a, b) => (extent(b) < extent(a) ? b : a));
  return new Map(
    blocks.flatMap((block, i) =>
      [...block].map(([id, { x, y }]): [string, Position] => [
        id,
        { x: x + best.places[i].x, y: y + best.places[i].y },
      ]),
    ),
  );
}

interface Packing {
  places: Position[];
  width: number;
  height: number;
}

const extent = ({ width, height }: Packing) => Math.max(width, DRAWING_SHAPE * height);

function placesWithin(limit: number, sizes: { width: number; height: number }[]): Packing {
  let [x, y, tallest, widest] = [0, 0, 0, 0];
  const places = sizes.map(({ width, height }) => {
    if (x && x + width > limit) [x, y, tallest] = [0, y + tallest, 0];
    const place = { x, y };
    x += width;
    tallest = Math.max(tallest, height);
    widest = Math.max(widest, x);
    return place;
  });
  return { places, width: widest, height: y + tallest };
}
