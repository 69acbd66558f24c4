import type { ExactForm, MixtureComponent } from '../../common/document/resultTypes';

const STEPS = 600;
/** The share left out at each end. */
const ENDS = 1e-7;
const NEGLIGIBLE = 1e-9;
/** The share of a long tail, which has tables of its own. */
const TAIL = 1e-3;
/** How much wider each of them may be than all before it. */
const WIDER = 3;

/**
 * A law in even steps, for one that readers have no formula of. Long tails follow in ever wider steps, or the bulk would
 * lie in a few of them.
 */
export function tabulated(cdf: (x: number) => number, lower: number, upper: number): ExactForm {
  const all = [cdf(lower), cdf(upper)];
  const placeOf = (share: number) => inverse(cdf, all[0] + share * (all[1] - all[0]), lower, upper);
  const [from, to] = [placeOf(TAIL), placeOf(1 - TAIL)];
  const width = Math.max(to - from, 1e-9 * (upper - lower));
  const cuts = [...cutsBetween(from, lower, width).reverse(), ...cutsBetween(to, upper, width)];
  const components = cuts.slice(1).flatMap((end, i): MixtureComponent[] => {
    const weight = (cdf(end) - cdf(cuts[i])) / (all[1] - all[0]);
    return weight > NEGLIGIBLE ? [{ family: 'Tabulated', params: table(cdf, cuts[i], end), weight }] : [];
  });
  return { kind: 'mixture', components };
}

/** From the end of the bulk to the end of the law; that alone where it is near. */
function cutsBetween(bulk: number, end: number, width: number): number[] {
  const cuts: number[] = [];
  const side = Math.sign(end - bulk);
  for (let at = bulk, step = width; Math.abs(end - at) > WIDER * step; step *= 1 + WIDER) {
    cuts.push(at);
    at += side * WIDER * step;
  }
  return [...cuts, end];
}

function table(cdf: (x: number) => number, lower: number, upper: number): number[] {
  const step = (upper - lower) / STEPS;
  const below = cdf(lower);
  const all = cdf(upper) - below;
  let before = 0;
  const shares = Array.from({ length: STEPS }, (_, i) => {
    before = Math.min(1, Math.max(before, (cdf(lower + (i + 1) * step) - below) / all));
    return before;
  });
  shares[STEPS - 1] = 1;
  return [lower, step, ...shares];
}

function inverse(cdf: (x: number) => number, share: number, low: number, high: number): number {
  for (let i = 0; i < 40; i++) {
    const middle = (low + high) / 2;
    if (cdf(middle) < share) low = middle;
    else high = middle;
  }
  return (low + high) / 2;
}

/** The same where the quantiles tell the ends. */
export function tabulatedLaw(
  cdf: (x: number) => number,
  quantile: (share: number, rest: number) => number,
): ExactForm {
  return tabulated(cdf, quantile(ENDS, 1 - ENDS), quantile(1 - ENDS, ENDS));
}

/** The same from a density, on a range outside of which there is nothing. */
export function tabulatedDensity(density: (x: number) => number, lower: number, upper: number): ExactForm {
  const cells = 4 * STEPS;
  const width = (upper - lower) / cells;
  const sums = new Float64Array(cells + 1);
  for (let i = 0; i < cells; i++) sums[i + 1] = sums[i] + density(lower + (i + 0.5) * width);
  return tabulated(
    (x) => {
      const place = Math.min(cells, Math.max(0, (x - lower) / width));
      const cell = Math.min(cells - 1, Math.floor(place));
      return sums[cell] + (place - cell) * (sums[cell + 1] - sums[cell]);
    },
    lower,
    upper,
  );
}
