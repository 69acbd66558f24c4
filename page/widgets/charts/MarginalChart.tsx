/*
 * Draws a numeric distribution, alone or with those of other cases, as an SVG with axes, legend
 * and a reading under the pointer. Two memoized components share one inner chart and differ in
 * whether it is framed. The scales come first, since curves, marks, axes, legend and reading all
 * take their places from them. That costly part is memoized, while the pointer's value and the
 * legend entry pointed at are local state, so moving the pointer leaves the drawn elements as they
 * are. The main distribution comes first in the scales and the legend but is painted last.
 */
import { memo, type PointerEvent, type ReactNode, useId, useMemo, useState } from 'react';
import { withMinusSign } from '../../../common/text/minusSign';
import { type DistributionStyle, drawDistribution, shareText } from './drawDistribution';
import { MarginalChartReading } from './MarginalChartReading';
import { LEGEND_ROW, type LegendPlace, legendPlace } from './marginalChartLegend';
import { drawMarks } from './marginalChartMarks';
import {
  type ChartFrame,
  type ChartScales,
  type MarginalChartProps,
  marginalChartScales,
} from './marginalChartScales';
import { densityTicks, LABEL_GAP, tickFontSize, valueTicks } from './marginalChartTicks';
import { useInk } from './useInk';

const LINE = 'var(--colorNeutralStroke1)';
const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';
const GROUND = 'var(--colorNeutralBackground1)';
const FONT = "'Segoe UI', system-ui, -apple-system, sans-serif";
/** Marks at the top of the plot are not cut off. */
const OVERSHOOT = 6;
/**
 * Extra room in the clip at both ends of the value axis, in units of the view box.
 */
const BESIDE = 4;

/** The name by which the picture of a distribution is found on the page. */
export const MARGINAL_CHART_LABEL = 'Marginal distribution';

type FramedMarginalChartProps = MarginalChartProps & { frame?: ChartFrame };

/** A numeric distribution, beside those of other cases if given. */
export const MarginalChart = memo(function MarginalChart(props: MarginalChartProps) {
  // The properties are handed on as one object, and its identity is what the memo inside `Chart`
  // checks. A caller that builds a new array or object for a property on every render makes the
  // whole chart redraw.
  return <Chart props={props} framed={false} />;
});

/** The same with a value axis that can be fixed, and that ends hard at its bounds. */
export const FramedMarginalChart = memo(function FramedMarginalChart(props: FramedMarginalChartProps) {
  return <Chart props={props} framed />;
});

