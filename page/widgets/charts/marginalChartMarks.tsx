/*
 * Turns the marked values of a chart into SVG: a shaded band to go beneath the distributions, and
 * lines, triangles and labels to go over them. The values come from the props, and each small
 * component asks the same ChartScales for its pixel position, so all marks share one axis.
 * Components draw nothing for a value that is missing or not finite, which lets optional values be
 * handed on unchecked.
 */
import type { ReactNode } from 'react';
import type { ChartMarker, ChartOverlay, ChartScales, MarginalChartProps } from './marginalChartScales';
import { CHART_MARKER_COLORS } from './numberFormats';

const TEXT = 'var(--colorNeutralForeground1)';
const GUIDE = 'var(--colorNeutralForeground2)';
const GROUND = 'var(--colorNeutralBackground1)';
/**
 * Taken by position, with the first colour skipped: reordering the palette would recolour the
 * statistics.
 */
const [, MEAN, MEDIAN, MODE] = CHART_MARKER_COLORS;

/** Half the base of a triangle on the value axis. */
const TRIANGLE = 5.5;

/**
 * Colours from the props and the palette pass through it; the theme variables above are used as
 * they are.
 */
type Ink = (color: string) => string;

/** The shaded stretch lies under the distributions, everything else that marks a value over them. */
export function drawMarks(
  { overlay = {}, color, caseMarkers = [], observed = [] }: MarginalChartProps,
  scales: ChartScales,
  ink: Ink,
): { under: ReactNode; over: ReactNode } {
  const { mean, median, mode, cursor, refLines = [] } = overlay;
  const statistic = (value: number | undefined, lineColor: string) => (
    <ValueLine {...{ scales, value }} stroke={ink(lineColor)} strokeWidth={1.4} />
  );
  // SVG paints later elements over earlier ones, so the labels follow all the lines and the
  // cursor's label comes last.
  const over = (
    <>
      {caseMarkers.map((marker, i) => (
        <Triangle key={`case${i}`} {...{ scales, marker, ink }} />
      ))}
      {observed.map((marker, i) => (
        <g key={`observed${i}`}>
          <ValueLine scales={scales} value={marker.value} stroke={ink(marker.color)} strokeWidth={1.75} />
          <Triangle {...{ scales, marker, ink }} />
        </g>
      ))}
      {statistic(mean, MEAN)}
      {statistic(median, MEDIAN)}
      {statistic(mode, MODE)}
      <ValueLine scales={scales} value={cursor} stroke={GUIDE} strokeDasharray="4 3" />
      {refLines.map(({ value }, i) => (
        <ValueLine key={`line${i}`} scales={scales} value={value} stroke={TEXT} />
      ))}
      {refLines.map((line, i) => (
        <ReferenceLabel key={`label${i}`} scales={scales} {...line} />
      ))}
      <CursorLabel scales={scales} overlay={overlay} />
    </>
  );
  return { under: <Band scales={scales} band={overlay.band} fill={ink(color)} />, over };
}

/** The ends of a line across the plot at a value. */
export function lineAcross({ vertical, place, left, right, top, bottom }: ChartScales, value: number) {
  // Nothing here tests the value; ValueLine does so before it calls.
  const at = place(value);
  return vertical ? { x1: at, x2: at, y1: top, y2: bottom } : { x1: left, x2: right, y1: at, y2: at };
}

interface ValueLineProps {
  scales: ChartScales;
  value?: number | null;
  stroke: string;
  strokeWidth?: number;
  strokeDasharray?: string;
}

function ValueLine({ scales, value, ...line }: ValueLineProps) {
  // Zero is drawn, while undefined, null and NaN are not. The spread comes after the default
  // width, so a given one wins.
  return Number.isFinite(value) ? <line {...lineAcross(scales, value!)} strokeWidth={1} {...line} /> : null;
}

function Band({ scales, band, fill }: { scales: ChartScales; band?: ChartOverlay['band']; fill: string }) {
  if (!band?.every(Number.isFinite)) return null;
  const { vertical, place, left, right, top, bottom } = scales;
  // map also passes an index, so place must go on reading its first argument only.
  const [from, to] = band.map(place);
  // Up the side, higher values have smaller y, so the box starts at the upper end: from 180 and to
  // 120 give y 120 and height 60. A reversed band gets size 0, since SVG allows no negative one.
  const box = vertical
    ? { x: from, width: Math.max(0, to - from), y: top, height: bottom - top }
    : { x: left, width: right - left, y: to, height: Math.max(0, from - to) };
  return <rect {...box} fill={fill} fillOpacity={0.12} />;
}

function Triangle({ scales, marker, ink }: { scales: ChartScales; marker: ChartMarker; ink: Ink }) {
  if (!Number.isFinite(marker.value)) return null;
  const { vertical, place, left, bottom } = scales;
  const at = place(marker.value);
  const tip = 1.7 * TRIANGLE;
  // The base lies on the value axis and the tip points 9.35 pixels into the plot: at 100 the base
  // runs from 94.5 to 105.5.
  const points = vertical
    ? `${at - TRIANGLE},${bottom} ${at + TRIANGLE},${bottom} ${at},${bottom - tip}`
    : `${left},${at - TRIANGLE} ${left},${at + TRIANGLE} ${left + tip},${at}`;
  return <polygon points={points} fill={ink(marker.color)} stroke={GROUND} strokeWidth={0.7} />;
}

function ReferenceLabel({ scales, value, label }: { scales: ChartScales; value: number; label?: string }) {
  const { vertical, framed, place, top, bottom } = scales;
  if (!vertical || !label || !Number.isFinite(value)) return null;
  return (
    <text
      x={place(value) + 3}
      y={framed ? bottom - 3 : top + 9}
      fontSize={9.5}
      fill={TEXT}
      data-ref-label={framed ? '' : undefined}
    >
      {label}
    </text>
  );
}

function CursorLabel({
  scales,
  overlay: { cursor, cursorLabel },
}: {
  scales: ChartScales;
  overlay: ChartOverlay;
}) {
  if (!cursorLabel || !Number.isFinite(cursor)) return null;
  return (
    <text
      {...besideLine(scales, cursor!, 4, 9)}
      fontSize={9.5}
      fontWeight={500}
      fill={TEXT}
      // Other lines may pass behind it.
      stroke={GROUND}
      strokeWidth={3}
      paintOrder="stroke"
    >
      {cursorLabel}
    </text>
  );
}

/** The place of words that belong to a line, on the side where the chart has room. */
export function besideLine(scales: ChartScales, value: number, distance: number, below: number) {
  const { vertical, place, left, right, top } = scales;
  const at = place(value);
  // Sideways charts ignore distance and below: the words end near the right edge, just above the
  // line.
  if (!vertical) return { x: right - 2, y: at - 3, textAnchor: 'end' as const };
  // With a plot from 68 to 370 the middle is 219: at distance 4, words for a line at 300 end at
  // 296, and those for one at 100 start at 104.
  const isRight = at > (left + right) / 2;
  return {
    x: isRight ? at - distance : at + distance,
    y: top + below,
    textAnchor: isRight ? ('end' as const) : ('start' as const),
  };
}
