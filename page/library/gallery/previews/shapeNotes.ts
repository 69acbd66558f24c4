/*
 * Holds, for each family data can be fitted with, a range to draw, a sentence on its use and a few
 * example curves as functions of x. Small helpers turn the name of a law and its parameters into a
 * labelled curve, so densities come from the shared law table rather than from formulas written
 * here. The record is keyed by the family type, so a new family does not compile until it has an
 * entry. It is built while the module loads, so the helpers and the mixture's classes must stay
 * declared above it.
 */
import type { LawName } from '../../../../common/laws/lawTable';
import { LAWS, lawParameters } from '../../../../common/laws/lawTable';
import type { FitFamilyValue } from '../../../../common/learning/fitFamilies';

/**
 * The range should suit the support of the law as well as its bulk: the Pareto shapes start at
 * their threshold 1, and the Geometric at 1 because it counts demands up to and including the
 * failure.
 */
export interface ShapeNote {
  /** What is drawn. */
  range: readonly [low: number, high: number];
  /** A distribution of counts. */
  discrete?: true;
  /** What the family is for. */
  note: string;
  /**
   * Drawn over the same range, so their parameters are chosen to be comparable on it.
   */
  shapes: Shape[];
}

/**
 * A curve carries its own function, so one that is not a single law, such as the mixture, fits in
 * beside the others.
 */
interface Shape {
  label: string;
  /** The density, or the probability of a count. */
  f(x: number): number;
  /** Only to compare with. */
  dashed?: true;
}

/** The density of a law of the expression language. */
export function densityOf(name: LawName, ...parameters: number[]): (x: number) => number {
  // The law is looked up and its parameters are prepared once, when the curve is made; the
  // returned function then only evaluates the density at x.
  const law = LAWS[name];
  const given = lawParameters(law, parameters);
  return (x) => law.density(x, ...given);
}

/**
 * The arguments after the label are typed by densityOf, so the law's name is checked but the
 * meaning of the numbers is not. That meaning differs by law: the Normal takes a variance, so σ =
 * 0.6 is passed as 0.36, while the LogNormal takes σ itself.
 */
const shape = (label: string, ...law: Parameters<typeof densityOf>): Shape => ({
  label,
  f: densityOf(...law),
});
/**
 * For the curve a family is compared with. A fair comparison needs matching parameters: a Logistic
 * has variance π²s²/3, so a scale of √3/π gives 1 like the Normal beside it, and a Laplace has
 * 2b², so √½ does the same. The Negative Binomial with 1.5 and 1.5/5.5 has mean 1.5 × (4/5.5) /
 * (1.5/5.5) = 4, that of its Poisson.
 */
const dashed = (label: string, ...law: Parameters<typeof densityOf>): Shape => ({
  ...shape(label, ...law),
  dashed: true,
});

/**
 * The second number is the variance, so the classes have σ = 0.6 and σ = 0.8.
 */
const CLASSES = [densityOf('Normal', -1.5, 0.36), densityOf('Normal', 1.2, 0.64)];
/**
 * Each class is scaled by its share before it is drawn, so the two dashed curves add up to the
 * mixture at every x. The shares must sum to 1 for the mixture to remain a density.
 */
const [FIRST, SECOND] = [0.4, 0.6].map((share, k) => (x: number) => share * CLASSES[k](x));

