/*
 * Turns pointer gestures on the network canvas into changes of the model. A drag from one node to
 * another passes isValidConnection and then onConnect, which adds the link. A drag that is not
 * valid ends in onConnectEnd, which gives the reason, links the node to itself, or sets createNode
 * so that a node can be made at that spot. Drops from the add buttons go through onDrop to
 * addNodeAt. The handlers read the store when the event comes, so they need not be rebuilt when it
 * changes.
 */
import { type FinalConnectionState, type InternalNode, useReactFlow } from '@xyflow/react';
import { type DragEvent, useCallback, useEffect, useMemo, useState } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import { typeNodeName } from '../../inspector/node/nodeNaming';
import { networkById } from '../../model/document/modelLookUps';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { useConnectKeys } from '../controls/useConnectKeys';
import { useEditGates } from './useEditGates';

/** What the add buttons drag. */
export const NODE_DRAG_TYPE = 'application/zorvik-node';
export type DraggedNode = 'node' | 'sim';

/** A link was dropped on the empty canvas: the node that it is to lead to is made there. */
export interface CreateNodeRequest {
  /**
   * Pixels of the browser window, for placing a menu; flow is the same point in canvas
   * coordinates, which depend on pan and zoom.
   */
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
  const tool = useModelStore((state) => state.graphTool);
  const { canEditStructure, calculating } = useEditGates();
  const byAlt = useConnectKeys(tool, canEditStructure && !calculating, useModelStore.getState().setGraphTool);

  /** Back to selecting, unless Alt holds the tool. */
  const endConnecting = useCallback(() => {
    const { graphTool, setGraphTool } = useModelStore.getState();
    // The ref is read at the moment of the call, so a key pressed or let go since the last render
    // counts.
    if (graphTool !== 'select' && !byAlt.current) setGraphTool('select');
  }, [byAlt]);

  // In use mode, and on a network that others made, there is nothing to connect.
  useEffect(() => {
    if (!canEditStructure) endConnecting();
  }, [canEditStructure, endConnecting]);

  const handlers = useMemo(
    () => ({
      isValidConnection: ({ source, target }: Ends) =>
        !!source && !!target && useModelStore.getState().canLink(source, target),
      onConnect({ source, target }: Ends) {
        if (source && target) useModelStore.getState().addLink(source, target);
        // One link per use of the tool: it goes back to selecting after each connection unless Alt
        // is held.
        endConnecting();
      },
      onConnectEnd(event: MouseEvent | TouchEvent, { toNode, fromNode, isValid }: FinalConnectionState) {
        // A valid connection has already been through onConnect; going on would handle the same
        // drag twice.
        if (!fromNode || isValid) return;
        // The node where the drag began is let through, because a link to itself is dealt with
        // below.
        if (toNode && toNode.id !== fromNode.id) return tellRefused(fromNode.id, toNode.id);
        // When a finger is lifted it is no longer in the event's touches, only in changedTouches.
        const { clientX, clientY } = 'changedTouches' in event ? event.changedTouches[0] : event;
        const at = flow.screenToFlowPosition({ x: clientX, y: clientY });
        // Must come before the request for a new node, or letting go over the starting node would
        // ask for one on top of it.
        if (isWithin(at, fromNode)) return linkToItself(fromNode.id);
        setCreateNode({ menuX: clientX, menuY: clientY, flow: at, source: fromNode.id });
      },
      onDragOver(event: DragEvent) {
        // Without this the browser does not accept the drop, and onDrop is not called.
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

/**
 * Both points are in canvas coordinates and the borders count as inside: a node at (100, 50)
 * measuring 120 by 40 covers x 100 to 220 and y 50 to 90.
 */
function isWithin({ x, y }: Position, { internals: { positionAbsolute: from }, measured }: InternalNode) {
  return (
    x >= from.x && x <= from.x + (measured.width ?? 0) && y >= from.y && y <= from.y + (measured.height ?? 0)
  );
}

function tellRefused(parentId: string, childId: string) {
  const { model, activeNetworkId } = useModelStore.getState();
  const network = networkById(model, activeNetworkId);
  const nodeAt = (nodeId: string) => network?.nodes.find(({ id }) => id === nodeId);
  const nameOf = (nodeId: string) => `“${nodeAt(nodeId)?.name || nodeId}”`;
  // An existing link is tested first, then an input as child. The loop is what remains, so a
  // further reason for canLink to refuse needs a branch of its own before it.
  const isLinked = network?.links.some(({ parent, child }) => parent === parentId && child === childId);
  notify({
    id: 'link-refused',
    intent: 'warning',
    timeout: 6000,
    title: 'Not linked',
    body: isLinked
      ? `${nameOf(parentId)} already leads to ${nameOf(childId)}.`
      : nodeAt(childId)?.configuration.input
        ? `${nameOf(childId)} is an input: it takes its value from another network, and has no parents in this one.`
        : `${nameOf(childId)} already leads to ${nameOf(parentId)}, so this link would close a loop.`,
  });
}

/** In a dynamic network a node may read its own earlier value. The canvas library ends no link where it began. */
function linkToItself(id: string) {
  const { canLink, addLink } = useModelStore.getState();
  // This way round onConnect also skips isValidConnection, so canLink has to be asked here.
  if (canLink(id, id)) addLink(id, id);
}

/** The new node's id, "" when it was refused. The user goes on by typing its name. */
export function addNodeAt(kind: DraggedNode, position?: Position): string {
  const { addNode, addSimulationNode } = useModelStore.getState();
  const id = (kind === 'sim' ? addSimulationNode : addNode)(position && { position });
  typeNodeName(id);
  return id;
}
