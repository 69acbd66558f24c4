/*
 * Supplies the general part of the formula language as tables of rows, with one table and one
 * category name to each call of functionsOf. A row joins a signature and a help text to the code
 * that computes the result: evaluate receives the arguments one by one, evaluateList receives them
 * as a single list. The reads mark says that the input comes from the node's parents, from a named
 * state or from a marginal; the state and marginal rows, like the constants, carry no evaluator of
 * their own. The tables are spread into MATH_FUNCTIONS, so the order of the rows here is also
 * their order there.
 */
import { standardNormalCdf, standardNormalQuantile } from '../laws/standardNormal';
import { functionsOf, tex } from './functionRow';
import { average, chained, greatest, least, productOf, total } from './listFigures';
import { allTrue, anyTrue, countTrue, negated, noisyAnd, noisyOr } from './truthGates';

/**
 * Arguments outside a function's domain give NaN instead of an exception, as in sqrt(-1) or mod(5,
 * 0). The remainder takes the sign of x, so mod(-7, 3) is -1 and not 2.
 */
export const BASIC_FUNCTIONS = functionsOf('Basic', [
  { sig: 'abs(x)', summary: 'Absolute value of x.', evaluate: Math.abs },
  { sig: 'sqrt(x)', summary: 'Square root of x.', evaluate: Math.sqrt },
  { sig: 'mod(x, y)', summary: 'Remainder of x divided by y.', evaluate: (x, y) => x % y },
  { sig: 'signum(x)', summary: 'Sign of x: −1, 0 or 1.', evaluate: Math.sign },
]);

/**
 * The names differ from those of JavaScript: ln is Math.log, while log is Math.log10, so log(100)
 * is 2. For the three logarithms an argument of 0 gives -Infinity and a negative one gives NaN.
 */
export const POWER_FUNCTIONS = functionsOf('Powers & logs', [
  {
    sig: 'pow(x, y)',
    summary: '$x$ raised to the power $y$ (same as $x^y$).',
    // A negative base with a fractional exponent gives NaN, so pow(-8, 1/3) is not -2. An exponent
    // of 0 gives 1 for any base, even NaN.
    evaluate: (x, y) => x ** y,
  },
  { sig: 'exp(x)', summary: 'e raised to the power x: $e^x$.', evaluate: Math.exp },
  { sig: 'ln(x)', summary: 'Natural logarithm of x.', evaluate: Math.log },
  { sig: 'log(x)', summary: 'Logarithm of x to base 10.', evaluate: Math.log10 },
  { sig: 'lg(x)', summary: 'Logarithm of x to base 2.', evaluate: Math.log2 },
  {
    sig: 'phi(x)',
    summary: tex`Standard normal CDF, $\Phi(x)$: the probability that a standard normal lies below x.`,
    aliases: ['NormalCdf', 'normcdf', 'norm.s.dist', 'normsdist', 'cumulative normal', 'Φ'],
    evaluate: standardNormalCdf,
  },
  {
    sig: 'probit(p)',
    summary: tex`Standard normal quantile, the inverse of phi: the z-score with probability $p$ below it. $p$ lies strictly between 0 and 1.`,
    aliases: ['NormalQuantile', 'norminv', 'norm.s.inv', 'normsinv', 'inverse normal', 'qnorm'],
    // The quantile is asked only for p strictly inside 0 and 1. The end points give NaN rather
    // than an infinity, and a NaN argument fails both comparisons and ends there too.
    evaluate: (p) => (p > 0 && p < 1 ? standardNormalQuantile(p) : Number.NaN),
  },
  {
    sig: 'logit(p)',
    summary: tex`Log-odds $\ln\left(\frac{p}{1-p}\right)$: maps a probability between 0 and 1 onto the whole real line. The inverse of expit.`,
    // log1p(-p) is ln(1 - p) without rounding 1 - p first, which keeps the digits of a very small
    // p. For p = 0.2 this is -1.609 + 0.223 = -1.386. The ends give -Infinity at 0 and Infinity at
    // 1, and values outside them give NaN.
    evaluate: (p) => Math.log(p) - Math.log1p(-p),
  },
  {
    sig: 'expit(x)',
    summary: tex`Logistic function $\frac{1}{1+e^{-x}}$ (inverse logit, sigmoid): turns a log-odds or a linear predictor into a probability. The inverse of logit.`,
    aliases: ['sigmoid', 'logistic', 'inverse logit'],
    // Extreme arguments settle at the limits: for a very negative x the exponential overflows to
    // Infinity and the quotient is 0, for a very large x it vanishes and the quotient is 1.
    evaluate: (x) => 1 / (1 + Math.exp(-x)),
  },
  {
    sig: 'zScore(x, mu, sigma)',
    summary: tex`Standardised value $\frac{x-\mu}{\sigma}$: how many standard deviations x lies from the mean.`,
    // A sigma of 0 gives an infinity with the sign of x - mu, or NaN when x equals mu.
    evaluate: (x, mu, sigma) => (x - mu) / sigma,
  },
  {
    sig: 'db(ratio)',
    summary: tex`A POWER ratio in decibels, $10\cdot\log_{10}(\mathit{ratio})$. For an amplitude ratio use dbAmplitude.`,
    // A ratio of 100 gives 20 dB and a ratio of 1 gives 0 dB. A ratio of 0 gives -Infinity, a
    // negative one NaN.
    evaluate: (ratio) => 10 * Math.log10(ratio),
  },
  {
    sig: 'dbAmplitude(ratio)',
    summary: tex`An AMPLITUDE ratio (voltage, pressure, field) in decibels, $20\cdot\log_{10}(\mathit{ratio})$. For a power ratio use db.`,
    // Power goes with the square of the amplitude, which doubles the factor: the ratio 100 gives
    // 40 dB here and 20 dB in db.
    evaluate: (ratio) => 20 * Math.log10(ratio),
  },
]);

