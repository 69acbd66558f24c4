/*
 * Chooses classical tests by the type of the data, runs one over all usable groups and then one
 * for each pair. Groups that cannot be tested are set aside with a note before any test runs,
 * because the formulas divide by the counts, variances or errors that this check secures. The
 * pairs are corrected together for their number, while the overall results are read uncorrected.
 * Statistics reach their p-values mostly through shared chi-squared and normal helpers, which also
 * settle the case of no variation.
 */
import { regularizedBetaI, regularizedGammaQ, studentTail } from '../../../common/laws/incompleteFunctions';
import { standardNormalCdf } from '../../../common/laws/standardNormal';
import type { GroupData } from '../../../common/routes/analysisRouteTypes';
import type { ClassicalTests, TestResult } from '../../../common/routes/hypothesisRouteTypes';
import { inverse } from '../../numeric/optimise';

export interface TestedGroup {
  label: string;
  data: GroupData;
}

/** Whether quantities differ, by the tests of the textbooks: from their data alone. */
export function classicalTests(groups: readonly TestedGroup[], level: number): ClassicalTests {
  const nothing = (note: string) => ({ level, also: [], pairwise: [], notes: [note] });
  if (groups.length < 2) return nothing('There are data of one group only, so there is nothing to test.');
  const [{ data: first }] = groups;
  if (groups.some(({ data }) => data.type !== first.type))
    return nothing('The data are of different kinds, so no classical test compares them.');
  // The cast holds because all groups were just found to have the type of the first.
  const tests = TESTS[first.type] as Tests<GroupData>;
  const usable = groups.filter(({ data }) => tests.usable(data));
  const left = groups.filter((group) => !usable.includes(group));
  const notes = left.map(({ label }) => `“${label}” has too few data to be tested.`);
  if (usable.length < 2) return { level, also: [], pairwise: [], notes };

  const data = usable.map((group) => group.data);
  const read = (result: TestResult) => ({ ...result, reading: readingOf(result, level, GROUPS_READ) });
  // If the main test has no finite p, the next one moves up and is reported as the overall result.
  const results = tests.overall(data).filter(({ p }) => Number.isFinite(p));
  // Each pair comes once, in the order of the groups: three groups make three pairs.
  const pairs = usable.flatMap((a, i) =>
    usable.slice(i + 1).map((b) => ({ a: a.label, b: b.label, ...tests.pair(a.data, b.data) })),
  );
  const corrected = holm(pairs.map(({ p }) => p));
  return {
    level,
    ...(results.length && { overall: read(results[0]) }),
    also: results.slice(1).map(read),
    pairwise: pairs.map(({ df: _, ...pair }, i) => ({
      ...pair,
      pHolm: corrected[i],
      significant: corrected[i] < 1 - level,
    })),
    notes,
  };
}

const GROUPS_READ: [string, string] = [
  'The groups differ by more than chance would explain.',
  'Differences as large as these could be chance.',
];

/** What a test says at a level, in words. */
export function readingOf({ p }: TestResult, level: number, [significant, other]: [string, string]): string {
  // `level` is a confidence, so 0.95 means that p must lie below 0.05.
  return p < 1 - level ? significant : other;
}

/** Each share corrected for how many tests were made. */
export function holm(shares: readonly number[]): number[] {
  // Works from the smallest share up but writes back to the original positions, so callers can
  // match results by index.
  const order = shares.map((_, i) => i).sort((i, j) => shares[i] - shares[j]);
  const corrected: number[] = [];
  let reached = 0;
  order.forEach((i, rank) => {
    // The smallest share is multiplied by the number of tests, the next by one less. 0.01, 0.04
    // and 0.03 become 0.03, 0.06 and 0.06: the 0.04 comes last and is raised from 0.04 to 0.06, so
    // that a larger share never ends up below a smaller one.
    reached = Math.max(reached, Math.min(1, (shares.length - rank) * shares[i]));
    corrected[i] = reached;
  });
  return corrected;
}

interface Tests<Data> {
  usable(data: Data): boolean;
  /** The main one first. */
  overall(groups: Data[]): TestResult[];
  pair(a: Data, b: Data): TestResult;
}
type DataOf<Type> = Extract<GroupData, { type: Type }>;

/**
 * The mapped type demands an entry for each type of data, so a new one does not compile without
 * its tests.
 */
