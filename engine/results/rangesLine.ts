import type { CurvePoint } from '../../common/document/resultTypes';
import { monotoneDensityCurve } from '../../common/results/densityCurves';
import { joinedLines } from '../../common/results/lawPicture';

/** A stretch of values with its probability. */
export interface Range {
  from: number;
  to: number;
  share: number;
}

/** Ranges in which all values are as likely, as steps. */
export function stepLine(ranges: readonly Range[]): CurvePoint[] {
  return joinedLines(
    ranges.map((range) => [
      [range.from, heightOf(range)],
      [range.to, heightOf(range)],
    ]),
  );
}

const ROUNDS = 12;
const PLACES_IN_HALF = 4;

/**
 * The smooth density behind ranges: a line that has the probability of each under it, and no hump that they don't have.
 * Where one even stretch ends and a far lower one begins, it falls at once, as it does at the known `steps`.
 */
export function smoothRanges(told: readonly Range[], steps: ArrayLike<number> = []): CurvePoint[] {
  const known = [...new Set(Array.from(steps))];
  const ranges = withoutDust(known.length ? endingAt(known, told) : told);
  const starts = ranges.flatMap(({ from }, i) =>
    i === 0 || known.includes(from) || isJump(ranges, i) ? [i] : [],
  );
  return joinedLines(starts.map((first, k) => smoothStretch(ranges.slice(first, starts[k + 1]))));
}

/** Of the way to the next step: discretisation ends ranges such a trace beside a step, and has some as narrow as that. */
const TRACE = 1e-9;

function endingAt(steps: readonly number[], ranges: readonly Range[]): Range[] {
  const width = ranges.reduce((sum, { from, to }) => sum + to - from, 0);
  const traces = steps.map((step, i) => {
    const [before = -Infinity, next = Infinity] = [steps[i - 1], steps[i + 1]];
    return TRACE * Math.min(width, step - before, next - step);
  });
  const end = (x: number) => steps.find((step, i) => Math.abs(step - x) <= traces[i]) ?? x;
  return ranges
    .map(({ from, to, share }) => ({ from: end(from), to: end(to), share }))
    .filter(({ from, to }) => to > from);
}

const heightOf = ({ from, to, share }: Range) => share / (to - from);

/** At the foot of a cliff, the little that lies in the next ranges is spread anyhow. */
const DUST = 0.01;
const CLIFF = 100;
/** What is so much higher is no dust, but the next hump. */
const NEXT_HUMP = 10;

function withoutDust(ranges: readonly Range[]): Range[] {
  const kept: Range[] = [];
  for (const range of ranges) {
    const [before, last] = [kept.at(-2), kept.at(-1)];
    const isDust =
      before &&
      last &&
      last.share < DUST &&
      heightOf(before) > CLIFF * heightOf(last) &&
      heightOf(range) < NEXT_HUMP * heightOf(last) &&
      isJump(kept, kept.length - 1);
    if (isDust) kept[kept.length - 1] = { from: last.from, to: range.to, share: last.share + range.share };
    else kept.push(range);
  }
  return kept;
}

/** Between a range and the one before. */
function isJump(ranges: readonly Range[], i: number): boolean {
  const [before, next] = [ranges[i - 1], ranges[i]];
  if (next.from > before.to + 1e-9 * (next.to - before.from)) return true;
  const isHigher = heightOf(before) > heightOf(next);
  const [high, low] = isHigher ? [before, next] : [next, before];
  if (heightOf(high) < 6 * heightOf(low)) return false;
  const inner = ranges[isHigher ? i - 2 : i + 1];
  const part = inner ? heightOf(inner) / heightOf(high) : 1;
  // A slope is steep on both sides.
  return (part > 0.7 && part < 1.5) || part < 1 / 6;
}

/** Heights at the edges and the middles, put right round by round until each range has its own probability. */
function smoothStretch(ranges: readonly Range[]): CurvePoint[] {
  const own = ranges.map(heightOf);
  const middles = [...own];
  const at = ranges.map(({ from, to }) => (from + to) / 2);
  const edges = Array.from({ length: ranges.length + 1 }, (_, i) => {
    if (i === 0) return outerEdge(own[0], own[1]);
    if (i === ranges.length) return outerEdge(own[i - 1], own[i - 2]);
    const between = (before: number, after: number) =>
      own[before] + ((own[after] - own[before]) * (ranges[i].from - at[before])) / (at[after] - at[before]);
    const joined = between(i - 1, i);
    // A top between two middles is higher than both.
    const bend = i > 1 && i < ranges.length - 1 ? (joined - between(i - 2, i + 1)) / 8 : 0;
    return Math.max(0, Math.min(joined + bend, 2 * Math.min(own[i - 1], own[i])));
  });
  for (let round = 0; round < ROUNDS; round++) {
    const missing = own.map((height, i) => height / ((edges[i] + 2 * middles[i] + edges[i + 1]) / 4) || 1);
    for (const [i, part] of missing.entries()) middles[i] *= part;
    for (let i = 1; i < ranges.length; i++) edges[i] *= Math.sqrt(missing[i - 1] * missing[i]);
  }
  const line = ranges.flatMap(({ from, to }, i): CurvePoint[] => [
    [from, edges[i]],
    [(from + to) / 2, middles[i]],
    ...(i === ranges.length - 1 ? [[to, edges[i + 1]] as CurvePoint] : []),
  ]);
  return monotoneDensityCurve(line, PLACES_IN_HALF);
}

/** The slope goes on to the end. */
function outerEdge(outer: number, inner = outer) {
  return Math.max(0, Math.min(2 * outer, 1.5 * outer - 0.5 * inner));
}
