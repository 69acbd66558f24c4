/*
 * Checks regressions with random grouping factors against figures found another way. The first
 * three tests run the classical fit on small normal data sets and compare estimates with fixed
 * numbers, covering slopes by group, a spread at 0 and a model without an intercept. The last
 * draws from the posterior of a Poisson model and compares its evidence and mean spread with
 * `throughAll`, which adds up the same model on a grid. The data are fixed and the random stream
 * is seeded, so every run sees the same input.
 */
import { expect, test } from 'vitest';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { randomStream } from '../../numeric/random';
import { neverStop } from '../../work/stop';
import { classicalRegression } from './classicalRegression';
import { designOf } from './regressionDesign';
import { regressionPosterior } from './regressionPosterior';

/**
 * Shared by all specs; a test that needs other settings spreads its own after these, as later keys
 * win.
 */
const COLUMNS = { outcome: 'y', intercept: true, standardise: true, spreadForm: 'precision' as const };

/** Reaction times of six people with little sleep, after 0, 2, 4, 6 and 8 days. */
const REACTIONS: Record<string, number[]> = {
  308: [250, 251, 357, 382, 431],
  309: [223, 203, 208, 214, 224],
  310: [199, 234, 229, 235, 261],
  330: [322, 284, 286, 280, 305],
  331: [288, 302, 316, 290, 294],
  332: [235, 273, 317, 454, 330],
};

test('groups with slopes of their own have the classical figures of other programs, on both scales', () => {
  const spec: GlmSpec = {
    ...COLUMNS,
    family: 'gaussian',
    covariates: ['days'],
    factors: [{ name: 'person', effect: 'random', slopes: ['days'] }],
    rows: Object.entries(REACTIONS).flatMap(([person, times]) =>
      times.map((y, i) => ({ x: [2 * i], y, levels: [person] })),
    ),
  };
  const { terms } = classicalRegression(spec, designOf(spec));
  const term = (id: string) => terms.find((each) => each.id === id)!;
  // 2.87678 is the sample deviation of the days: their squared distances from 4 sum to 240 over 30
  // rows, and the root of 240 / 29 is 2.87678. A slope per deviation times `perDay` is a slope per
  // day.
  const perDay = 1 / 2.87678;
  expect(term('tau_person').estimate).toBeCloseTo(46.5956, 3);
  expect(term('sigma').estimate).toBeCloseTo(31.5704, 3);
  expect(term('tau_person_days')).toMatchObject({
    estimate: expect.closeTo(28.2753 * perDay, 3),
    standardised: { estimate: expect.closeTo(28.2753, 3) },
  });
  expect(term('b_days').standardised).toMatchObject({
    estimate: expect.closeTo(23.1101, 3),
    se: expect.closeTo(12.9467, 3),
  });
  // Relies on the order of the terms: the person's level comes before the person's slope.
  const [level, slope] = terms.filter(({ id }) => id.endsWith('308'));
  expect(level).toMatchObject({
    estimate: expect.closeTo(47.2914, 3),
    conditionalSd: expect.closeTo(Math.sqrt(182.5752), 3),
  });
  expect(slope).toMatchObject({
    estimate: expect.closeTo(38.001 * perDay, 3),
    standardised: {
      estimate: expect.closeTo(38.001, 3),
      conditionalSd: expect.closeTo(Math.sqrt(163.9295), 3),
    },
  });
});

test('a small spread between groups is found beside slopes that do not differ', () => {
  const measured = { a: [4, 12, 9], b: [11, 12, 10], c: [9, 10, 14] };
  const spec: GlmSpec = {
    ...COLUMNS,
    family: 'gaussian',
    covariates: ['time'],
    factors: [{ name: 'group', effect: 'random', slopes: ['time'] }],
    rows: Object.entries(measured).flatMap(([group, values]) =>
      values.map((y, i) => ({ x: [i], y, levels: [group] })),
    ),
  };
  const { terms } = classicalRegression(spec, designOf(spec));
  const found = ['tau_group', 'tau_group_time', 'sigma'].map((id) => terms.find((term) => term.id === id));
  // The middle 0 is a spread on its lower bound, which the fit has to reach within 0.0005 without
  // losing the small 0.161 beside it.
  const expected = [0.161, 0, 2.652];
  expect(found).toMatchObject(expected.map((estimate) => ({ estimate: expect.closeTo(estimate, 3) })));
});

