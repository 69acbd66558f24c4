import { formatSignificant } from '../../../common/document/stateIntervals';
import { binsOrGridPercentile } from '../../../common/results/percentileReading';
import { percentileReadText } from '../../../common/results/resultTexts';
import { withMinusSign } from '../../../common/text/minusSign';
import type { LegendPlace } from './marginalChartLegend';
import { besideLine, lineAcross } from './marginalChartMarks';
import {
  type ChartFrame,
  type ChartScales,
  type DrawnDistribution,
  isSpread,
  type MarginalChartProps,
} from './marginalChartScales';
import { integerRange } from './marginalChartTicks';

const GUIDE = 'var(--colorNeutralForeground2)';
const TEXT = 'var(--colorNeutralForeground1)';
const GROUND = 'var(--colorNeutralBackground1)';
/** Keeps figures legible where they lie over a curve. */
const HALO = { stroke: GROUND, strokeWidth: 3, strokeLinejoin: 'round', paintOrder: 'stroke' } as const;

/** The width that the figures of several distributions take in their corner; the legend may stand there. */
const ROOM = 50;

interface MarginalChartReadingProps {
  props: MarginalChartProps;
  scales: ChartScales;
  frame?: ChartFrame;
  legend: LegendPlace | null;
  ink(color: string): string;
  /** Under the pointer. */
  value: number;
}

/** What the distributions say of the value under the pointer. */
export function MarginalChartReading({
  props,
  scales,
  frame,
  legend,
  ink,
  value,
}: MarginalChartReadingProps) {
  const whole = integerRange(props, scales, frame);
  const [lowest, highest] = whole ?? [props.vmin, props.vmax];
  const at = Math.min(highest, Math.max(lowest, whole ? Math.round(value) : value));
  const { distributions, compact, vertical, left, right, top, several } = scales;
  const shownValue = withMinusSign(formatSignificant(at, compact ? 3 : 4));
  const size = compact ? 9 : 10;
  // The figures of very many would run out of the chart.
  const rows = Math.max(1, Math.floor((scales.bottom - top) / (size + 2)) - 1);
  const readings = distributions.slice(0, legend?.entries.length ?? rows).map((each) => ({
    color: ink(each.color),
    density: densityAt(each, at),
    percentile: percentileReadText(binsOrGridPercentile(each.bins, whole ? at + 0.5 : at, each.statistics)),
  }));
  const words = `${shownValue}  ·  d ${formatSignificant(readings[0].density, 2)}  ·  P≤${readings[0].percentile}`;
  const isRight = scales.place(at) > (left + right) / 2;
  const { first, ...corner } = cornerOf(scales, legend, vertical && isRight, readings.length * (size + 2));
  return (
    <g pointerEvents="none" fontSize={size} fontWeight={600}>
      <line {...lineAcross(scales, at)} stroke={GUIDE} strokeDasharray="3 3" />
      {readings.map(({ color, density }, i) => (
        <circle
          key={i}
          {...placeOf(scales, at, density)}
          r={compact ? 2 : 3}
          fill={color}
          stroke={several ? GROUND : undefined}
          strokeWidth={0.8}
        />
      ))}
      {several ? (
        <>
          <text {...corner} {...HALO} y={first} fill={TEXT}>
            {shownValue}
          </text>
          {readings.map(({ color, percentile }, i) => (
            <text key={i} {...corner} {...HALO} y={first + (i + 1) * (size + 2)} fill={color}>
              {`● ${percentile}`}
            </text>
          ))}
        </>
      ) : (
        <text {...keptInside(besideLine(scales, at, 5, 8), words, size, props.width)} {...HALO} fill={TEXT}>
          {words}
        </text>
      )}
    </g>
  );
}

/** The corner away from the pointer for so many pixels of figures, under the legend or beside it. */
function cornerOf(
  { vertical, left, right, top, bottom }: ChartScales,
  legend: LegendPlace | null,
  atLeft: boolean,
  height: number,
) {
  const end = { textAnchor: 'end' as const };
  const free = { first: top + 8, ...(atLeft ? { x: left + 3 } : { x: right - (vertical ? 3 : 2), ...end }) };
  if (!legend || legend.above) return free;
  const [from, to] = [legend.x - 6, legend.x + legend.width];
  if (atLeft ? from >= left + ROOM : to <= right - ROOM) return free;
  const under = free.first + legend.height + 4;
  if (under + height <= bottom) return { ...free, first: under };
  return { ...free, x: atLeft ? to + 6 : from - 4 };
}

/** In a small chart the words may be longer than either side of the line. */
function keptInside(place: ReturnType<typeof besideLine>, words: string, size: number, width: number) {
  const length = 0.56 * size * words.length;
  const x =
    place.textAnchor === 'end' ? Math.max(place.x, length + 2) : Math.min(place.x, width - length - 2);
  return { ...place, x };
}

function densityAt({ bins }: DrawnDistribution, value: number) {
  const spread = bins.filter((bin) => isSpread(bin) && bin.lo <= value && value <= bin.hi);
  return (spread.find(({ hi }) => value < hi) ?? spread[0])?.density ?? 0;
}

function placeOf(
  { vertical, place, densityLength, bottom, left }: ChartScales,
  value: number,
  density: number,
) {
  const [at, length] = [place(value), densityLength(density)];
  return vertical ? { cx: at, cy: bottom - length } : { cx: left + length, cy: at };
}
