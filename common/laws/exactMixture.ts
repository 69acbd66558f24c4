import type { ExactForm, MixtureComponent } from '../document/resultTypes';
import { DISTRIBUTIONS } from './distributions';
import { CDF_FAMILIES, distributionCdf } from './lawCdf';
import { alignTabulatedGrids, tabulatedDensity } from './tabulatedLaw';

/** A component of an exact result, ready to be evaluated. */
type PreparedComponent = {
  /** The weight. */
  w: number;
  family: string;
  p: number[];
  /** The truncation's bounds, infinite without one; a point mass has its place in both. */
  lo: number;
  hi: number;
  atom: boolean;
  /** The whole law's shares up to `lo` and `hi`. */
  fLo: number;
  fHi: number;
};

type MixtureLaw = {
  /** The density of all but the point masses; its integral is `continuousWeight`. */
  pdf(x: number): number;
  lo: number;
  hi: number;
  atoms: { x: number; w: number }[];
  continuousWeight: number;
};

type Form = ExactForm | null | undefined;
type Range = readonly [number | null | undefined, number | null | undefined];

/** The mixture as one law; null when a component can't be evaluated or all of it is point masses. */
export function mixtureLaw(form: Form): MixtureLaw | null {
  const components = preparedComponents(form);
  if (!components) return null;
  alignTabulatedGrids(components);
  const continuous = components.filter(({ atom }) => !atom);
  if (!continuous.length) return null;
  const ranges = components.map((component) =>
    component.atom ? [component.lo, component.hi] : wideRange(component),
  );
  return {
    pdf: (x) =>
      continuous.reduce((sum, component) => sum + component.w * truncatedComponentDensity(component, x), 0),
    lo: Math.min(...ranges.map(([lo]) => lo!)),
    hi: Math.max(...ranges.map(([, hi]) => hi!)),
    atoms: components.filter(({ atom }) => atom).map(({ lo, w }) => ({ x: lo, w })),
    continuousWeight: sumOfWeights(continuous),
  };
}

/** The mixture's distribution function; null when a component can't be evaluated. */
export function exactMixtureCdf(form: Form): ((x: number) => number) | null {
  const components = preparedComponents(form);
  if (!components) return null;
  alignTabulatedGrids(components);
  return (x) => components.reduce((sum, component) => sum + component.w * componentCdf(component, x), 0);
}

/** The components with weight above 0, their weights summing to 1. */
function preparedComponents(form: Form): PreparedComponent[] | null {
  if (form?.kind !== 'mixture' || !form.components?.length) return null;
  const prepared = form.components.map(mixtureComponent);
  if (prepared.includes(null)) return null;
  const weighty = prepared.filter(
    (component) => component !== null && component.w > 0,
  ) as PreparedComponent[];
  const total = sumOfWeights(weighty);
  return total > 0 ? weighty.map((component) => ({ ...component, w: component.w / total })) : null;
}

function sumOfWeights(components: readonly PreparedComponent[]) {
  return components.reduce((sum, { w }) => sum + w, 0);
}

/** Null for a family without a distribution function and for parameters that are no numbers. */
function mixtureComponent({
  family,
  params,
  weight,
  truncation,
}: MixtureComponent): PreparedComponent | null {
  const p = (params ?? []).map(Number);
  const w = Number(weight);
  if (family === 'Atom') {
    const place = p[0] ?? Number.NaN;
    return Number.isFinite(place) ? { w, family, p, lo: place, hi: place, atom: true, fLo: 0, fHi: 1 } : null;
  }
  if (!CDF_FAMILIES.has(family) || p.some(Number.isNaN)) return null;
  const lo = boundOr(truncation?.[0], -Infinity);
  const hi = boundOr(truncation?.[1], Infinity);
  const fLo = Number.isFinite(lo) ? distributionCdf(family, p, lo) : 0;
  const fHi = Number.isFinite(hi) ? distributionCdf(family, p, hi) : 1;
  return { w, family, p, lo, hi, atom: false, fLo, fHi };
}

function boundOr(bound: unknown, open: number) {
  const value = bound === null || bound === undefined || bound === '' ? Number.NaN : Number(bound);
  return Number.isNaN(value) ? open : value;
}

function componentCdf({ family, p, lo, hi, atom, fLo, fHi }: PreparedComponent, x: number): number {
  if (atom) return x >= lo ? 1 : 0;
  if (x <= lo) return 0;
  if (x >= hi) return 1;
  const kept = fHi - fLo;
  if (!(kept > 0)) return x >= (lo + hi) / 2 ? 1 : 0;
  return Math.min(1, Math.max(0, (distributionCdf(family, p, x) - fLo) / kept));
}

function truncatedComponentDensity({ family, p, lo, hi, atom, fLo, fHi }: PreparedComponent, x: number) {
  const kept = fHi - fLo;
  return atom || x < lo || x > hi || !(kept > 0) ? 0 : componentDensity(family, p, x) / kept;
}

/** The density of a whole family; NaN for what has none. A Uniform leaves out its upper end, where the next piece starts. */
function componentDensity(family: string, params: readonly number[], x: number): number {
  if (family === 'Tabulated') return tabulatedDensity(params, x);
  if (family === 'Uniform') {
    const [low = 0, high = 0] = params;
    return high > low && x >= low && x < high ? 1 / (high - low) : 0;
  }
  const law = Object.hasOwn(DISTRIBUTIONS, family) ? DISTRIBUTIONS[family] : undefined;
  if (law?.kind !== 'continuous') return Number.NaN;
  const density = law.fn(x, params);
  return Number.isFinite(density) && density > 0 ? density : 0;
}