test('without an intercept, groups far from 0 stand for one', () => {
  const levels = [0.1, -0.2, 0.3, 0, -0.1, 0.2];
  // Fixed patterns stand in for noise: the remainders by 11, 6 and 17 run out of step with each
  // other. Row 1 has x = 102.333 and y = 2.333 - 0.2 + 0.3125 = 2.446.
  const rows = Array.from({ length: 60 }, (_, i) => {
    const x = ((i * 7) % 11) / 3;
    return { x: [100 + x], y: x + levels[i % 6] + (((i * 13) % 17) - 8) / 16, levels: [`g${i % 6}`] };
  });
  const spec: GlmSpec = {
    ...COLUMNS,
    ...{ intercept: false, standardise: false, family: 'gaussian', covariates: ['x'], rows },
    factors: [{ name: 'group', effect: 'random' }],
  };
  const { terms } = classicalRegression(spec, designOf(spec));
  const found = ['b_x', 'tau_group', 'sigma'].map((id) => terms.find((term) => term.id === id));
  // The covariate is shifted by 100 but y is not, so with a slope near 1 and no intercept the
  // groups must sit near -100. Their spread is measured from 0, hence 99.496 and not the 0.2 or so
  // by which they differ.
  const expected = [0.9946, 99.496, 0.3249];
  expect(found).toMatchObject(expected.map((estimate) => ({ estimate: expect.closeTo(estimate, 3) })));
});

/** Counts of ten nests on two sides of a hill. */
const [SUNNY, SHADY] = [
  [0, 0, 1, 0, 2, 4, 0, 1, 0, 2],
  [0, 0, 0, 0, 0, 1, 0, 0, 0, 1],
];

test('counts with two grouping factors are learned as going through every effect finds them', () => {
  const spec: GlmSpec = {
    ...COLUMNS,
    family: 'poisson',
    covariates: [],
    factors: ['nest', 'side'].map((name) => ({ name, effect: 'random' })),
    rows: [SUNNY, SHADY].flatMap((counts, side) =>
      counts.map((y, nest) => ({ x: [], y, levels: [`n${nest}`, `s${side}`] })),
    ),
  };
  const random = randomStream({ seed: 5 });
  const found = regressionPosterior(spec, designOf(spec), random, neverStop)!.draw(4000, random);
  const { logEvidence, spread } = throughAll();
  // One digit allows a difference of 0.05 in the logarithm; the spread below, a mean over random
  // draws, gets 6 per cent.
  expect(found.logEvidence).toBeCloseTo(logEvidence, 1);
  const learned = found.columns.get('tau_nest')!.reduce((sum, each) => sum + each, 0) / 4000;
  expect(Math.abs(learned / spread - 1)).toBeLessThan(0.06);
});

/** The evidence and the mean spread between nests: the sides' own means and both spreads on a grid, nests summed up. */
function throughAll() {
  // Midpoints of equal steps. Spreads from 0 to 5 in 24 steps start at 0.104, so `narrow` below is
  // never 0.
  const middles = (from: number, to: number, count: number) =>
    Array.from({ length: count }, (_, i) => from + ((i + 0.5) * (to - from)) / count);
  const total = [...SUNNY, ...SHADY].reduce((sum, each) => sum + each, 0);
  // The twelve counts over 20 rows give log 0.6 = -0.51, the centre of the intercept's prior.
  const average = Math.log(total / 20);
  const [means, spreads, effects] = [middles(-12, 6, 40), middles(0, 5, 24), middles(-6, 6, 40)];
  const factorials = [...SUNNY, ...SHADY].reduce((product, count) => {
    for (let k = 2; k <= count; k++) product *= k;
    return product;
  }, 1);
  let [all, sum] = [0, 0];
  for (const a of means)
    for (const b of means) {
      // Prior density of the two side means, averaged over the spread between sides. That spread
      // appears nowhere else, so it can be summed out before the nests are looked at.
      let prior = 0;
      for (const tau of spreads) {
        const [middle, apart] = [(a + b) / 2 - average, a - b];
        // Variances of the middle and the difference of two side means: the intercept's 625 is
        // shared and cancels in the difference, while the sides' own effects halve in the middle
        // and double in the difference.
        const [wide, narrow] = [625 + tau ** 2 / 2, 2 * tau ** 2];
        prior +=
          Math.exp((-0.5 * middle ** 2) / wide - (0.5 * apart ** 2) / narrow) /
          (2 * Math.PI * Math.sqrt(wide * narrow)) /
          spreads.length;
      }
      for (const tau of spreads) {
        // Each mean covers a step of 18 / 40 = 0.45, and the spreads are equally likely. The
        // factorials, here 2 · 24 · 2 = 96, are the same for every cell and so are divided out
        // once.
        let density = (prior * (18 / means.length) ** 2) / spreads.length / factorials;
        for (let nest = 0; nest < 10; nest++) {
          let own = 0;
          for (const effect of effects) {
            const [sunny, shady] = [a + tau * effect, b + tau * effect];
            const told = SUNNY[nest] * sunny + SHADY[nest] * shady - Math.exp(sunny) - Math.exp(shady);
            // The effect is summed over both counts of a nest together, as they share it; 0.3 is
            // the step, 12 / 40.
            own += (0.3 / Math.sqrt(2 * Math.PI)) * Math.exp(told - 0.5 * effect ** 2);
          }
          // Given the side means and the spread, nests are independent, so their sums multiply.
          density *= own;
        }
        all += density;
        sum += tau * density;
      }
    }
  return { logEvidence: Math.log(all), spread: sum / all };
}
