import type { CurvePoint, LawPicture } from '../document/resultTypes';
import { keptFor } from '../lists/keptFor';

interface Kept {
  /** As in the picture. */
  step?: number;
  /** The probability of all finite values. */
  total?: number;
  /** Every place stays, for axes on which small heights show. */
  fine?: boolean;
}

/** A picture as it is kept: the curve takes the probability that the points leave, with no more places than tell it. */
export function lawPicture(
  points: readonly (readonly [value: number, probability: number])[],
  curve: readonly CurvePoint[] = [],
  { step, total = 1, fine }: Kept = {},
): LawPicture {
  const single = withoutRounding([...points].sort(([one], [other]) => one - other));
  const rest = total - single.reduce((sum, [, share]) => sum + share, 0);
  const area = areaUnder(curve, step);
  const isDrawn = rest > NOTHING && area > 0;
  const short = fine ? curve : shortLine(curve, rest / area);
  // Straight pieces lie a little beside the curve.
  const scale = isDrawn ? rest / areaUnder(short, step) : 0;
  const line = isDrawn ? short.map(([x, height]): CurvePoint => [x, height * scale]) : [];
  return {
    points: single.map(([x, share]) => [x, rounded(share, 6)]),
    curve: line.map(([x, height], i) => [
      roundedPlace(x, line[i - 1]?.[0], line[i + 1]?.[0]),
      rounded(height, 4),
    ]),
    ...(step && isDrawn && { step }),
  };
}

/** The area under a line, or the sum of its heights at numbers in even steps. */
function areaUnder(line: readonly CurvePoint[], step?: number): number {
  let area = step && line.length ? (line[0][1] + line.at(-1)![1]) / 2 : 0;
  for (let i = 1; i < line.length; i++)
    area += ((line[i][0] - line[i - 1][0]) * (line[i][1] + line[i - 1][1])) / 2 / (step ?? 1);
  return area;
}

/** The curves of a law's stretches as one: between them lies nothing. */
export function joinedLines(lines: readonly CurvePoint[][]): CurvePoint[] {
  const joined: CurvePoint[] = [];
  for (const line of lines.filter(({ length }) => length > 0)) {
    const [end, start] = [joined.at(-1)?.[0] ?? Infinity, line[0][0]];
    if (end < start) joined.push([end, 0], [start, 0]);
    joined.push(...line);
  }
  return joined;
}

/** What formulas leave of one and the same value differs by less than this part of the values' size. */
const ROUNDING = 1e-12;

/** Ascending values with their shares; those that differ by rounding alone are one. */
export function withoutRounding(
  values: readonly (readonly [value: number, share: number])[],
): [number, number][] {
  const size = ROUNDING * Math.max(0, ...values.map(([x]) => Math.abs(x)));
  const joined: [number, number][] = [];
  for (const [x, share] of values) {
    const last = joined.at(-1);
    if (last && x - last[0] <= size) last[1] += share;
    else joined.push([x, share]);
  }
  return joined;
}

/** What rounding leaves. */
const NOTHING = 1e-9;

const rounded = (value: number, digits: number) => Number(value.toPrecision(digits));

/** With the digits that tell a place from its neighbours. */
function roundedPlace(x: number, before = x, after = x) {
  const gaps = [x - before, after - x].filter((gap) => gap > 0);
  const digits = 3 + Math.ceil(Math.log10(Math.abs(x) / Math.min(...gaps)));
  return Number.isInteger(x) || !(digits < 15) ? x : rounded(x, Math.max(4, digits));
}

/** A straight piece may be off by this part of the height there, or by this much probability. */
const HEIGHT_ERROR = 0.006;
const SHARE_ERROR = 1e-4;

/** The same line with as few places as tell it; `scale`: what makes probabilities of its heights. */
function shortLine(line: readonly CurvePoint[], scale: number): CurvePoint[] {
  const kept = line.slice(0, 1);
  for (let from = 0; from < line.length - 1; ) {
    let to = from + 1;
    // A long piece is found in growing steps, its end in shrinking ones.
    for (let [step, grows] = [1, true]; step >= 1; step *= grows ? 2 : 0.5) {
      if (to + step < line.length && isStraight(line, from, to + step, scale)) to += step;
      else grows = false;
    }
    kept.push(line[to]);
    from = to;
  }
  return kept;
}

function isStraight(line: readonly CurvePoint[], from: number, to: number, scale: number): boolean {
  const [start, end] = [line[from], line[to]];
  const width = end[0] - start[0];
  for (let i = from + 1; i < to; i++) {
    const error = Math.abs(line[i][1] - between(start, end, line[i][0]));
    if (error > HEIGHT_ERROR * line[i][1] && error * width * scale > SHARE_ERROR) return false;
  }
  return true;
}

