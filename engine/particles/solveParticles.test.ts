/*
 * Runs small models through the particle solver and compares the figures with values known from
 * closed formulas, grid sums or long simulation. Each known case is solved under a series of fixed
 * seeds. The signed misses must average out near zero, and the standard errors reported must cover
 * the truth about as often as they promise. That coverage is tallied in counters shared by the
 * first group, so its last test depends on the earlier ones having run. The tests after it compare
 * exact with sampled solving and cover rare states, infinite moments, impossible findings,
 * interventions, shared work and links between networks.
 */
import { describe, expect, test } from 'vitest';
import type { Case, Model } from '../../common/document/documentTypes';
import { logFactorial } from '../../common/laws/specialFunctions';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import { calculateOn } from '../routes/calculateCase';
import { TASKS, type TaskName } from '../service/tasks';
import type { RouteContext } from '../work/routeContext';
import { neverStop } from '../work/stop';
import type { TaskContext } from '../work/taskContext';
import { quietRun, type SmallModel, smallCase, smallDocument, solveSmall } from './testing/smallModels';

/**
 * The order of the states matters: "No" is index 0 and "Yes" index 1. The second row of each grid,
 * resultValues[1] and drawn values of 0 or 1 all rely on it.
 */
const yesNo = { type: 'Boolean' as const, states: ['No', 'Yes'] };
const whole = (expression: string) => ({ type: 'IntegerInterval' as const, expression });
/**
 * Normal density around zero. The second argument is a variance, as in the model formulas, where
 * Normal(300, 2500) has a standard deviation of 50.
 */
const density = (x: number, variance = 1) =>
  Math.exp((-x * x) / 2 / variance) / Math.sqrt(2 * Math.PI * variance);

/** A model with what is true of it: means by node, or the probability of a state by "node:state". */
interface Known {
  model: SmallModel;
  /**
   * The part after the colon must be a state label of the node. Without a colon the figure is
   * compared with the mean of the node.
   */
  truth: Record<string, number>;
  /**
   * Natural logarithm of the probability, or density, of all findings together. When it is left
   * out, the evidence is not checked.
   */
  logEvidence?: number;
  /** Fewer runs of what takes long. */
  seeds?: number;
}

/** Sums over a fine grid: the weight of everything, and the mean of each figure. */
function onGrid(
  [from, to, step]: number[],
  [low, high, rise]: number[],
  weightOf: (a: number, b: number) => number,
  figures: Record<string, (a: number, b: number) => number>,
): Pick<Known, 'truth' | 'logEvidence'> {
  // The weights are prior times likelihood and need not sum to 1. Their total approximates the
  // evidence, and dividing by it turns the sums into posterior means.
  let total = 0;
  const sums = Object.fromEntries(Object.keys(figures).map((name) => [name, 0]));
  // Takes the middle of each cell, so the edges are not evaluated. A spread from 0 to 20 in steps
  // of 0.2 runs through 0.1, 0.3 and so on to 19.9, and a spread of exactly 0 does not occur.
  for (let a = from + step / 2; a < to; a += step) {
    for (let b = low + rise / 2; b < high; b += rise) {
      const weight = weightOf(a, b) * step * rise;
      total += weight;
      for (const name in figures) sums[name] += weight * figures[name](a, b);
    }
  }
  const truth = Object.fromEntries(Object.entries(sums).map(([name, sum]) => [name, sum / total]));
  return { truth, logEvidence: Math.log(total) };
}

/**
 * Each group has a measured value and the standard deviation of that measurement, which is squared
 * wherever a variance is needed.
 */
const GROUPS = [
  { found: 28, spread: 15 },
  { found: 8, spread: 10 },
  { found: -3, spread: 16 },
  { found: 7, spread: 11 },
];
/**
 * Twenty doses from -2.5 to 2.25 in steps of 0.25, with a fixed mix of answers: 3 of the lower ten
 * are yes and 6 of the upper ten, so the slope is positive but not sharp.
 */
const DOSES = Array.from({ length: 20 }, (_, i) => ({ dose: (i - 10) / 4, answer: (i * 7) % 20 < i }));

/** Losses of a year, of which a part is paid and the rest kept. */
const LAYERS = {
  n: whole('Poisson(2)'),
  loss: 'Exponential(0.1)',
  paid: 'Arithmetic(layer(loss, 10, 30))',
  kept: 'Arithmetic(loss - paid)',
  all: 'CompoundSum(loss, n)',
  allPaid: 'CompoundSum(paid, n)',
  allKept: 'CompoundSum(kept, n)',
  rest: 'Arithmetic(abs(all - allPaid - allKept))',
};

/**
 * Each entry is a function, so its grid is summed only when its test runs. The key becomes the
 * test name. Grids have a row for each state of the node and a column for each state of its
 * parent. Many truths follow by hand: a storm doubles the chance of a breach from 0.0001 to
 * 0.0002, and with even priors this gives 2/3. Beta(2, 3) with 40 of 50 successes becomes Beta(42,
 * 13), with mean 42/55. Findings 30 and 31 of variance 1 against a prior of variance 100 give 61 /
 * 2.01.
 */
