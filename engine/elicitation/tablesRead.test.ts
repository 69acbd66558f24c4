/*
 * Checks the ways from tables and answers to expressions, questions and regression priors by going
 * there and back. Tables are generated from known expressions, read again and compared cell by
 * cell, since the same table can be written as different formulas. The question loop feeds its own
 * answers back until nothing is left to ask. The prior tests compare the numbers inside the
 * resulting texts with values worked out by hand. The nodes declared at the top are shared between
 * tests, which spread them into new objects instead of changing them.
 */
import { isDeepStrictEqual } from 'node:util';
import { expect, it, test } from 'vitest';
import type { GlmSpec } from '../../common/document/learningTypes';
import type { FitAnswer, FitFactor } from '../../common/routes/elicitationRouteTypes';
import { gridRows } from '../document/grid';
import { decomposeTable } from './decompose';
import { expressionTable } from './expressionTable';
import { fitAnswers, tableCases } from './fit';
import { nextQuestion } from './nextQuestion';
import { regressionPriors } from './regressionPriors';
import { fitStoredTable } from './storedTable';

const colour = { id: 'colour', type: 'Labelled' as const, states: ['red', 'green', 'blue'] };
const flag: FitFactor = { id: 'a', type: 'Boolean', states: ['False', 'True'], reference: 'False' };
const size: FitFactor = { id: 'size', type: 'DiscreteReal', states: [1, 2.5, 4], reference: 1 };

it('reads a table as main effects, and gives answers that lead to the same expression', () => {
  const expression =
    'MultinomialLogit(1 - Indicator(a, "True") + 2 * Indicator(size, 4), -10 + 16 * Indicator(a, "True"))';
  const cells = expressionTable(colour, [flag, size], [expression]);
  const request = { child: colour, parents: [flag, size], probabilities: gridRows(cells, 3) };
  const fit = decomposeTable(request);
  expect(fit.residual.max).toBeLessThan(1e-6);
  // The seed becomes a list of answers once each has an id, so the second fit sees nothing of the
  // table itself.
  const answers = fit.seed.map((answer, i) => ({ ...answer, id: `a${i + 1}` }));
  const again = fitAnswers({ child: colour, parents: [flag, size], answers, model: { link: 'auto' } });
  const tables = [fit.expression!, again.expression!].map((text) =>
    expressionTable(colour, [flag, size], [text]),
  );
  expect(Math.max(...tables[0].map((cell, i) => Math.abs(cell - tables[1][i])))).toBeLessThan(1e-6);

  // Pushes one cell off the main effects, so a residual must remain. This changes the request in
  // place, and column 4 now adds up to about 1.2.
  request.probabilities[0][4] += 0.2;
  const moved = decomposeTable(request);
  expect(moved.status).toBe('fitted');
  // The index of a case in `tableCases` is its column in the table, which turns the reported
  // configuration into a column number.
  const worst = tableCases([flag, size]).findIndex((config) =>
    isDeepStrictEqual(config, moved.residual.maxConfig),
  );
  // The fitted table is compared with shares, so each column is divided by its sum first; only the
  // changed column is noticeably affected.
  const sums = request.probabilities[0].map((_, i) =>
    request.probabilities.reduce((sum, row) => sum + row[i], 0),
  );
  const changes = request.probabilities.map((row, s) =>
    row.map((cell, i) => Math.abs(cell / sums[i] - moved.table!.probabilities[s][i]!)),
  );
  // The reported maximum must be the largest difference anywhere, and the next line demands that
  // it occurs in the very column that is reported.
  expect(Math.max(...changes.flat())).toBeCloseTo(moved.residual.max, 9);
  expect(Math.max(...changes.map((row) => row[worst]))).toBeCloseTo(moved.residual.max, 9);
});

