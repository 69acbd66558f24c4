/*
 * Defines the economics functions as rows of signature, group, help text and calculation. A row
 * with a fixed number of arguments has `evaluate`, whose parameters follow the order in the
 * signature; one that takes a list of values has `evaluateList`, from the inequality module. Where
 * a formula becomes 0/0 at a special parameter, the code takes the limit there and uses `expm1`
 * and `log1p` beside it to keep the digits.
 */
import { functionsOf, tex } from './functionRow';
import { atkinson, gini, theil } from './inequality';

export const ECONOMICS_FUNCTIONS = functionsOf('Economics', [
  {
    sig: 'cobbDouglas(A, K, L, alpha)',
    group: 'Production',
    summary: tex`Cobb-Douglas output, $A\cdot K^{\alpha}\cdot L^{1-\alpha}$, from productivity A, capital K and labour L. The capital elasticity alpha lies between 0 and 1 (constant returns to scale).`,
    // The exponents add up to 1, so twice the K and L give twice the output. With A = 2, K = 9, L
    // = 4 and alpha = 0.5 it is 2 · 3 · 2 = 12.
    evaluate: (A, K, L, alpha) => A * K ** alpha * L ** (1 - alpha),
  },
  {
    sig: 'ces(A, K, L, alpha, rho)',
    group: 'Production',
    summary: tex`CES output, $A\cdot\big(\alpha K^{-\rho}+(1-\alpha)L^{-\rho}\big)^{-1/\rho}$, where $\rho=\frac{1-\sigma}{\sigma}$ and $\sigma$ is the elasticity of substitution. As rho goes to 0 it becomes Cobb-Douglas.`,
    evaluate: ces,
  },
  {
    sig: 'crra(c, eta)',
    group: 'Utility',
    summary: tex`Utility of consumption c under constant relative risk aversion, $\frac{c^{1-\eta}-1}{1-\eta}$, and $\ln c$ when eta is 1. An eta of 0 is risk-neutral.`,
    // Near eta = 1 the power is close to 1, and taking 1 from it would lose digits; `expm1` does
    // both in one step. For c = 2 and eta = 2 it gives −0.5 / −1 = 0.5.
    evaluate: (c, eta) => (eta === 1 ? Math.log(c) : Math.expm1((1 - eta) * Math.log(c)) / (1 - eta)),
  },
  {
    sig: 'cara(c, a)',
    group: 'Utility',
    summary: tex`Utility of consumption c under constant absolute risk aversion, $\frac{1-e^{-a c}}{a}$, and c itself when a is 0.`,
    evaluate: (c, a) => (a === 0 ? c : -Math.expm1(-a * c) / a),
  },
  {
    sig: 'gini(x1, x2, …)',
    group: 'Inequality',
    fields: ['x1', 'x2', 'x3'],
    summary: tex`Gini coefficient of non-negative values, $\frac{\sum_i\sum_j |x_i-x_j|}{2n^2\cdot\mathrm{mean}}$. 0 is perfect equality, towards 1 maximal inequality. List as many values as you need.`,
    evaluateList: gini,
  },
  {
    sig: 'theil(x1, x2, …)',
    group: 'Inequality',
    fields: ['x1', 'x2', 'x3'],
    summary: tex`Theil T index of positive values, $\frac{1}{n}\sum_i \frac{x_i}{\mathrm{mean}}\ln\frac{x_i}{\mathrm{mean}}$. 0 is perfect equality, and it rises with inequality. List as many values as you need.`,
    evaluateList: theil,
  },
  {
    sig: 'atkinson(epsilon, x1, x2, …)',
    group: 'Inequality',
    fields: ['epsilon', 'x1', 'x2', 'x3'],
    summary:
      'Atkinson index of positive values, with the inequality aversion epsilon (0 or more) as the FIRST argument. 0 is perfect equality, towards 1 maximal inequality; a higher epsilon gives the lower tail more weight. List as many values as you need.',
    evaluateList: atkinson,
  },
  {
    sig: 'hyperbolicDiscount(t, k)',
    group: 'Behavioural',
    summary: tex`Mazur’s hyperbolic discount factor for a reward t periods away, $\frac{1}{1+k\cdot t}$, with k above 0.`,
    evaluate: (t, k) => 1 / (1 + k * t),
  },
  {
    sig: 'prospectValue(x, alpha, beta, lambda)',
    group: 'Behavioural',
    fields: ['x', '0.88', '0.88', '2.25'],
    summary: tex`Kahneman-Tversky value of an outcome x, measured from a reference point: $x^{\alpha}$ for a gain, $-\lambda\cdot(-x)^{\beta}$ for a loss. alpha and beta lie between 0 and 1; the loss aversion lambda is 1 or more.`,
    // The sign is turned before the power, since a negative base with a fractional exponent gives
    // NaN. With the default fields 100 is worth about 57.5 and −100 about −129.5.
    evaluate: (x, alpha, beta, lambda) => (x < 0 ? -lambda * (-x) ** beta : x ** alpha),
  },
  {
    sig: 'probWeight(p, gamma)',
    group: 'Behavioural',
    summary: tex`Tversky-Kahneman (1992) weight of a probability, $\frac{p^{\gamma}}{\left(p^{\gamma}+(1-p)^{\gamma}\right)^{1/\gamma}}$. A gamma between 0 and 1 gives the inverse S-shape that overweights small probabilities.`,
    evaluate: (p, gamma) => p ** gamma / (p ** gamma + (1 - p) ** gamma) ** (1 / gamma),
  },
  {
    sig: 'elasticity(q1, q0, p1, p0)',
    group: 'Pricing',
    summary: tex`Midpoint price elasticity of demand between the points (q1, p1) and (q0, p0): $\frac{\Delta q/\mathrm{mean}\,q}{\Delta p/\mathrm{mean}\,p}$, the same in either direction. Usually negative; demand is elastic below −1.`,
    // The halves of both means cancel, so sums do. From 100 sold at 10 to 80 sold at 12: (−20/180)
    // / (2/22) ≈ −1.22.
    evaluate: (q1, q0, p1, p0) => (q1 - q0) / (q1 + q0) / ((p1 - p0) / (p1 + p0)),
  },
]);

/** Written with the logarithms of K and L, which keeps the digits near rho = 0, where the plain form is 0/0. */
function ces(A: number, K: number, L: number, alpha: number, rho: number) {
  const [logK, logL] = [Math.log(K), Math.log(L)];
  if (rho === 0) return A * Math.exp(alpha * logK + (1 - alpha) * logL);
  // The weights add up to 1, so this is the bracket of the formula less 1, which `log1p` adds
  // again. For A = 1, K = 4, L = 1, alpha = 0.5 and rho = 1 it is 0.5 · (−0.75) = −0.375, and the
  // output 1/0.625 = 1.6.
  const inputs = alpha * Math.expm1(-rho * logK) + (1 - alpha) * Math.expm1(-rho * logL);
  return A * Math.exp(-Math.log1p(inputs) / rho);
}
