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
  /** Roughly how strongly it moves the node: where a search begins. */
  pull: number;
}

export interface RankedCurve {
  aggregation: RankedAggregation;
  /** One for each parent; for the mixture those of the weakest and the strongest. */
  weights: number[];
  variance: number;
  /** How far each part of the table is moved from the first, or from 0 where nothing else moves the node. */
  shifts?: number[];
}

interface RankedSample {
  /** The state of each parent, by position. */
  positions: ArrayLike<number>;
  part?: number;
  shares: ArrayLike<number>;
  weight: number;
}

const EVALUATIONS = 250;

/**
 * The curve of that kind which comes closest to the samples: the least mean divergence. A search may end elsewhere when
 * its directions change places, so it always has them in one order.
 */
export function closestCurve(
  aggregation: RankedAggregation,
  parents: RankedParent[],
  samples: RankedSample[],
  partCount = 1,
): { curve: RankedCurve; divergence: number } {
  const order = parents.map((_, i) => i).sort((a, b) => (parents[a].id < parents[b].id ? -1 : 1));
  const found = searchedCurve(
    aggregation,
    order.map((i) => parents[i]),
    samples.map((sample) => ({ ...sample, positions: order.map((i) => sample.positions[i]) })),
    partCount,
  );
  const { weights } = found.curve;
  if (aggregation !== 'mixminmax') found.curve.weights = parents.map((_, i) => weights[order.indexOf(i)]);
  return found;
}

function searchedCurve(
  aggregation: RankedAggregation,
  parents: RankedParent[],
  samples: RankedSample[],
  partCount: number,
): { curve: RankedCurve; divergence: number } {
  const still = parents.length ? [0] : [];
  const moved = partCount - still.length;
  const curveAt = (point: number[]): RankedCurve => ({
    aggregation,
    weights: WEIGHTS[aggregation](point.slice(1 + moved), parents.length),
    variance: varianceAt(point[0]),
    ...(moved && { shifts: [...still, ...point.slice(1, 1 + moved).map((shift) => shift / 2)] }),
  });
  const shares = quickShares(parents, samples[0]?.shares.length ?? 0);
  const distance = (curve: RankedCurve) => meanDivergence(samples, shares(curve));
  const height = (point: number[]) => {
    // Beyond their bounds the parameters stay as they are, and a slope leads back.
    const beyond = point.slice(1 + moved).reduce((sum, x) => sum + Math.max(0, x - 1.7, -1.7 - x), 0);
    return distance(curveAt(point)) + 0.01 * beyond;
  };
  const start = [
    Math.log(0.03),
    ...Array<number>(moved).fill(parents.length ? 0 : 1),
    ...startingWeights(aggregation, parents),
  ];
  // A second search from where the first one ended finds the way on when its corners had collapsed.
  const first = lowestPoint(height, start, 0.5, EVALUATIONS + 60 * moved);
  const found = lowestPoint(height, first.point, 0.2, EVALUATIONS + 60 * moved);
  const curve = curveAt(found.point);
  curve.weights = curve.weights.map((weight) => Math.round(weight * 100) / 100);
  curve.shifts = curve.shifts?.map((shift) => Math.round(shift * 1000) / 1000);
  return { curve, divergence: distance(curve) };
}

/** The curve with the variance that suits it best when the whole width of the parents' states counts. */
export function withBestVariance(
  curve: RankedCurve,
  parents: RankedParent[],
  samples: RankedSample[],
): RankedCurve {
  const distance = ([variance]: number[]) =>
    meanDivergence(samples, ({ positions, shares, part }) =>
      curveShares({ ...curve, variance: varianceAt(variance) }, parents, positions, shares.length, part),
    );
  const { point } = lowestPoint(distance, [Math.log(curve.variance)], 0.1, 15);
  return { ...curve, variance: Number(varianceAt(point[0]).toPrecision(4)) };
}

