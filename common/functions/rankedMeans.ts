// Means of ranked parents. The weight of each value stands before it.

type List = ArrayLike<number>;

/** The means that the weights form of a ranked node offers, in its order, each of the arguments of its call. */
export const RANKED_AGGREGATIONS = [
  { key: 'wmean', label: 'Weighted mean', evaluateList: weightedMean },
  {
    key: 'wmin',
    label: 'Weighted min',
    evaluateList: (list: List) => weightedEnd(list, Math.min, Number.POSITIVE_INFINITY),
  },
  {
    key: 'wmax',
    label: 'Weighted max',
    evaluateList: (list: List) => weightedEnd(list, Math.max, Number.NEGATIVE_INFINITY),
  },
  { key: 'mixminmax', label: 'Mixture (min–max)', evaluateList: mixedEnds },
] as const;

export type RankedAggregation = (typeof RANKED_AGGREGATIONS)[number]['key'];

function weightedMean(list: List) {
  let sum = 0;
  let weights = 0;
  for (let i = 0; i + 1 < list.length; i += 2) {
    sum += list[i] * list[i + 1];
    weights += list[i];
  }
  return sum / weights;
}

/** The extreme among the means in which one value at a time has its weight and the others count once. */
function weightedEnd(list: List, extreme: (a: number, b: number) => number, start: number) {
  const others = (list.length >> 1) - 1;
  let sum = 0;
  for (let i = 1; i < list.length; i += 2) sum += list[i];
  let result = start;
  for (let i = 0; i + 1 < list.length; i += 2) {
    const [weight, value] = [list[i], list[i + 1]];
    result = extreme(result, (weight * value + sum - value) / (weight + others));
  }
  return result;
}

/** The list holds the weights of the least and the greatest value, then the values. */
function mixedEnds(list: List) {
  let least = Number.POSITIVE_INFINITY;
  let greatest = Number.NEGATIVE_INFINITY;
  for (let i = 2; i < list.length; i++) {
    least = Math.min(least, list[i]);
    greatest = Math.max(greatest, list[i]);
  }
  return (list[0] * least + list[1] * greatest) / (list[0] + list[1]);
}
