/*
 * Runs the fit check from end to end: a test learns a network from a spec, asks the engine to
 * check it against the same spec, and reads the verdict and the figures. The data come from fixed
 * formulas over evenly spaced shares, not from random draws, so it is known beforehand which
 * networks should fit. One engine is started before the tests and shared by them through
 * `checked`.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LearningKind } from '../../../common/document/learningTypes';
import { standardNormalQuantile } from '../../../common/laws/standardNormal';
import { startEngine, type TestEngine } from '../../testing/bundledEngine';
import { learnedNetwork } from '../../testing/learnedNetwork';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * Learns a network and returns the fit part of its check. `count` is handed to the learning step.
 */
async function checked(kind: LearningKind, spec: object, count = 2000) {
  const { token } = await learnedNetwork(engine, kind, spec, { count });
  // The engine looks its checks up by construct, and multinomial counts stand there under another
  // name than their learning kind.
  const construct = kind === 'multinomial' ? 'dirichletMultinomial' : kind;
  const answer = await engine.ask('tools/fitcheck', {
    modelToken: token,
    networkId: 'net',
    dataSet: 'case',
    construct,
    spec,
  });
  // Throwing the engine's messages makes a refused check fail with its reason, not with a missing
  // property further on.
  if (!answer.fit) throw new Error(answer.messages.join(' '));
  return answer.fit;
}

const COUNT = 40;
/**
 * Midpoints of 40 equal parts, from 0.0125 to 0.9875. None is 0 or 1, so quantiles and logarithms
 * of them stay finite.
 */
const places = Array.from({ length: COUNT }, (_, i) => (i + 0.5) / COUNT);
/** In an order that goes along with nothing. */
const mixed = (i: number) => (i * 17) % COUNT;
/**
 * 17 and 40 share no factor, so `mixed` goes through 0, 17, 34, 11 and so on and meets each
 * position once in 40 steps. The values are thus a full set of normal quantiles in scrambled
 * order.
 */
const bell = (i: number) => standardNormalQuantile(places[mixed(i)]);
const rows = places.map((_, i) => i);

// The second formula runs from about 10 up to about 347, since the logarithm of 0.0125 is about
// -4.38 and its cube about -84.
test.each([
  ['normal values', (i: number) => 10 + 2 * bell(i), true],
  ['values with a long tail', (i: number) => 10 - 4 * Math.log(places[i]) ** 3, false],
])('a Normal law on %s', async (_, at, fits) => {
  const fit = await checked('distributionFit', {
    family: 'normal',
    center: 10,
    spread: 3,
    rows: rows.map((i) => ({ group: '', value: at(i) })),
  });
  expect(fit.verdict.fits).toBe(fits);
  expect(fit.verdict.text).toMatch(fits ? /^Yes/ : /^No/);
  expect(fit.qq.scale).toBe('data');
  expect(fit.qq.panels[0].points).toHaveLength(COUNT);
  // A few points may leave their band even under a law that fits, so up to two of the 40 are
  // allowed.
  expect(fit.qq.panels[0].outside > 2).toBe(!fits);
});

test('a bend that a regression misses shows in what is left', async () => {
  // Runs from -2 to 1.9, almost evenly around 0, so a straight line catches hardly anything of the
  // squared term in the second spec.
  const x = (i: number) => i / 10 - 2;
  const spec = (y: (i: number) => number) => ({
    family: 'gaussian',
    intercept: true,
    covariates: ['x'],
    outcome: 'y',
    rows: rows.map((i) => ({ x: [x(i)], y: y(i) })),
  });
  const straight = await checked(
    'glm',
    spec((i) => 1 + 2 * x(i) + bell(i)),
  );
  expect(straight.verdict.fits).toBe(true);
  expect(straight.dependence[0].pearson.outside).toBe(false);
  const bent = await checked(
    'glm',
    spec((i) => 3 * x(i) ** 2 + 0.3 * bell(i)),
  );
  expect(bent.verdict.fits).toBe(false);
  expect(bent.dependence[0].unexplained.outside).toBe(true);
});

test('units that still work are compared by survival', async () => {
  // Exponential lives with mean 10, by the inverse of their distribution function. Watching ends
  // at 12, which 12 of the 40 units outlive; that is a share of 0.3, close to exp(-1.2).
  const life = (i: number) => -10 * Math.log(1 - places[mixed(i)]);
  const spec = {
    family: 'exponential',
    typicalLife: 10,
    mean: 0.1,
    strength: 1,
    rows: rows.map((i) => ({ group: '', time: Math.min(12, life(i)), survived: life(i) > 12 })),
  };
  const { survival, checks, verdict } = await checked('lifetime', spec);
  const [group] = survival.groups;
  expect(group).toMatchObject({ units: COUNT, censored: rows.filter((i) => life(i) > 12).length });
  const last = group.points.at(-1);
  expect(last.observed).toBeCloseTo(Math.exp(-1.2), 1);
  expect(last.fittedLo).toBeLessThan(last.observed);
  expect(last.fittedHi).toBeGreaterThan(last.observed);
  // The number of failures, the total time on test, and one misfit in survival for the single
  // group.
  expect(checks).toHaveLength(3);
  expect(verdict.fits).toBe(true);
});

