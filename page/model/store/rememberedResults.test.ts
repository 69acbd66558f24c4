/*
 * Checks when remembered results come back into a case as its findings change, and when they have
 * to stay away. Of the helpers only `observe` tries to restore, so the tests take a finding out
 * and enter it again to see what happens. The last ones turn to renamed ids and to whether an
 * engine's answer still fits the open model.
 */
import { expect, test } from 'vitest';
import type { Model, Observation } from '../../../common/document/documentTypes';
import { answerStillFits } from './calculationContext';
import { storeUpdates } from './guardedUpdate';
import { clearCaseDownstreamResults } from './invalidation';
import { restoreRememberedResults } from './rememberedResults';
import { renamedCaseState, renamedNetworkState } from './storeIdRenames';
import { linkedStore, type TestStore } from './testing/storeFixture';

/** Enters findings on a network as the actions do. */
function observe(store: TestStore, networkId: string, observations: Observation[]) {
  storeUpdates(store).findingsUpdate((state) => {
    // The list replaces what the network had in Case 1, so an empty one takes its findings away.
    // Those of other networks stay.
    const dataSets = state.model.dataSets.map((each) =>
      each.id === 'Case 1'
        ? {
            ...each,
            observations: [
              ...each.observations.filter(({ network }) => network !== networkId),
              ...observations,
            ],
          }
        : each,
    );
    // Clearing goes first, as it removes what the new findings spoil. Restoring then fills the
    // cleared model from `state`, which is the store as it was before this update.
    const cleared = clearCaseDownstreamResults({ ...state.model, dataSets }, networkId, 'Case 1');
    return { model: restoreRememberedResults(cleared, 'Case 1', state) };
  });
}

function change(store: TestStore, changed: (model: Model) => Partial<Model>) {
  storeUpdates(store).guardedUpdate(({ model }) => ({ model: { ...model, ...changed(model) } }));
}

const calculated = (store: TestStore) => {
  const results = store.getState().model.dataSets[0].results;
  return ['weather', 'road'].filter((id) => results.some(({ network }) => network === id));
};

/**
 * Part of the findings that the remembered results rest on, unlike `slip`: without `rain` they go,
 * with it they are expected back.
 */
const rain: Observation = { network: 'weather', node: 'rain', entries: [{ value: 'Yes' }] };
const slip: Observation = { network: 'road', node: 'slip', entries: [{ value: 'Yes' }] };

function rememberingStore() {
  const store = linkedStore();
  store.getState().rememberCalcSnapshot(['Case 1']);
  return store;
}

test('results come back with the findings, sources first', () => {
  const store = rememberingStore();
  observe(store, 'road', [slip]);
  expect(calculated(store)).toEqual(['weather']);
  // The look-up covers the active network alone, and `slip` belongs to road, which becomes active
  // on the next line.
  expect(store.getState().staleResultFor('slip')).toBeNull();
  store.setState({ activeNetworkId: 'road' });
  expect(store.getState().marginalsFor('slip')).toBeNull();
  expect(store.getState().staleMarginalsFor('slip')).toHaveLength(2);

  // After these two calls road has its remembered findings again, but weather lacks `rain`. Road
  // is calculated from weather, so it has to wait for its source.
  observe(store, 'weather', []);
  observe(store, 'road', []);
  expect(calculated(store)).toEqual([]);
  observe(store, 'weather', [rain]);
  expect(calculated(store)).toEqual(['weather', 'road']);
  expect(store.getState().marginalsFor('slip')).toHaveLength(2);
});

const changesOfTheCalculation: [what: string, changed: (model: Model) => Partial<Model>][] = [
  ['settings', ({ settings }) => ({ settings: { ...settings, sampleSizeRanked: 9 } })],
  ['links', ({ links }) => ({ links: links!.map((link) => ({ ...link, type: 'Mean' })) })],
  [
    'interventions',
    ({ dataSets }) => ({
      dataSets: dataSets.map((each) => ({
        ...each,
        interventions: [{ network: 'road', node: 'wet', state: 'No' }],
      })),
    }),
  ],
];

// The findings end up as they were remembered, so only the change made before can keep the results
// away.
test.each(changesOfTheCalculation)('they stay away after a change of %s', (_what, changed) => {
  const store = rememberingStore();
  change(store, changed);
  observe(store, 'weather', []);
  observe(store, 'weather', [rain]);
  expect(calculated(store)).toEqual([]);
});

test('they stay away when the engine is another one or the network was edited', () => {
  const store = rememberingStore();
  store.setState({ particle: true });
  observe(store, 'weather', []);
  observe(store, 'weather', [rain]);
  expect(calculated(store)).toEqual([]);

  // Back to the first engine, so that the edited network alone is the reason in this half.
  store.setState({ particle: false });
  change(store, ({ networks: [weather, road] }) => ({
    networks: [{ ...weather, settings: { iterations: 9 } }, road],
  }));
  observe(store, 'weather', []);
  observe(store, 'weather', [rain]);
  expect(calculated(store)).toEqual([]);
});

test('they follow a network and a case to another id', () => {
  const store = rememberingStore();
  observe(store, 'road', [slip]);
  const state = store.getState();
  const network = renamedNetworkState(state, 'road', 'street');
  expect(network.resultSnapshots!['Case 1'].map((each) => each.network)).toEqual([
    'weather',
    'weather',
    'street',
    'street',
  ]);
  expect(Object.keys(network.resultSigs!['Case 1'])).toEqual(['weather', 'street']);
  expect(JSON.parse(network.snapshotFp!['Case 1'].context).links[0].targetNetwork).toBe('street');
  expect(renamedCaseState(state, 'Case 1', 'Base')).toMatchObject({
    activeCaseId: 'Base',
    resultSigs: { Base: {} },
  });
});

test('an answer of the engine fits only the model that it was asked for', () => {
  const store = linkedStore();
  const sent = store.getState().model;
  change(store, () => ({ about: 'A text changes no figure.' }));
  expect(answerStillFits(sent, store.getState().model)).toBe(true);

  observe(store, 'road', [slip]);
  const open = store.getState().model;
  expect(answerStillFits(sent, open)).toBe(false);
  // The new finding is in Case 1, so an answer asked for Case 2 alone is not touched by it.
  expect(answerStillFits(sent, open, { caseIds: ['Case 2'] })).toBe(true);
  // Both models start from `sent` and not from `open`, so each differs in one thing: the id, or
  // the missing cases.
  expect(answerStillFits(sent, { ...sent, id: 'another' })).toBe(false);
  expect(answerStillFits(sent, { ...sent, dataSets: [] })).toBe(false);
});
