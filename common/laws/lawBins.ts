import { DISTRIBUTIONS } from './distributions';
import { lawOf, lawParameters } from './lawTable';
import type { Law, LawParameters } from './lawTypes';

/** One bin of a law; its edges may be infinite. */
export type BinMass = { lo: number; hi: number; mass: number };

/**
 * The law's probability between neighbouring edges, summing to 1 unless all is 0. A discrete law's whole
 * number on an edge counts in the upper bin. Null for what is no law and for edges that don't rise.
 */
export function lawBinMasses(
  family: string,
  params: readonly number[],
  edges: readonly number[],
): BinMass[] | null {
  const law = drawnLaw(family, params);
  if (!law || edges.length < 2) return null;
  const bins = edges.slice(1).map((hi, i) => ({ lo: edges[i]!, hi }));
  if (!bins.every(({ lo, hi }) => lo < hi)) return null;
  const parameters = lawParameters(law, params);
  const masses = bins.map(({ lo, hi }) => massOf(law, parameters, lo, hi));
  const total = masses.reduce((sum, mass) => sum + mass, 0) || 1;
  return bins.map((bin, i) => ({ ...bin, mass: masses[i]! / total }));
}

/** The law's probability between two numbers, both included. */
export function lawMassBetween(family: string, params: readonly number[], lo: number, hi: number): number {
  const law = drawnLaw(family, params);
  if (!law || !(lo <= hi)) return 0;
  const end = law.kind === 'discrete' ? Math.floor(hi) + 1 : hi;
  return massOf(law, lawParameters(law, params), lo, end);
}

function drawnLaw(family: string, params: readonly number[]) {
  return Object.hasOwn(DISTRIBUTIONS, family) && params.every(Number.isFinite) ? lawOf(family) : undefined;
}

/** The share from lo up to hi; a discrete law's mass at hi is left out. */
function massOf(law: Law, parameters: LawParameters, lo: number, hi: number) {
  if (law.check(...parameters) !== null) return 0;
  const [from, to] = law.kind === 'discrete' ? [Math.ceil(lo) - 1, Math.ceil(hi) - 1] : [lo, hi];
  const below = from === -Infinity ? 0 : law.cdf(from, ...parameters);
  // In the upper half the differences of what is left keep their digits.
  const mass =
    below > 0.5
      ? law.survival(from, ...parameters) - (to === Infinity ? 0 : law.survival(to, ...parameters))
      : (to === Infinity ? 1 : law.cdf(to, ...parameters)) - below;
  return Math.max(0, mass);
}

/**
 * The bins of a law cut to a window: each keeps the share of its width that lies inside. An open bin has
 * no width; it keeps all its mass when the window reaches into it.
 */
export function truncateBinMasses(bins: readonly BinMass[], lo: number, hi: number): BinMass[] {
  if (!Number.isFinite(lo) || !Number.isFinite(hi) || hi <= lo) return [...bins];
  const kept = bins.map((bin) => {
    const overlap = Math.min(bin.hi, hi) - Math.max(bin.lo, lo);
    if (overlap <= 0) return 0;
    const width = bin.hi - bin.lo;
    return width === Infinity ? bin.mass : bin.mass * (overlap / width);
  });
  const total = kept.reduce((sum, mass) => sum + mass, 0) || 1;
  return bins.map((bin, i) => ({ ...bin, mass: kept[i]! / total }));
}
