import type { CumulativeShares, CurvePoint, ResultValue } from '../document/resultTypes';
import { kernelDensity } from './kernelDensity';

/** Draws in ascending order; `upTo` holds the share up to and with each, where they do not weigh alike. */
interface OrderedDraws {
  values: ArrayLike<number>;
  upTo?: ArrayLike<number>;
}

interface DrawsOptions {
  /** The values are whole numbers. */
  whole?: boolean;
  /** Only where the values lie, for answers that would grow too long. */
  coarse?: boolean;
}

/** The shares at which a law is cut into ranges. */
export const CUTS = [
  0.005, 0.01, 0.025, 0.05, 0.1, 0.15, 0.2, 0.25, 0.3, 0.4, 0.5, 0.6, 0.7, 0.75, 0.8, 0.85, 0.9, 0.95, 0.975,
  0.99, 0.995, 1,
];
const COARSE_CUTS = [0.05, 0.25, 0.5, 0.75, 0.95, 1];
/** Up to so many different values are told one by one. */
const TOLD_SINGLY = 50;
/** A repeated value with this share of the draws stands alone among ranges. */
const ALONE = 0.01;

/** Where the values of draws lie; nothing when none of them is finite. */
export function cumulativeOfDraws(
  { values, upTo }: OrderedDraws,
  { whole = false, coarse = false }: DrawsOptions = {},
): CumulativeShares | undefined {
  let [first, end] = [0, values.length];
  while (values[first] === -Infinity) first++;
  while (values[end - 1] === Infinity) end--;
  if (first >= end) return undefined;

  const cuts = coarse ? COARSE_CUTS : CUTS;
  const singly = hasFewValues(values, first, end, coarse ? cuts.length : TOLD_SINGLY);
  const short = shortNumbers(values[first], values[end - 1]);
  const shareOf = (count: number) => count && (upTo ? upTo[count - 1] : count / values.length);
  const table: CumulativeShares = { places: [], shares: [], ...(whole && { whole }) };
  const add = (place: number, share: number) => {
    if (place === table.places.at(-1) && share === table.shares.at(-1)) return;
    table.places.push(place);
    table.shares.push(share);
  };
  /** How many draws lie before the open range, and its lowest value. */
  let before = -1;
  let lowest = 0;
  const close = (next: number) => {
    if (before >= 0 && next > before) {
      add(short(lowest), shareOf(before));
      add(short(values[next - 1]), shareOf(next));
    }
    before = -1;
  };
  let cut = 0;
  for (let from = first, next = first; from < end; from = next) {
    const value = values[from];
    while (next < end && values[next] === value) next++;
    const [below, share] = [shareOf(from), shareOf(next)];
    if (singly || (next - from > 2 && share - below >= ALONE)) {
      close(from);
      add(value, below);
      add(value, share);
      continue;
    }
    if (before < 0) [before, lowest] = [from, value];
    while (cuts[cut] <= shareOf(before)) cut++;
    if (share < cuts[cut] || (value === lowest && !whole)) continue;
    close(next);
    // The next range goes on from here; between whole numbers nothing lies.
    if (!whole) [before, lowest] = [next, value];
  }
  close(end);
  return table;
}

function hasFewValues(values: ArrayLike<number>, first: number, end: number, most: number) {
  let count = 1;
  for (let i = first + 1; i < end && count <= most; i++) if (values[i] !== values[i - 1]) count++;
  return count <= most;
}

/** Answers are kept in files: numbers get no more digits than tell them apart. */
export function shortNumbers(least: number, greatest: number): (value: number) => number {
  const width = greatest - least;
  if (width < 1e-3 * Math.max(Math.abs(least), Math.abs(greatest))) return (value) => value;
  return (value) => (Math.abs(value) < 1e-9 * width ? 0 : Number(value.toPrecision(8)));
}

/** The density of what lies beside single values; `values` are draws that weigh alike. */
export function densityOfDraws(
  values: ArrayLike<number>,
  { places, shares, whole }: CumulativeShares,
  points?: number,
): CurvePoint[] | null {
  const single = new Set(places.filter((place, i) => place === places[i + 1] && shares[i + 1] > shares[i]));
  const others = Array.from(values).filter((value) => !single.has(value));
  const curve = whole ? null : kernelDensity(others, { points, lower: places[0], upper: places.at(-1) });
  return curve?.map(([x, density]) => [x, (density * others.length) / values.length]) ?? null;
}

/** The same as ranges and single values with their probabilities. */
export function valuesOfCumulative({ places, shares }: CumulativeShares): ResultValue[] {
  return places.slice(1).flatMap((to, i) => {
    const value = Number((shares[i + 1] - shares[i]).toPrecision(12));
    const from = places[i];
    return value > 0 ? [{ label: from === to ? String(to) : `${from} - ${to}`, value }] : [];
  });
}

/** The least value that reaches the share; inside a range it lies in proportion. */
export function cumulativeQuantile({ places, shares, whole }: CumulativeShares, share: number): number {
  const at = shares.findIndex((each) => each >= share);
  if (at < 0) return places.at(-1)!;
  if (!at) return places[0];
  const part = (share - shares[at - 1]) / (shares[at] - shares[at - 1]);
  const value = places[at - 1] + part * (places[at] - places[at - 1]);
  return whole ? Math.ceil(value - 1e-9) : value;
}
