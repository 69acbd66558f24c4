/*
 * Checks what the engine learns from regressions against figures obtained another way: textbook
 * values, sums over a grid written out here, or a second route through the engine itself. Most
 * tests pass a specification to `learn` and compare the means, spreads and evidence that come
 * back; a few use `build` or ask a route directly. One engine serves all tests, started before the
 * first and stopped after the last. Made-up data come from seeded streams, so the tolerances are
 * met by the same numbers on each run.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { GlmSpec, LearningKind } from '../../common/document/learningTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { ConstructDescription } from '../../common/routes/learningRouteTypes';
import { randomStream } from '../numeric/random';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { builtNetwork, learnedNetwork } from '../testing/learnedNetwork';
import { regressionAlternatives } from './regression/alternatives';

let engine: TestEngine;
// Starting the engine may take up to a minute, far longer than a test is normally given.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const build = (construct: string, spec: object) => builtNetwork(engine, construct, spec);
const learn = (kind: LearningKind, spec: object, options?: Parameters<typeof learnedNetwork>[3]) =>
  learnedNetwork(engine, kind, spec, options);

/**
 * Members shared by most specifications. Tests spread it first and put their own members after it,
 * since a later member replaces an earlier one of the same name.
 */
const COLUMNS = {
  intercept: true,
  standardise: true,
  coefPrior: { treatment: 'fixed', scale: 2.5 },
  spreadForm: 'precision',
  sigmaSpread: { typical: 1, weight: 1 },
  outcome: 'y',
};
const pairs = (x: number[], y: (number | string)[]) => x.map((each, i) => ({ x: [each], y: y[i] }));

/** Eleven points, and hours of study with the exams passed: their fits are in the textbooks. */
const POINTS = pairs(
  [10, 8, 13, 9, 11, 14, 6, 4, 12, 7, 5],
  [8.04, 6.95, 7.58, 8.81, 8.33, 9.96, 7.24, 4.26, 10.84, 4.82, 5.68],
);
const HOURS = [
  0.5, 0.75, 1, 1.25, 1.5, 1.75, 1.75, 2, 2.25, 2.5, 2.75, 3, 3.25, 3.5, 4, 4.25, 4.5, 4.75, 5, 5.5,
];
/**
 * In step with HOURS: ten of the twenty passed, with failures and passes overlapping between 1.75
 * and 3.5 hours. That overlap is what gives the logistic fit a finite slope.
 */
const PASSED = [0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 1, 1, 1, 1, 1];
const line = { ...COLUMNS, family: 'gaussian', covariates: ['x'], rows: POINTS };
const exam = {
  ...COLUMNS,
  family: 'bernoulli',
  link: 'logit',
  covariates: ['hours'],
  rows: pairs(HOURS, PASSED),
};

test('classical fits are those of the textbooks', async () => {
  const classical = async (spec: object) =>
    (await engine.ask('constructs/classical', { construct: 'glm', spec })).classical;
  // Flattens the first two terms, the intercept and the slope, to estimate, error, estimate,
  // error. Terms after them are left aside.
  const told = ({ terms }: { terms: { id: string; estimate: number; se: number }[] }) =>
    terms.slice(0, 2).flatMap(({ estimate, se }) => [estimate.toFixed(4), se.toFixed(4)]);
  expect(told(await classical(line))).toEqual(['3.0001', '1.1247', '0.5001', '0.1179']);
  const logistic = await classical(exam);
  expect(told(logistic).map((figure) => Number(figure).toFixed(2))).toEqual([
    '-4.08',
    '1.76',
    '1.50',
    '0.63',
  ]);
  expect(logistic.fitStats.deviance).toBeCloseTo(16.06, 2);
  // A cut between 2 and 3 splits these outcomes perfectly, so the likelihood keeps rising as the
  // slope grows and has no maximum. The method has to say that a posterior mode was taken instead.
  const separated = pairs([1, 2, 3, 4], [0, 0, 1, 1]);
  expect((await classical({ ...exam, rows: separated })).method).toMatch(/^posterior mode - /);
  // The same trouble with three ordered labels: cuts between 2 and 3 and between 4 and 5 separate
  // them without a single overlap.
  const grades = pairs([1, 2, 3, 4, 5, 6], ['low', 'low', 'middle', 'middle', 'high', 'high']);
  const ordinal = { ...exam, family: 'ordinal', link: 'probit', categories: ['low', 'middle', 'high'] };
  expect((await classical({ ...ordinal, rows: grades })).method).toMatch(/^posterior mode - /);
});

test('without any coefficient, as a comparison may have it, the data are as likely as they are', async () => {
  const rows = PASSED.map((y) => ({ x: [], y }));
  const learned = await learn('glm', { ...exam, intercept: false, covariates: [], rows });
  // With neither intercept nor covariates the log odds are 0 for each row, so each of the 20
  // outcomes has a chance of one half and nothing is left to integrate over.
  expect(learned.diagnostics.logEvidence).toBeCloseTo(20 * Math.log(0.5), 8);
});

