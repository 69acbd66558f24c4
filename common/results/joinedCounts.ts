import type { ResultValue } from '../document/resultTypes';

/** So few numbers are read one by one. */
const FEW_VALUES = 12;
/** Fewer bars would hide the shape. */
const LEAST_BARS = 5;
/** More whole numbers come in ranges already. */
const MOST_VALUES = 1000;
/** The difference of two counts, squared and in units of what chance makes, that is no chance. */
const JUMP = 12;
/** At the first and the last number there is often a real one, and less room for chance. */
const JUMP_AT_END = 8;
/** So many of their standard deviations, or nearly, may all counts together lie from what they are joined to. */
const CHANCE = 10;

/**
 * Whole numbers that were drawn only a few times each, joined with their neighbours as far as these differ by chance. What
 * stands out stays by itself, and where the law has a shape inside of the bars, such as even numbers only, all do.
 */
export function joinedCounts(values: readonly ResultValue[], draws: number): readonly ResultValue[] {
  const shares = new Map(values.map(({ label, value }) => [Number(label), value]));
  const numbers = [...shares.keys()];
  const [first, last] = [Math.min(...numbers), Math.max(...numbers)];
  const span = last - first + 1;
  if (!numbers.every(Number.isInteger) || span > MOST_VALUES || span <= FEW_VALUES) return values;
  const counts = Array.from({ length: span }, (_, i) => draws * (shares.get(first + i) ?? 0));
  const stretches = evenStretches(counts);
  const joined = stretches.flatMap(([from, to]) => (to - from > 1 ? counts.slice(from, to) : []));
  const total = sum(joined);
  // The count of the number at which a draw usually lies, without that draw.
  const usual = total > 0 ? sum(joined.map((count) => count * count)) / total - 1 : 0;
  // Scott's rule: wide enough for chance to make no hills, and no wider than a smooth law allows.
  const width = Math.min(Math.round(total ** (2 / 3) / Math.max(usual, 1)), Math.floor(span / LEAST_BARS));
  if (width < 2 || !joined.length) return values;
  const bars = stretches.flatMap(([from, to]) => {
    const parts = Math.max(1, Math.round((to - from) / width));
    const ends = Array.from({ length: parts + 1 }, (_, i) => from + Math.round((i * (to - from)) / parts));
    return ends.slice(1).map((end, i) => ({ start: ends[i], own: counts.slice(ends[i], end) }));
  });
  if (isUneven(bars.map(({ own }) => own))) return values;
  return bars.map(({ start, own }) => {
    const from = first + start;
    const label = own.length > 1 ? `${from} - ${from + own.length - 1}` : String(from);
    return { label, value: sum(own) / draws };
  });
}

/** From one jump between neighbours to the next. */
function evenStretches(counts: readonly number[]): [from: number, to: number][] {
  const isJump = (i: number) => {
    const limit = i === 1 || i === counts.length - 1 ? JUMP_AT_END : JUMP;
    return (counts[i] - counts[i - 1]) ** 2 > limit * (counts[i] + counts[i - 1]);
  };
  const starts = counts.flatMap((_, i) => (i === 0 || isJump(i) ? [i] : []));
  return starts.map((from, i) => [from, starts[i + 1] ?? counts.length]);
}

/** Whether the counts, taken together, lie further from the means of their bars than chance lets them. */
function isUneven(bars: readonly number[][]): boolean {
  const filled = bars.filter((counts) => sum(counts) > 0);
  const free = sum(filled.map(({ length }) => length - 1));
  const deviations = filled.map((counts) => {
    const mean = sum(counts) / counts.length;
    return sum(counts.map((count) => (count - mean) ** 2)) / mean;
  });
  return sum(deviations) > free + CHANCE * Math.sqrt(free);
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
