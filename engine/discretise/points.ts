import { type Axis, goesFar, placeIn, shapeOf, shareBetween } from './bins';

/** Values that stand for the bins of an axis, with their weights in the bin, which sum to 1. */
export interface Points {
  values: Float64Array;
  weights: Float64Array;
  /** The bin of each. */
  bins: Int32Array;
}

/** Places in a bin (−1 … 1) with weights: exact for curves of the fifth degree. */
export interface Rule {
  places: readonly number[];
  weights: readonly number[];
}

export const INNER_POINTS: Rule = {
  places: [-Math.sqrt(0.6), 0, Math.sqrt(0.6)],
  weights: [5 / 18, 8 / 18, 5 / 18],
};
export const TWO_POINTS: Rule = { places: [-Math.sqrt(1 / 3), Math.sqrt(1 / 3)], weights: [0.5, 0.5] };
/** With both ends of the bin, so that a sharp peak beside a point is seen from either side. */
export const CLOSED_POINTS: Rule = {
  places: [-1, -0.5, 0, 0.5, 1],
  weights: [7 / 90, 32 / 90, 12 / 90, 32 / 90, 7 / 90],
};

/** Even points, for states of a node and for what jumps. */
export function evenPoints(count: number): Rule {
  const places = Array.from({ length: count }, (_, i) => (2 * i + 1) / count - 1);
  return { places, weights: places.map(() => 1 / count) };
}

/** The rule in each of so many equal parts of a bin. */
export function repeated({ places, weights }: Rule, parts: number): Rule {
  if (parts === 1) return { places, weights };
  const all = Array.from({ length: parts }, (_, part) => part);
  return {
    places: all.flatMap((part) => places.map((place) => (2 * part + 1 + place) / parts - 1)),
    weights: all.flatMap(() => weights.map((weight) => weight / parts)),
  };
}

export function pointsOf(axis: Axis, rule: Rule): Points {
  const { whole } = axis;
  const { slope, bend } = shapeOf(axis, axis.shares);
  const count = rule.places.length;
  const {
    from: values,
    weights,
    bins,
  } = partsOf(axis, (bin, start, width, add) => {
    const numbers = whole && width <= mostWhole(axis) ? Math.round(width) : 0;
    const cuts = numbers ? [] : cutsInside(axis, start, start + width);
    if (cuts.length) {
      // States are even inside: so many points on each side of a cut as belong there.
      [...cuts, start + width].forEach((to, i) => {
        const from = i ? cuts[i - 1] : start;
        const own = Math.max(1, Math.round((count * (to - from)) / width));
        for (let k = 0; k < own; k++) {
          const value = from + ((k + 0.5) / own) * (to - from);
          add(whole ? Math.round(value) : value, whole ? Math.round(value) : value, (to - from) / own);
        }
      });
      return;
    }
    if (!whole && goesFar(axis, start, start + width)) {
      rule.places.forEach((place, k) => {
        const value = placeIn(axis, start, start + width, (1 + place) / 2);
        add(value, value, rule.weights[k]);
      });
      return;
    }
    for (let k = 0; k < (numbers || count); k++) {
      const place = numbers ? (2 * k + 1) / numbers - 1 : rule.places[k];
      const share = numbers ? 1 / numbers : rule.weights[k];
      const even = start + ((1 + place) / 2) * width;
      const value = whole ? Math.min(Math.max(Math.round(even), start + 0.5), start + width - 0.5) : even;
      add(value, value, share * Math.max(0, 1 + slope[bin] * place + bend[bin] * (place * place - 1 / 3)));
    }
  });
  return { values, weights, bins };
}

/** Where readers turn inside of a state; the engine's own bins end there anyway. */
function cutsInside({ free, cuts }: Axis, from: number, to: number): number[] {
  return free ? [] : cuts.filter((cut) => cut > from && cut < to).sort((a, b) => a - b);
}

