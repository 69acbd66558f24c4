/*
 * Evaluates growth curves, product adoption, advertising response and customer value from the
 * plain arguments of a formula. The functions keep no state, so anything that runs over periods,
 * such as adstock, must be chained by the formula that calls it. Several evaluators use a
 * rearranged form of the equation in their summary, chosen so that limits such as 0/0 or an
 * overflow still give a result and small arguments keep their digits. The survey row is the
 * exception: it has no evaluator and reads a node's marginal.
 */
import { functionsOf, tex } from './functionRow';

export const GROWTH_FUNCTIONS = functionsOf('Growth curves', [
  {
    sig: 'logisticGrowth(t, L, k, t0)',
    group: 'S-curves',
    summary: tex`Symmetric logistic S-curve, $\frac{L}{1+e^{-k(t-t_0)}}$: L is the ceiling (carrying capacity), k the steepness and t0 the midpoint, where the curve reaches L/2.`,
    evaluate: (t, L, k, t0) => L / (1 + Math.exp(-k * (t - t0))),
  },
  {
    sig: 'gompertz(t, a, b, c)',
    group: 'S-curves',
    summary: tex`Gompertz growth, $a\cdot e^{-b e^{-c t}}$: an asymmetric S-curve that grows fast early and nears its ceiling a slowly. b is the displacement, c the growth rate.`,
    // At t = 0 the curve stands at a·e^(-b), not at 0. With positive b and c it climbs from there
    // towards a.
    evaluate: (t, a, b, c) => a * Math.exp(-b * Math.exp(-c * t)),
  },
  {
    sig: 'richards(t, L, k, t0, nu)',
    group: 'S-curves',
    summary: tex`Richards (generalised logistic) curve, $L\cdot\left(1+\nu e^{-k(t-t_0)}\right)^{-1/\nu}$. nu moves the inflection; with nu = 1 it is the logistic curve.`,
    evaluate: (t, L, k, t0, nu) => {
      const distance = Math.exp(-k * (t - t0));
      // The power is taken through logarithms, and log1p keeps its digits when nu is tiny. At nu =
      // 0 the quotient would be 0 / 0, so its limit, -distance, is used. With nu = 1 and t = t0
      // the distance is 1 and the result L·e^(-ln 2) = L/2, as in the logistic curve.
      return L * Math.exp(nu === 0 ? -distance : -Math.log1p(nu * distance) / nu);
    },
  },
  {
    sig: 'vonBertalanffy(t, Linf, k, t0)',
    group: 'Bounded & unbounded',
    summary: tex`Von Bertalanffy growth, $L_{\infty}\cdot\left(1-e^{-k(t-t_0)}\right)$: bounded growth towards Linf without an inflection, the law of size at age.`,
    // expm1 keeps the digits just after t0, where 1 minus an exponential close to 1 would lose
    // them. The size is 0 at t0 and, for positive Linf and k, negative before it.
    evaluate: (t, Linf, k, t0) => -Linf * Math.expm1(-k * (t - t0)),
  },
  {
    sig: 'exponentialGrowth(t, a, r)',
    group: 'Bounded & unbounded',
    summary:
      'Unbounded growth, $a\\cdot e^{r t}$: a is the value at t = 0 and r the continuous rate. A rate below 0 decays.',
    evaluate: (t, a, r) => a * Math.exp(r * t),
  },
]);

