import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { guessRoleColumn } from '../../model/dataTables/constructTables';
import { dataRolesOf } from '../../model/dataTables/dataRoles';
import type { DataRole } from '../../model/dataTables/dataRoleTable';

/** Role key → column name. */
export type RoleMap = Record<string, string>;

/** Finds a column for each data role of the construct: the saved one, one named as the role, or a stated one. */
export function mapColumnsToRoles(
  construct: LearningConstruct,
  table: DataTable,
  saved: RoleMap = construct.dataTable?.map ?? {},
): RoleMap {
  const found = dataRolesOf(construct).flatMap((role) => {
    const column =
      columnNamed([saved[role.key], ...namesOf(role)], table) ?? statedColumn(role, construct, table);
    return column === undefined ? [] : [[role.key, column]];
  });
  return Object.fromEntries(found);
}

/** "trials (n)" is also found as "trials", and "failed (1) / still working (0)" as "failed". */
function namesOf({ key, label }: DataRole) {
  return [label, key, label.replace(/\s*\(.*\)$/, '')];
}

export function isCalled(role: DataRole, column: string): boolean {
  return namesOf(role).some((name) => name.toLowerCase() === column.toLowerCase());
}

function columnNamed(names: (string | undefined)[], { columns }: DataTable) {
  for (const name of names) {
    const column = name && columns.find((each) => each.toLowerCase() === name.toLowerCase());
    if (column) return column;
  }
  return undefined;
}

function statedColumn({ key, optional }: DataRole, { spec }: LearningConstruct, table: DataTable) {
  const isStated = !optional || key === 'count' || key === 'status';
  const stated = isStated ? guessRoleColumn(key, table) : undefined;
  if (stated || key !== 'group' || spec.pooling !== 'perGroup') return stated;
  const groups = table.stated?.groups?.filter((name) => table.columns.includes(name)) ?? [];
  return groups.length === 1 ? groups[0] : undefined;
}
