import type { Distribution } from '../../common/results/distribution';
import { drawShare, drawsQuantile, type SortedDraws } from './sortedDraws';

/*
 * How far figures of the upper tail may be off. The greatest draws alone don't tell it, as others would have reached
 * farther. So a generalised Pareto law goes on from where the greatest tenth begins, as in threshold models of extreme
 * values, and all such laws that may have made these draws say where the figure may really lie.
 */

/** Half-widths of 90 % intervals. */
interface TailErrors {
  quantile(share: number): number;
  tailMean(share: number): number;
}

export interface TailOptions {
  whole: boolean;
  /** So many different draws there are, where some are copies. */
  distinct?: number;
}

/** `law`: whose figures are judged, of the same draws. */
export function tailErrors(
  draws: SortedDraws,
  law: Pick<Distribution, 'quantile' | 'tailMean'>,
  options: TailOptions,
): TailErrors & { ofMean: number } {
  const tail = tailOf(draws, options);
  const chances = Float64Array.from(
    NORMAL.flatMap(({ chance }) => tail.laws.map((each) => chance * each.chance)),
  );
  const errorOf = (name: keyof TailErrors) => (share: number) => {
    const possible = possibleFigures(draws, tail, name, {
      size: 1 - share,
      value: law.quantile(share),
      whole: options.whole,
    });
    return halfWidth(possible, chances, law[name](share));
  };
  return { quantile: errorOf('quantile'), tailMean: errorOf('tailMean'), ofMean: lastDrawsError(tail) };
}

/** In tails of such a shape the last draws make most of the mean's error. */
const LONG = 0.2;
const LAST = 4;
/** In 90 % of all cases they lead the mean astray by so many times what one of them adds to it; found by trying many laws. */
const SCATTER = 5;

/** How far the last draws of a long tail may lead the mean astray: the half-width of a 90 % interval. */
function lastDrawsError({ share, worth, laws }: Tail): number {
  let [excess, all] = [0, 0];
  for (const { shape, scale, chance } of laws) {
    // That it is long the draws must show: before them, a shape of 0 is the likeliest here.
    const own = chance * Math.exp((-shape * USUAL_SHAPE.mean) / USUAL_SHAPE.deviation ** 2);
    all += own;
    if (shape > LONG) excess += (own * scale * (worth / LAST) ** shape) / (1 - shape);
  }
  const error = (SCATTER * (share / worth) * excess) / all;
  // Infinite values are left out of the mean.
  return Number.isFinite(error) ? error : 0;
}

/** So many draws of equal weight would tell as much of what lies from a value on. */
export function worthFrom(draws: SortedDraws, value: number): number {
  let share = 0;
  let squares = 0;
  for (let i = draws.values.length - 1; i >= 0 && draws.values[i] >= value; i--) {
    const own = drawShare(draws, i);
    share += own;
    squares += own * own;
  }
  return squares > 0 ? (share * share) / squares : 0;
}

/** So far from the figure it lies in 90 % of all cases: what can't be the answer is left out, half by half. */
function halfWidth(possible: Float64Array, chances: Float64Array, figure: number): number {
  const distances = possible.map((each) => Math.abs(each - figure));
  const own = chances.slice();
  let outside = 0.1 * chances.reduce((sum, chance) => sum + chance, 0);
  for (let size = distances.length; size > 0; ) {
    const middle = distances[size >> 1];
    let [farther, there] = [0, 0];
    for (let i = 0; i < size; i++) {
      if (distances[i] > middle) farther += own[i];
      else if (distances[i] === middle) there += own[i];
    }
    const isFarther = farther > outside;
    if (!isFarther && farther + there > outside) return middle;
    if (!isFarther) outside -= farther + there;
    let kept = 0;
    for (let i = 0; i < size; i++) {
      if (isFarther ? !(distances[i] > middle) : !(distances[i] < middle)) continue;
      distances[kept] = distances[i];
      own[kept++] = own[i];
    }
    size = kept;
  }
  return Number.NaN;
}

