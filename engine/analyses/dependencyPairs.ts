import type { PairFigures as PairAnswer } from '../../common/routes/pairReportTypes';
import { type Information, normalisedInformation } from '../numeric/information';
import { sharedColumn } from '../work/sharedColumns';
import type { TaskContext } from '../work/taskContext';
import { type Ordered, orderedDraws } from './nodeColumns';
import { type InformedColumn, informedColumn, pairInformation, type SampledNode } from './pairInformation';

/** A node's draws, ready to be correlated with those of any other node. */
interface DependentColumn extends InformedColumn {
  /** Absent for names. */
  numbers?: Scores;
  ranks?: Scores;
}

/** Numbers less their mean, in units of their spread and weighed, so that a sum of products is a correlation. */
interface Scores {
  values: Float64Array;
  /** They don't vary, so nothing correlates with them. */
  still: boolean;
  numbers: Float64Array;
  /** Every draw has a finite number. */
  whole: boolean;
}

interface ColumnInput {
  node: SampledNode;
  /** Absent for names. */
  numbers?: Float64Array;
}

/** Prepares nodes on any worker; the columns lie in shared memory. */
export function dependencyColumns(inputs: ColumnInput[], { stop }: TaskContext): DependentColumn[] {
  return inputs.map(({ node, numbers }) => {
    stop.check();
    const { weights } = node.block;
    const ordered = numbers && orderedDraws(numbers, weights);
    const column = informedColumn(node, ordered);
    if (!numbers) return column;
    return {
      ...column,
      numbers: scoresOf(numbers, weights),
      ranks: scoresOf(ranksOf(numbers.length, ordered!), weights),
    };
  });
}

/** The share of draws below each, equal ones in the middle of theirs. */
function ranksOf(length: number, { values, upTo, order }: Ordered): Float64Array {
  const ranks = sharedColumn(length).fill(Number.NaN);
  for (let i = 0; i < values.length; ) {
    const first = i;
    while (i < values.length && values[i] === values[first]) i++;
    const middle = ((first ? upTo[first - 1] : 0) + upTo[i - 1]) / 2;
    for (let k = first; k < i; k++) ranks[order[k]] = middle;
  }
  return ranks;
}

function scoresOf(numbers: Float64Array, weights?: Float64Array): Scores {
  let [weight, mean, squares] = [0, 0, 0];
  let whole = true;
  for (let i = 0; i < numbers.length; i++) {
    const own = weights ? weights[i] : 1;
    if (!(own > 0)) continue;
    if (!Number.isFinite(numbers[i])) {
      whole = false;
      continue;
    }
    weight += own;
    const step = numbers[i] - mean;
    mean += (own / weight) * step;
    squares += own * step * (numbers[i] - mean);
  }
  const still = !(squares > 1e-24 * weight * mean * mean);
  const values = sharedColumn(numbers.length);
  for (let i = 0; i < numbers.length; i++) {
    const own = weights ? weights[i] : 1;
    if (own > 0 && Number.isFinite(numbers[i]) && !still)
      values[i] = Math.sqrt(own / squares) * (numbers[i] - mean);
  }
  return { values, still, numbers, whole };
}

function correlation(a: Scores, b: Scores, weights?: Float64Array): number | undefined {
  if (a.still || b.still) return undefined;
  if (!a.whole || !b.whole) return pairMoments(a.numbers, b.numbers, weights).correlation;
  const [first, second] = [a.values, b.values];
  // Sums side by side: none waits for the one before.
  let [s0, s1, s2, s3] = [0, 0, 0, 0];
  const end = first.length - (first.length % 4);
  for (let i = 0; i < end; i += 4) {
    s0 += first[i] * second[i];
    s1 += first[i + 1] * second[i + 1];
    s2 += first[i + 2] * second[i + 2];
    s3 += first[i + 3] * second[i + 3];
  }
  for (let i = end; i < first.length; i++) s0 += first[i] * second[i];
  return bounded(s0 + s1 + s2 + s3);
}

/** Moments of the draws in which both have a finite number. */
export function pairMoments(x: Float64Array, y: Float64Array, weights?: Float64Array) {
  let [weight, meanX, meanY, squaresX, squaresY, products] = [0, 0, 0, 0, 0, 0];
  for (let i = 0; i < x.length; i++) {
    const own = weights ? weights[i] : 1;
    if (!(own > 0) || !Number.isFinite(x[i]) || !Number.isFinite(y[i])) continue;
    weight += own;
    const [stepX, stepY] = [x[i] - meanX, y[i] - meanY];
    meanX += (own / weight) * stepX;
    meanY += (own / weight) * stepY;
    squaresX += own * stepX * (x[i] - meanX);
    squaresY += own * stepY * (y[i] - meanY);
    products += own * stepX * (y[i] - meanY);
  }
  const varies = squaresX > 0 && squaresY > 0;
  return {
    correlation: varies ? bounded(products / Math.sqrt(squaresX * squaresY)) : undefined,
    means: [meanX, meanY],
    /** Of y by x. */
    slope: squaresX > 0 ? products / squaresX : 0,
  };
}

function bounded(value: number) {
  return Math.max(-1, Math.min(1, value));
}

interface PairsInput {
  columns: DependentColumn[];
  block: SampledNode['block'];
  /** Positions in `columns`. */
  pairs: [a: number, b: number][];
}

/** What the draws show of a pair. */
type Told<Figure extends keyof PairAnswer> = { [Name in Figure]: number };

export type PairFigures = Correlations & Told<'mi' | 'normalisedMi' | 'miSe'>;

export type Correlations = Partial<Told<'pearson' | 'spearman'>>;

export function dependencyPairs({ columns, block, pairs }: PairsInput, { stop }: TaskContext): PairFigures[] {
  return pairs.map(([a, b]) => {
    stop.check();
    const [first, second] = [columns[a], columns[b]];
    const found = pairInformation(first, second, block);
    return {
      ...correlations(first, second, block.weights),
      ...informationFigures(found, !first.discrete && !second.discrete),
      miSe: found.error,
    };
  });
}

export function correlations(a: DependentColumn, b: DependentColumn, weights?: Float64Array): Correlations {
  if (!a.numbers || !b.numbers) return {};
  return {
    pearson: correlation(a.numbers, b.numbers, weights),
    spearman: correlation(a.ranks!, b.ranks!, weights),
  };
}

export function informationFigures(found: Information, numbers: boolean) {
  return { mi: found.bits, normalisedMi: normalisedInformation(found, numbers) };
}
