import { type EdgeProps, useInternalNode, useNodesStore } from '@xyflow/react';
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useModelStore } from '../../model/store/modelStore';
import { useLinkTurn } from '../cards/useContentTurn';
import type { FloatingEdgeData } from '../network/canvasEdges';
import { useIsFar } from '../network/drawingDetail';
import { type FlowStore, nodeBoxes, useFlowStore } from '../network/flowElements';
import { boxesBetween, linkLanes, linksBeside, routeCanvasEdge } from './canvasEdgeRoute';
import { CutBadge, EdgeLabels } from './EdgeLabels';
import type { Box } from './edgeGeometry';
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
  const [from, to] = [placeOf(useInternalNode(source)), placeOf(useInternalNode(target))];
  const known = useRef<{ cards?: object; ends?: string; places: string }>({ places: '' });
  const places = useNodesStore(() => {
    const cards = cardsAtRest(store);
    const ends = `${from} ${to}`;
    if (known.current.cards !== cards || known.current.ends !== ends)
      known.current = { cards, ends, places: from && to ? placesBetween(source, target, cards) : '' };
    return known.current.places;
  });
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
  }, [store, source, target, from, to, places, beside, lane, severed, style, curve]);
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

type Cards = ReadonlyMap<string, Box>;

const atRest = new WeakMap<FlowStore, { nodes: object; places: string; cards: Cards }>();

/** Where the cards lie: the same object until one lies elsewhere. Under a hand that moves them they stay where they were. */
function cardsAtRest(store: FlowStore): Cards {
  const { nodes } = store.nodesStore.getState();
  const before = atRest.get(store);
  if (before?.nodes === nodes) return before.cards;
  if (before && nodes.some(({ dragging }) => dragging)) return before.cards;
  const boxes = nodeBoxes(store);
  const places = [...boxes.values()].map(placeText).join(' ');
  const cards = before?.places === places ? before.cards : boxes;
  atRest.set(store, { nodes, places, cards });
  return cards;
}

const placeText = ({ minX, minY, maxX, maxY }: Box) => `${minX},${minY},${maxX},${maxY}`;

function placesBetween(source: string, target: string, cards: Cards): string {
  if (!cards.has(source) || !cards.has(target)) return '';
  return boxesBetween(source, target, cards).map(placeText).join(' ');
}

/** A card is another object with every new result, but mostly in its old place. */
function placeOf(node: ReturnType<typeof useInternalNode>) {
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
