import { describe, expect, it, test } from 'vitest';
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitAnswer,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import { expressionTable } from './expressionTable';
import { fitAnswers, tableCases } from './fit';

const yesNo = (id: string): FitFactor => ({ id, type: 'Boolean', states: ['False', 'True'], reference: 'False', coding: 'perState' });
const graded = (id: string, coding: FitFactor['coding'] = 'perState'): FitFactor => ({
  id,
  type: 'Ranked',
  states: ['Low', 'Medium', 'High'],
  reference: 'Low',
  coding,
});
const amount: FitFactor = { id: 'x', type: 'ContinuousInterval', reference: 10, range: [5, 40], shape: 'auto' };

const answered = (config: ElicitationCase, given: Partial<FitAnswer>, i = 0): FitAnswer => ({ id: `a${i + 1}`, config, ...given });

const request = (
  child: ElicitationFitRequest['child'],
  parents: FitFactor[],
  answers: FitAnswer[],
  more: Partial<ElicitationFitRequest> = {},
): ElicitationFitRequest => ({ child, parents, answers, model: { link: 'auto' }, ...more });

const fault = { id: 'fault', type: 'Boolean', states: ['False', 'True'] } as const;
const column = (table: Float64Array, states: number, i: number) => [...table.subarray(i * states, (i + 1) * states)];

/** Answers read off the table of an expression: every one of the chosen columns. */
function answersFrom(expression: string, child: ElicitationFitRequest['child'], parents: FitFactor[], columns: number[]) {
  const table = expressionTable(child, parents, [expression]);
  const cases = tableCases(parents);
  return columns.map((at, i) => answered(cases[at], { probabilities: column(table, child.states!.length, at) }, i));
}

describe('answers that an expression gave lead back to its table', () => {
  const colour = { id: 'colour', type: 'Labelled' as const, states: ['red', 'a "b"', 'blue'] };
  const grade = { id: 'grade', type: 'Ranked' as const, states: ['Poor', 'Fair', 'Good', 'Best'] };
  it.each<[string, ElicitationFitRequest['child'], FitFactor[], number[], string, Partial<ElicitationFitRequest>]>([
    [
      'MultinomialLogit(-2 + 1.5 * Indicator(a, "True") + 0.7 * Indicator(g, "Medium") + 2 * Indicator(g, "High"))',
      { ...fault, states: ['No', 'Yes'] },
      [yesNo('a'), graded('g')],
      [0, 1, 2, 3],
      'exact',
      {},
    ],
    [
      'MultinomialLogit(1 - Indicator(a, "True"), -1 + 3 * Indicator(a, "True") * Indicator(b, "True"))',
      colour,
      [yesNo('a'), yesNo('b')],
      [0, 1, 2, 3],
      'exact',
      { interactions: [{ parents: ['a', 'b'] }] },
    ],
    [
      'Comparative(noisyor(a, 0.6, b, 0.2, 0.05))',
      { ...fault, states: ['Yes', 'No'] },
      [yesNo('a'), { ...yesNo('b'), reference: 'True' }],
      [0, 1, 2, 3],
      'fitted',
      {},
    ],
    ['TNormal(wmean(3, g, 1, h), 0.02, 0, 1)', grade, [graded('g'), graded('h')], [0, 2, 4, 6, 8], 'fitted', {}],
    ['TNormal(wmax(1, g, 4, h), 0.01, 0, 1)', grade, [graded('g'), graded('h')], [0, 2, 6, 8], 'fitted', {}],
    ['TNormal(mixminmax(4, 1, 1 - g, h), 0.03, 0, 1)', grade, [graded('g'), graded('h')], [0, 2, 4, 6, 8], 'fitted', {}],
  ])('%s', (expression, child, parents, columns, status, more) => {
    const answers = answersFrom(expression, child, parents, columns);
    const fit = fitAnswers(request(child, parents, answers, { ...more, table: true }));
    expect(fit.status).toBe(status);
    const [wanted, found] = [expression, fit.expression!].map((text) => expressionTable(child, parents, [text]));
    const largest = Math.max(...wanted.map((cell, i) => Math.abs(cell - found[i])));
    expect(largest, fit.expression!).toBeLessThan(child.type === 'Ranked' ? 0.02 : 1e-5);
    expect(fit.table!.partial).toBe(false);
    fit.answers.forEach(({ fitted, outside }, i) => {
      expect(outside).toBe(false);
      fitted.probabilities!.forEach((share, s) => expect(share).toBeCloseTo(answers[i].probabilities![s], child.type === 'Ranked' ? 1 : 5));
    });
  });
});

