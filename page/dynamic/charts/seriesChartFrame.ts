import { niceTicks } from '../../kit/charts/axisTicks';
import { linearScale } from '../../kit/charts/scales';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { rangeOf } from './seriesCharts';

type Maybe = number | null | undefined;

/** The 5%, 25%, 50%, 75% and 95% value of a step; any other length, or one without a finite value, means none. */
export type FanBand = readonly number[];

/** The ends of every plot, in a drawing of 860 units. */
export const CHART_WIDTH = 860;
export const PLOT_LEFT = 56;
export const PLOT_RIGHT = 844;

export const isFullBand = (band: FanBand | null | undefined): band is FanBand =>
  band?.length === 5 && band.every(isFiniteNumber);

/** The places of steps that lie evenly from left to right. */
export interface StepScale {
  count: number;
  x(step: number): number;
  /** The nearest step to a place; null beside them all. */
  at(x: number): number | null;
}

/** `single` is the place of a step that stands alone. */
export function stepScale(count: number, single = PLOT_LEFT): StepScale {
  const gap = count > 1 ? (PLOT_RIGHT - PLOT_LEFT) / (count - 1) : 0;
  const start = gap ? PLOT_LEFT : single;
  return {
    count,
    x: (step) => start + step * gap,
    at(x) {
      const step = gap ? Math.round((x - start) / gap) : 0;
      return step >= 0 && step < count ? step : null;
    },
  };
}

export interface ValueScale {
  y(value: number): number;
  ticks: number[];
}

/** An axis over the finite values with some room at both ends. */
export function valueScale(
  values: readonly Maybe[],
  { top, bottom, room }: { top: number; bottom: number; room: number },
): ValueScale {
  const ends = paddedEnds(rangeOf(values), room);
  const { to } = linearScale(ends);
  return { y: (value) => bottom - to(value) * (bottom - top), ticks: niceTicks(...ends) };
}

/** Without any value, or with only zeros, the axis runs from 0 to 1. */
function paddedEnds(range: [number, number] | null, room: number): [number, number] {
  if (!range || (range[0] === 0 && range[1] === 0)) return [0, 1];
  const [low, high] = range[0] === range[1] ? [range[0] - 1, range[1] + 1] : range;
  const padding = room * (high - low);
  return [low - padding, high + padding];
}

export type Point = readonly [x: number, y: number];

export function pathOf(points: readonly Point[], closed = false): string {
  const text = points.map(([x, y]) => `${x.toFixed(2)},${y.toFixed(2)}`).join('L');
  return text && `M${text}${closed ? 'Z' : ''}`;
}

/** The points as dots of one path: thousands of circles would be slow. Its line needs round ends, as wide as a dot. */
export function dotsPath(points: readonly Point[]): string {
  return points.map(([x, y]) => `M${x.toFixed(2)},${y.toFixed(2)}h0`).join('');
}

/** The area between two quantiles of the bands that there are. */
export function bandArea(
  bands: readonly (readonly [x: number, band: FanBand])[],
  [lower, upper]: readonly [number, number],
  y: (value: number) => number,
): string {
  const edge = (quantile: number) => bands.map(([x, band]): Point => [x, y(band[quantile])]);
  return pathOf([...edge(upper), ...edge(lower).reverse()], true);
}

/**
 * Where a forecast opens: at the last value, as a level under it may leave out the season. Nothing where the band ends
 * before.
 */
export function fanStart(value: Maybe, band?: FanBand, missingValue?: FanBand): FanBand | undefined {
  if (!isFullBand(band)) return undefined;
  if (isFiniteNumber(value)) return band.map(() => value);
  return isFullBand(missingValue) ? missingValue : band;
}

/** The values as runs without a gap. */
export function runsOf(values: readonly Maybe[], place: (value: number, step: number) => Point): Point[][] {
  const runs: Point[][] = [[]];
  values.forEach((value, step) => {
    if (isFiniteNumber(value)) runs.at(-1)!.push(place(value, step));
    else if (runs.at(-1)!.length) runs.push([]);
  });
  return runs.filter((run) => run.length);
}

/** The label of a step: the data's own, then "+1", "+2" and so on. */
export function labelOfStep(times: readonly string[], dataSteps: number, step: number): string {
  return step < dataSteps ? (times[step] ?? String(step + 1)) : `+${step - dataSteps + 1}`;
}

/** The same in a sentence. */
export function stepInWords(times: readonly string[], dataSteps: number, step: number): string {
  const ahead = step - dataSteps + 1;
  return ahead > 0 ? `${ahead} step${ahead > 1 ? 's' : ''} ahead` : labelOfStep(times, dataSteps, step);
}
