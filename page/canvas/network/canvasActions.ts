import { type ReactFlowInstance, useReactFlow } from '@xyflow/react';
import { useEffect, useMemo } from 'react';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { Direction, GraphActionRequest } from '../../model/store/storeRecords';
import { cardHeightEstimate } from '../cards/nodeCardStyle';
import type { CanvasPictures } from '../export/useCanvasPictures';
import { type ArrangeOperation, arrangeMinimum, arrangeSelection } from '../layout/arrange';
import { layeredLayout } from '../layout/layeredLayout';
import { timeSeriesGridLayout } from '../layout/timeSeriesGrid';
import type { CanvasEdge } from './canvasEdges';
import { type FlowStore, flowNodes, useFlowStore, wholeCards } from './flowElements';
import { boxOf, partedMoves } from './useCanvasSelection';
import { openNetworkFit } from './useCanvasViewport';

/** What the toolbar, the ribbon and the menus do with the whole drawing. */
export interface CanvasActions {
  /** Lays the network out anew, and goes on doing so in that direction. */
  layout(direction: Direction): Promise<void>;
  tidy(): Promise<void>;
  timeGrid(direction?: Direction): void;
  arrange(op: ArrangeOperation): void;
}

export function useCanvasActions(edges: CanvasEdge[], requestFit: () => void): CanvasActions {
  const store = useFlowStore();
  return useMemo(() => canvasActions(store, edges, requestFit), [store, edges, requestFit]);
}

function canvasActions(store: FlowStore, edges: CanvasEdge[], requestFit: () => void): CanvasActions {
  const tidy = async () => {
    const { model, activeNetworkId, graphDirection, showNotice } = useModelStore.getState();
    const boxes = drawnNodes(store).map(({ id, width, height }) => ({ id, width, height }));
    try {
      const positions = await layeredLayout(boxes, edges, graphDirection);
      const now = useModelStore.getState();
      // The user may have gone to another network meanwhile, or have changed or undone what was laid out.
      const isSame = networkById(now.model, activeNetworkId) === networkById(model, activeNetworkId);
      if (now.activeNetworkId !== activeNetworkId || !isSame || !Object.keys(positions).length) return;
      requestFit();
      now.setNodePositions(positions);
    } catch (error) {
      showNotice('The network could not be laid out', error instanceof Error ? error.message : String(error));
    }
  };
  return {
    tidy,
    layout(direction) {
      useModelStore.getState().setGraphDirection(direction);
      return tidy();
    },
    timeGrid(direction) {
      const { graphDirection, showNotice, setNodePositions } = useModelStore.getState();
      // The mark of a common cause leads no way.
      const links = edges.filter(({ type }) => type === 'floating');
      const found = timeSeriesGridLayout(drawnNodes(store), links, direction ?? graphDirection);
      if (!found.applied) return showNotice('Not laid out as a time series', found.reason);
      requestFit();
      setNodePositions(found.positions);
    },
    arrange(op) {
      const nodes = flowNodes(store).filter(({ hidden }) => !hidden);
      const selected = nodes.flatMap((node) => (node.selected ? [node.id] : []));
      if (selected.length < arrangeMinimum(op)) return;
      const boxes = nodes.map((node) => ({ id: node.id, ...boxOf(node) }));
      const moves = partedMoves(nodes, arrangeSelection(boxes, selected, op));
      useModelStore.getState().setCanvasPositions(moves.nodes, moves.notes);
    },
  };
}

/** The cards as they are now. One out of view may have grown since it was measured: a calculation gave it results. */
function drawnNodes(store: FlowStore) {
  const { showNodeCharts, showExpressions } = useModelStore.getState();
  const measured = wholeCards(store);
  return flowNodes(store).flatMap((node) => {
    if (node.type !== 'bnNode') return [];
    const { w: width, h, x, y } = boxOf(node);
    const { name, contents } = node.data;
    const height = measured.has(node.id)
      ? h
      : cardHeightEstimate(contents.now, showNodeCharts, showExpressions);
    return { id: node.id, name, width, height, x, y };
  });
}

/** Carries out what the ribbon, the menus and the palette ask of the canvas. */
export function useGraphActionRequests(actions: CanvasActions, pictures: CanvasPictures) {
  const flow = useReactFlow();
  const request = useModelStore((state) => state.graphActionRequest);
  useEffect(() => {
    if (!request || request === begun) return;
    begun = request;
    const isOpen = () => useModelStore.getState().graphActionRequest === request;
    const close = () => isOpen() && useModelStore.setState({ graphActionRequest: null });
    const action = runGraphAction(request, actions, flow, pictures);
    if (action) void action.finally(close);
    else close();
  }, [request, actions, flow, pictures]);
}

/** A layout takes its time, and its request stands until it ends. Meanwhile the canvas may be drawn anew. */
let begun: GraphActionRequest | undefined;

function runGraphAction(
  { action, dir, arrange, format }: GraphActionRequest,
  actions: CanvasActions,
  flow: Pick<ReactFlowInstance, 'fitView' | 'zoomIn' | 'zoomOut'>,
  pictures: Pick<CanvasPictures, 'save'>,
): Promise<void> | undefined {
  if (action === 'layout' && dir) return actions.layout(dir);
  if (action === 'tidy') return actions.tidy();
  if (action === 'timeGrid') actions.timeGrid(dir);
  else if (action === 'fit') flow.fitView({ ...openNetworkFit(), duration: 300 });
  else if (action === 'zoomIn') flow.zoomIn({ duration: 200 });
  else if (action === 'zoomOut') flow.zoomOut({ duration: 200 });
  else if (action === 'export') pictures.save(format === 'png' ? 'png' : 'svg');
  else if ((action === 'align' || action === 'distribute') && arrange)
    actions.arrange(arrange as ArrangeOperation);
  return undefined;
}
