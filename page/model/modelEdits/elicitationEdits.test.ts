/*
 * Runs the elicitation actions on the node "slip" of the linked store and checks what happens to
 * its probability table, its results and the record of answers. A call to `setElicitation` hands
 * over a record and, if wanted, something to write as the table: a grid, an expression or one
 * expression per partition. With null in that place only the record changes. The other tests
 * follow a record into the archive and back, and check what is let through while a calculation
 * runs.
 */
import { expect, test } from 'vitest';
import type { ElicitationAnswer } from '../../../common/document/tableTypes';
import { defaultElicitation } from '../elicitation/elicitationRecord';
import { linkedStore, type TestStore } from '../store/testing/storeFixture';

/**
 * The grid that "slip" has in the fixture, before anything is elicited. Each column adds up to 1,
 * as 0.75 and 0.25 do.
 */
const TYPED = [
  [0.75, 0.75],
  [0.25, 0.25],
];
const FITTED = [
  [0.9, 0.2],
  [0.1, 0.8],
];

/** The record of "slip", whose parent is "wet", and what the store then holds. */
function elicited(store: TestStore, answers: ElicitationAnswer[] = []) {
  const road = store.getState().model.networks[1];
  return { ...defaultElicitation(road, road.nodes[1]), answers };
}
const tableOf = (store: TestStore) => store.getState().model.networks[1].nodes[1].configuration.table!;
/**
 * Counts the results of the first case; a written table clears some of them, a record alone does
 * not.
 */
const resultsLeft = (store: TestStore) => store.getState().model.dataSets[0].results.length;

test('a record alone leaves the table and its results; nothing takes it away again', () => {
  const store = linkedStore();
  const before = tableOf(store);
  const record = elicited(store, [
    { id: 'a1', role: 'baseline', config: {}, typical: 5, low10: 7, high10: 4 },
  ]);
  // The bounds are given on the wrong sides of the typical value, 7 below and 4 above 5. Each is
  // moved to it, so that low10 ≤ typical ≤ high10 holds in the stored record.
  store.getState().setElicitation('slip', record, null, 'road');
  const [answer] = tableOf(store).elicitation!.answers;
  expect(answer).toMatchObject({ low10: 5, typical: 5, high10: 5 });
  // All four results are still there and the log is empty, so a record without a table does not
  // count as a change of the model's figures.
  expect([resultsLeft(store), store.getState().modLog]).toEqual([4, {}]);
  store.getState().setElicitation('slip', null, null, 'road');
  expect(tableOf(store)).toEqual(before);
});

test('the grid that the user typed outlasts every elicited table', () => {
  const store = linkedStore();
  const { setElicitation } = store.getState();
  setElicitation('slip', elicited(store), { manual: FITTED }, 'road');
  // `compiled` notes the kind and content of what was written, so its text has to match the stored
  // grid exactly.
  expect(tableOf(store)).toMatchObject({
    type: 'Manual',
    probabilities: FITTED,
    elicitation: { compiled: `manual:${JSON.stringify(FITTED)}` },
  });
  expect(store.getState().modLog.road[0].text).toBe('Table elicited: Slip');
  setElicitation(
    'slip',
    elicited(store),
    {
      manual: [
        [1, 0],
        [0, 1],
      ],
    },
    'road',
  );
  setElicitation('slip', elicited(store), { compiled: 'wet' }, 'road');
  // Two grids and an expression were written since, but the stash still holds the grid from before
  // the first of them. Had a later write filled it again, FITTED or the second grid would come
  // back.
  store.getState().restoreManualStash('slip', 'road');
  expect(tableOf(store).probabilities).toEqual(TYPED);
});

test('an expression keeps the grid that it gives, and the same again clears nothing', () => {
  const store = linkedStore();
  const write = { compiled: 'wet', grid: FITTED };
  store.getState().setElicitation('slip', elicited(store), write, 'road');
  const { dataSets } = store.getState().model;
  // The expression is wrapped in Arithmetic, while the given grid is stored with it as already
  // compiled. Two of the four results are gone.
  expect([resultsLeft(store), tableOf(store)]).toMatchObject([
    2,
    { type: 'Expression', expressions: ['Arithmetic(wet)'], probabilities: FITTED, nptCompiled: true },
  ]);
  // The same write a second time changes nothing: the results stay as they were and the log keeps
  // its single entry.
  store.getState().setElicitation('slip', elicited(store), write, 'road');
  expect(store.getState().model.dataSets).toEqual(dataSets);
  expect(store.getState().modLog.road).toHaveLength(1);
});

