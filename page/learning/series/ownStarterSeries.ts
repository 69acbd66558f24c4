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
  const form = { ...newSeriesForm(kind), horizon: 0 };
  const { time } = seriesColumns(form, data);
  const table = time === undefined ? data : { ...data, rows: rowsInOrder(data.columns, data.rows, time) };
  const columns = seriesColumns(form, table);
  const numbers = columns.candidates.filter((name) => isNumericColumn(table, name));
  // Most inputs are switched on and off.
  const input = numbers.find((name) => columnOutline(table, name).levelsUpTo(3) === 2) ?? numbers[0];
  if (withInput && input === undefined)
    throw new Error(`The data set “${data.name}” has no column for an input: a number for each row.`);
  const covariates = withInput ? [input] : [];
  const spec = seriesSpec(form, { ...columns, covariates }, table, {
    test: null,
    numberOf: (row) => data.rows.indexOf(row) + 1,
  });
  const last = spec.series.at(-1)?.x;
  return { ...spec, horizon, ...(withInput && { future: Array<number[]>(horizon).fill(last!) }) };
}