/** A few shapes of each family that data can be fitted with. */
export const SHAPE_NOTES: Record<FitFamilyValue, ShapeNote> = {
  normal: {
    range: [-4, 4],
    note: 'Symmetric and bell-shaped; the fit learns its centre μ and spread σ.',
    shapes: [
      shape('σ = 1', 'Normal', 0, 1),
      shape('σ = 0.6', 'Normal', 0, 0.36),
      shape('σ = 1.6', 'Normal', 0, 2.56),
    ],
  },
  lognormal: {
    range: [0, 4],
    note: 'Positive and skewed to the right; the larger σ, the longer the tail.',
    shapes: [
      shape('σ = 0.5', 'LogNormal', 0, 0.5),
      shape('σ = 0.25', 'LogNormal', 0, 0.25),
      shape('σ = 1', 'LogNormal', 0, 1),
    ],
  },
  gamma: {
    range: [0, 12],
    note: 'Positive; its shape k runs from the Exponential (k = 1) towards a bell (large k).',
    shapes: [shape('k = 2', 'Gamma', 2, 1), shape('k = 1', 'Gamma', 1, 1), shape('k = 5', 'Gamma', 5, 1)],
  },
  weibull: {
    range: [0, 2.5],
    note: 'Positive; shape k below 1 is early failures, about 1 random, above 1 wear-out.',
    shapes: [
      shape('k = 1.5', 'Weibull', 1.5, 1),
      shape('k = 0.8', 'Weibull', 0.8, 1),
      shape('k = 3.5', 'Weibull', 3.5, 1),
    ],
  },
  exponential: {
    range: [0, 4],
    note: 'Positive, most likely near 0; the fit learns its rate λ.',
    shapes: [
      shape('λ = 1', 'Exponential', 1),
      shape('λ = 0.5', 'Exponential', 0.5),
      shape('λ = 2', 'Exponential', 2),
    ],
  },
  logistic: {
    range: [-5, 5],
    note: 'Symmetric like the Normal (dashed, the same spread) but with heavier tails.',
    shapes: [shape('Logistic', 'Logistic', 0, Math.sqrt(3) / Math.PI), dashed('Normal', 'Normal', 0, 1)],
  },
  gumbel: {
    range: [-3, 8],
    note: 'Skewed to the right: the largest of many values (annual peaks).',
    shapes: [
      shape('β = 1', 'GEV', 0, 1, 0),
      shape('β = 0.7', 'GEV', 0, 0.7, 0),
      shape('β = 1.5', 'GEV', 0, 1.5, 0),
    ],
  },
  cauchy: {
    range: [-6, 6],
    note: 'Symmetric with very heavy tails: far values are much more likely than under the Normal (dashed).',
    shapes: [shape('Cauchy', 'Cauchy', 0, 1), dashed('Normal', 'Normal', 0, 1)],
  },
  laplace: {
    range: [-4, 4],
    note: 'Sharply peaked with exponential tails, against the Normal (dashed, the same spread).',
    shapes: [shape('Laplace', 'Laplace', 0, Math.SQRT1_2), dashed('Normal', 'Normal', 0, 1)],
  },
  gev: {
    range: [-3, 6],
    note: 'Block maxima; the tail shape ξ is learned: bounded (ξ < 0), Gumbel (ξ = 0) or heavy (ξ > 0).',
    shapes: [
      shape('ξ = 0', 'GEV', 0, 1, 0),
      shape('ξ = −0.3', 'GEV', 0, 1, -0.3),
      shape('ξ = 0.3', 'GEV', 0, 1, 0.3),
    ],
  },
  gpd: {
    range: [0, 5],
    note: 'Excesses over a threshold; the tail shape ξ is learned: bounded, exponential or heavy.',
    shapes: [
      shape('ξ = 0', 'GeneralisedPareto', 0, 1, 0),
      shape('ξ = −0.3', 'GeneralisedPareto', 0, 1, -0.3),
      shape('ξ = 0.5', 'GeneralisedPareto', 0, 1, 0.5),
    ],
  },
  normalmix: {
    range: [-4, 4],
    note: 'Two (or more) Normal classes mixed: the fit learns each class’s centre and share.',
    shapes: [
      { label: 'mixture', f: (x) => FIRST(x) + SECOND(x) },
      { label: 'class 1', f: FIRST, dashed: true },
      { label: 'class 2', f: SECOND, dashed: true },
    ],
  },
  beta: {
    range: [0, 1],
    note: 'Values between 0 and 1; its two shapes give any lean or hump.',
    shapes: [
      shape('Beta(2, 5)', 'Beta', 2, 5),
      shape('Beta(2, 2)', 'Beta', 2, 2),
      shape('Beta(5, 1.5)', 'Beta', 5, 1.5),
    ],
  },
  pareto: {
    range: [1, 5],
    note: 'A power-law tail above a threshold: the smaller α, the heavier.',
    shapes: [shape('α = 2', 'Pareto', 1, 2), shape('α = 1', 'Pareto', 1, 1), shape('α = 4', 'Pareto', 1, 4)],
  },
  poisson: {
    range: [0, 14],
    discrete: true,
    note: 'Counts at a steady rate λ: the spread grows with the mean.',
    shapes: [shape('λ = 2', 'Poisson', 2), shape('λ = 6', 'Poisson', 6)],
  },
  negbin: {
    range: [0, 16],
    discrete: true,
    note: 'Counts more variable than a Poisson with the same mean (dots).',
    // Of mean 4.
    shapes: [shape('Negative Binomial', 'NegativeBinomial', 1.5, 1.5 / 5.5), dashed('Poisson', 'Poisson', 4)],
  },
  negbinr: {
    range: [0, 14],
    discrete: true,
    note: 'Failures before the r-th success; the fit learns the success chance p.',
    shapes: [
      shape('r = 3, p = 0.5', 'NegativeBinomial', 3, 0.5),
      shape('p = 0.3', 'NegativeBinomial', 3, 0.3),
    ],
  },
  geometric: {
    range: [1, 12],
    discrete: true,
    note: 'Demands up to the first failure; the fit learns the chance p per demand.',
    shapes: [shape('p = 0.3', 'Geometric', 0.3), shape('p = 0.15', 'Geometric', 0.15)],
  },
};
