/*
 * Turns a network and its routing record into pixel rectangles: boxes for nodes calculated
 * together, chips for the nodes and edges for the links. The steps run in a fixed order, because
 * labels set the box widths, placed boxes give the chips their positions, and chips tell each edge
 * which boxes it joins. Each call computes everything anew from its arguments and keeps no state.
 * The caption function at the end words the same box kinds for a list instead of a drawing.
 */
import type { Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { RoutingNode, RoutingRecord } from '../../../common/document/resultTypes';
import { figureExactness, unverifiedExactText } from '../../model/cases/figureExactness';
import { exactRouteSpeeds, type SpeedRecord } from '../offers/exactRouteSpeeds';
import { effectiveKind, isExactEntry } from './computationKinds';

/**
 * The kind of a record's component is cast to this type without a check, so a box can carry
 * another text at run time. That is why the lookups by kind below have fallbacks, which treat such
 * a box like a sampled one.
 */
export type RoutingBoxKind = 'island' | 'whole' | 'tree' | 'sampled' | 'readers';

/** Pixels. */
interface Rectangle {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface RoutingBox extends Rectangle {
  id: string;
  kind: RoutingBoxKind;
  route?: string;
  note?: string;
  label: string;
  nodeIds: string[];
}

export interface RoutingChip extends Rectangle {
  nodeId: string;
  name: string;
  kind: string;
  by?: string;
  /** The name under which the node ran in a joined calculation. */
  as?: string;
  /**
   * Read from the entry's own kind, while the chip's kind goes through effectiveKind; the two can
   * therefore differ.
   */
  observed?: boolean;
  feed?: { sourceNet: string; sourceNode: string; oneWay?: boolean; law?: string };
  /** No law claims the node's shape. */
  lawNote?: string;
  speed?: SpeedRecord;
  /** Its box's id. */
  box: string;
}

export interface RoutingEdge {
  parent: string;
  child: string;
  /** Observations inform a diagnostic branch. */
  branch: 'prediction' | 'diagnostic';
  /** It leads from one box to another. */
  crossing: boolean;
}

/** How a network was calculated, as a drawing. */
export interface RoutingMapLayout {
  boxes: RoutingBox[];
  chips: RoutingChip[];
  edges: RoutingEdge[];
  width: number;
  height: number;
  notes?: string[];
}

const CHIP = { w: 118, h: 26 };
const GAP = 8;
const PADDING = 12;
const HEADER = 26;
const BETWEEN = 18;
const MOST_COLUMNS = 3;
/**
 * A box that would end beyond this x starts a new row, unless it is already the first in its row;
 * a single wide box may thus exceed it.
 */
const WRAP_AT = 900;
const SMALLEST = { width: 320, height: 120 };
/**
 * Width reckoned per character of a label. A label of 40 characters asks for 252 + 20 = 272
 * pixels, more than the 142 that one column of chips needs.
 */
const CHARACTER = 6.3;

const KIND_LABELS: Record<RoutingBoxKind, string> = {
  island: 'Exact island',
  whole: 'Exact, whole network',
  tree: 'Exact, junction tree',
  sampled: 'Sampled',
  readers: 'Readers (prediction only)',
};
/** Exact first, then what was sampled, then what only reads. */
const RANKS: Record<RoutingBoxKind, number> = { island: 0, whole: 0, tree: 0, sampled: 1, readers: 2 };

type Group = Pick<RoutingBox, 'id' | 'kind' | 'route' | 'note' | 'nodeIds'>;
type MappedNetwork = Pick<Network, 'id' | 'nodes' | 'links'>;

/**
 * Without a record all nodes land in one sampled box, so the map can still be drawn.
 */
export function routingMapLayout(
  network: MappedNetwork,
  record: RoutingRecord | null | undefined,
): RoutingMapLayout {
  const { groups, notes } = boxGroups(network, record);
  // The label has to exist before placing, since a long one widens its box.
  const placed = placeBoxes(groups.map((group) => ({ ...group, label: boxLabel(group, record) })));
  const chips = placed.boxes.flatMap((box) => boxChips(box, network, record));
  const boxOf = new Map(chips.map(({ nodeId, box }) => [nodeId, box]));
  const kindOf = new Map(placed.boxes.map(({ id, kind }) => [id, kind]));
  const edges = (network.links ?? []).flatMap(({ parent, child }): RoutingEdge[] => {
    const [from, to] = [boxOf.get(parent), boxOf.get(child)];
    // A link with an end that has no chip here is left out.
    if (!from || !to) return [];
    // The box of the child alone decides the branch: whatever leads into the readers is
    // prediction, even if it starts in an exact island.
    const branch = kindOf.get(to) === 'readers' ? 'prediction' : 'diagnostic';
    return [{ parent, child, branch, crossing: from !== to }];
  });
  // With no notes the spread adds nothing, so the key is absent rather than an empty list.
  return { ...placed, chips, edges, ...(notes.length && { notes }) };
}

/** Which nodes were calculated together. */
function boxGroups({ nodes }: MappedNetwork, record?: RoutingRecord | null) {
  const own = new Set(nodes.map(({ id }) => id));
  const groups: Group[] = [];
  const notes: string[] = [];
  // Nodes that no component has claimed yet. What remains after the loop gets a group of its own,
  // so no node of the network is lost.
  const rest = new Set(own);
  // Readers from several sources are joined into the first readers group, which keeps its id,
  // route and note. routingHeadline relies on there being at most one such box.
  const add = (group: Group) => {
    const readers = group.kind === 'readers' && groups.find(({ kind }) => kind === 'readers');
    if (readers) readers.nodeIds.push(...group.nodeIds);
    else groups.push(group);
  };
  const components = record?.mode === 'islands' ? (record.components ?? []) : [];
  for (const [i, { kind, route, note, nodes: members }] of components.entries()) {
    // A joined calculation can list nodes of other networks; only this network's nodes are drawn.
    const nodeIds = members.filter((id) => own.has(id));
    for (const id of nodeIds) rest.delete(id);
    // The id uses the component's position in the record, so skipped components leave holes: c0,
    // c2.
    if (nodeIds.length) add({ id: `c${i}`, kind: kind as RoutingBoxKind, route, note, nodeIds });
    else if (kind === 'island')
      notes.push(
        `An exact island${route ? ` (${route})` : ''} of the joined block lies in another network: none of its nodes is in this one.`,
      );
  }
  if (rest.size) {
    const mode = record?.mode;
    // In "islands" mode, nodes left over beside a drawn component are readers; if no component had
    // a node here, they count as sampled.
    const kind = mode === 'whole' || mode === 'tree' ? mode : groups.length ? 'readers' : 'sampled';
    add({ id: 'rest', kind, route: record?.route, nodeIds: [...rest] });
  }
  // The sort is stable, so groups of equal rank keep the record's order.
  return { groups: groups.sort((a, b) => (RANKS[a.kind] ?? 1) - (RANKS[b.kind] ?? 1)), notes };
}

function boxLabel({ kind, route, nodeIds }: Group, record?: RoutingRecord | null) {
  if (record?.mode === 'sampled' && kind === 'sampled') {
    // Only a wholly sampled record gets this count. With 3 exact entries among 7 nodes the label
    // ends in "3 of 7 exact after the sampler".
    const exact = nodeIds.filter((id) => isExactEntry(entryOf(record.nodes, id))).length;
    return `Sampled (no route)${exact ? ` · ${exact} of ${nodeIds.length} exact after the sampler` : ''}`;
  }
  return (KIND_LABELS[kind] ?? KIND_LABELS.sampled) + (route ? ` · ${route}` : '');
}

/**
 * Nearly square up to the limit: 2 nodes take 2 columns, 5 take 3, and 50 still take 3. The lower
 * bound of 1 keeps the row count from dividing by zero.
 */
function columnsOf(count: number) {
  return Math.min(MOST_COLUMNS, Math.max(1, Math.ceil(Math.sqrt(count))));
}

/** So long is a row of chips with the gaps between them. */
const spread = (count: number, size: number) => count * size + (count - 1) * GAP;

/**
 * Fills rows from left to right. Three boxes of 5 nodes with short labels are 394 wide and 110
 * high: the first two start at x 18 and 430, the third would end at 1236 and so moves to x 18, y
 * 146.
 */
function placeBoxes(boxes: Omit<RoutingBox, keyof Rectangle>[]) {
  let [x, y, rowHeight, width] = [BETWEEN, BETWEEN, 0, SMALLEST.width];
  const placed = boxes.map((box, i): RoutingBox => {
    const columns = columnsOf(box.nodeIds.length);
    const rows = Math.max(1, Math.ceil(box.nodeIds.length / columns));
    const w = Math.max(2 * PADDING + spread(columns, CHIP.w), Math.ceil(CHARACTER * box.label.length) + 20);
    const h = HEADER + 2 * PADDING + spread(rows, CHIP.h);
    // Readers open a new row below the rest. This must come before the position is taken, or the
    // box would stay in the old row.
    if ((box.kind === 'readers' && i > 0) || (x + w > WRAP_AT && x > BETWEEN)) {
      [x, y, rowHeight] = [BETWEEN, y + rowHeight + BETWEEN, 0];
    }
    const at = { x, y, w, h };
    x += w + BETWEEN;
    rowHeight = Math.max(rowHeight, h);
    // Here x already includes the gap after the box, which becomes the right margin.
    width = Math.max(width, x);
    return { ...box, ...at };
  });
  return { boxes: placed, width, height: Math.max(y + rowHeight + BETWEEN, SMALLEST.height) };
}

function boxChips(box: RoutingBox, network: MappedNetwork, record?: RoutingRecord | null): RoutingChip[] {
  // Must be the same column count that placeBoxes used, or the chips would not fit the box.
  const columns = columnsOf(box.nodeIds.length);
  const speeds = new Map(exactRouteSpeeds(network, record).map((speed) => [speed.node, speed]));
  const names = new Map(network.nodes.map(({ id, name }) => [id, name || id]));
  const feeds = new Map(
    (record?.feeds ?? []).map(({ node, sourceNet, sourceNode, oneWay, law }) => [
      node,
      { sourceNet, sourceNode, oneWay, law },
    ]),
  );
  // Chips fill the box row by row. In a box of 5 nodes at 18, 18 the last chip (k = 4) is in
  // column 1, row 1, so at x 18 + 12 + 126 = 156 and y 18 + 26 + 34 = 78. The name lookup cannot
  // miss, because groups hold only ids of this network.
  return box.nodeIds.map((nodeId, k) => {
    const entry: RoutingNode | undefined = entryOf(record?.nodes, nodeId);
    return {
      nodeId,
      name: names.get(nodeId)!,
      kind: effectiveKind(entry) ?? 'unknown',
      by: entry?.by,
      as: entry?.as,
      observed: entry?.kind === 'observed',
      feed: feeds.get(nodeId),
      lawNote: entry?.unlawed ? lawNote(network.id, nodeId, record!) : undefined,
      speed: speeds.get(nodeId),
      x: box.x + PADDING + (k % columns) * (CHIP.w + GAP),
      y: box.y + HEADER + Math.floor(k / columns) * (CHIP.h + GAP),
      ...CHIP,
      box: box.id,
    };
  });
}

/** As the record alone tells it, without the names of other networks. */
function lawNote(networkId: string, nodeId: string, routing: RoutingRecord) {
  // An empty model and a case holding nothing but this record, so that the shared exactness check
  // has no other data to draw on.
  const model = { id: '', networks: [], dataSets: [] };
  const dataSet = { id: '', observations: [], results: [], diagnostics: { [networkId]: { routing } } };
  return unverifiedExactText(figureExactness(model, dataSet, networkId, nodeId, null)) ?? undefined;
}

/** The line for a box in the list of routing decisions. */
export function routingBoxCaption({
  kind,
  route,
  label,
  note,
}: Pick<RoutingBox, 'kind' | 'route' | 'label' | 'note'>): string {
  // An absent or empty route still gives a readable sentence.
  const by = `exact by ${route || 'a route'}`;
  if (kind === 'island') return `Island, ${by}`;
  if (kind === 'whole') return `Whole network, ${by}`;
  if (kind === 'tree') return 'Whole network, exact on the junction tree';
  if (kind === 'readers') return 'Readers: no observation informs them (prediction only)';
  return label + (note ? `: ${note}` : '');
}
