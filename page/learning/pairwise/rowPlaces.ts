import type { PairwiseDataReport } from '../../../common/routes/learningRouteTypes';

/** The report of rows read at these places in the user's data, with every row named by its place there. */
export function reportAtPlaces(report: PairwiseDataReport, places: readonly number[]): PairwiseDataReport {
  return {
    ...report,
    variables: report.variables.map((each) => ({ ...each, values: atPlaces(each.values, places, null) })),
    ...(report.fit && {
      fit: { ...report.fit, rows: report.fit.rows.map((each) => ({ ...each, row: places[each.row] })) },
    }),
  };
}

/** One value for each row of the data up to the last one read; `none` where a row was not read. */
export function atPlaces<Value>(values: readonly Value[], places: readonly number[], none: Value): Value[] {
  const all = Array.from({ length: places[places.length - 1] + 1 }, () => none);
  values.forEach((value, i) => {
    all[places[i]] = value;
  });
  return all;
}
