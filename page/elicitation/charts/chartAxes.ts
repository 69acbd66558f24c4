/*
 * Builds the scales of charts, the labels on their ticks and evenly spread samples along an axis.
 * Shown values are padded first, then the widened ends go to a logarithmic, count or linear scale,
 * which all share one label function. A drawn line is resampled at the same even spacing, with
 * heights interpolated between neighbouring points.
 */
import { clamp, logScale, type Scale, wholeStepScale } from '../../kit/charts/scales';
import { formatThreeSignificant } from '../record/answerTexts';

export interface ChartPlace {
  x: number;
  y: number;
}

/** Whole decades. */
export const logAxis = (low: number, high: number) => logScale(low, high, axisTickLabel);

export const linearAxis = (low: number, high: number, wantedSteps?: number) =>
  wholeStepScale(low, high, wantedSteps, axisTickLabel);

/** No tick lies between whole numbers. */
export function countAxis(low: number, high: number, wantedSteps = 5): Scale {
  const from = Math.floor(low);
  // Equal ends still leave room for one step: 3 and 3 become 3 to 4.
  const to = Math.max(from + 1, Math.ceil(high));
  return linearAxis(from, to, Math.min(wantedSteps, to - from));
}

/**
 * Largest first, as the first match wins. Thousands are shortened only from 10,000 on, so 9999
 * gets no k.
 */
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
  isCount = false,
): Scale {
  const finite = values.filter((value): value is number => Number.isFinite(value));
  const ends = finite.length ? finite : (bounds ?? [0, 1]);
  const low = Math.min(...ends);
  const high = Math.max(...ends);
  if (log && low > 0) return logAxis(low / 1.5, high * 1.5);
  // Equal values have no spread, so a fifth of their size is the margin, or 1 at zero: 5 alone
  // gives 4 to 6.
  const pad = (high - low) * 0.15 || Math.abs(high) * 0.2 || 1;
  const isNeverNegative = !!bounds && bounds[0] >= 0 && finite.every((value) => value >= 0);
  const axis = isCount ? countAxis : linearAxis;
  return axis(isNeverNegative ? Math.max(0, low - pad) : low - pad, high + pad);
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
    // The first sample finds point 0, which has none before it, and rounding can push the last
    // sample past the end; both still need a pair of neighbours.
    const at = Math.max(1, found < 0 ? line.length - 1 : found);
    const [before, after] = [line[at - 1], line[at]];
    // Points at the same x would divide by zero, so the earlier one gives the height.
    const share = after.x > before.x ? clamp((x - before.x) / (after.x - before.x), 0, 1) : 0;
    return { x, y: before.y + share * (after.y - before.y) };
  });
}
