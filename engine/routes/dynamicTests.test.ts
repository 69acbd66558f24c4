/*
 * Starts one engine and asks its routes about small dynamic networks whose right answers are known
 * independently. Ten fixed readings give a posterior and evidence in closed form; two series of
 * 120 steps, drawn here from a seeded stream, come from a law that the test knows. The engine's
 * answers are held against those formulas, or against the check that has to fail once a network's
 * law differs from the one behind its data.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { randomStream } from '../numeric/random';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const READINGS = [2.1, 3.2, 1.7, 2.8, 2.2, 3.9, 1.1, 2.5, 2.9, 2.6];
const sum = (values: number[]) => values.reduce((all, value) => all + value, 0);

/** Readings around a mean, which is known or learned. */
function meanStep(mean: string, more: DbnStepPlan['nodes'] = []): DbnStepPlan {
  return {
    nodes: [...more, { id: 'y', role: 'dynamic', expression: `Normal(${mean}, 1)` }],
    table: { columns: ['y'], rows: READINGS.map((value) => [value]) },
    horizon: 3,
  };
}

test('what is learned for the whole run can be asked about', async () => {
  const fixed: DbnStepPlan['nodes'] = [
    { id: 'm', role: 'static', expression: 'Normal(0, 4)' },
    { id: 'known', role: 'static', expression: 'Arithmetic(3)' },
  ];
  const { results } = await engine.ask('dbn/hypothesis', {
    step: meanStep('m', fixed),
    config: { credibleLevel: 0.9, thresholds: [{ node: 'm', op: '>', value: 2.5 }] },
  });
  // The second argument of Normal is a variance. Prior precision 1/4 plus ten readings of
  // precision 1 gives 10.25, so the variance is about 0.098 and, as the readings sum to 25, the
  // mean about 2.44.
  const variance = 1 / (1 / 4 + 10);
  const mean = variance * sum(READINGS);
  const [m, ...others] = results.parameters;
  // `known` is static as well, but a constant, so `m` has to be the only parameter listed.
  expect(others).toEqual([]);
  expect(Math.abs(m.mean - mean)).toBeLessThan(0.04);
  expect(m.hi - m.lo).toBeCloseTo(2 * 1.645 * Math.sqrt(variance), 0);
  const above = standardNormalCdf((mean - 2.5) / Math.sqrt(variance));
  const [threshold] = results.thresholds;
  expect(threshold.p).toBeCloseTo(above, 1);
  // Under the prior, 2.5 lies 2.5 / 2 = 1.25 standard deviations above the mean, which leaves
  // about 0.106 beyond it.
  expect(threshold.bfPrior).toBeCloseTo(standardNormalCdf(-1.25), 2);
  const nothing = await engine.ask('dbn/hypothesis', { step: meanStep('3'), config: {} });
  expect(nothing.results.error).toContain('learns no number');
});

const { normal, uniform } = randomStream({ seed: 12 });
const values: number[] = [];
// The first step has no predecessor and takes 0 for it. The variance settles at 1 / (1 - 0.8²),
// about 2.8; the case without memory uses that number, so its spread matches and the missing
// correlation gives it away.
for (let i = 0; i < 120; i++) values.push(0.8 * (values[i - 1] ?? 0) + normal());
let state = 0;
const states = Array.from({ length: 120 }, () => {
  if (uniform() < 0.2) state = 1 - state;
  return ['no', 'yes'][state];
});
const series = (kept: number, variance: string): DbnStepPlan => ({
  nodes: [
    {
      id: 'y',
      role: 'dynamic',
      expression: `Normal(${kept} * Previous(y), ${variance})`,
      initial: 'Normal(0, 3)',
    },
  ],
  table: { columns: ['y'], rows: values.map((value) => [value]) },
  horizon: 0,
});
/**
 * Neighbouring steps of this symmetric chain correlate by 1 - 2 * change: 0.6 for 0.2, with which
 * the states were drawn, but -0.4 for 0.7.
 */
const chain = (change: number): DbnStepPlan => ({
  nodes: [
    {
      id: 'x',
      role: 'dynamic',
      states: ['no', 'yes'],
      nodeType: 'Labelled',
      parents: ['Previous(x)'],
      probabilities: [
        [1 - change, change],
        [change, 1 - change],
      ],
      initial: [[0.5], [0.5]],
    },
  ],
  table: { columns: ['x'], rows: states.map((each) => [each]) },
  horizon: 0,
});

test.each<[string, DbnStepPlan, string]>([
  ['its own steps', series(0.8, '1'), ''],
  ['no memory', series(0, '2.8'), 'correlation with the step before of y'],
  ['too little noise', series(0.8, '0.2'), 'spread of y'],
  // The law is curved, so that particles carry it.
  ['its own steps, sampled', series(0.8, '1 + 0.0001 * abs(Previous(y))'), ''],
  ['too much noise, sampled', series(0.8, '6 + 0.0001 * abs(Previous(y))'), 'spread of y'],
  ['its own chain', chain(0.2), ''],
  ['a chain that changes too often', chain(0.7), 'correlation with the step before of x'],
])('forecasts by %s are held against the readings', async (_, step, wrong) => {
  const { results } = await engine.ask('dbn/fitcheck', { step, config: {} });
  expect(results.verdict.fits).toBe(!wrong);
  const missed = results.checks.filter(({ p }: { p: number }) => p < 0.001);
  const names = missed.map(({ statistic }: { statistic: string }) => statistic);
  // A wrong law may upset further checks too, so the named one only has to be among those missed;
  // a right law may miss none.
  if (wrong) expect(names).toContain(wrong);
  else expect(names).toEqual([]);
  expect(results.values).toHaveLength(120);
  expect(results.qq.panels[0].label).toBe(step.nodes[0].id);
});

test('dynamic networks are compared by how well they foretell their tables', async () => {
  const candidates = [
    { id: 'a', label: 'Two', construct: 'dbn', spec: { step: meanStep('2') } },
    {
      id: 'b',
      label: 'Learned',
      construct: 'dbn',
      spec: { step: meanStep('m', [{ id: 'm', role: 'static', expression: 'Normal(0, 4)' }]) },
    },
  ];
  const { compare } = await engine.ask('constructs/compare', { candidates });
  const [two, learned] = compare.candidates;
  const half = Math.log(2 * Math.PI) / 2;
  expect(two).toMatchObject({ exact: true });
  expect(two.logEvidence).toBeCloseTo(-sum(READINGS.map((value) => half + (value - 2) ** 2 / 2)), 8);
  // All readings are normal together: variance 1, and 4 between any two.
  const squares = sum(READINGS.map((value) => value ** 2)) - (4 / 41) * sum(READINGS) ** 2;
  // The covariance is the identity plus 4 in every cell. Its determinant is 1 + 10 * 4 = 41, and
  // its inverse takes 4/41 of the squared sum off the sum of squares.
  const together = -10 * half - Math.log(41) / 2 - squares / 2;
  // This evidence comes with a standard error, unlike the exact one above, so the tolerance grows
  // with it.
  expect(Math.abs(learned.logEvidence - together)).toBeLessThan(4 * learned.logEvidenceSe + 0.02);

  // One candidate without a step refuses the whole comparison, even though the other could be
  // calculated; the message joins its label and its problems.
  const broken = { ...candidates[1], spec: { step: null, problems: ['“m” has no law.'] } };
  const refused = await engine.ask('constructs/compare', { candidates: [candidates[0], broken] });
  expect(refused.messages).toEqual(['“Learned” cannot be calculated yet. “m” has no law.']);
});
