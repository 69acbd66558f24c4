import {
  isStatisticLink,
  type KeptApart,
  networksOnParticles,
  whatKeepsApart,
} from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';

/** A link as an editor offers it: it may not be there yet. */
export type OfferedLink = Pick<NetworkLink, 'sourceNetwork' | 'targetNetwork' | 'step' | 'type'>;

/** Why the link would act as One-way also as a Combined one; nothing where it would combine its networks. */
export function whyNotCombined(model: Model, particle: boolean, link: OfferedLink): KeptApart | undefined {
  const reason = whatKeepsApart(model, particle)(link);
  // As a Combined link it is no Statistic any more.
  return reason === 'statistic' && isStatisticLink(link) ? undefined : reason;
}

/** The reason in words: "“Components” runs on dynamic discretisation". */
export function notCombinedText(
  model: Model,
  particle: boolean,
  link: OfferedLink,
  reason: KeptApart,
): string {
  if (reason === 'engine') return discretisedText(discretisedEnds(model, particle, link));
  return {
    run: 'a network over time runs by itself',
    statistic: 'a Statistic link between the two networks keeps them apart',
    setting: 'the model is set to “Nothing combined”',
  }[reason];
}

/** The names of those of the link's networks that dynamic discretisation calculates, which combines nothing. */
export function discretisedEnds(model: Model, particle: boolean, link: OfferedLink): string[] {
  const onParticles = networksOnParticles(model, particle);
  return [link.sourceNetwork, link.targetNetwork]
    .filter((id) => !onParticles.has(id))
    .map((id) => networkById(model, id)?.name || id);
}

export function discretisedText(names: readonly string[]): string {
  return `${names.map((name) => `“${name}”`).join(' and ')} ${names.length > 1 ? 'run' : 'runs'} on dynamic discretisation`;
}
