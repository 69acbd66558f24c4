/*
 * Draws all floating links as at most two paths while the view is zoomed out beyond FAR_ZOOM.
 * AllLines splits them into marked and other links, gets each line from useLines and joins the
 * lines of a group into one path. The lines are remembered per link, so a drawing in which few
 * nodes changed seeks few routes anew.
 */
import { useEdgesStore, useNodesStore, useViewportStore, ViewportPortal } from '@xyflow/react';
import { type CSSProperties, useRef } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { FAR_ZOOM } from '../cards/useContentTurn';
import type { CanvasEdge } from '../network/canvasEdges';
import { nodeBoxes, useFlowStore } from '../network/flowElements';
import { routeCanvasEdge } from './canvasEdgeRoute';
import { edgeStrokeStyle } from './edgeStroke';

/**
 * The selector gives a boolean, so zooming draws the user of this hook again only when the limit
 * is crossed.
 */
export function useIsFar(): boolean {
  return useViewportStore(({ transform }) => transform[2] < FAR_ZOOM);
}

/** From far away all links are one drawing: thousands of single ones would hold up the view. */
export function FarEdges() {
  return useIsFar() && <AllLines />;
}

const UNDER_THE_NODES: CSSProperties = { position: 'absolute', overflow: 'visible', zIndex: -1 };

function AllLines() {
  const store = useFlowStore();
  const edges = useEdgesStore((state) => state.edges) as CanvasEdge[];
  const highlight = useModelStore((state) => state.highlight);
  const pathOf = useLines();
  const floating = edges.filter(({ type }) => type === 'floating');
  const isMarked = ({ id, selected }: CanvasEdge) => selected || highlight?.edges.includes(id);
  const marked = floating.filter(isMarked);
  // With nothing marked the list is used as it is, which saves a second pass over all links.
  const others = marked.length ? floating.filter((edge) => !isMarked(edge)) : floating;
  const boxes = nodeBoxes(store);
  const lines = (some: CanvasEdge[]) => some.map((edge) => pathOf(edge, boxes, edges)).join(' ');
  return (
    <ViewportPortal>
      <svg style={UNDER_THE_NODES} aria-hidden>
        <path d={lines(others)} style={edgeStrokeStyle({ highlighted: false })} />
        {marked.length > 0 && <path d={lines(marked)} style={edgeStrokeStyle({ highlighted: true })} />}
      </svg>
    </ViewportPortal>
  );
}

/** The line of each link, sought again only when one of its ends moved. */
function useLines() {
  const { nodeLookup } = useNodesStore((state) => state);
  const style = useModelStore((state) => state.edgeStyle);
  const curve = useModelStore((state) => state.edgeCurve);
  // Kept in a ref, as filling it during drawing must not cause another one.
  const known = useRef(new Map<string, { told: unknown[]; path: string }>());
  return (
    { id, source, target }: CanvasEdge,
    boxes: ReturnType<typeof nodeBoxes>,
    edges: readonly CanvasEdge[],
  ) => {
    // Compared by identity: a node that is another object counts as changed, even in its old
    // place. A new style or curve makes every line be sought again.
    const told = [nodeLookup.get(source), nodeLookup.get(target), style, curve];
    const last = known.current.get(id);
    if (last?.told.every((each, i) => each === told[i])) return last.path;
    // A link without a route adds an empty string, which leaves the joined path valid.
    const path = routeCanvasEdge(source, target, boxes, edges, style, curve)?.path ?? '';
    known.current.set(id, { told, path });
    return path;
  };
}
