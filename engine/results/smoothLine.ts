import type { CurvePoint } from '../../common/document/resultTypes';
import { joinedLines } from '../../common/results/lawPicture';
import { firstAbove } from './ascending';
import { evenReadings, type SortedDraws, shareOfPlaces } from './sortedDraws';

/** Draws are read at so many even shares. */
const READINGS = 200;

/**
 * The density behind draws, as a line: over each of some even shares a bell, as wide as its neighbours are apart. One width
 * for all would hide a narrow hump, or make many of a wide one. `worth`: so many draws of equal weight tell as much; `trust`:
 * less for a smoother line.
 */
export function smoothLine(draws: SortedDraws, worth: number, trust = 1): CurvePoint[] {
  const { length } = draws.values;
  const near = Math.round((2 + Math.log10(Math.max(1000, length))) * Math.max(1, length / worth));
  const stretches = apart(draws, near);
  return joinedLines(
    stretches.map((each) => {
      const share = stretches.length > 1 ? shareOfPlaces(draws, ...each) : 1;
      return stretchLine(partOf(draws, each), share * worth * trust, share);
    }),
  );
}

type Stretch = readonly [first: number, end: number];

/**
 * Where nothing lies over a much longer way than between the draws on either side, there is nothing. `near`: so many draws
 * show how close they lie; among more of them, chance leaves larger gaps.
 */
function apart({ values }: SortedDraws, near: number): Stretch[] {
  const starts = [0];
  for (let i = near; i + near < values.length; i++) {
    const gap = values[i] - values[i - 1];
    const before = values[i - 1] - values[i - near];
    const after = values[i + near - 1] - values[i];
    if (gap <= before && gap <= after) continue;
    const isGap = gap > 1.2 * before && gap > 1.2 * after && gap * gap > 60 * before * after;
    if (isGap || isCliff(values, i, near)) starts.push(i);
  }
  return starts.map((first, i) => [first, starts[i + 1] ?? values.length]);
}

/** Where draws that lie close and even are followed by far rarer ones, one law ends and another goes on. */
function isCliff(values: Float64Array, i: number, near: number): boolean {
  const gap = values[i] - values[i - 1];
  const width = (from: number, to: number) => Math.abs(values[from] - values[to]) || Infinity;
  const [before, after] = [width(i - 1, i - 1 - 2 * near), width(i, i + 2 * near)];
  const isEnd = (close: number, further: number, far: number) =>
    gap > close && far > CLIFF * close && far < Infinity && further < 4 * close;
  return (
    isEnd(before, width(i - 1 - 2 * near, i - 1 - 4 * near), after) ||
    isEnd(after, width(i + 2 * near, i + 4 * near), before)
  );
}

const CLIFF = 40;

function partOf(draws: SortedDraws, [first, end]: Stretch): SortedDraws {
  const { values, upTo } = draws;
  if (!first && end === values.length) return draws;
  const before = first && upTo ? upTo[first - 1] : 0;
  const share = shareOfPlaces(draws, first, end);
  return {
    values: values.subarray(first, end),
    ...(upTo && { upTo: upTo.subarray(first, end).map((each) => (each - before) / share) }),
    missing: 0,
  };
}

function stretchLine(draws: SortedDraws, worth: number, total: number): CurvePoint[] {
  const { values } = draws;
  const [first, last] = [values[0], values[values.length - 1]];
  if (!(last > first)) return [];
  const count = Math.min(READINGS, values.length);
  const at = evenReadings(draws, count);
  let widths = bellWidths(at, Math.max(1, worth));
  const ends = () => [endOf(draws, widths[0], 1), endOf(draws, widths[count - 1], -1)] as const;
  const [rises, risesAtEnd] = ends().map((end) => isSingular(end, worth));
  if (rises || risesAtEnd) widths = bellWidths(at, Math.max(1, worth), rises, risesAtEnd);
  const [atStart, atEnd] = ends().map(foldOf);
  const places = Float64Array.from(placesBetween(first, last, at, widths));
  const heights = new Float64Array(places.length);
  /** `way` and `shift` fold the line over at an end. */
  const addBell = (i: number, share: number, way = 1, shift = 0) => {
    const [middle, width] = [shift + way * at[i], widths[i]];
    const top = ((15 / 16) * share * total) / width / count;
    const end = middle + width;
    for (let k = firstAbove(places, middle - width); k < places.length && places[k] < end; k++) {
      const part = (shift + way * places[k] - at[i]) / width;
      heights[k] += top * (1 - part * part) ** 2;
    }
  };
  for (let i = 0; i < count; i++) {
    addBell(i, 1);
    if (at[i] - widths[i] < first) addBell(i, atStart, -1, 2 * first);
    if (at[i] + widths[i] > last) addBell(i, atEnd, -1, 2 * last);
  }
  return Array.from(places, (x, i) => [x, Math.max(0, heights[i])]);
}

