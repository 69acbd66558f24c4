import { isFiniteNumber, NO_FIGURE } from '../../kit/text/displayNumbers';
import { type ExpressionNumberFormat, formatExpressionNumber } from '../../rules/expressions/numberDisplay';

type Maybe = number | null | undefined;

/** The colours of several series on one chart, in order. */
export const SERIES_COLORS = ['#2a78d6', '#d95926', '#16966a', '#6250d6'];

/** The colours of one variable over time. */
export const FAN_COLORS = { model: '#2F6FE0', second: '#BA7517', marker: '#9B3D8C' };
export const FLAG_COLOR = '#C4314B';

/** Standardised values beyond this lie outside the 95% lines. */
export const RESIDUAL_BOUND = 1.96;

export interface MarkedStretch {
  lo: number;
  hi: number;
  mid: number;
  label: string;
}

interface PlacedLabel<Marker extends MarkedStretch> {
  marker: Marker;
  x: number;
  anchor: 'start' | 'end';
  /** From 0, top to bottom. */
  row: number;
}

const CHARACTER_WIDTH = 5.6;
const GAP = 4;

/** Places the labels of marked stretches beside their lines so that none lies over another. */
export function placeMarkerLabels<Marker extends MarkedStretch>(
  markers: readonly Marker[],
  scale: (position: number) => number,
  left: number,
  right: number,
): PlacedLabel<Marker>[] {
  const rows: [from: number, to: number][][] = [];
  return [...markers]
    .sort((a, b) => a.mid - b.mid)
    .map((marker) => {
      const line = scale(marker.mid);
      const width = marker.label.length * CHARACTER_WIDTH;
      const isLeft = line + GAP + width > right && line - GAP - width >= left;
      const x = isLeft ? line - GAP : line + GAP;
      const [from, to] = isLeft ? [x - width, x] : [x, x + width];
      const isFree = (taken: [number, number][]) => taken.every(([a, b]) => from >= b + GAP || to <= a - GAP);
      const free = rows.findIndex(isFree);
      const row = free < 0 ? rows.length : free;
      rows[row] = [...(rows[row] ?? []), [from, to]];
      return { marker, x, anchor: isLeft ? 'end' : 'start', row };
    });
}

/** A series that keeps few levels for long reads best as steps. */
export function isStepLikeSeries(values: readonly Maybe[]): boolean {
  const finite = values.filter(isFiniteNumber);
  const changes = finite.filter((value, i) => i > 0 && value !== finite[i - 1]).length;
  return finite.length >= 4 && new Set(finite).size <= 3 && changes <= Math.max(1, 0.1 * finite.length);
}

/** Null where a series cannot be standardised. */
export function meanAndSd(values: readonly Maybe[]): { m: number; s: number } | null {
  const finite = values.filter(isFiniteNumber);
  if (finite.length < 2) return null;
  const m = finite.reduce((sum, value) => sum + value, 0) / finite.length;
  const s = Math.sqrt(finite.reduce((sum, value) => sum + (value - m) ** 2, 0) / (finite.length - 1));
  return s > 0 ? { m, s } : null;
}

/** The lowest and the highest of the finite values; null without any. */
export function rangeOf(values: readonly Maybe[]): [low: number, high: number] | null {
  let range: [number, number] | null = null;
  for (const value of values)
    if (isFiniteNumber(value))
      range = range ? [Math.min(range[0], value), Math.max(range[1], value)] : [value, value];
  return range;
}

/** On one axis some series would look flat. */
export function seriesScalesDiffer(series: readonly { observed: readonly Maybe[] }[]): boolean {
  const ranges = series.flatMap(({ observed }) => {
    const range = rangeOf(observed);
    return range ? [range] : [];
  });
  if (ranges.length < 2) return false;
  const [low, high] = rangeOf(ranges.flat())!;
  return ranges.some(([from, to]) => to - from < 0.2 * (high - low));
}

export function expressionFigureText(value: Maybe, format: ExpressionNumberFormat): string {
  return isFiniteNumber(value) ? formatExpressionNumber(value, format).text : NO_FIGURE;
}
