/*
 * Compares what the engine learns with answers worked out independently: closed formulas where the
 * prior is conjugate, numerical integration where it is not, and known parameters where the data
 * are made up. One engine, started before the tests and stopped after them, serves the whole run.
 * Most checks go through learn, which returns figures by node and diagnostics such as the log
 * evidence; the tests of specs mainly ask the engine's construct routes directly. A second
 * argument d of toBeCloseTo allows a difference below half of 10^−d, so 1.7 means about 0.01.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { LearningKind, LifetimeSpec } from '../../common/document/learningTypes';
import { LAWS } from '../../common/laws/lawTable';
import type { Law } from '../../common/laws/lawTypes';
import { logBeta, logGamma } from '../../common/laws/specialFunctions';
import { withDefaultPriors } from '../../common/learning/defaultPriors';
import type { ConstructDescription } from '../../common/routes/learningRouteTypes';
import { randomStream } from '../numeric/random';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { builtNetwork, learnedNetwork } from '../testing/learnedNetwork';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const build = (construct: string, spec: object) => builtNetwork(engine, construct, spec);
const learn = (kind: LearningKind, spec: object, options?: Parameters<typeof learnedNetwork>[3]) =>
  learnedNetwork(engine, kind, spec, options);

/** The mean of a function over a law, in steps of equal probability. */
function averageOver(
  law: Law,
  parameters: [number, number, number, number],
  f: (x: number) => number,
  steps = 4000,
) {
  let sum = 0;
  // The midpoints keep clear of the probabilities 0 and 1, where a quantile may be infinite. With
  // 4000 steps the first is 0.000125. An average over a prior's quantiles is the integral against
  // that prior, so the tests below need no density of it.
  for (let i = 0; i < steps; i++) sum += f(law.quantile((i + 0.5) / steps, ...parameters));
  return sum / steps;
}

describe('conjugate priors are updated exactly', () => {
  // Both groups feed one rate: 5 events in an exposure of 15. The prior of mean 1 and strength 1
  // adds 1 to each, which gives a Gamma law with shape 6 and rate 16, so mean 6/16 and deviation
  // √6/16.
  const rate = [
    { group: 'A', events: 4, exposure: 10 },
    { group: 'B', events: 1, exposure: 5 },
  ];
  // The two units at 2000 still work: they add time but no failure. Three failures in 4404, with a
  // prior worth one failure in 1000, give shape 4 and rate 5404.
  const lives = [69, 137, 198, 2000, 2000].map((time) => ({ group: '', time, survived: time === 2000 }));
  // A case holds its title, kind, spec, node, mean, standard deviation and log evidence. The
  // evidence leaves out factors that depend on the data alone, such as binomial coefficients. For
  // 3 successes in 10 under Beta(1, 1) it is therefore the logarithm of B(4, 8), and the posterior
  // mean is 4/12.
  test.each<[string, LearningKind, object, string, number, number, number]>([
    [
      'successes',
      'betaBinomial',
      { priorParam: 'ab', alpha: 1, beta: 1, rows: [{ group: 'A', n: 10, x: 3 }] },
      'p',
      4 / 12,
      Math.sqrt((4 * 8) / 12 ** 2 / 13),
      logBeta(4, 8),
    ],
    [
      'events',
      'eventRate',
      { mean: 1, strength: 1, rows: rate },
      'rate',
      6 / 16,
      Math.sqrt(6) / 16,
      logGamma(6) - 6 * Math.log(16),
    ],
    [
      'lives',
      'lifetime',
      { family: 'exponential', mean: 0.001, strength: 1, rows: lives },
      'rate',
      4 / 5404,
      2 / 5404,
      logGamma(4) + Math.log(1000) - 4 * Math.log(5404),
    ],
    [
      'shares',
      'multinomial',
      { categories: ['a', 'b', 'c'], alpha: [1, 1, 1], counts: [5, 3, 2] },
      'p_b',
      4 / 13,
      Math.sqrt((4 * 9) / 13 ** 2 / 14),
      Math.log(2) + logGamma(6) + logGamma(4) + logGamma(3) - logGamma(13),
    ],
  ])('%s', async (_, kind, spec, node, mean, sd, evidence) => {
    const summary = await learn(kind, { compact: true, ...spec });
    expect(summary.figures(node)).toMatchObject({ exact: true });
    expect(summary.figures(node).mean).toBeCloseTo(mean, 10);
    expect(summary.figures(node).standardDeviation).toBeCloseTo(sd, 10);
    expect(summary.diagnostics.logEvidence).toBeCloseTo(evidence, 8);
    // One node for each observation says the same.
    const rows = await learn(kind, { ...spec, compact: false });
    expect(rows.figures(node)).toMatchObject({ exact: true, mean: expect.closeTo(mean, 10) });
    // The evidence of the network with single rows is held to two decimals here, not to eight as
    // above.
    expect(rows.diagnostics.logEvidence).toBeCloseTo(evidence, 2);
  });
});

