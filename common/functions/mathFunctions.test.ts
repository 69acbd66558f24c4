/*
 * Tests the function tables through the formula language: formulas are written as text, parsed and
 * evaluated, so a name, its argument order and its arithmetic are checked together. The first test
 * compares results with the table KNOWN, the second parses what a menu would insert for a row, and
 * the third starts from the reserved names and looks for one without a meaning. The tests share
 * only constant tables and can run in any order. A new row in MATH_FUNCTIONS falls under the
 * second test by itself, but its arithmetic is covered only once KNOWN has a formula for it.
 */
import { expect, test } from 'vitest';
import { calledFunction, evaluateFormula } from '../expressions/evaluateFormula';
import { type FormulaCall, parseFormula } from '../expressions/formula';
import { DISTRIBUTION_NAMES, RESERVED_NAMES } from '../expressions/reservedNames';
import { functionNamed, refusedFunction } from './functionLookup';
import { MATH_CATEGORY_ORDER, MATH_FUNCTIONS } from './mathFunctions';

/**
 * No node values are passed in, so the formulas can use only numbers, constants and functions. The
 * cast is not checked at run time; a result of another type would show up in the expectation.
 */
const value = (formula: string) => evaluateFormula(parseFormula(formula)) as number;

/** Known results from textbooks and tables, and the limits where a formula is 0/0. */
const KNOWN: Record<string, [formula: string, result: number][]> = {
  general: [
    ['round(-2.5) + round(1.239, 2)', -3 + 1.24],
    ['rint(2.5) + rint(-1.5)', 0],
    ['phi(1.959963985)', 0.975],
    ['probit(0.975)', 1.959963985],
    ['expit(logit(0.2))', 0.2],
    ['db(100) + dbAmplitude(100) + lg(8)', 20 + 40 + 3],
    ['compound(0.1, 0.1)', 0.21],
    ['binom(52, 5) + binom(5, 7)', 2598960],
    ['sec(1) * cos(1) + cosec(1) * sin(1) + cot(1) * tan(1)', 3],
  ],
  logic: [
    ['xor(1, 1, 1) + 10 * xnor(1, 1, 1) + 100 * xnor(1, 0, 1)', 101],
    ['nand(1, 1) + 10 * nor(0, 0) + 100 * not(0)', 110],
    ['mfromn(2, 1, 0, 1) + 10 * mfromn(2, 0, 0, 1)', 1],
    ['noisyor(1, 0.9, 0, 0.8, 1, 0.5, 0.1)', 1 - 0.9 * 0.1 * 0.5],
    ['noisyand(1, 0.9, 0, 0.8, 1, 0.5, 0.1)', 0.9 * 0.2],
  ],
  'ranked means': [
    ['wmean(3, 0.2, 1, 0.6)', 0.3],
    ['wmin(3, 0.2, 1, 0.6)', 0.3],
    ['wmax(3, 0.2, 1, 0.6)', 0.4],
    ['mixminmax(3, 1, 0.6, 0.2, 0.4)', 0.3],
  ],
  'time value': [
    ['annuity(0.05, 10)', 7.721734929],
    ['annuity(0, 10) + annuity(1e-13, 10)', 20],
    ['pmt(200000, 0.005, 360)', 1199.10105],
    ['pmt(1200, 0, 12)', 100],
    ['fvAnnuity(100, 0.05, 10)', 1257.789254],
    ['fvAnnuityDue(100, 0, 10)', 1000],
    ['gAnnuity(0.08, 0.03, 10)', 7.550134],
    ['gAnnuity(0.08, 0.08, 10)', 10 / 1.08],
    ['effectiveRate(0.12, 12)', 0.12682503],
    ['nominalRate(effectiveRate(0.12, 12), 12)', 0.12],
    ['fisherRealRate(0.08, 0.03)', 1.08 / 1.03 - 1],
    ['perpetuity(5, 0)', Number.NaN],
    ['gPerpetuity(5, 0.03, 0.03)', Number.NaN],
  ],
  projects: [
    ['npv(0.1, -1000, 500, 400, 300, 100)', 78.8198],
    ['IRR(-1000, 500, 400, 300, 100)', 0.1448844],
    ['npv(IRR(-100, 0, 0, 900), -100, 0, 0, 900)', 0],
    ['IRR(-100, 20, 30)', -0.3432236],
    ['IRR(100, 200)', Number.NaN],
    ['XIRR(-100, 0, 121, 2)', 0.1],
    ['MIRR(0.1, 0.12, -120000, 39000, 30000, 21000, 37000, 46000)', 0.126094],
  ],
  bonds: [
    ['bondPrice(1000, 0.05, 0.05, 10)', 1000],
    ['bondPrice(1000, 0.04, 0.03, 8) - npv(0.03, 0, 40, 40, 40, 40, 40, 40, 40, 1040)', 0],
    ['macaulayDuration(0, 0.07, 12)', 12],
    ['macaulayDuration(0.1, 0.1, 5)', 4.169865],
    ['convexity(0, 0.05, 10)', 110 / 1.05 ** 2],
    // The slope of the price, by differences.
    [
      'dv01(100, 0.06, 0.05, 20) - (bondPrice(100, 0.06, 0.0499, 20) - bondPrice(100, 0.06, 0.0501, 20)) / 2',
      0,
    ],
    ['YTM(bondPrice(100, 0.06, 0.0432, 20), 100, 0.06, 20)', 0.0432],
  ],
  options: [
    ['bsCall(100, 100, 0.05, 0.2, 1)', 10.450584],
    ['bsPut(100, 100, 0.05, 0.2, 1)', 5.573526],
    ['bsCall(100, 95, 0.05, 0.2, 1) - bsPut(100, 95, 0.05, 0.2, 1)', 100 - 95 * Math.exp(-0.05)],
    ['bsCall(100, 90, 0.05, 0, 1)', 100 - 90 * Math.exp(-0.05)],
    ['bsPut(90, 100, 0.05, 0.2, 0) + bsCall(100, 100, 0, 0, 1)', 10],
    [
      'bsCallDiv(100, 95, 0.05, 0.02, 0.3, 2) - bsPutDiv(100, 95, 0.05, 0.02, 0.3, 2)',
      100 * Math.exp(-0.04) - 95 * Math.exp(-0.1),
    ],
    ['black76Call(forwardPrice(100, 0.05, 1), 100, 0.05, 0.2, 1)', 10.450584],
    ['bsCallDelta(100, 100, 0.05, 0.2, 1) - bsPutDelta(100, 100, 0.05, 0.2, 1)', 1],
    ['bsGamma(100, 100, 0.05, 0.2, 1)', 0.018762],
    ['bsVega(100, 100, 0.05, 0.2, 1)', 37.524035],
    ['bsCallTheta(100, 100, 0.05, 0.2, 1)', -6.414028],
    ['bsPutTheta(100, 100, 0.05, 0.2, 1)', -1.65788],
    ['bsCallRho(100, 100, 0.05, 0.2, 1)', 53.232482],
    ['bsPutRho(100, 100, 0.05, 0.2, 1)', -41.890461],
    ['binomialPutAmerican(50, 52, 0.05, 0.3, 2, 2)', 7.4284],
    ['binomialCallAmerican(100, 95, 0.05, 0.2, 1, 50) - binomialCall(100, 95, 0.05, 0.2, 1, 50)', 0],
    ['round(binomialPut(100, 100, 0.05, 0.2, 1, 2000) - bsPut(100, 100, 0.05, 0.2, 1), 2)', 0],
    ['binomialPutAmerican(80, 100, 0.05, 0, 1, 10)', 20],
    ['impliedVolCall(bsCall(100, 110, 0.02, 0.37, 0.5), 100, 110, 0.02, 0.5)', 0.37],
    ['impliedVolPut(bsPut(100, 110, 0.02, 0.05, 0.5), 100, 110, 0.02, 0.5)', 0.05],
    ['impliedVolCall(4, 100, 90, 0, 1)', Number.NaN],
    ['impliedVolCall(99.9, 100, 90, 0, 1)', Number.NaN],
  ],
  insurance: [
    ['layer(70, 20, 30) + 1000 * retention(70, 20, 30)', 30 + 40000],
    ['stopLoss(5, 8) + stopLoss(10, 8)', 2],
  ],
  economics: [
    ['ces(2, 9, 4, 0.5, 0)', 12],
    ['ces(2, 9, 4, 0.5, 1e-12) - cobbDouglas(2, 9, 4, 0.5)', 0],
    ['ces(1, 2, 4, 0.25, 1)', 1 / (0.125 + 0.1875)],
    ['crra(4, 0.5) + crra(e, 1)', 2 + 1],
    ['cara(3, 0) + cara(1, 1)', 3 + 1 - Math.exp(-1)],
    ['gini(1, 1, 1) + gini(0, 0, 0, 1)', 0.75],
    ['theil(1, 3)', (0.5 * Math.log(0.5) + 1.5 * Math.log(1.5)) / 2],
    ['atkinson(1, 1, 4) + 10 * atkinson(0.5, 1, 9)', 0.2 + 2],
    ['prospectValue(-4, 0.5, 0.5, 2.25)', -4.5],
    ['probWeight(0.1, 0.61)', 0.1863026],
    ['elasticity(8, 12, 11, 9)', -2],
  ],
  'process control': [
    ['cpk(10, 4, 8, 1) + 10 * cp(10, 4, 1)', 2 / 3 + 10],
    ['cpm(10, 4, 8, 4, 5)', 0.2],
    ['ppmDefective(3, -3, 0, 1)', 2699.79606],
    ['yieldNormal(3, -3, 0, 1) + yieldNormal(-3, 3, 0, 1)', 0],
    ['ppmDefective(8, -8, 0, 1) * 1e9', 1.2442],
    ['sigmaLevel(3.4)', 5.99985],
    ['dpmo(3, 100, 10)', 3000],
  ],
  reliability: [
    ['pand(1, 2, 5)', 5],
    ['pand(2, 1)', Number.POSITIVE_INFINITY],
    ['wsp(10, 30, 0.5) + wsp(10, 5, 0.5)', 30],
    ['pfd_or(0.1, 0.2)', 0.28],
    ['pfd_or(1e-18, 1e-18) * 1e18', 2],
    ['voting(2, 0.1, 0.2, 0.3)', 0.098],
    ['voting(2, 1e-10, 1e-10) * 1e20', 1],
    ['voting(0, 0.1) + voting(1, 0.1, 0.2) + voting(3, 0.1, 0.2)', 1.28],
    ['availabilityExpT(0.1, 0.9, 0) + availabilityExpT(0.1, 0.9, 1000)', 1.9],
    ['mttfWeibull(2, 100)', 88.6226925],
    ['reliabilityWeibull(bLife(0.1, 1.7, 200), 1.7, 200)', 0.9],
    ['mtbf(0.01) - mttf(0.01)', 0],
  ],
  growth: [
    ['richards(3, 100, 0.5, 2, 1) - logisticGrowth(3, 100, 0.5, 2)', 0],
    ['vonBertalanffy(1, 50, 0.3, 1)', 0],
    ['bass(bassPeakTime(0.03, 0.38), 0.03, 0.38, 1000)', 1000 * (0.5 - 0.03 / 0.76)],
    ['bassPeakTime(0.4, 0.1)', 0],
    ['bassRate(4, 0.03, 0.38, 10) - (bass(4.001, 0.03, 0.38, 10) - bass(3.999, 0.03, 0.38, 10)) / 0.002', 0],
    ['hillSaturation(20, 20, 3) + hillSaturation(0, 20, 3)', 0.5],
    ['clvFinite(10, 0.8, 0.1, 3)', 10 * (1 + 8 / 11 + (8 / 11) ** 2)],
    ['clvFinite(10, 1, 0, 3)', 30],
    ['softmaxShare(1000, 1000, 1000, 1000)', 0.25],
  ],
  epidemiology: [
    ['testPPV(0.01, 0.9, 0.95)', 0.1538462],
    ['testNPV(0.01, 0.9, 0.95)', 0.9989378],
    ['roganGladen(testPositiveRate(0.07, 0.9, 0.95), 0.9, 0.95)', 0.07],
    ['roganGladen(0.01, 0.9, 0.95)', 0],
    ['serialSens(0.9, 0.8, 0.01) + parallelSpec(0.9, 0.8)', 0.73 + 0.72],
    ['serialSpec(0.9, 0.8) + parallelSens(0.9, 0.8, 0.01)', 0.98 + 0.97],
    ['poolPositiveRate(0.1, 2, 0.9, 1)', 0.171],
    ['testedPrev(0.2, 4)', 0.5],
    ['oddsRatio(0.2, 0.5) + numberNeededToTreat(0.1, 0.3)', 0.25 + 5],
  ],
};

