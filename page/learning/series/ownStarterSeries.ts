import type { DataTable } from '../../../common/document/documentTypes';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import type { TimeSeriesKind } from '../../../common/learning/timeSeriesCatalogue';
import { rowsInOrder } from '../../model/dataTables/timeOrder';
import { columnOutline, isNumericColumn } from '../data/columnProfile';
import { seriesColumns } from './seriesColumns';
import { newSeriesForm } from './seriesForm';
import { seriesSpec } from './seriesSpec';

/** The series of the user's own data that a network of his own begins with. Throws a sentence when there is none. */
export function ownStarterSeries(
  kind: TimeSeriesKind,
  data: DataTable,
  { horizon, withInput }: { horizon: number; withInput: boolean },
): SeriesSpec {
  const form = newSeriesForm(kind);
  const { time } = seriesColumns(form, data);
  const table = time === undefined ? data : { ...data, rows: rowsInOrder(data.columns, data.rows, time) };
  const columns = seriesColumns(form, table);
  const numbers = columns.candidates.filter((name) => isNumericColumn(table, name));
  // Most inputs are switched on and off.
  const input = numbers.find((name) => columnOutline(table, name).levelsUpTo(3) === 2) ?? numbers[0];
  if (withInput && input === undefined)
    throw new Error(`The data set “${data.name}” has no column for an input: a number for each row.`);
  const covariates = withInput ? [input] : [];
  // Rows after the last value tell the input of the forecast.
  const value = table.columns.indexOf(columns.value ?? '');
  const observed = table.rows.findLastIndex((row) => row[value]?.trim()) + 1;
  const given = withInput ? table.rows.length - observed : 0;
  const spec = seriesSpec({ ...form, horizon: given }, { ...columns, covariates }, table, {
    test: null,
    numberOf: (row) => data.rows.indexOf(row) + 1,
  });
  if (spec.future) return spec;
  const last = spec.series.at(-1)?.x;
  return { ...spec, horizon, ...(withInput && { future: Array<number[]>(horizon).fill(last!) }) };
}