const TESTS: { [Type in GroupData['type']]: Tests<DataOf<Type>> } = {
  proportion: {
    usable: ({ n }) => n > 0,
    overall(groups) {
      const share = sum(groups.map(({ x }) => x)) / sum(groups.map(({ n }) => n));
      // If nobody or everybody counts, this is 0 / 0; `chiSquare` reads the NaN as no difference.
      const statistic = sum(groups.map(({ n, x }) => (x - n * share) ** 2 / (n * share * (1 - share))));
      return [chiSquare('Chi-squared test of equal proportions', statistic, groups.length - 1)];
    },
    pair(a, b) {
      const share = (a.x + b.x) / (a.n + b.n);
      // The error uses the pooled share, as both groups have the same one if they do not differ.
      const error = Math.sqrt(share * (1 - share) * (1 / a.n + 1 / b.n));
      return normal('Two-proportion z', (a.x / a.n - b.x / b.n) / error);
    },
  },
  rate: {
    usable: ({ exposure }) => exposure > 0,
    overall: (groups) => [ratesTest(groups)],
    pair: (a, b) => ratesTest([a, b]),
  },
  values: {
    // The length is checked first, since the variance of a single value is NaN. A variance of 0
    // would give infinite weights.
    usable: ({ values }) => values.length > 1 && momentsOf(values).variance > 0,
    overall: (groups) => [
      welchAnova(groups.map(({ values }) => values)),
      kruskalWallis(groups.map(({ values }) => values)),
    ],
    pair(a, b) {
      const [x, y] = [momentsOf(a.values), momentsOf(b.values)];
      const [u, v] = [x.variance / x.count, y.variance / y.count];
      const statistic = (x.mean - y.mean) / Math.sqrt(u + v);
      // Degrees of freedom for unequal variances. Two groups of 10 with equal variances get the
      // full 18; unequal ones get fewer.
      const df = (u + v) ** 2 / (u ** 2 / (x.count - 1) + v ** 2 / (y.count - 1));
      return { test: 'Welch t', statistic, df, p: 2 * studentTail(Math.abs(statistic), df) };
    },
  },
  estimate: {
    usable: ({ se }) => se > 0,
    overall(groups) {
      // Precise estimates count for more. Estimates 1 and 3, each with an error of 1, have the
      // mean 2 and the statistic 1 + 1 = 2.
      const weights = groups.map(({ se }) => 1 / se ** 2);
      const mean = sum(groups.map(({ estimate }, i) => weights[i] * estimate)) / sum(weights);
      const statistic = sum(groups.map(({ estimate }, i) => weights[i] * (estimate - mean) ** 2));
      return [chiSquare("Cochran's Q", statistic, groups.length - 1)];
    },
    pair: (a, b) => normal('z', (a.estimate - b.estimate) / Math.hypot(a.se, b.se)),
  },
  lifetimes: {
    // Without a failure a group adds no moment at which anything could be compared.
    usable: ({ time, failed }) => time.length > 0 && failed.some(Boolean),
    overall: (groups) => [logRank(groups)],
    pair: (a, b) => logRank([a, b]),
  },
};

export function chiSquare(test: string, statistic: number, df: number): TestResult {
  // All alike: nothing varies, so nothing differs.
  const value = Number.isNaN(statistic) ? 0 : statistic;
  // The upper tail of the chi-squared distribution, so large statistics give small p.
  return { test, statistic: value, df, p: regularizedGammaQ(df / 2, value / 2) };
}

function normal(test: string, statistic: number): TestResult {
  const value = Number.isNaN(statistic) ? 0 : statistic;
  // Two-sided: the sign tells the direction and does not change p.
  return { test, statistic: value, p: 2 * standardNormalCdf(-Math.abs(value)) };
}

function ratesTest(groups: DataOf<'rate'>[]): TestResult {
  const rate = sum(groups.map(({ events }) => events)) / sum(groups.map(({ exposure }) => exposure));
  // Events 10 and 20 over equal exposures of 1 have the pooled rate 15 and give about 3.4. A group
  // without events adds 0, the limit of x·log x, where the formula itself would yield NaN.
  const statistic = sum(
    groups.map(({ events, exposure }) =>
      events > 0 ? 2 * events * Math.log(events / (exposure * rate)) : 0,
    ),
  );
  // Rounding can leave a tiny negative sum when the rates agree.
  return chiSquare('Poisson likelihood ratio', Math.max(0, statistic), groups.length - 1);
}

