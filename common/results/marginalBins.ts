import type { Node } from '../document/documentTypes';
import { isContinuousNode } from '../document/nodePredicates';
import type { NodeResult, ResultValue } from '../document/resultTypes';
import { parseBound } from '../document/stateIntervals';

/** A numeric result read as bins on a value axis. */
export interface MarginalBins {
  /** One for each result value, in their order. */
  bins: MarginalBin[];
  /** The range that holds the mass. */
  vmin: number;
  vmax: number;
  maxMass: number;
  maxDensity: number;
  /** Mass that lies beyond all numbers, as of what never happens. */
  endless?: EndlessMass;
}

export interface EndlessMass {
  below: number;
  above: number;
}

export interface MarginalBin {
  lo: number;
  hi: number;
  mass: number;
  /** Mass per unit of width; for a point mass per unit of the distance to its neighbours. */
  density: number;
  /** The middle of the bin, or the place of the point mass. */
  x: number;
  point: boolean;
  /** The bin is one of many evenly placed point masses, widened to a cell. */
  lattice?: true;
  /** The bin holds whole numbers only, each of them from half below to half above it. */
  whole?: true;
  label: string;
}

interface Reading {
  integer?: MarginalBins | null;
  plain?: MarginalBins | null;
}

/** Results are never changed in place, so a list's identity says what was read. */
const readings = new WeakMap<readonly ResultValue[], Reading>();

/** The result's bins; null when it has none or its labels are no numbers. Each result is read once. */
export function marginalBins(
  resultValues: readonly ResultValue[] | null | undefined,
  integer = false,
): MarginalBins | null {
  if (!resultValues?.length) return null;
  const reading = readings.get(resultValues) ?? {};
  readings.set(resultValues, reading);
  const kind = integer ? 'integer' : 'plain';
  const known = reading[kind];
  return known === undefined ? (reading[kind] = buildMarginalBins(resultValues, integer)) : known;
}

/** Where the numbers of a node lie, also where its states are wider. */
export function numberBins(
  result: Pick<NodeResult, 'resultValues' | 'numbers'> | null | undefined,
  integer?: boolean,
): MarginalBins | null {
  return marginalBins(result?.numbers ?? result?.resultValues, integer);
}

/** So many point masses are the values of a sample on a grid, not single places of their own. */
const LATTICE_POINTS = 30;

export function buildMarginalBins(values: readonly ResultValue[], integer: boolean): MarginalBins | null {
  // What never happens has no place on the axis.
  const resultValues = values.filter((each) => !isEndless(each));
  const ends = resultValues.map(({ label }) => labelEnds(label));
  if (!ends.length || ends.some((pair) => pair.every(Number.isNaN))) return null;
  const finite = ends.flat().filter(Number.isFinite);
  const min = finite.length ? smallest(finite) : 0;
  const max = finite.length ? largest(finite) : 1;
  const width = max - min || Math.abs(min) || 1;
  const widening = integer ? 0.5 : 0;
  const total = resultValues.reduce((sum, { value }) => sum + (Number.isFinite(value) ? value : 0), 0);

  const bins = resultValues.map(({ label, value: mass }, i): MarginalBin => {
    const [low, high] = ends[i];
    const place = integer ? null : pointPlace(low, high, total > 0 && mass >= (1 - 1e-9) * total);
    if (place !== null) return { lo: place, hi: place, mass, density: mass, x: place, point: true, label };
    // As the engine reads an open end: else a mean or mode could lie beyond the last percentiles.
    const lo = (Number.isFinite(low) ? low : min - widthOf(ends[i + 1])) - widening;
    const hi = (Number.isFinite(high) ? high : max + widthOf(ends[i - 1])) + widening;
    const bin = { lo, hi, mass, density: densityOver(mass, hi - lo), x: (lo + hi) / 2, point: false, label };
    return integer ? { ...bin, whole: true } : bin;
  });
  return {
    ...withExtent(spreadPoints(bins, width)),
    ...(resultValues.length < values.length && { endless: endlessMass(values) }),
  };
}

function isEndless({ label }: ResultValue) {
  return Math.abs(parseBound(label)) === Number.POSITIVE_INFINITY;
}

export function endlessMass(values: readonly ResultValue[]): EndlessMass {
  const endless = { below: 0, above: 0 };
  for (const { label, value } of values.filter(isEndless))
    endless[parseBound(label) < 0 ? 'below' : 'above'] += value;
  return endless;
}

/** Of the share of runs without a finite number, that in which there is no value at all. */
export function valuelessShare(undefinedShare = 0, { below, above }: EndlessMass): number {
  const endless = below + above;
  if (endless >= 1) return 0;
  const share = (undefinedShare - endless) / (1 - endless);
  // Both shares are counted in their own way.
  return endless > 0 && share < 0.005 ? 0 : share;
}

function labelEnds(label: string): [low: number, high: number] {
  const parts = label.split(' - ');
  const [low, high] = parts.length === 2 ? parts : [label, label];
  return [parseBound(low), parseBound(high)];
}

/** An open end is as wide as the range beside it. */
function widthOf([low, high]: readonly [low: number, high: number] = [0, 1]) {
  const width = high - low;
  return width > 0 && width < Infinity ? width : 1;
}

