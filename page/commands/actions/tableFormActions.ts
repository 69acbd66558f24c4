import type { TableForm } from '../../../common/document/tableTypes';
import { useModelStore } from '../../model/store/modelStore';

/** Opens the selected node's table in a window and turns it into the form, as far as the node can have it. */
export function openTableForm(form: TableForm) {
  const { selectedNodeId, nptFloating, toggleNptFloating, requestNptForm } = useModelStore.getState();
  if (!selectedNodeId) return;
  if (!nptFloating) toggleNptFloating();
  requestNptForm(selectedNodeId, form);
}
