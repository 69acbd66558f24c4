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
      'spreads beside a large change in level',
      {
        ...{ model: 'changePoint', changes: 1, changeIn: 'both' },
        series: rows(30, (i) => ({ y: (i < 15 ? 0 : 60) + Math.SQRT2 * Math.sin(5 * i) })),
      },
      { sigma_1: [1, 0.2], sigma_2: [1, 0.2], mu_2: [60, 0.4], change_1: [15, 0.1] },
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
    [
      'what a regressor does that lies far from 0',
      {
        model: 'localLevel',
        covariates: ['pressure'],
        series: rows(80, (i) => ({
          y: 5 + 4 * Math.sin(i) + 0.4 * Math.cos(7 * i),
          x: [1005 + 5 * Math.sin(i)],
        })),
        future: [[1010]],
        horizon: 1,
      },
      { b_pressure: [0.8, 0.05], forecast_1: [9, 0.6], level_now: [5, 0.6] },
    ],
    [
      'what a regressor does to a level that changes',
      {
        ...{ model: 'changePoint', changes: 1, covariates: ['price'], future: [[2], [-1]], horizon: 2 },
        series: rows(80, (i) => ({
          y: (i < 30 ? 5 : 9) - 2 * Math.sin(i) + 0.5 * normal(),
          x: [Math.sin(i)],
        })),
      },
      {
        ...{ b_price: [-2, 0.3], mu_1: [5, 0.4], change_1: [30, 1] },
        forecast_1: [5, 0.7],
        forecast_2: [11, 0.7],
      },
    ],
    [
      'what a regressor does to a rate that changes',
      {
        ...{ model: 'changeRate', changes: 1, covariates: ['heat'], future: [[1]], horizon: 1 },
        series: rows(120, (i) => ({
          y: Math.round((i < 50 ? 20 : 60) * Math.exp(0.5 * Math.sin(i))),
          x: [Math.sin(i)],
        })),
      },
      { b_heat: [0.5, 0.05], rate_2: [60, 3], forecast_1: [60 * Math.exp(0.5), 6] },
    ],
  ])('%s', async (_, spec, expected) => {
    const { figures } = await learn(spec);
    for (const [node, [value, within]] of Object.entries(expected))
      expect(Math.abs(figures(node).mean! - value), node).toBeLessThan(within);
  });
});

/** The level of Lake Huron in feet, 1875 to 1972: data set "LakeHuron" of R. */
const HURON = [
  580.38, 581.86, 580.97, 580.8, 579.79, 580.39, 580.42, 580.82, 581.4, 581.32, 581.44, 581.68, 581.17,
  580.53, 580.01, 579.91, 579.14, 579.16, 579.55, 579.67, 578.44, 578.24, 579.1, 579.09, 579.35, 578.82,
  579.32, 579.01, 579.0, 579.8, 579.83, 579.72, 579.89, 580.01, 579.37, 578.69, 578.19, 578.67, 579.55,
  578.92, 578.09, 579.37, 580.13, 580.14, 579.51, 579.24, 578.66, 578.86, 578.05, 577.79, 576.75, 576.75,
  577.82, 578.64, 580.58, 579.48, 577.38, 576.9, 576.94, 576.24, 576.84, 576.85, 576.9, 577.79, 578.18,
  577.51, 577.23, 578.42, 579.61, 579.05, 579.26, 579.22, 579.38, 579.1, 577.95, 578.12, 579.75, 580.85,
  580.41, 579.96, 579.61, 578.76, 578.18, 577.21, 577.13, 579.1, 578.25, 577.91, 576.89, 575.96, 576.8,
  577.68, 578.38, 578.52, 579.74, 579.31, 579.89, 579.96,
].map((y) => ({ y }));

describe('a series far from 0', () => {
  test('leans on its last value as least squares find it', async () => {
    const { figures } = await learn({ model: 'ar', order: 1, series: HURON, forecastNodes: [1, 2] });
    // Each value on the one before it: 94.71 + 0.8364 · 579.96, with a spread of 0.7209.
    expect(figures('phi1').mean).toBeCloseTo(0.836, 1);
    expect(figures('sigma').mean).toBeCloseTo(0.721, 1);
    expect(Math.abs(figures('forecast_1').mean! - 579.8)).toBeLessThan(0.1);
    expect(Math.abs(figures('forecast_2').mean! - 579.66)).toBeLessThan(0.15);
  });

  test.each([
    { model: 'ar', order: 1 },
    { model: 'ar', order: 2 },
    { model: 'arima', p: 1, d: 1, q: 0 },
    { model: 'arima', p: 0, d: 2, q: 1 },
  ])('goes on over a missing end: %o', async (spec) => {
    const whole = await learn({ ...spec, series: HURON, forecastNodes: [2] });
    const open = await learn({ ...spec, series: [...HURON, { y: null }], forecastNodes: [1] });
    const [later, next] = [whole.figures('forecast_2'), open.figures('forecast_1')];
    expect(Math.abs(next.mean! - later.mean!)).toBeLessThan(0.15);
    expect(Math.abs(next.standardDeviation! / later.standardDeviation! - 1)).toBeLessThan(0.1);
    // A value that nobody knows says nothing, whichever way the rest is summed out.
    expect(Math.abs(open.diagnostics.logEvidence! - whole.diagnostics.logEvidence!)).toBeLessThan(0.1);
  });

  test('so do several series that lean on each other', async () => {
    const pairs = HURON.slice(1).map(({ y }, i) => ({ y: [y, HURON[i].y / 2] as (number | null)[] }));
    const spec = { model: 'var', order: 1, variables: ['now', 'before'] };
    const whole = await learn({ ...spec, series: pairs, forecastNodes: [2] });
    const open = await learn({ ...spec, series: [...pairs, { y: [null, null] }], forecastNodes: [1] });
    for (const name of ['now', 'before'])
      expect(
        Math.abs(open.figures(`forecast_${name}_1`).mean! - whole.figures(`forecast_${name}_2`).mean!),
      ).toBeLessThan(0.15);
  });
});

