import { DISTRIBUTIONS, type DistributionLaw } from './distributions';
import { lawMassBetween } from './lawBins';

/** A drawable shape: densities, or the masses of (groups of) whole numbers. */
export type LawCurveSeries = { kind: DistributionLaw['kind']; points: { x: number; y: number }[] };

const SCAN_STEPS = 512;
const CURVE_STEPS = 200;
/** A law is drawn where it reaches this share of its peak. */
const VISIBLE = 0.001;

/** The law's shape over the range in which it can be seen; null for what is no law or has no range. */
export function lawCurve(family: string, params: readonly number[]): LawCurveSeries | null {
  if (!Object.hasOwn(DISTRIBUTIONS, family) || !params.every(Number.isFinite)) return null;
  const law = DISTRIBUTIONS[family]!;
  const [low, high] = law.domain(params);
  if (!Number.isFinite(low) || !Number.isFinite(high) || high <= low) return null;
  const height = (x: number) => {
    const value = law.fn(x, params);
    return Number.isFinite(value) && value > 0 ? value : 0;
  };
  const [from, to] = visibleRange(height, law.kind, low, high);
  const points = law.kind === 'discrete' ? bars(family, params, height, from, to) : curve(height, from, to);
  return { kind: law.kind, points };
}

function visibleRange(
  height: (x: number) => number,
  kind: DistributionLaw['kind'],
  low: number,
  high: number,
) {
  const step = (high - low) / SCAN_STEPS;
  const place = (i: number) => (kind === 'discrete' ? Math.round(low + i * step) : low + i * step);
  const heights = Array.from({ length: SCAN_STEPS + 1 }, (_, i) => height(place(i)));
  const threshold = VISIBLE * Math.max(...heights);
  const first = heights.findIndex((y) => y > 0 && y >= threshold);
  const last = heights.findLastIndex((y) => y > 0 && y >= threshold);
  if (first < 0 || last <= first) return [low, high] as const;

  const margin = 0.05 * (last - first) * step;
  const start = heights.findIndex((y) => y > 0);
  const end = heights.findLastIndex((y) => y > 0);
  const edge = (outside: number, inside: number) =>
    kind === 'continuous' && outside >= 0 && outside <= SCAN_STEPS
      ? supportEdge(height, low + outside * step, low + inside * step)
      : low + inside * step;
  return [
    Math.max(low, edge(start - 1, start), low + first * step - margin),
    Math.min(high, edge(end + 1, end), low + last * step + margin),
  ] as const;
}

/** Where the density starts, between a place without and a place with density. */
function supportEdge(height: (x: number) => number, outside: number, inside: number) {
  for (let i = 0; i < 50; i++) {
    const middle = (outside + inside) / 2;
    if (height(middle) > 0) inside = middle;
    else outside = middle;
  }
  return inside;
}

function curve(height: (x: number) => number, from: number, to: number) {
  return Array.from({ length: CURVE_STEPS + 1 }, (_, i) => {
    const x = from + (i * (to - from)) / CURVE_STEPS;
    return { x, y: height(x) };
  });
}

/** One bar for each whole number, or for each group of them when there are very many. */
function bars(
  family: string,
  params: readonly number[],
  height: (x: number) => number,
  from: number,
  to: number,
) {
  const first = Math.max(0, Math.floor(from));
  const last = Math.ceil(to);
  const stride = Math.max(1, Math.ceil((last - first) / CURVE_STEPS));
  return Array.from({ length: Math.floor((last - first) / stride) + 1 }, (_, i) => {
    const x = first + i * stride;
    const y = stride === 1 ? height(x) : lawMassBetween(family, params, x, Math.min(x + stride - 1, last));
    return { x, y };
  });
}
