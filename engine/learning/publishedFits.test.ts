import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LearningKind } from '../../common/document/learningTypes';
import type { ClassicalFitRecord } from '../../common/routes/learningRouteTypes';
import { factorise } from '../numeric/linear';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { learnedNetwork } from '../testing/learnedNetwork';

// Well-known data, and the fits that are published with them. Where a book rounds, R 4 gave the further digits.

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/** A data set of the library, without its header. */
const tableOf = (name: string) =>
  readFileSync(`library/data-sets/${name}/${name}.csv`, 'utf8')
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => line.split(','));

const fixed = (...names: string[]) => names.map((name) => ({ name, effect: 'fixed' }));
const regression = { covariates: [], standardise: true, coefPrior: { treatment: 'fixed', scale: 2.5 } };

/** Counts of three outcomes under three treatments: Dobson, An Introduction to Generalized Linear Models (1990). */
const DOBSON = {
  ...regression,
  family: 'poisson',
  factors: fixed('outcome', 'treatment'),
  rows: [18, 17, 15, 20, 10, 20, 25, 13, 12].map((y, i) => ({
    x: [],
    y,
    levels: [`o${(i % 3) + 1}`, `t${Math.floor(i / 3) + 1}`],
  })),
};

/** How content 1681 tenants of Copenhagen were: Madsen (1976), in Venables and Ripley, Modern Applied Statistics. */
const TENANTS = [
  ...[21, 21, 28, 34, 22, 36, 10, 11, 36, 61, 23, 17, 43, 35, 40, 26, 18, 54, 13, 9, 10, 8, 8, 12],
  ...[6, 7, 9, 18, 6, 7, 15, 13, 13, 7, 5, 11, 14, 19, 37, 17, 23, 40, 3, 5, 23, 78, 46, 43],
  ...[48, 45, 86, 15, 25, 62, 20, 23, 20, 10, 22, 24, 7, 10, 21, 57, 23, 13, 31, 21, 13, 5, 6, 13],
];
const housing = {
  ...regression,
  factors: fixed('influence', 'type', 'contact'),
  categories: ['low', 'medium', 'high'],
  rows: TENANTS.flatMap((count, i) => {
    const levels = [
      ['low', 'medium', 'high'][Math.floor(i / 3) % 3],
      ['tower', 'apartment', 'atrium', 'terrace'][Math.floor(i / 9) % 4],
      ['little', 'much'][Math.floor(i / 36)],
    ];
    return Array.from({ length: count }, () => ({ x: [], y: ['low', 'medium', 'high'][i % 3], levels }));
  }),
};

/** Teeth of 60 guinea pigs by dose of vitamin C and how it was given: Crampton (1947), data set "ToothGrowth" of R. */
const TEETH = [
  ...[4.2, 11.5, 7.3, 5.8, 6.4, 10, 11.2, 11.2, 5.2, 7, 16.5, 16.5, 15.2, 17.3, 22.5, 17.3, 13.6, 14.5],
  ...[18.8, 15.5, 23.6, 18.5, 33.9, 25.5, 26.4, 32.5, 26.7, 21.5, 23.3, 29.5, 15.2, 21.5, 17.6, 9.7, 14.5],
  ...[10, 8.2, 9.4, 16.5, 9.7, 19.7, 23.3, 23.6, 26.4, 20, 25.2, 25.8, 21.2, 14.5, 27.3, 25.5, 26.4, 22.4],
  ...[24.5, 24.8, 30.9, 26.4, 27.3, 29.4, 23],
];
const teeth = {
  ...regression,
  family: 'gaussian',
  factors: [
    ...fixed('juice', 'dose'),
    { name: 'juice × dose', effect: 'fixed', interaction: ['juice', 'dose'] },
  ],
  rows: TEETH.map((y, i) => ({
    x: [],
    y,
    levels: [i < 30 ? 'ascorbic' : 'juice', ['half', 'one', 'two'][Math.floor(i / 10) % 3]],
  })),
};

/** Oats on split plots: Yates (1935), in Pinheiro and Bates, Mixed-Effects Models (2000). */
const oats = {
  ...regression,
  family: 'gaussian',
  factors: [
    { name: 'block', effect: 'random' },
    { name: 'plot', effect: 'random', nestedIn: 'block' },
    ...fixed('nitrogen'),
  ],
  rows: tableOf('oats').map(([block, plot, , nitrogen, y]) => ({
    x: [],
    y: Number(y),
    levels: [block, plot, `n${10 * Number(nitrogen)}`],
  })),
};

