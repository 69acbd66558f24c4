import type { DataTable, RowsFilter } from '../../../common/document/documentTypes';
import type { LearningConstruct, SeriesSpec } from '../../../common/document/learningTypes';
import { statusCodingOf } from './columnCodes';
import { numberOrNull } from './columnTypes';
import { dataRolesOf, seriesCovariatesOf } from './dataRoles';
import { filterRows, rowsFilterProblem, rowsFilterTest } from './dataTables';
import { outcomeProblem } from './outcomeProblem';
import { readRows, SIMPLE_DATA_KINDS } from './readRows';
import { cellProblem, doubtfulRoles, isFailureWord, isSurvivalWord } from './roleCells';
import { ROW_ORDER_PROBLEMS, timeOrder } from './timeOrder';

type RoleMap = Record<string, string>;

/** The last answer of each check for the rows, as a form asks again with every key. Rows are never changed in place. */
const answers = new WeakMap<readonly string[][], Map<string, { question: string; answer: unknown }>>();

function answerFor<Answer>(
  check: string,
  construct: LearningConstruct,
  { rows, columns }: DataTable,
  reads: unknown,
  find: () => Answer,
): Answer {
  const question = JSON.stringify([
    construct.kind,
    construct.spec.family,
    dataRolesOf(construct),
    columns,
    reads,
  ]);
  const known = answers.get(rows) ?? new Map<string, { question: string; answer: unknown }>();
  answers.set(rows, known);
  if (known.get(check)?.question !== question) known.set(check, { question, answer: find() });
  return known.get(check)!.answer as Answer;
}

/** The rows that are left out because a cell is missing, and the labels of the roles that lack one. */
export function countIncompleteRows(
  construct: LearningConstruct,
  table: DataTable,
  map: RoleMap,
  rows: RowsFilter | undefined = construct.dataTable?.rows,
): { rows: number; roles: string[] } {
  return answerFor('incomplete', construct, table, [map, rows], () => {
    const { incomplete } = readRows(construct, construct.spec, table, map, rows);
    // Those with a cell that is no number are told by themselves.
    const unreadable = new Set(listCellProblems(construct, table, map, rows).map(({ row }) => row));
    const blank = incomplete.filter(({ position }) => !unreadable.has(position));
    return { rows: blank.length, roles: [...new Set(blank.flatMap(({ roles }) => roles))] };
  });
}

type NormalDataShape =
  | { kind: 'needsRaw'; message: string }
  | { kind: 'canDerive'; valueCol: string; groupCol?: string; message: string };

/** Whether data of "Average and spread" have the form that its settings need; nothing when they do. */
export function checkNormalDataShape(
  construct: LearningConstruct,
  { columns }: DataTable,
  map: RoleMap,
): NormalDataShape | undefined {
  if (construct.kind !== 'normal') return undefined;
  const readsValues = dataRolesOf(construct).some(({ key }) => key === 'value');
  if (readsValues)
    return columns.includes(map.value)
      ? undefined
      : {
          kind: 'needsRaw',
          message:
            'Learning the spread needs each group’s raw values: a group column and a column of values, one row per measurement - not estimates and standard errors. Choose the column of values, another data set, or start a new data set.',
        };
  if (columns.includes(map.estimate) && columns.includes(map.se)) return undefined;
  const columnFor = (key: 'value' | 'group') =>
    columns.find((name) => name === map[key]) ?? columns.find((name) => name.trim().toLowerCase() === key);
  const valueCol = columnFor('value');
  if (valueCol === undefined) return undefined;
  return {
    kind: 'canDerive',
    valueCol,
    groupCol: columnFor('group'),
    message:
      'Known standard errors reads each group’s estimate and standard error. This data set holds the raw values, which can give them.',
  };
}

/** Roles without a column, and columns that the table lacks. */
export function listMissingRoleColumns(
  construct: LearningConstruct,
  { columns }: DataTable,
  map: RoleMap,
): string[] {
  const roles = dataRolesOf(construct);
  const unmapped = roles.filter(({ key, optional }) => !map[key] && !optional);
  const absent = roles.filter(({ key }) => map[key] && !columns.includes(map[key]));
  return [
    ...unmapped.map(({ key, label }) =>
      construct.kind === 'glm' && key === 'y'
        ? 'This regression’s data set has no column for its outcome: choose one.'
        : `No column chosen for ${label}.`,
    ),
    ...absent.map(({ key, label }) => `The column “${map[key]}” (for ${label}) is not in the data set.`),
  ];
}

