import type { CurveShape, SummaryStatistics } from '../../../common/document/resultTypes';
import { type Curve, curveOrUndefined } from '../../../common/results/densityCurves';
import type { MarginalBin } from '../../../common/results/marginalBins';
import { lacksSamplingError } from '../../../common/results/resultTexts';
import { drawnHeight } from '../../kit/charts/drawnHeight';
import { dashesApart } from '../../kit/charts/seriesPalette';
import {
  axisSlack,
  distributionOutline,
  type OutlineSource,
  type OutlineSpace,
  shapeOverlay,
} from './distributionOutline';
import { LOG_DENSITY_DECADES } from './numberFormats';

/** What is marked over the distribution, by value. */
export interface ChartOverlay {
  /** A shaded stretch. */
  band?: readonly [lo: number, hi: number];
  mean?: number;
  median?: number;
  mode?: number;
  cursor?: number;
  cursorLabel?: string;
  refLines?: readonly { value: number; label?: string }[];
}

/** The distribution of a further case. */
export interface ChartSeries {
  key: string;
  label: string;
  color: string;
  bins: MarginalBin[];
  smoothCurve?: Curve;
  summaryStatistics?: SummaryStatistics;
  shape?: CurveShape | null;
}

export interface ChartMarker {
  value: number;
  color: string;
}

/** A fixed axis. On a logarithmic one densities are drawn as x·f(x), so that areas stay probabilities. */
export interface ChartFrame {
  lo: number;
  hi: number;
  log?: boolean;
  /** Nothing lies beyond it. */
  whole?: boolean;
  /** For the page around the chart. */
  note?: string;
}

export interface MarginalChartProps {
  bins: MarginalBin[];
  /** The range of values of everything drawn. */
  vmin: number;
  vmax: number;
  maxMass: number;
  /** The top of the scale when no bin in the range has a density. */
  maxDensity: number;
  mode: 'line' | 'histogram';
  /** "vertical": values along the bottom; else they go up the left side. */
  orientation: 'vertical' | 'horizontal';
  color: string;
  filled?: boolean;
  width: number;
  height: number;
  /** For cards: no axes, legend or caption, and smaller in all. */
  compact?: boolean;
  overlay?: ChartOverlay;
  caption?: string;
  footer?: readonly string[];
  series?: readonly ChartSeries[];
  /** Names the main distribution beside series. */
  focusLabel?: string;
  caseMarkers?: readonly ChartMarker[];
  observed?: readonly ChartMarker[];
  /** Figures follow the pointer. */
  hover?: boolean;
  logY?: boolean;
  logX?: boolean;
  smoothCurve?: Curve;
  /** Values beyond them can't be. */
  axisMin?: number;
  axisMax?: number;
  shape?: CurveShape | null;
  integer?: boolean;
  summaryStatistics?: SummaryStatistics;
}

/** One distribution of the chart, ready to be drawn. */
export interface DrawnDistribution extends OutlineSource {
  bins: MarginalBin[];
  color: string;
  /** Of its line, where another has the same colour. */
  dash?: string;
  label?: string;
  statistics?: SummaryStatistics;
}

export interface ChartScales extends OutlineSpace {
  /** The main distribution first. */
  distributions: DrawnDistribution[];
  /** There is more than one. */
  several: boolean;
  /** Of the bins in the range. */
  peakDensity: number;
  vertical: boolean;
  compact: boolean;
  left: number;
  right: number;
  top: number;
  bottom: number;
  /** Room for the value axis. */
  axisBand: number;
  hasDensity: boolean;
  /** The range is one value. */
  degenerate: boolean;
  /** The ends of a logarithmic value axis. */
  logRange?: readonly [number, number];
  densityTop: number;
  /** The lowest power of ten of a logarithmic density axis. */
  densityFloor?: number;
  /** The position of a value along its axis. */
  place(value: number): number;
  /** The value at a share of the axis. */
  valueAt(share: number): number;
  /** Pixels above the base line. */
  densityLength(density: number): number;
  massLength(mass: number): number;
}

