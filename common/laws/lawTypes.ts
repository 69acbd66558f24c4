/**
 * The parameters of a law in the order in which expressions write them, always four numbers.
 * A law with fewer leaves the rest at 0; `lawParameters` fills the list from an expression's arguments.
 */
export type LawParameters = [a: number, b: number, c: number, d: number];

/** Where draws come from: uniform numbers strictly between 0 and 1, and standard normal ones. */
export type RandomSource = { uniform(): number; normal(): number };

type LawFunction = (x: number, a: number, b: number, c: number, d: number) => number;
type LawFigure = (a: number, b: number, c: number, d: number) => number;

/**
 * A probability law. Its functions take the parameters as plain numbers and allocate nothing, so that
 * columns of a million draws can call them. They expect parameters that `check` accepts.
 */
export type Law<Name extends string = string> = {
  name: Name;
  kind: 'continuous' | 'discrete';
  /** Names of the parameters, as people read them, in the order of the expression. */
  parameters: string[];
  /** Values of the parameters that may be left out at the end of the expression. */
  optional?: number[];
  /** The parameters of a fresh pick. */
  defaults: number[];
  /**
   * Written by a recipe, as the whole expression of a node. Such a law is not offered among the others, and its
   * name stays free for nodes.
   */
  byRecipe?: boolean;
  /** Whether the expression may add a lower and an upper bound that cut the law to a window. */
  truncatable: boolean;
  /** What is wrong with the parameters, as a sentence for people, or null. */
  check(a: number, b: number, c: number, d: number): string | null;
  /** The density; the mass at x for a discrete law. 0 outside the support. */
  density: LawFunction;
  logDensity: LawFunction;
  /** P(X ≤ x). */
  cdf: LawFunction;
  /** P(X > x), exact far out in the upper tail where 1 − cdf has no digits left. */
  survival: LawFunction;
  /**
   * The value below which the share p lies; the least whole number with cdf ≥ p for a discrete law.
   * Whoever knows 1 − p better than p tells it gives it as q, for figures far out in the upper tail.
   */
  quantile(p: number, a: number, b: number, c: number, d: number, q?: number): number;
  /** NaN when the law has no finite mean. */
  mean: LawFigure;
  /** NaN when the law has no finite variance. */
  variance: LawFigure;
  /**
   * The ends of the support, infinite where it is open. A parameter that is not known yet is NaN; an end that
   * hangs on it is then NaN too, or the farthest that it can be.
   */
  lower: LawFigure;
  upper: LawFigure;
  /** The range in which editors draw the law, not its support. */
  plotRange(a: number, b: number, c: number, d: number): [from: number, to: number];
  /**
   * Where all of the law lies when it has no width; null when it has one. Exact results are made of the laws
   * that tell it.
   */
  collapsed?(a: number, b: number, c: number, d: number): number | null;
  /** A place where the quantile function turns sharply, for laws that have one: integrals stop there. */
  turn?: LawFigure;
  draw(source: RandomSource, a: number, b: number, c: number, d: number): number;
  /** The parameters after all values were multiplied by a positive factor and moved by a shift, unless that makes another law. */
  moved?(factor: number, shift: number, ...parameters: number[]): number[] | undefined;
  /**
   * The formula of a value `y` turned into that of the same law with other parameters, the noise being the same.
   * All are texts of formulas.
   */
  sameNoise?(y: string, own: string[], other: string[]): string;
  /** Samplers may seek a parameter with this law on the real line, as it is or by its logarithm. */
  line?: 'real' | 'positive';
};
