import type { EdgeMarker } from '@xyflow/react';
import type { Model, Network, Position } from '../../../common/document/documentTypes';
import { networkLinkKey } from '../../../common/document/ids';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { layeredBoxPositions } from '../../model/layout/layeredPositions';
import { nodeGroupsOfNetwork } from '../../model/networks/groups';
import { networksByColor } from '../../model/networks/ownedNetworks';
import { calcOrderNumbers } from '../../rules/networks/networkCalcOrder';
import { placeClearOfOthers, type SizedBox } from '../layout/boxPlacement';
import type { MapLink } from './groupCollapse';
import { baseCardSize, CARD_GAP, type CardSize, cardSizesAt } from './mapCardSizes';
import { linkedPortKeys, networkPorts, type Port } from './mapPorts';
import { networkThumbnailData, type Thumbnail } from './networkThumbnailData';

/** What a card of the map shows: a network, or a collapsed group of them. */
export interface NetworkCardData extends Record<string, unknown> {
  name: string;
  /** The id of the card. */
  netId: string;
  color: string;
  /** Its place in the order of calculation. */
  order: number;
  active: boolean;
  inputs: Port[];
  outputs: Port[];
  hiddenIo: number;
  nodeCount: number;
  w: number;
  h: number;
  /** Drawn small: ports without names, no thumbnail. */
  compact: boolean;
  thumb: Thumbnail | null;

  needsCalc?: boolean;
  /** How many nodes have findings in the active case. */
  dataCount?: number;
  /** Of the group that a network stands in. */
  groupColor?: string;
  memberGroupId?: string;
  memberGroupCount?: number;
  /** The card stands for a collapsed group. */
  isGroup?: boolean;
  groupId?: string;
  memberCount?: number;
}

export interface CardNode {
  id: string;
  type: 'networkCard';
  position: Position;
  width: number;
  height: number;
  data: NetworkCardData;
}

export type LinkEdgeData = {
  link: MapLink;
  /** The link stands for several. */
  aggregated?: boolean;
  hot?: boolean;
};

export interface LinkEdge {
  id: string;
  source: string;
  target: string;
  sourceHandle: string;
  targetHandle: string;
  type: 'modelLink';
  ariaLabel: string;
  data: LinkEdgeData;
  markerEnd?: EdgeMarker;
}

export interface ProjectedMap {
  nodes: CardNode[];
  edges: LinkEdge[];
}

/**
 * The cards and links of a model whose networks all have a place. While groups are collapsed, the networks keep
 * the colours and numbers that they have in the whole model.
 */
export function projectModelMap(model: Model, compact: boolean, whole = model): ProjectedMap {
  const order = calcOrderNumbers(whole);
  const placeOf = new Map(networksByColor(whole).map(({ id }, i) => [id, i]));
  const positions = new Map(model.networks.map(({ id, mapPosition = { x: 0, y: 0 } }) => [id, mapPosition]));
  const sizes = cardSizesAt(model, positions, compact);
  const linked = linkedPortKeys(model);
  const names = new Map(model.networks.map(({ id, name }) => [id, name || id]));
  return {
    nodes: model.networks.map((network) => {
      const { id, name, nodes } = network;
      const { w, h } = sizes.get(id)!;
      const { inputs, outputs, hidden } = networkPorts(network, linked, compact);
      return {
        id,
        type: 'networkCard',
        position: positions.get(id)!,
        width: w,
        height: h,
        data: {
          name,
          netId: id,
          color: paletteColor(placeOf.get(id) ?? 0),
          order: order.get(id) ?? 0,
          active: false,
          inputs,
          outputs,
          hiddenIo: hidden,
          nodeCount: nodes.length,
          w,
          h,
          compact,
          thumb: compact ? null : networkThumbnailData(network, nodeGroupsOfNetwork(model, id)),
        },
      };
    }),
    edges: (model.links ?? []).map((link) => ({
      id: networkLinkKey(link),
      source: link.sourceNetwork,
      target: link.targetNetwork,
      sourceHandle: link.sourceNode,
      targetHandle: link.targetNode,
      type: 'modelLink',
      ariaLabel: `Link from ${names.get(link.sourceNetwork)} to ${names.get(link.targetNetwork)}`,
      data: { link },
    })),
  };
}

