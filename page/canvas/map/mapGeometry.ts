import { createContext } from 'react';
import type { Position } from '../../../common/document/documentTypes';
import type { Box } from '../edges/edgeGeometry';
import type { CollapsedModel } from './groupCollapse';
import { type CardSize, cardRect, DEFAULT_CARD_HEIGHT, DEFAULT_CARD_WIDTH } from './mapCardSizes';
import { defaultPortSides, fitSidePorts, linkedPortKeys, type PortPlacements, placePorts } from './mapPorts';

/** Where everything on the map lies; cards and links are drawn by it. */
export interface MapGeometry {
  /** Of cards and notes, by their ids. */
  rects: ReadonlyMap<string, Box>;
  /** By `portKey`. */
  ports: PortPlacements;
  /** Links can be drawn from card to card. */
  linksCards?: boolean;
}

export const MapGeometryContext = createContext<MapGeometry>({ rects: new Map(), ports: new Map() });
/** A new link is being drawn. */
export const MapConnectingContext = createContext(false);

interface PlacedNode {
  id: string;
  position: Position;
  data: object;
}

export function mapGeometry(
  nodes: readonly PlacedNode[],
  model: CollapsedModel['model'],
  compact: boolean,
): MapGeometry {
  const rects = new Map(nodes.map((node) => [node.id, rectOf(node)]));
  const defaults = defaultPortSides(model, linkedPortKeys(model), compact);
  return { rects, ports: fitSidePorts(placePorts(rects, model.links ?? [], defaults), rects) };
}

function rectOf({ position, data }: PlacedNode) {
  return cardRect(position, sizeOf(data));
}

/** Cards tell their size; the height of a note follows its text. */
function sizeOf(data: Partial<CardSize>): CardSize {
  const { w = DEFAULT_CARD_WIDTH, h = DEFAULT_CARD_HEIGHT } = data;
  return { w, h };
}

/** Another text when something moved or has another size. */
export function placesKey(nodes: readonly PlacedNode[]): string {
  return nodes
    .map(({ id, position: { x, y }, data }) => {
      const { w, h } = sizeOf(data);
      return [id, Math.round(x), Math.round(y), w, h].join();
    })
    .join('|');
}