test('a line is learned exactly, the same from its rows and from their summary', async () => {
  const rows = await learn('glm', { ...line, compact: false });
  const summary = await learn('glm', { ...line, compact: true, predict: { x: [10] } });
  // The same summary once more, but by draws, to hold the sampled route against the exact one.
  const sampled = await learn(
    'glm',
    { ...line, compact: true },
    { count: 16_000, calculationMode: 'sampled' },
  );
  for (const node of ['b0', 'b_x', 'sigma']) {
    // Full equality is asked for, not closeness: going through the summary must not change a
    // figure at all. The sampled figures are given room for five of their own sampling errors.
    expect(summary.figures(node)).toEqual(rows.figures(node));
    expect(summary.figures(node).exact).toBe(true);
    const { mean, standardDeviation, particleSamplingError } = sampled.figures(node);
    expect(Math.abs(mean! - summary.figures(node).mean!)).toBeLessThan(5 * particleSamplingError!);
    expect(standardDeviation! / summary.figures(node).standardDeviation!).toBeCloseTo(1, 0);
  }
  expect(summary.diagnostics.logEvidence).toBeCloseTo(rows.diagnostics.logEvidence!, 8);
  expect(Math.abs(sampled.diagnostics.logEvidence! - rows.diagnostics.logEvidence!)).toBeLessThan(0.2);
  // Standardised: the outcome's mean at the covariate's mean, which is 9.
  const [intercept, slope] = summary.diagnostics.routing!.learning![0].coefficients!;
  expect(slope.raw.mean).toBeCloseTo(0.5, 1);
  // Both scales are as exact as the nodes: the spread of the covariate is √11.
  const held = summary.figures('b_x');
  expect(slope.standardised.sd).toBeCloseTo(held.standardDeviation!, 8);
  expect(slope.raw.hi).toBeCloseTo(held.percentiles!['97.5']! / Math.sqrt(11), 5);
  // Moves the intercept from the covariate's mean back to 0: about 7.5 at x = 9, less 9 times a
  // slope of 0.5, is 3.
  expect(intercept.raw.mean).toBeCloseTo(summary.figures('b0').mean! - 9 * slope.raw.mean, 8);
  // The conversion in the other direction: without standardising, `b_x` is the raw slope, so the
  // standardised one is √11 times as large and the intercept has to be moved up to x = 9.
  const unscaled = await learn('glm', { ...line, standardise: false });
  const turned = unscaled.diagnostics.routing!.learning![0].coefficients!;
  expect(turned[1].standardised.mean).toBeCloseTo(unscaled.figures('b_x').mean! * Math.sqrt(11), 8);
  expect(turned[0].standardised.mean).toBeCloseTo(turned[0].raw.mean + 9 * turned[1].raw.mean, 8);
  // The fitted line at 10 is 3 + 0.5 · 10 = 8; zero digits allow a difference of one half.
  expect(summary.figures('y_pred').mean).toBeCloseTo(8, 0);
});

describe('whatever the units, and standardised or not', () => {
  // The outcomes of the three families are drawn while the group is being defined, and the only
  // test that draws in its body is the last. Each test therefore sees the same data when it runs
  // alone.
  const { normal, uniform } = randomStream({ seed: 17 });
  const YEARS = Array.from({ length: 40 }, (_, i) => 2000 + i / 2);
  // Runs from -0.8 to 0.76 over the years. Years near 2000 lie far from 0 compared with their
  // spread, which makes the intercept and the slope hard to tell apart unless the covariate is
  // centred.
  const trend = YEARS.map((year) => 0.08 * (year - 2010));
  test.each<[string, (string | number)[]]>([
    ['gaussian', trend.map((each) => 5 + 4 * each + normal())],
    ['poisson', trend.map((each) => Math.round(300 * Math.exp(each + 0.05 * normal())))],
    ['bernoulli', trend.map((each) => Number(uniform() < 1 / (1 + Math.exp(-3 * each))))],
  ])('a %s regression tells the same', async (family, y) => {
    const told = async (standardise: boolean, unit: number) => {
      const rows = YEARS.map((year, i) => ({ x: [year * unit], y: y[i] }));
      const coefPrior = { treatment: 'fixed' };
      const spec = { family, covariates: ['year'], outcome: 'y', standardise, coefPrior, rows };
      const { diagnostics } = await learn('glm', spec);
      const { coefficients } = diagnostics.routing!.learning![0];
      const { mean, sd } = coefficients!.find(({ id }) => id === 'b_year')!.raw;
      // Stretching the covariate by a unit divides its slope by the same factor, so multiplying
      // undoes it: a slope of 0.32 a year is 0.00032 per thousandth of a year, and 0.00032 · 1000
      // is 0.32 again.
      return [mean * unit, sd * unit, diagnostics.logEvidence!];
    };
    const [slope, error, evidence] = await told(true, 1);
    // The slope has to stand clear of 0 first, or agreement between the variants below would mean
    // little.
    expect(slope / error).toBeGreaterThan(2);
    for (const [standardise, unit] of [
      [false, 1],
      [false, 1e-3],
      [true, 1e6],
    ] as const) {
      const [own, spread, weight] = await told(standardise, unit);
      expect(Math.abs(own - slope) / error).toBeLessThan(0.1);
      // A precision of 0.7 digits allows 10^-0.7 / 2, which is about 0.1.
      expect(spread / error).toBeCloseTo(1, 0.7);
      // The evidence depends on how wide the priors are, so it stays put only if their widths
      // follow the scale of the covariate.
      expect(Math.abs(weight - evidence)).toBeLessThan(0.1);
    }
  });

  test('counts that hardly scatter are no Poisson law', async () => {
    // The counts lie near 100 with a scatter of about 1, where a Poisson law of that mean would
    // scatter by about 10. The Gaussian can shrink its spread to fit and the Poisson law cannot.
    const rows = Array.from({ length: 50 }, (_, i) => ({
      x: [i % 10],
      y: Math.round(100 + (i % 10) + normal()),
    }));
    const evidenceOf = async (family: string) => {
      const spec = { family, covariates: ['x'], outcome: 'y', coefPrior: { treatment: 'fixed' }, rows };
      return (await learn('glm', spec)).diagnostics.logEvidence!;
    };
    expect((await evidenceOf('gaussian')) - (await evidenceOf('poisson'))).toBeGreaterThan(20);
  });
});