/**
 * The rows that end in Parents use the same list helpers as their counterparts with arguments;
 * only the reads mark changes where the list comes from. For an empty list the helpers give
 * Infinity for the minimum, -Infinity for the maximum, 0 for the sum, 1 for the product, 0 for the
 * chained return and NaN for the mean, which is 0 / 0.
 */
export const AGGREGATION_FUNCTIONS = functionsOf('Aggregation', [
  { sig: 'min(a, b, …)', summary: 'Smallest of the arguments.', evaluateList: least },
  { sig: 'max(a, b, …)', summary: 'Largest of the arguments.', evaluateList: greatest },
  { sig: 'sum(a, b, …)', summary: 'Sum of the arguments.', evaluateList: total },
  { sig: 'avg(a, b, …)', summary: 'Arithmetic mean of the arguments.', evaluateList: average },
  { sig: 'product(a, b, …)', summary: 'Product of the arguments, a × b × ….', evaluateList: productOf },
  {
    sig: 'compound(a, b, …)',
    summary: tex`Chain-linked return over several periods, $(1+a)(1+b)\ldots - 1$. Not a sum: 10% then 10% gives 21%.`,
    evaluateList: chained,
  },
  {
    sig: 'sumParents()',
    summary: 'Sum of every parent of the node, without listing them.',
    evaluateList: total,
    reads: 'parents',
  },
  {
    sig: 'avgParents()',
    summary: 'Arithmetic mean of every parent of the node, without listing them.',
    evaluateList: average,
    reads: 'parents',
  },
  {
    sig: 'minParents()',
    summary: 'Smallest of every parent of the node, without listing them.',
    evaluateList: least,
    reads: 'parents',
  },
  {
    sig: 'maxParents()',
    summary: 'Largest of every parent of the node, without listing them.',
    evaluateList: greatest,
    reads: 'parents',
  },
  {
    sig: 'productParents()',
    summary: 'Product of every parent of the node, without listing them.',
    evaluateList: productOf,
    reads: 'parents',
  },
  {
    sig: 'compoundParents()',
    summary: tex`Chain-linked return over every parent of the node, $\prod (1+r_i) - 1$. Add the return of each period as a parent; their order does not matter.`,
    evaluateList: chained,
    reads: 'parents',
  },
]);

/**
 * Both round rows share roundTo, and the row with one argument relies on its default of 0
 * decimals. roundTo must remain a function declaration: it stands below this table, which is built
 * while the module loads, and a const in its place would not be initialised yet. ceil and floor go
 * by direction, not by size: ceil(-2.5) is -2 and floor(-2.5) is -3.
 */
export const ROUNDING_FUNCTIONS = functionsOf('Rounding', [
  { sig: 'round(x)', summary: 'x rounded to the nearest integer.', evaluate: roundTo },
  {
    sig: 'round(x, decimals)',
    fields: ['x', '2'],
    summary: 'x rounded to the given number of decimal places, as in round(x, 2).',
    evaluate: roundTo,
  },
  { sig: 'ceil(x)', summary: 'x rounded up to the next integer.', evaluate: Math.ceil },
  { sig: 'floor(x)', summary: 'x rounded down to the previous integer.', evaluate: Math.floor },
]);

/**
 * atan2 takes y before x, so atan2(1, 0) is π/2. asin and acos give NaN outside -1 to 1.
 */
