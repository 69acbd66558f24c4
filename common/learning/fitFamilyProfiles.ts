/*
 * Holds, for each family, the wording that presents it and a small grouped data set to fit. It is
 * plain data keyed by the family's name, so a reader goes straight from a `FitFamilyValue` to its
 * profile without a search. What values a family accepts is not repeated here: that rule stays
 * with the support in `fitFamilies`, and the examples have to obey it. The import is of a type
 * only and vanishes at run time, so the two modules don't load each other.
 */
import type { FitFamilyValue } from './fitFamilies';

/**
 * The groups carry no order or link between them beyond their place in the array. Most examples
 * have two groups of twelve values, which gives something to compare; the mixture has a single
 * group of 40, because there the classes are hidden within the values and are not given by a
 * label.
 */
interface FitExampleGroup {
  /**
   * A label has to be distinct only within its own example: 'Line A' names a group of the Normal
   * and another of the Pareto, with unrelated data.
   */
  group: string;
  /**
   * Each number must pass the support test of its family. The Beta values stay strictly between 0
   * and 1, with 0.995 the highest; the Negative Binomial may hold 0; the Geometric starts at 1,
   * because the failing demand is itself counted. `readonly` stops changes only at compile time,
   * so code that needs to sort or extend the values should work on a copy.
   */
  values: readonly number[];
}

/** What a family is called and used for, and made-up data to try it on. */
interface FitFamilyProfile {
  /** The fitted distribution's name. */
  title: string;
  /**
   * Plain text with Unicode letters and subscripts, not markup, so it can be shown as it stands.
   * The symbols tell the parameters apart: in the mixture μₖ has an index and σ² has none, which
   * means that each class has its own mean but all share one variance. Note that the mixture is
   * written with the variance σ², the Normal with the standard deviation σ.
   */
  textbook: string;
  /**
   * Some of these texts also draw the line to a neighbouring family, so a change to one may call
   * for a change to the other. The Geometric counts the failing demand and starts at 1, while
   * 'Failures before r successes' leaves the successes out and starts at 0. The Weibull text sends
   * data with survivors elsewhere.
   */
  uses: string;
  /** Search words. */
  keywords: readonly string[];
  /**
   * The test expects 24 values in all, or 40 for the mixture, so adding or dropping a value means
   * changing that count too. New data should also show what sets the family apart. Region N of the
   * Negative Binomial has a mean of 47 / 12 ≈ 3.9 and a sample variance of about 11.9, three times
   * as much, whereas wafer lot 1 of the Poisson has a mean of about 3.2 and a variance of about
   * 1.8.
   */
  example: readonly FitExampleGroup[];
  /** The known number of successes of the example. */
  r?: number;
}

/**
 * The Record type makes a missing or misspelt family a compile error. Unlike `fitFamilyEntry`, a
 * lookup here has no fallback: a name from outside the union would give undefined, so resolve it
 * to a family first. Only `negbinr` sets `r`, since its counts mean little without it: with `r:
 * 3`, the first value of Machine 1, 3, stands for three failures before the third success, six
 * attempts in all.
 */
