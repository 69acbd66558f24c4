import { keptFor } from '../../common/lists/keptFor';
import type { Distribution } from '../../common/results/distribution';

/** Places and weights of Gauss and Legendre for ten places between −1 and 1. */
const GAUSS = [
  [0.14887433898163122, 0.29552422471475287],
  [0.4333953941292472, 0.26926671930999635],
  [0.6794095682990244, 0.21908636251598204],
  [0.8650633666889845, 0.1494513491505806],
  [0.9739065285171717, 0.06667134430868814],
].flatMap(([place, weight]) => [
  [-place, weight],
  [place, weight],
]);

/** Shares from either end between whose places an integral is taken. */
const SHARES = [1e-50, 1e-16, 1e-6, 0.01, 0.5];
/** What lies farther out than this share is left out. */
const LEAST = 1e-50;
const MOST_STEPS = 60;
/** Halves of a stretch that differ by less from the whole are right. */
const EXACT = 1e-7;
const MOST_HALVINGS = 24;

interface Compared {
  /** P(a > b), P(a < b) and P(a = b), each with its digits far out. */
  greater: number;
  less: number;
  equal: number;
}

/** How two quantities compare that have nothing to do with one another. */
export function compared(a: Distribution, b: Distribution): Compared {
  if (areSmooth([a, b])) {
    const greater = meanOver(a, b, ({ below }) => below(b));
    if (greater < 0.5) return { greater, less: 1 - greater, equal: 0 };
    const less = meanOver(a, b, ({ above }) => above(b));
    return { greater: 1 - less, less, equal: 0 };
  }
  let [greater, less, equal] = [0, 0, 0];
  for (const [x, share] of valuesOf(a)) {
    const same = b.mass(x);
    equal += share * same;
    greater += share * Math.max(0, b.cdf(x) - same);
    less += share * b.above(x);
  }
  return { greater, less, equal };
}

/** How likely two smooth quantities that have nothing to do with one another are less than a margin apart, or are not. */
export function nearness(a: Distribution, b: Distribution, margin: number): { yes: number; no: number } {
  const yes = meanOver(a, b, ({ x }) => b.cdf(x + margin) - b.cdf(x - margin));
  const far = ({ x }: Place) => b.cdf(x - margin) + b.above(x + margin);
  return { yes, no: yes < 0.5 ? 1 - yes : meanOver(a, b, far) };
}

/** How likely the difference a − b of two such quantities is at most this. */
export function differenceBelow(a: Distribution, b: Distribution, difference: number): number {
  return meanOver(a, b, ({ x }) => b.above(x - difference));
}

/** The mean of a share that depends on the value of `a` and changes where `b` lies. */
function meanOver(a: Distribution, b: Distribution, share: (place: Place) => number) {
  const log = (place: Place) => place.logDensity(a) + Math.log(share(place));
  return Math.exp(logIntegral(log, stretchesOf([a, b])));
}

/** Their laws are known, and no value has a probability of its own. */
export function areSmooth(laws: readonly Distribution[]): boolean {
  return laws.every(({ source, pointed }) => source === 'exact' && !pointed);
}

const EVEN_VALUES = 20_000;
const MOST_VALUES = 100_000;

/** The values of a quantity with their shares: of whole numbers all, else even shares of it. */
function valuesOf(law: Distribution): [value: number, share: number][] {
  const [from, to] = [law.quantile(1e-16), law.quantile(1 - 1e-16)];
  if (law.discrete && law.source === 'exact' && Number.isInteger(from) && to - from < MOST_VALUES) {
    const values = Array.from({ length: to - from + 1 }, (_, i) => from + i);
    return values.map((value) => [value, law.mass(value)]);
  }
  return Array.from({ length: EVEN_VALUES }, (_, i) => [
    law.quantile((i + 0.5) / EVEN_VALUES),
    1 / EVEN_VALUES,
  ]);
}

/** How likely each of several quantities without single values is the greatest, where they were found apart. */
export function greatestOf(laws: readonly Distribution[]): number[] {
  return integrals(stretchesOf(laws), (place) => {
    const below = laws.map(place.below);
    const before = productsBefore(below);
    const after = productsBefore(below.toReversed()).reverse();
    return laws.map((law, i) => {
      const others = before[i] * after[i];
      return others > 0 ? others * Math.exp(place.logDensity(law) + place.logWidth) : 0;
    });
  });
}

