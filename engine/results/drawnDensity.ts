import { standardNormalDensity } from '../../common/laws/standardNormal';
import type { Distribution } from '../../common/results/distribution';
import { firstAbove } from './ascending';

const KERNELS = 400;

/** A density for drawing: of draws a smooth one, a bell over each of some even shares of them. */
export function densityCurve(law: Distribution): (x: number) => number {
  if (law.source !== 'drawn') return (x) => Math.exp(law.logDensity(x));
  const places = Array.from({ length: KERNELS }, (_, i) => law.quantile((i + 0.5) / KERNELS));
  const width = kernelWidth(law, law.effective!);
  return (x) =>
    width > 0
      ? places.reduce((sum, place) => sum + standardNormalDensity((x - place) / width), 0) / KERNELS / width
      : 0;
}

type Spread = Pick<Distribution, 'mean' | 'variance' | 'quantile'>;

/** As wide as so many draws need, by Silverman's rule. */
function kernelWidth({ variance, quantile }: Omit<Spread, 'mean'>, effective: number) {
  const middle = quantile(0.75) - quantile(0.25);
  const spread = Math.min(Math.sqrt(variance), middle > 0 ? middle / 1.349 : Infinity);
  return 0.9 * spread * Math.max(16, effective) ** -0.2;
}

const logNormalDensity = (x: number, mean: number, variance: number) =>
  -0.5 * ((x - mean) ** 2 / variance + Math.log(2 * Math.PI * variance));

/** Draws in ascending order, and what each weighs. */
interface WeighedDraws {
  values: Float64Array;
  shareAt(i: number): number;
  effective: number;
}

/** Farther than so many widths a bell adds nothing. */
const REACH = 6;

/**
 * The logarithm of the density at a place: that of the normal law with the draws' mean and spread, put right by how many
 * draws lie there against how many it would have (Hjort and Glad, 1995). Beyond the draws the normal law goes on alone.
 */
export function drawnLogDensity(
  { values, shareAt, effective }: WeighedDraws,
  { mean, variance, quantile }: Spread,
) {
  const width = kernelWidth({ variance, quantile }, effective);
  /** So many draws stand under one bell for each unit of density. */
  const under = effective * 2 * Math.sqrt(Math.PI) * width;
  return (x: number): number => {
    if (!(width > 0 && variance < Infinity)) return -Infinity;
    let found = 0;
    for (let i = firstAbove(values, x - REACH * width); values[i] <= x + REACH * width; i++)
      found += shareAt(i) * standardNormalDensity((x - values[i]) / width);
    const expected = Math.exp(logNormalDensity(x, mean, variance + width * width));
    return (
      logNormalDensity(x, mean, variance) + Math.log((1 + (under * found) / width) / (1 + under * expected))
    );
  };
}
