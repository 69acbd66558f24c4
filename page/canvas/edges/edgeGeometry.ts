/*
 * Holds the geometry that links are drawn with: where they touch a box, what curve or polyline
 * joins the ends, and where a label finds room. `facingSide` picks a side and `sidePoint` a place
 * on it; both go into `organicCurve`, whose samples then serve `placeEdgeLabel` as candidates.
 * Ways with corners become path text in `roundedPolylinePath` instead. The functions share
 * constants but no changing state.
 */
import { boxBorderPoint, type DrawnNode } from '../layout/boxPlacement';

/** In canvas units, as every number here. */
export interface Box {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

export type Point = [x: number, y: number];
export type Side = 'left' | 'right' | 'top' | 'bottom';

/**
 * One unit straight out of each side. As y grows downwards, top is negative. A first number other
 * than 0 marks the left and right sides.
 */
export const SIDE_VECTORS: Record<Side, Point> = {
  left: [-1, 0],
  right: [1, 0],
  top: [0, -1],
  bottom: [0, 1],
};

const CORNER_RADIUS = 24;
const LABEL_CLEARANCE = 6;
/**
 * A point on the border, or up to this far within it, doesn't count as inside, so a line may touch
 * a box.
 */
export const INSIDE_MARGIN = 0.5;
/**
 * An even number, so that the middle one of the 13 points lies exactly at the middle of the curve.
 */
const CURVE_SAMPLES = 12;

export function boxCentre({ minX, minY, maxX, maxY }: Box): Point {
  return [(minX + maxX) / 2, (minY + maxY) / 2];
}

/** The side of the box that looks at the point. */
export function facingSide(box: Box, x: number, y: number): Side {
  const [cx, cy] = boxCentre(box);
  // Measured in half sizes, so that the diagonals of the box divide the sides. In a box of 200 by
  // 100 a point 80 across and 60 down gives 0.8 and 1.2, hence bottom. A box without width or
  // height divides by 1 instead of 0.
  const across = (x - cx) / ((box.maxX - box.minX) / 2 || 1);
  const down = (y - cy) / ((box.maxY - box.minY) / 2 || 1);
  if (Math.abs(across) >= Math.abs(down)) return across >= 0 ? 'right' : 'left';
  return down >= 0 ? 'bottom' : 'top';
}

/** A point on the side, never close to its corners. */
export function sidePoint({ minX, minY, maxX, maxY }: Box, side: Side, fraction: number): Point {
  // On a crowded side the outer places fall together: of 19 links the first three, at 0.05, 0.1
  // and 0.15, all land on 0.15.
  const share = Math.min(0.85, Math.max(0.15, fraction));
  if (side === 'left' || side === 'right')
    return [side === 'left' ? minX : maxX, minY + share * (maxY - minY)];
  return [minX + share * (maxX - minX), side === 'top' ? minY : maxY];
}

export function isInsideBox(x: number, y: number, { minX, minY, maxX, maxY }: Box): boolean {
  return (
    x > minX + INSIDE_MARGIN &&
    x < maxX - INSIDE_MARGIN &&
    y > minY + INSIDE_MARGIN &&
    y < maxY - INSIDE_MARGIN
  );
}

export function grownBox({ minX, minY, maxX, maxY }: Box, by: number): Box {
  return { minX: minX - by, minY: minY - by, maxX: maxX + by, maxY: maxY + by };
}

/** The ends of a straight line between two nodes, on the borders of their boxes. */
export function floatingEdgeEnds(a: DrawnNode, b: DrawnNode) {
  // A node that has not been measured counts as having no size, so its position serves as its
  // centre.
  const [centreA, centreB] = [a, b].map(({ internals: { positionAbsolute: at }, measured }) => ({
    x: at.x + (measured?.width ?? 0) / 2,
    y: at.y + (measured?.height ?? 0) / 2,
  }));
  const from = boxBorderPoint(a, centreB.x, centreB.y);
  const to = boxBorderPoint(b, centreA.x, centreA.y);
  return { sx: from.x, sy: from.y, tx: to.x, ty: to.y };
}

/** A curve that leaves both boxes at right angles; `curve`, from 0 to 1, says how far it swings out. */
export function organicCurve(a: Point, sideA: Side, b: Point, sideB: Side, curve: number) {
  const distance = Math.hypot(b[0] - a[0], b[1] - a[1]);
  // Over a distance of 200 the handles are 80 long at curve 1 and 28 at curve 0. They never shrink
  // to nothing, so even the flattest curve leaves at a right angle.
  const handle = Math.max(30, 0.4 * distance) * (0.35 + 0.65 * clampShare(curve));
  const c1 = along(a, SIDE_VECTORS[sideA], handle);
  const c2 = along(b, SIDE_VECTORS[sideB], handle);
  // The same cubic Bézier curve that the path's C command draws, so the samples lie on the visible
  // line.
  const at = (t: number): Point => {
    const u = 1 - t;
    const weights = [u ** 3, 3 * u * u * t, 3 * u * t * t, t ** 3];
    const sum = (axis: 0 | 1) => [a, c1, c2, b].reduce((total, p, i) => total + weights[i] * p[axis], 0);
    return [sum(0), sum(1)];
  };
  return {
    path: `M ${a[0]} ${a[1]} C ${c1[0]} ${c1[1]} ${c2[0]} ${c2[1]} ${b[0]} ${b[1]}`,
    mid: at(0.5),
    points: Array.from({ length: CURVE_SAMPLES + 1 }, (_, i) => at(i / CURVE_SAMPLES)),
  };
}

export function along([x, y]: Point, [dx, dy]: Point, distance: number): Point {
  return [x + dx * distance, y + dy * distance];
}

function clampShare(share: number) {
  return Math.min(1, Math.max(0, share));
}

/** The way through the points, its corners rounded the more the higher `curve` is, from 0 to 1. */
export function roundedPolylinePath(points: Point[], curve: number): string {
  if (points.length < 2) return '';
  const share = clampShare(curve);
  const [first, ...rest] = points;
  const last = points[points.length - 1];
  const corners = points.slice(1, -1);
  const start = `M ${first[0]} ${first[1]}`;
  if (!share || !corners.length) return start + rest.map(([x, y]) => ` L ${x} ${y}`).join('');
  const rounded = corners.map((corner, i) => {
    // `corners` leaves out the first point, so corner i is point i + 1, and its neighbours are i
    // and i + 2.
    const [enter, leave] = [points[i], points[i + 2]].map((neighbour) => {
      const length = Math.hypot(neighbour[0] - corner[0], neighbour[1] - corner[1]) || 1;
      // At most half a stretch, so that the curves at its two ends can't overlap: one of 30 gives
      // each corner 15 at curve 1. Where two points coincide, the length of 1 avoids a division by
      // zero.
      const cut = (Math.min(CORNER_RADIUS, length / 2) * share) / length;
      return [corner[0] + (neighbour[0] - corner[0]) * cut, corner[1] + (neighbour[1] - corner[1]) * cut];
    });
    return ` L ${enter[0]} ${enter[1]} Q ${corner[0]} ${corner[1]} ${leave[0]} ${leave[1]}`;
  });
  return `${start}${rounded.join('')} L ${last[0]} ${last[1]}`;
}

/** The candidate nearest to the middle of the way that no box covers. */
export function placeEdgeLabel(
  candidates: Point[],
  fallback: Point,
  boxes: Iterable<Box>,
  clearance = LABEL_CLEARANCE,
): Point {
  // Copied because an iterator such as `boxes.values()` can be walked only once, while every
  // candidate is checked against all boxes.
  const all = [...boxes];
  const isFree = (point: Point | undefined) =>
    !!point &&
    !all.some(
      ({ minX, minY, maxX, maxY }) =>
        point[0] >= minX - clearance &&
        point[0] <= maxX + clearance &&
        point[1] >= minY - clearance &&
        point[1] <= maxY + clearance,
    );
  if (!all.length) return fallback;
  const middle = Math.floor(candidates.length / 2);
  // Goes outwards from the middle, the earlier candidate first: of 13 the order is 6, 5, 7, 4, 8.
  // Steps beyond either end find undefined, which never counts as free.
  for (let step = 0; step <= candidates.length; step++)
    for (const at of [middle - step, middle + step]) if (isFree(candidates[at])) return candidates[at];
  // Returned even if a box covers it, so a label always gets a place.
  return fallback;
}