const KNOWN: Record<string, () => Known> = {
  'a rare event that alone explains a loss': () => ({
    model: {
      nodes: {
        storm: { ...yesNo, grid: [[0.5], [0.5]] },
        breach: {
          ...yesNo,
          grid: [
            [0.9999, 0.9998],
            [0.0001, 0.0002],
          ],
        },
        loss: { each: ['Arithmetic(0)', 'Normal(300, 2500)'] },
        report: 'Normal(loss, 100)',
      },
      links: 'storm breach, breach loss, loss report',
      findings: { report: 300 },
    },
    truth: { 'breach:Yes': 1, 'storm:Yes': 2 / 3, loss: 300 },
  }),
  'findings far out in the prior': () => ({
    model: {
      nodes: {
        m: 'Normal(0, 100)',
        x: 'Normal(m, 1)',
        y: 'Normal(m, 1)',
        // These tell nothing, but make the likelihood smaller than any number.
        ...Object.fromEntries(['u', 'v', 'w'].map((id) => [id, 'Uniform(m - 1e200, m + 1e200)'])),
      },
      links: 'm x, m y, m u, m v, m w',
      findings: { x: 30, y: 31, u: 0, v: 0, w: 0 },
    },
    truth: { m: 61 / 2.01 },
  }),
  'a count and its probability': () => ({
    model: { nodes: { p: 'Beta(2, 3)', x: whole('Binomial(50, p)') }, links: 'p x', findings: { x: 40 } },
    truth: { p: 42 / 55 },
  }),
  'groups with a common mean and spread': () => {
    // The grid weights below repeat these two priors by hand, so a change here must be made there
    // too.
    const nodes: SmallModel['nodes'] = { mean: 'Normal(0, 25)', spread: 'Uniform(0, 20)' };
    GROUPS.forEach(({ spread }, i) => {
      nodes[`t${i}`] = 'Normal(mean, spread^2)';
      nodes[`y${i}`] = `Normal(t${i}, ${spread ** 2})`;
    });
    // The group effects are integrated out, which leaves two dimensions for the grid. A measured
    // value minus the mean is normal, with both variances added: a measurement spread of 15 and a
    // common spread of 10 give 225 + 100 = 325. The division by 20 is the uniform prior density of
    // the spread.
    const weightOf = (mean: number, spread: number) =>
      GROUPS.reduce(
        (product, each) => product * density(each.found - mean, each.spread ** 2 + spread ** 2),
        density(mean, 25) / 20,
      );
    return {
      model: {
        nodes,
        links: GROUPS.map((_, i) => `mean t${i} spread t${i} t${i} y${i}`).join(' '),
        findings: Object.fromEntries(GROUPS.map(({ found }, i) => [`y${i}`, found])),
      },
      ...onGrid([-25, 25, 0.2], [0, 20, 0.2], weightOf, {
        // The limits of -25 and 25 lie five prior standard deviations from zero, so hardly any
        // weight is cut off.
        mean: (mean) => mean,
        spread: (_, spread) => spread,
      }),
    };
  },
  'counts with effects of their own': () => {
    // The zero and the 30 pull the effects far apart, so the common spread has to be learned from
    // very uneven counts.
    const counts = [3, 0, 30, 7];
    const nodes: SmallModel['nodes'] = { mean: 'Normal(0, 4)', spread: 'Uniform(0, 3)' };
    counts.forEach((_, i) => {
      nodes[`t${i}`] = 'Normal(mean, spread^2)';
      nodes[`y${i}`] = whole(`Poisson(exp(t${i}))`);
    });
    // Probability of one count with its own effect summed out. The effect is written as mean +
    // spread * z, so the same steps of z fit both narrow and wide spreads.
    const chance = (count: number, mean: number, spread: number) => {
      let sum = 0;
      for (let z = -6; z <= 6; z += 0.1) {
        const effect = mean + spread * z;
        // The Poisson probability is put together as a logarithm before exp is taken. At the far
        // corner of the grid the effect is above 25, and exp(30 * 25) alone would overflow to
        // Infinity and then be multiplied by 0, giving NaN.
        sum += 0.1 * density(z) * Math.exp(count * effect - Math.exp(effect) - logFactorial(count));
      }
      return sum;
    };
    // The counts are independent once mean and spread are given, so their chances multiply. The
    // start value is the prior: a normal of variance 4 times the uniform density 1/3.
    const weightOf = (mean: number, spread: number) =>
      counts.reduce((product, count) => product * chance(count, mean, spread), density(mean, 4) / 3);
    return {
      model: {
        nodes,
        links: counts.map((_, i) => `mean t${i} spread t${i} t${i} y${i}`).join(' '),
        findings: Object.fromEntries(counts.map((count, i) => [`y${i}`, count])),
      },
      ...onGrid([-6, 8, 0.1], [0, 3, 0.1], weightOf, { mean: (mean) => mean, spread: (_, spread) => spread }),
    };
  },
  'answers that depend on a dose': () => ({
    model: {
      nodes: {
        a: 'Normal(0, 4)',
        b: 'Normal(0, 4)',
        ...Object.fromEntries(
          DOSES.map(({ dose }, i) => [
            `y${i}`,
            { ...yesNo, expression: `MultinomialLogit(a + b * ${dose})` },
          ]),
        ),
      },
      links: DOSES.map((_, i) => `a y${i} b y${i}`).join(' '),
      findings: Object.fromEntries(DOSES.map(({ answer }, i) => [`y${i}`, answer ? 'Yes' : 'No'])),
    },
    ...onGrid(
      [-9, 9, 0.05],
      [-9, 9, 0.05],
      (a, b) =>
        DOSES.reduce(
          (product, { dose, answer }) => product / (1 + Math.exp((answer ? -1 : 1) * (a + b * dose))),
          density(a, 4) * density(b, 4),
        ),
      { a: (a) => a, b: (_, b) => b },
    ),
  }),
  'a sum whose value is known': () => ({
    model: {
      nodes: { a: 'Normal(1, 4)', b: 'Normal(2, 9)', c: 'Arithmetic(a + b)', d: 'Arithmetic(c / 2)' },
      links: 'a c, b c, c d',
      findings: { d: 5 },
    },
    truth: { a: 1 + 28 / 13, b: 2 + 63 / 13 },
    logEvidence: Math.log(2 * density(7, 13)),
  }),
  'a sum in one state, and another formula in the other': () => {
    // In state "No", abs(a) = 2 holds for a = 2 and a = -2, which lie 1 and 5 from the mean 3, so
    // both densities add up. In state "Yes", a + 2b is normal with mean 3 and variance 1 + 4 * 1 =
    // 5, and 2 lies 1 away. That is about 0.242 against 0.161, so "Yes" has a probability of about
    // 0.40.
    const [size, sum] = [density(1) + density(5), density(1, 5)];
    return {
      model: {
        nodes: {
          s: { ...yesNo, grid: [[0.5], [0.5]] },
          a: 'Normal(3, 1)',
          b: 'Normal(0, 1)',
          c: { each: ['Arithmetic(abs(a))', 'Arithmetic(a + 2 * b)'] },
        },
        links: 's c, a c, b c',
        findings: { c: 2 },
      },
      truth: { 's:Yes': sum / (size + sum) },
      seeds: 5,
      logEvidence: Math.log((size + sum) / 2),
    };
  },
  'a sum of counts': () => ({
    model: {
      nodes: { a: whole('Poisson(4)'), b: whole('Poisson(12)'), c: whole('Arithmetic(a + b)') },
      links: 'a c, b c',
      findings: { c: 8 },
    },
    truth: { a: 2 },
    logEvidence: 8 * Math.log(16) - 16 - Math.log(40320),
  }),
  'a value that cannot be solved for': () => ({
    model: {
      nodes: { a: 'Normal(0, 1)', b: 'Normal(0, 1)', c: 'Arithmetic(exp(a) + b^2)' },
      links: 'a c, b c',
      findings: { c: 3 },
    },
    ...onGrid(
      [-Math.sqrt(3), Math.sqrt(3), 1e-4],
      [0, 1, 1],
      (b) => (density(b) * density(Math.log(3 - b * b))) / (3 - b * b),
      {
        // Given b, the finding fixes a at ln(3 - b^2), so only b is summed over, between the roots
        // where 3 - b^2 stays positive. The weight is divided by 3 - b^2 because that is the slope
        // of exp(a) there. The second axis is a single cell of width 1 and changes nothing.
        a: (b) => Math.log(3 - b * b),
      },
    ),
  }),
  'a chain of squares, in which few draws stay small': () => {
    // Pairs of parent and child from x0 to x8. They serve twice: flattened as the links, and one
    // by one for the formulas.
    const chain = Array.from({ length: 8 }, (_, i) => [`x${i}`, `x${i + 1}`]);
    // The mean is the square of the node before, so a value beyond 1 tends to grow at each step
    // and a draw rarely ends near the 0.5 that is found.
    const squares = Object.fromEntries(chain.map(([of, id]) => [id, `Normal(${of}^2, 1)`]));
    return {
      model: {
        nodes: { x0: 'Normal(0, 1)', ...squares },
        links: chain.flat().join(' '),
        findings: { x8: 0.5 },
      },
      truth: {},
      // Summed over a grid, from the last square to the first.
      logEvidence: -3.14116,
    };
  },
  'a range that few draws reach': () => ({
    model: {
      nodes: { a: 'Normal(0, 1)', b: 'Normal(0, 1)', c: 'Arithmetic(a + b)' },
      links: 'a c, b c',
      findings: { c: '4 - Infinity' },
    },
    truth: { c: (Math.SQRT2 * density(4 / Math.SQRT2)) / 0.0023388674905 },
    logEvidence: Math.log(0.0023388674905),
  }),
  'a range far out, below a state': () => {
    // Prior times the chance of lying above 3. For Normal(0, 1) that chance is 0.00135, for
    // Normal(4, 1) it is 0.841. The products are about 0.0012 and 0.0841, so the state with the
    // smaller prior ends at about 0.986.
    const [low, high] = [0.9 * 0.00134989803, 0.1 * 0.84134474607];
    return {
      model: {
        nodes: { s: { ...yesNo, grid: [[0.9], [0.1]] }, x: { each: ['Normal(0, 1)', 'Normal(4, 1)'] } },
        links: 's x',
        findings: { x: '3 - Infinity' },
      },
      truth: { 's:Yes': high / (low + high) },
      logEvidence: Math.log(low + high),
    };
  },
  'likelihoods of states': () => {
    // Chance that x exceeds 2 over both states of s: 0.9 * 0.0228 + 0.1 * 0.9772, about 0.118.
    const above = 0.9 * 0.02275013195 + 0.1 * 0.97724986805;
    // The finding is a likelihood for each state, and its entries need not sum to 1. The evidence
    // is their average under the prior: 0.9 * 0.118 + 0.2 * 0.882, about 0.283.
    const chance = 0.9 * above + 0.2 * (1 - above);
    return {
      model: {
        nodes: {
          s: { ...yesNo, grid: [[0.9], [0.1]] },
          x: { each: ['Normal(0, 1)', 'Normal(4, 1)'] },
          high: { ...yesNo, expression: 'Comparative(if(x > 2, "Yes", "No"))' },
        },
        links: 's x, x high',
        findings: { high: { Yes: 0.9, No: 0.2 } },
      },
      truth: {
        'high:Yes': (0.9 * above) / chance,
        's:Yes': (0.1 * (0.9 * 0.97724986805 + 0.2 * 0.02275013195)) / chance,
      },
      logEvidence: Math.log(chance),
    };
  },
  'states that are numbers': () => ({
    model: {
      nodes: {
        k: { type: 'DiscreteReal', states: ['0', '2', '7'], grid: [[0.5], [0.3], [0.2]] },
        cost: 'Gamma(2, 1)',
        alike: 'Arithmetic(k * cost)',
        each: 'CompoundSum(cost, k)',
      },
      links: 'k alike, cost alike, cost each, k each',
    },
    truth: { alike: 4, each: 4 },
  }),
  'a sum found far out, of costs with a cause of their own': () => ({
    model: {
      nodes: { a: 'Normal(0, 1)', cost: 'Normal(a, 1)', sum: 'nFold(cost, 4)', near: 'Normal(sum, 4)' },
      links: 'a cost, cost sum, sum near',
      findings: { near: 9 },
    },
    truth: { sum: 6 },
    seeds: 5,
  }),
  'a value found where one part of a table is calculated': () => {
    // Density of the LogNormal at 5. Its second parameter is a standard deviation, hence the
    // variance 0.25, and the division by 5 comes from taking the logarithm. In the other state c
    // equals q, which has density(0) at its mean. About 0.156 against 0.399 gives "Yes" a
    // probability of 0.28.
    const law = density(Math.log(5) - 1.5, 0.25) / 5;
    return {
      model: {
        nodes: {
          s: { ...yesNo, grid: [[0.5], [0.5]] },
          q: 'Normal(5, 1)',
          c: { each: ['Arithmetic(q)', 'LogNormal(1.5, 0.5)'] },
        },
        links: 's c, q c',
        findings: { c: 5 },
      },
      truth: { 's:Yes': law / (law + density(0)) },
      logEvidence: Math.log((law + density(0)) / 2),
    };
  },
  'a range found below states that are numbers': () => {
    // Normal(a, 4) has a standard deviation of 2, hence the division by 2.
    const above = (x: number) => 1 - standardNormalCdf((3 - x) / 2);
    // Prior times the chance of exceeding 3, for the states 1, 2.5 and 4: about 0.060, 0.150 and
    // 0.173. The last one's share is then about 0.45.
    const [low, middle, high] = [1, 2.5, 4].map((x, i) => [0.375, 0.375, 0.25][i] * above(x));
    return {
      model: {
        nodes: {
          a: { type: 'DiscreteReal', states: ['1', '2.5', '4'], grid: [[0.375], [0.375], [0.25]] },
          b: 'Normal(a, 4)',
        },
        links: 'a b',
        findings: { b: '3 - Infinity' },
      },
      truth: { 'a:4': high / (low + middle + high) },
    };
  },
  'what is paid and what is kept of the same losses': () => {
    // The layer pays what lies between 10 and 40 of a loss. For an exponential loss with mean 10,
    // that is 10 * (exp(-1) - exp(-4)) on average, about 3.5. With two losses a year on average
    // the yearly mean is 20 times this difference, about 7. The truth of 0 for rest holds only if
    // all three sums run over the same losses.
    const paid = Math.exp(-1) - Math.exp(-4);
    return {
      model: {
        nodes: {
          ...LAYERS,
          size: 'Arithmetic(allKept^2)',
        },
        links:
          'loss paid, loss kept, paid kept, n all, n allPaid, n allKept, all rest, allPaid rest, allKept rest, allKept size',
      },
      truth: { allPaid: 20 * paid, rest: 0, size: 289.8 },
    };
  },
  'a sum of throws, each with a number that also decides a state': () => ({
    model: {
      nodes: {
        coin: { ...yesNo, grid: [[0.5], [0.5]] },
        gain: 'Arithmetic(Indicator(coin, "True"))',
        won: { ...yesNo, expression: 'Comparative(if(gain > 0, "Yes", "No"))' },
        two: 'nFold(gain, 2)',
        off: 'Arithmetic((two - 1)^2)',
      },
      links: 'coin gain, gain won, gain two, two off',
    },
    truth: { off: 0.5 },
    seeds: 3,
  }),
  // The mean is that of 20 million simulated years.
  'what is paid of the losses of a bad year': () => ({
    model: {
      nodes: {
        ...LAYERS,
        insured: { ...yesNo, grid: [[0.5], [0.5]] },
        refund: { each: ['Arithmetic(0)', 'CompoundSum(paid, n)'] },
      },
      links:
        'loss paid, loss kept, paid kept, n all, loss all, n allPaid, paid allPaid, n allKept, kept allKept, all rest, allPaid rest, allKept rest, insured refund, paid refund, n refund',
      findings: { all: '50 - Infinity' },
    },
    truth: { allPaid: 32.46, refund: 16.23, rest: 0 },
    seeds: 3,
  }),
  'units of which some are found in one state': () => {
    // Prior times the probability of 20 damaged and 80 other units, which are damaged with chance
    // 0.1 in calm and 0.3 in a storm. The binomial coefficient is the same for both and cancels in
    // the ratio, so it appears only in the evidence, as 5.36e20.
    const [calm, storm] = [0.9 * 0.1 ** 20 * 0.9 ** 80, 0.1 * 0.3 ** 20 * 0.7 ** 80];
    // The 80 units that are not damaged are either whole or lost. In calm 0.09 / 0.9 = 0.1 of them
    // are lost, which makes 8, and in a storm 0.35 / 0.7 = 0.5, which makes 40.
    const lost = (8 * calm + 40 * storm) / (calm + storm);
    return {
      model: {
        nodes: {
          storm: { ...yesNo, grid: [[0.9], [0.1]] },
          flood: { ...yesNo, expression: 'Comparative(storm)' },
          house: {
            type: 'Ranked',
            simulated: false,
            states: ['Whole', 'Damaged', 'Lost'],
            grid: [
              [0.81, 0.35],
              [0.1, 0.3],
              [0.09, 0.35],
            ],
          },
          whole: whole('CountTrue(100, house, "Whole")'),
          damaged: whole('CountTrue(100, house, "Damaged")'),
          lost: whole('CountTrue(100, house, "Lost")'),
          other: 'Arithmetic(100 - whole - damaged)',
        },
        links: 'storm flood, storm house, house whole, house damaged, house lost, whole other, damaged other',
        findings: { damaged: 20 },
      },
      truth: { lost, other: lost },
      logEvidence: Math.log((calm + storm) * 5.3598337040381e20),
      seeds: 5,
    };
  },
};