test('a prediction may be made for an uncertain input', async () => {
  // The law of the input takes the place of the 9: its mean is 10, so the prediction is expected
  // at 8 and not at 7.5.
  const predict = { x: [9], inputs: { x_pred: 'Uniform(8, 12)' } };
  const { figures } = await learn('glm', { ...line, predict }, { count: 16_000 });
  expect(figures('y_pred').mean).toBeCloseTo(3 + 0.5 * 10, 1);
  const fixed = (await learn('glm', { ...line, predict: { x: [10] } }, { count: 16_000 })).figures('y_pred');
  const spread = figures('y_pred').variance! - fixed.variance!;
  // An uncertain input adds the slope squared times its own variance. A uniform law of width 4 has
  // variance 16 / 12, so 0.25 · 16 / 12 = 0.33 is expected on top of the prediction at a fixed 10.
  expect(Math.abs(spread - (0.5 ** 2 * 4 ** 2) / 12)).toBeLessThan(0.2);
});

test('the chance of a yes/no outcome is as near as the coefficients are, however few the draws', async () => {
  // Six of twenty are yes, and with only an intercept the chance of a new yes should come out as
  // 0.3.
  const rows = Array.from({ length: 20 }, (_, i) => ({ x: [], y: Number(i < 6) }));
  const share = { ...exam, covariates: [], rows, predict: { x: [], levels: [] } };
  const { byNode } = await learn('glm', share, { count: 1000 });
  // Such a wide prior on the log odds leaves the share as it was counted. Draws of the outcome would be 0.015 off.
  expect(byNode.get('y_pred')!.resultValues[1].value).toBeCloseTo(6 / 20, 2);
  expect(byNode.get('y_pred')!.summaryStatistics!.stateSamplingErrors![1]).toBeLessThan(0.005);
});

test('a new row takes the nested level within the one that is chosen above it', async () => {
  // Each plot has two rows, and the names 1 and 2 occur in both blocks. Only together with its
  // block does a plot's name say which one is meant.
  const plots = ['A 1', 'A 2', 'B 1', 'B 2'].flatMap((text) => [text, text]);
  const spec = {
    ...{ ...line, covariates: [] },
    factors: [
      { name: 'block', effect: 'random' },
      { name: 'plot', effect: 'random', nestedIn: 'block' },
    ],
    rows: plots.map((text, y) => ({ x: [], y, levels: text.split(' ') })),
  };
  const chosen = async (levels: string[]) => {
    const { nodes } = await build('glm', { ...spec, predict: { x: [], levels } });
    const { states, table } = nodes.find(({ id }) => id === 'plot_pred')!.configuration;
    // The chosen level is the state whose row of the table holds a share of 1.
    return states![table!.probabilities!.findIndex(([share]) => share === 1)];
  };
  expect(await chosen(['B', '2'])).toBe('B / 2');
  // A full name, block included, decides by itself, even against the other block chosen above it.
  // Without a block, as in the next line, a bare '2' could be either plot and counts as new.
  expect(await chosen(['B', 'A / 1'])).toBe('A / 1');
  expect(await chosen(['', '2'])).toBe('a new plot');
});

test('the spread around a line of six points is learned, long tail and all', async () => {
  // Biochemical oxygen demand by day: data set "BOD" of R.
  const days = [1, 2, 3, 4, 5, 7];
  const demand = [8.3, 10.3, 19, 16, 15.6, 19.8];
  const { figures } = await learn('glm', { ...line, rows: pairs(days, demand) });
  // Least squares leave 38.069 beside the line; the rest of the likelihood is that of its two coefficients.
  const [squares, deviation] = [38.069, 4.6306];
  // The density of sigma, up to a factor, with both coefficients integrated out. Each root joins
  // the prior variance of a coefficient with its least squares variance, σ²/6 for the intercept
  // and σ²/5 for the slope. Of the six powers of sigma, four are the rows less the two
  // coefficients; the other two and the 1 beside the squares come from the prior.
  const density = (sigma: number) =>
    Math.exp(-(squares + 1) / (2 * sigma ** 2)) /
    (sigma ** 6 *
      Math.sqrt((25 * deviation) ** 2 + sigma ** 2 / 6) *
      Math.sqrt((2.5 * deviation) ** 2 + sigma ** 2 / 5));
  // Sums for the powers 0, 1 and 2 over midpoints 0.01 apart. The step width is left out because
  // it cancels in every ratio taken below. Going on to 400 takes in the long tail, which matters
  // most for the second moment.
  const [sum, first, second] = [0, 1, 2].map((power) => {
    let total = 0;
    for (let sigma = 0.005; sigma < 400; sigma += 0.01) total += sigma ** power * density(sigma);
    return total;
  });
  const mean = first / sum;
  const { exact, mean: found, standardDeviation, percentiles } = figures('sigma');
  expect(exact).toBe(true);
  expect(found! / mean).toBeCloseTo(1, 3);
  expect(standardDeviation! / Math.sqrt(second / sum - mean ** 2)).toBeCloseTo(1, 2);
  // Adds up the share below the reported percentile, which checks the tail itself and not just the
  // moments.
  let below = 0;
  for (let sigma = 0.005; sigma < percentiles!['97.5']!; sigma += 0.01) below += density(sigma) / sum;
  expect(below).toBeCloseTo(0.975, 3);
});

