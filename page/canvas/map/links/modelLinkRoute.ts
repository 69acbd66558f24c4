import { stubEnd, stubLength, wayAround } from '../../edges/canvasEdgeRoute';
import {
  along,
  type Box,
  organicCurve,
  type Point,
  placeEdgeLabel,
  roundedPolylinePath,
  SIDE_VECTORS,
  type Side,
} from '../../edges/edgeGeometry';
import type { MapLink } from '../groupCollapse';
import type { MapGeometry } from '../mapGeometry';
import { type PortPlacement, portKey, portPoint } from '../mapPorts';

/** The arrow ends where the port begins. */
const ARROW_GAP = 5;
/** How far a line keeps from cards: where they stand close, it squeezes through. */
const CLEARANCES = [22, 11, 4];
/** Around more boxes than this no way is sought; it then may cross cards. */
const MOST_OBSTACLES = 60;

interface LinkRoute {
  path: string;
  label: Point;
}

/** The line of a link from port to port; null while either card is not on the map. */
export function modelLinkRoute(
  link: MapLink,
  { rects, ports }: MapGeometry,
  style: string,
  curve: number,
): LinkRoute | null {
  const { sourceNetwork, sourceNode, targetNetwork, targetNode } = link;
  const [source, target] = [rects.get(sourceNetwork), rects.get(targetNetwork)];
  if (!source || !target) return null;
  const from = endOf(source, ports.get(portKey(sourceNetwork, sourceNode, 'out')), 'right');
  const to = endOf(target, ports.get(portKey(targetNetwork, targetNode, 'in')), 'left', ARROW_GAP);
  const labelled = (path: string, mid: Point, points: Point[]) => ({
    path,
    label: placeEdgeLabel(points, mid, rects.values()),
  });
  if (style === 'straight') {
    const ends = [from.point, to.point];
    const mid: Point = [(ends[0][0] + ends[1][0]) / 2, (ends[0][1] + ends[1][1]) / 2];
    return labelled(roundedPolylinePath(ends, 0), mid, ends);
  }
  if (style === 'organic') {
    const { path, mid, points } = organicCurve(from.point, from.side, to.point, to.side, curve);
    return labelled(path, mid, points);
  }
  const obstacles =
    rects.size > MOST_OBSTACLES ? [] : [...rects.values()].filter((box) => box !== source && box !== target);
  const [start, end] = [
    stubEnd(from, to, stubLength(from, obstacles)),
    stubEnd(to, from, stubLength(to, obstacles)),
  ];
  const way = [from.point, ...wayAround(start, end, obstacles, CLEARANCES), to.point];
  return labelled(roundedPolylinePath(way, curve), way[Math.floor(way.length / 2)], way);
}

/** Without a place of its own a link leaves or enters in the middle of the usual side. */
function endOf(box: Box, placement: PortPlacement | undefined, usual: Side, gap = 0) {
  const place = placement ?? { side: usual, frac: 0.5 };
  const [x, y] = portPoint(box.maxX - box.minX, box.maxY - box.minY, place);
  const point = along([box.minX + x, box.minY + y], SIDE_VECTORS[place.side], gap);
  return { side: place.side, point };
}
