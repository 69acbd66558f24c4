/*
 * Tests for the store's edits of learning networks and of the data tables they read. One part
 * makes, rebuilds and converts constructs, using the small subgraph and the construct defined at
 * the top. The other part removes, refills and renames data tables that constructs, dynamic
 * networks or formulas refer to. The tests call store actions and then read the model, and in
 * several cases the history, to see which results, findings and links survive.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { ConstructSubgraph, LearningConstruct } from '../../../common/document/learningTypes';
import { linkedModel, linkedStore, storeWith, yesNoNode } from '../store/testing/storeFixture';

/**
 * 'data' carries the finding and is marked as working, so a network built from this is expected to
 * hide it. 'rate' is a parameter and is expected to be visible and an output.
 */
const SUBGRAPH: ConstructSubgraph = {
  nodes: [yesNoNode('rate', 'Rate'), yesNoNode('data', 'Data', 1)],
  links: [{ parent: 'rate', child: 'data' }],
  observations: [{ node: 'data', entries: [{ value: 'Yes' }] }],
  nodeGroups: [{ label: 'Rates', memberKeys: ['rate', 'data'] }],
  nodeRoles: { rate: { role: 'parameter' }, data: { role: 'likelihood', working: true } },
};

/**
 * This construct stands for a whole network: `network` is set and `group` is not. The row filter
 * is there so that a rebuild can be seen to keep the complete binding and not just the table's id.
 */
const OWNER: LearningConstruct = {
  id: 'construct4',
  kind: 'eventRate',
  network: 'weather',
  group: '',
  spec: {},
  dataTable: { id: 't', rows: { column: 'c', only: ['a'] } },
};

/**
 * Replaces the interventions of each case with one for each listed node of 'weather'.
 */
function withDo(model: Model, nodes: string[]): Model {
  const interventions = nodes.map((node) => ({ network: 'weather', node, state: 'Yes' }));
  return { ...model, dataSets: model.dataSets.map((each) => ({ ...each, interventions })) };
}

/**
 * The name is made from the id, as in "Table t" for 't'. The refusals and formulas below rely on
 * that form.
 */
const table = (id: string) => ({ id, name: `Table ${id}`, columns: ['c'], rows: [['a']] });

test('a new learning network takes the place of the empty one and reads the table it was started from', () => {
  const { networks, ...rest } = linkedModel({ links: [] });
  // The seed is taken only when it has all the columns that the construct looks for. The
  // additional column 'more' must not stand in the way.
  const seed = {
    id: 'seed',
    name: 'Seed',
    columns: ['group', 'events (x)', 'exposure (t)', 'more'],
    rows: [],
  };
  const store = storeWith({
    ...rest,
    networks: [{ ...networks[0], nodes: [], links: [] }, networks[1]],
    dataTables: [seed],
    view: { home: 'analyse' },
  });
  // The dialog asks for 'weather' to be replaced, which may happen only because that network has
  // no nodes.
  store.setState({ constructDialog: { editId: null, init: { replaceEmpty: 'weather' } }, dataSeed: 'seed' });
  const id = store.getState().applyConstruct(SUBGRAPH, 'eventRate', { rows: [] }, 'Failure rate');
  const { model, activeNetworkId, analysePage } = store.getState();
  expect(model.networks.map(({ name, ownedBy }) => [name, ownedBy])).toEqual([
    ['Road', undefined],
    ['Failure rate', 'learning'],
  ]);
  expect(model.constructs).toMatchObject([
    { id, network: activeNetworkId, dataTable: { id: 'seed', map: { exposure: 'exposure (t)' } } },
  ]);
  expect(analysePage).toEqual({ networkId: activeNetworkId, tab: 'results' });
});

