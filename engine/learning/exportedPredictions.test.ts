/*
 * Compares a learned network with its exported counterpart, over small made-up data sets of many
 * kinds. The tables of cases pair a spec with the node that answers in each network and with
 * questions, each worded once as findings for the exported network and once as a change to the
 * spec. For each case the one test builds the exported network once, learns anew for each
 * question, and compares means or label shares, then spreads. Some cases also state the average of
 * their data, which the exported network must predict when nothing is found. All cases share one
 * engine, started before them and stopped after.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { GlmRow, LearningKind } from '../../common/document/learningTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import { isMultiSeriesKind } from '../../common/learning/seriesKinds';
import { TimeSeriesCatalogue } from '../../common/learning/timeSeriesCatalogue';
import { randomStream } from '../numeric/random';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { exportedNetwork } from '../testing/exportedNetwork';
import { learnedNetwork } from '../testing/learnedNetwork';

let engine: TestEngine;
// Starting gets up to a minute of its own, so that a slow start does not count against the first
// case.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/** What is found in the exported network, and how the spec asks the learned one for the same. */
type Question = [found: Record<string, string>, asked: object];

/**
 * A tuple, so order matters: the test takes the parts by position. The average is a plain number
 * in the unit of the exported node, and leaving it out skips the last check.
 */
type Case = [
  name: string,
  kind: LearningKind,
  spec: object,
  /** The node that answers: its id in the learned network, and its name or id in the exported one. */
  nodes: [learned: string, exported: string],
  questions: Question[],
  /** Of the data: it is predicted where nothing is found. */
  average?: number,
];

/**
 * Nearly all data below draw from this one stream in the order the module is evaluated. A draw
 * added or moved changes the numbers of everything after it, and with them how close the later
 * cases come to their limits. The time series have a stream of their own.
 */
const { normal, uniform } = randomStream({ seed: 5 });
/**
 * Rows are made in the order of their index, which keeps the draws from the stream repeatable.
 */
const rows = <Row>(count: number, make: (i: number) => Row) =>
  Array.from({ length: count }, (_, i) => make(i));
const averageOf = (values: number[]) => values.reduce((sum, each) => sum + each, 0) / values.length;

const SEPARATE = { pooling: 'perGroup', priorTreatment: 'fixed' };
const POPULATION = { pooling: 'perGroup', priorTreatment: 'learned' };
/**
 * Each letter becomes a question about the group of that name. FEW asks for B, which has the most
 * cases, and D, which has no success; TWO asks for A and B.
 */
const [FEW, TWO] = ['BD', 'AB'].map((groups) =>
  [...groups].map((group): Question => [{ Group: group }, { predict: { group } }]),
);
/**
 * One question with nothing found, not an empty list: the comparison loop still has to run once.
 */
const PLAIN: Question[] = [[{}, { predict: {} }]];

/** Cases seen, and how many of them counted. Nothing has happened in D yet, which does not make it impossible. */
const seen = Object.entries({ A: [60, 30], B: [150, 20], C: [40, 12], D: [5, 0] });
/**
 * The same pairs serve twice, here as successes x among n trials and below as events over an
 * exposure.
 */
const successes = seen.map(([group, [n, x]]) => ({ group, n, x }));
const events = seen.map(([group, [exposure, count]]) => ({ group, exposure, events: count }));
/** One of four is of a group with far larger ones. */
const values = rows(80, (i) => ({
  group: i % 4 ? 'A' : 'B',
  value: Math.exp((i % 4 ? 1 : 2) + 0.4 * normal()),
}));
/**
 * The values above read as times. Nine of the 80 rows are marked as survived (1, 10, 19 and so on
 * to 73), two of them in B.
 */
const lives = values.map(({ group, value }, i) => ({ group, time: value, survived: i % 9 === 1 }));
/**
 * Unequal sizes on purpose of the average: 90 values around 10 and 10 around 14 give about 10.4,
 * whereas the middle of the two groups is 12, too far off to pass as the same.
 */
