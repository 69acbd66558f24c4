/*
 * Builds the table of discrete laws, each row giving a log mass, both tail shares, moments,
 * support and plotting range, from which discreteLaw derives the mass, the parameter check, the
 * drawing and the quantile search. That search calls cdf or survival at whole numbers, so the two
 * must agree with the support that lower and upper report. Tail functions round x down first,
 * since no mass lies between whole numbers. The hypergeometric row leans on the helpers below it,
 * where the log mass seeds a tail sum and the variance and skewness serve a normal approximation
 * for wide laws.
 */
import { discreteLaw } from './defineLaw';
import { regularizedBetaI, regularizedGammaP, regularizedGammaQ } from './incompleteFunctions';
import { logBinomialTerm, logPoissonTerm } from './specialFunctions';
import { standardNormalCdf, standardNormalDensity } from './standardNormal';

const isShare = (p: number) => p >= 0 && p <= 1;
const isCount = (n: number) => n >= 0 && Number.isInteger(n);

export const DISCRETE_LAWS = [
  discreteLaw({
    name: 'Poisson',
    parameters: ['Mean'],
    defaults: [4],
    rules: [[(mean) => mean >= 0, 'the mean must be 0 or more']],
    // The negated comparison also turns away a NaN mean. A mean of 0 puts the whole mass on k = 0.
    logDensity: (k, mean) => {
      if (!Number.isInteger(k) || k < 0 || !(mean >= 0)) return -Infinity;
      return mean === 0 ? (k === 0 ? 0 : -Infinity) : logPoissonTerm(k, mean);
    },
    // The share up to k is Q(k + 1, mean). With mean 4 and x = 2.7, k is 2 and the result is Q(3,
    // 4), about 0.238.
    cdf: (x, mean) => (x < 0 ? 0 : regularizedGammaQ(Math.floor(x) + 1, mean)),
    survival: (x, mean) => (x < 0 ? 1 : regularizedGammaP(Math.floor(x) + 1, mean)),
    mean: (mean) => mean,
    variance: (mean) => mean,
    // Infinite for mean 0, which does no harm because the quantile search returns at zero variance
    // before it uses the skewness.
    skewness: (mean) => 1 / Math.sqrt(mean),
    lower: () => 0,
    upper: () => Infinity,
    // For mean 4 the reach is 10, so the range is 0 to 14.
    plotRange: (mean) => {
      const reach = 4 * Math.sqrt(Math.max(mean, 0)) + 2;
      return [Math.max(0, Math.floor(mean - reach)), Math.ceil(mean + reach)];
    },
  }),
  discreteLaw({
    name: 'Binomial',
    parameters: ['Number of trials', 'Probability of success'],
    defaults: [10, 0.5],
    rules: [
      [(n) => isCount(n), 'the number of trials must be a whole number, 0 or more'],
      [(_n, p) => isShare(p), 'the probability of success must lie between 0 and 1'],
    ],
    logDensity: (k, n, p) =>
      Number.isInteger(k) && k >= 0 && k <= n && isShare(p) ? logBinomialTerm(k, n - k, p, 1 - p) : -Infinity,
    cdf: (x, n, p) => binomialBelow(Math.floor(x), n, p),
    survival: (x, n, p) => binomialAbove(Math.floor(x), n, p),
    mean: (n, p) => n * p,
    variance: (n, p) => n * p * (1 - p),
    skewness: (n, p) => (1 - 2 * p) / Math.sqrt(n * p * (1 - p)),
    lower: () => 0,
    upper: (n) => n,
    plotRange: (trials, p) => {
      const reach = 4 * Math.sqrt(trials * p * (1 - p));
      return [Math.max(0, Math.floor(trials * p - reach)), Math.min(trials, Math.ceil(trials * p + reach))];
    },
  }),
  discreteLaw({
    name: 'Geometric',
    parameters: ['Probability of success'],
    defaults: [0.3],
    rules: [[(p) => p > 0 && p <= 1, 'the probability of success must be above 0 and at most 1']],
    logDensity: (k, p) => {
      if (!Number.isInteger(k) || k < 1 || !(p > 0 && p <= 1)) return -Infinity;
      // At p = 1 the logarithm is -Infinity, and 0 times that would be NaN, so k = 1 skips the
      // product.
      return Math.log(p) + (k === 1 ? 0 : (k - 1) * Math.log1p(-p));
    },
    // One minus (1 - p) to the power of k, through expm1 and log1p so that a tiny p keeps its
    // digits. For p = 0.3 and x = 2.5 this is 1 - 0.49 = 0.51.
    cdf: (x, p) => (x < 1 ? 0 : -Math.expm1(Math.floor(x) * Math.log1p(-p))),
    survival: (x, p) => (x < 1 ? 1 : Math.exp(Math.floor(x) * Math.log1p(-p))),
    mean: (p) => 1 / p,
    variance: (p) => (1 - p) / (p * p),
    skewness: (p) => (2 - p) / Math.sqrt(1 - p),
    lower: () => 1,
    upper: () => Infinity,
    plotRange: (p) => [1, p > 0 ? 1 + Math.ceil(5 / p) : 11],
  }),
  // Counts the successes before the r-th failure.
  discreteLaw({
    name: 'NegativeBinomial',
    parameters: ['Failures', 'Probability of failure'],
    defaults: [3, 0.5],
    rules: [
      [(r) => r > 0, 'the number of failures must be above 0'],
      [(_r, p) => p > 0 && p <= 1, 'the probability of failure must be above 0 and at most 1'],
    ],
    logDensity: (k, r, p) => {
      if (!Number.isInteger(k) || k < 0 || !(r > 0 && p > 0 && p <= 1)) return -Infinity;
      // The last trial has to be a failure, which is true of r / (r + k) of the orders that the
      // binomial term counts. For r = 3, p = 0.5 and k = 1: 0.25 * 3/4 = 0.1875. The rules allow
      // an r that is not whole.
      return logBinomialTerm(r, k, p, 1 - p) + Math.log(r / (r + k));
    },
    cdf: (x, r, p) => (x < 0 ? 0 : regularizedBetaI(r, Math.floor(x) + 1, p)),
    survival: (x, r, p) => (x < 0 ? 1 : regularizedBetaI(Math.floor(x) + 1, r, 1 - p, p)),
    mean: (r, p) => (r * (1 - p)) / p,
    variance: (r, p) => (r * (1 - p)) / (p * p),
    skewness: (r, p) => (2 - p) / Math.sqrt(r * (1 - p)),
    lower: () => 0,
    upper: () => Infinity,
    plotRange: (failures, p) => {
      const mean = (failures * (1 - p)) / p;
      const reach = (4 * Math.sqrt(failures * (1 - p))) / p + 4;
      return [Math.max(0, Math.floor(mean - reach)), Math.ceil(mean + reach)];
    },
  }),
  discreteLaw({
    name: 'Hypergeometric',
    parameters: ['Population', 'Counted items', 'Sample'],
    defaults: [100, 50, 10],
    rules: [
      [
        (size, items, sample) => isCount(size) && isCount(items) && isCount(sample),
        'all three must be whole numbers, 0 or more',
      ],
      [(size, items) => items <= size, 'the counted items must not exceed the population'],
      [(size, _items, sample) => sample <= size, 'the sample must not exceed the population'],
    ],
    logDensity: hypergeometricLogMass,
    cdf: (x, size, items, sample) => hypergeometricShare(Math.floor(x), size, items, sample, false),
    survival: (x, size, items, sample) => hypergeometricShare(Math.floor(x), size, items, sample, true),
    mean: (size, items, sample) => (size === 0 ? 0 : sample * (items / size)),
    variance: hypergeometricVariance,
    skewness: hypergeometricSkewness,
    // The fallback applies to the whole sum, so a NaN bound becomes 0. A sample of 5 from 10 with
    // 8 counted items must hold at least 3 of them.
    lower: (size, items, sample) => Math.max(0, sample - size + items || 0),
    upper: (_size, items, sample) => Math.min(items, sample),
    plotRange: (size, items, sample) => [Math.max(0, sample - size + items), Math.min(items, sample)],
  }),
];

