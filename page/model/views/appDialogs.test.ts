import { expect, test } from 'vitest';
import { linkedStore } from '../store/testing/storeFixture';

test.each([
  ['checked', { ok: true, checked: true }],
  [true, { ok: true, checked: false }],
  [false, { ok: false, checked: false }],
])('a confirmation with a check box closed with %s', async (answer, result) => {
  const store = linkedStore();
  const asked = store.getState().askConfirmCheck('Delete?', { check: 'Do not ask again' });
  store.getState().closeAppDialog(answer);
  expect(await asked).toEqual(result);
  expect(store.getState().appDialog).toBeNull();
});

test('a question that another dialog replaces counts as cancelled', async () => {
  const store = linkedStore();
  const name = store.getState().askPrompt('Name');
  const sure = store.getState().askConfirm('Sure?');
  store.getState().showNotice('A notice');
  expect(await name).toBeNull();
  expect(await sure).toBe(false);
  expect(store.getState().appDialog).toMatchObject({ kind: 'notice', title: 'A notice' });
});
