/*
 * Builds laws whose variable is a Beta variable stretched onto an interval. A row supplies names,
 * rules and four functions that turn its raw parameters into two shapes and two ends; `betaLaw`
 * derives from these the density, both tails, the quantile, the moments and the draw that
 * `continuousLaw` receives. Nothing is cached: shapes and ends are worked out anew at each call.
 */
import { continuousLaw } from './defineLaw';
import { drawLogGamma } from './gammaDraws';
import { regularizedBetaI } from './incompleteFunctions';
import { betaQuantile } from './inverseFunctions';
import { movedEnds } from './lawRowParts';
import type { Law } from './lawTypes';
import { logBinomialTerm } from './specialFunctions';

type Figure = (a: number, b: number, c: number, d: number) => number;
type Shapes = { alpha: Figure; beta: Figure; lower: Figure; upper: Figure };
type Naming<Name extends string> = Pick<
  Law<Name>,
  'name' | 'parameters' | 'optional' | 'defaults' | 'byRecipe' | 'truncatable' | 'collapsed' | 'moved'
> & { rules: Parameters<typeof continuousLaw>[0]['rules'] };

/** A law that is a Beta law on [lower, upper] whose shapes follow from the parameters. */
function betaLaw<Name extends string>(
  naming: Naming<Name>,
  { alpha, beta, lower, upper }: Shapes,
): Law<Name> {
  return continuousLaw({
    ...naming,
    lower,
    upper,
    plotRange: (a, b, c, d) => [lower(a, b, c, d), upper(a, b, c, d)],
    logDensity: (x, a, b, c, d) =>
      betaLogDensity(x, alpha(a, b, c, d), beta(a, b, c, d), lower(a, b, c, d), upper(a, b, c, d)),
    cdf: (x, a, b, c, d) => {
      const low = lower(a, b, c, d);
      const high = upper(a, b, c, d);
      const width = high - low;
      // Passes the share below x and the share above it, each measured from its own end, so that
      // neither loses digits as 1 minus the other.
      return regularizedBetaI(alpha(a, b, c, d), beta(a, b, c, d), (x - low) / width, (high - x) / width);
    },
    survival: (x, a, b, c, d) => {
      const low = lower(a, b, c, d);
      const high = upper(a, b, c, d);
      const width = high - low;
      // Shapes and shares change places together: the upper tail of Beta(α, β) at u is the lower
      // tail of Beta(β, α) at 1 − u. No 1 − cdf is needed.
      return regularizedBetaI(beta(a, b, c, d), alpha(a, b, c, d), (high - x) / width, (x - low) / width);
    },
    quantile: (p, a, b, c, d, q) => {
      const low = lower(a, b, c, d);
      return low + (upper(a, b, c, d) - low) * betaQuantile(alpha(a, b, c, d), beta(a, b, c, d), p, q);
    },
    turn: (a, b, c, d) => (lower(a, b, c, d) + upper(a, b, c, d)) / 2,
    mean: (a, b, c, d) => {
      const first = alpha(a, b, c, d);
      const second = beta(a, b, c, d);
      return (first * upper(a, b, c, d) + second * lower(a, b, c, d)) / (first + second);
    },
    variance: (a, b, c, d) => {
      const first = alpha(a, b, c, d);
      const second = beta(a, b, c, d);
      const sum = first + second;
      const width = upper(a, b, c, d) - lower(a, b, c, d);
      // Dividing by the sum first keeps the product of large shapes from overflowing. Shapes 2 and
      // 3 on a width of 10 give 0.4 · 0.6 · 100 / 6 = 4.
      return ((first / sum) * (second / sum) * width * width) / (sum + 1);
    },
    draw: (source, a, b, c, d) => {
      // This is the logarithm of the ratio X / Y of two gamma draws, so 1 / (1 + Y / X) below is
      // the Beta variable. In logarithms, tiny draws for small shapes do not end as 0 / 0.
      const odds = drawLogGamma(source, alpha(a, b, c, d)) - drawLogGamma(source, beta(a, b, c, d));
      const low = lower(a, b, c, d);
      return low + (upper(a, b, c, d) - low) / (1 + Math.exp(-odds));
    },
  });
}

