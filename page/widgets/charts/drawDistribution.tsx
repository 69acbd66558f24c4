/*
 * Draws one distribution as SVG elements: bars, an outline with an optional fill, then a stem with
 * a dot for each single value in range. The caller passes the scales, and the helpers turn values
 * into pixels only through their functions and edges, so the same code serves upright and sideways
 * charts. Bars and pins are lines from the base up to a length, which the scales take from density
 * for bars and outlines and from mass for pins. No state is kept between calls.
 */
import type { ReactNode } from 'react';
import type { CurvePoint } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { cutLine } from '../../../common/results/lawPicture';
import type { MarginalBin } from '../../../common/results/marginalBins';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import type { ChartScales, DrawnDistribution } from './marginalChartScales';
import { formatProbabilityWithPercent } from './numberFormats';
import type { Pin } from './seenPicture';

export interface DistributionStyle {
  filled: boolean;
  lineWidth: number;
  stemWidth: number;
  pointRadius: number;
  /** Keeps the elements of several distributions apart. */
  keyPrefix: string;
}

/**
 * Width in pixels of the invisible stroke over a pin that takes the pointer; the visible stem can
 * be much thinner.
 */
const HIT_WIDTH = 9;
/** More would cover the curve. */
const MOST_SHARES = 3;

/** The marks of one distribution: bars or an outline, then its single values. */
export function drawDistribution(
  scales: ChartScales,
  distribution: DrawnDistribution,
  color: string,
  style: DistributionStyle,
): ReactNode {
  const { pins, bars, label } = distribution;
  const [lo, hi] = scales.range;
  // A pin on the very end of the range must not drop out through rounding. For a range of 0 to
  // 5000 the slack is 0.000005.
  const slack = 1e-9 * Math.max(Math.abs(lo), Math.abs(hi), 1);
  const seen = pins.filter(({ x }) => x >= lo - slack && x <= hi + slack);
  const areFew = seen.length <= MOST_SHARES;
  // Up to three pins in view get their share written beside them. Among more, only one that holds
  // over half does. Where the scales carry several distributions, none does.
  const showsShare = ({ mass }: Pin) => !scales.several && (areFew || mass > 0.5);
  return (
    <>
      {bars.map((bin, i) => (
        <Bar key={`${style.keyPrefix}b${i}`} {...{ scales, bin, color, style }} />
      ))}
      {drawOutline(scales, distribution, color, style)}
      {seen.map((pin, i) => (
        <PinMark
          key={`${style.keyPrefix}p${i}`}
          {...{ scales, pin, color, style, label }}
          share={showsShare(pin) ? shareText(pin.mass) : undefined}
        />
      ))}
    </>
  );
}

/** A probability in whole per cent. */
export function shareText(share: number): string {
  // A share of 0.004 rounds to 0, which counts as false, so the text is "<1%"; 0.67 gives "67%". A
  // share of exactly 0 also reads "<1%".
  return `${Math.round(100 * share) || '<1'}%`;
}

interface MarkProps {
  scales: ChartScales;
  color: string;
  style: DistributionStyle;
}

function Bar({ scales, bin, color, style: { stemWidth, filled } }: MarkProps & { bin: MarginalBin }) {
  const { vertical, place, densityLength, bottom, left, compact } = scales;
  const length = densityLength(bin.density);
  // Sorted by pixel, because on an axis that runs up the screen the lower value has the greater
  // coordinate.
  const [from, to] = [place(bin.lo), place(bin.hi)].sort((a, b) => a - b);
  // A bar thinner than a stem would hardly show, so it is drawn as a stem at the bin's own x.
  if (to - from < stemWidth)
    return <line {...stem(scales, bin.x, length)} stroke={color} strokeWidth={stemWidth} />;
  // Leaves 0.6 pixels free on either side, so a bar with 20 pixels of room is 18.8 thick. The
  // floor keeps the thickness above zero when there is less room than that.
  const thickness = Math.max(0.5, to - from - 1.2);
  const box = vertical
    ? { x: from + 0.6, y: bottom - length, width: thickness, height: length }
    : { x: left, y: from + 0.6, width: length, height: thickness };
  return (
    <rect
      {...box}
      fill={filled ? color : 'none'}
      fillOpacity={0.5}
      stroke={color}
      strokeWidth={compact ? 0.6 : 1}
    />
  );
}