/** The shares of the draws in the last half of a bell, and in the half before. */
interface End {
  outer: number;
  inner: number;
}

const SINGULAR = 1.7;

/** Towards an end where the density rises without end, draws lie closer and closer: more than chance lets them. */
function isSingular({ outer, inner }: End, worth: number) {
  return outer > SINGULAR * inner && worth * (outer - inner) ** 2 > 16 * (outer + inner);
}

/** The more draws, the fewer of the readings on either side does a bell reach. `atStart`, `atEnd`: it rises there. */
function bellWidths(at: Float64Array, worth: number, atStart = false, atEnd = false): Float64Array {
  const last = at.length - 1;
  const near = Math.min(last, Math.max(3, Math.round((at.length / 2) * worth ** -0.2)));
  // The farther side may lie beyond a gap.
  const reachOf = (i: number, count: number) =>
    Math.min(
      i - count >= 0 ? at[i] - at[i - count] : Infinity,
      i + count <= last ? at[i + count] - at[i] : Infinity,
    );
  const size = at[last] - at[0];
  const reaches = at.map((_, i) => {
    const outward = Math.min(atStart ? i : near, atEnd ? last - i : near);
    const reach = reachOf(i, Math.max(1, Math.min(near, outward)));
    return Math.max(reach < Infinity ? reach : size, 1e-9 * size);
  });
  const logs = reaches.map((reach) => Math.log(reach));
  const usual = logs.reduce((sum, log) => sum + log, 0) / at.length;
  const isRising = atStart || atEnd;
  return reaches.map((reach, i) => {
    if (isRising) return 1.6 * reach;
    const third = reachOf(i, Math.min(3, last));
    return Math.max(1.6 * Math.exp(0.7 * logs[i] + 0.3 * usual), third < Infinity ? 1.8 * third : 0);
  });
}

function endOf(draws: SortedDraws, width: number, way: 1 | -1): End {
  const { values } = draws;
  const end = way > 0 ? values[0] : values[values.length - 1];
  const shareWithin = (reach: number) => {
    const upTo = shareOfPlaces(draws, 0, firstAbove(values, end + way * reach));
    return way > 0 ? upTo : 1 - upTo;
  };
  const outer = shareWithin(width / 2);
  return { outer, inner: shareWithin(width) - outer };
}

/**
 * How much of what passes an end is folded back: all where the draws end at once, as those of an even law; none where they
 * thin out, and less than none where they do so quickly.
 */
const foldOf = ({ outer, inner }: End) =>
  inner > 0 ? Math.min(1, Math.max(-1, 6 * (outer / inner) - 3.2)) : 1;

/** Close enough for each bell: on a long way between readings, ever farther apart from either end. */
function placesBetween(first: number, last: number, at: Float64Array, widths: Float64Array): number[] {
  const places = [first];
  for (let i = 0; i <= at.length; i++) {
    const next = i < at.length ? at[i] : last;
    const from = places[places.length - 1];
    const step = Math.min(widths[Math.max(0, i - 1)], widths[Math.min(at.length - 1, i)]) / 6;
    if (next - from < step / 2 && i < at.length) continue;
    const start = places.length;
    // So close that there is no number between them, they have no step.
    for (let x = step; x > 0 && x < (next - from) / 2; x += Math.max(step, x / 4)) places.push(from + x);
    for (let k = places.length - 1; k >= start; k--) places.push(next - (places[k] - from));
    if (next > from) places.push(next);
  }
  return places;
}