/** Figures from four runs lie within so many standard errors in 90 of 100 cases. */
const INTERVAL = 2.353;

describe('sampled figures', () => {
  // Filled by every known case and read by the last test of this group. That test fails when it is
  // run alone, because nothing has been counted yet.
  let figures = 0;
  let inside = 0;

  test.each(Object.keys(KNOWN))('are right for %s', async (name) => {
    const { model, truth, logEvidence, seeds = 12 } = KNOWN[name]();
    // For each figure, one entry per seed. The distance keeps its sign, so that misses to both
    // sides can cancel in the bias.
    const misses = new Map<string, { distance: number; error: number }[]>();
    const note = (figure: string, value: number, right: number, error: number) =>
      misses.set(figure, [...(misses.get(figure) ?? []), { distance: value - right, error }]);
    for (let seed = 1; seed <= seeds; seed++) {
      // The sampled mode is asked for explicitly, because some of these models could also be
      // solved exactly and would then say nothing about the draws.
      const { answer, results } = await solveSmall({
        ...model,
        settings: { seed, calculationMode: 'sampled' },
      });
      for (const [figure, right] of Object.entries(truth)) {
        // "breach:Yes" gives a node and a state, while "loss" leaves the state undefined and leads
        // to the mean below.
        const [node, state] = figure.split(':');
        const { summaryStatistics, resultValues } = results.get(node)!;
        const position = resultValues.findIndex(({ label }) => label === state);
        if (state)
          note(
            figure,
            resultValues[position].value,
            right,
            summaryStatistics!.stateSamplingErrors![position],
          );
        else note(figure, summaryStatistics!.mean!, right, summaryStatistics!.particleSamplingError!);
      }
      if (logEvidence !== undefined)
        note('evidence', answer.logEvidence, logEvidence, answer.diagnostics!.evidence!.se!);
    }
    for (const [figure, runs] of misses) {
      const bias = runs.reduce((sum, { distance }) => sum + distance, 0) / seeds;
      // Root mean square of the errors of single runs, not the error of their average. With 12
      // seeds the average should be about 3.5 times as precise, so the limit of 1.2 errors is
      // roughly four of its own. With 3 seeds it is only about two.
      const error = Math.sqrt(runs.reduce((sum, each) => sum + each.error ** 2, 0) / seeds);
      // The tiny addition lets figures pass that are exact up to rounding, such as a rest of 0
      // with an error of 0.
      expect(Math.abs(bias), `${figure} on average`).toBeLessThan(1.2 * error + 1e-9);
      figures += seeds;
      // Adds to the tally over all cases, since 12 runs of one figure are too few to judge whether
      // 90 of 100 lie inside.
      inside += runs.filter((each) => Math.abs(each.distance) <= INTERVAL * each.error + 1e-9).length;
    }
  });

  // Both sides are bounded around the promised 0.9: a lower share means errors that are too small,
  // a higher one errors that are too wide. The minimum count guards against a verdict from a
  // handful of cases.
  test('lie within their own errors as often as these promise', () => {
    expect(figures).toBeGreaterThan(300);
    expect(inside / figures).toBeGreaterThan(0.85);
    expect(inside / figures).toBeLessThan(0.96);
  });
});

