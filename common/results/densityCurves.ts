import type { Node } from '../document/documentTypes';
import type { CurvePoint, CurveShape, NodeResult, ResultValue } from '../document/resultTypes';
import { formatSignificant } from '../document/stateIntervals';
import { parseExpressionCall } from '../expressions/expressionCall';
import { binsPeakCount, continuousBins, countedDraws, hasSpike, isNarrowMass, massOf } from './binShapes';
import { kernelDensity } from './kernelDensity';
import { type MarginalBins, marginalBins } from './marginalBins';
import { recogniseSampleShape } from './sampleShape';

export type Curve = CurvePoint[];

/** The ends of what a result holds; null where they can't be told. */
interface ValueRange {
  min: number | null;
  max: number | null;
}

function curveOrUndefined(curve: Curve | null | undefined): Curve | undefined {
  return curve && curve.length >= 3 ? curve : undefined;
}

/** Rounded for storing, so that a narrow curve far from 0 keeps its points apart. */
export function roundCurve(curve: Curve): Curve {
  const rounded = (value: number, digits: number) => Number(formatSignificant(value, digits));
  const [from = 0] = curve[0] ?? [];
  const [to = 0] = curve.at(-1) ?? [];
  const distance = Math.max(Math.abs(from), Math.abs(to)) / (to - from);
  const digits = distance > 10 && distance < Infinity ? Math.min(15, 5 + Math.ceil(Math.log10(distance))) : 6;
  return curve.map(([x, density]) => [rounded(x, digits), rounded(density, 4)]);
}

/** Whether a smooth curve would tell the truth about the bins: one hump, no plateau, no narrow column. */
function canSmoothBins(bins: MarginalBins, factor = 1): boolean {
  if (!continuousBins(bins).some(({ mass }) => mass > 0) || isFlatPlateau(bins) || isNarrowMass(bins))
    return false;
  return binsPeakCount(bins, factor) < 2;
}

/** Whether it is worth asking for the samples behind a result. */
export function canSmoothResult(result: NodeResult, integer: boolean): boolean {
  const bins = marginalBins(result.resultValues, integer);
  return !!bins && (canSmoothBins(bins) || (!integer && hasMoments(result)));
}

function hasMoments({ summaryStatistics }: NodeResult) {
  return Number.isFinite(summaryStatistics?.mean) && Number.isFinite(summaryStatistics?.variance);
}

/** Nearly all mass lies evenly over some bins side by side, as a uniform law's does. */
function isFlatPlateau(bins: MarginalBins): boolean {
  const list = continuousBins(bins);
  const total = massOf(list);
  const top = list.reduce((most, { density }) => Math.max(most, density), 1e-12);
  const isHigh = ({ density }: { density: number }) => density >= 0.4 * top;
  const first = list.findIndex(isHigh);
  const last = list.findLastIndex(isHigh);
  const plateau = list.slice(first, last + 1);
  if (!(total > 0) || first < 0 || plateau.length < 3 || !plateau.every(isHigh)) return false;
  const lowest = plateau.reduce((least, { density }) => Math.min(least, density), top);
  const beyond = [...list.slice(0, Math.max(0, first - 1)), ...list.slice(last + 2)];
  return (
    massOf(plateau) >= 0.85 * total &&
    top <= 1.7 * lowest &&
    !hasSpike(plateau) &&
    massOf(beyond) <= 0.02 * total
  );
}

const MOST_LATTICE_DRAWS = 50_000;

/** The draws behind a histogram that counts them; null when it doesn't. */
function latticeSamples({ bins }: MarginalBins): { samples: number[]; n: number; distinct: number } | null {
  const draws = countedDraws(bins);
  const n = draws?.reduce((sum, { count }) => sum + count, 0) ?? 0;
  if (!draws || n > MOST_LATTICE_DRAWS) return null;
  const samples = draws.flatMap(({ x, count }) => Array<number>(count).fill(x));
  return { samples, n, distinct: draws.length };
}

const latticeCurves = new WeakMap<readonly ResultValue[], Map<string, Curve | undefined>>();

/** A smooth curve made of nothing but the histogram, where that counts draws. */
function latticeSmoothCurve(
  resultValues: readonly ResultValue[],
  integer: boolean,
  { min, max }: ValueRange = { min: null, max: null },
  factor = 1,
): Curve | undefined {
  const known = latticeCurves.get(resultValues) ?? new Map<string, Curve | undefined>();
  latticeCurves.set(resultValues, known);
  const key = [integer, min ?? '', max ?? '', factor].join('|');
  if (!known.has(key)) known.set(key, latticeCurve(resultValues, integer, { min, max }, factor));
  return known.get(key);
}

