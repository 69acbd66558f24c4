/*
 * Decides whether a network is a repeating time series and, if so, computes a grid for it. Nodes
 * tied to many levels are first set aside as hubs, then the rest get a step, from their names if
 * enough of them state one and otherwise from their distance to the roots. Steps become columns,
 * and rows come from the name without its number or from chains followed through the steps. Levels
 * must be computed first, because a loop ends the attempt there and the later walks rely on there
 * being none.
 */
import type { Position } from '../../../common/document/documentTypes';
import type { Direction } from '../../model/store/storeRecords';
import type { LayoutBox } from './layeredLayout';

interface SeriesNode extends LayoutBox, Position {
  name: string;
}

type SeriesLayout =
  | { applied: true; positions: Record<string, Position> }
  | { applied: false; positions: Record<string, Position>; reason: string };

/** A node whose parents or children lie on so many levels belongs to no single step. */
const HUB_LEVELS = 4;
/**
 * Serves as the minimum for the nodes, for the nodes left without hubs, for the different steps
 * read from names and for the final steps.
 */
const LEAST = 3;
const NAMED_SHARE = 0.85;
/**
 * Of five steps, a chain of at least three nodes must run through the network.
 */
const CHAIN_SHARE = 0.6;
const REGULAR_SHARE = 0.6;

/**
 * Lays a network of repeating time steps out as a grid: a column for each step, a row for each quantity, and what
 * belongs to many steps in a band above. The grid starts at 0, 0. Says why when the network is no such thing.
 */
export function timeSeriesGridLayout(
  nodes: SeriesNode[],
  edges: { source: string; target: string }[],
  direction: Direction = 'LR',
  gaps: { colGap?: number; rowGap?: number; bandGap?: number } = {},
): SeriesLayout {
  if (nodes.length < LEAST) return refused('Too few nodes to arrange as a time series.');
  const ids = nodes.map(({ id }) => id);
  const family = familyOf(ids, edges);
  const levels = topologicalLevels(ids, family.parents);
  if (!levels) return refused('This network has cycles — it isn’t an unrolled time series.');
  const spansLevels = (relatives: string[]) =>
    new Set(relatives.map((id) => levels.get(id))).size >= HUB_LEVELS;
  const isHub = ({ id }: SeriesNode) => spansLevels(family.children(id)) || spansLevels(family.parents(id));
  const hubs = nodes.filter(isHub);
  const series = nodes.filter((node) => !isHub(node));
  if (series.length < LEAST) return refused('No repeating per-slice structure found.');

  const seriesIds = series.map(({ id }) => id);
  // Links to hubs drop out here, so a hub no longer shifts the levels of the nodes it touches. The
  // full family is still needed later to place the hubs.
  const own = familyOf(seriesIds, edges);
  const names = new Map(series.map(({ id, name }) => [id, sliceIndexFromName(name)]));
  // The empty list makes flatMap drop names without a step, while a step of 0 is kept.
  const indexes = [...names.values()].flatMap((read) => read?.t ?? []);
  const isNamed = indexes.length >= NAMED_SHARE * series.length && new Set(indexes).size >= LEAST;
  const slices = isNamed ? namedSlices(seriesIds, names, own) : levelSlices(seriesIds, own);
  const count = new Set(slices.values()).size;
  if (count < LEAST) return refused('Fewer than three time slices — not laid out as a series.');
  // Names that state steps are evidence enough; steps guessed from levels must also prove a long
  // chain and similar sizes, as any deep network has levels.
  if (!isNamed) {
    if (longestChain(seriesIds, own.children) < CHAIN_SHARE * count)
      return refused('No head-to-tail chain spanning the slices — not a time series.');
    if (!isRegular(slices, count)) return refused('The per-slice structure isn’t regular enough to grid.');
  }
  // A node without a readable step gets a row of its own name, or of its id when the name is
  // empty.
  const rowKeys = isNamed
    ? new Map(series.map(({ id, name }) => [id, names.get(id)?.base ?? (name || id)]))
    : chainRows(series, slices, own);
  return {
    applied: true,
    positions: gridPositions({ series, hubs, slices, rowKeys, family, direction, ...gaps }),
  };
}

