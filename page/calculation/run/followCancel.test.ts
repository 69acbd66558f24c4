/*
 * Drives followCancel on a fake clock against an engine whose answer to each cancel request is
 * decided by the test. The answer is a function, so it can change while followCancel waits between
 * two questions. The calculating flag and the error text go through the shared model store, which
 * is why both are reset after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { answeringEngine } from '../../engine/client/testing/realEngine';
import { useModelStore } from '../../model/store/modelStore';
import { followCancel } from './followCancel';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  useModelStore.setState({ calculating: false, calcError: null });
});

function engineThatAnswers(answer: () => { requested: boolean; stopped: boolean }) {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const asked = answeringEngine({ 'calculate/cancel': answer });
  const restartEngine = vi.fn(async () => ({ ok: true }));
  Object.assign(window.desktop!, { restartEngine });
  return { asked, restartEngine };
}

test('an engine that stops is left alone', async () => {
  let stopped = false;
  const { asked, restartEngine } = engineThatAnswers(() => ({ requested: true, stopped }));
  const followed = followCancel('one');
  await vi.advanceTimersByTimeAsync(3000);
  stopped = true;
  await vi.advanceTimersByTimeAsync(1000);
  await followed;
  // The questions come at 0, 2000 and 4000 ms: two within the first 3000 ms, and a third that is
  // answered with stopped.
  expect(asked.map(({ params }) => params)).toEqual(Array(3).fill({ calcId: 'one' }));
  expect(restartEngine).not.toHaveBeenCalled();
});

test('an engine that goes on is restarted after 8 seconds, but not while it calculates something else', async () => {
  const { restartEngine } = engineThatAnswers(() => ({ requested: true, stopped: false }));
  const followed = followCancel('one');
  await vi.advanceTimersByTimeAsync(7000);
  useModelStore.setState({ calculating: true });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(restartEngine).not.toHaveBeenCalled();
  useModelStore.setState({ calculating: false });
  // The clock stands at 27 s, long past the deadline, with the busy store holding back the
  // restart. The next question, at 28 s, falls into these 2000 ms.
  await vi.advanceTimersByTimeAsync(2000);
  await followed;
  expect(restartEngine).toHaveBeenCalledOnce();
  expect(useModelStore.getState().calcError).toContain('it was restarted to end the run');
});
