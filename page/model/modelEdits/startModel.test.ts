/*
 * Covers the ways into a model: starting an empty one, opening another, switching the working mode
 * and beginning from an entry of the gallery. Much of it is about what must not survive a change
 * of model, and about when an update counts as something to save or to undo.
 */
import { expect, test } from 'vitest';
import { startingModel } from '../store/storeModelHelpers';
import { linkedStore } from '../store/testing/storeFixture';

test('a new model leaves nothing of the old one behind', () => {
  const store = linkedStore();
  // These fields lie beside the model in the store, so exchanging the model alone would leave them
  // as they are.
  store.setState({
    fileName: 'old.cmpx',
    saveTarget: { kind: 'desktop', path: '/old.cmpx' },
    dirty: true,
    netViewports: { net: { x: 1, y: 1, zoom: 1 } },
    cardPositions: { npt: { x: 1, y: 1 } },
  });
  store.getState().setObservation('rain', 'No');
  expect(store.getState().newModel()).toBe(true);
  expect(store.getState()).toMatchObject({
    model: { networks: [{ id: 'net' }], dataSets: [{ id: 'Case 1' }] },
    activeNetworkId: 'net',
    particle: true,
    fileName: null,
    saveTarget: null,
    dirty: false,
    netViewports: {},
    cardPositions: {},
    past: [],
    remembered: { results: {}, answers: {} },
  });
});

test('no window, mark or request still names a node of the model before', () => {
  // Both ways of exchanging the model are tried, newModel and setModel, each on a store of its
  // own.
  for (const isOpened of [false, true]) {
    const store = linkedStore();
    const state = store.getState();
    state.openNotes({ kind: 'node', networkId: 'road', nodeId: 'slip' });
    state.setRoutingDialogNetwork('road');
    state.setDiagnosticsDialogNetwork('road');
    state.setSettingsOpen('network', 'road');
    state.setSharpenOpen(true, { network: 'road', node: 'slip' });
    state.openConstructDialog(null, { replaceEmpty: 'road' });
    state.openRollUp(['road']);
    state.setMapTrace({ edges: [], cards: ['road'] });
    state.focusNetwork('road');
    state.focusNetworks(['road']);
    state.goToNode('road', 'slip');
    state.duplicateNodes(['slip']);
    state.requestNptForm('slip', 'expression');

    if (isOpened) state.setModel(startingModel());
    else state.newModel();
    // The whole state is searched as text, so a leftover id fails the test wherever it sits.
    // Actions don't count, as JSON leaves functions out.
    expect(JSON.stringify(store.getState())).not.toMatch(/road|slip/);
  }
});

test('the working mode is kept with the model, but for using it', () => {
  const store = linkedStore();
  // A function, so that each check reads the store as it is after the latest action.
  const home = () => store.getState().model.view?.home;
  store.getState().setAppMode('analyse');
  // The mode is written into the model silently: there is something to save but nothing to undo.
  expect(store.getState()).toMatchObject({ workspace: 'analyses', dirty: true, past: [] });
  expect(home()).toBe('analyse');
  store.getState().setAppMode('use');
  expect(store.getState().usageMode).toBe('use');
  // Mode "use" returns before it touches the model's view, so the mode stored earlier remains.
  expect(home()).toBe('analyse');
  store.getState().setAppMode('build');
  expect(store.getState().usageMode).toBe('build');
  // Building is the default and is stored by leaving `home` out.
  expect(home()).toBeUndefined();
});

test('a new learning analysis begins with its gallery and nothing to save', () => {
  const store = linkedStore();
  // Setting the mode writes `home` into the model and marks it as changed; startNewModel takes
  // that mark away again afterwards.
  store.getState().startNewModel('analyse');
  expect(store.getState()).toMatchObject({
    dirty: false,
    dialog: { kind: 'gallery', family: 'Learn from data' },
    galleryMode: 'newModel',
  });
});

test('an analysis that is chosen in the gallery reads the data that were opened for it', () => {
  const store = linkedStore();
  store.getState().openGallery(null, 'newModel');
  store.getState().setSeedForAnalysis(true);
  // The entry first opens its dialog and closes the gallery last. The mark that the opened data
  // are meant for it must outlast that closing.
  store.getState().startGalleryEntry({ label: 'Normal', action: { kind: 'generated', construct: 'normal' } });
  expect(store.getState()).toMatchObject({ dialog: null, seedForAnalysis: true });
});

test('an entry of the gallery takes over the empty network of a new model', () => {
  const store = linkedStore();
  const causal = { label: 'Causal network', action: { kind: 'network', networkKind: 'causal' } } as const;
  const fit = {
    label: 'Normal',
    action: { kind: 'generated', construct: 'distributionFit', preset: 'normal' },
  } as const;
  // The new model has a single network without nodes, "net", and the gallery is in mode
  // "newModel". Both are needed for an entry to take that network over.
  store.getState().startNewModel();
  store.getState().startGalleryEntry(fit);
  expect(store.getState()).toMatchObject({
    dialog: null,
    constructDialog: { init: { construct: 'distributionFit', preset: 'normal', replaceEmpty: 'net' } },
  });
  // The first entry only opened a dialog, so "net" is still empty and is reused again. It keeps
  // its id and takes the kind and the label of the entry.
  store.getState().startGalleryEntry(causal);
  expect(store.getState().model.networks).toMatchObject([
    { id: 'net', kind: 'causal', name: 'Causal network' },
  ]);

  // Opened without the mode "newModel", the gallery adds a network, although "net" is still
  // without nodes.
  store.getState().openGallery();
  store.getState().startGalleryEntry(causal);
  expect(store.getState().model.networks).toMatchObject([{ id: 'net' }, { kind: 'causal' }]);
});