function refused(reason: string): SeriesLayout {
  return { applied: false, positions: {}, reason };
}

type RelativesOf = (id: string) => string[];

interface Family {
  parents: RelativesOf;
  children: RelativesOf;
}

function familyOf(ids: string[], edges: { source: string; target: string }[]): Family {
  const parents = new Map(ids.map((id) => [id, [] as string[]]));
  const children = new Map(ids.map((id) => [id, [] as string[]]));
  for (const { source, target } of edges) {
    // Skips links from a node to itself and links with an end outside the given ids, which is how
    // a part of the network gets its own family. A repeated link stays in both lists as often as
    // it occurs.
    if (source === target || !parents.has(source) || !parents.has(target)) continue;
    parents.get(target)!.push(source);
    children.get(source)!.push(target);
  }
  return { parents: (id) => parents.get(id) ?? [], children: (id) => children.get(id) ?? [] };
}

/** How far each node is from the roots; nothing when the links close a loop. */
function topologicalLevels(ids: string[], parentsOf: RelativesOf): Map<string, number> | undefined {
  const levels = new Map(ids.map((id) => [id, 0]));
  const open = new Map<string, number>();
  const children = new Map<string, string[]>();
  for (const id of ids) {
    const parents = parentsOf(id).filter((parent) => levels.has(parent));
    open.set(id, parents.length);
    for (const parent of parents) children.set(parent, [...(children.get(parent) ?? []), id]);
  }
  const taken = ids.filter((id) => !open.get(id));
  // The list grows while it is walked, and the loop reaches what is pushed. A node is pushed only
  // after its last parent, so its level is final by then: the longest way from a root. With A to
  // B, B to C and A to C, C is on level 2.
  for (const id of taken)
    for (const child of children.get(id) ?? []) {
      levels.set(child, Math.max(levels.get(child)!, levels.get(id)! + 1));
      open.set(child, open.get(child)! - 1);
      if (!open.get(child)) taken.push(child);
    }
  // Nodes on a loop, and those below it, keep an open parent and are never taken, so a shorter
  // list reveals the loop.
  return taken.length === ids.length ? levels : undefined;
}

/** The most nodes on one way down. */
function longestChain(ids: string[], childrenOf: RelativesOf): number {
  const lengths = new Map<string, number>();
  const open = [...ids];
  // Walks depth first with its own stack: a node stays on it until all its children have a length,
  // then gets one more than the longest. A node may be stacked twice and simply gets the same
  // length again. A loop would keep this running forever, so levels must have been found before.
  while (open.length) {
    const id = open[open.length - 1];
    const waiting = childrenOf(id).filter((child) => !lengths.has(child));
    if (waiting.length) open.push(...waiting);
    else {
      lengths.set(id, 1 + Math.max(0, ...childrenOf(id).map((child) => lengths.get(child)!)));
      open.pop();
    }
  }
  return Math.max(0, ...lengths.values());
}

/** The step that a name such as "Rain[3]" or "Rain_3" states, and what names the same quantity in all steps. */
export function sliceIndexFromName(name: string): { t: number; base: string } | undefined {
  // A number in brackets wins over one at the end: "x[3] 7" is step 3.
  const bracketed = /\[(-?\d+)\]/.exec(name);
  if (bracketed) return { t: Number(bracketed[1]), base: name.replace(bracketed[0], '[·]') };
  const trailing = /(-?\d+)\s*$/.exec(name);
  if (!trailing) return undefined;
  // The minus counts as a sign, so "Rain-2" is step -2. Blanks, underscores, hyphens and hashes
  // before the number are cut, which gives "Rain 3" and "Rain_3" the same base "Rain #".
  return { t: Number(trailing[1]), base: `${name.slice(0, trailing.index).replace(/[\s_\-#]+$/, '')} #` };
}

function namedSlices(ids: string[], names: Map<string, ReturnType<typeof sliceIndexFromName>>, own: Family) {
  const levels = topologicalLevels(ids, own.parents)!;
  // The few nodes without a step in their name fall back to their level, counted from 0.
  return new Map(ids.map((id) => [id, names.get(id)?.t ?? levels.get(id)!]));
}

