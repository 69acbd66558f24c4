import type { Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { networkById } from '../../model/document/modelLookUps';
import { uniqueNetworkName } from '../../model/document/modelTemplate';
import { useModelStore } from '../../model/store/modelStore';
import { openOrCreateComparison } from '../../model/views/analysisOpeners';

/** The other dynamic networks over the network's time table. */
export function timeTableSiblings(model: Model, { id, dbn }: Network): Network[] {
  const tableId = dbn?.tableId;
  if (!tableId) return [];
  return model.networks.filter(
    (each) => each.id !== id && isDynamicNetwork(each) && !each.unrolledFrom && each.dbn?.tableId === tableId,
  );
}

/**
 * Makes the comparison of a dynamic network with a copy to change, with the series that it shows, or with the
 * others on its time table. All but the first is opened. Answers its id; null when there is nothing to compare with.
 */
export function compareWithSiblingNetworks(
  networkId: string,
  other: 'copy' | 'series' | 'table',
): string | null {
  const { model, past, openAnalysis, ...store } = useModelStore.getState();
  const network = networkById(model, networkId);
  if (!network || !isDynamicNetwork(network)) return null;
  if (other === 'copy') {
    const copy = store.duplicateNetwork(networkId);
    if (!copy) return null;
    store.renameNetwork(
      copy,
      uniqueNetworkName(useModelStore.getState().model, `${network.name} – alternative`),
    );
    const id = openOrCreateComparison([networkId, copy]);
    store.squashUndoSince(model, past);
    return id;
  }
  const series = networkById(model, network.seriesViewOf?.network);
  const others = other === 'series' ? (series ? [series] : []) : timeTableSiblings(model, network);
  if (!others.length) return null;
  const id = openOrCreateComparison([networkId, ...others.map((each) => each.id)]);
  openAnalysis(id);
  return id;
}