test('predictions from closed laws are exact', async () => {
  const rows = [
    { group: 'A', n: 10, x: 3 },
    { group: 'B', n: 20, x: 12 },
  ];
  const spec = {
    priorParam: 'ab',
    alpha: 1,
    beta: 1,
    pooling: 'perGroup',
    rows,
    predict: { n: 5, group: 'B' },
  };
  const { figures, byNode } = await learn('betaBinomial', spec);
  // Of a group with 13 successes and 9 failures, the prior's among them.
  expect(figures('x_pred')).toMatchObject({ exact: true });
  expect(figures('x_pred').mean).toBeCloseTo((5 * 13) / 22, 8);
  // The first result value is the chance of no success in 5 trials. Each failure makes the next
  // more likely: 9/22, then 10/23, up to 13/26.
  expect(byNode.get('x_pred')!.resultValues[0].value).toBeCloseTo(
    (9 * 10 * 11 * 12 * 13) / (22 * 23 * 24 * 25 * 26),
    8,
  );
  const events = [{ group: '', events: 4, exposure: 10 }];
  const rate = await learn('eventRate', { mean: 1, strength: 1, rows: events, predict: { exposure: 3 } });
  // The rate has shape 1 + 4 and rate 1 + 10, so an exposure of 3 expects 3 · 5/11 events. The
  // factor 1 + 3/11 is what not knowing the rate adds to the Poisson variance.
  expect(rate.figures('x_pred').mean).toBeCloseTo(15 / 11, 8);
  expect(rate.figures('x_pred').variance).toBeCloseTo((15 / 11) * (1 + 3 / 11), 6);
  const shares = { categories: ['a', 'b'], alpha: [1, 1], counts: [5, 3], predict: {} };
  const next = (await learn('multinomial', shares)).byNode.get('category_pred')!;
  // One prior count for each category makes 5 and 3 into 6 and 4 of 10.
  expect(next.resultValues.map(({ value }) => value)).toEqual([0.6, 0.4]);
});

test('a prediction that came true is learned from as the data are', async () => {
  const chance = await learn(
    'betaBinomial',
    { priorParam: 'ab', alpha: 1, beta: 1, rows: [{ group: '', n: 10, x: 3 }], predict: { n: 20 } },
    { findings: { x_pred: 15 } },
  );
  expect(chance.figures('p')).toMatchObject({ exact: true });
  // The finding of 15 successes in 20 joins the 3 in 10: 1 + 3 + 15 = 19 successes and 1 + 7 + 5 =
  // 13 failures, so 19/32.
  expect(chance.figures('p').mean).toBeCloseTo(19 / 32, 8);
  const events = [{ group: '', events: 4, exposure: 10 }];
  const rate = await learn(
    'eventRate',
    { mean: 1, strength: 1, rows: events, predict: { exposure: 20 } },
    { findings: { x_pred: 30 } },
  );
  // Shape 1 + 4 + 30 over rate 1 + 10 + 20.
  expect(rate.figures('rate').mean).toBeCloseTo(35 / 31, 8);
});