test('units that wear out show that their failures are no matter of chance', async () => {
  // Lives of Weibull shape 3: an Exponential law can have their number and their total time, but not their times.
  const life = (i: number) => 10 * (-Math.log(1 - places[mixed(i)])) ** (1 / 3);
  const lives = rows.map((i) => ({ group: '', time: Math.min(12, life(i)), survived: life(i) > 12 }));
  const common = { typicalLife: 10, mean: 0.1, strength: 1, rows: lives };
  // Both families get the same lives, so only the shape of the law can make the verdicts differ.
  const chance = await checked('lifetime', { ...common, family: 'exponential' });
  expect(chance.verdict.text).toMatch(/^No: the largest misfit in survival/);
  const wear = await checked('lifetime', { ...common, family: 'weibull' });
  expect(wear.verdict.fits).toBe(true);
});

// One spec for each further kind or variant. Only the first must fail: four of its groups have 4
// to 6 out of 50, the fifth has 30.
test.each([
  [
    'betaBinomial',
    {
      priorParam: 'ab',
      alpha: 1,
      beta: 1,
      rows: [5, 6, 4, 5, 30].map((x, i) => ({ group: `g${i}`, n: 50, x })),
    },
    false,
  ],
  [
    'eventRate',
    {
      mean: 0.1,
      strength: 1,
      rows: [5, 6, 4, 5].map((events, i) => ({ group: `g${i}`, events, exposure: 50 })),
    },
    true,
  ],
  [
    'normal',
    {
      withinVar: 'known',
      mean: 0,
      betweenSd: 10,
      rows: [1, 1.2, 0.8].map((estimate, i) => ({ group: `g${i}`, estimate, se: 0.3 })),
    },
    true,
  ],
  [
    'normal',
    { withinVar: 'common', mean: 0, betweenSd: 10, rows: [{ group: 'a', values: rows.map(bell) }] },
    true,
  ],
  ['reliabilityGrowth', { systems: [{ group: 'S', testTime: 100, failures: [3, 8, 20, 45, 80] }] }, true],
  ['multinomial', { categories: ['a', 'b'], alpha: [1, 1], counts: [30, 10] }, true],
  [
    'distributionFit',
    {
      family: 'normalmix',
      classes: 2,
      center: 5,
      spread: 5,
      rows: rows.map((i) => ({ group: '', value: bell(i) + 10 * (i % 2) })),
    },
    true,
  ],
  [
    'glm',
    {
      family: 'bernoulli',
      link: 'logit',
      intercept: true,
      covariates: ['x'],
      outcome: 'y',
      rows: rows.map((i) => ({ x: [bell(i)], y: Number(bell(i) + bell(i + 7) > 0) })),
    },
    true,
  ],
] as [LearningKind, object, boolean][])('%s', async (kind, spec, fits) => {
  const fit = await checked(kind, spec);
  expect(fit.checks.length).toBeGreaterThan(0);
  // NaN fails these comparisons too, so a figure that could not be worked out does not slip
  // through.
  expect(fit.checks.every(({ p }: { p: number }) => p > 0 && p <= 1)).toBe(true);
  expect(fit.verdict.fits).toBe(fits);
});

test('classes are called what the data call them, and units of one law have no group', async () => {
  const answers = await checked('glm', {
    family: 'bernoulli',
    covariates: ['x'],
    outcome: 'y',
    rows: rows.map((i) => ({ x: [i % 7], y: (i % 7) + mixed(i) / 10 > 5 ? 'yes' : 'no' })),
  });
  // The order matters: the label that counts as yes comes last.
  expect(answers.calibration.classes.map((each: { class: string }) => each.class)).toEqual(['no', 'yes']);
  expect(['no', 'yes']).toContain(answers.values[0].value);
  const lives = rows.map((i) => ({ group: '', time: 1 + places[mixed(i)] * 9, survived: i % 4 === 0 }));
  const fleet = await checked('lifetime', { family: 'exponential', typicalLife: 5, rows: lives });
  expect(fleet.survival.groups).toHaveLength(1);
  expect(fleet.survival.groups[0].group).toBeUndefined();
});

test('many rows are checked on some of them, from everywhere in the data', async () => {
  // More rows than the check reads. Each value is a formula of its row number, so the last
  // expectation can tell whether the picked rows still carry their positions in the full data.
  const count = 6000;
  const rows = Array.from({ length: count }, (_, i) => ({ x: [i / 1000], y: i / 500 + bell(i % COUNT) }));
  const fit = await checked('glm', { family: 'gaussian', covariates: ['x'], outcome: 'y', rows }, 200);
  expect(fit.notes).toEqual(['Checked on 5,000 of the 6,000 values, drawn evenly from all of them.']);
  expect(new Set(fit.values.map(({ row }: { row: number }) => row)).size).toBe(5000);
  // One row is taken from each 1.2, so the last pick is 5998 or 5999.
  expect(fit.values.at(-1).row).toBeGreaterThan(count - 5);
  expect(
    fit.values.every(
      ({ value, row }: { value: number; row: number }) => value === row / 500 + bell(row % COUNT),
    ),
  ).toBe(true);
});
