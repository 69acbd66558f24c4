import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore } from '../store/testing/storeFixture';

test('networks of another model come in under free ids with all that belongs to them', () => {
  const other: Model = linkedModel({
    groups: [{ id: 'grp-7', label: 'Outside', members: ['weather', 'gone'] }],
    dataTables: [{ id: 'dt', name: 'Steps', columns: ['wet'], rows: [['Yes']] }],
  });
  other.networks[1] = {
    ...other.networks[1],
    kind: 'dynamic',
    dbn: { tableId: 'dt' },
    derivedFrom: { analysisId: 'left behind' },
  };
  other.dataSets[0].observations.push(
    { node: 'slip', entries: [{ value: 'No' }] },
    { node: 'nowhere', entries: [{ value: 'No' }] },
  );
  const store = linkedStore({ dataTables: [{ id: 'dt', name: 'Steps', columns: [], rows: [] }] });
  expect(store.getState().importModel(other)).toBe(true);

  const { model, ...state } = store.getState();
  expect(state).toMatchObject({
    activeNetworkId: 'weather_2',
    workspace: 'model',
    past: [{ id: 'model-1' }],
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

  const [first, second] = model.dataSets;
  expect(first.observations.map(({ network, node }) => [network, node])).toEqual([
    ['weather', 'rain'],
    ['weather_2', 'rain'],
    ['road_2', 'slip'],
  ]);
  expect(second.results).toHaveLength(8);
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
  source.getState().setActiveNetwork('road');
  const nodesText = source.getState().copyNodes([road.nodes[0].id])!;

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
  const pasted = model.networks.find(({ id }) => id === activeNetworkId)!.nodes.at(-1)!;
  const [, id] = /image:(.*)\)/.exec(pasted.description!)!;
  expect(id).not.toBe('img-2');
  expect(model.images).toEqual({ 'img-2': 'own', [id]: 'logo' });
});