// Each row holds the law of a, the formula, the true mean and the greatest allowed ratio of the
// usual error to the real one. LogNormal(8, 1.5) has mean exp(8 + 1.125), about 9182, and b has
// exp(7.5), about 1808, together 10990. In the last row 0.04 * 1e6 + 1808 = 41808.
test.each([
  ['LogNormal(8, 1.5)', 'a + b', 10990, 1],
  ['LogNormal(8, 1.5)', '-a - b', -10990, 1],
  // Its greatest draws lie apart from the others and only look like the beginning of a long tail.
  ['Uniform(0, 1)', 'if(a > 0.96, 1e6, 0) + b', 41808, 2],
])('the mean is as uncertain as the tails are long: a ~ %s, %s', async (law, sum, mean, most) => {
  const nodes = { a: law, b: 'LogNormal(7, 1)', sum: `Arithmetic(${sum})` };
  const [seeds, errors] = [200, [] as number[]];
  let inside = 0;
  let squares = 0;
  for (let seed = 1; seed <= seeds; seed++) {
    const { results } = await solveSmall({ nodes, links: 'a sum, b sum', settings: { seed, count: 1000 } });
    const { summaryStatistics } = results.get('sum')!;
    const distance = Math.abs(summaryStatistics!.mean! - mean);
    errors.push(summaryStatistics!.particleSamplingError!);
    squares += distance ** 2;
    // Uses the error just pushed for this seed. The list must stay in the order of the seeds until
    // the loop ends, as the sort below works in place.
    if (distance <= INTERVAL * errors[seed - 1]) inside++;
  }
  expect(inside / seeds).toBeGreaterThan(0.85);
  // The median, so that a few runs with a huge error do not decide the outcome.
  const usual = errors.sort((a, b) => a - b)[seeds / 2];
  // Compares with the root mean square of the actual misses. Without this limit, errors could
  // cover the truth simply by being far too wide.
  expect(usual / Math.sqrt(squares / seeds)).toBeLessThan(most);
});