test('a steep rise goes on as the line through it', async () => {
  const random = randomStream({ seed: 21 });
  const series = rows(60, (i) => ({ y: 100 * i + random.normal() }));
  for (const model of ['localTrend', 'dampedTrend']) {
    const { figures } = await learn({ model, series });
    const { mean, standardDeviation } = figures('forecast_1');
    expect(Math.abs(mean! - 6000), model).toBeLessThan(1.5);
    expect(standardDeviation, model).toBeLessThan(1.6);
  }
  // A level without a slope can only move from each value to the next.
  const { mean, standardDeviation } = (await learn({ model: 'localLevel', series })).figures('forecast_1');
  expect(Math.abs(mean! - 5900)).toBeLessThan(15);
  expect(Math.abs(standardDeviation! - 100)).toBeLessThan(20);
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

test('a forecast is read by a number that has states', async () => {
  const spec = { model: 'localLevel', series: WANDERING };
  const { nodes, links, observations, nodeRoles } = await builtNetwork(engine, 'timeSeries', spec);
  const budget = {
    id: 'budget',
    name: 'Budget',
    configuration: { type: 'ContinuousInterval', states: ['-Infinity - 0', '0 - Infinity'], input: true },
  };
  const link = {
    sourceNetwork: 'net',
    sourceNode: 'forecast_1',
    targetNetwork: 'plan',
    targetNode: 'budget',
  };
  const model = {
    id: 'forecast read',
    networks: [
      { id: 'net', name: 'Net', nodes, links },
      { id: 'plan', name: 'Plan', nodes: [budget], links: [] },
    ],
    links: [{ ...link, type: 'MarginalForward' }],
    constructs: [{ id: 'construct1', kind: 'timeSeries', network: 'net', group: '', spec, roles: nodeRoles }],
    settings: { particle: { count: 1000 } },
  };
  const found = observations.map((each) => ({ ...each, network: 'net' }));
  const { dataSets } = await engine.ask('calculate/stream', {
    model,
    dataSets: [{ id: 'case', observations: found, results: [] }],
    particle: true,
  });
  const meanOf = (id: string) =>
    dataSets[0].results.find(({ node }: { node: string }) => node === id)?.summaryStatistics.mean;
  expect(meanOf('budget')).toBeCloseTo(meanOf('forecast_1'), 9);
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

test('hidden factors are found behind measurements', async () => {
  const factors = rows(60, () => {
    const [f, g] = [normal(), normal()];
    return [8 * f, 7 * f, 9 * f + 2 * g, 9 * g, 8 * g, 2 * f + 6 * g].map(
      (shared) => 50 + shared + 4 * normal(),
    );
  });
  const spec = { variables: ['a', 'b', 'c', 'd', 'e', 'f'], table: factors };
  const two = await learnedNetwork(engine, 'factorModel', { ...spec, factors: 2 }, { count: 1000 });
  const one = await learnedNetwork(engine, 'factorModel', { ...spec, factors: 1 }, { count: 1000 });
  expect(two.diagnostics.logEvidence! - one.diagnostics.logEvidence!).toBeGreaterThan(20);
  expect(Math.abs(two.figures('unique_a').mean! - 4)).toBeLessThan(1.2);
  expect(Math.abs(two.figures('communality_d').mean! - 81 / 97)).toBeLessThan(0.1);
});

test('outcomes of clinics share their noise, which tells of one by the other', async () => {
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
  // One outcome of the new row tells of the other: their noise goes together.
  const told = await learnedNetwork(engine, 'multiResponse', responses, { findings: { new_high: 132 } });
  const [high, low, now] = [figures('new_high'), figures('new_low'), told.figures('new_low')];
  const slope = 24 / high.standardDeviation! ** 2;
  expect(Math.abs(now.mean! - low.mean! - slope * (132 - high.mean!))).toBeLessThan(1.5);
  const left = Math.sqrt(low.standardDeviation! ** 2 - slope * 24);
  expect(Math.abs(now.standardDeviation! - left)).toBeLessThan(0.4);
});

test('outcomes that hardly differ are learned as such', async () => {
  const table = rows(60, (i) => {
    const [dose, shared] = [Math.round(20 * uniform()), normal()];
    const other = 9 - 0.2 * dose + 0.8 * shared + 0.5 * normal();
    return [3 + 0.5 * dose + (i % 4) + shared, other, dose, `site ${i % 4}`];
  });
  const outcomes = ['pain', 'sleep'];
  const spec = {
    variables: [...outcomes, 'dose', 'site'],
    table,
    outcomes,
    covariates: ['dose'],
    group: 'site',
  };
  const { figures } = await learnedNetwork(engine, 'multiResponse', spec);
  expect(Math.abs(figures('sigma_sleep').mean! - Math.hypot(0.8, 0.5))).toBeLessThan(0.3);
  expect(Math.abs(figures('cor_pain_sleep').mean! - 0.85)).toBeLessThan(0.12);
});

test('the evidence of counts holds in any unit of exposure, and stands beside that of other models', async () => {
  const evidenceOf = async (model: string, unit: number) => {
    const series = EVENTS.map(({ y }, i) => ({ y, n: unit * (1 + (i % 3)) }));
    return (await learn({ model, series })).diagnostics.logEvidence!;
  };
  const wandering = await evidenceOf('counts', 1);
  const changing = await evidenceOf('changeRate', 1);
  expect(await evidenceOf('counts', 1000)).toBeCloseTo(wandering, 0);
  expect(await evidenceOf('changeRate', 1000)).toBeCloseTo(changing, 1);
  expect(Math.abs(wandering - changing)).toBeLessThan(8);
});

test('a season of the wrong length leaves several explanations, of which the best is found', async () => {
  const { example } = TimeSeriesCatalogue.find(({ value }) => value === 'seasonal')!;
  const series = example
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => ({ y: Number(line.split(',')[1]) }));
  const { diagnostics, figures } = await learn({ model: 'seasonal', period: 4, trend: true, series });
  expect(diagnostics.logEvidence).toBeCloseTo(-302.19, 0);
  expect(figures('ss').mean).toBeGreaterThan(figures('sw').mean!);
});

test('what was learned is drawn again for later questions', async () => {
  const { token, figures } = await learn({ model: 'localLevel', series: WANDERING });
  // Each thread has learned it once after as many questions, and is asked again.
  for (let asked = 0; asked < 4; asked++) {
    const answer = await engine.ask('calculate/stream', {
      modelToken: token,
      dataSets: [{ id: 'case', observations: [], results: [] }],
      particle: true,
    });
    const again = answer.dataSets?.[0].results.find(({ node }: { node: string }) => node === 'sw');
    expect(again?.summaryStatistics.mean, answer.message).toBe(figures('sw').mean);
  }
});

test('a series is compared with what can be learned from its data', async () => {
  const several = rows(30, (i) => ({ y: [i + Math.sin(i), 2 * i + Math.cos(i)] }));
  const labelsOf = async (spec: object) => {
    const body = { construct: 'timeSeries', spec, alternativeSpecs: ['model'] };
    const { describe } = await engine.ask('constructs/describe', body);
    return describe.alternatives.map(({ label }: { label: string }) => label);
  };
  const single = ['AR(1)', 'AR(2)', 'ARMA(1, 1)', 'Local level', 'Local trend', 'Damped trend'];
  expect(await labelsOf({ model: 'ar', order: 1, series: EVENTS })).toEqual(single);
  const seasonal = [...single, 'Seasonal level', 'Holt-Winters'];
  expect(await labelsOf({ model: 'ar', order: 1, season: 4, series: EVENTS })).toEqual(seasonal);
  expect(await labelsOf({ model: 'localLevel', season: 52, series: EVENTS })).toEqual(single);
  expect(await labelsOf({ model: 'commonTrend', trends: 1, variables: ['a', 'b'], series: several })).toEqual(
    [...['1 common trend', 'VAR(1)', 'VAR(2)']],
  );
});

test('a verdict that hangs on how large a season may be says so', async () => {
  const cautionsWith = async (lead: number) => {
    const candidates = [
      { id: 'a', label: 'AR(1)', spec: { model: 'ar', order: 1 }, logEvidence: -100 + lead },
      { id: 's', label: 'Season', spec: { model: 'seasonal', period: 12 }, logEvidence: -100 },
    ];
    const body = { candidates: candidates.map((each) => ({ ...each, construct: 'timeSeries' })) };
    return (await engine.ask('constructs/compare', body)).compare.cautions;
  };
  expect(await cautionsWith(5)).toEqual([
    expect.stringMatching(/^Between “AR\(1\)” and “Season” it hangs on/),
  ]);
  expect(await cautionsWith(-5)).toHaveLength(1);
  expect(await cautionsWith(10)).toEqual([]);
});
