/*
 * Checks the calculation of networks over time by sending requests to one running engine that the
 * tests share. Results are held against a second way to the same figures: the network written out
 * step by step, another calculation mode, or a posterior worked out by hand from the plan's laws
 * and readings. Figures that come from sampling get tolerances instead of equality, so changing a
 * particle count, a reading or a variance means checking the tolerance and the hand-made figure
 * with it. Lists over steps start at 0 and run through the rows of the table and then the horizon.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { NodeResult } from '../../common/document/resultTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

/**
 * Set in `beforeAll`, so it can be used inside tests and helpers that they call, but not while the
 * file is being loaded.
 */
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.stop());

/**
 * The order matters to the checks below: index 0 of a law is "no" and index 1 is "yes".
 */
const TWO = { states: ['no', 'yes'], nodeType: 'Labelled' as const };

/** Steps that exact routes take, each with what makes it hard. */
const EXACT_PLANS: Record<string, { route: string; plan: DbnStepPlan }> = {
  'states that look two steps back, an input and a fixed node': {
    route: 'forward-backward',
    plan: {
      nodes: [
        { id: 'kind', role: 'static', ...TWO, probabilities: [[0.3], [0.7]] },
        { id: 'u', role: 'input', ...TWO },
        {
          id: 'x',
          role: 'dynamic',
          ...TWO,
          parents: ['Previous(x)', 'Previous(x, 2)'],
          probabilities: [
            [0.9, 0.6, 0.5, 0.2],
            [0.1, 0.4, 0.5, 0.8],
          ],
          initial: [[0.6], [0.4]],
        },
        {
          id: 'z',
          role: 'dynamic',
          ...TWO,
          expression: 'Comparative(if(t > 3.5 && Previous(z) == "yes", "no", u))',
          initial: 'Comparative("yes")',
        },
        {
          id: 'y',
          role: 'dynamic',
          ...TWO,
          parents: ['x', 'kind', 'z'],
          probabilities: [
            [0.9, 0.8, 0.7, 0.6, 0.3, 0.1, 0.25, 0.2],
            [0.1, 0.2, 0.3, 0.4, 0.7, 0.9, 0.75, 0.8],
          ],
        },
      ],
      table: {
        columns: ['u', 'y'],
        rows: [
          ['yes', 'yes'],
          ['no', null],
          ['yes', 'no'],
          ['no', 'yes'],
          ['yes', 'yes'],
        ],
      },
      horizon: 2,
      futureInputs: { u: ['no', 'yes'] },
    },
  },
  'a fixed node above steps that read nothing of each other': {
    route: 'forward-backward',
    plan: {
      nodes: [
        { id: 'kind', role: 'static', ...TWO, probabilities: [[0.3], [0.7]] },
        {
          id: 'x',
          role: 'dynamic',
          ...TWO,
          parents: ['kind'],
          probabilities: [
            [0.9, 0.2],
            [0.1, 0.8],
          ],
        },
      ],
      table: { columns: ['x'], rows: [['no'], [null], ['no']] },
      horizon: 1,
    },
  },
  'numbers that look two steps back, with times and a sum': {
    route: 'kalman',
    plan: {
      nodes: [
        { id: 'u', role: 'input' },
        {
          id: 'x',
          role: 'dynamic',
          expression: 'Normal(0.8*Previous(x) - 0.3*Previous(x, 2) + u, 0.5*dt)',
          initial: 'Normal(1, 2)',
        },
        {
          id: 'total',
          role: 'dynamic',
          expression: 'Arithmetic(x + 0.1*t + Previous(u))',
          initial: 'Arithmetic(x)',
        },
        { id: 'y', role: 'dynamic', expression: 'Normal(2*total, 0.4)' },
      ],
      table: {
        columns: ['u', 'y'],
        rows: [
          [1, 2.5],
          [0.5, null],
          [0, 1],
          [2, 5],
        ],
        times: [1, 2, 4, 5],
      },
      horizon: 1,
      futureInputs: { u: [0] },
    },
  },
  'inputs that have a law at each step': {
    route: 'kalman',
    plan: {
      nodes: [
        { id: 'u', role: 'input', perStepLink: true },
        { id: 'x', role: 'dynamic', expression: 'Normal(u + Previous(u), 1)', initial: 'Normal(u, 1)' },
      ],
      table: { columns: ['x'], rows: [[1], [null], [4]] },
      horizon: 1,
      inputLaws: { u: [0, 1, 2, 3].map((mean) => ({ family: 'Normal', params: [mean, 0.5] })) },
    },
  },
  'numbers and states that have nothing to do with one another': {
    route: 'kalman',
    plan: {
      nodes: [
        { id: 'x', role: 'dynamic', expression: 'Normal(0.7*Previous(x), 1)', initial: 'Normal(3, 1)' },
        { id: 'y', role: 'dynamic', expression: 'Normal(x, 0.5)' },
        {
          id: 'z',
          role: 'dynamic',
          ...TWO,
          parents: ['Previous(z)'],
          probabilities: [
            [0.9, 0.4],
            [0.1, 0.6],
          ],
          initial: [[0.6], [0.4]],
        },
      ],
      table: {
        columns: ['y', 'z'],
        rows: [
          [2.5, null],
          [null, 'yes'],
          [1, null],
        ],
      },
      horizon: 1,
    },
  },
  'numbers under a fixed node with states': {
    route: 'kalman mixture',
    plan: {
      nodes: [
        { id: 'kind', role: 'static', ...TWO, probabilities: [[0.5], [0.5]] },
        {
          id: 'x',
          role: 'dynamic',
          expression: 'Normal(if(kind == "yes", 1, 0.2)*Previous(x), 1)',
          initial: 'Normal(3, 1)',
        },
        { id: 'y', role: 'dynamic', expression: 'Normal(x, 0.5)' },
      ],
      table: { columns: ['y'], rows: [[3], [2.6], [1.5], [1]] },
      horizon: 1,
    },
  },
};

