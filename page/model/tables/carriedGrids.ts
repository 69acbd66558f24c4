import type { Network, Node } from '../../../common/document/documentTypes';
import { isTableTooLarge } from '../../../common/document/tableSize';
import type { NodeTable } from '../../../common/document/tableTypes';
import { withMarksKept } from '../elicitation/elicitedTableMark';
import { isExpressionTable } from './compiledTables';
import { elicitedGridAfter } from './elicitedGrids';
import { fitsFrame, type Grid, gridFrame, gridInFrame, withoutNotes } from './gridFrames';
import { framedStash, isTypedGrid, manualStashOf } from './tableStash';

/**
 * The node's table with its grid over the states and parents that it has now. Where typed numbers have to make room,
 * the grid is kept aside. It comes back by itself with its states and parents, unless others were typed since.
 */
export function carriedTable(before: Network, after: Network, node: Node): NodeTable | undefined {
  const { table } = node.configuration;
  const carried = withCarriedGrid(before, after, node);
  const [old, now] = [before, after].map(({ links }) => links.filter(({ child }) => child === node.id));
  const hasMoreParents = now.some(({ parent }) => !old.some((link) => link.parent === parent));
  // An expert's grid is still the one that was written from the answers, but not where a new parent changes nothing yet.
  return table && carried?.probabilities?.length && !hasMoreParents ? withMarksKept(table, carried) : carried;
}

function withCarriedGrid(before: Network, after: Network, node: Node): NodeTable | undefined {
  const { table } = node.configuration;
  const old = before.nodes.find(({ id }) => id === node.id);
  if (!old || !table?.probabilities?.length || isExpressionTable(node)) return table;
  const [from, to] = [gridFrame(before, old), gridFrame(after, node)];
  const wasTooLarge = isTableTooLarge(before, old);
  const kept = framedStash(table);
  // A grid past the limit is not built: the last one stands in its place.
  const isUntouched = kept && isSameGrid(wasTooLarge ? kept : gridInFrame(kept, kept, from).grid, table);
  const { manualStash, ...rest } = withoutNotes(table);
  const aside = isUntouched ? manualStash : manualStashOf(before, old);
  const withAside = aside && { manualStash: aside };
  if (isTableTooLarge(after, node)) return wasTooLarge ? table : { ...table, ...withAside };

  const again = isUntouched ? gridInFrame(kept, kept, to) : undefined;
  if (again?.isWhole) return { ...rest, ...again.grid };
  if (wasTooLarge) return { ...rest, probabilities: [], ...(manualStash && { manualStash }) };
  if (!fitsFrame(table, from)) return table;
  const { grid, isWhole } = gridInFrame(table, from, to, isTypedGrid(table) || !!table.unfilled);
  if (isWhole) return { ...rest, ...(manualStash && { manualStash }), ...grid };
  const elicited = elicitedGridAfter(before, after, node);
  return elicited ? { ...rest, probabilities: elicited } : { ...rest, ...grid, ...withAside };
}

function isSameGrid(one: Grid, other: Grid) {
  const contentOf = ({ probabilities, cellRefs = {} }: Grid) =>
    JSON.stringify([probabilities, Object.entries(cellRefs).sort()]);
  return contentOf(one) === contentOf(other);
}
