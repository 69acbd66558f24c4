import {
  type Edge,
  type Node,
  type NodeHandle,
  Position,
  type ReactFlowStoreApi,
  useReactFlowStoreApi,
  type XYPosition,
} from '@xyflow/react';
import { LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from '../../model/layout/nodePositions';
import { cardHeightEstimate } from '../cards/nodeCardStyle';
import type { Box } from '../edges/edgeGeometry';
import type { CanvasEdge } from './canvasEdges';
import type { CanvasNode, CanvasNodeData, NodeProblemSummary } from './canvasProjection';
import { keptPerObject, sameContent } from './keptValues';
import type { NoteNode } from './useCanvasProjection';

/**
 * What is in a card. The library would draw a thousand cards anew when a calculation ends; so it keeps the same record
 * of a node, and the cards that show something are told here.
 */
export interface CardContents {
  now: CanvasNodeData;
  readers: Set<() => void>;
}

/** What can be seen of a card from far away too. */
type CardLook = {
  name: string;
  networkId: string;
  color?: string;
  chartColor?: string;
  severity?: NodeProblemSummary['severity'];
  contents: CardContents;
};

/** What the canvas library adds to a drawn node: it alone keeps the selection, sizes and moves. */
interface FlowState {
  selected?: boolean;
  dragging?: boolean;
  hidden?: boolean;
  measured?: { width?: number; height?: number };
  handles?: NodeHandle[];
}

export type CardFlowNode = Omit<CanvasNode, 'data'> & { data: CardLook } & FlowState;
export type FlowNode = CardFlowNode | (NoteNode & FlowState);
export type FlowStore = ReactFlowStoreApi<FlowNode, CanvasEdge>;

/** The library's own store. Writing there moves and selects without drawing the whole canvas anew. */
export function useFlowStore(): FlowStore {
  return useReactFlowStoreApi<FlowNode, CanvasEdge>();
}

export function flowNodes(store: FlowStore): FlowNode[] {
  return store.nodesStore.getState().nodes;
}

export function selectedIds(store: FlowStore): string[] {
  return flowNodes(store).flatMap(({ id, selected }) => (selected ? [id] : []));
}

const boxesOf = keptPerObject((_: object, store: FlowStore): Map<string, Box> => {
  const { nodeLookup } = store.nodesStore.getState();
  return new Map(
    [...nodeLookup].map(([id, { measured, internals }]) => {
      const { x, y } = internals.positionAbsolute;
      const { width = LAYOUT_NODE_WIDTH, height = LAYOUT_NODE_HEIGHT } = measured;
      return [id, { minX: x, minY: y, maxX: x + width, maxY: y + height }];
    }),
  );
});

/** Where every node lies now; made once for all links that ask. */
export function nodeBoxes(store: FlowStore): ReadonlyMap<string, Box> {
  return boxesOf(store.nodesStore.getState(), store);
}

/** The nodes that stand on the page with all that is in them; the others are out of view or only hinted at. */
export function wholeCards(store: FlowStore): Set<string | undefined> {
  const canvas = store.optionsStore.getState().domNode!;
  if (canvas.matches('.zm-far')) return new Set();
  const cards = [...canvas.querySelectorAll<HTMLElement>('.react-flow__node')].filter(
    (card) => card.checkVisibility({ visibilityProperty: true }) && !card.querySelector('.zm-waiting'),
  );
  return new Set(cards.map(({ dataset }) => dataset.id));
}

/** A click on one of several selected nodes means it alone, unless a key says that it adds or takes away. */
export function selectClicked<NodeType extends Node, EdgeType extends Edge>(
  store: ReactFlowStoreApi<NodeType, EdgeType>,
  { ctrlKey, metaKey, shiftKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey'>,
  nodeId: string,
) {
  const { nodes } = store.nodesStore.getState();
  const isOneOfMany = nodes.some(({ id, selected }) => selected && id !== nodeId);
  if (isOneOfMany && !ctrlKey && !metaKey && !shiftKey) selectOnly(store, [nodeId]);
}

/** Makes these the only selected nodes, and no link. */
export function selectOnly<NodeType extends Node, EdgeType extends Edge>(
  store: ReactFlowStoreApi<NodeType, EdgeType>,
  ids: Iterable<string>,
) {
  const { setNodes, unselectNodesAndEdges } = store.optionsStore.getState();
  const { nodes } = store.nodesStore.getState();
  const chosen = new Set(ids);
  unselectNodesAndEdges({ nodes: [], edges: store.edgesStore.getState().edges });
  setNodes(
    nodes.map((node) =>
      !!node.selected === chosen.has(node.id) ? node : { ...node, selected: chosen.has(node.id) },
    ),
  );
}

/** With more nodes than this not every card is drawn once to be measured. */
const MOST_MEASURED = 150;

/** The node with the size that its card will about have, so that it need not be drawn before it is in view. */
function withEstimatedSize(node: CardFlowNode, showNodeCharts: boolean): CardFlowNode {
  const width = LAYOUT_NODE_WIDTH;
  const height = cardHeightEstimate(node.data.contents.now, showNodeCharts);
  return {
    ...node,
    measured: { width, height },
    handles: [{ id: 'whole', type: 'source', position: Position.Right, x: 0, y: 0, width, height }],
  };
}

function lookOf(
  { name, networkId, bgColor, chart, problems }: CanvasNodeData,
  contents: CardContents,
): CardLook {
  return {
    name,
    networkId,
    color: bgColor,
    chartColor: chart?.color,
    severity: problems?.severity,
    contents,
  };
}

/**
 * The newly projected nodes with what the library knows of them. A node that looks and lies as before stays the same
 * object, so that its card is not drawn again; what is in the card is told to it alone.
 */
export function followProjection(
  present: readonly FlowNode[],
  projected: readonly (CanvasNode | NoteNode)[],
  showNodeCharts = true,
): FlowNode[] {
  const known = new Map(present.map((node) => [node.id, node]));
  return projected.map((node) => {
    const old = known.get(node.id);
    if (node.type === 'stickyNote') return old?.type === node.type ? followed(old, node) : node;
    const { data, ...place } = node;
    if (old?.type !== 'bnNode') {
      const card = { ...place, data: lookOf(data, { now: data, readers: new Set() }) };
      return projected.length > MOST_MEASURED ? withEstimatedSize(card, showNodeCharts) : card;
    }
    const { contents } = old.data;
    if (contents.now !== data) {
      contents.now = data;
      for (const draw of contents.readers) draw();
    }
    return followed(old, { ...place, data: lookOf(data, contents) });
  });
}

interface Drawn {
  data: object;
  position: XYPosition;
  dragging?: boolean;
}

/** The node as the library has it, with what changed in the newly projected one; the same object when nothing did. */
export function followed<Old extends Drawn>(old: Old, now: Omit<Drawn, 'dragging'>): Old {
  const data = sameContent(old.data, now.data) ? old.data : now.data;
  // What is under the pointer goes on with it.
  const position = old.dragging || sameContent(old.position, now.position) ? old.position : now.position;
  return data === old.data && position === old.position ? old : { ...old, data, position };
}
