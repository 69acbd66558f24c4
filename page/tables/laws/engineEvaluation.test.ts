/*
 * Checks the delayed question to the engine with fake timers and a stubbed engine, and then how
 * answers turn into drawable curves.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { answeringEngine } from '../../engine/client/testing/realEngine';
import { type EvaluationState, evaluateLater, evaluationKey, lawCurveState } from './engineEvaluation';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const subject = { expression: 'Normal(0, 1)' };

test('the engine is asked once the inputs rest, and a late answer is not shown', async () => {
  vi.useFakeTimers();
  const requests = answeringEngine({
    'results/evaluate': () => ({ status: 'success', results: { cdf: [] } }),
  });
  const shown: EvaluationState[] = [];
  const ask = () => evaluateLater(evaluationKey(subject, { cdf: [0] })!, (state) => shown.push(state));
  // The first question is forgotten before its 250 ms are over, so it sends nothing. The second is
  // sent and forgotten while its answer is under way: one request, nothing shown.
  ask()();
  const forget = ask();
  vi.advanceTimersByTime(250);
  forget();
  await vi.runAllTimersAsync();
  expect([requests.length, shown]).toEqual([1, []]);
  ask();
  await vi.advanceTimersByTimeAsync(250);
  expect(shown).toEqual([{ status: 'done', results: { cdf: [] } }]);
  // An empty list of figures asks for nothing, just as a missing subject does, so both keys are
  // null.
  expect([evaluationKey(subject, { exceed: [] }), evaluationKey(null, { cdf: [0] })]).toEqual([null, null]);
});

test('an answer as a curve to draw', () => {
  const done = (kind: string, points: [number, number][]) =>
    lawCurveState({ status: 'done', results: { curve: { kind, points } } }).series;
  // The kind pmf becomes discrete, any other kind continuous.
  expect(done('pmf', [[1, 0.5]])).toEqual({ kind: 'discrete', points: [{ x: 1, y: 0.5 }] });
  expect(done('density', [[1, 0.5]])?.kind).toBe('continuous');
  expect(done('density', [])).toBeNull();
  expect(lawCurveState({ status: 'unavailable' }).message).toMatch(/current engine to draw/);
});
