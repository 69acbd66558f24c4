/*
 * Drives the store's actions for findings, constants, do() settings and the causal mark, and
 * checks what they leave in the cases, the modification log and the undo steps. Each test starts
 * from a fresh two-network model, weather and road, in which the node "wet" occurs in both.
 * Results serve as the sign of what an edit reached: an empty list means the case was invalidated,
 * four entries that it still has, or has regained, its results.
 */
import { expect, test } from 'vitest';
import type { Case } from '../../../common/document/documentTypes';
import { linkedModel, storeWith } from '../store/testing/storeFixture';

/**
 * Prepares the fixture for the refusals: "wet" in weather gets a constant "p", and the first node
 * of road becomes an input. Both are changed in place before the store is made.
 */
function observedStore() {
  const model = linkedModel();
  const [weather, road] = model.networks;
  weather.nodes[1].configuration.variables = [{ name: 'p', value: 0.5 }];
  road.nodes[0].configuration.input = true;
  const store = storeWith(model);
  // Reads the state anew at each call, since an edit replaces the case object and an older
  // reference would show the old lists.
  const caseNow = (i = 0) => store.getState().model.dataSets[i];
  const texts = () => store.getState().modLog.weather?.map(({ text }) => text);
  return { store, caseNow, texts };
}

test('a finding clears its case downstream, and undoing it by hand brings the results back', () => {
  const { store, caseNow, texts } = observedStore();
  // Findings have to go through even while a calculation runs, so the whole test runs with this
  // flag set.
  store.setState({ calculating: true });
  const { setObservation, clearObservation } = store.getState();
  setObservation('wet', 'Yes');
  expect(caseNow()).toMatchObject({
    observations: [
      { node: 'rain' },
      { network: 'weather', node: 'wet', entries: [{ value: 'Yes', weight: 1 }] },
    ],
    results: [],
  });
  // The second case was not named, so its results stay.
  expect(caseNow(1).results).toHaveLength(4);

  clearObservation('wet');
  // The observations are again those the results were calculated for, so the results return
  // without a new calculation.
  expect(caseNow().results).toHaveLength(4);
  expect(texts()).toEqual(['Observed: Wet = Yes', 'Observation cleared: Wet']);
  expect(store.getState().past).toHaveLength(2);
});

test('inputs and summaries take no findings', () => {
  const { store, caseNow } = observedStore();
  const { model, setObservation, setSoftObservation, setObservationCensored } = store.getState();
  const table = { type: 'Expression' as const, expressions: ['mean(rain)'] };
  // Changed in place on purpose: the model in the store stays the same object, which the identity
  // check below depends on.
  model.networks[0].nodes[1].configuration.table = table;
  setObservation('wet', 'Yes', undefined, 'road');
  setSoftObservation('wet', [1, 1]);
  // No network has this node, so the lookup falls back to the active network and the edit is
  // refused there.
  setObservationCensored('nobody', { min: 1 });
  store.getState().applyObservationEdits([
    {
      dataSetId: 'Case 1',
      networkId: 'road',
      nodeId: 'wet',
      op: 'set-evidence',
      entries: [{ value: 'Yes' }],
    },
  ]);
  // Identity, not equality: none of the refused edits may write even an equal copy of the model.
  expect(store.getState().model).toBe(model);
  expect(caseNow().observations).toHaveLength(1);
});

test('a hard finding ends the do() setting of its node, a soft one leaves it', () => {
  const { store, caseNow, texts } = observedStore();
  const { setIntervention, setSoftObservation, setObservation, setObservationCensored } = store.getState();
  setIntervention('rain', { state: 'No' });
  expect(caseNow()).toMatchObject({ observations: [], interventions: [{ node: 'rain', state: 'No' }] });
  // Weights go by the position of the states. The first is 0 and drops out, which leaves "Yes"
  // with 0.4.
  setSoftObservation('rain', [0, 0.4]);
  expect(caseNow().observations[0].entries).toEqual([{ value: 'Yes', weight: 0.4 }]);
  // The list is shorter than the states; the missing weight counts as 0, so no entry is left and
  // the finding is cleared.
  setSoftObservation('rain', [0]);
  // A bound of 0 is a real bound and must not be mistaken for an absent one.
  setObservationCensored('rain', { min: 0 });
  expect(caseNow().interventions).toHaveLength(1);
  setObservation('rain', 'Yes');
  expect(caseNow()).toMatchObject({ interventions: [], observations: [{ entries: [{ value: 'Yes' }] }] });
  expect(texts()).toEqual([
    'Intervention (do): Rain = No',
    'Soft observation set: Rain',
    'Observation cleared: Rain',
    'Censored observation: Rain ≥0',
    'Observed: Rain = Yes',
  ]);
});