function between([x1, y1]: CurvePoint, [x2, y2]: CurvePoint, x: number) {
  return x2 > x1 ? y1 + ((y2 - y1) * (x - x1)) / (x2 - x1) : Math.max(y1, y2);
}

/** The height of a line at a place; 0 beyond its ends. */
export function lineHeight(line: readonly CurvePoint[], x: number): number {
  let [at, end] = [0, line.length];
  while (at < end) {
    const half = (at + end) >> 1;
    if (line[half][0] >= x) end = half;
    else at = half + 1;
  }
  if (at === line.length || (at === 0 && line[0][0] > x)) return 0;
  return at ? between(line[at - 1], line[at], x) : line[0][1];
}

/** The part of a line between two values. */
export function cutLine(line: readonly CurvePoint[], lo: number, hi: number): CurvePoint[] {
  const inside = line.filter(([x]) => x >= lo && x <= hi);
  const [first, last] = [line[0]?.[0] ?? hi, line.at(-1)?.[0] ?? lo];
  if (first > hi || last < lo) return [];
  return [
    ...(first < lo && inside[0]?.[0] !== lo ? [[lo, lineHeight(line, lo)] as CurvePoint] : []),
    ...inside,
    ...(last > hi && inside.at(-1)?.[0] !== hi ? [[hi, lineHeight(line, hi)] as CurvePoint] : []),
  ];
}

/** A stretch of values with its probability; a single value has equal ends. */
export interface Piece {
  from: number;
  to: number;
  share: number;
  /** So many numbers lie in it, both ends included; absent where every value is possible. */
  count?: number;
}

/** Straight pieces of a curve are cut into so many, each nearly even inside. */
const PARTS = 8;

/** A picture in ascending pieces. */
export const piecesOf = keptFor(({ points, curve, step }: LawPicture): Piece[] => {
  const single = points.map(([x, share]): Piece => ({ from: x, to: x, share }));
  const rest = step
    ? numberPieces(curve, step)
    : curve.slice(1).flatMap((end, i) => evenPieces(curve[i], end));
  if (!single.length) return rest;
  return [...single, ...rest].sort((one, other) => one.from - other.from || one.to - other.to);
});

function evenPieces(start: CurvePoint, end: CurvePoint): Piece[] {
  const [width, rise] = [end[0] - start[0], end[1] - start[1]];
  if (!(width > 0)) return [];
  const parts = Math.abs(rise) > 0.1 * Math.max(start[1], end[1]) ? PARTS : 1;
  return Array.from({ length: parts }, (_, k) => ({
    from: start[0] + (width * k) / parts,
    to: k === parts - 1 ? end[0] : start[0] + (width * (k + 1)) / parts,
    share: ((start[1] + (rise * (k + 0.5)) / parts) * width) / parts,
  }));
}

/** Each number that is told by itself, and those between two of them together, up to a few. */
function numberPieces(curve: readonly CurvePoint[], step: number): Piece[] {
  return curve.flatMap(([x, height], i) => {
    const own = { from: x, to: x, share: height };
    const next = curve[i + 1];
    const inside = next ? Math.round((next[0] - x) / step) - 1 : 0;
    const size = Math.max(1, Math.ceil(inside / PARTS));
    const between: Piece[] = [];
    for (let first = 1; first <= inside; first += size) {
      const last = Math.min(inside, first + size - 1);
      const middle = height + ((next[1] - height) * (first + last)) / 2 / (inside + 1);
      const count = last - first + 1;
      between.push({ from: x + first * step, to: x + last * step, share: count * middle, count });
    }
    return [own, ...between];
  });
}

export function shareOf(pieces: readonly { share: number }[]): number {
  return pieces.reduce((sum, { share }) => sum + share, 0);
}

/** The probability between two values, both included. */
export function shareBetween(picture: LawPicture, low: number, high: number): number {
  return piecesOf(picture).reduce((sum, piece) => sum + partBetween(piece, low, high), 0);
}

function partBetween({ from, to, share, count }: Piece, low: number, high: number) {
  if (from > high || to < low) return 0;
  if (to === from || (low <= from && high >= to)) return share;
  if (!count) return (share * (Math.min(to, high) - Math.max(from, low))) / (to - from);
  const placeOf = (x: number) => ((x - from) / (to - from)) * (count - 1);
  const [first, last] = [Math.ceil(placeOf(Math.max(from, low))), Math.floor(placeOf(Math.min(to, high)))];
  return (share * (last - first + 1)) / count;
}