// Each plan is calculated in three ways: directly, written out as an ordinary network with one
// node per step, and directly again with that written-out network as a view. The three have to
// agree step by step.
test.each(Object.entries(EXACT_PLANS))(
  'gives what the same network gives when written out: %s',
  async (_, { plan, route }) => {
    // Classifying must name the same route that calculating then takes, or clients would be told
    // one thing and get another.
    const { results: kind } = await engine.ask('dbn/classify', { step: plan });
    const { results: run } = await engine.ask('dbn/calculate', { step: plan });
    expect([kind.route, run.route, run.exact]).toEqual([route, route, 'exact']);

    // With `unroll` the answer is the written-out network and its observations instead of results;
    // `calculateWrittenOut` then has the ordinary engine calculate them.
    const { results: written } = await engine.ask('dbn/calculate', { step: plan, options: { unroll: true } });
    const { dataSets } = await calculateWrittenOut(written);
    // The view holds the same nodes and observations as the plan itself, so it must be accepted
    // and must change nothing.
    const view = {
      networks: [{ id: 'w', ...written.subgraph }],
      links: [],
      observations: written.observations,
    };
    const { results: viewed } = await engine.ask('dbn/calculate', { step: plan, view });
    expect(viewed.view).toMatchObject({ accepted: true, route, exact: 'exact' });
    // The key `w` is the network id that `calculateWrittenOut` gives.
    expect(run.logEvidence).toBeCloseTo(dataSets[0].diagnostics.w.logEvidence, 6);
    // Results of the written-out network are found by node name, which is the plan's id, an
    // underscore and the step counted from 0: `x_0`, `x_1` and so on.
    const resultOf = new Map<string, NodeResult>(
      dataSets[0].results.map((each: NodeResult) => [each.node, each]),
    );
    // Fixed nodes and inputs are left out; what is compared here are the nodes that have a law of
    // their own at each step.
    for (const { id } of plan.nodes.filter(({ role }) => role === 'dynamic')) {
      for (let step = 0; step < run.steps; step++) {
        const { resultValues, summaryStatistics } = resultOf.get(`${id}_${step}`)!;
        // A node without the `exact` mark passes if it has a single value, as a fixed or found one
        // has, since there is nothing to estimate about it.
        expect(summaryStatistics!.exact ?? resultValues.length === 1).toBe(true);
        const { probabilities, mean, sd } = run.nodes[id];
        const copy = viewed.view.nodes[`${id}_${step}`];
        // A node of the view stands for one step, so its figures carry no step index, unlike those
        // of the run. States are compared by the chance of the first state, numbers by their mean.
        expect(copy.probabilities?.[0] ?? copy.mean).toBeCloseTo(probabilities?.[step][0] ?? mean[step], 9);
        if (probabilities) {
          for (const [state, { value }] of resultValues.entries())
            expect(probabilities[step][state]).toBeCloseTo(value, 9);
        } else {
          expect(mean[step]).toBeCloseTo(summaryStatistics!.mean!, 6);
          // A value without any spread may come without a standard deviation, which then counts as
          // 0.
          expect(sd[step]).toBeCloseTo(summaryStatistics!.standardDeviation ?? 0, 6);
        }
      }
    }
  },
);

/**
 * Wraps the written-out network in a model with a single case, so callers read `dataSets[0]`. It
 * asks for the particle engine; the test that uses it checks separately that the figures are
 * nevertheless exact.
 */
function calculateWrittenOut({ subgraph, observations }: { subgraph: object; observations: object[] }) {
  const model = {
    id: 'w',
    networks: [{ id: 'w', name: 'w', ...subgraph }],
    links: [],
    settings: { engine: 'particle' },
  };
  const dataSets = [{ id: 'one', observations, results: [] }];
  return engine.ask('calculate/stream', { model, dataSets, particle: true });
}

/** A level that wanders, read with noise; what the readings add is fixed for the run. */
const LEVEL: DbnStepPlan = {
  nodes: [
    { id: 'x', role: 'dynamic', expression: 'Normal(Previous(x), 0.5)', initial: 'Normal(0, 4)' },
    { id: 'up', role: 'dynamic', ...TWO, expression: 'Comparative(if(x > 1, "yes", "no"))' },
    { id: 'y', role: 'dynamic', expression: 'Normal(x, 0.3)' },
  ],
  table: { columns: ['y'], rows: [[0.2], [0.9], [null], [2.2], [2], [2.6], [3.1], [2.4]] },
  horizon: 2,
};