test('groups with known errors learn from their population', async () => {
  const rows = [
    [28, 15],
    [8, 10],
    [-3, 16],
    [7, 11],
    [-1, 9],
    [1, 11],
    [18, 10],
    [12, 18],
  ].map(([estimate, se], i) => ({ group: `School ${i + 1}`, estimate, se }));
  const learned = await learn(
    'normal',
    {
      withinVar: 'known',
      pooling: 'perGroup',
      priorTreatment: 'learned',
      spreadForm: 'sd',
      meanPrior: 'Normal(0.0, 1000.0)',
      betweenSdPrior: 'Uniform(0.0, 30.0)',
      rows,
    },
    { count: 16_000 },
  );
  /** The likelihood of a spread, with the means integrated out, and the first group's mean given it. */
  const given = (tau: number) => {
    // With a group's own mean integrated out, its estimate varies around the population mean with
    // variance se² + tau². The weights are the inverses of these.
    const weights = rows.map(({ se }) => 1 / (se ** 2 + tau ** 2));
    const sum = (f: (row: (typeof rows)[number], weight: number) => number) =>
      rows.reduce((total, row, i) => total + f(row, weights[i]), 0);
    const all = sum((_, weight) => weight);
    const first = sum(({ estimate }, weight) => weight * estimate);
    const squares = sum(({ estimate }, weight) => weight * estimate ** 2);
    // The population mean is integrated out as well, under a normal prior with mean 0 and variance
    // 1000. What is left depends on tau alone, so a one-dimensional average is enough for the
    // evidence.
    const logarithm =
      -0.5 *
      (rows.length * Math.log(2 * Math.PI) -
        sum((_, weight) => Math.log(weight)) +
        Math.log(1 + 1000 * all) +
        squares -
        (first ** 2 * 1000) / (1 + 1000 * all));
    const mu = first / (1 / 1000 + all);
    // The first group's mean lies between the population's and its own estimate of 28. At tau = 0
    // it equals the population's, at tau = 15 it is halfway, since its error is 15 too.
    return { likelihood: Math.exp(logarithm), theta: mu + (tau ** 2 / (tau ** 2 + 15 ** 2)) * (28 - mu) };
  };
  const over = (f: (tau: number) => number) => averageOver(LAWS.Uniform, [0, 30, 0, 0], f);
  const evidence = over((tau) => given(tau).likelihood);
  expect(learned.diagnostics.logEvidence).toBeCloseTo(Math.log(evidence), 1.7);
  // Posterior means are ratios: the average of the quantity times the likelihood, divided by the
  // average likelihood. The learned figures come from particles, so the margins are wider than in
  // the exact tests.
  expect(learned.figures('tau').mean).toBeCloseTo(over((tau) => tau * given(tau).likelihood) / evidence, 0);
  const theta = over((tau) => given(tau).theta * given(tau).likelihood) / evidence;
  expect(Math.abs(learned.figures('theta_School1').mean! - theta)).toBeLessThan(0.3);
});

test('units that still work count in a fitted Weibull law', async () => {
  // The last time, 5000, also marks the unit that still works. No failure may have this time, or
  // it would be counted as a survivor.
  const times = [1299, 1364, 1804, 2761, 2963, 3043, 4310, 5000];
  const spec = {
    family: 'weibull',
    typicalLife: 3000,
    lifeSpread: 2,
    shapePrior: 'Uniform(0.2, 5.0)',
    rows: times.map((time) => ({ group: '', time, survived: time === 5000 })),
    predict: { age: 1000 },
  };
  const learned = await learn('lifetime', spec, { count: 16_000 });
  const { logDensity, survival } = LAWS.Weibull;
  // A failure contributes its density, the survivor its chance of lasting beyond 5000. Densities
  // near 1/3000 are about e^−8, so each of the seven failures is scaled by e^8 to keep the product
  // from becoming tiny. The log evidence below takes the 7 · 8 off again.
  const likelihood = (k: number, eta: number) =>
    times.reduce(
      (product, time) =>
        product *
        (time === 5000 ? survival(time, k, eta, 0, 0) : Math.exp(logDensity(time, k, eta, 0, 0) + 8)),
      1,
    );
  // Averages over both priors, 200 steps of the shape times 800 of the typical life. The ranges
  // must match shapePrior, typicalLife and lifeSpread of the spec.
  const over = (f: (k: number, eta: number) => number) =>
    averageOver(
      LAWS.Uniform,
      [0.2, 5, 0, 0],
      (k) => averageOver(LAWS.LogNormal, [Math.log(3000), 2, 0, 0], (eta) => f(k, eta), 800),
      200,
    );
  // A new unit that has reached 1000 changes nothing of it.
  const evidence = over(likelihood);
  expect(learned.diagnostics.logEvidence).toBeCloseTo(Math.log(evidence) - 7 * 8, 1.7);
  expect(learned.figures('k').mean).toBeCloseTo(over((k, eta) => k * likelihood(k, eta)) / evidence, 1);
  // The new unit has reached 1000, so even the lowest percentile of its whole life may not fall
  // below that.
  expect(learned.figures('life_pred').percentiles!['0']).toBeGreaterThanOrEqual(1000);

  const { classical } = await engine.ask('constructs/classical', { construct: 'lifetime', spec });
  // Relies on the order of the terms: the typical life first, then the shape.
  const [eta, k] = classical.terms.map(({ estimate }: { estimate: number }) => estimate);
  // A maximum of the likelihood is recognised by its neighbours: moving either parameter by 1% up
  // or down must lower it. This needs no second fitting routine.
  expect(likelihood(k, eta)).toBeGreaterThan(Math.max(likelihood(1.01 * k, eta), likelihood(0.99 * k, eta)));
  expect(likelihood(k, eta)).toBeGreaterThan(Math.max(likelihood(k, 1.01 * eta), likelihood(k, 0.99 * eta)));
});

