import type { ReactNode } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { Curve } from '../../../common/results/densityCurves';
import type { MarginalBin } from '../../../common/results/marginalBins';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { axisSlack, binsInDomain, distributionOutline } from './distributionOutline';
import { type ChartScales, type DrawnDistribution, isSpread } from './marginalChartScales';
import { formatProbabilityWithPercent } from './numberFormats';

export interface DistributionStyle {
  mode: 'line' | 'histogram';
  filled: boolean;
  lineWidth: number;
  stemWidth: number;
  pointRadius: number;
  /** Keeps the elements of several distributions apart. */
  keyPrefix: string;
}

const HIT_WIDTH = 9;
/** More would cover the curve. */
const MOST_SHARES = 3;

/** The marks of one distribution: bars or an outline, then its point masses. */
export function drawDistribution(
  scales: ChartScales,
  distribution: DrawnDistribution,
  color: string,
  style: DistributionStyle,
): ReactNode {
  const { bins, label } = distribution;
  const { domainLo, domainHi } = scales;
  const slack = axisSlack(domainLo, domainHi);
  const points = bins.filter(({ point, x }) => point && x >= domainLo - slack && x <= domainHi + slack);
  const besideCurve = bins.some(isSpread) && points.length <= MOST_SHARES;
  const showsShare = ({ mass }: MarginalBin) => !scales.several && (besideCurve || mass > 0.5);
  return (
    <>
      {style.mode === 'histogram'
        ? binsInDomain(bins, scales).map((bin, i) => (
            <Bar key={`${style.keyPrefix}b${i}`} {...{ scales, bin, color, style }} />
          ))
        : drawOutline(scales, distribution, color, style)}
      {points.map((bin, i) => (
        <PointMass
          key={`${style.keyPrefix}p${i}`}
          {...{ scales, bin, color, style, label }}
          share={showsShare(bin) ? `${Math.round(100 * bin.mass) || '<1'}%` : undefined}
        />
      ))}
    </>
  );
}

interface BinProps {
  scales: ChartScales;
  bin: MarginalBin;
  color: string;
  style: DistributionStyle;
}

function Bar({ scales, bin, color, style: { stemWidth, filled } }: BinProps) {
  const { vertical, place, densityLength, bottom, left, compact } = scales;
  const length = densityLength(bin.density);
  const [from, to] = [place(bin.lo), place(bin.hi)].sort((a, b) => a - b);
  if (to - from < stemWidth)
    return <line {...stem(scales, bin.x, length)} stroke={color} strokeWidth={stemWidth} />;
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
  distribution: DrawnDistribution,
  color: string,
  { filled, lineWidth }: DistributionStyle,
) {
  const outline = distributionOutline(distribution, scales);
  if (!outline?.length) return null;
  const [[start], [end]] = [outline[0], outline.at(-1)!];
  const area: Curve = [[start, 0], ...outline, [end, 0]];
  return (
    <>
      {filled && <path d={`${pathOf(scales, area)}Z`} fill={color} fillOpacity={0.16} />}
      <path
        d={pathOf(scales, outline)}
        fill="none"
        stroke={color}
        strokeWidth={lineWidth}
        strokeLinejoin="round"
        strokeDasharray={distribution.dash || undefined}
      />
    </>
  );
}

/** A hundredth of a pixel is as fine as anyone sees. */
const pixel = (value: number) => Math.round(100 * value) / 100;

function pathOf({ vertical, place, densityLength, bottom, left }: ChartScales, curve: Curve) {
  let path = '';
  for (const [x, density] of curve) {
    const [along, length] = [place(x), densityLength(density)];
    const [px, py] = vertical ? [along, bottom - length] : [left + length, along];
    path += `${path ? 'L' : 'M'}${pixel(px)} ${pixel(py)}`;
  }
  return path;
}

/** A line from the base line up. */
function stem({ vertical, place, bottom, left }: ChartScales, value: number, length: number) {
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

/** Beside the dot, on the side where there is room. */
function ShareLabel({ scales: { compact, right, top }, text, x, y, gap }: ShareLabelProps) {
  const fontSize = compact ? 8 : 10;
  const isAtEnd = x + gap + text.length * 0.6 * fontSize > right;
  return (
    <text
      x={isAtEnd ? x - gap : x + gap}
      y={Math.max(top + 0.7 * fontSize, y + 0.35 * fontSize)}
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

function PointMass({
  scales,
  bin,
  color,
  style,
  label,
  share,
}: BinProps & { label?: string; share?: string }) {
  const { stemWidth, pointRadius } = style;
  const length = scales.massLength(bin.mass);
  const line = stem(scales, bin.x, length);
  return (
    <>
      <line {...line} stroke={color} strokeWidth={stemWidth} />
      <circle cx={line.x2} cy={line.y2} r={pointRadius} fill={color} />
      {share && <ShareLabel {...{ scales, text: share, x: line.x2, y: line.y2, gap: pointRadius + 2 }} />}
      <DelayedTooltip content={<MultilineText text={pointMassText(bin, scales.framed, label)} />}>
        <line
          {...stem(scales, bin.x, length + pointRadius)}
          stroke="transparent"
          strokeWidth={HIT_WIDTH}
          pointerEvents="stroke"
        />
      </DelayedTooltip>
    </>
  );
}

function pointMassText({ x, mass }: MarginalBin, framed: boolean, label?: string) {
  const probability = formatProbabilityWithPercent(mass);
  const lines = framed
    ? [`Point mass: ${probability} of the probability at exactly ${formatSignificant(x, 5)}`]
    : [`value ${formatSignificant(x, 6)}`, `probability ${probability}`];
  return [...(label ? [label] : []), ...lines].join('\n');
}
