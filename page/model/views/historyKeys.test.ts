/*
 * Checks `undoLastStep` and `redoNextStep` on the shared model store across the change from
 * building to using. While the model is used they go through findings, layouts and table edits
 * made since then, and stop before anything built. Each test sets model, history and mode itself,
 * as the store keeps its state between them.
 */
import { expect, test } from 'vitest';
import { useModelStore } from '../store/modelStore';
import { linkedModel } from '../store/testing/storeFixture';
import { redoNextStep, undoLastStep } from './historyKeys';

const store = useModelStore.getState;
const observe = (state: string) => store().setObservation('rain', state, 'Case 1', 'weather');
const seen = () => store().model.dataSets[0].observations.map(({ entries }) => entries[0]?.value);
const place = () => store().model.networks[0].nodes[0].graphics?.graph?.position;

test('while a model is used, undo and redo go through findings and layouts since then and touch nothing that was built', () => {
  const model = linkedModel();
  for (const each of model.dataSets) each.observations = [];
  useModelStore.setState({ model, past: [], future: [], usageMode: 'build', activeNetworkId: 'weather' });
  observe('No');
  store().addNode();
  store().deleteNodes(['wet']);
  store().undo();
  const built = store().model.networks;
  store().setUsageMode('use');
  // The undone deletion of 'wet' waits as the next redo, but it belongs to the building and must
  // not come back.
  redoNextStep();
  expect(store().model.networks).toBe(built);

  observe('Yes');
  store().setNodePositions({ rain: { x: 700, y: 70 } });
  store().clearObservation('rain', 'Case 1', 'weather');
  // Takes back only the clearing: 'Yes' returns, and the move made before it stays.
  undoLastStep();
  expect([seen(), place()]).toEqual([['Yes'], { x: 700, y: 70 }]);
  for (let i = 0; i < 4; i++) undoLastStep();
  expect(seen()).toEqual(['No']);
  // Compared by content, unlike above: the node was moved and moved back, so the networks need not
  // be the same object.
  expect(store().model.networks).toEqual(built);
  for (let i = 0; i < 4; i++) redoNextStep();
  expect([seen(), place()]).toEqual([[], { x: 700, y: 70 }]);

  store().setUsageMode('build');
  // Back in build mode the same undo reaches past the start of use, and the added node goes too.
  for (let i = 0; i < 4; i++) undoLastStep();
  expect(store().model.networks[0].nodes).toHaveLength(model.networks[0].nodes.length);
});

test('edits of a table that are stored while the model is used open no way back into what was built', async () => {
  const table = { id: 't', name: 'Days', columns: ['rain'], rows: [['1']] };
  const model = { ...linkedModel(), dataTables: [table] };
  useModelStore.setState({ model, past: [], future: [], usageMode: 'build', activeNetworkId: 'weather' });
  store().addNode();
  const built = store().model.networks[0].nodes.length;
  // The draft is begun while building but stored only while using, so the stored step comes after
  // the boundary.
  store().setDraft({ table: 't' }, { ...table, rows: [['4']] });
  store().setUsageMode('use');
  const draft = { ...table, rows: [['4']] };
  store().putDataTable(draft, { readers: [], draft });
  // More undos than steps since use began; the node added while building must survive them.
  for (let i = 0; i < 3; i++) undoLastStep();
  expect(store().model.networks[0].nodes).toHaveLength(built);
});
