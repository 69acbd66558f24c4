/*
 * Builds two tables of functions, for process capability and for reliability, in which a row pairs
 * a call's signature and explanation with the arithmetic behind it. Rows with a fixed argument
 * list carry `evaluate`, whose parameters follow the order of the signature; rows open to more
 * arguments carry `evaluateList` and borrow a gate or list helper. The formulas test no arguments,
 * so a zero divisor comes out as Infinity or NaN, not as an error. Rows that differ in what the
 * user should pass but not in their formula share the helpers at the end.
 */
import { logGamma } from '../laws/specialFunctions';
import { standardNormalMass, standardNormalQuantile } from '../laws/standardNormal';
import { anyFails, atLeastFail, inOrder } from './failureGates';
import { functionsOf, tex } from './functionRow';
import { greatest, least, productOf, total } from './listFigures';

/**
 * The helpers named in these rows are function declarations below the table. That works because
 * declarations are hoisted; turned into `const` arrows they would not exist yet when the table is
 * built on loading.
 */
export const PROCESS_CONTROL_FUNCTIONS = functionsOf('SPC', [
  {
    sig: 'cp(usl, lsl, sigma)',
    summary: tex`Potential capability, $\frac{\mathit{USL}-\mathit{LSL}}{6\sigma}$: whether the spread fits the tolerance, whatever the centring. Use the sigma WITHIN subgroups.`,
    evaluate: capability,
  },
  {
    sig: 'cpk(usl, lsl, mu, sigma)',
    summary: tex`Capability that allows for centring, $\min\left(\frac{\mathit{USL}-\mu}{3\sigma},\frac{\mu-\mathit{LSL}}{3\sigma}\right)$. The headline index; “capable” usually means 1.33 or more. With mu and sigma as nodes it gives the distribution of Cpk and so P(Cpk < 1.33).`,
    evaluate: centredCapability,
  },
  {
    sig: 'pp(usl, lsl, sigma)',
    summary:
      'PERFORMANCE index: the formula of cp with the overall (long-term) sigma, in place of the one within subgroups.',
    evaluate: capability,
  },
  {
    sig: 'ppk(usl, lsl, mu, sigma)',
    summary:
      'PERFORMANCE index that allows for centring: the formula of cpk with the overall (long-term) sigma.',
    evaluate: centredCapability,
  },
  {
    sig: 'cpu(usl, mu, sigma)',
    summary: tex`One-sided capability against the upper limit, $\frac{\mathit{USL}-\mu}{3\sigma}$.`,
    evaluate: (usl, mu, sigma) => (usl - mu) / (3 * sigma),
  },
  {
    sig: 'cpl(lsl, mu, sigma)',
    summary: tex`One-sided capability against the lower limit, $\frac{\mu-\mathit{LSL}}{3\sigma}$.`,
    evaluate: (lsl, mu, sigma) => (mu - lsl) / (3 * sigma),
  },
  {
    sig: 'cpm(usl, lsl, mu, sigma, target)',
    summary: tex`Taguchi capability, $\frac{\mathit{USL}-\mathit{LSL}}{6\sqrt{\sigma^2+(\mu-\mathit{target})^2}}$: it penalises drift from the target as well as spread. On target it equals Cp.`,
    // `hypot` gives the square root of the summed squares. With usl 16, lsl 4, sigma 3 and the
    // mean 4 off target it is 5, so the index is 12 / 30 = 0.4, against 0.67 on target.
    evaluate: (usl, lsl, mu, sigma, target) => (usl - lsl) / (6 * Math.hypot(sigma, mu - target)),
  },
  {
    sig: 'yieldNormal(usl, lsl, mu, sigma)',
    summary: tex`Expected fraction of a normal process within specification, $\Phi\left(\frac{\mathit{USL}-\mu}{\sigma}\right)-\Phi\left(\frac{\mathit{LSL}-\mu}{\sigma}\right)$.`,
    // The mass takes its lower end first, whereas the signature names the upper limit first, so
    // the two swap places here.
    evaluate: (usl, lsl, mu, sigma) => standardNormalMass((lsl - mu) / sigma, (usl - mu) / sigma),
  },
  {
    sig: 'ppmDefective(usl, lsl, mu, sigma)',
    summary: tex`Expected defects per MILLION of a normal process, $10^6\cdot(1-\operatorname{yieldNormal})$.`,
    // Adds the two tails outside the limits instead of taking 1 − yield, which would lose its
    // digits for a capable process. With limits six sigma either side of the mean, each tail is
    // about 1e-9 and the sum about 0.002 per million.
    evaluate: (usl, lsl, mu, sigma) =>
      1e6 *
      (standardNormalMass(Number.NEGATIVE_INFINITY, (lsl - mu) / sigma) +
        standardNormalMass((usl - mu) / sigma, Number.POSITIVE_INFINITY)),
  },
  {
    sig: 'dpmo(defects, units, opportunities)',
    summary: tex`Observed defects per MILLION opportunities, $\frac{\mathit{defects}}{\mathit{units}\cdot\mathit{opportunities}}\cdot 10^6$.`,
    evaluate: (defects, units, opportunities) => (defects / (units * opportunities)) * 1e6,
  },
  {
    sig: 'zBench(dpmo)',
    summary: tex`Benchmark Z, the z-score whose upper tail is the defect rate: $\Phi^{-1}\left(1-\frac{\mathit{dpmo}}{10^6}\right)$. The score without the long-term shift, which sigmaLevel adds.`,
    evaluate: benchmarkZ,
  },
  {
    sig: 'sigmaLevel(dpmo)',
    summary:
      'Six-sigma “sigma level”: zBench(dpmo) + 1.5, the conventional long-term shift of 1.5σ. So 3.4 defects per million opportunities are 6σ.',
    evaluate: (dpmo) => benchmarkZ(dpmo) + 1.5,
  },
]);