// `x` and `y` are linear and normal, so the Kalman route gives them exactly, while `up` cuts `x`
// at 1 and has to be sampled from that exact part. The second run carries particles for everything
// and is measured against the first.
test('samples what only follows from an exact part, and carries particles when asked to, with errors that hold', async () => {
  const { results: exact } = await engine.ask('dbn/calculate', { step: LEVEL });
  expect(exact).toMatchObject({
    class: 'A',
    route: 'kalman',
    sampled: ['up'],
    nodes: { x: { exact: true }, up: { sampled: true } },
  });
  expect(exact.exact).toMatch(/^exact; sampled figures to ±[\d.]+% \(90%\)$/);
  const { results: sampled } = await engine.ask('dbn/calculate', {
    step: LEVEL,
    calculationMode: 'sampled',
    options: { particles: 8000 },
  });
  expect(sampled).toMatchObject({
    class: 'E',
    route: 'sequential',
    exact: 'sampled',
    diagnostics: { replicates: 4 },
  });
  // The sampled run has to find the evidence as well as the laws, here to within 0.1 on the log
  // scale.
  expect(Math.abs(sampled.logEvidence - exact.logEvidence)).toBeLessThan(0.1);
  exact.nodes.x.mean.forEach((mean: number, step: number) => {
    const { meanSe, mean: drawn, sd, filtered } = sampled.nodes.x;
    expect(meanSe[step]).toBeLessThan(0.05);
    expect(Math.abs(drawn[step] - mean)).toBeLessThan(0.07);
    expect(Math.abs(sd[step] / exact.nodes.x.sd[step] - 1)).toBeLessThan(0.1);
    expect(Math.abs(filtered.mean[step] - exact.nodes.x.filtered.mean[step])).toBeLessThan(0.07);
    // Given the readings `x` is normal, so the chance of lying above 1 follows from its mean and
    // deviation: a mean of 2 and a deviation of 0.5 would give the normal law at (2 - 1) / 0.5 =
    // 2, about 0.977. Both runs are held against this figure rather than against each other.
    const above = standardNormalCdf((mean - 1) / exact.nodes.x.sd[step]);
    expect(Math.abs(exact.nodes.up.probabilities[step][1] - above)).toBeLessThan(0.06);
    expect(Math.abs(sampled.nodes.up.probabilities[step][1] - above)).toBeLessThan(0.04);
  });
});

// Covers the same question in two modes, since a fixed node is learned differently by each: the
// class must be A' when the engine chooses and E when sampling is asked for.
test('learns what is fixed for the run, in every route', async () => {
  // The mean of ten readings of variance 1 under a normal prior of variance 4.
  const readings = [2.1, 3.2, 1.7, 2.8, 2.2, 3.9, 1.1, 2.5, 2.9, 2.6];
  // Precisions add up: 1/4 from the prior and 1 from each of the ten readings give a variance of 1
  // / 10.25, about 0.0976. The readings sum to 25, so the mean is about 2.44.
  const variance = 1 / (1 / 4 + 10);
  const mean = variance * readings.reduce((sum, value) => sum + value, 0);
  const step: DbnStepPlan = {
    nodes: [
      { id: 'm', role: 'static', expression: 'Normal(0, 4)' },
      { id: 'y', role: 'dynamic', expression: 'Normal(m, 1)' },
    ],
    table: { columns: ['y'], rows: readings.map((value) => [value]) },
    horizon: 1,
  };
  for (const calculationMode of ['auto', 'sampled']) {
    const { results } = await engine.ask('dbn/calculate', {
      step,
      calculationMode,
      options: { particles: 4000 },
    });
    expect(results.class).toBe(calculationMode === 'auto' ? "A'" : 'E');
    expect(Math.abs(results.parameters.m.mean - mean)).toBeLessThan(0.06);
    expect(Math.abs(results.parameters.m.sd / Math.sqrt(variance) - 1)).toBeLessThan(0.15);
    // Index 10 is the step after the ten readings. Its spread joins the noise of a reading, 1,
    // with what is still unknown of `m`: the root of 1.0976, about 1.048.
    expect(Math.abs(results.nodes.y.sd[10] / Math.sqrt(1 + variance) - 1)).toBeLessThan(0.1);
  }
});

// The last reading is at index 3 and the horizon adds the steps 4 and 5. Noise entering there
// reaches no reading, so its standardised estimate must be null, and not a 0 that would look like
// a finding.
test('no finding tells of the noise that enters after the last one', async () => {
  const step: DbnStepPlan = {
    nodes: [
      { id: 'rise', role: 'static', expression: 'Normal(0, 1)' },
      { id: 'x', role: 'dynamic', expression: 'Normal(Previous(x) + rise, 1)', initial: 'Normal(10, 4)' },
      { id: 'y', role: 'dynamic', expression: 'Normal(x, 0.5)' },
    ],
    table: { columns: ['y'], rows: [[10], [12], [13.5], [18.4]] },
    horizon: 2,
  };
  const { results } = await engine.ask('dbn/calculate', { step });
  const { standardised } = results.nodes.x.stateDisturbance;
  expect(standardised.map((value: number | null) => value === null)).toEqual(
    [0, 1, 2, 3, 4, 5].map((at) => at > 3),
  );
});

