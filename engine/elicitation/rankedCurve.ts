import { RANKED_AGGREGATIONS, type RankedAggregation } from '../../common/functions/rankedMeans';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import { lowestPoint } from './simplex';
import { numberText, sumText, valueText } from './writing';

// A ranked node's states are parts of one normal curve on the scale from 0 to 1, moved by a mean of its parents.

/** A parent on the scale from 0 to 1. */
export interface RankedParent {
  id: string;
  states: (string | number)[];
  /** A ranked parent stands anywhere within its state; the states of others are single places. */
  ranked: boolean;
  /** More of it means less of the node. */
  reversed: boolean;
}

export interface RankedCurve {
  aggregation: RankedAggregation;
  /** One for each parent; for the mixture those of the weakest and the strongest. */
  weights: number[];
  variance: number;
  /** How far each part of the table is moved from the first. */
  shifts?: number[];
}

export interface RankedSample {
  /** The state of each parent, by position. */
  positions: ArrayLike<number>;
  part?: number;
  shares: ArrayLike<number>;
  weight: number;
}

/** Places within the parents' states at which a column is taken, while searching and in the end. */
const FEW_PLACES = 25;
const MANY_PLACES = 625;
const EVALUATIONS = 300;

/** The curve of that kind which comes closest to the samples: the least mean divergence. */
export function closestCurve(
  aggregation: RankedAggregation,
  parents: RankedParent[],
  samples: RankedSample[],
  partCount = 1,
): { curve: RankedCurve; divergence: number } {
  const moved = partCount - 1;
  const curveAt = (point: number[]): RankedCurve => ({
    aggregation,
    weights: WEIGHTS[aggregation](point.slice(1 + moved), parents.length),
    variance: varianceAt(point[0]),
    ...(moved && { shifts: [0, ...point.slice(1, 1 + moved).map((shift) => shift / 2)] }),
  });
  const count =
    aggregation === 'mixminmax' ? 1 : aggregation === 'wmean' ? parents.length - 1 : parents.length;
  const height = (point: number[]) => {
    // Beyond their bounds the parameters stay as they are, and a little slope leads back.
    const beyond = point.slice(1).reduce((sum, x) => sum + Math.max(0, Math.abs(x) - 2.4), 0);
    return divergence(curveAt(point), parents, samples, FEW_PLACES) + 1e-3 * beyond;
  };
  const starts = [Math.log(0.01), Math.log(0.08)].map((variance) => [
    variance,
    ...Array(moved).fill(0),
    ...Array(count).fill(aggregation === 'wmean' || aggregation === 'mixminmax' ? 0 : 0.5),
  ]);
  const found = starts
    .map((start) => lowestPoint(height, start, 0.7, EVALUATIONS + 100 * moved))
    .reduce((a, b) => (b.height < a.height ? b : a));
  const rounded = curveAt(found.point);
  rounded.weights = rounded.weights.map((weight) => Math.round(weight * 100) / 100);
  // The variance follows the rounded weights.
  const refined = lowestPoint(
    ([variance]) => divergence({ ...rounded, variance: varianceAt(variance) }, parents, samples, FEW_PLACES),
    [Math.log(rounded.variance)],
    0.05,
    40,
  );
  const variance = Number(varianceAt(refined.point[0]).toPrecision(4));
  return { curve: { ...rounded, variance }, divergence: refined.height };
}

function varianceAt(logarithm: number) {
  return Math.exp(Math.min(-1e-3, Math.max(-13.8, logarithm)));
}

/** The weights within the bounds that the weights form keeps, from numbers that may be anything. */
const WEIGHTS: Record<RankedAggregation, (point: number[], count: number) => number[]> = {
  // Only their proportions count: the lightest has 1 where the heaviest then has 5 or less.
  wmean: (point) => {
    const sizes = [0, ...point].map(Math.exp);
    const least = Math.min(...sizes);
    const ratios = sizes.map((size) => Math.min(10, size / least));
    const most = Math.max(...ratios);
    return ratios.map((ratio) => (most > 5 ? (ratio * 5) / most : ratio));
  },
  wmin: (point) => point.map(oneToFive),
  wmax: (point) => point.map(oneToFive),
  mixminmax: ([tilt]) => {
    const share = 1 / (1 + Math.exp(-2 * tilt));
    return [5 * share, 5 * (1 - share)];
  },
};

