/*
 * Puts a regression specification into English sentences: the family, outcome, link and
 * covariates, then factors, priors and the number of rows. The main function collects optional
 * sentences in reading order and drops those that don't apply, while helpers word the factors and
 * the priors. It accepts a partial specification, so each part has a wording or a default for what
 * is not filled in yet.
 */
import { entryOf } from '../../../common/document/entryOf';
import type { GlmFactor, GlmSpec } from '../../../common/document/learningTypes';
import { mainFactors, regressionRows } from '../../../common/learning/regressionRows';
import { countOf } from '../../../common/text/countTexts';
import { regressionFamilyLabel } from '../../engine/constructs/constructLabels';
import { joinWithAnd } from './learningTexts';

interface RegressionForm {
  family: string;
  link: string;
  /** One node holds every row. */
  isOneNode: boolean;
}

/** States a regression in full: what explains what, under which priors, from how many rows. */
export function regressionWords(spec: Partial<GlmSpec>, { family, link, isOneNode }: RegressionForm): string {
  const { covariates = [], rows = [] } = spec;
  const outcome = spec.outcome?.trim() || 'y';
  // Only a yes/no outcome names the value being explained, as in "sick (yes = 1)".
  const success = family === 'bernoulli' ? ` (${successLabel(spec)} = 1)` : '';
  const parts = [
    `${regressionFamilyLabel(family, link)} of ${outcome}${success}, ${link} link, on ${joinWithAnd(covariates) || 'no covariates'}`,
    ...factorWords(spec),
  ];
  // Conditions that fail leave false in this list, which the filter at the end removes before
  // joining. A new optional sentence can follow the same pattern.
  const sentences = [
    `${parts.join('; ')}.`,
    family === 'ordinal' && `P(${outcome} ≤ k) = Φ(cut_k − η).`,
    family === 'poisson' &&
      rows.some(({ exposure }) => exposure !== undefined) &&
      "Each row's exposure enters as log exposure.",
    priorWords(spec, family),
    `${countOf(rows.length, 'row')}.`,
    isOneNode && 'Calculated as one node holding every row.',
  ];
  return sentences.filter(Boolean).join(' ');
}

/** The outcome's value that a yes/no regression explains. */
export function successLabel({ outcomeStates = {} }: Partial<GlmSpec>): string {
  // The first label whose state is 'True' wins: { ill: 'True', well: 'False' } gives "ill". With
  // no such label the answer is 'True' itself.
  return Object.keys(outcomeStates).find((label) => entryOf(outcomeStates, label) === 'True') ?? 'True';
}

function factorWords(spec: Partial<GlmSpec>): string[] {
  const factors = mainFactors(spec);
  const fixed = factors.filter(({ effect }) => effect === 'fixed');
  // Whatever is not 'fixed' is worded as random, a factor with no effect given included.
  const random = factors.filter(({ effect }) => effect !== 'fixed');
  const crossed = (spec.factors ?? []).flatMap(({ interaction }) =>
    interaction ? [interaction.join(' × ')] : [],
  );
  const { levels } = regressionRows(spec);
  // The reference is the first level that regressionRows lists for the factor. Before there are
  // levels, the text says "its first level" instead.
  const against = ({ name }: GlmFactor) => `${name} (against ${levels.get(name)?.[0] ?? 'its first level'})`;
  return [
    ...(fixed.length
      ? [`with ${joinWithAnd(fixed.map(against))} as categories, each level's effect against the first`]
      : []),
    ...random.map(({ name, slopes = [] }) => {
      const varying = slopes.length ? ` and slopes on ${joinWithAnd(slopes)}` : '';
      return `${name} (random intercepts${varying}: its levels drawn from Normal(0, τ²), τ learned)`;
    }),
    ...(crossed.length ? [`the interaction${crossed.length > 1 ? 's' : ''} ${joinWithAnd(crossed)}`] : []),
  ];
}

function priorWords(
  { coefPrior, coefPriors, covariates = [], standardise }: Partial<GlmSpec>,
  family: string,
) {
  if (coefPrior?.treatment === 'learned') return 'The coefficients share a learned scale (ridge).';
  // A scale of zero or below counts as none typed, so the law below falls back on 2.5.
  const typed = coefPrior?.scale && coefPrior.scale > 0 ? coefPrior.scale : undefined;
  // Without a scale of their own, coefficients in any unit are what they are on standardised covariates.
  const isStandardised = standardise !== false || typed === undefined;
  const unit = isStandardised && family === 'gaussian' ? ' in standard deviations of the outcome' : '';
  // With standardise false and a scale of 1, this gives "Coefficients Normal(0, 1²)." and nothing
  // more. With standardise false and no scale, a gaussian family still gets "Normal(0, 2.5²) in
  // standard deviations of the outcome", and "on standardised covariates" if there are covariates.
  const law = `Coefficients Normal(0, ${typed ?? 2.5}²)${unit}`;
  const own = Object.keys(coefPriors ?? {}).length ? ', some with their own priors' : '';
  return `${law}${isStandardised && covariates.length ? ' on standardised covariates' : ''}${own}.`;
}