/** The range in which a whole family is drawn. */
function componentRange(family: string, params: readonly number[]): [number, number] {
  if (family === 'Tabulated') {
    const [start = Number.NaN, step = Number.NaN] = params;
    return [start, start + (params.length - 2) * step];
  }
  return Object.hasOwn(DISTRIBUTIONS, family)
    ? DISTRIBUTIONS[family]!.domain(params)
    : [Number.NaN, Number.NaN];
}

function drawnRange({ family, p, lo, hi }: PreparedComponent): [number, number] {
  const [from, to] = componentRange(family, p);
  return [Math.max(from, lo), Math.min(to, hi)];
}

function isRange(range: Range): range is readonly [number, number] {
  const [from, to] = range as [number, number];
  return Number.isFinite(from) && Number.isFinite(to) && from < to;
}

/** What a component of this little probability holds beyond its range is left out. */
const NEGLIGIBLE = 1e-16;

/** The range that holds all but a negligible tail of a component. */
function wideRange(component: PreparedComponent): [number, number] {
  let [from, to] = drawnRange(component);
  if (!isRange([from, to])) {
    from = Number.isFinite(component.lo) ? component.lo : -1;
    to = Number.isFinite(component.hi) ? component.hi : from + 2;
  }
  let step = Math.max(to - from, 1e-12);
  for (let i = 0; i < 400 && componentCdf(component, from) > NEGLIGIBLE; i++, step *= 2) from -= step;
  step = Math.max(to - from, 1e-12);
  for (let i = 0; i < 400 && 1 - componentCdf(component, to) > NEGLIGIBLE; i++, step *= 2) to += step;
  return [from, to];
}

/** Components whose own range gets points of its own, and how many. */
const DETAILED = 24;
const DETAIL_STEPS = 48;

/**
 * Points [x, density] for drawing the mixture, with extra ones where its main components lie, so that
 * their steps show. Without a range it covers the middle 99.9 % of all but the point masses.
 */
export function mixtureDensityCurve(form: Form, n = 200, range?: Range | null): [number, number][] | null {
  const law = mixtureLaw(form);
  const continuous = preparedComponents(form)?.filter(({ atom }) => !atom);
  if (!law || !continuous || !(law.continuousWeight > 0)) return null;
  const [from, to] =
    range && isRange(range)
      ? range
      : [quantileOf(continuous, law, 0.0005), quantileOf(continuous, law, 0.9995)];
  if (!(to > from)) return null;

  const places = evenly(from, to, n);
  const inside = (x: number) => x >= from && x <= to;
  const points = [...new Set([...places, ...detailPlaces(continuous).filter(inside)])]
    .sort((one, other) => one - other)
    .map((x): Point => [x, law.pdf(x)])
    .filter(([, density]) => Number.isFinite(density));
  return points.length >= 3 ? withSteepParts(points, law.pdf) : null;
}

type Point = [x: number, density: number];

/** Neighbours whose densities differ by more than this share of the peak get points between them. */
const STEEP = 0.1;
const MOST_HALVINGS = 8;

/** A law with a long tail rises and falls between a few of the points that are spread over all of it. */
function withSteepParts(points: Point[], pdf: (x: number) => number): Point[] {
  const step = STEEP * Math.max(...points.map(([, density]) => density));
  const between = (one: Point, other: Point, halvings: number): Point[] => {
    const x = (one[0] + other[0]) / 2;
    const middle: Point = [x, pdf(x)];
    const heights = [one[1], middle[1], other[1]];
    if (!halvings || Math.max(...heights) - Math.min(...heights) <= step) return [];
    return [...between(one, middle, halvings - 1), middle, ...between(middle, other, halvings - 1)];
  };
  return points.flatMap((point, i) => {
    const before = points[i - 1];
    const isSteep = before && Math.abs(point[1] - before[1]) > step;
    return isSteep ? [...between(before, point, MOST_HALVINGS), point] : [point];
  });
}

function evenly(from: number, to: number, steps: number) {
  return Array.from({ length: steps + 1 }, (_, i) => (i === steps ? to : from + (i * (to - from)) / steps));
}

/** Places over the ranges of the weightiest components, just inside each end where another one may meet it. */
function detailPlaces(components: readonly PreparedComponent[]) {
  const ranges = [...components]
    .sort((one, other) => other.w - one.w)
    .slice(0, DETAILED)
    .map(drawnRange)
    .filter(isRange);
  const all = components.map(drawnRange).filter(isRange);
  const outermost = [Math.min(...all.map(([from]) => from)), Math.max(...all.map(([, to]) => to))];
  return ranges.flatMap(([from, to]) => {
    const inset = 1e-9 * (to - from);
    return evenly(
      from === outermost[0] ? from : from + inset,
      to === outermost[1] ? to : to - inset,
      DETAIL_STEPS,
    );
  });
}

function quantileOf(
  components: readonly PreparedComponent[],
  range: { lo: number; hi: number },
  share: number,
) {
  const total = sumOfWeights(components);
  let low = range.lo;
  let high = range.hi;
  for (let i = 0; i < 200 && high - low >= 1e-13 * (1 + Math.abs(low) + Math.abs(high)); i++) {
    const middle = (low + high) / 2;
    const below = components.reduce(
      (sum, component) => sum + component.w * componentCdf(component, middle),
      0,
    );
    if (below >= share * total) high = middle;
    else low = middle;
  }
  return high;
}
