import type { DataTable } from '../../../common/document/documentTypes';
import type { DataSourceInfo, MultivariateSpec } from '../../../common/document/learningTypes';
import { injectDataTable } from '../../model/dataTables/constructTables';
import type { DataSetChoice } from '../data/ColumnRolesTable';
import { columnOutline, isNumericColumn, notMeasurementReason } from '../data/columnProfile';

export type MultivariateKind = 'multivariateNormal' | 'factorModel';

interface KindLimits {
  least: number;
  most: number;
  /** What the model takes at most, with its number. */
  takes: string;
}

const LIMITS: Record<MultivariateKind, KindLimits> = {
  multivariateNormal: {
    ...{ least: 2, most: 12 },
    takes: 'A multivariate Normal takes at most 12 variables',
  },
  factorModel: { least: 3, most: 15, takes: 'A factor model takes at most 15 indicators' },
};

/** So many columns are ticked at first. */
const TICKED_AT_FIRST = 12;

/** What the user has chosen. */
export interface MultivariateForm {
  kind: MultivariateKind;
  /** Absent until then: the columns that are measurements. */
  variables?: readonly string[];
  /** Why a column could not be added. */
  limitNote?: string;
  /** Absent until then: two, where the variables can tell so many apart. */
  factors?: number;
  predict: boolean;
  /** What a stored network was compared or believed with; the form has no fields for it. */
  carried: Pick<MultivariateSpec, 'prior' | 'independent'>;
}

export function newMultivariateForm(kind: MultivariateKind): MultivariateForm {
  return { kind, predict: true, carried: {} };
}

/** The form as it made a stored network from the data that it reads now. */
export function storedMultivariateForm(
  kind: MultivariateKind,
  spec: Partial<MultivariateSpec>,
  { map }: DataSetChoice,
): MultivariateForm {
  const { variables, factors = 2, predict = true, prior, independent } = spec;
  return {
    ...{ kind, factors, predict },
    variables: variables?.map((name, k) => map[`v:${k}`] ?? name),
    carried: { ...(prior !== undefined && { prior }), ...(independent && { independent }) },
  };
}

/** The columns that can be learned, and those that are, both in the order of the table. */
export function multivariateColumns({ variables }: MultivariateForm, table: DataTable) {
  // A column that was ticked stays when a text is typed into it: the row is left out.
  const candidates = table.columns.filter(
    (name) => isNumericColumn(table, name) || variables?.includes(name),
  );
  const ticked = variables ?? measurements(candidates, table, TICKED_AT_FIRST);
  return { candidates, variables: candidates.filter((name) => ticked.includes(name)) };
}

function measurements(names: string[], table: DataTable, most: number): string[] {
  return names
    .filter((name) => !notMeasurementReason(columnOutline(table, name), table.rows.length))
    .slice(0, most);
}

export function withVariable(
  form: MultivariateForm,
  variables: string[],
  name: string,
  isTicked: boolean,
): MultivariateForm {
  const others = variables.filter((each) => each !== name);
  if (isTicked && others.length >= LIMITS[form.kind].most)
    return { ...form, limitNote: tooMany(form.kind, others.length + 1) };
  return { ...form, variables: isTicked ? [...others, name] : others, limitNote: undefined };
}

export function withAllVariables(form: MultivariateForm, table: DataTable): MultivariateForm {
  const { candidates } = multivariateColumns(form, table);
  return {
    ...form,
    variables: measurements(candidates, table, LIMITS[form.kind].most),
    limitNote: undefined,
  };
}

export function rangeText(kind: MultivariateKind): string {
  const { least, most } = LIMITS[kind];
  return `${least} to ${most}`;
}

function tooMany(kind: MultivariateKind, count: number) {
  const { most, takes } = LIMITS[kind];
  return `${takes}: ${count} ${count === 1 ? 'is' : 'are'} chosen - choose ${most}.`;
}

/** With more hidden factors the correlations of so many variables would not tell them apart. */
export function maxIdentifiableFactors(variables: number): number {
  const bound = Math.floor((2 * variables + 1 - Math.sqrt(8 * variables + 1)) / 2);
  return Math.min(3, Math.max(1, bound));
}

export function factorsInEffect({ factors }: MultivariateForm, variables: number): number {
  return factors ?? Math.min(2, maxIdentifiableFactors(variables));
}

/** The network as the form describes it. Throws a sentence for the user when something is missing or wrong. */
export function multivariateSpec(
  form: MultivariateForm,
  variables: string[],
  table: DataTable,
  source?: DataSourceInfo,
): MultivariateSpec {
  const { kind, predict, carried } = form;
  const { least, most } = LIMITS[kind];
  const isFactorModel = kind === 'factorModel';
  const { length: count } = variables;
  if (!table.rows.length)
    throw new Error('Paste or upload the table first (a header row, then one row per observation).');
  if (count < least) throw new Error(`Choose at least ${least} numeric columns to learn together.`);
  if (count > most) throw new Error(tooMany(kind, count));
  const factors = factorsInEffect(form, count);
  const bound = maxIdentifiableFactors(count);
  if (isFactorModel && factors > bound)
    throw new Error(`${count} variables identify ${bound === 1 ? '1 factor' : `1 to ${bound} factors`}.`);

  const own: MultivariateSpec = {
    ...{ variables, table: [] },
    ...(isFactorModel ? { factors } : { predict }),
    ...(source && { dataSource: source }),
    ...carried,
  };
  const map = Object.fromEntries(variables.map((name, k) => [`v:${k}`, name]));
  const spec = injectDataTable({ kind }, own, table, map) as MultivariateSpec;
  const complete = spec.table.length - rowsWithBlank(spec);
  if (complete < 2) throw new Error('At least 2 rows need a value in every chosen column.');
  if (isFactorModel && complete < count + 2)
    throw new Error(`A factor model of ${count} variables needs at least ${count + 2} complete rows.`);
  return spec;
}

/** They are left out. */
export function rowsWithBlank({ table }: { table: readonly (readonly unknown[])[] }): number {
  return table.filter((row) => row.includes(null)).length;
}
