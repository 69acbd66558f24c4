import { type StatisticKey, SWEPT_STATISTICS, statisticNamed } from '../../common/results/statistics';
import { drawsQuantile } from '../results/sortedDraws';
import type { TaskContext } from '../work/taskContext';
import { type Category, categoriesOf, categoryLabels, orderedDraws } from './nodeColumns';
import { type InformedColumn, informedColumn, pairInformation, type SampledNode } from './pairInformation';

/** Figures of the target that are followed through the values of an input. */
export interface WantedFigures {
  /** Of a target on the number line: statistics by name, and percentiles. */
  statistics: string[];
  percents: number[];
  /** The shares below the lower and the upper percentile among the statistics. */
  chosen: [lower: number, upper: number];
  /** Shares between which an input on the number line is swept. */
  between: [lower: number, upper: number];
}

/** Inputs are only swept inside some of their values, which states would not keep to. */
export function isClipped({ between: [from, to] }: Pick<WantedFigures, 'between'> = { between: [0, 1] }) {
  return from > 0 || to < 1;
}

/** How the target goes with one input. */
export interface Sweep {
  /** Mutual information in bits. */
  bits: number;
  /** In the order of the input's values. Fewer than two: the input does not vary. */
  points: SweepPoint[];
  /** Each point was computed by itself. */
  byState?: true;
}

export interface SweepPoint {
  label: string;
  /** The number that stands for the input's value there. */
  x?: number;
  /** Where the label is a range: the input's mean in it. */
  mean?: number;
  /** The ends of a range of which the figures may be calculated anew. */
  range?: { lower: number; upper: number };
  /** Of a target with states the probability of each; else the statistics, then the percentiles. */
  figures: number[];
  /** Standard errors of the drawn statistics or probabilities; NaN where none is known. */
  errors?: number[];
}

/** What a figure is read from. */
export interface Figures {
  mean: number;
  variance: number;
  quantile(share: number): number;
}

/** Under these names an analysis may ask for two percentiles of its choice. */
const CHOSEN_PERCENTILES = ['lowerPercentile', 'upperPercentile'];

export function isStatistic(name: unknown): name is string {
  return [...SWEPT_STATISTICS, ...CHOSEN_PERCENTILES].includes(name as string);
}

/** The share below the percentile that the name stands for; undefined for a statistic. */
export function chosenShare(name: string, { chosen }: WantedFigures): number | undefined {
  return chosen[CHOSEN_PERCENTILES.indexOf(name)];
}

export function figuresOf({ mean, variance, quantile }: Figures, wanted: WantedFigures): number[] {
  const summary = {
    mean,
    variance,
    std: Math.sqrt(variance),
    median: quantile(0.5),
    mode: Number.NaN,
  };
  return [
    ...wanted.statistics.map((name) => {
      const share = chosenShare(name, wanted);
      return share === undefined ? statisticNamed(name as StatisticKey).read(summary) : quantile(share);
    }),
    ...wanted.percents.map((percent) => quantile(percent / 100)),
  ];
}

export function errorsOf({ variance, quantile }: Figures, wanted: WantedFigures, draws: number): number[] {
  return wanted.statistics.map((name) => {
    if (name === 'mean') return Math.sqrt(variance / draws);
    const share = name === 'median' ? 0.5 : chosenShare(name, wanted);
    if (share === undefined) return Number.NaN;
    const away = shareError(share, draws);
    return (quantile(Math.min(1, share + away)) - quantile(Math.max(0, share - away))) / 2;
  });
}

export function shareError(share: number, draws: number) {
  return Math.sqrt((share * (1 - share)) / draws);
}

export const SWEPT_PARTS = 10;
/** A part with fewer effective draws says nothing. */
const LEAST_DRAWS = 5;

export interface SweepInput {
  target: SampledNode;
  /** The target's numbers, where it lies on the number line. */
  numbers?: Float64Array;
  inputs: SampledNode[];
  /** Absent: only the information is asked for. */
  wanted?: WantedFigures;
}

/** Follows the target through the draws of each input, on any worker. */
export function sweepInputs({ target, numbers, inputs, wanted }: SweepInput, { stop }: TaskContext): Sweep[] {
  const { block } = target;
  const informed = informedColumn(target);
  const figures =
    wanted && (numbers ? numericFigures(numbers, target, wanted) : stateShares(informed, block));
  return inputs.map((input) => {
    stop.check();
    const { bits } = pairInformation(informedColumn(input), informed, block);
    if (!figures) return { bits, points: [] };
    const { parts, of } = categoriesOf(input, { bins: SWEPT_PARTS, between: wanted!.between });
    const draws = effectiveDraws(of, parts.length, block);
    const found = figures(of, draws);
    const labels = categoryLabels(parts);
    const means = meansIn(input, of, parts);
    const points = parts.flatMap((part, i) =>
      draws[i] >= LEAST_DRAWS ? [{ label: labels[i], x: placeOf(part), mean: means[i], ...found[i] }] : [],
    );
    return { bits, points };
  });
}

