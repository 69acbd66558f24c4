import type { CurvePoint, LawPicture, SummaryStatistics } from '../../../common/document/resultTypes';
import { cutLine, shareBetween } from '../../../common/results/lawPicture';
import type { MarginalBin } from '../../../common/results/marginalBins';
import { drawnHeight } from '../../kit/charts/drawnHeight';
import { dashesApart } from '../../kit/charts/seriesPalette';
import { automaticRange, leftOut, logRange, pictureOn, type ValueRange } from './chartAxis';
import { labelRoom, valueTicks } from './marginalChartTicks';
import { LOG_DENSITY_DECADES } from './numberFormats';
import { hasFewNumbers, type Pin, STRAY, seenPicture } from './seenPicture';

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

/** A result as charts draw it. */
export interface DrawnResult {
  picture: LawPicture;
  /** The result's own ranges: the bars of a histogram, and percentiles where the statistics tell none. */
  bins: readonly MarginalBin[];
  summaryStatistics?: SummaryStatistics;
}

/** The distribution of a further case. */
export interface ChartSeries extends DrawnResult {
  key: string;
  label: string;
  color: string;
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
  /** For the page around the chart, which then says what the axis leaves out. */
  note?: string;
}

export interface MarginalChartProps extends DrawnResult {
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
  /** The range that the user chose; without it the chart finds one for all that it shows. */
  range?: ValueRange;
  /** Values beyond them can't be. */
  axisMin?: number;
  axisMax?: number;
  integer?: boolean;
}

/** One distribution of the chart, ready to be drawn. */
export interface DrawnDistribution {
  picture: LawPicture;
  pins: Pin[];
  line: CurvePoint[];
  bars: MarginalBin[];
  bins: readonly MarginalBin[];
  color: string;
  /** Of its line, where another has the same colour. */
  dash?: string;
  label?: string;
  statistics?: SummaryStatistics;
}