/**
 * The gates come in two kinds that must not be mixed: some take times to failure, where OR is the
 * least, the others probabilities, where OR is 1 minus a product. The life functions need t in the
 * unit that their rates or scale use.
 */
export const RELIABILITY_FUNCTIONS = functionsOf('Reliability', [
  {
    sig: 'orgate(t1, t2, …)  ·  OR gate',
    group: 'Gates — time-based',
    summary:
      'Fault-tree OR gate over times to failure: the output fails at the first failure of an input, the minimum of the times.',
    evaluateList: least,
  },
  {
    sig: 'andgate(t1, t2, …)  ·  AND gate',
    group: 'Gates — time-based',
    summary:
      'Fault-tree AND gate over times to failure: the output fails when the last input fails, at the maximum of the times.',
    evaluateList: greatest,
  },
  {
    sig: 'pand(t1, t2, …)  ·  Priority-AND',
    group: 'Gates — time-based',
    summary:
      'Dynamic priority-AND gate over times to failure: the time at which all inputs have failed if they fail in the order of the arguments, t1 < t2 < …; otherwise never. The order of the arguments is the required sequence. Best run under the TRAVEX engine.',
    evaluateList: inOrder,
  },
  {
    sig: 'csp(t_main, t_spare, …)  ·  Cold spare',
    group: 'Gates — time-based',
    summary:
      'Cold spare gate: a dormant spare cannot fail before it is switched in, so the lives add up, t_main + t_spare + …. The SEQ gate is a special case.',
    evaluateList: total,
  },
  {
    sig: 'wsp(t_main, t_sb, α)  ·  Warm spare',
    group: 'Gates — time-based',
    fields: ['t_main', 't_sb', '0.5'],
    summary: tex`Warm spare gate, $\mathit{t\_main}+\alpha\cdot\max(0,\mathit{t\_sb}-\mathit{t\_main})$. t_sb is the spare’s time to failure on standby; the dormancy factor α = MTTF(active)/MTTF(standby) lies between 0 and 1: dormant, the spare fails in the same way but α times slower. α = 1 is the AND gate (hot spare), α → 0 a cold spare. Best run under TRAVEX.`,
    // What is left of the standby life when the main item fails is turned into active life by
    // alpha. Times 100 and 180 with alpha 0.5 give 100 + 0.5 · 80 = 140; a spare that died at 60
    // adds 0, so the gate fails at 100.
    evaluate: (main, standby, alpha) => main + alpha * Math.max(0, standby - main),
  },
  {
    sig: 'pfd_or(p1, p2, …)  ·  OR gate (PFD)',
    group: 'Gates — demand (PFD)',
    summary: tex`OR gate over probabilities of failure on demand: the system fails if any component fails, $1-\prod(1-p_i)$. A probability; for uncertain inputs a distribution over 0 to 1. Exact under both engines.`,
    evaluateList: anyFails,
  },
  {
    sig: 'pfd_and(p1, p2, …)  ·  AND gate (PFD)',
    group: 'Gates — demand (PFD)',
    summary: tex`AND gate over probabilities of failure on demand: the system fails only if all components fail, $\prod p_i$. Exact under both engines.`,
    evaluateList: productOf,
  },
  {
    sig: 'complement(p)  ·  NOT (PFD)',
    group: 'Gates — time-based',
    summary:
      'NOT gate on demand, 1 − p: turns a probability of failure on demand into a survival probability and back. Exact under both engines.',
    evaluate: (p) => 1 - p,
  },
  {
    sig: 'voting(k, p1, p2, …)  ·  k-out-of-n (PFD)',
    group: 'Gates — time-based',
    summary:
      'Voting gate on demand: the probability that at least k of the n components fail, the upper tail of the Poisson-binomial distribution. k comes first. Exact under TRAVEX; under Dynamic Discretisation only its mean is reliable.',
    evaluateList: atLeastFail,
  },
  {
    sig: 'availability(mttf, mttr)',
    group: 'Availability',
    summary: tex`Steady-state availability, $\frac{\mathit{MTTF}}{\mathit{MTTF}+\mathit{MTTR}}$: the long-run fraction of time up, from the mean times to failure and to repair. An uncertain failure rate (MTTF = 1/λ) or Weibull parameters (mttfWeibull) carry their uncertainty in. MTBF = MTTF + MTTR, so this is MTTF/MTBF.`,
    evaluate: (mttf, mttr) => mttf / (mttf + mttr),
  },
  {
    sig: 'unavailability(mttf, mttr)',
    group: 'Availability',
    summary: tex`Steady-state fraction of time down, $\frac{\mathit{MTTR}}{\mathit{MTTF}+\mathit{MTTR}}$: 1 − availability.`,
    // Divides directly, since 1 − availability would lose digits where repair is short against the
    // life.
    evaluate: (mttf, mttr) => mttr / (mttf + mttr),
  },
  {
    sig: 'availabilityExpT(failureRate, repairRate, t)',
    group: 'Availability',
    summary: tex`Availability at time t of a repairable item that starts up, $\frac{\mu}{\lambda+\mu}+\frac{\lambda}{\lambda+\mu}e^{-(\lambda+\mu)t}$: it falls from 1 at t = 0 to the steady state. The rates are λ = 1/MTTF and μ = 1/MTTR. Constant hazards only.`,
    // Both terms stand over the one denominator. At t = 0 the exponential is 1 and so is the
    // quotient; for large t it vanishes, and rates 0.01 and 0.09 leave 0.09 / 0.1 = 0.9.
    evaluate: (failing, repair, t) =>
      (repair + failing * Math.exp(-(failing + repair) * t)) / (failing + repair),
  },
  {
    sig: 'mttf(failureRate)',
    group: 'Life & reliability',
    summary:
      'Mean time to failure of an item with a constant hazard, $\\frac{1}{\\mathit{failureRate}}$. The former name mtbf is still accepted, although strictly MTBF = MTTF + MTTR.',
    evaluate: (failureRate) => 1 / failureRate,
  },
  {
    sig: 'reliabilityExp(t, lambda)',
    group: 'Life & reliability',
    summary: tex`Probability that an item with a constant hazard survives to t, $e^{-\lambda t}$. Combine it with product (series) or pfd_or (parallel) into a reliability block diagram.`,
    evaluate: (t, lambda) => Math.exp(-lambda * t),
  },
  {
    sig: 'reliabilityWeibull(t, shape, scale)',
    group: 'Life & reliability',
    summary: tex`Weibull probability of surviving to t, $e^{-(t/\mathit{scale})^{\mathit{shape}}}$. A shape below 1 is infant mortality, 1 is exponential, above 1 wear-out.`,
    // The minus stands outside the power. At t = scale the result is e^−1 ≈ 0.368 whatever the
    // shape.
    evaluate: (t, shape, scale) => Math.exp(-((t / scale) ** shape)),
  },
  {
    sig: 'hazardWeibull(t, shape, scale)',
    group: 'Life & reliability',
    summary: tex`Weibull hazard rate at t, $\frac{\mathit{shape}}{\mathit{scale}}\left(\frac{t}{\mathit{scale}}\right)^{\mathit{shape}-1}$: the pieces of the bathtub curve.`,
    // At t = 0 the power decides: shape 1 gives 0 ** 0 = 1 and so the constant 1 / scale, a
    // smaller shape Infinity, a larger one 0.
    evaluate: (t, shape, scale) => (shape / scale) * (t / scale) ** (shape - 1),
  },
  {
    sig: 'mttfWeibull(shape, scale)',
    group: 'Life & reliability',
    summary: tex`Weibull mean life, $\mathit{scale}\cdot\Gamma\left(1+\frac{1}{\mathit{shape}}\right)$. The scale itself is the characteristic life, by which 63.2% have failed.`,
    evaluate: (shape, scale) => scale * Math.exp(logGamma(1 + 1 / shape)),
  },
  {
    sig: 'bLife(p, shape, scale)',
    group: 'Life & reliability',
    summary: tex`Weibull B-life, the time by which a fraction p has failed (B10 is p = 0.10): $\mathit{scale}\cdot\big(-\ln(1-p)\big)^{1/\mathit{shape}}$.`,
    // `log1p` keeps the digits of a small p. With p 0.1, shape 2 and scale 1000, −ln 0.9 is 0.105
    // and its root 0.325, so the life is about 325. p = 1 gives Infinity.
    evaluate: (p, shape, scale) => scale * (-Math.log1p(-p)) ** (1 / shape),
  },
]);

function capability(usl: number, lsl: number, sigma: number) {
  return (usl - lsl) / (6 * sigma);
}

/**
 * Taking the lesser margin before dividing is right as long as sigma is above 0. With usl 10, lsl
 * 4, mu 8 and sigma 0.5 it is min(2, 4) / 1.5 = 1.33; a mean outside the limits makes it negative.
 */
function centredCapability(usl: number, lsl: number, mu: number, sigma: number) {
  return Math.min(usl - mu, mu - lsl) / (3 * sigma);
}

/**
 * By symmetry the score with the defect rate above it is minus the quantile of the rate itself.
 * This avoids 1 − rate, which would round away the digits of small rates. 3.4 per million gives
 * about 4.5; a rate above 500,000 gives a negative score.
 */
function benchmarkZ(dpmo: number) {
  return -standardNormalQuantile(dpmo / 1e6);
}
