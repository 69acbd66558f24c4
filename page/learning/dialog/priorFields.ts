import { type DialogForm, type FieldKey, fieldText } from './dialogForm';

export interface PriorField {
  key: FieldKey;
  label: string;
  /** The field holds a law, of any quantity or of one that cannot be negative; else a number. */
  law?: 'any' | 'positive';
}

const law = (key: FieldKey, label: string, support: 'any' | 'positive' = 'positive'): PriorField => ({
  ...{ key, label, law: support },
});
const number = (key: FieldKey, label: string): PriorField => ({ key, label });

const MEAN_PRIOR = law('betaBinomial.meanPrior', 'Population mean (μ) prior, between 0 and 1');
const MEAN = number('betaBinomial.mean', 'Mean (μ), between 0 and 1');

/** By how the prior of a probability is given: the fields when it is learned, and when it is fixed. */
const PROBABILITY_FIELDS: Record<
  DialogForm['priorParam'],
  Record<DialogForm['priorTreatment'], PriorField[]>
> = {
  ab: {
    learned: [
      law('betaBinomial.alphaPrior', 'Successes already seen (α) prior'),
      law('betaBinomial.betaPrior', 'Failures already seen (β) prior'),
    ],
    fixed: [
      number('betaBinomial.alpha', 'Successes already seen (α)'),
      number('betaBinomial.beta', 'Failures already seen (β)'),
    ],
  },
  meanConc: {
    learned: [MEAN_PRIOR, law('betaBinomial.concentrationPrior', 'Notional sample size (κ) prior, above 0')],
    fixed: [MEAN, number('betaBinomial.concentration', 'Notional sample size (κ)')],
  },
  meanSpread: {
    learned: [
      MEAN_PRIOR,
      law('betaBinomial.spreadPrior', 'Spread between groups (s) prior, between 0 and 1'),
    ],
    fixed: [MEAN, number('betaBinomial.spread', 'Spread (s), between 0 and 1')],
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
      return [...lifetimeShape(form), ...lifetimeFields(form, isLearned)];
    case 'reliabilityGrowth':
      return [law('reliabilityGrowth.betaPrior', 'Growth shape (β) prior, above 0')];
    default:
      return [];
  }
}

function normalFields({ spreadForm }: DialogForm, isLearned: boolean) {
  if (!isLearned)
    return [number('normal.mean', 'Population mean (μ)'), number('normal.betweenSd', 'Between-group SD (τ)')];
  const mean = law('normal.meanPrior', 'Population mean (μ) prior', 'any');
  return spreadForm === 'sd' ? [mean, law('normal.betweenSdPrior', 'Between-group SD (τ) prior')] : [mean];
}

function eventRateFields({ texts, overrides }: DialogForm, isLearned: boolean) {
  if (!isLearned)
    return overrides.ratePrior
      ? []
      : [
          number('eventRate.mean', 'Mean rate (μ), per unit of exposure'),
          number('eventRate.strength', 'Strength (κ), in events'),
        ];
  return [
    law('eventRate.meanPrior', 'Population average rate (μ) prior, above 0'),
    texts['eventRate.strengthPrior']
      ? law('eventRate.strengthPrior', 'Strength (κ) prior, above 0')
      : law('eventRate.spreadPrior', 'Spread between groups (cv) prior, above 0'),
  ];
}

function lifetimeShape({ family }: DialogForm): PriorField[] {
  if (family === 'weibull') return [law('lifetime.shapePrior', 'Shape (k) prior')];
  if (family === 'gamma') return [law('lifetime.gammaShapePrior', 'Shape (k) prior')];
  return family === 'lognormal' ? [law('lifetime.sigmaPrior', 'Spread of log life (σ) prior, above 0')] : [];
}

/** Whether the prior is on the logarithm of a typical life, not on a failure rate. */
export function hasLogLife({ family }: DialogForm): boolean {
  return family === 'weibull' || family === 'lognormal';
}

function lifetimeFields(form: DialogForm, isLearned: boolean): PriorField[] {
  if (hasLogLife(form)) {
    if (isLearned)
      return [
        law('lifetime.logLifePrior', 'Log life (m) prior: the population’s typical log life', 'any'),
        law('lifetime.spreadPrior', 'Spread between groups (s) prior, SD of log life'),
      ];
    const life = form.family === 'weibull' ? 'Typical life (η)' : 'Typical (median) life';
    return form.overrides.lifePrior
      ? []
      : [
          number('lifetime.typicalLife', `${life}, in the data’s time units`),
          number('lifetime.lifeSpread', 'Life spread (SD of its log)'),
        ];
  }
  if (isLearned)
    return [
      law('lifetime.meanPrior', 'Population average failure rate (μ) prior, per unit of time'),
      law('lifetime.spreadPrior', 'Spread between groups (cv) prior, above 0'),
    ];
  return form.overrides.ratePrior
    ? []
    : [
        number('lifetime.typicalLife', 'Typical life (1 / rate), in the data’s time units'),
        number('lifetime.strength', 'Strength (κ), in failures'),
      ];
}

/** A typing error in a figure of the prior, which would otherwise count as 0. */
export function priorNumberProblem(form: DialogForm): string | undefined {
  const wrong = priorFieldsOf(form).find(({ key, law }) => {
    const text = fieldText(form, key).trim();
    return !law && text && !Number.isFinite(Number(text));
  });
  return wrong && `${wrong.label}: “${fieldText(form, wrong.key)}” is not a number.`;
}
