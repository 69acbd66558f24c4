import { makeStyles } from '@fluentui/react-components';
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react';
import { useInk } from '../../widgets/charts/useInk';
import { formatThreeSignificant, frequencyWords } from '../record/answerTexts';
import { ANSWER_COLOUR, FITTED_BAND, FITTED_COLOUR, OUT_OF_LINE_COLOUR } from './answerColours';
import { type ChartPoint, type FittedPoint, type PointPatch, roundToThree } from './answersAcrossFactor';
import { ChartPointMark, type PointHandle, pointerValue } from './ChartPointMark';
import {
  ANSWER_FRAME,
  type ChartAxis,
  type ChartPlace,
  clamp,
  linearAxis,
  logAxis,
  probabilityAxis,
  resamplePolyline,
  valueAxis,
} from './chartAxes';

const { width, height, left, top, plotWidth, plotHeight } = ANSWER_FRAME;
const right = left + plotWidth;
const bottom = top + plotHeight;
/** A line that is drawn wider than this becomes points; a shorter one is a click. */
const SKETCH_WIDTH = 30;
const SKETCH_POINTS = 4;

const useStyles = makeStyles({
  chart: {
    display: 'block',
    width: '100%',
    maxWidth: `${width}px`,
    userSelect: 'none',
    touchAction: 'none',
    fontSize: '10px',
    fill: 'var(--colorNeutralForeground3)',
  },
  grid: { stroke: 'var(--colorNeutralStroke3)' },
  title: { fontSize: '12px', fontWeight: 600, fill: 'var(--colorNeutralForeground1)' },
  ghost: { fill: 'none', stroke: 'var(--colorNeutralStrokeAccessible)', strokeDasharray: '5 4' },
  sketch: { fill: 'none', stroke: 'var(--colorNeutralStrokeAccessible)', strokeWidth: 2, opacity: 0.6 },
  reading: { fontSize: '11px', fontWeight: 600, fill: 'var(--colorNeutralForeground1)' },
  line: { pointerEvents: 'none' },
});

export type ValueScale =
  | { kind: 'probability' }
  /** The bounds give the scale while there is nothing to show. */
  | { kind: 'value'; log: boolean; label: string; bounds?: readonly [number, number] };

interface AnswerChartProps {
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
  /** The point at `x` is moving, or was let go. */
  onChange(x: number, patch: PointPatch, final: boolean): void;
  onAdd?(x: number, y: number): void;
  onRemove?(x: number): void;
  onSketch?(points: ChartPlace[]): void;
  ariaLabel: string;
}

interface Drag {
  key: string;
  handle: PointHandle;
  /** A baseline stays where it is along the factor. */
  fixed: boolean;
  /** The scale doesn't change under the pointer. */
  axis: ChartAxis;
  moved: boolean;
}