const grades = ['Low', 'Medium', 'High'];
const graded = (id: string) => ({ id, type: 'Ranked' as const, states: grades });
const yes = { id: 'tested', type: 'Boolean' as const, states: ['No', 'Yes'] };

it('finds the ranked expression behind typed numbers, or says that there is none', () => {
  const child = graded('quality');
  const parents = [graded('skill'), graded('stress'), yes];
  // Rounding to three decimals imitates typed numbers, so a column may add up to 0.999 or 1.001
  // and must still be accepted.
  const grid = (expression: string) =>
    gridRows(expressionTable(child, parents, [expression]), 3).map((row) =>
      row.map((cell) => Number(cell.toFixed(3))),
    );
  const ask = (storedTable: number[][]) => fitStoredTable({ child, parents, storedTable });
  // Weights 4, 1 and 2 precede their values. `1 - stress` runs against the grades, so the fit has
  // to find the direction of a parent as well.
  const found = ask(
    grid('TNormal(wmin(4, skill, 1, 1 - stress, 2, 0.25 + 0.5 * Indicator(tested, "True")), 0.02, 0, 1)'),
  );
  expect(found.status).toBe('fitted');
  expect(found.fitError!.maxCell, found.expression).toBeLessThan(0.03);
  expect(found.alternatives).toHaveLength(4);
  // Two parents of three grades and one of two states make 3 * 3 * 2 = 18 columns.
  expect(ask(grades.map(() => Array(18).fill(1 / 3))).status).toBe('uniformDefault');
  // The certain state turns with the column: Low, Medium, High, then Low again at column 3. The
  // nearest expression is still far off, and the message has to say so.
  const turns = ask(grades.map((_, s) => Array.from({ length: 18 }, (_, i) => Number(i % 3 === s))));
  expect(turns).toMatchObject({
    status: 'noFit',
    messages: [expect.stringContaining('percentage points off')],
  });
});

it('asks for what is open first, then for what says most, and never twice', () => {
  const amount: FitFactor = {
    id: 'x',
    type: 'ContinuousInterval',
    reference: 10,
    range: [0, 50],
    shape: 'linear',
  };
  const answers: FitAnswer[] = [];
  const asked: unknown[] = [];
  // The loop ends only when no question comes back, so each answer must be added before the next
  // call.
  for (;;) {
    const next = nextQuestion({ child: colour, parents: [flag, amount], answers, model: {} });
    if (!next) break;
    asked.push(next.config);
    answers.push({ id: `a${asked.length}`, config: next.config, probabilities: [0.2, 0.3, 0.5] });
  }
  // The usual case comes first, then the other state of `a`. Of the ends of the range, 50 lies 40
  // from the reference and 0 only 10, so 50 is asked about earlier.
  expect(asked).toEqual([
    { a: 'False', x: 10 },
    { a: 'True', x: 10 },
    { a: 'False', x: 50 },
    { a: 'False', x: 0 },
  ]);
});

