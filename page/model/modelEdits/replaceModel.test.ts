/*
 * Checks when another model may take the place of the open one: at once while nothing runs, after
 * a cancel when the run started by itself, and not at all while a run of the user's goes on.
 */
import { expect, test, vi } from 'vitest';
import { linkedStore } from '../store/testing/storeFixture';
import { readyToReplaceModel } from './replaceModel';

test('a calculation that started by itself makes way for another model', async () => {
  const store = linkedStore();
  expect(await readyToReplaceModel(store)).toBe(true);

  // The state changes in a timeout, after cancel has returned, because the wait subscribes to the
  // store only then.
  const cancel = vi.fn(() => {
    setTimeout(() => store.setState({ calculating: false, calcCancel: null }));
  });
  store.setState({ calculating: true, calcIsAuto: true, calcCancel: cancel });
  expect(await readyToReplaceModel(store)).toBe(true);
  expect(cancel).toHaveBeenCalledOnce();
  expect(store.getState().calculating).toBe(false);
});

test.each([{ calculating: true }, { dbnCalculating: 'sales' }])(
  'one that the user started stays, and the user is told: %o',
  async (running) => {
    const store = linkedStore();
    store.setState({ ...running, calcIsAuto: false });
    expect(await readyToReplaceModel(store)).toBe(false);
    expect(store.getState().appDialog).toMatchObject({
      kind: 'notice',
      title: 'A calculation is running',
      message: 'Wait for it to end, or cancel it, then try again.',
    });
  },
);
