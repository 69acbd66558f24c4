/*
 * Turns an exact result, either a list of values with probabilities or a weighted mixture of laws,
 * into one Distribution. A list goes straight to rangesDistribution; the components of a mixture
 * become parts with a common set of functions, whose figures are summed by share. Quantiles of
 * several parts have no such sum and come from inverting the joint cdf. Mode and entropy are read
 * off a scan of the density, done on first request and kept in the closure.
 */
import type { ExactForm, MixtureComponent } from '../document/resultTypes';
import { exactMixtureCdf, mixtureLaw } from '../laws/exactMixture';
import { lawOf, lawParameters } from '../laws/lawTable';
import { shareMoments } from '../laws/shareMoments';
import {
  massBetween,
  truncatedLogDensity,
  truncatedMean,
  truncatedQuantile,
  truncatedVariance,
  windowOf,
} from '../laws/truncation';
import { type Distribution, rangesDistribution } from './distribution';

/** What the figures of an exact result are read from. Throws for parameters that make no law. */
export function exactDistribution(form: ExactForm): Distribution {
  if (form.kind === 'pmf') {
    // Sorting indexes keeps probabilities with their values and leaves the form's own arrays
    // untouched: values 3, 1 with 0.4, 0.6 become 1, 3 with 0.6, 0.4.
    const order = form.values.map((_, i) => i).sort((a, b) => form.values[a] - form.values[b]);
    const values = order.map((i) => form.values[i]);
    const shares = order.map((i) => form.probs[i]);
    return {
      ...rangesDistribution({ lower: values, upper: values, shares }),
      source: 'exact',
      discrete: true,
      pointed: true,
    };
  }
  // Weights need not add up to 1: 2 and 6 become shares 0.25 and 0.75. Parts of weight 0 must go,
  // as 0 * log 0 in an entropy is NaN.
  const weights = form.components.reduce((sum, { weight }) => sum + weight, 0);
  const parts = form.components
    .filter(({ weight }) => weight > 0)
    .map((component) => ({ share: component.weight / weights, ...componentOf(component) }));
  const mean = parts.reduce((sum, part) => sum + part.share * part.mean, 0);
  // Spread within the parts plus spread of their means: two equal parts with variance 1 and means
  // 0 and 4 give 1 + 4 = 5.
  const variance = parts.reduce(
    (sum, part) => sum + part.share * (part.variance + (part.mean - mean) ** 2),
    0,
  );
  const stepped = form.components.some(({ family }) => family === 'Tabulated');
  // Far out, only the parts themselves know their shares to the last digits.
  const cdf =
    (stepped && exactMixtureCdf(form)) ||
    ((x: number) => parts.reduce((sum, part) => sum + part.share * part.cdf(x), 0));
  const law = mixtureLaw(form);
  // What single values take of the shares.
  let steps: { x: number; from: number; to: number }[] | undefined;
  const quantile = (share: number, rest = 1 - share) => {
    if (parts.length === 1) return parts[0].quantile(share, rest);
    steps ??= law?.atoms.map(({ x, w }) => ({ x, from: cdf(x) - w, to: cdf(x) }));
    // A single value answers for the shares that its jump covers, `from` excluded and `to`
    // included, so its place comes back exactly and not as the end of a search.
    const step = steps?.find(({ from, to }) => from < share && share <= to);
    if (step) return step.x;
    // The parts' own quantiles enclose the mixture's: before the smallest no part has reached the
    // share, at the largest all have.
    const each = parts.map((part) => part.quantile(share, rest));
    return inverted(cdf, law?.pdf, share, Math.min(...each), Math.max(...each));
  };
  let shape: Shape | undefined;
  // Where draws lie closest, a value that a tenth of them share comes before any range.
  const point = law?.atoms.reduce((a, b) => (b.w > a.w ? b : a), { x: Number.NaN, w: 0.1 });
  const above = (x: number) => parts.reduce((sum, part) => sum + part.share * part.above(x), 0);
  const discrete = parts.every((part) => part.discrete);
  return {
    source: 'exact',
    ...(discrete && { discrete }),
    ...(parts.some((part) => part.discrete) && { pointed: true }),
    ...(stepped && { stepped }),
    mean,
    variance,
    // Few readers ask for these two, and they take the longest.
    get mode() {
      // `point` starts with weight 0.1 and no place, so a higher weight here means that a single
      // value was found; otherwise the density decides.
      if (point && point.w > 0.1) return point.x;
      return (shape ??= shapeOf(parts, cdf, law?.pdf)).mode;
    },
    get entropy() {
      return (shape ??= shapeOf(parts, cdf, law?.pdf)).entropy;
    },
    get lower() {
      return quantile(0);
    },
    get upper() {
      return quantile(1);
    },
    quantile: (share) => quantile(share),
    quantileAbove: (share) => quantile(1 - share, share),
    cdf,
    above,
    mass: (x) => parts.reduce((sum, part) => sum + part.share * part.mass(x), 0),
    logDensity(x) {
      // Tabulated densities meet where their grids do.
      if (stepped) return Math.log(law?.pdf(x) ?? 0);
      // Densities are added relative to the highest, since far out their exponentials are 0: two
      // terms of -1000 give -1000 + log 2. If all are -Infinity, the subtraction would make NaN,
      // hence the early return.
      const each = parts.map((part) => Math.log(part.share) + part.logDensity(x));
      const highest = Math.max(...each);
      if (!Number.isFinite(highest)) return highest;
      return highest + Math.log(each.reduce((sum, one) => sum + Math.exp(one - highest), 0));
    },
    // The place of the share plus the average excess over it. For an exponential law of rate 2 and
    // share 0.5 that is 0.3466 + 0.25 / 0.5 = 0.8466. At share 1 nothing lies beyond, and the
    // division would be by 0.
    tailMean(share) {
      if (Number.isNaN(mean) || share <= 0) return mean;
      const place = quantile(share);
      if (!(share < 1)) return place;
      const excess = parts.reduce((sum, part) => sum + part.share * part.excess(place), 0);
      return place + excess / (1 - share);
    },
  };
}

