/*
 * Checks the causal routes of a running engine against figures that can be worked out by hand from
 * small networks. One engine is started before the tests and stopped after them, so they share it
 * and differ just in the model and config they send. Small builders turn ids, chances and formulas
 * into nodes and links, and others turn short facts into interventions and observations. Expected
 * figures come either from the same constants that fill the tables or from formulas whose noise
 * cancels when two worlds share it.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
// Starting the engine gets up to a minute, since a hook that outlasts its time limit would fail
// the whole run.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * Each number is the chance of “True” in one column of the table, so there must be one for each
 * combination of parent states. The “False” row is the complement, which keeps every column at a
 * sum of 1.
 */
const truth = (id: string, ...yes: number[]): Node => ({
  id,
  name: id,
  configuration: {
    type: 'Boolean',
    states: ['False', 'True'],
    table: { type: 'Manual', probabilities: [yes.map((p) => 1 - p), yes] },
  },
});
const numeric = (id: string, expression: string): Node => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
  },
});
const whole = (expression: string): Node['configuration'] => ({
  type: 'IntegerInterval',
  simulated: true,
  table: { type: 'Expression', expressions: [expression] },
});
/**
 * Each link is a two-character word that is destructured into parent and child, so “zx” means z to
 * x and ids must be a single character.
 */
const network = (id: string, nodes: Node[], links: string) => ({
  id,
  name: id,
  kind: 'causal' as const,
  nodes,
  links: links.split(' ').map(([parent, child]) => ({ parent, child })),
});

const ranked: Node = {
  id: 'r',
  name: 'r',
  configuration: {
    type: 'Ranked',
    states: ['Low', 'Medium', 'High'],
    table: { type: 'Manual', probabilities: [[0.2], [0.5], [0.3]] },
  },
};

/**
 * One formula for each state of r, in the order of its states: Medium gives w + 10.
 */
const split: Node = {
  id: 's',
  name: 's',
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Partitioned', partitions: ['r'], expressions: ['w', 'w + 10', 'w + 20'] },
  },
};

/** z causes both x and y; y's chance by z, then x. */
const Z = 0.4;
const X = [0.2, 0.7];
/**
 * Indexed as Y[z][x]. Flattened it reads 0.1, 0.5, 0.3, 0.9, so x changes fastest, and the links
 * of the network name z before x to match.
 */
const Y = [
  [0.1, 0.5],
  [0.3, 0.9],
];
const model: Model = {
  id: 'causal',
  networks: [
    network('truths', [truth('z', Z), truth('x', ...X), truth('y', ...Y.flat())], 'zx zy xy'),
    network(
      'numbers',
      [
        numeric('a', 'Normal(0, 1)'),
        numeric('b', 'Normal(2 * a, 1)'),
        numeric('c', 'Normal(a + 3 * b, 4)'),
        numeric('g', 'Gamma(2, exp(0.1 * b))'),
      ],
      'ab ac bc bg',
    ),
    network(
      'doses',
      [
        {
          ...{ id: 'd', name: 'd' },
          configuration: {
            type: 'Labelled',
            states: ['none', 'half', 'full'],
            table: { type: 'Manual', probabilities: [[0.1], [0.8], [0.1]] },
          },
        },
        truth('e', 0.1, 0.5, 0.9),
        { ...numeric('n', 'Poisson(3)'), configuration: whole('Poisson(3)') },
        numeric('m', 'Normal(-abs(n - 3), 1)'),
      ],
      'de nm',
    ),
    network('split', [ranked, numeric('w', 'Normal(0, 1)'), split], 'rs ws'),
    network('mixed', [ranked, numeric('w', 'Normal(0, 1)'), numeric('v', 'Normal(10 * r + w, 1)')], 'rv wv'),
    network(
      'read',
      [numeric('w', 'Normal(0, 1)'), numeric('v', 'Normal(w, 1)'), numeric('k', 'Arithmetic(mean(v) + w)')],
      'wv vk wk',
    ),
  ],
  dataSets: [],
  settings: { particle: { count: 20_000 } },
};

/**
 * A refused question comes back as its messages joined into one string instead of a results
 * object. Tests of refusals therefore match text, while the others read fields.
 */
async function ask(route: string, config: object) {
  const { results, messages } = await engine.ask(`causal/${route}`, { model, config, particle: true });
  return results ?? messages.join(' ');
}
/**
 * The type of the value decides how it is told: a string names a state and a number is a value. A
 * state whose label looks like a number must therefore be passed as a string.
 */
