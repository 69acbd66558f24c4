import { type Box, grownBox, INSIDE_MARGIN, isInsideBox, type Point } from './edgeGeometry';

/** What a bend costs, in canvas units of way. */
const BEND_PENALTY = 40;

/**
 * The corners of a way that runs only across and down, around the boxes and `clearance` away from them;
 * null when there is none. It is sought on a grid of the boxes' edges and the middles between.
 */
export function routeOrthogonal(
  start: Point,
  end: Point,
  obstacles: Box[],
  clearance: number,
): Point[] | null {
  const grown = obstacles.map((box) => grownBox(box, clearance));
  const xs = gridLines([start[0], end[0], ...grown.flatMap(({ minX, maxX }) => [minX, maxX])]);
  const ys = gridLines([start[1], end[1], ...grown.flatMap(({ minY, maxY }) => [minY, maxY])]);
  const grid = { xs, ys, blocked: blockedPlaces(xs, ys, grown) };
  const cells = cheapestWay(grid, cellOf(grid, start), cellOf(grid, end));
  if (!cells) return null;
  const way = cells.map((cell): Point => [xs[cell % xs.length], ys[Math.floor(cell / xs.length)]]);
  keepLevel(way, start);
  keepLevel(way.reverse(), end);
  return withoutStraightPoints(way.reverse());
}

/** The grid lies on whole numbers: the stretch at an end moves with the end, so that its line stays straight. */
function keepLevel(way: Point[], end: Point) {
  const [x, y] = way[0];
  const axis = way.length > 1 && way[1][0] === x ? 0 : 1;
  const line = axis ? y : x;
  for (let i = 1; i < way.length - 1 && way[i][axis] === line; i++) way[i][axis] = end[axis];
  way[0] = end;
}

interface Grid {
  xs: number[];
  ys: number[];
  blocked: { cells: Uint8Array; across: Uint8Array; down: Uint8Array };
}

function gridLines(values: number[]): number[] {
  const lines = [...new Set(values.map(Math.round))].sort((a, b) => a - b);
  return lines.flatMap((line, i) => (i ? [(lines[i - 1] + line) / 2, line] : [line]));
}

function cellOf({ xs, ys }: Grid, [x, y]: Point) {
  return nearest(ys, y) * xs.length + nearest(xs, x);
}

function nearest(lines: number[], value: number) {
  let best = 0;
  for (let i = 1; i < lines.length; i++)
    if (Math.abs(lines[i] - value) < Math.abs(lines[best] - value)) best = i;
  return best;
}

/** The grid's points, and the steps to the right of and below each point, that lie in a box. */
function blockedPlaces(xs: number[], ys: number[], boxes: Box[]): Grid['blocked'] {
  const size = xs.length * ys.length;
  const blocked = { cells: new Uint8Array(size), across: new Uint8Array(size), down: new Uint8Array(size) };
  const middles = (lines: number[]) => lines.slice(1).map((line, i) => (lines[i] + line) / 2);
  const [middleXs, middleYs] = [middles(xs), middles(ys)];
  for (const { minX, minY, maxX, maxY } of boxes) {
    const columns = between(xs, minX, maxX);
    const rows = between(ys, minY, maxY);
    const stepsAcross = between(middleXs, minX, maxX);
    const stepsDown = between(middleYs, minY, maxY);
    const fill = (places: Uint8Array, [top, bottom]: Range, [left, right]: Range) => {
      for (let row = top; row < bottom; row++)
        places.fill(1, row * xs.length + left, row * xs.length + right);
    };
    fill(blocked.cells, rows, columns);
    fill(blocked.across, rows, stepsAcross);
    fill(blocked.down, stepsDown, columns);
  }
  return blocked;
}

type Range = [from: number, to: number];

/** Which of the lines, which grow, lie inside. */
function between(lines: readonly number[], least: number, most: number): Range {
  let from = 0;
  while (from < lines.length && lines[from] <= least + INSIDE_MARGIN) from++;
  let to = from;
  while (to < lines.length && lines[to] < most - INSIDE_MARGIN) to++;
  return [from, to];
}

const NO_DIRECTION = 0;
const ACROSS = 1;
const DOWN = 2;

