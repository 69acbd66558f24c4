import type { Node, NodeType } from '../../../common/document/documentTypes';
import { isNumericNodeType } from '../../../common/document/nodeTypeClasses';
import type { MixtureComponent, NodeResult, SummaryStatistics } from '../../../common/document/resultTypes';
import { isComputed } from '../../../common/results/isComputed';
import type { LawBins, NormalLaw, NormalMixtureLaw } from '../../../common/routes/dynamicTypes';
import { labelRange } from './numberResults';
import { stepNumberText } from './stepPlanNodes';

interface SingleLaw {
  family: string;
  params: number[];
}

/** A gridded law is no function of the expression language. */
const TABULATED = 'Tabulated';

/** The one law of an exact result; a point mass is a Normal without variance. */
export function exactSingleLaw(result: NodeResult | null | undefined): SingleLaw | null {
  const components = exactComponents(result);
  if (components?.length !== 1 || isTruncated(components[0])) return null;
  const { family, params } = components[0];
  if (!params?.length || !params.every(Number.isFinite) || family === TABULATED) return null;
  return family === 'Atom' ? { family: 'Normal', params: [params[0], 0] } : { family, params };
}

/** The exact result as Normals and point masses: one is a plain Normal, several also keep their mixture. */
export function exactNormalMixture(
  result: NodeResult | null | undefined,
): { mean: number; variance: number; law?: NormalMixtureLaw } | null {
  const parts = exactComponents(result)?.map(normalComponent);
  if (!parts?.length || parts.includes(null)) return null;
  const normals = parts as { mean: number; variance: number; weight: number }[];
  if (normals.length === 1) return { mean: normals[0].mean, variance: normals[0].variance };

  const total = normals.reduce((sum, { weight }) => sum + weight, 0) || 1;
  const weights = normals.map(({ weight }) => weight / total);
  const average = (figures: number[]) => figures.reduce((sum, figure, i) => sum + weights[i] * figure, 0);
  const mean = average(normals.map((each) => each.mean));
  const variance = average(normals.map((each) => each.variance + (each.mean - mean) ** 2));
  const law: NormalMixtureLaw = {
    form: 'mixture',
    weights,
    means: normals.map((each) => [each.mean]),
    covs: normals.map((each) => [[each.variance]]),
  };
  return { mean, variance, law };
}

function exactComponents(result: NodeResult | null | undefined): MixtureComponent[] | null {
  const { exact, exactForm } = result?.summaryStatistics ?? {};
  if (exact && exactForm?.kind === 'mixture') return exactForm.components;
  const value = singleValue(result);
  return value === undefined ? null : [{ family: 'Atom', params: [value], weight: 1 }];
}

/** The one number that the result is, however it was found. */
function singleValue(result: NodeResult | null | undefined): number | undefined {
  const { mean, variance } = result?.summaryStatistics ?? {};
  return variance === 0 && Number.isFinite(mean) ? mean! : undefined;
}

function isTruncated({ truncation }: MixtureComponent) {
  return !!truncation?.some((bound) => bound !== null && Number.isFinite(bound));
}

function normalComponent(component: MixtureComponent) {
  const { family, params, weight } = component;
  const [mean, variance] = family === 'Atom' ? [params[0], 0] : params;
  const normal = (family === 'Atom' || family === 'Normal') && !isTruncated(component);
  return normal && Number.isFinite(mean) && Number.isFinite(variance) && variance >= 0
    ? { mean, variance, weight }
    : null;
}

/** An exact result that holds nothing but single values and even ranges, with empty bins between them. */
export function exactBins(result: NodeResult | null | undefined): LawBins | null {
  const { exact, exactForm } = result?.summaryStatistics ?? {};
  if (!exact || !exactForm) return null;
  const parts =
    exactForm.kind === 'pmf'
      ? exactForm.values.map((x, i): RangeValue => ({ low: x, high: x, value: exactForm.probs[i] }))
      : exactForm.components.map((component): RangeValue => {
          const { family, params, weight } = component;
          const isEven = (family === 'Uniform' || family === 'Atom') && !isTruncated(component);
          const [low, high = low] = isEven ? params : [Number.NaN];
          return { low, high, value: weight };
        });
  const possible = parts.filter(({ value }) => value > 0);
  const isReadable = possible.length > 0 && !possible.some(({ low, high }) => Number.isNaN(low + high));
  return isReadable ? binsOfRanges(possible, 0) : null;
}

