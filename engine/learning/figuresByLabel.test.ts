/*
 * Learns each data set twice, the second time with its rows, systems or categories reversed, and
 * expects each node id to tell of the same group, level or category both times. The second spec is
 * given the label ids of the first before it is learned, and the figures are then compared id by
 * id. Many labels differ only in a sign or in letters outside the Latin alphabet.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LearningKind, LearningSpec } from '../../common/document/learningTypes';
import { withLabelIds } from '../../common/learning/labelIds';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { learnedNetwork } from '../testing/learnedNetwork';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const groups = { pooling: 'perGroup', priorTreatment: 'fixed', compact: true, output: true } as const;
/**
 * Twelve rows, four for each level. A step of 3 in y between levels sets them apart, and x % 3
 * adds 1 or 2 so that the points do not lie on a perfect line.
 */
const levels = ['北', '南', '西'].flatMap((level, i) =>
  [1, 2, 4, 5].map((x) => ({ level, x, y: 2 * x + 3 * i + (x % 3) })),
);

/**
 * The counts are far apart, 1, 20 and 6 over the same exposure, so that swapped groups would show
 * in the means.
 */
const rates = [
  ['< 50', 1],
  ['> 50', 20],
  ['= 50', 6],
] as const;
/**
 * Within a case the groups get clearly different data, since a mix-up between equal groups would
 * go unnoticed.
 */
const SPECS: [string, LearningKind, LearningSpec][] = [
  [
    'rates',
    'eventRate',
    {
      ...groups,
      mean: 1,
      strength: 1,
      rows: rates.map(([group, events]) => ({ group, events, exposure: 10 })),
    },
  ],
  [
    'averages',
    'normal',
    {
      ...groups,
      withinVar: 'perGroup',
      mean: 0,
      betweenSd: 10,
      rows: ['α', 'β'].map((group, i) => ({
        group,
        estimate: 0,
        se: 0,
        values: [1, 2, 4].map((value) => (i + 1) * value),
      })),
    },
  ],
  [
    'shares',
    'betaBinomial',
    {
      ...groups,
      priorParam: 'ab',
      alpha: 1,
      beta: 1,
      rows: ['A+', 'A-'].map((group, i) => ({ group, n: 20, x: 3 + 9 * i })),
    },
  ],
  [
    'lifetimes',
    'lifetime',
    {
      ...groups,
      family: 'exponential',
      mean: 0.1,
      strength: 1,
      rows: ['№ 1', 'no. 1', 'no 1'].flatMap((group, i) =>
        [5, 9].map((time) => ({ group, time: time * (1 + 3 * i), survived: false })),
      ),
    },
  ],
  [
    'laws',
    'distributionFit',
    {
      ...groups,
      family: 'normal',
      center: 5,
      spread: 3,
      rows: ['α', 'β'].flatMap((group, i) => [1, 2, 4].map((value) => ({ group, value: value + 5 * i }))),
    },
  ],
  [
    'systems',
    'reliabilityGrowth',
    {
      betaPrior: 'Uniform(0.05, 3.0)',
      systems: ['α', 'β'].map((group, i) => ({
        group,
        testTime: 100,
        failures: i ? [3, 20, 50, 60, 90] : [40],
      })),
    },
  ],
  [
    'levels',
    'glm',
    {
      family: 'gaussian',
      outcome: 'y',
      covariates: ['x'],
      factors: [{ name: 'f', effect: 'fixed' }],
      rows: levels.map(({ level, x, y }) => ({ x: [x], y, levels: [level] })),
    },
  ],
  [
    'drawn levels',
    'glm',
    {
      family: 'gaussian',
      outcome: 'y',
      covariates: ['x'],
      factors: [{ name: 'f', effect: 'random' }],
      rows: levels.map(({ level, x, y }) => ({ x: [x], y, levels: [level] })),
    },
  ],
  [
    'classes',
    'glm',
    {
      ...{
        family: 'categorical',
        outcome: 'y',
        covariates: ['x'],
        standardise: false,
      },
      rows: Array.from({ length: 60 }, (_, i) => ({ x: [i % 5], y: ['a', '+', '-', '-'][(i * 7) % 4] })),
    },
  ],
  [
    'proportions',
    'multinomial',
    { categories: ['+', '-', 'a'], alpha: [1, 1, 1], counts: [4, 9, 3], compact: true },
  ],
];
/** The same data from the last row to the first. */
const reversed = ({ rows, systems, counts, ...spec }: LearningSpec): LearningSpec => ({
  ...spec,
  ...(counts && { counts: counts.toReversed(), categories: spec.categories!.toReversed() }),
  ...(rows && { rows: [...rows].reverse() as typeof rows }),
  ...(systems && { systems: systems.toReversed() }),
});

test.each(SPECS)('%s are told by the same nodes in whatever order the data stand', async (_, kind, spec) => {
  const first = await learnedNetwork(engine, kind, spec);
  // The original spec goes along as the one whose ids are to be kept; the reversed rows alone
  // would present the labels in another order.
  const second = await learnedNetwork(engine, kind, withLabelIds(kind, reversed(spec), spec));
  for (const id of first.byNode.keys()) {
    // The ids come from the first network, so the second must have them as well. The negated
    // comparison below also skips nodes whose deviation is undefined, which a plain "at most"
    // would let through.
    const one = first.figures(id);
    // Data have no spread, and the parts of proportions follow their order.
    if (!(one.standardDeviation! > 1e-6) || id.startsWith('q_')) continue;
    // The difference is measured in standard deviations of the first run, which makes one limit
    // fit nodes of any scale. The 0.3 leaves room for the noise of two separate runs.
    expect(Math.abs(second.figures(id).mean! - one.mean!) / one.standardDeviation!, id).toBeLessThan(0.3);
  }
});
