/*
 * Runs store actions on dynamic networks and reads the state again, to check how their answers are
 * stored, matched to cases and carried through edits. An answer lies in two places, in
 * `dbnResults` for display and in the network inside the model, and the tests look at both.
 * Whether it still counts depends on what the network reads in a case, so edits elsewhere can
 * outdate it while a new id does not. The state is fetched anew after actions, because they put a
 * new model in the store.
 */
import { expect, test, vi } from 'vitest';
import type { Network } from '../../../common/document/documentTypes';
import { hasCurrentAnswer } from '../basis/resultBases';
import { timeTableColumns } from '../document/timeTable';
import { linkedModel, linkedStore, storeWith, yesNoNode } from '../store/testing/storeFixture';

const ANSWER = { steps: 2, subgraph: { nodes: [], links: [] }, observations: [] };

/** "Weather" feeds "tank", which runs over three steps; "road" reads how full it is. */
function tankStore() {
  const model = linkedModel();
  const tank: Network = {
    id: 'tank',
    name: 'Tank',
    kind: 'dynamic',
    nodes: [yesNoNode('rain', 'Rain'), yesNoNode('full', 'Full')],
    links: [],
    dbn: { horizon: 3 },
  };
  const links = [
    { sourceNetwork: 'weather', sourceNode: 'rain', targetNetwork: 'tank', targetNode: 'rain' },
    { sourceNetwork: 'tank', sourceNode: 'full', targetNetwork: 'road', targetNode: 'wet' },
  ];
  // Both cases start without observations and results, so the tank reads the same in them and one
  // answer can fit both until a test sets them apart.
  const store = storeWith({
    ...model,
    networks: [...model.networks, tank],
    links,
    dataSets: model.dataSets.map((each) => ({ ...each, observations: [], results: [] })),
    settings: { engine: 'particle' },
  });
  // One flag per case, in the order of the data sets: [true, false] means that Case 1 has a
  // current answer and Case 2 has none. The tank is at index 2, behind the two networks of the
  // linked model.
  const isCurrent = () => {
    const { model: now } = store.getState();
    return now.dataSets.map((each) => hasCurrentAnswer(now, now.networks[2], each));
  };
  return { store, isCurrent };
}

test('an answer is stored whole beside the model and reduced in it, without a step to undo', () => {
  // The stored entry takes its `at` from the clock, so the clock has to stand still for the exact
  // 1000 below.
  vi.useFakeTimers({ now: 1000 });
  const { store } = tankStore();
  const { setDbnResult } = store.getState();
  setDbnResult('tank', ANSWER, 'key');
  const { dbnResults, model, past } = store.getState();
  expect(dbnResults.tank).toMatchObject({ result: ANSWER, key: 'key', at: 1000 });
  expect(model.networks[2].dbnResult).toMatchObject({ result: { steps: 2 }, key: 'key', at: 1000 });
  expect(past).toEqual([]);
  vi.useRealTimers();
});

test('an answer counts in each case as long as that gives the network the same to read', () => {
  const { store, isCurrent } = tankStore();
  const { setDbnResult, setDbnCaseResults, setObservation, clearObservation, changeNodeId } =
    store.getState();
  setDbnResult('tank', { steps: 3 });
  expect(isCurrent()).toEqual([true, true]);
  // The observation is in "weather", yet it reaches the tank through the link between their "rain"
  // nodes, so the answer of 3 steps no longer fits Case 2.
  setObservation('rain', 'Yes', 'Case 2', 'weather');
  expect(isCurrent()).toEqual([true, false]);
  setDbnCaseResults('tank', { 'Case 2': { result: { steps: 33 }, key: '' } });
  expect(isCurrent()).toEqual([true, true]);
  // Case 1 is still the active one, so the answer given for Case 2 must not replace the one on
  // display.
  expect(store.getState().dbnResults.tank.result.steps).toBe(3);
  changeNodeId('full', 'level', 'tank');
  expect(isCurrent()).toEqual([true, true]);
  // The other case's answer is its own again.
  clearObservation('rain', 'Case 2', 'weather');
  expect(isCurrent()).toEqual([true, true]);
  // Without its observation Case 2 reads the same as Case 1 again, so it shows the answer with 3
  // steps and not the 33 calculated for the observed rain.
  store.getState().setActiveCase('Case 2');
  expect(store.getState().dbnResults.tank.result.steps).toBe(3);
  // The horizon is part of what an answer was calculated from, so a change from 3 to 4 outdates it
  // in both cases.
  store.getState().setDbnSettings('tank', { horizon: 4 });
  expect(isCurrent()).toEqual([false, false]);
});

test('a new answer for one case leaves others theirs, and a file opens with that of its first case', () => {
  const { store, isCurrent } = tankStore();
  const { setDbnResult, setDbnCaseResults, setObservation, setDbnSettings } = store.getState();
  setObservation('rain', 'Yes', 'Case 2', 'weather');
  setDbnCaseResults('tank', {
    'Case 1': { result: { steps: 3 }, key: '' },
    'Case 2': { result: { steps: 33 }, key: '' },
  });
  setDbnSettings('tank', { horizon: 4 });
  // Stored for the active Case 1. Case 2 keeps its 33, outdated as it is, because its observation
  // gives it another basis; an answer that the new one also fitted would have been dropped in
  // favour of it.
  setDbnResult('tank', { steps: 4 });
  expect(isCurrent()).toEqual([true, false]);
  store.getState().setActiveCase('Case 2');
  expect(store.getState().dbnResults.tank.result.steps).toBe(33);
  const saved = store.getState().buildSaveModel();
  // The last run was that of the other case.
  saved.networks[2].dbnResult = saved.networks[2].dbnCaseResults!['Case 2'];
  // Opening has to choose by case: `dbnResult` now holds 33 from Case 2, but Case 1 is active
  // afterwards and must show its own 4.
  store.getState().setModel(saved, {});
  expect(store.getState()).toMatchObject({
    activeCaseId: 'Case 1',
    dbnResults: { tank: { result: { steps: 4 } } },
  });
});