function productsBefore(shares: readonly number[]): number[] {
  let product = 1;
  return shares.map((share) => {
    const before = product;
    product *= share;
    return before;
  });
}

/**
 * The logarithm of the integral of the product of densities: how probable it is that quantities that were found apart
 * are the same. NaN where it has no end.
 */
export function logAgreement(laws: readonly Distribution[]): number {
  const product = (x: number) => laws.reduce((sum, law) => sum + law.logDensity(x), 0);
  const from = Math.max(...laws.map(({ lower }) => lower));
  const to = Math.min(...laws.map(({ upper }) => upper));
  const places = placesOf(laws).filter((x) => x >= from && x <= to);
  if (places.length < 2) return -Infinity;
  const size = places[places.length - 1] - places[0];
  const isEndless = [from, to].some((end, i) => {
    if (!Number.isFinite(end)) return false;
    const at = (step: number) => product(end + (i ? -1 : 1) * step * size);
    return (at(1e-9) - at(1e-6)) / Math.log(1e3) > 1 - 1e-6;
  });
  if (isEndless) return Number.NaN;
  return logIntegral(
    ({ logDensity }) => laws.reduce((sum, law) => sum + logDensity(law), 0),
    stretchesOf(laws, [from, to]),
  );
}

/** Ascending places that lie densely where the laws do, with the ends of what is possible. */
function placesOf(laws: readonly Distribution[]): number[] {
  return [...new Set(laws.flatMap(ownPlaces))].sort((x, y) => x - y);
}

const ownPlaces = keptFor((law: Distribution): number[] => {
  const places = SHARES.flatMap((share) => [law.quantile(share), law.quantile(1 - share)]);
  // Shares so near to 1 cannot be told apart, so the upper tail is followed by steps.
  let [from, to] = [law.quantile(0.5), law.quantile(1 - 1e-6)];
  for (let i = 0; i < MOST_STEPS && law.above(to) > LEAST; i++) {
    [from, to] = [to, to + Math.max(to - from, 1e-9 * Math.abs(to))];
    places.push(Math.min(to, law.upper));
  }
  // From there on the other end is the nearer one.
  places.push(law.lower, (law.lower + law.upper) / 2, law.upper);
  return places.filter(Number.isFinite);
});

/** A value, and what the laws say there. */
interface Place {
  x: number;
  /** The logarithm of how much of the line a unit of the stretch's own scale is there. */
  logWidth: number;
  logDensity(law: Distribution): number;
  below(law: Distribution): number;
  above(law: Distribution): number;
}

/** A piece of the line on a scale of its own. */
interface Stretch {
  from: number;
  to: number;
  placeAt(own: number): Place;
}

/**
 * The line between the places. Laws of which little is known pile up at the ends of what is possible, nearer than numbers
 * can tell apart, so the distance from an end is gone through by factors.
 */
function stretchesOf(laws: readonly Distribution[], [least, most] = [-Infinity, Infinity]): Stretch[] {
  const places = placesOf(laws).filter((x) => x >= least && x <= most);
  const lowers = laws.map(({ lower }) => lower).filter(Number.isFinite);
  const uppers = laws.map(({ upper }) => upper).filter(Number.isFinite);
  return places.slice(1).flatMap((to, i) => {
    const from = places[i];
    const lower = Math.max(...lowers.filter((end) => end <= from));
    const upper = Math.min(...uppers.filter((end) => end >= to));
    if (from - lower <= upper - to && Number.isFinite(lower)) return fromEnd(lower, 1, from, to);
    if (Number.isFinite(upper)) return fromEnd(upper, -1, to, from);
    return { from, to, placeAt: (x) => placeOn(x, 0) };
  });
}

function placeOn(x: number, logWidth: number): Place {
  return {
    x,
    logWidth,
    logDensity: (law) => law.logDensity(x),
    below: (law) => law.cdf(x),
    above: (law) => law.above(x),
  };
}