/**
 * Mixes states, normal variables in linear formulas, a count and a gamma variable, so that
 * different exact methods have to work together. Only q, a product of two uncertain variables, is
 * exempt from the demand for exact figures below.
 */
const MIXED: SmallModel = {
  nodes: {
    w: { ...yesNo, grid: [[0.7], [0.3]] },
    s: {
      ...yesNo,
      grid: [
        [0.9, 0.4],
        [0.1, 0.6],
      ],
    },
    x: { each: ['Normal(0, 1)', 'Normal(4, 2)'] },
    y: 'Normal(2 * x + if(w == "Yes", 3, 0), 1)',
    z: 'Arithmetic(x + y)',
    g: 'Gamma(2, 3)',
    k: { type: 'IntegerInterval', each: ['Poisson(3)', 'Poisson(10)'] },
    q: 'Arithmetic(g * x)',
  },
  links: 'w s, s x, x y, w y, x z, y z, s k, g q, x q',
};

describe('parts that are solved exactly', () => {
  test.each<[string, Partial<SmallModel>]>([
    ['no finding', {}],
    ['a normal variable', { findings: { y: 5 } }],
    ['a sum and a likelihood', { findings: { z: 5, s: { Yes: 1, No: 3 } } }],
    ['a count', { findings: { k: 7, y: 1 } }],
    [
      'do() and a finding',
      { findings: { y: 1 }, interventions: [{ network: 'net', node: 's', state: 'Yes' }] },
    ],
    ['all but one', { findings: { z: 4, k: 5, g: 2 } }],
  ])('agree with sampling given %s', async (_, given) => {
    // Both runs share these settings and differ only in the calculation mode.
    const settings = { count: 20_000, seed: 5 };
    const exact = await solveSmall({ ...MIXED, ...given, settings });
    const sampled = await solveSmall({
      ...MIXED,
      ...given,
      settings: { ...settings, calculationMode: 'sampled' },
    });
    expect(exact.answer.exactEvidence).toBe(true);
    expect(Math.abs(exact.answer.logEvidence - sampled.answer.logEvidence)).toBeLessThan(0.1);
    // The exact answer may carry no draws but a function that makes them. Either way they must
    // agree with the exact figures, which is checked for each variable.
    const draws = exact.answer.draws ?? exact.answer.drawJointly!(20_000);
    for (const { node, index } of exact.task.group.variables) {
      const [right, other] = [exact, sampled].map(({ results }) => results.get(node.id)!);
      if (node.id !== 'q') expect(right.summaryStatistics, node.id).toMatchObject({ exact: true });
      // For a node with states the column holds state indexes. As these nodes have two states, the
      // mean of the column is the share of "Yes".
      const drawn = draws.columns[index].reduce((sum, each) => sum + each, 0) / draws.count;
      if (node.states) {
        // A share from 20,000 independent draws has a standard error of at most 0.0035, so 0.015
        // leaves about four of them.
        expect(Math.abs(right.resultValues[1].value - other.resultValues[1].value), node.id).toBeLessThan(
          0.015,
        );
        expect(Math.abs(right.resultValues[1].value - drawn), node.id).toBeLessThan(0.015);
        continue;
      }
      const { mean, standardDeviation } = right.summaryStatistics!;
      // A node with a finding may have a standard deviation of 0, and the small addition avoids
      // dividing by it.
      const scale = standardDeviation! + 1e-9;
      expect(Math.abs(mean! - other.summaryStatistics!.mean!) / scale, node.id).toBeLessThan(0.06);
      expect(Math.abs(mean! - drawn) / scale, node.id).toBeLessThan(0.06);
      expect(
        Math.abs(standardDeviation! - other.summaryStatistics!.standardDeviation!) / scale,
        node.id,
      ).toBeLessThan(0.06);
    }
  });
});

