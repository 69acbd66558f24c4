import type { NodeChangeset } from '@xyflow/react';
import { type KeyboardEvent, type MouseEvent, useMemo, useState } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import { LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from '../../model/layout/nodePositions';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { isMoveKey, storeKeyMove } from '../controls/cardKeys';
import { useRings } from '../controls/useRings';
import { placeClearOfOthers } from '../layout/boxPlacement';
import {
  type FlowNode,
  type FlowStore,
  flowNodes,
  selectClicked,
  selectedIds,
  useFlowStore,
} from './flowElements';
import type { DrawnNetwork } from './useCanvasProjection';

/** Where a node lies and how large it is; one not measured yet has the usual size. */
export function boxOf({ position, measured }: FlowNode) {
  const { width: w = LAYOUT_NODE_WIDTH, height: h = LAYOUT_NODE_HEIGHT } = measured ?? {};
  return { ...position, w, h };
}

const chosenNodes = ({ selectedNodeIds }: StoreState) => selectedNodeIds;

/** What clicks and drags do. The handlers stay the same, so that the canvas is not drawn anew for them. */
export function useCanvasSelection({ nodes }: DrawnNetwork, endConnecting: () => void) {
  const store = useFlowStore();
  const [isBoxDragged, setBoxDragged] = useState(false);
  useRings(store, nodes, chosenNodes);
  const handlers = useMemo(
    () => ({
      onNodeClick(event: MouseEvent, { id, type }: { id: string; type?: string }) {
        const { colourPainting, colourClipboardSet, colourClipboard, setNodeBg } = useModelStore.getState();
        if (colourPainting && colourClipboardSet && type === 'bnNode') setNodeBg([id], colourClipboard);
        else {
          selectClicked(store, event, id);
          tellSelection(store, id);
        }
      },
      onEdgeClick: () => tellSelection(store),
      onPaneClick() {
        const { selectNode, clearHighlight } = useModelStore.getState();
        selectNode(null);
        clearHighlight();
        endConnecting();
      },
      // A drag, a box and keys select too.
      onNodesChange: (changes: Pick<NodeChangeset, 'getByType'>) =>
        changes.getByType('select').length > 0 && tellSelection(store),
      onNodeDragStop(_: unknown, __: unknown, dragged: unknown[]) {
        const nodes = dragged as FlowNode[];
        if (nodes.length === 1 && nodes[0].type === 'bnNode') dropClear(store, nodes[0]);
        else storePositions(nodes);
      },
      onKeyUp: (event: KeyboardEvent) =>
        isMoveKey(event) &&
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

/**
 * What the user has selected here is the store's selection, in the order in which he chose it: the first node may be the
 * cause, and the others what it changes.
 */
function tellSelection(store: FlowStore, clicked?: string) {
  const { selectedNodeIds, setSelectedNodeIds } = useModelStore.getState();
  const now = new Set(selectedIds(store));
  setSelectedNodeIds([...new Set([...selectedNodeIds.filter((id) => now.has(id)), ...now])], clicked);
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
