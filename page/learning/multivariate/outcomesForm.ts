import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { safeIdentifiers } from '../../../common/document/identifiers';
import type { MultiResponseSpec } from '../../../common/document/learningTypes';
import { type NameNow, withKeys } from '../../model/dataTables/renamedColumns';
import type { DataSetChoice } from '../data/ColumnRolesTable';
import { columnOutline, isNumericColumn, looksLikeRowId } from '../data/columnProfile';
import type { SetOnNetwork } from '../regression/regressionForm';
import { dataAverages } from '../regression/regressionPrediction';

export const MOST_COVARIATES = 20;

/** What the user has chosen. The columns' parts are absent until then: `outcomeColumns` says what holds. */
export interface OutcomesForm {
  outcomes?: readonly string[];
  covariates?: readonly string[];
  /** null: none. */
  group?: string | null;
  /** The new row as typed, by covariate. */
  values: Record<string, string>;
  /** What was set on the network in place of a value. */
  expressions: Record<string, SetOnNetwork<string>>;
  /** What a stored network was compared or believed with; the form has no fields for it. */
  carried: Pick<MultiResponseSpec, 'independent' | 'coefPrior'>;
}

export const OUTCOMES_START: OutcomesForm = { values: {}, expressions: {}, carried: {} };

/** What each column is, in the order of the table. */
export interface OutcomeColumns {
  numeric: string[];
  outcomes: string[];
  covariates: string[];
  group?: string;
}

export function outcomeColumns(form: OutcomesForm, table: DataTable): OutcomeColumns {
  const { columns } = table;
  const isChosen = (name: string) => !!(form.outcomes?.includes(name) || form.covariates?.includes(name));
  // A column in use stays when a text is typed into it: the row is left out.
  const numeric = columns.filter((name) => isNumericColumn(table, name) || isChosen(name));
  const stated = numeric.filter((name) => table.stated?.outcomes.includes(name));
  const outcomes = form.outcomes ?? (stated.length > 1 ? stated : numeric.slice(-2));
  const free = numeric.filter((name) => !outcomes.includes(name));
  const covariates =
    form.covariates ?? free.filter((name) => !isRowId(table, name)).slice(0, MOST_COVARIATES);
  const isFree = (name: string) => !outcomes.includes(name) && !covariates.includes(name);
  const group =
    form.group === undefined
      ? columns.find((name) => !numeric.includes(name) && !isRowId(table, name) && !isBlank(table, name))
      : columns.find((name) => name === form.group && isFree(name));
  return {
    ...{ numeric, group },
    outcomes: numeric.filter((name) => outcomes.includes(name)),
    covariates: free.filter((name) => covariates.includes(name)),
  };
}

function isRowId(table: DataTable, name: string) {
  return looksLikeRowId(columnOutline(table, name), table.rows.length);
}

function isBlank(table: DataTable, name: string) {
  return !columnOutline(table, name).levels;
}

export function withOutcome(
  form: OutcomesForm,
  { outcomes, covariates, group }: OutcomeColumns,
  name: string,
  isTicked: boolean,
): OutcomesForm {
  const others = outcomes.filter((each) => each !== name);
  return {
    ...form,
    outcomes: isTicked ? [...others, name] : others,
    covariates: covariates.filter((each) => each !== name),
    group: group === name ? null : (group ?? null),
  };
}

export type OutcomeInputRole = 'covariate' | 'grouping' | 'unused';

export function inputRole({ covariates, group }: OutcomeColumns, name: string): OutcomeInputRole {
  if (name === group) return 'grouping';
  return covariates.includes(name) ? 'covariate' : 'unused';
}

/** Only one column can be the group. */
export function withInputRole(
  form: OutcomesForm,
  { outcomes, covariates, group = '' }: OutcomeColumns,
  name: string,
  role: OutcomeInputRole,
): OutcomesForm {
  const others = covariates.filter((each) => each !== name);
  const before = group === name ? null : group || null;
  return {
    ...{ ...form, outcomes },
    covariates: role === 'covariate' ? [...others, name] : others,
    group: role === 'grouping' ? name : before,
  };
}

export function withAllCovariates(
  form: OutcomesForm,
  { numeric, outcomes, group }: OutcomeColumns,
  table: DataTable,
): OutcomesForm {
  const covariates = numeric.filter(
    (name) => !outcomes.includes(name) && name !== group && !isRowId(table, name),
  );
  return {
    ...form,
    ...{ outcomes, covariates: covariates.slice(0, MOST_COVARIATES), group: group ?? null },
  };
}

/** The form after columns of its data were called otherwise. */
export function withRenamedOutcomes(form: OutcomesForm, nameNow: NameNow): OutcomesForm {
  const { outcomes, covariates, group, values, expressions } = form;
  return {
    ...form,
    ...{ outcomes: outcomes?.map(nameNow), covariates: covariates?.map(nameNow) },
    group: group && nameNow(group),
    ...{ values: withKeys(values, nameNow), expressions: withKeys(expressions, nameNow) },
  };
}

/** The form as it made a stored regression from the data that it reads now. */
export function storedOutcomesForm(
  spec: Partial<MultiResponseSpec>,
  { table, map }: DataSetChoice,
): OutcomesForm {
  const { outcomes = [], covariates = [], group, predict = {}, independent, coefPrior, labelIds } = spec;
  const { values = {}, inputs = {} } = predict;
  const ids = safeIdentifiers(covariates, labelIds?.covariate);
  const names = covariates.map((name, k) => map[`x:${k}`] ?? name);
  // A mean was not typed: it goes on following the data.
  const averages = dataAverages(names, table);
  const texts = covariates.map((name, k) => {
    const text = String(entryOf(values, name) ?? '');
    return text === entryOf(averages, names[k]) ? '' : text;
  });
  return {
    outcomes: outcomes.map((name, k) => map[`y:${k}`] ?? name),
    covariates: names,
    group: (group && (map.group ?? group)) || null,
    values: Object.fromEntries(names.map((name, k) => [name, texts[k]])),
    expressions: Object.fromEntries(
      names.flatMap((name, k) => {
        const value = inputs[`${ids[k]}_pred`];
        return value === undefined ? [] : [[name, { value, field: texts[k] }]];
      }),
    ),
    carried: { ...(independent && { independent }), ...(coefPrior !== undefined && { coefPrior }) },
  };
}
