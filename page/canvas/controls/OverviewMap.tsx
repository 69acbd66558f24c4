import { makeStyles } from '@fluentui/react-components';
import {
  type FitViewOptions,
  getNodesBounds,
  getViewportForBounds,
  MiniMap,
  type Node,
  type Rect,
  type Transform,
  useNodesStore,
  useReactFlow,
  useReactFlowStoreApi,
  useViewportStore,
} from '@xyflow/react';
import { useEffect, useMemo, useRef } from 'react';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  map: {
    '&.react-flow__panel': { margin: '10px' },
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    overflow: 'hidden',
    boxShadow: 'var(--shadow2)',
    // Else cards thinner than a pixel are left out.
    '& rect': { shapeRendering: 'auto' },
  },
});

const SIZE = { width: 130, height: 96 };

interface OverviewMapProps {
  colorOf(node: unknown): string;
  /** How the canvas shows all its cards. */
  fitOptions(): FitViewOptions;
}

/** The whole drawing in a corner of it; dragging there moves the view. */
export function OverviewMap({ colorOf, fitOptions }: OverviewMapProps) {
  const styles = useStyles();
  useFitToSize(fitOptions);
  return (
    <MiniMap
      pannable
      zoomable
      className={styles.map}
      style={SIZE}
      bgColor="var(--colorNeutralBackground1)"
      maskColor="color-mix(in srgb, var(--colorNeutralBackground3) 60%, transparent)"
      nodeColor={colorOf}
      nodeStrokeColor="var(--colorNeutralStroke2)"
      nodeStrokeWidth={2}
      nodeBorderRadius={3}
    />
  );
}

function useAllCardsInView(): boolean {
  const nodes = useNodesStore((store) => store.nodes);
  const bounds = useMemo(() => getNodesBounds(nodes), [nodes]);
  return useViewportStore((view) => isInView(bounds, view));
}

function isInView({ x: left, y: top, width, height }: Rect, { transform: [x, y, zoom], ...view }: SeenView) {
  const isWide = left * zoom + x >= 0 && (left + width) * zoom + x <= view.width;
  return isWide && top * zoom + y >= 0 && (top + height) * zoom + y <= view.height;
}

interface SeenView {
  transform: Transform;
  width: number;
  height: number;
}

/**
 * Cards that were all in view stay so when the canvas shrinks. What had been fitted to the canvas is fitted to its new
 * size too, unless somebody has moved the view since, and when Undo or Redo takes cards out of view.
 */
function useFitToSize(fitOptions: () => FitViewOptions) {
  const isAllInView = useAllCardsInView();
  const flow = useReactFlow();
  const { viewportStore, nodesStore, optionsStore } = useReactFlowStoreApi();
  /** The view as it was last moved, and how the cards lay then: they may have grown since. */
  const moved = useRef<{ view: SeenView; nodes: Node[]; fit: FitViewOptions }>(undefined);
  useEffect(() => {
    const note = (view: SeenView) => {
      moved.current = { view, nodes: nodesStore.getState().nodes, fit: fitOptions() };
    };
    return viewportStore.subscribe((view, last) => view.transform !== last.transform && note(view));
  }, [viewportStore, nodesStore, fitOptions]);

  const width = useViewportStore((view) => view.width);
  const height = useViewportStore((view) => view.height);
  const before = useRef({ width, height, isAllInView });
  useEffect(() => {
    const last = before.current;
    before.current = { width, height, isAllInView };
    // A canvas that has just been drawn had no size yet.
    if (!last.width || (width === last.width && height === last.height)) return;
    const { transform } = viewportStore.getState();
    const { nodes: now } = nodesStore.getState();
    const { view, nodes, fit } = moved.current ?? {
      view: { ...last, transform },
      nodes: now,
      fit: fitOptions(),
    };
    const options = { ...optionsStore.getState(), ...fit };
    // When the view was moved, the sizes of new cards may not have been known.
    const wasFitted = isFitted(view, nodes, options) || isFitted(view, now, options);
    if (wasFitted || (last.isAllInView && !isAllInView)) void flow.fitView(fitOptions());
  }, [width, height, isAllInView, flow, viewportStore, nodesStore, optionsStore, fitOptions]);

  const historyTick = useModelStore((state) => state.historyTick);
  const seenTick = useRef(historyTick);
  useEffect(() => {
    if (historyTick === seenTick.current) return;
    seenTick.current = historyTick;
    const last = moved.current;
    if (!last || !isFitted(last.view, last.nodes, { ...optionsStore.getState(), ...last.fit })) return;
    // The canvas takes the cards over after this.
    const frame = requestAnimationFrame(() => {
      if (!isInView(getNodesBounds(nodesStore.getState().nodes), viewportStore.getState()))
        void flow.fitView({ ...fitOptions(), duration: 300 });
    });
    return () => cancelAnimationFrame(frame);
  }, [historyTick, flow, viewportStore, nodesStore, optionsStore, fitOptions]);
}

/** Whether the view shows all cards as a fit does. */
export function isFitted(
  { transform: [x, y, zoom], width, height }: SeenView,
  nodes: Node[],
  { minZoom, maxZoom, padding }: Required<Pick<FitViewOptions, 'minZoom' | 'maxZoom'>> & FitViewOptions,
): boolean {
  const fit = getViewportForBounds(getNodesBounds(nodes), width, height, minZoom, maxZoom, padding ?? 0);
  return Math.hypot(fit.x - x, fit.y - y) < 2 && Math.abs(fit.zoom / zoom - 1) < 0.01;
}
