import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { networkById } from '../../model/document/modelLookUps';
import { alignElicitationParents } from '../../model/elicitation/elicitationRecord';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { elicitationStatus, signOffRecord } from './elicitationStatus';

/** Whether the expert can accept the node's table: it follows from the answers, and nothing is open. */
export function canAccept(network: Network, node: Node, record: ElicitationRecord | undefined): boolean {
  if (!record) return false;
  const { signOff, ...elicitation } = record;
  const { configuration } = node;
  const open: Node = {
    ...node,
    configuration: { ...configuration, table: { ...configuration.table, elicitation } },
  };
  return elicitationStatus(network, open).status === 'coherent';
}

/** Marks the node's table as accepted by the expert; does nothing while it can't be. */
export function acceptElicitation(networkId: string, nodeId: string): void {
  const { model, setElicitation } = useModelStore.getState();
  const network = networkById(model, networkId);
  const node = nodeOf(network, nodeId);
  const stored = node?.configuration.table?.elicitation;
  if (!network || !node || !stored) return;
  const record = alignElicitationParents(network, node, stored);
  if (canAccept(network, node, record))
    setElicitation(nodeId, signOffRecord(network, node, record), undefined, networkId);
}
