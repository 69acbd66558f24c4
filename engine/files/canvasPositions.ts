import type { Position } from '../../common/document/documentTypes';

/** The room that a node's card takes on the canvas, with a gap. */
const WIDTH = 216;
const HEIGHT = 160;

const SCALES = [1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5, 6];
/** So many rings of card places are searched round a taken place. */
const RINGS = 8;

/**
 * Places from a file, scaled up until the cards no longer cover each other. Other tools draw nodes much smaller;
 * a few that still meet move aside. Nothing when places are missing or all too close: the page then lays them out.
 */
export function canvasPositions(positions: (Position | undefined)[]): Position[] | undefined {
  const given = positions.flatMap((position) => (position && isOnCanvas(position) ? [position] : []));
  if (!given.length || given.length < positions.length) return undefined;
  const left = given.reduce((least, { x }) => Math.min(least, x), Infinity);
  const top = given.reduce((least, { y }) => Math.min(least, y), Infinity);
  const fromCorner = given.map(({ x, y }) => ({ x: x - left, y: y - top }));
  const few = Math.floor(fromCorner.length / 20);
  const last = SCALES[SCALES.length - 1];
  for (const scale of SCALES) {
    const placed = placedApart(fromCorner, scale, scale === last ? Infinity : few);
    if (placed) return placed;
  }
  return undefined;
}

function isOnCanvas({ x, y }: Position) {
  return Math.abs(x) + Math.abs(y) < 1e6;
}

/** Gives up when more than `mayMove` cards would have to leave their places. */
function placedApart(positions: Position[], scale: number, mayMove: number): Position[] | undefined {
  const taken = new Map<string, Position[]>();
  let moved = 0;
  const placed: Position[] = [];
  for (const position of positions) {
    const wanted = { x: Math.round(position.x * scale), y: Math.round(position.y * scale) };
    const place = isFree(taken, wanted) ? wanted : ++moved <= mayMove && freePlaceNear(taken, wanted);
    if (!place) return undefined;
    const tile = tileName(Math.floor(place.x / WIDTH), Math.floor(place.y / HEIGHT));
    taken.set(tile, [...(taken.get(tile) ?? []), place]);
    placed.push(place);
  }
  return placed;
}

/** Only cards of the same tile and of those around it can be in the way. */
function isFree(taken: Map<string, Position[]>, { x, y }: Position) {
  const column = Math.floor(x / WIDTH);
  const row = Math.floor(y / HEIGHT);
  for (let i = column - 1; i <= column + 1; i++) {
    for (let j = row - 1; j <= row + 1; j++) {
      const near = taken.get(tileName(i, j)) ?? [];
      if (near.some((card) => Math.abs(card.x - x) < WIDTH && Math.abs(card.y - y) < HEIGHT)) return false;
    }
  }
  return true;
}

function tileName(column: number, row: number) {
  return `${column},${row}`;
}

function freePlaceNear(taken: Map<string, Position[]>, { x, y }: Position): Position | undefined {
  for (let ring = 1; ring <= RINGS; ring++) {
    for (let i = -ring; i <= ring; i++) {
      const step = Math.abs(i) === ring ? 1 : 2 * ring;
      for (let j = -ring; j <= ring; j += step) {
        const place = { x: x + i * WIDTH, y: y + j * HEIGHT };
        if (isFree(taken, place)) return place;
      }
    }
  }
  return undefined;
}
