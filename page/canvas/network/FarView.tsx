/*
 * Draws the network as plain SVG paths while the view is zoomed far out. FarDrawing sets a line
 * width in a CSS variable, FarLinks joins the links into two paths, unmarked and marked, and
 * FarCards joins the cards into one path for each pair of fill and stroke. Each link keeps its
 * last route in a cache, because finding one is the costly step. Paths that come later are painted
 * over earlier ones, so marked links lie on top of the others.
 */
import { useNodesStore, useViewportStore, ViewportPortal } from '@xyflow/react';
import { type CSSProperties, type ReactNode, useRef } from 'react';
import { isHexColor, tintColor } from '../../kit/charts/displayColours';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { routeCanvasEdge } from '../edges/canvasEdgeRoute';
import { edgeStrokeStyle } from '../edges/edgeStroke';
import type { CanvasEdge } from './canvasEdges';
import { useIsFar } from './drawingDetail';
import { type FlowNode, nodeBoxes, useFlowStore } from './flowElements';

/** The whole network in a few strokes, drawn in place of its cards and links while they are too small to read. */
export function FarView({ edges }: { edges: CanvasEdge[] }) {
  // The cache of routes lives below this condition, so it goes when the view comes near and is
  // filled again next time.
  return (
    useIsFar() && (
      <ViewportPortal>
        <FarDrawing>
          <FarLinks edges={edges} />
          <FarCards />
        </FarDrawing>
      </ViewportPortal>
    )
  );
}

/** Its lines get wider the smaller it is shown, in steps, so that the eye always finds them. */
function FarDrawing({ children }: { children: ReactNode }) {
  // Rounding to powers of two changes the width in jumps, not with each bit of zoom. At zoom 0.15,
  // 0.6 / 0.15 = 4, so the line is 4 px; at 0.2 the quotient 3 rounds to 4 as well; at 0.1, 6
  // becomes 8.
  const line = useViewportStore(({ transform }) => 2 ** Math.round(Math.log2(LINE_IN_WINDOW / transform[2])));
  const style = { ...UNDER_THE_NODES, '--zmFarLine': `${line}px` } as CSSProperties;
  return (
    <svg style={style} aria-hidden>
      {children}
    </svg>
  );
}

const LINE_IN_WINDOW = 0.6;
const LINE = 'var(--zmFarLine)';
const WIDE_LINE = `calc(3 * ${LINE})`;
const UNDER_THE_NODES: CSSProperties = { position: 'absolute', overflow: 'visible', zIndex: -1 };

function FarLinks({ edges }: { edges: CanvasEdge[] }) {
  const store = useFlowStore();
  const highlight = useModelStore((state) => state.highlight);
  const lineOf = useLines();
  const traced = new Set(highlight?.edges);
  const isMarked = ({ id, selected }: CanvasEdge) => !!selected || traced.has(id);
  const boxes = nodeBoxes(store);
  // Edges of another type, such as confounders, are not drawn from afar.
  const lines = (marked: boolean) =>
    edges
      .filter((edge) => edge.type === 'floating' && isMarked(edge) === marked)
      .map((edge) => lineOf(edge, boxes, edges))
      .join(' ');
  return [false, true].map((marked) => (
    <path
      key={String(marked)}
      d={lines(marked)}
      style={{ ...edgeStrokeStyle({ highlighted: marked }), strokeWidth: marked ? WIDE_LINE : LINE }}
    />
  ));
}

/** The line of each link, sought again only when one of its ends moved. */
function useLines() {
  // Taking the whole state renders the links again on each change of that store, which is how a
  // moved end is noticed.
  const { nodeLookup } = useNodesStore((state) => state);
  const style = useModelStore((state) => state.edgeStyle);
  const edgeCurve = useModelStore((state) => state.edgeCurve);
  // Nobody sees from far away how corners are rounded.
  const curve = style === 'organic' ? edgeCurve : 0;
  const known = useRef(new Map<string, { told: unknown[]; path: string }>());
  return (
    { id, source, target }: CanvasEdge,
    boxes: ReturnType<typeof nodeBoxes>,
    edges: readonly CanvasEdge[],
  ) => {
    // Compared by identity, so a node must get a new entry in the lookup when it moves.
    const told = [nodeLookup.get(source), nodeLookup.get(target), style, curve];
    const last = known.current.get(id);
    if (last?.told.every((each, i) => each === told[i])) return last.path;
    // A link without a route is kept as an empty path and not tried again until one of the four
    // values changes.
    const path = routeCanvasEdge(source, target, boxes, edges, style, curve, { isRough: true })?.path ?? '';
    known.current.set(id, { told, path });
    return path;
  };
}

const NEUTRAL = 'var(--colorNeutralBackground1)';
const HEAD_HEIGHT = 28;

/** One path for all cards that look alike. */
function FarCards() {
  const nodes = useNodesStore((state) => state.nodes) as FlowNode[];
  const ink = useInk();
  const looks = new Map<string, { fill: string; stroke: string; path: string }>();
  const add = (fill: string, stroke: string, path: string) => {
    const look = looks.get(`${fill}|${stroke}`) ?? { fill, stroke, path: '' };
    looks.set(`${fill}|${stroke}`, look);
    look.path += path;
  };
  for (const { type, data, position, measured, selected } of nodes) {
    if (type !== 'bnNode') continue;
    const { width = 0, height = 0 } = measured ?? {};
    // For a card at 10, 20 that is 100 wide, a height of 28 gives M10 20h100v28h-100z.
    const rectangle = (tall: number) => `M${position.x} ${position.y}h${width}v${tall}h${-width}z`;
    const color = data.color && isHexColor(data.color) ? data.color : undefined;
    add(
      color ? tintColor(ink(color), NEUTRAL) : NEUTRAL,
      frameColor(data.severity, selected),
      rectangle(height),
    );
    // A card only 20 high is all head, as the smaller of 20 and 28 is taken.
    if (color) add(color, 'none', rectangle(Math.min(height, HEAD_HEIGHT)));
  }
  return [...looks].map(([key, { fill, stroke, path }]) => (
    <path key={key} d={path} style={{ fill, stroke, strokeWidth: stroke === SELECTED ? WIDE_LINE : LINE }} />
  ));
}

const SELECTED = 'var(--colorBrandStroke1)';

function frameColor(severity: 'error' | 'warning' | undefined, isSelected: boolean | undefined) {
  // Selection wins over severity, and FarCards tells by this very string when to draw the frame
  // wide.
  if (isSelected) return SELECTED;
  if (severity === 'error') return 'var(--colorStatusDangerBorderActive)';
  return severity ? 'var(--colorStatusWarningBorderActive)' : 'var(--colorNeutralStrokeAccessible)';
}
