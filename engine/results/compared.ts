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
    const greater = meanOver(a, b, b.cdf);
    if (greater < 0.5) return { greater, less: 1 - greater, equal: 0 };
    const less = meanOver(a, b, b.above);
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
  const yes = meanOver(a, b, (x) => b.cdf(x + margin) - b.cdf(x - margin));
  return { yes, no: yes < 0.5 ? 1 - yes : meanOver(a, b, (x) => b.cdf(x - margin) + b.above(x + margin)) };
}

/** The mean of a share that depends on the value of `a` and changes where `b` lies. */
function meanOver(a: Distribution, b: Distribution, share: (x: number) => number) {
  return Math.exp(logIntegral((x) => a.logDensity(x) + Math.log(share(x)), placesOf([a, b])));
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
  const found = laws.map(() => 0);
  const places = placesOf(laws);
  for (const [x, width] of gaussPlaces(places)) {
    const below = laws.map(({ cdf }) => cdf(x));
    laws.forEach((law, i) => {
      const others = below.reduce((product, share, j) => (i === j ? product : product * share), 1);
      if (others > 0) found[i] += width * others * Math.exp(law.logDensity(x));
    });
  }
  return found;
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
  return isEndless ? Number.NaN : logIntegral(product, places);
}

/** Ascending places that lie densely where the laws do. */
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
  return places.filter(Number.isFinite);
});

function gaussPlaces(places: readonly number[]): [x: number, width: number][] {
  return places.slice(1).flatMap((to, i) => {
    const half = (to - places[i]) / 2;
    return GAUSS.map(([place, weight]): [number, number] => [places[i] + half * (1 + place), half * weight]);
  });
}

/** The logarithm of the integral of a function that is given by its logarithm. */
function logIntegral(log: (x: number) => number, places: readonly number[]): number {
  const first = gaussPlaces(places).map(([x]) => log(x));
  const highest = first.reduce((a, b) => Math.max(a, Number.isNaN(b) ? -Infinity : b), -Infinity);
  if (!Number.isFinite(highest)) return highest;
  const over = (from: number, to: number) =>
    gaussPlaces([from, to]).reduce((sum, [x, width]) => sum + width * (Math.exp(log(x) - highest) || 0), 0);
  let sum = 0;
  const add = (from: number, to: number, whole: number, halvings: number) => {
    const middle = (from + to) / 2;
    const [left, right] = [over(from, middle), over(middle, to)];
    const both = left + right;
    if (halvings === 0 || Math.abs(both - whole) <= EXACT * Math.max(both, sum)) sum += both;
    else {
      add(from, middle, left, halvings - 1);
      add(middle, to, right, halvings - 1);
    }
  };
  for (let i = 1; i < places.length; i++)
    add(places[i - 1], places[i], over(places[i - 1], places[i]), MOST_HALVINGS);
  return highest + Math.log(sum);
}
