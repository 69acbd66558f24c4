/*
 * Draws answers on an SVG chart and turns pointer and key input into calls to its owner. The
 * pointer hook gives the scales, the sketch under way and the key of the dragged point, while
 * arrow and delete keys are handled here. The chart holds no answers of its own, just which point
 * is hovered or selected, so a change shows once new points arrive as props. The transparent
 * rectangle comes before the marks, so that a press on a mark reaches the mark and one beside it
 * reaches the plot.
 */
import { makeStyles } from '@fluentui/react-components';
import { type KeyboardEvent, useRef, useState } from 'react';
import { plotScales } from '../../kit/charts/PlotFrame';
import { clamp, probabilityScale, type Scale } from '../../kit/charts/scales';
import { formatThreeSignificant, frequencyWords } from '../record/answerTexts';
import { AnswerAxes, AnswerLines } from './AnswerChartLines';
import type { ChartPoint, FittedPoint } from './answersAcrossFactor';
import { ChartPointMark } from './ChartPointMark';
import { linearAxis, logAxis, valueAxis } from './chartAxes';
import { type AnswerPointerActions, useAnswerPointer } from './useAnswerPointer';

/** In drawing units. */
const BOX = { width: 560, height: 300, left: 80, right: 544, top: 14, bottom: 254 };

/**
 * Without touchAction 'none' the browser would take a touch drag for scrolling and cancel it;
 * userSelect keeps a drag from marking the labels as text.
 */
const useStyles = makeStyles({
  chart: {
    display: 'block',
    width: '100%',
    maxWidth: `${BOX.width}px`,
    userSelect: 'none',
    touchAction: 'none',
    fontSize: '10px',
    fill: 'var(--colorNeutralForeground3)',
  },
  sketch: { fill: 'none', stroke: 'var(--colorNeutralStrokeAccessible)', strokeWidth: 2, opacity: 0.6 },
  reading: { fontSize: '11px', fontWeight: 600, fill: 'var(--colorNeutralForeground1)' },
});

type ValueScale =
  | { kind: 'probability' }
  /** The bounds give the scale while there is nothing to show. */
  | { kind: 'value'; log: boolean; label: string; bounds?: readonly [number, number]; isCount?: boolean };

interface AnswerChartProps extends AnswerPointerActions {
  xAxis: { range: readonly [number, number]; log: boolean; label: string };
  yAxis: ValueScale;
  points: ChartPoint[];
  /** What the fit has. */
  curve?: FittedPoint[];
  /** Stands in place of the curve. */
  curveNote?: string;
  /** The curve at the usual case, to compare with. */
  ghost?: FittedPoint[];
  /** What the answers have around their value. */
  whiskers: 'range' | 'quantiles' | 'none';
  /** Joins the answers with a line. */
  connect?: boolean;
  /**
   * Left out, neither the delete keys nor a double-click remove a point.
   */
  onRemove?(x: number): void;
  ariaLabel: string;
}