// Half of the gusts exceed 30, so a collapse has the chance 0.5 * 0.00002 + 0.5 * 0.00008 = 5e-5.
// Among 4000 plain draws that is 0.2 expected cases, and most runs would show none.
test('each run tells of a state that comes once in twenty thousand, and of what follows from it', async () => {
  for (let seed = 1; seed <= 4; seed++) {
    const { results } = await solveSmall({
      nodes: {
        gust: 'Normal(30, 9)',
        strong: { ...yesNo, expression: 'Comparative(if(gust > 30, "Yes", "No"))' },
        collapse: {
          ...yesNo,
          grid: [
            [0.99998, 0.99992],
            [0.00002, 0.00008],
          ],
        },
        loss: { each: ['Arithmetic(0)', 'Normal(4000, gust)'] },
      },
      links: 'gust strong, strong collapse, collapse loss, gust loss',
      settings: { count: 4000, seed },
    });
    // With 0 digits the ratio may miss 1 by less than 0.5, so a run that finds no collapse at all
    // fails.
    expect(results.get('collapse')!.resultValues[1].value / 5e-5).toBeCloseTo(1, 0);
    // The mean loss is 4000 * 5e-5 = 0.2.
    expect(results.get('loss')!.summaryStatistics!.mean! / 0.2).toBeCloseTo(1, 0);
  }
});

test('runs that have not found what explains the findings count for little, but show in the errors', async () => {
  // Beyond 3, which 1 of 740 draws is, what was found is 10,000 times as likely.
  let [sum, inside] = [0, 0];
  // Of 4000 draws about five lie beyond 3. The likelihood ratio there is exp(48 / 5.2), about
  // 10,200, and with the prior odds of 0.00135 this gives a probability of about 0.932.
  for (let seed = 1; seed <= 12; seed++) {
    const { results } = await solveSmall({
      nodes: {
        level: 'Normal(0, 1)',
        gauge: 'Normal(if(level > 3, 8, 0), 2.6)',
        flooded: { ...yesNo, expression: 'Comparative(if(level > 3, "Yes", "No"))' },
      },
      links: 'level gauge, level flooded',
      findings: { gauge: 7 },
      settings: { count: 4000, seed },
    });
    const { resultValues, summaryStatistics } = results.get('flooded')!;
    sum += resultValues[1].value;
    if (Math.abs(resultValues[1].value - 0.9325) < 3 * summaryStatistics!.stateSamplingErrors![1]) inside++;
  }
  expect(sum / 12).toBeCloseTo(0.93, 1);
  // At least 10 of the 12 runs must lie within three of their own errors, so a run that is far off
  // has to report a large error.
  expect(inside).toBeGreaterThan(9);
});

