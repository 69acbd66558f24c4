/*
 * Translates clicks, drags and right clicks on the map into changes of the model store, the open
 * link and the map's menu. The canvas library holds the live selection and positions; handlers
 * read them from `flow` after the library has changed them, and pass them on to the store. Clicks
 * on cards are also timed, to open a network on the second one. Right clicks go through
 * `openMenu`, whose request stays in state until `closeMenu`.
 */
import { type NodeChangeset, useReactFlow } from '@xyflow/react';
import { type KeyboardEvent, type MouseEvent, useMemo, useRef, useState } from 'react';
import type { NetworkLink, Position } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { groupIdOf, isGroupRef } from '../../model/views/mapCards';
import { isModelLocked } from '../../widgets/useModelLocked';
import { isMoveKey, storeKeyMove } from '../controls/cardKeys';
import { placeClearOfOthers } from '../layout/boxPlacement';
import { selectClicked } from '../network/flowElements';
import type { MapMenuRequest } from './MapMenus';
import { CARD_GAP } from './mapCardSizes';
import { selectedCards } from './mapClipboard';
import {
  boxOfNode,
  type MapFlow,
  type MapNode,
  mapNodes,
  positionsOf,
  selectedNodes,
  storePositions,
  useMapFlow,
} from './mapFlow';
import type { LinkEdge } from './modelMapProjection';

/** Two clicks on a card within this time open its network. */
const DOUBLE_CLICK = 450;

/**
 * Just the parts a menu needs, so that both React's mouse events and the browser's own fit.
 */
interface MenuEvent {
  clientX: number;
  clientY: number;
  preventDefault(): void;
}

