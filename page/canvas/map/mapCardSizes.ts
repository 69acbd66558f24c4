import type { Model, Network, NetworkLink, Position } from '../../../common/document/documentTypes';
import type { Box, Side } from '../edges/edgeGeometry';
import {
  CARD_HEADER_HEIGHT,
  defaultPortSides,
  linkedPortKeys,
  networkPorts,
  PORT_LABEL_BAND,
  type PortPlacements,
  placePorts,
  portKey,
  portsBySide,
} from './mapPorts';
import { networkThumbnailData } from './networkThumbnailData';

export interface CardSize {
  w: number;
  h: number;
}

/** The size of what has not told its own. */
export const DEFAULT_CARD_WIDTH = 200;
export const DEFAULT_CARD_HEIGHT = 60;
export const HIDDEN_PORTS_BAR_HEIGHT = 20;
/** Room above the thumbnail of a card for the line that it has no ports. */
export const NO_PORTS_LINE = 22;

const PORT_ROW_HEIGHT = 22;
const COMPACT_PORT_PITCH = 16;
const CARD_WIDTH = { least: 220, most: 400, forName: 300, forThumbnail: 300 };
const COMPACT_WIDTH = { least: 180, forName: 260 };
const LABEL = { letters: 18, letterWidth: 6.4, most: 168 };
/** Canvas units of a network to pixels of its card. */
export const THUMBNAIL_SCALE = 0.5;
const THUMBNAIL_ROOM = 48;
const THUMBNAIL_HEIGHT = { least: 64, most: 170 };

/** The width that a port's name takes beside the port. */
function sidePortLabelWidth(name: string): number {
  return Math.min(name.length, LABEL.letters) * LABEL.letterWidth + 30;
}

/** The same for a port at the top or bottom. */
export function edgePortLabelWidth(name: string): number {
  return Math.min(name.length, LABEL.letters) * LABEL.letterWidth + 14;
}

/** The widest side label of the names; none is ever wider than a limit. */
export function sideLabelRoom(names: readonly string[]): number {
  return Math.min(LABEL.most, Math.max(0, ...names.map(sidePortLabelWidth)));
}

const kept = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

export function networkCardSize(
  network: Network,
  placements: PortPlacements,
  compact: boolean,
  linked: ReadonlySet<string>,
): CardSize {
  const ports = networkPorts(network, linked, compact);
  const sides = portsBySide(network.id, placements, ports);
  const levels = Math.max(1, sides.left.length, sides.right.length);
  const across = Math.max(sides.top.length, sides.bottom.length);
  const bar = ports.hidden ? HIDDEN_PORTS_BAR_HEIGHT : 0;
  const nameLength = network.name?.length ?? 0;
  if (compact)
    return {
      w: Math.max(
        COMPACT_WIDTH.least,
        across * COMPACT_PORT_PITCH + 20,
        Math.min(COMPACT_WIDTH.forName, 60 + nameLength * 3.7),
      ),
      h: CARD_HEADER_HEIGHT + levels * COMPACT_PORT_PITCH + 10 + bar,
    };
  const portRoom = Math.max(besideRoom(sides), across * slotWidth(sides) + 8);
  const nameRoom = 104 + Math.min(nameLength, 24) * 7.2;
  const size = {
    w: Math.max(
      CARD_WIDTH.least,
      Math.min(CARD_WIDTH.most, portRoom),
      Math.min(CARD_WIDTH.forName, nameRoom),
    ),
    h:
      CARD_HEADER_HEIGHT +
      (sides.top.length ? PORT_LABEL_BAND : 0) +
      levels * PORT_ROW_HEIGHT +
      (sides.bottom.length ? PORT_LABEL_BAND : 0) +
      10 +
      bar,
  };
  const hasPorts = ports.inputs.length + ports.outputs.length > 0;
  return withThumbnailRoom(size, network, hasPorts ? 0 : NO_PORTS_LINE);
}

function besideRoom({ left, right }: Record<Side, string[]>) {
  const gap = left.length && right.length ? 12 : 0;
  return sideLabelRoom(left) + sideLabelRoom(right) + gap + 24;
}

