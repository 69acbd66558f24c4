/*
 * Runs drafts through a real store, from `setDraft` over edits of the model to what
 * `unfinishedDrafts` still counts. Half an answer is dropped for good, whereas a refused text
 * stays stored and only stops counting.
 */
import { expect, test } from 'vitest';
import { checkRefusedTexts } from '../../rules/problems/refusedTextProblems';
import { shownNotes } from '../notices/notifications';
import { unfinishedDrafts } from './drafts';
import { refusedTextPlace } from './refusedTexts';
import { linkedStore } from './testing/storeFixture';

test('half an answer goes with its question, and the user is told', () => {
  const store = linkedStore();
  const { setDraft, setNodeNotes, deleteLink } = store.getState();
  setDraft({ network: 'weather', node: 'wet', field: 'answer' }, [40]);
  // A note leaves states and parents alone, so the draft must survive this edit.
  setNodeNotes('weather', 'wet', 'A note');
  expect(store.getState().drafts).toHaveLength(1);
  deleteLink('rain', 'wet');
  expect(store.getState().drafts).toEqual([]);
  expect(shownNotes().map(({ title }) => title)).toContain('The answer begun for “Wet” is gone');
});

test('a text that a formula can’t take waits as long as the formula stands', () => {
  const store = linkedStore();
  const { setDraft, setNodeExpression, setTableType, addNode, addLink, undo } = store.getState();
  const node = addNode({ name: 'Cost' });
  setNodeExpression(node, ['Normal(0, 1)']);
  const { activeNetworkId } = store.getState();
  const place = refusedTextPlace(activeNetworkId, node, { firstStep: false, position: 0 });
  setDraft(place, { at: 0, text: 'min(5, 3', formula: 'Normal(0, 1)' });
  const waiting = () => unfinishedDrafts(store.getState()).length;
  const problems = () => {
    const { model, drafts } = store.getState();
    return checkRefusedTexts(model, drafts).map(({ nodeName }) => nodeName);
  };
  // New parents would end half an answer; a refused text is exempt and still waits.
  addLink('rain', node);
  expect([waiting(), problems()]).toEqual([1, ['Cost']]);
  // The draft remembers “Normal(0, 1)”, which no longer matches, so the count falls to 0 though
  // the draft is kept.
  setNodeExpression(node, ['Normal(2, 1)']);
  expect([waiting(), problems()]).toEqual([0, []]);
  // Typing the draft made no undo step, so this takes back the formula and the text counts again.
  undo();
  expect(waiting()).toBe(1);
  // The grid in its place is calculated, whatever the hidden formula says.
  setTableType(node, 'Manual');
  expect(waiting()).toBe(0);
});
