import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { SeriesRow } from '../../common/document/learningTypes';
import { TimeSeriesCatalogue, type TimeSeriesKind } from '../../common/learning/timeSeriesCatalogue';
import { randomStream } from '../numeric/random';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { builtNetwork, learnedNetwork } from '../testing/learnedNetwork';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const learn = (spec: object, options?: Parameters<typeof learnedNetwork>[3]) =>
  learnedNetwork(engine, 'timeSeries', spec, { count: 1000, ...options });
const { normal, uniform } = randomStream({ seed: 11 });
const rows = <Row>(count: number, make: (i: number) => Row) =>
  Array.from({ length: count }, (_, i) => make(i));

/** Walks step by step, from the values before to the next one. */
function walk(count: number, next: (before: number[], i: number) => number): SeriesRow[] {
  const values: number[] = [];
  for (let i = 0; i < count; i++) values.push(next(values, i));
  return values.map((y) => ({ y }));
}

let level = 50;
const WANDERING = walk(150, () => (level += 1.5 * normal()) + 2 * normal());
const RETURNING = walk(300, (before) => 10 + 0.7 * ((before.at(-1) ?? 10) - 10) + normal());
const EVENTS = [4, 5, 3, 6, 4, 5, 2, 4, 6, 5, 1, 0, 1, 2, 0, 1, 1, 0, 2, 1].map((y) => ({ y }));

describe('series are learned with what made them', () => {
  test.each<[string, object, Record<string, [value: number, within: number]>]>([
    ['a wandering level', { model: 'localLevel', series: WANDERING }, { sw: [1.5, 0.7], sv: [2, 0.7] }],
    [
      'a value that returns',
      { model: 'ar', order: 1, series: RETURNING },
      { phi1: [0.7, 0.15], sigma: [1, 0.15] },
    ],
    [
      'the same with surprises that stay',
      { model: 'arma', p: 1, q: 1, series: RETURNING },
      { phi1: [0.7, 0.2], theta1: [0, 0.25], mu: [10, 1] },
    ],
    [
      'a rate that changes',
      { model: 'changeRate', changes: 1, series: EVENTS },
      { rate_1: [4.4, 0.6], rate_2: [0.9, 0.5], change_1: [10, 1] },
    ],
    [
      'two regimes',
      { model: 'hiddenMarkov', states: 2, series: walk(300, (_, i) => (i % 100 < 50 ? 0 : 6) + normal()) },
      { mu_1: [0, 0.4], mu_2: [6, 0.4], sigma_1: [1, 0.3] },
    ],
    [
      'what a regressor does',
      {
        model: 'localLevel',
        covariates: ['price'],
        series: rows(80, (i) => ({ y: 5 - 2 * Math.sin(i) + 0.3 * normal(), x: [Math.sin(i)] })),
        future: [[1], [0]],
        horizon: 2,
      },
      { b_price: [-2, 0.2], forecast_1: [3, 0.6], forecast_2: [5, 0.6] },
    ],
  ])('%s', async (_, spec, expected) => {
    const { figures } = await learn(spec);
    for (const [node, [value, within]] of Object.entries(expected))
      expect(Math.abs(figures(node).mean! - value), node).toBeLessThan(within);
  });
});

test('the evidence of a series is that of its joint law', async () => {
  // Three values of a wandering level: their covariance is known, and the two spreads are gone through.
  const values = [1, 3, 2];
  const prior = 'Uniform(0.0, 2.0)';
  const spec = { model: 'localLevel', series: values.map((y) => ({ y })), swPrior: prior, svPrior: prior };
  const { diagnostics } = await learn(spec, { count: 8000 });
  const steps = 200;
  let all = 0;
  for (let a = 0; a < steps; a++) {
    for (let b = 0; b < steps; b++) {
      const [w, v] = [(2 * (a + 0.5)) / steps, (2 * (b + 0.5)) / steps].map((each) => each ** 2);
      // One value after another, as a wide start and each step add to what is not known.
      let [mean, variance, density] = [1, 100, 1];
      for (const [i, value] of values.entries()) {
        if (i) variance += w;
        const total = variance + v;
        density *= Math.exp((-0.5 * (value - mean) ** 2) / total) / Math.sqrt(2 * Math.PI * total);
        mean += (variance / total) * (value - mean);
        variance *= v / total;
      }
      all += density / steps ** 2;
    }
  }
  expect(diagnostics.logEvidence).toBeCloseTo(Math.log(all), 1);
});

test('a converted network still learns from the data in its node', async () => {
  const spec = {
    model: 'localLevel',
    series: WANDERING.map((row, i) => (i === 20 ? { y: null } : row)),
    horizon: 4,
  };
  const own = await learn(spec);
  const converted = await learn(spec, { converted: true });
  expect(converted.figures('forecast_4')).toEqual(own.figures('forecast_4'));
});