/** Where everything of a chart lies. `framed` is absent for a chart without the rules of fixed axes. */
export function marginalChartScales(
  props: MarginalChartProps,
  framed?: { frame?: ChartFrame },
  /** Kept free above the plot. */
  headroom = 0,
): ChartScales {
  const { vmin, vmax, mode, logY = false, maxMass, maxDensity } = props;
  const distributions = drawnDistributions(props, framed?.frame);
  const [main] = distributions;
  const hasDensity = main.bins.some(isSpread);
  const plot = plotRectangle(props, hasDensity, headroom);
  const { vertical, left, right, top, bottom } = plot;
  const degenerate = !(vmax > vmin + 1e-9 * Math.max(Math.abs(vmin), Math.abs(vmax)));

  const inRange = distributions.flatMap(({ bins }) =>
    bins.filter((bin) => isSpread(bin) && bin.hi > vmin && bin.lo < vmax),
  );
  const peakDensity = inRange.length
    ? inRange.reduce((most, { density }) => Math.max(most, density), 0)
    : maxDensity;

  const logRange = logAxisRange(props, degenerate, framed?.frame);
  const [domainLo, domainHi] = logRange ?? valueDomain(props, distributions, peakDensity, degenerate, framed);
  const space: OutlineSpace = {
    ...{ domainLo, domainHi },
    axisMin: finite(props.axisMin),
    axisMax: finite(props.axisMax),
    framed: !!framed,
  };
  const domainSpan = domainHi - domainLo || 1;
  const share = logRange
    ? (value: number) => (value > 0 ? clamped(logShare(value, logRange)) : 0)
    : (value: number) => (value - domainLo) / domainSpan;
  const densityTop =
    logY || mode === 'histogram' ? peakDensity : highestDrawn(distributions, space, share) || peakDensity;

  const extent = 0.96 * (vertical ? bottom - top : right - left);
  const densities = main.bins.filter(isSpread).map(({ density }) => density);
  const masses = main.bins.filter(({ point }) => point).map(({ mass }) => mass);
  const density = lengthScale(densityTop, densities, logY, extent);
  // Beside a curve, which has a scale of its own, only the whole probability tells how much a single value has.
  const massTop = distributions.some(({ bins }) => bins.some(isSpread)) ? 1 : maxMass;
  return {
    ...plot,
    ...space,
    peakDensity,
    several: distributions.length > 1,
    distributions,
    compact: !!props.compact,
    hasDensity,
    degenerate,
    logRange,
    densityTop,
    densityFloor: density.floor,
    place: vertical
      ? (value) => left + share(value) * (right - left)
      : (value) => bottom - share(value) * (bottom - top),
    valueAt: logRange
      ? (part) => 10 ** (Math.log10(logRange[0]) + part * Math.log10(logRange[1] / logRange[0]))
      : (part) => domainLo + part * domainSpan,
    densityLength: density.length,
    massLength: lengthScale(massTop, masses, logY, extent).length,
  };
}

/** A bin that has an area to draw. */
export function isSpread({ point, mass }: MarginalBin): boolean {
  return !point && mass > 0;
}

const clamped = (share: number) => Math.min(1, Math.max(0, share));
const finite = (value: number | null | undefined) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

function drawnDistributions(props: MarginalChartProps, frame?: ChartFrame): DrawnDistribution[] {
  const { mode, logY, integer, focusLabel, series = [] } = props;
  const weighted = !!frame?.log && frame.lo > 0;
  const showsValues = mode === 'line' && integer && fewValuesAsPoints(props.bins);
  const all = [{ ...props, label: focusLabel }, ...series];
  const dashes = dashesApart(all.map(({ color }) => color));
  return all.map((each, i) => {
    // Beside single values, another case's curve would have a scale of its own.
    const values = showsValues ? fewValuesAsPoints(each.bins) : straysAsPoints(each.bins);
    const bins = values ?? each.bins;
    const curve = values ? undefined : curveOrUndefined(each.smoothCurve);
    return {
      bins,
      color: each.color,
      dash: dashes[i],
      label: each.label,
      statistics: each.summaryStatistics,
      curve: weighted ? timesValue(curve) : curve,
      shape: logY || mode !== 'line' ? {} : shapeOverlay(each.shape, bins),
      exact: lacksSamplingError(each.summaryStatistics),
    };
  });
}

/** A count has a long tail of values that are as good as impossible. */
const LEAST_COUNTED = 0.001;

