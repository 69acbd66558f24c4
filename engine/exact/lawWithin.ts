import type { Law } from '../../common/laws/lawTypes';
import { truncatedQuantile, type Window, windowOf } from '../../common/laws/truncation';
import type { WeighedLaw } from './closedLaws';

/** Both ends belong to it. */
export interface Span {
  lower: number;
  upper: number;
}

/** Smaller shares have no digits from which to tell what lies inside. */
const LEAST_SHARE = 1e-300;

/** The parameters of a law of whole numbers or others: each k takes what lies in k ± ½, also at the ends of an even law. */
export function lawNumbers(law: Law, [a, b, c, d]: readonly number[], whole: boolean) {
  return whole && law.name === 'Uniform' ? [Math.ceil(a) - 0.5, Math.floor(b) + 0.5, c, d] : [a, b, c, d];
}

/** The window in which a law lies, with the bounds that stand behind its parameters. */
export function lawWindow(law: Law, values: readonly number[], whole: boolean): Window {
  const [a, b, c, d] = lawNumbers(law, values, whole);
  const { lower, upper } = boundsOf(values, whole);
  const half = whole ? 0.5 : 0;
  return windowOf(law, lower - half, upper + half, a, b, c, d);
}

function boundsOf([, , , , lower = -Infinity, upper = Infinity]: readonly number[], whole: boolean): Span {
  return whole ? { lower: Math.ceil(lower), upper: Math.floor(upper) } : { lower, upper };
}

/** What of a law lies in a range, with the weight that is left; nothing where none does. */
export function lawWithin(own: WeighedLaw, span: Span, whole: boolean): WeighedLaw[] {
  const { law, values, weight } = own;
  if (!law) return span.lower <= values[0] && values[0] <= span.upper ? [own] : [];
  const before = boundsOf(values, whole);
  const inside = boundsOf([0, 0, 0, 0, span.lower, span.upper], whole);
  const [lower, upper] = [Math.max(before.lower, inside.lower), Math.min(before.upper, inside.upper)];
  const cut = lower === -Infinity && upper === Infinity ? [] : [lower, upper];
  const left = { law, values: [...values.slice(0, 4), ...cut] };
  const share = lawWindow(law, left.values, whole).mass / lawWindow(law, values, whole).mass;
  return share > LEAST_SHARE ? [{ ...left, weight: weight * share }] : [];
}

/** The density of a law at a number, as the weight of this number alone. */
export function lawAt({ law, values, weight }: WeighedLaw, x: number): WeighedLaw[] {
  if (!law) return values[0] === x ? [{ values, weight }] : [];
  const { lower, upper, mass } = lawWindow(law, values, false);
  const [a, b, c, d] = values;
  const density = x >= lower && x <= upper ? law.density(x, a, b, c, d) / mass : 0;
  return density > 0 ? [{ values: [x], weight: weight * density }] : [];
}

/** The number below which a share of a mixture lies, one of its parts after the other. */
export function mixtureQuantile(parts: readonly WeighedLaw[], whole: boolean): (share: number) => number {
  const total = weightOf(parts);
  const windows = parts.map(({ law, values }) => law && lawWindow(law, values, whole));
  return (share) => {
    let left = share * total;
    let k = 0;
    while (k < parts.length - 1 && left >= parts[k].weight) left -= parts[k++].weight;
    const { law, values, weight } = parts[k];
    if (!law) return values[0];
    const [a, b, c, d] = lawNumbers(law, values, whole);
    const part = Math.min(1 - 2 ** -53, Math.max(2 ** -60, left / weight));
    const x = truncatedQuantile(law, windows[k]!, part, a, b, c, d);
    return whole ? Math.round(x) : x;
  };
}

export function weightOf(parts: readonly WeighedLaw[]): number {
  return parts.reduce((sum, { weight }) => sum + weight, 0);
}

export function withWeightOne(parts: readonly WeighedLaw[]): WeighedLaw[] {
  const total = weightOf(parts);
  return parts.map((part) => ({ ...part, weight: part.weight / total }));
}