function welchAnova(groups: number[][]): TestResult {
  const moments = groups.map(momentsOf);
  // The inverse of the squared error of each mean, so that groups need not share a variance.
  const weights = moments.map(({ count, variance }) => count / variance);
  const all = sum(weights);
  const mean = sum(moments.map((each, i) => weights[i] * each.mean)) / all;
  const k = groups.length;
  const between = sum(moments.map((each, i) => weights[i] * (each.mean - mean) ** 2)) / (k - 1);
  const rest = sum(moments.map(({ count }, i) => (1 - weights[i] / all) ** 2 / (count - 1)));
  // For two groups the correction vanishes, as k − 2 is 0, and the statistic is the square of
  // Welch's t.
  const statistic = between / (1 + (2 * (k - 2) * rest) / (k ** 2 - 1));
  const [df, second] = [k - 1, (k ** 2 - 1) / (3 * rest)];
  // The upper tail of the F distribution, written as an incomplete beta function.
  const p = regularizedBetaI(second / 2, df / 2, second / (second + df * statistic));
  return { test: 'Welch analysis of variance', statistic, df, p };
}

function kruskalWallis(groups: number[][]): TestResult {
  const all = groups.flatMap((values, group) => values.map((value) => ({ value, group })));
  all.sort((a, b) => a.value - b.value);
  const count = all.length;
  const ranks = groups.map(() => 0);
  let ties = 0;
  for (let i = 0; i < count; ) {
    let end = i + 1;
    while (end < count && all[end].value === all[i].value) end++;
    // Equal values share the mean of their ranks: positions 2 and 3, counted from 0, hold ranks 3
    // and 4 and both get 3.5.
    for (let j = i; j < end; j++) ranks[all[j].group] += (i + end + 1) / 2;
    ties += (end - i) ** 3 - (end - i);
    i = end;
  }
  const spread = sum(ranks.map((rank, group) => rank ** 2 / groups[group].length));
  // Ties shrink the spread of the ranks, and the divisor makes up for it. It stays above 0 because
  // usable groups contain differing values.
  const statistic =
    ((12 / (count * (count + 1))) * spread - 3 * (count + 1)) / (1 - ties / (count ** 3 - count));
  return chiSquare('Kruskal–Wallis', statistic, groups.length - 1);
}

/** Compares, at every failure, who failed with who could have. */
function logRank(groups: DataOf<'lifetimes'>[]): TestResult {
  // One group is left out: the excesses of all groups add up to 0, so the full matrix could not be
  // inverted.
  const size = groups.length - 1;
  const excess = new Float64Array(size);
  const variance = new Float64Array(size * size);
  const moments = [...new Set(groups.flatMap(({ time, failed }) => time.filter((_, i) => failed[i])))];
  for (const moment of moments) {
    // Whoever fails or stops being watched at this very moment still counts as at risk.
    const atRisk = groups.map(({ time }) => time.filter((each) => each >= moment).length);
    const failures = groups.map(
      ({ time, failed }) => time.filter((each, i) => each === moment && failed[i]).length,
    );
    const [risk, died] = [sum(atRisk), sum(failures)];
    // With a single unit at risk nothing can vary, and the formula would be 0 / 0.
    const scale = risk > 1 ? (died * (risk - died)) / (risk - 1) : 0;
    for (let i = 0; i < size; i++) {
      const share = atRisk[i] / risk;
      // Failures beyond the expected: with 2 of 4 units at risk in this group, its single failure
      // adds 1 − 0.5 = 0.5.
      excess[i] += failures[i] - died * share;
      for (let j = 0; j < size; j++)
        variance[i * size + j] += scale * share * ((i === j ? 1 : 0) - atRisk[j] / risk);
    }
  }
  // The covariance must be summed over all moments before it is inverted.
  const weights = inverse(variance, size);
  let statistic = 0;
  for (let i = 0; i < size; i++)
    for (let j = 0; j < size; j++) statistic += excess[i] * weights[i * size + j] * excess[j];
  return chiSquare('Log-rank', statistic, size);
}

function momentsOf(values: number[]) {
  const count = values.length;
  const mean = sum(values) / count;
  // Divides by one less than the count, so at least two values are needed.
  return { count, mean, variance: sum(values.map((value) => (value - mean) ** 2)) / (count - 1) };
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