/** The same, with the columns that hold no value. */
export function listMappingProblems(construct: LearningConstruct, table: DataTable, map: RoleMap): string[] {
  const hasValues = (name: string) => {
    const column = table.columns.indexOf(name);
    return table.rows.some((row) => row[column]?.trim());
  };
  const mapped = dataRolesOf(construct).filter(({ key }) => table.columns.includes(map[key]));
  const empty = mapped.filter(({ key, optional }) => !optional && !hasValues(map[key]));
  return [
    ...listMissingRoleColumns(construct, table, map),
    ...[rowsFilterProblem(table, construct.dataTable?.rows) ?? []].flat(),
    ...(mapped.some(({ key }) => hasValues(map[key]))
      ? empty.map(({ key, label }) => `The column “${map[key]}” (for ${label}) has no values.`)
      : []),
    ...splitProblems(construct, map),
    ...groupProblems(construct, map),
    ...orderProblems(construct, table, map),
    ...regressorProblems(construct, table, map),
    ...[outcomeProblem(construct, table, map) ?? []].flat(),
  ];
}

/** The groups of a network would become one. One that has a single group already goes on with it. */
function groupProblems(construct: LearningConstruct, map: RoleMap): string[] {
  const rows = (construct.spec.rows ?? []) as { group?: string }[];
  const problem = ungroupedProblem(construct, map);
  return problem && new Set(rows.map(({ group }) => group)).size > 1 ? [problem] : [];
}

/**
 * An answer for each group needs their names, where rows without one are not groups of their own. Whoever learns a population
 * over groups is told that it needs several.
 */
export function ungroupedProblem({ kind, spec }: LearningConstruct, map: RoleMap): string | undefined {
  const isOneGroup = kind === 'eventRate' || kind === 'lifetime' || (kind === 'normal' && !!map.value);
  if (!isOneGroup || map.group || spec.pooling !== 'perGroup' || spec.priorTreatment === 'learned')
    return undefined;
  return 'No column says which group each row belongs to: choose it, or Shared pooling.';
}

/** A series learned from rows out of order would be another one. */
function orderProblems({ kind, dataTable }: LearningConstruct, table: DataTable, map: RoleMap): string[] {
  if (kind !== 'timeSeries' || !table.columns.includes(map.time)) return [];
  const { order = 'rising' } = timeOrder(filterRows(table, dataTable?.rows), map.time);
  return [ROW_ORDER_PROBLEMS[order] ?? []].flat();
}

/** The first row of a series that lacks a regressor, which would count as 0; then steps ahead without any. */
function regressorProblems(construct: LearningConstruct, table: DataTable, map: RoleMap): string[] {
  if (construct.kind !== 'timeSeries') return [];
  const regressors = seriesCovariatesOf(construct.spec as SeriesSpec).flatMap((name, k) => {
    const column = table.columns.indexOf(map[`x:${k}`]);
    return column < 0 ? [] : [{ name, column }];
  });
  if (!regressors.length) return [];
  const { positions } = readRows(construct, construct.spec, table, map, construct.dataTable?.rows);
  for (const position of positions) {
    const problem = regressorProblem(table.rows[position], regressors);
    if (problem) return [`Row ${position + 1}: ${problem}`];
  }
  const value = table.columns.indexOf(map.y);
  const observed = positions.findLastIndex((position) => table.rows[position][value]?.trim()) + 1;
  const { horizon = 0 } = construct.spec as Partial<SeriesSpec>;
  return [forecastRowsProblem(positions.length - observed, horizon) ?? []].flat();
}

/** `given`: the rows after the last value, which hold the regressors of the forecast. */
export function forecastRowsProblem(given: number, horizon: number): string | undefined {
  if (given >= horizon) return undefined;
  return `The forecast needs the regressors’ values over the ${horizon} steps: add ${horizon} rows at the end with the regressors and no value.`;
}

export function regressorProblem(
  row: readonly string[],
  regressors: readonly { name: string; column: number }[],
): string | undefined {
  const blank = regressors.find(({ column }) => !row[column]?.trim())?.name;
  if (blank !== undefined)
    return `the regressor ${blank} is blank. Fill it in, or leave ${blank} out of the regressors.`;
  const isNumber = ({ column }: { column: number }) => numberOrNull(row[column]) !== null;
  return regressors.every(isNumber) ? undefined : 'the regressors must be numbers.';
}

/** What a row of counts holds under names of its own, beside the columns that split it. */
const COUNT_MEMBERS = ['group', 'n', 'x', 'nBound', 'xBound'];

function splitProblems({ kind }: LearningConstruct, map: RoleMap): string[] {
  if (kind !== 'betaBinomial') return [];
  const isTaken = (name: string) => COUNT_MEMBERS.includes(name) && !(name === 'group' && map.group === name);
  return [map.split1, map.split2]
    .filter(isTaken)
    .map((name) => `The data cannot be split by a column named “${name}”: give the column another name.`);
}

