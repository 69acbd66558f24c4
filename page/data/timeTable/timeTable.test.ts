import { expect, test } from 'vitest';
import type { Model, Node, ObservationEntry } from '../../../common/document/documentTypes';
import { withoutBlankSteps } from '../../model/document/timeTable';
import { collectFutureInputs } from './forecastSteps';
import { forecastFromTable } from './forecastTable';
import { timeSeriesConditioning } from './seriesConditioning';

test('an input has the values of the table, then those of the forecast', () => {
  const input = (id: string, more: Partial<Node> = {}): Node => ({
    id,
    name: id,
    timeRole: 'input',
    configuration: { type: 'ContinuousInterval' },
    ...more,
  });
  const network = {
    id: 'D',
    name: 'D',
    nodes: [input('a'), input('blank'), input('fed', { perStepLink: true })],
    links: [],
    dbn: { tableId: 't', futureInputs: { a: [7] } },
  };
  const table = {
    id: 't',
    name: 't',
    columns: [' A ', 'fed'],
    rows: [
      ['1', '1'],
      ['x', '2'],
      ['', '3'],
    ],
  };
  const model: Model = { networks: [network], dataTables: [table], dataSets: [] };
  expect(Object.fromEntries(collectFutureInputs(model, network, 5))).toEqual({ a: [1, null, null, 7, null] });
});

test('a blank row after the last one is no step', () => {
  const input: Node = { id: 'a', name: 'A', configuration: { type: 'ContinuousInterval' } };
  const table = {
    id: 't',
    name: 't',
    columns: ['Forecast step', 'A'],
    rows: [
      ['1', '5'],
      ['2', ''],
      ['', '7'],
      ['', ''],
    ],
  };
  expect(forecastFromTable(table, [input], new Map())).toEqual({
    horizon: 3,
    futureInputs: { a: [5, Number.NaN, 7] },
  });
  const labelled: Node = { ...input, configuration: { type: 'Boolean', states: ['False', 'True'] } };
  const stated = { ...table, rows: [['1', 'true']] };
  expect(forecastFromTable(stated, [labelled], new Map()).futureInputs).toEqual({ a: ['True'] });
  // Without inputs every row that is added is a step more.
  expect(forecastFromTable(table, [], new Map()).horizon).toBe(4);

  const network = { id: 'D', name: 'D', nodes: [], links: [], dbn: { tableId: 't' } };
  const model: Model = { networks: [network], dataSets: [] };
  expect(withoutBlankSteps(model, table).rows).toHaveLength(3);
  expect(withoutBlankSteps({ ...model, networks: [] }, table)).toBe(table);
});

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
  expect(
    timeSeriesConditioning(findings({ value: '5' }, { value: 6 }, { value: 1 }, later), 'S', 'c'),
  ).toEqual({ points: { 0: 1, 2: 5 }, ranges: { 4: [null, 9] } });
  expect(timeSeriesConditioning(findings(undefined, { value: 6 }), 'S', 'c')).toBeNull();
});
