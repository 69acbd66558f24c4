/*
 * Checks that layouts of the map and of a canvas can be saved and restored, and which changes
 * count as undo steps. Positions are read afresh from the store after each action.
 */
import { expect, test } from 'vitest';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

const at = (x: number) => ({ x, y: 0 });

test('the map is placed in one step, and its saved layout leaves newer networks alone', () => {
  const store = linkedStore({
    groups: [{ id: 'g', label: 'G', members: ['road'] }],
    annotations: [{ id: 'n', position: at(0) }],
  });
  const state = store.getState();
  const positions = () => store.getState().model.networks.map(({ mapPosition }) => mapPosition?.x);
  // A network, a group and a note move together, yet `past` grows by one step only.
  state.setMapPositions({ weather: at(1) }, { g: at(2) }, { n: at(3) });
  expect(store.getState()).toMatchObject({
    model: { groups: [{ mapPosition: at(2) }], annotations: [{ position: at(3) }] },
    past: { length: 1 },
  });
  state.saveModelLayout({ ...at(5), zoom: 2 });
  // Saving again without a viewport must not lose the one saved just before.
  state.saveModelLayout();
  expect(store.getState().model.mapSavedViewport).toEqual({ ...at(5), zoom: 2 });
  // Road had no place when the layout was saved, so restoring moves weather back to 1 and leaves
  // road at 9.
  state.setMapPositions({ weather: at(8), road: at(9) });
  state.restoreModelLayout();
  expect(positions()).toEqual([1, 9]);
});

test('a canvas layout is saved and restored, a node without a place at the corner', () => {
  const { networks, ...model } = linkedModel();
  const [rain, wet] = networks[0].nodes;
  const store = storeWith({
    ...model,
    networks: [{ ...networks[0], nodes: [{ ...rain, graphics: undefined }, wet] }, networks[1]],
  });
  const state = store.getState();
  const positions = () =>
    store.getState().model.networks[0].nodes.map((node) => node.graphics?.graph?.position);
  // Rain has no graphics here, so 0, 0 is saved for it.
  state.saveLayout();
  state.setNodePositions({ rain: at(7), wet: at(8) });
  expect(positions()).toEqual([at(7), at(8)]);
  state.restoreLayout();
  expect(positions()).toEqual([at(0), at(250)]);
  const steps = store.getState().past.length;
  // Everything is in its saved place already, so no further step is added.
  state.restoreLayout();
  expect(store.getState().past).toHaveLength(steps);
});