/** Of a row, counted from 0. */
interface RowProblem {
  row: number;
  reason: string;
}

/** Cells that do not fit their role, and successes without their trials. */
export function listRowValueErrors(
  construct: LearningConstruct,
  table: DataTable,
  map: RoleMap,
  rows: RowsFilter | undefined = construct.dataTable?.rows,
): RowProblem[] {
  const problems = listCellProblems(construct, table, map, rows);
  const [trials, successes] = ['trials', 'successes'].map((key) => table.columns.indexOf(map[key]));
  if (construct.kind !== 'betaBinomial' || trials < 0 || successes < 0) return problems;
  const keeps = rowsFilterTest(table, rows);
  const impossible = table.rows.flatMap((cells, row) => {
    const [n, x] = [cells[trials], cells[successes]].map((cell) => numberOrNull(cell?.trim() || '0'));
    if (n === null || x === null || x <= n || keeps?.(cells) === false) return [];
    return [{ row, reason: `successes (${x}) are more than the trials (${n})` }];
  });
  return [...problems, ...impossible].sort((a, b) => a.row - b.row);
}

/** Cells that cannot be read as what their column is for. */
function listCellProblems(
  construct: LearningConstruct,
  table: DataTable,
  map: RoleMap,
  rows: RowsFilter | undefined = construct.dataTable?.rows,
): RowProblem[] {
  return answerFor('cells', construct, table, [map, rows], () => {
    const read = dataRolesOf(construct).filter(({ leftOut }) => !leftOut);
    const doubtful = doubtfulRoles(read, table, map);
    if (!doubtful.length) return [];
    const keeps = rowsFilterTest(table, rows);
    return table.rows.flatMap((cells, row) => {
      if (keeps?.(cells) === false) return [];
      const reasons = doubtful.flatMap(({ role, column }) => cellProblem(role, cells[column]) ?? []);
      return reasons.length ? [{ row, reason: reasons.join('; ') }] : [];
    });
  });
}

/**
 * The first cell that keeps a network from being learned. One measurement of many may be missing, but not a whole group
 * that a row sums up, or a step of a series.
 */
export function unreadableCellProblem(
  construct: LearningConstruct,
  table: DataTable,
  map: RoleMap,
  rows: RowsFilter | undefined = construct.dataTable?.rows,
): string | undefined {
  const sumsUp =
    SIMPLE_DATA_KINDS.includes(construct.kind) && !dataRolesOf(construct).some(({ key }) => key === 'value');
  const needsAll = sumsUp || construct.kind === 'timeSeries';
  const [wrong] = needsAll ? listCellProblems(construct, table, map, rows) : [];
  if (!wrong) return unknownStatusProblem(construct, table, map, rows);
  const group = table.rows[wrong.row][table.columns.indexOf(map.group)]?.trim();
  return `${group ? `Group ${group}` : `Row ${wrong.row + 1}`}: ${wrong.reason}.`;
}

/** By kind: what a row's group is called, and what its status should be. */
const STATUS_MEANINGS: Partial<Record<string, [group: string, meaning: string]>> = {
  lifetime: ['Group', '1 (failed) or 0 (still working)'],
  reliabilityGrowth: ['System', '1 (a failure) or 0 (the end of the test)'],
};

/** The first status that says neither "failed" nor "survived": a construct cannot be built from it. */
export function unknownStatusProblem(
  construct: LearningConstruct,
  table: DataTable,
  map: RoleMap,
  rows: RowsFilter | undefined = construct.dataTable?.rows,
): string | undefined {
  const [groupWord, meaning] = STATUS_MEANINGS[construct.kind] ?? [];
  if (!meaning || !map.status) return undefined;
  return answerFor('status', construct, table, [map, rows, construct.dataTable?.codes], () => {
    const { cells } = readRows(construct, construct.spec, table, map, rows);
    const statuses = cells('status') ?? [];
    const isLifetime = construct.kind === 'lifetime';
    const coding = isLifetime
      ? statusCodingOf(construct.dataTable?.codes, cells.whole('status') ?? [])
      : '0/1';
    const isKnown = (text: string) => isSurvivalWord(text, coding) || isFailureWord(text, coding);
    const row = statuses.findIndex((text) => text.trim() && !isKnown(text));
    if (row < 0) return undefined;
    const group = cells('group')?.[row].trim() || (isLifetime ? 'all' : 'system');
    const wanted = coding === '1/2' ? '2 (failed) or 1 (still working)' : meaning;
    return `${groupWord} ${group}: the status “${statuses[row].trim()}” should be ${wanted}.`;
  });
}