test('a yes/no outcome is learned as going through every coefficient finds it', async () => {
  const learned = await learn('glm', { ...exam, predict: { x: [3] } }, { count: 16_000 });
  const mean = HOURS.reduce((sum, each) => sum + each, 0) / HOURS.length;
  // Divides by the rows less one, the same spread by which the covariate is standardised. With
  // another divisor the slopes of the grid would be on a different scale from `b_hours`.
  const sd = Math.sqrt(HOURS.reduce((sum, each) => sum + (each - mean) ** 2, 0) / (HOURS.length - 1));
  let [all, slopes, chances] = [0, 0, 0];
  const step = 0.05;
  // Goes through intercept and slope in steps of 0.05. The ranges are cut where the likelihood has
  // all but vanished; the priors alone, with spreads of 25 and 2.5, reach further.
  for (let b0 = -6; b0 < 6; b0 += step) {
    for (let b = -4; b < 12; b += step) {
      const prior = Math.exp(-0.5 * (b0 / 25) ** 2 - 0.5 * (b / 2.5) ** 2) / (2 * Math.PI * 25 * 2.5);
      const chance = (hours: number) => 1 / (1 + Math.exp(-b0 - (b * (hours - mean)) / sd));
      // Starts from the prior times the area of a cell and multiplies in each student's outcome.
      // The sum of these weights is then the evidence itself, not just something in proportion to
      // it.
      const weight = HOURS.reduce(
        (product, hours, i) => product * (PASSED[i] ? chance(hours) : 1 - chance(hours)),
        prior * step ** 2,
      );
      all += weight;
      slopes += weight * b;
      chances += weight * chance(3);
    }
  }
  // One sum gives all three figures: its logarithm is the evidence, and dividing the weighted sums
  // by it gives the mean slope and the mean chance of passing after 3 hours.
  expect(learned.diagnostics.logEvidence).toBeCloseTo(Math.log(all), 1);
  expect(learned.figures('b_hours').mean).toBeCloseTo(slopes / all, 1);
  expect(learned.byNode.get('y_pred')!.resultValues[1].value).toBeCloseTo(chances / all, 1);
});

test('rows that say the same of a choice are counted in a chain, and tell the same as one by one', async () => {
  // The labels seen at each x, one letter a row. The third x has no a and the fourth only one row,
  // which are the edge cases for the chain of counts.
  const chosen = { 1: 'aaaabc', 2: 'aabbbbcc', 3: 'bccccc', 4: 'a' };
  const rows = Object.entries(chosen).flatMap(([x, labels]) =>
    [...labels].map((y) => ({ x: [Number(x)], y })),
  );
  const spec = { ...COLUMNS, family: 'categorical', covariates: ['x'], rows };
  // For x = 1 the chain is 4 a's of 6, then 1 b of the 2 left. For x = 3 it is 0 of 6, then 1 of
  // 6. For x = 4 the one row is an a, so there is no second count and seven remain in all.
  const { observations } = await build('glm', { ...spec, compact: true });
  // Of each x the a's among all, then the b's among the others; none where nothing is left.
  expect(observations.map(({ entries }) => Number(entries[0].value))).toEqual([4, 1, 2, 4, 0, 1, 1]);
  // Row by row against counted and drawn: two routes to one posterior. The limits leave room for
  // the scatter of 16,000 draws.
  const known = await learn('glm', { ...spec, compact: false });
  const options = { count: 16_000, calculationMode: 'sampled' };
  const counted = await learn('glm', { ...spec, compact: true }, options);
  const evidence = counted.diagnostics.logEvidence! - known.diagnostics.logEvidence!;
  expect(Math.abs(evidence)).toBeLessThan(0.3);
  for (const node of ['b_x_b', 'b_x_c']) {
    const { mean, standardDeviation } = known.figures(node);
    expect(Math.abs(counted.figures(node).mean! - mean!) / standardDeviation!).toBeLessThan(0.15);
  }
});