export const TRIGONOMETRY_FUNCTIONS = functionsOf('Trigonometry', [
  { sig: 'sin(x)', summary: 'Sine of x, with x in radians.', evaluate: Math.sin },
  { sig: 'cos(x)', summary: 'Cosine of x, with x in radians.', evaluate: Math.cos },
  { sig: 'tan(x)', summary: 'Tangent of x, with x in radians.', evaluate: Math.tan },
  { sig: 'asin(x)', summary: 'Inverse sine of x, in radians.', evaluate: Math.asin },
  { sig: 'acos(x)', summary: 'Inverse cosine of x, in radians.', evaluate: Math.acos },
  { sig: 'atan(x)', summary: 'Inverse tangent of x, in radians.', evaluate: Math.atan },
  { sig: 'atan2(y, x)', summary: 'Angle of the point (x, y), in radians.', evaluate: Math.atan2 },
  { sig: 'sinh(x)', summary: 'Hyperbolic sine of x.', evaluate: Math.sinh },
  { sig: 'cosh(x)', summary: 'Hyperbolic cosine of x.', evaluate: Math.cosh },
  { sig: 'tanh(x)', summary: 'Hyperbolic tangent of x.', evaluate: Math.tanh },
]);

/**
 * The second argument is a quoted state name and not a number, so the row is marked with reads and
 * has no numeric evaluator.
 */
export const CONDITIONAL_FUNCTIONS = functionsOf('Conditional', [
  {
    sig: 'Indicator(parent, "state")',
    summary: 'Dummy variable: 1 when the discrete parent is in the named state, else 0.',
    reads: 'state',
  },
]);

/**
 * Truth values travel as the numbers 1 and 0, so gates can be added and multiplied in a formula.
 * The two noisy gates give a probability instead. With the arguments 1, 0.9, 0, 0.8, 1, 0.5 and
 * leak 0.1, noisyor skips the false second parent and gives 1 - 0.9 × 0.1 × 0.5 = 0.955, while
 * noisyand counts only that false parent and gives 0.9 × 0.2 = 0.18.
 */
export const LOGIC_FUNCTIONS = functionsOf('Logic', [
  {
    sig: 'and(a, b, …)',
    summary:
      'True when every argument is true; the function form of a && b. The static AND gate of a fault tree, in event form. For times to failure use andgate.',
    evaluateList: allTrue,
  },
  {
    sig: 'or(a, b, …)',
    summary:
      'True when any argument is true; the function form of a || b. The static OR gate of a fault tree, in event form. For times to failure use orgate.',
    evaluateList: anyTrue,
  },
  { sig: 'not(a)', summary: 'True when its single argument is false: the NOT gate.', evaluate: negated },
  {
    sig: 'nand(a, b, …)',
    summary: 'False only when every argument is true.',
    // Built on the helper of the and row, so a change to how that gate reads its arguments reaches
    // nand as well. nor depends on the helper of or in the same way.
    evaluateList: (list) => negated(allTrue(list)),
  },
  {
    sig: 'nor(a, b, …)',
    summary: 'True only when no argument is true.',
    evaluateList: (list) => negated(anyTrue(list)),
  },
  {
    sig: 'xor(a, b, …)',
    summary: 'True when an odd number of arguments are true.',
    // This is parity and not "exactly one": three true arguments give 3 % 2 = 1.
    evaluateList: (list) => countTrue(list) % 2,
  },
  {
    sig: 'xnor(a, b, …)',
    summary: 'True when an even number of arguments are true.',
    // The complement of xor. No true argument counts as an even number and gives 1; two true
    // arguments give 1 - 0 = 1, three give 1 - 1 = 0.
    evaluateList: (list) => 1 - (countTrue(list) % 2),
  },
  {
    sig: 'mfromn(m, a, b, …)',
    fields: ['2', 'a', 'b'],
    summary:
      'Voting (k-out-of-n) gate: true when at least m of the further arguments are true. It gives 1 or 0, so it needs no if(...).',
    // The first element is the threshold m and the gate's inputs start at index 1. mfromn(2, 1, 0,
    // 1) counts two true inputs and gives 1, mfromn(2, 0, 0, 1) counts one and gives 0.
    evaluateList: (list) => {
      // Counting starts after the threshold. Otherwise m itself would pass for a true input, and
      // mfromn(2, 0, 0, 1) would reach 2.
      const count = countTrue(list, 1);
      // A comparison with NaN is false and would turn an unknown input into a firm 0. The sum is
      // NaN as soon as the count or the threshold is, so one test covers both. A threshold of 0 or
      // less gives 1 whatever the inputs are.
      return Number.isNaN(count + list[0]) ? Number.NaN : Number(count >= list[0]);
    },
  },
  {
    sig: 'noisyor(a, pA, b, pB, …, leak)',
    fields: ['a', '0.9', 'b', '0.8', '0'],
    summary:
      'Noisy OR: each true parent makes the node true with its own probability, independently of the others. The arguments are pairs of a parent and its probability, then a leak: the chance without any true parent. It needs no if(...).',
    evaluateList: noisyOr,
  },
  {
    sig: 'noisyand(a, pA, b, pB, …, leak)',
    fields: ['a', '0.9', 'b', '0.8', '0'],
    summary:
      'Noisy AND: each false parent makes the node false with its own probability, independently of the others. The arguments are those of noisyor: pairs of a parent and its probability, then a leak.',
    evaluateList: noisyAnd,
  },
]);

