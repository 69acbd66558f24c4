/*
 * Compares how an outcome goes along with each numeric regressor in the data and in data sets that
 * the network made. Regressors of the design and those left out of it become columns over the same
 * rows; correlation, rank correlation and mutual information are then worked out for the data and
 * for each set, which gives a band. A second test shuffles the binned scores to see whether the
 * regressor still tells something of them. Its p-values can be adjusted only once all regressors
 * are through, so the results are gone over twice.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import type { DependenceBand, FitDependence } from '../../../common/routes/learningRouteTypes';
import { type BinnedColumn, binnedColumn, mutualInformation } from '../../learning/pairwise';
import { deviationOf, meanOf } from '../../numeric/moments';
import type { RandomStream } from '../../numeric/random';
import type { Stop } from '../../work/stop';
import { holm } from '../hypothesis/classicalSignificance';
import { quantileOf } from './fitChecks';

const SHUFFLES = 499;
/**
 * With 200 sets the lower bound lies at place 0.025 × 199 = 4.975, between the fifth and sixth
 * smallest figure.
 */
const MOST_SETS = 200;

interface Outcome {
  /** Positions in the spec's rows. */
  positions: readonly number[];
  values: Float64Array;
  /** Data sets that the network would make. */
  made: readonly Float64Array[];
  scores: Float64Array;
  /** The values are positions of labels. */
  hasLabels: boolean;
}

/** How the outcome goes along with each numeric regressor, in the data and in the network's own. */
export function dependences(
  spec: GlmSpec,
  { positions, values, made, scores, hasLabels }: Outcome,
  random: RandomStream,
  stop: Stop,
): FitDependence[] {
  const inside = (spec.covariates ?? []).map((regressor, k) => ({
    regressor,
    leftOut: false,
    x: positions.map((row) => spec.rows[row].x[k]),
  }));
  const outside = (spec.leftOut ?? []).map(({ name, values: own }) => ({
    regressor: name,
    leftOut: true,
    x: positions.map((row) => own[row] ?? Number.NaN),
  }));
  /** The data first, then what the network would make. */
  const binnedSets = (kept: readonly number[]) =>
    [values, ...made.slice(0, MOST_SETS)].map((column) => {
      // `kept` holds indices into `positions`, and so into `values`, `made` and `scores`, not row
      // numbers of the spec.
      const own = Float64Array.from(kept, (i) => column[i]);
      return { own, ...binnedColumn(own, hasLabels) };
    });
  // Shared by the regressors without gaps, so nothing below may alter these columns.
  let ofAllRows: ReturnType<typeof binnedSets> | undefined;
  const found = [...inside, ...outside].flatMap(({ regressor, leftOut, x }) => {
    stop.check();
    // Rows without a value of the regressor say nothing of it.
    const kept = x.flatMap((value, i) => (Number.isFinite(value) ? [i] : []));
    const own = Float64Array.from(kept, (i) => x[i]);
    // A regressor with too few rows or a constant one gets no entry; the negated comparison also
    // drops a deviation that is NaN.
    if (kept.length < 8 || !(deviationOf(own) > 0)) return [];
    const isWhole = kept.length === values.length;
    const [data, ...sets] = isWhole ? (ofAllRows ??= binnedSets(kept)) : binnedSets(kept);
    const rows = own.map((_, i) => i);
    const binned = binnedColumn(own);
    const informationWith = (other: BinnedColumn) => mutualInformation(binned, other, rows).mi;
    const band = (figure: (column: typeof data) => number): DependenceBand => {
      const found = figure(data);
      const range = Float64Array.from(sets, figure).sort();
      const [lo, hi] = [quantileOf(range, 0.025), quantileOf(range, 0.975)];
      return { data: found, lo, median: quantileOf(range, 0.5), hi, outside: found < lo || found > hi };
    };
    const missed = binnedColumn(Float64Array.from(kept, (i) => scores[i]));
    const mi = informationWith(missed);
    const chance = Float64Array.from({ length: SHUFFLES }, () => {
      // Shuffles in place, so `mi` has to be read beforehand; how often each bin occurs stays the
      // same.
      shuffle(missed.bins, random);
      return informationWith(missed);
    }).sort();
    // The data count as one arrangement, so `p` is at least 1 / 500 = 0.002.
    return {
      regressor,
      leftOut,
      pearson: band((column) => correlation(own, column.own)),
      spearman: band((column) => correlation(binned.ranks, column.ranks)),
      mi: band(informationWith),
      unexplained: { mi, hi: quantileOf(chance, 0.95) },
      p: (1 + chance.filter((each) => each >= mi).length) / (SHUFFLES + 1),
    };
  });
  // Those in the network are judged together, and those left out among themselves.
  const adjusted = new Map(
    [false, true].flatMap((leftOut) => {
      const own = found.filter((each) => each.leftOut === leftOut);
      const shares = holm(own.map(({ p }) => p));
      return own.map((each, i) => [each, shares[i]] as const);
    }),
  );
  return found.map((each) => {
    const { p: _, unexplained, ...others } = each;
    // The map goes by object identity, so the entries of `found` must not be copied in between.
    const pAdjusted = adjusted.get(each)!;
    return { ...others, unexplained: { ...unexplained, outside: pAdjusted < 0.05, pAdjusted } };
  });
}

function shuffle(values: Int32Array, random: RandomStream) {
  // Fisher–Yates: each position swaps with itself or an earlier one.
  for (let i = values.length - 1; i > 0; i--) {
    const j = Math.floor(random.uniform() * (i + 1));
    [values[i], values[j]] = [values[j], values[i]];
  }
}

function correlation(a: Float64Array, b: Float64Array): number {
  const [meanA, meanB] = [meanOf(a), meanOf(b)];
  let sum = 0;
  for (let i = 0; i < a.length; i++) sum += (a[i] - meanA) * (b[i] - meanB);
  const scale = deviationOf(a) * deviationOf(b) * (a.length - 1);
  // A made set may be constant; it then counts as uncorrelated instead of giving NaN.
  return scale > 0 ? sum / scale : 0;
}