const set = (node: string, value: string | number) =>
  typeof value === 'string' ? { node, state: value } : { node, value };
/**
 * Returns a fragment to spread into a config. Without facts it still holds an empty list of
 * observations.
 */
const given = (facts: object) => ({
  factual: { observations: Object.entries(facts).map(([node, value]) => set(node, value)) },
});

describe('effects', () => {
  // The id of the outcome picks the network, so an outcome outside a, b, c and g is looked up
  // among the truths.
  const effects = (node: string, a: object, b: object, facts = {}) =>
    ask('effects', {
      network: 'abcg'.includes(node) ? 'numbers' : 'truths',
      dataSet: 'effects',
      outcome: { node },
      worldA: { interventions: [a] },
      worldB: { interventions: [b] },
      ...given(facts),
    });

  test('forcing a cause leaves out what it has in common with the outcome', async () => {
    const { contrasts } = await effects('y', set('x', 'False'), set('x', 'True'));
    // Weighs y by the plain chance of z, not by the chance of z given x: 0.6 * 0.1 + 0.4 * 0.3 =
    // 0.18 and 0.6 * 0.5 + 0.4 * 0.9 = 0.66. Merely observing x would shift z and give another
    // difference.
    const [no, yes] = [0, 1].map((x) => (1 - Z) * Y[0][x] + Z * Y[1][x]);
    expect(contrasts).toEqual([
      {
        name: 'ace',
        value: expect.closeTo(yes - no, 9),
        worldA: expect.closeTo(no, 9),
        worldB: expect.closeTo(yes, 9),
      },
    ]);
  });

  test('numbers are compared in mean, percentiles, spread and excess', async () => {
    const { contrasts } = await effects('c', set('b', 0), set('b', 2));
    // Several contrasts share the name “quantileShift”, so a level is needed to pick one of them.
    // Without a level the first match by name is taken.
    const figure = (name: string, level?: number) =>
      contrasts.find(
        (each: { name: string; level?: number }) => each.name === name && (!level || each.level === level),
      );
    expect(figure('ace').value).toBeCloseTo(6, 1);
    expect(figure('quantileShift', 90).value).toBeCloseTo(6, 1);
    // The second argument of Normal is a variance: with b forced, c keeps 1 from a and 4 of its
    // own, in both worlds.
    expect(figure('spreadSD').worldB).toBeCloseTo(Math.sqrt(5), 1);
    expect(figure('spreadIQR').value).toBeCloseTo(0, 1);
    // The threshold is the median of world A, about 0. World B has mean 6 and variance 5, so it
    // exceeds that with the chance of a standard normal below 6 / √5 = 2.68, which is 0.9963.
    expect(figure('exceedanceShift')).toMatchObject({
      worldA: expect.closeTo(0.5, 2),
      worldB: expect.closeTo(0.9963, 2),
    });
  });

  test('what is known of the real world fixes the noise of the others', async () => {
    // b lies 1 above what a says, c 2 below what both say.
    const { contrasts, overridden } = await effects('c', set('a', 1), set('a', 2), { a: 1, b: 3, c: 8 });
    // World A repeats the facts and must return the observed 8. In world B, b = 2 * 2 + 1 = 5 and
    // c = 2 + 3 * 5 - 2 = 15. The observed b must not hold b at 3 there, only supply its noise.
    expect(contrasts[0]).toMatchObject({ worldA: expect.closeTo(8, 6), worldB: expect.closeTo(15, 6) });
    expect(overridden).toEqual([{ node: 'a', network: 'numbers' }]);
    const gamma = await effects('g', set('b', 3), set('b', 13), { b: 3, g: 5 });
    expect(gamma.contrasts[0].worldA).toBeCloseTo(5, 5);
    // Raising b by 10 multiplies the scale exp(0.1 * b) by e, and a gamma draw with the same noise
    // grows by the same factor.
    expect(gamma.contrasts[0].worldB).toBeCloseTo(5 * Math.E, 4);
  });

  test('a number that was read inside a state stays what it was', async () => {
    const { contrasts } = await ask('effects', {
      network: 'mixed',
      dataSet: 'effects',
      outcome: { node: 'v' },
      worldA: { interventions: [set('w', 0)] },
      worldB: { interventions: [set('w', 5)] },
      ...given({ r: 'Medium', w: 0, v: 5 }),
    });
    // The number inside “Medium” is not known, but it enters both worlds alike, as does the noise
    // of v. Only w moves, so 5 becomes 5 + 5 = 10. Drawing a new number inside the state would
    // spoil the exact match.
    expect(contrasts[0]).toMatchObject({ worldA: expect.closeTo(5, 6), worldB: expect.closeTo(10, 6) });
  });

  test('a formula for each state of a grade reads no number inside it', async () => {
    const { contrasts } = await ask('effects', {
      network: 'split',
      dataSet: 'effects',
      outcome: { node: 's' },
      worldA: { interventions: [set('r', 'Low')] },
      worldB: { interventions: [set('r', 'High')] },
      ...given({ r: 'Medium', w: 1 }),
    });
    // With w seen as 1, Low gives w = 1 and High gives w + 20 = 21.
    expect(contrasts[0]).toMatchObject({ worldA: expect.closeTo(1, 6), worldB: expect.closeTo(21, 6) });
  });

  test('laws under policies, given what was seen', async () => {
    const { outcomeLaws } = await ask('effects', {
      network: 'truths',
      dataSet: 'Case 1',
      outcome: { node: 'y' },
      policies: [{ interventions: [set('x', 'False')] }, { interventions: [set('x', 'True')] }],
      referenceIndex: 0,
      outcomeLaws: true,
      ...given({ x: 'False', y: 'False' }),
    });
    // Whoever stayed at “False” without the cause has a draw above the first limit.
    const weights = [0, 1].map((z) => (z ? Z : 1 - Z) * (1 - X[z]) * (1 - Y[z][0]));
    // The weights are 0.432 and 0.084. Of those, 0.4 / 0.9 and 0.6 / 0.7 turn to “True” once x is
    // forced, which gives 0.264 / 0.516, about 0.512.
    const yes = weights.reduce((sum, w, z) => sum + (w * (Y[z][1] - Y[z][0])) / (1 - Y[z][0]), 0);
    const [without, withCause] = outcomeLaws.map(
      ({ result }: { result: { resultValues: { value: number }[] } }) => result.resultValues[1].value,
    );
    // Forcing the x that was seen must reproduce the seen y, so this is exactly 0 and not merely
    // close.
    expect(without).toBe(0);
    expect(withCause).toBeCloseTo(yes / (weights[0] + weights[1]), 9);
  });

  test('what cannot be forced is refused', async () => {
    // An intervention with neither state nor value is refused, and so is a state that the node
    // does not have.
    expect(await effects('y', { node: 'x' }, set('x', 'True'))).toContain('which state or value “x”');
    expect(await effects('y', set('x', 'Perhaps'), set('x', 'True'))).toContain(
      '“x” cannot be set to “Perhaps”',
    );
  });
});

