import { expect, test, vi } from 'vitest';
import type { RunStopReason } from '../../../common/document/resultTypes';
import type { PlanStage } from '../../engine/planning/planStages';
import type { CalcProgress } from '../../model/store/storeRecords';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { remainingSeconds, sequenceFraction, stageKey } from './calculationStages';
import { failureReasonWords } from './engineErrors';
import { calcProgressThrottle } from './runOutcome';
import { stageWhat } from './stageTexts';
import { caseStopText, networkStopText, precisionStopText } from './stopReasonTexts';

test.each([
  ['cancelled', 'whatever', 'was cancelled'],
  ['failed', ' ', 'failed'],
  ['failed', 'Java heap space', 'failed: out of memory'],
  ['failed', 'The table is wrong! Mend it.', 'failed: the table is wrong'],
  ['failed', `A${'b'.repeat(200)}`, `failed: a${'b'.repeat(116)}…`],
])('a run that %s with "%s"', (outcome, error, words) =>
  expect(failureReasonWords(outcome, error)).toBe(words),
);

test('progress shows after a while and never goes back', () => {
  vi.useFakeTimers();
  const shown: (CalcProgress | null)[] = [];
  const progress = calcProgressThrottle((each) => shown.push(each), { label: 'Calculating…' });
  progress.onProgress(50, 100);
  vi.advanceTimersByTime(399);
  expect(shown).toEqual([]);
  vi.advanceTimersByTime(1);
  progress.onProgress(40, 100, 'Finishing');
  progress.end();
  progress.end();
  const half = { label: 'Calculating…', current: 50, total: 100 };
  expect(shown).toEqual([half, { ...half, message: 'Finishing' }, null]);
  vi.useRealTimers();
});

const casesStage = (networkIds: string[], caseIds = ['Case 1']): PlanStage => ({
  kind: 'cases',
  networkIds,
  caseIds,
});

test('the time left is known when every stage to come has run before', () => {
  const stages = [casesStage(['a']), casesStage(['c', 'b']), casesStage(['d'])];
  const lastMs = new Map([
    [stageKey(casesStage(['b', 'c']), 'count:1000'), 4000],
    [stageKey(stages[2], 'count:1000'), 2500],
  ]);
  const running = { stages, lastMs, work: 'count:1000' };
  expect(remainingSeconds({ ...running, index: 2 }, 1)).toBe(6);
  expect(remainingSeconds({ ...running, index: 2 }, 60)).toBe(3);
  expect(remainingSeconds({ ...running, index: 1 }, 0)).toBeNull();
  expect(remainingSeconds({ ...running, index: 2, work: 'count:2000' }, 0)).toBeNull();
  expect([sequenceFraction(2, 4, 0.5), sequenceFraction(5, 4, 1), sequenceFraction(1, 0)]).toEqual([
    0.375, 1, 0,
  ]);
});

test.each([
  [casesStage(['A', 'B'], ['1', '2', '3']), 'A, B · 3 cases'],
  [casesStage(['A', 'B', 'C', 'D']), '4 networks'],
  [{ kind: 'dbn', id: 'A', caseIds: ['1'] } as const, 'DBN A · 1 case'],
  [{ kind: 'shared', hubIds: [], dbnIds: ['A', 'B'] }, 'DBNs A, B together'],
] as [PlanStage, string][])('stage %#', (stage, what) => expect(stageWhat(stage, (id) => id)).toBe(what));

const ceiling: RunStopReason = {
  kind: 'ceiling',
  particles: 16_000,
  figure: 0.12,
  target: 0.1,
  network: 'road',
};

test.each<[Partial<RunStopReason>, string]>([
  [{}, 'Stopped at the maximum you set (16,000 particles): Road at ±12% against the ±10% asked for.'],
  [
    { node: 'slip', case: 'Case 2' },
    'Stopped at the maximum you set (16,000 particles): Slip (Road), case Case 2, at ±12% against the ±10% asked for.',
  ],
  [
    { node: 'slip', figure: undefined, unreached: 'Yes' },
    'Stopped at the maximum you set (16,000 particles): no particle reached Yes of Slip (Road), so its probability is at most 2.4×10⁻⁴.',
  ],
  [{ kind: 'exact', figure: undefined }, 'Stopped: every figure exact, nothing to climb.'],
  [{ kind: 'memory', text: 'The engine has 2 GB.' }, 'Stopped by memory: The engine has 2 GB.'],
  [{ kind: 'other' }, 'Stopped: other'],
])('why a run to precision stopped %#', (changes, text) => {
  const model = linkedModel({ links: [] });
  expect(precisionStopText(model, { ...ceiling, ...changes }, 'Case 1')).toBe(text);
});

test('networks that were calculated together are named together, and the others that fell short counted', () => {
  const decided = ['road', 'weather', 'sea'].map((network) => ({ kind: 'ceiling', network, case: 'Case 1' }));
  expect(precisionStopText(linkedModel(), { ...ceiling, case: 'Case 1', decided })).toBe(
    'Stopped at the maximum you set (16,000 particles): the 2 networks calculated together (Weather, Road) at ±12% against the ±10% asked for; 1 other network short.',
  );
});

test('a stop is also told of one case and of one network', () => {
  const model = linkedModel();
  expect(caseStopText(model, { ...ceiling, case: 'Case 2' }, 'Case 1')).toBe(
    'The run stopped for every case together at the maximum you set (16,000 particles); Case 2 was still short of ±10%.',
  );
  expect(networkStopText(model, { ...ceiling, node: 'slip' })).toBe(
    'At the maximum you set (16,000 particles): Slip at ±12% against the ±10% asked for.',
  );
});
