/*
 * Checks when calculateAfterChanges starts a calculation, using the real store, fake timers and a
 * mock in place of the engine run. Each test changes the store, moves the clock and counts the
 * calls of the mock. The watcher is started anew for each test and stopped after it, since the
 * store is shared by all of them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { calculateAfterChanges } from './autoCalculation';

/**
 * Any answer but 'busy' counts as done, so the watcher doesn't try again by itself.
 */
const calculate = vi.fn(async () => 'ok');
let isBlocked = false;
let stop = () => {};
const store = () => useModelStore.getState();
const observe = (value: string) => store().setObservation('rain', value, 'Case 2', 'weather');

// The watcher plans a first run as soon as it starts. The 1000 ms let that pass before the mock is
// cleared, so each test counts only the calls that its own changes cause.
beforeEach(async () => {
  vi.useFakeTimers();
  isBlocked = false;
  store().setModel(linkedModel(), {});
  useModelStore.setState({ autoCalculate: true, lastFullCalcMs: 20 });
  ({ stop } = calculateAfterChanges({ isBlocked: () => isBlocked, calculate }));
  await vi.advanceTimersByTimeAsync(1000);
  calculate.mockClear();
});
// The watcher stops first, so that putting the store back isn't taken for a change to react to.
afterEach(() => {
  stop();
  useModelStore.setState({ autoCalculate: false, lastFullCalcMs: null, calculating: false });
  vi.useRealTimers();
});

test('a finding is calculated with the click, and one edit after another when they pause', async () => {
  observe('Yes');
  await vi.advanceTimersByTimeAsync(0);
  expect(calculate).toHaveBeenCalledTimes(1);
  // The edits come 100 ms apart, less than the quiet time of 350 ms, so each one restarts the
  // wait. Only the last counts: nothing at 349 ms after it, one call at 350.
  for (const value of ['No', 'Yes', 'No']) {
    await vi.advanceTimersByTimeAsync(100);
    observe(value);
  }
  await vi.advanceTimersByTimeAsync(349);
  expect(calculate).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(calculate).toHaveBeenCalledTimes(2);

  // A model replaced in this way must not count as an edit. If it did, the finding right after it
  // would meet a model that isn't quiet and would have to wait.
  store().setModel({ ...store().model });
  observe('Yes');
  await vi.advanceTimersByTimeAsync(0);
  expect(calculate).toHaveBeenCalledTimes(3);
});

test('any other change that leaves a case uncalculated waits for a pause', async () => {
  // Neither change is a finding, so both wait, and together they lead to one calculation at 350
  // ms.
  store().setModelSettings({ convergence: 0.001 });
  store().setNetworkSettings({ engine: 'particle' }, 'road');
  await vi.advanceTimersByTimeAsync(300);
  expect(calculate).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(50);
  expect(calculate).toHaveBeenCalledOnce();
});

test('a change during a calculation is calculated after it, but what failed is not tried again', async () => {
  observe('Yes');
  await vi.advanceTimersByTimeAsync(0);
  store().setCalculating(true);
  // No timer is set while a calculation runs, so even 1000 ms bring no call. The end of the
  // calculation starts the wait anew.
  observe('No');
  await vi.advanceTimersByTimeAsync(1000);
  expect(calculate).toHaveBeenCalledTimes(1);
  store().setCalculating(false);
  await vi.advanceTimersByTimeAsync(350);
  expect(calculate).toHaveBeenCalledTimes(2);

  // A calculation that ends with the model unchanged meets the model that was tried already, and
  // so starts nothing.
  store().setCalculating(true);
  store().setCalculating(false);
  await vi.advanceTimersByTimeAsync(5000);
  expect(calculate).toHaveBeenCalledTimes(2);
});

test('an undo back to the model whose calculation an edit broke off is calculated', async () => {
  observe('Yes');
  await vi.advanceTimersByTimeAsync(100);
  observe('No');
  await vi.advanceTimersByTimeAsync(100);
  // The undo comes before 'No' has waited long enough, so the two calls are both for 'Yes': one
  // with the click and one after the undo.
  store().undo();
  await vi.advanceTimersByTimeAsync(350);
  expect(calculate).toHaveBeenCalledTimes(2);
});

test.each([
  ['switched off', () => useModelStore.setState({ autoCalculate: false })],
  ['too slow', () => useModelStore.setState({ lastFullCalcMs: 1501 })],
  ['blocked by problems', () => (isBlocked = true)],
])('nothing is calculated while it is %s', async (_, prevent) => {
  prevent();
  observe('Yes');
  await vi.advanceTimersByTimeAsync(1000);
  expect(calculate).not.toHaveBeenCalled();
});