export const FIT_FAMILY_PROFILES: Record<FitFamilyValue, FitFamilyProfile> = {
  normal: {
    title: 'Normal distribution',
    textbook: 'Normal(μ, σ)',
    uses: 'Measurements, weights and dimensions, test scores, errors that add up from many small causes.',
    keywords: ['normal', 'gaussian', 'bell', 'mean', 'measurement'],
    example: [
      { group: 'Line A', values: [49.4, 50, 49.4, 49.3, 48.9, 49.4, 47.9, 49.9, 50.4, 49.8, 49.9, 49.7] },
      { group: 'Line B', values: [51.3, 50.7, 51.4, 49.9, 50.1, 50.2, 50.1, 50.2, 51.9, 51.3, 50.9, 50.9] },
    ],
  },
  lognormal: {
    title: 'LogNormal distribution',
    textbook: 'LogNormal(μ, σ) of the log',
    uses: 'Losses, incomes, sizes, durations: positive and skewed, the product of many small factors.',
    keywords: ['lognormal', 'log-normal', 'skewed', 'loss', 'size'],
    example: [
      { group: 'Site 1', values: [25.6, 24.7, 19.7, 11, 6.9, 10.1, 4.5, 31, 20.6, 18.1, 22, 45.5] },
      { group: 'Site 2', values: [25.9, 9.2, 43.5, 15.6, 22.3, 36.7, 23.6, 16, 16.6, 103.3, 13.7, 45.9] },
    ],
  },
  gamma: {
    title: 'Gamma distribution',
    textbook: 'Gamma(k, θ)',
    uses: 'Waiting and repair times, rainfall, claim amounts: positive and skewed, with a shape learned from the data.',
    keywords: ['gamma', 'waiting time', 'repair time', 'rainfall', 'skewed'],
    example: [
      { group: 'Crew A', values: [3.4, 1.3, 7.2, 6, 4.7, 9.2, 3.8, 5.4, 3.2, 1.8, 1.5, 3.2] },
      { group: 'Crew B', values: [2.6, 3.6, 5, 8.9, 8.4, 3.1, 2.4, 2.7, 2.4, 7.2, 14.1, 9.7] },
    ],
  },
  weibull: {
    title: 'Weibull distribution',
    textbook: 'Weibull(k, η)',
    uses: 'Material strengths, wind speeds, lifetimes without survivors (with survivors use Weibull lifetimes).',
    keywords: ['weibull', 'strength', 'wind speed', 'shape', 'scale'],
    example: [
      { group: 'Batch 1', values: [327, 401, 402, 345, 430, 329, 372, 362, 394, 359, 344, 397] },
      { group: 'Batch 2', values: [350, 393, 422, 455, 510, 451, 435, 369, 437, 436, 412, 514] },
    ],
  },
  exponential: {
    title: 'Exponential distribution',
    textbook: 'Exponential(λ)',
    uses: 'Times between independent events at a steady rate: arrivals, calls, random failures.',
    keywords: ['exponential', 'inter-arrival', 'time between', 'memoryless', 'rate'],
    example: [
      { group: 'Desk A', values: [2.9, 2.2, 12.4, 1.2, 0.6, 5.3, 1.1, 5.5, 5.3, 26.9, 13.9, 8.3] },
      { group: 'Desk B', values: [7.3, 23.9, 4.4, 2.5, 7.8, 7, 35.1, 9.5, 15.5, 14.2, 2.2, 2.7] },
    ],
  },
  logistic: {
    title: 'Logistic distribution',
    textbook: 'Logistic(μ, s)',
    uses: 'Symmetric quantities with heavier tails than the Normal: forecast errors, growth residuals.',
    keywords: ['logistic', 'symmetric', 'heavy tails', 'forecast error'],
    example: [
      {
        group: 'Model 1',
        values: [-0.04, -0.18, -2.81, -0.78, 2.21, 1.57, 2.47, -0.61, -1.01, -0.49, -2.96, 0.26],
      },
      {
        group: 'Model 2',
        values: [-0.85, 1.69, 0.73, 0.25, 0.86, 3.83, 2.22, 0.28, -1.31, 1.79, 0.25, 1.35],
      },
    ],
  },
  gumbel: {
    title: 'Gumbel distribution',
    textbook: 'Gumbel(μ, β)',
    uses: 'Annual maxima — floods, peak loads, largest losses — when the tail is light (exponential-like).',
    keywords: ['gumbel', 'extreme value', 'maxima', 'annual maximum', 'flood', 'peak'],
    example: [
      { group: 'River X', values: [265, 310, 236, 228, 336, 257, 340, 263, 462, 270, 370, 239] },
      { group: 'River Y', values: [320, 312, 361, 315, 337, 295, 448, 328, 509, 361, 445, 337] },
    ],
  },
  cauchy: {
    title: 'Cauchy distribution',
    textbook: 'Cauchy(x₀, γ)',
    uses: 'Readings with occasional wild outliers; a location robust to them.',
    keywords: ['cauchy', 'outliers', 'robust', 'very heavy tails', 'lorentz'],
    example: [
      {
        group: 'Lab 1',
        values: [20.12, 20.17, 20.4, 20.68, 20.54, 20.44, 20.54, 20.16, 20.15, 20.45, 15.21, 19.79],
      },
      {
        group: 'Lab 2',
        values: [20.61, 20.62, 20.75, 20.25, 20.62, 20.48, 20.5, 23.42, 20.6, 20.62, 20.73, 21.03],
      },
    ],
  },
  laplace: {
    title: 'Laplace distribution',
    textbook: 'Laplace(μ, b)',
    uses: 'Errors that are usually small but sometimes large: forecast and demand errors, financial returns; a median-like location.',
    keywords: ['laplace', 'double exponential', 'robust', 'median', 'forecast error', 'returns'],
    example: [
      { group: 'Store A', values: [12.4, 0.8, -11.7, -0.6, 3.7, -6.4, -5.2, 3.3, 3, 4.8, 2.2, 1.9] },
      { group: 'Store B', values: [-1.6, 16.5, 5, 2.1, 1.8, 1.5, 4.7, 2.9, 4.1, 7.4, 5.4, 15.5] },
    ],
  },
  gev: {
    title: 'GEV distribution',
    textbook: 'GEV(μ, σ, ξ)',
    uses: 'Block maxima — annual peak gusts, floods, largest daily losses — with the tail shape learned from the data.',
    keywords: [
      'gev',
      'generalised extreme value',
      'generalized extreme value',
      'extreme value',
      'block maxima',
      'annual maximum',
      'return level',
      'frechet',
    ],
    example: [
      { group: 'Station 1', values: [61.2, 40, 55.4, 28.2, 22.9, 26.6, 39.7, 30.7, 28.6, 32.7, 46.3, 41.1] },
      { group: 'Station 2', values: [36.6, 38.9, 38.5, 38.2, 85.6, 34.6, 46.1, 33, 51.7, 34.4, 28.4, 31] },
    ],
  },
  gpd: {
    title: 'Generalised Pareto distribution',
    textbook: 'Generalised Pareto(u, σ, ξ)',
    uses: 'Peaks over a threshold — losses above a retention, exceedances of a level — with the tail shape learned from the data.',
    keywords: [
      'generalised pareto',
      'generalized pareto',
      'gpd',
      'peaks over threshold',
      'pot',
      'exceedance',
      'tail',
      'reinsurance',
    ],
    example: [
      { group: 'Book A', values: [1.04, 1.01, 1.03, 2.22, 1.32, 1.22, 1.44, 2.72, 1.16, 1.07, 1.4, 1.14] },
      { group: 'Book B', values: [1.25, 1.16, 3.85, 4.44, 1.65, 1.19, 1.5, 2, 1.26, 2.54, 1.03, 1.61] },
    ],
  },
  normalmix: {
    title: 'Mixture of Normals (latent classes)',
    textbook: 'Σ wₖ Normal(μₖ, σ²), k = 1…K',
    uses: 'Values from several populations mixed together, the population of each value unknown: bimodal measurements, hidden segments of customers or parts, two failure modes.',
    keywords: [
      'mixture',
      'latent class',
      'latent classes',
      'clusters',
      'bimodal',
      'multimodal',
      'segments',
      'subpopulations',
      'gaussian mixture',
    ],
    example: [
      {
        group: 'Eruptions',
        values: [
          2.109, 1.953, 1.986, 4.699, 1.813, 1.814, 4.16, 2.047, 4.656, 3.62, 2.194, 4.194, 1.838, 3.79,
          4.159, 3.893, 2.02, 4.68, 4.191, 2.023, 4.696, 4.251, 1.853, 2.29, 4.414, 4.182, 4.126, 1.764,
          1.955, 1.998, 3.876, 3.386, 1.778, 4.001, 4.092, 4.749, 1.972, 1.93, 1.934, 3.14,
        ],
      },
    ],
  },
  beta: {
    title: 'Beta distribution',
    textbook: 'Beta(α, β)',
    uses: 'Fractions and proportions measured per item: yields, coverage, shares between 0 and 1.',
    keywords: ['beta', 'proportion', 'fraction', 'yield', 'percentage'],
    example: [
      {
        group: 'Plant 1',
        values: [0.873, 0.86, 0.911, 0.846, 0.792, 0.827, 0.87, 0.862, 0.9, 0.607, 0.841, 0.947],
      },
      {
        group: 'Plant 2',
        values: [0.809, 0.719, 0.851, 0.895, 0.964, 0.826, 0.9, 0.91, 0.833, 0.742, 0.995, 0.798],
      },
    ],
  },
  pareto: {
    title: 'Pareto distribution',
    textbook: 'Pareto(xₘ, α)',
    uses: 'Power-law tails above a threshold: large claims, city and firm sizes, the "80/20" rule.',
    keywords: ['pareto', 'power law', '80/20', 'tail index', 'heavy tail', 'large claims'],
    example: [
      { group: 'Line A', values: [1.08, 1.36, 1.14, 1.42, 1.48, 1.38, 1.05, 1.01, 1.25, 3.31, 1.04, 1.09] },
      { group: 'Line B', values: [1.19, 1.44, 1.37, 4.73, 1.07, 3.07, 1.12, 3.96, 1.36, 2.36, 1.35, 1.17] },
    ],
  },
  poisson: {
    title: 'Poisson distribution',
    textbook: 'Poisson(λ)',
    uses: 'Counts per item or per period of independent events at a steady rate: defects per unit, arrivals per hour.',
    keywords: ['poisson', 'counts', 'defects', 'events per', 'rate'],
    example: [
      { group: 'Wafer lot 1', values: [3, 4, 1, 4, 5, 1, 4, 2, 2, 4, 4, 4] },
      { group: 'Wafer lot 2', values: [5, 7, 3, 6, 4, 5, 4, 1, 8, 7, 7, 5] },
    ],
  },
  negbin: {
    title: 'Negative Binomial distribution',
    textbook: 'Negative Binomial(r, p)',
    uses: 'Counts more variable than a Poisson (overdispersed): claims per policy, accidents per driver.',
    keywords: ['negative binomial', 'negbin', 'overdispersed', 'overdispersion', 'counts', 'claims'],
    example: [
      { group: 'Region N', values: [13, 2, 3, 4, 2, 4, 0, 8, 3, 2, 4, 2] },
      { group: 'Region S', values: [7, 4, 4, 13, 21, 10, 1, 0, 10, 8, 3, 20] },
    ],
  },
  negbinr: {
    title: 'Failures before r successes',
    textbook: 'Negative Binomial(r, p), r known',
    uses: 'Failed attempts before a set number of successes: rejects before r good units, failed starts before r successful runs, misses before r hits.',
    keywords: [
      'negative binomial',
      'r known',
      'failures before',
      'successes',
      'attempts',
      'rejects',
      'inverse sampling',
      'pascal',
    ],
    example: [
      { group: 'Machine 1', values: [3, 0, 0, 1, 3, 3, 5, 1, 1, 2, 0, 4] },
      { group: 'Machine 2', values: [9, 6, 14, 5, 2, 2, 6, 4, 3, 4, 3, 13] },
    ],
    r: 3,
  },
  geometric: {
    title: 'Geometric distribution',
    textbook: 'Geometric(p)',
    uses: 'The number of demands up to and including the first failure; trials to the first success.',
    keywords: ['geometric', 'demands', 'first failure', 'trials to success', 'per demand'],
    example: [
      { group: 'Valve type 1', values: [3, 1, 2, 1, 2, 5, 15, 2, 4, 2, 16, 10] },
      { group: 'Valve type 2', values: [32, 22, 13, 14, 3, 4, 10, 6, 5, 1, 7, 9] },
    ],
  },
};