// Pareto with shape 1.5 has a mean but no variance. Its excess over 5 keeps that tail, also when
// summed over a year, while the square has a shape of 0.75 and not even a mean. A cap at 10 or a
// logarithm makes the tail short enough for both.
test('what grows with a loss without a mean or a variance has none either', async () => {
  const { results } = await solveSmall({
    nodes: {
      loss: 'Pareto(1, 1.5)',
      rate: 'Normal(2, 0.01)',
      n: whole('Poisson(2)'),
      share: 'Arithmetic(max(loss - 5, 0) * rate)',
      square: 'Arithmetic(loss^2 * rate)',
      insured: 'Arithmetic(min(loss, 10) * rate)',
      seen: 'Normal(ln(loss), rate)',
      year: 'CompoundSum(share, n)',
    },
    links:
      'loss share, rate share, loss square, rate square, loss insured, rate insured, loss seen, rate seen, share year, n year',
  });
  const reasons = ['share', 'year', 'square', 'insured', 'seen'].map(
    (node) => results.get(node)!.summaryStatistics!.momentsReason,
  );
  expect(reasons).toEqual([
    'no finite variance',
    'no finite variance',
    'no finite mean',
    undefined,
    undefined,
  ]);
});

// A year of at least 300 makes paid lie between 300 and 300.5, and every year above the cap gives
// exactly 300.5. Such equal values come from the formula, as those of n come from counting, and
// must not be read as repeated draws.
test('counts and limits that findings lead to are not taken for copies of a few draws', async () => {
  const { results } = await solveSmall({
    nodes: {
      n: 'Poisson(3)',
      loss: 'LogNormal(3, 1)',
      year: 'CompoundSum(loss, n)',
      other: 'LogNormal(4, 1)',
      paid: 'Arithmetic(min(year, 300.5))',
      all: 'Arithmetic(paid + other)',
    },
    links: 'loss year, n year, year paid, paid all, other all',
    findings: { year: '300 - 9000', all: '700 - 9000' },
  });
  const [n, paid] = ['n', 'paid'].map((node) => results.get(node)!.summaryStatistics!);
  expect(n.moveFraction).toBeGreaterThan(0);
  // No share of distinct values is reported for the count, where repeats are natural.
  expect(n.distinctFraction).toBeUndefined();
  expect(paid.distinctFraction).toBeGreaterThan(0.5);
});

// Left alone, a gust above 35 would have a chance of about 0.05. The intervention has to override
// the formula and pass on to closed.
test('a state that depends on a number can be set by do()', async () => {
  const { results } = await solveSmall({
    nodes: {
      gust: 'Normal(30, 9)',
      damaged: { ...yesNo, expression: 'Comparative(if(gust > 35, "Yes", "No"))' },
      closed: {
        ...yesNo,
        grid: [
          [0.8, 0.1],
          [0.2, 0.9],
        ],
      },
    },
    links: 'gust damaged, damaged closed',
    interventions: [{ network: 'net', node: 'damaged', state: 'Yes' }],
  });
  const shareOf = (node: string) =>
    results.get(node)!.resultValues.find(({ label }) => label === 'Yes')!.value;
  expect(shareOf('damaged')).toBe(1);
  // Nine digits are more than draws could give, so this share has to come from the table itself.
  expect(shareOf('closed')).toBeCloseTo(0.9, 9);
});

test('findings that cannot be true together have no draws', async () => {
  // Findings outside the range of a formula or a law, then two that are possible one by one but
  // not together: b = 2 needs a = 1, while c = 4 needs a = 4/3.
  const cases: SmallModel[] = [
    { nodes: { a: 'Uniform(0, 1)', b: 'Arithmetic(a)' }, links: 'a b', findings: { b: 3 } },
    { nodes: { a: 'Uniform(0, 1)', b: 'Arithmetic(a^2)' }, links: 'a b', findings: { b: '2 - 3' } },
    { nodes: { a: 'Normal(0, 1)', b: 'Arithmetic(a^2)' }, links: 'a b', findings: { b: -1 } },
    { nodes: { a: 'Normal(0, 1)', b: 'Arithmetic(max(a, 0))' }, links: 'a b', findings: { b: -3 } },
    {
      nodes: { a: 'Gamma(2, 1)', b: { ...yesNo, expression: 'Comparative(if(a < 0, "Yes", "No"))' } },
      links: 'a b',
      findings: { b: 'Yes' },
    },
    {
      nodes: { a: 'Normal(0, 1)', b: 'Arithmetic(2 * a)', c: 'Arithmetic(3 * a)' },
      links: 'a b, a c',
      findings: { b: 2, c: 4 },
    },
  ];
  for (const model of cases) {
    // Impossible findings are an answer with zero probability and not an error, unlike findings
    // that are merely out of reach, which are tested further down.
    expect((await solveSmall(model)).answer).toMatchObject({ logEvidence: -Infinity, variables: [] });
  }
});

/** Runs tasks as workers would: on copies of their input, all but what lies in shared memory. */
function workersFor(context: TaskContext): RouteContext {
  const start = async (task: string, input: unknown) => {
    const work = (await TASKS[task as TaskName]()) as (input: unknown, context: TaskContext) => unknown;
    // The clone gives a task its own copy of ordinary data, so changes to its input do not show
    // elsewhere, while a SharedArrayBuffer stays shared. It also throws on functions, which could
    // not be sent to a worker either.
    return work(structuredClone(input), context);
  };
  return { ...context, threads: 4, start };
}

