import { keptPerObject } from '../network/keptValues';
import {
  along,
  type Box,
  boxCentre,
  facingSide,
  grownBox,
  organicCurve,
  type Point,
  placeEdgeLabel,
  roundedPolylinePath,
  SIDE_VECTORS,
  type Side,
  sidePoint,
} from './edgeGeometry';
import { freeLanes, inLane, nextLane, type PlainWay, usualLane } from './edgeLanes';
import { lengthOf, meetsWay, routeOrthogonal, withoutStraightPoints } from './orthogonalRoute';

/** How a link is drawn. */
export interface EdgeRoute {
  path: string;
  /** Worked out when it is asked for: looking for a free place costs more than the line, and few links have a label. */
  readonly label: LabelAnchor;
}

/** The point of the line beside which a label stands: above it where the line runs across, else to its left. */
interface LabelAnchor {
  at: Point;
  isLevel: boolean;
}

/** Between a line and its label. */
export const LABEL_GAP = 7;
/** What a label of a few words takes. */
const LABEL_SIZE = { width: 80, height: 18 };

type Boxes = ReadonlyMap<string, Box>;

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
/** So far beside its ends a way may lead around boxes. */
const REACH = 400;
/** Around more boxes than this no way is sought; it then may cross cards. */
const MOST_OBSTACLES = 60;

interface RouteOptions {
  /** How far aside the links of this source run, by `linkLanes`. */
  lane?: number;
  /** The way does not even lead around the cards of a large network. */
  isRough?: boolean;
}

/** The way of a link between two nodes; null when either is not on the canvas. */
export function routeCanvasEdge(
  source: string,
  target: string,
  boxes: Boxes,
  edges: readonly EdgeEnds[],
  style: string,
  curve: number,
  { lane, isRough = false }: RouteOptions = {},
): EdgeRoute | null {
  const box = boxes.get(source);
  if (!box || !boxes.has(target)) return null;
  if (source === target) return selfLoop(box);

  const [from, to] = anchorsOf(source, target, boxes, edges);
  const isLevel = runsAcross(from.point, to.point);
  if (style === 'straight')
    return {
      path: `M ${from.point.join(' ')} L ${to.point.join(' ')}`,
      label: { at: middleOf(from.point, to.point), isLevel },
    };
  if (style === 'organic') {
    const { path, mid, points } = organicCurve(from.point, from.side, to.point, to.side, curve);
    return {
      path,
      get label() {
        return { at: placeEdgeLabel(points, mid, boxes.values()), isLevel };
      },
    };
  }

  const plain = plainWay(source, target, boxes, edges, isRough && boxes.size > MOST_OBSTACLES);
  const { sources, severed } = neighboursOf(edges);
  const own = lane ?? usualLane(sources.indexOf(source));
  const way = inLane(plain.way, severed.has(`${source}\0${target}`) ? nextLane(own) : own, plain.boxes);
  return {
    path: roundedPolylinePath(way, curve),
    get label() {
      const key = edgeKey(source, target, edges);
      const isShared = (id: string, other: string) => !edgeAnchor(id, other, boxes, edges, key).room;
      return labelBeside(way, [...boxes.values()], isShared(source, target), isShared(target, source));
    },
  };
}

/** The boxes that a way between two others may have to lead around. */
export function boxesBetween(source: string, target: string, boxes: Boxes): Box[] {
  const [a, b] = [boxes.get(source)!, boxes.get(target)!];
  const [left, right] = [Math.min(a.minX, b.minX) - REACH, Math.max(a.maxX, b.maxX) + REACH];
  const [top, bottom] = [Math.min(a.minY, b.minY) - REACH, Math.max(a.maxY, b.maxY) + REACH];
  const between: Box[] = [];
  for (const [id, box] of boxes)
    if (
      box.maxX > left &&
      box.minX < right &&
      box.maxY > top &&
      box.minY < bottom &&
      id !== source &&
      id !== target
    )
      between.push(box);
  return between;
}