/** Steps by distance from the roots; what nothing depends on joins the step of its parents. */
function levelSlices(ids: string[], own: Family) {
  const levels = topologicalLevels(ids, own.parents)!;
  return new Map(
    ids.map((id) => {
      // If A1 leads to A2 and each has a leaf, the leaf of A2 is on level 2 but joins step 1 with
      // A2. A parent has a child and so never joins another step itself, which makes its level its
      // step.
      const steps = new Set(own.parents(id).map((parent) => levels.get(parent)!));
      const joins = !own.children(id).length && steps.size === 1;
      return [id, joins ? [...steps][0] : levels.get(id)!];
    }),
  );
}

function isRegular(slices: Map<string, number>, count: number) {
  const sizes = new Map<number, number>();
  for (const slice of slices.values()) sizes.set(slice, (sizes.get(slice) ?? 0) + 1);
  const sorted = [...sizes.values()].sort((a, b) => a - b);
  // Sizes 1, 2, 2 and 5 have the median 2; three of the four differ from it by at most one, and
  // 0.75 is enough.
  const median = sorted[Math.floor(count / 2)] || 1;
  return sorted.filter((size) => Math.abs(size - median) <= 1).length >= REGULAR_SHARE * count;
}

/** Follows each quantity from step to step by its nearest successor; what hangs off a chain shares a row. */
function chainRows(series: SeriesNode[], slices: Map<string, number>, own: Family): Map<string, string> {
  const byId = new Map(series.map((node) => [node.id, node]));
  const chains = new Map<string, number>();
  const lengths: number[] = [];
  // Steps are taken in ascending order so that the chains of all earlier parents are known when a
  // node looks for one to continue.
  for (const slice of sortedSlices(slices)) {
    // A chain is continued at most once in a step, otherwise two nodes of one step would share its
    // row. The upper node chooses first; the other takes its next nearest parent or starts a new
    // chain.
    const continued = new Set<number>();
    const inSlice = series.filter(({ id }) => slices.get(id) === slice).sort((a, b) => a.y - b.y);
    for (const node of inSlice) {
      const [nearest] = own
        .parents(node.id)
        .filter((id) => slices.get(id)! < slice && !continued.has(chains.get(id)!))
        .sort((a, b) => Math.abs(byId.get(a)!.y - node.y) - Math.abs(byId.get(b)!.y - node.y));
      const chain = nearest === undefined ? lengths.length : chains.get(nearest)!;
      if (nearest !== undefined) continued.add(chain);
      chains.set(node.id, chain);
      lengths[chain] = (lengths[chain] ?? 0) + 1;
    }
  }
  return new Map(
    series.map(({ id }) => {
      const chain = chains.get(id)!;
      // A chain of one node is no quantity over time. Its key names the chain of its first parent
      // and whether it has children, so the leaves hanging off chain 0 in different steps all get
      // "off:0:leaf" and one row.
      if (lengths[chain] > 1) return [id, `chain:${chain}`];
      const [parent] = own.parents(id);
      const place = own.children(id).length ? 'mid' : 'leaf';
      return [id, `off:${parent === undefined ? '∅' : chains.get(parent)}:${place}`];
    }),
  );
}

function sortedSlices(slices: Map<string, number>) {
  return [...new Set(slices.values())].sort((a, b) => a - b);
}

interface GridParts {
  series: SeriesNode[];
  hubs: SeriesNode[];
  slices: Map<string, number>;
  rowKeys: Map<string, string>;
  family: Family;
  direction: Direction;
  colGap?: number;
  rowGap?: number;
  bandGap?: number;
}