test('a node that is called otherwise keeps its column of the time table, and the answer', () => {
  const network = (id: string): Network => ({
    id,
    name: id,
    kind: 'dynamic',
    nodes: [yesNoNode('wet', 'Wet'), yesNoNode('slip', 'Slip')],
    links: [],
    dbn: { tableId: 'days' },
  });
  // One column matches a node by its id, "wet", and the other by its name, "Slip". Both networks
  // read this table, so the column names cannot simply follow a rename in one of them.
  const dataTables = [{ id: 'days', name: 'Days', columns: ['wet', 'Slip'], rows: [['Yes', 'No']] }];
  const store = storeWith(
    linkedModel({ networks: [network('north'), network('south')], links: [], dataTables }),
  );
  const { setDbnResult, changeNodeId, renameNode } = store.getState();
  setDbnResult('north', { steps: 1 });
  // Maps node ids to column names for each network. Each call also checks that the answer of
  // "north" is still current, so the renames before it are tested for both.
  const columns = () => {
    const { model } = store.getState();
    expect(hasCurrentAnswer(model, model.networks[0], model.dataSets[0])).toBe(true);
    return model.networks.map((each) => Object.fromEntries(timeTableColumns(each, model.dataTables![0])));
  };
  changeNodeId('wet', 'damp', 'north');
  renameNode('damp', 'Damp', 'north');
  renameNode('slip', 'Fall', 'north');
  changeNodeId('slip', 'fall', 'north');
  expect(columns()).toEqual([
    { damp: 'wet', fall: 'Slip' },
    { wet: 'wet', slip: 'Slip' },
  ]);
  // Now the names and ids of both change places.
  renameNode('damp', 'Slip', 'north');
  changeNodeId('damp', 'slip', 'north');
  changeNodeId('fall', 'wet', 'north');
  // Matching afresh by id would pair "wet" with "wet". The nodes must keep the columns they had
  // before the swap, so the pairs are crossed.
  expect(columns()[0]).toEqual({ slip: 'wet', wet: 'Slip' });
});

test('a network becomes dynamic with a time table, and stays so while it reads earlier steps', () => {
  const store = linkedStore();
  const { setNetworkKind, setLinkLags, deleteLink, setDbnSettings, setDbnStepIndex } = store.getState();
  setNetworkKind('weather', 'dynamic');
  const { networks, dataTables } = store.getState().model;
  expect(dataTables).toMatchObject([{ name: 'Weather time table', columns: [], rows: [] }]);
  expect(networks[0]).toMatchObject({
    settings: { engine: 'particle' },
    dbn: { tableId: dataTables![0].id },
  });
  // A member given as undefined is taken out, so the network lets go of its time table and just
  // the horizon is left.
  setDbnSettings('weather', { horizon: 4, tableId: undefined });
  expect(store.getState().model.networks[0].dbn).toEqual({ horizon: 4 });

  // A link from "rain" to itself with lag 1 reads the step before. While it exists, the change to
  // standard returns without doing anything.
  setLinkLags('rain', 'rain', [1]);
  setNetworkKind('weather', 'standard');
  expect(store.getState().model.networks[0].kind).toBe('dynamic');
  deleteLink('rain', 'rain');
  setNetworkKind('weather', 'standard');
  // Standard is stored as the absence of `kind`, not as a value.
  expect(store.getState().model.networks[0]).not.toHaveProperty('kind');

  // The index is rounded down and held at 0 or above: 2.7 gives 2 and -1 gives 0.
  setDbnStepIndex('weather', 2.7);
  setDbnStepIndex('road', -1);
  expect(store.getState().dbnStepIndex).toEqual({ weather: 2, road: 0 });
});

test('the answer shown follows the network through undo, redo and its deletion', () => {
  const model = linkedModel();
  // Set before the store is made, so it is no step that undo could take back.
  model.networks[1].kind = 'dynamic';
  const store = storeWith(model);
  const nodesShown = () => Object.keys(store.getState().dbnResults.road?.result.nodes ?? {});
  const { setDbnResult, changeNodeId, deleteNetwork, undo, redo } = store.getState();
  setDbnResult('road', { steps: 1, nodes: { slip: { mean: [1] } } });
  changeNodeId('slip', 'fall', 'road');
  expect(nodesShown()).toEqual(['fall']);
  // Storing the answer made no step, so this takes back the new id alone; the answer stays and its
  // node is called "slip" again.
  undo();
  expect(nodesShown()).toEqual(['slip']);
  redo();
  expect(nodesShown()).toEqual(['fall']);

  deleteNetwork('road');
  // The answer beside the model goes with its network, and the undo below must bring back both,
  // with the id from before the deletion.
  expect(store.getState().dbnResults).toEqual({});
  undo();
  expect(nodesShown()).toEqual(['fall']);
});
