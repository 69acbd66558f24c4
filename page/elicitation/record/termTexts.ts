/*
 * Puts a fitted coefficient into words for the reader: a subject, built from the factor and its
 * state, and an effect, built from the number. The effect is chosen by the term's kind and the
 * fit's family and link first, and only what none of these covers falls back to the effect that
 * came with the term. Nothing here changes the fit.
 */
import type { EffectKind, ElicitationFit, FitTerm } from '../../../common/routes/elicitationRouteTypes';
import { formatThreeSignificant, frequencyWords } from './answerTexts';

/** What a fitted coefficient is about, and what it does. */
export function describeTerm(
  term: FitTerm,
  fit: Pick<ElicitationFit, 'family' | 'link'>,
  nameOf: (parentId: string) => string,
  states: string[],
): { what: string; effect: string } {
  // A term without the flag counts as pinned down; only an explicit false adds the remark.
  const open = term.identified === false ? ' — not yet pinned down' : '';
  return { what: termSubject(term, nameOf, states), effect: fittedEffect(term, fit) + open };
}

/**
 * Without an effect, or with a kind that has no text, the bare number is shown.
 */
function effectText({ value, effect }: FitTerm): string {
  if (!effect) return formatThreeSignificant(value);
  return (EFFECT_TEXTS[effect.kind] ?? formatThreeSignificant)(effect.value);
}

const EFFECT_TEXTS: Record<EffectKind, (value: number) => string> = {
  oddsRatio: (ratio) => `odds ×${formatThreeSignificant(ratio)}`,
  ratio: (ratio) => `×${formatThreeSignificant(ratio)}`,
  shift: (shift) => `${shift >= 0 ? '+' : ''}${formatThreeSignificant(shift)}`,
  perDoubling: (ratio) => `each doubling ×${formatThreeSignificant(ratio)}`,
  perUnit: (ratio) => `each unit ×${formatThreeSignificant(ratio)}`,
  // A power of 2 gives 1.1² = 1.21, so "10% more gives 21% more".
  elasticity: (power) => `10% more gives ${formatThreeSignificant((1.1 ** power - 1) * 100)}% more`,
  weight: (weight) => `weight ${formatThreeSignificant(weight)}`,
};

/** Of a node with several states, the coefficient acts on the odds of this one against the first. */
function oddsState(key: string) {
  // The last "@" counts, so the part before it may contain that sign as well; a key without one
  // yields an empty string.
  const at = key.lastIndexOf('@');
  return at < 0 ? '' : key.slice(at + 1);
}

function termSubject(
  { key, label, kind, parent, state }: FitTerm,
  nameOf: (id: string) => string,
  states: string[],
) {
  const odds = oddsState(key);
  const suffix = odds && states.length ? ` (odds of ${odds} against ${states[0]})` : '';
  // A term without a parent has only its own label to go by.
  if (kind === 'intercept' || !parent) return label + suffix;
  return nameOf(parent) + (state !== undefined && kind !== 'weight' ? `: ${state}` : '') + suffix;
}

const MIXED_WEIGHTS: Record<string, string> = {
  'mixminmax:wmin': ' on the weakest',
  'mixminmax:wmax': ' on the strongest',
};

/**
 * The order of the cases matters: weights, variance and mean are settled by their kind before the
 * link is looked at.
 */
function fittedEffect(term: FitTerm, { family, link }: Pick<ElicitationFit, 'family' | 'link'>) {
  const { key, kind, value } = term;
  const isIntercept = kind === 'intercept';
  if (kind === 'weight' && family === 'TNormal')
    return `weight ${formatThreeSignificant(value)}${MIXED_WEIGHTS[key] ?? ''}`;
  // The value is a variance, so 0.04 reads as a spread of 0.2; a negative one counts as 0, as its
  // root would be NaN.
  if (kind === 'variance')
    return `spread ${formatThreeSignificant(Math.sqrt(Math.max(0, value)))} (on the 0–1 scale)`;
  if (kind === 'mean') return `centred at ${formatThreeSignificant(value)} (on the 0–1 scale)`;
  if (link === 'noisyOr')
    return isIntercept
      ? `${frequencyWords(value)} with none of the causes`
      : `causes it on its own ${frequencyWords(value)}`;
  // An intercept of 0 reads as odds ×1 when the key names a state, and otherwise as the frequency
  // for 1 / (1 + 1) = 0.5.
  if (link === 'logit' && isIntercept)
    return oddsState(key)
      ? `odds ×${formatThreeSignificant(Math.exp(value))} at the reference`
      : `${frequencyWords(1 / (1 + Math.exp(-value)))} at the reference`;
  return effectText(term);
}
