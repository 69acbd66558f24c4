/*
 * Checks which findings become points or ranges, with a model of one network whose nodes n0 to n3
 * hold one expression each.
 */
import { expect, test } from 'vitest';
import type { Model, Node, ObservationEntry } from '../../../common/document/documentTypes';
import { timeSeriesConditioning } from './seriesConditioning';

test('findings on forecasts say what is known of a series’ future', () => {
  const nodes = [
    'SeriesForecast(y, 2)',
    'SeriesForecast(y, 3) + 1',
    'SeriesState(y)',
    ' SeriesForecast( y , 4 ) ',
  ].map(
    (expression, i): Node => ({
      id: `n${i}`,
      name: '',
      configuration: { type: 'ContinuousInterval', table: { type: 'Expression', expressions: [expression] } },
    }),
  );
  // The position of an entry picks its node; undefined leaves that node without a finding.
  const findings = (...entries: (ObservationEntry | undefined)[]): Model => ({
    networks: [{ id: 'S', name: 'S', nodes, links: [] }],
    dataSets: [
      {
        id: 'c',
        results: [],
        observations: entries.flatMap((entry, i) => (entry ? [{ node: `n${i}`, entries: [entry] }] : [])),
      },
    ],
  });
  const later = { value: '', censoring: { max: 9 } };
  // The expression of n1 adds 1 to its forecast, so its finding of 6 is passed over. Alone, as in
  // the last call, it gives null.
  expect(
    timeSeriesConditioning(findings({ value: '5' }, { value: 6 }, { value: 1 }, later), 'S', 'c'),
  ).toEqual({ points: { 0: 1, 2: 5 }, ranges: { 4: [null, 9] } });
  expect(timeSeriesConditioning(findings(undefined, { value: 6 }), 'S', 'c')).toBeNull();
});