test('classical fits are found where values lie close together, and where a few are huge', async () => {
  const quantiles = Array.from({ length: 60 }, (_, i) => (i + 0.5) / 60);
  const classicalOf = async (family: string, values: number[]) => {
    const spec = { family, rows: values.map((value) => ({ value })) };
    const { classical } = await engine.ask('constructs/classical', { construct: 'distributionFit', spec });
    return { ...classical, terms: new Map(classical.terms.map((term: { id: string }) => [term.id, term])) };
  };
  // These are quantiles of a Weibull law with shape 1600 and scale 5000. All 60 lie between about
  // 4985 and 5005, so the shape has to be found far from ordinary sizes.
  const close = await classicalOf(
    'weibull',
    quantiles.map((p) => 5000 * (-Math.log(1 - p)) ** (1 / 1600)),
  );
  expect(close.terms.get('k').estimate / 1600).toBeCloseTo(1, 1);
  // The error of a shape that is learned from whole lives.
  expect(close.terms.get('k').se / close.terms.get('k').estimate).toBeCloseTo(0.78 / Math.sqrt(60), 2);
  // Heavier than any tail that the network may have: the end of its range, without an error.
  const heavy = await classicalOf(
    'gpd',
    quantiles.map((p) => 10 + (1 - p) ** -3),
  );
  // The values equal 11 + (u^−3 − 1), a generalised Pareto tail with xi = 3, and the largest is
  // above 1.7 million. The estimate has to stop near 2, and toEqual fails if the term carries a
  // defined se.
  expect(heavy.terms.get('xi')).toEqual({ id: 'xi', node: 'xi', estimate: expect.closeTo(2, 1) });
  expect(heavy.terms.get('sigma').estimate).toBeGreaterThan(0.1);
  expect(heavy.failures).toContain('the data favour an extreme value of xi');
});

test('how far values vary within groups is found where the groups lie far apart', async () => {
  const around = [0.94, 0.97, 0.99, 1, 1.01, 1.03, 1.06];
  const rows = [10, 100, 1000].flatMap((size) =>
    around.map((each) => ({ group: `G${size}`, value: size * each })),
  );
  // The relative variance within a group is about 1/700, which is the inverse of a gamma shape of
  // 700. Had the distance between the groups been taken for variation, the shape would be near 1
  // instead. The margin is 30% either way.
  for (const [family, shape] of Object.entries({ gamma: 700, weibull: 28 })) {
    const spec = { family, pooling: 'perGroup', priorTreatment: 'fixed', rows };
    const { mean } = (await learn('distributionFit', spec)).figures('k');
    expect(mean! / shape, family).toBeGreaterThan(0.7);
    expect(mean! / shape, family).toBeLessThan(1.3);
  }
});

test('a few values of very different sizes leave their typical one in sight', async () => {
  const rows = [1, 10, 100, 1000].map((value) => ({ group: '', value }));
  const { figures } = await learn('distributionFit', { family: 'gamma', rows });
  // The plain mean is 278 and the geometric mean 32. The bound, three times the largest value,
  // catches an estimate that runs off beyond the data.
  expect(figures('eta').mean).toBeLessThan(3000);
});

