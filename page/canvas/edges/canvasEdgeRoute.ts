import { keptPerObject } from '../network/keptValues';
import {
  along,
  type Box,
  boxCentre,
  facingSide,
  grownBox,
  isInsideBox,
  organicCurve,
  type Point,
  placeEdgeLabel,
  roundedPolylinePath,
  SIDE_VECTORS,
  type Side,
  sidePoint,
} from './edgeGeometry';
import { routeOrthogonal, withoutStraightPoints } from './orthogonalRoute';

/** How a link is drawn. */
export interface EdgeRoute {
  path: string;
  mid: Point;
  /** Where its label is anchored; worked out when it is asked for. */
  readonly label: Point;
  /** The direction of the way at its middle, one unit long. */
  dir: Point;
}

interface EdgeEnds {
  source: string;
  target: string;
  data?: { severed?: boolean; confounder?: true };
}

/** A way runs so far straight out of a box before it may turn. */
const STUB_LENGTH = 22;
/** How far a way keeps from other boxes: where cards stand close, it squeezes through. Layouts leave 44 between cards. */
const ROUTE_CLEARANCES = [24, 20, 12, 4];
/** Keeping away from boxes is worth so much more way. */
const MOST_DETOUR = 150;
/** A smaller step between two ends that face each other would look like a mistake. */
const LEAST_STEP = 12;
/** So far from the middle an end may lie that has its side for itself. */
const MOST_ASIDE = 16;
/** Around more boxes than this no way is sought; it then may cross cards. */
const MOST_OBSTACLES = 60;

/**
 * The way of a link between two nodes; null when either is not on the canvas. A rough one does not lead around the cards
 * of a large network.
 */
export function routeCanvasEdge(
  source: string,
  target: string,
  boxes: ReadonlyMap<string, Box>,
  edges: readonly EdgeEnds[],
  style: string,
  curve: number,
  isRough = false,
): EdgeRoute | null {
  const box = boxes.get(source);
  if (!box || !boxes.has(target)) return null;
  if (source === target) return selfLoop(box);

  const key = edgeKey(source, target, edges);
  const [from, to] = levelled(
    edgeAnchor(source, target, boxes, edges, key),
    edgeAnchor(target, source, boxes, edges, key),
  );
  const dir = unitVector(from.point, to.point);
  if (style === 'straight') {
    const mid = middleOf(from.point, to.point);
    const path = `M ${from.point.join(' ')} L ${to.point.join(' ')}`;
    return withLabel({ path, mid, dir }, [from.point, to.point], boxes);
  }
  if (style === 'organic') {
    const { path, mid, points } = organicCurve(from.point, from.side, to.point, to.side, curve);
    return withLabel({ path, mid, dir }, points, boxes);
  }

  const isOther = ([id]: [string, Box]) => id !== source && id !== target;
  const others =
    isRough && boxes.size > MOST_OBSTACLES ? [] : [...boxes].filter(isOther).map(([, other]) => other);
  const corners = wayAround(
    stubEnd(from, to, stubLength(from, others)),
    stubEnd(to, from, stubLength(to, others)),
    others,
  );
  const way = inLane([from.point, ...corners, to.point], laneOf(source, target, edges), others);
  const middle = (way.length - 1) / 2;
  const [before, after] = [way[Math.floor(middle)], way[Math.ceil(middle)]];
  const mid = middleOf(before, after);
  const isPoint = before[0] === after[0] && before[1] === after[1];
  const drawn = {
    path: roundedPolylinePath(way, curve),
    mid,
    dir: isPoint ? dir : unitVector(before, after),
  };
  return withLabel(drawn, way, boxes);
}

/** Looking for a free place costs more than the line, and few links have a label. */
function withLabel(
  drawn: Omit<EdgeRoute, 'label'>,
  candidates: Point[],
  boxes: ReadonlyMap<string, Box>,
): EdgeRoute {
  return {
    ...drawn,
    get label() {
      return placeEdgeLabel(candidates, drawn.mid, boxes.values());
    },
  };
}