/** Answers as points along a factor, to be placed, moved and removed, with the fitted line through them. */
export function AnswerChart(props: AnswerChartProps) {
  const { xAxis, yAxis, points, curve = [], ghost = [], curveNote, whiskers, connect } = props;
  const { onChange, onAdd, onRemove, onSketch, ariaLabel } = props;
  const styles = useStyles();
  const svg = useRef<SVGSVGElement>(null);
  // Keys are kept rather than points, since the points are replaced while one is moved and the
  // reading has to show the current values.
  const [hovered, setHovered] = useState<string>();
  const [selected, setSelected] = useState<string>();
  const across = xAxis.log ? logAxis(...xAxis.range) : linearAxis(...xAxis.range);
  const { scales, sketch, draggedKey, pressPoint, pressPlot, handlers } = useAnswerPointer({
    ...{ svg, points, onChange, onAdd, onSketch },
    isLog: xAxis.log,
    // An axis that the hook hands in goes before the one worked out from the values. The latter
    // depends on the points themselves, so it could shift under the pointer as a point moves.
    scalesFor: (dragged) => plotScales(BOX, across, dragged ?? verticalAxis(yAxis, points, curve)),
  });
  const { left, right, top, bottom, up } = scales;

  const words = (value: number) =>
    yAxis.kind === 'probability' ? frequencyWords(value) : formatThreeSignificant(value);
  // Shared by the delete keys and the double-click, so that a fixed point stays in both cases.
  const remove = ({ fixed, x }: ChartPoint) => !fixed && onRemove?.(x);
  const pressKey = (event: KeyboardEvent, point: ChartPoint) => {
    const step = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    const removes = event.key === 'Delete' || event.key === 'Backspace';
    // Other keys leave before preventDefault, so Tab still moves the focus on.
    if (!step && !removes) return;
    event.preventDefault();
    if (!step) return remove(point);
    // The step is a part of the axis and not of the value, so a press moves the point equally far
    // on a log axis. From place 0.5, ArrowUp goes to 0.52, or to 0.6 with Shift, and the ends of
    // the axis stop it.
    const place = clamp(up.to(point.y) + step * (event.shiftKey ? 0.1 : 0.02), 0, 1);
    // Four digits drop the noise of the way through the scale: 0.123456 becomes 0.1235. The last
    // argument marks the change as final, so a key press has no draft stage.
    onChange(point.x, { y: Number(up.from(place).toPrecision(4)) }, true);
  };
  const pointOf = (key: string | undefined) => points.find((point) => point.key === key);
  // Hovering goes before selection. A key whose point has been removed finds nothing, and the
  // reading disappears without the state being cleared.
  const read = pointOf(hovered) ?? pointOf(selected);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be a drawing
    <svg
      ref={svg}
      viewBox={`0 0 ${BOX.width} ${BOX.height}`}
      role="group"
      aria-label={ariaLabel}
      className={styles.chart}
      {...handlers}
    >
      <AnswerAxes
        scales={scales}
        xTitle={xAxis.label}
        yTitle={yAxis.kind === 'value' ? yAxis.label : undefined}
      />
      <rect
        x={left}
        y={top}
        width={right - left}
        height={bottom - top}
        fill="transparent"
        cursor="crosshair"
        onPointerDown={(event) => pressPlot(event) && setSelected(undefined)}
      />
      <AnswerLines {...{ scales, points, curve, curveNote, ghost, connect }} />
      {points.map((point) => (
        <ChartPointMark
          key={point.key}
          point={point}
          whiskers={whiskers}
          x={scales.x(point.x)}
          placeY={scales.y}
          words={words}
          range={up.range}
          isActive={[hovered, selected, draggedKey].includes(point.key)}
          onPress={(event, handle) => pressPoint(event, point, handle) && setSelected(point.key)}
          onHover={(isOver) => setHovered(isOver ? point.key : undefined)}
          onSelect={() => setSelected(point.key)}
          onKeyDown={(event) => pressKey(event, point)}
          onDoubleClick={() => remove(point)}
        />
      ))}
      {sketch && sketch.length > 1 && (
        <polyline points={sketch.map(({ x, y }) => `${x},${y}`).join(' ')} className={styles.sketch} />
      )}
      {read && (
        <text x={left + 6} y={top + 14} className={styles.reading} pointerEvents="none">
          {read.label}: {words(read.y)}
          {read.lo !== undefined && read.hi !== undefined && ` (${words(read.lo)} to ${words(read.hi)})`}
        </text>
      )}
    </svg>
  );
}

/**
 * Probabilities keep their own scale whatever the answers are. For values, the ends of whiskers
 * and of the fitted band count too, so that they fit on the chart; the ghost is left out, so it
 * can't squeeze the answers together.
 */
function verticalAxis(scale: ValueScale, points: ChartPoint[], curve: FittedPoint[]): Scale {
  if (scale.kind === 'probability') return probabilityScale();
  const values = [
    ...points.flatMap(({ y, lo, hi, top }) => [y, lo, hi, top]),
    ...curve.flatMap(({ y, lo, hi }) => [y, lo, hi]),
  ];
  return valueAxis(values, scale.log, scale.bounds, scale.isCount);
}
