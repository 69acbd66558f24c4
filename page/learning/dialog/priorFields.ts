/*
 * Decides which prior fields the dialog offers for the form as it stands, and reports a figure in
 * them that is not a number. The kind picks a branch, and the treatment then decides between laws
 * for a learned prior and numbers for a fixed one, while shape and growth priors are laws either
 * way. A rate or life prior typed as an override takes the place of the number fields. The check
 * runs over the same list, so a text left behind in a field no longer offered cannot raise a
 * problem.
 */
import type { DialogForm, PriorMember } from './dialogForm';
import { hasLogLife } from './dialogSpec';

export interface PriorField {
  /**
   * Also the key of the field's text in form.texts, where the number check reads it.
   */
  key: PriorMember;
  label: string;
  /** The field holds a law, of any quantity or of one that cannot be negative; else a number. */
  law?: 'any' | 'positive';
  /** How it follows the data, in more than three words. */
  caption?: string;
}

/**
 * Most quantities here cannot be negative, so that is the default. A quantity that can be, such as
 * a mean of raw values or a log life (below 0 for a life under 1), has to pass 'any'.
 */
const law = (key: PriorMember, label: string, support: 'any' | 'positive' = 'positive'): PriorField => ({
  ...{ key, label, law: support },
});
/**
 * Leaving law unset is what marks the field as a number and brings it under priorNumberProblem.
 */
const number = (key: PriorMember, label: string): PriorField => ({ key, label });

/**
 * The same object stands in two of the tables below, and priorFieldsOf returns those tables' own
 * arrays. A caller that wants to change a field or the list must copy it first.
 */
const MEAN_PRIOR = law('meanPrior', 'Population mean (μ) prior, between 0 and 1');
const MEAN = number('mean', 'Mean (μ), between 0 and 1');

/** By how the prior of a probability is given: the fields when it is learned, and when it is fixed. */
const PROBABILITY_FIELDS: Record<
  DialogForm['priorParam'],
  Record<DialogForm['priorTreatment'], PriorField[]>
> = {
  ab: {
    learned: [
      law('alphaPrior', 'Successes already seen (α) prior'),
      law('betaPrior', 'Failures already seen (β) prior'),
    ],
    fixed: [number('alpha', 'Successes already seen (α)'), number('beta', 'Failures already seen (β)')],
  },
  meanConc: {
    learned: [MEAN_PRIOR, law('concentrationPrior', 'Notional sample size (κ) prior, above 0')],
    fixed: [MEAN, number('concentration', 'Notional sample size (κ)')],
  },
  meanSpread: {
    learned: [MEAN_PRIOR, law('spreadPrior', 'Spread between groups (s) prior, between 0 and 1')],
    fixed: [MEAN, number('spread', 'Spread (s), between 0 and 1')],
  },
};

/** The fields in which the chosen prior is given. */
export function priorFieldsOf(form: DialogForm): PriorField[] {
  const isLearned = form.priorTreatment === 'learned';
  switch (form.kind) {
    case 'betaBinomial':
      return PROBABILITY_FIELDS[form.priorParam][form.priorTreatment];
    case 'normal':
      return normalFields(form, isLearned);
    case 'eventRate':
      return eventRateFields(form, isLearned);
    case 'lifetime':
      // The shape or σ field comes first and does not depend on the treatment: it is a law even
      // when the prior of the life is fixed. The exponential has none.
      return [...lifetimeShape(form), ...lifetimeFields(form, isLearned)];
    case 'reliabilityGrowth':
      // Asked for as a law under either treatment, as the growth model has no number fields.
      return [law('betaPrior', 'Growth shape (β) prior, above 0')];
    // Kinds without prior fields of this sort end here. The multinomial, for one, keeps its prior
    // counts in the data rows.
    default:
      return [];
  }
}

