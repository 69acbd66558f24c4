import type { Distribution } from '../../common/results/distribution';
import { firstAbove, sortedByDigits } from './ascending';
import { drawnLogDensity } from './drawnDensity';

/** Draws of a numeric node in ascending order, those without a value left out. */
export interface SortedDraws {
  values: Float64Array;
  /** Share of all draws up to and with each; absent when all weigh alike. */
  upTo?: Float64Array;
  /** Where each stood in the column, as long as they are in this order. */
  places?: Uint32Array;
  /** Share of the weight that had no value. */
  missing: number;
  /** Of one run among others: what its draws weigh together. */
  weight?: number;
}

export function sortDraws(column: Float64Array, weights?: Float64Array): SortedDraws {
  const { values: sorted, order } = sortedByDigits(column);
  if (!weights) {
    let known = sorted.length;
    while (known > 0 && Number.isNaN(sorted[known - 1])) known--;
    const missing = column.length ? 1 - known / column.length : 0;
    return { values: sorted.subarray(0, known), places: order.subarray(0, known), missing };
  }
  const values = new Float64Array(order.length);
  const upTo = new Float64Array(order.length);
  const places = new Uint32Array(order.length);
  let count = 0;
  let sum = 0;
  let lost = 0;
  for (let i = 0; i < order.length; i++) {
    const weight = weights[order[i]];
    if (!(weight > 0)) continue;
    if (Number.isNaN(sorted[i])) {
      lost += weight;
      continue;
    }
    sum += weight;
    values[count] = sorted[i];
    places[count] = order[i];
    upTo[count++] = sum;
  }
  for (let i = 0; i < count; i++) upTo[i] /= sum;
  return {
    values: values.subarray(0, count),
    upTo: upTo.subarray(0, count),
    places: places.subarray(0, count),
    missing: lost / (lost + sum) || 0,
  };
}

/** The same draws with the other sign, so that the lower end is the upper one. */
export function negatedDraws({ values, upTo, missing }: SortedDraws): SortedDraws {
  const negated = values.slice().reverse();
  for (let i = 0; i < negated.length; i++) negated[i] = -negated[i];
  const shares = upTo?.map((_, i) => 1 - (upTo[upTo.length - 2 - i] ?? 0));
  return { values: negated, ...(shares && { upTo: shares }), missing };
}

/** The draws of each run of so many that stood one after another, without those that weigh nothing. */
export function runsOf({ values, upTo, places }: SortedDraws, runs: number, size: number): SortedDraws[] {
  const found = Array.from({ length: runs }, () => ({
    values: new Float64Array(size),
    upTo: upTo && new Float64Array(size),
    count: 0,
    sum: 0,
  }));
  for (let i = 0; i < values.length; i++) {
    const run = found[Math.floor(places![i] / size)];
    if (!run) continue;
    run.values[run.count] = values[i];
    if (upTo) {
      run.sum += upTo[i] - (i ? upTo[i - 1] : 0);
      run.upTo![run.count] = run.sum;
    }
    run.count++;
  }
  return found
    .filter(({ count }) => count > 0)
    .map(({ values: own, upTo: shares, count, sum }) => ({
      values: own.subarray(0, count),
      ...(shares && { upTo: shares.subarray(0, count).map((share) => share / sum), weight: sum }),
      missing: 0,
    }));
}

/**
 * The value below which a share of the draws lies: each draw stands at the middle of its weight, with straight lines
 * between. Whole numbers: the least one that reaches the share.
 */
export function drawsQuantile({ values, upTo }: SortedDraws, share: number, whole = false): number {
  const count = values.length;
  if (!count) return Number.NaN;
  if (!upTo) {
    if (whole) return values[Math.min(count - 1, Math.max(0, Math.ceil(share * count - 1e-9) - 1))];
    const place = share * count - 0.5;
    const i = Math.min(count - 1, Math.max(0, Math.floor(place)));
    return between(values, i, Math.min(1, Math.max(0, place - i)));
  }
  let low = 0;
  let high = count - 1;
  while (low < high) {
    const half = (low + high) >> 1;
    if ((whole ? upTo[half] * (1 + 1e-12) : middleOf(upTo, half)) >= share) high = half;
    else low = half + 1;
  }
  return whole ? values[low] : readingAt(values, upTo, low, share);
}

