/*
 * Builds small networks by hand, runs the regression summary on them and compares the words,
 * equations and figures it gives. The roles and results passed to `learnedModel` are keyed by node
 * id, so they have to match the ids that the summary derives from the spec. The last two tests
 * need no network: they hand plain terms and fit records straight to the functions that word
 * disagreements and the classical fit.
 */
import { expect, test } from 'vitest';
import type { CoefficientFigures } from '../../../common/document/resultTypes';
import { figure, learnedModel } from '../../engine/constructs/testing/learnedModel';
import { findFitDisagreements } from './fitDisagreements';
import { classicalFitText, factorText, fittedEquationText } from './fittedModelText';
import { regressionSummary } from './fittedRegression';

const parameter = { role: 'parameter' };
/**
 * North comes first and so becomes the reference level. The columns run 0 to 3 and 0 to −3, so
 * their averages are 1.5 and −1.5.
 */
const rows = ['North', 'South', 'North', 'East'].map((site, i) => ({
  x: [i, -i],
  y: i % 2 ? 'yes' : 'no',
  levels: [site],
}));

// "a b" and "a-b" both turn into a_b, so the second takes the suffix _2. Every figure has its own
// value, which makes a mix-up between columns or levels show.
test('columns whose names give one identifier keep their own figures, and so do levels', () => {
  const { model, construct } = learnedModel({
    kind: 'glm',
    spec: {
      ...{ family: 'bernoulli', outcome: 'failed', outcomeStates: { no: 'False', yes: 'True' } },
      ...{ covariates: ['a b', 'a-b'], factors: [{ name: 'site', effect: 'fixed' }], rows },
    },
    roles: {
      b0: parameter,
      b_a_b: parameter,
      b_a_b_2: parameter,
      u_site_South: parameter,
      u_site_East: parameter,
    },
    results: {
      b0: figure(1),
      b_a_b: figure(2),
      b_a_b_2: figure(-3),
      u_site_South: figure(4),
      u_site_East: figure(5),
    },
  });
  const { words, equations, ratio } = regressionSummary(model, construct, 'original')!;
  const [{ lhs, terms, factors }] = equations;
  expect([lhs, ratio]).toEqual(['logit P(failed = yes)', 'odds ratio']);
  expect(terms.map(({ label, mean }) => [label, mean])).toEqual([
    ['intercept', 1],
    ['a b', 2],
    ['a-b', -3],
  ]);
  // North has neither a role nor a result: its 0 is set by the summary, because the other levels
  // count against it.
  expect(factors[0].levels.map(({ level, mean }) => [level, mean])).toEqual([
    ['North', 0],
    ['South', 4],
    ['East', 5],
  ]);
  // A negative mean brings its own sign, so no plus stands before −3. A fixed factor is named
  // without its figures.
  expect(fittedEquationText(terms, factors)).toBe('1 ± 1  + 2 ± 1 · a b  −3 ± 1 · a-b  + site');
  expect(words).toBe(
    "Logistic regression of failed (yes = 1), logit link, on a b and a-b; with site (against North) as categories, each level's effect against the first. Coefficients Normal(0, 2.5²) on standardised covariates. 4 rows.",
  );

  // Centred covariates without an intercept: the line goes through 0 at their averages.
  const through = { ...construct, spec: { ...construct.spec, intercept: false } };
  // These averages reach the summary as an answer of the engine and become the points from which
  // the covariates count.
  const standardisation = { mean: [1.5, -1.5], sd: [1, 1] };
  const equationIn = (scale: 'original' | 'standardised') => {
    const [equation] = regressionSummary(model, through, scale, { standardisation })!.equations;
    return fittedEquationText(equation.terms, []);
  };
  // Subtracting an average of −1.5 is written as "+ 1.5".
  expect(equationIn('original')).toBe('2 ± 1 · (a b − 1.5)  −3 ± 1 · (a-b + 1.5)');
  // A standardised covariate already has its average at 0, so nothing is subtracted.
  expect(equationIn('standardised')).toBe('2 ± 1 · a b  −3 ± 1 · a-b');
});

const figuresAt = (mean: number): CoefficientFigures => ({
  mean,
  sd: 1,
  median: mean,
  lo: mean - 2,
  hi: mean + 2,
});