it('turns effects into priors of the regression’s coefficients on its own scale', () => {
  // For sizes 1, 2.5 and 4 the log-odds are 0, 0 and ln 9. The least-squares line through them
  // rises by ln 9 / 3 per unit, the middle answer lowering the line but not its slope.
  const answers = [
    { id: 'a1', config: { a: 'False', size: 1, other: 'False' }, probabilities: [0.5, 0.5] },
    { id: 'a2', config: { a: 'True', size: 1, other: 'False' }, probabilities: [0.2, 0.8] },
    { id: 'a3', config: { a: 'False', size: 2.5, other: 'False' }, probabilities: [0.5, 0.5] },
    { id: 'a4', config: { a: 'False', size: 4, other: 'False' }, probabilities: [0.1, 0.9] },
    { id: 'a5', config: { a: 'False', size: 1, other: 'True' }, probabilities: [0.5, 0.5] },
  ];
  const child = { id: 'fault', type: 'Boolean' as const, states: ['No', 'Yes'] };
  // The values 1, 3 and 5 have a sample standard deviation of 2. The first row is Wet, which makes
  // Dry the level with a coefficient.
  const glm = {
    family: 'bernoulli',
    covariates: ['Size'],
    outcome: 'fault',
    standardise: true,
    coefPrior: { treatment: 'fixed', scale: 1 },
    factors: [{ name: 'a', effect: 'fixed' }],
    rows: [1, 3, 5].map((x, i) => ({ x: [x], y: 1, levels: [i ? 'Dry' : 'Wet'] })),
  } as unknown as GlmSpec;
  const parents = [{ ...flag, labels: ['Dry', 'Wet'] }, size, { ...flag, id: 'other' }];
  const { coefPriors, unmatched } = regressionPriors({
    elicitation: { child, parents, answers, model: {} },
    glm,
  });
  // ln 9 over 3 units, for a standard deviation of 2; the first row’s level is the one compared with.
  const slope = (Math.log(9) / 3) * 2;
  const law = (text: string) => text.match(/[-\d.]+/g)!.map(Number);
  // The first number is the centre of the prior, the second the square of half the slope.
  expect(law(coefPriors.b_Size)).toEqual([expect.closeTo(slope, 5), expect.closeTo((slope / 2) ** 2, 5)]);
  // Wet stands for True, where the odds are 0.8 / 0.2 = 4 against 1 for Dry. Seen from Wet, Dry
  // therefore gets -ln 4.
  expect(law(coefPriors.u_a_Dry)[0]).toBeCloseTo(-Math.log(4), 5);
  expect(unmatched).toEqual([{ term: 'other', reason: 'not a regressor of this regression' }]);
});

// Each row gives the child's states, what the outcome states map to, and the expected sign of the
// effect. No sign means that the call must throw. The first two rows differ in order alone, so
// position must not matter.
test.each([
  [['Works', 'Fails'], { Works: 'False', Fails: 'True' }, 1],
  [['Fails', 'Works'], { Works: 'False', Fails: 'True' }, 1],
  [['Fails', 'Works'], { Works: 'True', Fails: 'False' }, -1],
  [['No', 'Yes'], undefined, 1],
  [['No', 'Yes'], { N: 'False', Y: 'True' }, 1],
  [['Fails', 'Works'], undefined, undefined],
] as const)('the yes of a regression is the state of that name: %s, %o', (states, outcomeStates, sign) => {
  // The share of Fails or Yes rises from 0.05 under light load to 0.6 under heavy. The effect is
  // positive where that state is the yes, and negative where Works is.
  const answers = [0.05, 0.6].map((fails, i) => ({
    id: `a${i}`,
    config: { load: ['light', 'heavy'][i] },
    probabilities: states.map((state) => (state === 'Fails' || state === 'Yes' ? fails : 1 - fails)),
  }));
  const load = { id: 'load', type: 'Labelled' as const, states: ['light', 'heavy'], reference: 'light' };
  const glm = {
    ...{ family: 'bernoulli', link: 'logit', outcome: 'pump', covariates: [], outcomeStates },
    factors: [{ name: 'load', effect: 'fixed', reference: 'light' }],
    rows: ['light', 'heavy'].map((level, y) => ({ x: [], y, levels: [level] })),
  } as unknown as GlmSpec;
  const child = { id: 'pump', type: 'Labelled' as const, states: [...states] };
  // Wrapped in a function so that `toThrow` can make the call itself and catch the error.
  const priors = () => regressionPriors({ elicitation: { child, parents: [load], answers, model: {} }, glm });
  if (!sign) return expect(priors).toThrow('“pump” has no state “Yes”, so nobody can tell');
  // Light is the reference, so the one prior read here belongs to heavy; its first number carries
  // the sign.
  const [prior] = Object.values(priors().coefPriors);
  expect(Math.sign(Number(prior.match(/[-\d.]+/)![0]))).toBe(sign);
});
