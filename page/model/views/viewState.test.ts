/*
 * Runs the store's view actions, each test on a fresh linked model, and reads the state back. The
 * save tests keep the model that was written apart from the current one, since `dirty` may go only
 * when the two agree in what counts. The others cover a setting that reaches the model without an
 * undo step, and view state that a dialog or a toggle drops again.
 */
import { expect, test } from 'vitest';
import { linkedStore } from '../store/testing/storeFixture';

test('a save marks only what it wrote', () => {
  const store = linkedStore();
  const { setNodeBg, markSaved } = store.getState();
  setNodeBg(['rain'], '#ff0000');
  // Taken before the second colour, as a save takes the model before it writes. `markSaved`
  // compares it with the current model and leaves `dirty` alone, because the later colour is not
  // in it.
  const written = store.getState().model;
  setNodeBg(['rain'], '#00ff00');
  markSaved(written);
  expect(store.getState().dirty).toBe(true);
  markSaved(store.getState().model);
  expect(store.getState()).toMatchObject({ dirty: false, past: { length: 2 } });
});

test('a new network that the map places during the save needs no other one', () => {
  const store = linkedStore();
  const { setNodeBg, placeNewNetworks, markSaved } = store.getState();
  const place = (x: number) => placeNewNetworks({ road: { x, y: 0 } });
  setNodeBg(['rain'], '#ff0000');
  const written = store.getState().model;
  place(1);
  expect(store.getState()).toMatchObject({ dirty: true, past: { length: 1 } });
  // The position placed after `written` does not count as a change, so this clears `dirty`; the
  // second placing leaves it cleared and adds no undo step.
  markSaved(written);
  place(2);
  expect(store.getState()).toMatchObject({ dirty: false, past: { length: 1 } });
  expect(store.getState().model.networks[1].mapPosition).toEqual({ x: 2, y: 0 });
});

test('where the model opens is saved with it, without an undo step', () => {
  const store = linkedStore({ view: { home: 'analyse' } });
  store.getState().setOpensOn('analyses');
  expect(store.getState()).toMatchObject({
    model: { view: { home: 'analyse', opensOn: 'analyses' } },
    dirty: true,
    past: [],
  });
});

test('a learning dialog forgets what it was opened with, the precision dialog does not', () => {
  const store = linkedStore();
  const state = store.getState();
  state.openConstructDialog('c1', { construct: 'glm' });
  state.setSeedForAnalysis(true);
  expect(store.getState()).toMatchObject({ constructDialog: { editId: 'c1', init: null } });
  state.setConstructDialogOpen(false);
  expect(store.getState()).toMatchObject({ constructDialog: null, seedForAnalysis: false });
  state.setSharpenOpen(true, { network: 'road' });
  state.setSharpenOpen(false);
  expect(store.getState().sharpenPreset).toEqual({ network: 'road' });
});

test('rows, columns and link states come and go', () => {
  const store = linkedStore();
  const state = store.getState();
  state.toggleRowHidden('data', 'rain');
  state.toggleRowHidden('data', 'wet');
  // A second toggle takes the row out again: the list goes from rain, to rain and wet, to wet
  // alone.
  state.toggleRowHidden('data', 'rain');
  state.toggleColHidden('Case 1');
  state.setDataLinkState('t', { status: 'missing' });
  expect(store.getState()).toMatchObject({
    hiddenRows: { data: ['wet'], results: [] },
    hiddenCols: ['Case 1'],
    dataLinkStates: { t: { status: 'missing' } },
  });
  state.setDataLinkState('t', null);
  expect(store.getState().dataLinkStates).toEqual({});
});
