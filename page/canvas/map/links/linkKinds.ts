import {
  crossNetworkModeOf,
  isStatisticLink,
  statisticLinkPairs,
} from '../../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink } from '../../../../common/document/documentTypes';
import { type LinkMechanism, linkMechanism } from '../../../rules/links/linkMechanism';
import { linkTypeLabel } from '../../../rules/links/linkWords';
import { linkKindSummary, type MapLink } from '../groupCollapse';

/** How the lines of the map tell what a link does. */
export const LINK_LINES: Record<LinkMechanism, { dash?: string; width: number }> = {
  join: { width: 2.75 },
  feed: { dash: '7 4', width: 1.75 },
  statistic: { dash: '2 4', width: 1.5 },
};

/** What a link does under the engine on which the model is calculated. */
export function linkKindIn(model: Model, particle: boolean, link: MapLink): LinkMechanism {
  if (link.aggKinds) return linkKindSummary(link.aggKinds).kind;
  if (particle) return linkMechanism(link, crossNetworkModeOf(model), cachedStatisticLinkPairs(model));
  return isStatisticLink(link) ? 'statistic' : 'feed';
}

let known: { links?: NetworkLink[]; pairs: Set<string> } | undefined;

/** The `statisticLinkPairs`, for all links of the map that ask. */
function cachedStatisticLinkPairs(model: Model): Set<string> {
  if (!known || known.links !== model.links) known = { links: model.links, pairs: statisticLinkPairs(model) };
  return known.pairs;
}

/** What the link passes, where that is not the whole distribution. */
export function linkLabelText(link: NetworkLink): string {
  const { type = 'Marginals', passState } = link;
  if (type === 'Marginals') return '';
  return type === 'State' ? `= ${passState || 'state'}` : linkTypeLabel(link);
}
