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
  const masses = bins.map(({ lo, hi }) => massOf(law, parameters, lo, hi, window));
  const total = masses.reduce((sum, mass) => sum + mass, 0) || 1;
  return bins.map((bin, i) => ({ ...bin, mass: masses[i]! / total }));
}

/** The law's probability between two numbers, both included. */
export function lawMassBetween(family: string, params: readonly number[], lo: number, hi: number): number {
  const law = lawWithNumbers(family, params);
  if (!law || !(lo <= hi)) return 0;
  const end = law.kind === 'discrete' ? Math.floor(hi) + 1 : hi;
  return massOf(law, lawParameters(law, params), lo, end);
}

function lawWithNumbers(family: string, params: readonly number[]) {
  return params.every(Number.isFinite) ? lawOf(family) : undefined;
}

/** The share from lo up to hi; a discrete law's mass at hi is left out. */
function massOf(law: Law, parameters: LawParameters, lo: number, hi: number, window?: Window) {
  if (law.check(...parameters) !== null || window?.mass === 0) return 0;
  const [from, to] = law.kind === 'discrete' ? [Math.ceil(lo) - 1, Math.ceil(hi) - 1] : [lo, hi];
  return massBetween(law, window, from, to, ...parameters);
}
