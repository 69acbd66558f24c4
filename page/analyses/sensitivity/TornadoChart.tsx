import type { TornadoBar, TornadoGraph } from '../../../common/routes/sensitivityReportTypes';
import { type AccuracyDisplay, ownErrorForDisplay } from '../../engine/figures/figureAccuracy';
import { formatTwoSignificant } from '../../engine/figures/figureTexts';
import { numbersApart } from '../../kit/charts/axisNumber';
import { niceTicks } from '../../kit/charts/axisTicks';
import { CHART_FONT, labelWidthEstimate, rangeLabelMidpoint, truncateText } from '../../kit/charts/chartText';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import { TORNADO_DOWN_COLOR, TORNADO_UP_COLOR } from '../../widgets/charts/chartColors';
import { tornadoNumber } from '../../widgets/charts/chartNumbers';
import { useInk } from '../../widgets/charts/useInk';
import { originLines } from './inputTip';
import { widestFirst } from './keepTopInputs';

const WIDTH = 920;
const PLOT = { left: 430, right: 894 };
const LABEL_END = 418;
const ROW = 34;
const THICKNESS = Math.min(20, ROW * 0.58);
const FOOT = 40;

const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';

interface TornadoChartProps {
  graph: TornadoGraph;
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

interface DrawnBar extends TornadoBar {
  valueMin: number;
  valueMax: number;
}

/** How far each input moves a statistic of the target, the widest bar on top. */
export function TornadoChart({
  graph,
  label,
  targetName,
  nameOf,
  netName,
  colorUp = TORNADO_UP_COLOR,
  colorDown = TORNADO_DOWN_COLOR,
  accuracy = 'interval',
}: TornadoChartProps) {
  const ink = useInk();
  const bars = widestFirst(graph.graphBars).filter(
    (bar): bar is DrawnBar => isFiniteNumber(bar.valueMin) && isFiniteNumber(bar.valueMax),
  );
  if (!bars.length) return <MutedText>No sensitivity bars to show.</MutedText>;
  const baseline = isFiniteNumber(graph.originalValue) ? graph.originalValue : 0;
  const ends = bars.flatMap(({ valueMin, valueMax }) => [valueMin, valueMax]);
  const number = numbersApart([baseline, ...ends], tornadoNumber);
  const endText = (value: number, error?: number | null) =>
    isFiniteNumber(error) && error > 0
      ? `${number(value)} ± ${formatTwoSignificant(ownErrorForDisplay(error, accuracy))}`
      : number(value);
  const rows = bars.map((bar) => ({
    bar,
    ends: [endText(bar.valueMin, bar.errorMin), endText(bar.valueMax, bar.errorMax)] as const,
  }));
  const { x, ticks } = valueAxis(rows, baseline);
  const top = targetName ? 48 : 24;
  const rowsEnd = top + ROW * bars.length;
  const height = rowsEnd + FOOT;
  const middle = (PLOT.left + PLOT.right) / 2;
  const { summaryStatistic, targetState } = graph;
  const caption =
    label ?? (summaryStatistic && summaryStatistic + (targetState ? ` — P(${targetState})` : ''));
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
      {rows.map(({ bar, ends }, i) => (
        <Bar
          key={i}
          bar={bar}
          ends={ends}
          center={top + ROW * i + ROW / 2}
          baseline={baseline}
          x={x}
          name={bar.sensitivityName || nameOf?.(bar.sensitivityNode ?? '') || bar.sensitivityNode || ''}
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

interface Row {
  bar: DrawnBar;
  /** What stands at its ends. */
  ends: readonly [least: string, greatest: string];
}

/** The axis has room for the labels at both ends of the bars. */
function valueAxis(rows: Row[], baseline: number) {
  const values = [baseline, ...rows.flatMap(({ bar }) => [bar.valueMin, bar.valueMax])];
  const [lo, hi] = [Math.min(...values), Math.max(...values)];
  const span = hi - lo || 0.2 * Math.abs(hi) || 1;
  const [left, right] = [0, 1].map(
    (end) => Math.max(...rows.map(({ ends }) => labelWidthEstimate(ends[end]))) + 6,
  );
  const usable = Math.max(60, PLOT.right - PLOT.left - left - right);
  const start = lo - (left / usable) * span;
  const end = hi + (right / usable) * span;
  // Where all values are 0 the axis runs from 0 to 1.
  const ticks = niceTicks(lo, hi === lo ? lo + span : hi, 4);
  return {
    x: (value: number) => PLOT.left + ((value - start) / (end - start)) * (PLOT.right - PLOT.left),
    ticks: ticks.filter((tick) => tick >= lo - span * 1e-9 && tick <= lo + span * (1 + 1e-9)),
  };
}

interface BarProps extends Row {
  center: number;
  baseline: number;
  x(value: number): number;
  name: string;
  network?: string;
  colors: [down: string, up: string];
}

function Bar({ bar, ends, center, baseline, x, name, network, colors }: BarProps) {
  const { valueMin, valueMax, labelMin, labelMax, inputMin, inputMax, exact } = bar;
  const [start, end, middle] = [x(valueMin), x(valueMax), x(baseline)];
  const halves = [
    [Math.min(start, middle), Math.min(end, middle)],
    [Math.max(start, middle), Math.max(end, middle)],
  ];
  const tip = [name, `id: ${bar.sensitivityNode}`, network && `network: ${network}`, ...originLines(bar)];
  const inputNumber = numbersApart([inputMin, inputMax].filter(isFiniteNumber), tornadoNumber);
  // Older results only have the range.
  const state = (label = '', mean?: number) =>
    isFiniteNumber(mean) ? inputNumber(mean) : truncateText(rangeLabelMidpoint(label), 24);
  return (
    <g>
      <TipOnDemand content={<MultilineText text={tip.filter(Boolean).join('\n')} />}>
        <text
          x={LABEL_END}
          y={center - 1}
          textAnchor="end"
          fontSize={12}
          fontWeight={600}
          style={{ cursor: 'help' }}
        >
          {truncateText(name, 62)}
          {exact && (
            <tspan fontSize={10} fill="var(--colorStatusSuccessForeground1)">
              {' ▲'}
            </tspan>
          )}
        </text>
      </TipOnDemand>
      {(labelMin || labelMax) && (
        <text x={LABEL_END} y={center + 12} textAnchor="end" fontSize={9} fill={HINT}>
          {state(labelMin, inputMin)} → {state(labelMax, inputMax)}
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