/** A* over the grid; a cell may be looked at again when a cheaper way to it turns up. */
function cheapestWay({ xs, ys, blocked }: Grid, start: number, goal: number): number[] | null {
  const width = xs.length;
  const costs = new Float64Array(width * ys.length).fill(Number.POSITIVE_INFINITY);
  const previous = new Int32Array(width * ys.length).fill(-1);
  const arrivedBy = new Uint8Array(width * ys.length);
  const [goalX, goalY] = [xs[goal % width], ys[Math.floor(goal / width)]];
  const open = new OpenCells();
  costs[start] = 0;
  open.add(start, 0);

  for (let cell = open.takeBest(); cell >= 0; cell = open.takeBest()) {
    if (cell === goal) return wayBack(previous, start, goal);
    const column = cell % width;
    const row = Math.floor(cell / width);
    const step = (next: number, length: number, direction: number, isBlocked: number) => {
      if (isBlocked || blocked.cells[next]) return;
      const bends = arrivedBy[cell] !== NO_DIRECTION && arrivedBy[cell] !== direction;
      const cost = costs[cell] + length + (bends ? BEND_PENALTY : 0);
      if (cost >= costs[next]) return;
      costs[next] = cost;
      previous[next] = cell;
      arrivedBy[next] = direction;
      const left = Math.abs(xs[next % width] - goalX) + Math.abs(ys[Math.floor(next / width)] - goalY);
      open.add(next, cost + left);
    };
    if (column > 0) step(cell - 1, xs[column] - xs[column - 1], ACROSS, blocked.across[cell - 1]);
    if (column < width - 1) step(cell + 1, xs[column + 1] - xs[column], ACROSS, blocked.across[cell]);
    if (row > 0) step(cell - width, ys[row] - ys[row - 1], DOWN, blocked.down[cell - width]);
    if (row < ys.length - 1) step(cell + width, ys[row + 1] - ys[row], DOWN, blocked.down[cell]);
  }
  return null;
}

function wayBack(previous: Int32Array, start: number, goal: number): number[] {
  const cells = [goal];
  while (cells[cells.length - 1] !== start) cells.push(previous[cells[cells.length - 1]]);
  return cells.reverse();
}

/** A heap of cells by their estimate; of equal ones the first added comes first. */
class OpenCells {
  private readonly entries: { cell: number; estimate: number; order: number }[] = [];
  private added = 0;

  add(cell: number, estimate: number) {
    const { entries } = this;
    const entry = { cell, estimate, order: this.added++ };
    let at = entries.length;
    for (let parent = (at - 1) >> 1; at > 0 && isBefore(entry, entries[parent]); parent = (at - 1) >> 1) {
      entries[at] = entries[parent];
      at = parent;
    }
    entries[at] = entry;
  }

  /** -1 when none is left. */
  takeBest(): number {
    const { entries } = this;
    const best = entries[0];
    const last = entries.pop();
    if (!best || !last) return -1;
    if (!entries.length) return best.cell;
    let at = 0;
    for (let child = 1; child < entries.length; child = 2 * at + 1) {
      if (child + 1 < entries.length && isBefore(entries[child + 1], entries[child])) child++;
      if (!isBefore(entries[child], last)) break;
      entries[at] = entries[child];
      at = child;
    }
    entries[at] = last;
    return best.cell;
  }
}

function isBefore(a: { estimate: number; order: number }, b: { estimate: number; order: number }) {
  return a.estimate < b.estimate || (a.estimate === b.estimate && a.order < b.order);
}

/** The way with its ends and corners alone. */
export function withoutStraightPoints(way: Point[]): Point[] {
  const kept: Point[] = [];
  way.forEach((point, i) => {
    const [before, next] = [kept[kept.length - 1], way[i + 1]];
    const isStraight =
      before && next && [0, 1].some((axis) => before[axis] === point[axis] && next[axis] === point[axis]);
    if (!isStraight) kept.push(point);
  });
  return kept;
}

/** The length of a way that runs only across and down. */
export function lengthOf(way: Point[]): number {
  return way.reduce((length, [x, y], i) => {
    const [nextX, nextY] = way[i + 1] ?? [x, y];
    return length + Math.abs(nextX - x) + Math.abs(nextY - y);
  }, 0);
}

/** Whether such a way leads through the box. */
export function meetsWay(way: Point[], box: Box): boolean {
  return way.some(([x, y], i) => {
    const [nextX, nextY] = way[i + 1] ?? [x, y];
    const nearestX = Math.min(Math.max((box.minX + box.maxX) / 2, Math.min(x, nextX)), Math.max(x, nextX));
    const nearestY = Math.min(Math.max((box.minY + box.maxY) / 2, Math.min(y, nextY)), Math.max(y, nextY));
    return isInsideBox(nearestX, nearestY, box);
  });
}