/** The values in the middle of so many even shares. */
export function evenReadings(draws: SortedDraws, count: number): Float64Array {
  const { values, upTo } = draws;
  if (!upTo && count === values.length) return values;
  const readings = new Float64Array(count);
  for (let i = 0, at = 0; i < count; i++) {
    const share = (i + 0.5) / count;
    if (upTo) while (at < values.length - 1 && middleOf(upTo, at) < share) at++;
    readings[i] = upTo ? readingAt(values, upTo, at, share) : drawsQuantile(draws, share);
  }
  return readings;
}

/** Where a draw stands among the weights of all. */
const middleOf = (upTo: Float64Array, i: number) => (upTo[i] + (i ? upTo[i - 1] : 0)) / 2;

/** The value at a share that the middle of the draw at `i` is the first to reach. */
function readingAt(values: Float64Array, upTo: Float64Array, i: number, share: number) {
  const to = middleOf(upTo, i);
  if (i === 0 || to < share) return values[i];
  const from = middleOf(upTo, i - 1);
  return between(values, i - 1, (share - from) / (to - from));
}

function between(values: Float64Array, i: number, part: number) {
  if (part <= 0 || i + 1 >= values.length || values[i] === values[i + 1]) return values[i];
  const mixed = values[i] + part * (values[i + 1] - values[i]);
  return Number.isNaN(mixed) ? values[i + 1] : mixed;
}

/** Weight of the draw at a place in the order, as a share of all. */
export function drawShare({ values, upTo }: SortedDraws, i: number): number {
  return upTo ? upTo[i] - (i ? upTo[i - 1] : 0) : 1 / values.length;
}

/** Share of the draws from one place in the order to before another. */
export function shareOfPlaces({ values, upTo }: SortedDraws, first: number, end: number): number {
  if (!(end > first)) return 0;
  return upTo ? upTo[end - 1] - (first ? upTo[first - 1] : 0) : (end - first) / values.length;
}

export function drawsDistribution(draws: SortedDraws, whole = false): Distribution {
  const { values } = draws;
  const count = values.length;
  const [mean, variance] = moments(draws);
  const quantile = (share: number) => drawsQuantile(draws, share, whole);
  const { mode, entropy } = whole ? wholeShape(draws, quantile) : smoothShape(quantile);
  const cdf = (x: number) => shareOfPlaces(draws, 0, firstAbove(values, x));
  let density: ((x: number) => number) | undefined;
  return {
    source: 'drawn',
    ...(whole && { discrete: true }),
    mean,
    variance,
    mode,
    entropy,
    lower: count ? values[0] : Number.NaN,
    upper: count ? values[count - 1] : Number.NaN,
    get effective() {
      return effectiveCount(draws);
    },
    quantile,
    cdf,
    above: (x) => Math.max(0, 1 - cdf(x)),
    mass(x) {
      const next = firstAbove(values, x);
      let place = next;
      while (values[place - 1] === x) place--;
      return shareOfPlaces(draws, place, next);
    },
    logDensity(x) {
      density ??= drawnLogDensity(
        { values, shareAt: (i) => drawShare(draws, i), effective: effectiveCount(draws) },
        { mean, variance, quantile },
      );
      return density(x);
    },
    tailMean(share) {
      const size = 1 - share;
      if (!(size > 0)) return quantile(1);
      let left = size;
      let sum = 0;
      for (let i = count - 1; i >= 0 && left > 0; i--) {
        const taken = Math.min(left, drawShare(draws, i));
        sum += taken * values[i];
        left -= taken;
      }
      return sum / (size - Math.max(0, left));
    },
  };
}

