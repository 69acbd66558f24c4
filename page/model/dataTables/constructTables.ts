/*
 * Binds the constructs of learning networks to the data tables of a model and moves data both ways
 * between table and spec. Going in, rows are read through a map from role to column and a row
 * filter, and take the place of the spec's data. Going out, a spec's data become a new table, or
 * edits are written into the rows they were read from. Models, tables and rows are copied and not
 * changed in place, and the functions that update a model return the same object when nothing had
 * to change, so callers can compare by identity.
 */
import type { DataTable, Model, RowsFilter } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { GlmSpec, LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { networkById } from '../document/modelLookUps';
import { cellText, numberOrNull } from './columnTypes';
import { type ConstructData, columnTypesFromRoles, constructDataWithMap, dataRoleEntryOf } from './dataRoles';
import { filterRows, newDataTableId, numberedUntilFree, uniqueTableName } from './dataTables';
import { editedRow } from './movedRows';
import { readRows } from './readRows';

export { SIMPLE_DATA_KINDS } from './readRows';

/**
 * The answer is undefined both for a construct without a table and for one whose id names no table
 * of the model.
 */
export function dataTableOfConstruct(
  model: Model,
  construct: Pick<LearningConstruct, 'dataTable'> | null | undefined,
): DataTable | undefined {
  const id = construct?.dataTable?.id;
  return id ? model.dataTables?.find((table) => table.id === id) : undefined;
}

/** The learning networks' constructs that read the table. */
export function constructsReadingTable(model: Model, tableId: string): LearningConstruct[] {
  return (model.constructs ?? []).filter(({ network, dataTable }) => network && dataTable?.id === tableId);
}

/** The spec with the table's data in place of its own; the same one for a kind without data roles. */
export function injectDataTable(
  construct: Pick<LearningConstruct, 'kind' | 'dataTable'>,
  spec: LearningSpec,
  table: DataTable,
  map: Record<string, string>,
  rows: RowsFilter | undefined = construct.dataTable?.rows,
): LearningSpec {
  const entry = dataRoleEntryOf(construct.kind);
  if (!entry) return spec;
  // A filter that is omitted or undefined falls back to the construct's own, by the default of the
  // parameter, so passing undefined does not switch filtering off. The whole table goes in beside
  // the filter, so that statuses can be judged from the rows left out too.
  const { positions, cells } = readRows(construct, spec, table, map, rows);
  const source = { table: filterRows(table, rows), map, codes: construct.dataTable?.codes };
  return entry.inject(spec, cells, positions.length, source);
}

/** Every learning network without a data table gets one with the data of its spec. */
export function ensureConstructDataTables(model: Model): Model {
  const added: DataTable[] = [];
  const constructs = model.constructs?.map((construct) => {
    const data = construct.network && !construct.dataTable ? constructDataWithMap(construct) : null;
    if (!data) return construct;
    const { columns, rows, map } = data;
    const types = columnTypesFromRoles(construct, map);
    // Tables made earlier in this run count as taken names; otherwise two networks with the same
    // name would get tables with the same name.
    const known = { dataTables: [...(model.dataTables ?? []), ...added] };
    const table: DataTable = {
      id: newDataTableId(),
      name: uniqueTableName(known, `${networkNameOf(model, construct) || 'Analysis'} data`),
      columns,
      rows,
      ...(Object.keys(types).length && { types }),
    };
    added.push(table);
    // The map comes from the same call as the columns, so it names exactly the columns of this new
    // table.
    return { ...construct, dataTable: { id: table.id, map } };
  });
  return added.length ? { ...model, constructs, dataTables: [...(model.dataTables ?? []), ...added] } : model;
}

/** The table once more, to be edited without changing what others read. */
export function ownCopyOfTable(
  model: Pick<Model, 'dataTables'>,
  { link: _file, ...table }: DataTable,
  network: string,
): DataTable {
  // The link stays with the original, and the copy gets an id of its own, so an edit of one does
  // not reach the other.
  return { ...table, id: newDataTableId(), name: uniqueTableName(model, `${table.name} (${network})`) };
}

/** The constructs of the network no longer share their tables with others. */
export function withOwnDataTables(model: Model, networkId: string): Model {
  const added: DataTable[] = [];
  const constructs = model.constructs?.map((construct) => {
    const table = construct.network === networkId && dataTableOfConstruct(model, construct);
    if (!table) return construct;
    // A table was found in the model, so `dataTables` exists here. Two constructs of the network
    // that read the same table get a copy each.
    const known = { dataTables: [...model.dataTables!, ...added] };
    const copy = ownCopyOfTable(known, table, networkNameOf(model, construct) || networkId);
    added.push(copy);
    // Only the id changes: the copy has the same columns and rows, so the map, the filter and the
    // codes still hold.
    return { ...construct, dataTable: { ...construct.dataTable!, id: copy.id } };
  });
  return added.length ? { ...model, constructs, dataTables: [...model.dataTables!, ...added] } : model;
}

function networkNameOf(model: Model, { network }: LearningConstruct) {
  return networkById(model, network)?.name;
}

/** A regression whose outcome column has another name now finds it by its values. */
export function repairRegressionOutcomes(model: Model): Model {
  const constructs = model.constructs?.map((construct) => {
    const table = dataTableOfConstruct(model, construct);
    if (construct.kind !== 'glm' || !table) return construct;
    const { map = {} } = construct.dataTable!;
    // A map without a y goes on to the search as well, since undefined is no column name.
    if (table.columns.includes(map.y)) return construct;
    const column = outcomeColumn(table, map, (construct.spec as GlmSpec).rows ?? []);
    return column === undefined
      ? construct
      : { ...construct, dataTable: { ...construct.dataTable!, map: { ...map, y: column } } };
  });
  // `map` makes a new array even when it changes nothing, so the constructs are compared one by
  // one to keep the model's identity.
  return constructs?.some((each, i) => each !== model.constructs![i]) ? { ...model, constructs } : model;
}

/** The one column that no role reads and that holds the outcome of every row. */
function outcomeColumn({ columns, rows }: DataTable, map: Record<string, string>, read: GlmSpec['rows']) {
  // Outcomes are compared row by row at the same index, which means nothing unless the table has
  // exactly as many rows. With no rows at all, every unused column would match.
  if (!read.length || read.length !== rows.length) return undefined;
  const used = Object.values(map);
  const found = columns.filter(
    (name, column) =>
      !used.includes(name) &&
      read.every(({ y }, row) => {
        const cell = rows[row][column]?.trim() ?? '';
        const value = numberOrNull(cell);
        // Equal as text or as a number, so a cell "2.0" fits the outcome 2. Without the null
        // check, two different texts would count as equal, since both read as null.
        return cell === cellText(y).trim() || (value !== null && value === numberOrNull(cellText(y)));
      }),
  );
  return found.length === 1 ? found[0] : undefined;
}

/**
 * The construct's table with the data that the user edited in its spec; nothing when they are the
 * table's own. Each value goes into the row that it came from, and no row is dropped. When the rows cannot be
 * matched, the answer is a table of its own, with a new id, that holds just the construct's data: it is read
 * with the same map and no row filter.
 */
export function constructTableWithOwnData(model: Model, construct: LearningConstruct): DataTable | undefined {
  const table = dataTableOfConstruct(model, construct);
  const own = constructDataWithMap(construct);
  if (!table || !own) return undefined;
  const { map = {} } = construct.dataTable!;
  // The construct's own data and the table may name their columns differently; the role keys are
  // what both maps share. A role whose column is not in the table is not compared.
  const roles = Object.keys(own.map).filter((key) => table.columns.includes(map[key]));
  const ownRows = cellsOfRoles(own, roles);
  // Reads a table into the spec and writes that spec out again, so both sides of the comparison
  // have the same text form. A cell "1.0" then does not look like an edit of 1.
  const dataIn = (source: DataTable) => {
    const spec = injectDataTable(construct, construct.spec, source, map);
    return cellsOfRoles(constructDataWithMap({ ...construct, spec })!, roles);
  };

  const read = dataIn(table);
  if (sameRows(read, ownRows)) return undefined;
  const columns = roles.map((key) => table.columns.indexOf(map[key]));
  const { positions } = readRows(construct, construct.spec, table, map, construct.dataTable!.rows);
  // Edits can be placed only if each row read stands for one row of the table. With fewer rows
  // than before, nothing tells which one was taken out. Additional rows are fine, as they go to
  // the end.
  if (positions.length === read.length && ownRows.length >= read.length) {
    const edited = { ...table, rows: withEdits(table, columns, positions, read, ownRows) };
    // Reads the edited table back before trusting it. An added row, for example, is blank in the
    // columns that no role reads, so the row filter may drop it; then the construct gets a table
    // of its own.
    if (sameRows(dataIn(edited), ownRows)) return edited;
  }
  return tableOfItsOwn(model, construct, table, columns, ownRows);
}

function cellsOfRoles({ columns, rows, map }: ConstructData, roles: string[]) {
  const positions = roles.map((key) => columns.indexOf(map[key]));
  return rows.map((row) => positions.map((column) => row[column] ?? ''));
}

function sameRows(a: string[][], b: string[][]) {
  // The lengths are compared first, so `b[i]` exists for each row of a. Both sides are built from
  // the same roles and so have the same width.
  return a.length === b.length && a.every((row, i) => row.every((cell, k) => cell === b[i][k]));
}

/** The table's rows with the changed cells; rows beyond those that were read are new. */
function withEdits(
  table: DataTable,
  columns: number[],
  positions: number[],
  read: string[][],
  own: string[][],
) {
  // Copies the list only; a changed row is replaced by a new one below, since rows are shared and
  // must not be changed in place.
  const rows = [...table.rows];
  own.forEach((cells, i) => {
    // A row beyond those read goes to the end. The list grows with each, so the next one lands
    // after it.
    const position = positions[i] ?? rows.length;
    const row = table.columns.map((_, column) => rows[position]?.[column] ?? '');
    cells.forEach((cell, k) => {
      // Only changed cells are written, so the others keep the table's spelling: "1.0" stays
      // although the construct's data say 1. A new row has no counterpart in `read`, so its cells
      // are all written.
      if (cell !== read[i]?.[k]) row[columns[k]] = cell;
    });
    rows[position] = editedRow(row, rows[position]);
  });
  return rows;
}

function tableOfItsOwn(
  model: Model,
  construct: LearningConstruct,
  { link, ...table }: DataTable,
  columns: number[],
  own: string[][],
): DataTable {
  // Two roles may read the same column; it is kept once, in the order of the roles, and takes its
  // cells from the first role that reads it.
  const names = [...new Set(columns)].map((column) => table.columns[column]);
  const kept = <T>(byColumn: Record<string, T> | undefined) =>
    byColumn && Object.fromEntries(Object.entries(byColumn).filter(([name]) => names.includes(name)));
  return {
    ...table,
    id: newDataTableId(),
    name: uniqueTableName(model, `${table.name} (${networkNameOf(model, construct) || 'Analysis'}, edited)`),
    columns: names,
    rows: own.map((cells) => names.map((name) => cells[columns.indexOf(table.columns.indexOf(name))])),
    ...(table.types && { types: kept(table.types) }),
    ...(table.levels && { levels: kept(table.levels) }),
  };
}

/** The column that a library data set states for a role. */
export function guessRoleColumn(role: string, { stated, columns, types }: DataTable): string | undefined {
  if (!stated) return undefined;
  // Names that are not stated or that the table no longer has are dropped, so a guess is always a
  // column of the table.
  const inTable = (names: (string | undefined)[] = []) =>
    names.filter((name): name is string => name !== undefined && columns.includes(name));
  const typeOf = (name: string) => entryOf(types, name);
  const values = inTable(stated.values);
  const candidates = [...inTable(stated.outcomes), ...values];
  // Outcomes come before values, and a column without a stated type counts as a number too.
  const numeric = candidates.find((name) => typeOf(name) !== 'labelled' && typeOf(name) !== 'boolean');
  // Only a pair counts as estimate and error, and only when the second name says so, as in
  // "effect" and "se".
  const hasErrors = values.length === 2 && STANDARD_ERROR_NAME.test(values[1]);
  switch (role) {
    case 'trials':
      return inTable([stated.trialsColumn])[0];
    case 'exposure':
      return inTable([stated.exposureColumn])[0];
    case 'status':
      return inTable([stated.censorColumn])[0];
    case 'count':
      return inTable([stated.weightColumn])[0];
    case 'time':
      return inTable([stated.timeColumn])[0] ?? numeric;
    case 'value':
      return numeric;
    case 'events':
    case 'successes':
      return candidates.find((name) => typeOf(name) === 'integer');
    case 'category':
      return inTable(stated.outcomes).find((name) => ['labelled', 'ranked'].includes(typeOf(name) ?? ''));
    case 'estimate':
      return hasErrors ? values[0] : undefined;
    case 'se':
      return hasErrors ? values[1] : undefined;
    default:
      return undefined;
  }
}

/**
 * The abbreviation has to stand apart from letters and digits: "se", "x_se" and "std_err" match,
 * while "dose" and "sex" do not.
 */
const STANDARD_ERROR_NAME = /(?<![a-z0-9])(?:se|std_?err(?:or)?|standard_?error)(?![a-z0-9])/i;

/** The table with each group's mean and standard error as three new columns, which the map names. */
export function deriveGroupSummaries(
  table: DataTable,
  groupColumn: string | null | undefined,
  valueColumn: string,
): { table: DataTable; map: Record<'group' | 'estimate' | 'se', string>; note: string } {
  // Without a group column, or with one that the table lacks, the index is -1. No row has a cell
  // there, so the values all fall into the group "all", as those with a blank group do.
  const group = groupColumn ? table.columns.indexOf(groupColumn) : -1;
  const value = table.columns.indexOf(valueColumn);
  const groups = new Map<string, number[]>();
  for (const row of table.rows) {
    const number = numberOrNull(row[value]);
    // Blank and unreadable cells are skipped before a group is made, so a group has at least one
    // value and its mean never divides by 0.
    if (number === null) continue;
    const name = row[group]?.trim() || 'all';
    const values = groups.get(name);
    if (values) values.push(number);
    else groups.set(name, [number]);
  }
  const summaries = [...groups].map(([name, values]) => [name, ...meanAndError(values)]);
  const taken = new Set(table.columns);
  const [names, estimates, errors] = ['group (summary)', 'estimate (ȳ)', 'std error (se)'].map((name) =>
    numberedUntilFree(name, taken),
  );
  const blank = ['', '', ''];
  // The summaries fill the new columns from the first row down, whatever group the row itself
  // belongs to; the rows after them get blanks.
  const rows = Array.from({ length: Math.max(table.rows.length, summaries.length) }, (_, i) => [
    ...table.columns.map((_column, k) => table.rows[i]?.[k] ?? ''),
    ...(summaries[i] ?? blank),
  ]);
  const single = [...groups.values()].some(({ length }) => length === 1);
  return {
    table: {
      ...table,
      columns: [...table.columns, names, estimates, errors],
      rows,
      types: { ...table.types, [estimates]: 'continuous', [errors]: 'continuous' },
    },
    map: { group: names, estimate: estimates, se: errors },
    note: `Estimates and standard errors computed from each group’s values (se = sd/√n), as new columns “${names}”, “${estimates}” and “${errors}”; the values are kept.${single ? ' A group with one value has no standard error.' : ''}`,
  };
}

function meanAndError(values: number[]): [mean: string, error: string] {
  const n = values.length;
  const mean = values.reduce((sum, value) => sum + value, 0) / n;
  if (n < 2) return [String(mean), ''];
  // Divides by n - 1, which is why a single value has no error. For 1 and 3 the mean is 2, the
  // variance (1 + 1) / 1 = 2 and the error √(2 / 2) = 1.
  const variance = values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / (n - 1);
  return [String(mean), String(Math.sqrt(variance / n))];
}
