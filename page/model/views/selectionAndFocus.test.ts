import { expect, test } from 'vitest';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

test('going to a hidden node shows it in its network', () => {
  const { networks, ...model } = linkedModel();
  const [weather, road] = networks;
  const nodes = road.nodes.map((node) => ({ ...node, graphics: { ...node.graphics, visible: false } }));
  const store = storeWith({ ...model, networks: [weather, { ...road, nodes }] });
  store.setState({ workspace: 'data', expandedChartNodeId: 'rain', modelSelected: true });
  store.getState().goToNode('road', 'slip');
  expect(store.getState()).toMatchObject({
    workspace: 'network',
    activeNetworkId: 'road',
    modelSelected: false,
    selectedNodeId: 'slip',
    expandedChartNodeId: 'slip',
    focusRequest: { id: 'slip', networkId: 'road', nonce: 1, minZoom: 0.8 },
    past: { length: 1 },
  });
  const [wet, slip] = store.getState().model.networks[1].nodes;
  expect([wet.graphics, slip.graphics]).toEqual([nodes[0].graphics, road.nodes[1].graphics]);

  store.setState({ calculating: true });
  store.getState().goToNode('weather', 'rain');
  expect(store.getState()).toMatchObject({ activeNetworkId: 'weather', focusRequest: { nonce: 2 } });
});

test('a learning network is shown inside its analysis', () => {
  const { networks, ...model } = linkedModel();
  const [weather, road] = networks;
  const construct = { id: 'c', kind: 'glm' as const, group: 'g', network: 'road', spec: {} };
  const store = storeWith({
    ...model,
    networks: [{ ...weather, ownedBy: 'learning' }, road],
    constructs: [construct as never],
    view: { home: 'analyse' },
  });
  for (const [network, node] of [
    ['weather', 'rain'],
    ['road', 'slip'],
  ]) {
    store.getState().goToNode(network, node);
    expect(store.getState()).toMatchObject({
      workspace: 'analyses',
      openAnalysisId: null,
      analysePage: { networkId: network, tab: 'network' },
    });
  }
});

test('an enlarged chart follows the selection, but stays when nothing is selected', () => {
  const store = linkedStore();
  store.getState().selectNode('rain');
  expect(store.getState().expandedChartNodeId).toBeNull();
  store.getState().setExpandedChart('rain');
  store.getState().selectNode('wet');
  store.getState().selectNode(null);
  expect(store.getState()).toMatchObject({ expandedChartNodeId: 'wet', selectedNodeIds: [] });
});
