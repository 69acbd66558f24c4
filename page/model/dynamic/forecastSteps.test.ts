/*
 * Checks how input values get from tables into the steps of a network: first the values for a
 * whole run, with data rows before forecast values, then the reading of an edited table of
 * forecast steps. The second test also covers blank rows at the end of a time table.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { withoutBlankSteps } from '../document/timeTable';
import { collectFutureInputs } from './forecastSteps';
import { forecastFromTable } from './forecastTable';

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
  // Steps 0 to 2 read the column ' A ', where x and the blank cell give null; step 3 reads the
  // first future value, 7, and step 4 finds none. The input blank has no number at any step and is
  // dropped, and fed is left out despite its column.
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
  // The third row counts although its step number is blank, as one filled cell is enough. The
  // blank in row two becomes NaN, which keeps 7 at the third step.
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
  // A table that no network uses comes back as the same object, blank row included.
  expect(withoutBlankSteps({ ...model, networks: [] }, table)).toBe(table);
});
