import { expect, test } from 'vitest';
import { shownNotes } from '../notices/notifications';
import { linkedStore } from './testing/storeFixture';

test('half an answer goes with its question, and the user is told', () => {
  const store = linkedStore();
  const { setDraft, setNodeNotes, deleteLink } = store.getState();
  setDraft({ network: 'weather', node: 'wet', field: 'answer' }, [40]);
  setNodeNotes('weather', 'wet', 'A note');
  expect(store.getState().drafts).toHaveLength(1);
  deleteLink('rain', 'wet');
  expect(store.getState().drafts).toEqual([]);
  expect(shownNotes().map(({ title }) => title)).toContain('The answer begun for “Wet” is gone');
});
