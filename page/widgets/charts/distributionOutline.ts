import type { CurveShape } from '../../../common/document/resultTypes';
import { continuousBins, hasSpike, massOf } from '../../../common/results/binShapes';
import { type Curve, monotoneDensityCurve, trimmedCurve } from '../../../common/results/densityCurves';
import type { MarginalBin } from '../../../common/results/marginalBins';

/** The stretch of values that is seen of a distribution. */
export interface OutlineSpace {
  domainLo: number;
  domainHi: number;
  /** Hard ends of the axis; absent where it is open. */
  axisMin?: number;
  axisMax?: number;
  /** Curves stop at the hard ends, and stay open there. */
  framed: boolean;
}

/** A recognised law in a form that can be drawn; at most one of the three. */
interface ShapeOverlay {
  tent?: { a: number; m: number; b: number; apex: number };
  rect?: { lo: number; hi: number; level: number };
  gaussian?: Curve;
}

export interface OutlineSource {
  bins: readonly MarginalBin[];
  curve?: Curve;
  shape: ShapeOverlay;
  /** The result has no sampling error, so that a plateau is a plateau. */
  exact: boolean;
}

const SAMPLES_PER_SEGMENT = 12;

/** The line over a distribution's bins, as far as it is seen; null when there is nothing to draw. */
export function distributionOutline(source: OutlineSource, space: OutlineSpace): Curve | null {
  if (!binsInDomain(source.bins, space).length) return null;
  return trimmedCurve(wholeOutline(source, space), { min: space.domainLo, max: space.domainHi });
}

/** What a law looks like is told by all of its bins: a part of a slope may be as even as a uniform law. */
function wholeOutline({ bins, shape, exact, curve }: OutlineSource, space: OutlineSpace): Curve {
  if (shape.tent) {
    const { a, m, b, apex } = shape.tent;
    return [
      [a, 0],
      [m, apex],
      [b, 0],
    ];
  }
  if (shape.rect) return box(shape.rect.lo, shape.rect.hi, shape.rect.level);
  const smooth = shape.gaussian ?? curve;
  if (smooth) return curveOutline(smooth, bins, space);
  const drawn = withHoles(continuousBins({ bins }));
  const body = exact && plateauBody(drawn);
  if (body) {
    const [lo, hi] = [body[0].lo, body.at(-1)!.hi];
    return box(lo, hi, massOf(body) / (hi - lo));
  }
  const { vertices, smoothable, hasFeatures } = scannedBins(drawn);
  if (!hasFeatures) return smoothOutline(smoothable, bins, space);
  return [[drawn[0].lo, 0], ...vertices, [drawn.at(-1)!.hi, 0]];
}

/** The bins that show between the ends of the axis, from left to right. */
export function binsInDomain(
  bins: readonly MarginalBin[],
  { domainLo, domainHi }: Pick<OutlineSpace, 'domainLo' | 'domainHi'>,
): MarginalBin[] {
  const list = continuousBins({ bins });
  if (!list.some(({ mass }) => mass > 0)) return [];
  const slack = axisSlack(domainLo, domainHi);
  return list.filter(({ lo, hi }) => hi > domainLo - slack && lo < domainHi + slack);
}

/** What counts as the same place on an axis. */
export function axisSlack(lo: number, hi: number): number {
  return 1e-9 * Math.max(Math.abs(lo), Math.abs(hi), 1);
}

const box = (lo: number, hi: number, level: number): Curve => [
  [lo, 0],
  [lo, level],
  [hi, level],
  [hi, 0],
];

/** The even top of a uniform law: bins side by side that hold nearly everything. */
function plateauBody(drawn: readonly MarginalBin[]): MarginalBin[] | null {
  const top = drawn.reduce((most, { density }) => Math.max(most, density), 0);
  const isHigh = ({ density }: MarginalBin) => density >= 0.4 * top;
  const first = drawn.findIndex(isHigh);
  const body = drawn.slice(first, drawn.findLastIndex(isHigh) + 1);
  const total = massOf(drawn);
  const lowest = body.reduce((least, { density }) => Math.min(least, density), top);
  const even = body.length >= 3 && body.every(isHigh) && top <= 1.7 * lowest;
  return even && total > 0 && massOf(body) >= 0.85 * total && !hasSpike(body) ? body : null;
}