/**
 * The argument Node stands for a whole distribution and not for one number, so these rows are
 * marked to read the marginal and have no evaluator. The group names must match those in
 * MATH_GROUP_ORDER, or the group loses its set place. Mind the two scales for a quantile:
 * percentile(Node, 95) and valueAtRisk(Node, 0.95) ask for the same value.
 */
export const STATISTIC_FUNCTION_ROWS = functionsOf('Statistics', [
  {
    sig: 'mean(Node)',
    group: 'Location & spread',
    summary:
      'Posterior mean of a numeric node. Marginal function, one-way (no back-propagation). Unlike avg, which averages its arguments.',
    reads: 'marginal',
  },
  {
    sig: 'median(Node)',
    group: 'Location & spread',
    summary:
      'Posterior median of a numeric node. Marginal function, one-way (no back-propagation). The same as percentile(Node, 50).',
    reads: 'marginal',
  },
  {
    sig: 'mode(Node)',
    group: 'Location & spread',
    summary:
      'Posterior mode: the midpoint of the highest-density interval of the node’s marginal. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'sd(Node)',
    group: 'Location & spread',
    summary:
      'Posterior standard deviation of a numeric node. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'variance(Node)',
    group: 'Location & spread',
    summary: 'Posterior variance of a numeric node. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'percentile(Node, p)',
    group: 'Quantiles & tail risk',
    fields: ['Node', '95'],
    summary: tex`The value $x$ with $P(\mathit{Node} \le x) = p/100$. p runs from 0 to 100, decimals allowed (99.99). Marginal function, one-way (no back-propagation).`,
    reads: 'marginal',
  },
  {
    sig: 'valueAtRisk(Node, conf)',
    group: 'Quantiles & tail risk',
    fields: ['Node', '0.95'],
    summary:
      'Value at risk: the conf-quantile of the node, conf from 0 to 1. The same as percentile(Node, 100·conf). Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'condValueAtRisk(Node, conf)',
    group: 'Quantiles & tail risk',
    fields: ['Node', '0.95'],
    summary:
      'Expected shortfall: the mean of the node’s marginal beyond its conf-quantile, the worst 1 − conf of outcomes. Never below valueAtRisk at the same conf. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'pTrue(Node)',
    group: 'Probabilities',
    summary:
      'P(Node = True) read from a Boolean node’s marginal — e.g. Binomial(n, pTrue(Event)). Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'pFalse(Node)',
    group: 'Probabilities',
    summary:
      'P(Node = False) read from a Boolean node’s marginal. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'pstate(Node, "State")',
    group: 'Probabilities',
    summary:
      'P(Node = the named state) read from a discrete node’s marginal. The label matches in any letter case. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'pgt(Node, x)',
    group: 'Probabilities',
    summary:
      'P(Node > x) read from a numeric node’s marginal. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'plt(Node, x)',
    group: 'Probabilities',
    summary:
      'P(Node < x) read from a numeric node’s marginal. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
  {
    sig: 'pbetween(Node, a, b)',
    group: 'Probabilities',
    summary:
      'P(a < Node < b) read from a numeric node’s marginal. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
]);

/**
 * The signatures have no parentheses, since a constant is written as a bare name and not called.
 * The numbers in the summaries are help text only.
 */
export const CONSTANT_ROWS = functionsOf('Constants', [
  { sig: 'pi', summary: 'The constant π ≈ 3.14159.' },
  { sig: 'e', summary: 'Euler’s number ≈ 2.71828.' },
]);

/** To the nearest, halves away from zero. */
function roundTo(x: number, decimals = 0) {
  // A fraction in decimals is dropped, so 2.7 counts as 2. Negative decimals round left of the
  // point: with -2 the scale is 0.01, and 1234 becomes 12.34, then 12, then 1200.
  const scale = 10 ** Math.trunc(decimals);
  // Math.round takes halves upwards, which would turn -2.5 into -2. Rounding the magnitude and
  // putting the sign back afterwards gives -3.
  const scaled = Math.abs(x) * scale;
  // Infinite and NaN values of x come back as they are. So does x when the scale overflows,
  // because at that many decimals nothing is left to round. In the normal case 1.239 with 2
  // decimals goes through 123.9 and 124 to 1.24.
  return Number.isFinite(scaled) ? (Math.sign(x) * Math.round(scaled)) / scale : x;
}