/** How many draws of equal weight would tell as much. */
function effectiveCount(draws: SortedDraws): number {
  const { values, upTo } = draws;
  if (!upTo) return values.length;
  let squares = 0;
  for (let i = 0; i < values.length; i++) squares += drawShare(draws, i) ** 2;
  return 1 / squares;
}

/** The share of the draws with a value that is infinite: these are left out of the moments. */
export function infiniteShare(draws: SortedDraws): number {
  const { values } = draws;
  let share = 0;
  for (let i = 0; values[i] === -Infinity; i++) share += drawShare(draws, i);
  for (let i = values.length - 1; values[i] === Infinity; i--) share += drawShare(draws, i);
  return share;
}

/** "Never" (an infinite value) counts in the percentiles and is left out of the moments. */
export function moments(draws: SortedDraws): [mean: number, variance: number] {
  const { values, upTo } = draws;
  let weight = 0;
  let mean = 0;
  let squares = 0;
  for (let i = 0; i < values.length; i++) {
    if (!Number.isFinite(values[i])) continue;
    const share = upTo ? drawShare(draws, i) : 1;
    if (!(share > 0)) continue;
    weight += share;
    const step = values[i] - mean;
    mean += (share / weight) * step;
    squares += share * step * (values[i] - mean);
  }
  return weight > 0 ? [mean, squares / weight] : [Number.NaN, Number.NaN];
}

/** A value that fewer draws have is the most frequent one by chance. */
const LEAST_AT_MODE = 30;

function wholeShape(draws: SortedDraws, quantile: (share: number) => number) {
  let mode = Number.NaN;
  let highest = 0;
  let entropy = 0;
  for (let i = 0; i < draws.values.length; ) {
    const value = draws.values[i];
    let share = 0;
    for (; draws.values[i] === value; i++) share += drawShare(draws, i);
    if (share > highest * (1 + 1e-9)) [highest, mode] = [share, value];
    if (share > 0) entropy -= share * Math.log(share);
  }
  return { mode: wholeMode(draws, quantile, { mode, highest }), entropy };
}

/** The value that most draws have, where it stands out; else the middle of where they lie closest. */
function wholeMode(
  { values }: SortedDraws,
  quantile: (share: number) => number,
  { mode, highest }: { mode: number; highest: number },
) {
  const { middle, width } = narrowestTenth(evenQuantiles(quantile));
  const expected = (0.1 * values.length) / (width + 1);
  const standsOut = highest * values.length > Math.max(LEAST_AT_MODE, expected + 4 * Math.sqrt(expected));
  return standsOut || !Number.isFinite(middle) ? mode : Math.round(middle);
}

/** The entropy is that of fifty even shares. */
function smoothShape(quantile: (share: number) => number) {
  const at = evenQuantiles(quantile);
  const entropy = at.slice(1).reduce((sum, end, i) => {
    const width = end - at[i];
    return width > 0 && width < Infinity ? sum + Math.log(width * STEPS) / STEPS : sum;
  }, 0);
  return { mode: narrowestTenth(at).middle, entropy };
}

const STEPS = 50;

function evenQuantiles(quantile: (share: number) => number): number[] {
  return Array.from({ length: STEPS + 1 }, (_, i) => quantile(i / STEPS));
}

/** Where the draws lie closest. */
function narrowestTenth(at: readonly number[]) {
  const span = STEPS / 10;
  const widths = at.slice(span).map((end, i) => end - at[i]);
  // Between infinite values there is no width.
  const width = Math.min(Infinity, ...widths.filter((each) => !Number.isNaN(each)));
  if (width === Infinity) return { middle: at[STEPS / 2], width };
  // Whole numbers often have several such places.
  const places = widths.flatMap((each, i) => (each === width ? [i] : []));
  const i = places[places.length >> 1];
  return { middle: (at[i] + at[i + span]) / 2, width };
}