describe('labels that judges give', () => {
  /** How bitter nine judges found eight wines, four of them pressed cold: data set "wine" of R's package ordinal. */
  const BITTER = [
    '23344455',
    '12132354',
    '23325544',
    '32323253',
    '23433333',
    '32322454',
    '11222323',
    '22233334',
    '12323244',
  ];
  const LABELS = ['low', 'fair', 'high'];
  // Joins the five ratings to three labels: 1 and 2 are low, 3 is fair, 4 and 5 are high.
  const labelOf = (rating: string) => (Number(rating) < 3 ? 0 : rating === '3' ? 1 : 2);
  const rows = BITTER.flatMap((ratings, judge) =>
    [...ratings].map((rating) => ({ x: [], y: LABELS[labelOf(rating)], levels: [`judge ${judge}`] })),
  );
  // How often each judge gave each label; the first, with 23344455, has [1, 2, 5]. Within a judge
  // the likelihood needs no more than these counts.
  const counts = BITTER.map((ratings) =>
    LABELS.map((_, label) => [...ratings].filter((rating) => labelOf(rating) === label).length),
  );
  const spec = {
    ...COLUMNS,
    covariates: [],
    factors: [{ name: 'judge', effect: 'random' }],
    categories: LABELS,
    rows,
  };
  // The midpoints of equal cells: 16 of them from 0 to 5 start at 0.15625 and lie 0.3125 apart.
  const places = (from: number, to: number, count: number) =>
    Array.from({ length: count }, (_, i) => from + ((i + 0.5) * (to - from)) / count);
  const normal = (x: number, sd: number) => Math.exp(-0.5 * (x / sd) ** 2) / (sd * Math.sqrt(2 * Math.PI));

  /** The evidence and the mean spread between judges, from going through the spread, two more parameters and all judges. */
  function throughAll(
    ranges: [number, number][],
    prior: (a: number, b: number) => number,
    effects: number[][],
    chances: (a: number, b: number, effect: number[]) => number[],
  ) {
    // The number of places along each dimension of an effect: 30 for one effect, and 15 where 225
    // pairs cover two.
    const step = effects.length ** (1 / effects[0].length);
    // The size of one cell of the effects, which are laid out from -6 to 6: 12 / 30 = 0.4 for one,
    // and (12 / 15)² = 0.64 for a pair. Other ranges for the effects would need another 12.
    const width = (12 / step) ** effects[0].length;
    const weights = effects.map((effect) =>
      effect.reduce((product, each) => product * normal(each, 1), width),
    );
    const [spreads, first, second] = [[0, 5] as const, ...ranges].map(([from, to]) => places(from, to, 16));
    // The spread's own range of 5 is missing on purpose of the sum: a uniform density of 1/5 from
    // 0 to 5 cancels it, so averaging over the 16 spreads is enough.
    const cell = (ranges[0][1] - ranges[0][0]) * (ranges[1][1] - ranges[1][0]);
    let [all, sum] = [0, 0];
    for (const tau of spreads)
      for (const a of first)
        for (const b of second) {
          // Chances for every place of an effect, which is a standard normal scaled by the spread.
          // They are the same for all judges, so they are worked out once per cell, before the
          // product over judges.
          const told = effects.map((effect) =>
            chances(
              a,
              b,
              effect.map((each) => tau * each),
            ),
          );
          // The effect of a judge is unknown but shared by all of that judge's ratings. Hence the
          // sum over effects stands inside the product over judges; the other way round, all
          // judges would share one effect.
          const density = counts.reduce(
            (product, own) =>
              product *
              told.reduce(
                (total, p, i) => total + weights[i] * p[0] ** own[0] * p[1] ** own[1] * p[2] ** own[2],
                0,
              ),
            prior(a, b),
          );
          all += (density * cell) / 16 ** 3;
          sum += (tau * density * cell) / 16 ** 3;
        }
    // The density already holds the priors, so its sum is the evidence, and the mean spread is the
    // weighted sum over it.
    return { logEvidence: Math.log(all), tau: sum / all };
  }

  test.each([
    {
      family: 'ordinal',
      // The first cut, and the gap to the second.
      expected: () =>
        throughAll(
          [
            [-3, 2],
            [0, 4],
          ],
          (cut, gap) => normal(cut, 5) * 0.5 * Math.exp(-0.5 * gap),
          places(-6, 6, 30).map((each) => [each]),
          (cut, gap, [effect]) => {
            // Chances to lie below the first and the second cut, both shifted by the judge's
            // effect. The gap is at least 0, which keeps the cuts in order and the middle chance
            // from going negative.
            const [below, notAbove] = [cut - effect, cut + gap - effect].map(standardNormalCdf);
            return [below, notAbove - below, 1 - notAbove];
          },
        ),
    },
    {
      family: 'categorical',
      // Low is the label that the others are measured against, so it has no parameters and a judge
      // has two effects, one for fair and one for high. That is why the places are pairs here.
      expected: () =>
        throughAll(
          [
            [-3, 3],
            [-4, 3],
          ],
          (fair, high) => normal(fair, 25) * normal(high, 25),
          places(-6, 6, 15).flatMap((one) => places(-6, 6, 15).map((other) => [one, other])),
          (fair, high, [one, other]) => {
            // The fixed 1 belongs to low. With all parameters and effects at 0 the three labels
            // get a third each.
            const parts = [1, Math.exp(fair + one), Math.exp(high + other)];
            const sum = parts[0] + parts[1] + parts[2];
            return parts.map((part) => part / sum);
          },
        ),
    },
  ])('are learned as going through every effect finds them: $family', async ({ family, expected }) => {
    const { figures, diagnostics } = await learn('glm', { ...spec, family });
    // The sums run here, inside the test, and not while the cases are being listed.
    const { logEvidence, tau } = expected();
    expect(diagnostics.logEvidence).toBeCloseTo(logEvidence, 1);
    expect(Math.abs(figures('tau_judge').mean! / tau - 1)).toBeLessThan(0.05);
    expect(diagnostics.routing!.learning![0].coefficients).toHaveLength(2);
  });
});

