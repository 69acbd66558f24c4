import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { exactPercentile } from '../../../common/results/percentileReading';
import type { ClassicalFitRecord } from '../../../common/routes/learningRouteTypes';
import { withMinusSign } from '../../../common/text/minusSign';

/** The central interval that holds this share of the probability, where the result has both of its percentiles. */
export function centralInterval(
  statistics: SummaryStatistics | null | undefined,
  level: number,
): [lo: number, hi: number] | undefined {
  const percent = Number(((100 * (1 - level)) / 2).toFixed(9));
  const lo = exactPercentile(statistics, percent);
  const hi = exactPercentile(statistics, 100 - percent);
  return lo === null || hi === null ? undefined : [lo, hi];
}

/** "a", "a and b", "a, b and c". */
export function joinWithAnd(items: readonly string[]): string {
  if (items.length < 2) return items[0] ?? '';
  return `${items.slice(0, -1).join(', ')} and ${items.at(-1)}`;
}

/** A regression's mean as its link turns it: "logit P(failed = yes)". */
export function linkedText(link: string, term: string): string {
  if (link === 'identity') return term;
  return `${link === 'probit' ? 'Φ⁻¹' : link} ${term}`;
}

/** A coefficient in a sentence: three digits. */
export function formatCoefficient(x: number): string {
  const size = Math.abs(x);
  const text =
    size !== 0 && (size < 1e-4 || size >= 1e6) ? x.toExponential(2) : String(Number(x.toPrecision(3)));
  return withMinusSign(text);
}

/** How the intervals of a classical fit were made, each way once; nothing when it has none. */
export function ciMethods(fit: ClassicalFitRecord): { ciMethods?: string[] } {
  const methods = new Set(fit.terms.flatMap(({ ci95, ciMethod }) => (ci95 && ciMethod ? [ciMethod] : [])));
  return methods.size ? { ciMethods: [...methods] } : {};
}

/** The engine has the estimates of this kind, but not yet their standard errors. */
export function estimatesPending(fit: ClassicalFitRecord | null | undefined): boolean {
  return (
    !!fit?.terms.length &&
    fit.terms.every(({ se }) => se === undefined || se === null) &&
    fit.failures.some((text) => text.includes('come next'))
  );
}

/** A title with those parts behind it that it does not say already. */
export function joinTitleParts(title: string, parts: string): string {
  const isNew = (part: string) => part && !title.toLowerCase().includes(part.toLowerCase());
  return [title, ...parts.split(' · ').filter(isNew)].join(' · ');
}