export interface ChartScales {
  /** The main distribution first. */
  distributions: DrawnDistribution[];
  /** There is more than one. */
  several: boolean;
  vertical: boolean;
  compact: boolean;
  framed: boolean;
  left: number;
  right: number;
  top: number;
  bottom: number;
  /** Room for the value axis. */
  axisBand: number;
  /** The values that the axis is there for; beside them may be a little room. */
  range: ValueRange;
  /** The part of the probability that lies below and above it, where that is worth saying. */
  leftOut: readonly [below: number, above: number];
  hasDensity: boolean;
  /** The range is one value. */
  degenerate: boolean;
  /** The axis is logarithmic. */
  isLog: boolean;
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

type ScaledProps = MarginalChartProps & { frame?: ChartFrame };

/** Where everything of a chart lies: one axis and one scale for all its cases. `framed`: with the rules of fixed axes. */
export function marginalChartScales(
  props: ScaledProps,
  framed = false,
  /** Kept free above the plot. */
  headroom = 0,
): ChartScales {
  const { frame, series = [] } = props;
  const look = { ...props, logX: props.logX || frame?.log };
  const pictures = [props, ...series].map((each) => pictureOn(each, look));
  const { range, isLog } = axisOf(props, pictures);
  const [lo, hi] = range;
  const degenerate = !(hi > lo + 1e-9 * Math.max(Math.abs(lo), Math.abs(hi)));
  const distributions = drawnDistributions(props, pictures, range, isLog);

  const [domainLo, domainHi] = isLog ? range : domainOf(props, range, distributions, degenerate, framed);
  const share = isLog
    ? (value: number) => (value > 0 ? clamped(Math.log(value / lo) / Math.log(hi / lo)) : 0)
    : (value: number) => (value - domainLo) / (domainHi - domainLo || 1);
  const hasDensity = distributions[0].line.length > 0 || distributions[0].bars.length > 0;
  const plot = plotRectangle(props, hasDensity, headroom);
  const { vertical, right, top, bottom } = plot;
  const place = vertical
    ? (value: number) => plot.left + share(value) * (right - plot.left)
    : (value: number) => bottom - share(value) * (bottom - top);
  const axis = { range, isLog, degenerate, vertical, compact: !!props.compact, place };
  // Up the side labels take the room that they need.
  const left = vertical ? plot.left : Math.max(plot.left, labelRoom(valueTicks(props, axis), axis));
  const extent = 0.96 * (vertical ? bottom - top : right - left);
  return {
    ...plot,
    ...axis,
    left,
    ...heightScales(props, distributions, [domainLo, domainHi], share, extent),
    // Where the page says it, the chart does not.
    leftOut: frame?.note === undefined ? leftOut(pictures, range) : [0, 0],
    several: distributions.length > 1,
    distributions,
    framed,
    hasDensity,
    valueAt: isLog ? (part) => lo * (hi / lo) ** part : (part) => domainLo + part * (domainHi - domainLo),
  };
}

/** What is drawn of each law: single values, and a line or bars. */
function drawnDistributions(
  { series = [], focusLabel, ...main }: ScaledProps,
  pictures: readonly LawPicture[],
  range: ValueRange,
  isLog: boolean,
): DrawnDistribution[] {
  const { mode, logY, frame, integer } = main;
  const all = [{ ...main, label: focusLabel }, ...series];
  const dashes = dashesApart(all.map(({ color }) => color));
  const singly = isCount(pictures) && pictures.every(hasFewNumbers);
  const isPlain = !isLog && !logY;
  return all.map(({ bins, color, label, summaryStatistics: statistics }, i) => {
    const drawn = { picture: pictures[i], bins, color, label, statistics, dash: dashes[i] };
    // Numbers of which only some come have no bars: these would be of very different widths.
    const isHistogram = mode === 'histogram' && (integer || pictures[i].curve.length > 0);
    const { pins, line } = seenPicture(pictures[i], isPlain ? range : undefined, singly && !isHistogram);
    if (isHistogram) {
      const humps = pins.filter(({ x }) => !pictures[i].points.some(([own]) => own === x));
      const own = statistics?.exactForm ? withoutTails(bins, pictures[i], integer) : bins;
      return { ...drawn, ...barsIn(own, humps, range), line: [] };
    }
    const bow = isPlain ? line : bowed(line, isLog);
    return { ...drawn, pins, line: frame?.log && isLog ? timesValue(bow) : bow, bars: [] };
  });
}

/** Only whole numbers or single values are possible. */
function isCount(pictures: readonly LawPicture[]) {
  return pictures.every(({ step, curve }) => step || !curve.length);
}

/** One scale for the densities of all cases, and one for their single values; for counts, whose heights are chances, the same. */
function heightScales(
  { mode, logY = false }: MarginalChartProps,
  distributions: readonly DrawnDistribution[],
  [from, to]: ValueRange,
  share: (value: number) => number,
  extent: number,
): Pick<ChartScales, 'densityTop' | 'densityFloor' | 'densityLength' | 'massLength'> {
  const seen = distributions.map(({ line, bars }) => [...cutLine(line, from, to), ...bars.flatMap(barTop)]);
  // A rise that is narrow among the values may be wide on a logarithmic axis.
  const tops = seen.map((line) => drawnHeight(line.map(([x, height]): CurvePoint => [share(x), height])));
  const heights = seen.flatMap((line) => line.map(([, height]) => height));
  const highest = heights.reduce((most, height) => Math.max(most, height), 0);
  const lineTop = Math.min(highest, (logY ? MOST_CUT : 1) * Math.max(...tops));

  const pins = distributions.flatMap((each) => each.pins);
  const masses = pins.map(({ mass }) => mass);
  const mostLikely = masses.reduce((most, mass) => Math.max(most, mass), 0);
  const isOne =
    mode === 'line' &&
    isCount(distributions.map(({ picture }) => picture)) &&
    !pins.some(({ about }) => about) &&
    lineTop >= LEAST_LINE * mostLikely;
  const densityTop = isOne ? Math.max(lineTop, mostLikely) : lineTop;
  const density = lengthScale(densityTop, heights, logY, extent);
  // Beside a curve, which has a scale of its own, only the whole probability tells how much a single value has.
  const mass = isOne ? density : lengthScale(heights.length ? 1 : mostLikely, masses, logY, extent);
  return { densityTop, densityFloor: density.floor, densityLength: density.length, massLength: mass.length };
}

const barTop = ({ lo, hi, density }: MarginalBin): CurvePoint[] => [
  [lo, 0],
  [lo, density],
  [hi, density],
  [hi, 0],
];

/** A logarithmic scale has room for more of a rise without end, so many times as high as a plain one. */
const MOST_CUT = 1000;
/** A lower line would not be seen beside pins on the same scale. */
const LEAST_LINE = 0.08;

const clamped = (share: number) => Math.min(1, Math.max(0, share));
const isNumber = (value: number | null | undefined): value is number => Number.isFinite(value);

/** The ends of the value axis, and whether it is logarithmic. */
function axisOf(props: ScaledProps, pictures: readonly LawPicture[]): { range: ValueRange; isLog: boolean } {
  const { frame, logX } = props;
  const fixed = frame ? ([frame.lo, frame.hi] as const) : props.range;
  const isWanted = frame ? frame.log : logX;
  if (fixed) return { range: fixed, isLog: !!isWanted && fixed[0] > 0 && fixed[1] > fixed[0] };
  const own = automaticRange([props, ...(props.series ?? [])], props);
  const isLog = !!logX && !!logRange(pictures);
  const marks = markedValues(props).filter((value) => !isLog || value > 0);
  return { range: isLog ? holding(own, marks) : boundRange(holding(own, marks), props), isLog };
}

/** Every line, band and mark that is switched on has its place on the axis. */
function markedValues({ overlay = {}, caseMarkers = [], observed = [] }: MarginalChartProps): number[] {
  const { mean, median, mode, cursor, band = [], refLines = [] } = overlay;
  const marks = [...refLines, ...caseMarkers, ...observed].map(({ value }) => value);
  return [mean, median, mode, cursor, ...band, ...marks].filter(isNumber);
}

function holding([lo, hi]: ValueRange, values: readonly number[]): ValueRange {
  return [Math.min(lo, ...values), Math.max(hi, ...values)];
}

/** The axis begins and ends at what is possible where that is near. */
function boundRange([lo, hi]: ValueRange, { axisMin, axisMax }: MarginalChartProps): ValueRange {
  const near = 0.05 * (hi - lo);
  return [
    isNumber(axisMin) && lo > axisMin && lo - axisMin <= near ? axisMin : lo,
    isNumber(axisMax) && hi < axisMax && axisMax - hi <= near ? axisMax : hi,
  ];
}

/** The range with a little room beside a pin at its end; on a fixed axis it stands on the edge. */
function domainOf(
  { frame, range: chosen }: ScaledProps,
  [lo, hi]: ValueRange,
  distributions: readonly Pick<DrawnDistribution, 'pins'>[],
  degenerate: boolean,
  framed: boolean,
): ValueRange {
  if (degenerate) return [lo - (0.5 * Math.abs(lo) || 1), hi + (0.5 * Math.abs(hi) || 1)];
  if (frame || chosen || framed) return [lo, hi];
  const room = 0.04 * (hi - lo);
  const hasPinNear = (end: number) =>
    distributions.some(({ pins }) => pins.some(({ x }) => Math.abs(x - end) < room));
  return [hasPinNear(lo) ? lo - room : lo, hasPinNear(hi) ? hi + room : hi];
}

/** The outer ranges of an exact law are told with all that lies beyond them: their bars stand on their own part of it. */
function withoutTails(bins: readonly MarginalBin[], picture: LawPicture, integer?: boolean): MarginalBin[] {
  const ranges = bins.filter(({ point }) => !point);
  const law = integer ? picture : { ...picture, points: [] };
  return bins.map((bin) => {
    if (bin !== ranges[0] && bin !== ranges.at(-1)) return bin;
    const own = shareBetween(law, bin.lo, bin.hi) / (bin.hi - bin.lo);
    return { ...bin, density: Math.min(bin.density, own) };
  });
}

/** So narrow on the axis, a bar has no area to be seen. */
const NARROW_BAR = 0.025;

/** The bars of a histogram, and its single values. A hump whose bars are too narrow is a pin here too. */
function barsIn(bins: readonly MarginalBin[], humps: readonly Pin[], [lo, hi]: ValueRange) {
  const held = bins.filter(({ mass }) => mass > 0);
  const bars = held.filter((bin) => !bin.point && bin.hi > lo && bin.lo < hi);
  const room = NARROW_BAR * (hi - lo);
  const isNarrow = (bar: MarginalBin) => bar.hi - bar.lo < room;
  const pins = humps.filter(({ x }) => bars.every((bar) => x < bar.lo || x > bar.hi || isNarrow(bar)));
  const isNear = (bar: MarginalBin) => pins.some(({ x }) => x > bar.lo - room && x < bar.hi + room);
  const [near, others] = [bars.filter(isNear), bars.filter((bar) => !isNear(bar))];
  const highest = others.reduce((most, { density }) => Math.max(most, density), 0);
  const seen = [...others, ...near.filter((bar) => !isNarrow(bar) || bar.density < highest)];
  const isStray = pins.length > 0 && seen.reduce((sum, { mass }) => sum + mass, 0) < STRAY;
  return {
    pins: [...held.filter(({ point }) => point).map(({ x, mass }): Pin => ({ x, mass })), ...pins],
    bars: isStray ? [] : seen,
  };
}

/** Places between two on a straight piece: it is a bow where an axis is logarithmic. */
const PLACES_IN_BOW = 12;

function bowed(line: readonly CurvePoint[], isLog: boolean): CurvePoint[] {
  return line.flatMap((end, i) => {
    const [from, to] = [line[i - 1]?.[0] ?? end[0], end[0]];
    if (!(to > from)) return [end];
    const places = Array.from({ length: PLACES_IN_BOW }, (_, k) => (k + 1) / PLACES_IN_BOW);
    const at = (part: number) => (isLog && from > 0 ? from * (to / from) ** part : from + part * (to - from));
    return places.map((part): CurvePoint => {
      if (part === 1) return end;
      const x = at(part);
      return [x, line[i - 1][1] + ((end[1] - line[i - 1][1]) * (x - from)) / (to - from)];
    });
  });
}

function timesValue(line: readonly CurvePoint[]): CurvePoint[] {
  return line.map(([x, density]) => [x, x > 0 ? x * density : 0]);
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

/** Heights from the base line; a logarithmic scale ends some decades below its top. */
function lengthScale(top: number, values: readonly number[], log: boolean, extent: number) {
  if (!log || !(top > 0)) return { length: (value: number) => Math.min(1, value / (top || 1)) * extent };
  const least = values.reduce((low, value) => (value > 0 && value < low ? value : low), top);
  const highest = Math.log10(top);
  // An even law has a height too.
  const lowest = Math.min(Math.log10(least), highest - 0.3);
  const floor = Math.floor(Math.max(lowest, highest - LOG_DENSITY_DECADES));
  const decades = Math.max(1e-9, highest - floor);
  return {
    floor,
    length: (value: number) => (value > 0 ? clamped((Math.log10(value) - floor) / decades) * extent : 0),
  };
}
