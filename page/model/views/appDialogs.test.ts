/*
 * Checks that a dialog which takes another's place settles the waiting promise instead of leaving
 * it open.
 */
import { expect, test } from 'vitest';
import { linkedStore } from '../store/testing/storeFixture';

test('a question that another dialog replaces counts as cancelled', async () => {
  const store = linkedStore();
  const name = store.getState().askPrompt('Name');
  const sure = store.getState().askConfirm('Sure?');
  store.getState().showNotice('A notice');
  expect(await name).toBeNull();
  // The replaced confirmation receives null, and only true counts as a yes.
  expect(await sure).toBe(false);
  expect(store.getState().appDialog).toMatchObject({ kind: 'notice', title: 'A notice' });
});
