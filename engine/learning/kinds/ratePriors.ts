import type { EventRateSpec, LifetimeSpec } from '../../../common/document/learningTypes';
import type { PriorSlot } from '../../../common/routes/learningRouteTypes';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw } from '../priorLaws';
import { isLearned, positive } from './groups';

type RateSpec = Pick<
  EventRateSpec & LifetimeSpec,
  'priorTreatment' | 'meanPrior' | 'strengthPrior' | 'spreadPrior' | 'mean' | 'strength' | 'ratePrior'
>;

/** The law of each rate: given, or that of a population whose mean and spread are learned. */
export function ratePriorOf(spec: RateSpec, network: NetworkWriter): string {
  if (!isLearned(spec))
    return priorLaw(spec.ratePrior || defaultRatePrior(spec), 'the rate', 'positive').text;
  const hyper = (id: string, name: string, law: unknown) =>
    network.numeric({ id: network.id(id), name }, priorLaw(law, name, 'positive').text, {
      role: 'hyperparameter',
    });
  const mu = hyper('mu', 'Population average rate (μ)', spec.meanPrior);
  if (spec.strengthPrior) {
    const kappa = hyper('kappa', 'Strength (κ)', spec.strengthPrior);
    return `Gamma(${kappa}, ${mu} / ${kappa})`;
  }
  const cv = hyper('cv', 'Spread between groups (cv)', spec.spreadPrior);
  return `Gamma(1 / ${cv}^2, ${mu} * ${cv}^2)`;
}

function defaultRatePrior({ mean, strength }: RateSpec): string {
  const events = positive(strength ?? 1, 'The strength of the prior');
  return `Gamma(${events}, ${positive(mean ?? 1, 'The mean rate of the prior') / events})`;
}

export function rateSlots(spec: RateSpec, exact: boolean): PriorSlot[] {
  if (isLearned(spec)) return [];
  const conjugate = defaultRatePrior(spec);
  const value = spec.ratePrior || conjugate;
  return [
    {
      key: 'ratePrior',
      node: 'rate',
      label: 'Rate prior, above 0',
      default: conjugate,
      value,
      form: 'conjugate',
      conjugate: 'Gamma',
      exact: exact && /^\s*Gamma\s*\(/.test(value),
    },
  ];
}

export function rateModel(spec: RateSpec): string[] {
  if (!isLearned(spec)) return [`rate ~ ${spec.ratePrior || defaultRatePrior(spec)}`];
  return [
    spec.strengthPrior ? 'rate_g ~ Gamma(κ, μ/κ)' : 'rate_g ~ Gamma(1/cv², μ·cv²)',
    `mu ~ ${spec.meanPrior ?? ''}`,
    spec.strengthPrior ? `kappa ~ ${spec.strengthPrior}` : `cv ~ ${spec.spreadPrior ?? ''}`,
  ];
}

/** The exact interval of a rate from a count over an exposure. */
export const RATE_INTERVAL = 'exact, by χ²';