const samples = [90, 10].map((count, k) => ({
  group: 'AB'[k],
  values: rows(count, () => 10 + 4 * k + 2 * normal()),
}));
const estimates = [
  { group: 'A', estimate: 28, se: 15 },
  { group: 'B', estimate: 8, se: 10 },
  { group: 'C', estimate: -3, se: 16 },
];
/**
 * B is a system without a single failure; the question below is about A.
 */
const systems = [
  { group: 'A', testTime: 100, failures: [4, 10, 30, 75] },
  { group: 'B', testTime: 50, failures: [] },
];
/**
 * Category c is listed but was not counted once, so a label with zero cases has to survive the
 * export too.
 */
const shares = { categories: ['a', 'b', 'c'], alpha: [1, 1, 1], counts: [10, 5, 0] };
const average = averageOf(values.map(({ value }) => value));
const averageSample = averageOf(samples.flatMap((sample) => sample.values));

/**
 * Names and pairs are matched by position, so both lists must change together. Each pair holds the
 * learned id first and the exported name second.
 */
const [SUCCESSES, EVENTS, LIFE, VALUE, AVERAGE]: Case[3][] = [
  ['x_pred', 'Successes'],
  ['x_pred', 'Events'],
  ['life_pred', 'Life'],
  ['y_pred', 'Value'],
  ['theta_pred', 'Average'],
];
/**
 * A case with a sixth part also checks the prediction with nothing found. For the events it is 62
 * / 250: the slice leaves out D, so the events are 30 + 20 + 12 and the exposure is 60 + 150 + 40.
 * With D gone, that case asks TWO instead of FEW.
 */
const GROUPS: Case[] = [
  ['successes', 'betaBinomial', { ...SEPARATE, rows: successes }, SUCCESSES, FEW],
  ['successes of a population', 'betaBinomial', { ...POPULATION, rows: successes }, SUCCESSES, FEW],
  ['typed priors', 'betaBinomial', { beta: 99, rows: [{ n: 9, x: 1 }] }, SUCCESSES, PLAIN],
  ['events', 'eventRate', { ...SEPARATE, rows: events.slice(0, 3) }, EVENTS, TWO, 62 / 250],
  ['events of a population', 'eventRate', { ...POPULATION, rows: events }, EVENTS, FEW],
  ['lives', 'lifetime', { ...SEPARATE, family: 'weibull', rows: lives }, LIFE, TWO],
  ['lives of a population', 'lifetime', { ...POPULATION, family: 'exponential', rows: lives }, LIFE, TWO],
  ['values', 'distributionFit', { ...SEPARATE, family: 'gamma', rows: values }, VALUE, TWO, average],
  [
    'values of a population',
    'distributionFit',
    { ...POPULATION, family: 'normal', rows: values },
    VALUE,
    TWO,
  ],
  ['a mixture', 'distributionFit', { family: 'normalmix', rows: values }, VALUE, PLAIN, average],
  ['averages', 'normal', { ...SEPARATE, withinVar: 'common', rows: samples }, VALUE, TWO, averageSample],
  ['averages of a population', 'normal', { ...POPULATION, withinVar: 'common', rows: samples }, VALUE, TWO],
  ['estimates', 'normal', { ...SEPARATE, withinVar: 'known', rows: estimates }, AVERAGE, TWO],
  [
    'estimates of a population',
    'normal',
    { ...POPULATION, withinVar: 'known', rows: estimates },
    AVERAGE,
    TWO,
  ],
  [
    'growth',
    'reliabilityGrowth',
    { systems, predict: { more: 100 } },
    ['failures_pred_A', 'failures'],
    [[{ Group: 'A' }, {}]],
  ],
  ['shares', 'multinomial', shares, ['category_pred', 'Category'], PLAIN],
  ['equal shares', 'multinomial', { ...shares, shares: 'equal' }, ['category_pred', 'Category'], PLAIN],
];

const fixed = (name: string, interaction?: string[]) => ({ name, effect: 'fixed', interaction });
const random = (name: string, more: object = {}) => ({ name, effect: 'random', ...more });
/**
 * Draws yes with the logistic chance of the score: one half at 0, about 0.88 at 2. With x - 2 as
 * the score, x from 0 to 4 covers 0.12 to 0.88, so both answers occur at each x.
 */
