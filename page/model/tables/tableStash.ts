import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import type { GridFrame, NodeTable, TableForm } from '../../../common/document/tableTypes';
import { fitsFrame, type Grid, gridFrame, gridInFrame, isSameFrame } from './gridFrames';
import { isRankedWithParents } from './rankedTables';

// What keeps the user's own work while a table is shown in another form.

type MaybeTable = NodeTable | undefined;
type FramedGrid = Grid & GridFrame;

/** The grid to keep when the node's table leaves the manual form: the user's own, else the one kept before. */
export function manualStashOf(network: Network, node: Node): NodeTable['manualStash'] {
  const { table } = node.configuration;
  if (!table || !holdsGrid(table) || table.exprGenerated || !isUsersGrid(table) || !isTypedGrid(table))
    return table?.manualStash;
  const { probabilities = [], cellRefs, typed, unfilled } = table;
  const frame = gridFrame(network, node);
  if (!fitsFrame(table, frame)) return table.manualStash;
  const notes = { ...(cellRefs && { cellRefs }), ...(typed && { typed }), ...(unfilled && { unfilled }) };
  return { probabilities, ...notes, ...frame };
}

/** The kept grid that the user typed, as long as the node has the states and parents that it was typed for. */
export function keptGrid(network: Network | undefined, node: Node): FramedGrid | undefined {
  const kept = framedStash(node.configuration.table);
  if (!network || !kept || isRankedWithParents(network, node)) return undefined;
  return isSameFrame(kept, gridFrame(network, node)) ? kept : undefined;
}

/** The kept grid in the order that the node's states and parents have now. */
export function restoredGrid(network: Network, node: Node): Grid | undefined {
  const kept = keptGrid(network, node);
  return kept && gridInFrame(kept, kept, gridFrame(network, node)).grid;
}

/** The kept grid with what it stands for. */
export function framedStash(table: MaybeTable): FramedGrid | undefined {
  const { states, parents, ...grid } = table?.manualStash ?? {};
  return states && parents && { ...grid, states, parents };
}

/**
 * Whether somebody gave the grid's numbers. Every node starts with a grid that is the same everywhere; one that was
 * typed bears a mark, whatever its numbers are.
 */
export function isTypedGrid(table: NodeTable): boolean {
  const { probabilities = [], cellRefs, manualEdited, unfilled } = table;
  const [[first, ...others] = []] = probabilities;
  if (unfilled && unfilled.length > others.length) return false;
  if (manualEdited || cellRefs || isAuthored(table, 'manual')) return true;
  return probabilities.some((row) => row.some((value) => value !== first));
}

/** The partitions to keep when the table leaves the partitioned form. */
export function partitionStashOf(table: MaybeTable): NodeTable['partitionStash'] {
  if (!table?.partitions?.length) return table?.partitionStash;
  return { partitions: [...table.partitions], expressions: [...(table.expressions ?? [])] };
}

/** The one expression that the table has, or had before it was partitioned. */
export function singleExpressionOf({ type, expressions = [], expressionStash = '' }: NodeTable): string {
  return type === 'Partitioned' ? expressionStash : (expressions[0] ?? '');
}

export function hasManualTable(node: Node): boolean {
  const { table } = node.configuration;
  return !!table && !isSimulationNode(node) && (!!table.manualStash || holdsGrid(table));
}

export function withAuthored(table: MaybeTable, form: TableForm): TableForm[] {
  const authored = table?.authored ?? [];
  return authored.includes(form) ? authored : [...authored, form];
}

/** Nothing instead of an empty list: the member is left out then. */
export function withoutAuthored(table: MaybeTable, form: TableForm): TableForm[] | undefined {
  const authored = table?.authored?.filter((each) => each !== form);
  return authored?.length ? authored : undefined;
}

export function isAuthored(table: MaybeTable, form: TableForm): boolean {
  return !!table?.authored?.includes(form);
}

function holdsGrid({ type, probabilities }: NodeTable) {
  return type !== 'Expression' && type !== 'Partitioned' && !!probabilities?.length;
}

/** A grid that a form wrote must not take the place of a kept one that the user typed. */
function isUsersGrid(table: NodeTable) {
  const { mode, manualEdited, manualStash } = table;
  if (manualEdited || !mode || mode === 'manual') return true;
  // Only shown in the form so far: it may be the user's or another form's, so it only fills an empty place.
  const isOnlyShown = mode === 'expression' || mode === 'partitioned' || !table[mode];
  return isOnlyShown && !manualStash;
}