test('one expression for each partition', () => {
  const store = linkedStore();
  const partitioned = { partitions: ['wet'], expressions: ['Normal(0, 1)', '2'] };
  store.getState().setElicitation('slip', elicited(store), { partitioned }, 'road');
  // The bare "2" becomes Arithmetic(2), while the distribution stays as it is. `compiled` is made
  // from this written form, not from the input, and its JSON text depends on `partitions` coming
  // first.
  const written = { partitions: ['wet'], expressions: ['Normal(0, 1)', 'Arithmetic(2)'] };
  expect(tableOf(store)).toMatchObject({
    type: 'Partitioned',
    ...written,
    elicitation: { compiled: `partitioned:${JSON.stringify(written)}` },
  });
});

test('removed answers can be put back as long as their node is there', () => {
  const store = linkedStore();
  const state = store.getState();
  const record = elicited(store, [{ id: 'a1', role: 'baseline', config: {} }]);
  state.setElicitation('slip', record, null, 'road');
  state.removeElicitation('road', 'slip');
  // Removal does two things: it archives the record and excludes the node from the plan. Restoring
  // has to reverse both.
  expect(store.getState().model).toMatchObject({
    elicitationArchive: [{ node: 'slip', why: 'removed' }],
    networks: [{}, { elicitationPlan: { exclude: ['slip'] } }],
  });
  state.restoreArchivedElicitation('road', 'slip');
  expect(tableOf(store).elicitation).toEqual(record);
  expect(store.getState().model).toMatchObject({
    elicitationArchive: [],
    networks: [{}, { elicitationPlan: { exclude: [] } }],
  });
  state.removeElicitation('road', 'slip');
  // A new record for an excluded node takes it off the list as well, without a restore from the
  // archive.
  state.setElicitation('slip', record, null, 'road');
  expect(store.getState().model.networks[1].elicitationPlan?.exclude, 'asked again').toEqual([]);
  // `deleteNodes` is given no network, so "road" is made active first.
  state.setActiveNetwork('road');
  state.deleteNodes(['slip']);
  const { model } = store.getState();
  state.restoreArchivedElicitation('road', 'slip');
  // The same object, not just an equal one: with its node gone, the restore must not update the
  // model at all.
  expect(store.getState().model).toBe(model);
});

test('what an expert says during a calculation is kept; a table waits for its end', () => {
  const store = linkedStore();
  // Stands for a calculation that did not start by itself.
  store.setState({ calculating: true, calcIsAuto: false });
  const before = tableOf(store).probabilities;
  const record = elicited(store, [{ id: 'a1', role: 'baseline', config: {}, source: 'typed' }]);
  store.getState().setElicitation('slip', record, null, 'road');
  expect(tableOf(store).elicitation).toEqual(record);
  // The record comes with a grid this time, so the table must keep its old probabilities while the
  // calculation runs.
  store.getState().setElicitation('slip', record, { manual: FITTED }, 'road');
  expect(tableOf(store).probabilities).toEqual(before);
  store.getState().removeElicitation('road', 'slip');
  // Removal writes no table either, so it goes through during the calculation and the record
  // reaches the archive.
  expect(store.getState().model.elicitationArchive).toMatchObject([{ elicitation: record }]);
});

test('answers read off a table never take the place of those that an expert gave', () => {
  const store = linkedStore();
  const { setElicitation, replaceElicitation, removeElicitation, restoreArchivedElicitation } =
    store.getState();
  const given = elicited(store, [{ id: 'a1', role: 'baseline', config: { wet: 'False' }, source: 'typed' }]);
  // Differs from the given record in one point: its answer has no `source`. Id and configuration
  // are the same, so only that can tell them apart.
  const computed = elicited(store, [{ id: 'a1', role: 'baseline', config: { wet: 'False' } }]);
  setElicitation('slip', given, null, 'road');
  replaceElicitation('slip', computed, { manual: FITTED }, 'road');
  removeElicitation('road', 'slip');
  restoreArchivedElicitation('road', 'slip');
  // Although the computed record was the last one set, removing and restoring brings back the
  // typed one.
  expect(tableOf(store).elicitation).toEqual(given);
});
