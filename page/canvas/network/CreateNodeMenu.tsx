/*
 * Lets the user pick which kind of node to put at the end of a drawn link, then adds it and links
 * the source of the request to it. Both edits run inside one asOneStep call, and onCreated follows
 * them.
 */
import { MenuItem } from '@fluentui/react-components';
import { ContextMenuFrame } from '../../kit/controls/ContextMenuFrame';
import { useModelStore } from '../../model/store/modelStore';
import { asOneStep } from '../controls/asOneStep';
import { AddNodeIcon, AddSimulationNodeIcon } from '../controls/CommandIcons';
import { addNodeAt, type CreateNodeRequest, type DraggedNode } from './useConnectTool';

interface CreateNodeMenuProps {
  request: CreateNodeRequest;
  onClose(): void;
  /** Back to the select tool. */
  onCreated(): void;
}

/** Makes the node that a link was drawn to. */
export function CreateNodeMenu({ request, onClose, onCreated }: CreateNodeMenuProps) {
  const { menuX: x, menuY: y, flow, source } = request;
  const create = (kind: DraggedNode) => {
    asOneStep(() => {
      const id = addNodeAt(kind, flow);
      // Without an id there is no node to link to, so the link is left out.
      if (id) useModelStore.getState().addLink(source, id);
    });
    onCreated();
  };
  // Leaves 220 px to the right and 96 px below: in a window 1000 px wide, x = 900 gives left =
  // 780.
  const place = { left: Math.min(x, window.innerWidth - 220), top: Math.min(y, window.innerHeight - 96) };
  return (
    <ContextMenuFrame x={x} y={y} name="Create node" place={place} onClose={onClose}>
      <MenuItem icon={<AddNodeIcon />} onClick={() => create('node')}>
        Add node
      </MenuItem>
      <MenuItem icon={<AddSimulationNodeIcon />} onClick={() => create('sim')}>
        Add simulation node
      </MenuItem>
    </ContextMenuFrame>
  );
}