/**
 * The ends are settled first because at k = n the first beta parameter would be 0.
 */
function binomialBelow(k: number, n: number, p: number) {
  return k < 0 ? 0 : k >= n ? 1 : regularizedBetaI(n - k, k + 1, 1 - p, p);
}

function binomialAbove(k: number, n: number, p: number) {
  return k < 0 ? 1 : k >= n ? 0 : regularizedBetaI(k + 1, n - k, p);
}

/**
 * A product of two binomial masses over a third. The powers of p and q cancel, so any p would do
 * in principle, and the sampled fraction keeps the terms moderate. For size 4, items 2, sample 2
 * and k = 1: 0.5 * 0.5 / 0.375 = 2/3.
 */
function hypergeometricLogMass(k: number, size: number, items: number, sample: number) {
  if (!Number.isInteger(k) || k < Math.max(0, sample - size + items) || k > Math.min(items, sample))
    return -Infinity;
  // An empty or complete sample leaves one possible k, already checked above, so its probability
  // is 1.
  if (sample === 0 || sample === size) return 0;
  const p = sample / size;
  const q = (size - sample) / size;
  return (
    logBinomialTerm(k, items - k, p, q) +
    logBinomialTerm(sample - k, size - items - sample + k, p, q) -
    logBinomialTerm(sample, size - sample, p, q)
  );
}

