/**
 * Lists the distribution families and decides whether data can belong to one. Each family names a
 * support, and that support is the key both to a phrase for messages and to a test on a single
 * number. A check goes from the family's name to its row, from the row to its support, and from
 * there to the test that each value must pass. Phrase and test are kept in separate tables, so a
 * changed rule has to be changed in both.
 */
type FitSupport = 'real' | 'positive' | 'unit' | 'count' | 'count1';

/**
 * A new member makes the compiler ask for a profile in `FIT_FAMILY_PROFILES`, but not for a row in
 * `FIT_FAMILIES`; without that row the lookup would treat the family as Normal.
 */
export type FitFamilyValue =
  | 'normal'
  | 'lognormal'
  | 'gamma'
  | 'weibull'
  | 'exponential'
  | 'logistic'
  | 'gumbel'
  | 'cauchy'
  | 'laplace'
  | 'gev'
  | 'gpd'
  | 'normalmix'
  | 'beta'
  | 'pareto'
  | 'poisson'
  | 'negbin'
  | 'negbinr'
  | 'geometric';

/** A family that a distribution fit can use. */
interface FitFamily {
  value: FitFamilyValue;
  label: string;
  /** The family's shape, shown after the label. */
  what: string;
  support: FitSupport;
}

/** The first row is the one used for a value without a row. */
export const FIT_FAMILIES: readonly FitFamily[] = [
  { value: 'normal', label: 'Normal', what: 'symmetric, bell-shaped', support: 'real' },
  {
    value: 'lognormal',
    label: 'LogNormal',
    what: 'positive and skewed: Normal on the log scale',
    support: 'positive',
  },
  {
    value: 'gamma',
    label: 'Gamma',
    what: 'positive and skewed, with a shape learned from the data',
    support: 'positive',
  },
  {
    value: 'weibull',
    label: 'Weibull',
    what: 'positive, with a shape learned from the data',
    support: 'positive',
  },
  {
    value: 'exponential',
    label: 'Exponential',
    what: 'positive, the most skewed: a constant rate',
    support: 'positive',
  },
  {
    value: 'logistic',
    label: 'Logistic',
    what: 'symmetric, with heavier tails than the Normal',
    support: 'real',
  },
  {
    value: 'gumbel',
    label: 'Gumbel',
    what: 'skewed to the right: the distribution of maxima (annual peaks, largest losses)',
    support: 'real',
  },
  {
    value: 'cauchy',
    label: 'Cauchy',
    what: 'symmetric, with very heavy tails: robust to outliers',
    support: 'real',
  },
  {
    value: 'laplace',
    label: 'Laplace',
    what: 'symmetric and sharply peaked, with exponential tails (double exponential)',
    support: 'real',
  },
  {
    value: 'gev',
    label: 'GEV',
    what: 'block maxima (annual peaks, largest losses), with a tail shape learned from the data',
    support: 'real',
  },
  {
    value: 'gpd',
    label: 'Generalised Pareto',
    what: 'excesses over a threshold (the smallest value), with a tail shape learned from the data',
    support: 'real',
  },
  {
    value: 'normalmix',
    label: 'Mixture of Normals',
    what: 'several Normal classes (latent classes), each value drawn from one of them',
    support: 'real',
  },
  { value: 'beta', label: 'Beta', what: 'values between 0 and 1', support: 'unit' },
  {
    value: 'pareto',
    label: 'Pareto',
    what: 'a power-law tail above a threshold (the smallest value)',
    support: 'positive',
  },
  {
    value: 'poisson',
    label: 'Poisson (counts)',
    what: 'counts of independent events at a steady rate',
    support: 'count',
  },
  {
    value: 'negbin',
    label: 'Negative Binomial (counts)',
    what: 'counts more variable than a Poisson (overdispersed), by a dispersion learned from the data',
    support: 'count',
  },
  {
    value: 'negbinr',
    label: 'Negative Binomial (r known)',
    what: 'the number of failures before the r-th success, with r known (0, 1, 2, …)',
    support: 'count',
  },
  {
    value: 'geometric',
    label: 'Geometric (demands)',
    what: 'the number of demands up to and including the first failure (1, 2, …)',
    support: 'count1',
  },
];

/** What a family's values must be, as messages say it. */
export const SUPPORT_PHRASES: Record<FitSupport, string> = {
  real: 'numbers',
  positive: 'every value above 0',
  unit: 'every value between 0 and 1',
  count: 'whole numbers, 0 or more',
  count1: 'whole numbers, 1 or more',
};

/**
 * Being a Record over the supports, this table can't compile with a support left out.
 */
const SUPPORT_TESTS: Record<FitSupport, (value: number) => boolean> = {
  real: Number.isFinite,
  // NaN fails here and in `unit` without a check of its own, as each comparison with it is false.
  positive: (value) => value > 0,
  // Both ends are excluded: 0.995 passes, 0 and 1 do not.
  unit: (value) => value > 0 && value < 1,
  count: (value) => Number.isInteger(value) && value >= 0,
  count1: (value) => Number.isInteger(value) && value >= 1,
};

export function fitFamilyEntry(value: string | undefined): FitFamily {
  // An unknown or undefined name gets the Normal row, so its values need only be finite numbers.
  return FIT_FAMILIES.find((family) => family.value === value) ?? FIT_FAMILIES[0]!;
}

export function valuesFitSupport(family: string | undefined, values: readonly number[]): boolean {
  // For 'poisson' the values 0 and 3 pass but 2.5 is no whole number, so the whole list is
  // refused. An empty list gives true, so a caller that needs data has to check for it separately.
  return values.every(SUPPORT_TESTS[fitFamilyEntry(family).support]);
}
