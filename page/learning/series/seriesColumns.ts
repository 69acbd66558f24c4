import type { DataTable, StatedDataRoles } from '../../../common/document/documentTypes';
import { isMultiSeriesKind, takesRegressors, takesTrialsColumn } from '../../../common/learning/seriesKinds';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { TIME_COLUMN_NAMES } from '../../model/dataTables/timeAxis';
import { type TimeOrder, timeOrder } from '../../model/dataTables/timeOrder';
import { isNumericColumn } from '../data/columnProfile';
import type { SeriesForm } from './seriesForm';

/** What each column of the data is to the series, by the user's choices and else by names and cells. */
export interface SeriesColumns {
  time?: string;
  /** Of one series. */
  value?: string;
  /** The number tested, or the exposure. */
  trials?: string;
  /** Several series that are learned together. */
  series: string[];
  /** The columns that may be regressors. */
  candidates: string[];
  covariates: string[];
}

const TRIALS_NAMES = /^(?:n|tested|trials|total|exposure|population|hours)$/i;
/** Of a column of values the beginning. */
const VALUE_NAMES = /^(?:y|value|series|count|level|positives|return|disasters|position|north|east)/i;

const SERIES_AT_FIRST = 4;
const REGRESSORS_AT_FIRST = 3;

export function seriesColumns(form: SeriesForm, table: DataTable): SeriesColumns {
  const { kind } = form;
  const { columns } = table;
  const stated: Partial<StatedDataRoles> = table.stated ?? {};
  const isColumn = (name: string | null | undefined): name is string => !!name && columns.includes(name);
  // For a chosen column that is gone no other is guessed.
  const chosen = (choice: string | null | undefined, guess: () => string | undefined) =>
    choice === undefined ? guess() : isColumn(choice) ? choice : undefined;
  const named = (pattern: RegExp, among = columns) => among.find((name) => pattern.test(name.trim()));

  const time = chosen(form.time, () =>
    isColumn(stated.timeColumn) ? stated.timeColumn : named(TIME_COLUMN_NAMES),
  );
  const others = columns.filter((name) => name !== time);
  if (isMultiSeriesKind(kind)) {
    const series = form.series ?? others.filter((name) => hasNumber(table, name)).slice(0, SERIES_AT_FIRST);
    return { time, series: others.filter((name) => series.includes(name)), candidates: [], covariates: [] };
  }

  const trials = takesTrialsColumn(kind)
    ? chosen(
        form.trials,
        () => [stated.trialsColumn, stated.exposureColumn].find(isColumn) ?? named(TRIALS_NAMES, others),
      )
    : undefined;
  const free = others.filter((name) => name !== trials);
  const value = chosen(form.value === time || form.value === trials ? undefined : form.value, () => {
    const numbers = free.filter((name) => hasNumber(table, name) && !TIME_COLUMN_NAMES.test(name.trim()));
    return (
      [...(stated.values ?? []), ...(stated.outcomes ?? [])].find((name) => free.includes(name)) ??
      named(VALUE_NAMES, numbers) ??
      free.findLast((name) => isNumericColumn(table, name)) ??
      free.at(-1) ??
      columns.at(-1)
    );
  });
  const candidates = takesRegressors(kind) ? free.filter((name) => name !== value) : [];
  const covariates =
    form.covariates ??
    (kind === 'timeVaryingRegression'
      ? candidates.filter((name) => isNumericColumn(table, name)).slice(0, REGRESSORS_AT_FIRST)
      : []);
  return {
    ...{ time, value, trials, series: [], candidates },
    covariates: candidates.filter((name) => covariates.includes(name)),
  };
}

/** The roles of the columns, as the data of a stored series know them. */
export function seriesRoles(columns: SeriesColumns): Record<string, string | undefined> {
  const { time, value, trials, series, covariates } = columns;
  const numbered = (key: string, names: string[]) => names.map((name, k) => [`${key}:${k}`, name]);
  return {
    ...{ time, y: value, n: trials },
    ...Object.fromEntries([...numbered('y', series), ...numbered('x', covariates)]),
  };
}

/** What the chosen times say of the rows. */
export function timesOfRows({ time }: SeriesColumns, table: DataTable): TimeOrder {
  return time === undefined ? { repeated: [], missing: [] } : timeOrder(table, time);
}

function hasNumber({ columns, rows }: DataTable, name: string): boolean {
  const column = columns.indexOf(name);
  return rows.some((row) => numberOrNull(row[column]) !== null);
}