function gridPositions(parts: GridParts): Record<string, Position> {
  const { series, hubs, slices, rowKeys, family, direction, colGap = 40, rowGap = 28, bandGap = 56 } = parts;
  const isLevel = direction === 'LR' || direction === 'RL';
  const along = ({ width, height }: LayoutBox) => (isLevel ? width : height);
  const across = ({ width, height }: LayoutBox) => (isLevel ? height : width);
  const place = (at: number, off: number): Position => (isLevel ? { x: at, y: off } : { x: off, y: at });

  const steps = sortedSlices(slices);
  // The column is the place among the steps that occur, so steps 1, 3 and 7 fill columns 0, 1 and
  // 2 without holes.
  const columnOf = new Map(series.map(({ id }) => [id, steps.indexOf(slices.get(id)!)]));
  const rows = orderedRows(series, rowKeys, isLevel);
  const rowOf = new Map(series.map(({ id }) => [id, rows.indexOf(rowKeys.get(id)!)]));
  const widths = largest(series, steps.length, (node) => columnOf.get(node.id)!, along);
  const heights = largest(series, rows.length, (node) => rowOf.get(node.id)!, across);
  const rowStarts = starts(heights, rowGap);
  const forward = starts(widths, colGap);
  const end = forward[forward.length - 1] + widths[widths.length - 1];
  const isBackward = direction === 'RL' || direction === 'BT';
  // Mirrors the columns within the same total length, so the grid still begins at 0 when it runs
  // backward.
  const columnStarts = isBackward ? forward.map((start, i) => end - start - widths[i]) : forward;

  const positions: Record<string, Position> = {};
  for (const node of series) {
    const column = columnOf.get(node.id)!;
    const row = rowOf.get(node.id)!;
    positions[node.id] = place(
      columnStarts[column] + (widths[column] - along(node)) / 2,
      rowStarts[row] + (heights[row] - across(node)) / 2,
    );
  }

  const centreOf = (hub: SeriesNode) => {
    // Neighbours that are hubs themselves have no column and drop out; a hub left with none goes
    // to the middle step.
    const columns = [...family.parents(hub.id), ...family.children(hub.id)].flatMap(
      (id) => columnOf.get(id) ?? [],
    );
    const column = columns.length ? medianOf(columns) : Math.floor(steps.length / 2);
    return columnStarts[column] + widths[column] / 2;
  };
  const band = Math.max(0, ...hubs.map(across));
  // Hubs are placed in order of their centres, and each moves forward if it would come closer than
  // the column gap to the one before. The first has no such limit and may begin before 0.
  let free = Number.NEGATIVE_INFINITY;
  for (const { hub, centre } of hubs
    .map((hub) => ({ hub, centre: centreOf(hub) }))
    .sort((a, b) => a.centre - b.centre)) {
    const start = Math.max(centre - along(hub) / 2, free);
    free = start + along(hub) + colGap;
    // Hubs are centred in a band as deep as the deepest one: with depths of 140 and 100 they start
    // at -196 and -176, and the band ends 56 before the grid.
    positions[hub.id] = place(start, -bandGap - band + (band - across(hub)) / 2);
  }
  return positions;
}

/** Rows keep the order in which their nodes lie now. After a grid in the other direction that is told by the other axis. */
function orderedRows(series: SeriesNode[], rowKeys: Map<string, string>, isLevel: boolean): string[] {
  const rows = [...new Set(series.map(({ id }) => rowKeys.get(id)!))];
  const places = new Map(
    rows.map((key) => {
      const nodes = series.filter(({ id }) => rowKeys.get(id) === key);
      // Turning a left to right grid downward compares x first, but rows filled in the same steps
      // share their median x. The second value, y, then keeps their order.
      const [x, y] = [medianOf(nodes.map((node) => node.x)), medianOf(nodes.map((node) => node.y))];
      return [key, isLevel ? [y, x] : [x, y]];
    }),
  );
  const placeOf = (key: string) => places.get(key)!;
  return rows.sort((a, b) => placeOf(a)[0] - placeOf(b)[0] || placeOf(a)[1] - placeOf(b)[1]);
}

function medianOf(values: number[]): number {
  // Of an even number it takes the upper middle, not a mean, so a median of columns is itself a
  // column: 0, 1, 2, 3 gives 2. The list must not be empty.
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)];
}

function largest(
  nodes: SeriesNode[],
  count: number,
  placeOf: (node: SeriesNode) => number,
  sizeOf: (node: SeriesNode) => number,
): number[] {
  const sizes = Array<number>(count).fill(0);
  for (const node of nodes) sizes[placeOf(node)] = Math.max(sizes[placeOf(node)], sizeOf(node));
  return sizes;
}

function starts(sizes: number[], gap: number): number[] {
  let next = 0;
  // Sizes 184 and 100 with a gap of 40 start at 0 and 224.
  return sizes.map((size) => {
    const start = next;
    next += size + gap;
    return start;
  });
}
