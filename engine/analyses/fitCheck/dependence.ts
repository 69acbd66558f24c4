import type { GlmSpec } from '../../../common/document/learningTypes';
import type { DependenceBand, FitDependence } from '../../../common/routes/learningRouteTypes';
import { tableInformation } from '../../numeric/information';
import { deviationOf, meanOf } from '../../numeric/moments';
import type { RandomStream } from '../../numeric/random';
import type { Stop } from '../../work/stop';
import { holm } from '../hypothesis/classicalTests';
import { quantileOf } from './checks';

const SHUFFLES = 499;
const MOST_SETS = 200;

interface Outcome {
  /** Positions in the specification's rows. */
  positions: readonly number[];
  values: Float64Array;
  /** Data sets that the network would make. */
  made: readonly Float64Array[];
  scores: Float64Array;
}

/** How the outcome goes along with each numeric regressor, in the data and in the network's own. */
export function dependences(
  spec: GlmSpec,
  { positions, values, made, scores }: Outcome,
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
  const sets = made.slice(0, MOST_SETS);
  const found = [...inside, ...outside].flatMap(({ regressor, leftOut, x }) => {
    stop.check();
    // Rows without a value of the regressor say nothing of it.
    const kept = x.flatMap((value, i) => (Number.isFinite(value) ? [i] : []));
    const own = Float64Array.from(kept, (i) => x[i]);
    if (kept.length < 8 || !(deviationOf(own) > 0)) return [];
    const pick = (column: Float64Array) => Float64Array.from(kept, (i) => column[i]);
    const bins = binsFor(own.length);
    const ranks = ranksOf(own);
    const parts = partsOf(own, bins);
    const information = (column: Float64Array) => sharedBits(parts, partsOf(column, bins), bins);
    const band = (figure: (column: Float64Array) => number): DependenceBand => {
      const data = figure(pick(values));
      const range = Float64Array.from(sets, (set) => figure(pick(set))).sort();
      const [lo, hi] = [quantileOf(range, 0.025), quantileOf(range, 0.975)];
      return { data, lo, median: quantileOf(range, 0.5), hi, outside: data < lo || data > hi };
    };
    const missed = partsOf(pick(scores), bins);
    const mi = sharedBits(parts, missed, bins);
    const chance = Float64Array.from({ length: SHUFFLES }, () => {
      shuffle(missed, random);
      return sharedBits(parts, missed, bins);
    }).sort();
    return {
      regressor,
      leftOut,
      pearson: band((column) => correlation(own, column)),
      spearman: band((column) => correlation(ranks, ranksOf(column))),
      mi: band(information),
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
    const pAdjusted = adjusted.get(each)!;
    return { ...others, unexplained: { ...unexplained, outside: pAdjusted < 0.05, pAdjusted } };
  });
}

function binsFor(count: number) {
  return Math.max(3, Math.min(10, Math.floor(Math.sqrt(count / 5))));
}

/** Parts of equal counts; equal values stay together. */
function partsOf(values: Float64Array, bins: number): Int32Array {
  const ranks = ranksOf(values);
  return Int32Array.from(ranks, (rank) =>
    Math.min(bins - 1, Math.floor(((rank - 0.5) * bins) / values.length)),
  );
}

function sharedBits(first: Int32Array, second: Int32Array, bins: number): number {
  const table = new Float64Array(bins * bins);
  for (let i = 0; i < first.length; i++) table[first[i] * bins + second[i]]++;
  return tableInformation(table, bins, first.length).bits;
}

function shuffle(values: Int32Array, random: RandomStream) {
  for (let i = values.length - 1; i > 0; i--) {
    const j = Math.floor(random.uniform() * (i + 1));
    [values[i], values[j]] = [values[j], values[i]];
  }
}

/** From 1; equal values share the middle of their places. */
function ranksOf(values: Float64Array): Float64Array {
  const order = Array.from(values, (_, i) => i).sort((a, b) => values[a] - values[b]);
  const ranks = new Float64Array(values.length);
  for (let i = 0; i < order.length; ) {
    let end = i + 1;
    while (end < order.length && values[order[end]] === values[order[i]]) end++;
    for (let j = i; j < end; j++) ranks[order[j]] = (i + end + 1) / 2;
    i = end;
  }
  return ranks;
}

function correlation(a: Float64Array, b: Float64Array): number {
  const [meanA, meanB] = [meanOf(a), meanOf(b)];
  let sum = 0;
  for (let i = 0; i < a.length; i++) sum += (a[i] - meanA) * (b[i] - meanB);
  const scale = deviationOf(a) * deviationOf(b) * (a.length - 1);
  return scale > 0 ? sum / scale : 0;
}
