/*
 * Draws exceedance curves as one SVG chart, with the probability on a linear or a logarithmic
 * axis. Each series is sorted by value, its shares are turned into heights from 0 to 1, and the
 * shared plot scales place these on the picture. Everything is derived from the props on each
 * render, so the caller decides on the axis, the size and the colours.
 */
import { useId } from 'react';
import { axisNumber } from '../../kit/charts/axisNumber';
import { CHART_FONT } from '../../kit/charts/chartText';
import { plotScales, rangeWithZero } from '../../kit/charts/PlotFrame';
import { MutedText } from '../../kit/text/MutedText';
import { useInk } from '../../widgets/charts/useInk';
import { formatExceedancePercent } from './riskTexts';

/** One line: values with the probability of greater ones. */
export interface ExceedanceSeries {
  /**
   * Serves as the React key of the path, so it must be unique within one chart.
   */
  key: string;
  /**
   * Shares run from 0 to 1 and not in per cent. The points may come in any order.
   */
  points: readonly (readonly [value: number, share: number])[];
  color: string;
  dash?: string;
}

interface ExceedanceChartProps {
  series: readonly ExceedanceSeries[];
  /** Probabilities on a logarithmic axis. */
  logY?: boolean;
  /** The top of the linear axis. */
  yMax?: number;
  /** Behind the curves; sets where the logarithmic axis starts. */
  particleCount?: number;
  width?: number;
  height?: number;
}

const LOG_TICKS = [1, 0.1, 0.01, 0.001];

/** How likely it is that each value is exceeded. */
export function ExceedanceChart({
  series,
  logY = false,
  yMax = 1,
  particleCount,
  width = 340,
  height = 210,
}: ExceedanceChartProps) {
  // Several charts can stand on one page, and a repeated id would let a curve be clipped by
  // another chart's rectangle.
  const clipId = useId();
  const ink = useInk();
  // `toSorted` leaves the caller's points as they are. The order matters twice: the path runs from
  // left to right, and the first and last points give the ends of the value axis. A single point
  // makes no line, so such series are dropped.
  const curves = series
    .map((each) => ({ ...each, points: each.points.toSorted((a, b) => a[0] - b[0]) }))
    .filter(({ points }) => points.length >= 2);
  if (!curves.length) return <MutedText>Nothing to plot.</MutedText>;

  const ends = curves.flatMap(({ points }) => [points[0][0], points.at(-1)![0]]);
  // A `yMax` of 0 counts as 1, and the lower bound keeps the division in `heightOf` finite.
  const top = Math.max(1e-6, yMax || 1);
  // The lowest share on the logarithmic axis is one particle's: 0.001 for 1000 particles, or
  // 0.0001 when the count is unknown.
  const floor = Math.max(1e-6, 1 / (particleCount || 10_000));
  // With a floor of 0.001, a share of 0.01 gets the height 1 − 2/3 = 1/3. On a linear axis up to
  // 0.1, a share of 0.25 gets 2.5, which the clip path cuts off.
  const heightOf = (share: number) =>
    logY ? 1 - Math.log10(Math.max(share, floor)) / Math.log10(floor) : share / top;
  const box = { width, height, left: 64, right: width - 30, top: 10, bottom: height - 46 };
  const { left, right, bottom, across, x, y } = plotScales(box, rangeWithZero(ends), [0, 1]);
  const ticks = logY
    ? LOG_TICKS.filter((share) => share >= floor)
    : [0, 0.25, 0.5, 0.75, 1].map((part) => part * top);
  return (
    <svg
      role="img"
      aria-label="Loss exceedance curves"
      viewBox={`0 0 ${width} ${height}`}
      width="100%"
      fontFamily={CHART_FONT}
      fontSize={11}
      style={{ display: 'block', maxWidth: width, fontVariantNumeric: 'tabular-nums' }}
    >
      <clipPath id={clipId}>
        <rect x={left} y={box.top} width={right - left} height={bottom - box.top} />
      </clipPath>
      <g fill="var(--colorNeutralForeground3)">
        {ticks.map((share) => (
          <g key={share}>
            <line
              x1={left}
              x2={right}
              y1={y(heightOf(share))}
              y2={y(heightOf(share))}
              stroke="var(--colorNeutralStroke3)"
            />
            <text x={left - 5} y={y(heightOf(share))} textAnchor="end" dominantBaseline="central">
              {logY ? axisNumber(share) : formatExceedancePercent(share)}
            </text>
          </g>
        ))}
        {across.ticks.map(({ value, label }) => (
          <text key={value} x={x(value)} y={bottom + 15} textAnchor="middle">
            {label}
          </text>
        ))}
      </g>
      <g clipPath={`url(#${clipId})`} fill="none" strokeWidth={1.75} strokeLinejoin="round">
        {curves.map(({ key, points, color, dash }) => {
          // A share of 0 has no logarithm and would be drawn along the floor as if it were a real
          // probability. Leaving these points out can leave fewer than two, hence the second check
          // of the length.
          const shown = logY ? points.filter(([, share]) => share > 0) : points;
          const places = shown.map(
            ([value, share]) => `${x(value).toFixed(1)} ${y(heightOf(share)).toFixed(1)}`,
          );
          return (
            shown.length >= 2 && (
              <path
                key={key}
                d={`M${places.join('L')}`}
                stroke={ink(color)}
                strokeDasharray={dash || undefined}
              />
            )
          );
        })}
      </g>
      <path d={`M${left} ${box.top}V${bottom}H${right}`} fill="none" stroke="var(--colorNeutralStroke1)" />
      <g fontWeight={500} fill="var(--colorNeutralForeground1)" textAnchor="middle">
        <text x={(left + right) / 2} y={height - 4}>
          Loss
        </text>
        <text transform={`translate(14 ${(box.top + bottom) / 2}) rotate(-90)`}>
          P(exceed){logY && ' (log)'}
        </text>
      </g>
    </svg>
  );
}
