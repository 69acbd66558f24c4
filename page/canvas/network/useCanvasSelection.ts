import { type KeyboardEvent, type MouseEvent, useMemo, useRef, useState } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import { LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from '../../model/layout/nodePositions';
import { useModelStore } from '../../model/store/modelStore';
import { isMoveDone, storeKeyMove } from '../controls/cardKeys';
import { placeClearOfOthers } from '../layout/boxPlacement';
import { type FlowNode, type FlowStore, flowNodes, selectClicked, useFlowStore } from './flowElements';

/** Where a node lies and how large it is; one not measured yet has the usual size. */
export function boxOf({ position, measured }: FlowNode) {
  const { width: w = LAYOUT_NODE_WIDTH, height: h = LAYOUT_NODE_HEIGHT } = measured ?? {};
  return { ...position, w, h };
}

/** What clicks and drags do. The handlers stay the same, so that the canvas is not drawn anew for them. */
export function useCanvasSelection(endConnecting: () => void) {
  const store = useFlowStore();
  const [isBoxDragged, setBoxDragged] = useState(false);
  /** In the order in which the user chose them: the first may be the cause, and the others what it changes. */
  const selected = useRef<string[]>([]);
  const handlers = useMemo(
    () => ({
      onNodeClick(event: MouseEvent, { id, type }: { id: string; type?: string }) {
        const { colourPainting, colourClipboardSet, colourClipboard, setNodeBg, selectNode } =
          useModelStore.getState();
        if (colourPainting && colourClipboardSet && type === 'bnNode') setNodeBg([id], colourClipboard);
        else {
          selectClicked(store, event, id);
          selectNode(id);
        }
      },
      onPaneClick() {
        const { selectNode, clearHighlight } = useModelStore.getState();
        selectNode(null);
        clearHighlight();
        endConnecting();
      },
      onSelectionChange({ nodes }: { nodes: { id: string }[] }) {
        const now = new Set(nodes.map(({ id }) => id));
        const ids = [...new Set([...selected.current.filter((id) => now.has(id)), ...now])];
        selected.current = ids;
        const { selectedNodeId, selectedNodeIds, selectNode, setSelectedNodeIds } = useModelStore.getState();
        // A drag or a box selects too, and the inspector is to show what has the ring.
        if (ids.length === 1 && ids[0] !== selectedNodeId) selectNode(ids[0]);
        else if (ids.join('\0') !== selectedNodeIds.join('\0')) setSelectedNodeIds(ids);
      },
      onNodeDragStop(_: unknown, __: unknown, dragged: unknown[]) {
        const nodes = dragged as FlowNode[];
        if (nodes.length === 1 && nodes[0].type === 'bnNode') dropClear(store, nodes[0]);
        else storePositions(nodes);
      },
      onKeyUp: (event: KeyboardEvent) =>
        isMoveDone(event) &&
        storeKeyMove(() => storePositions(flowNodes(store).filter(({ selected }) => selected))),
      onSelectionDragStart: () => setBoxDragged(true),
      onSelectionDragStop(_: unknown, dragged: unknown[]) {
        setBoxDragged(false);
        storePositions(dragged as FlowNode[]);
      },
    }),
    [store, endConnecting],
  );
  return { isBoxDragged, handlers };
}

/** A node that is dropped alone moves off the others. */
function dropClear(store: FlowStore, { id }: FlowNode) {
  const nodes = flowNodes(store);
  const dropped = nodes.find((node) => node.id === id)!;
  const others = nodes.filter((node) => node.id !== id && node.type === 'bnNode' && !node.hidden);
  const position = placeClearOfOthers(boxOf(dropped), others.map(boxOf));
  if (position.x !== dropped.position.x || position.y !== dropped.position.y)
    store.optionsStore
      .getState()
      .setNodes(nodes.map((node) => (node.id === id ? ({ ...node, position } as FlowNode) : node)));
  useModelStore.getState().setNodePosition(id, position);
}

/** One undo step for all that were moved together. */
function storePositions(nodes: FlowNode[]) {
  const { nodes: moved, notes } = partedMoves(
    nodes,
    Object.fromEntries(nodes.map(({ id, position }) => [id, position])),
  );
  useModelStore.getState().setCanvasPositions(moved, notes);
}

/** The moves of nodes and those of notes. */
export function partedMoves(nodes: readonly FlowNode[], moves: Record<string, Position>) {
  const ofType = (type: FlowNode['type']) =>
    Object.fromEntries(
      nodes.flatMap((node) => (node.type === type && moves[node.id] ? [[node.id, moves[node.id]]] : [])),
    );
  return { nodes: ofType('bnNode'), notes: ofType('stickyNote') };
}
