import type { Network, Node, NodeGroup, Position } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { nodeGroupColor } from '../../model/networks/groups';

/** A network drawn small. */
export interface Thumbnail {
  /** From 0 to 1 across and down. */
  pts: Position[];
  /** From parent to child, by position in `pts`. */
  edges: [parent: number, child: number][];
  /** The network's extent on its own canvas. */
  bw: number;
  bh: number;
  /** Absent when no node has a colour. */
  colors?: (string | undefined)[];
}

const MOST_NODES = 120;

/** Nothing for a network that would be a dot or a blot. */
export function networkThumbnailData(network: Network, groups?: readonly NodeGroup[]): Thumbnail | null {
  const drawn = network.nodes.flatMap((node) => {
    const place = node.graphics?.visible === false ? undefined : drawingPlace(node, network.id);
    return place ? [{ node, place }] : [];
  });
  if (drawn.length < 2 || drawn.length > MOST_NODES) return null;
  const xs = drawn.map(({ place }) => place.x);
  const ys = drawn.map(({ place }) => place.y);
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  const bw = Math.max(...xs) - left || 1;
  const bh = Math.max(...ys) - top || 1;
  const indexOf = new Map(drawn.map(({ node }, i) => [node.id, i]));
  const colors = drawn.map(({ node }) => colorOf(node, groups));
  return {
    pts: drawn.map(({ place }) => ({ x: (place.x - left) / bw, y: (place.y - top) / bh })),
    edges: network.links.flatMap(({ parent, child }) => {
      const [from, to] = [indexOf.get(parent), indexOf.get(child)];
      // A node that reads its own past has no room for a loop here.
      return from === undefined || to === undefined || from === to ? [] : [[from, to] as [number, number]];
    }),
    bw,
    bh,
    ...(colors.some(Boolean) && { colors }),
  };
}

/** Older files keep one place for each network that shows the node. */
function drawingPlace({ graphics }: Node, networkId: string): Position | undefined {
  const position = graphics?.graph?.position as (Position & Record<string, Position>) | undefined;
  const place = typeof position?.x === 'number' ? position : entryOf(position, networkId);
  return typeof place?.x === 'number' ? place : undefined;
}

function colorOf({ id, graphics }: Node, groups: readonly NodeGroup[] = []) {
  const own = graphics?.appearance?.backgroundColor;
  if (own) return own;
  const index = groups.findIndex(({ members }) => members.includes(id));
  return index < 0 ? undefined : nodeGroupColor(groups[index], index);
}
