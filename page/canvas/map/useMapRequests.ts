import { useNodesInitialized, useReactFlow } from '@xyflow/react';
import { useEffect, useRef } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { chosenCards, groupRef } from '../../model/views/mapCards';
import { seenArea } from '../controls/toolAreas';
import { placeClearOfOthers, type SizedBox } from '../layout/boxPlacement';
import { type MapActions, runModelAction } from './mapActions';
import { CARD_GAP } from './mapCardSizes';
import { boxOfNode, type MapFlow, type MapNode, mapNodes, placeNewCards, useMapFlow } from './mapFlow';
import type { DrawnMap } from './useMapProjection';

type OneRequest = StoreState['focusNetworkRequest'];
type ManyRequest = StoreState['focusNetworksRequest'];

/** What was carried out last, by any map of the page. */
const handled: { one: OneRequest; many: ManyRequest } = { one: null, many: null };

/** New cards lie this far right of all others. */
const PLACE_GAP = 60;
const READABLE_ZOOM = 0.85;
const MOVE = { duration: 400 };

/** All cards are there, and it is known how large they are. */
function useIsDrawn({ isLayingOut, nodes }: DrawnMap): boolean {
  const isMeasured = useNodesInitialized();
  return !isLayingOut && (isMeasured || !nodes.length);
}

/** Shows all of a map that nobody has moved yet, once it is known how large everything is. */
export function useFirstFit(drawn: DrawnMap, { showAll }: MapActions) {
  const { nodes, model } = drawn;
  const isDrawn = useIsDrawn(drawn) && nodes.length > 0;
  const hasNotes = !!model.annotations?.length;
  const opening = useModelStore((state) => state.opening);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first notes and another file may lie out of view
  useEffect(() => {
    const { modelViewport, focusNetworkRequest } = useModelStore.getState();
    const isAwaited = focusNetworkRequest && focusNetworkRequest !== handled.one;
    if (!isDrawn || modelViewport || isAwaited) return;
    const timer = setTimeout(() => useModelStore.getState().modelViewport ?? showAll(0), 60);
    return () => clearTimeout(timer);
  }, [isDrawn, hasNotes, opening, showAll]);
}

/**
 * Goes where the rest of the workbench points. A request waits until its cards are drawn. `covered` is how wide a list
 * lies over the right of the map.
 */
