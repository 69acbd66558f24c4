/*
 * Turns the example data of a kind of time series, a CSV text with a header, into the spec that
 * the engine learns from. Rows with a value become the series; rows without one lie in the future
 * and only supply the regressor for the forecast. The kind decides what a second column means:
 * another variable, a number of trials or a regressor.
 */
import type { SeriesRow, SeriesSpec } from '../../common/document/learningTypes';
import { isMultiSeriesKind, readsTimeColumn, takesTrialsColumn } from '../../common/learning/seriesKinds';
import type { TimeSeriesKind, TimeSeriesKindEntry } from '../../common/learning/timeSeriesCatalogue';

const SETTINGS: Partial<Record<TimeSeriesKind, Partial<SeriesSpec>>> = {
  ma: { q: 1 },
  arma: { p: 1, q: 1 },
  arima: { p: 0, d: 1, q: 1 },
  seasonal: { period: 12, trend: true },
};

/** What a kind of series learns its example data with. */
export function exampleSpec({ value: model, example, exampleSpec }: TimeSeriesKindEntry, horizon: number) {
  const [[timeName, ...names], ...rows] = example
    .trim()
    .split('\n')
    .map((line) => line.split(','));
  const isKnown = (row: string[]) => row[1] !== '';
  const known = rows.filter(isKnown);
  // Later spreads win: the entry's own settings override `SETTINGS`, and the fields below override
  // both.
  const spec: SeriesSpec = {
    ...SETTINGS[model],
    ...exampleSpec,
    model,
    horizon,
    timeName,
    times: known.map(([time]) => time),
    series: known.map(([time, ...cells]): SeriesRow => {
      const numbers = cells.map(Number);
      if (isMultiSeriesKind(model)) return { y: numbers };
      const [y, second] = numbers;
      if (takesTrialsColumn(model)) return { y, ...(second !== undefined && { n: second }) };
      if (readsTimeColumn(model)) return { y, t: Number(time) };
      return second === undefined ? { y } : { y, x: [second] };
    }),
  };
  if (isMultiSeriesKind(model)) return { ...spec, variables: names };
  const hasRegressor = !takesTrialsColumn(model) && names.length > 1;
  // With the header `month,sales,price`, the row `13,,5` gives `[5]`.
  const future = rows.filter((row) => !isKnown(row)).map(([, , x]) => [Number(x)]);
  return {
    ...spec,
    valueName: names[0],
    ...(hasRegressor && { covariates: names.slice(1), future: future.slice(0, horizon) }),
  };
}
