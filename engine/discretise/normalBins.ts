import type { Law } from '../../common/laws/lawTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';

/*
 * Most tables are made of normal laws, one for each pair of points of their parents. Their tails are read from a table
 * with a cubic curve between its entries: to nine digits in every tail, ten times as fast as computed.
 */

/** Beyond so many standard deviations there is nothing. */
const LAST = 9;
const STEPS = 64;
const tails = new Float64Array(2 * (LAST * STEPS + 2));
for (let i = 0; i < tails.length / 2; i++) {
  const u = i / STEPS;
  tails[2 * i] = standardNormalCdf(-u);
  tails[2 * i + 1] = -Math.exp((-u * u) / 2) / Math.sqrt(2 * Math.PI) / STEPS;
}

/** P(Z > u) for u ≥ 0. */
function tail(u: number): number {
  if (u >= LAST) return 0;
  const at = u * STEPS;
  const i = Math.floor(at);
  const t = at - i;
  const from = tails[2 * i];
  const to = tails[2 * i + 2];
  const slope = tails[2 * i + 1];
  const next = tails[2 * i + 3];
  const rest = from - to;
  return from + t * (slope + t * (-3 * rest - 2 * slope - next + t * (2 * rest + slope + next)));
}

/** The ends of bins as normal laws see them; nothing for other laws. */
export function normalEdges(law: Law, upper: Float64Array): Float64Array | undefined {
  if (law.name === 'Normal') return upper;
  if (law.name === 'LogNormal') return upper.map((edge) => (edge > 0 ? Math.log(edge) : -Infinity));
  return undefined;
}

/**
 * Adds the shares of a normal law between the edges, times the weight; the outer bins take what lies beyond. `first` is
 * a bin near the law's lower end; gives that bin for the next row.
 */
export function addNormalShares(
  cells: Float64Array,
  start: number,
  edges: Float64Array,
  first: number,
  mean: number,
  deviation: number,
  weight: number,
): number {
  const last = edges.length - 1;
  const scale = 1 / deviation;
  let bin = first;
  while (bin > 0 && (edges[bin - 1] - mean) * scale > -LAST) bin--;
  while (bin < last && (edges[bin] - mean) * scale <= -LAST) bin++;
  const begun = bin;
  let below = 0;
  for (; bin < last; bin++) {
    const z = (edges[bin] - mean) * scale;
    if (z > 0) break;
    const upTo = tail(-z);
    cells[start + bin] += weight * (upTo - below);
    below = upTo;
  }
  // From the middle on by what lies above, which keeps its digits there.
  let above = 1 - below;
  for (; bin < last && above > 0; bin++) {
    const rest = tail((edges[bin] - mean) * scale);
    cells[start + bin] += weight * (above - rest);
    above = rest;
  }
  cells[start + bin] += weight * above;
  return begun;
}
