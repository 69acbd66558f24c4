import type { Network, Position } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { DRAWING_SHAPE, packedBlocks } from './packedBlocks';
import { workingNodeIds } from './workingNodes';

const COLUMN = 300;
export const LAYER = 290;
/** Between working nodes under the same node. */
const STACKED = 80;
const LEAST_GRID_COLUMNS = 4;
/** In a longer row the cards are too small to read. */
const LONGEST_ROW = 5;

/** The new nodes of a network, in the order in which the engine listed them. */
interface Graph {
  /** Node id → its place in that order. */
  rank: Map<string, number>;
  /** Of all nodes of the network. */
  parents: Map<string, string[]>;
  children: Map<string, string[]>;
}

/**
 * Lays out the nodes that the engine just built: the model's own nodes in layers from the top, predictions at
 * the end of each, and every working node under the node that it serves.
 */
export function layOutLearningNetwork(
  network: Network,
  construct: Pick<LearningConstruct, 'roles'>,
  newIds: readonly string[],
): Network {
  const existing = new Set(network.nodes.map(({ id }) => id));
  const ids = newIds.filter((id) => existing.has(id));
  const working = new Set(workingNodeIds(construct));
  const graph = graphOf(network, ids);
  const shown = ids.filter((id) => !working.has(id));
  const predictions = new Set(shown.filter((id) => entryOf(construct.roles, id)?.role === 'prediction'));
  const feeding = withFeeders(predictions, shown, graph);

  const layers = layersOf(shown, feeding, graph);
  const widest = Math.max(1, ...layers.map(({ length }) => length));
  const positions = new Map<string, Position>();
  if (widest > LONGEST_ROW) {
    const seen = seenGraph(shown, graph);
    const places = packedBlocks(
      connectedParts(shown, seen).map((part) => blockOf(layersOf(part, feeding, seen))),
    );
    for (const [id, { x, y }] of places) positions.set(id, { x: x * COLUMN, y: y * LAYER });
    const columns = 1 + Math.max(...[...places.values()].map(({ x }) => x));
    placeInGrid(
      ids.filter((id) => working.has(id)),
      positions,
      Math.ceil(columns),
    );
    return withPositions(network, positions);
  }
  layers.forEach((layer, depth) => {
    const indent = ((widest - layer.length) / 2) * COLUMN;
    layer.forEach((id, place) => {
      positions.set(id, { x: Math.round(indent + place * COLUMN), y: depth * LAYER });
    });
  });
  placeWorkingNodes(
    ids.filter((id) => working.has(id)),
    working,
    graph,
    positions,
    Math.max(widest, LEAST_GRID_COLUMNS),
  );
  for (const id of predictions) {
    const above = (graph.parents.get(id) ?? []).filter(
      (parent) => feeding.has(parent) && positions.has(parent),
    );
    const { y } = positions.get(id)!;
    const x = above.length === 1 ? positions.get(above[0])!.x : undefined;
    // Under the one node that it follows from, unless another card stands there.
    const isTaken = shown.some((other) => {
      const place = positions.get(other)!;
      return other !== id && place.y === y && Math.abs(place.x - x!) < COLUMN;
    });
    if (x !== undefined && !isTaken) positions.set(id, { x, y });
  }
  return withPositions(network, positions);
}

function graphOf({ links }: Network, ids: string[]): Graph {
  const parents = new Map<string, Set<string>>();
  const children = new Map<string, Set<string>>();
  for (const { parent, child } of links) {
    parents.set(child, (parents.get(child) ?? new Set()).add(parent));
    children.set(parent, (children.get(parent) ?? new Set()).add(child));
  }
  const listed = (map: Map<string, Set<string>>) => new Map([...map].map(([id, ends]) => [id, [...ends]]));
  return { rank: new Map(ids.map((id, i) => [id, i])), parents: listed(parents), children: listed(children) };
}

/** The predictions with the nodes that only serve them. */
function withFeeders(predictions: Set<string>, shown: string[], { children }: Graph) {
  const found = new Set(predictions);
  for (let before = -1; before !== found.size; ) {
    before = found.size;
    for (const id of shown) if (children.get(id)?.every((child) => found.has(child))) found.add(id);
  }
  return found;
}

function layersOf(shown: string[], last: Set<string>, { parents }: Graph): string[][] {
  const among = new Set(shown);
  const depths = new Map<string, number>();
  const depthOf = (id: string): number => {
    const known = depths.get(id);
    if (known !== undefined) return known;
    // Stands while the depth is worked out, which ends a cycle.
    depths.set(id, 0);
    const above = (parents.get(id) ?? []).filter((parent) => among.has(parent));
    const depth = above.length ? 1 + Math.max(...above.map(depthOf)) : 0;
    depths.set(id, depth);
    return depth;
  };
  const layers: string[][] = [];
  for (const id of shown) (layers[depthOf(id)] ??= []).push(id);
  return layers
    .filter(Boolean)
    .map((layer) => [...layer.filter((id) => !last.has(id)), ...layer.filter((id) => last.has(id))]);
}

