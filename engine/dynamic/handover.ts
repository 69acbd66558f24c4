import type { Node } from '../../common/document/documentTypes';

/** Ordinary networks that read a dynamic network's nodes and have findings of their own. */
export interface HandoverNetworks {
  networks: { id: string; nodes: Pick<Node, 'id'>[] }[];
}

const DECLINED = 'this engine does not weigh a run over time by the findings of other networks';

/** Says for every node that its network's findings did not count. */
export function declinedHandover({ networks }: HandoverNetworks) {
  return {
    nodes: Object.fromEntries(
      networks.map(({ id, nodes }) => [
        id,
        Object.fromEntries(nodes.map((node) => [node.id, { declined: DECLINED }])),
      ]),
    ),
  };
}
