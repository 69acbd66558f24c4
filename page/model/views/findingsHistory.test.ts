/*
 * Drives the one shared model store through building and then using a model, and checks that undo
 * and redo of findings stop at the moment when use began. `beforeEach` resets model, history and
 * mode, since the store outlives a test.
 */
import { beforeEach, expect, test } from 'vitest';
import { useModelStore } from '../store/modelStore';
import { linkedModel } from '../store/testing/storeFixture';
import { redoFindings, undoFindings } from './findingsHistory';

const store = useModelStore.getState;
const observe = (state: string) => store().setObservation('rain', state, 'Case 1', 'weather');
const seen = () => store().model.dataSets[0].observations.map(({ entries }) => entries[0]?.value);

beforeEach(() => {
  const model = linkedModel();
  for (const each of model.dataSets) each.observations = [];
  useModelStore.setState({ model, past: [], future: [], usageMode: 'build', activeNetworkId: 'weather' });
});

test('while a model is used, undo and redo go through the findings since then and touch nothing that was built', () => {
  observe('No');
  store().addNode();
  store().deleteNodes(['wet']);
  store().undo();
  const built = store().model.networks;
  store().setUsageMode('use');
  // The undone deletion of 'wet' is still the next redo, but it was there when use began, so
  // nothing may happen.
  redoFindings();
  expect(store().model.networks).toBe(built);

  observe('Yes');
  store().clearObservation('rain', 'Case 1', 'weather');
  undoFindings();
  expect(seen()).toEqual(['Yes']);
  // More undos than there are findings since then: the surplus ones do nothing, and 'No', observed
  // while building, stays.
  for (let i = 0; i < 4; i++) undoFindings();
  expect(seen()).toEqual(['No']);
  for (let i = 0; i < 4; i++) redoFindings();
  expect(seen()).toEqual([]);
  expect(store().model.networks).toBe(built);
});
