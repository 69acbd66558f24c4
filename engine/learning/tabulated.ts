import type { ExactForm } from '../../common/document/resultTypes';

const STEPS = 600;
/** The share left out at each end. */
const ENDS = 1e-7;

/** A law in even steps, for one that readers have no formula of. */
export function tabulated(cdf: (x: number) => number, lower: number, upper: number): ExactForm {
  const step = (upper - lower) / STEPS;
  const below = cdf(lower);
  const all = cdf(upper) - below;
  let before = 0;
  const shares = Array.from({ length: STEPS }, (_, i) => {
    before = Math.min(1, Math.max(before, (cdf(lower + (i + 1) * step) - below) / all));
    return before;
  });
  shares[STEPS - 1] = 1;
  return {
    kind: 'mixture',
    components: [{ family: 'Tabulated', params: [lower, step, ...shares], weight: 1 }],
  };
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