describe('many rows', () => {
  const { uniform, normal } = randomStream({ seed: 3 });
  const SITES = ['North', 'South', 'East'];
  const rows = Array.from({ length: 600 }, (_, i) => {
    const x = normal();
    const site = i % 3;
    // The log odds are x plus 0, 1 or 2 for the site, so the slope should be near 1 and East
    // should stand about 2 above North.
    return { x: [x], y: uniform() < 1 / (1 + Math.exp(-x - site)) ? 'yes' : 'no', levels: [SITES[site]] };
  });
  const spec = { ...COLUMNS, family: 'bernoulli', link: 'logit', covariates: ['x'], rows };

  test('stand in one node, whose coefficients are read from it', async () => {
    const factors = [{ name: 'site', effect: 'fixed' }];
    const { figures, byNode, diagnostics } = await learn('glm', { ...spec, factors });
    // North has no coefficient of its own, as it is the level that the fixed effects of the others
    // are measured from.
    expect([...byNode.keys()]).toEqual(['regression', 'b0', 'b_x', 'u_site_South', 'u_site_East']);
    expect(Math.abs(figures('b_x').mean! - 1)).toBeLessThan(0.3);
    expect(Math.abs(figures('u_site_East').mean! - 2)).toBeLessThan(0.6);
    expect(diagnostics.routing!.learning![0]).toMatchObject({ node: 'regression', rows: 600 });
    const random = await learn('glm', { ...spec, factors: [{ name: 'site', effect: 'random' }] });
    // As a random factor each site has an effect, North included. Only the difference from North
    // compares with the fixed coefficient of East.
    const between = random.figures('u_site_East').mean! - random.figures('u_site_North').mean!;
    expect(Math.abs(between - figures('u_site_East').mean!)).toBeLessThan(0.2);
  });

  test('of a line are summed up, their categories too', async () => {
    const sites = Array.from({ length: 21_000 }, (_, i) => {
      const x = normal();
      // South lies 1 above North and East 1 below, around a line of slope 2, so `u_site_South`
      // should be near 1.
      return { x: [x], y: 3 + 2 * x + [0, 1, -1][i % 3] + normal(), levels: [SITES[i % 3]] };
    });
    const wide = { ...COLUMNS, family: 'gaussian', covariates: ['x'], rows: sites };
    const fixed = await learn('glm', { ...wide, factors: [{ name: 'site', effect: 'fixed' }] });
    const random = await learn('glm', { ...wide, factors: [{ name: 'site', effect: 'random' }] });
    // Fixed levels keep the summed-up line exact, even with 21,000 rows.
    expect(fixed.figures('u_site_South')).toMatchObject({ exact: true });
    expect(Math.abs(fixed.figures('u_site_South').mean! - 1)).toBeLessThan(0.08);
    const between = random.figures('u_site_South').mean! - random.figures('u_site_North').mean!;
    expect(Math.abs(between - fixed.figures('u_site_South').mean!)).toBeLessThan(0.01);
  });

  test('are looked at pair by pair', async () => {
    // The second covariate is twice the first but for a tiny wave, so the pair is all but
    // collinear without being an exact copy.
    const copied = rows.map((row, i) => ({ ...row, x: [row.x[0], 2 * row.x[0] + 0.01 * Math.sin(i)] }));
    const body = { construct: 'glm', spec: { ...spec, covariates: ['x', 'copy'], rows: copied } };
    const { pairwise } = await engine.ask('constructs/pairwise', body);
    expect(pairwise.variables.map(({ name, kind }: { name: string; kind: string }) => [name, kind])).toEqual([
      ['y', 'categorical'],
      ['x', 'numeric'],
      ['copy', 'numeric'],
    ]);
    // Positions in the list of variables, where the outcome comes first: 1 is `x` and 2 is `copy`.
    expect(pairwise.collinear).toMatchObject([{ a: 1, b: 2 }]);
    // Yes stands above no, so that the correlation has a sign.
    expect(pairwise.cells[0].pearson).toBeGreaterThan(0.2);
    expect(pairwise.cells[0].mi).toBeGreaterThan(0.03);
    expect(pairwise.fit.rows).toHaveLength(600);
  });

  test('have alternatives that can be built', async () => {
    const leftOut = [{ name: 'z', values: rows.map((_, i) => i % 7) }];
    // Going from logit to probit divides coefficients by 1.702. The prior's mean becomes 1 and its
    // variance 0.5794 / 1.702² = 0.2, and the general scale goes from 2.5 to 1.47.
    const own = { ...spec, leftOut, coefPriors: { b_x: 'Normal(1.702, 0.5794)' } };
    const body = { construct: 'glm', spec: own, alternativeSpecs: ['regressor', 'link', 'with:z'] };
    const told: ConstructDescription = (await engine.ask('constructs/describe', body)).describe;
    // Without `x` only the intercept is left.
    expect(told.alternatives!.map(({ id }) => id)).toEqual(['current', 'without:x', 'with:z', 'probit']);
    // Scores that say the same are smaller than logits, and so is their prior.
    expect(told.alternatives!.at(-1)!.spec).toMatchObject({
      coefPrior: { scale: 1.47 },
      coefPriors: { b_x: 'Normal(1, 0.2)' },
    });
    // Building each alternative shows that its rows, factors and priors still fit together after
    // the change.
    for (const { spec: other } of told.alternatives!)
      expect((await build('glm', other!)).nodes.length).toBeGreaterThan(1);
  });

  test('leave their fixed levels out too where only the intercept is left', () => {
    const factors = [
      { name: 'site', effect: 'fixed' },
      { name: 'year', effect: 'random' },
    ];
    const years = rows.map((row, i) => ({ ...row, levels: [...row.levels, String(i % 4)] }));
    const both = { ...spec, factors, rows: years } as unknown as GlmSpec;
    // The site is fixed and goes along with `x`, while the random year stays. The rows must lose
    // the matching column: row 5 was East in year 1 and keeps only '1'.
    const left = regressionAlternatives(both).find(({ id }) => id === 'interceptOnly')!.spec as GlmSpec;
    expect([left.covariates, left.factors]).toEqual([[], [{ name: 'year', effect: 'random' }]]);
    expect(left.rows[5]).toMatchObject({ x: [], levels: ['1'] });
  });

  test('keep the plots of two blocks apart when the blocks are left out', () => {
    const field = {
      ...{ family: 'gaussian', link: 'identity', covariates: [] },
      factors: [
        { name: 'block', effect: 'random' },
        { name: 'plot', effect: 'random', nestedIn: 'block' },
      ],
      rows: ['A', 'B'].flatMap((block) =>
        ['1', '2'].map((plot, i) => ({ x: [], y: i, levels: [block, plot] })),
      ),
    } as unknown as GlmSpec;
    // Once the block is gone, plot 1 of A and plot 1 of B would fall together under the bare name.
    // The levels therefore take the block into their names, and the factor is no longer nested.
    const { spec: without } = regressionAlternatives(field).find(({ id }) => id === 'withoutFactor:block')!;
    const { factors, rows: left } = without as GlmSpec;
    expect(factors).toEqual([{ name: 'plot', effect: 'random' }]);
    expect(left.map(({ levels }) => levels)).toEqual([['A / 1'], ['A / 2'], ['B / 1'], ['B / 2']]);
  });
});

