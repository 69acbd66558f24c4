/*
 * Drives undo, redo, squashing and data table drafts through a store from `linkedStore` and
 * compares the state after each walk. Steps of the model come mostly from `rename`, where each
 * call is one step; steps of a draft come from `setDraft`, where `endStep` separates one from the
 * next. The linked model starts without a name, so an undefined name means that the walk is back
 * before the first rename. Each test makes a store of its own, so no history passes between them.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { draftAt } from './drafts';
import { storeUpdates } from './guardedUpdate';
import { linkedStore, type TestStore } from './testing/storeFixture';

function rename(store: TestStore, name: string) {
  storeUpdates(store).guardedUpdate(({ model }) => ({ model: { ...model, name } }));
}

test('undo and redo walk through the models, and an edit ends the redo', () => {
  const store = linkedStore();
  for (let i = 1; i <= 51; i++) rename(store, `step ${i}`);
  // The 51 renames push the unnamed model and step 1 to step 50. The limit of 50 drops the oldest,
  // so step 1 comes first.
  expect(store.getState().past).toHaveLength(50);
  expect(store.getState().past[0].model!.name).toBe('step 1');

  // From step 51 back to 50 and 49, then forward to 50. The tick counts all three moves, and step
  // 51 is what remains to redo.
  store.getState().undo();
  store.getState().undo();
  store.getState().redo();
  expect(store.getState()).toMatchObject({ model: { name: 'step 50' }, historyTick: 3, dirty: true });
  expect(store.getState().future).toHaveLength(1);

  store.setState({ calculating: true });
  store.getState().undo();
  store.getState().redo();
  expect(store.getState().model.name).toBe('step 50');
  store.setState({ calculating: false });

  // The edit empties the future, so redo finds no step and the new name stays.
  rename(store, 'another way');
  store.getState().redo();
  expect(store.getState().model.name).toBe('another way');
});

test('undo keeps the selection that the restored model still has', () => {
  const store = linkedStore();
  const { guardedUpdate } = storeUpdates(store);
  // Model and selection change in one update, so a single undo has to deal with both.
  guardedUpdate(({ model }) => ({
    model: { ...model, networks: [...model.networks, { id: 'new', name: 'New', nodes: [], links: [] }] },
    activeNetworkId: 'new',
    activeCaseId: 'Case 2',
    selectedNodeId: 'slip',
    selectedNodeIds: ['slip'],
  }));
  // The added network is gone, so the first one becomes active, while Case 2 still exists and
  // stays. There is a slip in road but none in weather, so the node selection is emptied.
  store.getState().undo();
  expect(store.getState()).toMatchObject({
    activeNetworkId: 'weather',
    activeCaseId: 'Case 2',
    selectedNodeId: null,
    selectedNodeIds: [],
  });
});

test('undo of another id leaves the user where he is', () => {
  const store = linkedStore();
  const road = store.getState().model.networks[1];
  // Gathers the ids by which the state points at the road, its first node and the cases, to
  // compare them across the renames.
  const place = () => {
    const { activeNetworkId, activeCaseId, selectedNodeId, pinnedCards, model } = store.getState();
    const cards = pinnedCards.map((card) => card.nodeId);
    return [activeNetworkId, activeCaseId, selectedNodeId, cards, model.analysesView];
  };
  store.getState().setActiveNetwork(road.id);
  store.getState().setActiveCase('Case 2');
  store.getState().selectNode(road.nodes[0].id);
  store.getState().pinSection('npt', road.nodes[0].id);
  store.getState().setAnalysesView({ cases: ['Case 1', 'Case 2'], networks: [road.id] });
  const before = place();
  // Three renames make three steps. On the way back a case is recognised by its uid, a network or
  // node by an equal name at the same position, so only ids may change here.
  store.getState().renameCase('Case 2', 'Flood');
  store.getState().changeNetworkId(road.id, 'moved');
  store.getState().changeNodeId(road.nodes[0].id, 'other');
  const after = place();
  expect(after).toEqual([
    'moved',
    'Flood',
    'other',
    ['other'],
    { cases: ['Case 1', 'Flood'], networks: ['moved'] },
  ]);

  // The view of the analyses does not come from the step: it is the one of now with its ids mapped
  // back. Without the mapping it would still name Flood and moved.
  for (const _ of [1, 2, 3]) store.getState().undo();
  expect(place()).toEqual(before);
  for (const _ of [1, 2, 3]) store.getState().redo();
  expect(place()).toEqual(after);
});

test('a squash makes one step of many, also of more than the history holds', () => {
  const store = linkedStore();
  rename(store, 'by the user');
  const { model, past } = store.getState();
  for (let i = 1; i <= 3; i++) rename(store, `turn ${i}`);
  // The past holds the first model, the snapshot, turn 1 and turn 2. Cutting behind the snapshot
  // leaves two steps, so the next undo would give the snapshot.
  store.getState().squashUndoSince(model);
  expect(store.getState().past).toMatchObject([...past, { model }]);

  // After 60 more renames the snapshot is no longer among the 50 steps kept and cannot be found
  // there. The past handed over supplies the earlier steps, and the snapshot is put behind them.
  for (let i = 1; i <= 60; i++) rename(store, `long turn ${i}`);
  store.getState().squashUndoSince(model, past);
  store.getState().undo();
  expect(store.getState().model).toBe(model);
  expect(store.getState().past).toEqual(past);
});

test('what was chosen without a step outlasts Undo and Redo', () => {
  const store = linkedStore({ settings: { engine: 'dd' } });
  const { setNetworkSettings, switchEngineMode, clearAllEngineOverrides, ...act } = store.getState();
  setNetworkSettings({ engine: 'particle' }, 'weather');
  rename(store, 'other');
  // These choices come after the rename, so undo brings back a model that lacks them, and they
  // have to be carried over to it.
  switchEngineMode('tpx+');
  clearAllEngineOverrides();
  act.setOpensOn('model');
  act.toggleNodeTypes();
  act.setAnalysesView({ search: 'risk' });
  act.setDbnSettings('road', { overTimeNodes: ['slip'] });
  const chosen = () => {
    const { model, particle, showNodeTypes } = store.getState();
    const { settings, view, analysesView, networks } = model;
    return {
      particle,
      showNodeTypes,
      settings,
      view,
      analysesView,
      of: networks.map(({ settings, dbn }) => [settings, dbn]),
    };
  };
  const expected = chosen();
  // Makes sure that the choices took effect, as comparing untouched defaults would prove nothing.
  expect(expected).toMatchObject({ particle: true, view: { opensOn: 'model', showNodeTypes: true } });
  for (const name of ['undo', 'undo', 'redo', 'redo'] as const) {
    act[name]();
    expect(chosen(), name).toEqual(expected);
  }
});

test('all that is typed into a field of a data table is one step, which leaves the model alone', () => {
  const table = { id: 't', name: 'Pumps', columns: ['a'], rows: [['1']] };
  const store = linkedStore({ dataTables: [table] });
  const { setDraft, endStep, undo, redo } = store.getState();
  const { model } = store.getState();
  const type = (text: string) => setDraft({ table: 't' }, { ...table, rows: [[text]] }, true);
  const cell = () => (draftAt(store.getState().drafts, { table: 't' }) as DataTable | undefined)?.rows[0][0];
  // Both texts run together into one step. After `endStep` the text 234 begins another, so the
  // first undo gives 23 and the second removes the draft.
  for (const text of ['2', '23']) type(text);
  endStep();
  type('234');
  undo();
  expect(cell()).toBe('23');
  undo();
  expect([cell(), store.getState().past]).toEqual([undefined, []]);
  expect(store.getState()).toMatchObject({ model, dirty: false });
  redo();
  expect(cell()).toBe('23');
});

test('an edit of a data table that was saved leaves the model with one undo, whatever came between', () => {
  const before = { id: 't', name: 'Pumps', columns: ['a'], rows: [['1']] };
  const store = linkedStore({ dataTables: [before] });
  const { setDraft, endStep, putDataTable, undo, redo } = store.getState();
  // The name, the saved cell and the cell of the draft, which is undefined while there is no
  // draft.
  const state = () => {
    const { model, drafts } = store.getState();
    const edited = draftAt(drafts, { table: 't' }) as DataTable | undefined;
    return [model.name, model.dataTables![0].rows[0][0], edited?.rows[0][0]];
  };
  const edited = { ...before, rows: [['2']] };
  setDraft({ table: 't' }, edited, true);
  endStep();
  rename(store, 'named');
  putDataTable(edited, { readers: [], draft: edited });
  expect(state()).toEqual(['named', '2', undefined]);
  // One undo takes back the saved table and the name given before it, and the typed 2 returns as a
  // draft. The next undo removes that draft.
  undo();
  expect(state()).toEqual([undefined, '1', '2']);
  undo();
  expect(state()).toEqual([undefined, '1', undefined]);
  // Two redos suffice for typing, renaming and saving, since the last two came back as one step.
  redo();
  redo();
  expect(state()).toEqual(['named', '2', undefined]);
});
