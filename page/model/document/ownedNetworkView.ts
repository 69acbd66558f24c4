import type { Model, Network, NetworkLinkType } from '../../../common/document/documentTypes';
import { constructOfNetwork } from '../networks/constructLookups';
import { generatingAnalysisId, isGeneratedNetwork } from '../networks/generatedNetworks';
import { networkById } from './modelLookUps';

/** What the links editor says beside the choice of a link out of a learning network. */
export const LEARNING_ONE_WAY_NOTE =
  'Links out of a learning network are One-way, so observations in the receiving network do not change what was learned. Choose Combined when the receiving network has observations about the same quantity.';

/** Fields of the store that show a network inside its analysis. */
type OwnedNetworkView = { workspace: 'analyses'; ownedNetworkShown: string } & (
  | { openAnalysisId: null; analysePage: { networkId: string; tab: 'network' } }
  | { openAnalysisId: string; analysePage: null; analysisTab: 'network'; pendingAnalysisView: null }
);

/** Null for a network that no analysis owns: it is shown in its own workspace. */
export function ownedNetworkView(model: Model, network: Network): OwnedNetworkView | null {
  const shown = { workspace: 'analyses', ownedNetworkShown: network.id } as const;
  if (network.ownedBy === 'learning') {
    const networkId = network.seriesViewOf?.network ?? network.id;
    return { ...shown, openAnalysisId: null, analysePage: { networkId, tab: 'network' } };
  }
  const analysisId = generatingAnalysisId(network);
  if (!analysisId || !model.analyses?.some(({ id }) => id === analysisId)) return null;
  return {
    ...shown,
    openAnalysisId: analysisId,
    analysePage: null,
    analysisTab: 'network',
    pendingAnalysisView: null,
  };
}

/** Networks that are not edited by hand. */
export function isGeneratedOrLearningNetwork(model: Model, networkId: string): boolean {
  return !!constructOfNetwork(model, networkId) || isGeneratedNetwork(networkById(model, networkId));
}

/** The type that a new link out of the network starts with. */
export function defaultLinkTypeFrom(model: Model, networkId: string): NetworkLinkType {
  return isGeneratedOrLearningNetwork(model, networkId) ? 'MarginalForward' : 'Marginals';
}