describe('policies', () => {
  // The objective defaults to the largest mean, and the later spreads let a test override that or
  // even the network and outcome.
  const search = (policy: object[], objective: object, more: object = {}) =>
    ask('policy', {
      network: 'numbers',
      dataSet: 'policy',
      outcome: { node: 'c' },
      policy,
      objective: { kind: 'max', statistic: 'mean', ...objective },
      budget: { evaluations: 60 },
      ...more,
    });
  const steps = (node: string, from: number, to: number, count: number) => ({
    node,
    network: 'numbers',
    domain: [from, to],
    steps: count,
  });

  test('a small design is tried whole and its winner proven', async () => {
    const found = await search([steps('a', 0, 2, 3), steps('b', -1, 1, 2)], { kind: 'min' });
    // Three levels of a times two of b make 6 runs, well inside the budget of 60. The mean of c is
    // a + 3 * b, so it is least at a = 0, b = -1 with -3, and cell [2][1] holds 2 + 3 = 5.
    expect(found).toMatchObject({
      provenOptimum: true,
      evaluations: 6,
      gridSize: 6,
      crossTab: { rowNode: 'a', rowLevels: [0, 1, 2], colLevels: [-1, 1], bestRow: 0, bestCol: 0 },
    });
    expect(found.route).toMatch(/^exhaustive/);
    expect(found.recommended.figure).toBeCloseTo(-3, 1);
    expect(found.crossTab.cells[2][1]).toBeCloseTo(5, 1);
    expect(found.design).toContainEqual({
      policy: found.recommended.policy,
      figure: found.recommended.figure,
    });
  });

  test('whole numbers are tried where a node takes no others', async () => {
    // Eleven steps from 0 to 5 lie 0.5 apart, but n is an integer node, so just six distinct
    // levels remain. The mean of m is -|n - 3|, which peaks at n = 3.
    const lever = { node: 'n', network: 'doses', domain: [0, 5], steps: 11 };
    const found = await search([lever], {}, { network: 'doses', outcome: { node: 'm' } });
    const tried = found.design.map(({ policy }: { policy: { value: number }[] }) => policy[0].value);
    expect(tried).toEqual([0, 1, 2, 3, 4, 5]);
    expect(found).toMatchObject({ gridSize: 6, recommended: { policy: [{ value: 3 }] } });
  });

  test('a large design is searched within the budget', async () => {
    const found = await search([steps('a', -5, 5, 101), steps('b', -5, 5, 101)], {});
    expect(found.evaluations).toBeLessThanOrEqual(60);
    // The grid of 10201 points is far beyond 60 runs, so no optimum can be claimed as proven. The
    // mean of c rises in both levers, which puts the best point at the corner 5, 5.
    expect(found).toMatchObject({ route: 'coordinate-ascent', provenOptimum: false, gridSize: 101 ** 2 });
    expect(found.recommended.policy.map(({ value }: { value: number }) => value)).toEqual([5, 5]);
  });

  test('runs share what is known of the real world', async () => {
    const one = await search(
      [steps('b', 0, 4, 5)],
      { statistic: 'quantile', q: 0.9 },
      given({ a: 1, b: 3, c: 8 }),
    );
    expect(one.doseResponse).toBe('monotone_increasing');
    // The facts fix the noise of c at 8 - (1 + 3 * 3) = -2, so the best lever b = 4 gives 1 + 12 -
    // 2 = 11. With nothing left to vary, the 0.9 quantile is that same number.
    expect(one.recommended.figure).toBeCloseTo(11, 5);
    expect(one.overridden).toEqual([{ node: 'b', network: 'numbers' }]);
    // c lies downstream of b, so forcing it cannot move b and the response is flat.
    const flat = await search([steps('c', 0, 4, 3)], {}, { outcome: { node: 'b' } });
    expect(flat).toMatchObject({ doseResponse: 'flat', route: 'exhaustive (all exact)' });
  });
});

