/*
 * Exports fitted networks through a running engine, calculates them and compares the figures of
 * their nodes with values worked out from the data or from the law that made them. One engine
 * serves the whole run, and `fitted` is the usual path from a spec to readable figures. The cases
 * cover series, tables, growth of reliability and regressions, and also data at the edge, where
 * maximum likelihood gives an impossible or missing figure. Simulated data come from seeded
 * streams, so the tolerances are met or missed in the same way on each run.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LearningKind } from '../../common/document/learningTypes';
import type { TimeSeriesKind } from '../../common/learning/timeSeriesCatalogue';
import { randomStream } from '../numeric/random';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { exportedNetwork } from '../testing/exportedNetwork';
import { learnedNetwork } from '../testing/learnedNetwork';
import { freely } from './series/ahead';

let engine: TestEngine;
// Starting the engine may take longer than the usual limit of a hook, hence the minute.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/** The fitted form of an analysis, and what its nodes say. */
async function fitted(construct: LearningKind, spec: object) {
  // `calculated` is taken out and awaited here, so a network that can be written but not
  // calculated also rejects.
  const { calculated, ...made } = await exportedNetwork(engine, construct, spec);
  const resultOf = await calculated();
  return { ...made, resultOf, figures: (node: string) => resultOf(node).summaryStatistics! };
}

/**
 * This stream is shared by the tests that draw from `normal`: a further draw in an earlier one, or
 * running one alone, changes the data of those after it.
 */
const { normal } = randomStream({ seed: 8 });
const rows = <Row>(count: number, make: (i: number) => Row) =>
  Array.from({ length: count }, (_, i) => make(i));

test('forecasts of a returning series spread as its own steps make them', async () => {
  const values = [0];
  // With the starting 0 this makes 301 values, so `values[300]` is the last one, from which the
  // forecast sets out.
  for (let i = 0; i < 300; i++) values.push(0.8 * values[i] + normal());
  const spec = { model: 'ar', order: 1, horizon: 3, series: values.map((y) => ({ y })) };
  const { classical } = await engine.ask('constructs/classical', { construct: 'timeSeries', spec });
  const of = (node: string) => classical.terms.find(({ id }: { id: string }) => id === node).estimate;
  const { figures } = await fitted('timeSeries', spec);
  const [phi, sigma, last] = [of('phi1'), of('sigma'), values[300]];
  // One step of the fitted recursion; nested three times it gives the mean of the third forecast.
  const after = (value: number) => of('c') + phi * value;
  expect(figures('forecast_3').mean).toBeCloseTo(after(after(after(last))), 5);
  // Each step carries earlier shocks on by a factor of phi, so three steps have a variance of
  // sigma² (1 + phi² + phi⁴). A phi of 0.8 would make that 2.05 sigma², a spread of 1.43 sigma.
  expect(figures('forecast_3').standardDeviation).toBeCloseTo(sigma * Math.sqrt(1 + phi ** 2 + phi ** 4), 5);
});

// `next` holds the expected outcomes without and with the sale, from the laws in `valueAt`: counts
// 10 and 10 · e^0.7 = 20.1, proportions 50 / (1 + e) = 13.4 and 50 / (1 + e^-0.2) = 27.5, the
// others 1 and 1 + 3.
test.each<[TimeSeriesKind, effect: number, next: [number, number]]>([
  ['counts', 0.7, [10, 20.1]],
  ['proportions', 1.2, [13.4, 27.5]],
  ['garch', 3, [1, 4]],
  ['stochasticVolatility', 3, [1, 4]],
])('a regressor of %s is learned and forecast, in both forms', async (model, effect, next) => {
  const random = randomStream({ seed: 31 });
  const { poisson, binomial } = freely(random);
  const valueAt = (x: number) => {
    if (model === 'counts') return poisson(1, 10 * Math.exp(effect * x));
    if (model === 'proportions') return binomial(1, 50, 1 / (1 + Math.exp(1 - effect * x)));
    return 1 + effect * x + random.normal();
  };
  // Counts of many tell as much in fewer rows.
  const length = model === 'counts' || model === 'proportions' ? 60 : 200;
  const series = rows(length, (i) => ({
    y: valueAt(i % 2),
    x: [i % 2],
    ...(model === 'proportions' && { n: 50 }),
  }));
  // The future rows go from no sale to a sale, in the order of `next`.
  const spec = { model, series, covariates: ['sale'], future: [[0], [1]], horizon: 2 };
  const learned = await learnedNetwork(engine, 'timeSeries', spec);
  expect(Math.abs(learned.figures('b_sale').mean! - effect)).toBeLessThan(0.35);
  if (model === 'counts' || model === 'proportions') {
    // The level is that of the last row, which had a sale.
    const level = learned.figures('level_now').mean! * (series[0].n ?? 1);
    // For proportions the level is a share, so it is multiplied by the 50 trials before it is
    // compared with an expected count.
    expect(Math.abs(level / next[1] - 1)).toBeLessThan(0.2);
  }
  // The learning network and its fitted form have to agree with the same expectations, not just
  // with each other.
  for (const { figures } of [learned, await fitted('timeSeries', spec)])
    next.forEach((value, i) => {
      expect(Math.abs(figures(`forecast_${i + 1}`).mean! / value - 1)).toBeLessThan(0.3);
    });
});

