/*
 * Checks the classical fit of time series against answers known from elsewhere: published figures,
 * a regression solved by hand, or the numbers that a made-up series was built from. Nearly
 * everything goes through `timeSeries.classical`, which takes a spec with its series and returns
 * terms with an estimate and an error; `estimated` flattens these for lookup by id. Only the last
 * test calls `seasonalEffects` directly. The random series come from seeded streams, so each run
 * sees the same numbers, and a changed seed or order of draws changes what is fitted.
 */
import { expect, test } from 'vitest';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { seriesKindEntry } from '../../../common/learning/timeSeriesCatalogue';
import { randomStream } from '../../numeric/random';
import { timeSeries } from '../kinds/timeSeries';
import { seasonalEffects } from './decomposition';

/** A hormone every ten minutes, and the flow of a river year by year: their fits are in the textbooks. */
const HORMONE = [
  2.4, 2.4, 2.4, 2.2, 2.1, 1.5, 2.3, 2.3, 2.5, 2.0, 1.9, 1.7, 2.2, 1.8, 3.2, 3.2, 2.7, 2.2, 2.2, 1.9, 1.9,
  1.8, 2.7, 3.0, 2.3, 2.0, 2.0, 2.9, 2.9, 2.7, 2.7, 2.3, 2.6, 2.4, 1.8, 1.7, 1.5, 1.4, 2.1, 3.3, 3.5, 3.5,
  3.1, 2.6, 2.1, 3.4, 3.0, 2.9,
];
/**
 * The order matters, as the change is told by the count of values before it: the first 28 sum to
 * 30737, which gives the expected `mu_1` of 30737 / 28 = 1097.75.
 */
const RIVER = [
  1120, 1160, 963, 1210, 1160, 1160, 813, 1230, 1370, 1140, 995, 935, 1110, 994, 1020, 960, 1180, 799, 958,
  1140, 1100, 1210, 1150, 1250, 1260, 1220, 1030, 1100, 774, 840, 874, 694, 940, 833, 701, 916, 692, 1020,
  1050, 969, 831, 726, 456, 824, 702, 1120, 1100, 832, 764, 821, 768, 845, 864, 862, 698, 845, 744, 796, 1040,
  759, 781, 865, 845, 944, 984, 897, 822, 1010, 771, 676, 649, 846, 812, 742, 801, 1040, 860, 874, 848, 890,
  744, 749, 838, 1050, 918, 986, 797, 923, 975, 815, 1020, 906, 901, 1170, 912, 746, 919, 718, 714, 740,
];

/** Large earthquakes in the world, year by year from 1900. */
const EARTHQUAKES = [
  13, 14, 8, 10, 16, 26, 32, 27, 18, 32, 36, 24, 22, 23, 22, 18, 25, 21, 21, 14, 8, 11, 14, 23, 18, 17, 19,
  20, 22, 19, 13, 26, 13, 14, 22, 24, 21, 22, 26, 21, 23, 24, 27, 41, 31, 27, 35, 26, 28, 36, 39, 21, 17, 22,
  17, 19, 15, 34, 10, 15, 22, 18, 15, 20, 15, 22, 19, 16, 30, 27, 29, 23, 20, 16, 21, 21, 25, 16, 18, 15, 18,
  14, 10, 15, 8, 15, 6, 11, 8, 7, 18, 16, 13, 12, 13, 20, 15, 16, 12, 18, 15, 16, 13, 15, 16, 11, 11,
];
/** Gas used in a country, by quarter: the season grows with it, so its logarithms are followed. */
const GAS = [
  160.1, 129.7, 84.8, 120.1, 160.1, 124.9, 84.8, 116.9, 169.7, 140.9, 89.7, 123.3, 187.3, 144.1, 92.9, 120.1,
  176.1, 147.3, 89.7, 123.3, 185.7, 155.3, 99.3, 131.3, 200.1, 161.7, 102.5, 136.1, 204.9, 176.1, 112.1,
  140.9, 227.3, 195.3, 115.3, 142.5, 244.9, 214.5, 118.5, 153.7, 244.9, 216.1, 188.9, 142.5, 301, 196.9,
  136.1, 267.3, 317, 230.5, 152.1, 336.2, 371.4, 240.1, 158.5, 355.4, 449.9, 286.6, 179.3, 403.4, 491.5,
  321.8, 177.7, 409.8, 593.9, 329.8, 176.1, 483.5, 584.3, 395.4, 187.3, 485.1, 669.2, 421, 216.1, 509.1,
  827.7, 467.5, 209.7, 542.7, 840.5, 414.6, 217.7, 670.8, 848.5, 437, 209.7, 701.2, 925.3, 443.4, 214.5,
  683.6, 917.3, 515.5, 224.1, 694.8, 989.4, 477.1, 233.7, 730, 1087, 534.7, 281.8, 787.6, 1163.9, 613.1,
  347.4, 782.8,
].map(Math.log10);
const { example: disasters } = seriesKindEntry('changeRate')!;
const DISASTERS = disasters
  .trim()
  .split('\n')
  .slice(1)
  .map((line) => Number(line.split(',')[1]));

