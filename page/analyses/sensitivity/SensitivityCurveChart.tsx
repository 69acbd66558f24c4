/*
 * Turns what one input does to a target's percentiles into a small SVG chart of shaded bands and a
 * centre line, and sets several of these charts in a grid. `curveShape` does the numeric work and
 * decides whether a curve is worth drawing; the chart then maps its result to coordinates. The
 * grid calls it first, to drop curves without a shape and to find a common range, and the chart
 * calls it again for itself. Both calls must get the same percentiles, or the shared range would
 * not fit what is drawn.
 */
import { makeStyles } from '@fluentui/react-components';
import type { SensitivityCurve } from '../../../common/routes/sensitivityReportTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import { evenTicks } from '../../kit/charts/axisTicks';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { CHART_FONT, truncateText } from '../../kit/charts/chartText';
import { linearScale } from '../../kit/charts/scales';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { CURVE_COLOR } from '../../widgets/charts/chartColors';
import { percentileKey } from '../../widgets/charts/chartNumbers';
import { useInk } from '../../widgets/charts/useInk';
import { inputKey } from './keepTopInputs';
import { type Point, smoothCurvePath } from './smoothCurvePath';

/**
 * In view box units, not pixels: the picture is scaled to the width of its container. The margins
 * around the plot hold text at fixed places (title at y 15, tick labels ending at x 41, input
 * labels at y 171, input name at y 200), so these have to move with the plot.
 */
const SIZE = { width: 300, height: 204 };
const PLOT = { left: 46, right: 288, top: 26, bottom: 158 };
const USUAL_PERCENTILES = [5, 25, 50, 75, 95];
/**
 * An absolute tolerance, so that rounding noise does not count as movement of the target.
 */
const SAME = 1e-9;

const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';

/**
 * Gaps stay in the list, because the index of a value is also the index of its point.
 */
type Values = (number | null | undefined)[];

/** What is drawn of a curve: one value for each point in every list. */
interface CurveShape {
  points: { x: number | string; label: string }[];
  numeric: boolean;
  /** Pairs of percentiles, the widest first. */
  bands: { lower: Values; upper: Values }[];
  center: Values;
  range: [low: number, high: number];
}

/** Nothing when the chart would say nothing. */
export function curveShape(curve: SensitivityCurve, percentiles: readonly number[]): CurveShape | undefined {
  const numeric = curve.numericX ?? curve.points.every(({ x }) => typeof x === 'number');
  // Numbers are put in ascending order on a copy, which leaves the report untouched; categories
  // keep the order they came in.
  const points = numeric ? curve.points.toSorted((a, b) => Number(a.x) - Number(b.x)) : curve.points;
  if (points.length < 2) return undefined;
  const valuesAt = (percent: number): Values =>
    points.map((point) => point.percentiles?.[percentileKey(percent)]);
  // A percentile without a finite value at any point is dropped before the pairing, otherwise it
  // would take the place of a real partner.
  const used = percentiles
    .filter((percent) => valuesAt(percent).some(isFiniteNumber))
    .toSorted((a, b) => a - b);
  // Pairs from the outside in: 5, 25, 50, 75, 95 gives 5 with 95 and 25 with 75, and 50 stays
  // unpaired. Later bands are painted over earlier ones, so the widest must come first.
  const bands = used.slice(0, Math.floor(used.length / 2)).map((percent, i) => ({
    lower: valuesAt(percent),
    upper: valuesAt(used[used.length - 1 - i]),
  }));
  const means = points.map(({ mean }) => mean);
  // The median where it is among the percentiles, else the mean.
  const center = used.includes(50) ? valuesAt(50) : means;
  const all = [...used.flatMap(valuesAt), ...means].filter(isFiniteNumber);
  // A flat centre alone is not enough to drop a curve: the spread may still change around it.
  // Checking the first band suffices, as it is the widest.
  if (!all.length || (isFlat(center) && !hasWidth(bands[0]))) return undefined;
  const [low, high] = [Math.min(...all), Math.max(...all)];
  // Equal ends are pushed apart so that the scale has a span: 5 and 5 become 4 and 6, and with the
  // margin of 8 % the range is 3.84 to 6.16.
  const [from, to] = low === high ? [low - 1, high + 1] : [low, high];
  const room = 0.08 * (to - from);
  return {
    points: points.map(({ x, label }) => ({ x, label: label ?? String(x) })),
    numeric,
    bands,
    center,
    range: [from - room, to + room],
  };
}

