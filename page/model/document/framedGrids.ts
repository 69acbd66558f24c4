import type { Model, Node } from '../../../common/document/documentTypes';
import { fitsFrame, gridFrame } from '../tables/gridFrames';

/**
 * Older files don't say what a kept grid was typed for: the states and parents of now, if it fits them. Such files know
 * their figures by the nodes as they stand there, so this comes after the comparison.
 */
export function withFramedGrids(model: Model): Model {
  const isOlder = ({ configuration: { table } }: Node) => !!table?.manualStash && !table.manualStash.parents;
  if (!model.networks.some(({ nodes }) => nodes.some(isOlder))) return model;
  return {
    ...model,
    networks: model.networks.map((network) => ({
      ...network,
      nodes: network.nodes.map((node) => {
        const { table } = node.configuration;
        const kept = isOlder(node) ? table!.manualStash! : undefined;
        const frame = kept && gridFrame(network, node);
        if (!kept || !frame || !fitsFrame(kept, frame)) return node;
        const framed = { ...table!, manualStash: { ...kept, ...frame } };
        return { ...node, configuration: { ...node.configuration, table: framed } };
      }),
    })),
  };
}
