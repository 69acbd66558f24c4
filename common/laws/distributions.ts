import { LAWS, lawParameters } from './lawTable';
import type { Law } from './lawTypes';
import { normalCdf } from './specialFunctions';

/** A law as the editors draw it: its shape, a range that shows it, and the parameters of a fresh pick. */
export type DistributionLaw = {
  kind: 'continuous' | 'discrete';
  defaults: number[];
  /** The density, or the mass of a discrete law. Whatever is not a finite number above 0 counts as 0. */
  fn(x: number, params: readonly number[]): number;
  /** The plotting range, not the support. */
  domain(params: readonly number[]): [number, number];
};

/** The laws that the editors know, by the name that expressions write. */
export const DISTRIBUTIONS: Record<string, DistributionLaw> = Object.fromEntries(
  Object.values(LAWS).map((law) => [law.name, drawnLaw(law)]),
);

function drawnLaw(law: Law): DistributionLaw {
  const { name, kind, defaults, density, plotRange } = law;
  return {
    kind,
    defaults,
    fn: name === 'TNormal' ? cutNormalDensity : (x, params) => density(x, ...lawParameters(law, params)),
    domain: (params) => plotRange(...lawParameters(law, params)),
  };
}

/** A window that holds next to nothing of the normal law is drawn as empty. */
function cutNormalDensity(x: number, [mean = 0, variance = 0, low = 0, high = 0]: readonly number[]) {
  if (x < low || x > high || !(variance > 0)) return 0;
  const mass = normalCdf(high, mean, variance) - normalCdf(low, mean, variance);
  return mass > 1e-9 ? LAWS.Normal!.density(x, mean, variance, 0, 0) / mass : 0;
}
