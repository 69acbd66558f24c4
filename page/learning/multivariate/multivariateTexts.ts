/*
 * Holds the wording that the form shows for each of the two kinds of model: what it learns, what
 * it assumes and which prior it uses. The builder looks the texts up by kind, and the prior is a
 * function because its sentence can depend on how many variables are chosen.
 */
import type { MultivariateKind } from './multivariateSpec';

interface KindTexts {
  introduction: string;
  /**
   * Begins in lower case, since the form puts it after the word "Assumption:".
   */
  assumption: string;
  /** For so many variables, when they are chosen. */
  prior(variables: number | undefined): string;
}

/** Of the step for plots and checks, in the forms that learn several variables together. */
export const NO_CHECKS =
  'This model has none of its own. Compare with, on the analysis page, sets it beside others on the same data.';

/**
 * The record type demands an entry for each kind, so a new kind does not compile until its texts
 * are written.
 */
export const MULTIVARIATE_TEXTS: Record<MultivariateKind, KindTexts> = {
  multivariateNormal: {
    introduction:
      'Learn several measured variables together from the same rows: each one’s mean and standard deviation, the correlation of every pair, and what a new row is likely to be. All of it is calculated exactly, without sampling error.',
    assumption:
      'each row is drawn from one multivariate normal distribution, so the variables are related only through straight-line correlations. Compare with sets it beside the same variables taken as independent.',
    // Three variables give 5 degrees of freedom. Without a valid spec the count is undefined and 4
    // is shown, the number for the least choice of two variables.
    prior: (variables) =>
      `The conjugate Normal–Inverse-Wishart prior, weak and set from the data’s scale: the means centred on the column means with the weight of a hundredth of a row, the covariance centred on the column variances with ${variables ? variables + 2 : 4} degrees of freedom, the fewest that keep its mean finite. No correlation is assumed, and every result is exact.`,
  },
  factorModel: {
    introduction:
      'Learn which few hidden factors are behind several measured variables that go together: each variable’s loadings on the factors, its communality (the share of it that they explain) and its unique spread. The factors and the means are summed out exactly; only the loadings and the unique spreads are sampled.',
    assumption:
      'each row is the means plus a weighted sum of K independent standard-normal factors plus each variable’s own normal noise, so the correlations come only through the factors. Compare with sets 1, 2 and 3 factors side by side.',
    // The count is ignored, as this prior reads the same for any number of variables.
    prior: () =>
      'Each loading is Normal around 0 with the variable’s standard deviation; of each factor and its mirror image the one whose loadings add up to more than 0 is taken, so that the signs are fixed. Each unique standard deviation is half-Normal on the variable’s standard deviation. The means are summed out exactly under a weak prior centred on the column means.',
  },
};