/** An integer result of up to ten values shows each value by itself. */
function fewValuesAsPoints(bins: MarginalBin[]): MarginalBin[] | null {
  const spread = bins.filter(isSpread);
  const few = spread.length >= 1 && spread.filter(({ mass }) => mass >= LEAST_COUNTED).length <= 10;
  if (!few || spread.some(({ lo, hi }) => hi - lo > 1 + 1e-9)) return null;
  return bins.map(asPoint);
}

function asPoint(bin: MarginalBin): MarginalBin {
  const x = (bin.lo + bin.hi) / 2;
  return bin.point ? bin : { ...bin, lo: x, hi: x, x, point: true, density: bin.mass };
}

const MANY_POINTS = 10;
const MOST_STRAYS = 0.05;

/** Among many single values, the little that lies between them would stand as high as they do, by its own scale. */
function straysAsPoints(bins: MarginalBin[]): MarginalBin[] | null {
  const massOf = (some: MarginalBin[]) => some.reduce((sum, { mass }) => sum + mass, 0);
  const spread = bins.filter(isSpread);
  const isStray = spread.length > 0 && massOf(spread) <= MOST_STRAYS * massOf(bins);
  return isStray && bins.filter(({ point }) => point).length >= MANY_POINTS ? bins.map(asPoint) : null;
}

function timesValue(curve: Curve | undefined): Curve | undefined {
  return curve?.map(([x, density]) => [x, x > 0 ? x * density : 0]);
}

function plotRectangle(
  { compact, width, height, orientation, caption, footer = [] }: MarginalChartProps,
  hasDensity: boolean,
  headroom: number,
) {
  const vertical = orientation === 'vertical';
  const side = compact ? 6 : 30;
  const top = compact ? 6 : 10;
  const axisBand = vertical ? (compact ? 12 : 18) : compact ? 26 : 34;
  const densityLabels = !compact && vertical && hasDensity ? 38 : 0;
  const words = (caption ? 15 : 0) + 13 * footer.length;
  const captionRoom = !compact && words ? words + 4 : 0;
  return {
    vertical,
    axisBand,
    left: vertical ? side + densityLabels : axisBand + side,
    right: width - side,
    top: top + headroom,
    bottom: height - (vertical ? axisBand : side) - top - captionRoom,
  };
}

/** The height that the axis has to reach: of the lines, without what rises beyond reading. */
function highestDrawn(
  distributions: DrawnDistribution[],
  space: OutlineSpace,
  share: (value: number) => number,
) {
  const heights = distributions.map((distribution) => {
    const line = distributionOutline(distribution, space) ?? [];
    // A rise that is narrow among the values may be wide on a logarithmic axis.
    return drawnHeight(line.map(([x, density]): Curve[number] => [share(x), density]));
  });
  return Math.max(...heights);
}

/** The ends of a linear value axis: the range with room beside it where the distribution needs some. */
function valueDomain(
  { vmin, vmax, ...props }: MarginalChartProps,
  distributions: DrawnDistribution[],
  peakDensity: number,
  degenerate: boolean,
  framed?: { frame?: ChartFrame },
): [lo: number, hi: number] {
  const [axisMin, axisMax] = [finite(props.axisMin), finite(props.axisMax)];
  const span = vmax - vmin || 1;
  const slack = axisSlack(vmin, vmax);
  const points = distributions.flatMap(({ bins }) => bins.filter(({ point, mass }) => point && mass > 0));
  const atStart = points.some(({ x }) => Math.abs(x - vmin) <= slack);
  const atEnd = points.some(({ x }) => Math.abs(x - vmax) <= slack);

  let [lo, hi] = [vmin - (0.5 * Math.abs(vmin) || 1), vmax + (0.5 * Math.abs(vmax) || 1)];
  if (!degenerate) {
    const held = distributions.flatMap(({ bins }) => bins.filter(({ mass }) => mass > 0));
    const [before, after] = tailPads(distributions[0].bins, span, peakDensity);
    const curves = distributions.flatMap(({ curve }) => (curve ? [curve] : []));
    const reachLo = Math.max(Math.min(...curves.map((curve) => curve[0][0])), vmin - 0.4 * span);
    const reachHi = Math.min(Math.max(...curves.map((curve) => curve.at(-1)![0])), vmax + 0.4 * span);
    lo = vmin - (atStart ? 0.08 * span : 0);
    hi = vmax + (atEnd ? 0.08 * span : 0);
    // Where the range cuts the picture, it ends there.
    if (!held.some((bin) => bin.lo < vmin - slack)) lo = Math.min(lo, vmin - before, reachLo);
    if (!held.some((bin) => bin.hi > vmax + slack)) hi = Math.max(hi, vmax + after, reachHi);
  }
  const frame = framed?.frame;
  if (frame && !frame.log) [lo, hi] = [frame.lo, frame.hi];
  else {
    // A bound takes away added room, never data; a point mass on it keeps a little.
    const gap = degenerate ? 0 : 0.04 * span;
    if (axisMin !== undefined) lo = Math.min(vmin - (atStart ? gap : 0), Math.max(lo, axisMin));
    if (axisMax !== undefined) hi = Math.max(vmax + (atEnd ? gap : 0), Math.min(hi, axisMax));
  }
  if (!framed) return [lo, hi];
  if (axisMin !== undefined && !(degenerate && vmin <= axisMin)) lo = Math.max(lo, axisMin);
  if (axisMax !== undefined && !(degenerate && vmax >= axisMax)) hi = Math.min(hi, axisMax);
  return [lo, hi];
}