/** A normal law in three points. */
const NORMAL = [
  { at: -Math.sqrt(3), chance: 1 / 6 },
  { at: 0, chance: 2 / 3 },
  { at: Math.sqrt(3), chance: 1 / 6 },
];

interface Asked {
  /** The probability beyond the value. */
  size: number;
  value: number;
  whole: boolean;
}

/** What the figure is by each law, for each point of the normal law. */
function possibleFigures(
  draws: SortedDraws,
  { first, start, share, worth, copies, laws }: Tail,
  name: keyof TailErrors,
  { size, value, whole }: Asked,
): Float64Array {
  const { values } = draws;
  // The draws between the value and where the tail begins speak for themselves.
  let beyond = share;
  let squares = (share * share) / worth;
  let excess = 0;
  let excessSquares = 0;
  for (let i = first - 1; i >= 0 && values[i] > value; i--) {
    const own = drawShare(draws, i);
    const part = own * (values[i] - value);
    beyond += own;
    squares += copies * own * own;
    excess += part;
    excessSquares += copies * part * part;
  }
  const spread = Math.sqrt(squares) / beyond || 0;
  const figures = new Float64Array(NORMAL.length * laws.length);
  let next = 0;
  for (const { at } of NORMAL) {
    const more = Math.exp(at * spread);
    // A single draw has no tail, and nothing is known.
    if (!(value < start)) {
      const rise = Math.log((more * share) / size);
      for (const { shape, scale } of laws) {
        const above = (scale / shape) * Math.expm1(shape * rise);
        figures[next++] = start + above + (name === 'tailMean' ? (scale + shape * above) / (1 - shape) : 0);
      }
    } else if (name === 'quantile') {
      const quantile = drawsQuantile(draws, 1 - Math.min(1, size / more), whole);
      for (const _ of laws) figures[next++] = quantile;
    } else {
      for (const { shape, scale } of laws) {
        const far = share * (start - value + scale / (1 - shape));
        const all = excess + far + at * Math.hypot(Math.sqrt(excessSquares), far / Math.sqrt(worth));
        figures[next++] = value + all / size;
      }
    }
  }
  return figures;
}

/** The greatest draws, from the place `first` in the order on. */
interface Tail {
  first: number;
  start: number;
  /** Of all the probability. */
  share: number;
  /** So many draws of equal weight would tell as much of it. */
  worth: number;
  /** So many draws there are of each different one. */
  copies: number;
  laws: ParetoLaw[];
}

/** The greatest tenth, but so many draws at least and at most. */
const PART = 0.1;
const [LEAST, MOST] = [20, 200];
/** So many equal draws at the upper end are a limit, as of an insurance; whole numbers are also equal by chance. */
const LIMIT = { numbers: 5, whole: 20 };
/** In means of what lies beyond the start of a tail. */
const REACH = 20;
/** Draws that weigh less together don't tell where the values end. */
const NEXT_TO_NOTHING = 1e-6;

function tailOf(draws: SortedDraws, { whole, distinct = Infinity }: TailOptions): Tail {
  const { values } = draws;
  let squares = 0;
  let heaviest = 0;
  for (let i = 0; i < values.length; i++) {
    const own = drawShare(draws, i);
    squares += own * own;
    heaviest = Math.max(heaviest, own);
  }
  const copies = Math.max(1, 1 / squares / distinct);
  let end = values.length;
  for (let light = drawShare(draws, end - 1); end > 1 && light < NEXT_TO_NOTHING; )
    light += drawShare(draws, --end - 1);
  const limit = Math.ceil(copies * (whole ? LIMIT.whole : LIMIT.numbers));
  if (values[end - 1] === values[end - limit])
    return { first: end, start: values[end - 1], share: 0, worth: 1, copies, laws: [NO_TAIL] };

  const wanted = Math.max(LEAST, Math.min(MOST, PART / squares / copies));
  const reach = draws.upTo ? reachOfHeavy(draws, heaviest) : -Infinity;
  let first = end;
  const sums = { share: 0, squares: 0 };
  const worth = () => sums.share ** 2 / sums.squares / copies;
  const take = (i: number, way: 1 | -1) => {
    const own = drawShare(draws, i);
    sums.share += way * own;
    sums.squares += way * own * own;
  };
  // Rare events are drawn often and weigh little. A heavy draw that is missing among them by chance would change all.
  while (first > 1 && (!(worth() >= wanted) || (values[first - 1] < reach && sums.share < 3 * heaviest)))
    take(--first, 1);
  // It begins above a heap of equal values, such as all the years without a loss.
  while (first < end - 1 && values[first] === values[first - 1]) take(first++, -1);
  const start = (values[first] + values[first - 1]) / 2;
  const tail = { first, start, share: sums.share, worth: worth(), copies };
  return { ...tail, laws: paretoLaws(draws, tail, end) };
}