/** Where a range is so narrow that it is one value; a zero may be the end of a tiny range that holds everything. */
function pointPlace(low: number, high: number, holdsAll: boolean): number | null {
  if (!Number.isFinite(low) || !Number.isFinite(high)) return null;
  const gap = Math.abs(high - low);
  if (holdsAll && (low === 0 || high === 0) && gap <= 1e-6) return 0;
  return gap <= 1e-6 * Math.max(Math.abs(low), Math.abs(high)) ? (low + high) / 2 : null;
}

function densityOver(mass: number, width: number) {
  return width > 0 ? mass / width : mass;
}

/** Point masses get a density by their distance; very many of them become cells side by side. */
function spreadPoints(bins: MarginalBin[], finiteWidth: number): MarginalBin[] {
  const points = bins.filter(({ point }) => point).sort((a, b) => a.x - b.x);
  if (points.length < 2) return bins;
  const lattice =
    points.length >= LATTICE_POINTS &&
    bins.every(({ point, mass }) => point || !(mass > 0)) &&
    isEven(points);
  const spread = new Map(
    points.map((bin, i) => {
      const before = i > 0 ? bin.x - points[i - 1].x : points[1].x - bin.x;
      const after = i < points.length - 1 ? points[i + 1].x - bin.x : before;
      const gap = (before + after) / 2;
      if (!lattice) return [bin, { ...bin, density: bin.mass / (gap || finiteWidth) }];
      const cell = { lo: bin.x - before / 2, hi: bin.x + after / 2, density: densityOver(bin.mass, gap) };
      return [bin, { ...bin, ...cell, point: false, lattice: true as const }];
    }),
  );
  return bins.map((bin) => spread.get(bin) ?? bin);
}

/** Nearly all mass has its neighbours as near as usual. */
function isEven(points: readonly MarginalBin[]): boolean {
  const gaps = points.slice(1).map(({ x }, i) => x - points[i].x);
  const usual = [...gaps].sort((a, b) => a - b)[gaps.length >> 1];
  const isApart = (i: number) => Math.max(gaps[i - 1] ?? 0, gaps[i] ?? 0) > 2 * usual;
  const [apart, all] = [points.filter((_, i) => isApart(i)), points].map((each) =>
    each.reduce((sum, { mass }) => sum + mass, 0),
  );
  return apart <= 0.1 * all;
}

function withExtent(bins: MarginalBin[]): MarginalBins {
  const first = bins.findIndex(({ mass }) => mass > 0);
  const held = first < 0 ? bins : bins.slice(first, bins.findLastIndex(({ mass }) => mass > 0) + 1);
  return {
    bins,
    vmin: smallest(held.map(({ lo, x }) => Math.min(lo, x))),
    vmax: largest(held.map(({ hi, x }) => Math.max(hi, x))),
    maxMass: largest([1e-9, ...bins.map(({ mass }) => mass)]),
    maxDensity: largest([1e-9, ...bins.map(({ density }) => density)]),
  };
}

// These pass over masses that are no numbers, and take more values than a call takes arguments.
function smallest(values: readonly number[]) {
  let least = Number.POSITIVE_INFINITY;
  for (const value of values) if (value < least) least = value;
  return least;
}

function largest(values: readonly number[]) {
  let most = Number.NEGATIVE_INFINITY;
  for (const value of values) if (value > most) most = value;
  return most;
}

/** The value below which the percent (0 to 100) of the mass lies. */
export function binsQuantile({ bins, vmax, endless }: MarginalBins, percent: number): number {
  const share = Math.min(1, Math.max(0, percent / 100));
  let before = endless?.below ?? 0;
  for (const [i, { lo, hi, mass, x, point, lattice, whole }] of bins.entries()) {
    // Rounding must not carry a share of exactly so much into the next bin.
    if (share <= before + mass + 1e-12 || i === bins.length - 1) {
      if (point || lattice || hi <= lo) return x;
      const part = mass > 0 ? Math.min(1, Math.max(0, (share - before) / mass)) : 0;
      const value = lo + part * (hi - lo);
      // The least whole number that reaches the share.
      return whole ? Math.max(Math.ceil(lo), Math.ceil(value - 0.5 - 1e-9)) + 0 : value;
    }
    before += mass;
  }
  return vmax;
}

/** The percent (0 to 100) of the mass at or below the value. */
export function binsPercentile({ bins }: Pick<MarginalBins, 'bins'>, value: number): number {
  const below = bins.reduce((sum, { lo, hi, mass, x, point, lattice, whole }) => {
    if (point || lattice || hi <= lo) return value >= x ? sum + mass : sum;
    const reached = whole ? Math.floor(value) + 0.5 : value;
    return sum + mass * Math.min(1, Math.max(0, (reached - lo) / (hi - lo)));
  }, 0);
  return Math.min(100, Math.max(0, 100 * below));
}

/** An observed number as a result, so that it can be drawn as a point mass. */
export function pointResultValues(node: Node, value: unknown): ResultValue[] | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return isContinuousNode(node) && typeof number === 'number' && Number.isFinite(number)
    ? [{ label: String(number), value: 1 }]
    : null;
}
