/*
 * Runs the particle filter on small step plans and compares it with what can be told without it: a
 * copied value, exact evidence from the linear calculation, a probability worked out by hand and
 * the spread between seeds. Each test goes through one helper that builds the model, draws the
 * fixed nodes and filters. Seeds are set, so a bound that holds once holds on each run.
 */
import { expect, test } from 'vitest';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { linearSteps } from './linearSteps';
import { parametersOf, priorPoints } from './parameters';
import { filterParticles } from './particleSteps';
import { stepModel } from './stepModel';
import { drawTrajectories } from './trajectories';

const QUIET = { stop: { stopped: false, check() {} }, done() {}, report() {} };

/**
 * The points need one value for each particle, so the same count goes to both calls.
 */
function filtered(plan: DbnStepPlan, count: number, seed = 1) {
  const model = stepModel(plan);
  const points = priorPoints(parametersOf(model), count, { seed });
  return { model, points, run: filterParticles(model, points, count, { seed }, QUIET) };
}

// With one reading the filter skips its enlarged first draw, which needs more than one step; with
// two or three it takes that way.
test.each([1, 2, 3])(
  'a particle keeps what is fixed for the run, whatever the last of %i readings says',
  (rows) => {
    const { run } = filtered(
      {
        nodes: [
          { id: 'm', role: 'static', expression: 'Normal(0, 4)' },
          { id: 'y', role: 'dynamic', expression: 'Normal(m, 0.1)' },
          { id: 'copy', role: 'dynamic', expression: 'Arithmetic(m)' },
        ],
        table: { columns: ['y'], rows: Array.from({ length: rows }, (_, row) => [row]) },
        horizon: 0,
      },
      500,
    );
    // `m` is static, so `copy` is changing node 1. Particles may be drawn anew between `y` and
    // `copy` in the last step; unless `m` is picked along with them, the two columns differ.
    expect(run.fixed.get('m')!.numbers).toEqual(run.steps.at(-1)!.values[1].numbers);
  },
);

// The start of `level` has variance 10000, so only about 8 of 1000 draws fall within 1 of the
// reading 70. Sixteen times as many first draws give about 125.
test('a start of which nothing is known is found by its first readings', () => {
  const plan: DbnStepPlan = {
    nodes: [
      { id: 'slope', role: 'dynamic', expression: 'Normal(Previous(slope), 0.01)', initial: 'Normal(0, 5)' },
      {
        id: 'level',
        role: 'dynamic',
        expression: 'Normal(Previous(level) + Previous(slope), 0.5)',
        initial: 'Normal(50, 10000)',
      },
      { id: 'y', role: 'dynamic', expression: 'Normal(level, 1)' },
    ],
    table: { columns: ['y'], rows: [70, 71, 73, 73, 75, 76, 76, 78].map((value) => [value]) },
    horizon: 0,
  };
  const exact = linearSteps(stepModel(plan), new Map(), 1).evidence(0, QUIET.stop);
  const off = [1, 2, 3, 4, 5, 6, 7, 8].map((seed) => filtered(plan, 1000, seed).run.logEvidence[0] - exact);
  // The root of the mean squared error in the log evidence over the eight seeds.
  expect(Math.hypot(...off) / Math.sqrt(off.length)).toBeLessThan(0.4);
});

// The second argument of Normal is a variance: at 0 the density of `own` is half that of
// `earlier`, whose value is standard normal. With equal priors, `earlier` gets 1 / (1 + 0.5) =
// 2/3.
test('a found value that one state takes from an earlier step is as likely in each row', () => {
  const states = ['own', 'earlier'];
  const rows = 6;
  const { run } = filtered(
    {
      nodes: [
        {
          id: 'r',
          role: 'dynamic',
          states,
          nodeType: 'Labelled',
          parents: [],
          probabilities: [[0.5], [0.5]],
        },
        { id: 'x', role: 'dynamic', expression: 'Normal(0, 1)' },
        {
          id: 'y',
          role: 'dynamic',
          partitions: ['r'],
          expressions: ['Normal(0, 4)', 'Arithmetic(Previous(x))'],
          initialExpressions: ['Normal(0, 4)', 'Normal(0, 1)'],
        },
      ],
      table: { columns: ['y'], rows: Array.from({ length: rows }, () => [0]) },
      horizon: 0,
    },
    20_000,
  );
  for (const { values, weights } of run.steps) {
    // States are 0 and 1 and the weights sum to 1, so this is the probability of `earlier`.
    const earlier = weights.reduce((sum, weight, i) => sum + weight * values[0].states![i], 0);
    expect(Math.abs(earlier - 2 / 3)).toBeLessThan(0.06);
  }
});

test('trajectories say how many draws their early steps are worth', () => {
  const chance = 0.3;
  const plan: DbnStepPlan = {
    nodes: [
      { id: 'drift', role: 'static', expression: 'Normal(1, 0.01)' },
      {
        id: 'wear',
        role: 'dynamic',
        expression: 'Normal(Previous(wear) + drift, 1)',
        initial: 'Normal(0, 1)',
      },
      { id: 'y', role: 'dynamic', expression: 'Normal(wear, 0.1)' },
      {
        id: 'failed',
        role: 'dynamic',
        states: ['False', 'True'],
        nodeType: 'Boolean',
        parents: [],
        probabilities: [[1 - chance], [chance]],
      },
    ],
    table: { columns: ['y'], rows: [[null], [null], [3], [5], [6], [8]] },
    horizon: 1,
  };
  const runs = Array.from({ length: 100 }, (_, seed) => {
    const { model, run } = filtered(plan, 400, seed);
    const { values, worth } = drawTrajectories(model, run, 400, { seed }, QUIET);
    const share = values[0][2].states!.reduce((sum, state) => sum + state, 0) / 400;
    // No reading bears on `failed`, so its share among n independent draws has variance 0.3 * 0.7
    // / n. If `worth` is the right n, this ratio is 1 on average.
    return { worth, squared: ((share - chance) ** 2 * worth[0]) / (chance * (1 - chance)) };
  });
  const squared = runs.reduce((sum, each) => sum + each.squared, 0) / runs.length;
  expect(squared).toBeGreaterThan(0.6);
  expect(squared).toBeLessThan(1.6);
  // Drawing anew leaves few ancestors for step 0, while step 6, the one beyond the table, keeps
  // many.
  for (const { worth } of runs) {
    expect(worth[0]).toBeLessThan(100);
    expect(worth[6]).toBeGreaterThan(150);
  }
});
