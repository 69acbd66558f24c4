/*
 * Checks that the priors nobody typed take their size from the data alone. One table of specs
 * serves two tests: each entry builds its rows in a chosen unit, so the same data can be rescaled
 * and the priors compared after turning them back, or swapped for other data once the defaults are
 * stripped. The remaining tests use their own rows for nested members, rare outcomes, close lives,
 * and the centre and spread that start a fit.
 */
import { expect, test } from 'vitest';
import type { LearningKind, LearningSpec } from '../document/learningTypes';
import { centerAndSpread } from './dataFigures';
import { defaultPriors, withDefaultPriors, withTypedPriors } from './defaultPriors';

const learned = { pooling: 'perGroup', priorTreatment: 'learned' } as const;
/**
 * The 13 values have median 65 and deviation 3.72 with 12 degrees of freedom; made cautious that
 * is 3.72 * 14 / 12 = 4.34, and ten times it squared gives the variance 1880 expected below.
 */
const values = [
  [62, 60, 63, 59],
  [63, 67, 71, 64, 65, 66],
  [68, 66, 71],
];

/** A spec whose data are in another unit, and how its priors look in the first one. */
const SPECS: [
  name: string,
  kind: LearningKind,
  make: (unit: number) => LearningSpec,
  expected: LearningSpec,
][] = [
  [
    'averages of measurements',
    'normal',
    (unit) => ({
      ...{ ...learned, withinVar: 'common', spreadForm: 'precision' },
      rows: values.map((own, i) => ({ group: `${i}`, estimate: 0, se: 0, values: own.map((y) => y * unit) })),
    }),
    {
      // Ten cautious deviations around the median.
      meanPrior: 'Normal(65.0, 1880.0)',
      betweenSpread: { typical: 1.87, weight: 1 },
      sigmaSpread: { typical: 3, weight: 1 },
    },
  ],
  [
    'estimates with their errors',
    'normal',
    (unit) => ({
      ...{ ...learned, withinVar: 'known', spreadForm: 'precision' },
      rows: [0.1, 0.2, 0.4].map((y, i) => ({ group: `${i}`, estimate: y * unit, se: 0.05 * unit })),
    }),
    { meanPrior: 'Normal(0.2, 10.3)', betweenSpread: { typical: 0.0764, weight: 1 } },
  ],
  [
    'events over an exposure',
    'eventRate',
    (unit) => ({
      ...{ pooling: 'shared', priorTreatment: 'fixed' },
      rows: [{ group: '', events: 4, exposure: 8 / unit }],
    }),
    { mean: 5, strength: 1 },
  ],
  [
    'groups whose rates differ much',
    'eventRate',
    (unit) => ({
      ...{ pooling: 'perGroup', priorTreatment: 'fixed' },
      rows: [
        { group: 'a', events: 5, exposure: 1 / unit },
        { group: 'b', events: 0, exposure: 1000 / unit },
      ],
    }),
    // Ten times the average of their own rates, as the common one is far below the first.
    { mean: 25, strength: 1 },
  ],
  [
    'lives in groups that differ much',
    'lifetime',
    (unit) => ({
      ...{ pooling: 'perGroup', priorTreatment: 'fixed', family: 'exponential' },
      rows: [1, 1000, 1000].map((time) => ({ group: `${time}`, time: time / unit, survived: false })),
    }),
    { mean: 0.5, strength: 1 },
  ],
];

/** Numbers of priors, turned back into the first unit: variances by the unit's square. */
function inFirstUnit(priors: LearningSpec, unit: number): unknown {
  const turned = (value: number) => Number((value / unit).toPrecision(3));
  // The reviver does not visit what it returns, so the numbers taken out of a law's text are not
  // divided a second time.
  return JSON.parse(JSON.stringify(priors), (key, value) => {
    // These two count how much a prior weighs and have no unit, so they must come out equal
    // without scaling.
    if (typeof value === 'number') return ['weight', 'strength'].includes(key) ? value : turned(value);
    const [, mean, variance] = /^Normal\((.*), (.*)\)$/.exec(value) ?? [];
    return mean ? { mean: turned(Number(mean)), variance: turned(Number(variance) / unit) } : value;
  });
}