test('lives that share one typical life vary as far as their groups lie apart', async () => {
  // Pooling is 'shared', so the group labels do not part the lives and one law has to span both
  // clusters. Within a cluster the logarithms deviate by only about 0.1, which is what a sigma
  // blind to the distance would show.
  const rows = [9, 10, 11, 900, 1000, 1100].map((time) => ({ group: time > 100 ? 'new' : 'old', time }));
  const own = { family: 'lognormal', pooling: 'shared', priorTreatment: 'fixed', compact: false, rows };
  const { figures } = await learn('lifetime', withDefaultPriors('lifetime', own as LifetimeSpec));
  // The logarithms deviate by 2.5.
  expect(figures('sigma').mean).toBeGreaterThan(2);
});

test('a unit that has outlived all others still has some time left', async () => {
  const rows = [0.5, 1.3, 2].map((time) => ({ group: '', time }));
  const spec = { family: 'weibull', priorTreatment: 'fixed', pooling: 'shared', rows, predict: { age: 4 } };
  const { figures } = await learn('lifetime', spec, { count: 16_000 });
  // The age of 4 is twice the longest life seen. The figure counts the time after that age, not
  // the whole life, so it may be below 4 but must not collapse to 0.
  expect(figures('remaining_pred').median).toBeGreaterThan(0.1);
  expect(figures('remaining_pred').median).toBeLessThan(1);
});

test('lives without enough failures have no mean, and say so', async () => {
  // The first lives fail and the others survive, so the number of failures changes while the total
  // time stays 1000. The prior adds another 1000 and a shape of 1.
  const learnedFrom = (failed: number) =>
    learn('lifetime', {
      family: 'exponential',
      mean: 0.001,
      strength: 1,
      rows: [200, 500, 300].map((time, i) => ({ group: '', time, survived: i >= failed })),
      predict: {},
    });
  // The rate is Gamma with shape 1 and one more for each failure, over 2000: the mean of 1 / rate needs more than 1.
  const [none, one, two] = await Promise.all([0, 1, 2].map(learnedFrom));
  for (const node of ['life', 'life_pred']) {
    expect(none.figures(node)).toMatchObject({ mean: null, momentsReason: 'no finite mean' });
    expect(one.figures(node)).toMatchObject({ variance: null, momentsReason: 'no finite variance' });
    // With two failures the shape is 3 and the mean life 2000 / (3 − 1) = 1000. The draws may miss
    // it by a tenth.
    expect(Math.abs(two.figures(node).mean! / 1000 - 1)).toBeLessThan(0.1);
  }
  // Two failures in 2000: 1 − 1 / (1 + t/2000)³ have failed by then.
  expect(two.figures('life_pred').median).toBeCloseTo(2000 * (2 ** (1 / 3) - 1), 3);
});

test('tens of thousands of lives are learned from one node', async () => {
  // Each of 500 lives of Weibull shape 2 stands for 50; a fifth of the units still works after 12.
  const lives = Array.from({ length: 500 }, (_, i) => 10 * Math.sqrt(-Math.log((i + 0.5) / 500)));
  const rows = lives.flatMap((life) =>
    Array.from({ length: 50 }, () => ({ group: '', time: Math.min(12, life), survived: life > 12 })),
  );
  const spec = { family: 'weibull', typicalLife: 10, lifeSpread: 2, shapePrior: 'Uniform(0.2, 5.0)', rows };
  const { figures, diagnostics, byNode } = await learn('lifetime', spec, { count: 1000 });
  // The 25,000 rows must leave no nodes of their own: the two parameters and one node for the
  // lives are the whole network.
  expect([...byNode.keys()]).toEqual(['k', 'eta', 'all_lives']);
  // Returns the logarithm of the likelihood. Every life takes off (t / eta)^k, with t cut at 12;
  // those that ended by then also add the logarithm of the failure rate at their time. The factor
  // 50 stands for the copies.
  const likelihood = (k: number, eta: number) =>
    50 *
    lives.reduce(
      (sum, life) =>
        sum -
        (Math.min(12, life) / eta) ** k +
        (life > 12 ? 0 : Math.log(k / eta) + (k - 1) * Math.log(life / eta)),
      0,
    );
  // The log likelihood is so far below 0 that its exponential would underflow. The grid therefore
  // weighs points relative to the one the lives were made from, and the evidence check takes this
  // value off again.
  const highest = likelihood(2, 10);
  let [all, shapes] = [0, 0];
  // So many lives pin the parameters down that this small box around 2 and 10 holds practically
  // all the posterior weight. A plain sum over its cells replaces the integral.
  for (let k = 1.9; k < 2.1; k += 0.004)
    for (let eta = 9.7; eta < 10.3; eta += 0.01) {
      // The prior density of both parameters: log-normal for eta, and 1/4.8 for a shape uniform
      // from 0.2 to 5.
      const prior = LAWS.LogNormal.density(eta, Math.log(10), 2, 0, 0) / 4.8;
      const weight = Math.exp(likelihood(k, eta) - highest) * prior * 0.004 * 0.01;
      all += weight;
      shapes += weight * k;
    }
  expect(Math.abs(diagnostics.logEvidence! - highest - Math.log(all))).toBeLessThan(0.1);
  expect(figures('k').mean).toBeCloseTo(shapes / all, 2);
});