function latticeCurve(
  resultValues: readonly ResultValue[],
  integer: boolean,
  { min, max }: ValueRange,
  factor: number,
): Curve | undefined {
  const bins = marginalBins(resultValues, integer);
  if (!bins || !(integer || bins.bins.some(({ lattice }) => lattice)) || !canSmoothBins(bins, factor))
    return undefined;
  const lattice = latticeSamples(bins);
  if (!lattice) return undefined;
  const { samples, n, distinct } = lattice;
  const curve = kernelDensity(samples, {
    effectiveN: Math.min(n, distinct),
    ...kernelEnds({ min, max }, integer),
  });
  const mass = massOf(bins.bins) || 1;
  if (!curve) return undefined;
  return trimmedCurve(curve, { min, max }).map(([x, density]) => [x, density * mass]);
}

/** A whole number stands for the unit around it. */
function kernelEnds({ min, max }: ValueRange, integer: boolean) {
  const half = integer ? 0.5 : 0;
  return { lower: min === null ? null : min - half, upper: max === null ? null : max + half };
}

/** The curve of an integer node; `factor` is the share of its particles that count as independent. */
export function integerSmoothCurve(resultValues: readonly ResultValue[], factor: number): Curve | undefined {
  const share = Math.min(1, Math.max(1e-6, factor));
  return latticeSmoothCurve(resultValues, true, occupiedRange(resultValues, true), share);
}

/** The range of the values that have any probability. */
function occupiedRange(resultValues: readonly ResultValue[], integer: boolean): ValueRange {
  // Integer bins reach half a unit beyond their values.
  const widening = integer ? 0.5 : 0;
  let [min, max] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { mass, point, x, lo, hi } of marginalBins(resultValues, integer)?.bins ?? []) {
    if (!(mass > 0)) continue;
    min = Math.min(min, point ? x : lo + widening);
    max = Math.max(max, point ? x : hi - widening);
  }
  return { min: Number.isFinite(min) ? min : null, max: Number.isFinite(max) ? max : null };
}

/** The curve as it may be drawn over the bins: cut to their range, and left out where it contradicts them. */
export function validatedDensityCurve(
  curve: Curve | null | undefined,
  resultValues: readonly ResultValue[],
  integer = false,
): Curve | undefined {
  const range = occupiedRange(resultValues, integer);
  const given = curveOrUndefined(curve);
  if (!given) return latticeSmoothCurve(resultValues, integer, range);
  const trimmed = curveOrUndefined(trimmedCurve(given, range));
  const bins = marginalBins(resultValues, integer);
  if (!trimmed || !bins) return trimmed;
  const total = massOf(bins.bins);
  const pointShare = total > 0 ? massOf(bins.bins.filter(({ point }) => point)) / total : 0;
  // A curve may not claim the mass that sits in point masses.
  if (pointShare >= 0.02 && areaUnder(trimmed) > 1 - pointShare / 2) return undefined;
  const [peak] = trimmed.reduce((top, point) => (point[1] > top[1] ? point : top));
  const margin = 0.1 * (bins.vmax - bins.vmin || Math.abs(bins.vmax) || 1);
  return peak >= bins.vmin - margin && peak <= bins.vmax + margin ? trimmed : undefined;
}

/** The part of a curve that lies in the range. */
function trimmedCurve(curve: Curve, { min, max }: ValueRange): Curve {
  let trimmed = curve;
  if (min !== null && trimmed[0][0] < min) {
    const at = trimmed.findIndex(([x]) => x >= min);
    if (at < 0) return [];
    trimmed = [between(trimmed[at - 1], trimmed[at], min), ...trimmed.filter(([x]) => x > min)];
  }
  if (max !== null && trimmed.at(-1)![0] > max) {
    const at = trimmed.findIndex(([x]) => x > max);
    if (at <= 0) return [];
    trimmed = [...trimmed.filter(([x]) => x < max), between(trimmed[at - 1], trimmed[at], max)];
  }
  return trimmed;
}

function between([x1, y1]: CurvePoint, [x2, y2]: CurvePoint, x: number): CurvePoint {
  return [x, y1 + ((y2 - y1) * (x - x1)) / (x2 - x1 || 1)];
}

function areaUnder(curve: Curve) {
  return curve.slice(1).reduce((sum, [x, y], i) => sum + ((x - curve[i][0]) * (y + curve[i][1])) / 2, 0);
}

/** A curve that is mostly flat steps, as a line through the middles of the steps. */
export function smoothStepCurve(curve: Curve): Curve {
  if (curve.length < 6) return curve;
  const runs: { from: number; to: number; y: number; count: number }[] = [];
  for (const [x, y] of curve) {
    const run = runs.at(-1);
    if (run && Math.abs(run.y - y) <= 1e-9 * Math.max(Math.abs(run.y), Math.abs(y), 1e-300)) {
      run.to = x;
      run.count++;
    } else runs.push({ from: x, to: x, y, count: 1 });
  }
  const steps = runs.filter(({ count, y }) => count >= 2 && y > 0);
  const covered = steps.reduce((sum, { count }) => sum + count, 0);
  if (steps.length < 3 || covered < curve.length / 2) return curve;
  const middles = runs.map(({ from, to, y }): CurvePoint => [(from + to) / 2, y]);
  middles[0][0] = curve[0][0];
  middles[middles.length - 1][0] = curve.at(-1)![0];
  return monotoneDensityCurve(middles, 8);
}