// One test per family, named by its key. A formula often covers several functions at once, with
// weights that keep their results apart: in the logic family 1 + 10 × 0 + 100 × 1 = 101 shows
// which gate is off when the sum differs. Other formulas subtract two routes to the same value and
// expect 0.
test.each(Object.entries(KNOWN))('%s functions give known results', (_family, cases) => {
  for (const [formula, result] of cases) {
    // Closeness to 4 digits accepts a difference below 0.00005, so a tiny result has to be scaled
    // up in its formula: voting(2, 1e-10, 1e-10) is multiplied by 1e20, as a plain 0 would pass
    // otherwise. NaN and the infinities need the exact comparison of toBe, which also treats NaN
    // as equal to itself. The formula is passed along as the message, because one test holds many
    // cases.
    if (Number.isFinite(result)) expect(value(formula), formula).toBeCloseTo(result, 4);
    else expect(value(formula), formula).toBe(result);
  }
});

// Guards the link between a row's signature and the snippet that goes with it. A new row must
// parse, lead back to its own name and use a category that the menu knows.
test('what a menu inserts is a call that the language accepts', () => {
  for (const { name, sig, snippet, category, summary } of MATH_FUNCTIONS) {
    // Puts the default text in place of each numbered placeholder, so that ${1:y} becomes y and
    // the rest reads like a typed formula. The pattern stops at the first closing brace, so a
    // default text cannot contain one.
    const inserted = parseFormula(snippet.replace(/\$\{\d+:([^}]*)\}/g, '$1'));
    // Constants are parsed like the others but are bare names and not calls, so there is no called
    // function to compare. Both rows of round must lead to the same name.
    if (category !== 'Constants') expect(calledFunction(inserted as FormulaCall).name, sig).toBe(name);
    // A category absent from this list would have no place in the menu order.
    expect(MATH_CATEGORY_ORDER).toContain(category);
    // Splitting gives one piece more than there are dollar signs, so an odd number of pieces means
    // that they pair up: a text with one formula has two signs and three pieces, a text with none
    // has one piece. A sign left over would leave a formula open.
    expect(summary.split('$').length % 2, `${sig}: dollar signs in pairs`).toBe(1);
  }
  // Keyed by signature, since the name round belongs to two rows and one would overwrite the
  // other. The dollar signs are dropped to keep the expected texts below easy to read.
  const snippets = Object.fromEntries(
    MATH_FUNCTIONS.map(({ sig, snippet }) => [sig, snippet.replaceAll('$', '')]),
  );
  // The quotes stay outside the placeholder, so typing over the state name leaves it quoted.
  expect(snippets['Indicator(parent, "state")']).toBe('Indicator({1:parent}, "{2:state}")');
  // An optional argument in square brackets is left out of the inserted call.
  expect(snippets['serialSens(sens1, sens2[, cov])']).toBe('serialSens({1:sens1}, {2:sens2})');
  // Here the ellipsis turns into one more numbered argument, cf2.
  expect(snippets['npv(rate, cf0, cf1, …)']).toBe('npv({1:rate}, {2:cf0}, {3:cf1}, {4:cf2})');
  // The label after the signature must not reach the formula, and in this row the ellipsis adds no
  // argument.
  expect(snippets['orgate(t1, t2, …)  ·  OR gate']).toBe('orgate({1:t1}, {2:t2})');
});

// Runs from the reserved names to their meanings and not the other way round: a function whose
// name is not reserved goes unnoticed here.
test('every reserved name can be called, stands for something else, or is refused with a reason', () => {
  // Names with a meaning that none of the three lookups below covers. The anchors demand the whole
  // name, so e does not excuse exp; only Series.* and Mvn.* admit a family by its beginning. A
  // name added here is no longer checked, so it belongs here only if it is handled elsewhere.
  const others =
    /^(e|pi|if|true|false|DecisionUniform|pointAvailability|TimeSeries|Series.*|ARForecast|Mvn.*|MultivariateNormal|FactorModel|NormalMixture)$/;
  // A name is lost only if it fails all four tests: it is no function, has no refusal, is not a
  // distribution and is not in the pattern above.
  const lost = [...RESERVED_NAMES].filter(
    (name) =>
      !functionNamed(name) &&
      !refusedFunction(name) &&
      !DISTRIBUTION_NAMES.includes(name) &&
      !others.test(name),
  );
  // Comparing the list itself, and not its length, makes a failure print the names concerned.
  expect(lost).toEqual([]);
});