describe('counterfactuals', () => {
  test('the effect on each draw is told beside both worlds', async () => {
    const found = await ask('counterfactual', {
      network: 'numbers',
      treatment: { node: 'a', treated: 2 },
      outcome: { node: 'c' },
      interventions: [set('a', 2)],
      ...given({ a: 1 }),
    });
    // c = a + 3 b + noise and b = 2 a + noise.
    expect(found.ite.mean).toBeCloseTo(7, 5);
    // The same noise enters both worlds of a draw, so the difference is 1 + 3 * 2 = 7 in each of
    // them and has no spread, although c itself varies.
    expect(found.ite.sd).toBeCloseTo(0, 5);
    expect(found.factualOutcome.summaryStatistics.mean).toBeCloseTo(7, 0);
    expect(found.counterfactualOutcome.summaryStatistics.mean).toBeCloseTo(14, 0);
    expect(found.counterfactualOutcome.summaryStatistics.percentiles).toHaveProperty('99');
  });

  test('the effect on an outcome whose states are numbers is one of its differences', async () => {
    const damage: Node = {
      ...{ id: 'd', name: 'd' },
      configuration: {
        type: 'DiscreteReal',
        states: ['1', '2.5', '7'],
        table: {
          type: 'Manual',
          probabilities: [
            [0.8, 0.2],
            [0.15, 0.3],
            [0.05, 0.5],
          ],
        },
      },
    };
    const config = {
      ...{ network: 'harm', outcome: { node: 'd', event: '7' } },
      interventions: [{ node: 'x', state: 'False' }],
      ...given({ x: 'True' }),
    };
    const { results } = await engine.ask('causal/counterfactual', {
      model: { ...model, networks: [network('harm', [truth('x', 0.5), damage], 'xd')] },
      ...{ config, particle: true },
    });
    // 4.45 with the cause, 1.525 without.
    expect(results.ite.mean).toBeCloseTo(-2.925, 1);
    // Forcing “False” can only keep or lower the state when both worlds share a draw: 2.5 to 1 is
    // -1.5, 7 to 2.5 is -4.5 and 7 to 1 is -6. Independent draws would also yield positive
    // differences.
    for (const value of Object.values(results.ite.quantiles)) expect([0, -1.5, -4.5, -6]).toContain(value);
  });

  test('forcing what happened anyway changes nothing', async () => {
    const found = await ask('counterfactual', {
      ...{ network: 'numbers', outcome: { node: 'c' }, interventions: [set('a', 1)] },
      ...given({ a: 1 }),
    });
    expect(found.ite).toMatchObject({ mean: 0, sd: 0 });
    expect(found.counterfactualOutcome).toEqual(found.factualOutcome);
  });

  // Going from a = 0 to a = 1 multiplies a draw of each of these laws by e if its place in the law
  // stays the same.
  test.each([
    ['Gamma(2, exp(a))', Math.E],
    ['LogNormal(a, 1)', Math.E],
    ['Weibull(1.5, exp(a))', Math.E],
    ['Uniform(0, exp(a))', Math.E],
  ])('the same noise gives %s the same place in its law', async (law, factor) => {
    // The reading s tells something about the noise of v without fixing it, so the percentiles
    // differ from those of the plain law while their ratio must still be e.
    const nodes = [numeric('a', 'Normal(0, 1)'), numeric('v', law), numeric('s', 'Normal(v, 4)')];
    const config = {
      ...{ network: 'laws', outcome: { node: 'v' }, interventions: [set('a', 1)] },
      ...given({ a: 0, s: 2 }),
    };
    const { results } = await engine.ask('causal/counterfactual', {
      model: { ...model, networks: [network('laws', nodes, 'av vs')] },
      ...{ config, particle: true },
    });
    const [before, after] = [results.factualOutcome, results.counterfactualOutcome].map(
      ({ summaryStatistics }) => summaryStatistics,
    );
    for (const percent of [1, 50, 99])
      expect(after.percentiles[percent] / before.percentiles[percent]).toBeCloseTo(factor, 6);
  });

  test('a figure that other nodes read leaves the question as it is', async () => {
    const config = { outcome: { node: 'v' }, interventions: [set('w', 1)], network: 'read' };
    const found = await ask('counterfactual', config);
    expect(found.ite.mean).toBeCloseTo(1, 3);
    // The mean of v is a figure of its whole law and not a value of one draw, so k is refused as
    // an outcome. The question about v itself is answered although k stands in the same network.
    expect(await ask('counterfactual', { ...config, outcome: { node: 'k' } })).toContain(
      'reads “v” through a figure',
    );
  });

  test('how necessary and sufficient a cause is', async () => {
    const found = await ask('counterfactual', {
      network: 'truths',
      treatment: { node: 'x', treated: 'True', control: 'False' },
      outcome: { node: 'y', event: 'True' },
    });
    const sum = (of: (z: number) => number) => (1 - Z) * of(0) + Z * of(1);
    // The chance, for a given z, that y turns with x: 0.5 - 0.1 = 0.4 and 0.9 - 0.3 = 0.6. This
    // holds because one draw is compared with both limits and x never lowers the chance.
    const gain = (z: number) => Y[z][1] - Y[z][0];
    expect(found.pns.value).toBeCloseTo(sum(gain), 9);
    // Weighted by those with x and y both “True”: 0.216 / 0.312, about 0.692. The next check uses
    // those with both “False”: 0.264 / 0.516, about 0.512.
    expect(found.pn.value).toBeCloseTo(sum((z) => X[z] * gain(z)) / sum((z) => X[z] * Y[z][1]), 9);
    expect(found.ps.value).toBeCloseTo(
      sum((z) => (1 - X[z]) * gain(z)) / sum((z) => (1 - X[z]) * (1 - Y[z][0])),
      9,
    );
    expect(found.sampling).toMatchObject({ exact: true, replicates: 0 });
    const { lower, upper } = found.tianPearlBounds;
    // The lower bound can coincide with the value itself, here 0.66 - 0.18 = 0.48, so a hair of
    // rounding is allowed.
    expect(lower).toBeLessThanOrEqual(found.pns.value + 1e-9);
    expect(upper).toBeGreaterThan(found.pns.value);

    // What was seen of the cause itself rests on the model already.
    const seen = await ask('counterfactual', {
      network: 'truths',
      treatment: { node: 'x', treated: 'True', control: 'False' },
      outcome: { node: 'y', event: 'True' },
      ...given({ x: 'True', y: 'True' }),
    });
    // The chance of necessity is already conditioned on both being “True”, so observing exactly
    // that must not change it.
    expect(seen.pn.value).toBeCloseTo(found.pn.value, 9);
    expect(seen).not.toHaveProperty('tianPearlBounds');
  });

  test('a cause with further settings bounds them less', async () => {
    const found = await ask('counterfactual', {
      network: 'doses',
      treatment: { node: 'd', treated: 'full', control: 'none' },
      outcome: { node: 'e', event: 'True' },
    });
    expect(found.pns.value).toBeCloseTo(0.8, 9);
    // The state “half” has a weight of 0.8. The sum that bounds a cause with two states would be
    // 0.1 * 0.9 + 0.1 * 0.9 = 0.18 here, below the true 0.8, so the upper bound stays at 0.9.
    expect(found.tianPearlBounds).toEqual({ lower: expect.closeTo(0.8, 9), upper: expect.closeTo(0.9, 9) });
  });
});