/** What clicks, drags and the right button do. The handlers stay the same, so that the map is not drawn anew for them. */
export function useMapPointer(setOpenLink: (link: NetworkLink | null) => void) {
  const flow = useMapFlow();
  const view = useReactFlow();
  const [menu, setMenu] = useState<MapMenuRequest | null>(null);
  // A ref, as nothing drawn depends on it. A click on a group, a note or another card breaks the
  // pair.
  const lastClick = useRef<{ id: string; time: number } | null>(null);
  // The store is read anew at each event, so the handlers don't go stale. They are rebuilt when
  // `setOpenLink` changes, so the caller has to pass a stable function.
  const handlers = useMemo(() => {
    const store = useModelStore.getState;
    const clickCard = (id: string) => {
      const before = lastClick.current;
      // Cleared first, so that a third click starts a new pair. With clicks on one card at 0, 300
      // and 600 ms, the second opens the network and the third is only remembered.
      lastClick.current = null;
      setOpenLink(null);
      if (isGroupRef(id)) return;
      const time = performance.now();
      if (before?.id === id && time - before.time < DOUBLE_CLICK) return store().setWorkspace('network');
      lastClick.current = { id, time };
    };
    /** A new menu at the pointer; none while a calculation runs. */
    const openMenu = (event: MenuEvent, make: (at: Position) => Parameters<typeof withPoint>[1] | null) => {
      // Comes before the lock check, so the browser's menu stays away even when no menu of the map
      // opens.
      event.preventDefault();
      if (isModelLocked(store())) return;
      const point = { x: event.clientX, y: event.clientY };
      // `make` gets the point in the map's own coordinates, while the menu itself is placed by the
      // window's. It may change the selection, so it must not run on a locked model; null means no
      // menu.
      const request = make(view.screenToFlowPosition(point));
      if (request) setMenu(withPoint(point, request));
    };
    return {
      onNodeClick(event: MouseEvent, { id, type }: { id: string; type?: string }) {
        // Has to come first: `tellSelection` reads the selection that this call leaves in the
        // flow.
        selectClicked(flow, event, id);
        // On a locked map nothing is selected by itself.
        if (store().modelInteractive || type !== 'networkCard') tellSelection(flow, id);
        else store().setSelectedCards([id]);
        if (type === 'networkCard') clickCard(id);
        else lastClick.current = null;
      },
      // A drag, a box and keys select too.
      onNodesChange: (changes: Pick<NodeChangeset, 'getByType'>) =>
        changes.getByType('select').length > 0 && tellSelection(flow),
      onEdgeClick(_: unknown, edge: unknown) {
        const { data } = edge as LinkEdge;
        const { sourceNetwork, sourceNode, targetNetwork, targetNode } = data.link;
        if (!data.aggregated) return setOpenLink({ sourceNetwork, sourceNode, targetNetwork, targetNode });
        // An aggregated edge has no single link to open, so the popup opens for the end that is a
        // network, the source before the target. Between two groups a click does nothing.
        const network = [sourceNetwork, targetNetwork].find((id) => !isGroupRef(id));
        if (!network) return;
        store().setActiveNetwork(network);
        store().openModelPopup('connections');
      },
      onPaneClick() {
        const { setSelectedGroupId, clearHighlight, setMapTrace, setModelSelected } = store();
        setOpenLink(null);
        setSelectedGroupId(null);
        clearHighlight();
        setMapTrace(null);
        setModelSelected(true);
      },
      onNodeDragStop(_: unknown, node: unknown, dragged: unknown[]) {
        dropNodes(flow, node as MapNode, dragged as MapNode[]);
      },
      onKeyUp: (event: KeyboardEvent) =>
        isMoveKey(event) && storeKeyMove(() => storePositions(flow, positionsOf(selectedNodes(flow)))),
      onSelectionDragStop: (_: unknown, dragged: unknown[]) =>
        storePositions(flow, positionsOf(dragged as MapNode[])),

      onNodeContextMenu(event: MenuEvent, node: unknown) {
        const { id, type } = node as MapNode;
        // A note keeps the browser's menu, for its text.
        if (type === 'stickyNote') return;
        openMenu(event, () => {
          // With A and B selected, a right click on B gives a menu for both, and one on C selects
          // C and gives a menu for C alone. A collapsed group is always taken by itself.
          const selected = selectedCards(flow);
          // What the menu is about is what has the ring.
          store().setSelectedCards(isGroupRef(id) || !selected.includes(id) ? [id] : selected, id);
          if (isGroupRef(id)) return { groupId: groupIdOf(id) };
          return { cards: selected.includes(id) ? selected : [id] };
        });
      },
      onSelectionContextMenu: (event: MenuEvent) =>
        openMenu(event, () => {
          const cards = selectedCards(flow);
          return cards.length ? { cards } : null;
        }),
      onPaneContextMenu: (event: MenuEvent) => openMenu(event, (at) => ({ at })),
      // Edges have no menu; this only holds back the browser's.
      onEdgeContextMenu: (event: MenuEvent) => event.preventDefault(),
    };
  }, [flow, view, setOpenLink]);
  return { menu, closeMenu: () => setMenu(null), handlers };
}

/** The cards that the user has selected here are the store's selection. */
function tellSelection(flow: MapFlow, clicked?: string) {
  useModelStore.getState().setSelectedCards(selectedCards(flow), clicked);
}

function withPoint(
  point: Position,
  request: { cards: string[] } | { groupId: string } | { at: Position },
): MapMenuRequest {
  return { ...point, ...request };
}

/** A network that is dropped alone moves off the others. */
function dropNodes(flow: MapFlow, node: MapNode, dragged: MapNode[]) {
  // Several cards together, notes and groups stay exactly where they were dropped.
  if (dragged.length > 1 || node.type === 'stickyNote' || isGroupRef(node.id))
    return storePositions(flow, positionsOf(dragged));
  // The dropped card is left out, as it would otherwise have to clear its own box. Hidden ones
  // take up no room the user can see.
  const others = mapNodes(flow).filter(({ id, hidden }) => id !== node.id && !hidden);
  const position = placeClearOfOthers(boxOfNode(node), others.map(boxOfNode), CARD_GAP);
  useModelStore.getState().setNetworkMapPosition(node.id, position);
}
