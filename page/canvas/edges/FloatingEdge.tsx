import { type EdgeProps, type Node, useInternalNode, useNodesStore } from '@xyflow/react';
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useModelStore } from '../../model/store/modelStore';
import { useLinkTurn } from '../cards/useContentTurn';
import type { FloatingEdgeData } from '../network/canvasEdges';
import { useIsFar } from '../network/drawingDetail';
import { type FlowStore, nodeBoxes, useFlowStore } from '../network/flowElements';
import { linkLanes, linksBeside, routeCanvasEdge } from './canvasEdgeRoute';
import { CutBadge, EdgeLabels } from './EdgeLabels';
import { edgeStrokeStyle } from './edgeStroke';

/** So long the pointer may be between the line and its label. */
const LEAVE_AFTER = 80;

/** A link between two nodes, drawn from border to border. */
export const FloatingEdge = memo(function FloatingEdge(props: EdgeProps) {
  const isFar = useIsFar();
  const hasTurn = useLinkTurn();
  return hasTurn && !isFar && <NearEdge {...props} />;
});

function NearEdge(props: EdgeProps) {
  const { id, source, target, selected, markerEnd, style } = props;
  const data = props.data as FloatingEdgeData;
  const route = useRoute(source, target, data.severed);
  const isTraced = useModelStore((state) => !!state.highlight?.edges.includes(id));
  const { hovered, ...hover } = useHover();
  if (!route) return null;
  const highlighted = isTraced || !!selected;
  const isCut = data.severed && !highlighted;
  return (
    <>
      <path
        d={route.path}
        markerEnd={isCut ? undefined : markerEnd}
        style={edgeStrokeStyle({ highlighted, severed: isCut, arcStrength: data.arcStrength, style })}
      />
      <path d={route.path} fill="none" stroke="transparent" strokeWidth={18} cursor="pointer" {...hover} />
      {isCut && <CutBadge target={target} route={route} hover={hover} />}
      <EdgeLabels
        source={source}
        target={target}
        data={data}
        route={route}
        hovered={hovered}
        highlighted={highlighted}
        hover={hover}
      />
    </>
  );
}

/** The way is sought again when an end, its links or the style changed, and when a card lies elsewhere or has grown. */
function useRoute(source: string, target: string, severed: boolean) {
  const store = useFlowStore();
  const from = useInternalNode(source);
  const to = useInternalNode(target);
  const places = useNodesStore(({ nodes }) => placesNear(nodes, from, to));
  const beside = useStore(store.edgesStore, ({ edges }) => linksBeside(source, target, edges));
  // Other links and other cards may both change it.
  const laneNow = () => lanesOn(store).get(source);
  useStore(store.edgesStore, laneNow);
  const lane = useNodesStore(laneNow);
  const style = useModelStore((state) => state.edgeStyle);
  const curve = useModelStore((state) => state.edgeCurve);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the ends and links say when the boxes are to be read
  return useMemo(() => {
    const { edges } = store.edgesStore.getState();
    return routeCanvasEdge(source, target, nodeBoxes(store), edges, style, curve, { lane });
  }, [store, source, target, placeOf(from), placeOf(to), places, beside, lane, severed, style, curve]);
}

interface KnownLanes {
  /** As the canvas was when they were last asked for. */
  nodes: object;
  edges: object;
  /** What they were worked out from. */
  drawing: string;
  lanes: ReadonlyMap<string, number>;
}

const known = new WeakMap<FlowStore, KnownLanes>();

/** The lanes as the cards lie now. While some are moved, the links of the others stay in theirs. */
function lanesOn(store: FlowStore): ReadonlyMap<string, number> {
  const { nodes } = store.nodesStore.getState();
  const { edges } = store.edgesStore.getState();
  const before = known.get(store);
  if (before?.nodes === nodes && before.edges === edges) return before.lanes;
  const boxes = nodeBoxes(store);
  const isMoving = !!before && nodes.some(({ dragging }) => dragging);
  const drawing = isMoving
    ? before.drawing
    : JSON.stringify([[...boxes], edges.map(({ source, target }) => [source, target])]);
  const lanes = before?.drawing === drawing ? before.lanes : linkLanes(boxes, edges);
  known.set(store, { nodes, edges, drawing, lanes });
  return lanes;
}

type End = ReturnType<typeof useInternalNode>;

/** So far beside its ends a way may lead around cards. */
const REACH = 400;

/** The cards that the way may have to lead around. Under a hand that moves them they count once they are let go. */
function placesNear(nodes: Node[], from: End, to: End): string {
  if (!from || !to) return '';
  const [a, b] = [from.internals.positionAbsolute, to.internals.positionAbsolute];
  const isNear = ({ position: { x, y } }: Node) =>
    x > Math.min(a.x, b.x) - REACH &&
    x < Math.max(a.x, b.x) + REACH &&
    y > Math.min(a.y, b.y) - REACH &&
    y < Math.max(a.y, b.y) + REACH;
  return nodes
    .filter((node) => !node.dragging && isNear(node))
    .map(({ position: { x, y }, measured }) => [x, y, measured?.width, measured?.height].join())
    .join(' ');
}

/** A card is another object with every new result, but mostly in its old place. */
function placeOf(node: End) {
  if (!node) return '';
  const { internals, measured } = node;
  const { x, y } = internals.positionAbsolute;
  return [x, y, measured.width, measured.height].join();
}

function useHover() {
  const [hovered, setHovered] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  return {
    hovered,
    onMouseEnter() {
      clearTimeout(timer.current);
      setHovered(true);
    },
    onMouseLeave() {
      clearTimeout(timer.current);
      timer.current = setTimeout(() => setHovered(false), LEAVE_AFTER);
    },
  };
}
