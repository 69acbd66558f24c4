import { isStatisticLink, linkJoins } from '../../../common/document/crossNetworkPlan';
import type { CrossNetworkMode, NetworkLink } from '../../../common/document/documentTypes';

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