test('edits of several cases are one step, and touch only what they name', () => {
  const { store, caseNow } = observedStore();
  const finding = (node: string, network?: string) => ({ network, node, entries: [{ value: 'No' }] });
  const constant = { ...finding('wet', 'weather'), constantName: 'p' };
  const { model } = store.getState();
  // Covers each kind of match: a finding without a network, one of the same node in the other
  // network, a constant of that node, and a finding beside a do() setting.
  const observed: Case = {
    ...caseNow(),
    observations: [finding('wet'), finding('wet', 'road'), constant, finding('rain', 'weather')],
    interventions: [{ network: 'weather', node: 'rain', state: 'No' }],
  };
  store.setState({ model: { ...model, dataSets: [observed, caseNow(1)] } });
  const edit = { dataSetId: 'Case 1', networkId: 'weather' };
  // Rain is set twice, and the later "Yes" has to win. The last edit names a case that does not
  // exist and is dropped, so road gets no "Data pasted" entry of its own.
  store.getState().applyObservationEdits([
    { ...edit, nodeId: 'wet', op: 'clear-evidence' },
    { ...edit, nodeId: 'rain', op: 'set-evidence', entries: [{ value: 'No' }] },
    { ...edit, nodeId: 'rain', op: 'set-evidence', entries: [{ value: 'Yes' }] },
    { ...edit, dataSetId: 'Case 2', nodeId: 'wet', op: 'set-const', constantName: 'p', value: 0.3 },
    { ...edit, dataSetId: 'Case 9', networkId: 'road', nodeId: 'slip', op: 'clear-evidence' },
  ]);
  // Clearing "wet" in weather takes the record without a network, but neither the one of road nor
  // the constant, which has a key of its own.
  expect(caseNow().observations).toEqual([
    finding('wet', 'road'),
    constant,
    { network: 'weather', node: 'rain', entries: [{ value: 'Yes' }] },
  ]);
  expect(caseNow().interventions).toEqual([]);
  expect(caseNow(1)).toMatchObject({ observations: [{ constantName: 'p' }], results: [] });
  expect(store.getState()).toMatchObject({
    past: [{}],
    modLog: { weather: [{ text: 'Data pasted' }], road: [{ text: 'Upstream change in Weather' }] },
  });

  // The first finding gives no network and is looked up from the active one. Both go in a single
  // step.
  store.getState().clearObservations([
    { dataSetId: 'Case 1', node: 'rain' },
    { dataSetId: 'Case 1', network: 'road', node: 'wet' },
  ]);
  expect(caseNow().observations).toEqual([constant]);
  expect(store.getState().past).toHaveLength(2);
});

test('a network that is causal no more loses its marks and do() settings', () => {
  const { store, caseNow } = observedStore();
  const { setNetworkCausal, addConfounder, setIntervention } = store.getState();
  setNetworkCausal('weather', true);
  addConfounder('weather', 'rain', 'wet', ' ');
  // The same pair with its ends swapped adds no second mark.
  addConfounder('weather', 'wet', 'rain', 'wind');
  expect(store.getState().model.networks[0]).toMatchObject({
    kind: 'causal',
    confounders: [{ a: 'rain', b: 'wet' }],
  });
  setIntervention('rain', { state: 'No' }, 'Case 2');
  setNetworkCausal('weather', false);
  // The members have to be gone altogether, not merely set to undefined.
  expect(store.getState().model.networks[0]).not.toHaveProperty('kind');
  expect(store.getState().model.networks[0]).not.toHaveProperty('confounders');
  expect(caseNow(1).interventions).toEqual([]);
  // The first case had no do() setting, so its results are still there.
  expect(caseNow(0).results).toHaveLength(4);
});

test('results come back only with the same range', () => {
  const { store, caseNow } = observedStore();
  const { setObservationCensored, setModel } = store.getState();
  setObservationCensored('rain', { min: 1 });
  const { model } = store.getState();
  // The second case still has results; they are lent to the first one as if calculated for a range
  // from 1.
  const { results } = model.dataSets[1];
  setModel({ ...model, dataSets: model.dataSets.map((each) => ({ ...each, results, bases: {} })) });
  setObservationCensored('rain', { min: 2 });
  expect(caseNow().results).toEqual([]);
  setObservationCensored('rain', { min: 1 });
  expect(caseNow().results).toHaveLength(4);
});

// The record names no network. With the links removed, only the record itself ties road to
// weather, and clearing it from road still empties all results of the case.
test('a finding of an older file holds in every network with the node, and goes in all', () => {
  const { store, caseNow } = observedStore();
  const { model, clearObservation } = store.getState();
  model.links = [];
  caseNow().observations = [{ node: 'wet', entries: [{ value: 'Yes' }] }];
  clearObservation('wet', undefined, 'road');
  expect(caseNow()).toMatchObject({ observations: [], results: [] });
  expect(caseNow(1).results).toHaveLength(4);
});
