/*
 * Draws a tornado chart as an SVG, with one row per input and a bar that runs between the least
 * and greatest value of the target statistic. Bars without two finite ends are dropped first, and
 * the rest of the layout relies on that. The texts of all compared graphs are measured before
 * anything is drawn, because their widths fix the name column and the value axis. Charts given the
 * same compared graphs and naming therefore line up, each drawing only its own bars.
 */
import { formatStateLabel } from '../../../common/document/stateIntervals';
import type { TornadoBar, TornadoGraph } from '../../../common/routes/sensitivityReportTypes';
import { type AccuracyDisplay, ownErrorForDisplay } from '../../engine/figures/figureAccuracy';
import { formatTwoSignificant } from '../../engine/figures/figureTexts';
import { numbersApart } from '../../kit/charts/axisNumber';
import { niceTicks } from '../../kit/charts/axisTicks';
import { CHART_FONT, labelWidthEstimate, rangeLabelMidpoint, truncateText } from '../../kit/charts/chartText';
import { figureWidthAt } from '../../kit/charts/textMeasure';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import { TORNADO_DOWN_COLOR, TORNADO_UP_COLOR } from '../../widgets/charts/chartColors';
import { tornadoNumber } from '../../widgets/charts/chartNumbers';
import { useInk } from '../../widgets/charts/useInk';
import { originLines } from './inputTip';
import { widestFirst } from './keepTopInputs';

/**
 * Sizes are in viewBox units. The SVG shrinks with its container and grows no wider than 920,
 * where one unit is one pixel.
 */
const WIDTH = 920;
const PLOT_END = 894;
/** The column of the names is as wide as they are, and no wider than this. */
const MOST_LABEL = 418;
const LABEL_GAP = 12;
const ROW = 34;
/**
 * With rows of 34 this gives 19.72; the cap of 20 takes over only for rows taller than about 34.5.
 */
const THICKNESS = Math.min(20, ROW * 0.58);
/**
 * Holds the tick numbers, 15 below the rows, and the caption, 5 above the bottom edge.
 */
const FOOT = 40;
/** In characters. */
const MOST_NAME = 62;

const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';

interface TornadoChartProps {
  graph: TornadoGraph;
  /** All that are read side by side, this one too: they have one value axis. */
  compared?: readonly TornadoGraph[];
  /** Stands under the axis. */
  label?: string;
  targetName?: string;
  nameOf?(nodeId: string): string;
  /** Given where inputs of several networks stand together. */
  netName?(networkId: string): string;
  colorUp?: string;
  colorDown?: string;
  accuracy?: AccuracyDisplay;
}

/**
 * A bar whose two ends are known to be finite numbers; drawnBars is the gate that ensures it.
 */
interface DrawnBar extends TornadoBar {
  valueMin: number;
  valueMax: number;
}