/** Answers as points along a factor, to be placed, moved and removed, with the fitted line through them. */
export function AnswerChart(props: AnswerChartProps) {
  const { xAxis, yAxis, points, curve = [], ghost = [], curveNote, whiskers, connect } = props;
  const { onChange, onAdd, onRemove, onSketch, ariaLabel } = props;
  const styles = useStyles();
  const ink = useInk();
  const svg = useRef<SVGSVGElement>(null);
  const [drag, setDrag] = useState<Drag>();
  const [sketch, setSketch] = useState<ChartPlace[]>();
  const [hovered, setHovered] = useState<string>();
  const [selected, setSelected] = useState<string>();

  const across = xAxis.log ? logAxis(...xAxis.range) : linearAxis(...xAxis.range);
  const up = drag?.axis ?? verticalAxis(yAxis, points, curve);
  const placeX = (x: number) => left + across.to(x) * plotWidth;
  const placeY = (y: number) => top + (1 - up.to(y)) * plotHeight;
  const path = (line: ChartPlace[]) => line.map(({ x, y }) => `${placeX(x)},${placeY(y)}`).join(' ');
  const words = (value: number) =>
    yAxis.kind === 'probability' ? frequencyWords(value) : formatThreeSignificant(value);

  /** Where the pointer is in the plot, in drawing units. */
  const pointerPlace = ({ clientX, clientY }: PointerEvent): ChartPlace => {
    const box = svg.current!.getBoundingClientRect();
    const scale = width / box.width;
    return {
      x: clamp((clientX - box.left) * scale, left, right),
      y: clamp((clientY - box.top) * scale, top, bottom),
    };
  };
  const valueAt = ({ x, y }: ChartPlace): ChartPlace => ({
    x: across.from((x - left) / plotWidth),
    y: Number(up.from((bottom - y) / plotHeight).toPrecision(4)),
  });

  const report = (event: PointerEvent, { key, handle, fixed }: Drag, final: boolean) => {
    const point = points.find((each) => each.key === key);
    if (!point) return;
    const value = valueAt(pointerPlace(event));
    const patch = pointerValue(handle, point, value.y);
    const moves = handle === 'y' && !fixed;
    onChange(point.x, moves ? { ...patch, x: roundToThree(value.x) } : patch, final);
  };
  const move = (event: PointerEvent) => {
    if (drag) {
      report(event, drag, false);
      if (!drag.moved) setDrag({ ...drag, moved: true });
    } else if (sketch) setSketch([...sketch, pointerPlace(event)]);
  };
  const letGo = (event: PointerEvent) => {
    // A press alone only selects the point.
    if (drag?.moved) report(event, drag, true);
    if (sketch) finishSketch([...sketch, pointerPlace(event)]);
    setDrag(undefined);
    setSketch(undefined);
  };
  const finishSketch = (line: ChartPlace[]) => {
    const end = line.at(-1)!;
    if (onSketch && Math.abs(end.x - line[0].x) > SKETCH_WIDTH)
      return onSketch(resamplePolyline(line.map(valueAt), SKETCH_POINTS, xAxis.log));
    const { x, y } = valueAt(end);
    onAdd?.(roundToThree(x), y);
  };
  const remove = ({ fixed, x }: ChartPoint) => !fixed && onRemove?.(x);
  const pressKey = (event: KeyboardEvent, point: ChartPoint) => {
    const step = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    const removes = event.key === 'Delete' || event.key === 'Backspace';
    if (!step && !removes) return;
    event.preventDefault();
    if (!step) return remove(point);
    const place = clamp(up.to(point.y) + step * (event.shiftKey ? 0.1 : 0.02), 0, 1);
    onChange(point.x, { y: Number(up.from(place).toPrecision(4)) }, true);
  };

  const pointOf = (key: string | undefined) => points.find((point) => point.key === key);
  const read = pointOf(hovered) ?? pointOf(selected);
  const hasBand = curve.length > 1 && curve.every(({ lo, hi }) => lo !== undefined && hi !== undefined);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be a drawing
    <svg
      ref={svg}
      viewBox={`0 0 ${width} ${height}`}
      role="group"
      aria-label={ariaLabel}
      className={styles.chart}
      onPointerMove={move}
      onPointerUp={letGo}
      onPointerCancel={letGo}
    >
      {up.ticks
        .filter(({ v }) => v >= up.domain[0] && v <= up.domain[1])
        .map(({ v, label }) => (
          <g key={v}>
            <line x1={left} x2={right} y1={placeY(v)} y2={placeY(v)} className={styles.grid} />
            <text x={left - 6} y={placeY(v) + 3} textAnchor="end">
              {label}
            </text>
          </g>
        ))}
      {across.ticks.map(({ v, label }) => (
        <text key={v} x={placeX(v)} y={bottom + 14} textAnchor="middle">
          {label}
        </text>
      ))}
      <text x={left + plotWidth / 2} y={height - 8} textAnchor="middle" className={styles.title}>
        {xAxis.label}
      </text>
      {yAxis.kind === 'value' && (
        <text
          textAnchor="middle"
          transform={`translate(14 ${top + plotHeight / 2}) rotate(-90)`}
          className={styles.title}
        >
          {yAxis.label}
        </text>
      )}
      <rect
        x={left}
        y={top}
        width={plotWidth}
        height={plotHeight}
        fill="transparent"
        cursor="crosshair"
        onPointerDown={(event) => {
          if (event.button !== 0 || !(onAdd || onSketch)) return;
          event.currentTarget.setPointerCapture(event.pointerId);
          setSelected(undefined);
          setSketch([pointerPlace(event)]);
        }}
      />
      <g className={styles.line}>
        {ghost.length > 1 && <polyline points={path(ghost)} className={styles.ghost} />}
        {hasBand && (
          <polygon
            points={`${path(curve.map(({ x, hi }) => ({ x, y: hi! })))} ${path(curve.map(({ x, lo }) => ({ x, y: lo! })).reverse())}`}
            fill={FITTED_BAND}
          />
        )}
        {curve.length > 1 && (
          <polyline points={path(curve)} fill="none" stroke={ink(FITTED_COLOUR)} strokeWidth={2} />
        )}
        {connect && points.length > 1 && (
          <polyline
            points={path(points.toSorted((one, other) => one.x - other.x))}
            fill="none"
            stroke={ink(ANSWER_COLOUR)}
          />
        )}
        {curveNote && (
          <text x={right - 6} y={top + 14} textAnchor="end">
            {curveNote}
          </text>
        )}
        {points
          .filter(({ flagged }) => flagged)
          .map(({ key, x, y }) => {
            const fitted = curve.find((each) => each.x === x);
            return (
              fitted && (
                <line
                  key={key}
                  x1={placeX(x)}
                  x2={placeX(x)}
                  y1={placeY(y)}
                  y2={placeY(fitted.y)}
                  stroke={ink(OUT_OF_LINE_COLOUR)}
                  strokeWidth={1.5}
                />
              )
            );
          })}
      </g>
      {points.map((point) => (
        <ChartPointMark
          key={point.key}
          point={point}
          whiskers={whiskers}
          x={placeX(point.x)}
          placeY={placeY}
          words={words}
          range={up.domain}
          isActive={point.key === hovered || point.key === selected || point.key === drag?.key}
          onPress={(event, handle) => {
            if (event.button !== 0) return;
            event.currentTarget.setPointerCapture(event.pointerId);
            setSelected(point.key);
            setDrag({ key: point.key, handle, fixed: !!point.fixed, axis: up, moved: false });
          }}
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

function verticalAxis(scale: ValueScale, points: ChartPoint[], curve: FittedPoint[]): ChartAxis {
  if (scale.kind === 'probability') return probabilityAxis();
  const values = [
    ...points.flatMap(({ y, lo, hi, top }) => [y, lo, hi, top]),
    ...curve.flatMap(({ y, lo, hi }) => [y, lo, hi]),
  ];
  return valueAxis(values, scale.log, scale.bounds);
}
