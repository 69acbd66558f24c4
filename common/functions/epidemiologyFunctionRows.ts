/*
 * Defines the epidemiology functions as rows of signature, group, help text and calculation. Most
 * rows compute a number from probabilities through `evaluate`; the two that turn validation counts
 * into a distribution have no calculation here and are marked with `reads` instead. Three small
 * functions at the end hold the formulas that several rows share, so a change to one of them
 * reaches each of those rows.
 */
import { functionsOf, tex } from './functionRow';

export const EPIDEMIOLOGY_FUNCTIONS = functionsOf('Epidemiology', [
  {
    sig: 'Sensitivity(detected, infectedTested)',
    group: 'Test accuracy',
    summary: tex`A test’s sensitivity from its validation counts, as a distribution: $\operatorname{Beta}(\mathit{detected}+1,\mathit{missed}+1)$ with missed = infectedTested − detected, the posterior under a uniform prior, so 30 detected of 30 is not 100%. It must be the node’s whole expression. Prior counts may replace the two 1s: Sensitivity(detected, tested, a, b).`,
    reads: 'counts',
  },
  {
    sig: 'Specificity(cleared, uninfectedTested)',
    group: 'Test accuracy',
    summary: tex`A test’s specificity from its validation counts, as a distribution: $\operatorname{Beta}(\mathit{cleared}+1,\mathit{falsePositives}+1)$ with falsePositives = uninfectedTested − cleared, the posterior under a uniform prior. It must be the node’s whole expression. Prior counts may replace the two 1s: Specificity(cleared, tested, a, b).`,
    reads: 'counts',
  },
  {
    sig: 'testPositiveRate(prev, sens, spec)',
    group: 'Prevalence and results',
    summary: tex`Probability that a test is positive, $\mathit{prev}\cdot\mathit{sens}+(1-\mathit{prev})(1-\mathit{spec})$: true plus false positives, the apparent prevalence. The positives of a survey are Binomial(n, testPositiveRate(prev, sens, spec)).`,
    evaluate: positiveRate,
  },
  {
    sig: 'roganGladen(rate, sens, spec)',
    group: 'Prevalence and results',
    summary: tex`Rogan–Gladen estimate of the true prevalence from the rate of positives, $\frac{\mathit{rate}+\mathit{spec}-1}{\mathit{sens}+\mathit{spec}-1}$, kept between 0 and 1.`,
    // A sample can have fewer positives than the false ones expected, which would make the
    // estimate negative. A rate of 0.05 with sens and spec of 0.9 gives −0.05/0.8, kept at 0.
    evaluate: (rate, sens, spec) => Math.min(1, Math.max(0, (rate + spec - 1) / (sens + spec - 1))),
  },
  {
    sig: 'testedPrev(prev, bias)',
    group: 'Prevalence and results',
    summary: tex`Infected share among those tested when the infected are more likely to be tested, $\frac{\mathit{prev}\cdot\mathit{bias}}{\mathit{prev}\cdot\mathit{bias}+1-\mathit{prev}}$. bias is the odds of being tested if infected relative to if not; 1 is a random sample.`,
    // With prev 0.1 and bias 3 it is 0.3 / (0.3 + 0.9) = 0.25.
    evaluate: (prev, bias) => (prev * bias) / (prev * bias + 1 - prev),
  },
  {
    sig: 'testPPV(prev, sens, spec)',
    group: 'Predictive values',
    summary: tex`Positive predictive value, the probability of infection after a positive test: $\frac{\mathit{prev}\cdot\mathit{sens}}{\mathit{prev}\cdot\mathit{sens}+(1-\mathit{prev})(1-\mathit{spec})}$.`,
    // The true positives as a share of all positives. With prev 0.01, sens 0.9 and spec 0.95 that
    // is 0.009 / 0.0585 ≈ 0.15: at a low prevalence most positives are false.
    evaluate: (prev, sens, spec) => (prev * sens) / positiveRate(prev, sens, spec),
  },
  {
    sig: 'testNPV(prev, sens, spec)',
    group: 'Predictive values',
    summary: tex`Negative predictive value, the probability of no infection after a negative test: $\frac{(1-\mathit{prev})\cdot\mathit{spec}}{(1-\mathit{prev})\cdot\mathit{spec}+\mathit{prev}(1-\mathit{sens})}$.`,
    // The true negatives as a share of all negatives; for the same numbers 0.9405 / 0.9415 ≈
    // 0.999.
    evaluate: (prev, sens, spec) => ((1 - prev) * spec) / ((1 - prev) * spec + prev * (1 - sens)),
  },
  {
    sig: 'testLRPos(sens, spec)',
    group: 'Predictive values',
    summary: tex`Positive likelihood ratio, $\frac{\mathit{sens}}{1-\mathit{spec}}$: the factor by which a positive test multiplies the odds of infection.`,
    // Sens 0.9 and spec 0.95 give 18. Odds of 1 to 99 before the test become 18 to 99, a
    // probability of about 0.15, which agrees with `testPPV`. A spec of 1 divides by 0 and gives
    // Infinity.
    evaluate: (sens, spec) => sens / (1 - spec),
  },
  {
    sig: 'testLRNeg(sens, spec)',
    group: 'Predictive values',
    summary: tex`Negative likelihood ratio, $\frac{1-\mathit{sens}}{\mathit{spec}}$: the factor by which a negative test multiplies the odds of infection.`,
    // For the same test 0.1 / 0.95 ≈ 0.105.
    evaluate: (sens, spec) => (1 - sens) / spec,
  },
  {
    sig: 'serialSens(sens1, sens2[, cov])',
    group: 'Combined and pooled tests',
    summary: tex`Sensitivity of two tests in series, positive only when both are: $\mathit{sens1}\cdot\mathit{sens2}+\mathit{cov}$. cov is the covariance of the tests among the infected, 0 when they err independently.`,
    evaluate: bothAgree,
  },
  {
    sig: 'serialSpec(spec1, spec2[, cov])',
    group: 'Combined and pooled tests',
    summary: tex`Specificity of two tests in series, positive only when both are: $1-(1-\mathit{spec1})(1-\mathit{spec2})-\mathit{cov}$. cov is the covariance of the tests among the uninfected, 0 when they err independently.`,
    evaluate: oneSuffices,
  },
  {
    sig: 'parallelSens(sens1, sens2[, cov])',
    group: 'Combined and pooled tests',
    summary: tex`Sensitivity of two tests in parallel, positive when either is: $1-(1-\mathit{sens1})(1-\mathit{sens2})-\mathit{cov}$. cov is the covariance of the tests among the infected, 0 when they err independently.`,
    evaluate: oneSuffices,
  },
  {
    sig: 'parallelSpec(spec1, spec2[, cov])',
    group: 'Combined and pooled tests',
    summary: tex`Specificity of two tests in parallel, positive when either is: $\mathit{spec1}\cdot\mathit{spec2}+\mathit{cov}$. cov is the covariance of the tests among the uninfected, 0 when they err independently.`,
    evaluate: bothAgree,
  },
  {
    sig: 'poolPositiveRate(prev, k, sens, spec)',
    group: 'Combined and pooled tests',
    summary: tex`Probability that a pool of k samples tests positive, $\mathit{sens}\cdot\big(1-(1-\mathit{prev})^k\big)+(1-\mathit{spec})(1-\mathit{prev})^k$, without a dilution effect. The positive pools are Binomial(pools, poolPositiveRate(prev, k, sens, spec)).`,
    // A pool counts as infected when at least one of its samples is, so that probability takes the
    // place of the prevalence. With prev 0.02 and k = 10 it is 1 − 0.98^10 ≈ 0.183, and with sens
    // 0.9 and spec 0.95 about 0.206 of the pools are positive.
    evaluate: (prev, k, sens, spec) => positiveRate(1 - (1 - prev) ** k, sens, spec),
  },
  {
    sig: 'riskRatio(pT, pC)',
    group: 'Comparing treatments',
    summary: tex`Risk ratio, $\frac{p_T}{p_C}$: below 1 when the treatment lowers the risk. With both risks as nodes, a Boolean node Comparative(if(RR < 1, "True", "False")) gives the probability that it does.`,
    evaluate: (treated, control) => treated / control,
  },
  {
    sig: 'riskDifference(pT, pC)',
    group: 'Comparing treatments',
    summary: 'Risk difference, $p_T-p_C$: below 0 when the treatment lowers the risk.',
    evaluate: (treated, control) => treated - control,
  },
  {
    sig: 'oddsRatio(pT, pC)',
    group: 'Comparing treatments',
    summary: tex`Odds ratio, $\frac{p_T/(1-p_T)}{p_C/(1-p_C)}$. Close to the risk ratio for rare events.`,
    // The two fractions are multiplied out into one division. Risks of 0.1 treated and 0.2 control
    // give 0.08 / 0.18 ≈ 0.44, where the risk ratio is 0.5.
    evaluate: (treated, control) => (treated * (1 - control)) / (control * (1 - treated)),
  },
  {
    sig: 'relativeRiskReduction(pT, pC)',
    group: 'Comparing treatments',
    summary: tex`Relative risk reduction, $1-\frac{p_T}{p_C}$: the share of the control group’s events that the treatment prevents. Negative when it adds events.`,
    evaluate: (treated, control) => 1 - treated / control,
  },
  {
    sig: 'numberNeededToTreat(pT, pC)',
    group: 'Comparing treatments',
    summary: tex`Patients treated to prevent one event, $\frac{1}{p_C-p_T}$. Negative when the treatment causes events, and unbounded where the risks are equal: read its median, not its mean.`,
    // The control risk comes first here, the other way round than in `riskDifference`, so that a
    // benefit is positive: 1 / (0.2 − 0.1) = 10. Equal risks give Infinity.
    evaluate: (treated, control) => 1 / (control - treated),
  },
]);

/**
 * Also the denominator of `testPPV`, and the rate of whole pools, where `prev` is the share of
 * infected pools.
 */
function positiveRate(prev: number, sens: number, spec: number) {
  return prev * sens + (1 - prev) * (1 - spec);
}

/**
 * The probability that both tests are right, for results that need both: a series detects, and a
 * parallel pair clears, only when each test does. 0.9 and 0.8 give 0.72, and a covariance of 0.05
 * raises it to 0.77.
 */
function bothAgree(first: number, second: number, covariance = 0) {
  return first * second + covariance;
}

/**
 * The probability that at least one test is right, as 1 less that both are wrong. Tests that err
 * together are both wrong more often, so the covariance is taken off: 0.9 and 0.8 give 0.98, and
 * 0.93 with a covariance of 0.05.
 */
function oneSuffices(first: number, second: number, covariance = 0) {
  return 1 - (1 - first) * (1 - second) - covariance;
}
