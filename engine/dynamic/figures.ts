import { standardNormalCdf, standardNormalDensity } from '../../common/laws/standardNormal';
import { kernelDensity } from '../../common/results/kernelDensity';
import { drawsQuantile, sortDraws } from '../results/sortedDraws';

/** What is told of one number: its mean, spread, and the 5th, 25th, 50th, 75th and 95th percentile. */
export interface Figures {
  mean: number;
  sd: number;
  bands: number[];
  density?: [x: number[], f: number[]];
}

const LEVELS = [0.05, 0.25, 0.5, 0.75, 0.95];
const QUANTILES = [-1.6448536269514722, -0.6744897501960817, 0, 0.6744897501960817, 1.6448536269514722];
const DENSITY_POINTS = 32;

/** Figures of a mixture of normal laws; the weights sum to 1. */
export function normalFigures(
  means: ArrayLike<number>,
  variances: ArrayLike<number>,
  weights: ArrayLike<number>,
  withDensity = false,
): Figures {
  let mean = 0;
  for (let i = 0; i < means.length; i++) mean += weights[i] * means[i];
  let variance = 0;
  for (let i = 0; i < means.length; i++) variance += weights[i] * (variances[i] + (means[i] - mean) ** 2);
  const sd = Math.sqrt(variance);
  const single = means.length === 1 || !(sd > 1e-12 * Math.abs(mean));
  const bands = single
    ? QUANTILES.map((z) => mean + z * sd)
    : LEVELS.map((level) => mixtureQuantile(means, variances, weights, level, mean, sd));
  if (!withDensity || !(sd > 0)) return { mean, sd, bands };
  const from = Math.min(bands[0] - 0.8 * sd, mean - 3 * sd);
  const to = Math.max(bands[4] + 0.8 * sd, mean + 3 * sd);
  const x = Array.from({ length: DENSITY_POINTS + 1 }, (_, i) => from + (i / DENSITY_POINTS) * (to - from));
  const curve = x.map((at): [number, number] => {
    let sum = 0;
    for (let i = 0; i < means.length; i++) {
      const width = Math.sqrt(variances[i]) || 1e-3 * sd;
      sum += (weights[i] * standardNormalDensity((at - means[i]) / width)) / width;
    }
    return [at, sum];
  });
  return { mean, sd, bands, density: densityOf(curve) };
}

/** Newton's steps, kept between ends that close in. */
function mixtureQuantile(
  means: ArrayLike<number>,
  variances: ArrayLike<number>,
  weights: ArrayLike<number>,
  level: number,
  mean: number,
  sd: number,
): number {
  let low = mean - 10 * sd;
  let high = mean + 10 * sd;
  let x = mean + QUANTILES[LEVELS.indexOf(level)] * sd;
  for (let round = 0; round < 60 && high - low > 1e-9 * sd; round++) {
    let reached = 0;
    let density = 0;
    for (let i = 0; i < means.length; i++) {
      const width = Math.sqrt(variances[i]);
      if (!(width > 0)) reached += means[i] <= x ? weights[i] : 0;
      else {
        const z = (x - means[i]) / width;
        reached += weights[i] * standardNormalCdf(z);
        density += (weights[i] * standardNormalDensity(z)) / width;
      }
    }
    if (reached < level) low = x;
    else high = x;
    const next = x + (level - reached) / density;
    if (Math.abs(next - x) < 1e-9 * sd) return next;
    x = next > low && next < high ? next : (low + high) / 2;
  }
  return x;
}

/** Figures of draws, which may weigh differently. */
export function drawnFigures(column: Float64Array, weights?: Float64Array, withDensity = false): Figures {
  const sorted = sortDraws(column, weights);
  const { values, upTo } = sorted;
  const weightAt = (i: number) => (upTo ? upTo[i] - (i ? upTo[i - 1] : 0) : 1 / values.length);
  let mean = 0;
  for (let i = 0; i < values.length; i++) mean += weightAt(i) * values[i];
  let variance = 0;
  for (let i = 0; i < values.length; i++) variance += weightAt(i) * (values[i] - mean) ** 2;
  const ends = { lower: values[0], upper: values.at(-1) };
  const curve = withDensity ? kernelDensity(values, { points: DENSITY_POINTS, ...ends }) : null;
  return {
    mean,
    sd: Math.sqrt(variance),
    bands: LEVELS.map((level) => drawsQuantile(sorted, level)),
    ...(curve && { density: densityOf(curve) }),
  };
}

/** Curves are drawn, not calculated with: a few digits do, and answers are kept in files. */
function densityOf(curve: [x: number, f: number][]): [number[], number[]] {
  const short = (value: number) => Number(value.toPrecision(6));
  return [curve.map(([x]) => short(x)), curve.map(([, f]) => short(f))];
}
