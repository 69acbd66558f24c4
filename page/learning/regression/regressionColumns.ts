import type { DataTable } from '../../../common/document/documentTypes';
import type { GlmFactor } from '../../../common/document/learningTypes';
import type { RegressionFamily } from '../../../common/learning/regressionKinds';
import { grouped } from '../../../common/text/countTexts';
import { columnLevels, columnTypeOf } from '../../model/dataTables/columnTypes';
import { columnOutline, looksLikeRowId } from '../data/columnProfile';
import { defaultFactors, factorsInUse, levelsOf, MANY_LEVELS, withFactor } from './groupingFactors';
import { chosenOutcome } from './outcomeChoice';
import { isExampleData, ORDINAL_PRESET_LEVELS, REGRESSION_EXAMPLES } from './regressionExamples';
import type { RegressionForm } from './regressionForm';

export type ColumnRole = 'covariate' | 'category' | 'grouping' | 'unused';

/** What each column of the data is to the regression, by the user's choices and else by what the columns hold. */
export interface RegressionColumns {
  family: RegressionFamily;
  outcome?: string;
  trials?: string;
  /** The trials of every row as typed, when no column holds them. */
  trialsEach?: string;
  exposure?: string;
  /** All other columns. */
  candidates: string[];
  /** Without a tick; the outcome may be among them, which is no input either when another column takes its place. */
  unused: readonly string[];
  covariates: string[];
  /** The grouping factors in use, and the interactions behind them. */
  factors: GlmFactor[];
  /** All entries, also those of columns that are left out. */
  allFactors: GlmFactor[];
  /** Of an ordered outcome, lowest first. */
  levels: string[];
}

/** Rows × units: so much can be learned from. */
const CELL_BUDGET = 2_500_000;

/** The members of the form that tell it. */
const MEMBERS = [
  ...(['kind', 'isCounted', 'outcome', 'trials', 'exposure', 'trialsEach'] as const),
  ...(['unused', 'factors', 'levels'] as const),
];

/** The last answer for each table: a name that is typed changes nothing, and large tables take their time. */
const known = new WeakMap<DataTable, { form: RegressionForm; columns: RegressionColumns }>();

export function regressionColumns(form: RegressionForm, table: DataTable): RegressionColumns {
  const last = known.get(table);
  if (last && MEMBERS.every((member) => last.form[member] === form[member])) return last.columns;
  const columns = columnsOf(form, table);
  known.set(table, { form, columns });
  return columns;
}

function columnsOf(form: RegressionForm, table: DataTable): RegressionColumns {
  const part = chosenOutcome(form, table);
  const { outcome, trials, exposure } = part;
  const roles = [outcome, trials, exposure].filter((name) => name !== undefined);
  const candidates = table.columns.filter((name) => !roles.includes(name));
  const isText = (name: string) => columnOutline(table, name).label;
  const entries = form.factors ?? defaultFactors(form, table, roles);
  const allFactors = [
    ...entries,
    ...candidates
      .filter((name) => isText(name) && !entries.some((factor) => factor.name === name))
      .map((name): GlmFactor => ({ name, effect: 'fixed' })),
  ];
  // Of his own data the user ticks the inputs from scratch.
  const unused = form.unused ?? (isExampleData(table) ? [] : table.columns);
  const used = candidates.filter((name) => !unused.includes(name));
  const factors = factorsInUse(allFactors, used);
  return {
    ...part,
    ...{ candidates, allFactors, unused, factors },
    covariates: used.filter((name) => !factors.some((factor) => factor.name === name)),
    levels: part.family === 'ordinal' && outcome ? orderedLevels(form, table, outcome) : [],
  };
}

/** Levels that the user has ordered stay so; new ones follow. */
function orderedLevels(form: RegressionForm, table: DataTable, outcome: string): string[] {
  const present = levelsOf(table, outcome);
  const isExample = table.rows === REGRESSION_EXAMPLES.ordinal.rows;
  const isRanked = columnTypeOf(table, outcome) === 'ranked';
  const base =
    form.levels ??
    (isRanked ? columnLevels(table, outcome) : isExample ? ORDINAL_PRESET_LEVELS : numbersInOrder(present));
  return [
    ...base.filter((level) => present.includes(level)),
    ...present.filter((level) => !base.includes(level)),
  ];
}

/** Grades that are numbers are in order already. */
function numbersInOrder(levels: readonly string[]): readonly string[] {
  return levels.every((level) => Number.isFinite(Number(level)))
    ? levels.toSorted((a, b) => Number(a) - Number(b))
    : [];
}

export function columnRole(
  { unused, factors }: Pick<RegressionColumns, 'unused' | 'factors'>,
  name: string,
): ColumnRole {
  if (unused.includes(name)) return 'unused';
  const factor = factors.find((each) => each.name === name);
  if (!factor) return 'covariate';
  return factor.effect === 'random' ? 'grouping' : 'category';
}