test('variables that go together still do, whatever they are called', async () => {
  // “e” is a number in formulas.
  const table = rows(200, () => {
    // The shared term ties the three columns together, the second one in the opposite direction.
    const shared = normal();
    return [10 + 3 * shared + normal(), 5 - 2 * shared + normal(), shared + normal()];
  });
  const variables = ['e', 'пол', 'рост'];
  // Mean and sample standard deviation of one column by itself, as a yardstick that knows nothing
  // of the other columns.
  const apart = (k: number) => {
    const mean = table.reduce((sum, row) => sum + row[k], 0) / table.length;
    const squares = table.reduce((sum, row) => sum + (row[k] - mean) ** 2, 0);
    return [mean, Math.sqrt(squares / (table.length - 1))];
  };
  for (const [construct, spec] of [
    ['multivariateNormal', { variables, table }],
    ['factorModel', { variables, table, factors: 1 }],
    ['multiResponse', { variables, table, outcomes: variables.slice(0, 2), covariates: ['рост'] }],
  ] as const) {
    const { figures } = await fitted(construct, spec);
    // Column 1 is “пол”, the second of the variables, and an outcome in the last of the three
    // models.
    const [mean, sd] = apart(1);
    expect(figures('пол').mean, construct).toBeCloseTo(mean, 1);
    if (construct !== 'multiResponse') expect(figures('пол').standardDeviation! / sd).toBeCloseTo(1, 1);
  }
});

test('further failures follow from the growth so far', async () => {
  const systems = [{ group: '', testTime: 100, failures: [4, 10, 30, 75] }];
  const { figures } = await fitted('reliabilityGrowth', { systems, predict: { more: 100 } });
  // The logarithms of 100 / time add up to 7.01, so beta is 0.57. Going on from 100 to 200 doubles
  // the time, and 4 · (2^0.57 - 1) gives about 1.94 further failures.
  const beta = 4 / [4, 10, 30, 75].reduce((sum, time) => sum + Math.log(100 / time), 0);
  expect(figures('failures').mean).toBeCloseTo(4 * (2 ** beta - 1), 1);
});

test('a yes/no outcome comes as a node that gates can read, and is true as often as in the data', async () => {
  // In ten rows, rows 0, 1 and 3 say yes: one of five without x and two of five with it. The share
  // over all rows is therefore 0.3.
  const data = rows(200, (i) => ({ x: [i % 2], y: i % 10 < (i % 2 ? 5 : 1) ? 'yes' : 'no' }));
  const share = data.filter(({ y }) => y === 'yes').length / data.length;
  const spec = { family: 'bernoulli', outcome: 'Failed', covariates: ['x'], rows: data };
  const { nodes, resultOf } = await fitted('glm', spec);
  const { configuration } = nodes.find(({ name }) => name === 'Failed')!;
  expect(configuration).toMatchObject({ type: 'Boolean', states: ['no', 'yes'] });
  const { value } = resultOf('Failed').resultValues.find(({ label }) => label === 'yes')!;
  expect(Math.abs(value - share)).toBeLessThan(0.05);
});

// Data that leave an estimate at its end: no failure at all, values without spread, and an outcome
// that x does not change.
test.each<[LearningKind, object]>([
  ['lifetime', { family: 'exponential', rows: [50, 70].map((time) => ({ time, survived: true })) }],
  ['distributionFit', { family: 'lognormal', rows: [4, 4, 4].map((value) => ({ value })) }],
  ['glm', { family: 'gaussian', covariates: ['x'], rows: [1, 2, 3, 4].map((x) => ({ x: [x], y: 5 })) }],
])('a fitted %s is a node that can be calculated, or refused', async (construct, spec) => {
  // A rejection becomes its message, so that the line below accepts the refusal that points to a
  // learning copy but no other error.
  const made = await fitted(construct, spec).catch(({ message }: Error) => message);
  expect(typeof made === 'string' ? made : 'calculated').toMatch(/^calculated|A learning copy keeps/);
});

test('a quiet stretch does not say that nothing will ever happen again', async () => {
  // The second half holds nothing but zeros, so maximum likelihood would put its rate at exactly
  // 0.
  const series = rows(60, (i) => ({ y: i < 30 ? 1 + (i % 3) : 0 }));
  const { fit, figures } = await fitted('timeSeries', {
    model: 'changeRate',
    changes: 1,
    horizon: 1,
    series,
  });
  // Shows that the learned averages were used; the capital comes from `sentence` in the export.
  expect(fit!.method).toMatch(/^Averages of what was learned/);
  // One event more over the 30 steps, and a little of the rate over all.
  expect(figures('forecast_1').mean).toBeCloseTo(0.033, 2);
});

test('a covariate far from 0 is written as exactly as its spread asks', async () => {
  // The values run from 2,000,000,000 to 2,000,003,900 with a mean of 2,000,001,950. Six
  // significant digits would lose the 1950, more than the whole spread of about 1170.
  const data = rows(40, (i) => ({ x: [2e9 + 100 * i], y: i + Math.sin(i) }));
  const spec = { family: 'gaussian', outcome: 'y', covariates: ['x'], rows: data };
  const { nodes } = await exportedNetwork(engine, 'glm', spec, { covariates: 'inputs' });
  const { expressions } = nodes.find(({ name }) => name === 'x')!.configuration.table!;
  // The pattern reads digits and points only, so a mean written with an exponent would fail here.
  expect(Math.abs(Number(/[\d.]+/.exec(expressions![0])![0]) - 2_000_001_950)).toBeLessThan(20);
});
