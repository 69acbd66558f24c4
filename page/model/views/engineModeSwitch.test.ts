/*
 * Checks that switching the engine mode swaps the results shown and rewrites the engine settings.
 * Both tests switch back and forth on a linked store, because what matters is what remains after
 * leaving a mode and returning to it.
 */
import { expect, test } from 'vitest';
import { storeUpdates } from '../store/guardedUpdate';
import { linkedStore } from '../store/testing/storeFixture';

test('each engine keeps its results as long as nothing they rest on changes', () => {
  const store = linkedStore();
  const shown = () => store.getState().model.dataSets.map(({ results }) => results.length);
  store.getState().switchEngineMode('tpx');
  expect(shown()).toEqual([0, 0]);
  expect(store.getState()).toMatchObject({ particle: true, dirty: true, past: [] });
  store.getState().switchEngineMode('dd');
  expect(shown()).toEqual([4, 4]);

  // The intervention is set while the other mode is in use. Back in 'dd', the untouched first data
  // set has its 4 results again, and the changed second one has none.
  store.getState().switchEngineMode('tpx');
  storeUpdates(store).findingsUpdate(({ model }) => ({
    model: {
      ...model,
      dataSets: model.dataSets.map((each, i) =>
        i ? { ...each, interventions: [{ node: 'wet', state: 'No' }] } : each,
      ),
    },
  }));
  store.getState().switchEngineMode('dd');
  expect(shown()).toEqual([4, 0]);
});

test('joining every network is a setting of the particle engine that leaves with its mode', () => {
  const store = linkedStore({ settings: { engine: 'dd', particle: { crossNetwork: 'passResults' } } });
  const settings = () => store.getState().model.settings;
  store.getState().switchEngineMode('tpx');
  expect(settings()).toEqual({ engine: 'particle', particle: { crossNetwork: 'passResults' } });
  // 'tpx+' replaces 'passResults' by 'combineAll' and adds the forced join; going to 'dd' then
  // removes the whole `particle` part.
  store.getState().switchEngineMode('tpx+');
  expect(settings()?.particle).toEqual({ crossNetwork: 'combineAll', forceFullJoin: true });
  store.getState().switchEngineMode('dd');
  expect(settings()).toEqual({ engine: 'dd' });
});