/** `side`: 1 for a lower end, −1 for an upper one. */
function fromEnd(end: number, side: 1 | -1, near: number, far: number): Stretch[] {
  const least = Math.abs(end) * 2 ** -46 || 1e-300;
  const [from, to] = [Math.abs(near - end), Math.abs(far - end)];
  const placeAt = (log: number) => placeOn(end + side * Math.exp(log), log);
  if (from >= least) return [{ from: Math.log(from), to: Math.log(to), placeAt }];
  // What lies nearer to the end belongs to the stretch that begins there or reaches over.
  if (to <= least) return [];
  const beyond = beyondNumbers(end, side, least);
  const steps = Array.from({ length: MOST_DOUBLINGS }, (_, i) => ({
    from: i ? 2 ** (i - 1) : 0,
    to: 2 ** i,
    placeAt: beyond,
  }));
  return [{ from: Math.log(least), to: Math.log(to), placeAt }, ...steps];
}

/** Steps that double reach as far as any law still has a share. */
const MOST_DOUBLINGS = 22;

/** Nearer to an end than the least distance, by how many factors of e: shares and densities go on as powers of it. */
function beyondNumbers(end: number, side: 1 | -1, least: number): Stretch['placeAt'] {
  const [one, two] = [end + side * least, end + 2 * side * least];
  const shareOf = (law: Distribution, x: number) => (side > 0 ? law.cdf(x) : law.above(x));
  const powers = keptFor((law: Distribution) => {
    const share = shareOf(law, one);
    const density = law.logDensity(one);
    return {
      share,
      power: share > 0 ? Math.log(shareOf(law, two) / share) / Math.LN2 : 0,
      density,
      steepness: Number.isFinite(density) ? (law.logDensity(two) - density) / Math.LN2 : 0,
    };
  });
  return (factors) => {
    const near = (law: Distribution) => {
      const { share, power } = powers(law);
      return share * Math.exp(-power * factors);
    };
    return {
      x: end,
      logWidth: Math.log(least) - factors,
      logDensity(law) {
        const { density, steepness } = powers(law);
        return density - steepness * factors;
      },
      below: (law) => (side > 0 ? near(law) : 1 - near(law)),
      above: (law) => (side > 0 ? 1 - near(law) : near(law)),
    };
  };
}

/** The logarithm of the integral of a function that is given by its logarithm. */
function logIntegral(log: (place: Place) => number, stretches: readonly Stretch[]): number {
  const whole = (place: Place) => log(place) + place.logWidth;
  let highest = -Infinity;
  for (const { from, to, placeAt } of stretches)
    for (const [own] of gaussPlaces(from, to)) highest = Math.max(highest, whole(placeAt(own)) || -Infinity);
  if (!Number.isFinite(highest)) return highest;
  const [sum] = integrals(stretches, (place) => [Math.exp(whole(place) - highest) || 0]);
  return highest + Math.log(sum);
}

/** Integrals of several functions over all stretches, each cut into halves until these agree with it. */
function integrals(stretches: readonly Stretch[], valuesAt: (place: Place) => number[]): number[] {
  const over = ({ from, to, placeAt }: Stretch) =>
    gaussPlaces(from, to)
      .map(([own, width]) => valuesAt(placeAt(own)).map((value) => width * value))
      .reduce(sumsOf);
  const found = stretches.map(over);
  const enough = EXACT * found.flat().reduce((sum, value) => sum + value, 0);
  const refined = (stretch: Stretch, whole: number[], halvings: number): number[] => {
    const { from, to } = stretch;
    const middle = (from + to) / 2;
    const halves = [
      { ...stretch, to: middle },
      { ...stretch, from: middle },
    ];
    const parts = halves.map(over);
    const both = parts.reduce(sumsOf);
    if (!halvings || both.every((value, i) => Math.abs(value - whole[i]) <= enough)) return both;
    return halves.map((half, i) => refined(half, parts[i], halvings - 1)).reduce(sumsOf);
  };
  return stretches.map((stretch, i) => refined(stretch, found[i], MOST_HALVINGS)).reduce(sumsOf);
}

const sumsOf = (a: number[], b: number[]) => a.map((value, i) => value + b[i]);

function gaussPlaces(from: number, to: number): [own: number, width: number][] {
  const half = (to - from) / 2;
  return GAUSS.map(([place, weight]) => [from + half * (1 + place), half * weight]);
}
