import { lawOf, lawParameters } from './lawTable';
import type { Law, LawParameters } from './lawTypes';
import { massBetween, type Window, windowOf } from './truncation';

/** One bin of a law; its edges may be infinite. */
export type BinMass = { lo: number; hi: number; mass: number };

/**
 * The law's probability between neighbouring edges, summing to 1 unless all is 0. A discrete law's whole
 * number on an edge counts in the upper bin. Null for what is no law and for edges that don't rise.
 * `within` cuts the law to a window.
 */
export function lawBinMasses(
  family: string,
  params: readonly number[],
  edges: readonly number[],
  within?: readonly [lower: number, upper: number],
): BinMass[] | null {
  const law = lawWithNumbers(family, params);
  if (!law || edges.length < 2) return null;
  const bins = edges.slice(1).map((hi, i) => ({ lo: edges[i]!, hi }));
  if (!bins.every(({ lo, hi }) => lo < hi)) return null;
  const parameters = lawParameters(law, params);
  const half = law.kind === 'discrete' ? 0.5 : 0;
  const window = within && windowOf(law, within[0] - half, within[1] + half, ...parameters);
  const { from, to } = cumulativeEnds(law, edges.slice(0, -1), edges.slice(1));
  const masses = bins.map((_, i) => massOf(law, parameters, from[i]!, to[i]!, window));
  const total = masses.reduce((sum, mass) => sum + mass, 0) || 1;
  return bins.map((bin, i) => ({ ...bin, mass: masses[i]! / total }));
}

/**
 * Ascending ranges as cumulative shares tell them: what lies above `from`, up to and with `to`. A whole number at the
 * common end of two belongs to the upper one, unless the lower one is that number alone.
 */
export function cumulativeEnds(
  { kind }: Pick<Law, 'kind'>,
  lower: ArrayLike<number>,
  upper: ArrayLike<number>,
): { from: ArrayLike<number>; to: ArrayLike<number> } {
  if (kind === 'continuous') return { from: lower, to: upper };
  const isSingle = (i: number) => lower[i] === upper[i];
  return {
    from: Float64Array.from(lower, (lo, i) =>
      upper[i - 1] === lo && isSingle(i - 1) ? lo : Math.ceil(lo) - 1,
    ),
    to: Float64Array.from(upper, (hi, i) =>
      lower[i + 1] === hi && !isSingle(i) ? Math.ceil(hi) - 1 : Math.floor(hi),
    ),
  };
}

/** The law's probability between two numbers, both included. */
export function lawMassBetween(family: string, params: readonly number[], lo: number, hi: number): number {
  const law = lawWithNumbers(family, params);
  if (!law || !(lo <= hi)) return 0;
  const { from, to } = cumulativeEnds(law, [lo], [hi]);
  return massOf(law, lawParameters(law, params), from[0]!, to[0]!);
}

function lawWithNumbers(family: string, params: readonly number[]) {
  return params.every(Number.isFinite) ? lawOf(family) : undefined;
}

function massOf(law: Law, parameters: LawParameters, from: number, to: number, window?: Window) {
  if (law.check(...parameters) !== null || window?.mass === 0) return 0;
  return massBetween(law, window, from, to, ...parameters);
}