const yes = (score: number) => (uniform() < 1 / (1 + Math.exp(-score)) ? 'yes' : 'no');
/** An outcome for each of the numbers from 0 to 4, over and over. */
const along = (
  count: number,
  outcome: (x: number, i: number) => GlmRow['y'],
  levels?: (i: number) => string[],
) => rows(count, (i) => ({ x: [i % 5], y: outcome(i % 5, i), levels: levels?.(i) }));
/**
 * Twelve pairs of offsets, drawn once so that all rows of a subject share theirs. The nested case
 * uses them differently: the level for each of twelve casks, and the first six slopes as offsets
 * of the batches.
 */
const subjects = rows(12, () => ({ level: 3 * normal(), slope: 2 * normal() }));
/** Most cases are of the cell with the lowest rate. */
const cells = ['a', 'b'].flatMap((p, i) =>
  ['u', 'v'].map((q, j) => {
    // The sizes are 1440, 360, 160 and 40 for rates of 0.1, 0.3, 0.2 and 0.6, which gives counts
    // of 144, 108, 32 and 24.
    const size = (i ? 20 : 180) * (j ? 2 : 8);
    return { size, count: Math.round(0.1 * (1 + i) * (1 + 2 * j) * size), levels: [p, q] };
  }),
);
/**
 * Both averages are over four cells, so this is the total count over the total size: 308 / 2000 =
 * 0.154. An unweighted mean of the four rates would be 0.3.
 */
const rate = averageOf(cells.map(({ count }) => count)) / averageOf(cells.map(({ size }) => size));

/**
 * Findings are texts and the spec takes numbers, hence '3' beside [3]. The line averages 5 + 2 =
 * 7. The lopsided covariate has 50 rows averaging 10 and 10 rows around 100, so 1500 / 60 = 25,
 * and it is asked at 25, beyond its largest x of 20. Nested casks reuse the labels k and l in each
 * batch, so the exported state names both, as in 'b3 / l', while the spec lists levels in the
 * order of the factors. The level 'm × n' contains the very sign that joins the factors of an
 * interaction.
 */
