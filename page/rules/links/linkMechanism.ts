import {
  crossNetworkModeOf,
  isStatisticLink,
  linkCombinesUnderMode,
  networksOnParticles,
  whatKeepsApart,
} from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { networkById } from '../../model/document/modelLookUps';
import { type OfferedLink, whyNotCombined } from './notCombined';

/** What a link does in a calculation: make one of two networks, pass particles forward, or pass one number. */
export type LinkMechanism = 'join' | 'feed' | 'statistic';

export const LINK_MECHANISM_LABELS: Record<LinkMechanism, string> = {
  join: 'Combined',
  feed: 'One-way',
  statistic: 'Statistic',
};

type MechanismOf = (link: NetworkLink) => LinkMechanism;

interface LinkRules {
  model: Model;
  particle: boolean;
  mechanismOf: MechanismOf;
  onParticles: ReadonlySet<string>;
}

/** For the model last asked about: all rows and lines that show links ask. */
let known: LinkRules | undefined;

function linkRules(model: Model, particle: boolean): LinkRules {
  if (known?.model !== model || known.particle !== particle) {
    const onParticles = networksOnParticles(model, particle);
    known = { model, particle, onParticles, mechanismOf: newMechanisms(model, particle) };
  }
  return known;
}

/** What any link of the model does in a calculation. */
export function linkMechanisms(model: Model, particle: boolean): MechanismOf {
  return linkRules(model, particle).mechanismOf;
}

/** Whether particles can go over the link: dynamic discretisation passes and takes distributions alone. */
export function isBetweenParticles(
  model: Model,
  particle: boolean,
  { sourceNetwork, targetNetwork }: Pick<NetworkLink, 'sourceNetwork' | 'targetNetwork'>,
): boolean {
  const { onParticles } = linkRules(model, particle);
  return onParticles.has(sourceNetwork) && onParticles.has(targetNetwork);
}

function newMechanisms(model: Model, particle: boolean): MechanismOf {
  const [mode, keptApart] = [crossNetworkModeOf(model), whatKeepsApart(model, particle)];
  return (link) => {
    if (linkCombinesUnderMode(link, mode) && !keptApart(link)) return 'join';
    return isStatisticLink(link) ? 'statistic' : 'feed';
  };
}

/** Whether the user may choose that a link passes its source's distribution forward only. */
export function mayPassForwardOnly(model: Model, particle: boolean, link: OfferedLink): boolean {
  if (isDynamicNetwork(networkById(model, link.sourceNetwork))) return true;
  if (crossNetworkModeOf(model) !== 'automatic') return particle && link.type === 'MarginalForward';
  return particle || !whyNotCombined(model, particle, link);
}
