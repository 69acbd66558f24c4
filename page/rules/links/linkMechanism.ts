import { crossNetworkModeOf, isStatisticLink, linkJoins } from '../../../common/document/crossNetworkPlan';
import type {
  CrossNetworkMode,
  Model,
  NetworkLink,
  NetworkLinkType,
} from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { networkById } from '../../model/store/storeModelHelpers';

/** What a link does in a calculation: make one of two networks, pass particles forward, or pass one number. */
export type LinkMechanism = 'join' | 'feed' | 'statistic';

export const LINK_MECHANISM_LABELS: Record<LinkMechanism, string> = {
  join: 'Combined',
  feed: 'One-way',
  statistic: 'Statistic',
};

/** `statisticPairs` are the model's `statisticLinkPairs`. */
export function linkMechanism(
  link: NetworkLink,
  mode: CrossNetworkMode,
  statisticPairs: Set<string>,
): LinkMechanism {
  if (mode === 'combineAll') return 'join';
  if (isStatisticLink(link)) return 'statistic';
  return linkJoins(link, mode, statisticPairs) ? 'join' : 'feed';
}

/** Whether the user may choose that a link passes its source's distribution forward only. */
export function mayPassForwardOnly(
  model: Model,
  particle: boolean,
  sourceNetworkId: string,
  type?: NetworkLinkType,
): boolean {
  if (isDynamicNetwork(networkById(model, sourceNetworkId))) return true;
  return particle && (crossNetworkModeOf(model) === 'automatic' || type === 'MarginalForward');
}
