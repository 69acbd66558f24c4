import type { NetworkLink } from '../../../common/document/documentTypes';
import { networkLinkKey } from '../../../common/document/ids';
import { useModelStore } from '../../model/store/modelStore';
import { type NetworkRelation, relatives } from '../../model/views/highlights';
import { crossLinksOfNode } from '../../rules/links/linkWords';

/** Marks the cards that stand in the relation to a card, as the map draws them: groups may be collapsed. */
export function traceNetworks(card: string, relation: NetworkRelation, links: readonly NetworkLink[] = []) {
  const arrows = links.map((link) => ({
    from: link.sourceNetwork,
    to: link.targetNetwork,
    key: networkLinkKey(link),
  }));
  const { reached, keys } = relatives(arrows, card, relation);
  useModelStore.getState().setHighlight(reached, keys, card);
}

/** Marks the links of a node while the pointer is on its port, with the networks at their other ends. */
export function tracePort(port: { networkId: string; nodeId: string } | null) {
  const { model, setMapTrace } = useModelStore.getState();
  const linked = port && crossLinksOfNode(model, port.networkId, port.nodeId);
  setMapTrace(
    linked && {
      edges: linked.map(({ link }) => networkLinkKey(link)),
      cards: [...new Set(linked.map(({ networkId }) => networkId))],
    },
  );
}
