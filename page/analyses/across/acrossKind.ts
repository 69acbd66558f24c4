/*
 * Defines the analysis that compares one quantity, a node with the same id, across several
 * networks. The obstacle and the add step both rest on sharedNodeIds, so the catalogue's reason
 * for refusing and the actual start agree. A new analysis takes the first quantity of that list,
 * with the networks that share it, and goes into the model store.
 */
import { useModelStore } from '../../model/store/modelStore';
import { nodeRefList, nodeRefName } from '../blocks/nodeRefs';
import { BalanceIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { sharedNodeIds } from './sharedQuantities';

export const ACROSS_TITLE = 'Compare across networks';

export const acrossKind = defineAnalysis({
  kind: 'acrossNetworks',
  title: ACROSS_TITLE,
  word: 'Comparison across networks',
  icon: BalanceIcon,
  page: async () => (await import('./AcrossNetworksPage')).AcrossNetworksPage,
  section: 'Learning networks',
  newLabel: 'New comparison across networks',
  keywords: 'compare, networks, countries, plants, trials, which is larger, bayes factor',
  namesNetworks: true,
  namesCase: true,
  subtitle(model, { settings, data }) {
    const [first] = nodeRefList(settings.nodes);
    // Once there is a result its own label serves; until then the first chosen node gives the
    // name, and without nodes there is no subtitle.
    return data?.label ?? (first && nodeRefName(model, first));
  },
  obstacle: (model) => (sharedNodeIds(model).length ? undefined : 'No node appears in two networks yet'),
  add() {
    const { model, activeCaseId: dataSetId, addAnalysis, showNotice } = useModelStore.getState();
    // The list is sorted, so the start is the quantity found in most networks, a learned one
    // before others on a tie.
    const [quantity] = sharedNodeIds(model);
    if (!quantity) {
      showNotice(
        ACROSS_TITLE,
        'Compare across networks compares one quantity - a node with the same id - in two or more networks built on different data. No node appears in two networks yet.',
      );
      return undefined;
    }
    const { node, name, networks } = quantity;
    return (
      addAnalysis({
        kind: 'acrossNetworks',
        title: `${name} across networks`,
        scope: { networkId: '*', scopeNetworkIds: networks, dataSetId },
        settings: { nodes: networks.map((network) => ({ network, node })) },
        engine: 'tpx',
      }) || undefined
    );
  },
});
