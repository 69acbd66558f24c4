import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { type Box, boxCentre, facingSide, type Point, type Side } from '../edges/edgeGeometry';

/** A node of a network as it shows on the border of the network's card. */
export interface Port {
  id: string;
  name: string;
}

export type PortRole = 'in' | 'out';

export interface PortPlacement {
  side: Side;
  /** How far along the side, from 0 to 1: from the top, or from the left. */
  frac: number;
}

export type PortPlacements = ReadonlyMap<string, PortPlacement>;

export const CARD_HEADER_HEIGHT = 48;
/** Kept free above and below the ports of the sides, for the names of those at the top and bottom. */
export const PORT_LABEL_BAND = 44;
const MAX_UNLINKED_PORTS = 8;
/** A port keeps this share of its side from the corners. */
const CORNER_SHARE = 0.08;

export function portKey(networkId: string, nodeId: string, role: PortRole): string {
  return [networkId, nodeId, role].join('\0');
}

/** Both ends of every link. */
export function linkedPortKeys({ links = [] }: Pick<Model, 'links'>): Set<string> {
  return new Set(links.flatMap(endsOf));
}

function endsOf({ sourceNetwork, sourceNode, targetNetwork, targetNode }: NetworkLink) {
  return [portKey(sourceNetwork, sourceNode, 'out'), portKey(targetNetwork, targetNode, 'in')];
}

interface NetworkPorts {
  inputs: Port[];
  outputs: Port[];
  /** How many more there are than the card shows. */
  hidden: number;
}

/** The linked ports first, and of the others as many as there is room for; a compact card has linked ones only. */
export function networkPorts(
  { id: networkId, nodes }: Network,
  linked: ReadonlySet<string> | null,
  compact = false,
): NetworkPorts {
  const portsOf = (flag: 'input' | 'output', role: PortRole) => {
    const isLinked = ({ id }: Port) => !!linked?.has(portKey(networkId, id, role));
    const candidates = nodes
      .filter((node) => node.configuration[flag] || isLinked(node))
      .map(({ id, name }) => ({ id, name }));
    const used = candidates.filter(isLinked);
    if (compact) return { shown: used, hidden: 0 };
    const shown = [...used, ...candidates.filter((port) => !isLinked(port))].slice(
      0,
      Math.max(used.length, MAX_UNLINKED_PORTS),
    );
    return { shown, hidden: candidates.length - shown.length };
  };
  const [inputs, outputs] = [portsOf('input', 'in'), portsOf('output', 'out')];
  return { inputs: inputs.shown, outputs: outputs.shown, hidden: inputs.hidden + outputs.hidden };
}

interface DefaultPort {
  network: string;
  node: string;
  role: PortRole;
  side: Side;
}

/** Where ports go that no link draws to a side. */
export function defaultPortSides(
  { networks }: Pick<Model, 'networks'>,
  linked: ReadonlySet<string>,
  compact = false,
): DefaultPort[] {
  return networks.flatMap((network) => {
    const { inputs, outputs } = networkPorts(network, linked, compact);
    return [
      ...inputs.map(({ id }) => ({
        network: network.id,
        node: id,
        role: 'in' as const,
        side: 'left' as const,
      })),
      ...outputs.map(({ id }) => ({
        network: network.id,
        node: id,
        role: 'out' as const,
        side: 'right' as const,
      })),
    ];
  });
}

interface SidePort {
  key: string;
  /** The direction of the networks that it is linked with; ports without one come last. */
  angle: number;
}