interface RangeValue {
  low: number;
  high: number;
  value: number;
}

/** The ranges of a sampled result as one histogram, its probabilities summing to 1. */
export function rangeHistogram(result: NodeResult | null | undefined): LawBins | null {
  const values = result?.resultValues ?? [];
  const ranges = values.flatMap(({ label, value }): RangeValue[] => {
    const range = labelRange(label) ?? (label.trim() && [Number(label), Number(label)]);
    return range && range[0] <= range[1] && value >= 0 ? [{ low: range[0], high: range[1], value }] : [];
  });
  const total = ranges.reduce((sum, { value }) => sum + value, 0);
  if (
    isComputed(result?.summaryStatistics) ||
    values.length < 2 ||
    ranges.length < values.length ||
    !(total > 0)
  )
    return null;
  return binsOfRanges(
    ranges.map((range) => ({ ...range, value: range.value / total })),
    0,
  );
}

/** The ranges and single values of any result as bins, with the probabilities as they are. */
export function rangeBins(result: NodeResult | null | undefined): LawBins | null {
  const ranges = (result?.resultValues ?? []).map(({ label, value }): RangeValue => {
    const [low, high = low] = label.split(' - ').map(Number);
    return { low, high, value };
  });
  const readable = ranges.every(
    ({ low, high, value }) => [low, high, value].every(Number.isFinite) && high >= low,
  );
  if (!readable || !ranges.some(({ value }) => value > 0)) return null;
  return binsOfRanges(
    ranges.map((range) => ({ ...range, value: Math.max(0, range.value) })),
    1e-12,
  );
}

/** Ranges side by side, with an empty bin where they leave a gap; null when they overlap by more than the slack. */
function binsOfRanges(ranges: RangeValue[], slack: number): LawBins | null {
  const sorted = [...ranges].sort((a, b) => a.low - b.low || a.high - b.high);
  const edges = [sorted[0].low];
  const probs: number[] = [];
  for (const { low, high, value } of sorted) {
    const last = edges.at(-1)!;
    if (low < last - slack * Math.max(1, Math.abs(last))) return null;
    if (low > last) {
      edges.push(low);
      probs.push(0);
    }
    edges.push(Math.max(high, last));
    probs.push(value);
  }
  return { edges: edges.map(rounded), probs: probs.map(rounded) };
}

function rounded(value: number) {
  return Number(stepNumberText(value));
}

/** The mean and the variance of a result that has both. */
export function momentsOf(result: NodeResult | null | undefined): { mean: number; variance: number } | null {
  const { mean, variance, standardDeviation }: SummaryStatistics = result?.summaryStatistics ?? {};
  const spread = variance ?? (standardDeviation ?? Number.NaN) ** 2;
  return Number.isFinite(mean) && Number.isFinite(spread)
    ? { mean: mean!, variance: Math.max(0, spread) }
    : null;
}

export function normalLaw({ mean, variance }: { mean: number; variance: number }): NormalLaw {
  return { family: 'Normal', params: [mean, variance] };
}

/** The probability of each of the node's states, summing to 1; null when the result says nothing of them. */
export function stateProbabilities(
  result: NodeResult | null | undefined,
  { configuration: { type, states = [] } }: Node,
): number[] | null {
  const shareOf = new Map(result?.resultValues.map(({ label, value }) => [label, value]));
  const values = states.map((state) => shareOf.get(state) ?? 0);
  const total = values.reduce((sum, value) => sum + value, 0);
  if (!(total > 0)) {
    const number = isNumericNodeType(type) ? singleValue(result) : undefined;
    const place = number === undefined ? -1 : stateOfNumber(type, states, number);
    return place < 0 ? null : states.map((_, state) => Number(state === place));
  }
  return Math.abs(total - 1) <= 1e-12 ? values : values.map((value) => value / total);
}

/** The states of a ranked node share the numbers from 0 to 1 evenly; a number between two belongs to the upper one. */
function stateOfNumber(type: NodeType, states: readonly string[], value: number): number {
  if (type !== 'Ranked') return states.findIndex((state) => Number(state) === value);
  return value >= 0 && value <= 1 ? Math.min(states.length - 1, Math.floor(value * states.length)) : -1;
}