function Chart({ props, framed }: { props: FramedMarginalChartProps; framed: boolean }) {
  const { width, height, hover, integer } = props;
  // This function is a dependency of the memo below, so it has to keep its identity between
  // renders while the colours stay the same.
  const ink = useInk();
  // Charts on the same page each need their own id, or one would be clipped by the rectangle of
  // another.
  const clipId = useId();
  /** The value under the pointer. */
  const [hovered, setHovered] = useState<number | null>(null);
  /** The place of the name in the legend that is pointed at. */
  const [named, setNamed] = useState<number | null>(null);

  // The pointer redraws its reading alone: all else changes only with the properties.
  const { scales, distributions, marks, axes, legend } = useMemo(() => {
    // The legend needs scales to find its place, and a legend above the plot takes height from it.
    // So the scales are first made for the full height, then made again with the legend's height
    // set aside. The legend's place from the first pass is kept.
    const filling = marginalChartScales(props, framed);
    const legend = legendPlace(filling);
    const scales = legend?.above ? marginalChartScales(props, framed, legend.height) : filling;
    return {
      legend,
      scales,
      distributions: drawDistributions(props, scales, ink),
      marks: drawMarks(props, scales, ink),
      axes: <Axes {...{ props, scales }} />,
    };
  }, [props, framed, ink]);

  const { left, right, top, bottom, vertical } = scales;
  // A pin at the end of the axis stands on the edge of the plot.
  const [besideX, besideY] = vertical ? [BESIDE, 0] : [0, BESIDE];
  // Without a density to read, or with a degenerate scale, no move handler is attached and no
  // crosshair is shown.
  const reads = !!hover && scales.hasDensity && !scales.degenerate;
  const follow = (event: PointerEvent<SVGSVGElement>) => {
    // The SVG is stretched to its container, so screen pixels are turned into view box units. For
    // a chart 400 wide shown at 200 pixels, a pointer 50 pixels from the left is at x = 100. With
    // `left` 40 and `right` 240 that is 0.3 of the way along the axis. A horizontal chart measures
    // from the bottom, because y grows downwards. The `|| 1` guards keep an empty box or plot from
    // dividing by zero.
    const box = event.currentTarget.getBoundingClientRect();
    const x = ((event.clientX - box.left) * width) / (box.width || 1);
    const y = ((event.clientY - box.top) * height) / (box.height || 1);
    setHovered(
      scales.valueAt(vertical ? (x - left) / (right - left || 1) : (bottom - y) / (bottom - top || 1)),
    );
  };
  // The clip leaves `OVERSHOOT` on the side where densities grow, but ends exactly at the base
  // line. Its sizes are held at 0 or more, as a negative one is invalid in SVG. Axes, legend and
  // reading stand outside the clipped group, so their words are not cut.
  return (
    <svg
      role="img"
      aria-label={MARGINAL_CHART_LABEL}
      viewBox={`0 0 ${width} ${height}`}
      width="100%"
      fontFamily={FONT}
      style={{
        display: 'block',
        maxWidth: framed ? width : undefined,
        cursor: reads ? 'crosshair' : undefined,
        fontVariantNumeric: 'tabular-nums',
      }}
      onPointerMove={reads ? follow : undefined}
      onPointerLeave={() => setHovered(null)}
    >
      <clipPath id={clipId}>
        <rect
          x={left - besideX}
          y={top - (vertical ? OVERSHOOT : besideY)}
          width={Math.max(0, right - left + (vertical ? 2 * besideX : OVERSHOOT))}
          height={Math.max(0, bottom - top + (vertical ? OVERSHOOT : 2 * besideY))}
        />
      </clipPath>
      <g clipPath={`url(#${clipId})`}>
        {marks.under}
        {distributions.map((element, i) => {
          // The legend names the main distribution first, which is drawn last.
          const isNamed = named === null || named === (i + 1) % distributions.length;
          // With three distributions, indices 0, 1 and 2 match legend entries 1, 2 and 0. The
          // order that `drawDistributions` returns must stay in step with this.
          return (
            <g key={i} opacity={isNamed ? undefined : 0.25}>
              {element}
            </g>
          );
        })}
        {marks.over}
      </g>
      {axes}
      {legend && (
        <Legend {...{ legend, ink }} top={legend.above ? top - legend.height : top} onPoint={setNamed} />
      )}
      {reads && hovered !== null && (
        <MarginalChartReading {...{ scales, integer, width, ink, legend }} value={hovered} />
      )}
    </svg>
  );
}

type Ink = (color: string) => string;
/**
 * The weights alone; fill and key prefix are settled for each drawing in `drawDistributions`.
 */
type Look = Omit<DistributionStyle, 'filled' | 'keyPrefix'>;

const BOLD: Look = { lineWidth: 2, stemWidth: 2, pointRadius: 3.5 };
const BOLD_COMPACT: Look = { lineWidth: 1.5, stemWidth: 1.4, pointRadius: 2 };
const THIN: Look = { lineWidth: 1.7, stemWidth: 1.4, pointRadius: 2.5 };
const THIN_COMPACT: Look = { lineWidth: 1.3, stemWidth: 1, pointRadius: 1.5 };

/** The other cases in their order, then the main distribution over them. */
function drawDistributions(
  { filled = true }: MarginalChartProps,
  scales: ChartScales,
  ink: Ink,
): ReactNode[] {
  const { compact, several } = scales;
  const [main, ...series] = scales.distributions;
  const look = several ? (compact ? THIN_COMPACT : THIN) : compact ? BOLD_COMPACT : BOLD;
  // Overlapping fills would hide one another, so areas are filled just for a lone distribution.
  const style = { ...look, filled: filled && !several };
  return [
    ...series.map((each, i) =>
      drawDistribution(scales, each, ink(each.color), { ...style, keyPrefix: `s${i}_` }),
    ),
    drawDistribution(scales, several ? main : { ...main, label: undefined }, ink(main.color), {
      ...style,
      keyPrefix: 'm_',
    }),
  ];
}

