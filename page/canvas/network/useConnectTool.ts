import { type FinalConnectionState, type InternalNode, useReactFlow } from '@xyflow/react';
import { type DragEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import { typeNodeName } from '../../inspector/node/nodeNaming';
import { useModelStore } from '../../model/store/modelStore';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { editGates, useEditGates } from './useEditGates';

/** What the add buttons drag. */
export const NODE_DRAG_TYPE = 'application/zorvik-node';
export type DraggedNode = 'node' | 'sim';

/** A link was dropped on the empty canvas: the node that it is to lead to is made there. */
export interface CreateNodeRequest {
  menuX: number;
  menuY: number;
  flow: Position;
  source: string;
}

interface Ends {
  source: string | null;
  target: string | null;
}

export function useConnectTool() {
  const flow = useReactFlow();
  const [createNode, setCreateNode] = useState<CreateNodeRequest | null>(null);
  /** The connect tool is on because Alt is held. */
  const byAlt = useRef(false);

  /** Back to selecting, unless Alt holds the tool. */
  const endConnecting = useCallback(() => {
    const { graphTool, setGraphTool } = useModelStore.getState();
    if (graphTool !== 'select' && !byAlt.current) setGraphTool('select');
  }, []);
  useAltKey(byAlt);

  // In use mode, and on a network that others made, there is nothing to connect.
  const { canEditStructure } = useEditGates();
  useEffect(() => {
    if (!canEditStructure) endConnecting();
  }, [canEditStructure, endConnecting]);

  const handlers = useMemo(
    () => ({
      isValidConnection: ({ source, target }: Ends) =>
        !!source && !!target && useModelStore.getState().canLink(source, target),
      onConnect({ source, target }: Ends) {
        if (source && target) useModelStore.getState().addLink(source, target);
        endConnecting();
      },
      onConnectEnd(event: MouseEvent | TouchEvent, { toNode, fromNode }: FinalConnectionState) {
        if (!fromNode || (toNode && toNode.id !== fromNode.id)) return;
        const { clientX, clientY } = 'changedTouches' in event ? event.changedTouches[0] : event;
        const at = flow.screenToFlowPosition({ x: clientX, y: clientY });
        if (isWithin(at, fromNode)) return linkToItself(fromNode.id);
        setCreateNode({ menuX: clientX, menuY: clientY, flow: at, source: fromNode.id });
      },
      onDragOver(event: DragEvent) {
        event.preventDefault();
        event.dataTransfer.dropEffect = 'copy';
      },
      onDrop(event: DragEvent) {
        const kind = event.dataTransfer.getData(NODE_DRAG_TYPE);
        if (kind !== 'node' && kind !== 'sim') return;
        event.preventDefault();
        addNodeAt(kind, flow.screenToFlowPosition({ x: event.clientX, y: event.clientY }));
      },
    }),
    [flow, endConnecting],
  );
  const closeCreateNode = useCallback(() => setCreateNode(null), []);
  return { createNode, closeCreateNode, endConnecting, handlers };
}

function isWithin({ x, y }: Position, { internals: { positionAbsolute: from }, measured }: InternalNode) {
  return (
    x >= from.x && x <= from.x + (measured.width ?? 0) && y >= from.y && y <= from.y + (measured.height ?? 0)
  );
}

/** In a dynamic network a node may read its own earlier value. The canvas library ends no link where it began. */
function linkToItself(id: string) {
  const { canLink, addLink } = useModelStore.getState();
  if (canLink(id, id)) addLink(id, id);
}

/** The new node's id, "" when it was refused. The user goes on by typing its name. */
export function addNodeAt(kind: DraggedNode, position?: Position): string {
  const { addNode, addSimulationNode } = useModelStore.getState();
  const id = (kind === 'sim' ? addSimulationNode : addNode)(position && { position });
  typeNodeName(id);
  return id;
}

/** Holding Alt connects without a change of tool; Escape ends connecting. */
function useAltKey(byAlt: { current: boolean }) {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const state = useModelStore.getState();
      const { canEditStructure, calculating } = editGates(state);
      if (event.key !== 'Alt' || !canEditStructure || isWorkCovered()) return;
      if (!event.repeat && !calculating && state.graphTool === 'select' && !byAlt.current) {
        byAlt.current = true;
        state.setGraphTool('connect');
      }
      // Else the system takes the key for its menu.
      if (byAlt.current) event.preventDefault();
    };
    // Menus and dialogs take the key first.
    const onEscape = (event: KeyboardEvent) => {
      const { graphTool, setGraphTool } = useModelStore.getState();
      if (event.key === 'Escape' && graphTool !== 'select') setGraphTool('select');
    };
    const release = () => {
      if (!byAlt.current) return;
      byAlt.current = false;
      useModelStore.getState().setGraphTool('select');
    };
    const onKeyUp = (event: KeyboardEvent) => event.key === 'Alt' && release();
    window.addEventListener('keydown', onKeyDown, true);
    window.addEventListener('keydown', onEscape);
    window.addEventListener('keyup', onKeyUp, true);
    window.addEventListener('blur', release);
    return () => {
      release();
      window.removeEventListener('keydown', onKeyDown, true);
      window.removeEventListener('keydown', onEscape);
      window.removeEventListener('keyup', onKeyUp, true);
      window.removeEventListener('blur', release);
    };
  }, [byAlt]);
}