/** Million turns of 23 ball bearings: Lieblein and Zelen (1956), in Lawless, Statistical Models for Lifetime Data. */
const BEARINGS = [
  ...[17.88, 28.92, 33, 41.52, 42.12, 45.6, 48.48, 51.84, 51.96, 54.12, 55.56, 67.8, 68.64, 68.64, 68.88],
  ...[84.12, 93.12, 98.64, 105.12, 105.84, 127.92, 128.04, 173.4],
];
const bearings = (family: string) => ({
  family,
  rows: BEARINGS.map((time) => ({ group: '', time, survived: false })),
});

/** Weeks of remission, many of them cut short by the study's end: Freireich and others (1963). */
const remissions = (family: string) => ({
  family,
  rows: tableOf('leukaemia')
    .filter(([treatment]) => treatment === '6-MP')
    .map(([, time, status]) => ({ group: '', time: Number(time), survived: status !== 'failed' })),
});

/** Minutes until the geyser Old Faithful erupts again, of two kinds: Benaglia and others, "mixtools" (2009). */
const waits = {
  ...{ family: 'normalmix', classes: 2, spreads: 'perClass', center: 70, spread: 14 },
  rows: tableOf('geyser').map(([, wait]) => ({ group: '', value: Number(wait) })),
};
const WAITS: Expected = {
  ...{
    weight_1: [0.3609, 0.0312],
    weight_2: [0.6391, 0.0312],
    mu_1: [54.615, 0.6997],
    mu_2: [80.091, 0.5046],
  },
  ...{ sigma_1: [5.8712, 0.5373], sigma_2: [5.8677, 0.401] },
};

/** Six tests of ability: Smith and Stanley (1983), data set "ability.cov" of R. */
const ABILITY = [
  [24.641, 5.991, 33.52, 6.023, 20.755, 29.701],
  [5.991, 6.7, 18.137, 1.782, 4.936, 7.204],
  [33.52, 18.137, 149.831, 19.424, 31.43, 50.753],
  [6.023, 1.782, 19.424, 12.711, 4.757, 9.075],
  [20.755, 4.936, 31.43, 4.757, 52.604, 66.762],
  [29.701, 7.204, 50.753, 9.075, 66.762, 135.292],
];
const ability = {
  variables: ['general', 'picture', 'blocks', 'maze', 'reading', 'vocabulary'],
  // Of 112 people.
  table: Array.from({ length: 9 }, () => rowsWithCovariance(ABILITY)).flat(),
};

/** Few rows that vary together exactly so. */
function rowsWithCovariance(covariance: number[][]) {
  const size = covariance.length;
  const lower = Float64Array.from(covariance.flat());
  factorise(lower, size, 0);
  return covariance.flatMap((_, k) =>
    [1, -1].map((sign) =>
      covariance.map((__, i) => (i < k ? 0 : sign * Math.sqrt(size) * lower[i * size + k])),
    ),
  );
}

/** Estimates by node, with standard errors where they are published. */
type Expected = Record<string, [estimate: number, se?: number]>;

