/*
 * Turns the chosen columns, the typed form and the user's table into the specification of a
 * regression with several outcomes. The limits on the columns are checked first, then the table is
 * injected, and only then are complete rows and groups counted, because those counts need the
 * injected rows. The order outcomes, covariates, group is shared by the variable list and the
 * group check. Each failed check throws a message meant for display.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { safeIdentifiers } from '../../../common/document/identifiers';
import type { DataSourceInfo, MultiResponseSpec } from '../../../common/document/learningTypes';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { injectDataTable } from '../../model/dataTables/constructTables';
import { dataAverages } from '../regression/regressionPrediction';
import { rowsWithBlank } from './multivariateSpec';
import { MOST_COVARIATES, type OutcomeColumns, type OutcomesForm } from './outcomesForm';

/**
 * Inclusive: 8 outcomes pass and 9 throw.
 */
const MOST_OUTCOMES = 8;

/** The roles of the columns, as the data of a stored network know them. */
export function outcomeRoles({ outcomes, covariates, group }: OutcomeColumns) {
  // Numbers the names from 0 under a prefix, so outcomes a and b become y:0 → a and y:1 → b.
  const numbered = (key: string, names: string[]) => names.map((name, k) => [`${key}:${k}`, name]);
  return Object.fromEntries([
    ...numbered('y', outcomes),
    ...numbered('x', covariates),
    ...(group === undefined ? [] : [['group', group]]),
  ]) as Record<string, string>;
}

/** The regression as the form describes it. Throws a sentence for the user when something is missing or wrong. */
export function outcomesSpec(
  form: OutcomesForm,
  columns: OutcomeColumns,
  table: DataTable,
  source?: DataSourceInfo,
): MultiResponseSpec {
  const { outcomes, covariates, group } = columns;
  const [k, m] = [outcomes.length, covariates.length];
  if (!table.rows.length)
    throw new Error('Paste or upload the table first (a header row, then one row per observation).');
  if (k < 2) throw new Error('Choose at least 2 outcomes (for one outcome use a regression).');
  if (k > MOST_OUTCOMES) throw new Error(`At most ${MOST_OUTCOMES} outcomes.`);
  if (m > MOST_COVARIATES) throw new Error(`At most ${MOST_COVARIATES} covariates.`);

  // Later spreads win: a key in form.carried replaces the same key set above it, and a given
  // source replaces a carried dataSource. The table starts empty, and its rows are counted only
  // after the injection.
  const own: MultiResponseSpec = {
    variables: [...outcomes, ...covariates, ...(group === undefined ? [] : [group])],
    table: [],
    ...{ outcomes, covariates },
    ...(group !== undefined && { group }),
    predict: newRow(form, covariates, table),
    ...form.carried,
    ...(source && { dataSource: source }),
  };
  const spec = injectDataTable(
    { kind: 'multiResponse' },
    own,
    table,
    outcomeRoles(columns),
  ) as MultiResponseSpec;
  // Rows with a blank do not count towards the minimum: 2 outcomes and 1 covariate need 5 complete
  // rows.
  const complete = spec.table.length - rowsWithBlank(spec);
  if (complete < k + m + 2)
    throw new Error(
      `${k} outcomes and ${m} covariates need at least ${k + m + 2} complete rows; there are ${complete}.`,
    );
  // The group is read as the last value of a row, so it must stay last in the variables. A group
  // found only in incomplete rows does not count. Without a group the set is built but not used.
  const groups = new Set(spec.table.filter((row) => !row.includes(null)).map((row) => row.at(-1)));
  if (group !== undefined && groups.size < 2)
    throw new Error(`The grouping factor ${group} needs at least 2 groups.`);
  return spec;
}

/** A value that is not typed is the column's mean. */
function newRow(
  { values, expressions }: OutcomesForm,
  covariates: string[],
  table: DataTable,
): MultiResponseSpec['predict'] {
  const averages = dataAverages(covariates, table);
  const ids = safeIdentifiers(covariates);
  // What was set on the network stays as long as the field is unchanged.
  const inputs = covariates.flatMap((name, i) => {
    // An absent field compares as empty text, and spaces around the typed value do not count as a
    // change.
    const set = entryOf(expressions, name);
    return set && set.field === (entryOf(values, name) ?? '').trim() ? [[`${ids[i]}_pred`, set.value]] : [];
  });
  return {
    values: Object.fromEntries(
      covariates.map((name) => [
        name,
        numberOrNull(entryOf(values, name)) ?? Number(entryOf(averages, name)),
      ]),
    ),
    ...(inputs.length && { inputs: Object.fromEntries(inputs) }),
  };
}