test('every kind of series can be built, described and told from its alternatives', async () => {
  const several = new Set<TimeSeriesKind>(['var', 'commonTrend']);
  for (const { value: model, exampleSpec } of TimeSeriesCatalogue) {
    const series = rows(60, (i) => {
      const y = Math.round(5 + 2 * Math.sin(i) + uniform());
      return several.has(model) ? { y: [y, y + uniform()] } : { y, n: 20, t: i + 1 };
    });
    const spec = {
      model,
      series,
      horizon: 3,
      ...exampleSpec,
      ...(several.has(model) && { variables: ['a', 'b'] }),
    };
    const { nodes } = await builtNetwork(engine, 'timeSeries', spec);
    expect(nodes.find(({ id }) => id === 'y')!.configuration.table!.expressions![0]).toMatch(
      `TimeSeries("${model};`,
    );
    const body = { construct: 'timeSeries', spec, alternativeSpecs: true };
    const { describe: told } = await engine.ask('constructs/describe', body);
    expect(told.priors.model.length, model).toBeGreaterThan(0);
    for (const other of told.alternatives.slice(0, 3)) await builtNetwork(engine, 'timeSeries', other.spec);
  }
});

test('measurements that go together are learned exactly, and tell of a new row', async () => {
  const table = rows(60, () => {
    const common = normal();
    return [10 + 2 * common + normal(), -5 + common + 0.5 * normal()];
  });
  const spec = { variables: ['a', 'b'], table: [...table, [null, 3]], predict: true };
  const known = await learnedNetwork(engine, 'multivariateNormal', spec, { count: 16_000 });
  // Each exact law is that of the joint draws.
  for (const node of ['mu_a', 'sd_b', 'cor_a_b', 'new_b']) {
    const { mean, standardDeviation, exact } = known.figures(node);
    expect(exact).toBe(true);
    const body = { modelToken: known.token, network: 'net', node, dataSet: 'case' };
    const { samples } = await engine.ask<{ samples: number[] }>('tools/samples', body);
    const average = samples.reduce((sum, each) => sum + each, 0) / samples.length;
    const spread = Math.sqrt(samples.reduce((sum, each) => sum + (each - average) ** 2, 0) / samples.length);
    expect(Math.abs(average - mean!) / standardDeviation!, node).toBeLessThan(0.05);
    expect(Math.abs(spread / standardDeviation! - 1), node).toBeLessThan(0.06);
  }
  const told = await learnedNetwork(engine, 'multivariateNormal', spec, { findings: { new_a: 16 } });
  const slope = (known.figures('cor_a_b').mean! * known.figures('sd_b').mean!) / known.figures('sd_a').mean!;
  const expected = known.figures('mu_b').mean! + slope * (16 - known.figures('mu_a').mean!);
  expect(Math.abs(told.figures('new_b').mean! - expected)).toBeLessThan(0.1);
  const apart = await learnedNetwork(engine, 'multivariateNormal', { ...spec, independent: true });
  expect(known.diagnostics.logEvidence! - apart.diagnostics.logEvidence!).toBeGreaterThan(10);
});

test('hidden factors and shared noise are found behind measurements', async () => {
  const factors = rows(150, () => {
    const [f, g] = [normal(), normal()];
    return [8 * f, 7 * f, 9 * f + 2 * g, 9 * g, 8 * g, 2 * f + 6 * g].map(
      (shared) => 50 + shared + 4 * normal(),
    );
  });
  const spec = { variables: ['a', 'b', 'c', 'd', 'e', 'f'], table: factors };
  const two = await learnedNetwork(engine, 'factorModel', { ...spec, factors: 2 });
  const one = await learnedNetwork(engine, 'factorModel', { ...spec, factors: 1 });
  expect(two.diagnostics.logEvidence! - one.diagnostics.logEvidence!).toBeGreaterThan(20);
  expect(Math.abs(two.figures('unique_a').mean! - 4)).toBeLessThan(1.2);
  expect(Math.abs(two.figures('communality_d').mean! - 81 / 97)).toBeLessThan(0.1);

  const clinics = rows(8, () => [5 * normal(), 3 * normal()]);
  const table = rows(160, (i) => {
    const [dose, shared] = [20 * uniform(), normal()];
    const [s, t] = clinics[i % 8];
    return [
      120 - 0.8 * dose + s + 6 * shared + 4 * normal(),
      80 - 0.3 * dose + t + 4 * shared + 2 * normal(),
      dose,
      `clinic ${i % 8}`,
    ];
  });
  const outcomes = { variables: ['high', 'low', 'dose', 'clinic'], table, outcomes: ['high', 'low'] };
  const responses = { ...outcomes, covariates: ['dose'], group: 'clinic', predict: { values: { dose: 10 } } };
  const { figures } = await learnedNetwork(engine, 'multiResponse', responses);
  expect(Math.abs(figures('b_dose_high').mean! + 0.8)).toBeLessThan(0.3);
  expect(Math.abs(figures('sigma_low').mean! - Math.sqrt(20))).toBeLessThan(0.8);
  expect(Math.abs(figures('cor_high_low').mean! - 24 / Math.sqrt(52 * 20))).toBeLessThan(0.15);
  expect(Math.abs(figures('new_high').mean! - 112)).toBeLessThan(6);
});
