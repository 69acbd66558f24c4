import type { DataTable, Model } from '../../../common/document/documentTypes';
import { dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { workingLikelihoodNodes } from '../../model/learning/workingNodes';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** The data set that a learning network takes its observations from, and the nodes that they are of. */
export function constructTable(
  model: Model,
  networkId: string,
): { table: DataTable; fedNodes: Set<string> } | undefined {
  const construct = constructOfNetwork(model, networkId);
  const table = dataTableOfConstruct(model, construct);
  return table && { table, fedNodes: workingLikelihoodNodes(construct) };
}
