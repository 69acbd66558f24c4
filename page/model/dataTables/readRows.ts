/*
 * Picks the rows of a data table that a construct can use and hands out their cells by role. The
 * filter comes first, then the kind decides: for the simple kinds a row needs a value in each used
 * column, while for others a row with some value is enough until the kind's own `gaps` object.
 * `readerOf` is bound to a list of positions, so a reader must be made anew whenever rows drop
 * out.
 */
import type { DataTable, RowsFilter } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningKind } from '../../../common/document/learningTypes';
import { columnCells, columnNumbers } from './columnTypes';
import { dataRoleEntryOf, dataRolesOf } from './dataRoles';
import type { RoleReader } from './dataRoleTable';
import { rowsFilterTest } from './dataTables';
import { cellProblem, doubtfulRoles } from './roleCells';

/** The kinds whose data are one small table: a row counts only when it is complete. */
export const SIMPLE_DATA_KINDS: readonly LearningKind[] = [
  'betaBinomial',
  'eventRate',
  'normal',
  'lifetime',
  'distributionFit',
  'reliabilityGrowth',
  'multinomial',
];

/** The rows of a data table that a construct reads. */
interface ReadRows {
  /** Their positions in the table. */
  positions: number[];
  /**
   * Its cells and numbers run parallel to `positions`: entry i belongs to table row positions[i].
   * `whole` covers the column without regard to them.
   */
  cells: RoleReader;
  /** The rows that are left out because cells are missing or no numbers, with the labels of those roles. */
  incomplete: { position: number; roles: readonly string[] }[];
}

type Spec = LearningConstruct['spec'];

export function readRows(
  { kind }: Pick<LearningConstruct, 'kind'>,
  spec: Spec,
  table: DataTable,
  map: Record<string, string>,
  filter?: RowsFilter,
): ReadRows {
  const keeps = rowsFilterTest(table, filter);
  const kept = [...table.rows.keys()].filter((row) => !keeps || keeps(table.rows[row]));
  const isBlank = (row: number, column: number) => !table.rows[row][column]?.trim();
  const columns = new Map(
    Object.entries(map).flatMap(([key, name]) => {
      const column = table.columns.indexOf(name);
      return column < 0 ? [] : [[key, column] as const];
    }),
  );
  const readerOf = (positions: number[]): RoleReader => {
    // Filled on demand and keyed by column, so two roles on the same column share one array.
    const read = new Map<number, string[]>();
    const cells = (key: string) => {
      const column = columns.get(key);
      if (column === undefined) return undefined;
      if (!read.has(column))
        read.set(
          column,
          positions.map((row) => table.rows[row][column] ?? ''),
        );
      return read.get(column);
    };
    const numbers = (key: string) => {
      const column = columns.get(key);
      if (column === undefined) return undefined;
      const all = columnNumbers(table.rows, column);
      // Positions are distinct and ascending, so equal length means that no row was left out and
      // the column's array serves as it is. Otherwise positions 0 and 2 take all[0] and all[2].
      return positions.length === all.length ? all : Float64Array.from(positions, (row) => all[row]);
    };
    const whole = (key: string) => {
      const column = columns.get(key);
      return column === undefined ? undefined : columnCells(table.rows, column);
    };
    return Object.assign(cells, { numbers, whole });
  };

  if (SIMPLE_DATA_KINDS.includes(kind)) {
    // A column that is blank in all kept rows is not required; it would else make each row
    // incomplete.
    const used = [...columns].filter(([, column]) => kept.some((row) => !isBlank(row, column)));
    const missing = new Map(
      kept.map((row) => [row, used.filter(([, column]) => isBlank(row, column)).map(([key]) => key)]),
    );
    const roles = dataRolesOf({ kind, spec });
    // They would else count as 0.
    const doubtful = doubtfulRoles(roles, table, map);
    const isReadable = (row: number) =>
      !doubtful.some(({ role, column }) => cellProblem(role, table.rows[row][column]));
    const isRead = (row: number) => !missing.get(row)!.length && isReadable(row);
    // Without a used column nothing is missing anywhere, and even blank rows would pass as
    // complete.
    const positions = used.length ? kept.filter(isRead) : [];
    const hasValue = (row: number) => table.rows[row].some((cell) => cell?.trim());
    const labelsOf = (keys: string[]) =>
      roles.filter(({ key }) => keys.includes(key)).map(({ label }) => label);
    const incomplete = kept.flatMap((row) => {
      const keys = missing.get(row)!;
      return keys.length && hasValue(row) ? [{ position: row, roles: labelsOf(keys) }] : [];
    });
    return { positions, cells: readerOf(positions), incomplete };
  }

  const used = [...columns.values()];
  const isFilled = (row: number) => used.some((column) => !isBlank(row, column));
  const filled = kind === 'timeSeries' ? stepsOf(kept, isFilled, table) : kept.filter(isFilled);
  const cells = readerOf(filled);
  // `gaps` answers by place among the filled rows, not by table row: with filled 0, 2, 5, gaps[1]
  // is about row 2.
  const gaps = dataRoleEntryOf(kind)?.gaps?.(spec, cells, filled.length);
  const incomplete =
    gaps?.flatMap((roles, i) => (roles.length ? [{ position: filled[i], roles }] : [])) ?? [];
  if (!gaps || !incomplete.length) return { positions: filled, cells, incomplete };
  const positions = filled.filter((_, i) => !gaps[i].length);
  return { positions, cells: readerOf(positions), incomplete };
}

/** Between its first and its last value a series goes on in every row, also where its own columns are blank. */
function stepsOf(rows: number[], isFilled: (row: number) => boolean, table: DataTable): number[] {
  // With values in rows 1 and 3 of five, this keeps 1, 2 and 3. Without any, both searches give -1
  // and slice(-1, 0) is empty.
  const steps = rows.slice(rows.findIndex(isFilled), rows.findLastIndex(isFilled) + 1);
  return steps.filter((row) => table.rows[row].some((cell) => cell?.trim()));
}