/** A smooth curve down to the base line at both ends, unless it ends at a hard end of the axis. */
function curveOutline(curve: Curve, bins: readonly MarginalBin[], space: OutlineSpace): Curve {
  const { axisMin, axisMax, domainLo, domainHi, framed } = space;
  const [low, high] = framed ? [axisMin ?? -Infinity, axisMax ?? Infinity] : [-Infinity, Infinity];
  const cut = curve.filter(([x]) => x >= low && x <= high);
  const slack = axisSlack(domainLo, domainHi);
  const [from, to] = supportOf(bins);
  const held = cut.filter(([x]) => x >= from - slack && x <= to + slack);
  const points = (held.length >= 3 ? held : cut.length >= 3 ? cut : curve).map(([x, y]): Curve[number] => [
    x,
    Math.max(0, y),
  ]);
  const [first, last] = [points[0], points.at(-1)!];
  const near = 0.001 * (domainHi - domainLo);
  const opensAtStart = first[1] > 0 && first[0] - low <= near;
  const opensAtEnd = last[1] > 0 && high - last[0] <= near;
  return [
    ...(opensAtStart ? [] : [[first[0], 0] as const]),
    ...points,
    ...(opensAtEnd ? [] : [[last[0], 0] as const]),
  ] as Curve;
}

/** The ends of what holds any mass. */
function supportOf(bins: readonly MarginalBin[]): [lo: number, hi: number] {
  let [from, to] = [Infinity, -Infinity];
  for (const { point, mass, lo, hi } of bins) {
    if (point || !(mass > 0)) continue;
    from = Math.min(from, lo);
    to = Math.max(to, hi);
  }
  return from <= to ? [from, to] : [-Infinity, Infinity];
}

/** Goes over the bins for what smoothing would hide: heavy single bins, and wide holes between humps. */
function scannedBins(drawn: readonly MarginalBin[]) {
  const wide = wideBin(drawn);
  const heaviest = drawn.reduce((most, { mass }) => Math.max(most, mass), 1e-12);
  const vertices: Curve = [];
  const smoothable: Curve = [];
  let hasFeatures = false;
  let before: MarginalBin | undefined;
  for (const [i, bin] of drawn.entries()) {
    const { x, lo, hi, density, mass } = bin;
    const beside = [drawn[i - 1]?.density ?? 0, drawn[i + 1]?.density ?? 0];
    const neighbour = Math.max(...beside);
    const isSpike = density > 0 && density >= 3 * Math.max(neighbour, 1e-12);
    const isGap = hi - lo > wide && density < 0.1 * Math.min(...beside);
    if (isSpike && mass >= 0.15 * heaviest) {
      vertices.push([lo, neighbour], [x, density], [hi, neighbour]);
      hasFeatures = true;
    } else if (isGap) {
      vertices.push([lo, density], [hi, density]);
      hasFeatures = true;
    } else {
      const shown = isSpike ? { ...bin, density: neighbour } : bin;
      const border = lowBorder(before, shown);
      const added: Curve = [...(border ? [border] : []), [x, shown.density]];
      vertices.push(...added);
      smoothable.push(...added);
      before = shown;
    }
  }
  return { vertices, smoothable, hasFeatures };
}

/**
 * The height of the line where a bin meets one that is lower and wider; nothing where the middles are simply joined. That
 * would put a hill over half of the wide one.
 */
function lowBorder(before: MarginalBin | undefined, bin: MarginalBin): Curve[number] | undefined {
  if (before?.hi !== bin.lo) return undefined;
  const [low, high] = before.density < bin.density ? [before, bin] : [bin, before];
  const [width, narrow] = [low.hi - low.lo, high.hi - high.lo];
  const joined = (low.density * narrow + high.density * width) / (narrow + width);
  return width > 2 * narrow && joined > 2 * low.density ? [bin.lo, 2 * low.density] : undefined;
}

/** Above which a bin is wide beside the others. */
function wideBin(bins: readonly MarginalBin[]): number {
  const widths = bins
    .map(({ lo, hi }) => hi - lo)
    .filter((width) => width > 0)
    .sort((a, b) => a - b);
  return 4 * (widths[Math.min(widths.length - 1, Math.floor(bins.length / 2))] ?? Infinity);
}

/** Some results leave out the bins that hold nothing: a wide stretch of them is one empty bin here. */
function withHoles(bins: readonly MarginalBin[]): MarginalBin[] {
  const wide = wideBin(bins);
  return bins.flatMap((bin, i) => {
    const [lo, hi] = [bins[i - 1]?.hi ?? bin.lo, bin.lo];
    return hi - lo > wide ? [{ ...bin, lo, hi, mass: 0, density: 0, x: (lo + hi) / 2 }, bin] : [bin];
  });
}

