/*
 * Runs the store actions for networks that the user did not draw against whole store states and
 * reads the model back after each step. The steps within a test build on one another: ids such as
 * `road_2` and the expected counts depend on what earlier calls left behind. Many expectations are
 * partial, and there an empty object only holds a place, so the number and order of entries are
 * checked while their content is not.
 */
import { expect, test } from 'vitest';
import type { Network } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore, result, storeWith, yesNoNode } from '../store/testing/storeFixture';

/**
 * The default node has the id `x` in whichever network is built, so entries can be told apart only
 * by their network id.
 */
function network(id: string, name = id, nodes = [yesNoNode('x', 'X')]): Network {
  return { id, name, nodes, links: [] };
}

test('an analysis puts its network in place, says what holds in it, and drops it', () => {
  const store = linkedStore();
  const { putDerivedNetwork, setDerivedEvidence, dropDerivedNetworks } = store.getState();
  const twin = { ...network('twin'), derivedFrom: { analysisId: 'a' } };
  // The target `other` is overwritten with the id of the network being put, which is why the
  // stored link is expected to end at `twin`.
  const link = { sourceNetwork: 'weather', sourceNode: 'wet', targetNetwork: 'other', targetNode: 'x' };
  putDerivedNetwork(twin, [{ label: 'World A', members: ['x'] }], [link]);
  const renamed = { ...twin, nodes: [yesNoNode('x', 'Renamed')] };
  // Null for groups and links means "leave them", so the group and the link from the first call
  // must still be there beside the renamed network.
  putDerivedNetwork(renamed, null, null);
  expect(store.getState().model).toMatchObject({
    networks: [{}, {}, renamed],
    nodeGroups: [{ id: 'ngrp-1', network: 'twin' }],
    links: [{ targetNetwork: 'road' }, { targetNetwork: 'twin' }],
  });

  // The results are added to a copy, so the model that the store holds is not changed behind its
  // back.
  const calculated = structuredClone(store.getState().model);
  for (const each of calculated.dataSets) each.results.push(result('twin', 'x'));
  store.getState().setModel(calculated);
  // Evidence has to be stored even with this flag up; the flag comes down again before networks
  // are dropped.
  store.setState({ calculating: true });
  setDerivedEvidence('Case 1', 'twin', [{ node: 'x', state: 'Yes' }], [{ node: 'x', value: 2 }]);
  const [first, second] = store.getState().model.dataSets;
  // New observations follow those of other networks, so the last one is the one just set. The
  // state `Yes` becomes a single entry of weight 1.
  expect(first.observations.at(-1)).toEqual({
    network: 'twin',
    node: 'x',
    entries: [{ value: 'Yes', weight: 1 }],
  });
  expect(first.interventions).toEqual([{ network: 'twin', node: 'x', value: 2 }]);
  expect([first.results.length, second.results.length]).toEqual([4, 5]);

  // Making `twin` the active network forces the later drop to choose another one to show.
  store.setState({ calculating: false, activeNetworkId: 'twin' });
  // `weather` is not a generated network, so nothing is left to drop and all three networks stay.
  dropDerivedNetworks(['weather']);
  expect(store.getState().model.networks).toHaveLength(3);
  // Of a mixed list only `twin` goes, and its node group, incoming link and intervention go with
  // it.
  dropDerivedNetworks(['twin', 'weather']);
  expect(store.getState()).toMatchObject({
    activeNetworkId: 'weather',
    model: { networks: [{}, {}], nodeGroups: [], links: [{ targetNetwork: 'road' }] },
  });
  expect(store.getState().model.dataSets[0].interventions).toEqual([]);
});