/** Room beyond the outer bins: little for a tail that has died away, most for one that is cut off low. */
function tailPads(
  bins: readonly MarginalBin[],
  span: number,
  peakDensity: number,
): [before: number, after: number] {
  const spread = bins.filter(isSpread).sort((a, b) => a.x - b.x);
  if (!spread.length) return [0, 0];
  if (isIrregular(spread)) return [0.02 * span, 0.02 * span];
  const pad = ({ density }: MarginalBin) => {
    const height = Math.min(1, density / Math.max(peakDensity, 1e-12));
    const weight = height <= 0.2 ? height / 0.2 : Math.max(0, (0.55 - height) / 0.35);
    return span * (0.03 + 0.11 * weight);
  };
  const first = spread.reduce((least, bin) => (bin.lo < least.lo ? bin : least));
  const last = spread.reduce((most, bin) => (bin.hi > most.hi ? bin : most));
  return [pad(first), pad(last)];
}

/** One bin stands far above its neighbours, or is far wider than the others. */
function isIrregular(spread: readonly MarginalBin[]) {
  const widths = spread
    .map(({ lo, hi }) => hi - lo)
    .filter((width) => width > 0)
    .sort((a, b) => a - b);
  const median = widths[Math.floor(widths.length / 2)] ?? 0;
  return spread.some(({ density, lo, hi }, i) => {
    const neighbour = Math.max(spread[i - 1]?.density ?? 0, spread[i + 1]?.density ?? 0, 1e-12);
    return (density > 0 && density >= 3 * neighbour) || (median > 0 && hi - lo > 3 * median);
  });
}

function logAxisRange(
  { logX, vmin, vmax }: MarginalChartProps,
  degenerate: boolean,
  frame?: ChartFrame,
): readonly [number, number] | undefined {
  if (frame) return frame.log && frame.lo > 0 && frame.hi > frame.lo ? [frame.lo, frame.hi] : undefined;
  return logX && vmin > 0 && !degenerate ? [vmin, vmax] : undefined;
}

function logShare(value: number, [from, to]: readonly [number, number]) {
  return Math.log10(value / from) / Math.max(1e-9, Math.log10(to / from));
}

/** Heights from the base line; a logarithmic scale ends some decades below its top. */
function lengthScale(top: number, values: readonly number[], log: boolean, extent: number) {
  if (!log || !(top > 0)) return { length: (value: number) => Math.min(1, value / (top || 1)) * extent };
  const least = values.reduce((low, value) => (value > 0 && value < low ? value : low), top);
  const highest = Math.log10(top);
  const floor = Math.floor(Math.max(Math.log10(least), highest - LOG_DENSITY_DECADES));
  const decades = Math.max(1e-9, highest - floor);
  return {
    floor,
    length: (value: number) => (value > 0 ? clamped((Math.log10(value) - floor) / decades) * extent : 0),
  };
}