/** Up to here and no farther the draws that weigh most may lie: a usual tail ends by then. */
function reachOfHeavy(draws: SortedDraws, heaviest: number) {
  const { values } = draws;
  const isHeavy = (i: number) => drawShare(draws, i) > heaviest / 4;
  let count = 0;
  for (let i = 0; i < values.length; i++) if (isHeavy(i)) count++;
  const size = Math.ceil(PART * count);
  let start = values.length;
  for (let left = size; left > 0; ) if (isHeavy(--start)) left--;
  let beyond = 0;
  for (let i = start; i < values.length; i++) if (isHeavy(i)) beyond += values[i] - values[start];
  return values[start] + (REACH * beyond) / size;
}

/** P(X > start + x) is (1 + shape · x / scale) ^ (−1 / shape). */
interface ParetoLaw {
  shape: number;
  scale: number;
  chance: number;
}

const NO_TAIL: ParetoLaw = { shape: 0.5, scale: 0, chance: 1 };

/** Shapes of losses before any is known: normal. */
const USUAL_SHAPE = { mean: 0.25, deviation: 0.25 };
const [LEAST_SHAPE, MOST_SHAPE] = [-0.6, 0.95];
const STEPS = 20;

/** All that may have made the draws. Given shape / scale, the logarithms of 1 + x · shape / scale are exponential. */
function paretoLaws(
  draws: SortedDraws,
  { first, start, share, worth }: Omit<Tail, 'laws'>,
  end: number,
): ParetoLaw[] {
  const excess = draws.values.subarray(first, end).map((x) => x - start);
  const weights = excess.map((_, i) => drawShare(draws, first + i) / share);
  const meanOf = (figure: (x: number) => number) => {
    let sum = 0;
    for (let i = 0; i < excess.length; i++) sum += weights[i] * figure(excess[i]);
    return sum;
  };
  const mean = meanOf((x) => x);
  if (!(mean > 0 && mean < Infinity)) return [{ ...NO_TAIL, scale: mean }];
  const laws: (ParetoLaw & { log: number })[] = [];
  for (let step = 0; step < STEPS; step++) {
    const about = LEAST_SHAPE + ((MOST_SHAPE - LEAST_SHAPE) * (step + 0.5)) / STEPS;
    const ratio = about / (1 - about) / mean;
    if (ratio * excess[excess.length - 1] <= -1) continue;
    const fitted = meanOf((x) => Math.log(1 + ratio * x));
    for (const deviations of [-1.5, 0, 1.5]) {
      const shape = fitted * Math.exp(deviations / Math.sqrt(worth));
      if (shape > MOST_SHAPE) continue;
      const prior = -(((shape - USUAL_SHAPE.mean) / USUAL_SHAPE.deviation) ** 2) / 2;
      const even = Math.log(shape / about / (1 - about));
      const log = worth * (Math.log(ratio / shape) - fitted * (1 + 1 / shape)) + prior + even;
      laws.push({ shape, scale: shape / ratio, log, chance: 0 });
    }
  }
  const most = Math.max(...laws.map(({ log }) => log));
  return laws
    .map((law) => ({ ...law, chance: Math.exp(law.log - most) }))
    .filter(({ chance }) => chance > 3e-3);
}