function smoothOutline(
  points: Curve,
  bins: readonly MarginalBin[],
  { axisMin = -Infinity, axisMax = Infinity }: OutlineSpace,
): Curve {
  const [supportLo, supportHi] = supportOf(bins);
  const [start, end] = [Math.max(axisMin, supportLo), Math.min(axisMax, supportHi)];
  // Empty bins beyond the ends would take the line back on itself. One whose middle is on an end stays: the line
  // rises there at once, as for a count that is 0 most of the time.
  const inside = points.filter(([x]) => x >= start && x <= end);
  const line = upToLastNumbers(mergeFlatPeaks(inside), bins);
  return monotoneDensityCurve([[start, 0], ...line, [end, 0]], SAMPLES_PER_SEGMENT);
}

/** Whole numbers are as likely up to the first and the last of all as in the middle of their bin. */
function upToLastNumbers(line: Curve, bins: readonly MarginalBin[]): Curve {
  const held = bins.filter(({ mass, whole }) => whole && mass > 0);
  const [first, last] = [held[0], held.at(-1)];
  if (!first || !last || !line.length) return line;
  const [start, end] = [first.lo + 0.5, last.hi - 0.5];
  return [
    ...(start < line[0][0] ? [[start, first.density] as const] : []),
    ...line,
    ...(end > line.at(-1)![0] ? [[end, last.density] as const] : []),
  ] as Curve;
}

/**
 * Points side by side near the top become one, so that smoothing makes no ripple there. A top that holds most of the
 * distribution is a plateau, and keeps both its ends: one point would make a hill of it.
 */
export function mergeFlatPeaks(points: Curve): Curve {
  const top = points.reduce((most, [, y]) => Math.max(most, y), 0);
  if (points.length < 3 || top <= 0) return points;
  const merged: Curve = [];
  for (let i = 0; i < points.length; ) {
    const [x, y] = points[i];
    let end = i;
    const belongs = (next: number) => next >= 0.92 * top && Math.abs(next - y) <= 0.08 * top;
    while (y >= 0.92 * top && end + 1 < points.length && belongs(points[end + 1][1])) end++;
    const run = points.slice(i, end + 1);
    const height = Math.max(...run.map(([, each]) => each));
    if (run.length === 1) merged.push(points[i]);
    else if (run.length > 2 && areaUnder(run) > areaUnder(points) / 2)
      merged.push([x, height], [points[end][0], height]);
    else merged.push([(x + points[end][0]) / 2, height]);
    i = end + 1;
  }
  return merged;
}

function areaUnder(points: Curve) {
  return points.slice(1).reduce((sum, [x, y], i) => sum + ((x - points[i][0]) * (y + points[i][1])) / 2, 0);
}

/** The recognised shape over the bins, with their mass under it. */
export function shapeOverlay(
  shape: CurveShape | null | undefined,
  bins: readonly MarginalBin[],
): ShapeOverlay {
  const mass = massOf(bins.filter((bin) => !bin.point && bin.mass > 0));
  if (!shape || !(mass > 0)) return {};
  if (shape.kind === 'triangle') {
    const { a, m, b } = shape;
    return b > a ? { tent: { a, m, b, apex: (2 * mass) / (b - a) } } : {};
  }
  if (shape.kind === 'uniform') {
    const { lo, hi } = shape;
    return hi > lo ? { rect: { lo, hi, level: mass / (hi - lo) } } : {};
  }
  const curve = normalCurve(shape, ...supportOf(bins));
  return curve ? { gaussian: curve.map(([x, density]) => [x, density * mass]) } : {};
}

export function normalCurve(
  { mean, sd }: { mean: number; sd: number },
  lo: number,
  hi: number,
  segments = 72,
): Curve | undefined {
  const [from, to] = [Math.max(mean - 4 * sd, lo), Math.min(mean + 4 * sd, hi)];
  if (!(to > from) || !(sd > 0)) return undefined;
  const density = (x: number) => Math.exp(-((x - mean) ** 2) / (2 * sd ** 2)) / (sd * Math.sqrt(2 * Math.PI));
  return Array.from({ length: segments + 1 }, (_, k) => {
    const x = from + ((to - from) * k) / segments;
    return [x, density(x)];
  });
}
