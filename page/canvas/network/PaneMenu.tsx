/*
 * Builds the context menu of the empty canvas, for selecting all, highlighting inputs and outputs,
 * and adding or pasting at the clicked point. The nodes to select come from the canvas store,
 * while inputs and outputs are counted in the active network of the model. Editing commands need
 * the edit gate and a network, and those that bring in nodes also need it to be hand-built.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import {
  ArrowExportRegular,
  ArrowImportRegular,
  ClipboardPasteRegular,
  ImageAddRegular,
  NoteAddRegular,
  SelectAllOnRegular,
} from '@fluentui/react-icons';
import type { Position } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import { ContextMenuFrame } from '../../kit/controls/ContextMenuFrame';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { readClipboardPicture } from '../../widgets/notes/modelPictures';
import { noteToWrite } from '../../widgets/notes/noteToWrite';
import { AddNodeIcon, AddSimulationNodeIcon } from '../controls/CommandIcons';
import { flowNodes, useFlowStore } from './flowElements';
import { pasteCopiedNodes } from './nodeClipboard';
import { addNodeAt } from './useConnectTool';
import { useEditGates } from './useEditGates';

/**
 * The frame opens at x and y, while new nodes, notes and pictures are placed by flow.
 */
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
  // May be missing: the counts then fall back to 0 and the editing part is left out.
  const network = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId));
  // Yields a boolean, so this subscription redraws the menu only when pasting becomes possible or
  // impossible, not for each newly copied set of nodes.
  const canPaste = useModelStore((state) => !!state.nodeClipboard?.nodes.length);
  const { setSelectedNodeIds, highlightIo, addAnnotation, showNotice } = useModelStore.getState();
  // The same list gives the count in the label and the ids that get selected, so the two agree.
  const all = flowNodes(store);
  // Counted apart from outputs, so a node configured as both adds 1 to each and appears under both
  // highlights.
  const inputs = network?.nodes.filter(({ configuration }) => configuration.input).length ?? 0;
  const outputs = network?.nodes.filter(({ configuration }) => configuration.output).length ?? 0;
  // Reached only from an item that is drawn when there is a network, which is why the assertion
  // below holds. The note goes to the network of the render that was clicked, even if another
  // becomes active while the clipboard is read.
  const pastePicture = async () => {
    const picture = await readClipboardPicture();
    // Only the width is passed along with the picture. Without a picture the model stays as it
    // was, and a notice explains why.
    if (picture)
      addAnnotation(network!.id, {
        id: `note-${newUuid()}`,
        position: flow,
        image: picture.src,
        width: picture.width,
      });
    else
      showNotice(
        'No image to paste',
        'The clipboard doesn’t contain an image — copy a picture (or use Copy as image) first.',
      );
  };
  return (
    <ContextMenuFrame x={x} y={y} name="Canvas actions" onClose={onClose}>
      <MenuItem
        icon={<SelectAllOnRegular />}
        disabled={!all.length}
        onClick={() => setSelectedNodeIds(all.map(({ id }) => id))}
      >
        Select all{all.length > 0 && ` (${all.length})`}
      </MenuItem>
      {inputs + outputs > 0 && <MenuDivider />}
      {inputs > 0 && (
        <MenuItem icon={<ArrowImportRegular />} onClick={() => highlightIo('input')}>
          Highlight input nodes ({inputs})
        </MenuItem>
      )}
      {outputs > 0 && (
        <MenuItem icon={<ArrowExportRegular />} onClick={() => highlightIo('output')}>
          Highlight output nodes ({outputs})
        </MenuItem>
      )}
      {canEditStructure && network && (
        <>
          <MenuDivider />
          {isHandBuilt && (
            <MenuItem
              icon={<ClipboardPasteRegular />}
              disabled={!canPaste}
              onClick={() => pasteCopiedNodes({ at: flow })}
            >
              Paste here
            </MenuItem>
          )}
          <MenuItem icon={<ImageAddRegular />} onClick={pastePicture}>
            Paste image here
          </MenuItem>
          <MenuDivider />
          {isHandBuilt && (
            <>
              <MenuItem icon={<AddNodeIcon />} onClick={() => addNodeAt('node', flow)}>
                Add node here
              </MenuItem>
              <MenuItem icon={<AddSimulationNodeIcon />} onClick={() => addNodeAt('sim', flow)}>
                Add simulation node here
              </MenuItem>
              <MenuDivider />
            </>
          )}
          <MenuItem icon={<NoteAddRegular />} onClick={() => addAnnotation(network.id, noteToWrite(flow))}>
            Add note here
          </MenuItem>
        </>
      )}
    </ContextMenuFrame>
  );
}
