import type { Network, Position, Viewport } from '../../../common/document/documentTypes';

/** The room that a new node's card needs, in canvas units. */
const CARD = { width: 184, height: 126 };
const STEP = 36;
const MOST_STEPS = 40;

/** What the store knows of the canvas. */
interface CanvasView {
  /** By network id. */
  netViewports: Record<string, Viewport>;
  netCanvasSize: { width: number; height: number } | null;
}

/** Where a new node goes: near the centre of what is shown, clear of other nodes, else right of them all. */
export function newNodePlacement(
  view: CanvasView,
  network: Network,
): { position: Position; inView: boolean } {
  const positions = network.nodes.flatMap(({ graphics }) => graphics?.graph?.position ?? []);
  const centre = viewCentre(view, network.id);
  if (!centre) {
    const x = positions.reduce((most, position) => Math.max(most, position.x), 0) + 220;
    return { position: { x, y: 40 + 30 * (network.nodes.length % 4) }, inView: false };
  }
  const position = { x: Math.round(centre.x - CARD.width / 2), y: Math.round(centre.y - CARD.height / 2) };
  const covered = () =>
    positions.some(
      ({ x, y }) => Math.abs(x - position.x) < CARD.width && Math.abs(y - position.y) < CARD.height,
    );
  for (let moves = 0; moves < MOST_STEPS && covered(); moves++) {
    position.x += STEP;
    position.y += STEP;
  }
  return { position, inView: true };
}

function viewCentre(
  { netViewports, netCanvasSize: size }: CanvasView,
  networkId: string,
): Position | undefined {
  const viewport = netViewports[networkId];
  if (!viewport || !size || !(viewport.zoom > 0 && size.width > 0 && size.height > 0)) return undefined;
  const { x, y, zoom } = viewport;
  return { x: (size.width / 2 - x) / zoom, y: (size.height / 2 - y) / zoom };
}
