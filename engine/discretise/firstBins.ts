import { type Axis, binAbove, setBins } from './bins';

/** Shares of a distribution below which the places of a `Stretch` lie; 0 and 1 stand for nearly nothing and nearly all. */
export const STRETCH = [
  0, 1e-4, 1e-3, 0.005, 0.02, 0.1, 0.3, 0.5, 0.7, 0.9, 0.98, 0.995, 0.999, 0.9999, 1,
] as const;
const [LOW, MIDDLE, HIGH] = [0.005, 0.5, 0.995].map((share) => STRETCH.indexOf(share as 0.5));

/** Where a distribution lies: its values at the shares of `STRETCH`. */
export type Stretch = readonly number[];

/** Each whole number has a share of its own; one of so much tells nothing of where the others lie. */
export const WHOLE_ATOM = 0.2;

/** What is known of a distribution before it has bins. */
export interface Outline {
  /** All of it but for the single values; then its parts, which may lie elsewhere and be rare. */
  stretches: Stretch[];
  /** Single values that have a share of their own. */
  atoms: readonly number[];
}

const CENTRAL_BINS = 8;
/** Bins of a part, where those of the others are too wide to show it. */
const PART_BINS = 4;
/** Bins beyond the places of a stretch, at most: they grow outwards. */
const TAIL_BINS = 8;
const MOST_SINGLE = 40;

/** Where all values lie. */
export function reachOf({ stretches, atoms }: Outline): [least: number, greatest: number] {
  const ends = [
    ...atoms.filter(Number.isFinite),
    ...stretches.flatMap((places) => [places[0], places[places.length - 1]]),
  ];
  return [Math.min(...ends), Math.max(...ends)];
}

/** The first bins: even ones in the middle, wider ones in the tails. */
export function firstBins(axis: Axis, { stretches, atoms }: Outline) {
  const { cuts } = axis;
  if (stretches.length) axis.reach = Math.max(-stretches[0][LOW], stretches[0][HIGH]);
  const finite = atoms.filter(Number.isFinite);
  const [least, greatest] = reachOf({ stretches, atoms });
  const edges = new Set<number>([least, greatest, ...cuts, ...finite]);
  stretches.forEach((stretch, i) => {
    const own = edgesOf(stretch, i ? PART_BINS : CENTRAL_BINS);
    const known = Float64Array.from(edges).sort();
    own.forEach((edge, k) => {
      const above = binAbove(known, edge);
      const gap = Math.max(edge - (own[k - 1] ?? edge), (own[k + 1] ?? edge) - edge);
      if (!i || known[above] - known[above - 1] > 1.5 * gap) edges.add(edge);
    });
  });
  if (axis.whole) {
    const [from, to] = [Math.round(least), Math.round(greatest)];
    if (to - from < MOST_SINGLE) {
      edges.clear();
      // A step of 1 doesn't change numbers beyond 2^53.
      for (let i = 0; i <= to - from + 1; i++) edges.add(from + i);
    }
    const whole = [...edges, ...finite.map((atom) => atom + 1), greatest + 1].map(
      (edge) => Math.round(edge) - 0.5,
    );
    setEdges(
      axis,
      whole.filter((edge) => edge >= from - 0.5 && edge <= to + 0.5),
      atoms.filter((atom) => !Number.isFinite(atom)),
    );
    return;
  }
  const inside = [...edges].filter((edge) => edge >= least && edge <= greatest);
  setEdges(axis, inside, atoms, stretches.length ? widthOf(stretches[0]) : 0);
}

/** Half of the central bins would hold equal shares, the other half be equally wide: the edges lie in between. */
function edgesOf(stretch: Stretch, central: number): number[] {
  const width = stretch[HIGH] - stretch[LOW];
  const edges = [stretch[LOW], stretch[HIGH]];
  let reached = 0;
  for (let i = LOW; i < HIGH && width > 0; i++) {
    const [from, to] = [stretch[i], stretch[i + 1]];
    const step = ((STRETCH[i + 1] - STRETCH[i]) / (STRETCH[HIGH] - STRETCH[LOW]) + (to - from) / width) / 2;
    for (let k = Math.ceil(reached * central + 1e-9); k < (reached + step) * central; k++)
      edges.push(from + ((k / central - reached) / step) * (to - from));
    reached += step;
  }
  const middle = stretch[MIDDLE];
  for (const [next, last, end] of [stretch.slice(0, LOW).reverse(), stretch.slice(HIGH + 1)]) {
    edges.push(next, last, end);
    const ratio = (end - middle) / (last - middle);
    const steps = ratio > 1 && ratio < Infinity ? Math.min(TAIL_BINS, Math.ceil(Math.log2(ratio))) : 0;
    for (let i = 1; i < steps; i++) edges.push(middle + (last - middle) * ratio ** (i / steps));
  }
  return [...new Set(edges)].sort((a, b) => a - b);
}

/** How far most of a distribution reaches. */
export function widthOf(stretch: Stretch): number {
  return stretch[HIGH] - stretch[LOW];
}

/** "Never", an infinite value, is a bin of its own at the end. `width`: how far most values reach, where they do. */
function setEdges(axis: Axis, edges: number[], atoms: readonly number[], width = 0) {
  const sorted = [...new Set(edges)].sort((a, b) => a - b);
  const smallest = 1e-12 * (width || sorted[sorted.length - 1] - sorted[0]);
  const single = new Set(atoms);
  const lower: number[] = [];
  const upper: number[] = [];
  const add = (from: number, to = from) => {
    lower.push(from);
    upper.push(to);
  };
  if (single.has(-Infinity)) add(-Infinity);
  let last = sorted[0];
  sorted.forEach((edge, i) => {
    const atom = single.has(edge);
    if (i > 0 && (edge - last > smallest || (atom && edge > last))) {
      add(last, edge);
      last = edge;
    }
    if (atom) add(edge);
  });
  if (sorted.length && !lower.some(Number.isFinite)) add(sorted[0]);
  if (single.has(Infinity)) add(Infinity);
  setBins(axis, Float64Array.from(lower), Float64Array.from(upper));
}
