/*
 * Checks how an edit makes calculated results invalid and how the log records the reason. Most
 * tests pass a small model to an invalidation function and compare the returned patch: which
 * results are left in each case, and which lines each network gets. The last test puts such a
 * patch into a store, because pruning reads the model, the log and the active case from there.
 */
import { expect, test } from 'vitest';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import {
  invalidateAllNetworks,
  invalidateIfTableChanged,
  invalidateNetwork,
  invalidateNetworks,
} from './invalidation';
import { appendModLog, type ModificationLog } from './modificationLog';
import { linkedModel, linkedStore, result, yesNoNode } from './testing/storeFixture';

/** Networks a → b → c, each with one node that has a result, in two cases; d feeds a. */
function chain(): Model {
  const ids = ['a', 'b', 'c', 'd'];
  const link = (from: string, to: string): NetworkLink => ({
    sourceNetwork: from,
    sourceNode: `${from}1`,
    targetNetwork: to,
    targetNode: `${to}1`,
  });
  const network = (id: string): Network => ({
    id,
    name: id.toUpperCase(),
    nodes: [yesNoNode(`${id}1`, id)],
    links: [],
  });
  const results = ids.map((id) => result(id, `${id}1`));
  // Without its network, this result is matched by node id alone, so it goes whenever a cleared
  // network contains c1.
  const { network: _, ...untagged } = result('c', 'c1');
  // Nothing feeds d, so its results must outlast an edit of a. The link from a to itself must not
  // give a a second log line.
  return {
    networks: ids.map(network),
    links: [link('a', 'b'), link('b', 'c'), link('d', 'a'), link('a', 'a')],
    dataSets: [
      { id: 'one', observations: [], results, engine: 'dd', arcStrengths: [] },
      { id: 'two', observations: [], results: [results[3], untagged] },
    ],
  };
}

const left = (model: Model) => model.dataSets.map(({ results }) => results.map(({ node }) => node));
const lines = (log: ModificationLog) =>
  Object.fromEntries(Object.entries(log).map(([id, all]) => [id, all.map(({ text }) => text)]));

test('an edit clears its network and all it feeds, in every case, and says why', () => {
  const { model, modLog, caseCalcErrors } = invalidateNetwork({}, chain(), 'a', 'Link added');
  expect(left(model)).toEqual([['d1'], ['d1']]);
  expect(model.dataSets[0]).toMatchObject({ engine: 'dd' });
  expect(model.dataSets[0]).not.toHaveProperty('arcStrengths');
  expect(lines(modLog)).toEqual({
    a: ['Link added'],
    b: ['Upstream change in A'],
    c: ['Upstream change in A'],
  });
  expect(caseCalcErrors).toEqual({});
});

test('several networks get one line each, and their own text before that of an upstream change', () => {
  // The order of the ids matters for c: the line written for a is replaced when b is handled, so
  // it names B. b is itself edited, so it keeps its own text.
  const { model, modLog } = invalidateNetworks({}, chain(), ['a', 'b'], 'Settings changed');
  expect(left(model)).toEqual([['d1'], ['d1']]);
  expect(lines(modLog)).toEqual({
    a: ['Settings changed'],
    b: ['Settings changed'],
    c: ['Upstream change in B'],
  });
});

test('a change of links clears every result of every case', () => {
  const { model, modLog } = invalidateAllNetworks({}, chain(), 'Link removed into C');
  expect(model.dataSets).toEqual([
    { id: 'one', observations: [], results: [] },
    { id: 'two', observations: [], results: [] },
  ]);
  expect(Object.keys(modLog)).toEqual(['a', 'b', 'c', 'd']);
});

test('an editor that writes the same table again clears nothing', () => {
  const model = linkedModel();
  // Finds the network and node by position, and replaces only the given table fields; the results
  // stay as they were.
  const withTable = (table: object): Model => {
    const [weather, road] = model.networks;
    const [rain, wet] = weather.nodes;
    const changed = {
      ...wet,
      configuration: { ...wet.configuration, table: { ...wet.configuration.table, ...table } },
    };
    return { ...model, networks: [{ ...weather, nodes: [rain, changed] }, road] };
  };
  const state = { model, modLog: {} };
  // Neither field is part of the table signature, so the patch holds the model alone and leaves
  // log and errors untouched.
  const otherForm = withTable({ mode: 'boolean', manualEdited: true });
  expect(invalidateIfTableChanged(state, otherForm, 'weather', 'wet', 'Edited')).toEqual({
    model: otherForm,
  });
  // Cell references are part of the signature, so this counts as a change.
  const otherCells = withTable({ cellRefs: { '0,1': 'p' } });
  expect(left(invalidateIfTableChanged(state, otherCells, 'weather', 'wet', 'Edited').model)).toEqual([
    [],
    [],
  ]);
});

test('the log keeps the newest 25 lines, and those of networks that still need calculating', () => {
  // One more than the limit: "edit 1" drops out, "edit 2" to "edit 26" stay.
  const texts = Array.from({ length: 26 }, (_, i) => `edit ${i + 1}`);
  const log = texts.reduce<ModificationLog>((kept, text) => appendModLog(kept, [['a', text]]), {});
  expect(lines(log).a).toEqual(texts.slice(1));
  // With no lines to add, the very same object comes back, not a copy.
  expect(appendModLog(log, [])).toBe(log);

  const store = linkedStore();
  const { model, modLog } = invalidateNetwork({}, store.getState().model, 'road', 'Edited');
  // "weather" still has its results and "gone" names no network of the model, so pruning must drop
  // both for different reasons.
  store.setState({
    model,
    modLog: appendModLog(modLog, [
      ['weather', 'Edited'],
      ['gone', 'Edited'],
    ]),
  });
  store.getState().pruneModLog();
  expect(Object.keys(store.getState().modLog)).toEqual(['road']);
});
