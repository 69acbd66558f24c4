import type { Network, Node } from '../../../common/document/documentTypes';
import { unevenColumns } from './normalisedShares';
import { isComputedNode } from './tableForm';

const known = new WeakMap<Network, Node[]>();

/** The nodes whose typed probabilities don't add up to 1 everywhere, so that the calculation scales them. */
export function scaledTables(network: Network): Node[] {
  let scaled = known.get(network);
  if (!scaled) known.set(network, (scaled = network.nodes.filter(isScaled)));
  return scaled;
}

/** An input node has the values that a link gives it, whatever its table says. */
function isScaled(node: Node) {
  const { input, table } = node.configuration;
  return !input && !isComputedNode(node) && unevenColumns(table?.probabilities ?? []).length > 0;
}