/**
 * Describes one component by itself; callers do the weighting with `share`, its weight scaled so
 * that the shares of all parts add up to 1.
 */
interface Part extends Pick<Distribution, 'mean' | 'variance' | 'cdf' | 'above' | 'mass' | 'logDensity'> {
  share: number;
  /** `rest`: what lies above, for figures far out. */
  quantile(share: number, rest: number): number;
  /** How far it lies above a place on average, counted as 0 where it lies below. */
  excess(place: number): number;
  discrete: boolean;
}

/**
 * Picks the functions of a part by its family: a single value, a table, or a named law with or
 * without truncation. Unknown names, refused parameters and a window that holds nothing throw
 * here, before any figure is read.
 */
function componentOf({ family, params, truncation }: MixtureComponent): Omit<Part, 'share'> {
  if (family === 'Atom') {
    const [place] = params;
    return {
      mean: place,
      variance: 0,
      discrete: true,
      quantile: () => place,
      excess: (from) => Math.max(0, place - from),
      cdf: (x) => Number(x >= place),
      // Strictly above, so that this and the cdf add up to 1 at the place itself too.
      above: (x) => Number(x < place),
      mass: (x) => Number(x === place),
      logDensity: () => -Infinity,
    };
  }
  if (family === 'Tabulated') return tabulated(params);
  const law = lawOf(family);
  if (!law) throw new Error(`There is no law “${family}”.`);
  const [a, b, c, d] = lawParameters(law, params);
  const problem = law.check(a, b, c, d);
  if (problem) throw new Error(problem);
  const discrete = law.kind === 'discrete';
  const [lower, upper] = [truncation?.[0] ?? -Infinity, truncation?.[1] ?? Infinity];
  if (lower === -Infinity && upper === Infinity) {
    const quantile: Part['quantile'] = (share, rest) => law.quantile(share, a, b, c, d, rest);
    const above = (x: number) => law.survival(x, a, b, c, d);
    return {
      mean: law.mean(a, b, c, d),
      variance: law.variance(a, b, c, d),
      discrete,
      quantile,
      cdf: (x) => law.cdf(x, a, b, c, d),
      above,
      excess: excessOf({ discrete, quantile, above }),
      mass: (x) => (discrete ? law.density(x, a, b, c, d) : 0),
      logDensity: (x) => (discrete ? -Infinity : law.logDensity(x, a, b, c, d)),
    };
  }
  const window = windowOf(law, lower, upper, a, b, c, d);
  if (!(window.mass > 0)) throw new Error(`${family}: nothing of it lies between ${lower} and ${upper}.`);
  // Rounding in the division by a small window could pass 1, hence the cap. The cdf, the upper
  // tail and the mass of whole numbers all go through here and so agree on the window.
  const between = (from: number, to: number) => Math.min(1, massBetween(law, window, from, to, a, b, c, d));
  const quantile: Part['quantile'] = (share, rest) => truncatedQuantile(law, window, share, a, b, c, d, rest);
  const above = (x: number) => between(x, Infinity);
  return {
    mean: truncatedMean(law, window, a, b, c, d),
    variance: truncatedVariance(law, window, a, b, c, d),
    discrete,
    quantile,
    cdf: (x) => between(-Infinity, x),
    above,
    excess: excessOf({ discrete, quantile, above }),
    mass: (x) => (discrete && Number.isInteger(x) ? between(x - 1, x) : 0),
    logDensity: (x) => (discrete ? -Infinity : truncatedLogDensity(law, window, x, a, b, c, d)),
  };
}