/** The part of a column when it is ticked. */
export function defaultColumnRole({ allFactors }: RegressionColumns, name: string): ColumnRole {
  const factor = allFactors.find((each) => each.name === name);
  if (!factor) return 'covariate';
  return factor.effect === 'random' ? 'grouping' : 'category';
}

/** How much of the budget a row's cell takes: a category has an effect for each level but the first. */
function budgetUnits(role: ColumnRole, table: DataTable, name: string): number {
  if (role === 'unused') return 0;
  return role === 'category' ? Math.max(1, levelsOf(table, name).length - 1) : 1;
}

/** What a table of counts calls the column that says how often each row occurred. */
const FREQUENCY_NAMES = /^(?:freq|frequency|counts?)$/i;

/** Whether each row stands for as many as the column says. */
export function countsRows(table: DataTable, name: string): boolean {
  if (table.stated?.weightColumn !== name && !FREQUENCY_NAMES.test(name.trim())) return false;
  const column = table.columns.indexOf(name);
  const isCount = columnOutline(table, name).kind === 'count';
  return isCount && table.rows.some((row) => Number(row[column]) > 1);
}

/** Ticks what may be an input, as long as it fits into the budget. */
export function withAllColumns(
  form: RegressionForm,
  columns: RegressionColumns,
  table: DataTable,
): RegressionForm {
  const { candidates, allFactors: factors } = columns;
  const { length } = table.rows;
  const inputs = candidates.filter((name) => !looksLikeRowId(columnOutline(table, name), length));
  let sum = 0;
  const ticked = inputs.filter((name) => {
    const units = budgetUnits(defaultColumnRole(columns, name), table, name);
    if ((sum + units) * length > CELL_BUDGET) return false;
    sum += units;
    return true;
  });
  const isCut = ticked.length < inputs.length;
  return {
    ...form,
    ...{ unused: columnsBeside(ticked, columns), factors },
    limitNote: isCut ? limitText(ticked.length, columns, table) : undefined,
  };
}

export function withNoColumns(form: RegressionForm, columns: RegressionColumns): RegressionForm {
  const { allFactors: factors } = columns;
  return { ...form, unused: columnsBeside([], columns), factors, limitNote: undefined };
}

/** Those without a tick when these inputs have one; what is no input now keeps what it had. */
function columnsBeside(ticked: string[], { candidates, unused }: RegressionColumns): string[] {
  return [...new Set([...unused, ...candidates])].filter((name) => !ticked.includes(name));
}

/** The form with another part for a column; as it was, with a note, when the data would be too much. */
export function withColumnRole(
  form: RegressionForm,
  columns: RegressionColumns,
  table: DataTable,
  name: string,
  role: ColumnRole,
): RegressionForm {
  if (columnRole(columns, name) === role) return form;
  const { candidates, unused, allFactors } = columns;
  if (role === 'unused')
    return { ...form, unused: [...unused, name], factors: allFactors, limitNote: undefined };
  const units = candidates.reduce(
    (sum, each) => sum + budgetUnits(each === name ? role : columnRole(columns, each), table, each),
    0,
  );
  if (units * table.rows.length > CELL_BUDGET) {
    const ticked = candidates.filter((each) => !unused.includes(each)).length;
    return { ...form, limitNote: limitText(ticked, columns, table) };
  }
  const patch = role === 'covariate' ? null : ({ effect: role === 'grouping' ? 'random' : 'fixed' } as const);
  return {
    ...form,
    unused: unused.filter((each) => each !== name),
    factors: withFactor(allFactors, name, patch),
    limitNote: undefined,
  };
}

function limitText(ticked: number, { candidates }: RegressionColumns, { rows }: DataTable) {
  return `Selected ${ticked} of ${candidates.length}: the limit for ${grouped(rows.length)} rows. Untick some to add others.`;
}

/** How much of the budget is used, when not all columns fit. */
export function cellBudgetLine(columns: RegressionColumns, table: DataTable): string | undefined {
  const count = table.rows.length;
  const unitsBy = (roleOf: (name: string) => ColumnRole) =>
    columns.candidates.reduce((sum, name) => sum + budgetUnits(roleOf(name), table, name), 0);
  const allowed = CELL_BUDGET / count;
  if (!count || unitsBy((name) => defaultColumnRole(columns, name)) <= allowed) return undefined;
  const used = unitsBy((name) => columnRole(columns, name));
  const room = Math.floor(allowed - used + 1e-9);
  const text = (value: number) => (Math.round(value * 10) / 10).toLocaleString('en-GB');
  return `Using ${text(used)} of ${text(allowed)} cell-budget units at ${grouped(count)} rows: ${
    room > 0
      ? `room for ${room} more number${room === 1 ? '' : 's'}.`
      : 'the limit; untick one to add another.'
  }`;
}

/** A category of so many levels should rather be a group with random effects. */
export function hasManyLevels(columns: RegressionColumns, table: DataTable, name: string): boolean {
  return columnRole(columns, name) === 'category' && levelsOf(table, name).length > MANY_LEVELS;
}
