import type { Network, Node } from '../../../common/document/documentTypes';
import { withTable } from '../../model/networkEdits/editedNodes';
import { type TableHeaderLayout, tableHeaders } from '../../model/tables/tableShapes';

/** The layout of the node's table as if it held these probabilities. */
export function tableGridWith(network: Network, node: Node, probabilities: number[][]): TableHeaderLayout {
  return tableHeaders(network, withTable(node, { ...node.configuration.table, probabilities }));
}
