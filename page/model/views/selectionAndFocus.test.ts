/*
 * Checks which node, card or network counts as chosen after each action, and in which view a node
 * opens. Most cases start from a linked model with two networks, weather and road, and set by hand
 * the state that the user would have reached. The last one also follows the selection through
 * chosenCards and chosenNetworks.
 */
import { expect, test } from 'vitest';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';
import { chosenCards, chosenNetworks } from './mapCards';

test('going to a hidden node shows it in its network', () => {
  const { networks, ...model } = linkedModel();
  const [weather, road] = networks;
  // Both nodes of road are hidden, to tell showing the one asked for from showing them all.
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
  // Slip has its graphics back as they were before hiding, while wet is still hidden.
  const [wet, slip] = store.getState().model.networks[1].nodes;
  expect([wet.graphics, slip.graphics]).toEqual([nodes[0].graphics, road.nodes[1].graphics]);

  // Going to a node works during a calculation too. The nonce rises from 1 to 2, which marks this
  // as a new request.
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
  // Two ways to belong to an analysis: weather is marked as owned by learning, road is the network
  // of a construct. Both must end on the analysis page.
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
  // Selecting a node opens no enlarged chart by itself; only one that is open follows.
  store.getState().selectNode('rain');
  expect(store.getState().expandedChartNodeId).toBeNull();
  store.getState().setExpandedChart('rain');
  store.getState().selectNode('wet');
  // The selection is emptied, but the chart keeps its last node, wet.
  store.getState().selectNode(null);
  expect(store.getState()).toMatchObject({ expandedChartNodeId: 'wet', selectedNodeIds: [] });
});

test('the properties show one of the selected nodes, the one chosen last where it is among them', () => {
  const store = linkedStore();
  const { selectNode, setSelectedNodeIds } = store.getState();
  const shown = () => store.getState().selectedNodeId;
  selectNode('rain');
  // Rain was shown before and is in the new selection, so it stays although wet comes first.
  setSelectedNodeIds(['wet', 'rain']);
  expect(shown()).toBe('rain');
  // Rain is gone, and "note" is no node of the network, so the first real node is shown instead.
  setSelectedNodeIds(['note', 'wet']);
  expect(shown()).toBe('wet');
  setSelectedNodeIds([]);
  expect(shown()).toBeNull();
});

test('the map and its commands follow what was chosen last, on the map or elsewhere', () => {
  // A third network is needed so that the active one can lie outside the two chosen cards.
  const third = { id: 'third', name: 'Third', nodes: [], links: [] };
  const store = storeWith({ ...linkedModel(), networks: [...linkedModel().networks, third] });
  store.setState({ workspace: 'model' });
  const { setSelectedCards, setActiveNetwork, deleteNetworks, setModelSelected } = store.getState();
  const chosen = () => [chosenCards(store.getState()), chosenNetworks(store.getState())];
  const both = ['weather', 'road'];
  setSelectedCards(both);
  expect(chosen()).toEqual([both, both]);
  // The active network is not among the two cards now, so it alone counts for the ring and for
  // commands.
  setActiveNetwork('third');
  expect(chosen()).toEqual([['third'], ['third']]);
  // Delete once more takes no neighbour.
  deleteNetworks(['third']);
  // On the map, chosenNetworks is empty only while the model itself is selected; otherwise it
  // would fall back to the active network, and a second delete would hit that.
  expect(chosen()).toEqual([[], []]);
  setSelectedCards(both);
  // Selecting the model outweighs cards that were chosen just before.
  setModelSelected(true);
  expect(chosen()).toEqual([[], []]);
});