/** The number that stands for a part; none for a name. */
export function placeOf(part: Category): number | undefined {
  if ('mid' in part) return part.mid;
  const value = Number(part.label);
  return part.label.trim() && Number.isFinite(value) ? value : undefined;
}

/** The mean of a node's draws in each of its ranges; nothing for a state or a whole number. */
function meansIn({ drawn, block }: SampledNode, of: Int16Array, parts: readonly Category[]) {
  if (!parts.some((part) => 'mid' in part)) return [];
  const weights = new Float64Array(parts.length);
  const sums = new Float64Array(parts.length);
  for (let i = 0; i < of.length; i++) {
    const value = drawn.column[i];
    if (of[i] < 0 || !Number.isFinite(value)) continue;
    const weight = block.weights ? block.weights[i] : 1;
    weights[of[i]] += weight;
    sums[of[i]] += weight * value;
  }
  return Array.from(sums, (sum, part) => (weights[part] > 0 ? sum / weights[part] : undefined));
}

type Block = Pick<SampledNode['block'], 'weights'>;

/** How many draws of equal weight each part is worth; none where hardly any weight is left. */
export function effectiveDraws(of: ArrayLike<number>, count: number, { weights }: Block): number[] {
  const sums = new Float64Array(count);
  const squares = new Float64Array(count);
  for (let i = 0; i < of.length; i++) {
    const weight = weights ? weights[i] : 1;
    if (of[i] < 0) continue;
    sums[of[i]] += weight;
    squares[of[i]] += weight * weight;
  }
  const least = RULED_OUT * sums.reduce((all, sum) => all + sum, 0);
  return Array.from(sums, (sum, part) => (sum > least ? (sum * sum) / squares[part] : 0));
}

/** The target's figures in each part of an input, which rests on so many draws. */
type PartFigures = (of: Int16Array, draws: readonly number[]) => Pick<SweepPoint, 'figures' | 'errors'>[];

function numericFigures(
  numbers: Float64Array,
  { type, block: { weights } }: SampledNode,
  wanted: WantedFigures,
): PartFigures {
  const whole = type === 'IntegerInterval';
  // In ascending order once, so that no part needs sorting.
  const { values, order } = orderedDraws(numbers, weights);
  return (of, draws) => {
    const sizes = new Uint32Array(draws.length);
    for (const position of order) if (of[position] >= 0) sizes[of[position]]++;
    const parts = Array.from(sizes, (size) => ({
      values: new Float64Array(size),
      upTo: new Float64Array(size),
      size: 0,
      sum: 0,
    }));
    order.forEach((position, i) => {
      const part = parts[of[position]];
      if (!part) return;
      part.sum += weights ? weights[position] : 1;
      part.values[part.size] = values[i];
      part.upTo[part.size++] = part.sum;
    });
    return parts.map(({ values: own, upTo, sum }, i) => {
      for (let at = 0; at < upTo.length; at++) upTo[at] /= sum;
      const sorted = { values: own, upTo, missing: 0 };
      const law = {
        ...momentsOf(own, upTo),
        quantile: (share: number) => drawsQuantile(sorted, share, whole),
      };
      return { figures: figuresOf(law, wanted), errors: errorsOf(law, wanted, draws[i]) };
    });
  };
}

/** Of finite values alone. */
function momentsOf(values: Float64Array, upTo: Float64Array) {
  let [weight, mean, squares] = [0, 0, 0];
  for (let i = 0; i < values.length; i++) {
    const share = upTo[i] - (i ? upTo[i - 1] : 0);
    if (!(share > 0) || !Number.isFinite(values[i])) continue;
    weight += share;
    const step = values[i] - mean;
    mean += (share / weight) * step;
    squares += share * step * (values[i] - mean);
  }
  return weight > 0 ? { mean, variance: squares / weight } : { mean: Number.NaN, variance: Number.NaN };
}

function stateShares(target: InformedColumn, { weights }: Block): PartFigures {
  const states = target.parts.length;
  return (of, draws) => {
    const rows = draws.map(() => new Array<number>(states).fill(0));
    const sums = new Float64Array(draws.length);
    for (let i = 0; i < of.length; i++) {
      if (of[i] < 0 || target.of[i] < 0) continue;
      const weight = weights ? weights[i] : 1;
      rows[of[i]][target.of[i]] += weight;
      sums[of[i]] += weight;
    }
    return rows.map((row, part) => {
      const figures = row.map((share) => share / sums[part]);
      return { figures, errors: figures.map((share) => shareError(share, draws[part])) };
    });
  };
}

/** A state of which findings leave less is no possible value: what tables say of it are remains of rounding. */
export const RULED_OUT = 1e-9;

/** The target's figures in each part of an input, from their joint table: the input's parts stand side by side. */
export function tablePoints(
  table: Float64Array,
  parts: Omit<SweepPoint, 'figures'>[],
  figures: (shares: Float64Array) => number[],
): SweepPoint[] {
  return parts.flatMap((part, place) => {
    const column = table.filter((_, cell) => cell % parts.length === place);
    const sum = column.reduce((a, b) => a + b, 0);
    return sum > RULED_OUT ? [{ ...part, figures: figures(column.map((share) => share / sum)) }] : [];
  });
}
