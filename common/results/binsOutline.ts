import type { CurvePoint } from '../document/resultTypes';
import { continuousBins, hasSpike, massOf } from './binShapes';
import { monotoneDensityCurve } from './densityCurves';
import type { MarginalBin } from './marginalBins';

const SAMPLES_PER_SEGMENT = 12;

/**
 * The line over a result's bins, where nothing else tells its density: even tops flat, heavy single bins and wide holes as they
 * are, all else smooth. `exact`: without sampling errors, so that a plateau is one.
 */
export function binsOutline(bins: readonly MarginalBin[], exact: boolean): CurvePoint[] {
  const drawn = continuousBins({ bins });
  if (!drawn.some(({ mass }) => mass > 0)) return [];
  const [start, end] = [drawn[0].lo, drawn.at(-1)!.hi];
  const body = exact && plateauBody(drawn);
  if (body) {
    const [lo, hi] = [body[0].lo, body.at(-1)!.hi];
    const level = massOf(body) / (hi - lo);
    return [
      [lo, level],
      [hi, level],
    ];
  }
  const { vertices, smoothable, hasFeatures } = scannedBins(drawn);
  if (hasFeatures) return [[start, 0], ...vertices, [end, 0]];
  return monotoneDensityCurve([[start, 0], ...mergeFlatPeaks(smoothable), [end, 0]], SAMPLES_PER_SEGMENT);
}

/** The even top of a uniform law: bins side by side that hold nearly everything. */
function plateauBody(drawn: readonly MarginalBin[]): MarginalBin[] | null {
  const top = drawn.reduce((most, { density }) => Math.max(most, density), 0);
  const isHigh = ({ density }: MarginalBin) => density >= 0.4 * top;
  const first = drawn.findIndex(isHigh);
  const body = drawn.slice(first, drawn.findLastIndex(isHigh) + 1);
  const lowest = body.reduce((least, { density }) => Math.min(least, density), top);
  const even = body.length >= 3 && body.every(isHigh) && top <= 1.7 * lowest;
  return even && massOf(body) >= 0.85 * massOf(drawn) && !hasSpike(body) ? body : null;
}

/** Goes over the bins for what smoothing would hide: heavy single bins, and wide holes between humps. */
function scannedBins(drawn: readonly MarginalBin[]) {
  const widths = drawn.map(({ lo, hi }) => hi - lo).filter((width) => width > 0);
  const wide = 4 * (widths.sort((one, other) => one - other)[widths.length >> 1] ?? Infinity);
  const heaviest = drawn.reduce((most, { mass }) => Math.max(most, mass), 1e-12);
  const notable = 0.1 * drawn.reduce((most, { density }) => Math.max(most, density), 0);
  const [first, last] = [
    drawn.findIndex(({ density }) => density >= notable),
    drawn.findLastIndex(({ density }) => density >= notable),
  ];
  const vertices: CurvePoint[] = [];
  const smoothable: CurvePoint[] = [];
  let hasFeatures = false;
  for (const [i, { x, lo, hi, density, mass }] of drawn.entries()) {
    const neighbour = Math.max(drawn[i - 1]?.density ?? 0, drawn[i + 1]?.density ?? 0);
    const isSpike = density > 0 && density >= 3 * Math.max(neighbour, 1e-12);
    const isGap = hi - lo > wide && density < notable && i > first && i < last;
    if (isSpike && mass >= 0.15 * heaviest) {
      vertices.push([lo, neighbour], [x, density], [hi, neighbour]);
      hasFeatures = true;
    } else if (isGap) {
      vertices.push([lo, density], [hi, density]);
      hasFeatures = true;
    } else {
      const shown: CurvePoint = [x, isSpike ? neighbour : density];
      vertices.push(shown);
      smoothable.push(shown);
    }
  }
  return { vertices, smoothable, hasFeatures };
}

/** Points side by side near the top become one, so that smoothing makes no ripple there. */
function mergeFlatPeaks(points: readonly CurvePoint[]): CurvePoint[] {
  const top = points.reduce((most, [, y]) => Math.max(most, y), 0);
  if (points.length < 3 || top <= 0) return [...points];
  const merged: CurvePoint[] = [];
  for (let i = 0; i < points.length; ) {
    const [x, y] = points[i];
    let end = i;
    const belongs = (next: number) => next >= 0.92 * top && Math.abs(next - y) <= 0.08 * top;
    while (y >= 0.92 * top && end + 1 < points.length && belongs(points[end + 1][1])) end++;
    const height = Math.max(...points.slice(i, end + 1).map(([, each]) => each));
    merged.push(end > i ? [(x + points[end][0]) / 2, height] : points[i]);
    i = end + 1;
  }
  return merged;
}
