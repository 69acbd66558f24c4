import type { CurvePoint, LawPicture } from '../../../common/document/resultTypes';
import { lineHeight, piecesOf, shareBetween } from '../../../common/results/lawPicture';
import { extentOf, type ValueRange } from './chartAxis';

/** A single value, or a hump too narrow on the axis to have a shape. */
export interface Pin {
  x: number;
  mass: number;
  /** It stands for values around it. */
  about?: true;
}

/** What a chart draws of a law. */
interface SeenPicture {
  pins: Pin[];
  /** Of whole numbers, the height is the probability of each. */
  line: CurvePoint[];
}

/** So few possible whole numbers are drawn one by one. */
const MOST_PINS = 10;

export function hasFewNumbers(picture: LawPicture): boolean {
  const [lo, hi] = extentOf(picture);
  const possible = piecesOf(picture).filter(({ share, from, to }) => share > 0 && to >= lo && from <= hi);
  return possible.reduce((sum, { count = 1 }) => sum + count, 0) <= MOST_PINS;
}

const MOST_HUMPS = 5;
/** Beside pins, so little is neither line nor bars. */
export const STRAY = 0.005;

/** A law as it is seen over an axis, or over any without one. `singly`: whole numbers one by one. */
export function seenPicture(picture: LawPicture, range?: ValueRange, singly = false): SeenPicture {
  let pins = picture.points.map(([x, mass]): Pin => ({ x, mass }));
  if (singly) {
    const possible = piecesOf(picture).filter(({ share }) => share > 0);
    return { pins: possible.map(({ from, share }) => ({ x: from, mass: share })), line: [] };
  }
  let rest = picture;
  for (let humps = 0; range && humps < MOST_HUMPS; humps++) {
    const hump = narrowHump(rest, range);
    if (!hump) break;
    const { from, to } = hump;
    const inside = pins.filter(({ x }) => x >= from && x <= to);
    const mass = inside.reduce((sum, pin) => sum + pin.mass, hump.mass);
    // One place has one pin.
    pins = [
      ...pins.filter((pin) => !inside.includes(pin)),
      { x: hump.x, mass, ...(hump.about && { about: true }) },
    ];
    rest = { ...rest, points: [], curve: hump.rest };
  }
  const isStray = pins.length > 0 && shareBetween({ ...rest, points: [] }, -Infinity, Infinity) < STRAY;
  return { pins, line: isStray ? [] : rest.curve };
}

/**
 * How narrow a hump is, as a part of the axis on either side of its top, and how low it makes all else, as a part of its height:
 * then it can't be drawn as a curve.
 */
const NARROW = [
  { reach: 0.025, rest: 0.12 },
  { reach: 0.005, rest: Infinity },
];
/** Counts have one scale for pins and line as long as that shows both. */
const NARROW_COUNTS = [{ reach: 0.025, rest: 0.08 }];
/** At its borders a hump has come down to so much. */
const BORDER = 0.12;
/** A whole number with so much of a hump is all of it. */
const SINGLE = 0.995;
/** Less is left as it is. */
const LEAST_PIN = 0.02;

interface Hump {
  x: number;
  mass: number;
  from: number;
  to: number;
  /** It holds more than one value. */
  about: boolean;
  /** The curve without it. */
  rest: CurvePoint[];
}

function narrowHump(picture: LawPicture, [lo, hi]: ValueRange): Hump | undefined {
  const { curve, step } = picture;
  const seen = curve.filter(([x]) => x >= lo && x <= hi);
  if (!seen.length || !(hi > lo)) return undefined;
  const law: LawPicture = { ...picture, points: [] };
  const [place, height] = seen.reduce((best, each) => (each[1] > best[1] ? each : best));
  for (const { reach, rest } of step ? NARROW_COUNTS : NARROW) {
    // Whole numbers stay what they are.
    const room = step ? step * Math.ceil((reach * (hi - lo)) / step) : reach * (hi - lo);
    const [from, to] = [place - room, place + room];
    const others = seen
      .filter(([x]) => x < from || x > to)
      .reduce((most, [, each]) => Math.max(most, each), 0);
    const below = borderLine(curve, from, to);
    const border = Math.max(...below.map(([, each]) => each));
    const massOver = (part: number) => {
      const [start, end] = [place - part * room, place + part * room];
      return shareBetween(law, start, end) - shareBetween({ ...law, curve: below }, start, end);
    };
    const mass = massOver(1);
    // The top of a curve may be without end.
    const top = step ? height : massOver(0.25) / (0.5 * room);
    if (mass < LEAST_PIN || others >= rest * top || border >= BORDER * top) continue;
    // A slope that goes on beyond is no hump.
    const isAlone = border <= Math.max(0.25 * others, 0.03 * top) || massOver(0.25) >= 0.9 * mass;
    if (!isAlone) continue;
    const line = [...curve.filter(([x]) => x < from), ...below, ...curve.filter(([x]) => x > to)];
    const about = !step || height < SINGLE * mass;
    return { x: about ? middleOf(law, from, to) : place, mass, from, to, about, rest: line };
  }
  return undefined;
}

/** A straight line over a stretch of a curve, from border to border; level where the curve begins or ends inside. */
function borderLine(curve: readonly CurvePoint[], from: number, to: number): CurvePoint[] {
  const [first, last] = [curve[0][0], curve.at(-1)![0]];
  const [before, after] = [from, to].map((x) => lineHeight(curve, x));
  return [
    [Math.max(from, first), from < first ? after : before],
    [Math.min(to, last), to > last ? before : after],
  ];
}

/** The value below which half of a stretch lies. */
function middleOf(law: LawPicture, from: number, to: number): number {
  const half = shareBetween(law, from, to) / 2;
  let [low, high] = [from, to];
  for (let i = 0; i < 30; i++) {
    const middle = (low + high) / 2;
    if (shareBetween(law, from, middle) < half) low = middle;
    else high = middle;
  }
  return high;
}