// The prior of `rise` is centred on 60, but `x` is read without noise as going from 4 to 8, which
// says 4. Particles drawn from the prior would hardly come near the answer, which makes this a
// hard case for sampling.
test('data far from what was expected of a fixed node move it as far as they should', async () => {
  const step: DbnStepPlan = {
    nodes: [
      { id: 'rise', role: 'static', expression: 'Normal(60, 2)' },
      { id: 'x', role: 'dynamic', expression: 'Normal(Previous(x) + rise, 1)', initial: 'Normal(0, 1)' },
    ],
    table: { columns: ['x'], rows: [[4], [8]] },
    horizon: 0,
  };
  const { results } = await engine.ask('dbn/calculate', { step });
  // Precision 1/2 from the prior and 1 from the one rise seen give a variance of 2/3, and a mean
  // of 2/3 * (30 + 4), about 22.7. The first reading tells nothing of `rise`, as the law of the
  // first step does not read it.
  const variance = 1 / (1 / 2 + 1);
  expect(Math.abs(results.parameters.rise.mean - variance * (60 / 2 + 4))).toBeLessThan(0.3);
  expect(Math.abs(results.parameters.rise.sd / Math.sqrt(variance) - 1)).toBeLessThan(0.15);
});

// With `stuck` at "yes", `shown` is exactly 0; with "no" it is drawn from a continuous law. A
// reading of exactly 0 therefore proves "yes", because a lump of probability outweighs any
// density, and a reading of 1 rules "yes" out.
test.each(['dynamic', 'static'] as const)('readings without noise tell of %s states', async (role) => {
  const step: DbnStepPlan = {
    nodes: [
      { id: 'stuck', role, ...TWO, probabilities: [[0.9], [0.1]] },
      { id: 'x', role: 'dynamic', expression: 'Normal(1, 4)' },
      {
        id: 'shown',
        role: 'dynamic',
        parents: ['stuck', 'x'],
        partitions: ['stuck'],
        expressions: ['Normal(x, 1)', 'Arithmetic(0)'],
      },
      { id: 'pairs', role: 'dynamic', nodeType: 'IntegerInterval', expression: 'Poisson(3)' },
      { id: 'all', role: 'dynamic', nodeType: 'IntegerInterval', expression: 'Arithmetic(2 * pairs)' },
    ],
    table: {
      columns: ['shown', 'all'],
      rows: [
        [0, 8],
        [1, 4],
      ],
    },
    horizon: 0,
  };
  const { results } = await engine.ask('dbn/calculate', { step, options: { particles: 8000 } });
  const { stuck, pairs } = results.nodes;
  // A state of its own at each step gives "yes" and then "no", so the chances of "no" are 0 and 1.
  // A fixed state must suit both readings, and the 1 in the second row excludes "yes" for the
  // whole run.
  expect(stuck.probabilities.map(([no]: number[]) => no)).toEqual(role === 'static' ? [1, 1] : [0, 1]);
  // `all` is twice `pairs`, so readings of 8 and 4 leave exactly 4 and 2. Sampling has to hit
  // them, not merely come near.
  expect(pairs.mean).toEqual([4, 2]);
});

// `shown` tells of `stuck` one step earlier: the 0 in the second row proves "yes" at the first
// step, and the 1 in the third proves "no" at the second. The first row comes from the initial law
// and tells nothing.
test('what an earlier state gives for certain tells of that state, found or not', async () => {
  const step: DbnStepPlan = {
    nodes: [
      { id: 'stuck', role: 'dynamic', ...TWO, probabilities: [[0.9], [0.1]] },
      {
        id: 'shown',
        role: 'dynamic',
        parents: ['Previous(stuck)'],
        partitions: ['Previous(stuck)'],
        expressions: ['Normal(1, 4)', 'Arithmetic(0)'],
        initial: 'Normal(1, 4)',
      },
    ],
    table: { columns: ['shown'], rows: [[1], [0], [1]] },
    horizon: 1,
  };
  const { results } = await engine.ask('dbn/calculate', { step, options: { particles: 8000 } });
  const [first, second, third] = results.nodes.stuck.probabilities.map(([, yes]: number[]) => yes);
  expect([first, second]).toEqual([1, 0]);
  // The third state would show itself at the step after the last reading, so it keeps its own
  // chance of 0.1.
  expect(Math.abs(third - 0.1)).toBeLessThan(0.02);
});

// The second reading, -2, is either the earlier `x` itself, if `late` was "yes", or a draw from a
// much wider law. Neither is certain, so the two densities have to be weighed against each other.
test('a calculated reading tells of the earlier step that it shows', async () => {
  const step: DbnStepPlan = {
    nodes: [
      { id: 'late', role: 'dynamic', ...TWO, probabilities: [[0.5], [0.5]] },
      { id: 'x', role: 'dynamic', expression: 'Normal(0, 20)' },
      {
        id: 'shown',
        role: 'dynamic',
        parents: ['Previous(late)', 'Previous(x)'],
        partitions: ['Previous(late)'],
        expressions: ['Normal(0, 400)', 'Arithmetic(Previous(x))'],
        initial: 'Normal(0, 400)',
      },
    ],
    table: { columns: ['shown'], rows: [[3], [-2]] },
    horizon: 0,
  };
  const { results } = await engine.ask('dbn/calculate', { step, options: { particles: 16_000 } });
  // The normal density at -2, where the square over twice the variance is 4 / (2 * variance) = 2 /
  // variance. The factor 1/√(2π) is left out because it cancels in the ratio below.
  const density = (variance: number) => Math.exp(-2 / variance) / Math.sqrt(variance);
  // Both states start at 0.5, so the prior cancels too. The densities are about 0.2023 for
  // variance 20 and 0.0498 for 400, which makes the chance of "yes" about 0.80.
  const right = density(20) / (density(20) + density(400));
  expect(Math.abs(results.nodes.late.probabilities[0][1] - right)).toBeLessThan(0.08);
});