test('a rebuilt learning network keeps its id, its table and the links of nodes that it still has', () => {
  const link = (sourceNode: string) => {
    return { sourceNetwork: 'weather', sourceNode, targetNetwork: 'road', targetNode: 'wet' };
  };
  // 'wet' is missing from the new subgraph and 'rate' is part of it, so of two links that leave
  // the same network just the second may survive. The interventions below are chosen in the same
  // way.
  const store = linkedStore({ constructs: [OWNER], links: [link('wet'), link('rate')] });
  store.setState({ model: withDo(store.getState().model, ['wet', 'rate']) });
  // No table is passed, so the construct has to go on with the binding it had.
  expect(store.getState().updateConstruct('construct4', SUBGRAPH, { compact: true })).toBe('construct4');
  const { model, past } = store.getState();
  const [weather] = model.networks;
  expect(
    weather.nodes.map(({ id, configuration, graphics }) => [id, configuration.output, graphics!.visible]),
  ).toEqual([
    ['rate', true, undefined],
    ['data', undefined, false],
  ]);
  expect(model.links).toEqual([link('rate')]);
  expect(model.constructs).toMatchObject([
    {
      id: 'construct4',
      kind: 'eventRate',
      dataTable: OWNER.dataTable,
      spec: { compact: true },
      network: 'weather',
    },
  ]);
  // The data stand in every case, and only those: the finding on the old node is gone.
  const data = [{ network: 'weather', node: 'data', entries: [{ value: 'Yes' }] }];
  expect(model.dataSets.map(({ observations }) => observations)).toEqual([data, data]);
  expect(model.dataSets[0].interventions).toEqual([{ network: 'weather', node: 'rate', state: 'Yes' }]);
  // The state set directly above left no trace in the history, and the rebuild is one step.
  expect(past).toHaveLength(1);
});

test('a construct among other nodes is rebuilt in its place, and findings elsewhere stay', () => {
  const { networks, ...rest } = linkedModel();
  // 'wet' is a child of the construct's node but not in its group, so it must come through the
  // rebuild with its link and its table unchanged.
  const wet = { ...yesNoNode('wet', 'Wet', 1) };
  const model = {
    ...rest,
    networks: [
      { ...networks[0], nodes: [yesNoNode('rate', 'Rate'), wet], links: [{ parent: 'rate', child: 'wet' }] },
      networks[1],
    ],
    nodeGroups: [{ id: 'ngrp-1', network: 'weather', label: 'Rates', members: ['rate'] }],
    constructs: [{ ...OWNER, network: undefined, group: 'ngrp-1' }],
  };
  // The node id is the same as that of a rebuilt node, but in another network. Clearing findings
  // by node id alone would lose this one.
  const elsewhere = { network: 'road', node: 'rate', entries: [{ value: 'Yes' }] };
  model.dataSets = model.dataSets.map((each) => ({ ...each, observations: [elsewhere] }));
  const store = storeWith(model);
  // The construct lies in 'weather', so the rebuild must find its network without relying on the
  // active one.
  store.setState({ activeNetworkId: 'road' });
  store.getState().updateConstruct('construct4', SUBGRAPH, {});
  const { networks: rebuilt, dataSets } = store.getState().model;
  // Identity is compared here, not content: a network that the rebuild does not concern stays the
  // same object.
  expect(rebuilt[1]).toBe(networks[1]);
  expect(rebuilt[0].links).toEqual([
    { parent: 'rate', child: 'data' },
    { parent: 'rate', child: 'wet' },
  ]);
  expect(rebuilt[0].nodes.find(({ id }) => id === 'wet')!.configuration.table).toEqual(
    wet.configuration.table,
  );
  expect(dataSets[0].observations[0]).toEqual(elsewhere);
});

test('a converted network is edited by hand, with the first of many hidden nodes shown', () => {
  const { networks, ...rest } = linkedModel();
  const ids = Array.from({ length: 100 }, (_, i) => `w${i}`);
  const nodes = ids.map((id) => ({ ...yesNoNode(id, id), graphics: { visible: false } }));
  const roles = Object.fromEntries(ids.map((id) => [id, { working: true }]));
  const store = storeWith({
    ...rest,
    networks: [{ ...networks[0], nodes, links: [], ownedBy: 'learning' }, networks[1]],
    constructs: [{ ...OWNER, roles }],
  });
  // Only an explicit false counts as hidden, since showing a node removes the flag instead of
  // setting it to true.
  const hidden = () =>
    store.getState().model.networks[0].nodes.filter(({ graphics }) => graphics!.visible === false).length;
  store.getState().setShowWorkingNodes('weather', true, 10);
  expect(hidden()).toBe(90);
  store.getState().setShowWorkingNodes('weather', false);
  expect(hidden()).toBe(100);
  // Of 100 hidden nodes, 60 stay hidden: a conversion shows only the first 40 when there are very
  // many.
  store.getState().convertConstructToStandard('construct4');
  expect(hidden()).toBe(60);
  expect(store.getState().model.constructs).toEqual([]);
  expect(store.getState().model.networks[0]).not.toHaveProperty('ownedBy');
});

