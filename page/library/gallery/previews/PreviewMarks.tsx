/*
 * Small SVG building blocks that the preview pictures share: curves, dots, labels and axis lines.
 * They take points already in the picture's coordinates, so scaling is up to the caller, and each
 * must stand inside an svg element.
 */
import type { ReactNode } from 'react';
import { type Point, pathOf } from '../../../dynamic/charts/seriesChartFrame';

interface CurveProps {
  points: readonly Point[];
  color: string;
  width?: number;
  dash?: string;
  opacity?: number;
}

/**
 * Without fill="none" SVG would fill the area that the path encloses.
 */
export function Curve({ points, color, width = 2, dash, opacity }: CurveProps) {
  return (
    <path
      d={pathOf(points)}
      fill="none"
      stroke={color}
      strokeWidth={width}
      strokeDasharray={dash}
      opacity={opacity}
    />
  );
}

interface DotsProps {
  points: readonly Point[];
  color: string;
  r?: number;
  opacity?: number;
}

/**
 * Colour and opacity sit on the group, so the dots fade as one and overlapping ones do not look
 * darker.
 */
export function Dots({ points, color, r = 3, opacity }: DotsProps) {
  return (
    <g fill={color} opacity={opacity}>
      {points.map(([x, y], i) => (
        <circle key={i} cx={x} cy={y} r={r} />
      ))}
    </g>
  );
}

interface LabelProps {
  at: Point;
  anchor?: 'start' | 'middle' | 'end';
  size?: number;
  /** Names of rows and columns stand out from numbers. */
  strong?: boolean;
  children: ReactNode;
}

/**
 * The point is on the text's baseline, and the anchor says which part of the text lies there.
 */
export function Label({ at: [x, y], anchor = 'start', size = 9, strong, children }: LabelProps) {
  return (
    <text
      x={x}
      y={y}
      fontSize={size}
      textAnchor={anchor}
      fill={`var(--colorNeutralForeground${strong ? 2 : 3})`}
      // It stays readable on a line.
      stroke="var(--colorNeutralBackground1)"
      strokeWidth={3}
      strokeLinejoin="round"
      paintOrder="stroke"
    >
      {children}
    </text>
  );
}

/** A line of the axis. */
export function Axis({ from, to }: { from: Point; to: Point }) {
  return <path d={pathOf([from, to])} stroke="var(--colorNeutralStroke1)" />;
}