function hypergeometricVariance(size: number, items: number, sample: number) {
  if (size <= 1) return 0;
  return sample * (items / size) * ((size - items) / size) * ((size - sample) / (size - 1));
}

function hypergeometricSkewness(size: number, items: number, sample: number) {
  const spread = Math.sqrt(hypergeometricVariance(size, items, sample));
  // Sizes up to 2 would divide by zero or less. A zero spread gives no finite result, so callers
  // must deal with zero variance themselves.
  return size <= 2 ? 0 : ((1 - 2 * (items / size)) * (size - 2 * sample)) / (size - 2) / spread;
}

/** Above this standard deviation a tail has too many terms to sum; the corrected normal law is then good to 1e-10. */
const SUMMED_SPREAD = 1e5;

/** The share up to k, or above it. The tail on k's own side of the mean is summed outwards from k. */
function hypergeometricShare(k: number, size: number, items: number, sample: number, above: boolean) {
  const low = Math.max(0, sample - size + items);
  const high = Math.min(items, sample);
  if (k < low) return above ? 1 : 0;
  if (k >= high) return above ? 0 : 1;
  const mean = sample * (items / size);
  const spread = Math.sqrt(hypergeometricVariance(size, items, sample));
  if (spread > SUMMED_SPREAD) {
    // The half step places the cut between k and k + 1. The skewness term changes sign with the
    // side asked for, and the clamp holds the corrected share within 0 and 1.
    const z = (k + 0.5 - mean) / spread;
    const bend = (standardNormalDensity(z) * hypergeometricSkewness(size, items, sample) * (z * z - 1)) / 6;
    return Math.min(1, Math.max(0, above ? standardNormalCdf(-z) + bend : standardNormalCdf(z) - bend));
  }
  // May be negative, but rest + i is not while i stays at or above low.
  const rest = size - items - sample;
  const upperTail = k >= mean;
  let i = upperTail ? k + 1 : k;
  let term = 1;
  let sum = 1;
  const first = Math.exp(hypergeometricLogMass(i, size, items, sample));
  while (term > sum * 1e-17 && (upperTail ? i < high : i > low)) {
    // Ratio of neighbouring masses, so only the first needs logarithms. For 100, 50, 10, going
    // from 6 to 7 multiplies by 44/7 * 4/47, about 0.535.
    term *= upperTail
      ? ((items - i) / (i + 1)) * ((sample - i) / (rest + i + 1))
      : (i / (items - i + 1)) * ((rest + i) / (sample - i + 1));
    sum += term;
    i += upperTail ? 1 : -1;
  }
  const tail = Math.min(1, first * sum);
  // The side that was not summed is the complement.
  return upperTail === above ? tail : 1 - tail;
}