/** Where the search for the weights begins, in the terms of `WEIGHTS`. */
function startingWeights(aggregation: RankedAggregation, parents: RankedParent[]): number[] {
  if (aggregation === 'mixminmax') return [0];
  const strongest = Math.max(...parents.map(({ pull }) => pull)) || 1;
  const pulls = parents.map(({ pull }) => Math.log(Math.max(0.1, pull / strongest)));
  if (aggregation === 'wmean') return pulls.slice(1).map((pull) => pull - pulls[0]);
  const weakest = Math.min(...pulls);
  return pulls.map((pull) => Math.min(1.5, pull - weakest + 0.1));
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

/** The mean of Σ stated · ln(stated / fitted) over the samples. */
function meanDivergence(samples: RankedSample[], fittedTo: (sample: RankedSample) => Float64Array): number {
  let sum = 0;
  let weights = 0;
  for (const sample of samples) {
    const { shares, weight } = sample;
    const fitted = fittedTo(sample);
    for (let i = 0; i < fitted.length; i++) {
      if (shares[i] > 0) sum += weight * shares[i] * Math.log(shares[i] / Math.max(1e-9, fitted[i]));
    }
    weights += weight;
  }
  return weights ? sum / weights : 0;
}

/**
 * Columns as searches compare them: how far a parent moves the mean from one end of its state to the other counts as
 * more variance. The result is one list that changes with each call.
 */
function quickShares(parents: RankedParent[], states: number) {
  const sum = new Float64Array(states);
  /** A ranked parent's standard deviation within its state. */
  const within = parents.map((parent) => (parent.ranked ? 1 / (Math.sqrt(12) * parent.states.length) : 0));
  return (curve: RankedCurve) => {
    const { aggregation, variance, shifts } = curve;
    const { evaluateList } = AGGREGATIONS[aggregation];
    const { list, place } = argumentsOf(curve, parents.length);
    return ({ positions, part = 0 }: RankedSample) => {
      for (let i = 0; i < parents.length; i++) list[place(i)] = valueAt(parents[i], positions[i] + 0.5);
      const centre = parents.length ? evaluateList(list) : 0;
      let mean = centre + (shifts?.[part] ?? 0);
      let spread = variance;
      for (let i = 0; i < parents.length; i++) {
        if (!within[i]) continue;
        const value = list[place(i)];
        list[place(i)] = value + within[i];
        const above = evaluateList(list);
        list[place(i)] = value - within[i];
        const below = evaluateList(list);
        list[place(i)] = value;
        mean += (above + below) / 2 - centre;
        spread += ((above - below) / 2) ** 2;
      }
      sum.fill(0);
      addCurve(sum, mean, Math.sqrt(spread));
      return sum;
    };
  };
}

/** Places within the parents' states at which a column is taken. */
const PLACES = 125;

/** The probability of each state in one column of the table. */
export function curveShares(
  curve: RankedCurve,
  parents: RankedParent[],
  positions: ArrayLike<number>,
  states: number,
  part = 0,
): Float64Array {
  const { evaluateList } = AGGREGATIONS[curve.aggregation];
  const { list, place } = argumentsOf(curve, parents.length);
  const shift = curve.shifts?.[part] ?? 0;
  const deviation = Math.sqrt(curve.variance);
  const sum = new Float64Array(states);
  const offsets = placesWithin(parents.filter(({ ranked }) => ranked).length);
  for (const offset of offsets) {
    let next = 0;
    parents.forEach((parent, i) => {
      list[place(i)] = valueAt(parent, positions[i] + (parent.ranked ? offset[next++] : 0.5));
    });
    addCurve(sum, parents.length ? evaluateList(list) + shift : shift, deviation);
  }
  return sum.map((share) => share / offsets.length);
}

const AGGREGATIONS = Object.fromEntries(RANKED_AGGREGATIONS.map((row) => [row.key, row])) as Record<
  RankedAggregation,
  (typeof RANKED_AGGREGATIONS)[number]
>;

/** The arguments of the mean, and where each parent's value stands among them. */
function argumentsOf({ aggregation, weights }: RankedCurve, parents: number) {
  if (aggregation === 'mixminmax') {
    return { list: [...weights, ...Array<number>(parents).fill(0)], place: (i: number) => 2 + i };
  }
  const list = Array<number>(2 * parents).fill(0);
  for (let i = 0; i < parents; i++) list[2 * i] = weights[i];
  return { list, place: (i: number) => 2 * i + 1 };
}

function valueAt({ states, reversed }: RankedParent, position: number) {
  const value = position / states.length;
  return reversed ? 1 - value : value;
}

/** Adds the share of a normal curve, cut to 0 … 1, in each of as many equal parts as `sum` has. */
function addCurve(sum: Float64Array, mean: number, deviation: number) {
  const states = sum.length;
  const lowest = standardNormalCdf(-mean / deviation);
  const whole = standardNormalCdf((1 - mean) / deviation) - lowest;
  let below = lowest;
  for (let state = 0; state < states; state++) {
    const upTo = standardNormalCdf(((state + 1) / states - mean) / deviation);
    sum[state] += (upTo - below) / whole;
    below = upTo;
  }
}

const GRID = 5;
const known = new Map<number, number[][]>();

/** Places that fill the unit cube evenly: the grid that tables are made with, or a lattice where that is too large. */
function placesWithin(dimensions: number): number[][] {
  let places = known.get(dimensions);
  if (places) return places;
  const grid = GRID ** dimensions;
  places =
    grid <= PLACES
      ? Array.from({ length: grid }, (_, i) =>
          Array.from({ length: dimensions }, (_, d) => ((Math.floor(i / GRID ** d) % GRID) + 0.5) / GRID),
        )
      : Array.from({ length: PLACES }, (_, i) =>
          Array.from({ length: dimensions }, (_, d) => (0.5 / PLACES + i * ROOTS[d % ROOTS.length]) % 1),
        );
  known.set(dimensions, places);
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
      ? [...weights.map((weight) => numberText(weight)), ...values]
      : values.flatMap((value, i) => [numberText(weights[i]), value]);
  const mean = sumText([
    ...(parents.length ? [{ factor: 1, text: `${aggregation}(${list.join(', ')})` }] : []),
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