const REGRESSIONS = (
  [
    ['a line', { rows: along(40, (x) => 5 + x + normal()) }, [[{ x: '3' }, { x: [3] }]], 7],
    [
      'a line without an intercept',
      { intercept: false, rows: along(40, (x) => 5 * x + normal()) },
      [[{ x: '3' }, { x: [3] }]],
    ],
    [
      'a lopsided covariate',
      { rows: [...along(50, (x) => 5 * x + normal()), ...rows(10, () => ({ x: [20], y: 100 + normal() }))] },
      [[{ x: '25' }, { x: [25] }]],
      25,
    ],
    [
      'slopes that vary',
      {
        factors: [random('subject', { slopes: ['x'] })],
        rows: along(
          60,
          (x, i) => 20 + subjects[i % 12].level + (5 + subjects[i % 12].slope) * x + normal(),
          (i) => [`s${i % 12}`],
        ),
      },
      ['s0', 's7'].map((subject) => [
        { subject, x: '4' },
        { x: [4], levels: [subject] },
      ]),
    ],
    [
      'nested factors',
      {
        covariates: [],
        factors: [random('cask', { nestedIn: 'batch' }), random('batch')],
        rows: rows(48, (i) => ({
          x: [],
          y: 50 + subjects[i % 12].level + subjects[i % 6].slope + normal() / 2,
          levels: ['kl'[Number(i % 12 > 5)], `b${i % 6}`],
        })),
      },
      [[{ cask: 'b3 / l' }, { x: [], levels: ['l', 'b3'] }]],
    ],
    [
      'an interaction',
      {
        factors: [fixed('p'), fixed('q'), fixed('p × q', ['p', 'q'])],
        rows: along(
          60,
          (x, i) => x + (i % 2) * 3 + (i % 3) * (i % 2 ? 4 : 1) + normal(),
          (i) => [i % 2 ? 'm × n' : 'o', `l${i % 3}`],
        ),
      },
      [
        [
          { x: '2', p: 'm × n', q: 'l2' },
          { x: [2], levels: ['m × n', 'l2'] },
        ],
      ],
    ],
    [
      'rates of cells',
      {
        family: 'poisson',
        covariates: [],
        factors: [fixed('p'), fixed('q')],
        rows: cells.map(({ size, count, levels }) => ({ x: [], y: count, exposure: size, levels })),
      },
      [
        [
          { p: 'b', q: 'u' },
          { x: [], levels: ['b', 'u'], exposure: 1 },
        ],
      ],
      rate,
    ],
    [
      'shares of cells',
      {
        family: 'binomial',
        covariates: [],
        factors: [fixed('p'), fixed('q')],
        rows: cells.map(({ size, count, levels }) => ({ x: [], y: count, trials: size, levels })),
      },
      [
        [
          { p: 'b', q: 'u' },
          { x: [], levels: ['b', 'u'], trials: 500 },
        ],
      ],
      500 * rate,
    ],
    ['yes or no', { family: 'bernoulli', rows: along(300, (x) => yes(x - 2)) }, [[{ x: '3' }, { x: [3] }]]],
    [
      'probit',
      { family: 'bernoulli', link: 'probit', rows: along(300, (x) => yes(x - 2)) },
      [[{ x: '3' }, { x: [3] }]],
    ],
    [
      'yes or no by site',
      {
        family: 'bernoulli',
        factors: [random('site')],
        rows: along(
          300,
          (x, i) => yes(x - 2 + (i % 7) / 3),
          (i) => [`s${i % 7}`],
        ),
      },
      [
        [
          { x: '1', site: 's6' },
          { x: [1], levels: ['s6'] },
        ],
      ],
    ],
    [
      'labels',
      { family: 'categorical', rows: along(200, (x, i) => (yes(x - 2) === 'yes' ? 'c' : 'ab'[i % 2])) },
      [[{ x: '3' }, { x: [3] }]],
    ],
    [
      'ranks',
      {
        family: 'ordinal',
        categories: ['no', 'so', 'yes'],
        rows: along(200, (x, i) => (i % 4 ? yes(x - 2) : 'so')),
      },
      [[{ x: '3' }, { x: [3] }]],
    ],
    [
      'a learned scale',
      {
        covariates: ['x', 'z', 'w'],
        coefPrior: { treatment: 'learned' },
        rows: rows(9, (i) => ({ x: [(i % 5) - 2, (i % 3) - 1, (i % 2) - 0.5], y: 20 + 3 * normal() })),
      },
      [[{ x: '2', z: '1', w: '-0.5' }, { x: [2, 1, -0.5] }]],
    ],
  ] as [string, object, [Question[0], object][], number?][]
).map(([name, spec, questions, mean]): Case => {
  // The case's own spec is spread last, so that it can replace these defaults: another family, or
  // an empty list of covariates.
  const line = { family: 'gaussian', outcome: 'y', covariates: ['x'], ...spec };
  return [
    name,
    'glm',
    line,
    ['y_pred', 'y'],
    questions.map(([found, predict]) => [found, { predict }]),
    mean,
  ];
});

const table = rows(90, () => {
  // One draw shared by the three columns ties them together: a rises with it, b falls, and c
  // follows it with as much noise again.
  const shared = normal();
  return [10 + 3 * shared + normal(), 5 - 2 * shared + normal(), shared + normal()];
});
const measured = { variables: ['a', 'b', 'c'], table, predict: true };
/**
 * The later predict replaces the plain true: the outcomes are asked for at c = 1, where b lies
 * near 4 and not at its average of 5.
 */
const responses = { ...measured, outcomes: ['a', 'b'], covariates: ['c'], predict: { values: { c: 1 } } };
const TABLES: Case[] = [
  [
    'measurements',
    'multivariateNormal',
    measured,
    ['new_b', 'b'],
    [[{}, {}]],
    averageOf(table.map(([, b]) => b)),
  ],
  ['outcomes', 'multiResponse', responses, ['new_b', 'b'], [[{}, {}]]],
];