/** From start to end around the boxes, as far from them as there is room without a long detour. */
export function wayAround(
  start: Point,
  end: Point,
  boxes: Box[],
  clearances: readonly number[] = ROUTE_CLEARANCES,
): Point[] {
  const shortest = lengthOf([start, end]);
  let best: Point[] | undefined;
  for (const clearance of clearances) {
    const way = wayPast(start, end, boxes, clearance);
    if (way && (!best || lengthOf(way) + MOST_DETOUR < lengthOf(best))) best = way;
    if (best && lengthOf(best) <= shortest + MOST_DETOUR) break;
  }
  return best ?? [start, end];
}

/** Links from different nodes lie so far beside one another where they would share a line. */
const LANES = [0, 6, -6, 12, -12];

/** A link that a do() cuts leaves the line of the others, which would seem to be cut. */
function laneOf(source: string, target: string, edges: readonly EdgeEnds[]): number {
  const { lanes, severed } = neighboursOf(edges);
  return LANES[((lanes.get(source) ?? 0) + (severed.has(`${source}\0${target}`) ? 1 : 0)) % LANES.length];
}

/** What the arrow needs. */
const LEAST_END = 14;
/** A way in its lane keeps at least so far from other boxes. */
const LANE_CLEARANCE = 3;

/** The way with the stretches between its first and last corner moved aside, if there is room. */
function inLane(way: Point[], offset: number, boxes: Box[]): Point[] {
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

/** Of a way that runs only across and down. */
function lengthOf(way: Point[]): number {
  return way.reduce((length, [x, y], i) => {
    const [nextX, nextY] = way[i + 1] ?? [x, y];
    return length + Math.abs(nextX - x) + Math.abs(nextY - y);
  }, 0);
}

/** Only boxes that turn out to be in the way are gone around: the search takes longer with each of them. */
function wayPast(start: Point, end: Point, boxes: Box[], clearance: number): Point[] | null {
  const straight = start[0] === end[0] || start[1] === end[1];
  let way: Point[] | null = straight ? [start, end] : [start, [end[0], start[1]], end];
  const met: Box[] = [];
  let others = boxes;
  while (way) {
    const tried: Point[] = way;
    const more = others.filter((box) => meetsWay(tried, grownBox(box, clearance)));
    if (!more.length) return tried;
    others = others.filter((box) => !more.includes(box));
    met.push(...more);
    if (met.length > MOST_OBSTACLES) return null;
    way = routeOrthogonal(start, end, met, clearance);
  }
  return null;
}

/** Whether a way that runs only across and down leads through the box. */
function meetsWay(way: Point[], box: Box): boolean {
  return way.some(([x, y], i) => {
    const [nextX, nextY] = way[i + 1] ?? [x, y];
    const nearestX = Math.min(Math.max((box.minX + box.maxX) / 2, Math.min(x, nextX)), Math.max(x, nextX));
    const nearestY = Math.min(Math.max((box.minY + box.maxY) / 2, Math.min(y, nextY)), Math.max(y, nextY));
    return isInsideBox(nearestX, nearestY, box);
  });
}

/** A loop over the top right corner of the box. */
function selfLoop({ maxX, minY }: Box): EdgeRoute {
  const [sx, sy, ex, ey] = [maxX - 26, minY, maxX, minY + 22];
  return {
    path: `M ${sx} ${sy} C ${sx + 6} ${sy - 52}, ${ex + 52} ${ey - 6}, ${ex} ${ey}`,
    mid: [maxX + 14, minY - 14],
    label: [maxX + 16, minY - 18],
    dir: [1, 0],
  };
}

interface Neighbour {
  id: string;
  key: number;
}

/** Tells two opposite links between the same nodes apart. */
function edgeKey(source: string, target: string, edges: readonly EdgeEnds[]): number {
  const hasOpposite = neighboursOf(edges).directed.has(`${target}\0${source}`);
  return hasOpposite && source > target ? 1 : 0;
}

const neighboursOf = keptPerObject((edges: readonly EdgeEnds[]) => {
  const directed = new Set(edges.map(({ source, target }) => `${source}\0${target}`));
  const byNode = new Map<string, Neighbour[]>();
  const note = (id: string, other: Neighbour) => {
    const known = byNode.get(id) ?? [];
    if (!known.length) byNode.set(id, known);
    if (!known.some((each) => each.id === other.id && each.key === other.key)) known.push(other);
  };
  for (const { source, target } of edges) {
    if (source === target) continue;
    const key = directed.has(`${target}\0${source}`) && source > target ? 1 : 0;
    note(source, { id: target, key });
    note(target, { id: source, key });
  }
  const lanes = new Map([...new Set(edges.map(({ source }) => source))].map((id, i) => [id, i]));
  const severed = new Set(
    edges.flatMap(({ source, target, data }) => (data?.severed ? [`${source}\0${target}`] : [])),
  );
  return { directed, byNode, lanes, severed };
});

interface Anchor {
  side: Side;
  point: Point;
}

interface MovableAnchor extends Anchor {
  /** How far it may move along its side. */
  room: number;
}

/** Ends that lie almost straight ahead of one another are moved there, so that the line has no step. */
function levelled(from: MovableAnchor, to: MovableAnchor): [Anchor, Anchor] {
  const across = SIDE_VECTORS[from.side][0] ? 1 : 0;
  const [start, end] = [from.point[across], to.point[across]];
  const step = Math.abs(end - start);
  const room = from.room + to.room;
  if (SIDE_VECTORS[to.side][across] || step >= Math.max(LEAST_STEP, room)) return [from, to];
  const level = start + (end - start) * (room ? from.room / room : 0.5);
  const moved = ({ side, point: [x, y] }: Anchor): Anchor => ({
    side,
    point: across ? [x, level] : [level, y],
  });
  return [moved(from), moved(to)];
}

/** Half the way at most, where the other end lies close ahead: else the line would run back. */
export function stubEnd({ side, point }: Anchor, { point: other }: Anchor, length: number): Point {
  const vector = SIDE_VECTORS[side];
  const ahead = (other[0] - point[0]) * vector[0] + (other[1] - point[1]) * vector[1];
  return along(point, vector, ahead > 0 ? Math.min(length, ahead / 2) : length);
}

/** At most half the way to the next box: a way can't begin inside one. */
export function stubLength({ side, point: [x, y] }: Anchor, boxes: Box[]) {
  const [dx, dy] = SIDE_VECTORS[side];
  return boxes.reduce((length, { minX, minY, maxX, maxY }) => {
    const isAhead = dx ? y > minY && y < maxY : x > minX && x < maxX;
    const gap = dx ? (dx > 0 ? minX - x : x - maxX) : dy > 0 ? minY - y : y - maxY;
    return isAhead && gap > 0 ? Math.min(length, gap / 2) : length;
  }, STUB_LENGTH);
}

/** Where the link touches the box of its end: the links of one side share it in the order of their other ends. */
function edgeAnchor(
  id: string,
  otherId: string,
  boxes: ReadonlyMap<string, Box>,
  edges: readonly EdgeEnds[],
  key: number,
): MovableAnchor {
  const box = boxes.get(id)!;
  const centre = boxCentre(box);
  const side = facingSide(box, ...boxCentre(boxes.get(otherId)!));
  const slots = (neighboursOf(edges).byNode.get(id) ?? [])
    .flatMap((neighbour) => {
      const other = boxes.get(neighbour.id);
      if (!other) return [];
      const [x, y] = boxCentre(other);
      return facingSide(box, x, y) === side
        ? { ...neighbour, angle: angleAlong(side, x - centre[0], y - centre[1]) }
        : [];
    })
    .sort((a, b) => a.angle - b.angle || a.key - b.key);
  const position = Math.max(
    0,
    slots.findIndex((slot) => slot.id === otherId && slot.key === key),
  );
  const room = slots.length > 1 ? 0 : MOST_ASIDE;
  return { side, point: sidePoint(box, side, (position + 1) / (slots.length + 1)), room };
}

/** Grows from left to right, or from top to bottom. */
function angleAlong(side: Side, dx: number, dy: number) {
  if (side === 'top' || side === 'bottom') return Math.atan2(dx, side === 'top' ? -dy : dy);
  return Math.atan2(dy, side === 'left' ? -dx : dx);
}

function middleOf(a: Point, b: Point): Point {
  return [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];
}

function unitVector(a: Point, b: Point): Point {
  const length = Math.hypot(b[0] - a[0], b[1] - a[1]) || 1;
  return [(b[0] - a[0]) / length, (b[1] - a[1]) / length];
}