// Only the sum of two counts is read, so the particles have to hit `a + b` exactly. The right
// answer is known, because the sum of two Poisson counts with the same rate is Poisson with twice
// that rate, and a gamma prior stays gamma.
test('sums of counts tell of their rate as they should, however few particles give them', async () => {
  const found = [13, 10, 16, 14, 12, 15, 11, 17, 13, 12];
  const count = { role: 'dynamic', nodeType: 'IntegerInterval' } as const;
  const step: DbnStepPlan = {
    nodes: [
      { id: 'rate', role: 'static', expression: 'Gamma(4, 1)' },
      { id: 'a', ...count, parents: ['rate'], expression: 'Poisson(rate)' },
      { id: 'b', ...count, parents: ['rate'], expression: 'Poisson(rate)' },
      { id: 'all', ...count, parents: ['a', 'b'], expression: 'Arithmetic(a + b)' },
    ],
    table: { columns: ['all'], rows: found.map((sum) => [sum]) },
    horizon: 0,
  };
  const { results } = await engine.ask('dbn/calculate', { step, options: { particles: 4000 } });
  // The sums add up to 133, so the shape goes from 4 to 137. Each reading counts as two units of
  // exposure, taking the rate parameter from 1 to 21: a mean of about 6.52 and a deviation of
  // about 0.56.
  const shape = 4 + found.reduce((sum, each) => sum + each, 0);
  const times = 1 + 2 * found.length;
  // Also serves as the log of the gamma function, since for whole numbers Γ(n) is (n - 1)!. It
  // gives 0 for both 0 and 1.
  const logFactorial = (n: number): number => (n > 1 ? Math.log(n) + logFactorial(n - 1) : 0);
  // The rate integrated out in closed form: Γ(137) / Γ(4) / 21^137, times 2^k / k! for each sum k
  // that was read.
  const logEvidence =
    logFactorial(shape - 1) -
    logFactorial(3) -
    shape * Math.log(times) +
    found.reduce((sum, each) => sum + each * Math.log(2) - logFactorial(each), 0);
  const { mean, sd } = results.parameters.rate;
  expect(Math.abs(mean - shape / times)).toBeLessThan(0.2);
  expect(Math.abs(sd / (Math.sqrt(shape) / times) - 1)).toBeLessThan(0.25);
  expect(Math.abs(results.logEvidence - logEvidence)).toBeLessThan(1);
});

// The law of `m` is nothing but a list of 120 draws from elsewhere. However many particles are
// then run, the mean of `y` cannot be surer than a mean of 120 values.
test('what it read as draws makes its figures as unsure as these few draws are, whatever is sampled from them', async () => {
  const draws = Array.from({ length: 120 }, (_, i) => [i % 60]);
  // The whole numbers 0 to 59, each there twice, have the variance (60² - 1) / 12, about 299.9.
  // Divided by 120 draws this gives a standard error of about 1.58.
  const expected = Math.sqrt((60 ** 2 - 1) / 12 / draws.length);
  // `fromPrior` ties the node to the column of the same name in `particlePrior`, so it needs no
  // law of its own.
  const own = { role: 'static', fromPrior: true } as const;
  const numbers: DbnStepPlan = {
    nodes: [
      { id: 'm', ...own },
      { id: 'y', role: 'dynamic', expression: 'Normal(m, 1)' },
    ],
    particlePrior: { names: ['m'], draws },
    table: { columns: [], rows: [] },
    horizon: 2,
  };
  for (const calculationMode of ['auto', 'sampled']) {
    const options = { particles: 8000, endLaws: ['y'], precision: undefined as object | undefined };
    const { results } = await engine.ask('dbn/calculate', { step: numbers, calculationMode, options });
    const { meanSe, mcSe } = results.nodes.y;
    // The two modes give this error under different names, so whichever is there is taken.
    expect(Math.abs((meanSe ?? mcSe)[1] / expected - 1)).toBeLessThan(0.1);
    // More particles could not help.
    options.precision = { target: 0.01, maxParticles: 1e6, start: 1000 };
    const { results: precise } = await engine.ask('dbn/calculate', {
      step: numbers,
      calculationMode,
      options,
    });
    // The target lies far below 1.58, so it must be reported as missed, and early: growing from
    // 1,000 to the permitted million would spend time on an error that stays.
    expect(precise.diagnostics.precision.precision).toBe('not reached');
    expect(precise.diagnostics.precision.particles).toBeLessThan(5000);
  }
});

// The variance of `y` given `m` is so small that `y` practically is a function of `m`. Its error
// therefore has to follow from the number of values kept for `m`, not from the 16,000 particles.
test('what follows from a learned value is as unsure as the few values that stand for it', async () => {
  const step: DbnStepPlan = {
    nodes: [
      { id: 'm', role: 'static', expression: 'Normal(0, 1)' },
      { id: 'x', role: 'dynamic', expression: 'Normal(m, 1)' },
      { id: 'y', role: 'dynamic', expression: 'LogNormal(m / 2, 0.0001)' },
    ],
    table: { columns: ['x'], rows: [[1]] },
    horizon: 1,
  };
  const { results } = await engine.ask('dbn/calculate', { step, options: { particles: 16_000 } });
  const { meanSe, sd } = results.nodes.y;
  const values = results.diagnostics.parameterDraws;
  // The usual error of a mean, with the count that the engine itself reports in place of the
  // particle count.
  expect(Math.abs(meanSe[0] / (sd[0] / Math.sqrt(values)) - 1)).toBeLessThan(0.2);
});

