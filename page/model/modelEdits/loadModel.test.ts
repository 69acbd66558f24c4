/*
 * Tests for putting a model into the store, either as new content of the one that is open or as an
 * opened file. They check what happens to the user's place, the history, waiting runs and the
 * results kept for other engines. The later tests load models in older or faulty forms and compare
 * what the store then holds with the corrected form. Several go on to build the model for saving,
 * to see what would reach a file.
 */
import { expect, test } from 'vitest';
import type { Case, Model } from '../../../common/document/documentTypes';
import { parseModelText } from '../document/readModelText';
import { isAnalysisStale } from '../store/analysisStaleness';
import { calculationInputs } from '../store/fingerprints';
import { storeUpdates } from '../store/guardedUpdate';
import { linkedModel, linkedStore, result } from '../store/testing/storeFixture';

/**
 * The values are set here so that these results can be told from those of the fixture.
 */
const particleResults = [
  result('weather', 'rain'),
  result('weather', 'wet'),
  result('road', 'wet'),
  result('road', 'slip'),
].map((each) => ({ ...each, resultValues: [{ label: 'Yes', value: 1 }] }));

test('the same model with new content keeps the user’s place, an opened file never does', () => {
  const store = linkedStore();
  // This edit goes through the guarded update to get an entry in the history. The place is then
  // set directly, which adds none.
  storeUpdates(store).guardedUpdate(({ model }) => ({ model: { ...model, name: 'edited' } }));
  store.setState({ activeNetworkId: 'road', selectedNodeId: 'slip', activeCaseId: 'Case 2' });

  const calculated = { ...store.getState().model, name: 'calculated' };
  // With the same model id and no second argument this is new content for the open model: network,
  // selection and history stay.
  expect(store.getState().setModel(calculated)).toBe(true);
  expect(store.getState()).toMatchObject({ activeNetworkId: 'road', selectedNodeId: 'slip', dirty: true });
  expect(store.getState().past).toHaveLength(1);

  // The id is still the same, but the second argument marks an opened file, so place, history and
  // the unsaved state all start again.
  expect(store.getState().setModel(linkedModel(), { name: 'older copy.cmpx' })).toBe(true);
  expect(store.getState()).toMatchObject({
    activeNetworkId: 'weather',
    activeCaseId: 'Case 1',
    selectedNodeId: null,
    dirty: false,
    past: [],
  });
});

test('runs that wait go into the history of their own model only', () => {
  const store = linkedStore();
  const run = { at: '2024-01-01T00:00:00Z', source: 'Calculate' };
  store.getState().setModel(linkedModel({ id: 'another' }));
  store.setState({ pendingRuns: [run] });
  // A run that still waits is already part of what would be saved, although the open model does
  // not list it yet.
  expect(store.getState().buildSaveModel().runHistory).toEqual([run]);
  // Setting the same model again moves the waiting run into its history. Further down a model with
  // another id is set, and the run must not end up in that one.
  store.getState().setModel(store.getState().model);
  expect(store.getState()).toMatchObject({ pendingRuns: [], model: { runHistory: [run] } });
  store.setState({ pendingRuns: [run] });
  store.getState().setModel(linkedModel());
  expect(store.getState().model.runHistory).toBeUndefined();
});

test('a file’s results of other engines are kept, shown by a change of engine, and saved again', () => {
  const store = linkedStore();
  const model = linkedModel({ settings: { engine: 'particle' } });
  // These results lie beside the current ones. Since the model's engine is 'particle', opening it
  // must bring those under 'tpx' to the front, with their `ess`.
  const older = { tpx: { results: particleResults, ess: 500 } };
  model.dataSets = model.dataSets.map((each): Case => ({ ...each, engineResults: older }));
  store.getState().setModel(model, {});

  const shown = () => store.getState().model.dataSets[0];
  expect(shown()).toMatchObject({ results: particleResults, engine: 'particle', ess: 500 });
  expect(shown()).not.toHaveProperty('engineResults');

  // The change of engine swaps the two sets: the results that were current in the file show again,
  // and the particle ones are kept aside until saving puts them back under 'tpx'.
  store.getState().switchEngineMode('dd');
  expect(shown()).toMatchObject({ results: linkedModel().dataSets[0].results, engine: 'dd' });
  expect(shown()).not.toHaveProperty('ess');
  expect(store.getState().buildSaveModel().dataSets[0].engineResults).toMatchObject({
    tpx: { results: particleResults, ess: 500 },
  });

  const { settings } = store.getState().model;
  const setSettings = (changed: Model['settings']) =>
    storeUpdates(store).guardedUpdate((state) => ({ model: { ...state.model, settings: changed } }));
  // Without saved results nothing has to be added, and the open model itself is returned instead
  // of a copy.
  setSettings({ ...settings, saveResults: false });
  expect(store.getState().buildSaveModel()).toBe(store.getState().model);
  // `settings` was read before the last change, so results are saved again. The changed particle
  // count no longer fits the results kept aside, and they are left out.
  setSettings({ ...settings, particle: { count: 9 } });
  expect(store.getState().buildSaveModel().dataSets[0]).not.toHaveProperty('engineResults');
});

