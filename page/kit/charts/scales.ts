import { axisNumber, numbersApart } from './axisNumber';
import { evenTicks } from './axisTicks';

export type AxisRange = readonly [low: number, high: number];

interface ScaleTick {
  value: number;
  label: string;
}

/** Where a value lies along an axis, from 0 at the low end to 1 at the high end, and back. */
export interface Scale {
  range: AxisRange;
  to(value: number): number;
  from(place: number): number;
  ticks: ScaleTick[];
}

/** From the least to the largest finite value, with a little room at both ends; 0 to 1 without any. */
export function paddedRange(values: Iterable<number | null>): AxisRange {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const value of values) {
    if (value === null || !Number.isFinite(value)) continue;
    low = Math.min(low, value);
    high = Math.max(high, value);
  }
  if (low > high) return [0, 1];
  const room = 0.06 * (high - low || Math.abs(high)) || 1;
  return [low - room, high + room];
}

type Label = (value: number) => string;

const ticksAt = (values: readonly number[], label: Label) =>
  values.map((value) => ({ value, label: label(value) }));

/** Ticks are those of `axisTicks.ts`, or any values: `linearScale(range, niceTicks(...range, 4))`. */
export function linearScale(
  range: AxisRange,
  ticks: readonly number[] = evenTicks(...range),
  label?: Label,
): Scale {
  const [low, high] = range;
  const length = high - low || 1;
  return {
    range,
    to: (value) => (value - low) / length,
    from: (place) => low + place * length,
    ticks: ticksAt(ticks, label ?? numbersApart(ticks)),
  };
}

/** An axis that ends at a tick on both sides; its steps are 1, 2 or 5 times a power of ten. */
export function wholeStepScale(low: number, high: number, wantedSteps = 5, label?: Label): Scale {
  const top = high > low ? high : low + 1;
  const step = niceStep(top - low, wantedSteps);
  const first = Math.floor(low / step);
  const steps = Math.ceil(top / step) - first;
  const values = Array.from({ length: steps + 1 }, (_, i) => Number(((first + i) * step).toPrecision(12)));
  return linearScale([values[0], values[steps]], values, label);
}

function niceStep(span: number, wantedSteps: number): number {
  const raw = span / Math.max(1, wantedSteps);
  const size = 10 ** Math.floor(Math.log10(raw));
  const steps = raw / size;
  if (steps < 1.5) return size;
  if (steps < 3) return 2 * size;
  return steps < 7 ? 5 * size : 10 * size;
}

/** Whole decades, at least one, with at most seven ticks. */
export function logScale(low: number, high: number, label: Label = axisNumber): Scale {
  const first = Math.floor(Math.log10(Math.max(low, 1e-12)));
  const last = Math.max(first + 1, Math.ceil(Math.log10(Math.max(high, low * 10))));
  const decades = last - first;
  const step = Math.max(1, Math.ceil((decades + 1) / 7));
  const ticks = Array.from({ length: Math.floor(decades / step) + 1 }, (_, i) => 10 ** (first + i * step));
  return {
    range: [10 ** first, 10 ** last],
    to: (value) => (Math.log10(Math.max(value, 1e-300)) - first) / decades,
    from: (place) => 10 ** (first + place * decades),
    ticks: ticksAt(ticks, label),
  };
}

const LEAST = 0.001;
const MOST = 0.999;

const PROBABILITY_TICKS = [
  [0.001, '1 in 1,000'],
  [0.01, '1 in 100'],
  [0.05, '1 in 20'],
  [0.1, '10 in 100'],
  [0.25, '25 in 100'],
  [0.5, '50 in 100'],
  [0.75, '75 in 100'],
  [0.9, '90 in 100'],
  [0.95, '95 in 100'],
  [0.99, '99 in 100'],
  [0.999, '999 in 1,000'],
] as const;

/** Even steps of the odds, so that rare and nearly certain cases have room. */
export function probabilityScale(): Scale {
  const low = logit(LEAST);
  const high = logit(MOST);
  return {
    range: [LEAST, MOST],
    to: (probability) => (logit(clampProbability(probability)) - low) / (high - low),
    from: (place) => clampProbability(logistic(low + clamp(place, 0, 1) * (high - low))),
    ticks: PROBABILITY_TICKS.map(([value, label]) => ({ value, label })),
  };
}

export function clampProbability(probability: number): number {
  return clamp(probability, LEAST, MOST);
}

const logit = (p: number) => Math.log(p / (1 - p));
const logistic = (x: number) => 1 / (1 + Math.exp(-x));

export function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value));
}