// A finished run of LEVEL is put into a model, and an ordinary network reads from it: the law of
// `x` at the end, the law at step 3, and the chance of one state. The figures of that network must
// then be those of the run.
test('hands the laws of its last run to ordinary networks', async () => {
  // `endLaws` keeps the particles of the last step and `paths` whole courses of `x`. The links
  // further down need both, the one with `step: 3` reading from the courses.
  const { results: run } = await engine.ask('dbn/calculate', {
    step: LEVEL,
    options: { particles: 4000, endLaws: ['x', 'up'], paths: ['x'], pathDraws: 500 },
  });
  const type = 'ContinuousInterval';
  const own = (id: string, expression: string) => ({
    id,
    name: id,
    configuration: { type, simulated: true, table: { type: 'Expression', expressions: [expression] } },
  });
  // Network `d` already carries its result, while `e` has none. The link from `e` is there to make
  // the reader wait for something.
  const model = {
    id: 'm',
    networks: [
      {
        id: 'd',
        name: 'Level',
        kind: 'dynamic',
        nodes: [
          own('x', 'Normal(Previous(x), 0.5)'),
          { id: 'up', name: 'up', configuration: { type: 'Labelled', states: ['no', 'yes'] } },
        ],
        links: [],
        dbnResult: { result: run, key: '', at: 0 },
      },
      {
        id: 'o',
        name: 'Reader',
        nodes: [
          own('end', 'Normal(0, 1)'),
          own('third', 'Normal(0, 1)'),
          own('difference', 'Arithmetic(end - third)'),
          own('chance', 'Arithmetic(100 * dynamic_up)'),
        ],
        links: ['end', 'third'].map((parent) => ({ parent, child: 'difference' })),
      },
      { id: 'e', name: 'Waits', kind: 'dynamic', nodes: [own('w', 'Normal(0, 1)')], links: [] },
    ],
    links: [
      { sourceNetwork: 'd', sourceNode: 'x', targetNetwork: 'o', targetNode: 'end' },
      { sourceNetwork: 'd', sourceNode: 'x', targetNetwork: 'o', targetNode: 'third', step: 3 },
      {
        sourceNetwork: 'd',
        sourceNode: 'up',
        targetNetwork: 'o',
        targetNode: 'chance',
        type: 'State',
        passState: 'yes',
      },
      { sourceNetwork: 'e', sourceNode: 'w', targetNetwork: 'o', targetNode: 'end' },
    ],
    settings: { engine: 'particle' },
  };
  const { results } = await engine.ask('dbn/standins', { model, networkIds: ['o'] });
  // The reader is blocked because one of its sources has not been calculated. A model comes back
  // nevertheless, and the rest of the test calculates it.
  expect(results.awaiting).toEqual({ dbns: ['e'], blocked: ['o'] });
  expect(results.notes).toHaveLength(3);
  const { dataSets } = await engine.ask('calculate/stream', {
    model: results.model,
    networkIds: results.networkIds,
    dataSets: [{ id: 'one', observations: [], results: [] }],
    particlePrior: results.particlePriors,
    particle: true,
  });
  const figures = (id: string) =>
    dataSets[0].results.find((each: NodeResult) => each.network === 'o' && each.node === id)
      .summaryStatistics;
  // `x` was asked for first in `endLaws`, so it is the first entry of a particle's values.
  const ends = run.endLaws.particles.values.map(([x]: number[]) => x);
  // Links count steps from 1 and paths from 0, so step 3 is at index 2.
  const thirds = run.paths.values.x.map((path: number[]) => path[2]);
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
  // Pairs the end and the third step by index, which is right only as long as both lists hold the
  // same runs in the same order.
  const differences = ends.map((end: number, i: number) => end - thirds[i]);
  expect(figures('end').mean).toBeCloseTo(mean(ends), 6);
  // Both come from the same runs, so that their difference has its own spread.
  expect(figures('difference').standardDeviation).toBeCloseTo(
    Math.sqrt(mean(differences.map((value: number) => (value - mean(differences)) ** 2))),
    2,
  );
  // LEVEL has 8 rows and a horizon of 2, so index 9 is the last step. The link passes the chance
  // of "yes" as a number, which the reader multiplies by 100.
  expect(figures('chance').mean).toBeCloseTo(100 * run.nodes.up.probabilities[9][1], 6);
});

