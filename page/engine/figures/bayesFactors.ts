import { formatBoundedBayesFactor } from './boundedBayesFactor';
import { formatExpOfLog } from './figureTexts';

/** A Bayes factor as an answer of the engine gives it. */
export interface BayesFactor {
  bf?: number;
  /** The true factor lies beyond `bf`, on this side. */
  bound?: string;
  approx: boolean;
  /** The sampling error of its logarithm. */
  logSe?: number;
  prior?: number;
  /** Natural logarithm. */
  log?: number;
  /** Why there is none. */
  why?: string;
  /** The factor lies beyond what the engine can state. */
  beyond: boolean;
}

type Answer = object | null | undefined;

/** The factor under a key, whose details stand beside it under longer keys. */
export function bayesFactorOf(answer: Answer, key: string): BayesFactor {
  const members = (answer ?? {}) as Record<string, unknown>;
  const numberAt = (name: string) => (typeof members[name] === 'number' ? members[name] : undefined);
  const textAt = (name: string) => (typeof members[name] === 'string' ? members[name] : undefined);
  return {
    bf: numberAt(key),
    bound: textAt(`${key}Bound`),
    approx: members[`${key}Approx`] === true,
    logSe: numberAt(`${key}LogSe`),
    prior: numberAt(`${key}Prior`),
    log: numberAt(`${key}Log`),
    why: textAt(`${key}Why`),
    beyond: members[`${key}Beyond`] === true,
  };
}

export function hasBayesFactor(answer: Answer, key: string): boolean {
  const { bf, log, why } = bayesFactorOf(answer, key);
  return bf !== undefined || Number.isFinite(log) || !!why;
}

/** An error of the logarithm above this is worth telling. */
const LOOSE_LOG_ERROR = Math.log(1.25);

export function bayesFactorValueText({ bf = 0, bound, approx, logSe = 0 }: Partial<BayesFactor>): string {
  if (!Number.isFinite(bf) || bf <= 0) return '—';
  const isLoose = approx || logSe > LOOSE_LOG_ERROR;
  const sign = bound === 'above' ? '> ' : bound === 'below' ? '< ' : isLoose ? '≈ ' : '';
  return sign + formatExpOfLog(Math.log(bf));
}

export function bayesFactorText(answer: Answer, key: string): string {
  const factor = bayesFactorOf(answer, key);
  const { bf, log } = factor;
  const bounded = formatBoundedBayesFactor(factor, true);
  if (bounded) return bounded;
  if (bf !== undefined) return bayesFactorValueText(factor);
  return log !== undefined && Number.isFinite(log) ? aboutPowerOfTen(log) : '';
}

/** The number with this natural logarithm: "about 10^12". */
export function aboutPowerOfTen(log: number): string {
  return `about 10^${Math.round(log / Math.LN10)}`;
}

const STRENGTHS: [below: number, words: string][] = [
  [3, 'barely worth mentioning'],
  [20, 'positive'],
  [150, 'strong'],
  [Number.POSITIVE_INFINITY, 'very strong'],
];

/** How strongly the factor speaks, and whether against the statement. */
export function bayesFactorWords(bf: number): string {
  const strength = bf >= 1 ? bf : 1 / bf;
  const words = STRENGTHS.find(([below]) => strength < below)?.[1] ?? 'very strong';
  return bf < 1 && strength >= 3 ? `${words}, against` : words;
}