/** Both ends are outside the support. */
function betaLogDensity(x: number, alpha: number, beta: number, low: number, high: number) {
  // Written as a negation so that NaN also ends here.
  if (!(x > low && x < high && alpha > 0 && beta > 0)) return -Infinity;
  const width = high - low;
  const u = (x - low) / width;
  const v = (high - x) / width;
  const whole = alpha + beta;
  // The binomial term carries u^α v^β, one power too many of both, and its coefficient needs the
  // factor αβ / (α + β) to become 1 / B(α, β). Shapes 2 and 3 at u = 0.5 give 0.3125 · 1.2 / 0.25
  // = 1.5.
  return (
    logBinomialTerm(alpha, beta, u, v) +
    Math.log((alpha / whole) * beta) -
    Math.log(u) -
    Math.log(v) -
    Math.log(width)
  );
}

/**
 * These constants and `countLaw` must stand above the table, which uses them while it is built.
 */
const zero = () => 0;
const one = () => 1;

/** The Beta law that a test's validation counts leave, with a prior that counts as cases seen before. */
const countLaw = <Name extends string>(name: Name, counted: string, defaults: number[]) =>
  betaLaw(
    {
      name,
      parameters: [counted, 'Tested', 'Prior a', 'Prior b'],
      optional: [1, 1],
      defaults,
      byRecipe: true,
      truncatable: false,
      rules: [
        [
          (count, tested) => count >= 0 && count <= tested,
          `the ${counted.toLowerCase()} must lie between 0 and the tested`,
        ],
        [(_count, _tested, a, b) => a > 0 && b > 0, 'both prior counts must be above 0'],
      ],
    },
    {
      // Prior counts above 0 keep both shapes positive even when the count is 0 or equals the
      // tested. 153 of 160 with priors of 1 give shapes 154 and 8, a mean of 0.951.
      alpha: (count, _tested, a) => count + a,
      beta: (count, tested, _a, b) => tested - count + b,
      lower: zero,
      upper: one,
    },
  );

export const BETA_LAWS = [
  betaLaw(
    {
      name: 'Beta',
      parameters: ['Alpha', 'Beta', 'Lower bound', 'Upper bound'],
      optional: [0, 1],
      defaults: [2, 3, 0, 1],
      collapsed: (_alpha, _beta, low, high) => (high > low ? null : low),
      moved: (factor, shift, alpha, beta, ...ends) => [alpha, beta, ...movedEnds(factor, shift, ...ends)],
      truncatable: true,
      rules: [
        [(alpha, beta) => alpha > 0 && beta > 0, 'Alpha and Beta must be above 0'],
        [(_alpha, _beta, low, high) => low < high, 'the lower bound must be below the upper bound'],
      ],
    },
    {
      alpha: (alpha) => alpha,
      beta: (_alpha, beta) => beta,
      lower: (_a, _b, low) => low,
      upper: (_a, _b, _c, high) => high,
    },
  ),
  countLaw('Sensitivity', 'Detected', [153, 160]),
  countLaw('Specificity', 'Cleared', [369, 371]),
  betaLaw(
    {
      name: 'BetaPert',
      parameters: ['Most likely', 'Confidence', 'Lower bound', 'Upper bound'],
      defaults: [0.35, 4, 0, 1],
      truncatable: true,
      rules: [
        [(_mode, _confidence, low, high) => low < high, 'the lower bound must be below the upper bound'],
        [
          (mode, _confidence, low, high) => low <= mode && mode <= high,
          'the most likely value must lie between the bounds',
        ],
        [(_mode, confidence) => confidence >= 0, 'the confidence must be 0 or more'],
      ],
    },
    {
      // The shapes sum to the confidence + 2, and confidence 0 makes both 1, a uniform law. Mode
      // 0.35 with confidence 4 on 0 to 1 gives 2.4 and 3.6, a mean of 0.4.
      alpha: (mode, confidence, low, high) => 1 + (confidence * (mode - low)) / (high - low),
      beta: (mode, confidence, low, high) => 1 + (confidence * (high - mode)) / (high - low),
      lower: (_mode, _confidence, low) => low,
      upper: (_mode, _confidence, _low, high) => high,
    },
  ),
];