function drawOutline(
  scales: ChartScales,
  { line, dash }: DrawnDistribution,
  color: string,
  { filled, lineWidth }: DistributionStyle,
) {
  const [lo, hi] = scales.range;
  const seen = cutLine(line, lo, hi);
  if (seen.length < 2) return null;
  const [start, end] = [seen[0][0], seen.at(-1)![0]];
  // The fill goes down to density 0 at both ends of what is seen. The outline drops such a foot
  // where the whole line passes the range: with a line from -3 to 3 and a range from 0 to 5, the
  // left foot goes and the right one stays.
  const area: CurvePoint[] = [[start, 0], ...seen, [end, 0]];
  // Where the axis cuts a curve, it goes on.
  const outline = area.slice(line[0][0] < lo ? 1 : 0, line.at(-1)![0] > hi ? -1 : undefined);
  return (
    <>
      {filled && <path d={`${pathOf(scales, area)}Z`} fill={color} fillOpacity={0.16} />}
      <path
        d={pathOf(scales, outline)}
        fill="none"
        stroke={color}
        strokeWidth={lineWidth}
        strokeLinejoin="round"
        strokeDasharray={dash || undefined}
      />
    </>
  );
}

/** A hundredth of a pixel is as fine as anyone sees. */
const pixel = (value: number) => Math.round(100 * value) / 100;

function pathOf({ vertical, place, densityLength, bottom, left }: ChartScales, line: readonly CurvePoint[]) {
  let path = '';
  for (const [x, density] of line) {
    const [along, length] = [place(x), densityLength(density)];
    const [px, py] = vertical ? [along, bottom - length] : [left + length, along];
    path += `${path ? 'L' : 'M'}${pixel(px)} ${pixel(py)}`;
  }
  return path;
}

/** A line from the base line up. */
function stem({ vertical, place, bottom, left }: ChartScales, value: number, length: number) {
  // The second point is the tip, where PinMark centres its dot and starts the share label.
  const at = place(value);
  return vertical
    ? { x1: at, y1: bottom, x2: at, y2: bottom - length }
    : { x1: left, y1: at, x2: left + length, y2: at };
}

interface ShareLabelProps {
  scales: ChartScales;
  text: string;
  x: number;
  y: number;
  gap: number;
}

/** Beside the dot, on the side where there is room, and never over the axis. */
function ShareLabel({ scales: { compact, right, top, bottom }, text, x, y, gap }: ShareLabelProps) {
  const fontSize = compact ? 8 : 10;
  // The width of the text is estimated at 0.6 of the font size per character, so "67%" at size 10
  // counts as 18 pixels. If that would pass the right edge, the label goes to the left of the dot.
  const isAtEnd = x + gap + text.length * 0.6 * fontSize > right;
  return (
    <text
      x={isAtEnd ? x - gap : x + gap}
      y={Math.min(bottom - 3, Math.max(top + 0.7 * fontSize, y + 0.35 * fontSize))}
      textAnchor={isAtEnd ? 'end' : 'start'}
      fontSize={fontSize}
      fontWeight={600}
      fill="var(--colorNeutralForeground2)"
      // Readable over the curve.
      stroke="var(--colorNeutralBackground1)"
      strokeWidth={2.5}
      paintOrder="stroke"
    >
      {text}
    </text>
  );
}

function PinMark({
  scales,
  pin,
  color,
  style,
  label,
  share,
}: MarkProps & { pin: Pin; label?: string; share?: string }) {
  const { stemWidth, pointRadius } = style;
  const length = scales.massLength(pin.mass);
  const line = stem(scales, pin.x, length);
  return (
    <>
      <line {...line} stroke={color} strokeWidth={stemWidth} />
      <circle cx={line.x2} cy={line.y2} r={pointRadius} fill={color} />
      {share && <ShareLabel {...{ scales, text: share, x: line.x2, y: line.y2, gap: pointRadius + 2 }} />}
      <DelayedTooltip content={<MultilineText text={pinText(pin, scales.framed, label)} />}>
        <line
          {...stem(scales, pin.x, length + pointRadius)}
          stroke="transparent"
          strokeWidth={HIT_WIDTH}
          pointerEvents="stroke"
        />
      </DelayedTooltip>
    </>
  );
}

/**
 * A pin marked as about is told with three digits, whether framed or not, since its x is only
 * roughly the place. An exact one gets five digits in a framed chart and six otherwise.
 */
function pinText({ x, mass, about }: Pin, framed: boolean, label?: string) {
  const probability = formatProbabilityWithPercent(mass);
  const lines = about
    ? [`${probability} of the probability at about ${formatSignificant(x, 3)}`]
    : framed
      ? [`Point mass: ${probability} of the probability at exactly ${formatSignificant(x, 5)}`]
      : [`value ${formatSignificant(x, 6)}`, `probability ${probability}`];
  return [...(label ? [label] : []), ...lines].join('\n');
}