function contextFor(model: Model): TaskContext {
  // Answers every request with the same model, whatever token is asked for.
  const document = async () => ({ token: 'small', model });
  // A store that keeps nothing, so each calculation starts afresh and no result can come from an
  // earlier one.
  const held = {
    get: async () => undefined,
    put: async () => {},
    remove: async () => {},
    keys: async () => [],
  };
  return {
    run: quietRun,
    stop: neverStop,
    documents: { of: document, read: document },
    held,
    memoryLimit: 2 ** 33,
  };
}

test('a finding that no draws can be led to ends the calculation with a sentence that names it', async () => {
  // Pairs of child and parent, each child being about the square of its parent. With b found at
  // -20, c is near 400, d near 160,000 and e near 2.6e10, with a variance of only 1 at each step.
  // The finding 1e16 is therefore out of reach, though not impossible.
  const squares = ['b a', 'c b', 'd c', 'e d'].map((pair) => pair.split(' '));
  const nodes = Object.fromEntries(squares.map(([id, of]) => [id, `Normal(${of} * ${of}, 1)`]));
  const links = squares.map(([id, of]) => `${of} ${id}`).join(', ');
  const far = { nodes: { a: 'Normal(3, 1)', ...nodes }, links, findings: { b: -20, e: 1e16 } };
  // The sentence must name e, the node at fault, and not b, whose finding is unusual as well.
  await expect(solveSmall(far)).rejects.toThrow(/“e”: it lies too far/);
});

test('figures do not depend on who draws', async () => {
  const small = { ...MIXED, findings: { q: 20, k: 7 }, settings: { count: 64_000 } };
  const model = smallDocument(small);
  const context = contextFor(model);
  const request = { token: 'small', particle: true, data: smallCase(small) };
  const alone = await calculateOn(model, request, context);
  // The same request, now with the work handed out through tasks on copied input.
  const shared = await calculateOn(model, request, { ...context, workers: workersFor(context) });
  // Makes sure that the run is split into several replicates. With a single one there would be
  // nothing to share out and the comparison would prove little.
  expect(alone.diagnostics!.net).toMatchObject({ replicates: 8 });
  // Strict equality, not closeness: the seeds of the draws must not depend on which worker makes
  // them or on the order in which they finish.
  expect(shared.results).toEqual(alone.results);
});

test('draws of other networks stay paired, whatever findings do to them', async () => {
  const source = smallDocument({
    nodes: { a: 'Gamma(2, 1)', b: 'LogNormal(a / 5, 0.3)', c: 'Arithmetic(a * b)' },
    links: 'a b, a c, b c',
  });
  // The nodes refer to the linked sources by the prefix dynamic_. The rest is 0 only when a, b and
  // c come from the same draw, since mixing draws would break c = a * b.
  const reader = smallDocument({
    nodes: { rest: 'Arithmetic(dynamic_c - dynamic_a * dynamic_b)', size: 'Normal(dynamic_c, 0.01)' },
    findings: {},
  });
  const [first] = source.networks;
  // The second network needs an id of its own, because the links and the finding below name it as
  // reader.
  const second = { ...reader.networks[0], id: 'reader' };
  // Links each of the three sources to both targets, six links in all.
  const links = ['a', 'b', 'c'].flatMap((node) =>
    ['rest', 'size'].map((target) => ({
      type: 'MarginalForward' as const,
      sourceNetwork: 'net',
      sourceNode: node,
      targetNetwork: 'reader',
      targetNode: target,
    })),
  );
  const model = { ...source, networks: [first, second], links } as Model;
  // The finding lies in the reading network and pins c close to 6, so the draws have to be
  // weighted or replaced there without separating the three values.
  const data: Case = {
    id: 'Case 1',
    observations: [{ network: 'reader', node: 'size', entries: [{ value: 6, weight: 1 }] }],
    results: [],
  };
  const { results } = await calculateOn(model, { token: 'small', particle: true, data }, contextFor(model));
  const rest = results.find(({ node }) => node === 'rest')!.summaryStatistics!;
  // Mean and spread are checked together, since a mean near 0 could also come from errors that
  // cancel.
  expect(Math.abs(rest.mean!) + rest.standardDeviation!).toBeLessThan(1e-9);
});

/**
 * A full table over 25 nodes with two states would have 2^25, about 33.5 million, columns.
 */
const INPUTS = Array.from({ length: 25 }, (_, i) => `x${i}`);

// Three ways to write the same condition: true when at least one input is "Yes". The last one says
// so by negation and with the two states swapped.
test.each([
  ['or', INPUTS.join(' || ')],
  ['or, as a choice of states', `if(${INPUTS.map((x) => `${x} == "Yes"`).join(' || ')}, "Yes", "No")`],
  ['and, the other way round', `if(${INPUTS.map((x) => `!${x}`).join(' && ')}, "No", "Yes")`],
])('a condition on many nodes is calculated, not drawn: %s', async (_, formula) => {
  const rare = { ...yesNo, grid: [[0.999], [0.001]] };
  const { results } = await solveSmall({
    nodes: {
      ...Object.fromEntries(INPUTS.map((x) => [x, rare])),
      any: { ...yesNo, expression: `Comparative(${formula})` },
    },
    links: INPUTS.map((x) => `${x} any`).join(', '),
  });
  // The inputs are independent, so the chance is one minus that of all being "No", about 0.0247.
  // Ten digits are out of reach for draws.
  expect(results.get('any')!.resultValues[1].value).toBeCloseTo(1 - 0.999 ** 25, 10);
});