describe('a numeric node', () => {
  test.each<[string, number[][], Partial<ElicitationFitRequest['model']>]>([
    ['Normal', [[10, 4], [14, 4]], {}],
    ['Logistic', [[10, 2], [14, 2]], {}],
    ['Laplace', [[10, 2], [14, 2]], {}],
    ['Cauchy', [[10, 2], [14, 2]], {}],
    ['ExtremeValue', [[1, -10, 2], [1, -14, 2]], {}],
    ['GEV', [[10, 2, 0.2], [14, 2, 0.2]], {}],
    ['LogNormal', [[2, 0.5], [3, 0.5]], {}],
    ['Gamma', [[2.5, 3], [2.5, 9]], {}],
    ['Weibull', [[1.7, 3], [1.7, 9]], {}],
    ['Exponential', [[0.1], [0.02]], {}],
    ['Pareto', [[2, 3], [5, 3]], {}],
    ['LogUniform', [[1, 10], [3, 30]], {}],
    ['GeneralisedPareto', [[5, 2, 0.3], [5, 6, 0.3]], { threshold: 5 }],
    ['Uniform', [[1, 5], [3, 7]], {}],
    ['Beta', [[2, 6, 0, 50], [5, 3, 0, 50]], { lower: 0, upper: 50 }],
    ['TNormal', [[10, 90, 0, 50], [30, 90, 0, 50]], { lower: 0, upper: 50 }],
    ['BetaPert', [[10, 4, 0, 50], [30, 4, 0, 50]], { lower: 0, upper: 50 }],
    ['Triangle', [[0, 50, 10], [0, 50, 30]], { lower: 0, upper: 50 }],
    ['Poisson', [[40], [90]], {}],
    ['NegativeBinomial', [[6, 0.1], [6, 0.05]], {}],
    ['Binomial', [[200, 0.3], [200, 0.6]], { n: 200 }],
    ['Geometric', [[0.02], [0.005]], {}],
  ])('is fitted to %s', (family, laws, model) => {
    const law = lawOf(family)!;
    const outline = (given: number[]) => [0.1, 0.5, 0.9].map((p) => law.quantile(p, ...lawParameters(law, given)));
    const answers = laws.map((given, i) => {
      const [low10, typical, high10] = outline(given);
      return answered({ a: i ? 'True' : 'False' }, { low10, typical, high10 }, i);
    });
    const type = law.kind === 'discrete' ? 'IntegerInterval' : 'ContinuousInterval';
    const fit = fitAnswers(request({ id: 'y', type }, [yesNo('a')], answers, { model: { family, ...model } }));
    expect(fit).toMatchObject({ status: 'exact', family });
    expect(fit.alternatives.find(({ value }) => value === family)).toMatchObject({ chosen: true });
    fit.answers.forEach(({ fitted }, i) => {
      const [low, middle, high] = outline(laws[i]);
      const close = law.kind === 'discrete' ? 0.06 * (high - low) + 1 : 0.01 * (high - low);
      expect(Math.abs(fitted.low10! - low), `${fit.expression} ${fitted.low10} ${low}`).toBeLessThanOrEqual(close);
      expect(Math.abs(fitted.typical! - middle)).toBeLessThanOrEqual(close);
      expect(Math.abs(fitted.high10! - high)).toBeLessThanOrEqual(close);
    });
    console.log(fit.expression, fit.answers[0].fitted.distribution, fit.alternatives.filter((a) => a.axis === 'family').sort((a, b) => a.score - b.score).slice(0, 3).map((a) => `${a.value} ${a.score.toFixed(3)}`).join());
  });
});
void amount;
