import type { Network, Node } from '../../../common/document/documentTypes';
import { parentLinksOf } from '../../../common/document/parentCombinations';
import { formatIntervalState, intervalBoundaries } from '../../../common/document/stateIntervals';
import type { CellRefs, FramedStates, GridFrame, NodeTable } from '../../../common/document/tableTypes';
import { placesOf } from './stateMoves';

/** Probabilities with what is noted of their cells and columns. */
export type Grid = Pick<NodeTable, 'probabilities' | 'cellRefs' | 'typed' | 'unfilled'>;

/** For changes of a table that write another grid. */
export const WITHOUT_NOTES = { cellRefs: undefined, typed: undefined, unfilled: undefined } satisfies Grid;

export function withoutNotes({ cellRefs, typed, unfilled, ...table }: NodeTable): NodeTable {
  return table;
}

/** What a state takes over from one of the states before it. */
interface Origin {
  place: number;
  /** How much of it. */
  share: number;
}

type Parent = GridFrame['parents'][number];
type Maybe<T> = T | null | undefined;

/** Shares that were divided up differ by so little from what they should be. */
const ROUNDING = 1e-12;

/** What the node's grid stands for. */
export function gridFrame(network: Network, node: Node): GridFrame {
  const parents = parentLinksOf(network, node.id).map(({ parent: id, lag }) => ({
    id,
    ...(lag && { lag }),
    ...framedStates(network.nodes.find((each) => each.id === id)!),
  }));
  return { ...framedStates(node), parents };
}

function framedStates({ configuration: { type, states = [] } }: Node): FramedStates {
  return { states, ...(type === 'IntegerInterval' && { integer: true }) };
}

/** Whether both stand for the same states and parents, maybe in another order. */
export function isSameFrame(one: GridFrame, other: GridFrame): boolean {
  const contentOf = ({ states, parents }: GridFrame) =>
    JSON.stringify([
      [...states].sort(),
      parents.map((parent) => keyOf(parent) + JSON.stringify([...parent.states].sort())).sort(),
    ]);
  return contentOf(one) === contentOf(other);
}

export function fitsFrame({ probabilities = [] }: Grid, { states, parents }: GridFrame): boolean {
  const columns = parents.reduce((count, parent) => count * countOf(parent), 1);
  return probabilities.length === states.length && probabilities.every((row) => row.length === columns);
}

/**
 * The grid over other states and parents, where all that stays keeps its numbers. A new state gets 0, and as a
 * parent's state a column that waits for numbers, with all states alike; what a state had that went is shared out in
 * proportion. Without a parent the columns stay where it made no difference. `isTyped`: somebody gave the numbers;
 * a grid that nobody has filled stays even. `isWhole` says that no numbers had to make room.
 */
export function gridInFrame(
  { probabilities = [], cellRefs, typed, unfilled }: Grid,
  from: GridFrame,
  to: GridFrame,
  isTyped = true,
): { grid: Grid; isWhole: boolean } {
  const rows = originsOf(from, to);
  const isClosedGrid = from.states.every((label) => isClosed(rangeOf(label, from.integer)));
  // Even shares of closed ranges can be divided by their widths.
  if (!isTyped && isEven(probabilities) && !(isClosedGrid && rows.every((origins) => origins.length))) {
    const columns = to.parents.reduce((count, parent) => count * countOf(parent), 1);
    const row = () => new Array<number>(columns).fill(1 / to.states.length);
    return { grid: { probabilities: to.states.map(row) }, isWhole: true };
  }
  const refAt = (row: number, column: number) => cellRefs?.[`${row},${column}`];
  const isAlike = (column: number, other: number) =>
    probabilities.every(
      (row, i) => Math.abs(row[column] - row[other]) < ROUNDING && refAt(i, column) === refAt(i, other),
    );
  const columns = columnOrigins(from.parents, to.parents);
  const carried = rows.map(() => new Array<number>(columns.length).fill(1 / rows.length));
  const names: CellRefs = {};
  const waiting = new Set(unfilled);
  const open: number[] = [];
  // A parent with other states altogether leaves nothing.
  let isWhole = columns.some((places) => places.length);
  columns.forEach((places, column) => {
    const [place, ...others] = waiting.size ? places.filter((each) => !waiting.has(each)) : places;
    const shares =
      place !== undefined && others.every((each) => isAlike(each, place))
        ? sharesInStates(
            probabilities.map((row) => row[place]),
            rows,
            cellRefs && probabilities.map((_, row) => refAt(row, place)),
          )
        : undefined;
    if (!shares) {
      open.push(column);
      if (place !== undefined) isWhole = false;
      return;
    }
    shares.shares.forEach((share, row) => {
      carried[row][column] = share;
      const name = shares.names[row];
      if (name) names[`${row},${column}`] = name;
    });
  });
  const grid: Grid = {
    probabilities: carried,
    ...(Object.keys(names).length && { cellRefs: names }),
    ...(typed && {
      typed: gridInFrame({ probabilities: typed, cellRefs, unfilled }, from, to).grid.probabilities,
    }),
    ...(isTyped && open.length && { unfilled: open }),
  };
  return { grid, isWhole };
}