test('networks are weighed by their evidence', async () => {
  const candidate = (id: string, members: object) => ({ id, label: id, construct: 'glm', ...members });
  const ask = async (candidates: object[]) =>
    (await engine.ask('constructs/compare', { candidates })).compare;
  // The same eleven outcomes without the covariate. Evidences can be weighed against each other
  // only when they are about the same data.
  const flat = { ...line, covariates: [], rows: POINTS.map(({ y }) => ({ x: [], y })) };
  const found = await ask([candidate('line', { spec: line }), candidate('flat', { spec: flat })]);
  expect(found).toMatchObject({ best: 'line', exactCandidates: ['line', 'flat'] });
  const [{ posterior }, { logBfBestOverThis, strengthAgainst }] = found.candidates;
  // With equal priors the posterior of the better of two follows from the Bayes factor alone.
  expect(posterior).toBeCloseTo(1 / (1 + Math.exp(-logBfBestOverThis)), 8);
  expect(strengthAgainst).toMatch(/positive|strong/);
  const unknown = await ask([candidate('line', { spec: line }), candidate('exam', { spec: exam })]);
  expect(unknown).toMatchObject({ missing: ['exam'], exactCandidates: ['line'] });
  // The evidences differ by 0.5, hardly more than the joint error of √(0.3² + 0.3²) = 0.42, so the
  // order of the two is not settled.
  const near = [
    candidate('one', { logEvidence: -10, logEvidenceSe: 0.3, prior: 0.25 }),
    candidate('other', { logEvidence: -10.5, logEvidenceSe: 0.3, prior: 0.75 }),
  ];
  const close = await ask(near);
  expect(close.candidates[1]).toMatchObject({ unresolved: true, strengthAgainst: 'barely worth mentioning' });
  // Unequal priors count as well: 0.75 against 0.25 · e^0.5 = 0.412 gives 0.645, so the candidate
  // with less evidence is still the more probable one.
  expect(close.candidates[1].posterior).toBeCloseTo(0.75 / (0.75 + 0.25 * Math.exp(0.5)), 8);
});