// Follows one request through its life: answers in the order of the cases, progress while it runs,
// cancelling, and the state afterwards.
test('answers every case, tells how far it is, and stops when asked', async () => {
  const cases = [0, 5].map((first, i) => ({
    id: `case ${i}`,
    step: { ...LEVEL, table: { columns: ['y'], rows: [[first]] } },
  }));
  // With one reading and a prior of variance 4, a reading of 5 gives 5 * 4 / 4.3, about 4.65,
  // which rounds to 5; a reading of 0 stays at 0. The rounded means thus show that answers and
  // cases are not mixed up.
  const { cases: answers } = await engine.ask('dbn/calculate', { cases, options: { particles: 400 } });
  expect(
    answers.map(({ id, results }: { id: string; results: { nodes: { x: { mean: number[] } } } }) => [
      id,
      Math.round(results.nodes.x.mean[0]),
    ]),
  ).toEqual([
    ['case 0', 0],
    ['case 1', 5],
  ]);

  const options = { particles: 4_000_000, runId: 'dbn-1' };
  // Deliberately not awaited, as the requests below have to reach the engine while this one runs.
  // The particle count is this large so that it does not finish first.
  const long = engine.ask('dbn/calculate', { cases, calculationMode: 'sampled', options });
  let progress = { running: false, phase: '' };
  // Progress is kept per case under the run id, a colon and the case id. The loop ends once a
  // phase is told, so the run has to last long enough to be seen.
  while (!progress.phase) progress = (await engine.ask('dbn/progress', { runId: 'dbn-1:case 0' })).results;
  expect(progress).toMatchObject({ running: true, phase: 'filtering' });
  // Cancels by the id of the second case while the first is being worked on; the request as a
  // whole must end as cancelled.
  expect(await engine.ask('dbn/cancel', { runId: 'dbn-1:case 1' })).toMatchObject({ status: 'success' });
  expect(await long).toMatchObject({ status: 'failure', reason: 'cancelled' });
  // Nothing may be left under the run id once the request has ended.
  expect((await engine.ask('dbn/progress', { runId: 'dbn-1' })).results).toEqual({ running: false });
});

// Three networks read the same `level` of one hub. Two of them pass what their readings say back
// to it, and `apart` only listens.
test('lets networks inform each other through a common source, but for those that read it One-way', async () => {
  // The input reads the same hub node at each step, including the one of the horizon, for which
  // the added 0 stands in the list. `curved` gets a node that cuts at 2, so that it is not purely
  // linear and normal like the others.
  const chain = (id: string, readings: number[], more: object = {}) => ({
    id,
    step: {
      nodes: [
        { id: 'u', role: 'input', perStepLink: true },
        { id: 'y', role: 'dynamic', expression: 'Normal(u, 1)' },
        ...(id === 'curved'
          ? [{ id: 'high', role: 'dynamic', ...TWO, expression: 'Comparative(if(u > 2, "yes", "no"))' }]
          : []),
      ],
      table: { columns: ['y'], rows: readings.map((reading) => [reading]) },
      horizon: 1,
    },
    inputs: { u: { hub: 'h', nodes: [...readings, 0].map(() => 'level') } },
    paths: id === 'curved' ? ['y', 'high'] : ['y'],
    ...more,
  });
  const configuration = { type: 'ContinuousInterval', simulated: true };
  const table = { type: 'Expression', expressions: ['Normal(0, 4)'] };
  const { results } = await engine.ask('dbn/shared', {
    hubs: [
      {
        id: 'h',
        name: 'Hub',
        nodes: [{ id: 'level', name: 'level', configuration: { ...configuration, table } }],
        links: [],
      },
    ],
    chains: [chain('linear', [2, 3]), chain('curved', [1]), chain('apart', [-2, -2], { oneWay: true })],
    outer: 4000,
  });
  // Normal readings of variance 1 under a prior of variance 4.
  const posterior = (readings: number[]) =>
    readings.reduce((sum, value) => sum + value, 0) / (readings.length + 1 / 4);
  // The readings of `linear` and `curved` count together, those of `apart` do not: 6 / 3.25, about
  // 1.85. With the two readings of -2 the mean would be far lower.
  const level = posterior([2, 3, 1]);
  expect(Math.abs(results.hubs.h.level.mean - level)).toBeLessThan(0.08);
  // Of a normal law its median is by √(π/2) as uncertain as its mean.
  const { meanSe, percentileSe } = results.hubs.h.level;
  // One sampled error divided by another is itself rough, so 0 digits are asked for, which lets
  // the ratio be off by up to 0.5.
  expect(percentileSe['50'] / meanSe[0] / Math.sqrt(Math.PI / 2)).toBeCloseTo(1, 0);
  // Few draws lie as far out as the 99.9th percentile, so it must be told as much less certain
  // than the median.
  expect(percentileSe['99.9']).toBeGreaterThan(2 * percentileSe['50']);
  const meanAt = (id: string, step: number) => {
    const paths: number[][] = results.chains[id].paths.y;
    return paths.reduce((sum, path) => sum + path[step], 0) / paths.length;
  };
  // Index 2 is the first step of `linear` without a reading, where the mean of `y` is that of the
  // level. For `curved`, with one reading, that is index 1.
  expect(Math.abs(meanAt('linear', 2) - level)).toBeLessThan(0.1);
  expect(Math.abs(meanAt('curved', 1) - level)).toBeLessThan(0.1);
  // `apart` learns from its own two readings and the hub's prior, but not from the other networks:
  // -4 / 2.25, about -1.78.
  expect(Math.abs(meanAt('apart', 2) - posterior([-2, -2]))).toBeLessThan(0.1);
  // Paths hold states by their index, so 1 is "yes". As `high` says whether the level lies above
  // 2, its share must match that of the hub's own rows.
  const high = results.chains.curved.paths.high.filter(([state]: unknown[]) => state === 1).length / 4000;
  expect(
    Math.abs(high - results.hubs.h.level.rows.filter((value: number) => value > 2).length / 4000),
  ).toBeLessThan(0.02);
});