function isEven(probabilities: readonly number[][]) {
  const share = 1 / probabilities.length;
  return probabilities.every((row) => row.every((each) => Math.abs(each - share) < ROUNDING));
}

/**
 * The shares of some states, with the constants that they show, over others; nothing where all went with their states,
 * or all but one that has others beside it.
 */
export function sharesInStates(
  shares: readonly number[],
  origins: readonly Origin[][],
  names: readonly Maybe<string>[] = [],
): { shares: number[]; names: Maybe<string>[] } | undefined {
  const kept = origins.map((each) => each.reduce((sum, { place, share }) => sum + shares[place] * share, 0));
  const keptNames = origins.map(([first, ...more]) =>
    first?.share === 1 && !more.length ? names[first.place] : undefined,
  );
  const left = sumOf(shares) - sumOf(kept);
  if (!(left > ROUNDING)) return { shares: kept, names: keptNames };
  const free = sumOf(kept.filter((_, i) => !keptNames[i]));
  // The one that stayed would become certain, though the others may be the old ones under new names.
  const isAlone = kept.filter((share) => share > 0).length === 1 && kept.length > 1;
  if (isAlone) return undefined;
  if (!free) return keptNames.some(Boolean) ? { shares: kept, names: keptNames } : undefined;
  const grown = kept.map((share, i) => (keptNames[i] ? share : (share / free) * (free + left)));
  return { shares: grown, names: keptNames };
}

/** For each state what it takes over. A range of numbers has what older ranges had in it, by their widths. */
export function originsOf(before: FramedStates, after: FramedStates): Origin[][] {
  const places = placesOf(before.states, after.states);
  const origins = places.map((place): Origin[] => (place === undefined ? [] : [{ place, share: 1 }]));
  const isNew = (i: number) => places[i] === undefined;
  before.states.forEach((label, place) => {
    if (places.includes(place)) return;
    const range = rangeOf(label, before.integer);
    const parts = after.states.map((each, i) =>
      isNew(i) ? partWithin(range, rangeOf(each, after.integer)) : 0,
    );
    const whole = sumOf(parts);
    parts.forEach((part, i) => {
      if (part > 0) origins[i].push({ place, share: part / whole });
    });
  });
  return origins;
}

type Range = readonly [lower: number, upper: number];

function rangeOf(label: string, integer = false): Range {
  const [lower, upper] = intervalBoundaries([formatIntervalState(label, integer)], integer);
  return [lower, upper];
}

function isClosed([lower, upper]: Range) {
  return Number.isFinite(upper - lower);
}

/** How much of a range lies in the other. Of an open one every part counts alike. */
function partWithin([lower, upper]: Range, [min, max]: Range): number {
  const width = Math.min(upper, max) - Math.max(lower, min);
  if (lower === upper) return Number(min <= lower && upper <= max);
  if (!(width > 0)) return 0;
  return isClosed([lower, upper]) ? width : 1;
}

/** For each column over some parents the columns over others that it stands for; none where a state is new. */
function columnOrigins(before: readonly Parent[], after: readonly Parent[]): number[][] {
  const counts = before.map(countOf);
  const spans = counts.map((_, i) => counts.slice(i + 1).reduce((product, count) => product * count, 1));
  const places = parentPlaces(before, after);
  const columnsOf = (place: number) => Array.from({ length: counts[place] }, (_, i) => i * spans[place]);
  let columns = [[0]];
  after.forEach((parent, i) => {
    const place = places[i];
    const states =
      place === undefined
        ? Array.from({ length: countOf(parent) }, () => [0])
        : isSameList(before[place].states, parent.states)
          ? columnsOf(place).map((column) => [column])
          : originsOf(before[place], parent).map((each) => each.map((origin) => origin.place * spans[place]));
    columns = columns.flatMap((olds) => states.map((state) => added(olds, state)));
  });
  const gone = before.flatMap((_, place) => (places.includes(place) ? [] : [columnsOf(place)]));
  return gone.length ? columns.map((olds) => gone.reduce(added, olds)) : columns;
}

/** For each parent its place before. One that is read at another step takes the place of one that no longer is. */
function parentPlaces(before: readonly Parent[], after: readonly Parent[]) {
  const places = placesOf(before.map(keyOf), after.map(keyOf));
  after.forEach(({ id }, i) => {
    const free = before.findIndex((parent, place) => parent.id === id && !places.includes(place));
    if (free >= 0) places[i] ??= free;
  });
  return places;
}

function added(some: number[], others: number[]) {
  if (some.length === 1 && others.length === 1) return [some[0] + others[0]];
  return some.flatMap((one) => others.map((other) => one + other));
}

function keyOf({ id, lag = 0 }: Parent) {
  return `${id} ${lag}`;
}

/** A parent without states spans the columns as one state does. */
function countOf({ states }: FramedStates) {
  return Math.max(1, states.length);
}

function isSameList(one: readonly string[], other: readonly string[]) {
  return one.length === other.length && one.every((each, i) => each === other[i]);
}

function sumOf(values: readonly number[]) {
  return values.reduce((sum, value) => sum + value, 0);
}
