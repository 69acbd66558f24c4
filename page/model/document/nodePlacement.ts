import type { Network, Position, Viewport } from '../../../common/document/documentTypes';
import { calculatedHeight, LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from '../layout/nodePositions';

/** The edges of the canvas on which its tools lie, in pixels. */
export const CANVAS_MARGIN = { top: 68, right: 48, bottom: 110, left: 48 };

/** Up to this width the network's name may lie below the tools, so much lower. */
const NARROW = { width: 570, lower: 36 };

/** The height of the tools that some kinds of networks have below their name; nodes of a dynamic one link to themselves above. */
const KIND_TOOLS: Partial<Record<NonNullable<Network['kind']>, number>> = { dynamic: 72, causal: 64 };

/** From one new card to the next, in canvas units. Results find room in it. */
const STEP = { x: LAYOUT_NODE_WIDTH + 44, y: LAYOUT_NODE_HEIGHT + 52 };

/** What the store knows of the canvas. */
interface CanvasView {
  /** By network id. */
  netViewports: Record<string, Viewport>;
  netCanvasSize: { width: number; height: number } | null;
}

/**
 * Where a new node goes: the first free place in view, row by row, else below; while the view is unknown, right
 * of all nodes.
 */
export function newNodePlacement(
  view: CanvasView,
  network: Network,
): { position: Position; inView: boolean } {
  const cards = network.nodes.flatMap((node) => {
    const position = node.graphics?.graph?.position;
    return position ? [{ ...position, height: calculatedHeight(node) }] : [];
  });
  const area = shownArea(view, network);
  if (!area) {
    const x = cards.reduce((most, card) => Math.max(most, card.x), 0) + 220;
    return { position: { x, y: 40 + 30 * (network.nodes.length % 4) }, inView: false };
  }
  const isFree = ({ x, y }: Position) =>
    cards.every(
      (card) =>
        Math.abs(card.x - x) >= LAYOUT_NODE_WIDTH ||
        y >= card.y + card.height ||
        card.y >= y + LAYOUT_NODE_HEIGHT,
    );
  // In line with the node added last.
  const last = cards.at(-1);
  const start = {
    x: firstFrom(area.left, STEP.x, last?.x),
    y: firstFrom(area.top, STEP.y, last?.y),
  };
  const columns = Math.max(1, Math.floor((area.right - LAYOUT_NODE_WIDTH - start.x) / STEP.x) + 1);
  for (let row = 0; ; row++)
    for (let column = 0; column < columns; column++) {
      const position = { x: start.x + column * STEP.x, y: start.y + row * STEP.y };
      if (isFree(position)) return { position, inView: true };
    }
}

/** The first place from the edge on that lies whole steps away from the other one. */
function firstFrom(edge: number, step: number, other = edge): number {
  return Math.round(other + Math.ceil((edge - other) / step) * step);
}

/** How far down the name of the network and the tools below it reach on a canvas of this width, in pixels. */
export function canvasTop({ kind }: Pick<Network, 'kind'>, width: number): number {
  const nameLower = width <= NARROW.width ? NARROW.lower : 0;
  return CANVAS_MARGIN.top + nameLower + ((kind && KIND_TOOLS[kind]) ?? 0);
}

function shownArea({ netViewports, netCanvasSize: size }: CanvasView, network: Network) {
  const { id, nodes } = network;
  // An empty canvas has not been moved yet.
  const viewport = netViewports[id] ?? (nodes.length ? undefined : { x: 0, y: 0, zoom: 1 });
  if (!viewport || !size || !(viewport.zoom > 0 && size.width > 0 && size.height > 0)) return undefined;
  const { x, y, zoom } = viewport;
  return {
    left: (CANVAS_MARGIN.left - x) / zoom,
    top: (canvasTop(network, size.width) - y) / zoom,
    right: (size.width - CANVAS_MARGIN.right - x) / zoom,
  };
}