test('on the scale that the network does not hold, only figures of that scale show', () => {
  // The role states the scale the network was built on, which makes "original" the other one here.
  const standardised = { role: 'parameter', scale: 'standardised' as const };
  const parts = {
    kind: 'glm' as const,
    spec: { outcome: 'y', covariates: ['x'], rows: [{ x: [1], y: 2 }] },
    roles: { b0: standardised, b_x: standardised },
    results: { b0: figure(10), b_x: figure(20) },
  };
  // Only the slope is known on both scales, and its values lie far apart (0.2 and 20) so that it
  // is plain which one was read. The intercept has no entry.
  const coefficients = [{ id: 'b_x', raw: figuresAt(0.2), standardised: figuresAt(20) }];
  const classical = {
    method: 'least squares',
    failures: [],
    terms: [{ id: 'b_x', estimate: 0.3, scale: 'raw' as const }],
  };
  // The cast lets the tests pass entries that hold only the fields they need.
  const summaryOf = (learning: object[], scale: 'original' | 'standardised') => {
    const { model, construct } = learnedModel({ ...parts, learning: learning as never });
    return regressionSummary(model, construct, scale, { classical })!;
  };
  // No role here is "regression", so the summary looks for the entry whose construct is "network".
  const known = [{ node: 'b0', construct: 'network', coefficients }];
  expect(summaryOf(known, 'original').terms).toMatchObject([
    { label: 'intercept' },
    { mean: 0.2, scale: 'raw', classical: { estimate: 0.3 } },
  ]);
  // The intercept's 10 belongs to the standardised scale and must not appear as if it were raw.
  expect(summaryOf(known, 'original').terms[0]).not.toHaveProperty('mean');
  // The classical 0.3 is marked raw, so it may not stand beside a figure per standard deviation.
  expect(summaryOf(known, 'standardised').terms[1]).not.toHaveProperty('classical');
  // Without coefficients there is nothing to take the raw figures from, and the summary says so.
  expect(summaryOf([], 'original')).toMatchObject({ scaleUnavailable: true });
});

test('slopes that differ by level are listed, and say where the other effects hold', () => {
  const { model, construct } = learnedModel({
    kind: 'glm',
    spec: {
      ...{ outcome: 'reaction', covariates: ['days'] },
      factors: [{ name: 'subject', effect: 'random', slopes: ['days'] }],
      rows: [1, 2].map((day) => ({ x: [day], y: day, levels: ['A'] })),
    },
    roles: { b0: parameter, b_days: parameter, u_subject_A: parameter, slope_subject_days_A: parameter },
    results: {
      b0: figure(250),
      b_days: figure(10),
      u_subject_A: figure(4),
      slope_subject_days_A: figure(7),
    },
  });
  const [{ terms, factors }] = regressionSummary(model, construct, 'original')!.equations;
  // One factor with a varying slope gives two entries: its own effects first, then the changes of
  // the slope. The first hold only at average days, since the levels' lines are not parallel.
  expect(factors.map((factor) => [factorText(factor), factor.levels[0].mean])).toEqual([
    ['subject, at average days', 4],
    ['subject: slope of days', 7],
  ]);
  expect(fittedEquationText(terms, factors)).toContain('+ u(subject)  + u(subject, days) · (days − average)');
});

test('an outcome with labels has an equation for each but the first, an ordered one has cut points', () => {
  const summaryOf = (family: string, ids: string[]) => {
    // No results are given, as only the ids, labels and left sides are checked.
    const { model, construct } = learnedModel({
      kind: 'glm',
      spec: {
        family,
        outcome: 'y',
        covariates: [],
        categories: ['A', 'B', 'C'],
        rows: ['A', 'B', 'C'].map((y) => ({ x: [], y })),
      },
      roles: Object.fromEntries(ids.map((id) => [id, parameter])),
    });
    return regressionSummary(model, construct, 'original')!;
  };
  // A is the base of both ratios, so three categories give two equations.
  expect(
    summaryOf('categorical', ['b0_B', 'b0_C']).equations.map(({ lhs, terms }) => [lhs, terms[0].id]),
  ).toEqual([
    ['log P(y = B) / P(y = A)', 'b0_B'],
    ['log P(y = C) / P(y = A)', 'b0_C'],
  ]);
  const ordinal = summaryOf('ordinal', ['cut_1', 'cut_2']);
  // Three ordered categories have two boundaries, and cut_1 lies between the first and the second.
  expect(ordinal.extra.map(({ label }) => label)).toEqual(['cut A | B', 'cut B | C']);
  // The cut points do the work of an intercept, so without covariates the equation has no terms.
  expect(ordinal.equations).toMatchObject([{ lhs: 'η', terms: [] }]);
});

