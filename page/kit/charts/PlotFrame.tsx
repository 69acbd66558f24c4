import type { ReactNode, SVGProps } from 'react';
import { niceTicks } from './axisTicks';
import { CHART_FONT, truncateText } from './chartText';
import { type AxisRange, linearScale, type Scale } from './scales';
import { widestText } from './textMeasure';

const LINE = 'var(--colorNeutralStroke1)';
const GRID = 'var(--colorNeutralStroke3)';
const HINT = 'var(--colorNeutralForeground3)';
const TEXT = 'var(--colorNeutralForeground1)';
/** Where the upright title ends. */
const TITLE_RIGHT = 17;

/** A picture with a plot inside, in the units of the drawing. */
export interface PlotBox {
  width: number;
  height: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** The box with its axes, and the places of their values in it. */
export interface PlotScales extends PlotBox {
  across: Scale;
  up: Scale;
  x(value: number): number;
  y(value: number): number;
}

/** A range stands for a linear axis over it, with round numbers. */
export function plotScales(box: PlotBox, across: Scale | AxisRange, up: Scale | AxisRange): PlotScales {
  const [xScale, yScale] = [scaleOf(across), scaleOf(up)];
  return {
    ...box,
    across: xScale,
    up: yScale,
    x: (value) => box.left + xScale.to(value) * (box.right - box.left),
    y: (value) => box.bottom - yScale.to(value) * (box.bottom - box.top),
  };
}

const scaleOf = (axis: Scale | AxisRange): Scale =>
  'to' in axis ? axis : linearScale(axis, niceTicks(...axis, 4));

/** An axis for the values that always holds zero, with a little room at its other end; 0 to 1 without a number. */
export function rangeWithZero(values: readonly number[]): AxisRange {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const value of values) {
    if (!Number.isFinite(value)) continue;
    low = Math.min(low, value);
    high = Math.max(high, value);
  }
  if (low > high || (low === 0 && high === 0)) return [0, 1];
  const room = 0.05 * (high - low) || 0.05 * Math.abs(high);
  return [low >= 0 ? 0 : low - room, high <= 0 ? 0 : high + room];
}

export function pointScales(box: PlotBox, points: readonly (readonly [x: number, y: number])[]): PlotScales {
  return plotScales(box, rangeWithZero(points.map(([x]) => x)), rangeWithZero(points.map(([, y]) => y)));
}

interface PlotFrameProps extends SVGProps<SVGSVGElement> {
  scales: PlotScales;
  /** For a screen reader. */
  label: string;
  xTitle: string;
  yTitle: string;
  /** What the horizontal axis shows in place of numbers. */
  xTicks?: ReactNode;
  /** Lines stand at the numbers of the horizontal axis too. */
  hasColumns?: boolean;
  children: ReactNode;
}

/** The picture around what is plotted: grid, axes, numbers and titles. */
export function PlotFrame({
  scales,
  label,
  xTitle,
  yTitle,
  xTicks,
  hasColumns = false,
  children,
  ...svg
}: PlotFrameProps) {
  const { width, height, left, right, top, bottom, across, up, x, y } = scales;
  const widest = widestText(
    up.ticks.map((tick) => tick.label),
    11,
  );
  const overlap = Math.ceil(TITLE_RIGHT + widest - (left - 7));
  // Where the numbers would reach the title, it moves out, and the picture grows by as much.
  const outwards = overlap > 0 ? overlap + 6 : 0;
  return (
    <svg
      role="img"
      aria-label={label}
      viewBox={`${-outwards} 0 ${width + outwards} ${height}`}
      width="100%"
      fontFamily={CHART_FONT}
      {...svg}
      style={{
        display: 'block',
        maxWidth: width + outwards,
        fontVariantNumeric: 'tabular-nums',
        ...svg.style,
      }}
    >
      <g fontSize={11} fill={HINT}>
        {up.ticks.map(({ value, label: text }) => (
          <g key={value}>
            <line x1={left} x2={right} y1={y(value)} y2={y(value)} stroke={GRID} />
            <text x={left - 7} y={y(value)} textAnchor="end" dominantBaseline="central">
              {text}
            </text>
          </g>
        ))}
        {xTicks ??
          across.ticks.map(({ value, label: text }) => (
            <g key={value}>
              {hasColumns && <line x1={x(value)} x2={x(value)} y1={top} y2={bottom} stroke={GRID} />}
              <text x={x(value)} y={bottom + 15} textAnchor="middle">
                {text}
              </text>
            </g>
          ))}
      </g>
      <path d={`M${left} ${top}V${bottom}H${right}`} fill="none" stroke={LINE} />
      {children}
      <g fontSize={12} fontWeight={600} fill={TEXT} textAnchor="middle">
        <text x={(left + right) / 2} y={height - 4}>
          {truncateText(xTitle, 46)}
        </text>
        <text transform={`translate(${14 - outwards} ${(top + bottom) / 2}) rotate(-90)`}>
          {truncateText(yTitle, 40)}
        </text>
      </g>
    </svg>
  );
}
