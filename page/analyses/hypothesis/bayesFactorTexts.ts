/*
 * Turns Bayes factors into text on two paths. Sentences about a structure or a shared value go
 * through `factorSentence`, which works on the natural logarithm, so that factors beyond the range
 * of a number can still be written. Table cells go through `bayesFigureText`, which finds the
 * factor under a key and falls back from a bound to a value, a power of ten, a reason and at last
 * a dash.
 */
import type { SharedValueFactor, StructureFactor } from '../../../common/routes/hypothesisRouteTypes';
import {
  aboutPowerOfTen,
  bayesFactorOf,
  bayesFactorValueText,
  bayesFactorWords,
} from '../../engine/figures/bayesFactors';
import { formatBoundedBayesFactor } from '../../engine/figures/boundedBayesFactor';
import {
  formatExpOfLog,
  formatProbabilityAsPercent,
  superscriptPowers,
} from '../../engine/figures/figureTexts';
import { figureText } from '../../widgets/charts/figureFormats';

type Factor = Pick<SharedValueFactor, 'logBf' | 'bf' | 'approx'>;

/** How much the data favour the network over a simpler one, without a full stop. */
export function describeStructureBayesFactor({ question, against, ...factor }: StructureFactor): string {
  const statements = {
    shares: `free shares against ${against}`,
    related: 'correlated against independent variables',
    groups: 'each group its own value against one for all',
  };
  return factorSentence(factor, statements[question] ?? statements.groups);
}

/** How much the data favour a value for each network over one for all. */
export function describeSharedValueBayesFactor({ certain, ...factor }: SharedValueFactor): string {
  // `certain` goes before any number: with `bf` 2 beside it, the text still says that one shared
  // value is ruled out.
  return certain
    ? 'The posteriors do not overlap: one shared value is ruled out (beyond what the particles can measure).'
    : `${factorSentence(factor, 'different values against one shared value')}.`;
}

function factorSentence({ logBf, bf, approx }: Factor, statement: string) {
  // `bf` counts only when `logBf` is missing. A `bf` of 0 is falsy, so it becomes NaN here and a
  // dash on the next line.
  const log = logBf ?? (bf ? Math.log(bf) : Number.NaN);
  if (!Number.isFinite(log)) return '—';
  // `Math.exp` overflows to Infinity a little above 709 and falls to 0 near -745, so the limits
  // keep the factor finite and above 0 for choosing the words. The figure itself uses the
  // unlimited logarithm: -1000 divided by ln 10 is about -434.3, which reads 10⁻⁴³⁴.
  const strength = bayesFactorWords(Math.exp(Math.min(700, Math.max(-700, log))));
  return `Bayes factor ${formatExpOfLog(log)} (${strength}${approx ? ', approximate' : ''}) for ${statement}`;
}

interface FigureText {
  text: string;
  tip?: string;
  /** There is no figure, only the reason. */
  isReason?: boolean;
}

/** The factor under a key of an answer, for a cell of a table; `what` names the statement and its alternative. */
export function bayesFigureText(answer: object, key: string, what: string): FigureText {
  const factor = bayesFactorOf(answer, key);
  const { bf, log, why } = factor;
  const beyond = formatBoundedBayesFactor(factor);
  if (beyond) return { text: beyond, tip: [`${what}: ${beyond}.`, why].filter(Boolean).join(' ') };
  if (bf !== undefined) {
    const text = bayesFactorValueText(factor);
    return { text, tip: text === '—' ? undefined : factorTip(factor, `${what}: ${text}`) };
  }
  // Only the logarithm is known here. For 30 the power is 30 / ln 10, about 13.03, so the text is
  // 'about 10¹³'.
  if (log !== undefined && Number.isFinite(log)) {
    const text = superscriptPowers(aboutPowerOfTen(log));
    const strength = bayesFactorWords(log > 0 ? Number.POSITIVE_INFINITY : 0);
    return { text, tip: [`${what}: ${text} (${strength}).`, why].filter(Boolean).join(' ') };
  }
  return why ? { text: 'not stated', tip: `${what}: ${why}`, isReason: true } : { text: '—' };
}

const BOUND =
  'A bound: the particles cannot measure how far beyond it (the point lies beyond them). Model comparison (Compare with) measures it from the two networks’ evidence.';

function factorTip(
  { bf = 0, bound, approx, logSe, prior }: ReturnType<typeof bayesFactorOf>,
  value: string,
): string {
  // `logSe` is an error on the log scale, so its exponential is a factor to multiply or divide by:
  // 0.1 gives about 1.1052. A missing or zero error is falsy and is filtered out below.
  const error = logSe && `Monte Carlo error about ×/÷ ${figureText(Math.exp(logSe))}.`;
  // At most one closing remark is shown: a bound goes before 'Approximate.', and that before the
  // Monte Carlo error.
  return [
    `${value}${bound ? '' : ` (${bayesFactorWords(bf)})`}.`,
    prior !== undefined && `Its prior probability ${formatProbabilityAsPercent(prior)}.`,
    bound ? BOUND : approx ? 'Approximate.' : error,
  ]
    .filter(Boolean)
    .join(' ');
}
