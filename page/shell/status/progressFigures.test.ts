/*
 * Checks the texts that show how far a calculation is and how long one took. The clock is fixed at
 * ten seconds after the start, so the expected times are exact.
 */
import { expect, test } from 'vitest';
import type { StageProgress } from '../../calculation/run/calculationStages';
import { progressFigures } from './CalcProgressPanel';
import { formatMilliseconds } from './StatusBar';

const clock = { start: 0, now: 10_000 };
const stage: StageProgress = {
  index: 2,
  total: 4,
  what: 'Road',
  startedAt: 6000,
  seqStartedAt: 0,
  stages: Array(4).fill({ kind: 'cases', networkIds: ['road'], caseIds: ['Case 1'] }),
  lastMs: new Map(),
  work: '',
};

// A quarter done in 10 s makes 40 s in all, so 30 s are left. At 1% no estimate is expected yet,
// and 99.6 is shown as finishing, not as 100%.
test.each([
  [{ current: 1, total: 100 }, '1% · 10.0s'],
  [{ current: 25, total: 100 }, '25% · 10.0s · ~30s left'],
  [{ current: 99.6, total: 100 }, 'finishing · 10.0s'],
  [{ current: 0, total: 0, message: 'Finishing up' }, 'finishing · 10.0s'],
  [{ current: 0, total: 0 }, '10.0s'],
])('%o', (progress, text) =>
  expect(progressFigures({ label: '', ...progress }, null, clock).text).toBe(text),
);

// Stage 2 of 4 at its half gives (1 + 0.5) / 4 = 0.375, shown as 38%.
test('a stage counts as its share of the whole', () => {
  const figures = progressFigures({ label: '', current: 50, total: 100 }, stage, clock);
  expect(figures).toEqual({ text: '38% · 10.0s', short: 'Calculating 38%', fraction: 0.375 });
});

test.each([
  [12.4, '12 ms'],
  [999.7, '1.00 s'],
  [2345, '2.35 s'],
  [12_440, '12.4 s'],
])('%f ms', (ms, text) => expect(formatMilliseconds(ms)).toBe(text));
