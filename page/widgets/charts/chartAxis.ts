import type { LawPicture, SummaryStatistics } from '../../../common/document/resultTypes';
import { keptFor } from '../../../common/lists/keptFor';
import { farPicture } from '../../../common/results/formPicture';
import { type Piece, piecesOf, shareBetween, shareOf } from '../../../common/results/lawPicture';
import type { MarginalBin } from '../../../common/results/marginalBins';

export type ValueRange = readonly [lo: number, hi: number];

/** So much of each end hardly ever comes. */
const FAR = 5e-4;
/** On a logarithmic scale of probability, what is rarer shows too. */
const FAR_IN_LOG = 1e-5;
/** An end is cut only where that saves as much of the width. */
const WORTH_CUTTING = 0.05;

/** Where a law's values lie, but for far ends. */
export const extentOf = keptFor((picture: LawPicture) => extentBut(picture, FAR));
const wideExtentOf = keptFor((picture: LawPicture) => extentBut(picture, FAR_IN_LOG));

function extentBut(picture: LawPicture, far: number): ValueRange {
  const pieces = piecesOf(picture);
  const [from, to] = [placeAt(pieces, far), placeAt(pieces, 1 - far)];
  const [first, last] = [pieces[0].from, pieces.reduce((most, piece) => Math.max(most, piece.to), -Infinity)];
  const room = WORTH_CUTTING * (to - from);
  return [from - first <= room ? first : from, last - to <= room ? last : to];
}

/** The value below which a part of a picture's probability lies. */
function placeAt(pieces: readonly Piece[], part: number): number {
  let left = part * shareOf(pieces);
  for (const { from, to, share, count } of pieces) {
    if (left <= share)
      return count || to === from ? (left > share / 2 ? to : from) : from + (left / share) * (to - from);
    left -= share;
  }
  return pieces.at(-1)!.to;
}

/** All values that the cases have, but for far ends. */
export function fullRange(pictures: readonly LawPicture[]): ValueRange {
  return around(pictures.filter((each) => piecesOf(each).length > 0).map(extentOf));
}

function around(ranges: readonly ValueRange[]): ValueRange {
  return [Math.min(...ranges.map(([lo]) => lo)), Math.max(...ranges.map(([, hi]) => hi))];
}

/** The part of the probability that a close-up leaves out, and that of what is no single value: it may be rare beside one. */
const LEFT_OUT = 0.02;
const LEFT_OUT_OF_REST = 0.05;
/** The part of the width that a close-up takes at most. */
const CLOSE_UP = 0.25;

/** The axis of a chart: all values of all cases, or a small part of them that holds nearly everything. */
export function shownRange(pictures: readonly LawPicture[]): ValueRange {
  const full = fullRange(pictures);
  const [lo, hi] = around(pictures.map(mainStretch));
  if (!(hi - lo < CLOSE_UP * (full[1] - full[0]))) return full;
  const room = (hi - lo) / 10;
  return [Math.max(full[0], lo - room), Math.min(full[1], hi + room)];
}

/** The shortest stretch that holds nearly all of a law, and every value that has a probability of its own. */
const mainStretch = keptFor((picture: LawPicture): ValueRange => {
  const pieces = piecesOf(picture);
  const all = shareOf(pieces);
  const rest = all - picture.points.reduce((sum, [, share]) => sum + share, 0);
  const needed = all - Math.min(LEFT_OUT * all, LEFT_OUT_OF_REST * rest);
  let best = extentOf(picture);
  let [first, held] = [0, 0];
  for (const { to, share } of pieces) {
    held += share;
    while (held - pieces[first].share >= needed) held -= pieces[first++].share;
    if (held >= needed && to - pieces[first].from < best[1] - best[0]) best = [pieces[first].from, to];
  }
  const single = picture.points.filter(([, share]) => share >= FAR).map(([x]) => x);
  return [Math.min(best[0], ...single), Math.max(best[1], ...single)];
});

/** The least value with a place on a logarithmic axis: hardly anything lies below. */
const LOW = 1e-3;

/** The ends of a logarithmic axis; nothing where values reach 0. */
export function logRange(pictures: readonly LawPicture[]): ValueRange | undefined {
  const lo = Math.min(...pictures.map((each) => placeAt(piecesOf(each), LOW)));
  const [, hi] = fullRange(pictures);
  return lo > 0 && hi > lo ? [lo, hi] : undefined;
}

interface AxisCase {
  picture: LawPicture;
  bins: readonly MarginalBin[];
  summaryStatistics?: SummaryStatistics;
}

interface AxisLook {
  mode: 'line' | 'histogram';
  logX?: boolean;
  logY?: boolean;
  integer?: boolean;
}

/** What a result looks like on an axis: on a logarithmic one with its far ends, as far as they are known. */
export function pictureOn(
  { picture, summaryStatistics }: Omit<AxisCase, 'bins'>,
  { logX, logY, integer = false }: Omit<AxisLook, 'mode'>,
): LawPicture {
  return ((logX || logY) && farPicture(summaryStatistics, integer)) || picture;
}

/** The range that a chart shows by itself: one for all its cases. */
export function automaticRange(cases: readonly AxisCase[], look: AxisLook): ValueRange {
  const { mode, logX, logY } = look;
  const pictures = cases.map((each) => pictureOn(each, look));
  const logEnds = logX && logRange(pictures);
  if (logEnds) return logEnds;
  const range = logY ? around(pictures.map(wideExtentOf)) : shownRange(pictures);
  return mode === 'histogram' ? barsRange(cases, range) : range;
}

/** The largest part of a law that lies below and above a range, over all cases. */
export function leftOut(
  pictures: readonly LawPicture[],
  [lo, hi]: ValueRange,
): [below: number, above: number] {
  const slack = 1e-9 * (hi - lo);
  const most = (shares: number[]) => Math.max(0, ...shares);
  return [
    most(pictures.map((each) => shareBetween(each, -Infinity, lo) - shareBetween(each, lo - slack, lo))),
    most(pictures.map((each) => shareBetween(each, hi, Infinity) - shareBetween(each, hi, hi + slack))),
  ];
}

/** So few bars have no shape. */
const FEW_BARS = 5;

/** The axis of a histogram ends at the border of a bar, and shows enough of them. */
function barsRange(cases: readonly AxisCase[], range: ValueRange): ValueRange {
  const bars = cases.flatMap(({ bins }) => bins).filter(({ mass, point }) => mass > 0 && !point);
  const full = fullRange(cases.map(({ picture }) => picture));
  const seenIn = ([lo, hi]: ValueRange) => bars.filter((bar) => bar.hi > lo && bar.lo < hi);
  const seen = seenIn(range).length < FEW_BARS ? full : range;
  return around([seen, ...seenIn(seen).map(({ lo, hi }): ValueRange => [lo, hi])]);
}