/** How far each input moves a statistic of the target, the widest bar on top. */
export function TornadoChart({
  graph,
  compared = [graph],
  label,
  targetName,
  nameOf,
  netName,
  colorUp = TORNADO_UP_COLOR,
  colorDown = TORNADO_DOWN_COLOR,
  accuracy = 'interval',
}: TornadoChartProps) {
  // Called before the early return below, since React needs the same hooks on every render.
  const ink = useInk();
  const bars = drawnBars(graph);
  if (!bars.length) return <MutedText>No sensitivity bars to show.</MutedText>;
  const baseline = baselineOf(graph);
  // The compared graphs must include this one. Its bars then lie within the shared axis, and the
  // measured rows are never empty once the check above has passed.
  const baselines = compared.map(baselineOf);
  const allBars = compared.flatMap(drawnBars);
  const ends = allBars.flatMap(({ valueMin, valueMax }) => [valueMin, valueMax]);
  // One formatter is made from all baselines and bar ends, and it also writes the ticks, so the
  // numbers of the chart are written by one rule.
  const number = numbersApart([...baselines, ...ends], tornadoNumber);
  // An error that is missing, null, zero or not finite leaves the value without a ± part.
  const endText = (value: number, error?: number | null) =>
    isFiniteNumber(error) && error > 0
      ? `${number(value)} ± ${formatTwoSignificant(ownErrorForDisplay(error, accuracy))}`
      : number(value);
  // Used twice: for the rows of all compared graphs, to measure them, and for this graph's bars,
  // to draw them. Both must go through it, or the space reserved would not fit the texts.
  const rowOf = (bar: DrawnBar): Row => ({
    bar,
    name: bar.sensitivityName || nameOf?.(bar.sensitivityNode ?? '') || bar.sensitivityNode || '',
    range: inputRange(bar),
    ends: [endText(bar.valueMin, bar.errorMin), endText(bar.valueMax, bar.errorMax)],
  });
  const allRows = allBars.map(rowOf);
  // Texts are drawn a little wider than they measure.
  const labelEnd = Math.min(MOST_LABEL, Math.ceil(Math.max(...allRows.map(labelWidth))) + 4);
  // The names end at labelEnd and the plot begins 12 further on. If the widest text measures
  // 300.2, labelEnd is 305 and the plot starts at 317; if it measures 450, the cap gives 418 and
  // 430.
  const plotStart = labelEnd + LABEL_GAP;
  const { x, ticks } = valueAxis(allRows, baselines, plotStart);
  // A title needs 24 more above the rows. Three bars under a title end at 48 + 102 = 150, and the
  // chart is 190 high.
  const top = targetName ? 48 : 24;
  const rowsEnd = top + ROW * bars.length;
  const height = rowsEnd + FOOT;
  const middle = (plotStart + PLOT_END) / 2;
  const { summaryStatistic, targetState } = graph;
  // Only a missing label falls back to the statistic; an empty one is kept and leaves the caption
  // out.
  const caption =
    label ?? (summaryStatistic && summaryStatistic + (targetState ? ` — P(${targetState})` : ''));
  // Drawing order matters, as later shapes cover earlier ones: grid lines first, then the bars
  // with their labels, then the dashed baseline over them.
  return (
    <svg
      viewBox={`0 0 ${WIDTH} ${height}`}
      role="img"
      aria-label={targetName ? `Tornado chart — ${targetName}` : 'Tornado chart'}
      style={{ display: 'block', width: '100%', maxWidth: WIDTH, fontVariantNumeric: 'tabular-nums' }}
      fontFamily={CHART_FONT}
      fill={TEXT}
    >
      {targetName && (
        <text x={middle} y={16} textAnchor="middle" fontSize={13.5} fontWeight={700}>
          {truncateText(targetName, 90)}
        </text>
      )}
      {ticks.map((tick) => (
        <g key={tick}>
          <line x1={x(tick)} x2={x(tick)} y1={top} y2={rowsEnd} stroke="var(--colorNeutralStroke3)" />
          <text x={x(tick)} y={rowsEnd + 15} textAnchor="middle" fontSize={10.5} fill={HINT}>
            {number(tick)}
          </text>
        </g>
      ))}
      {bars.map((bar, i) => (
        <Bar
          key={i}
          {...rowOf(bar)}
          labelEnd={labelEnd}
          center={top + ROW * i + ROW / 2}
          baseline={baseline}
          x={x}
          network={bar.sensitivityNetwork && netName?.(bar.sensitivityNetwork)}
          colors={[ink(colorDown), ink(colorUp)]}
        />
      ))}
      <line
        x1={x(baseline)}
        x2={x(baseline)}
        y1={top - 6}
        y2={rowsEnd}
        stroke={TEXT}
        strokeWidth={1.5}
        strokeDasharray="3 3"
      />
      <text x={x(baseline)} y={top - 9} textAnchor="middle" fontSize={10} fontWeight={600}>
        baseline {number(baseline)}
      </text>
      {caption && (
        <text x={middle} y={height - 5} textAnchor="middle" fontSize={11} fill={HINT}>
          {caption}
        </text>
      )}
    </svg>
  );
}

function drawnBars({ graphBars }: TornadoGraph): DrawnBar[] {
  // The filter keeps the order that widestFirst gives, so the first bar left is the top row.
  return widestFirst(graphBars).filter(
    (bar): bar is DrawnBar => isFiniteNumber(bar.valueMin) && isFiniteNumber(bar.valueMax),
  );
}

function baselineOf({ originalValue }: TornadoGraph): number {
  // A missing baseline becomes 0, and as baselines count towards the axis, the axis then stretches
  // to include 0.
  return isFiniteNumber(originalValue) ? originalValue : 0;
}

interface Row {
  bar: DrawnBar;
  name: string;
  /** Between which values of the input its bar runs. */
  range?: string;
  /** What stands at its ends. */
  ends: readonly [least: string, greatest: string];
}

function inputRange({ labelMin = '', labelMax = '', inputMin, inputMax }: DrawnBar): string | undefined {
  // Without labels nothing is shown, even if the means of the input are known.
  if (!labelMin && !labelMax) return undefined;
  const number = numbersApart([inputMin, inputMax].filter(isFiniteNumber), tornadoNumber);
  // The middle of a range would look like another kind of value beside one without an end.
  const isOpen = [labelMin, labelMax].some((label) => label.includes('Infinity'));
  // If either label has an infinite end, both are written as ranges; otherwise both become
  // midpoints.
  const short = (label: string) => (isOpen ? formatStateLabel(label, false) : rangeLabelMidpoint(label));
  // States and older results have no mean.
  const state = (label: string, mean?: number) =>
    isFiniteNumber(mean) ? number(mean) : truncateText(short(label), 24);
  // Each side decides for itself: a finite mean is written as a number, and without one the label
  // is shortened to 24 characters.
  return `${state(labelMin, inputMin)} → ${state(labelMax, inputMax)}`;
}

function labelWidth({ bar, name, range = '' }: Row): number {
  // The sizes 12 and 9 and the weight 600 repeat what Bar draws with, and 14 is the room for the
  // exact mark. Change them in both places, or names will be cut off or leave a gap.
  const nameWidth = figureWidthAt(truncateText(name, MOST_NAME), 12, 600) + (bar.exact ? 14 : 0);
  return Math.max(nameWidth, figureWidthAt(range, 9));
}

