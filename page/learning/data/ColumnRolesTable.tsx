import { useState } from 'react';
import type { DataTable, RowsFilter } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { dataRolesOf } from '../../model/dataTables/dataRoles';
import type { DataRole } from '../../model/dataTables/dataRoleTable';
import { DataInputTable } from './DataInputTable';
import { mapColumnsToRoles, type RoleMap } from './mapColumnsToRoles';
import { rolesForTick } from './tickedRoles';
import { useColumnFacts } from './useColumnFacts';

/** What a learning network reads, or is about to. */
export interface DataSetChoice {
  /** One of the model's, or a new one. */
  table: DataTable;
  map: RoleMap;
  rows?: RowsFilter;
  /** Columns of roles that the network had before, which may have to do with its new ones. */
  before?: RoleMap;
  /** Ticked columns of which the user still has to say what they are. */
  open?: readonly string[];
}

interface ColumnRolesTableProps {
  construct: LearningConstruct;
  value: DataSetChoice;
  onChange(value: DataSetChoice): void;
}

/** Which column of the data table is what to the network. */
export function ColumnRolesTable({ construct, value, onChange }: ColumnRolesTableProps) {
  const { table, map, open = [] } = value;
  const [isUnfound, setUnfound] = useState(false);
  const { facts } = useColumnFacts(table);
  const roles = dataRolesOf(construct);
  if (!roles.length) return null;
  const keys = roles.map(({ key }) => key);
  const labels = (is: (role: DataRole) => unknown) => roles.filter(is).map(({ label }) => label);
  const optional = labels((role) => role.optional && !role.leftOut);
  const leftOut = labels((role) => role.leftOut);
  const setRole = (column: string, role: string) =>
    onChange({
      ...value,
      map: withRole(map, column, role),
      open: [...open.filter((name) => name !== column), ...(role === OPEN ? [column] : [])],
    });
  const setAll = (next: RoleMap) => onChange({ ...value, map: next, open: [] });
  return (
    <>
      <div>
        The columns this network reads: {labels((role) => !role.optional).join(', ')}
        {optional.length > 0 && `; optional: ${optional.join(', ')}`}
        {leftOut.length > 0 && `; left out of the model: ${leftOut.join(', ')}`}.
      </div>
      <DataInputTable
        rows={table.columns.map((name, column) => {
          const role = Object.keys(map).findLast((key) => map[key] === name);
          const isOpen = !role && open.includes(name);
          return {
            name,
            role: role ?? (isOpen ? OPEN : 'unused'),
            roles: [...keys, 'unused'],
            fixed: false,
            facts: facts[column],
            declared: entryOf(table.types, name),
            ...(isOpen && {
              warning: 'What is it?',
              warningActions: rolesForTick(construct, table, map, name)
                .slice(0, MOST_OFFERED)
                .map(({ key, label }) => ({ label, onClick: () => setRole(name, key) })),
            }),
          };
        })}
        roleWords={{
          [OPEN]: 'choose…',
          ...Object.fromEntries(roles.map(({ key, label, ...role }) => [key, label + noteOf(role)])),
        }}
        limitNote={
          isUnfound && !Object.keys(map).length
            ? 'No column is called like what this network reads: tick those that hold it.'
            : undefined
        }
        onRole={setRole}
        onTick={(column, checked) => {
          const [role, ...others] = checked ? rolesForTick(construct, table, map, column) : [];
          if (!checked) setRole(column, 'unused');
          else if (role) setRole(column, others.length ? OPEN : role.key);
        }}
        onSelectAll={() => {
          setAll(mapColumnsToRoles(construct, table, {}));
          setUnfound(true);
        }}
        onClearAll={() => {
          setAll({});
          setUnfound(false);
        }}
      />
    </>
  );
}

/** In place of a role that the user has to choose. */
const OPEN = 'open';

/** Of more possible roles the list alone tells. */
const MOST_OFFERED = 4;

function noteOf({ optional, leftOut }: Pick<DataRole, 'optional' | 'leftOut'>) {
  return leftOut ? ' (left out)' : optional ? ' (optional)' : '';
}

/** The column has just this role, and the role just this column. */
function withRole(map: RoleMap, column: string, role: string): RoleMap {
  const kept = Object.entries(map).filter(([key, name]) => key !== role && name !== column);
  return Object.fromEntries(role === 'unused' || role === OPEN ? kept : [...kept, [role, column]]);
}