function normalFields({ spreadForm }: DialogForm, isLearned: boolean) {
  // A fixed prior needs both figures whatever spreadForm says, so the test for it comes later.
  if (!isLearned) return [number('mean', 'Population mean (μ)'), number('betweenSd', 'Between-group SD (τ)')];
  const mean: PriorField = {
    ...law('meanPrior', 'Population mean (μ) prior', 'any'),
    caption: 'from the data: 10 × their spread',
  };
  // A law for τ is asked for only if the spread is given as a standard deviation; otherwise the
  // mean is the sole field of this list.
  return spreadForm === 'sd' ? [mean, law('betweenSdPrior', 'Between-group SD (τ) prior')] : [mean];
}

function eventRateFields({ texts, overrides }: DialogForm, isLearned: boolean) {
  // A typed rate prior replaces mean and strength together, so neither field is offered beside it.
  if (!isLearned)
    return overrides.ratePrior
      ? []
      : [
          {
            ...number('mean', 'Mean rate (μ), per unit of exposure'),
            caption: 'weak: 10 × the data’s rate',
          },
          number('strength', 'Strength (κ), in events'),
        ];
  // A non-empty strengthPrior text keeps the second field on κ, so that a prior stored in those
  // terms can be seen and edited. Without one the field asks for the spread between groups.
  return [
    law('meanPrior', 'Population average rate (μ) prior, above 0'),
    texts.strengthPrior
      ? law('strengthPrior', 'Strength (κ) prior, above 0')
      : law('spreadPrior', 'Spread between groups (cv) prior, above 0'),
  ];
}

function lifetimeShape({ family }: DialogForm): PriorField[] {
  if (family === 'weibull') return [law('shapePrior', 'Shape (k) prior')];
  if (family === 'gamma') return [law('shapePrior', 'Shape (k) prior')];
  return family === 'lognormal' ? [law('sigmaPrior', 'Spread of log life (σ) prior, above 0')] : [];
}

function lifetimeFields(form: DialogForm, isLearned: boolean): PriorField[] {
  // Splits the laws by what their prior is about: the logarithm of a life here, a failure rate
  // below. The same spreadPrior key serves both, but it means an SD of log life in the first case
  // and a fraction of the average in the second.
  if (hasLogLife(form)) {
    if (isLearned)
      return [
        law('logLifePrior', 'Log life (m) prior: the population’s typical log life', 'any'),
        law('spreadPrior', 'Spread between groups (s) prior, SD of log life'),
      ];
    // The Weibull's η is the age by which about 63 % have failed, not the median, so the label
    // must differ.
    const life = form.family === 'weibull' ? 'Typical life (η)' : 'Typical (median) life';
    return form.overrides.lifePrior
      ? []
      : [
          number('typicalLife', `${life}, in the data’s time units`),
          number('lifeSpread', 'Life spread (SD of its log)'),
        ];
  }
  if (isLearned)
    return [
      law('meanPrior', 'Population average failure rate (μ) prior, per unit of time'),
      law('spreadPrior', 'Spread between groups (cv) prior, above 0'),
    ];
  // The person gives a life, not a rate, so the text is stored under typicalLife, unlike the mean
  // of an event rate.
  return form.overrides.ratePrior
    ? []
    : [
        number('typicalLife', 'Typical life (1 / rate), in the data’s time units'),
        number('strength', 'Strength (κ), in failures'),
      ];
}

/** A typing error in a figure of the prior, which would otherwise count as 0. */
export function priorNumberProblem(form: DialogForm): string | undefined {
  // Laws are skipped, since an expression is no plain number. An absent text reads as 0 and a
  // blank one converts to 0, so both pass; "1e3" passes as well, while "1,5" becomes NaN and is
  // reported.
  const wrong = priorFieldsOf(form).find(
    ({ key, law }) => !law && !Number.isFinite(Number(form.texts[key] ?? 0)),
  );
  // Names the first wrong field in display order; the next one appears once that is mended. No
  // wrong field gives undefined.
  return wrong && `${wrong.label}: “${form.texts[wrong.key]}” is not a number.`;
}