/** The axis has room for the labels at both ends of the bars. */
function valueAxis(rows: Row[], baselines: number[], plotStart: number) {
  const values = [...baselines, ...rows.flatMap(({ bar }) => [bar.valueMin, bar.valueMax])];
  const [lo, hi] = [Math.min(...values), Math.max(...values)];
  // The span must not be zero, as positions are divided by a range built from it. If all values
  // are 5 it is 1, a fifth of the value; if all are 0 it is 1 as well.
  const span = hi - lo || 0.2 * Math.abs(hi) || 1;
  const [left, right] = [0, 1].map(
    (end) => Math.max(...rows.map(({ ends }) => labelWidthEstimate(ends[end]))) + 6,
  );
  // Long labels cannot squeeze the bars' share below 60, so the division below stays valid.
  const usable = Math.max(60, PLOT_END - plotStart - left - right);
  // The label room is turned into value units and added to both ends. With a plot from 294 to 894,
  // 50 for each label and values from 0 to 10, usable is 500 and the axis runs from -1 to 11. The
  // value 0 then lands at 344 and 10 at 844, leaving 50 free on each side.
  const start = lo - (left / usable) * span;
  const end = hi + (right / usable) * span;
  // Where all values are 0 the axis runs from 0 to 1.
  const ticks = niceTicks(lo, hi === lo ? lo + span : hi, 4);
  // Ticks outside the values would stand in the label room, so they are dropped; the tiny
  // tolerance keeps an end tick that rounding has moved slightly.
  return {
    x: (value: number) => plotStart + ((value - start) / (end - start)) * (PLOT_END - plotStart),
    ticks: ticks.filter((tick) => tick >= lo - span * 1e-9 && tick <= lo + span * (1 + 1e-9)),
  };
}

interface BarProps extends Row {
  labelEnd: number;
  center: number;
  baseline: number;
  x(value: number): number;
  network?: string;
  /**
   * In the same order as the halves in Bar, which picks the colour by index.
   */
  colors: [down: string, up: string];
}

function Bar({ bar, name, range, ends, labelEnd, center, baseline, x, network, colors }: BarProps) {
  const { valueMin, valueMax, exact } = bar;
  const [start, end, middle] = [x(valueMin), x(valueMax), x(baseline)];
  // Splits the bar at the baseline into a lower and an upper part. From 400 to 600 with the
  // baseline at 500, the parts are 400 to 500 and 500 to 600. From 550 to 600, the lower part
  // shrinks to zero width and the upper one runs from 550 to 600, clear of the baseline.
  const halves = [
    [Math.min(start, middle), Math.min(end, middle)],
    [Math.max(start, middle), Math.max(end, middle)],
  ];
  const tip = [name, `id: ${bar.sensitivityNode}`, network && `network: ${network}`, ...originLines(bar)];
  // End labels stand 6 off the bar and at least 18 off the baseline, so a very short bar does not
  // push them onto the dashed line. With the baseline at 500, a bar starting at 400 has its label
  // end at 394, and one starting at 500 at 482.
  return (
    <g>
      <TipOnDemand content={<MultilineText text={tip.filter(Boolean).join('\n')} />}>
        <text
          x={labelEnd}
          y={center - 1}
          textAnchor="end"
          fontSize={12}
          fontWeight={600}
          style={{ cursor: 'help' }}
        >
          {truncateText(name, MOST_NAME)}
          {exact && (
            <tspan fontSize={10} fill="var(--colorStatusSuccessForeground1)">
              {' ▲'}
            </tspan>
          )}
        </text>
      </TipOnDemand>
      {range && (
        <text x={labelEnd} y={center + 12} textAnchor="end" fontSize={9} fill={HINT}>
          {range}
        </text>
      )}
      {halves.map(([from, to], i) => (
        <rect
          key={i}
          x={from}
          y={center - THICKNESS / 2}
          width={Math.max(0, to - from)}
          height={THICKNESS}
          rx={2}
          fill={colors[i]}
        />
      ))}
      <EndLabel text={ends[0]} at={Math.min(start - 6, middle - 18)} y={center} anchor="end" />
      <EndLabel text={ends[1]} at={Math.max(end + 6, middle + 18)} y={center} anchor="start" />
    </g>
  );
}

/** On a ground of its own: grid lines run behind it. */
function EndLabel({ text, at, y, anchor }: { text: string; at: number; y: number; anchor: 'start' | 'end' }) {
  // The ground reaches 4 past the anchor towards the bar. A right-aligned label at 394 with an
  // estimated width of 40 gets a ground from 358 to 398, which stops 2 short of a bar that starts
  // at 400.
  const width = labelWidthEstimate(text);
  return (
    <>
      <rect
        x={anchor === 'end' ? at - width + 4 : at - 4}
        y={y - 8}
        width={width}
        height={16}
        rx={2}
        fill="var(--colorNeutralBackground1)"
      />
      <text x={at} y={y + 4} textAnchor={anchor} fontSize={10.5}>
        {text}
      </text>
    </>
  );
}
