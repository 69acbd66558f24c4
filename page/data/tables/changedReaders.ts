/*
 * Finds which learned networks an edit of a table affects, by comparing the table before and after
 * in the columns that each network reads. When in doubt a network counts as changed.
 */
import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { networkNameOf } from '../../engine/constructs/rebuildFromTables';
import { constructsReadingTable } from '../../model/dataTables/constructTables';
import { dataRolesOf, hasDataRoles } from '../../model/dataTables/dataRoles';

/** The names of the learned networks that the edits of a table change. */
export function changedReaders(model: Model, table: DataTable, edited: DataTable): string[] {
  return constructsReadingTable(model, table.id)
    .filter((construct) => readsOtherwise(construct, table, edited))
    .map(({ network }) => networkNameOf(network));
}

function readsOtherwise(construct: LearningConstruct, table: DataTable, edited: DataTable): boolean {
  const { map = {}, rows: filter } = construct.dataTable!;
  const { columns, rows, types, levels } = table;
  // types and levels are compared by identity, so new objects with equal content count as a
  // change. Equal row counts also make rows[i] below exist for each edited row.
  const isSameTable =
    edited.rows.length === rows.length &&
    edited.columns.join('\n') === columns.join('\n') &&
    edited.types === types &&
    edited.levels === levels;
  if (!isSameTable || !hasDataRoles(construct.kind)) return true;
  const roles = dataRolesOf(construct).filter(({ leftOut }) => !leftOut);
  // With columns site and loss, and a map that names only loss, this gives [1]: an edit in site is
  // then no change. A role without a column gives -1 and is skipped below.
  const read = [...roles.map(({ key }) => map[key]), filter?.column].map((name) =>
    columns.indexOf(name ?? ''),
  );
  // Edits keep the row objects they don't touch, so the identity check passes over these quickly.
  return edited.rows.some(
    (row, i) => row !== rows[i] && read.some((column) => column >= 0 && row[column] !== rows[i][column]),
  );
}
