import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import type { NodeTable, TableForm } from '../../../common/document/tableTypes';
import { isRankedWithParents } from './rankedTables';
import { tableShape } from './tableShapes';

// What keeps the user's own work while a table is shown in another form.

type MaybeTable = NodeTable | undefined;

/** The grid to keep when the table leaves the manual form: the user's own, else the one kept before. */
export function manualStashOf(table: MaybeTable): NodeTable['manualStash'] {
  if (!table || !holdsGrid(table) || table.exprGenerated || !isUsersGrid(table) || !isTyped(table))
    return table?.manualStash;
  const { probabilities = [], cellRefs } = table;
  return {
    probabilities: probabilities.map((row) => [...row]),
    ...(cellRefs && { cellRefs: { ...cellRefs } }),
  };
}

/** The kept grid that the user typed, as long as the node could take it back. */
export function keptGrid(network: Network | undefined, node: Node): NodeTable['manualStash'] {
  const { manualStash } = node.configuration.table ?? {};
  if (!network || !manualStash || !isTyped(manualStash) || isRankedWithParents(network, node))
    return undefined;
  const { probabilities } = manualStash;
  const shape = tableShape(network, node);
  const fits =
    probabilities.length === shape?.rows && probabilities.every((row) => row.length === shape.cols);
  return fits ? manualStash : undefined;
}

/** Nobody typed a grid that is the same everywhere: every node starts with one. */
function isTyped({ probabilities = [], cellRefs }: Pick<NodeTable, 'probabilities' | 'cellRefs'>) {
  const [[first] = []] = probabilities;
  return !!cellRefs || probabilities.some((row) => row.some((value) => value !== first));
}

/** The partitions to keep when the table leaves the partitioned form. */
export function partitionStashOf(table: MaybeTable): NodeTable['partitionStash'] {
  if (!table?.partitions?.length) return table?.partitionStash;
  return { partitions: [...table.partitions], expressions: [...(table.expressions ?? [])] };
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
