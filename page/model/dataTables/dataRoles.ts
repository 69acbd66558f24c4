import type { DataColumnType } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { type DataRole, type DataRoleEntry, DataRoleTable } from './dataRoleTable';

export { isMultiSeriesSpec, seriesCovariatesOf } from './modelDataRoles';

type WithSpec = Pick<LearningConstruct, 'kind'> & { spec?: LearningConstruct['spec'] };

export function hasDataRoles(kind: string): boolean {
  return Object.hasOwn(DataRoleTable, kind);
}

/** Nothing for a kind of a newer version. */
export function dataRoleEntryOf(kind: string): DataRoleEntry | undefined {
  return hasDataRoles(kind) ? DataRoleTable[kind as keyof typeof DataRoleTable] : undefined;
}

/** What the columns of a data table can be to the construct. */
export function dataRolesOf({ kind, spec = {} }: WithSpec): DataRole[] {
  return dataRoleEntryOf(kind)?.roles(spec) ?? [];
}

/** A construct's own data as a table. */
export interface ConstructData {
  columns: string[];
  rows: string[][];
  /** Role key → column name. */
  map: Record<string, string>;
}

export function constructDataWithMap({ kind, spec = {} }: WithSpec): ConstructData | null {
  const entry = dataRoleEntryOf(kind);
  if (!entry) return null;
  const { columns, rows } = entry.extract(spec);
  const mapped = entry.roles(spec).flatMap(({ key, label }, i) => {
    const column = columns.includes(label) ? label : columns[i];
    return column === undefined ? [] : [[key, column]];
  });
  return { columns, rows, map: Object.fromEntries(mapped) };
}

/** More than any list of names. */
const ROWS_THAT_TELL = 1000;

/** Role key → column name, for data that are as long as they like. */
export function constructDataMap({ kind, spec = {} }: WithSpec): Record<string, string> {
  const members = Object.entries(spec).map(([key, value]) => [
    key,
    Array.isArray(value) ? value.slice(0, ROWS_THAT_TELL) : value,
  ]);
  return constructDataWithMap({ kind, spec: Object.fromEntries(members) })?.map ?? {};
}

/** Column name → the type that its role asks for. */
export function columnTypesFromRoles(
  construct: WithSpec,
  map: Record<string, string>,
): Record<string, DataColumnType> {
  const types = { number: 'continuous', count: 'integer' } as const;
  const typed = dataRolesOf(construct).flatMap(({ key, type }) =>
    map[key] !== undefined && (type === 'number' || type === 'count') ? [[map[key], types[type]]] : [],
  );
  return Object.fromEntries(typed);
}

/** What each role's column is called: "time ← “hours”". Those that bear the name of their role are only told on request. */
export function columnsRead(
  construct: WithSpec,
  map: Record<string, string> = {},
  withNamed = false,
): string[] {
  return dataRolesOf(construct).flatMap(({ key, label, leftOut }) =>
    map[key] === undefined || leftOut || (map[key] === label && !withNamed)
      ? []
      : [`${label} ← “${map[key]}”`],
  );
}