describe('an outcome whose states tell little of its values', () => {
  const states = ['-Infinity - -1', '-1 - 1', '1 - Infinity'];
  // States are given and simulation is off, unlike in the plain numeric nodes. Nearly all of x
  // falls in the last, endless range, so its states alone say little about its mean.
  const ranged = (id: string, expression: string): Node => ({
    id,
    name: id,
    configuration: { ...numeric(id, expression).configuration, simulated: false, states },
  });
  const coarse: Model = {
    id: 'coarse',
    networks: [
      network(
        'coarse',
        [truth('a', 0.3), ranged('x', 'Normal(if(a == "True", 30, 60), 64)'), truth('b', 0.5)],
        'ax xb',
      ),
    ],
    dataSets: [],
    settings: { particle: { count: 20_000 } },
  };
  // Replaces the placeholder table of b by a formula that reads the number in x and not its state.
  // The index relies on b being third in the list.
  coarse.networks[0].nodes[2].configuration.table = {
    type: 'Expression',
    expressions: ['if(x > 45, "True", "False")'],
  };
  const when = (state: string) => ({ interventions: [{ node: 'a', state }] });

  test.each([
    ['nothing', {}, 60, 30],
    ['what follows from it', { b: 'True' }, 60.8, 30.8],
  ])('is followed by its values when one knows %s', async (_, facts, high, low) => {
    const about = { network: 'coarse', outcome: { node: 'x' }, ...given(facts) };
    const config = { ...about, policies: [when('False'), when('True')] };
    const { results } = await engine.ask('causal/effects', { model: coarse, particle: true, config });
    const means = results.outcomeLaws.map(
      ({ result }: { result: { summaryStatistics: { mean: number } } }) => result.summaryStatistics.mean,
    );
    // Knowing b shifts the noise of x, whose deviation is 8, by about 0.8 on average over both
    // states of a. That same shift is added to 60 and to 30.
    expect(means).toEqual([expect.closeTo(high, 0), expect.closeTo(low, 0)]);
    expect(results.outcomeLaws[1].result.resultValues[2]).toMatchObject({ label: states[2] });
  });

  // The facts put x at 3, which is 2 above its mean of 1. Under the other law that makes 6 + 2 =
  // 8. An even law on -1 to 1 has variance 4 / 12. Above 1, the upper half of Normal(1, 4) has
  // mean 1 + 2 * 0.798 = 2.6 and variance 4 * (1 - 2 / π) = 1.45.
  test.each([
    ['keeps its noise under another law', ['a', 'True'], 8, 0],
    ['lies evenly in the range that it is set to', ['x', '-1 - 1'], 0, 1 / 3],
    ['lies beyond an end as its own law has it there', ['x', '1 - Infinity'], 2.6, 1.45],
    ['is the number that it is set to', ['x', 7], 7, 0],
  ] as const)('a number above a typed table %s', async (_, [forced, value], mean, variance) => {
    // y copies x, so its mean and variance show which number x has in the other world, beyond the
    // state that b reads.
    const nodes = [truth('a', 0.5), ranged('x', ''), truth('b', 0.1, 0.5, 0.9), numeric('y', 'x')];
    nodes[1].configuration.table = {
      type: 'Partitioned',
      partitions: ['a'],
      expressions: ['Normal(1, 4)', 'Normal(6, 4)'],
    };
    const typed = { ...coarse, id: 'typed', networks: [network('coarse', nodes, 'ax xb xy')] };
    const config = {
      ...{ network: 'coarse', outcome: { node: 'y' }, interventions: [set(forced, value)] },
      ...given({ a: 'False', x: 3 }),
    };
    const { results } = await engine.ask('causal/counterfactual', { model: typed, config });
    const { summaryStatistics } = results.counterfactualOutcome;
    expect([summaryStatistics.mean, summaryStatistics.variance]).toEqual([
      expect.closeTo(mean, 1),
      expect.closeTo(variance, 1),
    ]);
  });
});