/**
 * Fewer than two finite values are not called flat, since there is nothing to compare.
 */
function isFlat(values: Values) {
  const finite = values.filter(isFiniteNumber);
  return finite.length >= 2 && finite.every((value) => Math.abs(value - finite[0]) <= SAME);
}

function hasWidth(band: CurveShape['bands'][number] | undefined) {
  return !!band?.upper.some((upper, i) => {
    const lower = band.lower[i];
    return isFiniteNumber(upper) && isFiniteNumber(lower) && upper - lower >= SAME;
  });
}

interface SensitivityCurveChartProps {
  c: SensitivityCurve;
  percentiles: readonly number[];
  nameOf?(nodeId: string): string;
  color?: string;
  /** That of all charts beside it. */
  range?: CurveShape['range'];
}

/** How the distribution of the target shifts while one input goes through its values. */
export function SensitivityCurveChart({
  c,
  percentiles,
  nameOf,
  color = CURVE_COLOR,
  range,
}: SensitivityCurveChartProps) {
  // Called before the early return, because React needs the same hooks on every render.
  const drawn = useInk()(color);
  const shape = curveShape(c, percentiles);
  if (!shape) return null;
  const { points, bands, center } = shape;
  // With `||` an empty name also falls through, to the looked-up name and then to the id.
  const input = c.sensitivityName || nameOf?.(c.sensitivityNode ?? '') || c.sensitivityNode || '';
  const target = c.targetName ?? '';
  // Points are spaced by index, not by value: inputs 1, 2 and 10 stand at 46, 167 and 288. The
  // division relies on `curveShape` refusing fewer than two points.
  const xAt = (i: number) => PLOT.left + (i / (points.length - 1)) * (PLOT.right - PLOT.left);
  const [low, high] = range ?? shape.range;
  const up = linearScale([low, high], evenTicks(low, high, 2));
  // Subtracted from the bottom because y grows downwards in SVG.
  const yAt = (value: number) => PLOT.bottom - up.to(value) * (PLOT.bottom - PLOT.top);
  // A missing value is skipped but its neighbours keep their own x, so the line bridges the gap.
  const line = (values: Values): Point[] =>
    values.flatMap((value, i) => (isFiniteNumber(value) ? [[xAt(i), yAt(value)] as const] : []));
  const centerLine = line(center);
  const middle = (PLOT.left + PLOT.right) / 2;
  return (
    <svg
      viewBox={`0 0 ${SIZE.width} ${SIZE.height}`}
      role="img"
      aria-label={`${target} vs ${input}`}
      style={{ display: 'block', width: '100%', fontVariantNumeric: 'tabular-nums' }}
      fontFamily={CHART_FONT}
      fill={TEXT}
    >
      {target && (
        <text x={middle} y={15} textAnchor="middle" fontSize={10}>
          {truncateText(target, 46)}
        </text>
      )}
      {up.ticks.map(({ value, label }) => (
        <g key={value}>
          <line
            x1={PLOT.left}
            x2={PLOT.right}
            y1={yAt(value)}
            y2={yAt(value)}
            stroke="var(--colorNeutralStroke3)"
          />
          <text x={41} y={yAt(value) + 3} textAnchor="end" fontSize={9} fill={HINT}>
            {label}
          </text>
        </g>
      ))}
      {bands.map(({ lower, upper }, i) => {
        // The lower edge is reversed so that the outline runs right along the top and back left
        // along the bottom.
        const [above, below] = [line(upper), line(lower).reverse()];
        if (above.length < 2 || below.length < 2) return null;
        // Three bands get 0.1, 0.2 and 0.3, the innermost the strongest. A single band has its own
        // value, as the formula would divide by zero.
        const opacity = bands.length === 1 ? 0.24 : 0.1 + (0.2 * i) / (bands.length - 1);
        const outline = `${smoothCurvePath(above)} L ${below[0].join(' ')}${smoothCurvePath(below, true)} Z`;
        return <path key={i} d={outline} fill={drawn} fillOpacity={opacity} />;
      })}
      {centerLine.length >= 2 && (
        <path
          d={smoothCurvePath(centerLine)}
          fill="none"
          stroke={drawn}
          strokeWidth={2}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      )}
      <path
        d={`M ${PLOT.left} ${PLOT.top} V ${PLOT.bottom} H ${PLOT.right}`}
        fill="none"
        stroke="var(--colorNeutralStroke1)"
      />
      {xLabels(shape).map(({ i, text }) => (
        <text key={i} x={xAt(i)} y={171} textAnchor={anchorOf(i, points.length)} fontSize={9} fill={HINT}>
          {text}
        </text>
      ))}
      <text x={middle} y={200} textAnchor="middle" fontSize={10}>
        {truncateText(input, 46)}
        {c.exact && (
          <tspan fontSize={9} fill="var(--colorStatusSuccessForeground1)">
            {' ▲'}
          </tspan>
        )}
      </text>
    </svg>
  );
}

