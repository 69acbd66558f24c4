/*
 * Feeds scripted outcomes to the stage runner and checks how far it gets, which networks wait and
 * what the user is told.
 */
import { expect, test } from 'vitest';
import { runStages, type StageOutcome, waitingText } from './calcRunner';
import type { PlanStage } from './planning/planStages';

/**
 * A and D both come twice. When the second stage stops, A still waits for its other cases, but D
 * is the cause and must not wait for itself.
 */
const stages: PlanStage[] = [
  { kind: 'cases', networkIds: ['A'], caseIds: ['1'] },
  { kind: 'dbn', id: 'D' },
  { kind: 'cases', networkIds: ['B', 'A'], caseIds: ['1'] },
  { kind: 'shared', hubIds: [], dbnIds: ['D', 'E'] },
];

test.each<[string, StageOutcome[], number, string[], string | null]>([
  ['all end well', ['ok', 'ok', 'ok', 'ok'], 4, [], null],
  [
    'a cancelled one keeps its own network out of those that wait',
    ['ok', 'cancelled'],
    1,
    ['B', 'A', 'E'],
    'b, a, e are waiting on d: its calculation was cancelled. Nothing was calculated from its old answer.',
  ],
  ['nothing waits for the last one', ['ok', 'ok', 'ok', 'failed'], 3, [], null],
])('%s', async (_, outcomes, completed, waiting, text) => {
  const run: PlanStage[] = [];
  // push returns the new length, so the first stage reads outcome 0.
  const result = await runStages(stages, async (stage) => outcomes[run.push(stage) - 1]);
  expect(run).toEqual(stages.slice(0, outcomes.length));
  expect(result).toMatchObject({ completed, waiting });
  expect(waitingText(result, (id) => id.toLowerCase())).toBe(text);
});
