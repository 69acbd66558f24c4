import { type ReactFlowStoreApi, useReactFlowStoreApi } from '@xyflow/react';
import type { Position } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { groupIdOf, isGroupRef } from '../../model/views/mapCards';
import { asOneStep } from '../controls/asOneStep';
import type { SizedBox } from '../layout/boxPlacement';
import type { NoteNode } from '../network/useCanvasProjection';
import { DEFAULT_CARD_HEIGHT, DEFAULT_CARD_WIDTH } from './mapCardSizes';
import type { CardNode, LinkEdge } from './modelMapProjection';

/** A card or a note, with what the canvas library keeps of it. */
export type MapNode = (CardNode | (NoteNode & { width?: number; height?: number })) & {
  selected?: boolean;
  dragging?: boolean;
  hidden?: boolean;
  measured?: { width?: number; height?: number };
};

export type MapFlow = ReactFlowStoreApi<MapNode, LinkEdge>;

/** The canvas library's own store: selection, sizes and moves are kept there alone. */
export function useMapFlow(): MapFlow {
  return useReactFlowStoreApi<MapNode, LinkEdge>();
}

export function mapNodes(flow: MapFlow): MapNode[] {
  return flow.nodesStore.getState().nodes;
}

export function selectedNodes(flow: MapFlow): MapNode[] {
  return mapNodes(flow).filter(({ selected, hidden }) => selected && !hidden);
}

export function boxOfNode({ position, measured, width, height }: MapNode): SizedBox {
  return {
    ...position,
    w: measured?.width ?? width ?? DEFAULT_CARD_WIDTH,
    h: measured?.height ?? height ?? DEFAULT_CARD_HEIGHT,
  };
}

/** Where everything lies now. */
export function positionsOf(nodes: readonly MapNode[]): Record<string, Position> {
  return Object.fromEntries(nodes.map(({ id, position }) => [id, position]));
}

/** The card of the group takes the place of its networks; they will come back to where they are now. */
export function collapseGroup(flow: MapFlow, groupId: string) {
  const { model, setGroupCollapsed } = useModelStore.getState();
  const members = model.groups?.find(({ id }) => id === groupId)?.members ?? [];
  asOneStep(() => {
    storePositions(flow, positionsOf(mapNodes(flow).filter(({ id }) => members.includes(id))));
    setGroupCollapsed(groupId, true);
  });
}

/**
 * Stores new places of cards and notes as one change of the model. The others are stored where they are seen: an
 * automatic layout would lay those without a place elsewhere when the file is opened.
 */
export function storePositions(flow: MapFlow, positions: Record<string, Position>) {
  const { networks, groups, notes } = sortedPositions(flow, { ...seenPlaces(flow), ...positions });
  useModelStore.getState().setMapPositions(networks, groups, notes);
}

/** The same for cards that have just come, which nobody has moved. */
export function placeNewCards(flow: MapFlow, positions: Record<string, Position>) {
  if (!Object.keys(positions).length) return;
  const { networks, groups } = sortedPositions(flow, { ...seenPlaces(flow), ...positions });
  useModelStore.getState().placeNewNetworks(networks, groups);
}

/** Of networks; notes always have a place, and a group's card one that is found for it. */
function seenPlaces(flow: MapFlow) {
  return positionsOf(mapNodes(flow).filter(({ id, type }) => type === 'networkCard' && !isGroupRef(id)));
}

function sortedPositions(flow: MapFlow, positions: Record<string, Position>) {
  const notes = new Set(mapNodes(flow).flatMap(({ id, type }) => (type === 'stickyNote' ? [id] : [])));
  const moved = { networks: {}, groups: {}, notes: {} } as Record<string, Record<string, Position>>;
  for (const [id, position] of Object.entries(positions)) {
    if (notes.has(id)) moved.notes[id] = position;
    else if (isGroupRef(id)) moved.groups[groupIdOf(id)] = position;
    else moved.networks[id] = position;
  }
  return moved;
}
