import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { countDataRoles } from './countDataRoles';
import { modelDataRoles } from './modelDataRoles';

/** A part that a column of a data table can play for a learning construct. */
export interface DataRole {
  /** The binding's map holds the column under it. */
  key: string;
  /** Also the column's name when the construct's own data are written as a table. */
  label: string;
  type: 'number' | 'count' | 'group' | 'status' | 'text' | 'ordinal';
  optional?: true;
  /** The column's data are kept, but the model does without them. */
  leftOut?: true;
  tip: string;
}

/** The cells of a role's column over the rows that are read; nothing for a role without a column. */
export interface RoleReader {
  (key: string): string[] | undefined;
  /** The same as numbers; NaN where there is none. */
  numbers(key: string): Float64Array | undefined;
  /** The cells of all rows of the table, which tell how the column is written. */
  whole(key: string): string[] | undefined;
}

/** Where the cells come from. */
export interface RoleSource {
  table: DataTable;
  /** Role key → column name. */
  map: Record<string, string>;
  /** What coded columns mean, by role key. */
  codes?: Record<string, string>;
}

/** How a learning kind's data go from its spec into a table and back. */
export interface DataRoleEntry<Spec = LearningSpec> {
  roles(spec: Partial<Spec>): DataRole[];
  extract(spec: Partial<Spec>): { columns: string[]; rows: string[][] };
  inject(spec: Partial<Spec>, cells: RoleReader, rowCount: number, source: RoleSource): Partial<Spec>;
  /** For each row the labels of the roles whose cells keep it out of the data. */
  gaps?(spec: Partial<Spec>, cells: RoleReader, rowCount: number): (readonly string[])[];
}

export const DataRoleTable: Record<LearningKind, DataRoleEntry> = { ...countDataRoles, ...modelDataRoles };
