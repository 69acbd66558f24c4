/*
 * Runs the link actions on a small model with a Weather and a Road network, and checks the links,
 * the log and the number of undo steps after them. Several cases make a call that must change
 * nothing, and show it by an unchanged history or the same model object.
 */
import { expect, test } from 'vitest';
import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore, storeWith, yesNoNode } from '../store/testing/storeFixture';

const WET: NetworkLink = {
  sourceNetwork: 'weather',
  sourceNode: 'wet',
  targetNetwork: 'road',
  targetNode: 'wet',
};

/**
 * The logged texts, one list for each entry of the log.
 */
const lines = (store: ReturnType<typeof linkedStore>) =>
  Object.values(store.getState().modLog).map((log) => log.map(({ text }) => text));

test('a change of a link clears what it feeds, and says why', () => {
  const store = linkedStore();
  store.getState().setCrossLinkSummary(WET, 'percentile', 90);
  const { model, past } = store.getState();
  expect(model.links).toEqual([
    { ...WET, type: 'UpperPercentile', summaryStat: 'percentile', percentile: 90 },
  ]);
  // One number for each case: the change of a link reaches all of them, not just the active one.
  expect(model.dataSets.map(({ results }) => results.length)).toEqual([2, 2]);
  expect(lines(store)).toEqual([['Link now passes percentile 90']]);
  expect(past).toHaveLength(1);

  // What the percentile needed, its statistic and its number, has to vanish when the link passes a
  // state.
  store.getState().setCrossLinkType(WET, 'State', 'Yes');
  expect(store.getState().model.links).toEqual([{ ...WET, type: 'State', passState: 'Yes' }]);
  // With no state given the link keeps Yes. Nothing differs then, so no third undo step appears.
  store.getState().setCrossLinkType(WET, 'State');
  expect(store.getState().past).toHaveLength(2);
});

test('links are added once, and removed at every step', () => {
  const store = linkedStore({ links: [{ ...WET, type: 'Mean', step: 1 }] });
  const { addCrossLink, removeCrossLink, removeCrossLinks } = store.getState();
  // Refused: the same ends are already joined at step 1, and the step doesn't make it another
  // link.
  addCrossLink({ ...WET, step: 2 });
  expect(store.getState().past).toHaveLength(0);
  // Another target node makes it a new link. It names no type and takes Mean from the link that
  // leaves the same node for the same network.
  addCrossLink({ ...WET, targetNode: 'slip', step: 2 });
  // As its sibling at the other step.
  expect(store.getState().model.links![1].type).toBe('Mean');
  removeCrossLinks([]);
  // Named without a step, the link at step 1 is meant as well. The one into slip stays.
  removeCrossLink(WET);
  expect(store.getState().model.links).toHaveLength(1);
  expect(lines(store)[0]).toEqual(['Link added into Road', 'Link removed into Road']);
});

test('the reader of a passed value follows what its link passes', () => {
  const { networks, ...rest } = linkedModel({ links: [] });
  const reader = yesNoNode('wet', 'Wet road');
  // No link gives the name dynamic_old. Once the link passes a mean, the expression has to read
  // dynamic_Wet, after the source and not after the reader's own name, Wet road.
  reader.configuration.table = { type: 'Expression', expressions: ['dynamic_old * 2'] };
  const store = storeWith({ ...rest, networks: [networks[0], { ...networks[1], nodes: [reader] }] });
  store.getState().addCrossLink({ ...WET, type: 'Mean' });
  const { model } = store.getState();
  expect(model.networks[1].nodes[0].configuration.table!.expressions).toEqual(['dynamic_Wet * 2']);
});

test('a link moves only to a step that it may have', () => {
  const { networks, ...rest } = linkedModel();
  // Marks a node as an input or output of its network without changing the fixture's own object.
  const shown = (role: 'input' | 'output', node = yesNoNode('wet', 'Wet')) => ({
    ...node,
    configuration: { ...node.configuration, [role]: true },
  });
  const model: Model = {
    ...rest,
    networks: [
      { ...networks[0], kind: 'dynamic', dbn: { horizon: 5 }, nodes: [shown('output')], links: [] },
      { ...networks[1], nodes: [shown('input')], links: [] },
    ],
  };
  const store = storeWith(model);
  const { model: before } = store.getState();
  // The horizon is 5, so step 6 is refused and the model stays the same object, while step 5 is
  // taken.
  store.getState().setCrossLinkStep(WET, 6);
  expect(store.getState().model).toBe(before);
  store.getState().setCrossLinkStep(WET, 5);
  expect(store.getState().model.links).toEqual([{ ...WET, step: 5 }]);
  store.getState().setCrossLinkStep(WET);
  expect(store.getState().model.links).toEqual([WET]);
  expect(lines(store)[0]).toEqual(['Link now reads step 5', 'Link now reads the last step']);
});
