/*
 * Chooses one sentence that tells why influence is not shown, going from an unrolled step through
 * dynamic networks and time series to whatever other construct the network belongs to. The first
 * match wins, so the order of the tests matters.
 */
import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** Why the influence of nodes on one another is not shown on the network; null where it is. */
export function influenceUnavailableNote(model: Model, networkId: string | null | undefined): string | null {
  const network = networkById(model, networkId);
  if (!network) return null;
  const only = 'Influence is shown on ordinary networks;';
  if (network.unrolledFrom) return `${only} this is one step of an unrolled dynamic network.`;
  if (isDynamicNetwork(network) || network.dbn)
    return `${only} a dynamic network’s arcs join different time steps.`;
  const construct = constructOfNetwork(model, network.id);
  // Has to precede the last test, which gives the learning text for whatever construct is left and
  // would give it for a time series too.
  if (network.fromSeries || network.seriesViewOf || construct?.kind === 'timeSeries')
    return `${only} this is a time series.`;
  return construct
    ? `${only} in a learning network the data nodes are observed, and what matters is how far the data moved each parameter.`
    : null;
}