/** Pieces of the bins of an axis with the share of the bin that lies in each. Equal ends are a single value. */
export interface Pieces {
  from: Float64Array;
  to: Float64Array;
  weights: Float64Array;
  bins: Int32Array;
  /** How the density runs inside of one: 1 + lean·t of its mean for t from −1 to 1. */
  lean(piece: number): number;
}

export function piecesOf(axis: Axis, parts: number): Pieces {
  const { whole } = axis;
  const { slope, bend } = shapeOf(axis, axis.shares);
  const pieces = partsOf(axis, (bin, start, width, add) => {
    const count = whole && width <= mostWhole(axis) ? Math.round(width) : parts;
    const ends = Array.from({ length: count }, (_, k) => {
      const even = start + (width * (k + 1)) / count;
      return whole && k + 1 < count ? Math.floor(even) + 0.5 : even;
    });
    const cuts = cutsInside(axis, start, start + width);
    if (!whole && goesFar(axis, start, start + width)) {
      const end = (k: number) => placeIn(axis, start, start + width, k / parts);
      for (let k = 0; k < parts; k++) add(end(k), end(k + 1), 1 / parts);
      return;
    }
    let [from, place] = [start, -1];
    for (const to of cuts.length ? [...new Set([...ends, ...cuts])].sort((a, b) => a - b) : ends) {
      const next = (2 * (to - start)) / width - 1;
      const share = shareBetween(place, next, slope[bin], bend[bin]);
      // Of whole numbers, the first and the last that lie between.
      if (whole) add(from + 0.5, to - 0.5, share);
      else add(from, to, share);
      [from, place] = [to, next];
    }
  });
  const lean = (piece: number) => {
    const bin = pieces.bins[piece];
    if (whole || (slope[bin] === 0 && bend[bin] === 0)) return 0;
    if (goesFar(axis, axis.lower![bin], axis.upper![bin])) return 0;
    const scale = 2 / (axis.upper![bin] - axis.lower![bin]);
    const a = scale * (pieces.from[piece] - axis.lower![bin]) - 1;
    const b = scale * (pieces.to[piece] - axis.lower![bin]) - 1;
    const first = Math.max(0, 1 + slope[bin] * a + bend[bin] * (a * a - 1 / 3));
    const last = Math.max(0, 1 + slope[bin] * b + bend[bin] * (b * b - 1 / 3));
    return first + last > 0 ? (last - first) / (last + first) : 0;
  };
  return { ...pieces, lean };
}

/** The numbers of a bin or state are told one by one up to so many. */
const mostWhole = ({ free }: Axis) => (free ? 6 : 30);

type Add = (from: number, to: number, weight: number) => void;

/** What `fill` adds for each bin that has a width, and what is known of all others. */
function partsOf(
  axis: Axis,
  fill: (bin: number, start: number, width: number, add: Add) => void,
): Omit<Pieces, 'lean'> {
  const { size, lower, upper } = axis;
  const from: number[] = [];
  const to: number[] = [];
  const weights: number[] = [];
  const bins: number[] = [];
  for (let bin = 0; bin < size; bin++) {
    const first = weights.length;
    let sum = 0;
    const add: Add = (start, end, weight) => {
      from.push(start);
      to.push(end);
      weights.push(weight);
      bins.push(bin);
      sum += weight;
    };
    if (axis.valueless && bin === size - 1) add(Number.NaN, Number.NaN, 1);
    else if (!lower || !upper) add(bin, bin, 1);
    else if (lower[bin] < upper[bin]) fill(bin, lower[bin], upper[bin] - lower[bin], add);
    else add(lower[bin], lower[bin], 1);
    for (let k = first; k < weights.length; k++) weights[k] /= sum;
  }
  return {
    from: Float64Array.from(from),
    to: Float64Array.from(to),
    weights: Float64Array.from(weights),
    bins: Int32Array.from(bins),
  };
}
