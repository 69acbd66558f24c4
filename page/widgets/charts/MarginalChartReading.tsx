import { formatSignificant } from '../../../common/document/stateIntervals';
import { lineHeight } from '../../../common/results/lawPicture';
import { binsOrGridPercentile } from '../../../common/results/percentileReading';
import { percentileReadText } from '../../../common/results/resultTexts';
import { withMinusSign } from '../../../common/text/minusSign';
import { shareText } from './drawDistribution';
import type { LegendPlace } from './marginalChartLegend';
import { besideLine, lineAcross } from './marginalChartMarks';
import type { ChartScales, DrawnDistribution } from './marginalChartScales';

const GUIDE = 'var(--colorNeutralForeground2)';
const TEXT = 'var(--colorNeutralForeground1)';
const GROUND = 'var(--colorNeutralBackground1)';
/** Keeps figures legible where they lie over a curve. */
const HALO = { stroke: GROUND, strokeWidth: 3, strokeLinejoin: 'round', paintOrder: 'stroke' } as const;

/** The width that the figures of several distributions take in their corner; the legend may stand there. */
const ROOM = 50;

interface MarginalChartReadingProps {
  scales: ChartScales;
  integer?: boolean;
  /** Of the whole chart. */
  width: number;
  legend: LegendPlace | null;
  ink(color: string): string;
  /** Under the pointer. */
  value: number;
}

/** What the distributions say of the value under the pointer. */
export function MarginalChartReading({
  scales,
  integer,
  width,
  legend,
  ink,
  value,
}: MarginalChartReadingProps) {
  const { distributions, compact, vertical, left, right, top, several } = scales;
  const at = possibleValue(value, scales, integer);
  const shownValue = withMinusSign(formatSignificant(at, compact ? 3 : 4));
  const size = compact ? 9 : 10;
  // The figures of very many would run out of the chart.
  const rows = Math.max(1, Math.floor((scales.bottom - top) / (size + 2)) - 1);
  const readings = distributions.slice(0, legend?.entries.length ?? rows).map((each) => ({
    color: ink(each.color),
    ...heightAt(scales, each, at),
    percentile: percentileReadText(
      binsOrGridPercentile([...each.bins], integer ? at + 0.5 : at, each.statistics),
    ),
  }));
  const words = `${shownValue}  ·  ${readings[0].text}  ·  P≤${readings[0].percentile}`;
  const isRight = scales.place(at) > (left + right) / 2;
  const { first, ...corner } = cornerOf(scales, legend, vertical && isRight, readings.length * (size + 2));
  return (
    <g pointerEvents="none" fontSize={size} fontWeight={600}>
      <line {...lineAcross(scales, at)} stroke={GUIDE} strokeDasharray="3 3" />
      {readings.map(({ color, length }, i) => (
        <circle
          key={i}
          {...placeOf(scales, at, length)}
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
        <text {...keptInside(besideLine(scales, at, 5, 8), words, size, width)} {...HALO} fill={TEXT}>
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

/** Pixels within which the pointer is at a pin. */
const AT_PIN = 5;

/** The pointer stops at single values near it, and only at whole numbers that can come. */
function possibleValue(
  value: number,
  { distributions, range, place, isLog }: ChartScales,
  integer?: boolean,
) {
  const pins = distributions.flatMap((each) => each.pins);
  const distance = (x: number) => Math.abs(place(x) - place(value));
  const near = pins.reduce((best, { x }) => (distance(x) < distance(best) ? x : best), Infinity);
  if (pins.length && distance(near) <= AT_PIN) return near;
  const inside = Math.min(range[1], Math.max(range[0], value));
  const { curve, step = 1 } = distributions[0].picture;
  if (!integer || isLog) return inside;
  const first = step > 1 ? curve[0][0] : 0;
  const places = Math.round((inside - first) / step);
  const [least, most] = [Math.ceil((range[0] - first) / step), Math.floor((range[1] - first) / step)];
  return first + step * Math.min(most, Math.max(least, places));
}

/** How high a distribution is at a value, in pixels and in words: a probability where there is a single value. */
function heightAt(
  { massLength, densityLength }: ChartScales,
  { pins, line, bars }: DrawnDistribution,
  value: number,
) {
  const pin = pins.find(({ x }) => x === value);
  if (pin) return { length: massLength(pin.mass), text: shareText(pin.mass) };
  const held = bars.filter(({ lo, hi }) => lo <= value && value <= hi);
  const density = bars.length
    ? ((held.find(({ hi }) => value < hi) ?? held[0])?.density ?? 0)
    : lineHeight(line, value);
  return { length: densityLength(density), text: `d ${formatSignificant(density, 2)}` };
}

function placeOf({ vertical, place, bottom, left }: ChartScales, value: number, length: number) {
  const at = place(value);
  return vertical ? { cx: at, cy: bottom - length } : { cx: left + length, cy: at };
}