test.each<[string, LearningKind, object, Expected]>([
  [
    'counts',
    'glm',
    DOBSON,
    { b0: [3.0445, 0.1709], u_outcome_o2: [-0.4543, 0.2022], u_outcome_o3: [-0.293, 0.1927] },
  ],
  [
    'grades',
    'glm',
    { ...housing, family: 'ordinal', link: 'probit' },
    {
      u_influence_high: [0.7829, 0.0764],
      u_type_terrace: [-0.6642, 0.0918],
      cut_1: [-0.2998, 0.0762],
      cut_2: [0.4267, 0.0764],
    },
  ],
  [
    'labels',
    'glm',
    { ...housing, family: 'categorical', link: 'softmax' },
    {
      b0_medium: [-0.4192, 0.1729],
      u_type_atrium_medium: [0.1314, 0.2231],
      u_influence_high_high: [1.6126, 0.1671],
      u_contact_much_high: [0.4818, 0.1241],
    },
  ],
  [
    'a crossed experiment',
    'glm',
    teeth,
    {
      b0: [7.98, 1.1484],
      u_juice_juice: [5.25, 1.624],
      u_dose_two: [18.16, 1.624],
      u_juice_dose_juice_x_two: [-5.33, 2.2967],
      sigma: [3.6314],
    },
  ],
  [
    'an experiment on split plots',
    'glm',
    oats,
    {
      u_nitrogen_n2: [19.5, 4.25],
      u_nitrogen_n6: [44, 4.25],
      tau_block: [14.506],
      tau_plot: [11.039],
      sigma: [12.75],
    },
  ],
  ['Weibull lives', 'lifetime', bearings('weibull'), { k: [2.102], eta: [81.88] }],
  ['LogNormal lives', 'lifetime', bearings('lognormal'), { life: [Math.exp(4.1505)], sigma: [0.5216] }],
  ['Gamma lives', 'lifetime', bearings('gamma'), { k: [4.025, 1.14] }],
  ['lives cut short', 'lifetime', remissions('weibull'), { k: [1.3537], eta: [33.765] }],
  ['lives at one rate', 'lifetime', remissions('exponential'), { rate: [9 / 359] }],
  ['classes', 'distributionFit', waits, WAITS],
  [
    'factors',
    'factorModel',
    { ...ability, factors: 2 },
    { communality_general: [1 - 0.4552], communality_reading: [1 - 0.0524], communality_maze: [1 - 0.7694] },
  ],
])('%s', async (_, construct, spec, expected) => {
  const { classical, messages } = await engine.ask<{ classical?: ClassicalFitRecord; messages?: string[] }>(
    'constructs/classical',
    { construct, spec },
  );
  if (!classical) throw new Error(messages?.join(' '));
  const terms = new Map(classical.terms.map((term) => [term.id, term]));
  for (const [id, [estimate, se]] of Object.entries(expected)) {
    const found = terms.get(id);
    expect(found, `${id} among ${[...terms.keys()]}`).toBeDefined();
    expect(Math.abs(found!.estimate - estimate), `${id} ${found!.estimate}`).toBeLessThan(
      0.003 * Math.max(Math.abs(estimate), se ?? 0),
    );
    if (se) expect(Math.abs(found!.se! / se - 1), `${id} ± ${found!.se}`).toBeLessThan(0.005);
  }
});

test('two kinds of waits for a geyser are told apart', async () => {
  const { figures } = await learnedNetwork(engine, 'distributionFit', waits);
  for (const [node, [value]] of Object.entries(WAITS)) {
    const { mean, standardDeviation } = figures(node);
    expect(Math.abs(mean! - value) / standardDeviation!, `${node} ${mean}`).toBeLessThan(0.4);
  }
});

/** Thousands of air passengers a month, 1949 to 1960: Box and Jenkins, Time Series Analysis (1976). */
const PASSENGERS = [
  ...[112, 118, 132, 129, 121, 135, 148, 148, 136, 119, 104, 118, 115, 126, 141, 135, 125, 149, 170, 170],
  ...[158, 133, 114, 140, 145, 150, 178, 163, 172, 178, 199, 199, 184, 162, 146, 166, 171, 180, 193, 181],
  ...[183, 218, 230, 242, 209, 191, 172, 194, 196, 196, 236, 235, 229, 243, 264, 272, 237, 211, 180, 201],
  ...[204, 188, 235, 227, 234, 264, 302, 293, 259, 229, 203, 229, 242, 233, 267, 269, 270, 315, 364, 347],
  ...[312, 274, 237, 278, 284, 277, 317, 313, 318, 374, 413, 405, 355, 306, 271, 306, 315, 301, 356, 348],
  ...[355, 422, 465, 467, 404, 347, 305, 336, 340, 318, 362, 348, 363, 435, 491, 505, 404, 359, 310, 337],
  ...[360, 342, 406, 396, 420, 472, 548, 559, 463, 407, 362, 405, 417, 391, 419, 461, 472, 535, 622, 606],
  ...[508, 461, 390, 432],
];

test('of two explanations of a season the likelier one is learned', async () => {
  const series = PASSENGERS.map((y) => ({ y }));
  const spec = { model: 'seasonal', period: 12, trend: true, horizon: 12, series };
  const { figures } = await learnedNetwork(engine, 'timeSeries', spec, { count: 1000 });
  // Nearly all of the posterior lies where the slope moves; the nearer peak has a level that moves by 12.
  expect(Math.abs(figures('sw').mean! - 2.6)).toBeLessThan(0.7);
  expect(Math.abs(figures('ss').mean! - 7.7)).toBeLessThan(0.7);
});
