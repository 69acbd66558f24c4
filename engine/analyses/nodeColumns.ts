import { isLabelType } from '../../common/document/nodeTypeClasses';
import type { ReadNode } from '../calculation/caseForAnalyses';
import { stateNumbers } from '../expressions/stateNumbers';
import { sortedByDigits } from '../results/ascending';
import { drawsQuantile, type SortedDraws } from '../results/sortedDraws';
import { sharedColumn } from '../work/sharedColumns';

/** The type lies on the number line, whether the node has ranges as states or none. */
export function isNumeric({ type }: Pick<ReadNode, 'type'>): boolean {
  return type === 'ContinuousInterval' || type === 'IntegerInterval';
}

/** What kind of values a node has. */
export function scaleOf(node: ReadNode): 'continuous' | 'ranked' | 'labelled' {
  return isNumeric(node) ? 'continuous' : isLabelType(node.type) ? 'labelled' : 'ranked';
}

/** The number of each draw; nothing for a node with names. */
export function numbersOf({ model, drawn }: ReadNode): Float64Array | undefined {
  if (drawn.numbers || !drawn.states) return drawn.numbers ?? drawn.column;
  const numbers = stateNumbers(model);
  if (!numbers) return undefined;
  const out = sharedColumn(drawn.column.length);
  for (let i = 0; i < out.length; i++) out[i] = numbers[drawn.column[i]];
  return out;
}

/** The draws by their numbers, also of a node that has states, where these are known. */
export function drawnOnLine({ drawn }: Pick<ReadNode, 'drawn'>): ReadNode['drawn'] {
  return drawn.numbers ? { column: drawn.numbers } : drawn;
}

/** Draws in the order of their numbers, those without a value left out. */
export interface Ordered extends Required<Pick<SortedDraws, 'values' | 'upTo'>> {
  /** Where each stands in the column. */
  order: Uint32Array;
}

export function orderedDraws(column: Float64Array, weights?: Float64Array): Ordered {
  const { values, order } = sortedByDigits(column);
  const upTo = new Float64Array(values.length);
  const kept = new Uint32Array(values.length);
  let count = 0;
  let sum = 0;
  for (let i = 0; i < values.length; i++) {
    const weight = weights ? weights[order[i]] : 1;
    if (!(weight > 0) || Number.isNaN(values[i])) continue;
    sum += weight;
    values[count] = values[i];
    kept[count] = order[i];
    upTo[count++] = sum;
  }
  for (let i = 0; i < count; i++) upTo[i] /= sum;
  return { values: values.subarray(0, count), upTo: upTo.subarray(0, count), order: kept.subarray(0, count) };
}

/** Parts of a node's values: its states, its whole numbers where there are few, else ranges that are equally probable. */
export interface Categories {
  parts: Category[];
  /** The part of each draw; -1 for none. */
  of: Int16Array;
}

/** `mid`: half of the draws between the two ends lie below it. */
export type Category = { label: string } | { lo: number; hi: number; mid: number };

interface CategoryOptions {
  /** Ranges of a node without states. */
  bins: number;
  /** Only values between these quantiles count. */
  between?: [lower: number, upper: number];
}

export function categoriesOf(
  { drawn, type, block }: Pick<ReadNode, 'drawn' | 'type' | 'block'>,
  { bins, between = [0, 1] }: CategoryOptions,
  known?: Ordered,
): Categories {
  const { column, states } = drawn;
  const of = new Int16Array(new SharedArrayBuffer(2 * column.length)).fill(-1);
  if (states) {
    for (let i = 0; i < of.length; i++) if (column[i] >= 0) of[i] = column[i];
    return { parts: states.map((label) => ({ label })), of };
  }
  const ordered = known ?? orderedDraws(column, block.weights);
  const { values, order } = ordered;
  if (!values.length) return { parts: [], of };
  const quantile = (share: number) =>
    share <= 0
      ? values[0]
      : share >= 1
        ? values[values.length - 1]
        : drawsQuantile({ ...ordered, missing: 0 }, share, type === 'IntegerInterval');
  const [lower, upper] = between.map(quantile);
  const distinct = type === 'IntegerInterval' && distinctUpTo(values, lower, upper, bins);
  const ends = distinct || cutsBetween(quantile, between, bins);
  /** Where each part begins in the order. */
  const starts = ends.map(() => -1);
  let part = 0;
  let last = 0;
  for (let i = 0; i < values.length; i++) {
    if (values[i] < lower || values[i] > upper) continue;
    while (values[i] > ends[part] && part < ends.length - 1) part++;
    if (starts[part] < 0) starts[part] = i;
    of[order[i]] = part;
    last = i + 1;
  }
  const step = type === 'IntegerInterval' ? 1 : 0;
  const parts = ends.map((end, i): Category => {
    if (distinct) return { label: String(end) };
    const next = starts.slice(i + 1).find((start) => start >= 0) ?? last;
    return { lo: i ? ends[i - 1] + step : lower, hi: end, mid: middleOf(ordered, starts[i], next) };
  });
  return { parts, of };
}

/** The value that halves the weight of some draws in order. */
function middleOf({ values, upTo }: Ordered, from: number, to: number) {
  if (from < 0) return Number.NaN;
  const goal = ((from ? upTo[from - 1] : 0) + upTo[to - 1]) / 2;
  let i = from;
  while (i < to - 1 && upTo[i] < goal) i++;
  return values[i];
}

/** The different values, unless there are more than `most`. */
function distinctUpTo(values: Float64Array, lower: number, upper: number, most: number) {
  const found: number[] = [];
  for (const value of values) {
    if (value < lower || value > upper || value === found[found.length - 1]) continue;
    if (found.push(value) > most) return undefined;
  }
  return found;
}

/** The upper ends of the ranges; those that many equal values make one are merged. */
function cutsBetween(quantile: (share: number) => number, [from, to]: [number, number], bins: number) {
  const ends = Array.from({ length: bins }, (_, i) => quantile(from + ((i + 1) * (to - from)) / bins));
  return [...new Set(ends)];
}

/** How parts are called: ranges with as many digits as tell them apart. */
export function categoryLabels(parts: readonly Category[]): string[] {
  const widths = parts
    .flatMap((part) => ('label' in part ? [] : [part.hi - part.lo]))
    .filter((width) => width > 0 && width < Infinity)
    .sort((a, b) => a - b);
  const digit = 10 ** (Math.floor(Math.log10(widths[widths.length >> 1] ?? 1)) - 2);
  const rounded = (value: number) => Number((Math.round(value / digit) * digit).toPrecision(12)) + 0;
  return parts.map((part) => {
    if ('label' in part) return part.label;
    const { lo, hi } = part;
    if (lo === -Infinity) return `≤ ${rounded(hi)}`;
    if (hi === Infinity) return `≥ ${rounded(lo)}`;
    return lo === hi ? String(lo) : `${rounded(lo)} - ${rounded(hi)}`;
  });
}

/** How much weight lies in each pair of parts, the second ones side by side. */
export function countedTable(rows: Categories, columns: Categories, weights?: Float64Array): Float64Array {
  const size = columns.parts.length;
  const table = new Float64Array(rows.parts.length * size);
  const [first, second] = [rows.of, columns.of];
  for (let i = 0; i < first.length; i++) {
    if (first[i] >= 0 && second[i] >= 0) table[first[i] * size + second[i]] += weights ? weights[i] : 1;
  }
  return table;
}