function oneToFive(x: number) {
  return Math.min(5, Math.max(1, Math.exp(x)));
}

/** The mean weight of Σ stated · ln(stated / fitted) over the samples. */
export function divergence(
  curve: RankedCurve,
  parents: RankedParent[],
  samples: RankedSample[],
  places = MANY_PLACES,
): number {
  let sum = 0;
  let weights = 0;
  for (const { positions, shares, weight, part } of samples) {
    const fitted = curveShares(curve, parents, positions, shares.length, part, places);
    for (let i = 0; i < fitted.length; i++) {
      if (shares[i] > 0) sum += weight * shares[i] * Math.log(shares[i] / Math.max(1e-9, fitted[i]));
    }
    weights += weight;
  }
  return weights ? sum / weights : 0;
}

/** The probability of each state in one column of the table. */
export function curveShares(
  { aggregation, weights, variance, shifts }: RankedCurve,
  parents: RankedParent[],
  positions: ArrayLike<number>,
  states: number,
  part = 0,
  places = MANY_PLACES,
): Float64Array {
  const { evaluateList } = RANKED_AGGREGATIONS.find(({ key }) => key === aggregation)!;
  const mixed = aggregation === 'mixminmax';
  const list = mixed ? [...weights, ...parents.map(() => 0)] : weights.flatMap((weight) => [weight, 0]);
  const deviation = Math.sqrt(variance);
  const sum = new Float64Array(states);
  const offsets = placesWithin(parents.filter(({ ranked }) => ranked).length, places);
  for (const offset of offsets) {
    let next = 0;
    parents.forEach((parent, i) => {
      const within = parent.ranked ? offset[next++] : 0.5;
      const value = (positions[i] + within) / parent.states.length;
      list[mixed ? 2 + i : 2 * i + 1] = parent.reversed ? 1 - value : value;
    });
    const mean = evaluateList(list) + (shifts?.[part] ?? 0);
    const lowest = standardNormalCdf(-mean / deviation);
    const whole = standardNormalCdf((1 - mean) / deviation) - lowest;
    let below = lowest;
    for (let state = 0; state < states; state++) {
      const upTo = standardNormalCdf(((state + 1) / states - mean) / deviation);
      sum[state] += (upTo - below) / whole;
      below = upTo;
    }
  }
  return sum.map((share) => share / offsets.length);
}

const GRID = 5;
const known = new Map<string, number[][]>();

/** Places that fill the unit cube evenly: the grid that tables are made with, or a lattice where that is too large. */
function placesWithin(dimensions: number, most: number): number[][] {
  const key = `${dimensions} ${most}`;
  let places = known.get(key);
  if (places) return places;
  const grid = GRID ** dimensions;
  places =
    grid <= most
      ? Array.from({ length: grid }, (_, i) =>
          Array.from({ length: dimensions }, (_, d) => ((Math.floor(i / GRID ** d) % GRID) + 0.5) / GRID),
        )
      : Array.from({ length: most }, (_, i) =>
          Array.from({ length: dimensions }, (_, d) => (0.5 / most + i * ROOTS[d % ROOTS.length]) % 1),
        );
  known.set(key, places);
  return places;
}

/** Irrational steps that never fall into line with one another. */
const ROOTS = [2, 3, 5, 7, 11, 13, 17, 19, 23, 29].map(Math.sqrt);

export function curveExpression(
  { aggregation, weights, variance, shifts }: RankedCurve,
  parents: RankedParent[],
  part = 0,
): string {
  const values = parents.map(placeText);
  const list =
    aggregation === 'mixminmax'
      ? [...weights.map(numberText), ...values]
      : values.flatMap((value, i) => [numberText(weights[i]), value]);
  const mean = sumText([
    { factor: 1, text: `${aggregation}(${list.join(', ')})` },
    { factor: shifts?.[part] ?? 0, text: '' },
  ]);
  return `TNormal(${mean}, ${numberText(variance)}, 0, 1)`;
}

/** Where a parent stands on the scale from 0 to 1, as a formula. */
function placeText({ id, states, ranked, reversed }: RankedParent): string {
  if (ranked) return reversed ? `1 - ${id}` : id;
  return states
    .map((state, i) => {
      const place = (i + 0.5) / states.length;
      return `${numberText(reversed ? 1 - place : place)} * Indicator(${id}, ${valueText(state)})`;
    })
    .join(' + ');
}
