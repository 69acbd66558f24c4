/*
 * Covers the texts for runs, the folding of several runs into one, and the way a finished
 * calculation reaches the store. The first tests compare plain values; the last one goes through
 * the real store and reads back what was queued there.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { RunRecord } from '../../../common/document/resultTypes';
import { useModelStore } from '../../model/store/modelStore';
import { appendRunRecord, foldRunResources, recordCalcRun, withRunAction } from './runRecords';
import {
  fmtBytes,
  fmtDuration,
  groupRuns,
  machineText,
  precisionText,
  processorText,
  runActionText,
  runScopeText,
} from './runRecordTexts';

// The rows sit close to the points where rounding changes the unit: 999.4 stays in milliseconds
// while 999.6 reaches 1000, and 59,960 would round to 60.0 s.
test.each([
  [999.4, '999 ms'],
  [999.6, '1.00 s'],
  [1234, '1.23 s'],
  [12_400, '12.4 s'],
  [59_960, '1 min 0 s'],
  [119_600, '2 min 0 s'],
  [75_000, '1 min 15 s'],
  [3_723_000, '1 h 2 min'],
  [undefined, '—'],
])('%s ms last %s', (ms, text) => {
  expect(fmtDuration(ms)).toBe(text);
});

test('sizes, machines and what a run covered', () => {
  expect([1.5 * 2 ** 30, 500 * 2 ** 20, 12 * 2 ** 30].map(fmtBytes)).toEqual(['1.5 GB', '500 MB', '12 GB']);
  const names = ['Intel(R) Core(TM) i7-9750H CPU', 'AMD Ryzen 7 5800H with Radeon Graphics', 'Intel(R) CPU'];
  expect(names.map((processor) => processorText({ processor }))).toEqual([
    'Core i7-9750H',
    'Ryzen 7 5800H',
    '—',
  ]);
  expect(machineText({ clockMHz: 3600, heapMaxBytes: 2 ** 30, java: '21' })).toBe(
    '3.60 GHz\nEngine memory limit 1.0 GB\nJava 21',
  );
  expect(machineText({})).toBe('—');
  expect([
    runScopeText({ scope: 'all', cases: 1 }),
    runScopeText({ scope: 'some', networks: 3, cases: 2 }),
    runScopeText({ scope: 'some', cases: 1 }),
    runActionText({}),
  ]).toEqual(['all networks · 1 case', '3 networks · 2 cases', '? networks · 1 case', 'Calculate']);
  expect(precisionText({ target: 0.1, max: 16_000, reached: 16_000, met: false })).toBe(
    '±10% · maximum 16,000 · reached 16,000 particles · stopped at the maximum',
  );
});

test('the runs of one action are shown as one', () => {
  const action = 'Run to precision (whole model):1-1';
  const run = (at: string, members: Partial<RunRecord>): RunRecord => ({
    at,
    source: 'Calculate',
    ...members,
  });
  // The runs are out of order, and one without an action stands among them, so both the sorting
  // and the grouping across a gap are tested.
  const runs = [
    run('2', { action, engine: 'dd', scope: 'some', networks: 2, ms: 10, cpuMs: 5 }),
    run('1', { action, engine: 'particle', scope: 'some', networks: 3, ms: 20 }),
    run('3', {}),
    run('4', { action, engine: 'dd', scope: 'all', ms: 30, cpuMs: 5 }),
  ];
  const [first, second] = groupRuns(runs);
  // 10 + 20 + 30 ms make 60. `cpuMs` is absent because run "1" does not tell it, and `networks`
  // because run "4" covered all.
  expect(first.head).toEqual({
    at: '4',
    action,
    source: 'Run to precision (whole model)',
    engine: 'mixed',
    scope: 'all',
    ms: 60,
    calls: 3,
  });
  expect(first.parts.map(({ at }) => at)).toEqual(['1', '2', '4']);
  // The very same object, not a copy.
  expect(second.head).toBe(runs[2]);
});

test('what the answers took is summed only when all tell', () => {
  // The wall times add up to 4, the threads take the larger value instead of the sum, and `cpuMs`
  // is left out because the second answer lacks it.
  expect(
    foldRunResources([
      { wallMs: 1, cpuMs: 2, threads: 2 },
      { wallMs: 3, threads: 4 },
    ]),
  ).toEqual({
    calls: 2,
    engineMs: 4,
    threads: 4,
  });
  // The history is already full, so the new record pushes out the one at "0".
  const runHistory = Array.from({ length: 50 }, (_, i) => ({ at: `${i}`, source: '' }));
  const model: Model = { networks: [], dataSets: [], runHistory };
  const { runHistory: kept } = appendRunRecord(model, { at: 'new', source: '' });
  expect([kept!.length, kept![0].at, kept![49].at]).toEqual([50, '1', 'new']);
});

test('a calculation waits for the history under the action that it belongs to', async () => {
  const run = {
    ms: 12.4,
    parts: [],
    dataSets: [{ id: 'a', engine: 'particle' as const }],
    networks: 2,
    source: 'X',
  };
  // The inner action gets the outer id, so the record is expected under "Calculate" although
  // "Inner" was the closest call.
  await withRunAction('Calculate', (outer) =>
    withRunAction('Inner', (action) => {
      expect(action).toBe(outer);
      recordCalcRun(run);
    }),
  );
  const { pendingRuns, lastCalcMs, engineCalcMs } = useModelStore.getState();
  // The id contains the time, so only its beginning can be compared.
  expect(pendingRuns).toMatchObject(
    [
      {
        source: 'X',
        engine: 'particle',
        scope: 'some',
        networks: 2,
        cases: 1,
        ms: 12,
        action: /^Calculate:/,
      },
    ].map(({ action, ...rest }) => ({ ...rest, action: expect.stringMatching(action) })),
  );
  // The record holds whole milliseconds, but the store keeps the exact 12.4.
  expect([lastCalcMs, engineCalcMs]).toEqual([12.4, { tpx: 12.4 }]);
});
