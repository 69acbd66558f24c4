import { useNodesInitialized, useReactFlow } from '@xyflow/react';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { Viewport } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { networkById } from '../../model/document/modelLookUps';
import { CANVAS_MARGIN, canvasTop } from '../../model/document/nodePlacement';
import { LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from '../../model/layout/nodePositions';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';
import type { FocusRequest } from '../../model/store/storeRecords';
import type { StoreState } from '../../model/store/storeState';
import { opensForWriting } from '../../widgets/notes/noteToWrite';
import { isFitted } from '../controls/OverviewMap';
import { NOTE_WIDTH } from '../layout/boxPlacement';
import { type FlowNode, flowNodes, useFlowStore } from './flowElements';
import type { DrawnNetwork } from './useCanvasProjection';

export const CANVAS_FIT_OPTIONS = {
  padding: {
    top: `${CANVAS_MARGIN.top}px`,
    right: `${CANVAS_MARGIN.right}px`,
    bottom: `${CANVAS_MARGIN.bottom}px`,
    left: `${CANVAS_MARGIN.left}px`,
  },
  minZoom: 0.1,
  maxZoom: 1,
} as const;

/** What a learned network says of itself below its name reaches so far over the drawing, in pixels. */
const LEARNED_CARD_HEIGHT = 52;

/** The same for the network that is open now: some kinds have more tools above the drawing. */
export function openNetworkFit() {
  const { model, activeNetworkId, netCanvasSize } = useModelStore.getState();
  const network = networkById(model, activeNetworkId);
  if (!network || !netCanvasSize) return CANVAS_FIT_OPTIONS;
  const card = constructOfNetwork(model, network.id) ? LEARNED_CARD_HEIGHT : 0;
  const top = canvasTop(network, netCanvasSize.width) + card;
  return { ...CANVAS_FIT_OPTIONS, padding: { ...CANVAS_FIT_OPTIONS.padding, top: `${top}px` as const } };
}

interface CanvasSize {
  width: number;
  height: number;
}

/** Sizes settle this long after a fit; then it is done once more. */
const SETTLE_AFTER = 350;

/** The last requests carried out, by any canvas of the page. */
let handledFocus: FocusRequest | undefined;
let handledSelection: StoreState['selectRequest'] = null;

/** The networks whose kept view was no more than a fit: in a canvas of another size that is another one. */
const fitted = new Set<string>();

/** Keeps the view of each network, fits new ones, and goes where the rest of the workbench points. */
export function useCanvasViewport({ network, nodes }: DrawnNetwork) {
  const flow = useReactFlow();
  const store = useFlowStore();
  const measured = useNodesInitialized();
  const [startViewport] = useState(() => entryOf(useModelStore.getState().netViewports, network?.id ?? ''));
  const [startsWithFit] = useState(
    () => (!startViewport || fitted.has(network?.id ?? '')) && !isFocusPending(network?.id),
  );
  const wanted = useRef<{ fit: boolean; viewport?: Viewport }>({ fit: startsWithFit });
  const hasFitted = useRef(false);
  const settleTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const frame = useRef(0);

  const showWanted = useCallback(() => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(() => {
      const { nodesInitialized } = store.nodesStore.getState();
      const { fit, viewport } = wanted.current;
      if (!nodesInitialized || !(fit || viewport)) return;
      wanted.current = { fit: false };
      if (viewport) return void flow.setViewport(viewport);
      clearTimeout(settleTimer.current);
      flow.fitView({ ...openNetworkFit(), duration: hasFitted.current ? 300 : 0 });
      hasFitted.current = true;
      settleTimer.current = setTimeout(() => flow.fitView(openNetworkFit()), SETTLE_AFTER);
    });
  }, [flow, store]);

  const requestFit = useCallback(() => {
    wanted.current = { fit: true };
    showWanted();
  }, [showWanted]);

  useEffect(
    () => () => {
      cancelAnimationFrame(frame.current);
      clearTimeout(settleTimer.current);
    },
    [],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is wanted can show once all sizes are known
  useEffect(showWanted, [measured, showWanted]);

  // Another file may hold a network with the same id.
  const opening = useModelStore((state) => state.opening);
  const seen = useRef<{ opening: object; networkId?: string; kind?: string; ids: Set<string> }>({
    opening,
    networkId: network?.id,
    kind: network?.kind,
    ids: idsOf(nodes),
  });
  useEffect(() => {
    const { networkId, kind, ids, opening: before } = seen.current;
    const now = idsOf(nodes);
    seen.current = { opening, networkId: network?.id, kind: network?.kind, ids: now };
    const viewport = entryOf(useModelStore.getState().netViewports, network?.id ?? '');
    // The first node of a new network is not to take over the zoom of what was shown before.
    if (!now.size && !viewport) void flow.setViewport({ x: 0, y: 0, zoom: 1 });
    if (networkId !== network?.id || before !== opening) {
      clearTimeout(settleTimer.current);
      const fit = !viewport || fitted.has(network?.id ?? '');
      wanted.current = fit ? { fit } : { fit, viewport };
      showWanted();
    } else if (now.size && (!ids.size || kind !== network?.kind || [...ids].some((id) => !now.has(id))))
      // The tools of another kind may lie over the cards.
      requestFit();
  }, [opening, network?.id, network?.kind, nodes, flow, requestFit, showWanted]);

  const glide = useCallback(
    (
      networkId: string,
      targetOf: (view: Viewport, size: CanvasSize) => Viewport | null,
      duration = 400,
    ): boolean => {
      const { netViewports, setNetViewport } = useModelStore.getState();
      // The view may still glide to the last one.
      const view = entryOf(netViewports, networkId) ?? flow.getViewport();
      const { clientWidth: width, clientHeight: height } = store.optionsStore.getState().domNode!;
      const target = targetOf(view, { width, height });
      if (!target) return false;
      wanted.current = { fit: false };
      cancelAnimationFrame(frame.current);
      clearTimeout(settleTimer.current);
      flow.setViewport(target, { duration });
      setNetViewport(networkId, target);
      return true;
    },
    [flow, store],
  );

  const focusRequest = useModelStore((state) => state.focusRequest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request waits until its node is drawn
  useEffect(() => {
    if (!focusRequest || focusRequest === handledFocus || !network) return;
    const hasGone = glide(
      network.id,
      (view, size) => focusViewport(flowNodes(store), focusRequest, network.id, view, size),
      // Who types at once would write shortcuts until the note is in view.
      opensForWriting(focusRequest.id) ? 0 : undefined,
    );
    if (!hasGone) return;
    handledFocus = focusRequest;
    useModelStore.getState().setSelectedNodeIds([focusRequest.id]);
  }, [focusRequest, nodes, glide, store]);

  const selectRequest = useModelStore((state) => state.selectRequest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: carried out once, whatever shows later
  useEffect(() => {
    if (!selectRequest || selectRequest === handledSelection) return;
    handledSelection = selectRequest;
    const { ids } = selectRequest;
    useModelStore.getState().setSelectedNodeIds(ids);
    if (!network || wanted.current.fit) return;
    // Pasted nodes keep the places of another network, which may lie far out of view.
    glide(network.id, (view, size) =>
      ids.reduceRight(
        (from, id) => focusViewport(flowNodes(store), { id }, network.id, from, size) ?? from,
        view,
      ),
    );
  }, [selectRequest]);

  const keepViewport = useCallback(
    (_: unknown, viewport: Viewport) => {
      const { activeNetworkId, setNetViewport } = useModelStore.getState();
      setNetViewport(activeNetworkId, viewport);
      const { transform, width, height } = store.viewportStore.getState();
      if (isFitted({ transform, width, height }, store.nodesStore.getState().nodes, openNetworkFit()))
        fitted.add(activeNetworkId);
      else fitted.delete(activeNetworkId);
    },
    [store],
  );

  return { startViewport, requestFit, keepViewport };
}

function idsOf(nodes: { id: string }[]) {
  return new Set(nodes.map(({ id }) => id));
}

function isFocusPending(networkId: string | undefined) {
  const request = useModelStore.getState().focusRequest;
  return !!request && request !== handledFocus && (!request.networkId || request.networkId === networkId);
}

/**
 * Where the view goes for a request; null while the canvas does not draw what is asked for. A node just added is
 * followed only as far as needed, so that the others stay where they are. All else comes to the middle.
 */
export function focusViewport(
  nodes: readonly FlowNode[],
  { id, networkId, minZoom }: Omit<FocusRequest, 'nonce'>,
  shownNetworkId: string,
  view: Viewport,
  size: CanvasSize,
): Viewport | null {
  if (networkId && networkId !== shownNetworkId) return null;
  const node = nodes.find((each) => each.id === id && each.data.networkId === shownNetworkId);
  if (!node) return null;
  const { width = widthOf(node), height = LAYOUT_NODE_HEIGHT } = node.measured ?? {};
  const { x, y } = node.position;
  const { top, right, bottom, left } = CANVAS_MARGIN;
  if (minZoom === undefined)
    return {
      x: within(view.x, left - x * view.zoom, size.width - right - (x + width) * view.zoom),
      y: within(view.y, top - y * view.zoom, size.height - bottom - (y + LAYOUT_NODE_HEIGHT) * view.zoom),
      zoom: view.zoom,
    };
  const zoom = Math.max(view.zoom, minZoom);
  return {
    x: size.width / 2 - (x + width / 2) * zoom,
    y: size.height / 2 - (y + height / 2) * zoom,
    zoom,
  };
}

/** Of a node that has not been measured yet. */
function widthOf(node: FlowNode): number {
  if (node.type !== 'stickyNote') return LAYOUT_NODE_WIDTH;
  const { width, image } = node.data.annotation;
  return width ?? (image ? NOTE_WIDTH.picture : NOTE_WIDTH.text);
}

/** The number, else the nearer end; without room for both ends the first. */
function within(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}
