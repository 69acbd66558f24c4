/*
 * Checks what the engine answers to hypothesis requests about networks learned from small made-up
 * data. One engine is started before the tests and shared by them. Each test hands a learning kind
 * and its spec to `tested`, which learns the network, asks for the report with the model's token
 * and returns the results. Expected figures come from closed forms, from classical arithmetic, or
 * from a second route to the same number, such as the evidence of two networks.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LearningKind } from '../../../common/document/learningTypes';
import { startEngine, type TestEngine } from '../../testing/bundledEngine';
import { learnedNetwork } from '../../testing/learnedNetwork';

let engine: TestEngine;
// Starting the engine may outlast the test runner's default limit for a hook, hence the 60
// seconds.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * The request needs the token that learning returns, so learning comes first. Entries of `config`
 * are spread last and can replace the default network and data set.
 */
async function tested(kind: LearningKind, spec: object, config: object = {}) {
  const { token, figures } = await learnedNetwork(engine, kind, spec, { count: 20_000 });
  const answer = await engine.ask('tools/hypothesis', {
    modelToken: token,
    config: { networkId: 'net', dataSet: 'case', ...config },
  });
  // Throwing the messages lets a test fail with the engine's own words rather than on a property
  // of undefined.
  if (!answer.results) throw new Error(answer.messages.join(' '));
  return { ...answer.results, figures };
}

/**
 * The rates are 30%, 45% and 40%, but C rests on a fifth of the rows, so its chance stays the
 * least certain.
 */
const sites = [
  { group: 'A', n: 100, x: 30 },
  { group: 'B', n: 100, x: 45 },
  { group: 'C', n: 20, x: 8 },
];
/**
 * With a Beta(1, 1) prior for each group the posterior is Beta(1 + x, 1 + n - x): Beta(31, 71) for
 * A, Beta(46, 56) for B and Beta(9, 13) for C.
 */
const beta = { parameter: 'p', priorParam: 'ab', alpha: 1, beta: 1, pooling: 'perGroup', rows: sites };