export const MARKETING_FUNCTIONS = functionsOf('Marketing', [
  {
    sig: 'bass(t, p, q, m)',
    group: 'Diffusion & adoption',
    summary: tex`Bass diffusion, the cumulative adopters by time t: $m\cdot\frac{1-e^{-(p+q)t}}{1+\frac{q}{p}e^{-(p+q)t}}$. p is innovation (external influence), q imitation (word of mouth) and m the ultimate size of the market.`,
    evaluate: (t, p, q, m) => {
      const remaining = Math.exp(-(p + q) * t);
      // Numerator and denominator are both multiplied by p, which removes the quotient q/p. With p
      // = 0 and a positive q the result is then 0: nobody starts, so nobody imitates.
      return (m * p * (1 - remaining)) / (p + q * remaining);
    },
  },
  {
    sig: 'bassRate(t, p, q, m)',
    group: 'Diffusion & adoption',
    summary:
      'New adoptions per period at time t under Bass diffusion: the derivative of bass, the hump of sales. p, q and m are those of bass.',
    evaluate: (t, p, q, m) => {
      const remaining = Math.exp(-(p + q) * t);
      // The derivative of the expression in bass, so the two must change together. At t = 0 the
      // squares cancel and m·p is left: p = 0.03 and m = 1000 give 30 adoptions per period.
      return (m * p * (p + q) ** 2 * remaining) / (p + q * remaining) ** 2;
    },
  },
  {
    sig: 'bassPeakTime(p, q)',
    group: 'Diffusion & adoption',
    summary: tex`Time at which adoptions peak under Bass diffusion, $\frac{\ln(q/p)}{p+q}$ when q exceeds p, else 0: the peak is at launch.`,
    // For q below p the logarithm is negative and the maximum lifts the time to 0. For p = 0.03
    // and q = 0.38 it is 2.539 / 0.41, about 6.19.
    evaluate: (p, q) => Math.max(0, Math.log(q / p) / (p + q)),
  },
  {
    sig: 'hillSaturation(spend, half, shape)',
    group: 'Marketing-mix response',
    summary: tex`Hill response to spend, between 0 and 1: $\frac{\mathit{spend}^{\mathit{shape}}}{\mathit{spend}^{\mathit{shape}}+\mathit{half}^{\mathit{shape}}}$. half is the spend that gives half the maximum response, shape the steepness; above 1 the curve is an S.`,
    // Dividing through by spend^shape leaves one power and avoids Infinity / Infinity for large
    // spends. With positive half and shape, a spend of 0 makes the power infinite and the response
    // 0. Spend 40, half 20 and shape 3 give 1 / 1.125, about 0.889.
    evaluate: (spend, half, shape) => 1 / (1 + (half / spend) ** shape),
  },
  {
    sig: 'expSaturation(spend, half)',
    group: 'Marketing-mix response',
    summary: tex`Exponential saturation, between 0 and 1: $1-e^{-\mathit{spend}/\mathit{half}}$. A spend equal to half gives 63% of the maximum. Concave, without an S-shape.`,
    evaluate: (spend, half) => -Math.expm1(-spend / half),
  },
  {
    sig: 'adstock(spend, priorAdstock, decay)',
    group: 'Marketing-mix response',
    summary: tex`Advertising that carries over from the period before: $\mathit{spend}+\mathit{decay}\cdot\mathit{priorAdstock}$, where decay (0 to 1) is the share kept per period. Chain it from period to period and feed it into hillSaturation or expSaturation.`,
    // A steady spend of 100 with decay 0.5 builds up as 100, 150, 175 and approaches 100 / (1 -
    // 0.5) = 200.
    evaluate: (spend, priorAdstock, decay) => spend + decay * priorAdstock,
  },
  {
    sig: 'clv(margin, retention, discount)',
    group: 'Customer value & choice',
    summary: tex`Customer lifetime value over an infinite horizon, $\frac{\mathit{margin}\cdot\mathit{retention}}{1+\mathit{discount}-\mathit{retention}}$: margin per period, retention the probability of staying per period, discount the rate per period.`,
    // Meaningful only while retention is below 1 + discount, where the series converges. The first
    // margin is already weighted by retention, whereas clvFinite counts its first one in full: for
    // 10, 0.8 and 0.1 this gives 26.67, and clvFinite tends to 36.67 as n grows.
    evaluate: (margin, retention, discount) => (margin * retention) / (1 + discount - retention),
  },
  {
    sig: 'clvFinite(margin, retention, discount, n)',
    group: 'Customer value & choice',
    summary: tex`Customer lifetime value over n periods, $\mathit{margin}\cdot\sum_{t=0}^{n-1}\left(\frac{\mathit{retention}}{1+\mathit{discount}}\right)^t$.`,
    evaluate: (margin, retention, discount, n) => {
      const kept = retention / (1 + discount);
      // With kept = 1 the closed form is 0 / 0, while the sum is simply n terms of 1.
      return margin * (kept === 1 ? n : (1 - kept ** n) / (1 - kept));
    },
  },
  {
    sig: 'softmaxShare(u1, u2, …)',
    group: 'Customer value & choice',
    fields: ['u1', 'u2', 'u3'],
    summary: tex`Multinomial-logit share of the FIRST option, $\frac{e^{u_1}}{\sum_i e^{u_i}}$, between 0 and 1. List the utility of every competing option.`,
    evaluateList: (utilities) => {
      let sum = 0;
      // Measuring utilities from the first one makes its own term 1 and prevents Infinity /
      // Infinity. Four utilities of 1000 give 1 / 4, although e^1000 overflows.
      for (let i = 0; i < utilities.length; i++) sum += Math.exp(utilities[i] - utilities[0]);
      return 1 / sum;
    },
  },
  {
    sig: 'nps(Rating)',
    group: 'Survey analytics',
    summary:
      'Net Promoter Score from a node that holds 0–10 recommendation ratings: P(rating ≥ 9) − P(rating ≤ 6), between −1 and 1; multiply it by 100 for the usual score. Marginal function, one-way (no back-propagation).',
    reads: 'marginal',
  },
]);
