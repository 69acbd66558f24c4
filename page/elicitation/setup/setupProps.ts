import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';

export interface SetupProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  kind: ElicitationKind;
  /** Stores the record; every change is stored at once. */
  onCommit(record: ElicitationRecord): void;
}