test('chances of groups that were learned apart', async () => {
  const found = await tested('betaBinomial', beta, {
    thresholds: [{ node: 'p_A', op: '<', value: 0.4 }],
    equivalence: { delta: 0.05 },
  });
  expect(found.parameters.map(({ node }: { node: string }) => node)).toEqual(['p_A', 'p_B', 'p_C']);
  expect(found.parameters[0].mean).toBeCloseTo(31 / 102, 6);
  // By the Normal law of both: a difference of 0.147 with standard deviation 0.0669.
  expect(found.pairwise[0].pGreater).toBeCloseTo(0.014, 2);
  // Both groups have the same prior, so the odds that A is greater were 1 beforehand and the
  // factor equals the posterior odds, about 0.0143 / 0.9857.
  expect(found.pairwise[0].bfGreater).toBeCloseTo(0.0145, 2);
  expect(found.pairwise[0].difference).toMatchObject({
    mean: expect.closeTo(-15 / 102, 6),
    lo: expect.closeTo(-0.27665, 4),
    hi: expect.closeTo(-0.01513, 4),
    exact: true,
  });
  // One integral over both laws, without an error.
  expect(found.pairwise[0].bfDiffer).toBeCloseTo(1.84334, 4);
  expect(found.pairwise[0]).not.toHaveProperty('bfDifferApprox');
  expect(found.pairwise[0].ratio.median).toBeCloseTo(0.6723, 2);
  // From the means alone the odds ratio is about (0.304 / 0.696) / (0.451 / 0.549) = 0.53; the
  // median lies close to that.
  expect(found.pairwise[0].oddsRatio.median).toBeCloseTo(0.5286, 2);
  expect(found.thresholds[0]).toMatchObject({ exact: true, p: expect.closeTo(0.977, 2) });
  expect(found.bayesOverall).toMatchObject({
    question: 'groups',
    available: true,
    prior: 'Beta(1, 1, 0, 1)',
  });
  // A two-sided z test with a pooled rate of 75 / 200 has a standard error of 0.0685, so z = 0.15
  // / 0.0685 = 2.19.
  expect(found.classical.pairwise[0].p).toBeCloseTo(0.0285, 3);
  // Three groups are summed up by the largest, two by a direct comparison, so leaving out C
  // changes the sentence below.
  expect(found.summary[0].text).toMatch(/^\*\*B\*\* is the largest with \d\d% probability: 0\.451 \(95%: /);
  const two = await tested('betaBinomial', { ...beta, rows: sites.slice(0, 2) });
  expect(two.summary[0].text).toMatch(/^\*\*B\*\* is larger than \*\*A\*\* with 99% probability, by 0\.147 /);
});

test('a learned population stands beside its groups', async () => {
  const spec = {
    ...beta,
    priorTreatment: 'learned',
    priorParam: 'meanSpread',
    meanPrior: 'Uniform(0.0, 1.0)',
    spreadPrior: 'Uniform(0.02, 0.95)',
  };
  const found = await tested('betaBinomial', spec);
  expect(found.overall[0]).toMatchObject({ id: 'population', mean: expect.closeTo(0.4, 1) });
  const weights = found.parameters.map(({ weight }: { weight: number }) => weight);
  expect(weights[0] + weights[1] + weights[2]).toBeCloseTo(1, 9);
  // C has 20 rows against the 100 of A, so its standard error is larger and it counts for less.
  expect(weights[2]).toBeLessThan(weights[0]);
  expect(found.parameters[1].pAbovePopulation).toBeGreaterThan(0.5);
  expect(found.bayesOverall).toMatchObject({ available: false, compareWith: 'pooling' });
});

test.each([
  [
    'eventRate',
    { meanPrior: 'Uniform(0, 100)', spreadPrior: 'Uniform(0, 3)' },
    [
      { group: 'A', events: 212, exposure: 9.3 },
      { group: 'B', events: 22, exposure: 11 },
      { group: 'C', events: 60, exposure: 6.3 },
    ],
    22.7,
  ],
  [
    'betaBinomial',
    { priorParam: 'meanSpread', meanPrior: 'Uniform(0, 1)', spreadPrior: 'Uniform(0, 1)' },
    [
      { group: 'A', n: 1000, x: 700 },
      { group: 'B', n: 1000, x: 50 },
      { group: 'C', n: 1000, x: 300 },
    ],
    0.7,
  ],
] as [LearningKind, object, object[], number][])(
  'groups of a %s that differ stay apart, though the prior allows a population without any spread',
  async (kind, priors, rows, mean) => {
    const spec = { parameter: 'p', pooling: 'perGroup', priorTreatment: 'learned', ...priors, rows };
    const { parameters, figures } = await tested(kind, spec);
    // The ratio must be within 0.05 of 1. Group A alone has a rate of 212 / 9.3 = 22.8, whereas a
    // population without spread would pull it to the common 294 / 26.6 = 11.1.
    expect(parameters[0].mean / mean).toBeCloseTo(1, 1);
    // A mean has one error, wherever it is told.
    const { node, meanSe } = parameters[0];
    // Exact equality shows that the report hands on the error that the calculation tells, instead
    // of deriving another from the standard deviation and the effective draws.
    expect(meanSe).toBe(figures(node).particleSamplingError);
  },
);

test('coefficients are held against 0', async () => {
  // The outcome rises by 2 for each unit of x and does not depend on z. The sine serves as noise
  // that is the same in each run.
  const rows = Array.from({ length: 40 }, (_, i) => {
    const [x, z] = [i / 10, (i * 7) % 5];
    return { x: [x, z], y: 1 + 2 * x + 0.5 * Math.sin(12.9 * i) };
  });
  const spec = { family: 'gaussian', intercept: true, covariates: ['x', 'z'], outcome: 'y', rows };
  const found = await tested('glm', spec, { equivalence: { delta: 0.05 } });
  const [x, z] = found.parameters;
  expect(x).toMatchObject({ excludesZero: true, mean: expect.closeTo(2, 0) });
  expect(z.excludesZero).toBe(false);
  expect(found.summary[0].text).toMatch(/^\*\*x\*\* differs from 0/);
  // No draw has both within the margin, but that does not make it impossible.
  expect(found.pairwise[0]).toMatchObject({ pEquivalent: 0, difference: { exact: false } });
  expect(found.pairwise[0].pEquivalentTail).toBeGreaterThan(0);
  expect(found.pairwise[0].pEquivalentTail).toBeLessThan(1e-9);
  // The textbook's estimate stands on the same scale: here per standard deviation of x.
  const [, slope] = found.classical.coefficients;
  expect(slope).toMatchObject({ label: 'x', significant: true });
  expect(slope.estimate / x.mean).toBeCloseTo(1, 1);
  // The intercept is absent from `parameters`; `interceptZero` tells that it can be asked for.
  expect(found.parameterSets).toEqual([
    { id: 'coefficients', label: 'Coefficients', signTest: true, interceptZero: true },
  ]);
});

test('intercepts are held against 0 only when asked, those of further categories too', async () => {
  const rows = Array.from({ length: 60 }, (_, i) => ({ x: [i % 7], y: ['a', 'b', 'c', 'a', 'a'][i % 5] }));
  const spec = { family: 'categorical', intercept: true, covariates: ['x'], outcome: 'y', rows };
  const labelsOf = async (interceptTest: boolean) =>
    (await tested('glm', spec, { interceptTest })).parameters.map(({ label }: { label: string }) => label);
  // Categories b and c are told relative to a, and each has an intercept and a slope. That makes
  // two slopes by default and four coefficients with the intercepts.
  expect(await labelsOf(false)).toEqual(['x (b)', 'x (c)']);
  expect(await labelsOf(true)).toHaveLength(4);
});

test('the clearer a coefficient differs from 0, the greater its factor: that of both networks', async () => {
  // With `from` = 1 the regressor x is cut away while y still depends on it, so both networks
  // explain the same outcomes.
  const rows = (slope: number, from = 0) =>
    Array.from({ length: 40 }, (_, i) => {
      const [x, z] = [i / 10, (i * 7) % 5];
      return { x: [x, z].slice(from), y: 1 + slope * x + 0.5 * Math.sin(12.9 * i) };
    });
  const spec = { family: 'gaussian', intercept: true, outcome: 'y' };
  const evidence = async (covariates: string[], of: object[]) => {
    const { diagnostics } = await learnedNetwork(engine, 'glm', { ...spec, covariates, rows: of });
    return diagnostics.logEvidence!;
  };
  // The slope's standard error is about 0.05, so 0 lies some 2, 10 and 40 of them away. The factor
  // must hold even where no draw comes near 0.
  for (const slope of [0.1, 0.5, 2]) {
    const both = { ...spec, covariates: ['x', 'z'], rows: rows(slope) };
    const [x] = (await tested('glm', both)).parameters;
    // A factor is a ratio of evidences, hence a difference of their logarithms: the network with x
    // less the one without it.
    const right = (await evidence(['x', 'z'], both.rows)) - (await evidence(['z'], rows(slope, 1)));
    expect(Math.log(x.bfNonzero)).toBeCloseTo(right, 1);
    expect(x).not.toHaveProperty('bfNonzeroBound');
  }
});

test('a parameter tells the end of its prior that the data press it against, but none that it has by nature', async () => {
  const boundOf = async (kind: LearningKind, spec: object, parameterSet?: string) =>
    (await tested(kind, spec, { parameterSet })).parameters[0].priorBound;
  const events = { pooling: 'shared', rows: [{ group: 'A', events: 50, exposure: 10 }] };
  // The data suggest a rate of 50 / 10 = 5, beyond the prior's end at 4, so the posterior piles up
  // there.
  const narrow = await boundOf('eventRate', { ...events, ratePrior: 'Uniform(0, 4)' });
  expect(narrow).toEqual({
    bound: 4,
    text: expect.stringMatching(/^\d.*% of the probability is within 0\.2 of 4, where the prior ends\.$/),
  });
  const none = { pooling: 'shared', rows: [{ group: 'A', events: 0, exposure: 10 }] };
  expect(await boundOf('eventRate', { ...events, ratePrior: 'Uniform(0, 40)' })).toBeUndefined();
  // Without events the rate is pressed against 0, which is where rates end anyway and not a choice
  // of the prior.
  expect(await boundOf('eventRate', { ...none, ratePrior: 'Uniform(0, 4)' })).toBeUndefined();
  const never = { ...beta, rows: [{ group: 'A', n: 100, x: 0 }] };
  expect(await boundOf('betaBinomial', never)).toBeUndefined();
});

test('regressors that may be left out tell whether they belong', async () => {
  const rows = Array.from({ length: 60 }, (_, i) => {
    const [x, z] = [i / 10, (i * 7) % 5];
    return { x: [x, z], y: 1 - 2 * x + Math.sin(12.9 * i) };
  });
  const spec = { family: 'gaussian', covariates: ['x', 'z'], outcome: 'y', rows, selection: true };
  const { parameters, summary } = await tested('glm', { ...spec, inclusionPrior: 0.2 });
  const [x, z] = parameters;
  // No draw leaves x out, so the odds cannot be counted and the factor is told as a bound.
  expect(x).toMatchObject({ pIncluded: 1, pPositive: 0, inclusionBfBound: 'above' });
  expect(z.pIncluded).toBeLessThan(0.2);
  // The prior odds are 0.2 / 0.8 = 1/4, and dividing by them multiplies by 4: a chance of 0.1
  // would give 0.111 * 4 = 0.44.
  expect(z.inclusionBf).toBeCloseTo((z.pIncluded / (1 - z.pIncluded)) * 4, 6);
  // The sign is counted among the draws that hold z, and without a real effect both signs occur
  // there.
  expect(z.pPositive).toBeGreaterThan(0.05);
  expect(summary[0].text).toContain('**x** (100%) most likely belongs');
});

test.each([
  ['multinomial', { categories: ['a', 'b', 'c'], alpha: [1, 1, 1], counts: [30, 10, 10] }, 'shares'],
  [
    'multivariateNormal',
    { variables: ['u', 'v'], table: Array.from({ length: 30 }, (_, i) => [i, i + 5 * Math.sin(i * 2.3)]) },
    'related',
  ],
] as [LearningKind, object, string][])(
  'the data of a %s favour the network over a simpler one',
  async (kind, spec, question) => {
    const found = await tested(kind, spec);
    expect(found.bayesOverall).toMatchObject({ question, available: true });
    expect(found.bayesOverall.logBf).toBeGreaterThan(1);
    expect(found.classical.overall.p).toBeLessThan(0.01);
  },
);

test('a series is told step by step', async () => {
  const series = Array.from({ length: 30 }, (_, i) => ({ y: 5 + Math.sin(12.9 * i) }));
  // The `analysis` setting leads to the series report, which has one entry for each of the 30
  // observations and one for each step of the horizon.
  const found = await tested(
    'timeSeries',
    { model: 'localLevel', horizon: 2, series },
    { analysis: 'timeSeries' },
  );
  expect(found.oneStep).toHaveLength(30);
  expect(found.forecast).toHaveLength(2);
});