test('regressors that tell nothing are mostly left out', async () => {
  const { uniform, normal } = randomStream({ seed: 8 });
  const made = Array.from({ length: 120 }, () => ({
    x: [normal(), normal(), normal(), normal()],
    noise: normal(),
  }));
  const selection = { ...COLUMNS, covariates: ['a', 'b', 'c', 'd'], selection: true, inclusionPrior: 0.5 };
  // Here `a` and `c` matter and `b` and `d` do not; in the yes/no outcome below only `a` does.
  const numeric = made.map(({ x, noise }) => ({ x, y: 5 + 2 * x[0] - x[2] + noise }));
  const yesNo = made.map(({ x }) => ({ x, y: Number(uniform() < 1 / (1 + Math.exp(-2 * x[0]))) }));
  for (const spec of [
    { ...selection, family: 'gaussian', rows: numeric },
    { ...selection, family: 'bernoulli', link: 'logit', rows: yesNo },
  ]) {
    const { token, figures } = await learn('glm', spec);
    const belongs = async (node: string) => {
      const body = { modelToken: token, network: 'net', node, dataSet: 'case' };
      const { samples } = await engine.ask<{ samples: number[] }>('tools/samples', body);
      // A coefficient that is left out is exactly 0 in a draw, so the share of other values is the
      // chance that the regressor belongs.
      return samples.filter(Boolean).length / samples.length;
    };
    expect(await belongs('b_a')).toBeGreaterThan(0.99);
    // Each regressor starts with a chance of one half, so falling below 0.4 means that the data
    // spoke against `b`.
    expect(await belongs('b_b')).toBeLessThan(0.4);
    expect(Math.abs(figures('b_a').mean! - 2)).toBeLessThan(0.8);
  }
});

describe('what was learned becomes ordinary nodes', () => {
  /** Calculates a network without any learning, with some values set. */
  async function calculate(
    construct: string,
    spec: object,
    options: object,
    set: Record<string, string> = {},
  ) {
    const answer = await engine.ask('constructs/export', { construct, spec, options });
    const { nodes, links, fit, inputFamilies } = answer.subgraph;
    const model = { id: 'fitted', networks: [{ id: 'net', name: 'Net', nodes, links }], dataSets: [] };
    // Each value that is set becomes an observation with full weight; with none, the network is
    // calculated as exported.
    const observations = Object.entries(set).map(([node, value]) => ({
      network: 'net',
      node,
      entries: [{ value, weight: 1 }],
    }));
    const { dataSets, messages } = await engine.ask('calculate/stream', {
      model,
      dataSets: [{ id: 'case', observations, results: [] }],
      particle: true,
    });
    if (!dataSets) throw new Error(messages.join(' '));
    const results: NodeResult[] = dataSets[0].results;
    return { fit, inputFamilies, of: (node: string) => results.find((each) => each.node === node)! };
  }

  test('a regression with its covariates', async () => {
    const flat = await calculate('glm', line, { covariates: 'inputs' });
    expect(flat.fit).toMatchObject({ estimate: 'maximum likelihood', n: 11, family: 'gaussian' });
    // No covariate is set, so the outcome is averaged over the input's own law, and the line is
    // met at the mean of 9: about 7.5.
    expect(flat.of('y').summaryStatistics!.mean).toBeCloseTo(3.0001 + 0.5001 * 9, 2);
    const drawn = await calculate('glm', exam, { covariates: 'data' }, { hours: '3' });
    // Log odds of -4.0777 + 1.5046 · 3 = 0.436 make a chance of about 0.607. The limit leaves room
    // for the scatter of draws.
    const chance = 1 / (1 + Math.exp(4.0777 - 1.5046 * 3));
    expect(Math.abs(drawn.of('y').resultValues[1].value - chance)).toBeLessThan(0.02);
    const [{ chosen, families }] = drawn.inputFamilies;
    expect(families.map(({ family }: { family: string }) => family)).toContain('Weibull');
    expect(families[0].family).toBe(chosen);
  });

  test('factors, crossed and by level', async () => {
    const rows = Array.from({ length: 40 }, (_, i) => ({
      x: [],
      y: 10 + (i % 2) * 3 + (i % 4 > 1 ? 5 : 0) + (i % 4 === 3 ? 2 : 0) + ((i % 5) - 2) / 10,
      levels: [i % 2 ? 'new' : 'old', i % 4 > 1 ? 'wet' : 'dry'],
    }));
    const factors = [
      { name: 'seed', effect: 'fixed' },
      { name: 'soil', effect: 'fixed' },
      { name: 'seed × soil', effect: 'fixed', interaction: ['seed', 'soil'] },
    ];
    const spec = { ...COLUMNS, family: 'gaussian', covariates: [], factors, rows };
    const { of } = await calculate('glm', spec, {}, { seed: 'new', soil: 'wet' });
    expect(of('y').summaryStatistics!.mean).toBeCloseTo(20, 0);
  });

  test('the law of each group', async () => {
    const rows = [
      { group: 'A', events: 40, exposure: 10 },
      { group: 'B', events: 10, exposure: 10 },
    ];
    const { of } = await calculate('eventRate', { pooling: 'perGroup', rows }, {}, { group: 'A' });
    // 40 events in an exposure of 10 are 4 per unit; group B, with 1 per unit, would pull this
    // down if the groups were mixed.
    expect(Math.abs(of('events').summaryStatistics!.mean! - 4)).toBeLessThan(0.3);
    // The third column falls by 1 as the first rises by 1, plus a remainder that averages 2. At a
    // = 20 and b = 61 it should thus be near -20 + 2 = -18.
    const table = Array.from({ length: 30 }, (_, i) => [i, 3 * i + (i % 3), -i + (i % 5)]);
    const together = await calculate(
      'multivariateNormal',
      { variables: ['a', 'b', 'c'], table },
      {},
      { a: '20', b: '61' },
    );
    expect(together.of('c').summaryStatistics!.mean).toBeCloseTo(-18, 0);
  });
});
