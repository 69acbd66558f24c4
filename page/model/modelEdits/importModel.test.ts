/*
 * Tests for bringing networks of one model into another through the store. A source model is
 * built, imported or pasted into a second store, and the resulting state is read. Both sides hold
 * networks called 'weather' and 'road', and tables or pictures with equal ids, so the ids clash on
 * purpose. What is checked is that references follow the things they point to when these get new
 * ids or names, and that what was already in the store stays as it was.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { userNetworks } from '../networks/ownedNetworks';
import { linkedModel, linkedStore } from '../store/testing/storeFixture';

test('networks of another model come in under free ids with all that belongs to them', () => {
  // The member 'gone' names no network of this model. The group expected after the import holds
  // only 'weather_2', so members are renamed with their networks and unknown ones fall away.
  const other: Model = linkedModel({
    groups: [{ id: 'grp-7', label: 'Outside', members: ['weather', 'gone'] }],
    nodeGroups: [{ id: 'ngrp-4', network: 'road', label: 'Outcomes', members: ['slip'] }],
    dataTables: [{ id: 'dt', name: 'Steps', columns: ['wet'], rows: [['Yes']] }],
    analyses: [{ id: 'a', kind: 'risk', title: 'A', scope: { networkId: 'road' }, settings: {} }],
  });
  // Two references of different fate: the table id must be changed to that of the brought table,
  // while the tie to the analysis must be gone from the copy.
  other.networks[1] = {
    ...other.networks[1],
    kind: 'dynamic',
    dbn: { tableId: 'dt' },
    derivedFrom: { analysisId: 'a' },
  };
  // A formula refers to a table by its name and not by its id, so renaming the table on arrival
  // means rewriting this text.
  other.networks[1].nodes[1].configuration.table = {
    type: 'Expression',
    expressions: ['AggregateCount("Steps", "wet", wet)'],
  };
  other.dataSets[0].interventions = [{ network: 'road', node: 'wet', state: 'Yes' }];
  // These findings carry no network. The one on 'slip' is expected back under 'road_2', where such
  // a node exists, and the one on 'nowhere' is expected not to come along.
  other.dataSets[0].observations.push(
    { node: 'slip', entries: [{ value: 'No' }] },
    { node: 'nowhere', entries: [{ value: 'No' }] },
  );
  const { analyses } = other;
  // The table here has the same id and name as the brought one but other contents, so neither may
  // be reused. The analysis 'a' exists here as well, so the tie to it is not lost merely for want
  // of a target.
  const store = linkedStore({ analyses, dataTables: [{ id: 'dt', name: 'Steps', columns: [], rows: [] }] });
  expect(store.getState().importModel(other)).toBe(true);

  // The single entry in the history shows that the whole import is one step to undo.
  const { model, ...state } = store.getState();
  expect(state).toMatchObject({
    activeNetworkId: 'weather_2',
    workspace: 'model',
    past: [{ model: { id: 'model-1' } }],
  });
  expect(model.networks.map(({ id, name }) => [id, name])).toEqual([
    ['weather', 'Weather'],
    ['road', 'Road'],
    ['weather_2', 'Weather (2)'],
    ['road_2', 'Road (2)'],
  ]);
  expect(model.networks[3]).not.toHaveProperty('derivedFrom');
  expect(model.links![1]).toMatchObject({ sourceNetwork: 'weather_2', targetNetwork: 'road_2' });
  expect(model.groups).toEqual([{ id: 'grp-1', label: 'Outside', members: ['weather_2'] }]);

  const [, brought] = model.dataTables!;
  expect(brought).toMatchObject({ name: 'Steps 2', rows: [['Yes']] });
  expect(brought.id).not.toBe('dt');
  expect(model.networks[3].dbn?.tableId).toBe(brought.id);
  expect(model.networks[3].nodes[1].configuration.table!.expressions).toEqual([
    'AggregateCount("Steps 2", "wet", wet)',
  ]);
  expect(model.nodeGroups).toMatchObject([{ network: 'road_2', label: 'Outcomes', members: ['slip'] }]);

  // Cases are paired by id. In the first one the finding on 'weather' was here before, and the
  // other two were brought.
  const [first, second] = model.dataSets;
  expect(first.observations.map(({ network, node }) => [network, node])).toEqual([
    ['weather', 'rain'],
    ['weather_2', 'rain'],
    ['road_2', 'slip'],
  ]);
  expect(first.interventions).toEqual([{ network: 'road_2', node: 'wet', state: 'Yes' }]);
  // Figures are known by the text of a formula, and that of the second network names another table now.
  expect(second.results.map(({ network }) => network).slice(4)).toEqual(['weather_2', 'weather_2']);
});

test('a learned network goes on learning from its data, under its own analysis', () => {
  const other = linkedModel({
    dataTables: [{ id: 'sites', name: 'Sites', columns: ['a'], rows: [['1']] }],
    constructs: [
      {
        ...{ id: 'construct1', kind: 'normal', network: 'road', group: '', spec: {} },
        dataTable: { id: 'sites', map: {} },
      },
    ],
    links: [],
  });
  // The one remaining network belongs to an analysis, so nothing is left to show on the map and
  // the import must end in the 'analyses' workspace.
  other.networks = [{ ...other.networks[1], ownedBy: 'learning' }];
  const store = linkedStore({ dataTables: [{ id: 'sites', name: 'Sites', columns: ['b'], rows: [] }] });
  store.getState().importModel(other);
  const { model, workspace } = store.getState();
  expect(workspace).toBe('analyses');
  expect(userNetworks(model).map(({ id }) => id)).toEqual(['weather', 'road']);
  expect(model.constructs).toMatchObject([{ network: 'road_2', dataTable: { id: model.dataTables![1].id } }]);
  expect(model.dataTables![1]).toMatchObject({ name: 'Sites 2', rows: [['1']] });
});

test('networks of another model bring the pictures of their notes, whatever has the same id here', () => {
  const other = linkedModel({
    id: 'model-2',
    images: { 'img-1': 'map', 'img-2': 'logo', 'img-3': 'unused' },
  });
  const [weather, road] = other.networks;
  other.networks = [
    { ...weather, description: 'A ![map](image:img-1) and a ![logo](image:img-2)' },
    { ...road, annotations: [{ id: 'a', position: { x: 0, y: 0 }, text: '![](image:img-1)' }] },
  ];
  other.networks[1].nodes = road.nodes.map((node) => ({ ...node, description: '![](image:img-2)' }));
  const source = linkedStore(other);
  const networksText = source.getState().copyNetworks(['weather', 'road'])!;
  // The call that copies nodes names no network, so the one that holds them is made active first.
  source.getState().setActiveNetwork('road');
  const nodesText = source.getState().copyNodes([road.nodes[0].id])!;

  // 'img-1' is another picture here, so 'map' has to take the free id 'img-3'. 'img-2' has the
  // same content on both sides and keeps its id. The source's own 'img-3' appears in no text and
  // stays behind.
  const images = { 'img-1': 'own', 'img-2': 'logo' };
  const ways: ((store: ReturnType<typeof linkedStore>) => unknown)[] = [
    (store) => store.getState().importModel(other),
    (store) => store.getState().pasteNetworkText(networksText),
  ];
  for (const bring of ways) {
    const store = linkedStore({ images });
    bring(store);
    const { model } = store.getState();
    expect(model.images).toEqual({ ...images, 'img-3': 'map' });
    expect(model.networks[2].description).toBe('A ![map](image:img-3) and a ![logo](image:img-2)');
    expect(model.networks[3].annotations![0].text).toBe('![](image:img-3)');
  }
  const store = linkedStore({ images: { 'img-2': 'own' } });
  store.getState().pasteText(nodesText);
  const { model, activeNetworkId } = store.getState();
  // The pasted node is looked for at the end of the active network. Its new picture id is read out
  // of the text, so the test does not depend on how ids are chosen.
  const pasted = model.networks.find(({ id }) => id === activeNetworkId)!.nodes.at(-1)!;
  const [, id] = /image:(.*)\)/.exec(pasted.description!)!;
  expect(id).not.toBe('img-2');
  expect(model.images).toEqual({ 'img-2': 'own', [id]: 'logo' });
});