test('classes that nobody told apart are found', async () => {
  // The fixed seed gives the same 200 values on each run. About 30% come from a normal law around
  // 0 with deviation 1, the others from one around 6 with deviation 1.5.
  const { uniform, normal } = randomStream({ seed: 4 });
  const rows = Array.from({ length: 200 }, () => {
    return { group: '', value: uniform() < 0.3 ? normal() : 6 + 1.5 * normal() };
  });
  const spec = {
    family: 'normalmix',
    classes: 2,
    spreads: 'perClass',
    center: 5,
    spread: 3,
    rows,
    predict: {},
  };
  const { figures } = await learn('distributionFit', spec);
  // The names matter: the class with the lower mean must come out as number 1. A new value is
  // expected at 0.3 · 0 + 0.7 · 6 = 4.2.
  const expected = { weight_1: 0.3, mu_1: 0, mu_2: 6, sigma_1: 1, sigma_2: 1.5, y_pred: 4.2 };
  for (const [node, value] of Object.entries(expected))
    expect(Math.abs(figures(node).mean! - value), node).toBeLessThan(0.5);
});

test('a case may hold other data than the spec', async () => {
  const spec = { priorParam: 'ab', alpha: 1, beta: 1, rows: [{ group: 'A', n: 10, x: 3 }] };
  // The data replace the counts of group A by node name. With 12 of 20 the mean is 13/22; the
  // spec's own 3 of 10 would give 4/12.
  const changed = await learn('betaBinomial', spec, { data: { n_A: 20, x_A: 12 } });
  expect(changed.figures('p').mean).toBeCloseTo(13 / 22, 10);
});