/**
 * The outer labels are anchored inwards, so they do not stick out beyond the ends of the axis.
 */
function anchorOf(i: number, count: number) {
  if (i === 0) return 'start';
  return i === count - 1 ? 'end' : 'middle';
}

/** All of a few labels; of more the first, the middle one and the last. */
function xLabels({ points, numeric }: CurveShape): { i: number; text: string }[] {
  // The index of the point travels with its text, so a label keeps its place when others are left
  // out.
  const all = points.flatMap(({ x, label }, i) => {
    if (!numeric) return { i, text: label };
    return isFiniteNumber(x) && Math.abs(x) < 1e7 ? { i, text: axisNumber(x) } : [];
  });
  // Nine labels leave those at 0, 4 and 8; six leave 0, 2 and 5.
  const shown = all.length <= 5 ? all : [all[0], all[Math.floor((all.length - 1) / 2)], all[all.length - 1]];
  // Fewer labels have more room each: 18 characters for up to three, 10 for four or five.
  const most = shown.length <= 3 ? 18 : 10;
  return numeric ? shown : shown.map(({ i, text }) => ({ i, text: truncateText(text, most) }));
}

const useStyles = makeStyles({
  grid: { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(250px, 1fr))', gap: '12px' },
});

interface SensitivityCurveGridProps extends Omit<SensitivityCurveChartProps, 'c' | 'range'> {
  curves: readonly SensitivityCurve[];
  /** Begins the file names of the charts as pictures. */
  baseName: string;
}

/** One small chart for each input, all on one scale: they show the same target. */
export function SensitivityCurveGrid({ curves, percentiles, baseName, ...look }: SensitivityCurveGridProps) {
  const styles = useStyles();
  if (!curves.length)
    return (
      <MutedText>
        No sensitivity curves — the target may be discrete, or its inputs were not covered.
      </MutedText>
    );
  // Without requested percentiles, those of the first curve stand for the whole grid.
  const used = percentiles.length ? percentiles : (curves[0].percentiles ?? USUAL_PERCENTILES);
  const drawn = curves.flatMap((curve) => {
    const shape = curveShape(curve, used);
    return shape ? [{ curve, range: shape.range }] : [];
  });
  // Spans the ranges of the drawn curves: 0 to 10 and 5 to 40 give 0 to 40, so heights can be
  // compared between charts.
  const range: CurveShape['range'] = [
    Math.min(...drawn.map((each) => each.range[0])),
    Math.max(...drawn.map((each) => each.range[1])),
  ];
  return (
    <div className={styles.grid}>
      {drawn.map(({ curve }) => (
        <ChartImageMenu key={inputKey(curve)} baseName={`${baseName}-${curve.sensitivityNode}`}>
          <SensitivityCurveChart c={curve} percentiles={used} range={range} {...look} />
        </ChartImageMenu>
      ))}
    </div>
  );
}