test('a kept grid of an older file gets its frame, and the figures beside it stay current', () => {
  const model = linkedModel({ id: 'older', settings: { engine: 'particle' } });
  const [, wet] = model.networks[0].nodes;
  // The kept grid has no parents recorded, as in older files. Opening is expected to add 'rain'
  // from the node's links.
  wet.configuration.table = {
    type: 'Expression',
    expressions: ['rain'],
    manualStash: {
      probabilities: [
        [1, 0],
        [0, 1],
      ],
    } as never,
  };
  // The inputs are taken before the grid gets its frame, and are stored with both the results and
  // the analysis. If adding the frame changed them, the analysis would count as stale and the
  // results would not be shown.
  const inputs = calculationInputs(model, 'Case 1');
  model.dataSets[0].engineResults = { tpx: { results: particleResults, ...inputs } };
  model.analyses = [
    {
      id: 'a',
      kind: 'dependency',
      title: 'A',
      scope: { networkId: 'weather', dataSetId: 'Case 1' },
      settings: {},
      computedAt: '2024-01-01T00:00:00.000Z',
      provenance: inputs,
    },
  ];
  const store = linkedStore();
  store.getState().setModel(parseModelText(JSON.stringify({ model })), {});

  const open = store.getState().model;
  expect(open.networks[0].nodes[1].configuration.table!.manualStash!.parents).toMatchObject([{ id: 'rain' }]);
  expect(isAnalysisStale(open, open.analyses![0])).toBe(false);
  expect(open.dataSets[0].results).toEqual(particleResults);
});

test('older forms are put right and missing positions filled', () => {
  const store = linkedStore();
  // The kind is expected to become 'factorModel', and `dataShare` and `refineTarget` to disappear,
  // while the particle count stays.
  const model = linkedModel({
    id: 'older',
    constructs: [{ id: 'construct1', kind: 'mvnFactor', group: '', spec: {}, dataShare: true }] as never,
    settings: { particle: { count: 500, refineTarget: 1 } },
  });
  for (const network of model.networks) {
    // An empty name is to be filled from the id, and the network's own particle seed is to be
    // dropped.
    network.name = '';
    network.settings = { particle: { seed: 3 } };
    // Without graphics no node has a position, so the layout has to give one to each of them.
    for (const node of network.nodes) delete node.graphics;
  }
  store.getState().setModel(model);
  const open = store.getState().model;
  expect(open.constructs).toEqual([{ id: 'construct1', kind: 'factorModel', group: '', spec: {} }]);
  expect(open.settings).toEqual({ particle: { count: 500 } });
  expect(open.networks[1]).toMatchObject({ id: 'road', name: 'road', settings: {} });
  expect(open.networks.flatMap(({ nodes }) => nodes).every(({ graphics }) => graphics?.graph?.position)).toBe(
    true,
  );
});

test('a name of a linked value that nothing gives is put right, and the model then counts as changed', () => {
  const store = linkedStore();
  const model = linkedModel({ id: 'older' });
  model.links![0].type = 'Mean';
  // Nothing gives 'dynamic_Damp', while the link into 'wet' gives 'dynamic_Wet'. Only the name may
  // be replaced, and '+ 1' must stay.
  model.networks[1].nodes[0].configuration.table = { type: 'Expression', expressions: ['dynamic_Damp + 1'] };
  store.getState().setModel(model);
  // The repair changed the formula, so the model counts as unsaved right after loading, and the
  // old and new names are listed for the user.
  expect(store.getState()).toMatchObject({
    dirty: true,
    openRepairs: [{ networkId: 'road', nodeId: 'wet', from: 'dynamic_Damp', to: 'dynamic_Wet' }],
  });
  const [wet] = store.getState().model.networks[1].nodes;
  expect(wet.configuration.table?.expressions).toEqual(['dynamic_Wet + 1']);
});
