import { formatThreeSignificant } from '../record/answerTexts';

/** Turns a value into its place along the axis, from 0 at the low end to 1 at the high end, and back. */
export interface ChartAxis {
  to(value: number): number;
  from(place: number): number;
  ticks: { v: number; label: string }[];
  domain: [low: number, high: number];
}

export interface ChartPlace {
  x: number;
  y: number;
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
export function probabilityAxis(): ChartAxis {
  const low = logit(LEAST);
  const high = logit(MOST);
  return {
    to: (probability) => (logit(clampProbability(probability)) - low) / (high - low),
    from: (place) => clampProbability(logistic(low + clamp(place, 0, 1) * (high - low))),
    ticks: PROBABILITY_TICKS.map(([v, label]) => ({ v, label })),
    domain: [LEAST, MOST],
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

/** Whole decades, at least one. */
export function logAxis(low: number, high: number): ChartAxis {
  const first = Math.floor(Math.log10(Math.max(low, 1e-12)));
  const last = Math.max(first + 1, Math.ceil(Math.log10(Math.max(high, low * 10))));
  const decades = last - first;
  const step = Math.max(1, Math.ceil((decades + 1) / 7));
  return {
    to: (value) => (Math.log10(Math.max(value, 1e-300)) - first) / decades,
    from: (place) => 10 ** (first + place * decades),
    ticks: Array.from({ length: Math.floor(decades / step) + 1 }, (_, i) => tickAt(10 ** (first + i * step))),
    domain: [10 ** first, 10 ** last],
  };
}

export function linearAxis(low: number, high: number, wantedSteps = 5): ChartAxis {
  const top = high > low ? high : low + 1;
  const step = niceStep(top - low, wantedSteps);
  const first = Math.floor(low / step);
  const steps = Math.ceil(top / step) - first;
  const start = tidy(first * step);
  const end = tidy((first + steps) * step);
  return {
    to: (value) => (value - start) / (end - start),
    from: (place) => start + place * (end - start),
    ticks: Array.from({ length: steps + 1 }, (_, i) => tickAt(tidy((first + i) * step))),
    domain: [start, end],
  };
}

/** 1, 2 or 5 times a power of ten. */
export function niceStep(span: number, wantedSteps: number): number {
  const raw = span / Math.max(1, wantedSteps);
  const size = 10 ** Math.floor(Math.log10(raw));
  const steps = raw / size;
  if (steps < 1.5) return size;
  if (steps < 3) return 2 * size;
  return steps < 7 ? 5 * size : 10 * size;
}

const tidy = (value: number) => Number(value.toPrecision(12));
const tickAt = (v: number) => ({ v, label: axisTickLabel(v) });

const UNITS = [
  [1e9, 1e9, 'bn'],
  [1e6, 1e6, 'M'],
  [1e4, 1e3, 'k'],
] as const;

export function axisTickLabel(value: number): string {
  const size = Math.abs(value);
  if (!Number.isFinite(value)) return '';
  if (!size) return '0';
  if (size < 0.001 || size >= 1e12) return value.toExponential(1).replace('.0e', 'e').replace('e+', 'e');
  const [, divisor, unit] = UNITS.find(([from]) => size >= from) ?? [0, 1, ''];
  return formatThreeSignificant(value / divisor) + unit;
}

/** An axis with room for all values that a chart shows. */
export function valueAxis(
  values: (number | undefined)[],
  log: boolean,
  bounds?: readonly [number, number],
): ChartAxis {
  const finite = values.filter((value): value is number => Number.isFinite(value));
  const ends = finite.length ? finite : (bounds ?? [0, 1]);
  const low = Math.min(...ends);
  const high = Math.max(...ends);
  if (log && low > 0) return logAxis(low / 1.5, high * 1.5);
  const pad = (high - low) * 0.15 || Math.abs(high) * 0.2 || 1;
  const isNeverNegative = !!bounds && bounds[0] >= 0 && finite.every((value) => value >= 0);
  return linearAxis(isNeverNegative ? Math.max(0, low - pad) : low - pad, high + pad);
}

/** Values spread evenly from end to end, on a logarithmic axis in their logarithms. */
export function axisSamples([low, high]: readonly [number, number], log: boolean, count = 40): number[] {
  const share = (i: number) => i / Math.max(1, count - 1);
  return Array.from({ length: count }, (_, i) =>
    log && low > 0 ? low * (high / low) ** share(i) : low + share(i) * (high - low),
  );
}

/** So many points of a drawn line, spread evenly across it. */
export function resamplePolyline(points: ChartPlace[], count: number, log: boolean): ChartPlace[] {
  const line = points.toSorted((one, other) => one.x - other.x);
  if (line.length < 2) return line;
  return axisSamples([line[0].x, line.at(-1)!.x], log, count).map((x) => {
    const found = line.findIndex((point) => point.x >= x);
    const at = Math.max(1, found < 0 ? line.length - 1 : found);
    const [before, after] = [line[at - 1], line[at]];
    const share = after.x > before.x ? clamp((x - before.x) / (after.x - before.x), 0, 1) : 0;
    return { x, y: before.y + share * (after.y - before.y) };
  });
}

/** The frame of the answer chart, in drawing units. */
export const ANSWER_FRAME = { width: 560, height: 300, left: 80, top: 14, plotWidth: 464, plotHeight: 240 };
