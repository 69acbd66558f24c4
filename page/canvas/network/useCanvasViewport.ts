import { useNodesInitialized, useReactFlow } from '@xyflow/react';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { Viewport } from '../../../common/document/documentTypes';
import { LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from '../../model/layout/nodePositions';
import { useModelStore } from '../../model/store/modelStore';
import type { FocusRequest } from '../../model/store/storeRecords';
import { type FlowNode, flowNodes, selectOnly, useFlowStore } from './flowElements';
import type { DrawnNetwork } from './useCanvasProjection';

export const CANVAS_FIT_OPTIONS = {
  padding: { top: '68px', right: '48px', bottom: '110px', left: '48px' },
  // Thousands of nodes lie whole in the window too.
  minZoom: 0.005,
  maxZoom: 1,
} as const;

/** Sizes settle this long after a fit; then it is done once more. */
const SETTLE_AFTER = 350;

/** The last request carried out, by any canvas of the page. */
let handledFocus: FocusRequest | undefined;

/** Keeps the view of each network, fits new ones, and goes where the rest of the workbench points. */
export function useCanvasViewport({ network, nodes }: DrawnNetwork) {
  const flow = useReactFlow();
  const store = useFlowStore();
  const measured = useNodesInitialized();
  const [startViewport] = useState(() => useModelStore.getState().netViewports[network?.id ?? '']);
  const [startsWithFit] = useState(() => !startViewport && !isFocusPending(network?.id));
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
      flow.fitView({ ...CANVAS_FIT_OPTIONS, duration: hasFitted.current ? 300 : 0 });
      hasFitted.current = true;
      settleTimer.current = setTimeout(() => flow.fitView(CANVAS_FIT_OPTIONS), SETTLE_AFTER);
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

  const seen = useRef<{ networkId?: string; ids: Set<string> }>({
    networkId: network?.id,
    ids: idsOf(nodes),
  });
  useEffect(() => {
    const { networkId, ids } = seen.current;
    const now = idsOf(nodes);
    seen.current = { networkId: network?.id, ids: now };
    if (networkId !== network?.id) {
      clearTimeout(settleTimer.current);
      const viewport = useModelStore.getState().netViewports[network?.id ?? ''];
      wanted.current = { fit: !viewport, viewport };
      showWanted();
    } else if (now.size && (!ids.size || [...ids].some((id) => !now.has(id)))) requestFit();
  }, [network?.id, nodes, requestFit, showWanted]);

  const focusRequest = useModelStore((state) => state.focusRequest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request waits until its node is drawn
  useEffect(() => {
    if (!focusRequest || focusRequest === handledFocus || !network) return;
    const target = focusViewport(flowNodes(store), focusRequest, network.id, flow.getZoom());
    if (!target) return;
    handledFocus = focusRequest;
    wanted.current = { fit: false };
    cancelAnimationFrame(frame.current);
    clearTimeout(settleTimer.current);
    flow.setCenter(target.x, target.y, { zoom: target.zoom, duration: 400 });
    selectOnly(store, [focusRequest.id]);
  }, [focusRequest, nodes, flow, store]);

  const selectRequest = useModelStore((state) => state.selectRequest);
  useEffect(() => {
    if (selectRequest) selectOnly(store, selectRequest.ids);
  }, [selectRequest, store]);

  return { startViewport, requestFit };
}

function idsOf(nodes: { id: string }[]) {
  return new Set(nodes.map(({ id }) => id));
}

function isFocusPending(networkId: string | undefined) {
  const request = useModelStore.getState().focusRequest;
  return !!request && request !== handledFocus && (!request.networkId || request.networkId === networkId);
}

/** Where the view goes for a request; null while the canvas does not draw what is asked for. */
export function focusViewport(
  nodes: readonly FlowNode[],
  { id, networkId, minZoom = 0 }: Omit<FocusRequest, 'nonce'>,
  shownNetworkId: string,
  zoom: number,
): Viewport | null {
  if (networkId && networkId !== shownNetworkId) return null;
  const node = nodes.find((each) => each.id === id && each.data.networkId === shownNetworkId);
  if (!node) return null;
  const { width = LAYOUT_NODE_WIDTH, height = LAYOUT_NODE_HEIGHT } = node.measured ?? {};
  return {
    x: node.position.x + width / 2,
    y: node.position.y + height / 2,
    zoom: Math.max(zoom, minZoom),
  };
}