interface AxesProps {
  props: MarginalChartProps;
  scales: ChartScales;
}

function Axes({ props, scales }: AxesProps) {
  const { vertical, compact, left, right, top, bottom, place, hasDensity } = scales;
  const size = tickFontSize(scales);
  const along = <line x1={left} x2={right} y1={bottom} y2={bottom} stroke={LINE} />;
  const up = <line x1={left} x2={left} y1={top} y2={bottom} stroke={LINE} />;
  // A compact vertical chart thus keeps the bottom line alone, while a full chart with a density
  // gets both lines.
  const density = !compact && hasDensity;
  return (
    <g fontSize={size} fill={HINT}>
      {/* A card's chart stands on a line, but has no axes. */}
      {(vertical || density) && along}
      {(!vertical || density) && up}
      {valueTicks(props, scales).map(({ value, label, anchor }) => {
        const at = place(value);
        // SVG places text by its baseline, so labels beside a horizontal chart are lowered by 0.35
        // of their size to look centred: at 100 with size 10, the baseline is 103.5.
        const spot = vertical
          ? { x: at, y: bottom + (compact ? size : size + 3) }
          : { x: left - LABEL_GAP, y: at + 0.35 * size };
        return (
          <text key={value} {...spot} textAnchor={anchor}>
            {withMinusSign(label)}
          </text>
        );
      })}
      {density && <DensityLabels scales={scales} />}
      <LeftOut scales={scales} />
      {!compact && <Caption {...{ props, scales }} />}
    </g>
  );
}

function DensityLabels({ scales }: { scales: ChartScales }) {
  const { vertical, left, bottom, densityLength, densityFloor } = scales;
  return densityTicks(scales).map(({ value, label }, i) => {
    const length = densityLength(value);
    // The first tick counts as zero unless the density axis has a floor. That label sits on the
    // base line or starts at it, rather than being centred on its tick, which keeps it clear of
    // the value labels.
    const isZero = i === 0 && densityFloor === undefined;
    const spot = vertical
      ? { x: left - 5, y: bottom - length + (isZero ? 0 : 4), textAnchor: 'end' as const }
      : { x: left + length, y: bottom + 12, textAnchor: isZero ? ('start' as const) : ('middle' as const) };
    return (
      <text key={value} {...spot}>
        {label}
      </text>
    );
  });
}

/** So near the end of the axis nothing drawn may lie under the words there. */
const NEAR_END = 34;
/** The share of a single value is written over it, and reaches this much further. */
const PIN_REACH = 16;

/** What the axis leaves out, written at its ends, above what is drawn there. */
function LeftOut({ scales }: { scales: ChartScales }) {
  const { leftOut, vertical, compact, left, right, top, bottom, place } = scales;
  const size = compact ? 8.5 : 10.5;
  return leftOut.map((share, i) => {
    if (share < LEAST_SAID) return null;
    // Index 0 is the low end and 1 the high end. `inward` makes distances positive towards the
    // plot: with the high end at 300, a point at 280 is (280 - 300) * -1 = 20 away.
    const [end, inward] = i
      ? [vertical ? right : top, vertical ? -1 : 1]
      : [vertical ? left : bottom, vertical ? 1 : -1];
    const height = heightNear(scales, (x) => (place(x) - end) * inward);
    const words = vertical
      ? i
        ? `${shareText(share)} ▸`
        : `◂ ${shareText(share)}`
      : `${i ? '▴' : '▾'} ${shareText(share)}`;
    // The words go just over what is drawn, but stay within the plot. With `bottom` 200 and a
    // height of 60 the baseline is 136; with a height of 190, `top` 10 and size 10.5, it is held
    // at 20.5.
    const spot = vertical
      ? {
          x: end,
          y: Math.max(top + size, bottom - height - 4),
          textAnchor: i ? ('end' as const) : ('start' as const),
        }
      : { x: Math.min(left + height + 5, right - 4 * size), y: i ? end + size : end - 3 };
    return (
      <text key={i} {...spot} fontSize={size} fontWeight={600}>
        {words}
      </text>
    );
  });
}

