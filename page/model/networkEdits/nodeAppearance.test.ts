/*
 * Checks how views and colours of nodes change through the store, and that taking a setting away
 * leaves the model as it was before.
 */
import { expect, test } from 'vitest';
import { linkedStore } from '../store/testing/storeFixture';

test('the views of nodes go round, starting from what the first one shows', () => {
  const store = linkedStore();
  const views = () => store.getState().model.networks[0].nodes.map(({ chart }) => chart?.view);
  const { cycleNodeView, setNodeView, setShowNodeCharts } = store.getState();
  // An empty list means all nodes. The first shows its chart, so all move on to `data`.
  cycleNodeView([]);
  expect(views()).toEqual(['data', 'data']);
  cycleNodeView(['wet']);
  expect(views()).toEqual(['data', 'compact']);
  setNodeView(['rain'], undefined);
  expect(store.getState().model.networks[0].nodes[0]).not.toHaveProperty('chart');
  // With charts off, a node without a view of its own shows as compact. The next view is therefore
  // `chart`, which also switches charts on again.
  setShowNodeCharts(false);
  cycleNodeView(['rain']);
  expect([views(), store.getState().showNodeCharts]).toEqual([['chart', 'compact'], true]);
});

test('a colour is taken away without a trace, and results stay', () => {
  const store = linkedStore();
  const { model, setNodeBg } = store.getState();
  setNodeBg(['slip'], '#ff0000', 'road');
  expect(store.getState().model.networks[1].nodes[1].graphics).toMatchObject({
    appearance: { backgroundColor: '#ff0000' },
  });
  setNodeBg(['slip'], null, 'road');
  expect(store.getState().model).toEqual(model);
  setNodeBg(['slip'], null, 'road');
  // Setting and removing the colour count; removing it again changes nothing and adds no undo
  // step.
  expect(store.getState().past).toHaveLength(2);
});
