/*
 * Checks through the store which results survive a change of calculation settings, and what such a
 * change leaves in the undo history and the log. Most tests start from two networks, "weather" and
 * "road", that already have results, call a settings action and then ask `calculated` which
 * networks still have some. Others look at `past` and `dirty` to tell real edits from changes that
 * are ignored or meant for the session only.
 */
import { expect, test } from 'vitest';
import type { Model, ModelSettings, Node } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore, storeWith, type TestStore } from '../store/testing/storeFixture';

/** The networks that still have results in the first case. */
function calculated(store: TestStore) {
  // A network has a result for each of several nodes, so the set reduces them to one id each. Ids
  // keep the order of their first result, which the expected lists depend on.
  return [...new Set(store.getState().model.dataSets[0].results.map(({ network }) => network))];
}

/** "Weather" with a simulated node; "Road" without. */
function simulatedModel(simulationConvergence?: number, settings?: ModelSettings): Model {
  // Without links neither network rests on the other, so a loss of results shows what the setting
  // itself affects.
  const model = linkedModel({ links: [] });
  const [weather, road] = model.networks;
  // Left undefined, the convergence is not set by the node, and the one of the model applies.
  const level: Node = {
    id: 'level',
    name: 'Level',
    configuration: { type: 'ContinuousInterval', simulated: true, simulationConvergence },
  };
  return { ...model, networks: [{ ...weather, settings, nodes: [...weather.nodes, level] }, road] };
}

/** "Road" with a table that is an expression. */
function expressionModel(): Model {
  const model = linkedModel({ links: [] });
  model.networks[1].nodes[1].configuration.table = { type: 'Expression', expressions: ['wet'] };
  return model;
}

// Each row gives a label, the patch, the model and the networks that keep their results. A value
// set closer by wins: with 5 iterations of its own, "weather" is not touched when the model goes
// to 9.
test.each<[string, Partial<ModelSettings>, Model, string[]]>([
  ['iterations', { iterations: 9 }, simulatedModel(), ['road']],
  [
    'iterations that the network sets itself',
    { iterations: 9 },
    simulatedModel(0.1, { iterations: 5 }),
    ['weather', 'road'],
  ],
  [
    'a convergence that each node sets itself',
    { convergence: 0.5 },
    simulatedModel(0.1),
    ['weather', 'road'],
  ],
  ['the samples of ranked nodes', { sampleSizeRanked: 9 }, expressionModel(), ['weather']],
  ['what is no calculation setting', { notes: 'x' }, simulatedModel(), ['weather', 'road']],
])('results after a change of %s', (_, patch, model, left) => {
  const store = storeWith(model);
  store.getState().setModelSettings(patch);
  expect(calculated(store)).toEqual(left);
  expect(store.getState().past).toHaveLength(1);
  // The same patch again changes no value, so it must not add a second undo step.
  store.getState().setModelSettings(patch);
  expect(store.getState().past).toHaveLength(1);
});

test('a network loses its settings with the last one, and its results with each change', () => {
  const store = linkedStore();
  const { setNetworkSettings } = store.getState();
  setNetworkSettings({ engine: 'particle' }, 'road');
  expect(calculated(store)).toEqual(['weather']);
  expect(store.getState().modLog.road[0].text).toBe('Simulation settings changed for Road');
  // Undefined removes the engine, and as that was the only setting, the whole `settings` member
  // has to go rather than stay as an empty object.
  setNetworkSettings({ engine: undefined }, 'road');
  expect(store.getState().model.networks[1]).not.toHaveProperty('settings');
});

test('a dynamic network is never put on the engine that cannot calculate it', () => {
  const { networks, ...model } = linkedModel();
  const store = storeWith({ ...model, networks: [{ ...networks[0], kind: 'dynamic' }, networks[1]] });
  // No network is named, so this goes to the active one, which is the dynamic network here. An
  // empty `past` shows that the change was refused before any update.
  store.getState().setNetworkSettings({ engine: 'dd' });
  expect(store.getState().past).toEqual([]);
});

test('a precision for this session is nothing to save', () => {
  const store = linkedStore();
  store.getState().setSessionPrecision('refineTarget', 0.05);
  expect(store.getState()).toMatchObject({
    dirty: false,
    past: [],
    model: { settings: { particle: { refineTarget: 0.05 } } },
  });
  // Without a value the precision is removed, and `particle`, now empty, goes with it; what is
  // left is what the fixture began with.
  store.getState().setSessionPrecision('refineTarget');
  expect(store.getState().model.settings).toEqual({ engine: 'dd' });
});

test('another sampling takes only what was sampled, and it comes back with the old one', () => {
  const model = linkedModel({ settings: { engine: 'particle' }, links: [] });
  // Only the results of "weather" are marked as exact, so a new particle count should leave them
  // and take those of "road". Both networks get diagnostics to show that these go along with the
  // results.
  const dataSets = model.dataSets.map((each) => ({
    ...each,
    results: each.results.map((result) =>
      result.network === 'weather' ? { ...result, summaryStatistics: { exact: true } } : result,
    ),
    diagnostics: { weather: {}, road: {} },
  }));
  const store = storeWith({ ...model, dataSets });
  store.getState().setModelSettings({ particle: { count: 5000 } }, 'More particles');
  expect(calculated(store)).toEqual(['weather']);
  expect(store.getState().model.dataSets[0].diagnostics).toEqual({ weather: {} });
  expect(store.getState().modLog).toMatchObject({ road: [{ text: 'More particles' }] });
  expect(store.getState().modLog).not.toHaveProperty('weather');
  store.getState().undo();
  expect(calculated(store)).toEqual(['weather', 'road']);
  store.getState().setModelSettings({ particle: { count: 5000 } });
  // The model began without a count, so results that return at 1000 show that 1000 is treated the
  // same as no count given.
  store.getState().setModelSettings({ particle: { count: 1000 } });
  expect(calculated(store)).toEqual(['weather', 'road']);
});

test('forgotten results do not come back', () => {
  const store = linkedStore();
  store.getState().forgetResults('Engine restarted');
  expect(calculated(store)).toEqual([]);
  expect(store.getState()).toMatchObject({ past: [], modLog: { road: [{ text: 'Engine restarted' }] } });
  // Setting a finding and clearing it again leads back to the same inputs, which could bring old
  // results back; after `forgetResults` it must not.
  store.getState().setObservation('wet', 'Yes', 'Case 1', 'road');
  store.getState().clearObservation('wet', 'Case 1', 'road');
  expect(calculated(store)).toEqual([]);
  // The forgotten values can still be had as stale ones.
  expect(store.getState().staleResultFor('rain')?.resultValues).toHaveLength(2);
});

test('notes written letter by letter, and the way of a slider, are one step to undo', () => {
  const store = linkedStore();
  const { setModelSettings, undo } = store.getState();
  for (const notes of ['S', 'Se', 'See']) setModelSettings({ notes });
  expect(store.getState().model.settings?.notes).toBe('See');
  for (const convergence of [0.005, 0.002, 0.001]) setModelSettings({ convergence });
  // Six calls make two steps: three for the notes merge into one, and three for the convergence
  // into another.
  expect(store.getState().past).toHaveLength(2);
  undo();
  undo();
  expect(store.getState().model.settings?.notes).toBeUndefined();
});
