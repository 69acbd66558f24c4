import type { Law } from './lawTypes';
import { standardNormalQuantile } from './standardNormal';

type Parameters = [a: number, b: number, c: number, d: number];

/** What the parameters must fulfil, and the end of the sentence for people when they don't. */
type Rule = [holds: (...parameters: Parameters) => boolean, otherwise: string];

type Derived = 'kind' | 'truncatable' | 'check' | 'density' | 'logDensity' | 'draw';
type Row<Name extends string> = Omit<Law<Name>, Derived> &
  Partial<Pick<Law, 'truncatable' | 'draw'>> & { rules: Rule[] };
type WithDensity = Pick<Law, 'density'> | Pick<Law, 'logDensity'>;

/** A continuous law from its row; a row gives its density or the logarithm of it, or both. */
export function continuousLaw<Name extends string>(row: Row<Name> & WithDensity): Law<Name> {
  return { ...completed(row), kind: 'continuous', truncatable: row.truncatable ?? true };
}

/** A discrete law from its row; its quantiles are searched from the law's skewness. */
export function discreteLaw<Name extends string>(
  row: Omit<Row<Name>, 'quantile'> &
    Pick<Law, 'logDensity'> & { skewness(...parameters: Parameters): number },
): Law<Name> {
  const quantile: Law['quantile'] = (p, a, b, c, d, q) =>
    wholeQuantile(law, row.skewness(a, b, c, d), p, q, a, b, c, d);
  const law: Law<Name> = { ...completed<Name>({ ...row, quantile }), kind: 'discrete', truncatable: false };
  return law;
}

function completed<Name extends string>(
  row: Row<Name> & WithDensity,
): Omit<Law<Name>, 'kind' | 'truncatable'> {
  const { rules, ...rest } = row;
  const { name, parameters, quantile } = row;
  const density = 'density' in row ? row.density : undefined;
  const logDensity = 'logDensity' in row ? row.logDensity : undefined;
  return {
    ...rest,
    density: density ?? ((x, a, b, c, d) => Math.exp(logDensity!(x, a, b, c, d))),
    logDensity: logDensity ?? ((x, a, b, c, d) => Math.log(density!(x, a, b, c, d))),
    draw: row.draw ?? ((source, a, b, c, d) => quantile(source.uniform(), a, b, c, d)),
    check(a, b, c, d) {
      const given = [a, b, c, d];
      const missing = parameters.findIndex((_, i) => !Number.isFinite(given[i]));
      if (missing >= 0) return `${name}: ${parameters[missing]} must be a number.`;
      const broken = rules.find(([holds]) => !holds(a, b, c, d));
      return broken ? `${name}: ${broken[1]}.` : null;
    },
  };
}

/** The least whole number at which the share p is reached (or at most q is left, when q is given). */
function wholeQuantile(
  law: Law,
  skewness: number,
  p: number,
  q: number | undefined,
  a: number,
  b: number,
  c: number,
  d: number,
): number {
  const low = law.lower(a, b, c, d);
  const high = law.upper(a, b, c, d);
  if (!(p >= 0 && p <= 1)) return Number.NaN;
  const variance = law.variance(a, b, c, d);
  if (variance === 0) return Math.round(law.mean(a, b, c, d));
  if (p === 0) return low;
  if ((q ?? 1 - p) <= 0) return high;
  // The normal law's answer, corrected for skewness, is mostly within one of the true one.
  const z = standardNormalQuantile(p, q);
  const distance = Math.sqrt(variance) * (z + (skewness * (z * z - 1)) / 6);
  const guess = Math.min(high, Math.max(low, Math.round(law.mean(a, b, c, d) + distance)));
  let reached = guess;
  let missed = guess;
  if (reaches(law, guess, p, q, a, b, c, d)) {
    missed = guess - 1;
    for (let step = 2; missed >= low && reaches(law, missed, p, q, a, b, c, d); step *= 2) {
      reached = missed;
      missed -= step;
    }
    missed = Math.max(missed, low - 1);
  } else {
    reached = guess + 1;
    for (let step = 2; reached < high && !reaches(law, reached, p, q, a, b, c, d); step *= 2) {
      missed = reached;
      reached += step;
    }
    reached = Math.min(reached, high);
  }
  while (reached - missed > 1) {
    const middle = Math.floor((reached + missed) / 2);
    if (middle <= missed || middle >= reached) break; // neighbours beyond 2^53
    if (reaches(law, middle, p, q, a, b, c, d)) reached = middle;
    else missed = middle;
  }
  return reached;
}

/** By the smaller share, which has its digits. The margins let one that was rounded on its way here still reach its own number. */
function reaches(
  law: Law,
  k: number,
  p: number,
  q: number | undefined,
  a: number,
  b: number,
  c: number,
  d: number,
) {
  return q === undefined || p < q
    ? law.cdf(k, a, b, c, d) >= p * (1 - 1e-14)
    : law.survival(k, a, b, c, d) <= q * (1 + 1e-13);
}
