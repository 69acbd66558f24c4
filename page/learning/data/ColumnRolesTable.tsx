import type { DataTable, RowsFilter } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { dataRolesOf } from '../../model/dataTables/dataRoles';
import type { DataRole } from '../../model/dataTables/dataRoleTable';
import { columnOutline } from './columnProfile';
import { DataInputTable } from './DataInputTable';
import { mapColumnsToRoles, type RoleMap } from './mapColumnsToRoles';
import { useColumnFacts } from './useColumnFacts';

/** What a learning network reads, or is about to. */
export interface DataSetChoice {
  /** One of the model's, or a new one. */
  table: DataTable;
  map: RoleMap;
  rows?: RowsFilter;
  /** Columns of roles that the network had before, which may have to do with its new ones. */
  before?: RoleMap;
}

interface ColumnRolesTableProps {
  construct: LearningConstruct;
  value: DataSetChoice;
  onChange(value: DataSetChoice): void;
}

/** Which column of the data table is what to the network. */
export function ColumnRolesTable({ construct, value, onChange }: ColumnRolesTableProps) {
  const { table, map } = value;
  const { facts } = useColumnFacts(table);
  const roles = dataRolesOf(construct);
  if (!roles.length) return null;
  const keys = roles.map(({ key }) => key);
  const labels = (is: (role: DataRole) => unknown) => roles.filter(is).map(({ label }) => label);
  const optional = labels((role) => role.optional && !role.leftOut);
  const leftOut = labels((role) => role.leftOut);
  const setMap = (next: RoleMap) => onChange({ ...value, map: next });
  const setRole = (column: string, role: string) => setMap(withRole(map, column, role));
  return (
    <>
      <div>
        The columns this network reads: {labels((role) => !role.optional).join(', ')}
        {optional.length > 0 && `; optional: ${optional.join(', ')}`}
        {leftOut.length > 0 && `; left out of the model: ${leftOut.join(', ')}`}.
      </div>
      <DataInputTable
        rows={table.columns.map((name, column) => {
          const role = Object.keys(map).findLast((key) => map[key] === name) ?? 'unused';
          return {
            name,
            role,
            roles: [...keys, 'unused'],
            fixed: false,
            facts: facts[column],
            declared: table.types?.[name],
          };
        })}
        roleWords={Object.fromEntries(roles.map(({ key, label, ...role }) => [key, label + noteOf(role)]))}
        onRole={setRole}
        onTick={(column, checked) => {
          const free = roles.filter(({ key }) => !map[key]);
          // Labels are no figures, though the figures' roles come first.
          const ofLabels = columnOutline(table, column).label ? free.filter(takesLabels) : [];
          const fitting = ofLabels.length ? ofLabels : free;
          const role = fitting.find(({ optional }) => !optional) ?? fitting[0];
          if (!checked) setRole(column, 'unused');
          else if (role) setRole(column, role.key);
        }}
        onSelectAll={() => setMap(mapColumnsToRoles(construct, table, {}))}
        onClearAll={() => setMap({})}
      />
    </>
  );
}

const takesLabels = ({ type }: DataRole) => type !== 'number' && type !== 'count';

function noteOf({ optional, leftOut }: Pick<DataRole, 'optional' | 'leftOut'>) {
  return leftOut ? ' (left out)' : optional ? ' (optional)' : '';
}

/** The column has just this role, and the role just this column. */
function withRole(map: RoleMap, column: string, role: string): RoleMap {
  const kept = Object.entries(map).filter(([key, name]) => key !== role && name !== column);
  return Object.fromEntries(role === 'unused' ? kept : [...kept, [role, column]]);
}