/** The graph of the shown nodes as it is drawn: a way through working nodes counts as a link. */
function seenGraph(shown: string[], { rank, parents }: Graph): Graph {
  const among = new Set(shown);
  const children = new Map<string, string[]>();
  const above = shown.map((id): [string, string[]] => {
    const reached = new Set(parents.get(id));
    // A set also goes through what is added to it on the way.
    for (const each of reached)
      if (!among.has(each)) for (const parent of parents.get(each) ?? []) reached.add(parent);
    const found = [...reached].filter((each) => among.has(each) && each !== id);
    for (const parent of found) children.set(parent, [...(children.get(parent) ?? []), id]);
    return [id, found];
  });
  return { rank, parents: new Map(above), children };
}

/** Nodes that no link joins stand in parts of their own. */
function connectedParts(ids: string[], { parents, children }: Graph): string[][] {
  const among = new Set(ids);
  const taken = new Set<string>();
  return ids.flatMap((first) => {
    if (taken.has(first)) return [];
    const part = new Set([first]);
    // A set also goes through what is added to it on the way.
    for (const id of part)
      for (const other of [...(parents.get(id) ?? []), ...(children.get(id) ?? [])])
        if (among.has(other)) part.add(other);
    for (const id of part) taken.add(id);
    return [ids.filter((id) => part.has(id))];
  });
}

/** Layers below one another, long ones in several rows of about the same length. */
function blockOf(layers: string[][]): Map<string, Position> {
  const longest = Math.max(LONGEST_ROW, Math.ceil(Math.sqrt(DRAWING_SHAPE * layers.flat().length)));
  const rows = layers.flatMap((layer) => {
    const count = Math.ceil(layer.length / longest);
    const length = Math.ceil(layer.length / count);
    return Array.from({ length: count }, (_, i) => layer.slice(i * length, (i + 1) * length));
  });
  const widest = Math.max(...rows.map(({ length }) => length));
  return new Map(
    rows.flatMap((row, y) =>
      row.map((id, x): [string, Position] => [id, { x: x + (widest - row.length) / 2, y }]),
    ),
  );
}

/** Under the node that each serves; those that serve several stand in a grid below everything. */
function placeWorkingNodes(
  ids: string[],
  working: Set<string>,
  graph: Graph,
  positions: Map<string, Position>,
  gridColumns: number,
) {
  const stacked = new Map<string, number>();
  const loose: string[] = [];
  for (const id of ids) {
    const served = (graph.parents.get(id) ?? []).filter(
      (parent) => positions.has(parent) && !working.has(parent),
    );
    const anchor = served.length > 1 ? undefined : anchorOf(id, graph, positions);
    if (anchor === undefined) {
      loose.push(id);
      continue;
    }
    const count = stacked.get(anchor) ?? 0;
    const { x, y } = positions.get(anchor)!;
    positions.set(id, { x, y: y + LAYER + STACKED * count });
    stacked.set(anchor, count + 1);
  }
  placeInGrid(loose, positions, gridColumns);
}

/** Below everything that has a place. */
function placeInGrid(ids: string[], positions: Map<string, Position>, columns: number) {
  const top = Math.max(0, ...[...positions.values()].map(({ y }) => y)) + LAYER;
  ids.forEach((id, i) => {
    const y = top + Math.floor(i / columns) * STACKED;
    positions.set(id, { x: (i % columns) * COLUMN, y });
  });
}

function anchorOf(id: string, graph: Graph, positions: Map<string, Position>): string | undefined {
  const above = anchorAbove(id, graph, positions, new Set([id]));
  if (above !== undefined) return above;
  for (const child of newOnes(graph.children.get(id), graph).sort(byRank(graph))) {
    const anchor = positions.has(child) ? child : anchorAbove(child, graph, positions, new Set([child]));
    if (anchor !== undefined) return anchor;
  }
  return undefined;
}

/** The lowest parent that has a place, else the first such ancestor. */
function anchorAbove(
  id: string,
  graph: Graph,
  positions: Map<string, Position>,
  seen: Set<string>,
): string | undefined {
  const parents = newOnes(graph.parents.get(id), graph);
  const heightOf = (parent: string) => positions.get(parent)!.y;
  const [lowest] = parents
    .filter((parent) => positions.has(parent))
    .sort((a, b) => heightOf(b) - heightOf(a) || byRank(graph)(a, b));
  if (lowest !== undefined) return lowest;
  for (const parent of parents) {
    if (seen.has(parent)) continue;
    seen.add(parent);
    const anchor = anchorAbove(parent, graph, positions, seen);
    if (anchor !== undefined) return anchor;
  }
  return undefined;
}

function newOnes(ids: string[] = [], { rank }: Graph) {
  return ids.filter((id) => rank.has(id));
}

function byRank({ rank }: Graph) {
  return (a: string, b: string) => rank.get(a)! - rank.get(b)!;
}

function withPositions(network: Network, positions: Map<string, Position>): Network {
  if (!positions.size) return network;
  return {
    ...network,
    nodes: network.nodes.map((node) => {
      const position = positions.get(node.id);
      if (!position) return node;
      return { ...node, graphics: { ...node.graphics, graph: { ...node.graphics?.graph, position } } };
    }),
  };
}
