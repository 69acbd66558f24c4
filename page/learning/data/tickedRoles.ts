import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { columnFacts } from '../../model/dataTables/columnTypes';
import { dataRolesOf } from '../../model/dataTables/dataRoles';
import type { DataRole } from '../../model/dataTables/dataRoleTable';
import { cellProblem, isFailureWord, isSurvivalWord, statusCoding } from '../../model/dataTables/roleCells';
import type { DataSetChoice } from './ColumnRolesTable';
import { columnOutline, looksLikeRowId } from './columnProfile';
import { isCalled, type RoleMap } from './mapColumnsToRoles';

/**
 * What a column may be to the construct when it is ticked: what it is called, else what its cells suit, first the roles that
 * need a column. A single role is taken; of several the user says which. Where nothing suits, all free ones are open.
 */
export function rolesForTick(
  construct: Pick<LearningConstruct, 'kind' | 'spec'>,
  table: DataTable,
  map: RoleMap,
  name: string,
): DataRole[] {
  const roles = dataRolesOf(construct);
  const free = roles.filter(({ key }) => !map[key] && hasUse(key, construct, map));
  const fitting = free.filter(roleTest(table, name, roles));
  // A status with words that cannot be read is told as one, and not taken for something else.
  const named = free.filter((role) => isCalled(role, name));
  // Numbers may stand for groups, but other roles suit them better.
  const { label } = columnOutline(table, name);
  const needed = fitting.filter(({ optional, type }) => !optional && (label || type !== 'group'));
  return [named, needed, fitting, free].find(({ length }) => length) ?? [];
}

/** The groups can be split where a population of them is learned, and a second time after the first. */
function hasUse(key: string, { spec }: Pick<LearningConstruct, 'spec'>, map: RoleMap): boolean {
  if (key === 'split1') return spec.pooling === 'perGroup' && spec.priorTreatment === 'learned';
  return key !== 'split2' || !!map.split1;
}

function roleTest(table: DataTable, name: string, roles: DataRole[]): (role: DataRole) => boolean {
  const outline = columnOutline(table, name);
  const { kind, label } = outline;
  const isMeasured = !label && !looksLikeRowId(outline, table.rows.length);
  const { present } = columnFacts(table.rows, table.columns.indexOf(name));
  const coding = statusCoding(present);
  const words = present.filter((text) => isSurvivalWord(text, coding) || isFailureWord(text, coding));
  const saysStatus = words.length > 0 && words.length === present.length;
  const isStatus = saysStatus && roles.some(({ type }) => type === 'status');
  return (role) => {
    // "running" beside "failed" is one too, in words that have to be changed.
    if (role.type === 'status') return saysStatus || (label && words.length > 0);
    // Statuses are nothing else; only 1 and 2 may also number groups.
    if (isStatus) return role.type === 'group' && coding === '1/2';
    if (role.type === 'number') return isMeasured;
    if (role.type === 'count')
      return (label || isMeasured) && present.every((text) => !cellProblem(role, text));
    return role.type !== 'group' || kind !== 'number';
  };
}

/** Ticked columns that are nothing yet: what is learned would pass them by. */
export function openColumnsProblems({ table, map, open = [] }: DataSetChoice): string[] {
  const isOpen = (name: string) => table.columns.includes(name) && !Object.values(map).includes(name);
  return open.filter(isOpen).map((name) => `Say what “${name}” is, or untick it.`);
}