/**
 * Networks that nobody has placed yet stand where a layout of all puts them, or beside what already lies there. Whole
 * cards move off those that have grown since they were placed.
 */
export function withCardPositions(model: Model, areWhole = true): Model {
  const isPlaced = model.networks.every(({ mapPosition }) => mapPosition);
  const laidOut = isPlaced ? undefined : cachedMissingCardPositions(model);
  const placed = model.networks.map((network) =>
    network.mapPosition ? network : { ...network, mapPosition: laidOut!.get(network.id) },
  );
  const networks = areWhole ? offGrownCards({ ...model, networks: placed }) : placed;
  return networks.every((network, i) => network === model.networks[i]) ? model : { ...model, networks };
}

function offGrownCards(model: Model): Network[] {
  const sizes = cardSizesAt(model, new Map(model.networks.map(({ id, mapPosition }) => [id, mapPosition!])));
  const hidden = new Set(model.groups?.flatMap(({ collapsed, members }) => (collapsed ? members : [])));
  const lying: SizedBox[] = [];
  return model.networks.map((network) => {
    if (hidden.has(network.id)) return network;
    const box = { ...network.mapPosition!, ...sizes.get(network.id)! };
    const isCovered = lying.some(
      ({ x, y, w, h }) => x < box.x + box.w && box.x < x + w && y < box.y + box.h && box.y < y + h,
    );
    const mapPosition = isCovered ? placeClearOfOthers(box, lying, CARD_GAP) : network.mapPosition;
    lying.push({ ...box, ...mapPosition });
    return isCovered ? { ...network, mapPosition } : network;
  });
}

let lastLayout: { modelId?: string; signature: string; positions: Map<string, Position> } | undefined;

/**
 * Laid out again only when a network, its size or a link between two networks is new or gone. Cards that the
 * user has seen in a place stay there.
 */
function cachedMissingCardPositions(model: Model): Map<string, Position> {
  const signature = cardLayoutSignature(model);
  const before = lastLayout?.modelId === model.id ? lastLayout : undefined;
  if (before?.signature === signature) return before.positions;
  const positions = new Map([...clearPositions(model), ...(before?.positions ?? [])]);
  lastLayout = { modelId: model.id, signature, positions };
  return positions;
}

function cardLayoutSignature({ networks, links = [] }: Model) {
  return JSON.stringify([
    networks.map((network) => {
      const { w, h } = baseCardSize(network);
      return `${network.id}:${w}x${h}`;
    }),
    links.map(({ sourceNetwork, targetNetwork }) => `${sourceNetwork}>${targetNetwork}`),
  ]);
}

/** The layout knows nothing of the cards that have a place. */
function clearPositions(model: Model) {
  const laidOut = missingCardPositions(model);
  const placed = model.networks.flatMap(({ id, mapPosition }) =>
    mapPosition ? [[id, mapPosition] as const] : [],
  );
  const sizes = cardSizesAt(model, new Map([...laidOut, ...placed]));
  const boxes = placed.map(([id, position]) => ({ ...position, ...sizes.get(id)! }));
  for (const { id, mapPosition } of model.networks) {
    if (mapPosition || !boxes.length) continue;
    const box = { ...laidOut.get(id)!, ...sizes.get(id)! };
    const position = placeClearOfOthers(box, boxes, CARD_GAP);
    boxes.push({ ...box, ...position });
    laidOut.set(id, position);
  }
  return laidOut;
}

/** The first layout tells how large the cards are, the second uses it. */
function missingCardPositions(model: Model) {
  const first = layeredCardPositions(model, baseCardSize);
  const sizes = cardSizesAt(model, first);
  return layeredCardPositions(model, (network) => sizes.get(network.id) ?? baseCardSize(network));
}

function layeredCardPositions(
  { networks, links = [] }: Model,
  sizeOf: (network: Network) => CardSize,
): Map<string, Position> {
  return layeredBoxPositions(
    networks.map((network) => {
      const { w: width, h: height } = sizeOf(network);
      return { id: network.id, width, height };
    }),
    links.map(({ sourceNetwork: source, targetNetwork: target }) => ({ source, target })),
    { nodesep: 34, ranksep: 64, margin: 24 },
  );
}