/** [x₀, dx, C₁ … Cₙ]: cumulative shares at the ends of even steps. */
function tabulated([start, step, ...ends]: number[]): Omit<Part, 'share'> {
  // With start 0, step 1 and ends 0.2, 1 the ranges are 0 to 1 with share 0.2 and 1 to 2 with 0.8:
  // differences of neighbouring ends, the first taken from 0.
  const lower = ends.map((_, i) => start + i * step);
  const law = rangesDistribution({
    lower,
    upper: lower.map((from) => from + step),
    shares: ends.map((end, i) => end - (i ? ends[i - 1] : 0)),
  });
  const { above, tailMean } = law;
  // The mean of what lies beyond the place, less the place, times its chance. Where nothing lies
  // beyond, the first factor ends it with 0.
  const excess = (place: number) => above(place) && above(place) * (tailMean(1 - above(place)) - place);
  return { ...law, excess, discrete: false };
}

type Tail = Pick<Part, 'quantile' | 'above' | 'discrete'>;

function excessOf({ quantile, above, discrete }: Tail): Part['excess'] {
  // For continuous laws the quantile is averaged over the tail alone: `beyond * rest` runs through
  // the shares above the place, passed on as they are because 1 minus a tiny share loses its
  // digits.
  return (place) => {
    const beyond = above(place);
    if (!(beyond > 0)) return 0;
    if (!discrete)
      return beyond * (shareMoments((_, rest) => quantile(1 - beyond * rest, beyond * rest)).mean - place);
    // Every whole number adds the chance to pass it.
    const next = Math.ceil(place);
    // Up to the next whole number the chance to lie above stays the same. For a fair die and place
    // 4 this term is 0, and the loop adds 2/6 + 1/6 = 0.5.
    let sum = (next - place) * beyond;
    for (let i = 0; i < MOST_TERMS; i++) {
      const more = above(next + i);
      sum += more;
      // Stops once a term no longer changes the sum noticeably, and also at NaN; MOST_TERMS bounds
      // the tails that fall too slowly for that.
      if (!(more > 1e-16 * beyond)) break;
    }
    return sum;
  };
}

const MOST_TERMS = 10_000_000;

type Density = ((x: number) => number) | undefined;