/**
 * `more` is spread last, so it adds the settings of the model and could also replace `model` or
 * `series`.
 */
const estimated = (model: string, y: number[], more: object = {}) => {
  const spec = { model, series: y.map((value) => ({ y: value })), ...more } as SeriesSpec;
  const { terms, fitStats } = timeSeries.classical!(spec);
  // Each term gives two entries, so an estimate and its error are looked up alike, as `phi1` and
  // `se phi1`. A term without an error leaves undefined there; expecting a number for it makes the
  // ratio NaN, and the test fails.
  const figures = terms.flatMap(({ id, estimate, se }) => [
    [id, estimate],
    [`se ${id}`, se],
  ]);
  return { ...Object.fromEntries(figures), logLik: fitStats!.logLik as number };
};

// Each case holds a model, its series, further settings and only those figures that are compared.
// The logarithms of GAS are to base 10, so the expected `sk` and `sv` hold on that scale alone.
// For `arima` with d = 1 the log-likelihood leaves out the first value, which only tells where the
// series starts.
test.each([
  [
    'arma',
    HORMONE,
    { p: 1, q: 0 },
    { phi1: 0.5739, 'se phi1': 0.1161, mu: 2.4133, 'se mu': 0.1466, logLik: -29.38 },
  ],
  [
    'arma',
    HORMONE,
    { p: 3, q: 0 },
    { phi1: 0.6448, phi2: -0.0634, phi3: -0.2198, mu: 2.3931, logLik: -27.09 },
  ],
  ['arima', RIVER, { p: 1, d: 1, q: 1 }, { phi1: 0.2544, theta1: -0.8741, logLik: -630.63 }],
  ['localLevel', RIVER, {}, { sw: 38.33, sv: 122.88, logLik: -632.54 }],
  ['changePoint', RIVER, { changes: 1 }, { change_1: 28, mu_1: 1097.75, mu_2: 849.97 }],
  ['changeRate', DISASTERS, { changes: 1 }, { change_1: 41, rate_1: 3.098, rate_2: 0.9014 }],
  [
    'hiddenMarkov',
    EARTHQUAKES,
    { states: 2, emission: 'poisson' },
    { rate_1: 15.419, rate_2: 26.014, stay_1: 0.9284, stay_2: 0.881, logLik: -342.57 },
  ],
  ['seasonal', GAS, { period: 4, trend: true }, { sk: 0.02499, sv: 0.01853, logLik: 172.465 }],
])('%s has the estimates of the textbooks', (model, series, more, expected) => {
  const found = estimated(model, series, more);
  // The tolerance is relative, 0.6 percent, and the ratio works for negative figures too, but an
  // expected 0 would not. For 0.5739 it allows about 0.0034; for a change at 28 about 0.17, so a
  // whole number must be met exactly.
  for (const [id, value] of Object.entries(expected))
    expect(Math.abs(found[id] / value - 1), `${id}: ${found[id]}`).toBeLessThan(0.006);
});

// The allowed gaps differ: one digit lets sensitivity lie up to 0.05 from its share in the known
// cases, two digits let specificity lie only up to 0.005 away.
test('a test is taken to be as good as it was where the truth was known', () => {
  const { example, exampleSpec } = seriesKindEntry('proportions')!;
  const rows = example.trim().split('\n').slice(1);
  const series = rows.map((row) => row.split(',').map(Number)).map(([, y, n]) => ({ n, y }));
  const { terms } = timeSeries.classical!({ model: 'proportions', series, ...exampleSpec } as SeriesSpec);
  const { detected, infectedTested, cleared, uninfectedTested } = exampleSpec!.test!;
  const of = (node: string) => terms.find(({ id }) => id === node)!.estimate;
  expect(of('sensitivity')).toBeCloseTo(detected / infectedTested, 1);
  expect(of('specificity')).toBeCloseTo(cleared / uninfectedTested, 2);
});

