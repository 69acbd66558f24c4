/*
 * Runs the network actions against a store filled with two linked networks, `weather` feeding
 * `road`, and looks at the resulting state as a whole. Each test builds its own store, calls
 * actions on it and then reads `getState()` again, because updates replace the model rather than
 * change it. Many expectations concern what hangs on a network elsewhere: links, groups,
 * observations, results, interventions, analyses and data tables. The rest concern what is shown
 * afterwards.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Network } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

test('a new network gets a free name and id, and a dynamic one its time table', () => {
  const store = linkedStore();
  const { addNetwork } = store.getState();
  // Ids clash regardless of case, so `ROAD` meets the existing `road` and gets a suffix. An id may
  // not start with a digit, hence the `net_` prefix, and `if` gets a suffix although no network
  // has that id.
  expect([addNetwork('ROAD'), addNetwork('2 roads'), addNetwork('if')]).toEqual([
    'ROAD_2',
    'net_2_roads',
    'if_2',
  ]);
  expect(addNetwork('', 'decision')).toBe('Decision');
  expect(addNetwork('Decision')).toBe('Decision_2');
  const dynamic = addNetwork('', 'dynamic');
  const { networks, dataTables } = store.getState().model;
  // Names are freer than ids: `ROAD` may stand beside `Road` and `2 roads` stays as typed. An
  // equal name is numbered in brackets, where the id takes an underscore.
  expect(networks.map(({ name }) => name).slice(2)).toEqual([
    'ROAD',
    '2 roads',
    'if',
    'Decision',
    'Decision (2)',
    'Dynamic network',
  ]);
  expect(networks.at(-1)).toMatchObject({ kind: 'dynamic', dbn: { tableId: dataTables![0].id } });
  // Six networks were added up to here, and each one raised the nonce by one.
  expect(store.getState()).toMatchObject({
    activeNetworkId: dynamic,
    workspace: 'model',
    focusNetworkRequest: { id: dynamic, nonce: 6, place: true },
  });
  // During a calculation the store refuses the update, so no id is answered.
  store.setState({ calculating: true });
  expect(addNetwork()).toBe('');
});

test('a network’s new id is followed by the model and by what is shown', () => {
  const store = linkedStore();
  const { model, changeNetworkId } = store.getState();
  // In turn: taken by the other network, taken but for its case, containing a space, empty, and
  // the id it has already.
  for (const refused of ['road', 'ROAD', 'a b', '', 'weather']) changeNetworkId('weather', refused);
  // `toBe` compares identity: a refused id must not even produce an equal copy of the model.
  expect(store.getState().model).toBe(model);
  changeNetworkId('weather', 'climate');
  expect(store.getState()).toMatchObject({
    activeNetworkId: 'climate',
    model: {
      links: [{ sourceNetwork: 'climate' }],
      dataSets: [{ observations: [{ network: 'climate' }] }, {}],
    },
  });
});

test('a new network is not taken for a deleted one of the same name', () => {
  const store = linkedStore();
  const { addAnalysis, addNetwork, deleteNetwork } = store.getState();
  // The analysis outlives its network and still names `road`. A new network with that id would
  // silently become its subject, so the id counts as used.
  addAnalysis({ kind: 'risk', title: 'Slips', scope: { networkId: 'road', dataSetId: 'Case 1' } });
  deleteNetwork('road');
  expect(addNetwork('road')).toBe('road_2');
});

test('what a deleted network fed loses its results, and the last network leaves an empty one', () => {
  const [first, ...others] = linkedModel().dataSets;
  const store = linkedStore({
    groups: [{ id: 'grp-1', label: 'All', members: ['weather', 'road'] }],
    nodeGroups: [{ id: 'ngrp-1', network: 'weather', label: 'Water', members: ['rain'] }],
    dataSets: [{ ...first, diagnostics: { weather: { particles: 100_000 } } }, ...others],
  });
  // Set on the network that is deleted last, to show at the end that a findings list without
  // networks drops its interventions too.
  store.getState().setIntervention('slip', { state: 'No' }, 'Case 1', 'road');
  store.getState().deleteNetwork('weather');
  // `road` was fed by `weather`, so its own results are out of date as well and go in both data
  // sets.
  expect(store.getState()).toMatchObject({
    activeNetworkId: 'road',
    model: {
      networks: [{ id: 'road' }],
      links: [],
      groups: [{ members: ['road'] }],
      nodeGroups: [],
      dataSets: [
        { observations: [], results: [] },
        { observations: [], results: [] },
      ],
    },
  });
  expect(store.getState().model.dataSets[0].diagnostics ?? {}).toEqual({});
  // The deleted network can't carry the entry, so it is found in the log of the one that remains.
  expect(store.getState().modLog.road.at(-1)?.text).toBe('Network deleted: Weather');

  store.getState().deleteNetwork('road');
  const { model, activeNetworkId } = store.getState();
  expect(activeNetworkId).toBe('net');
  expect(model).toMatchObject({ networks: [{ id: 'net', name: 'New network', nodes: [] }], links: [] });
  expect(model.dataSets[0]).not.toHaveProperty('interventions');
});

test('networks of one generation go together, and their analysis knows', () => {
  const generated = (id: string): Network => ({
    id,
    name: id,
    nodes: [],
    links: [],
    derivedFrom: { analysisId: 'a1', generation: 'g1' },
  });
  const model = linkedModel({
    analyses: [
      { id: 'a1', kind: 'risk', title: 'Effect', scope: { networkId: 'road' }, settings: {} } as Analysis,
    ],
  });
  // Both carry the same analysis and generation, so deleting `one` below takes `two` along.
  model.networks.push(generated('one'), generated('two'));
  const table = { id: 't', name: 'Data', columns: [], rows: [], origin: { kind: 'dialog' as const } };
  // Two tables of the same origin, each bound to a construct of `two`. They differ in one point:
  // the expression below also reads `Losses`.
  model.dataTables = [table, { ...table, id: 'u', name: 'Losses' }];
  const binding = (id: string) => ({ id, map: {} });
  model.constructs = ['t', 'u'].map((id) => ({
    id: `construct of ${id}`,
    kind: 'regression',
    network: 'two',
    group: '',
    spec: {},
    dataTable: binding(id),
  })) as unknown as typeof model.constructs;
  // A node of `road`, which stays, reads the table by its name. That alone keeps table `u`, while
  // `t` goes with its construct.
  model.networks[1].nodes[1].configuration.table = {
    type: 'Expression',
    expressions: ['AggregateLoss("Losses", "x", a, "y", b)'],
  };
  const store = storeWith(model);
  // The active network is not the one named for deletion but its sibling, so the view must move as
  // well.
  store.setState({ activeNetworkId: 'two' });
  store.getState().deleteNetworks(['one']);
  const now = store.getState();
  expect(now.model.networks.map(({ id }) => id)).toEqual(['weather', 'road']);
  expect(now.model.analyses![0].generatedRemoved?.at).toMatch(/^\d{4}-/);
  expect(now.model.constructs).toEqual([]);
  expect(now.model.dataTables!.map(({ id }) => id)).toEqual(['u']);
  expect(now.activeNetworkId).toBe('road');
  // Nothing that was deleted fed `weather` or `road`, so their results are kept.
  expect(now.model.dataSets[0].results).toHaveLength(4);
});

test('a copy stands behind its original, is fed alike and keeps findings and results', () => {
  const store = linkedStore({
    nodeGroups: [{ id: 'ngrp-1', network: 'road', label: 'Danger', members: ['slip'] }],
  });
  store.getState().setIntervention('slip', { state: 'No' }, 'Case 2', 'road');
  const ids = store.getState().duplicateNetworks(['weather', 'road']);
  expect(ids).toEqual(['weather_copy', 'road_copy']);
  expect(store.getState().duplicateNetwork('road')).toBe('road_copy_2');
  const { model } = store.getState();
  // Copies made in one call stand together behind the last original. The later single copy goes
  // directly behind `Road`, and so comes before them.
  expect(model.networks.map(({ name }) => name)).toEqual([
    'Weather',
    'Road',
    'Road (copy) (2)',
    'Weather (copy)',
    'Road (copy)',
  ]);
  // Copied together, the pair is linked within itself. Copied alone, `road` is still fed by the
  // original `weather`.
  expect(model.links!.map(({ sourceNetwork, targetNetwork }) => `${sourceNetwork} ${targetNetwork}`)).toEqual(
    ['weather road', 'weather_copy road_copy', 'weather road_copy_2'],
  );
  expect(model.nodeGroups!.map(({ id, network }) => `${id} ${network}`)).toEqual([
    'ngrp-1 road',
    'ngrp-2 road_copy',
    'ngrp-3 road_copy_2',
  ]);
  const [first, second] = model.dataSets;
  expect(first.observations.map(({ network }) => network)).toEqual(['weather', 'weather_copy']);
  // Four results of the two originals, four of the pair copied together and two of the single copy
  // of `road`.
  expect(first.results).toHaveLength(10);
  expect(second.interventions!.map(({ network }) => network)).toEqual(['road', 'road_copy', 'road_copy_2']);
});

test('the second copy of a network does not lie on the first', () => {
  const store = linkedStore();
  // The position handed over is that of the original, the same both times. The first copy is moved
  // by 40 each way to 50, 40; the second finds that place taken and moves on to 90, 80.
  for (const _ of [1, 2]) store.getState().duplicateNetworks(['road'], { road: { x: 10, y: 0 } });
  const places = store.getState().model.networks.flatMap(({ mapPosition }) => mapPosition ?? []);
  // The second copy comes first, as it is put directly behind the original.
  expect(places).toEqual([
    { x: 90, y: 80 },
    { x: 50, y: 40 },
  ]);
});
