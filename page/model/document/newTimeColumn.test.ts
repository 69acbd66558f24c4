/*
 * Checks when a column added to a table becomes the time column of the network whose `dbn` uses
 * that table.
 */
import { expect, test } from 'vitest';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { withNewTimeColumn } from './timeTable';

test('a new column of numbers tells the times only where they rise', () => {
  const before: DataTable = { id: 't', name: 'T', columns: ['flow'], rows: [['5'], ['6'], ['7']] };
  const network = { id: 'net', nodes: [], dbn: { tableId: 't', horizon: 0 } };
  const model = { networks: [network], dataTables: [before] } as unknown as Model;
  const timeColumn = (months: string[]) => {
    const rows = before.rows.map(([flow], i) => [flow, months[i]]);
    return withNewTimeColumn(model, { ...before, columns: ['flow', 'Month'], rows }).networks[0].dbn!
      .timeColumn;
  };
  expect(timeColumn(['2024-01', '2024-02', '2024-03'])).toBe('Month');
  expect(timeColumn(['Nov', 'Dec', 'Jan'])).toBe('Month');
  // As numbers these fall from 12 to 1, so no time column is set; the same months as names, above,
  // are accepted.
  expect(timeColumn(['11', '12', '1'])).toBeUndefined();
});