// The hub's nodes are told in ranges, but the chain calculates with numbers. It therefore has to
// get values from within the ranges, and not positions or midpoints.
test('a network over time reads the numbers of common sources, whatever states they are told in', async () => {
  const ranged = (id: string, states: string[], table: object) => ({
    id,
    name: id,
    configuration: { type: 'ContinuousInterval', states, table },
  });
  const { results } = await engine.ask('dbn/shared', {
    hubs: [
      {
        id: 'h',
        name: 'Hub',
        nodes: [
          ranged('level', ['-Infinity - 0', '0 - 4', '4 - Infinity'], {
            type: 'Expression',
            expressions: ['Normal(3, 4)'],
          }),
          ranged('typed', ['0 - 2', '2 - 10'], { type: 'Manual', probabilities: [[0.5], [0.5]] }),
        ],
        links: [],
        observations: [{ node: 'level', entries: [{ value: '4 - Infinity', weight: 1 }] }],
      },
    ],
    chains: [
      {
        id: 'c',
        step: {
          nodes: [
            { id: 'u', role: 'input', perStepLink: true },
            { id: 'f', role: 'static', expression: 'Normal(0, 1)' },
            { id: 'y', role: 'dynamic', expression: 'Normal(10 * u + f, 1)' },
          ],
          table: { columns: ['y'], rows: [[null]] },
          horizon: 0,
        },
        inputs: { u: { hub: 'h', nodes: ['level'] } },
        fixed: { f: { hub: 'h', node: 'typed' } },
        paths: ['y', 'f'],
      },
    ],
    outer: 4000,
  });
  // Takes the first step of each path. The divisor is the `outer` count of the request, so the two
  // have to change together.
  const mean = (id: string) =>
    results.chains.c.paths[id].reduce((sum: number, [value]: number[]) => sum + value, 0) / 4000;
  // Half a deviation above its mean the law has its greater part behind it: 3 + 2 * 0.3521 / 0.3085.
  const level = 5.282;
  expect(results.hubs.h.level).toMatchObject({ marginal: [0, 0, 1], mean: expect.closeTo(level, 1) });
  // `typed` lies evenly within its ranges: half the weight around 1 and half around 6 make 3.5.
  // The law written for `f` in the plan has mean 0, so this also shows that the hub's value takes
  // its place.
  expect(Math.abs(mean('f') - 3.5)).toBeLessThan(0.15);
  // `y` is 10 times the level plus `f`, so an error in the level counts tenfold; hence the wide
  // tolerance.
  expect(Math.abs(mean('y') - 10 * level - 3.5)).toBeLessThan(1);
});

// The second case grows tenfold from 1, so step n holds 10^(n - 1). Step 309 still fits a double
// at 10^308, and step 310 is the first that overflows. The horizon of 400 makes sure that the run
// gets there.
test.each([
  ['a variance below 0', 'Normal(0, 3 - t)', undefined, 'step 3'],
  ['a value without an end', 'Arithmetic(10 * Previous(x))', 'Arithmetic(1)', 'step 310'],
])('%s is told, not left empty', async (_, expression, initial, where) => {
  const step: DbnStepPlan = {
    nodes: [{ id: 'x', role: 'dynamic', expression, initial }],
    table: { columns: [], rows: [] },
    horizon: 400,
  };
  for (const calculationMode of ['auto', 'sampled']) {
    const { messages } = await engine.ask('dbn/calculate', { step, calculationMode });
    // The message has to name both the node and the step, in either mode.
    expect(messages[0]).toContain(`“x” has no value at ${where}`);
  }
});

// `y` repeats `x` exactly and `x` lies between 0 and 1, so 3 cannot occur while 0.3 can. The
// second call guards against a warning that is given whatever was read.
test('a reading that the network can hardly give is told', async () => {
  const warningsAt = async (found: number) => {
    const step: DbnStepPlan = {
      nodes: [
        { id: 'x', role: 'dynamic', expression: 'Uniform(0, 1)' },
        { id: 'y', role: 'dynamic', expression: 'Arithmetic(x)' },
      ],
      table: { columns: ['y'], rows: [[found]] },
      horizon: 0,
    };
    const { results } = await engine.ask('dbn/calculate', { step });
    return results.warnings.join(' ');
  };
  expect(await warningsAt(3)).toContain('the row may be impossible');
  expect(await warningsAt(0.3)).not.toContain('impossible');
});

// Compares the error that the engine tells with the error that it makes, over runs that differ in
// nothing but their seed.
test('the error of what particles learn for the whole run tells how far off it is', async () => {
  const step: DbnStepPlan = {
    nodes: [
      { id: 'm', role: 'static', expression: 'Normal(0, 1)' },
      { id: 'x', role: 'dynamic', expression: 'Normal(m + 0.5 * Previous(x), 0.5)', initial: 'Normal(0, 1)' },
    ],
    table: { columns: ['x'], rows: [[1], [3.5], [4.5], [6]] },
    horizon: 0,
  };
  const learned = async (seed: number) => {
    const options = { particles: 4000, seed };
    return (await engine.ask('dbn/calculate', { step, options, calculationMode: 'sampled' })).results
      .parameters.m;
  };
  // Three readings of variance 0.5 under a prior of variance 1.
  const right = (3 + 2.75 + 3.75) / (3 + 0.5);
  const off: number[] = [];
  for (let seed = 1; seed <= 12; seed++) {
    const { mean, particleSamplingError } = await learned(seed);
    off.push((mean - right) / particleSamplingError);
  }
  // The root mean square of the misses, measured in told errors. It would be about 1 if the told
  // error were right; 1.8 leaves room for chance among 12 seeds, but not for errors told as half
  // of what they are.
  expect(Math.hypot(...off) / Math.sqrt(off.length)).toBeLessThan(1.8);
});