test('views of a series get their own table or share that of the series, and go back in one step', () => {
  const model = linkedModel({
    dataTables: [{ id: 'data', name: 'Sales', columns: ['month', 'sold'], rows: [['May', '3']] }],
  });
  // The map position (5, 5) is the base for the first view, which is expected 40 further on both
  // axes, at (45, 45).
  model.networks.push({ ...network('2sales', 'Sales'), mapPosition: { x: 5, y: 5 } });
  const store = storeWith(model);
  const built = {
    network: {
      ...network('engine'),
      kind: 'dynamic' as const,
      nodes: [yesNoNode('y', 'y')],
      dbn: { horizon: 2 },
    },
    dataTable: { columns: ['y'], rows: [[1], [null]] },
  };
  const { addSeriesView, backToSeries } = store.getState();
  expect(addSeriesView('nowhere', built)).toBe('');
  expect(addSeriesView('2sales', built)).toBe('net_2sales_dynamic');
  const shared = { tableId: 'data', timeColumn: 'month', valueColumn: 'sold' };
  expect(addSeriesView('2sales', built, shared)).toBe('net_2sales_dynamic_2');
  // Three calls but two undo steps: the one for an unknown series was refused and left no trace.
  expect(store.getState().past).toHaveLength(2);
  const withViews = store.getState().model;
  // Skips the two networks of the fixture and the series itself. The view with the shared table
  // names its node after the value column, `sold` instead of `y`.
  expect(withViews.networks.slice(3)).toMatchObject([
    {
      name: 'Sales (dynamic)',
      dbn: { horizon: 2, tableId: 'dt_net_2sales_dynamic' },
      mapPosition: { x: 45, y: 45 },
      seriesViewOf: { network: '2sales' },
    },
    { name: 'Sales (dynamic) (2)', nodes: [{ name: 'sold' }], dbn: { tableId: 'data', timeColumn: 'month' } },
  ]);
  // Table cells are stored as text: the number 1 becomes "1" and null becomes an empty cell.
  expect(withViews.dataTables![1]).toMatchObject({ name: 'Sales (dynamic) values', rows: [['1'], ['']] });

  backToSeries('net_2sales_dynamic');
  expect(store.getState()).toMatchObject({
    activeNetworkId: '2sales',
    model: { dataTables: [{ id: 'data' }] },
  });
  // A single undo must bring back the very same model object, so the view and its table have to go
  // in one update.
  store.getState().undo();
  expect(store.getState().model).toBe(withViews);
});

test('a network written out again takes the place of what was written out before', () => {
  const store = linkedStore();
  // The fixture already has a network `road`, so the built one is renamed to `road_2`, and its
  // link and observation must follow that name.
  const built = {
    networks: [network('road', 'Road [1 to 2]'), network('part', 'Road [3]')],
    links: [{ sourceNetwork: 'road', sourceNode: 'x', targetNetwork: 'part', targetNode: 'x' }],
    observations: [{ network: 'road', node: 'x', entries: [{ value: 'Yes' }] }],
  };
  const { addUnrolledNetworks, retractUnrolled } = store.getState();
  const before = store.getState().model;
  // The second round gets the same ids only because the networks of the first are removed before
  // new ids are chosen.
  for (let i = 0; i < 2; i++)
    expect(addUnrolledNetworks(built, { network: 'weather' })).toEqual(['road_2', 'part']);
  const { model, activeNetworkId } = store.getState();
  expect(activeNetworkId).toBe('road_2');
  expect(model).toMatchObject({
    networks: [{}, {}, { id: 'road_2' }, { id: 'part' }],
    links: [{}, { sourceNetwork: 'road_2', targetNetwork: 'part' }],
    groups: [{ id: 'grp-unrolled', label: 'Road', members: ['road_2', 'part'], collapsed: true }],
  });
  expect(model.dataSets[0].observations.slice(1)).toMatchObject([{ network: 'road_2' }]);
  retractUnrolled('weather');
  expect(store.getState()).toMatchObject({ activeNetworkId: 'weather', model: { groups: [] } });
  expect(store.getState().model.dataSets).toEqual(before.dataSets);
});

test('a fitted model goes into a network of its own or among the nodes of another', () => {
  const store = linkedStore();
  const fitted = { nodes: [yesNoNode('slip', 'Slip')], links: [] };
  const { addFittedForm } = store.getState();
  // A null target asks for a new network, and the node keeps its id `slip` there.
  expect(addFittedForm('road', fitted, null, 'key', 'Fitted to data')).toBe('Road_fitted');
  expect(store.getState().model.networks[2]).toMatchObject({
    name: 'Road: fitted',
    description: 'Fitted to data',
    fittedFrom: { network: 'road', key: 'key' },
    nodes: [{ id: 'slip' }],
  });
  expect(addFittedForm('road', fitted, 'road', 'key')).toBe('road');
  // In `road` the node arrives as `slip_1`, and the selection has to ask for that id, not the one
  // in the fitted model.
  expect(store.getState().selectRequest).toMatchObject({ ids: ['slip_1'] });
  // An unknown target is refused; it does not fall back to a new network as null does.
  expect(addFittedForm('road', fitted, 'nowhere', 'key')).toBe('');
});
