import type { Network, Node } from '../../../common/document/documentTypes';
import { keptFor } from '../../../common/lists/keptFor';
import { unevenColumns } from './normalisedShares';
import { isComputedNode } from './tableForm';

/** The nodes whose typed probabilities don't add up to 1 everywhere, so that the calculation scales them. */
export const scaledTables = keptFor((network: Network): Node[] => network.nodes.filter(isScaled));

/** An input node has the values that a link gives it, whatever its table says. */
function isScaled(node: Node) {
  const { input, table } = node.configuration;
  return !input && !isComputedNode(node) && unevenColumns(table?.probabilities ?? []).length > 0;
}