describe('specs', () => {
  const rows = [
    { group: 'A', n: 12, x: 3 },
    { group: 'B', n: 15, x: 0 },
  ];

  test('are described, blank ones too', async () => {
    for (const construct of [
      'betaBinomial',
      'normal',
      'eventRate',
      'lifetime',
      'distributionFit',
      'multinomial',
    ]) {
      const { describe: blank } = await engine.ask('constructs/describe', { construct, spec: {} });
      expect(blank).toMatchObject({ diagnostics: [], fittedForm: true });
    }
    const spec = { priorParam: 'ab', rows };
    const told = async (own: object) =>
      (
        await engine.ask('constructs/describe', {
          construct: 'betaBinomial',
          spec: own,
          alternativeSpecs: true,
        })
      ).describe;
    const { alternatives, dataSignature } = (await told(spec)) as ConstructDescription;
    // The spec names no pooling, and the pooled form is the one marked as current.
    expect(alternatives!.map(({ id, current }) => [id, current])).toEqual([
      ['pooled', true],
      ['separate', undefined],
      ['hierarchical', undefined],
    ]);
    // Evidences compare only over the same data, so each alternative has to keep the signature,
    // and it must also be a spec that can be built. Dropping group B below has to change the
    // signature.
    for (const other of alternatives!) {
      expect((await told(other.spec!)).dataSignature).toBe(dataSignature);
      expect((await build('betaBinomial', other.spec!)).nodes.length).toBeGreaterThan(4);
    }
    expect((await told({ ...spec, rows: [rows[0]] })).dataSignature).not.toBe(dataSignature);
  });

  test('are compared by what the data say, whatever their unit', async () => {
    const sites = [4, 1, 12, 7].map((events, i) => ({ group: `S${i}`, events, exposure: 10 + i }));
    // The same four sites with exposure in three units, a million times larger and smaller. The
    // rates change with the unit, but the verdict between the models should not.
    const found = [1, 1e6, 1e-6].map(async (unit) => {
      const rows = sites.map((site) => ({ ...site, exposure: site.exposure * unit }));
      const told = await engine.ask('constructs/describe', {
        construct: 'eventRate',
        spec: { pooling: 'shared', rows },
        alternativeSpecs: true,
      });
      const { alternatives = [] } = told.describe as ConstructDescription;
      const evidences = alternatives.map(
        async ({ spec }) => (await learn('eventRate', spec!)).diagnostics.logEvidence!,
      );
      const [first, ...others] = await Promise.all(evidences);
      // Differences of log evidence from the first alternative are log Bayes factors. Whatever the
      // unit adds to all the models alike cancels here.
      return others.map((evidence) => evidence - first);
    });
    const [own, ...elsewhere] = await Promise.all(found);
    expect(own).toHaveLength(2);
    // A precision of 0.7 allows differences up to about 0.1, which leaves room for sampling error.
    for (const factors of elsewhere)
      expect(factors).toEqual(own.map((factor) => expect.closeTo(factor, 0.7)));
  });

  test('families of lives are compared by what the data say, not by what was thought before', async () => {
    const around = [0.45, 0.66, 0.84, 1.02, 1.22, 1.5, 2];
    const rows = [500, 900, 1500, 2400].flatMap((life) =>
      around.map((each) => ({ group: `G${life}`, time: life * each })),
    );
    const own = { pooling: 'perGroup', priorTreatment: 'fixed', compact: false, rows };
    // Starting from either family, the priors of the alternatives must come out comparable, though
    // the exponential spec has no shape to hand on.
    for (const family of ['weibull', 'exponential'] as const) {
      const spec = withDefaultPriors('lifetime', { ...own, family } as LifetimeSpec);
      const body = { construct: 'lifetime', spec, alternativeSpecs: ['family'] };
      const told: ConstructDescription = (await engine.ask('constructs/describe', body)).describe;
      const others = told.alternatives!.filter(({ type }) => type === 'family').map((each) => each.spec!);
      const costs = await Promise.all(
        [spec, ...others]
          .filter((each) => each.family !== 'exponential')
          .map(async (each) => {
            const { classical } = await engine.ask('constructs/classical', {
              construct: 'lifetime',
              spec: each,
            });
            // The best log likelihood minus the log evidence is the price a family pays for its
            // priors. If one paid much more than another, the comparison would reflect the priors
            // and not the data. The exponential is left out above, as it has no shape to pay for.
            return classical.fitStats.logLik - (await learn('lifetime', each)).diagnostics.logEvidence!;
          }),
      );
      expect(Math.max(...costs) - Math.min(...costs), `${family}: ${costs}`).toBeLessThan(1.5);
    }
  });

  test('counts are compared as counts, measured values with every law that allows them', async () => {
    const familiesBeside = async (family: string, pooling = 'shared') => {
      const values = [0, 2, 1, 4, 3, 2].map((value, i) => ({ group: i % 2 ? 'A' : 'B', value }));
      const { describe: told } = await engine.ask('constructs/describe', {
        construct: 'distributionFit',
        spec: { family, pooling, rows: values },
        alternativeSpecs: true,
      });
      const { alternatives = [] } = told as ConstructDescription;
      // Keeps the families on offer and drops alternatives of other types.
      return alternatives.flatMap(({ type, spec }) => (type === 'family' ? spec!.family : []));
    };
    expect(await familiesBeside('poisson')).toEqual(['negbin']);
    expect(await familiesBeside('normal')).toEqual(
      expect.arrayContaining(['logistic', 'poisson', 'normalmix']),
    );
    // It knows no groups, so that two things would differ.
    expect(await familiesBeside('normal', 'perGroup')).not.toContain('normalmix');
  });

  test('are read back from a network that was changed', async () => {
    // Group B has no known number of trials, just the bounds 15 and 30, and has to come back from
    // the network unchanged.
    const spec = {
      priorParam: 'ab',
      rows: [rows[0], { group: 'B', n: 0, x: 2, nBound: { min: 15, max: 30 } }],
    };
    const { nodes, observations } = await build('betaBinomial', spec);
    // Edits the network and the observations as a user might: another prior for p, and 5 successes
    // in A. The reading must take these over the spec, turn the text '5' into a number and
    // recognise the prior as fixed.
    nodes.find(({ id }) => id === 'p')!.configuration.table!.expressions = ['Beta(2, 7, 0, 1)'];
    observations.find(({ node }) => node === 'x_A')!.entries = [{ value: '5', weight: 1 }];
    const body = { construct: 'betaBinomial', spec, network: { id: 'net', nodes }, observations };
    const { read } = await engine.ask('constructs/read', body);
    expect(read.rows).toEqual([{ group: 'A', n: 12, x: 5 }, spec.rows[1]]);
    expect(read.prior).toEqual({ priorParam: 'ab', priorTreatment: 'fixed', alpha: 2, beta: 7 });

    const split = {
      ...{ pooling: 'perGroup', priorTreatment: 'learned', priorParam: 'meanSpread', splitBy: ['place'] },
      rows: ['A', 'B', 'C', 'D'].map((group, i) => ({ group, n: 20, x: i, place: i % 2 ? 'in' : 'out' })),
    };
    // Nothing is edited this time, so the rows must return as they were, with the place that
    // splits the groups.
    const own = await build('betaBinomial', split);
    const asked = { construct: 'betaBinomial', spec: split, network: { id: 'net', nodes: own.nodes } };
    const again = await engine.ask('constructs/read', { ...asked, observations: own.observations });
    expect(again.read.rows).toEqual(split.rows);
    expect(again.read.prior).toMatchObject({ priorTreatment: 'learned', priorParam: 'meanSpread' });
  });

  test.each<[string, object, string]>([
    ['plate', {}, 'This engine does not know the kind “plate”.'],
    ['betaBinomial', {}, 'There are no data'],
    ['betaBinomial', { rows: [null] }, '“rows” must be a list of records.'],
    ['glm', { family: 'gaussian', rows: 'x, y' }, '“rows” must be a list of records.'],
    ['betaBinomial', { rows: [{ group: 'A', n: 3, x: 4 }] }, 'more successes than trials in “A”'],
    ['betaBinomial', { compact: false, rows: [{ group: 'A', n: 30000, x: 4 }] }, 'Choose Summary'],
    ['normal', { withinVar: 'known', rows: [{ group: 'A', estimate: 3, se: 0 }] }, 'must be above 0'],
    ['eventRate', { ratePrior: 'Gamma(1', rows: [{ group: '', events: 3, exposure: 1 }] }, 'cannot be read'],
    [
      'eventRate',
      { ratePrior: 'Uniform(-2, -1)', rows: [{ group: '', events: 3, exposure: 1 }] },
      'nothing above 0',
    ],
    ['distributionFit', { family: 'gamma', rows: [{ group: '', value: -3 }] }, 'every value above 0'],
    [
      'timeSeries',
      { model: 'localLevel', series: [{ y: 3 }, { y: 1 }, { y: 4 }], horizon: 1e9 },
      'At most 10,000',
    ],
  ])('of %s %j are refused in words', async (construct, spec, words) => {
    // The words need only occur somewhere in the message. Without the await, the test would end
    // before the refusal arrives.
    await expect(build(construct, spec)).rejects.toThrow(words);
  });
});

// Read as a number, 007 would lose its zeros. The quoted comma must not split the cell, the empty
// time becomes null, and the final line break adds no row.
test('text becomes a table whose names stay text', async () => {
  const { data } = await engine.ask('constructs/data', {
    text: 'id,time\n007,1.5\n"a, b",\n',
    reduce: 'raw',
  });
  expect(data).toEqual({
    headers: ['id', 'time'],
    rows: [
      ['007', 1.5],
      ['a, b', null],
    ],
  });
});
