import type { EventRateSpec, LifetimeSpec } from '../../../common/document/learningTypes';
import type { PriorSlot } from '../../../common/routes/learningRouteTypes';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw } from '../priorLaws';
import { isLearned, positive } from './rowGroups';

type RateSpec = Pick<
  EventRateSpec & LifetimeSpec,
  'priorTreatment' | 'meanPrior' | 'strengthPrior' | 'spreadPrior' | 'mean' | 'strength' | 'ratePrior'
>;

/**
 * The law of each rate: given, or that of a population whose mean and spread are learned. `shape`: the node of a shape by
 * which the rate is larger than that of failures, which the prior's figures speak of.
 */
export function ratePriorOf(spec: RateSpec, network: NetworkWriter, shape = ''): string {
  const times = shape && `${shape} * `;
  if (!isLearned(spec)) {
    if (spec.ratePrior) return priorLaw(spec.ratePrior, 'the rate', 'positive').text;
    const { events, scale } = fixedPrior(spec);
    return `Gamma(${events}, ${times}${scale})`;
  }
  const hyper = (id: string, name: string, law: unknown) =>
    network.numeric({ id: network.id(id), name }, priorLaw(law, name, 'positive').text, {
      role: 'hyperparameter',
    });
  const mu = hyper('mu', `Population average ${shape && 'failure '}rate (μ)`, spec.meanPrior);
  if (spec.strengthPrior) {
    const kappa = hyper('kappa', 'Strength (κ)', spec.strengthPrior);
    return `Gamma(${kappa}, ${times}${mu} / ${kappa})`;
  }
  const cv = hyper('cv', 'Spread between groups (cv)', spec.spreadPrior);
  return `Gamma(1 / ${cv}^2, ${times}${mu} * ${cv}^2)`;
}

function fixedPrior({ mean, strength }: RateSpec): { events: number; scale: number } {
  const events = positive(strength, 'The strength of the prior');
  return { events, scale: positive(mean, 'The mean rate of the prior') / events };
}

/** `shape`: about how many times as large as that of failures the rate is, where it has a shape. */
export function rateSlots(spec: RateSpec, exact: boolean, shape?: number): PriorSlot[] {
  if (isLearned(spec)) return [];
  const { events, scale } = fixedPrior(spec);
  const conjugate = `Gamma(${events}, ${shape ? Number((shape * scale).toPrecision(3)) : scale})`;
  const value = spec.ratePrior || conjugate;
  return [
    {
      key: 'ratePrior',
      node: 'rate',
      label: shape ? 'Rate (k / mean life) prior, above 0' : 'Rate prior, above 0',
      default: conjugate,
      value,
      form: 'conjugate',
      ...(exact && { conjugate: 'Gamma' }),
      exact: exact && /^\s*Gamma\s*\(/.test(value),
    },
  ];
}

export function rateModel(spec: RateSpec, shape = ''): string[] {
  const times = shape && `${shape}·`;
  if (!isLearned(spec)) {
    const { events, scale } = fixedPrior(spec);
    return [`rate ~ ${spec.ratePrior || `Gamma(${events}, ${times}${Number(scale.toPrecision(4))})`}`];
  }
  return [
    spec.strengthPrior ? `rate_g ~ Gamma(κ, ${times}μ/κ)` : `rate_g ~ Gamma(1/cv², ${times}μ·cv²)`,
    `mu ~ ${spec.meanPrior}`,
    spec.strengthPrior ? `kappa ~ ${spec.strengthPrior}` : `cv ~ ${spec.spreadPrior}`,
  ];
}

/** The exact interval of a rate from a count over an exposure. */
export const RATE_INTERVAL = 'exact, by χ²';
