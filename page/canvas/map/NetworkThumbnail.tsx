import { makeStyles } from '@fluentui/react-components';
import { memo, useId, useMemo } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { type Box, organicCurve, type Point, roundedPolylinePath, type Side } from '../edges/edgeGeometry';
import { THUMBNAIL_SCALE } from './mapCardSizes';
import { CARD_HEADER_HEIGHT } from './mapPorts';
import type { Thumbnail } from './networkThumbnailData';

const MARGIN = 14;
const NODE = { width: 15, height: 9 };

// As attributes, not classes: pictures of the map are made from them.
const INK = 'var(--colorNeutralForeground1)';
const FAINT = 0.32;

const useStyles = makeStyles({
  drawing: { position: 'absolute', left: 0, top: `${CARD_HEADER_HEIGHT}px`, pointerEvents: 'none' },
});

interface NetworkThumbnailProps {
  data: Thumbnail;
  width: number;
  height: number;
  /** Room kept free above. */
  top: number;
  /** Where the names of the card's ports lie, from the top left corner of the drawing. */
  names: readonly Box[];
}

/** What a network looks like on its own canvas, behind the ports of its card. */
export const NetworkThumbnail = memo(function NetworkThumbnail({
  data,
  width,
  height,
  top,
  names,
}: NetworkThumbnailProps) {
  const styles = useStyles();
  const ink = useInk();
  const arrow = useId();
  const style = useModelStore((state) => state.edgeStyle);
  const curve = useModelStore((state) => state.edgeCurve);
  const points = useMemo(
    () => fitted(data, width, height, top).map((point) => besideNames(point, names)),
    [data, width, height, top, names],
  );
  const lines = useMemo(
    () => data.edges.map(([from, to]) => linePath(points[from], points[to], style, curve)),
    [data, points, style, curve],
  );
  return (
    <svg className={styles.drawing} width={width} height={height} aria-hidden>
      <marker id={arrow} markerWidth={7} markerHeight={7} refX={6} refY={3} orient="auto">
        <path d="M0 0L6 3L0 6z" fill={INK} stroke="none" />
      </marker>
      <g fill="none" stroke={INK} strokeWidth={1.4} opacity={FAINT}>
        {lines.map((path, i) => (
          <path key={i} d={path} markerEnd={`url(#${arrow})`} />
        ))}
      </g>
      {points.map(([x, y], i) => {
        const color = data.colors?.[i];
        return (
          <rect
            key={i}
            x={x - NODE.width / 2}
            y={y - NODE.height / 2}
            {...NODE}
            rx={2}
            fill={color ? ink(color) : 'var(--colorNeutralBackground1)'}
            stroke={INK}
            opacity={color ? 0.8 : FAINT}
          />
        );
      })}
    </svg>
  );
});

/** The middles of the nodes, in pixels of the drawing. */
function fitted({ pts, bw, bh }: Thumbnail, width: number, height: number, top: number): Point[] {
  const areaWidth = Math.max(1, width - 2 * MARGIN);
  const areaHeight = Math.max(1, height - 2 * MARGIN - top);
  const scale = Math.min(THUMBNAIL_SCALE, areaWidth / bw, areaHeight / bh);
  const left = MARGIN + (areaWidth - bw * scale) / 2;
  const above = MARGIN + top + (areaHeight - bh * scale) / 2;
  return pts.map(({ x, y }) => [left + x * bw * scale, above + y * bh * scale]);
}

/** A node that a port's name would cover moves above or below it. */
function besideNames([x, y]: Point, names: readonly Box[]): Point {
  const [beside, above] = [NODE.width / 2 + 2, NODE.height / 2 + 2];
  const name = names.find(
    ({ minX, maxX, minY, maxY }) =>
      x > minX - beside && x < maxX + beside && y > minY - above && y < maxY + above,
  );
  if (!name) return [x, y];
  return [x, y < (name.minY + name.maxY) / 2 ? name.minY - above : name.maxY + above];
}

/** From the side of one node that looks at the other to the side that looks back. */
function linePath(a: Point, b: Point, style: string, curve: number) {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const isUpright = Math.abs(dy) >= Math.abs(dx);
  const sides: [Side, Side] = isUpright
    ? dy > 0
      ? ['bottom', 'top']
      : ['top', 'bottom']
    : dx > 0
      ? ['right', 'left']
      : ['left', 'right'];
  const half = isUpright ? (Math.sign(dy) * NODE.height) / 2 : (Math.sign(dx) * NODE.width) / 2;
  const [start, end]: [Point, Point] = isUpright
    ? [
        [a[0], a[1] + half],
        [b[0], b[1] - half],
      ]
    : [
        [a[0] + half, a[1]],
        [b[0] - half, b[1]],
      ];
  if (style === 'straight') return `M${start.join(' ')}L${end.join(' ')}`;
  if (style === 'organic') return organicCurve(start, sides[0], end, sides[1], curve).path;
  const bends: Point[] = isUpright
    ? [start, end].map(([x]) => [x, (start[1] + end[1]) / 2])
    : [start, end].map(([, y]) => [(start[0] + end[0]) / 2, y]);
  return roundedPolylinePath([start, ...bends, end], curve);
}