/** Others are sought in waves. */
const LEVELS = ['hiddenMarkov', 'regimeSwitching', 'dampedTrend'];
/**
 * Each model in the catalogue becomes a case, so a new entry there is tested without a change
 * here.
 */
const SERIES = TimeSeriesCatalogue.map(({ value: model, exampleSpec }): Case => {
  // A fresh stream with the same seed for each model keeps its data the same wherever it stands in
  // the catalogue.
  const noise = randomStream({ seed: 4 });
  const isMulti = isMultiSeriesKind(model);
  const series = rows(80, (i) => {
    // Models of levels get steps of 15 rows that alternate between 4 and 10; the others get a wave
    // between 2 and 8.
    const level = LEVELS.includes(model) ? 4 + 6 * (Math.floor(i / 15) % 2) : 5 + 3 * Math.sin(i / 3);
    // Rounding keeps y a whole number, from 2 to 12 at the most, so that it can also be read as a
    // count out of n = 20.
    const y = Math.round(level + 2 * noise.uniform());
    return isMulti ? { y: [y, y + noise.uniform()] } : { y, n: 20, t: i + 1 };
  });
  // The example's settings come after the shared ones and win over them, the horizon included, but
  // the names of the variables come last. The node asked for below relies on both.
  const spec = { model, series, horizon: 2, ...exampleSpec, ...(isMulti && { variables: ['a', 'b'] }) };
  const node = isMulti ? 'forecast_a_2' : 'forecast_2';
  return [model, 'timeSeries', spec, [node, node], [[{}, {}]]];
});

/** Shares of labels, or a mean that counts in four spreads: both differ noticeably from 0.05 on. */
function figuresOf({ resultValues, summaryStatistics }: NodeResult, spread: number) {
  // Without a mean the figures are the shares of the labels, compared by position, so both
  // networks must list them in the same order. With a spread of 2, means of 10 and 10.3 become
  // 1.25 and 1.2875, which still passes.
  const { mean } = summaryStatistics ?? {};
  return typeof mean === 'number' ? [mean / spread / 4] : resultValues.map(({ value }) => Number(value));
}

test.each([...GROUPS, ...REGRESSIONS, ...TABLES, ...SERIES])(
  '%s: the exported network predicts what the learned one does',
  async (_name, kind, spec, [learnedNode, exportedNode], questions, mean) => {
    // Built once, since questions only change what is found in it.
    const { calculated } = await exportedNetwork(engine, kind, spec);
    for (const [found, asked] of questions) {
      // The question overrides the spec's own predict, and an empty one leaves it as it is.
      const { byNode } = await learnedNetwork(engine, kind, { ...spec, ...asked }, { count: 500 });
      const [learned, exported] = [byNode.get(learnedNode)!, (await calculated(found))(exportedNode)];
      // The learned spread is the measure for both networks, or their scaled means could not be
      // compared. Labels have none and use 1.
      const spread = learned.summaryStatistics?.standardDeviation ?? 1;
      const expected = figuresOf(learned, spread);
      for (const [i, figure] of figuresOf(exported, spread).entries())
        expect(figure).toBeCloseTo(expected[i], 1);
      // How uncertain the estimates are is not exported.
      const share = (exported.summaryStatistics?.standardDeviation ?? 1) / spread;
      // The band is wider below than above, since leaving out that uncertainty makes a prediction
      // narrower. For labels both spreads default to 1, which passes.
      expect(share > 0.5 && share < 1.15, `${share} of the spread`).toBe(true);
    }
    if (mean === undefined) return;
    const { summaryStatistics } = (await calculated())(exportedNode);
    // A ratio makes the limit relative, about 5 percent: for 25, from 23.75 to 26.25. The stated
    // average must therefore not be 0.
    expect(summaryStatistics!.mean! / mean).toBeCloseTo(1, 1);
  },
);
