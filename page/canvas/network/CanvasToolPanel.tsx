/*
 * Draws the panel that switches the tool of the canvas and offers new nodes by drag or click. The
 * edit gates decide what is there: where the structure can't be edited only the select tool is
 * drawn, and during a calculation the other buttons stay in place but are disabled. A drag carries
 * the kind of node to whatever handles the drop, while a click adds the node at once through
 * addNodeAt.
 */
import { CursorRegular, FlowRegular } from '@fluentui/react-icons';
import type { DragEvent } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';
import { CanvasPanel, PanelLine } from '../controls/CanvasPanel';
import { AddNodeIcon, AddSimulationNodeIcon } from '../controls/CommandIcons';
import { addNodeAt, type DraggedNode, NODE_DRAG_TYPE } from './useConnectTool';
import { useEditGates } from './useEditGates';

/** The tools of the canvas, and the nodes that can be dragged onto it. */
export function CanvasToolPanel() {
  const tool = useModelStore((state) => state.graphTool);
  const { canEditStructure, isHandBuilt, calculating } = useEditGates();
  const { setGraphTool } = useModelStore.getState();
  return (
    <CanvasPanel position="top-left" vertical>
      <IconButton
        tip="Move & select — drag to pan, Shift+drag to select an area (Esc)"
        name="Move & select tool"
        pressed={tool === 'select'}
        icon={<CursorRegular />}
        onClick={() => setGraphTool('select')}
      />
      {canEditStructure && (
        <>
          <IconButton
            tip="Connect: drag from a parent onto a child to add an edge. Tip: hold Alt to connect without switching tools"
            name="Connect tool"
            pressed={tool === 'connect'}
            disabledFocusable={calculating}
            icon={<FlowRegular />}
            onClick={() => setGraphTool(tool === 'connect' ? 'select' : 'connect')}
          />
          <PanelLine vertical />
          <AddButton kind="node" name="Add node" learns={!isHandBuilt} disabled={calculating} />
          <AddButton kind="sim" name="Add simulation node" learns={!isHandBuilt} disabled={calculating} />
        </>
      )}
    </CanvasPanel>
  );
}

interface AddButtonProps {
  kind: DraggedNode;
  name: string;
  /** The network is built from its data, and takes no nodes by hand. */
  learns: boolean;
  disabled: boolean;
}

function AddButton({ kind, name, learns, ...button }: AddButtonProps) {
  // Either reason disables click and drag, but learns alone picks the tip, so a network built from
  // its data explains itself during a calculation too.
  const disabled = learns || button.disabled;
  return (
    <IconButton
      tip={
        learns
          ? 'This network is built from its data. Add nodes to another network and link them to its outputs, or convert this one first'
          : `${name} — drag onto the canvas, or click to drop`
      }
      name={name}
      icon={kind === 'sim' ? <AddSimulationNodeIcon /> : <AddNodeIcon />}
      disabledFocusable={disabled}
      draggable={!disabled}
      style={{ cursor: disabled ? undefined : 'grab' }}
      onDragStart={(event: DragEvent) => {
        // Browsers let the data of a drag be written only while it starts, so the kind has to be
        // set here.
        event.dataTransfer.setData(NODE_DRAG_TYPE, kind);
        // A drop target that asks for another effect than copy gets no drop.
        event.dataTransfer.effectAllowed = 'copy';
      }}
      onClick={() => addNodeAt(kind)}
    />
  );
}
