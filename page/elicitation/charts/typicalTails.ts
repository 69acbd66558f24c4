import type { Scale } from '../../kit/charts/scales';
import type { LawCurveSeries } from '../../tables/laws/engineEvaluation';
import { countAxis, linearAxis, logAxis } from './chartAxes';

/** The typical value and those that 1 case in 10 lies below and above. */
export interface TypicalTails {
  typical?: number;
  low10?: number;
  high10?: number;
}

export type TailMarker = keyof TypicalTails;

/** The values after one was set; the others give way, so that they stay in order. */
export function withMarker(value: TypicalTails, marker: TailMarker, x: number): TypicalTails {
  const { typical, low10, high10 } = value;
  if (marker !== 'typical') {
    const kept = marker === 'low10' ? Math.min(x, typical ?? x) : Math.max(x, typical ?? x);
    return { ...value, [marker]: kept };
  }
  return {
    typical: x,
    low10: low10 === undefined ? undefined : Math.min(low10, x),
    high10: high10 === undefined ? undefined : Math.max(high10, x),
  };
}

/** Which value a click beside the markers sets. */
export function markerForClick({ typical }: TypicalTails, x: number): TailMarker {
  if (typical === undefined) return 'typical';
  return x < typical ? 'low10' : 'high10';
}

export function numbersOf({ typical, low10, high10 }: TypicalTails = {}): number[] {
  return [typical, low10, high10].filter((value): value is number => Number.isFinite(value));
}

type CurvePoints = LawCurveSeries['points'];

/** The curve as a logarithmic axis shows it, with the share of cases in equal steps along it: the middle one lies on top. */
export function perDecade(points: CurvePoints, isLog: boolean): CurvePoints {
  return isLog ? points.map(({ x, y }) => ({ x, y: x * y })) : points;
}

interface AxisInput {
  /** The values that must be seen. */
  values: number[];
  curve: CurvePoints;
  /** The curve of a case that is not answered is shown whole. */
  inferred: boolean;
  bounds?: readonly [number, number];
  log: boolean;
  isCount?: boolean;
}

export type TailsAxis = Scale & { isLog: boolean };

/** A curve is shown where it reaches this share of its peak. */
const VISIBLE = 0.02;

export function typicalTailsAxis({
  values,
  curve,
  inferred,
  bounds = [0, 100],
  log,
  isCount,
}: AxisInput): TailsAxis {
  const ends = values.length || !curve.length ? values : [curve[0].x, curve.at(-1)!.x];
  // One place alone, even with a curve through it, leaves no room for the other values.
  const isOpen = ends.every((end) => end === ends[0]);
  const room = log && values[0] > 0 ? [values[0] / 10, values[0] * 10] : bounds;
  const shown = isOpen ? [...ends, ...room] : ends;
  const start = Math.min(...shown);
  const isLog = log && start > 0;
  const [low, high] = widenedToCurve(
    [start, Math.max(...shown)],
    curve,
    isLog,
    values.length > 0 && !inferred,
  );
  if (isLog) return { ...logAxis(low / 1.6, high * 1.6), isLog };
  const pad = isOpen ? 0 : 0.15 * spanOf(low, high);
  const isNeverNegative = low >= 0 && bounds[0] >= 0;
  const axis = isCount ? countAxis : linearAxis;
  return { ...axis(isNeverNegative ? Math.max(0, low - pad) : low - pad, high + pad), isLog };
}

function widenedToCurve(
  [low, high]: [number, number],
  curve: CurvePoints,
  isLog: boolean,
  isLimited: boolean,
): [number, number] {
  const peak = curve.reduce((most, { y }) => Math.max(most, y), 0);
  const visible = curve.filter(({ x, y }) => y >= VISIBLE * peak && (!isLog || x > 0));
  if (!peak || !visible.length) return [low, high];
  const reach = 3 * spanOf(low, high);
  const [least, most] = isLog ? [low / 30, high * 30] : [low - reach, high + reach];
  const [from, to] = [visible[0].x, visible.at(-1)!.x];
  return [
    Math.min(low, isLimited ? Math.max(from, least) : from),
    Math.max(high, isLimited ? Math.min(to, most) : to),
  ];
}

function spanOf(low: number, high: number) {
  return high - low || Math.abs(high) || 1;
}
