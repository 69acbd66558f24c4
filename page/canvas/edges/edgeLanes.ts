import { type Box, grownBox, type Point } from './edgeGeometry';
import { lengthOf, meetsWay, withoutStraightPoints } from './orthogonalRoute';

/** The way of a link before it gives way to others, and the boxes that it leads around. */
export interface PlainWay {
  source: string;
  way: Point[];
  boxes: Box[];
}

/** Links from different nodes lie so far beside one another where they would share a line. */
const LANES = [0, 6, -6, 12, -12];

/** A link that a do() cuts leaves the line of the others, which would seem to be cut. */
export function nextLane(lane: number): number {
  return LANES[(LANES.indexOf(lane) + 1) % LANES.length];
}

/** The lane of the n-th node. */
export function usualLane(n: number): number {
  return LANES[n % LANES.length];
}

/** For each node the lane in which its links share the least of a line with those of other nodes. */
export function freeLanes(ways: readonly PlainWay[]): Map<string, number> {
  const sources = [...new Set(ways.map(({ source }) => source))];
  const chosen = new Map<string, { lane: number; stretches: Stretch[] }>();
  // Who chose first did not know of the others yet.
  for (const source of [...sources, ...sources]) {
    const own = ways.filter((each) => each.source === source);
    const others = [...chosen].flatMap(([id, { stretches }]) => (id === source ? [] : stretches));
    const first = sources.indexOf(source);
    let least = Infinity;
    for (let i = 0; i < LANES.length && least > 0; i++) {
      const lane = usualLane(first + i);
      const stretches = own.flatMap(({ way, boxes }) => stretchesOf(inLane(way, lane, boxes)));
      const shared = stretches.reduce((sum, each) => sum + sharedWith(each, others), 0);
      if (shared < least) chosen.set(source, { lane, stretches });
      least = Math.min(least, shared);
    }
  }
  return new Map([...chosen].map(([source, { lane }]) => [source, lane]));
}

/** A straight piece of a way: the line on which it lies, and from where to where. */
interface Stretch {
  isLevel: boolean;
  line: number;
  from: number;
  to: number;
}

function stretchesOf(way: Point[]): Stretch[] {
  return way.slice(1).flatMap(([x, y], i): Stretch[] => {
    const [beforeX, beforeY] = way[i];
    if (y === beforeY)
      return [{ isLevel: true, line: y, from: Math.min(x, beforeX), to: Math.max(x, beforeX) }];
    if (x !== beforeX) return [];
    return [{ isLevel: false, line: x, from: Math.min(y, beforeY), to: Math.max(y, beforeY) }];
  });
}

/** Lines so near each other look like one. */
const NEAR = 3.5;
/** Where they only cross a corner nobody is misled. */
const SHORT = 8;

function sharedWith({ isLevel, line, from, to }: Stretch, others: readonly Stretch[]): number {
  let shared = 0;
  for (const other of others) {
    if (other.isLevel !== isLevel || Math.abs(other.line - line) >= NEAR) continue;
    const length = Math.min(to, other.to) - Math.max(from, other.from);
    if (length > SHORT) shared += length;
  }
  return shared;
}

/** What the arrow needs. */
const LEAST_END = 14;
/** A way in its lane keeps at least so far from other boxes. */
const LANE_CLEARANCE = 3;

/** The way with the stretches between its first and last corner moved aside, if there is room. */
export function inLane(way: Point[], offset: number, boxes: Box[]): Point[] {
  const corners = withoutStraightPoints(way);
  const isLevel = corners.slice(1).every(([x, y], i) => x === corners[i][0] || y === corners[i][1]);
  if (!offset || corners.length < 4 || !isLevel) return way;
  const moved = corners.map(([x, y]): Point => [x, y]);
  for (let i = 1; i < corners.length - 2; i++) {
    const across = corners[i][1] === corners[i + 1][1] ? 1 : 0;
    for (const point of [moved[i], moved[i + 1]]) point[across] += offset;
  }
  const ends = [moved.slice(0, 2), moved.slice(-2)];
  const isFree = !boxes.some((box) => meetsWay(moved, grownBox(box, LANE_CLEARANCE)));
  return isFree && ends.every((end) => lengthOf(end) >= LEAST_END) ? moved : way;
}
