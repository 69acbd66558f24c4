import { LAWS, lawOf, lawParameters } from './lawTable';
import { tabulatedCdf } from './tabulatedLaw';
import { OPEN_BOUND } from './truncation';

/** The laws that exact results are made of. */
export const CDF_FAMILIES: ReadonlySet<string> = new Set([
  ...Object.keys(LAWS).filter((name) => LAWS[name]!.collapsed),
  'Tabulated',
]);

/** The share of the law up to x; NaN for a family outside `CDF_FAMILIES`. */
export function distributionCdf(family: string, params: readonly number[], x: number): number {
  if (family === 'Tabulated') return tabulatedCdf(params, x);
  const law = lawOf(family);
  if (!law?.collapsed) return Number.NaN;
  const parameters = lawParameters(law, params);
  const point = law.collapsed(...parameters);
  return point === null ? law.cdf(x, ...parameters) : x >= point ? 1 : 0;
}

/** The ends of a law's support, infinite where it is open or not known. */
export function distributionSupport(family: string, params: readonly number[]): [number, number] {
  const law = lawOf(family);
  if (!law) return [-Infinity, Infinity];
  const parameters = lawParameters(law, params);
  const [lower, upper] = [law.lower(...parameters), law.upper(...parameters)];
  // A bound that is no number, or so far away, leaves its end open.
  return [lower > -OPEN_BOUND ? lower : -Infinity, upper < OPEN_BOUND ? upper : Infinity];
}
