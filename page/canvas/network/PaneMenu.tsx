import { MenuDivider, MenuItem } from '@fluentui/react-components';
import type { Position } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import { useModelStore } from '../../model/store/modelStore';
import { ContextMenuFrame } from '../controls/ContextMenuFrame';
import { flowNodes, selectOnly, useFlowStore } from './flowElements';
import { addNodeAt } from './useConnectTool';
import { useEditGates } from './useEditGates';

export interface PaneMenuRequest {
  x: number;
  y: number;
  /** The same point on the canvas. */
  flow: Position;
}

/** The menu of the empty canvas. */
export function PaneMenu({ x, y, flow, onClose }: PaneMenuRequest & { onClose(): void }) {
  const store = useFlowStore();
  const { canEditStructure, isHandBuilt } = useEditGates();
  const network = useModelStore(({ model, activeNetworkId }) =>
    model.networks.find(({ id }) => id === activeNetworkId),
  );
  const canPaste = useModelStore((state) => !!state.nodeClipboard?.nodes.length);
  const { highlightIo, pasteNodes, addAnnotation } = useModelStore.getState();
  const all = flowNodes(store);
  const inputs = network?.nodes.filter(({ configuration }) => configuration.input).length ?? 0;
  const outputs = network?.nodes.filter(({ configuration }) => configuration.output).length ?? 0;
  const editsNodes = canEditStructure && isHandBuilt;
  return (
    <ContextMenuFrame x={x} y={y} name="Canvas actions" onClose={onClose}>
      <MenuItem
        disabled={!all.length}
        onClick={() =>
          selectOnly(
            store,
            all.map(({ id }) => id),
          )
        }
      >
        Select all{all.length > 0 && ` (${all.length})`}
      </MenuItem>
      {inputs + outputs > 0 && <MenuDivider />}
      {inputs > 0 && (
        <MenuItem onClick={() => highlightIo('input')}>Highlight input nodes ({inputs})</MenuItem>
      )}
      {outputs > 0 && (
        <MenuItem onClick={() => highlightIo('output')}>Highlight output nodes ({outputs})</MenuItem>
      )}
      {editsNodes && (
        <>
          <MenuDivider />
          <MenuItem disabled={!canPaste} onClick={() => pasteNodes({ at: flow })}>
            Paste here
          </MenuItem>
          <MenuDivider />
          <MenuItem onClick={() => addNodeAt('node', flow)}>Add node here</MenuItem>
          <MenuItem onClick={() => addNodeAt('sim', flow)}>Add simulation node here</MenuItem>
        </>
      )}
      {canEditStructure && network && (
        <>
          <MenuDivider />
          <MenuItem
            onClick={() => addAnnotation(network.id, { id: `note-${newUuid()}`, position: flow, text: '' })}
          >
            Add note here
          </MenuItem>
        </>
      )}
    </ContextMenuFrame>
  );
}
