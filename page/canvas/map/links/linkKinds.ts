import type { Model, NetworkLink } from '../../../../common/document/documentTypes';
import { type LinkMechanism, linkMechanisms } from '../../../rules/links/linkMechanism';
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
  return link.aggKinds ? linkKindSummary(link.aggKinds).kind : linkMechanisms(model, particle)(link);
}

/** What the link passes, where that is not the whole distribution. */
export function linkLabelText(link: NetworkLink): string {
  const { type = 'Marginals', passState } = link;
  if (type === 'Marginals') return '';
  return type === 'State' ? `= ${passState || 'state'}` : linkTypeLabel(link);
}