test('a regression tells what it predicts, a series how far it looks ahead', () => {
  // The new row gives a value for age but none for load, which is then shown as a question mark.
  const regression = learnedModel({
    kind: 'glm',
    spec: {
      ...{ outcome: 'strength', covariates: ['age', 'load'], rows: [{ x: [1, 2], y: 3, levels: ['b1'] }] },
      ...{ factors: [{ name: 'batch', effect: 'random' }], predict: { x: [60], levels: [''] } },
    },
    roles: { y_pred: { role: 'prediction' } },
    results: { y_pred: figure(41.268, 3.05) },
  });
  // The interval reaches two standard deviations to either side: 41.268 − 6.1 = 35.168 and 41.268
  // + 6.1 = 47.368.
  expect(regressionSummary(regression.model, regression.construct, 'original')!.prediction).toBe(
    'A new row (age = 60, load = ?, a new batch): strength ~ Normal(E[strength], σ² + τ²(batch)) - posterior predictive mean 41.27, sd 3.05, 95% [35.17, 47.37].',
  );
  // The point without a value is not counted, which leaves "1 value"; a horizon of 1 also checks
  // the singular "step".
  const series = learnedModel({
    kind: 'timeSeries',
    spec: { model: 'localLevel', series: [{ y: 3 }, { y: null }], valueName: 'demand', horizon: 1 },
  });
  expect(regressionSummary(series.model, series.construct, 'original')!.words).toBe(
    'Local level (random walk plus noise): 1 value of demand; forecasts 1 step ahead. Calculated as one series node, its likelihood exact given the parameters.',
  );
});

test('a classical fit that differs is told with what it comes from', () => {
  const slope = { id: 'b_age', label: 'age', mean: 0.5, sd: 0.1, classical: { estimate: 1, se: 0.1 } };
  // The level has the same figures as the slope, so the different reason can only come from the
  // factor being random.
  const level = { ...slope, id: 'u', label: 'b1', level: 'b1' };
  const factors = [{ name: 'batch', random: true, levels: [level] }];
  const fit = { method: 'maximum likelihood', failures: [], terms: [] };
  // "2 terms" counts the slope and the level together, over everything that was compared.
  expect(findFitDisagreements([{ terms: [slope], factors }], fit, 1240).map(({ text }) => text)).toEqual([
    'age: the posterior (0.5) and maximum likelihood (1) differ markedly - the prior pulls it towards 0: 1,240 rows for 2 terms.',
    'batch: b1: the posterior (0.5) and maximum likelihood (1) differ markedly - each level is pooled towards the population mean (its spread τ); the classical per-level figures are not.',
  ]);
  // A gap of 0.1 stays below twice the spread of 0.1.
  const agreeing = { ...slope, mean: 0.9 };
  expect(findFitDisagreements([{ terms: [agreeing], factors: [] }], fit, 40)).toEqual([]);
  const separated = { ...fit, method: 'posterior mode - the data separate the outcome' };
  // The note depends on the method alone, so it appears even without equations.
  expect(findFitDisagreements([], separated, 40)).toMatchObject([
    {
      text: 'No maximum-likelihood estimate: the data separate the outcome. The classical column shows the posterior mode under the same prior.',
    },
  ]);
});

test('a classical fit says how good it is', () => {
  const fitStats = {
    deviance: 336.4,
    dfResidual: 287,
    aic: 1400.2,
    logLik: -92.813,
    nUsed: 294,
    rowsLeftOut: 6,
  };
  // Figures from 100 upwards lose their decimals (336.4 becomes 336), while −92.813 keeps two.
  expect(
    classicalFitText({ method: 'maximum likelihood', failures: [], terms: [], fitStats }, ['Wald']),
  ).toBe(
    'Maximum likelihood. Deviance 336 on 287 df; AIC 1,400; log-likelihood −92.81. 95% intervals: Wald. 294 rows used, 6 left out (incomplete).',
  );
});