/** The way around the other boxes. A coarse one leads straight through them. */
function plainWay(
  source: string,
  target: string,
  boxes: Boxes,
  edges: readonly EdgeEnds[],
  isCoarse = false,
): PlainWay {
  const [from, to] = anchorsOf(source, target, boxes, edges);
  const others = isCoarse ? [] : boxesBetween(source, target, boxes);
  const corners = wayAround(
    stubEnd(from, to, stubLength(from, others)),
    stubEnd(to, from, stubLength(to, others)),
    others,
  );
  return { source, way: [from.point, ...corners, to.point], boxes: others };
}

/** It takes too long to look at where more links run, and nobody follows a single one among them. */
const MOST_COMPARED = 80;

/** For each source the lane in which its links can be told from those of others. */
export function linkLanes(boxes: Boxes, edges: readonly EdgeEnds[]): ReadonlyMap<string, number> {
  if (edges.length > MOST_COMPARED)
    return new Map(neighboursOf(edges).sources.map((source, i) => [source, usualLane(i)]));
  const isDrawn = ({ source, target, data }: EdgeEnds) =>
    source !== target && boxes.has(source) && boxes.has(target) && !data?.confounder;
  return freeLanes(edges.filter(isDrawn).map(({ source, target }) => plainWay(source, target, boxes, edges)));
}

/**
 * The middle of the longest stretch beside which no card is in the way; a corner would leave the label off the line.
 * Where links share the side of a card they run close together, and their labels would cover each other.
 */
function labelBeside(way: Point[], boxes: Box[], sharesStart: boolean, sharesEnd: boolean): LabelAnchor {
  const corners = withoutStraightPoints(way);
  const stretches = corners
    .slice(1)
    .map((end, i) => {
      const length = lengthOf([corners[i], end]);
      const isClose = (sharesStart && i === 0) || (sharesEnd && i === corners.length - 2);
      return { start: corners[i], end, length, isApart: !isClose && length >= LABEL_SIZE.height };
    })
    .sort((a, b) => Number(b.isApart) - Number(a.isApart) || b.length - a.length);
  const anchors = stretches.map(({ start, end }) => ({
    at: middleOf(start, end),
    isLevel: runsAcross(start, end),
  }));
  return anchors.find((anchor) => !boxes.some((box) => overlaps(labelBox(anchor), box))) ?? anchors[0];
}

function labelBox({ at: [x, y], isLevel }: LabelAnchor): Box {
  const { width, height } = LABEL_SIZE;
  const [minX, minY] = isLevel
    ? [x - width / 2, y - LABEL_GAP - height]
    : [x - LABEL_GAP - width, y - height / 2];
  return { minX, minY, maxX: minX + width, maxY: minY + height };
}

function overlaps(a: Box, b: Box) {
  return a.minX < b.maxX && b.minX < a.maxX && a.minY < b.maxY && b.minY < a.maxY;
}

function runsAcross([ax, ay]: Point, [bx, by]: Point) {
  return Math.abs(bx - ax) >= Math.abs(by - ay);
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

/** A loop over the top right corner of the box. */
function selfLoop({ maxX, minY }: Box): EdgeRoute {
  const [sx, sy, ex, ey] = [maxX - 26, minY, maxX, minY + 22];
  return {
    path: `M ${sx} ${sy} C ${sx + 6} ${sy - 52}, ${ex + 52} ${ey - 6}, ${ex} ${ey}`,
    label: { at: [maxX + 16, minY - 18], isLevel: true },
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
  const sources = [...new Set(edges.map(({ source }) => source))];
  const severed = new Set(
    edges.flatMap(({ source, target, data }) => (data?.severed ? [`${source}\0${target}`] : [])),
  );
  return { directed, byNode, sources, severed };
});

/** All links that share the sides of the two cards with the link between them, as text. */
export function linksBeside(source: string, target: string, edges: readonly EdgeEnds[]): string {
  const { byNode } = neighboursOf(edges);
  return JSON.stringify([byNode.get(source), byNode.get(target)]);
}

function anchorsOf(source: string, target: string, boxes: Boxes, edges: readonly EdgeEnds[]) {
  const key = edgeKey(source, target, edges);
  return levelled(
    edgeAnchor(source, target, boxes, edges, key),
    edgeAnchor(target, source, boxes, edges, key),
  );
}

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
