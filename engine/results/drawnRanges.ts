import type { NodeResult, ResultValue } from '../../common/document/resultTypes';
import { keptFor } from '../../common/lists/keptFor';
import { firstAbove } from './ascending';
import { drawShare, drawsQuantile, type SortedDraws, shareOfPlaces } from './sortedDraws';

/** Up to so many distinct values are told one by one. */
const TOLD_SINGLY = 50;
const MOST_VALUES = 1000;
/** A repeated value with this share of the draws is a point of its own among ranges. */
const POINT_SHARE = 0.01;

type Values = Pick<NodeResult, 'resultValues' | 'compacted'>;

/** Sampled values as a reader of results gets them: distinct values with their counts, else ranges. */
export function drawnValues(
  sorted: SortedDraws,
  { whole, effective }: { whole: boolean; effective: number },
): Values {
  const draws = whole ? sorted : withoutRounding(sorted);
  const distinct = distinctValues(draws, whole ? Infinity : TOLD_SINGLY);
  if (!distinct) return { resultValues: ranges(draws, effective) };
  const { values, shares } = distinct;
  const counts = wholeCounts(shares, draws.values.length);
  const told = values.map((value, i) => ({ value, count: counts[i] })).filter(({ count }) => count > 0);
  const entries = told.map(({ value, count }) => ({
    label: String(value),
    value: count / draws.values.length,
  }));
  if (entries.length <= MOST_VALUES) return { resultValues: entries };
  const grouped = wholeRanges(draws, told, effective);
  return { resultValues: grouped, compacted: { values: entries.length, bins: grouped.length } };
}

/** What formulas leave of one and the same value differs by less than this part of the values' size. */
const ROUNDING = 1e-12;
/** The values beside it are so much further away: others lie close because many magnitudes are possible. */
const APART = 1000;

/** The draws with values that differ by rounding alone as one. */
export const withoutRounding = keptFor((draws: SortedDraws): SortedDraws => {
  const { values } = draws;
  const size = Math.max(...[0.005, 0.995].map((share) => Math.abs(drawsQuantile(draws, share))));
  if (!Number.isFinite(size)) return draws;
  const isApart = (i: number) =>
    i === 0 || i === values.length || !(values[i] - values[i - 1] <= APART * ROUNDING * size);
  let told = values;
  for (let from = 0, to = 0; from < values.length; from = to) {
    while (to < values.length && !(values[to] - values[from] > ROUNDING * size)) to++;
    if (values[to - 1] === values[from] || !Number.isFinite(values[from])) continue;
    if (!isApart(from) || !isApart(to)) continue;
    const lengthOf = (value: number) => String(value).length;
    const alike = [...new Set(values.subarray(from, to))];
    if (told === values) told = values.slice();
    told.fill(
      alike.reduce((a, b) => (lengthOf(b) < lengthOf(a) ? b : a)),
      from,
      to,
    );
  }
  return told === values ? draws : { ...draws, values: told };
});

interface ToldValue {
  value: number;
  count: number;
}

/** Even ranges of whole numbers, between the values that many draws share. */
function wholeRanges(draws: SortedDraws, told: readonly ToldValue[], effective: number): ResultValue[] {
  const total = draws.values.length;
  const finite = told.filter(({ value }) => Number.isFinite(value));
  const [least, greatest] = [finite[0].value, finite[finite.length - 1].value];
  const [from, to] = [0.005, 0.995].map((share) =>
    Math.min(greatest, Math.max(least, drawsQuantile(draws, share, true))),
  );
  const size = Math.max(1, Math.ceil((to - from + 1) / innerRanges(effective)));
  const groups: { lower: number; upper: number; count: number }[] = [];
  /** Where the next range may begin. */
  let free = -Infinity;
  for (const { value, count } of told) {
    const open = groups.at(-1);
    if (!Number.isFinite(value) || (count > 2 && count >= POINT_SHARE * total)) {
      if (open && open.upper >= value) open.upper = value - 1;
      groups.push({ lower: value, upper: value, count });
      free = value + 1;
    } else if (open && value <= open.upper) open.count += count;
    else {
      // One range at either side holds all that lies far out.
      const start =
        value < from ? value : value > to ? value : from + size * Math.floor((value - from) / size);
      const end = value < from ? from - 1 : value > to ? Infinity : start + size - 1;
      groups.push({ lower: Math.max(start, free), upper: end, count });
    }
  }
  return groups.map(({ lower, upper, count }) => ({
    label: rangeLabel(lower, Number.isFinite(lower) ? Math.min(upper, greatest) : upper),
    value: count / total,
  }));
}