/** Every port looks at the networks that it is linked with; those of one side lie in the order of their directions. */
export function placePorts(
  boxes: ReadonlyMap<string, Box>,
  links: readonly NetworkLink[],
  defaults: readonly DefaultPort[],
): Map<string, PortPlacement> {
  const bySide = new Map<string, SidePort[]>();
  const put = (networkId: string, side: Side, port: SidePort) => {
    const key = `${side}\0${networkId}`;
    const known = bySide.get(key);
    if (known) known.push(port);
    else bySide.set(key, [port]);
  };
  const aims = aimedPorts(boxes, links);
  for (const [key, { networkId, points }] of aims) {
    const box = boxes.get(networkId)!;
    const [x, y] = [0, 1].map((axis) => points.reduce((sum, point) => sum + point[axis], 0) / points.length);
    const side = facingSide(box, x, y);
    const [cx, cy] = boxCentre(box);
    put(networkId, side, { key, angle: angleAlong(side, x - cx, y - cy) });
  }
  for (const { network, node, role, side } of defaults) {
    const key = portKey(network, node, role);
    if (boxes.has(network) && !aims.has(key)) put(network, side, { key, angle: Number.POSITIVE_INFINITY });
  }
  return new Map(
    [...bySide].flatMap(([key, ports]) => {
      const side = key.split('\0', 1)[0] as Side;
      return ports
        .sort((a, b) => (a.angle === b.angle ? 0 : a.angle - b.angle))
        .map((port, k) => [port.key, { side, frac: (k + 0.5) / ports.length }] as const);
    }),
  );
}

/** Linked ports with the middles of the cards at the other ends of their links. */
function aimedPorts(boxes: ReadonlyMap<string, Box>, links: readonly NetworkLink[]) {
  const aims = new Map<string, { networkId: string; points: Point[] }>();
  const aim = (key: string, networkId: string, other: Box) => {
    const known = aims.get(key) ?? { networkId, points: [] };
    known.points.push(boxCentre(other));
    aims.set(key, known);
  };
  for (const link of links) {
    const [source, target] = [boxes.get(link.sourceNetwork), boxes.get(link.targetNetwork)];
    if (!source || !target) continue;
    const [out, into] = endsOf(link);
    aim(out, link.sourceNetwork, target);
    aim(into, link.targetNetwork, source);
  }
  return aims;
}

/** Grows from left to right, or from top to bottom. */
function angleAlong(side: Side, dx: number, dy: number) {
  if (side === 'top' || side === 'bottom') return Math.atan2(dx, side === 'top' ? -dy : dy);
  return Math.atan2(dy, side === 'left' ? -dx : dx);
}

/** Moves the ports of the left and right between the bands that hold the names of the others. */
export function fitSidePorts(
  placements: PortPlacements,
  boxes: ReadonlyMap<string, Box>,
): Map<string, PortPlacement> {
  const bands = new Set(
    [...placements].flatMap(([key, { side }]) => (isLevel(side) ? [] : [`${side}\0${networkOf(key)}`])),
  );
  return new Map(
    [...placements].map(([key, placement]) => {
      const networkId = networkOf(key);
      const box = boxes.get(networkId);
      if (!box || !isLevel(placement.side)) return [key, placement];
      const band = PORT_LABEL_BAND / Math.max(1, box.maxY - box.minY - CARD_HEADER_HEIGHT);
      const low = bands.has(`top\0${networkId}`) ? band : 0;
      const high = bands.has(`bottom\0${networkId}`) ? 1 - band : 1;
      return [key, { ...placement, frac: low + (high - low) * placement.frac }];
    }),
  );
}

const isLevel = (side: Side) => side === 'left' || side === 'right';
const networkOf = (key: string) => key.split('\0', 1)[0];

/** The names of a card's ports by the side on which they lie. */
export function portsBySide(
  networkId: string,
  placements: PortPlacements,
  { inputs, outputs }: Pick<NetworkPorts, 'inputs' | 'outputs'>,
): Record<Side, string[]> {
  const names: Record<Side, string[]> = { top: [], bottom: [], left: [], right: [] };
  const add = (ports: Port[], role: PortRole, usual: Side) => {
    for (const { id, name } of ports)
      names[placements.get(portKey(networkId, id, role))?.side ?? usual].push(name);
  };
  add(inputs, 'in', 'left');
  add(outputs, 'out', 'right');
  return names;
}

/** Where a port lies, from the top left corner of its card. */
export function portPoint(
  width: number,
  height: number,
  { side, frac }: PortPlacement,
  header = CARD_HEADER_HEIGHT,
): Point {
  const share = Math.min(1 - CORNER_SHARE, Math.max(CORNER_SHARE, frac));
  if (isLevel(side)) return [side === 'left' ? 0 : width, header + (height - header) * share];
  return [width * share, side === 'top' ? 0 : height];
}
