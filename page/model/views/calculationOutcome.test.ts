/*
 * Checks what the store keeps after calculations: errors and their counters, errors by case, the
 * engine choice and the notes on runs. Each test drives the actions of a fresh store and reads the
 * state afterwards, often also whether the model became dirty or gained an undo step.
 */
import { expect, test } from 'vitest';
import type { RunRecord } from '../../../common/document/resultTypes';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

test('an error is told each time, and takes what belongs to it along when it goes', () => {
  const store = linkedStore();
  const { setCalcError, setCalcErrorRestartable, setRefusedFinding } = store.getState();
  setCalcError('No memory');
  // The same text again still raises the nonce, here to 2, so a repeated error can be noticed.
  setCalcError('No memory');
  setCalcErrorRestartable(true);
  setRefusedFinding({ dataSet: 'Case 1', network: 'road', node: 'wet', message: 'Impossible' });
  setCalcError(null);
  expect(store.getState()).toMatchObject({
    calcError: null,
    calcErrorNonce: 2,
    calcErrorRestartable: false,
    refusedFinding: null,
  });
});

test('a run tells only of its own cases', () => {
  const store = linkedStore();
  store.setState({ caseCalcErrors: { b: 'old', c: 'old' } });
  // Case a failed and gets its text, b ran without an error and loses its old one, and c was not
  // in the run, so it keeps its own.
  store.getState().applyCaseCalcOutcome(['a', 'b'], { a: 'new' });
  expect(store.getState().caseCalcErrors).toEqual({ a: 'new', c: 'old' });
});

test('the particle engine joins every network when the model says so', () => {
  const store = linkedStore({ settings: { engine: 'dd', particle: { crossNetwork: 'combineAll' } } });
  store.getState().switchEngine(true);
  expect(store.getState().model.settings?.particle).toMatchObject({ forceFullJoin: true });
  // The time is filed under the engine in force after the switch.
  store.getState().setLastCalcMs(120);
  expect(store.getState().engineCalcMs).toEqual({ 'tpx+': 120 });
});

test('without engines of their own all networks need calculating, and nothing changes when none had one', () => {
  const { networks, ...model } = linkedModel();
  const [weather, road] = networks;
  const store = storeWith({
    ...model,
    networks: [
      { ...weather, settings: { engine: 'particle' } },
      { ...road, settings: { engine: 'dd', iterations: 5 } },
    ],
  });
  store.getState().clearAllEngineOverrides();
  const cleared = store.getState();
  // Weather had nothing but an engine, so its settings vanish altogether; road keeps its
  // iterations.
  expect(cleared.model.networks.map(({ settings }) => settings)).toEqual([undefined, { iterations: 5 }]);
  expect(cleared.model.dataSets[0].results).toEqual([]);
  // The change has to be saved, but it adds no undo step.
  expect(cleared).toMatchObject({ dirty: true, past: [] });
  cleared.clearAllEngineOverrides();
  // Identity, not equality: the second call returns before any update, so the state object is
  // still the same.
  expect(store.getState()).toBe(cleared);
});

test('a note on a run finds the queued record first, then the stored one', () => {
  const run = (at: string): RunRecord => ({ at, source: 'Calculate', action: 'a1' });
  const store = linkedStore({ runHistory: [run('1')] });
  const { annotateRunAction, queueRun } = store.getState();
  // Nothing is queued yet, so the note reaches the stored record.
  annotateRunAction('a1', { ms: 5 });
  queueRun(run('2'));
  // Both records now bear the action a1; the queued one takes the 7 and the stored one keeps its
  // 5.
  annotateRunAction('a1', { ms: 7 });
  // No record has this action, so nothing changes.
  annotateRunAction('another', { ms: 9 });
  const { model, pendingRuns, dirty, past } = store.getState();
  expect([model.runHistory, pendingRuns]).toEqual([[{ ...run('1'), ms: 5 }], [{ ...run('2'), ms: 7 }]]);
  expect([dirty, past]).toEqual([false, []]);
});