// Each row of `a` leans on both series one row earlier, `b` only on itself. The fit is held to the
// least squares of this sample, not to 0.5 and 0.3, which it would miss by chance.
test('series that lean on each other: one regression each, and which of them helps the other', () => {
  const { normal } = randomStream({ seed: 2 });
  const rows: number[][] = [[0, 0]];
  for (let i = 0; i < 400; i++) {
    const [a, b] = rows[i];
    rows.push([0.5 * a + 0.3 * b + normal(), 0.6 * b + normal()]);
  }
  const spec = { model: 'var', order: 1, variables: ['a', 'b'], series: rows.map((y) => ({ y })) };
  const { terms } = timeSeries.classical!(spec as unknown as SeriesSpec);
  const of = (node: string) => terms.find(({ id }) => id === node)!;
  // By hand, from the normal equations of the last row on the one before.
  const [x, y] = [rows.slice(0, -1), rows.slice(1).map(([a]) => a)];
  // Taking the averages off stands in for the constant of the regression. They run over the
  // earlier rows alone, so the last row is left out here and the first one is left out of `mean`.
  const means = [0, 1].map((k) => x.reduce((sum, row) => sum + row[k], 0) / x.length);
  const mean = y.reduce((sum, value) => sum + value, 0) / y.length;
  const products = (f: (i: number) => number) => x.reduce((sum, _, i) => sum + f(i), 0);
  // Sums of squares and cross products of the two regressors; with `ya` and `yb` they make two
  // equations in two unknowns, solved below by determinants.
  const [aa, ab, bb] = [
    [0, 0],
    [0, 1],
    [1, 1],
  ].map(([j, k]) => products((i) => (x[i][j] - means[j]) * (x[i][k] - means[k])));
  const [ya, yb] = [0, 1].map((k) => products((i) => (x[i][k] - means[k]) * (y[i] - mean)));
  expect(of('a_a_a_1').estimate).toBeCloseTo((bb * ya - ab * yb) / (aa * bb - ab ** 2), 9);
  expect(of('a_a_b_1').estimate).toBeCloseTo((aa * yb - ab * ya) / (aa * bb - ab ** 2), 9);
});

// Five equal values at the start have no spread, so a normal law fitted to them alone would be
// infinitely likely and draw the change to row 5. The true change is at 20.
test('a few equal values are no stretch without any spread', () => {
  const series = Array.from({ length: 40 }, (_, row) =>
    row < 5 ? 3 : row < 20 ? 2 + (row % 3) : 8 + (row % 5),
  );
  const found = estimated('changePoint', series, { changes: 1, changeIn: 'both' });
  // The first 20 values sum to 15 + 45 = 60, so their average is 3; the rest run evenly from 8 to
  // 12 and average 10. The first may be off by 0.5, the second by next to nothing.
  expect(found).toMatchObject({ change_1: 20, mu_1: expect.closeTo(3, 0), mu_2: expect.closeTo(10, 5) });
  expect(() => estimated('changePoint', [1, 4, 2, 5, 3], { changes: 1, changeIn: 'both' })).toThrow(
    'too few values',
  );
});

// Every series is a multiple of one wandering trend plus noise of deviation 1, so each `sv_` must
// come out within 0.3 of 1. An estimate near 0 would mean that the trend had swallowed the noise
// of one series.
test('of series that share a trend none is said to have no noise', () => {
  for (const seed of [51, 52, 53]) {
    const { normal } = randomStream({ seed });
    let trend = 10;
    const rows = Array.from({ length: 60 }, () => {
      trend += 0.85 * normal();
      return { y: [trend, 3 + 0.8 * trend, 1.3 * trend - 2].map((value) => value + normal()) };
    });
    const spec = { model: 'commonTrend', variables: ['a', 'b', 'c'], series: rows };
    const { terms, failures } = timeSeries.classical!(spec as SeriesSpec);
    expect(failures).toEqual([]);
    for (const { id, estimate } of terms)
      if (id.startsWith('sv_')) expect(Math.abs(estimate - 1), `${seed} ${id}`).toBeLessThan(0.3);
  }
});

// The factors average 1, so they leave the height of the trend alone: row 5 is 110 * 1.2 = 132.
// With `log` the effects are compared as factors, each within 0.005.
test('a season is taken apart from the trend', () => {
  const season = [0.9, 1.2, 1, 0.9];
  const rising = Array.from({ length: 24 }, (_, row) => (100 + 2 * row) * season[row % 4]);
  const { effects } = seasonalEffects({ period: 4, log: true } as SeriesSpec, rising);
  effects.forEach((effect, k) => {
    expect(effect).toBeCloseTo(season[k], 2);
  });
});
