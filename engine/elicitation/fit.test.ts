/*
 * Checks the fitting of a node's table or expression to expert answers, mainly by calling
 * `fitAnswers` from outside and looking at what it returns. A case is built in three steps: small
 * factories make factors and answers, `request` joins them with a node and settings, and the
 * result is compared with numbers that can be worked out by hand. Cases are often picked by their
 * index in `tableCases`, where the last factor changes fastest, and answers are matched to results
 * by position, so the order of the lists matters. Some tests start from a known law, expression or
 * formula and ask to get it back, while others state what must be told when answers conflict or
 * say too little. No state is changed between tests; the shared factors and nodes are copied with
 * a spread where a test needs a variant.
 */
import { isDeepStrictEqual } from 'node:util';
import { describe, expect, it, test } from 'vitest';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { type FormulaCall, parseFormula } from '../../common/expressions/formula';
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitAnswer,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import { expressionTable } from './expressionTable';
import { fitAnswers, tableCases } from './fit';
import { nextQuestion } from './nextQuestion';

/**
 * The usual state is the first one, so in a table the column with each such factor at `False`
 * comes first. Tests that want the two states the other way round override `reference` or add
 * `labels` on a copy.
 */
const yesNo = (id: string): FitFactor => ({
  id,
  type: 'Boolean',
  states: ['False', 'True'],
  reference: 'False',
  coding: 'perState',
});
const graded = (id: string, coding: FitFactor['coding'] = 'perState'): FitFactor => ({
  id,
  type: 'Ranked',
  states: ['Low', 'Medium', 'High'],
  reference: 'Low',
  coding,
});
/**
 * A numeric factor whose usual value of 10 is not the middle of its range. Tests that copy it with
 * another shape or range keep the id, so their cases must still name the factor `x`.
 */
const amount: FitFactor = {
  id: 'x',
  type: 'ContinuousInterval',
  reference: 10,
  range: [5, 40],
  shape: 'auto',
};

/**
 * The index counts from 0 and the id from 1, so the answer at index 1 is `a2`. Expected conflicts
 * name these ids: a test with several answers has to pass the index, or they would all be `a1`.
 */
const answered = (config: ElicitationCase, given: Partial<FitAnswer>, i = 0): FitAnswer => ({
  id: `a${i + 1}`,
  config,
  ...given,
});

/**
 * `more` is spread last and replaces whole properties. A test that passes `model: {}` therefore
 * drops `link: 'auto'` as well, and one that sets a family has to give the link itself if it wants
 * one.
 */
const request = (
  child: ElicitationFitRequest['child'],
  parents: FitFactor[],
  answers: FitAnswer[],
  more: Partial<ElicitationFitRequest> = {},
): ElicitationFitRequest => ({ child, parents, answers, model: { link: 'auto' }, ...more });

const fault: ElicitationFitRequest['child'] = { id: 'fault', type: 'Boolean', states: ['False', 'True'] };
/**
 * The table is one flat array in which the states of a column stand side by side. With 2 states,
 * column 3 is made of cells 6 and 7. Spreading the view gives a plain array, which the answers
 * hold as their probabilities.
 */
const column = (table: Float64Array, states: number, i: number) => [
  ...table.subarray(i * states, (i + 1) * states),
];

/** Answers read off the table of an expression: every one of the chosen columns. */
function answersFrom(
  expression: string,
  child: ElicitationFitRequest['child'],
  parents: FitFactor[],
  columns: number[],
) {
  const table = expressionTable(child, parents, [expression]);
  const cases = tableCases(parents);
  // Two indexes are at work: `at` picks the column and its case in the table, while `i` numbers
  // the answers without gaps. For columns 0, 2, 6 and 8 the ids are still `a1` to `a4`. The node
  // must have states, since their number is the height of a column.
  return columns.map((at, i) =>
    answered(cases[at], { probabilities: column(table, child.states!.length, at) }, i),
  );
}