/**
 * A smaller share at an end goes unmentioned: 0.004 writes nothing, 0.012 does.
 */
const LEAST_SAID = 0.01;

/** How far what is drawn near an end of the axis reaches. */
function heightNear(
  { distributions, densityLength, massLength, range }: ChartScales,
  distance: (x: number) => number,
) {
  // Points outside the range are not drawn, so they must not push the words away. A pin counts up
  // to 34 + 16 = 50 units from the end, as its own label is wide.
  const isSeen = (x: number, reach = 0) => x >= range[0] && x <= range[1] && distance(x) <= NEAR_END + reach;
  const lengths = distributions.flatMap(({ line, pins, bars }) => [
    ...line.filter(([x]) => isSeen(x)).map(([, height]) => densityLength(height)),
    ...pins.filter(({ x }) => isSeen(x, PIN_REACH)).map(({ mass }) => massLength(mass) + 4),
    ...bars.filter(({ lo, hi }) => isSeen(lo) || isSeen(hi)).map(({ density }) => densityLength(density)),
  ]);
  // The 0 gives an answer when nothing lies near the end; the maximum of an empty list would be
  // -Infinity.
  return Math.max(0, ...lengths);
}

function Caption({ props: { caption, footer = [] }, scales }: AxesProps) {
  const { vertical, left, right, bottom, axisBand } = scales;
  const middle = (left + right) / 2;
  // A horizontal chart with `bottom` at 200 has its caption at 242 and footer lines at 256 and
  // 269. Without a caption the footer moves up to 242. Footer lines serve as React keys, so they
  // should differ from one another.
  const first = bottom + (vertical ? axisBand : 30) + 12;
  return (
    <g textAnchor="middle">
      {caption && (
        <text x={middle} y={first} fontSize={12} fontWeight={600} fill={TEXT}>
          {caption}
        </text>
      )}
      {footer.map((line, i) => (
        <text key={line} x={middle} y={first + (caption ? 14 : 0) + 13 * i} fontSize={10.5}>
          {line}
        </text>
      ))}
    </g>
  );
}

interface LegendProps {
  legend: LegendPlace;
  top: number;
  ink: Ink;
  /**
   * Receives the index of the entry, or null when the pointer leaves it, which returns all
   * distributions to full opacity.
   */
  onPoint(entry: number | null): void;
}

function Legend({ legend, top, ink, onPoint }: LegendProps) {
  const { x, width, height, columns, entries, more, above } = legend;
  // Entries fill row by row: with three columns, entry 4 lands in the second column of the second
  // row.
  const placeOf = (i: number) => ({
    x: x + width * (i % columns),
    y: top + 12 + LEGEND_ROW * Math.floor(i / columns),
  });
  // The note on further entries takes the cell after the last one, so the height reserved has to
  // include it.
  const rest = placeOf(entries.length);
  return (
    <g fontSize={10}>
      {!above && (
        <rect
          x={x - 6}
          y={top + 1}
          width={width + 2}
          height={height}
          rx={3}
          fill={GROUND}
          fillOpacity={0.72}
        />
      )}
      {entries.map(({ label, color, dash }, i) => {
        const { x: start, y } = placeOf(i);
        // The transparent rectangle makes the whole cell react to the pointer, including the gap
        // between line and label. A fill of `none` would not catch it.
        return (
          <g key={i} onPointerEnter={() => onPoint(i)} onPointerLeave={() => onPoint(null)}>
            <rect x={start - 6} y={y - 8} width={width} height={LEGEND_ROW} fill="transparent" />
            <line
              x1={start}
              x2={start + 13}
              y1={y}
              y2={y}
              stroke={ink(color)}
              strokeWidth={3}
              strokeDasharray={dash || undefined}
            />
            <text x={start + 18} y={y + 3.5} fill={TEXT}>
              {label}
            </text>
          </g>
        );
      })}
      {more && (
        <text x={rest.x + 18} y={rest.y + 3.5} fill={HINT}>
          {more}
        </text>
      )}
    </g>
  );
}