test.each(SPECS)('priors of %s are the same in any unit', (_, kind, make, expected) => {
  expect(defaultPriors(kind, make(1))).toEqual(expected);
  // The expected priors pass through the same function with unit 1, as a law's text becomes an
  // object there and numbers are cut to 3 digits.
  for (const unit of [1e6, 1e-6])
    expect(inFirstUnit(defaultPriors(kind, make(unit)), unit)).toEqual(inFirstUnit(expected, 1));
});

test.each(SPECS)(
  'other data of %s bring their own priors, but not in place of typed ones',
  (_, kind, make) => {
    const stored = withDefaultPriors(kind, make(1));
    // Typed priors are picked out while the old rows are still in place: compared with the new
    // data, the old defaults would look typed and stay.
    const rebuilt = { ...withTypedPriors(kind, stored), rows: make(1000).rows };
    expect(withDefaultPriors(kind, rebuilt)).toEqual(withDefaultPriors(kind, make(1000)));
    const [member] = Object.keys(defaultPriors(kind, stored)) as ['mean' | 'meanPrior'];
    const typed = member === 'mean' ? { mean: 7 } : { meanPrior: 'Normal(7, 1)' };
    const kept = { ...withTypedPriors(kind, { ...stored, ...typed }), rows: make(1000).rows };
    expect(withDefaultPriors(kind, kept)).toMatchObject(typed);
  },
);

// Nested members are compared one by one: 1.87 equals the default and is dropped, while 20 differs
// from 1 and is kept.
test('a typical size follows the data beside a worth that was typed', () => {
  const [, kind, make] = SPECS[0];
  const { betweenSpread, ...stored } = withDefaultPriors(kind, make(1));
  const typed = withTypedPriors(kind, { ...stored, betweenSpread: { ...betweenSpread, weight: 20 } });
  expect(typed.betweenSpread).toEqual({ weight: 20 });
  expect(withDefaultPriors(kind, { ...typed, rows: make(10).rows }).betweenSpread).toEqual({
    ...{ typical: 18.7, weight: 20 },
  });
});

test('rare outcomes, of either kind, get a population among rare ones', () => {
  const rows = [{ group: 'A', n: 100_000, x: 4 }];
  const populationOf = (x: number) =>
    defaultPriors('betaBinomial', { ...learned, priorParam: 'meanSpread', rows: [{ ...rows[0], x }] });
  // The share is 4 / 100000, so the mean reaches ten times that, 0.0004, and the spread runs from
  // 0.05 to 3 times its root, 0.00632.
  expect(populationOf(4)).toEqual({
    meanPrior: 'Uniform(0.0, 0.0004)',
    spreadPrior: 'Uniform(0.000316, 0.019)',
  });
  // Now failures are the rarer outcome, with the same share, so the range is mirrored to end at 1.
  expect(populationOf(99_996)).toMatchObject({ meanPrior: 'Uniform(0.9996, 1.0)' });
  expect(populationOf(20_000)).toEqual({
    meanPrior: 'Uniform(0.0, 1.0)',
    spreadPrior: 'Uniform(0.02, 0.95)',
  });
  // A group of few trials may fail far more often than the others.
  const differing = [...rows, { ...rows[0], group: 'few', n: 20, x: 10 }];
  // Over all trials the share is only 0.00014, but the plain average of 0.00004 and 0.5 is about
  // 0.25, above the limit of 0.1 for rare ones.
  const priors = defaultPriors('betaBinomial', { ...learned, priorParam: 'meanSpread', rows: differing });
  expect(priors.meanPrior).toBe('Uniform(0.0, 1.0)');
});

test('lives that lie close together may have the shape that they need', () => {
  const rows = [980, 1000, 1010, 1030].map((time) => ({ group: '', time, survived: false }));
  const shape = defaultPriors('lifetime', { family: 'weibull', rows }).shapePrior!;
  // The cautious spread of the logarithms is about 0.035, and 3.2 / 0.035 puts the upper end near
  // 93 instead of the usual 5.
  expect(Number(/, (.*)\)/.exec(shape)![1])).toBeGreaterThan(50);
});

test.each([
  [[], 0, 1],
  [[7], 7, 0.7],
  [[4, 1, Number.NaN, 3, 2], 2.5, 1.291],
  [[12345.6, 12345.6], 12350, 1235],
  [[1234565, 1234567, 1234569], 1234567, 2],
  // A few huge losses leave the typical one above 0.
  [[0.4, 0.5, 0.6, 5000], 0.55, 2500],
])('the centre and spread of %j', (given, center, spread) => {
  expect(centerAndSpread(given)).toEqual({ center, spread });
});
