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

/**
 * Whole numbers that were drawn only a few times each, joined with their neighbours as far as these differ by chance. What
 * stands out stays by itself, and where the law has a shape from number to number, such as even ones only, all do.
 */
export function joinedCounts(values: readonly ResultValue[], draws: number): readonly ResultValue[] {
  const shares = new Map(values.map(({ label, value }) => [Number(label), value]));
  const numbers = [...shares.keys()];
  const [first, last] = [Math.min(...numbers), Math.max(...numbers)];
  const span = last - first + 1;
  if (!numbers.every(Number.isInteger) || span > MOST_VALUES || span <= FEW_VALUES) return values;
  const counts = Array.from({ length: span }, (_, i) => draws * (shares.get(first + i) ?? 0));
  const even = evenStretches(counts).filter(([from, to]) => to - from > 1);
  if (even.some(([from, to]) => isRough(counts.slice(from, to)))) return values;

  const joined = even.flatMap(([from, to]) => counts.slice(from, to));
  const total = sum(joined);
  // The count of the number at which a draw usually lies, without that draw.
  const usual = total > 0 ? sum(joined.map((count) => count * count)) / total - 1 : 0;
  // Scott's rule: wide enough for chance to make no hills, and no wider than a smooth law allows.
  const width = Math.min(Math.round(total ** (2 / 3) / Math.max(usual, 1)), Math.floor(span / LEAST_BARS));
  if (width < 2 || !even.length) return values;
  return evenStretches(counts).flatMap(([from, to]) => {
    const bars = Math.max(1, Math.round((to - from) / width));
    return Array.from({ length: bars }, (_, i) => {
      const [start, end] = [i, i + 1].map((bar) => from + Math.round((bar * (to - from)) / bars));
      const label = end - start > 1 ? `${first + start} - ${first + end - 1}` : String(first + start);
      return { label, value: sum(counts.slice(start, end)) / draws };
    });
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

/** Whether the counts, taken together, lie further from the middle of their neighbours than chance lets them. */
function isRough(counts: readonly number[]): boolean {
  const deviations = counts.slice(1, -1).flatMap((count, i) => {
    const [before, after] = [counts[i], counts[i + 2]];
    const expected = (2 * count + before + after) / 4;
    return expected > 0 ? [(count - (before + after) / 2) ** 2 / (1.5 * expected)] : [];
  });
  return sum(deviations) > deviations.length + 8 * Math.sqrt(deviations.length);
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