/** The least place at which the cumulative share is reached: Newton's steps as long as they halve the range. */
function inverted(cdf: (x: number) => number, density: Density, share: number, low: number, high: number) {
  // From here on the cdf at `low` is below the share, and `high` is taken to have reached it. The
  // loop keeps both true.
  if (!(low < high) || cdf(low) >= share) return low;
  let x = low + (high - low) / 2;
  for (let i = 0; i < 200; i++) {
    const missing = share - cdf(x);
    const width = high - low;
    if (missing > 0) low = x;
    else high = x;
    // A density of 0 or none makes the step NaN; the comparisons below then fail and the range is
    // halved instead.
    const step = missing / (density?.(x) || Number.NaN);
    const next = x + step;
    const halved = high - low <= width / 2;
    // A short step is not enough: where the density is huge, steps are tiny while much of the
    // share is still missing.
    if (Math.abs(step) <= 1e-14 * (1 + Math.abs(x)) && Math.abs(missing) < 1e-9) return next;
    if (high - low <= 2e-16 * (Math.abs(low) + Math.abs(high))) break;
    // Newton's place must lie inside the range. Every third round also demands that the range has
    // halved, so steps that creep in from one side cannot go on for long.
    x = next > low && next < high && (halved || i % 3 > 0) ? next : low + (high - low) / 2;
  }
  return high;
}

interface Shape {
  mode: number;
  entropy: number;
}

/** Components whose own places are looked at, and how many places in all. */
const DETAILED = 24;
const PLACES = 192;
/** Shares in the tails: the ends of the law, where it has any, and places that lead there. */
const OUTER = [0, 1e-7, 1e-6, 1e-5, 1e-4, 1e-3];

/** The highest place and the entropy, from places that lie densely where the components do. */
function shapeOf(parts: Part[], cdf: (x: number) => number, density: Density): Shape {
  const weighty = [...parts].sort((a, b) => b.share - a.share).slice(0, DETAILED);
  // Without a density the parts count as outcomes: two of share 0.5 give log 2 ≈ 0.693, and the
  // weightiest gives the mode.
  if (!density) {
    const entropy = parts.reduce((sum, { share }) => sum - share * Math.log(share), 0);
    return { mode: weighty[0].mean, entropy };
  }
  const count = Math.ceil(PLACES / weighty.length);
  // Midpoints leave out 0 and 1, which OUTER brings in; infinite places found there are filtered
  // out below.
  const inner = Array.from({ length: count }, (_, i) => (i + 0.5) / count);
  const shares = [...OUTER, ...inner, ...OUTER.map((share) => 1 - share)];
  const places = weighty
    .flatMap(({ quantile }) => shares.map((share) => quantile(share, 1 - share)))
    .filter(Number.isFinite);
  const sorted = [...new Set(places)].sort((a, b) => a - b);
  let entropy = 0;
  let best = 0;
  let highest = 0;
  let below = 0;
  sorted.forEach((x, i) => {
    const height = density(x);
    if (height > highest) [highest, best] = [height, i];
    const upTo = cdf(x);
    const width = x - sorted[i - 1];
    const share = i ? upTo - below : 0;
    // Takes the density as even between neighbouring places. Four steps of width 1 with share 0.25
    // give log 4, the entropy of an even law over 4. The first place has no neighbour before it
    // and adds nothing.
    if (share > 0 && width > 0) entropy -= share * Math.log(share / width);
    below = upTo;
  });
  // The true peak is sought between the neighbours of the highest place seen, or from that place
  // itself at either end.
  const [from, to] = [sorted[Math.max(0, best - 1)], sorted[Math.min(sorted.length - 1, best + 1)]];
  // Near its highest place a density is flat: further digits would be noise.
  const digit = 10 ** Math.floor(Math.log10((to - from) / 1e4));
  // A range 0.5 wide gives steps of 0.00001. If both ends coincide, `digit` is 0 and the place is
  // taken as it is.
  const mode = digit > 0 ? Math.round(peak(density, from, to) / digit) * digit : from;
  return { mode: Number(mode.toPrecision(12)) + 0, entropy };
}

/** The highest place between two others, by golden sections. */
function peak(density: (x: number) => number, low: number, high: number) {
  const ratio = (Math.sqrt(5) - 1) / 2;
  for (let i = 0; i < 60 && high - low > 1e-9 * (Math.abs(low) + Math.abs(high)); i++) {
    // Assumes a single peak in the range. Ties keep the left side, so an even stretch yields its
    // lower end.
    const [a, b] = [high - ratio * (high - low), low + ratio * (high - low)];
    if (density(a) >= density(b)) high = b;
    else low = a;
  }
  return (low + high) / 2;
}