// The way back is tested by tables and not by text, because different expressions can give the
// same table. Some rows leave columns out of the answers, and those have to come out right too.
describe('answers that an expression gave lead back to its table', () => {
  const colour = { id: 'colour', type: 'Labelled' as const, states: ['red', 'a "b"', 'blue'] };
  const grade = { id: 'grade', type: 'Ranked' as const, states: ['Poor', 'Fair', 'Good', 'Best'] };
  it.each<
    [string, ElicitationFitRequest['child'], FitFactor[], number[], string, Partial<ElicitationFitRequest>]
  >([
    [
      'MultinomialLogit(-2 + 1.5 * Indicator(a, "True") + 0.7 * Indicator(g, "Medium") + 2 * Indicator(g, "High"))',
      { ...fault, states: ['No', 'Yes'] },
      [yesNo('a'), graded('g')],
      [0, 1, 2, 3, 5],
      'fitted',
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
    [
      'TNormal(wmean(3, g, 1, h), 0.02, 0, 1)',
      grade,
      [graded('g'), graded('h')],
      [0, 2, 4, 6, 8],
      'fitted',
      {},
    ],
    ['TNormal(wmax(1, g, 4, h), 0.01, 0, 1)', grade, [graded('g'), graded('h')], [0, 2, 6, 8], 'fitted', {}],
    [
      'TNormal(mixminmax(4, 1, 1 - g, h), 0.03, 0, 1)',
      grade,
      [graded('g'), graded('h')],
      [0, 2, 4, 6, 8],
      'fitted',
      {},
    ],
  ])('%s', (expression, child, parents, columns, status, more) => {
    // In the first row the two factors make 6 columns and column 4 is left out. That is `a` at
    // `True` with `g` at `Medium`, two effects that the other answers show one at a time, so the
    // fit has to put them together by itself.
    const answers = answersFrom(expression, child, parents, columns);
    const fit = fitAnswers(request(child, parents, answers, { ...more, table: true }));
    expect(fit.status).toBe(status);
    const [wanted, found] = [expression, fit.expression!].map((text) =>
      expressionTable(child, parents, [text]),
    );
    // The states of yes/no parents count by their place, whatever they are called.
    const renamed = parents.map((parent) =>
      parent.type === 'Boolean' ? { ...parent, states: ['Yes', 'No'] } : parent,
    );
    expect(expressionTable(child, renamed, [fit.expression!])).toEqual(found);
    // Cells of columns without an answer count here as well, which the check of the single answers
    // further down cannot do. The largest gap decides, so one bad cell is not hidden by many good
    // ones.
    const largest = Math.max(...wanted.map((cell, i) => Math.abs(cell - found[i])));
    // Ranked nodes get a wider margin, 0.015 against 0.00001 for the others. The expression is
    // passed as the message, so a failure shows what was fitted.
    expect(largest, fit.expression!).toBeLessThan(child.type === 'Ranked' ? 0.015 : 1e-5);
    expect(fit.table!.partial).toBe(false);
    // Relies on the fit returning its answers in the order in which they were given, as each is
    // compared with the one at the same index.
    fit.answers.forEach(({ fitted, outside }, i) => {
      expect(outside).toBe(false);
      const off = fitted.probabilities!.map((share, s) => Math.abs(share - answers[i].probabilities![s]));
      expect(Math.max(...off)).toBeLessThan(child.type === 'Ranked' ? 0.015 : 1e-5);
    });
  });
});

describe('a numeric node', () => {
  // Each row has a family, two sets of parameters and the settings that the answers themselves
  // don't contain, such as the ends of the scale, a threshold or the number of trials. The first
  // set is the law with `a` at `False`, the second the one with `a` at `True`.
  test.each<[string, number[][], Partial<ElicitationFitRequest['model']>]>([
    [
      'Normal',
      [
        [10, 4],
        [14, 4],
      ],
      {},
    ],
    [
      'Logistic',
      [
        [10, 2],
        [14, 2],
      ],
      {},
    ],
    [
      'Laplace',
      [
        [10, 2],
        [14, 2],
      ],
      {},
    ],
    [
      'Cauchy',
      [
        [10, 2],
        [14, 2],
      ],
      {},
    ],
    [
      'ExtremeValue',
      [
        [1, -10, 2],
        [1, -14, 2],
      ],
      {},
    ],
    [
      'GEV',
      [
        [10, 2, 0.2],
        [14, 2, 0.2],
      ],
      {},
    ],
    [
      'LogNormal',
      [
        [2, 0.5],
        [3, 0.5],
      ],
      {},
    ],
    [
      'Gamma',
      [
        [2.5, 3],
        [2.5, 9],
      ],
      {},
    ],
    [
      'Weibull',
      [
        [1.7, 3],
        [1.7, 9],
      ],
      {},
    ],
    ['Exponential', [[0.1], [0.02]], {}],
    [
      'Pareto',
      [
        [2, 3],
        [5, 3],
      ],
      {},
    ],
    [
      'LogUniform',
      [
        [1, 10],
        [3, 30],
      ],
      {},
    ],
    [
      'GeneralisedPareto',
      [
        [5, 2, 0.3],
        [5, 6, 0.3],
      ],
      { threshold: 5 },
    ],
    [
      'Uniform',
      [
        [1, 5],
        [3, 7],
      ],
      {},
    ],
    [
      'Beta',
      [
        [2, 6, 0, 50],
        [5, 3, 0, 50],
      ],
      { lower: 0, upper: 50 },
    ],
    [
      'TNormal',
      [
        [10, 90, 0, 50],
        [30, 90, 0, 50],
      ],
      { lower: 0, upper: 50 },
    ],
    [
      'BetaPert',
      [
        [10, 4, 0, 50],
        [30, 4, 0, 50],
      ],
      { lower: 0, upper: 50 },
    ],
    [
      'Triangle',
      [
        [0, 50, 10],
        [0, 50, 30],
      ],
      { lower: 0, upper: 50 },
    ],
    ['Poisson', [[40], [90]], {}],
    [
      'NegativeBinomial',
      [
        [6, 0.1],
        [6, 0.05],
      ],
      {},
    ],
    [
      'Binomial',
      [
        [200, 0.3],
        [200, 0.6],
      ],
      { n: 200 },
    ],
    ['Geometric', [[0.02], [0.005]], {}],
  ])('is fitted to %s', (family, laws, model) => {
    const law = lawOf(family)!;
    // Turns a law into the three values an expert would state. For Uniform with 1 and 5 these are
    // 1.4, 3 and 4.6, and with 3 and 7 they are 3.4, 5 and 6.6. The same function later gives the
    // values that the fit is measured against.
    const outline = (given: number[]) =>
      [0.1, 0.5, 0.9].map((p) => law.quantile(p, ...lawParameters(law, given)));
    const answers = laws.map((given, i) => {
      const [low10, typical, high10] = outline(given);
      return answered({ a: i ? 'True' : 'False' }, { low10, typical, high10 }, i);
    });
    // A discrete law needs a node that counts: its quantiles are whole numbers, and `familyLaw`
    // rounds the figures it shows for such a node.
    const type = law.kind === 'discrete' ? 'IntegerInterval' : 'ContinuousInterval';
    // The family is named here, so the test is about meeting the answers with a given family and
    // not about choosing one.
    const fit = fitAnswers(
      request({ id: 'y', type }, [yesNo('a')], answers, { model: { family, ...model } }),
    );
    expect(fit).toMatchObject({ status: 'exact', family });
    expect(fit.alternatives.find(({ value }) => value === family)).toMatchObject({ chosen: true });
    fit.answers.forEach(({ fitted }, i) => {
      const [low, middle, high] = outline(laws[i]);
      // The margin grows with the range of the law, so that it means the same on each scale.
      // Counts get one more on top, because their quantiles move in whole steps: a range from 32
      // to 48 allows 0.06 * 16 + 1 = 1.96, so a value may be off by one but not by two.
      const close = law.kind === 'discrete' ? 0.06 * (high - low) + 1 : 0.01 * (high - low);
      expect(Math.abs(fitted.low10! - low), `${fit.expression} ${fitted.low10} ${low}`).toBeLessThanOrEqual(
        close,
      );
      expect(Math.abs(fitted.typical! - middle)).toBeLessThanOrEqual(close);
      expect(Math.abs(fitted.high10! - high)).toBeLessThanOrEqual(close);
    });
  });

  // The three values are lopsided on purpose. In the first row the typical value is twice the low
  // one but a fifth of the high one, so a curve that gives all three may not exist, and the
  // typical value is the one that must not move.
  it.each([
    ['ContinuousInterval', 1000, 2000, 10_000],
    ['ContinuousInterval', 0.4, 0.5, 4],
    ['IntegerInterval', -7, -5, -2],
  ] as const)(
    'keeps the typical value whatever the others are: %s %d, %d, %d',
    (type, low10, typical, high10) => {
      // Only the rows with values above 0 get a lowest possible value of 0. The row from -7 to -2
      // would lie wholly outside such bounds.
      const bounds: [number, number] | undefined = typical > 0 ? [0, 100_000] : undefined;
      const fit = fitAnswers(
        request({ id: 'y', type, bounds }, [], [answered({}, { low10, typical, high10 })]),
      );
      expect(fit.answers[0].fitted.typical).toBeCloseTo(typical, 3);
    },
  );

  // The answers follow the square of `x`, with the low value at half and the high one at twice the
  // typical. On a logarithmic scale both halves are equally wide and have the same width in each
  // case, which is what a LogNormal with a fixed spread gives.
  it('takes the curve and the shape that the answers have, and says what each unit does', () => {
    const answers = [10, 5, 20, 40].map((x, i) =>
      answered({ x }, { low10: 0.5 * x ** 2, typical: x ** 2, high10: 2 * x ** 2 }, i),
    );
    const fit = fitAnswers(
      request({ id: 'y', type: 'ContinuousInterval' }, [amount], answers, {
        model: {},
        predictAt: [{ x: 30 }],
      }),
    );
    // No family was asked for, so LogNormal is the choice of the fit.
    expect(fit).toMatchObject({ status: 'fitted', family: 'LogNormal' });
    // The first term is the value in the usual case: `x` is 10 there, and its square is 100.
    expect(fit.terms[0].value).toBeCloseTo(100, 1);
    // An elasticity of 2 says that the value goes with the second power of the factor: twice the
    // `x` makes four times the value. At 30, which no answer covers, that gives 900.
    expect(fit.terms[1].effect).toEqual({ kind: 'elasticity', value: expect.closeTo(2, 4) });
    expect(fit.predictions![0].fitted.typical).toBeCloseTo(900, 1);
  });

  // The first answer counts as one of none for `saysNone`, since its typical value is 0 and its
  // low value is not below 0. The second has a low value of 0 too but a typical one of 2, so both
  // kinds stand in one fit.
  it('follows counts that may well be none', () => {
    const answers = [
      answered({ a: 'False' }, { low10: 0, typical: 0, high10: 1 }, 0),
      answered({ a: 'True' }, { low10: 0, typical: 2, high10: 5 }, 1),
    ];
    const fit = fitAnswers(
      request({ id: 'y', type: 'IntegerInterval' }, [yesNo('a')], answers, { model: {} }),
    );
    // The high values are left out of this comparison; what is required is that the typical 0 and
    // the typical 2 both stay where they were put.
    expect(fit.answers.map(({ fitted }) => [fitted.low10, fitted.typical])).toEqual([
      [0, 0],
      [0, 2],
    ]);
    expect(fit.alternatives.map(({ value }) => value)).not.toContain('Geometric');
  });

  // The last entry of a row is how far a fitted value may be from the stated one, as a share of
  // it. With 0.25 a stated 1000 may come back as anything from 750 to 1250; with 0 it has to be
  // met but for rounding.
  it.each<[ElicitationFitRequest['child']['type'], Partial<FitAnswer>, number]>([
    ['ContinuousInterval', { low10: 1000, typical: 2000, high10: 10_000 }, 0.4],
    ['ContinuousInterval', { low10: 1000, typical: 5000, high10: 20_000, high100: 100_000 }, 0.25],
    ['ContinuousInterval', { low10: -2, typical: 5, high10: 20 }, 0.1],
    ['IntegerInterval', { low10: 98, typical: 100, high10: 102 }, 0],
    ['IntegerInterval', { low10: 2, typical: 3, high10: 4 }, 0],
  ])('has a mean, a variance and the sign of the answers: %s %o', (type, given, off) => {
    const fit = fitAnswers(request({ id: 'y', type }, [], [answered({}, given)], { model: {} }));
    // Reads the law back from the text that `figures` writes, a name and its parameters parted by
    // a comma and a blank. A change to that form breaks this line before it reaches any of the
    // numbers. The parameters are rounded in the text, so the law is judged as a reader of the
    // text would have it.
    const [, family, texts] = /^(\w+)\((.*)\)$/.exec(fit.answers[0].fitted.distribution!)!;
    const law = lawOf(family)!;
    const parameters = lawParameters(law, texts.split(', ').map(Number));
    // An infinite or undefined mean fails this comparison too. That shuts out curves with so heavy
    // a tail that the three stated values are met but the node has no usable mean; the next line
    // does the same for the variance.
    expect(law.mean(...parameters)).toBeLessThan(1e5);
    expect(law.variance(...parameters)).toBeLessThan(1e11);
    // There may be cases at or below 0 exactly when the low value is negative. This is strict for
    // small counts: a Poisson law with mean 3 has about 5 in 100 cases at 0, so it would not do
    // for the answer 2, 3, 4.
    expect(law.cdf(0, ...parameters) > 1e-6).toBe(given.low10! < 0);
    for (const key of ['low10', 'typical', 'high10'] as const)
      expect(Math.abs(fit.answers[0].fitted[key]! / given[key]! - 1), key).toBeLessThanOrEqual(off + 1e-9);
  });

  // With `a` at `False`, `b` doubles the value from 10 to 20. The other part has a single answer,
  // 100, and no word about `b`, so its effect there can only come from the first part.
  it('gives a part the curve chosen for it, with the effects that all parts share', () => {
    const cases = [
      ['False', 'False', 10],
      ['False', 'True', 20],
      ['True', 'False', 100],
    ] as const;
    const answers = cases.map(([a, b, typical], i) =>
      answered({ a, b }, { low10: typical * 0.7, typical, high10: typical * 1.5 }, i),
    );
    // The keys are the states of the factor that parts the table. An empty entry takes over the
    // family of the model, here LogNormal, and the other one names its own.
    const partitions = { False: {}, True: { family: 'Gamma' } };
    const fit = fitAnswers(
      request({ id: 'y', type: 'ContinuousInterval' }, [yesNo('a'), yesNo('b')], answers, {
        model: { family: 'LogNormal' },
        partitionBy: ['a'],
        partitions,
        predictAt: [{ a: 'True', b: 'True' }],
      }),
    );
    expect(fit.partitions!.map(({ family }) => family)).toEqual(['LogNormal', 'Gamma']);
    expect(fit.answers.map(({ id }) => id)).toEqual(['a1', 'a2', 'a3']);
    // 100 times the doubling seen in the other part. The effect has to carry over although the two
    // parts use different curves.
    expect(fit.predictions![0].fitted.typical).toBeCloseTo(200, 1);
  });

  // The range is 2 wide in the first case and 20 in the second. One spread for both cases could
  // not give high values of 11 and 30, so the spread must have an effect of `a` in it.
  it('lets the spread change with the factors named for it', () => {
    const answers = [
      answered({ a: 'False' }, { low10: 9, typical: 10, high10: 11 }, 0),
      answered({ a: 'True' }, { low10: 10, typical: 20, high10: 30 }, 1),
    ];
    const model = { family: 'Normal', spread: 'byParents' as const, spreadParents: ['a'] };
    const fit = fitAnswers(
      request({ id: 'y', type: 'ContinuousInterval' }, [yesNo('a')], answers, { model }),
    );
    expect(fit.answers.map(({ fitted }) => fitted.high10!)).toEqual([
      expect.closeTo(11, 3),
      expect.closeTo(30, 3),
    ]);
    // In `familyLaw`, `write` puts a spread that is the same in each case down as a number, and
    // one that depends on factors as `exp(...)` of a sum. The text thus shows that the factor has
    // reached the written expression and not just the figures.
    expect(fit.expression).toContain('exp(');
  });

  it('refuses a family that cannot give the answers, in words', () => {
    const answers = [answered({}, { low10: -2, typical: -1, high10: 3 })];
    // Gives back a function and does not run the fit yet, because `toThrow` has to make the call
    // itself to catch the error.
    const ask = (family: string) => () =>
      fitAnswers(request({ id: 'y', type: 'ContinuousInterval' }, [], answers, { model: { family } }));
    expect(ask('Gamma')).toThrow('Gamma is for values above 0; an answer is not.');
    // Neither the node nor the model states any ends here, so this refusal comes from what is left
    // out of the request and not from the answers.
    expect(ask('Beta')).toThrow('Beta needs the lowest and the highest possible value.');
  });
});

describe('answers that say too little or too much', () => {
  it.each<ElicitationFitRequest['child']>([
    { id: 'y', type: 'Boolean', states: ['False', 'True'] },
    { id: 'y', type: 'Ranked', states: ['Low', 'High'] },
    { id: 'y', type: 'ContinuousInterval' },
  ])('asks for everything while a $type node has no answer', (child) => {
    // Even without answers the fit returns a result and doesn't throw. A prediction is asked for
    // on purpose: it must be left out of the list and not be filled with a guess.
    const fit = fitAnswers(request(child, [yesNo('a')], [], { table: true, predictAt: [{ a: 'True' }] }));
    expect(fit).toMatchObject({ status: 'underdetermined', expression: null, predictions: [] });
    // The usual case is asked about first, and after it the single change. This order is what a
    // user is led through, so the comparison is one of ordered lists.
    expect(fit.missing.map(({ config }) => config)).toEqual([{ a: 'False' }, { a: 'True' }]);
  });

  const parents = [yesNo('a'), graded('g')];
  const chance = (p: number) => ({ probabilities: [1 - p, p] });
  const usual = { a: 'False', g: 'Low' };

  // `g` has been told at `Low` and `High` and `a` at `False` only. Open are the effect of `a` and
  // that of `Medium`, and each needs one question that changes a single factor from the usual
  // case.
  it('names the question that would pin each open effect down, and fills the cells that are known', () => {
    const answers = [answered(usual, chance(0.1)), answered({ ...usual, g: 'High' }, chance(0.4), 1)];
    const fit = fitAnswers(
      request({ ...fault, states: ['False', 'True'] }, parents, answers, { table: true }),
    );
    expect(fit).toMatchObject({ status: 'underdetermined', expression: null });
    expect(fit.missing.map(({ config }) => config)).toEqual([
      { a: 'True', g: 'Low' },
      { a: 'False', g: 'Medium' },
    ]);
    const [, second] = fit.table!.probabilities;
    // The columns run through `g` first and then through `a`. Known are the first and the third,
    // the two that were answered; the last three all have `a` at `True`, whose effect is open, so
    // they stay empty.
    expect(second.map((cell) => cell !== null)).toEqual([true, false, true, false, false, false]);
    expect(fit.table!.partial).toBe(true);
  });

  // The first two answers give 0.3 and 0.5 for the same case. The third gives 0.1 with `a` at
  // `True`, which lies below both, so it goes against an increasing effect whichever of them is
  // believed.
  it('reports two answers for one case, and an effect that goes against what was said', () => {
    const answers = [
      answered(usual, chance(0.3)),
      answered(usual, chance(0.5), 1),
      answered({ ...usual, a: 'True' }, chance(0.1), 2),
    ];
    const fit = fitAnswers(
      request({ ...fault, states: ['False', 'True'] }, [parents[0]], answers, {
        model: { link: 'logit' },
        constraints: [{ parent: 'a', direction: 'increasing' }],
      }),
    );
    expect(fit.status).toBe('infeasible');
    expect(fit.conflicts.map((conflict) => conflict.answers)).toEqual([['a1', 'a2'], ['a3']]);
  });

  // Without `b`, `a` lowers the share from 0.2 to 0.1, while with `b` it raises it from 0.45 to
  // 0.97. An interaction is allowed, so the effect may differ between the two, and only the pair
  // without `b` goes against the constraint. `a2` is the answer of that pair in which `a` is
  // moved.
  it('blames only the answer that goes against what was said, not one that a second factor turns round', () => {
    const given: [string, string, number][] = [
      ['False', 'False', 0.2],
      ['True', 'False', 0.1],
      ['False', 'True', 0.45],
      ['True', 'True', 0.97],
    ];
    const fit = fitAnswers(
      request(
        { ...fault, states: ['False', 'True'] },
        [yesNo('a'), yesNo('b')],
        given.map(([a, b, p], i) => answered({ a, b }, chance(p), i)),
        {
          model: { link: 'logit' },
          interactions: [{ parents: ['a', 'b'] }],
          constraints: [{ parent: 'a', direction: 'increasing' }],
        },
      ),
    );
    expect(fit.conflicts.map((conflict) => conflict.answers)).toEqual([['a2']]);
  });

  // Each factor alone takes the odds from 1/9 to 3/7, a factor of 27/7. Both together would give
  // odds of about 1.65, a share of 0.62, against the 0.05 that was said. Each answer has high
  // confidence, so it isn't a lower weight that singles the fourth one out.
  it('marks the answer that the others contradict, and proposes to ask about the two factors together', () => {
    const pair = [yesNo('a'), yesNo('b')];
    const given: [string, string, number][] = [
      ['False', 'False', 0.1],
      ['True', 'False', 0.3],
      ['False', 'True', 0.3],
      ['True', 'True', 0.05],
    ];
    const answers = given.map(([a, b, p], i) => answered({ a, b }, { ...chance(p), confidence: 'high' }, i));
    const fit = fitAnswers(
      request({ ...fault, states: ['False', 'True'] }, pair, answers, { model: { link: 'logit' } }),
    );
    expect(fit.answers[3].outside).toBe(true);
    expect(fit.suggestions).toMatchObject([{ kind: 'interaction', parents: ['a', 'b'] }]);
  });

  describe('a check that the other answers contradict', () => {
    // The names differ from the ids so that the messages can be checked for using names, as people
    // read them.
    const [wind, ice] = [
      { ...yesNo('a'), name: 'Wind' },
      { ...yesNo('b'), name: 'Ice', labels: ['No', 'Yes'] },
    ];
    // The order is the usual case, `a` alone, `b` alone and both, which is not the order of the
    // table's columns. The tests that use this list give `a` and `b` the same value where they
    // compare with a table.
    const cases = [usual, { a: 'True' }, { b: 'True' }, { a: 'True', b: 'True' }].map((moved) => ({
      a: 'False',
      b: 'False',
      ...moved,
    }));
    const node = { ...fault, states: ['False', 'True'] };
    const joint = 'The effect of Wind seems to depend on Ice: ask about the two together.';

    it('is told, and leaves the single changes as they were said', () => {
      const given = [0.05, 0.2, 0.2, 0.01].map((p, i) => answered(cases[i], chance(p), i));
      const fit = fitAnswers(request(node, [wind, ice], given, { model: { link: 'logit' }, table: true }));
      expect(fit.answers.map(({ outside }) => outside)).toEqual([false, false, false, true]);
      expect(fit.suggestions.map(({ message }) => message)).toEqual([joint]);
      // The odds are 1/19 in the usual case and 1/4 with either factor, so each multiplies them by
      // 19/4. Both together give 19/16, a share of 19/35 or about 0.54. The check of 0.01 has not
      // pulled any of these numbers towards itself.
      const whole = [0.05, 0.2, 0.2, 19 / 35].map((p) => expect.closeTo(p, 4));
      expect(fit.table!.probabilities[1]).toEqual(whole);
      // Asked about together, the two hold every answer.
      const interactions = [{ parents: ['a', 'b'] as [string, string] }];
      const joined = fitAnswers(request(node, [wind, ice], given, { interactions }));
      expect(joined.answers.some(({ outside }) => outside)).toBe(false);
    });

    it('is told for a number too', () => {
      // Each factor adds 20 to the usual 10, so both should make 50, and the check says 30. Had
      // the effects been multiplied, the fit would have shown 90.
      const given = [10, 30, 30, 30].map((typical, i) =>
        answered(cases[i], { low10: typical * 0.7, typical, high10: typical * 1.4 }, i),
      );
      const fit = fitAnswers(
        request({ id: 'y', type: 'ContinuousInterval' }, [wind, ice], given, { model: {} }),
      );
      expect(fit.answers.map(({ outside }) => outside)).toEqual([false, false, false, true]);
      expect(fit.answers.map(({ fitted }) => Math.round(fitted.typical!))).toEqual([10, 30, 30, 50]);
      expect(fit.suggestions.map(({ message }) => message)).toContain(joint);
    });

    // The first three answers alone settle the curve and its effects. The written expression must
    // be the same to the letter with and without the fourth, which is a stronger demand than like
    // figures.
    it('has no say in the kind of curve', () => {
      const given = [2000, 5000, 6000, 200].map((typical, i) =>
        answered(cases[i], { low10: typical / 2, typical, high10: typical * 5 }, i),
      );
      const fitted = (answers: FitAnswer[]) =>
        fitAnswers(request({ id: 'y', type: 'ContinuousInterval' }, [wind, ice], answers, { model: {} }));
      expect(fitted(given).answers[3].outside).toBe(true);
      expect(fitted(given).expression).toBe(fitted(given.slice(0, 3)).expression);
    });
  });

  it.each([
    [0.01, 0.1, 0.05, 0.14],
    [0.001, 0.02, 0.02, 0.039],
  ])('takes causes that act each on its own where these fit: %d, %d, %d, %d', (...said) => {
    // In the second row each cause leaves 0.98 of the cases free of the fault, and 0.999 are free
    // without a cause. Both together leave 0.98 * 0.98 / 0.999 = 0.9614, so a share of 0.0386,
    // close to the 0.039 that was said.
    const pair = [yesNo('a'), yesNo('b')];
    // Here `a` changes faster than `b`: index 1 has `a` alone, index 2 has `b` alone and index 3
    // has both.
    const given = said.map((p, i) =>
      answered({ a: i % 2 ? 'True' : 'False', b: i > 1 ? 'True' : 'False' }, chance(p), i),
    );
    const fit = fitAnswers(request({ ...fault, states: ['False', 'True'] }, pair, given));
    expect(fit.link).toBe('noisyOr');
    fit.answers.forEach(({ fitted }, i) => {
      // The margin is relative, because the shares are small: a fixed margin of 0.02 would let
      // 0.001 come back as twenty times as much.
      expect(Math.abs(fitted.probabilities![1] / said[i] - 1)).toBeLessThan(0.02);
    });
  });

  // The same answers are fitted with the factors in one order and in the reverse. Cases name their
  // factors, so the answers don't have to be changed for that.
  it('weighs the factors of a ranked node alike in whatever order they come', () => {
    const child = { id: 'grade', type: 'Ranked' as const, states: ['Poor', 'Fair', 'Good'] };
    const three = ['f', 'g', 'h'].map((id) => graded(id));
    // A key holds the letters of the factors that are at `High`, and the empty key is the usual
    // case. This works because each id is a single letter that can be looked up in the key.
    const said = {
      '': [0.97, 0.03, 0],
      f: [0.84, 0.16, 0],
      g: [0.02, 0.8, 0.18],
      h: [0.37, 0.63, 0],
      fgh: [0, 0.04, 0.96],
    };
    const answers = Object.entries(said).map(([high, probabilities], i) => {
      const config = Object.fromEntries(
        three.map(({ id }) => [id, high.includes(id) ? 'High' : 'Low'] as const),
      );
      return answered(config, { probabilities }, i);
    });
    // Both runs return the answers in the same order, so the flat lists of 5 times 3 shares can be
    // compared place by place.
    const [one, other] = [three, three.toReversed()].map((parents) =>
      fitAnswers(request(child, parents, answers)).answers.flatMap(({ fitted }) => fitted.probabilities!),
    );
    expect(Math.max(...one.map((share, i) => Math.abs(share - other[i])))).toBeLessThan(0.005);
  });

  // The first answer puts half of the cases at each end and none in between. A truncated Normal
  // curve, which the ranked expressions further up use, has no such dip in its middle, so no
  // choice of mean and spread comes near. The suggestion has to name that answer and not the other
  // one.
  it('says which answer no ranked function comes near', () => {
    const child = { id: 'grade', type: 'Ranked' as const, states: ['Poor', 'Fair', 'Good'] };
    const answers = [
      answered({ g: 'Low' }, { probabilities: [0.5, 0, 0.5] }),
      answered({ g: 'High' }, { probabilities: [0.1, 0.2, 0.7] }, 1),
    ];
    const { suggestions } = fitAnswers(request(child, [graded('g')], answers));
    expect(suggestions).toContainEqual(expect.objectContaining({ kind: 'handOff', answer: 'a1' }));
  });
});

describe('how two factors go together', () => {
  const pair = [yesNo('a'), yesNo('b')];
  const cases = tableCases(pair);
  const damage = { id: 'damage', type: 'Labelled' as const, states: ['none', 'light', 'heavy'] };
  const delay = { id: 'delay', type: 'ContinuousInterval' as const };
  const spills = { id: 'spills', type: 'IntegerInterval' as const };
  // A single count is the percentage of the second state, and the first gets what is left: 15
  // gives 0.85 and 0.15. With more than one count, there has to be one for each state, and they
  // should add up to 100.
  const of100 = (...counts: number[]) => ({
    probabilities: (counts.length > 1 ? counts : [100 - counts[0], ...counts]).map((count) => count / 100),
  });
  const about = (typical: number) => ({ low10: typical / 2, typical, high10: typical * 2 });
  // Leaves the low value out. `saysNone` takes a missing low value as 0, so a typical value of 0
  // is still read as a count that is usually none.
  const usually = (typical: number, high10: number) => ({ typical, high10 });

  /** In the usual case, with b, with a, with both; then what the table has with both, and the answers not held. */
  it.each<
    [
      string,
      ElicitationFitRequest['child'],
      Partial<FitAnswer>[],
      number[],
      string,
      Partial<ElicitationFitRequest>,
    ]
  >([
    ['rare causes don’t reinforce each other', fault, [0, 15, 16].map((p) => of100(p)), [71, 29], '', {}],
    [
      'nor do states that were never seen in the usual case',
      damage,
      [of100(98, 2, 0), of100(90, 8, 2), of100(80, 15, 5)],
      [74, 20, 6],
      '',
      {},
    ],
    [
      'a check that the table can hold is held',
      damage,
      [of100(98, 2, 0), of100(90, 8, 2), of100(80, 15, 5), of100(70, 22, 8)],
      [72, 21, 7],
      '',
      {},
    ],
    [
      'a protection scales, and a check beyond all reach changes nothing',
      fault,
      [10, 5, 40, 80].map((p) => of100(p)),
      [76, 24],
      'a4',
      {},
    ],
    [
      'a check far off in proportion is told',
      fault,
      [0.1, 2, 2, 0.1].map((p) => of100(p)),
      [96, 4],
      'a4',
      {},
    ],
    ['odds multiply where the check says so', fault, [5, 20, 20, 54].map((p) => of100(p)), [46, 54], '', {}],
    [
      'they do when it is set',
      fault,
      [5, 20, 20].map((p) => of100(p)),
      [46, 54],
      '',
      { model: { link: 'logit' } },
    ],
    [
      'a part is one more factor',
      fault,
      [0, 15, 16, 28].map((p) => of100(p)),
      [72, 28],
      '',
      { partitionBy: ['a'], partitions: { False: { effects: 'shared' }, True: { effects: 'shared' } } },
    ],
    ['amounts add', delay, [1, 15, 10].map(about), [24], '', {}],
    [
      'a curve picked for amounts scales',
      delay,
      [1, 15, 10].map(about),
      [150],
      '',
      { model: { family: 'LogNormal' } },
    ],
    ['counts add', spills, [usually(0, 1), usually(4, 7), usually(3, 6)], [7], '', {}],
  ])('%s', (_, child, given, both, told, more) => {
    // The first three answers are the usual case and the single changes. A fourth, where there is
    // one, is marked as a check, which the fit may leave unheld and report.
    const answers = given.map((each, i) =>
      answered(cases[i], { ...each, role: i > 2 ? 'check' : 'effect' }, i),
    );
    // Only the case with both factors moved is predicted, as that is where the ways of joining
    // effects part. For shares of 0, 15 and 16 in 100, causes that act each on its own give 1 -
    // 0.85 * 0.84, or 29 in 100. Amounts of 1, 15 and 10 add to 24, but multiply to 150 with a
    // LogNormal.
    const fit = fitAnswers(request(child, pair, answers, { predictAt: [cases[3]], ...more }));
    const { probabilities, typical } = fit.predictions![0].fitted;
    // Nodes with states are compared in whole percent for each state, numeric ones by their
    // typical value alone.
    expect((probabilities?.map((p) => p * 100) ?? [typical!]).map(Math.round)).toEqual(both);
    // Joins the ids of the answers that are not held, so an empty text means that the table holds
    // them all.
    expect(fit.answers.flatMap(({ id, outside }) => (outside ? id : [])).join()).toBe(told);
  });

  it('asks about the one case that decides, where it matters', () => {
    const ask = (given: Partial<FitAnswer>[], more: Partial<ElicitationFitRequest> = {}) =>
      nextQuestion(
        request(
          fault,
          pair,
          given.map((each, i) => answered(cases[i], each, i)),
          more,
        ),
      );
    // Three answers leave open how the two causes go together. The question is the case with both,
    // and it comes with the result of either reading: 29 in 100 from the current fit and 97 from
    // the other.
    const undecided = ask([0, 15, 16].map((p) => of100(p)))!;
    expect(undecided.config).toEqual(cases[3]);
    const { fitted, possible } = undecided.undecided!;
    expect([fitted, possible].map(({ probabilities }) => Math.round(probabilities![1] * 100))).toEqual([
      29, 97,
    ]);
    expect(ask([0, 15, 16, 30].map((p) => of100(p)))).toBeNull();
    // Nothing is asked here although no check was given. Causes that act each on its own give
    // about 40.6 in 100, and odds that multiply give about 41.4, so the answer would hardly change
    // the table.
    expect(ask([30, 35, 36].map((p) => of100(p)))).toBeNull();
    // A link that was set by hand leaves nothing to decide, so the same three answers that led to
    // a question above lead to none.
    expect(
      ask(
        [0, 15, 16].map((p) => of100(p)),
        { model: { link: 'logit' } },
      ),
    ).toBeNull();
  });

  it('tells an effect that goes against what was said of it, whichever way they go together', () => {
    // The second case is the one with `b` moved, and it raises the share from 5 to 20 in 100. That
    // contradicts the constraint for each of the three links, so the status must not depend on
    // which one is used.
    const answers = [5, 20, 20].map((p, i) => answered(cases[i], of100(p), i));
    const constraints = [{ parent: 'b', direction: 'decreasing' as const }];
    for (const link of ['auto', 'logit', 'noisyOr'])
      expect(fitAnswers(request(fault, pair, answers, { constraints, model: { link } })).status).toBe(
        'infeasible',
      );
  });

  it('takes the state that raises the node for a cause, whatever it is called', () => {
    const leak = { ...yesNo('leak'), labels: ['Yes', 'No'] };
    // The state named `False` has the higher share, 40 against 10 in 100, and it is also the
    // reference and the one labelled `Yes`. Neither name, label nor reference may decide which
    // state is the cause.
    const answers = [40, 10].map((p, i) => answered({ leak: leak.states![i] }, of100(p), i));
    const fit = fitAnswers(request(fault, [leak], answers, { model: { link: 'noisyOr' }, table: true }));
    expect(fit.table!.probabilities[1]).toEqual([expect.closeTo(0.4, 6), expect.closeTo(0.1, 6)]);
    // With 0.1 as the share without the cause, 0.9 of the cases are left. The cause takes a third
    // of these, 0.3, and so brings the share to 0.4.
    expect(fit.terms[1]).toMatchObject({ parent: 'leak', state: 'False', value: expect.closeTo(1 / 3, 6) });
  });
});

describe('what an expert tells by single changes and a check', () => {
  /** Answers by the factors moved, such as "a+b", and "" for the usual case. */
  function told(
    child: ElicitationFitRequest['child'],
    said: Record<string, Partial<FitAnswer>>,
    more: Partial<ElicitationFitRequest> = {},
  ) {
    // The factors are read off the keys, in the order in which they first appear. Splitting the
    // empty key gives one empty name, which has to be filtered out, or the usual case would add a
    // factor without an id.
    const factors = [...new Set(Object.keys(said).flatMap((key) => key.split('+')))]
      .filter(Boolean)
      .map(yesNo);
    const caseOf = (key: string) =>
      Object.fromEntries(factors.map(({ id }) => [id, key.split('+').includes(id) ? 'True' : 'False']));
    const answers = Object.entries(said).map(([key, given], i) => answered(caseOf(key), given, i));
    // Predictions are asked for each combination of the factors, so that `at` can look up cases
    // that nobody answered. Their number doubles with each factor: five factors make 32. A test
    // that passes its own `predictAt` would take that away from `at`.
    const fit = fitAnswers(request(child, factors, answers, { predictAt: tableCases(factors), ...more }));
    const at = (key: string) =>
      fit.predictions!.find(({ config }) => isDeepStrictEqual(config, caseOf(key)))!.fitted;
    // Gives back the keys of the answers that are not held, by their index. The keys are texts
    // without digits, so an object keeps them in the order in which they were written.
    const notHeld = fit.answers.flatMap(({ outside }, i) => (outside ? Object.keys(said)[i] : []));
    return { fit, at, notHeld };
  }
  const of100 = (said: Record<string, number>) =>
    Object.fromEntries(
      Object.entries(said).map(([key, p]) => [key, { probabilities: [1 - p / 100, p / 100] }]),
    );
  const raising = (...ids: string[]) => ids.map((parent) => ({ parent, direction: 'increasing' as const }));

  it.each<[string, Record<string, number>, string[], Record<string, number>]>([
    [
      'what changes nothing in the usual case has no effect',
      { '': 0, a: 5, b: 10, c: 20, d: 0, 'a+b+c+d': 50 },
      [],
      { 'b+c': 34, 'b+c+d': 34 },
    ],
    [
      'what only two bring about together is told, and given to no other pair',
      { '': 0, a: 0, b: 0, c: 0, 'a+b': 40 },
      ['a+b'],
      { 'b+c': 0, 'a+c': 0 },
    ],
    [
      'what prevents shows beside a cause only',
      { '': 0, a: 30, b: 20, c: 0, 'a+c': 3 },
      [],
      { 'a+c': 3, 'b+c': 2 },
    ],
    ['causes of what is seldom missing add up too', { '': 95, a: 80, b: 85 }, [], { 'a+b': 72 }],
  ])('%s', (_, said, notHeld, table) => {
    const found = told(fault, of100(said));
    expect(found.notHeld).toEqual(notHeld);
    // Where `a` alone gives 30 in 100 and `a` with `c` gives 3, `c` leaves a tenth. It does the
    // same to the 20 of `b`, which makes 2. In the row that starts at 95, what is missing grows
    // from 5 to 20 and 15, and both together leave 0.8 * 0.85 / 0.95, or 72 in 100.
    for (const [key, share] of Object.entries(table))
      expect(Math.round(100 * found.at(key).probabilities![1]), key).toBe(share);
  });

  // The third state has a share of 0 in each answer. A state without any cases has no finite
  // logarithm of its share, and the test makes sure that it doesn't spoil the effects on the other
  // states.
  it('is not disturbed by a state that never comes', () => {
    const flood = { id: 'flood', type: 'Labelled' as const, states: ['none', 'low', 'never', 'high'] };
    const of = (low: number, high: number) => ({ probabilities: [1 - low - high, low, 0, high] });
    const said = { '': of(0.02, 0.07), a: of(0.08, 0.22), b: of(0.07, 0.17), 'a+b': of(0.26, 0.37) };
    const { notHeld, at } = told(flood, said);
    expect(notHeld).toEqual([]);
    // The expert said 0.26 for this state with both factors moved, so the bound asks for most of
    // that and not for an exact hit.
    expect(at('a+b').probabilities![1]).toBeGreaterThan(0.2);
  });

  it('is judged by what was said of the directions, but never bent to it', () => {
    // The five causes, each acting on its own, leave about 0.839 of the cases, so their joint
    // share is 16 in 100, just as the check says. Nothing goes against the stated directions, and
    // nothing is left unheld.
    const causes = of100({ '': 0.5, a: 3, b: 5, c: 1, d: 8, e: 2, 'a+b+c+d+e': 16 });
    const all = told(fault, causes, { constraints: raising('a', 'b', 'c', 'd', 'e') });
    expect([all.fit.status, all.notHeld]).toEqual(['fitted', []]);
    const queue = { id: 'queue', type: 'Labelled' as const, states: ['short', 'medium', 'long'] };
    // The middle state falls from 0.6 to 0.2, yet the queue does get longer: the share of at least
    // `medium` rises from 0.9 to 0.95 and that of `long` from 0.3 to 0.75. A direction must be
    // judged by such sums and not state by state.
    const strike = { '': { probabilities: [0.1, 0.6, 0.3] }, a: { probabilities: [0.05, 0.2, 0.75] } };
    expect(told(queue, strike, { constraints: raising('a') }).fit.status).toBe('exact');
    const { fit } = told(fault, of100({ '': 20, a: 5 }), { constraints: raising('a') });
    expect(fit.conflicts).toEqual([{ message: 'These answers go against “a raises it”.', answers: ['a2'] }]);
  });

  it('may be an amount that is none without a cause, or spreads further with one', () => {
    const loss = { id: 'loss', type: 'ContinuousInterval' as const, bounds: [0, 1000] as [number, number] };
    const about = (low10: number, typical: number, high10: number) => ({ low10, typical, high10 });
    // In the usual case all three values are 0, a range without any width and without a logarithm.
    // It has to come back as plain zeros while the case with the cause keeps its typical 50.
    const none = told(loss, { '': about(0, 0, 0), a: about(10, 50, 200) });
    expect(none.notHeld).toEqual([]);
    expect(none.at('')).toMatchObject({ low10: 0, typical: 0, high10: 0 });
    expect(none.at('a').typical).toBeCloseTo(50, 3);
    // The usual case and `b` have ranges of a tenth to either side, while `a` spreads from a tenth
    // of its typical value to ten times it. A single spread would have to widen the first two or
    // narrow the last, so the fit lets it change with `a` and says so in a message.
    const wide = told(loss, { '': about(9, 10, 11), a: about(10, 100, 1000), b: about(18, 20, 22) });
    expect(wide.notHeld).toEqual([]);
    expect(wide.fit.messages[0]).toBe('The spread changes with a.');
    expect([wide.at('b').high10, wide.at('a').high10].map((value) => Math.round(value!))).toEqual([22, 1000]);
  });

  it('comes to the same in any unit, also where no range says how sure an amount is', () => {
    const factors = [yesNo('a'), yesNo('b')];
    // Multiplies the stated values by the unit before the fit and divides the fitted ones by it
    // afterwards. Four significant digits are kept, so that rounding in the arithmetic can't make
    // the two lists differ.
    const fittedIn = (unit: number) => {
      const answers = tableCases(factors).map((config, i) => {
        // The second and the third case have a range; the first and the last have only a typical
        // value. For those the fit has to assume how sure they are, and an assumption in absolute
        // numbers would change with the unit.
        const [typical, low10, high10] = [[0.5], [0.6, 0.4, 0.9], [8, 4, 14], [6]][i];
        return answered(
          config,
          { typical: typical * unit, ...(low10 && { low10: low10 * unit, high10: high10 * unit }) },
          i,
        );
      });
      const fit = fitAnswers(request({ id: 'y', type: 'ContinuousInterval' }, factors, answers));
      return fit.answers.map(({ fitted }) => (fitted.typical! / unit).toPrecision(4));
    };
    expect(fittedIn(1000)).toEqual(fittedIn(1));
  });
});

describe('factors that are numbers', () => {
  const number = (id: string, low: number, high: number): FitFactor => ({
    id,
    type: 'ContinuousInterval',
    reference: (low + high) / 2,
    range: [low, high],
    shape: 'auto',
  });
  /** The usual case, each factor alone at its other values, and all of them at both ends. */
  const casesOf = (factors: FitFactor[]) => {
    const usual = Object.fromEntries(factors.map(({ id, reference }) => [id, reference]));
    // Numbers are asked about at both ends of their range, factors with states at each state but
    // the first, which is the usual one in the factors used here.
    const others = factors.map(({ range, states = [] }) => range ?? states.slice(1));
    const alone = factors.flatMap(({ id }, i) => others[i].map((value) => ({ ...usual, [id]: value })));
    const ends = [0, -1].map((end) =>
      Object.fromEntries(factors.map(({ id }, i) => [id, others[i].at(end)!])),
    );
    // The order is fixed, and tests cut the list by position. Two numeric factors make 7 cases:
    // the usual one, four with a single change, then both at their low and both at their high
    // ends.
    return [usual, ...alone, ...ends];
  };
  const about = (typical: number, width = 0.1) => ({
    low10: typical * (1 - width),
    typical,
    high10: typical * (1 + width),
  });
  /** The typical value that the written expression gives in a case. */
  const written = (expression: string, config: ElicitationCase) => {
    // Expects the expression to be one call of a law. Its arguments are worked out with the
    // factors of the case as names, so this path goes through the text alone and can show where
    // the text and the fitted figures differ.
    const call = parseFormula(expression) as FormulaCall;
    const law = lawOf(call.name)!;
    const given = call.args.map((argument) => Number(evaluateFormula(argument, config)));
    return law.quantile(0.5, ...lawParameters(law, given));
  };

  // Each row gives a range for the two numbers and the function that the answers follow. The fit
  // sees the answers only and is tested against the function in cases it was not told.
  it.each<[string, [number, number], (price: number, volume: number, sale: boolean) => number]>([
    ['multiply', [20, 60], (price, volume) => 3 * price * volume],
    ['multiply, and come to nothing at 0', [0, 100], (price, volume) => price * volume],
    ['multiply, one of them with a fixed part', [0, 100], (price, volume) => (50 + price) * volume],
    ['divide', [20, 60], (price, volume, sale) => (((sale ? 2 : 1) * price) / volume) * 100],
    ['add up', [0, 100], (price, volume) => 20 + 10 * price + volume],
    ['add up, one of them falling', [0, 100], (price, volume) => 500 + 3 * price - 2 * volume],
    ['add up, and a sale scales them', [0, 100], (p, v, sale) => (50 + 3 * p + v) * (sale ? 0.7 : 1)],
  ])('%s', (_, [low, high], truth) => {
    const factors = [number('price', low, high), number('volume', low, high), yesNo('sale')];
    const truthAt = ({ price, volume, sale }: ElicitationCase) =>
      truth(Number(price), Number(volume), sale === 'True');
    const answers = casesOf(factors).map((config, i) => answered(config, about(truthAt(config)), i));
    // Both points lie inside the range and move the numbers in opposite directions. For 20 to 60
    // they are a price of 32 with a volume of 48 and no sale, and a price of 52 with a volume of
    // 28 and a sale. The expert was asked about neither.
    const between = [0.3, 0.8].map((share) => ({
      price: low + share * (high - low),
      volume: high - share * (high - low),
      sale: share > 0.5 ? 'True' : 'False',
    }));
    const fit = fitAnswers(
      request({ id: 'y', type: 'ContinuousInterval' }, factors, answers, { predictAt: between }),
    );
    expect(fit.answers.filter(({ outside }) => outside)).toEqual([]);
    fit.predictions!.forEach(({ config, fitted }) => {
      // Quotients are compared with 1, so the margin is half a percent whatever the size of the
      // value. The next line holds the written expression to the fitted figure much more closely,
      // since both stand for the same fit.
      expect(fitted.typical! / truthAt(config)).toBeCloseTo(1, 2);
      expect(written(fit.expression!, config) / fitted.typical!).toBeCloseTo(1, 4);
    });
  });

  it.each<[string, 'ContinuousInterval' | 'IntegerInterval', number[], number[]]>([
    ['raise an amount that is usually none', 'ContinuousInterval', [0, 0, 10, 0, 20], [0, 30, 20]],
    ['raise a count that is usually none', 'IntegerInterval', [0, 0, 10, 0, 20], [0, 30, 20]],
    ['take away more than there is', 'ContinuousInterval', [100, 40, 300, 30, 400], [12, 600, 160]],
  ])('%s: what raises it adds up, and what lowers it scales it', (_, type, typical, [low, high, between]) => {
    const factors = [number('rain', 0, 100), number('wind', 0, 100)];
    const cases = casesOf(factors);
    // The typical values follow the order of `casesOf`: the usual case, rain at 0 and at 100, wind
    // at 0 and at 100, then both at 0 and both at 100. In the last row a usual 100 falls to 40 and
    // to 30, so both leave 100 * 0.4 * 0.3 = 12. Raised to 300 and to 400, it gains 200 and 300
    // and comes to 600.
    const said = [...typical, low, high].map((value, i) => answered(cases[i], about(value), i));
    // Also before he is asked about both together.
    for (const answers of [said.slice(0, 5), said]) {
      // The first five answers contain single changes only, so the joint cases are predicted from
      // them in the first round. The added case has the rain low and the wind high: in the last
      // row the 400 is scaled by 0.4 and gives 160.
      const predictAt = [...cases.slice(5), { rain: 0, wind: 100 }];
      const { predictions } = fitAnswers(request({ id: 'y', type }, factors, answers, { predictAt }));
      const fitted = predictions!.map((each) => each.fitted.typical);
      expect(fitted).toEqual([low, high, between].map((value) => expect.closeTo(value, 1)));
    }
  });

  it('may make a fixed function of them a product', () => {
    const factors = [number('price', 10, 40), number('volume', 10, 40)];
    // A fixed function has no spread, so the answers state one `value` and no range.
    const answers = casesOf(factors).map((config, i) =>
      answered(config, { value: Number(config.price) * Number(config.volume) }, i),
    );
    const fit = fitAnswers(
      request({ id: 'y', type: 'ContinuousInterval' }, factors, answers, { model: { family: 'function' } }),
    );
    expect(fit.answers.filter(({ outside }) => outside)).toEqual([]);
    // The function is the first argument of the written call. It is worked out for numbers that no
    // answer contains, where the product is 12 * 30 = 360.
    const { args } = parseFormula(fit.expression!) as FormulaCall;
    expect(evaluateFormula(args[0], { price: 12, volume: 30 })).toBeCloseTo(360, 3);
  });

  it('tells where two of them need a joint effect, and holds it once it is asked about', () => {
    const factors = [number('price', 10, 40), number('volume', 10, 40)];
    const [price, volume] = factors.map(({ range }) => range!);
    const pairs = price.flatMap((p) => volume.map((v) => ({ price: p, volume: v })));
    // At the usual price of 25 the volume has no effect, so the single changes show none. At a
    // price of 40 a volume of 40 gives 2600, and at a price of 10 it gives 1400. Such a change of
    // sign can't be had from one effect for each factor.
    const truthAt = ({ price, volume }: ElicitationCase) => 2000 + (Number(price) - 25) * Number(volume);
    const said = (cases: ElicitationCase[]) =>
      cases.map((config, i) => answered(config, about(truthAt(config), 0.05), i));
    const node = { id: 'y', type: 'ContinuousInterval' as const };
    const alone = fitAnswers(request(node, factors, said(casesOf(factors))));
    expect(alone.suggestions).toMatchObject([{ kind: 'interaction', parents: ['price', 'volume'] }]);
    const joint = { interactions: [{ parents: ['price', 'volume'] as [string, string] }] };
    // Keeps the usual case and the four single changes and adds the four corners. The last two
    // cases of `casesOf` are cut off because they are corners as well and would be answered twice.
    const all = [...casesOf(factors).slice(0, 5), ...pairs];
    const together = fitAnswers(request(node, factors, said(all), joint));
    expect(together.answers.filter(({ outside }) => outside)).toEqual([]);
  });

  it('bend where the expert was asked, unless a simpler shape holds his answers', () => {
    const speed = { ...number('speed', 0, 40), reference: 20 };
    // The shares go down, up and down again, so neither a line nor a single bend goes through all
    // four points.
    const points = [
      [0, 0.3],
      [20, 0.1],
      [25.9, 0.6],
      [40, 0.2],
    ];
    const answers = points.map(([x, p], i) => answered({ speed: x }, { probabilities: [1 - p, p] }, i));
    // A line may be sketched before anything is said of the usual value.
    for (const reference of [20, 30]) {
      // The second usual value, 30, is one that no answer covers. The fit must hold the four
      // points all the same and not call for an answer in the usual case first.
      const { answers: fitted, status } = fitAnswers(request(fault, [{ ...speed, reference }], answers));
      expect(status).toBe('exact');
      expect(fitted.map((each) => each.fitted.probabilities![1])).toEqual(
        points.map(([, p]) => expect.closeTo(p, 6)),
      );
    }
  });

  it('give the same table in any unit, theirs or that of the answers', () => {
    // One argument changes the unit of the answers and the other that of the factor. The result is
    // divided by the unit of the answers again, so the same three numbers are expected for each
    // pair.
    const tableIn = (unit: number, ofFactor: number) => {
      const demand = number('demand', 0, 100 * ofFactor);
      // The values belong to a demand of 50, 0 and 100 in this order, and only the first has a
      // range. Since one of them is negative, the effects can't be fitted on the logarithm of the
      // value.
      const answers = [2, -3, 2.5].map((typical, i) => {
        const range = i ? {} : { low10: -1 * unit, high10: 5 * unit };
        return answered({ demand: [50, 0, 100][i] * ofFactor }, { typical: typical * unit, ...range }, i);
      });
      const { answers: fitted } = fitAnswers(
        request({ id: 'growth', type: 'ContinuousInterval' }, [demand], answers),
      );
      return fitted.map((each) => Number((each.fitted.typical! / unit).toFixed(3)));
    };
    for (const [unit, ofFactor] of [
      [1, 1],
      [0.01, 1],
      [1e6, 1e-6],
      [1e-6, 1e6],
    ])
      expect(tableIn(unit, ofFactor)).toEqual([2, -3, 2.5]);
  });
});

describe('how sure an answer is', () => {
  const boxes = { id: 'boxes', type: 'IntegerInterval' as const };
  // Each row of three numbers is one state of the single factor, so there can be at most two rows.
  const fitted = (said: number[][], family = 'auto') =>
    fitAnswers(
      request(
        boxes,
        [yesNo('storm')],
        said.map(([low10, typical, high10], i) =>
          answered({ storm: ['False', 'True'][i] }, { low10, typical, high10 }, i),
        ),
        { model: { family } },
      ),
    ).answers;

  // One answer is 8 wide and the other 55. If both had to share one relative spread, the sure one
  // would be widened for the sake of the other; the bounds of 11 and 40 keep them apart.
  it('stays, beside a count that is less sure', () => {
    const [sure, other] = fitted([
      [6, 10, 14],
      [5, 20, 60],
    ]);
    expect([sure.outside, other.outside]).toEqual([false, false]);
    expect(sure.fitted.high10! - sure.fitted.low10!).toBeLessThan(11);
    expect(other.fitted.high10! - other.fitted.low10!).toBeGreaterThan(40);
  });

  // The range reaches 10 below the typical value and 50 above it. A curve that leans less can't
  // have both ends right, so the test asks only that the answer counts as held and that at least
  // three quarters of its width of 60 are kept.
  it('is held by a curve that leans less far to one side, where no other leans further', () => {
    const said = answered({}, { low10: 90, typical: 100, high10: 150 });
    const [{ fitted, outside }] = fitAnswers(
      request({ id: 'cost', type: 'ContinuousInterval' }, [], [said]),
    ).answers;
    expect(outside).toBe(false);
    expect(fitted.high10! - fitted.low10!).toBeGreaterThan(45);
  });

  it('is lost where the range in the table is far wider or narrower, and that is told', () => {
    // The spread of a Poisson law follows from its mean. At 50 the middle eight tenths are about
    // 18 wide, roughly 41 to 59. A stated width of 12 is near enough to count as held, while 4 and
    // 70 are not.
    const outside = (range: number[]) => fitted([range, range], 'Poisson').map((each) => each.outside);
    expect(outside([44, 50, 56])).toEqual([false, false]);
    expect(outside([48, 50, 52])).toEqual([true, true]);
    expect(outside([20, 50, 90])).toEqual([true, true]);
  });
});

describe('a curve near the end of its scale', () => {
  const single = (child: ElicitationFitRequest['child'], given: Partial<FitAnswer>, family = 'auto') =>
    fitAnswers(request(child, [], [answered({}, given)], { model: { family } }));

  it('has the rare high values of a count that is usually none', () => {
    const spills = { id: 'spills', type: 'IntegerInterval' as const };
    // No low value is given and the typical one is 0, so the fit has to go by the high value
    // alone, as `upperOfNone` does with 9 in 10 cases.
    for (const high10 of [2, 5, 20]) {
      const [{ fitted, outside }] = single(spills, { typical: 0, high10 }).answers;
      expect([fitted.typical, fitted.high10, outside]).toEqual([0, high10, false]);
    }
    // The third number is what the fit gives for the value that 1 in 100 cases exceed. With 5 and
    // 10 stated it comes out at 13, so the rarer value gives way there and the high one is kept.
    // In the first row the high value is 0, and the tail has to be found from the 10 alone.
    for (const [high10, high100, most] of [
      [0, 10, 10],
      [3, 30, 30],
      [5, 10, 13],
    ]) {
      const [{ fitted, outside }] = single(spills, { low10: 0, typical: 0, high10, high100 }).answers;
      expect([fitted.typical, fitted.high10, fitted.high100, outside]).toEqual([0, high10, most, false]);
    }
    // One that has no such tail is not taken for one that has.
    expect(single(spills, { typical: 0, high10: 20 }, 'Poisson').answers[0].outside).toBe(true);
  });

  it('says where no answer tells how many cases have none at all', () => {
    const messages = (typical: number) =>
      fitAnswers(
        request({ id: 'spills', type: 'IntegerInterval' }, [], [answered({}, { typical, high10: 6 })], {
          model: { hurdle: true },
        }),
      ).messages;
    // A typical value of 0 with a high one of 6 says something about how often there are none. A
    // typical value of 3 doesn't, so one message is expected although the request is otherwise the
    // same.
    expect([messages(0).length, messages(3).length]).toEqual([0, 1]);
  });

  it('has them in each case, beside one that is hardly ever above none', () => {
    const spills = { id: 'spills', type: 'IntegerInterval' as const };
    const factor = graded('traffic');
    // The high values go up and down again, 1, 3 and 2, along the states in order. Each case must
    // get its own, so a single trend over the states would not pass.
    const answers = [1, 3, 2].map((high10, i) =>
      answered({ traffic: factor.states![i] }, { typical: 0, high10 }, i),
    );
    expect(
      fitAnswers(request(spills, [factor], answers)).answers.map(({ fitted, outside }) => [
        fitted.typical,
        fitted.high10,
        outside,
      ]),
    ).toEqual([1, 3, 2].map((high10) => [0, high10, false]));
  });

  it('tells an answer of never or always that the table has lost', () => {
    const line = { ...amount, shape: 'linear' as const };
    const [from, to] = line.range!;
    // At the usual 10 the fault always comes, at 5 it never does, and at 40 it comes in 9 of 10
    // cases. A straight line can't rise from never to always and fall again, so each of the three
    // answers is lost, and the certain ones must be told as well.
    const answers = [line.reference, from, to].map((value, i) =>
      answered(
        { [line.id]: value },
        {
          probabilities: [
            [0, 1],
            [1, 0],
            [0.1, 0.9],
          ][i],
        },
        i,
      ),
    );
    expect(fitAnswers(request(fault, [line], answers)).answers.map(({ outside }) => outside)).toEqual([
      true,
      true,
      true,
    ]);
  });

  it.each([
    [0.01, 0.05, 0.1],
    [0.02, 0.1, 0.4],
    [0.9, 0.97, 0.99],
  ])('stays within closed ends, and never refuses a share: %d, %d, %d', (low10, typical, high10) => {
    const rate = { id: 'rate', type: 'ContinuousInterval' as const, bounds: [0, 1] as [number, number] };
    const given = { low10, typical, high10 };
    // With both ends closed, `beyond` counts the cases below 0 and above 1 against a curve. The
    // families expected here are those that take the two ends as their own limits.
    const best = single({ ...rate, closed: [true, true] }, given);
    expect(best.answers[0].fitted.high100).toBeLessThan(1);
    expect(['Beta', 'TNormal', 'BetaPert']).toContain(best.family);
    // With the upper end open, cases above 1 no longer count against a curve, so another family
    // may come out ahead, and for these answers it does.
    expect(single({ ...rate, closed: [true, false] }, given).family).not.toBe(best.family);
    for (const family of ['Beta', 'BetaPert'])
      expect(single(rate, given, family).answers[0].fitted.typical! / typical).toBeCloseTo(1, 1);
    expect(single(rate, given, 'Triangle').answers[0].outside).toBe(true);
  });

  it('goes through the expert’s points wherever they were drawn', () => {
    // The copy has a usual value of 20 and a shape that goes from point to point. The third point,
    // 25.9, is neither an end of the range nor the usual value, so the corners have to be set
    // where the answers are.
    const speed: FitFactor = { ...amount, reference: 20, range: [0, 40], shape: 'piecewise' };
    const points = [
      [0, 0.3],
      [20, 0.1],
      [25.9, 0.6],
      [40, 0.2],
    ];
    const answers = points.map(([x, p], i) => answered({ x }, { probabilities: [1 - p, p] }, i));
    const fit = fitAnswers(request(fault, [speed], answers, { predictAt: [{ x: 60 }] }));
    expect(fit.answers.map(({ fitted }) => fitted.probabilities![1])).toEqual(
      points.map(([, p]) => expect.closeTo(p, 6)),
    );
    // Beyond the last point the share stays at 0.2. Going on along the last piece, which falls
    // from 0.6 to 0.2 between 25.9 and 40, would lead below 0 at 60.
    expect(fit.predictions![0].fitted.probabilities![1]).toBeCloseTo(0.2, 6);
  });
});

describe('a table in parts', () => {
  const child = { id: 'colour', type: 'Labelled' as const, states: ['red', 'green'] };
  const parents = [yesNo('a'), yesNo('b')];
  const chance = (p: number) => ({ probabilities: [1 - p, p] });
  const fixed = { state: 'green' };

  it('shares the effects, with a baseline for each part', () => {
    const answers = [
      answered({ a: 'False', b: 'False' }, chance(0.1)),
      answered({ a: 'False', b: 'True' }, chance(0.25), 1),
      answered({ a: 'True', b: 'False' }, chance(0.5), 2),
    ];
    const partitions = { False: { effects: 'shared' as const }, True: { effects: 'shared' as const } };
    const fit = fitAnswers(request(child, parents, answers, { partitionBy: ['a'], partitions, table: true }));
    // Three answers meet three unknowns: the baseline, the part and the effect of `b`. The fourth
    // column was not answered and follows from the effect of `b` that the parts share.
    expect(fit.status).toBe('exact');
    expect(fit.partitions!.map(({ key }) => key)).toEqual(['False', 'True']);
    // Of the nine in ten that are left, b takes a sixth and the part four ninths, each by itself.
    expect(fit.table!.probabilities[1]).toEqual([0.1, 0.25, 0.5, 7 / 12].map((p) => expect.closeTo(p, 6)));
  });

  it('fits each part on its own beside a fixed one', () => {
    const answers = [
      answered({ a: 'False', b: 'False' }, chance(0.1)),
      answered({ a: 'False', b: 'True' }, chance(0.3), 1),
    ];
    // The part with a fixed state has no answers and needs none. It must not make the whole table
    // count as unfinished.
    const partitions = {
      False: { effects: 'separate' as const },
      True: { effects: 'separate' as const, fixed },
    };
    const fit = fitAnswers(request(child, parents, answers, { partitionBy: ['a'], partitions, table: true }));
    expect(fit.partitions).toMatchObject([
      { status: 'exact' },
      { expression: 'Comparative("green")', status: 'exact' },
    ]);
    // The columns with `a` at `False` come first and hold the two answers. In the other two the
    // fixed state takes the whole share, whatever `b` is.
    expect(fit.table!.probabilities[1]).toEqual([0.1, 0.3, 1, 1].map((p) => expect.closeTo(p, 6)));
  });

  it('gives a ranked node a place of its own in each part, where no other factor moves it', () => {
    const grade = { id: 'grade', type: 'Ranked' as const, states: ['Low', 'Medium', 'High'] };
    const said = [
      [0.8, 0.15, 0.05],
      [0.1, 0.3, 0.6],
    ];
    const answers = said.map((probabilities, i) =>
      answered({ a: ['False', 'True'][i] }, { probabilities }, i),
    );
    const fit = fitAnswers(request(grade, [yesNo('a')], answers, { partitionBy: ['a'], table: true }));
    expect(fit.answers.some(({ outside }) => outside)).toBe(false);
    // Looks at the highest state only, with a margin of 0.05. The two parts need quite different
    // places on the scale, as the share rises from 0.05 to 0.6, and `a` is both the only factor
    // and the one that parts the table.
    expect(fit.table!.probabilities[2]).toEqual([0.05, 0.6].map((share) => expect.closeTo(share, 1)));
  });

  it('takes every case as it was answered', () => {
    const answers = [
      answered({ a: 'True', b: 'False' }, chance(0.2)),
      answered({ a: 'False', b: 'False' }, chance(0.1), 1),
    ];
    // With each case on its own, a part is named by the states of all factors joined with a bar.
    // The fixed case thus counts as known, and of the four columns only the one with `b` alone is
    // missing.
    const everyCase = { everyCase: true, partitions: { 'True|True': { fixed } }, table: true };
    const fit = fitAnswers(request(child, parents, answers, everyCase));
    expect(fit).toMatchObject({
      everyCase: true,
      status: 'underdetermined',
      missing: [{ config: { a: 'False', b: 'True' } }],
    });
    // The answers were given in another order than the columns, so this also shows that each is
    // put in its place by its case. The open column is empty in both rows and is not worked out
    // from its neighbours.
    expect(fit.table).toEqual({
      partial: true,
      probabilities: [
        [0.9, null, 0.8, 0],
        [0.1, null, 0.2, 1],
      ],
    });
  });

  it('gives each case of a numeric node a curve of one kind, and points to the one that stands apart', () => {
    const three = [yesNo('a'), yesNo('b'), yesNo('c')];
    const answers = tableCases(three).map((config, i) => {
      // The case at index 5 has `a` and `c` at `True` and `b` at `False`. Its typical value is
      // 1000, while the others run from 10 to 17. The ranges have the same proportions throughout,
      // so it is the place alone that makes it stand apart.
      const typical = i === 5 ? 1000 : 10 + i;
      return answered(config, { low10: typical * 0.8, typical, high10: typical * 1.25 }, i);
    });
    const fit = fitAnswers(
      request({ id: 'y', type: 'ContinuousInterval' }, three, answers, { everyCase: true, model: {} }),
    );
    expect(fit.status).toBe('exact');
    // The first parameter is the logarithm of the typical value, and that of 1000 is about 6.908,
    // written with more digits as 6.90776. The curve is therefore centred on the answer itself and
    // not drawn towards the other cases.
    expect(fit.partitions![5].expression).toMatch(/^LogNormal\(6.907/);
    expect(fit.checks![0].config).toEqual(answers[5].config);
  });
});
