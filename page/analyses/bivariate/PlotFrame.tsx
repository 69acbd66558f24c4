/*
 * Maps data values to places in an SVG picture and draws the frame around a plot. Points pass
 * through axisRange, which finds a range for either axis, and plotScales, which turns the two
 * ranges into position functions. PlotFrame then uses the same scales for its grid and numbers
 * that its caller uses for the plotted shapes, which keeps them aligned.
 */
import type { ReactNode, SVGProps } from 'react';
import { evenTicks } from '../../kit/charts/axisTicks';
import { CHART_FONT, truncateText } from '../../kit/charts/chartText';
import { formatPlotNumber, paddedRange } from '../blocks/chartNumbers';
import type { Point } from './bivariateReport';

const LINE = 'var(--colorNeutralStroke1)';
const GRID = 'var(--colorNeutralStroke3)';
const HINT = 'var(--colorNeutralForeground3)';
const TEXT = 'var(--colorNeutralForeground1)';

type Range = readonly [low: number, high: number];

/** A picture with a plot inside, in the units of the drawing. */
export interface PlotBox {
  /**
   * The sides are positions from the picture's top left corner, not margin widths, so bottom is
   * larger than top.
   */
  width: number;
  height: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/**
 * Carries the box along with the ranges, so one object is enough to draw both frame and content.
 */
export interface PlotScales extends PlotBox {
  xRange: Range;
  yRange: Range;
  x(value: number): number;
  y(value: number): number;
}

export function plotScales(box: PlotBox, xRange: Range, yRange: Range): PlotScales {
  // A range of one value has no width. Dividing by 1 instead gives that value the share 0 rather
  // than NaN.
  const share = (value: number, [low, high]: Range) => (value - low) / (high - low || 1);
  return {
    ...box,
    xRange,
    yRange,
    // With left 10, right 110 and the range 0 to 4, the value 1 lands at 10 + 0.25 * 100 = 35.
    // Values outside the range are not clamped and land outside the plot.
    x: (value) => box.left + share(value, xRange) * (box.right - box.left),
    // Subtracts from the bottom because SVG's y grows downwards, so high values stand at the top.
    y: (value) => box.bottom - share(value, yRange) * (box.bottom - box.top),
  };
}

/** An axis for the values; from 0 to 1 when none is a number. */
export function axisRange(values: readonly number[]): Range {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const value of values) {
    // NaN would spread through Math.min and Math.max, and an infinity would leave no usable scale.
    if (!Number.isFinite(value)) continue;
    low = Math.min(low, value);
    high = Math.max(high, value);
  }
  // The start values are still crossed only if no finite value was met.
  return low > high ? [0, 1] : paddedRange(low, high);
}

/**
 * The axes are read separately: a pair with NaN for x still counts towards the vertical range.
 */
export function pointScales(box: PlotBox, points: readonly Point[]): PlotScales {
  return plotScales(box, axisRange(points.map(([x]) => x)), axisRange(points.map(([, y]) => y)));
}

interface PlotFrameProps extends SVGProps<SVGSVGElement> {
  scales: PlotScales;
  label: string;
  xTitle: string;
  yTitle: string;
  /** What the horizontal axis shows in place of numbers. */
  xTicks?: ReactNode;
  children: ReactNode;
}

/** The picture around what is plotted: grid, axes, numbers and titles. */
export function PlotFrame({ scales, label, xTitle, yTitle, xTicks, children, ...svg }: PlotFrameProps) {
  // Children are drawn after the grid and the axis line, so they cover them. The caller's SVG
  // attributes override the defaults, while its style is merged with the frame's.
  const { width, height, left, right, top, bottom, xRange, yRange, x, y } = scales;
  return (
    <svg
      role="img"
      aria-label={label}
      viewBox={`0 0 ${width} ${height}`}
      width="100%"
      fontFamily={CHART_FONT}
      {...svg}
      style={{ display: 'block', maxWidth: width, fontVariantNumeric: 'tabular-nums', ...svg.style }}
    >
      <g fontSize={11} fill={HINT}>
        {evenTicks(...yRange).map((value) => (
          <g key={value}>
            <line x1={left} x2={right} y1={y(value)} y2={y(value)} stroke={GRID} />
            <text x={left - 7} y={y(value)} textAnchor="end" dominantBaseline="central">
              {formatPlotNumber(value)}
            </text>
          </g>
        ))}
        {xTicks ??
          evenTicks(...xRange).map((value) => (
            <text key={value} x={x(value)} y={bottom + 15} textAnchor="middle">
              {formatPlotNumber(value)}
            </text>
          ))}
      </g>
      <path d={`M${left} ${top}V${bottom}H${right}`} fill="none" stroke={LINE} />
      {children}
      <g fontSize={12} fontWeight={600} fill={TEXT} textAnchor="middle">
        <text x={(left + right) / 2} y={height - 4}>
          {truncateText(xTitle, 46)}
        </text>
        <text transform={`translate(14 ${(top + bottom) / 2}) rotate(-90)`}>{truncateText(yTitle, 40)}</text>
      </g>
    </svg>
  );
}