test('a data table stays as long as something reads it', () => {
  const { networks, ...rest } = linkedModel();
  const slip = yesNoNode('slip', 'Slip');
  slip.configuration.table = {
    type: 'Expression',
    expressions: ['AggregateLoss("Table named", "x", wet, "Yes", 1)'],
  };
  // Three tables have a reader, each of another sort: 'time' is read by the dynamic network, 't'
  // by the construct on 'road', and 'named' by the name in the formula. Nothing reads 'free' and
  // 'spare'.
  const store = storeWith({
    ...rest,
    networks: [
      { ...networks[0], kind: 'dynamic', dbn: { tableId: 'time' } },
      { ...networks[1], nodes: [slip], links: [] },
    ],
    constructs: [{ ...OWNER, network: 'road' }],
    dataTables: ['t', 'time', 'named', 'free', 'spare'].map(table),
  });
  // Removing a table answers null when it was done, and otherwise a sentence that names the
  // reading network.
  const { removeDataTable, removeUnusedDataTables, undo } = store.getState();
  expect(['t', 'time', 'named', 'free'].map(removeDataTable)).toEqual([
    '“Table t” is read by Road. Point it at another data set first.',
    '“Table time” is read by Weather. Point it at another data set first.',
    '“Table named” is read by Road. Point it at another data set first.',
    null,
  ]);
  expect(removeUnusedDataTables()).toEqual(['Table spare']);
  // Two steps bring back all five tables: one for 'free' and one for 'spare'. The three refusals
  // therefore added nothing to the history.
  undo();
  undo();
  expect(store.getState().model.dataTables).toHaveLength(5);
});

test('new rows in a data table clear what expressions calculate from it', () => {
  const table = { id: 't', name: 'Losses', columns: ['a'], rows: [['1']] };
  const model = linkedModel({ dataTables: [table] });
  model.networks[1].nodes[1].configuration.table = {
    type: 'Expression',
    expressions: ['AggregateLoss("Losses")'],
  };
  const store = storeWith(model);
  const resultsNow = () => store.getState().model.dataSets[0].results.map(({ network }) => network);
  // Only the origin differs and the rows are equal, so all four results must stay.
  store.getState().putDataTable({ ...table, origin: { kind: 'dialog' } });
  expect(resultsNow()).toHaveLength(4);
  // Changed rows clear the results of 'road', whose formula reads the table, and leave those of
  // 'weather'.
  store.getState().putDataTable({ ...table, rows: [['2']] });
  expect(resultsNow()).toEqual(['weather', 'weather']);
  store.getState().clearObservation('slip', 'Case 1', 'road');
  expect(resultsNow()).toEqual(['weather', 'weather']);
});

test('expressions follow the name of a data table, and their results stay', () => {
  const tables = [table('t'), { ...table('u'), name: 'Sites' }];
  const model = linkedModel({ dataTables: tables });
  const [node] = model.networks[1].nodes;
  // The blank after the bracket must survive the rewriting. In the second formula "Table t" is not
  // the first argument, so it does not name a table and must stay as it is.
  const calls = ['1 + AggregateLoss( "Table t", "n")', 'AggregateCount("Sites", "Table t")'];
  node.configuration.table = { type: 'Partitioned', expressions: calls };
  const store = storeWith(model);
  const { renameDataTable, removeDataTable, undo } = store.getState();
  // The blanks around the name are cut off. What remains is already the name of the other table,
  // so this one becomes 'Sites 2'.
  renameDataTable('t', ' Sites ');
  const { dataTables, networks, dataSets } = store.getState().model;
  expect(dataTables!.map(({ name }) => name)).toEqual(['Sites 2', 'Sites']);
  expect(networks[1].nodes[0].configuration.table!.expressions).toEqual([
    '1 + AggregateLoss( "Sites 2", "n")',
    'AggregateCount("Sites", "Table t")',
  ]);
  expect(dataSets[0].results).toHaveLength(4);
  expect(removeDataTable('t')).toMatch('is read by Road');
  // One step is enough to restore the old names, because the refused removal left no entry.
  undo();
  expect(store.getState().model.dataTables).toEqual(tables);
});
