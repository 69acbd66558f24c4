import type { Network, Position, Viewport } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';

/** The edges of the canvas on which its tools lie, in pixels. */
export const CANVAS_MARGIN = { top: 68, right: 48, bottom: 110, left: 48 };

/** Up to this width the network's name may lie below the tools, so much lower. */
const NARROW = { width: 570, lower: 36 };

/** The height of the tools that some kinds of networks have below their name; nodes of a dynamic one link to themselves above. */
const KIND_TOOLS: Partial<Record<NonNullable<Network['kind']>, number>> = { dynamic: 72, causal: 64 };

/** A new card covers another one that lies nearer than this. */
const CARD = { width: 184, height: 126 };
/** So far right and down it moves then, and so often. */
const STEP = 36;
const MOST_STEPS = 40;

/** What the store knows of the canvas. */
interface CanvasView {
  /** By network id. */
  netViewports: Record<string, Viewport>;
  netCanvasSize: { width: number; height: number } | null;
}

/** Where a new node goes: the middle of the view, beside what lies there; right of all nodes while the view is unknown. */
export function newNodePlacement(
  view: CanvasView,
  { id, nodes }: Network,
): { position: Position; inView: boolean } {
  const cards = nodes.flatMap((node) => node.graphics?.graph?.position ?? []);
  const centre = viewCentre(view, id, !nodes.length);
  if (!centre) {
    const x = cards.reduce((most, card) => Math.max(most, card.x), 0) + 220;
    return { position: { x, y: 40 + 30 * (nodes.length % 4) }, inView: false };
  }
  const position = {
    x: Math.round(centre.x - CARD.width / 2),
    y: Math.round(centre.y - CARD.height / 2),
  };
  const covers = (card: Position) =>
    Math.abs(card.x - position.x) < CARD.width && Math.abs(card.y - position.y) < CARD.height;
  for (let step = 0; step < MOST_STEPS && cards.some(covers); step++) {
    position.x += STEP;
    position.y += STEP;
  }
  return { position, inView: true };
}

/** How far down the name of the network and the tools below it reach on a canvas of this width, in pixels. */
export function canvasTop({ kind }: Pick<Network, 'kind'>, width: number): number {
  const nameLower = width <= NARROW.width ? NARROW.lower : 0;
  return CANVAS_MARGIN.top + nameLower + ((kind && KIND_TOOLS[kind]) ?? 0);
}

function viewCentre({ netViewports, netCanvasSize: size }: CanvasView, networkId: string, isEmpty: boolean) {
  // An empty canvas has not been moved yet.
  const viewport = entryOf(netViewports, networkId) ?? (isEmpty ? { x: 0, y: 0, zoom: 1 } : undefined);
  if (!viewport || !size || !(viewport.zoom > 0 && size.width > 0 && size.height > 0)) return undefined;
  const { x, y, zoom } = viewport;
  return { x: (size.width / 2 - x) / zoom, y: (size.height / 2 - y) / zoom };
}