/** A smooth line through the points that makes no humps of its own (Fritsch–Carlson). */
export function monotoneDensityCurve(points: Curve, samplesPerSegment: number): Curve {
  if (points.length < 3) return points;
  const segments = points.slice(1).map(([x2, y2], k) => {
    const [x1, y1] = points[k];
    return { x1, y1, y2, width: x2 - x1, slope: x2 > x1 ? (y2 - y1) / (x2 - x1) : 0 };
  });
  const tangents = points.map((_, k) => {
    const before = segments[k - 1]?.slope ?? segments[k].slope;
    const after = segments[k]?.slope ?? before;
    return k > 0 && k < segments.length && before * after <= 0 ? 0 : (before + after) / 2;
  });
  segments.forEach(({ slope }, k) => {
    const steepness = slope === 0 ? 0 : Math.hypot(tangents[k] / slope, tangents[k + 1] / slope);
    const scale = slope === 0 ? 0 : Math.min(1, 3 / steepness);
    tangents[k] *= scale;
    tangents[k + 1] *= scale;
  });
  const smooth = segments.flatMap(({ x1, y1, y2, width }, k) =>
    Array.from({ length: samplesPerSegment }, (_, j): CurvePoint => {
      const s = j / samplesPerSegment;
      const y =
        y1 * (1 + 2 * s) * (1 - s) ** 2 +
        y2 * s * s * (3 - 2 * s) +
        width * (tangents[k] * s * (1 - s) ** 2 - tangents[k + 1] * s * s * (1 - s));
      return [x1 + s * width, Math.max(0, y)];
    }),
  );
  return [...smooth, points.at(-1)!];
}

function isTriangleLaw({ configuration }: Node): boolean {
  return parseExpressionCall(configuration.table?.expressions?.[0])?.token === 'Triangle';
}

/**
 * The curve and the shape that the samples of a numeric node tell; null when they tell nothing. `bounds` are
 * the ends that the node's own definition sets.
 */
export function sampleDensityCurve(
  node: Node,
  result: NodeResult,
  samples: readonly number[],
  ess?: number,
  bounds?: ValueRange | null,
): { smoothCurve?: Curve; curveShape?: CurveShape | null } | null {
  const integer = node.configuration.type === 'IntegerInterval';
  const { resultValues, summaryStatistics } = result;
  const bins = marginalBins(resultValues, integer);
  if (!bins || !samples.length) return null;
  const shaped = !integer && hasMoments(result);

  const points = bins.bins.filter(({ point, mass }) => point && mass > 0).map(({ x }) => x);
  const isAtPoint = (value: number) =>
    points.some((point) => Math.abs(value - point) <= 1e-9 * Math.max(1, Math.abs(point)));
  const spread = points.length ? samples.filter((value) => !isAtPoint(value)) : samples;
  const effectiveN = Math.min(ess ?? spread.length, new Set(spread).size || spread.length);

  const curve = canSmoothBins(bins)
    ? continuousCurve(bins, spread, effectiveN, resultValues, integer)
    : undefined;
  if (!curve && !shaped) return null;
  const error = summaryStatistics?.particleSamplingError ?? 0;
  const draws =
    error > 0 && summaryStatistics?.variance
      ? summaryStatistics.variance / error ** 2
      : Number.POSITIVE_INFINITY;
  const ends = node.configuration.input ? null : bounds;
  return {
    ...(curve && { smoothCurve: roundCurve(curve) }),
    ...(shaped && {
      curveShape: recogniseSampleShape(samples, {
        mean: summaryStatistics!.mean,
        variance: summaryStatistics!.variance,
        effectiveN: Math.min(effectiveN, draws),
        triangle: isTriangleLaw(node),
        lower: ends?.min,
        upper: ends?.max,
      }),
    }),
  };
}

/** The density of the draws that are no point masses, as much of the whole as they are. */
function continuousCurve(
  bins: MarginalBins,
  samples: readonly number[],
  effectiveN: number,
  resultValues: readonly ResultValue[],
  integer: boolean,
) {
  const ends = kernelEnds(occupiedRange(resultValues, integer), integer);
  const density = kernelDensity(samples, { effectiveN, ...ends });
  if (!density) return undefined;
  const total = massOf(bins.bins);
  const share = total > 0 ? massOf(continuousBins(bins)) / total : 1;
  const scaled = density.map(([x, y]): CurvePoint => [x, y * Math.min(1, share)]);
  return validatedDensityCurve(scaled, resultValues, integer);
}
