/*
 * Checks that what fields hand over during a calculation waits in `waitingEntries` and reaches the
 * model by a timer once `calculating` is false. Each test stubs the global event before it calls
 * the actions, because the event decides whether a call waits, then ends the calculation and runs
 * the fake timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { linkedStore } from './testing/storeFixture';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** As the browser does while a field hands over its text. */
const inEvent = (event: object) => vi.stubGlobal('event', event);
const leavingField = { target: { tagName: 'INPUT' } };

test('what is typed while a calculation runs comes into the model after its results', () => {
  const store = linkedStore();
  const { changeNodeId, renameNode, changeNetworkId, setNodeStates } = store.getState();
  const road = () => store.getState().model.networks[1];
  store.setState({ calculating: true, activeNetworkId: 'road' });
  inEvent(leavingField);
  changeNodeId('wet', 'damp');
  changeNetworkId('road', 'street');
  // The first new id is still waiting, so the node is addressed as wet again. Of the two ids the
  // later one wins, and the rename that follows still finds its node.
  changeNodeId('wet', 'moist');
  renameNode('wet', 'Moist road');
  setNodeStates('slip', ['Never', 'Often']);
  // With ctrlKey set, or without an event, a call does not wait and is dropped: five entries
  // remain, and slip keeps its name.
  inEvent({ ...leavingField, ctrlKey: true });
  renameNode('slip', 'By a command');
  vi.stubGlobal('event', undefined);
  renameNode('slip', 'By an AI app');
  expect([road().id, store.getState().waitingEntries.length]).toEqual(['road', 5]);

  store.setState({ calculating: false });
  // The end of the calculation alone changes nothing yet; the entries need the timer.
  expect(road().id).toBe('road');
  vi.runAllTimers();
  expect([road().id, road().nodes.map(({ id, name }) => [id, name])]).toEqual([
    'street',
    [
      ['moist', 'Moist road'],
      ['slip', 'Slip'],
    ],
  ]);
  expect(road().nodes[1].configuration.states).toEqual(['Never', 'Often']);
  expect(store.getState().waitingEntries).toEqual([]);
});

test('fields that write one table together each keep what was typed into them', () => {
  const store = linkedStore();
  const { setNodeExpression, setBooleanNpt } = store.getState();
  const tableOf = (i: number) => store.getState().model.networks[1].nodes[i].configuration.table;
  setNodeExpression('wet', ['Normal(10, 4)'], 'road');
  const gate = { fn: 'noisyor' as const, parentIds: ['wet'], probs: { wet: '0.5' }, leak: '0.1' };
  setBooleanNpt('slip', gate, undefined, 'road');
  store.setState({ calculating: true });
  inEvent(leavingField);
  // Each call restates the old value of the part it leaves alone. Only what differs from the table
  // before counts, so -77 and 9.5 both survive, where plain overwriting would end with Normal(10,
  // 9.5).
  setNodeExpression('wet', ['Normal(-77, 4)'], 'road');
  setNodeExpression('wet', ['Normal(10, 9.5)'], 'road');
  setBooleanNpt('slip', { ...gate, probs: { wet: '0.6' } }, undefined, 'road');
  setBooleanNpt('slip', { ...gate, leak: '0.2' }, undefined, 'road');
  store.setState({ calculating: false });
  vi.runAllTimers();
  expect(tableOf(0)!.expressions).toEqual(['Normal(-77, 9.5)']);
  expect(tableOf(1)!.boolean).toEqual({ ...gate, probs: { wet: '0.6' }, leak: '0.2' });
});
