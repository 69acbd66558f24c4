import {
  crossNetworkModeOf,
  isStatisticLink,
  linkJoins,
  passesToOrFromRun,
  runsOverTime,
  statisticLinkPairs,
} from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { networkById } from '../../model/store/storeModelHelpers';

/** What a link does in a calculation: make one of two networks, pass particles forward, or pass one number. */
export type LinkMechanism = 'join' | 'feed' | 'statistic';

export const LINK_MECHANISM_LABELS: Record<LinkMechanism, string> = {
  join: 'Combined',
  feed: 'One-way',
  statistic: 'Statistic',
};

/** What any link of the model does in a calculation. */
export function linkMechanisms(model: Model, particle: boolean): (link: NetworkLink) => LinkMechanism {
  const mode = particle ? crossNetworkModeOf(model) : 'passResults';
  const [pairs, runs] = [statisticLinkPairs(model), runsOverTime(model)];
  return (link) => {
    const alone = passesToOrFromRun(link, runs);
    if (mode === 'combineAll' && !alone) return 'join';
    if (isStatisticLink(link)) return 'statistic';
    return !alone && linkJoins(link, mode, pairs) ? 'join' : 'feed';
  };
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
