import type { CumulativeShares } from '../../common/document/resultTypes';
import { standardNormalCdf, standardNormalDensity } from '../../common/laws/standardNormal';
import { CUTS, shortNumbers } from '../../common/results/cumulativeShares';
import { CURVE_POINTS, densityOf, type FigureOptions, type Figures, LEVELS } from './drawnFigures';

/** Normal laws, of which those without variance are single values; the weights sum to 1. */
interface Mixture {
  means: ArrayLike<number>;
  variances: ArrayLike<number>;
  weights: ArrayLike<number>;
}

const QUANTILES = [-1.6448536269514722, -0.6744897501960817, 0, 0.6744897501960817, 1.6448536269514722];

interface MixtureOptions extends Omit<FigureOptions, 'whole'> {
  /** "normal": readers know that there is one law, which mean and spread tell whole. */
  exact?: 'normal' | 'mixture';
}

/** Figures of a mixture of normal laws. */
export function mixtureFigures(given: Mixture, { curves = false, exact }: MixtureOptions = {}): Figures {
  const { mixture, moments } = withMoments(given);
  const figures = { ...moments, bands: bandsOf(mixture, moments) };
  if (!(figures.sd > 0)) return figures;
  const density = curves && mixture.variances.some((variance) => variance > 0) && curveOf(mixture, figures);
  const inner = () => (curves ? (exact ? quantilesOf(mixture, moments) : undefined) : figures.bands);
  return {
    ...figures,
    ...(density && { density }),
    ...(exact !== 'normal' && { cumulative: cumulativeOf(mixture, moments, inner()) }),
  };
}

/** The 5th, 25th, 50th, 75th and 95th percentile of such a mixture. */
export function mixtureBands(given: Mixture): number[] {
  const { mixture, moments } = withMoments(given);
  return bandsOf(mixture, moments);
}

type Moments = Pick<Figures, 'mean' | 'sd'>;

/** A law so much narrower than the whole is a single value. */
const NO_WIDTH = 1e-12;

function withMoments({ means, variances, weights }: Mixture) {
  let mean = 0;
  for (let i = 0; i < means.length; i++) mean += weights[i] * means[i];
  let variance = 0;
  for (let i = 0; i < means.length; i++) variance += weights[i] * (variances[i] + (means[i] - mean) ** 2);
  const own = Float64Array.from(variances, (each) => (each > NO_WIDTH * variance ? each : 0));
  return { mixture: { means, variances: own, weights }, moments: { mean, sd: Math.sqrt(variance) } };
}

function bandsOf(mixture: Mixture, moments: Moments): number[] {
  const { mean, sd } = moments;
  const alone = mixture.means.length === 1 || !(sd > 1e-12 * Math.abs(mean));
  return LEVELS.map((level, i) => {
    const place = mean + QUANTILES[i] * sd;
    return alone ? place : quantileOf(mixture, level, moments, place);
  });
}

function curveOf(mixture: Mixture, { mean, sd, bands }: Figures) {
  const from = Math.min(bands[0] - 0.8 * sd, mean - 3 * sd);
  const to = Math.max(bands[4] + 0.8 * sd, mean + 3 * sd);
  const x = Array.from({ length: CURVE_POINTS + 1 }, (_, i) => from + (i / CURVE_POINTS) * (to - from));
  return densityOf(x.map((at): [number, number] => [at, lookedAt(mixture, at).density]));
}

/** At a place: the share up to it, that of a single value there, and the density of all else. */
function lookedAt({ means, variances, weights }: Mixture, x: number) {
  let upTo = 0;
  let single = 0;
  let density = 0;
  for (let i = 0; i < means.length; i++) {
    if (variances[i] > 0) {
      const width = Math.sqrt(variances[i]);
      const z = (x - means[i]) / width;
      upTo += weights[i] * standardNormalCdf(z);
      density += (weights[i] * standardNormalDensity(z)) / width;
    } else if (means[i] <= x) {
      upTo += weights[i];
      if (means[i] === x) single += weights[i];
    }
  }
  return { upTo, single, density };
}

/** Newton's steps, kept between ends that close in. A single value is met exactly. */
function quantileOf(mixture: Mixture, level: number, { mean, sd }: Moments, start: number): number {
  let low = mean - 50 * sd;
  let high = mean + 50 * sd;
  let x = start;
  for (let round = 0; round < 80 && high - low > 1e-9 * sd; round++) {
    const { upTo, density } = lookedAt(mixture, x);
    if (upTo < level) low = x;
    else high = x;
    const next = x + (level - upTo) / density;
    if (Math.abs(next - x) < 1e-9 * sd) return next;
    x = next > low && next < high ? next : (low + high) / 2;
  }
  const { means, variances } = mixture;
  for (let i = 0; i < means.length; i++)
    if (variances[i] === 0 && Math.abs(means[i] - x) <= 1e-8 * sd) return means[i];
  return x;
}

/** What lies beyond the outermost places is told with the ranges beside them. */
const OUTER = 0.0005;
const EVEN_PLACES = 24;
/** A single value with this share is the mode, however densely others lie. */
const WEIGHTY = 0.1;

function quantilesOf(mixture: Mixture, moments: Moments): number[] {
  let last = moments.mean;
  return CUTS.filter((share) => share < 1).map((share) => {
    last = quantileOf(mixture, share, moments, last);
    return last;
  });
}

/** Single values stand among the `inner` places, by default even ones. */
function cumulativeOf(mixture: Mixture, moments: Moments, inner?: number[]): CumulativeShares {
  const { mean, sd } = moments;
  const [from, to] = [-3, 3].map((z) =>
    quantileOf(mixture, z < 0 ? OUTER : 1 - OUTER, moments, mean + z * sd),
  );
  const even = () => Array.from({ length: EVEN_PLACES }, (_, i) => from + (i / EVEN_PLACES) * (to - from));
  const single = Array.from(mixture.means).filter((_, i) => !mixture.variances[i]);
  const inside = [...single, ...(inner ?? even())].filter((x) => x > from && x < to);
  const looked = [...new Set([from, ...inside, to])]
    .sort((a, b) => a - b)
    .map((x) => ({ x, ...lookedAt(mixture, x) }));
  const short = shortNumbers(from, to);
  const places: number[] = [];
  const shares: number[] = [];
  looked.forEach(({ x, upTo, single: at }, i) => {
    const told = i === looked.length - 1 ? 1 : upTo;
    for (const share of at ? [i && upTo - at, told] : [i && told]) {
      places.push(short(x));
      shares.push(Number(share.toPrecision(9)));
    }
  });
  const heaviest = looked.reduce((best, each) => (each.single > best.single ? each : best));
  const densest = looked.reduce((best, each) => (each.density > best.density ? each : best));
  const mode = heaviest.single >= WEIGHTY ? heaviest.x : peakNear(mixture, densest.x);
  return { places, shares, mode: short(mode) };
}

/** Goes up to where the density is highest: there the laws around pull alike to both sides. */
function peakNear({ means, variances, weights }: Mixture, start: number): number {
  let x = start;
  for (let round = 0; round < 12; round++) {
    let pull = 0;
    let sum = 0;
    for (let i = 0; i < means.length; i++) {
      if (!variances[i]) continue;
      const width = Math.sqrt(variances[i]);
      const force = (weights[i] * standardNormalDensity((x - means[i]) / width)) / width ** 3;
      pull += force * means[i];
      sum += force;
    }
    x = sum > 0 ? pull / sum : x;
  }
  return x;
}