/** The share of the top and bottom that each of their ports gets. */
function slotWidth({ top, bottom }: Record<Side, string[]>) {
  const names = [...top, ...bottom];
  return names.length
    ? Math.max(40, Math.min(LABEL.most, Math.max(...names.map(edgePortLabelWidth))) + 10)
    : 40;
}

function withThumbnailRoom({ w, h }: CardSize, network: Network, above: number): CardSize {
  const thumbnail = networkThumbnailData(network);
  if (!thumbnail) return { w, h };
  const width = Math.round(thumbnail.bw * THUMBNAIL_SCALE + THUMBNAIL_ROOM);
  const height = Math.round(thumbnail.bh * THUMBNAIL_SCALE + THUMBNAIL_ROOM + above);
  return {
    w: Math.max(w, Math.min(CARD_WIDTH.forThumbnail, width)),
    h: Math.max(h, CARD_HEADER_HEIGHT + kept(height, THUMBNAIL_HEIGHT.least, THUMBNAIL_HEIGHT.most)),
  };
}

/** The sizes of all cards. Two that a level link joins are equally high, two that an upright one joins equally wide. */
function cardSize(
  { networks, links = [] }: Pick<Model, 'networks' | 'links'>,
  placements: PortPlacements,
  compact: boolean,
  linked: ReadonlySet<string>,
): Map<string, CardSize> {
  const own = new Map(
    networks.map((network) => [network.id, networkCardSize(network, placements, compact, linked)]),
  );
  const shared = new Map([...own].map(([id, size]) => [id, { ...size }]));
  for (const link of links) {
    const dimension = sharedDimension(link, placements);
    const [source, target] = [own.get(link.sourceNetwork), own.get(link.targetNetwork)];
    if (!dimension || !source || !target) continue;
    const largest = Math.max(source[dimension], target[dimension]);
    for (const id of [link.sourceNetwork, link.targetNetwork]) {
      const size = shared.get(id)!;
      size[dimension] = Math.max(size[dimension], largest);
    }
  }
  return shared;
}

function sharedDimension(link: NetworkLink, placements: PortPlacements): 'w' | 'h' | undefined {
  const from = placements.get(portKey(link.sourceNetwork, link.sourceNode, 'out'));
  const to = placements.get(portKey(link.targetNetwork, link.targetNode, 'in'));
  if (!from || !to) return undefined;
  const [upright, alsoUpright] = [from, to].map(({ side }) => side === 'top' || side === 'bottom');
  if (upright !== alsoUpright) return undefined;
  return upright ? 'w' : 'h';
}

/** The first estimate, before it is known on which sides the ports lie. */
export function baseCardSize(network: Network): CardSize {
  const { inputs, outputs, hidden } = networkPorts(network, null);
  const rows = Math.max(1, inputs.length, outputs.length);
  return {
    w: kept(64 + rows * 34, 140, 300),
    h: CARD_HEADER_HEIGHT + rows * PORT_ROW_HEIGHT + 12 + (hidden ? HIDDEN_PORTS_BAR_HEIGHT : 0),
  };
}

/** A card that is moved off others keeps so far away. */
export const CARD_GAP = 24;

/** The sizes that the cards have when they stand at these places. */
export function cardSizesAt(
  model: Pick<Model, 'networks' | 'links'>,
  positions: ReadonlyMap<string, Position>,
  compact = false,
): Map<string, CardSize> {
  const boxes = new Map(
    model.networks.map((network) => {
      const { x, y } = positions.get(network.id) ?? { x: 0, y: 0 };
      return [network.id, cardRect({ x, y }, baseCardSize(network))];
    }),
  );
  const linked = linkedPortKeys(model);
  const placements = placePorts(boxes, model.links ?? [], defaultPortSides(model, linked, compact));
  return cardSize(model, placements, compact, linked);
}

export function cardRect({ x, y }: Position, { w, h }: CardSize): Box {
  return { minX: x, minY: y, maxX: x + w, maxY: y + h };
}
