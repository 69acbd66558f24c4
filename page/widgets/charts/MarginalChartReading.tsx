import { formatSignificant } from '../../../common/document/stateIntervals';
import { binsOrGridPercentile } from '../../../common/results/percentileReading';
import { percentileReadText } from '../../../common/results/resultTexts';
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

interface MarginalChartReadingProps {
  props: MarginalChartProps;
  scales: ChartScales;
  frame?: ChartFrame;
  ink(color: string): string;
  /** Under the pointer. */
  value: number;
}

/** What the distributions say of the value under the pointer. */
export function MarginalChartReading({ props, scales, frame, ink, value }: MarginalChartReadingProps) {
  const whole = integerRange(props, scales, frame);
  const [lowest, highest] = whole ?? [props.vmin, props.vmax];
  const at = Math.min(highest, Math.max(lowest, whole ? Math.round(value) : value));
  const { distributions, compact, vertical, left, right, top, several } = scales;
  const shownValue = formatSignificant(at, compact ? 3 : 4);
  const readings = distributions.map((each) => ({
    color: ink(each.color),
    density: densityAt(each, at),
    percentile: percentileReadText(binsOrGridPercentile(each.bins, whole ? at + 0.5 : at, each.statistics)),
  }));
  const size = compact ? 9 : 10;
  const words = `${shownValue}  ·  d ${formatSignificant(readings[0].density, 2)}  ·  P≤${readings[0].percentile}`;
  const isRight = scales.place(at) > (left + right) / 2;
  const corner =
    vertical && isRight ? { x: left + 3 } : { x: right - (vertical ? 3 : 2), textAnchor: 'end' as const };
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
          <text {...corner} {...HALO} y={top + 8} fill={TEXT}>
            {shownValue}
          </text>
          {readings.map(({ color, percentile }, i) => (
            <text key={i} {...corner} {...HALO} y={top + 8 + (i + 1) * (size + 2)} fill={color}>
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