export function useFocusRequests({ nodes }: DrawnMap, covered: number) {
  const flow = useMapFlow();
  const view = useReactFlow();
  const one = useModelStore((state) => state.focusNetworkRequest);
  const many = useModelStore((state) => state.focusNetworksRequest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request waits for its cards
  useEffect(() => {
    const node = one && one !== handled.one && cardsOf(flow, [one.id])[0];
    if (!node) return;
    handled.one = one;
    // A new note that is seen already leaves the view where it is.
    if (node.type === 'stickyNote' && isInside(boxOfNode(node), seenArea(flow))) return;
    const { x, y, w, h } = one.place ? placeBeside(flow, node) : boxOfNode(node);
    const zoom = Math.max(view.getZoom(), READABLE_ZOOM);
    view.setCenter(x + w / 2 + covered / 2 / zoom, y + h / 2, { zoom, ...MOVE });
  }, [one, nodes, flow, view]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request waits for its cards
  useEffect(() => {
    if (!many || many === handled.many) return;
    const sought = cardsOf(flow, many.ids);
    if (!sought.length) return;
    handled.many = many;
    showTogether(flow, view, many.select ? clearOfOthers(flow, sought) : sought.map(boxOfNode));
    const ids = sought.map(({ id }) => id);
    const chosen = new Set(chosenCards(useModelStore.getState()));
    // They may be chosen as the group whose networks they are.
    if (many.select && ids.some((id) => !chosen.has(id))) useModelStore.getState().setSelectedCards(ids);
  }, [many, nodes, flow, view]);
}

function isInside({ x, y, w, h }: SizedBox, area: SizedBox) {
  return x >= area.x && y >= area.y && x + w <= area.x + area.w && y + h <= area.y + area.h;
}

/** The cards that show the networks: a collapsed group stands for its own. */
function cardsOf(flow: MapFlow, ids: readonly string[]): MapNode[] {
  const { groups = [] } = useModelStore.getState().model;
  const shown = new Set(ids);
  for (const { id, collapsed, members } of groups)
    if (collapsed && members.some((member) => shown.has(member))) shown.add(groupRef(id));
  return mapNodes(flow).filter(({ id }) => shown.has(id));
}

/**
 * A group that is collapsed comes between the places of its networks, or where its card lay the last time: others may
 * lie there by now.
 */
export function useGroupPlaces({ nodes, isLayingOut }: DrawnMap) {
  const flow = useMapFlow();
  const known = useRef<{ opening?: object; ids: string[] }>({ ids: [] });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a group's card comes with other nodes
  useEffect(() => {
    if (isLayingOut) return;
    const { model, opening } = useModelStore.getState();
    const groups = (model.groups ?? []).filter(({ collapsed }) => collapsed);
    // Another file may have groups with the same ids.
    const before = known.current.opening === opening ? known.current.ids : [];
    const coming = groups.flatMap(({ id, mapPosition }) =>
      mapPosition && before.includes(id) ? [] : [groupRef(id)],
    );
    known.current = { opening, ids: groups.map(({ id }) => id) };
    if (coming.length)
      clearOfOthers(
        flow,
        mapNodes(flow).filter(({ id }) => coming.includes(id)),
      );
  }, [nodes, isLayingOut, flow]);
}

/** Puts a new card at the right of all others. */
function placeBeside(flow: MapFlow, node: MapNode) {
  const others = mapNodes(flow)
    .filter(({ id }) => id !== node.id)
    .map(boxOfNode);
  const position = others.length
    ? {
        x: Math.max(...others.map(({ x, w }) => x + w)) + PLACE_GAP,
        y: Math.min(...others.map(({ y }) => y)),
      }
    : { x: 0, y: 0 };
  placeNewCards(flow, { [node.id]: position });
  return { ...boxOfNode(node), ...position };
}

/** Moves cards that have just come to the map off the others; only here it is known how large they are. */
function clearOfOthers(flow: MapFlow, nodes: MapNode[]): SizedBox[] {
  const lying = mapNodes(flow)
    .filter((node) => !nodes.includes(node))
    .map(boxOfNode);
  const moved: Record<string, Position> = {};
  const boxes = nodes.map((node) => {
    const box = boxOfNode(node);
    const position = placeClearOfOthers(box, lying, CARD_GAP);
    if (position.x !== box.x || position.y !== box.y) moved[node.id] = position;
    lying.push({ ...box, ...position });
    return lying[lying.length - 1];
  });
  placeNewCards(flow, moved);
  return boxes;
}

function showTogether(flow: MapFlow, view: ReturnType<typeof useReactFlow>, boxes: SizedBox[]) {
  const [left, top] = [Math.min(...boxes.map(({ x }) => x)), Math.min(...boxes.map(({ y }) => y))];
  const w = Math.max(1, Math.max(...boxes.map((box) => box.x + box.w)) - left);
  const h = Math.max(1, Math.max(...boxes.map((box) => box.y + box.h)) - top);
  const { width, height } = flow.viewportStore.getState();
  const zoom = Math.min((width || 800) / (1.5 * w), (height || 600) / (1.5 * h));
  view.setCenter(left + w / 2, top + h / 2, { zoom: Math.min(1.2, Math.max(0.15, zoom)), ...MOVE });
}

/** Carries out what the ribbon and the palette ask of the map. They may ask before it is shown. */
export function useModelActionRequests(drawn: DrawnMap, actions: MapActions, toggleAudit: () => void) {
  const isDrawn = useIsDrawn(drawn);
  const request = useModelStore((state) => state.modelActionRequest);
  useEffect(() => {
    if (!request || !isDrawn) return;
    runModelAction(request, actions, toggleAudit);
    if (useModelStore.getState().modelActionRequest?.nonce === request.nonce)
      useModelStore.setState({ modelActionRequest: null });
  }, [request, isDrawn, actions, toggleAudit]);
}