function innerRanges(effective: number): number {
  return Math.round(Math.min(60, Math.max(20, 2 * effective ** (1 / 3)))) - 2;
}

export function rangeLabel(lower: number, upper: number): string {
  return lower === upper ? String(lower) : `${lower} - ${upper}`;
}

/** Nothing when there are more than `most`. */
export function distinctValues(draws: SortedDraws, most = Infinity) {
  const values: number[] = [];
  const shares: number[] = [];
  for (let i = 0; i < draws.values.length; ) {
    const value = draws.values[i];
    if (values.length === most) return undefined;
    let share = 0;
    for (; i < draws.values.length && draws.values[i] === value; i++) share += drawShare(draws, i);
    values.push(value);
    shares.push(share);
  }
  return { values, shares };
}

/** Shares as counts that add up to `total`: the largest remainders are rounded up. */
function wholeCounts(shares: number[], total: number): number[] {
  const exact = shares.map((share) => share * total);
  const counts = exact.map((count) => Math.floor(count + 1e-6));
  const missing = total - counts.reduce((sum, count) => sum + count, 0);
  const byRemainder = exact
    .map((count, i) => ({ i, rest: count - counts[i] }))
    .sort((a, b) => b.rest - a.rest || a.i - b.i);
  for (const { i } of byRemainder.slice(0, Math.max(0, missing))) counts[i]++;
  return counts;
}

/** Even ranges over the middle 99 %, one more on each side, and the values that many draws share. */
function ranges(draws: SortedDraws, effective: number): ResultValue[] {
  const { values } = draws;
  const finite = { first: 0, last: values.length - 1 };
  while (values[finite.first] === -Infinity) finite.first++;
  while (values[finite.last] === Infinity) finite.last--;
  const [least, greatest] = [values[finite.first], values[finite.last]];
  const count = innerRanges(effective);
  const inside = (x: number) => Math.min(greatest, Math.max(least, x));
  let [from, to] = [inside(drawsQuantile(draws, 0.005)), inside(drawsQuantile(draws, 0.995))];
  if (!(to > from)) [from, to] = [least, greatest];
  // The whole width may be too large for a number.
  const width = to / count - from / count;
  const even = [...Array.from({ length: count }, (_, i) => from + i * width), to];

  const points = repeatedValues(draws).heaps.filter(
    ({ value, share }) => share >= POINT_SHARE || !Number.isFinite(value),
  );
  const edges = [
    ...new Set([least, ...even, ...points.map(({ value }) => value).filter(Number.isFinite), greatest]),
  ];
  edges.sort((a, b) => a - b);
  const entries: ResultValue[] = [];
  // Draws that weigh alike are counted, which leaves no rounding behind.
  const exact = (share: number) => (draws.upTo ? share : Math.round(share * values.length) / values.length);
  const add = (lower: number, upper: number, share: number) => {
    if (exact(share) > 0) entries.push({ label: rangeLabel(lower, upper), value: exact(share) });
  };
  let next = 0;
  const pointAt = (value: number) => {
    const point = points.find((each) => each.value === value);
    if (!point) return;
    while (values[next] === value) next++;
    add(value, value, point.share);
  };
  pointAt(-Infinity);
  edges.forEach((edge, i) => {
    pointAt(edge);
    const end = edges[i + 1];
    if (end === undefined) return;
    const first = next;
    next = firstAbove(values, end);
    // A value on an edge belongs to the range above it, the greatest to the last.
    if (i < edges.length - 2 || points.some(({ value }) => value === end))
      while (values[next - 1] === end) next--;
    add(edge, end, shareOfPlaces(draws, first, next));
  });
  pointAt(Infinity);
  return entries;
}

/** Less than this share of the draws makes no heap. */
const HEAP = 0.005;

/** The values that many draws have, and infinite ones; how many values there are, and how many of them only one draw has. */
export const repeatedValues = keptFor((draws: SortedDraws) => {
  const { values } = draws;
  const heaps: { value: number; share: number }[] = [];
  let [alone, distinct] = [0, 0];
  for (let i = 0; i < values.length; ) {
    const start = i;
    const value = values[start];
    while (i < values.length && values[i] === value) i++;
    distinct++;
    if (i === start + 1) alone++;
    const isEndless = Math.abs(value) === Infinity;
    if (i <= start + 2 && !isEndless) continue;
    let share = 0;
    for (let k = start; k < i; k++) share += drawShare(draws, k);
    if (share >= HEAP || isEndless) heaps.push({ value, share });
  }
  return { heaps, distinct, alone };
});
