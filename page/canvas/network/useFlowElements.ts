import { useEdgesStore, useShallow } from '@xyflow/react';
import { useEffect, useMemo, useRef } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { useIsOtherNetworkContext } from '../../widgets/NetworkContext';
import { decorateEdges, type EdgeInfluence } from './canvasDecoration';
import type { CanvasEdge } from './canvasEdges';
import { type FlowNode, flowNodes, followProjection, useFlowStore } from './flowElements';
import type { DrawnNetwork } from './useCanvasProjection';

const NONE: string[] = [];

/** Hands the drawn network to the canvas library whenever it changed. */
export function useFlowElements(
  { nodes, edges }: DrawnNetwork,
  isFar: boolean,
  influence?: ReadonlyMap<string, EdgeInfluence>,
) {
  const store = useFlowStore();
  const first = useRef<{ nodes: FlowNode[]; edges: CanvasEdge[] }>(undefined);
  first.current ??= { nodes: followProjection([], nodes, useModelStore.getState().showNodeCharts), edges };

  useEffect(() => {
    const present = flowNodes(store);
    const next = followProjection(present, nodes, useModelStore.getState().showNodeCharts);
    if (next.length !== present.length || next.some((node, i) => node !== present[i]))
      store.optionsStore.getState().setNodes(next);
  }, [nodes, store]);

  // What is marked and selected belongs to the active network.
  const isOther = useIsOtherNetworkContext();
  const highlight = useModelStore((state) => (isOther ? null : state.highlight));
  const selectedNodeIds = useModelStore((state) => (isOther ? NONE : state.selectedNodeIds));
  const selectedEdgeIds = useEdgesStore(
    useShallow((state) => state.edges.flatMap(({ id, selected }) => (selected ? [id] : []))),
  );
  // The selection of links ends when the network changes.
  const drawnBefore = useRef(edges);
  const decorated = useMemo(
    () =>
      decorateEdges(edges, {
        highlighted: new Set(highlight?.edges),
        selectedEdges: new Set(drawnBefore.current === edges ? selectedEdgeIds : []),
        selectedNodes: new Set(selectedNodeIds),
        influence,
      }),
    [edges, highlight, selectedNodeIds, selectedEdgeIds, influence],
  );
  useEffect(() => {
    drawnBefore.current = edges;
    const { setEdges } = store.optionsStore.getState();
    // From far away the links are one drawing, and only marked ones have a line of their own.
    const own = decorated.filter(({ type, selected }) => type !== 'floating' || selected);
    setEdges(isFar ? own : decorated);
  }, [edges, decorated, store, isFar]);

  return { first: first.current, edges: decorated };
}
