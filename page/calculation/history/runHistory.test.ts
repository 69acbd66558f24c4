/*
 * Checks the copied run history by splitting the text back into lines and cells.
 */
import { expect, test } from 'vitest';
import { runHistoryTsv } from './runHistoryTsv';

test('the history is copied as a table, a missing figure as an empty cell', () => {
  // The second record lacks an engine, a machine and all timings, to test the empty cells.
  const [head, ...rows] = runHistoryTsv([
    {
      at: '2026-03-01T10:00:00.000Z',
      source: 'Calculate',
      engine: 'particle',
      scope: 'all',
      cases: 3,
      cpuMs: 9000,
      engineMs: 3000,
      machine: { processor: 'Core i7' },
    },
    { at: '2026-03-02T10:00:00.000Z', source: 'Calculate', scope: 'some', networks: 2 },
  ])
    .split('\n')
    .map((line) => line.split('\t'));
  // A column added to or removed from the table must be counted here too.
  expect(head).toHaveLength(20);
  // Pairs each cell with its head and drops the empty ones, so a missing figure shows as an absent
  // key.
  const cells = (row: string[]) =>
    Object.fromEntries(head.flatMap((name, i) => (row[i] ? [[name, row[i]]] : [])));
  expect(rows.map(cells)).toEqual([
    {
      finished: '2026-03-01T10:00:00.000Z',
      'ran by': 'Calculate',
      engine: 'TRAVEX',
      networks: 'all',
      cases: '3',
      'engine time ms': '3000',
      'CPU time ms': '9000',
      'cores busy': '3.00',
      processor: 'Core i7',
    },
    { finished: '2026-03-02T10:00:00.000Z', 'ran by': 'Calculate', networks: '2' },
  ]);
  // Without records the heads remain, with no line break after them.
  expect(runHistoryTsv([])).toBe(head.join('\t'));
});
