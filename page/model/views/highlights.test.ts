/*
 * Checks which nodes, links and networks each highlight action lights. The small collider network
 * serves for relatives and d-connection within one network, the linked fixture for what goes
 * across networks. Expected nodes are written as sorted, joined ids, so the order in which they
 * are found doesn't matter.
 */
import { expect, test } from 'vitest';
import { linkedModel, linkedStore, storeWith, yesNoNode } from '../store/testing/storeFixture';

/** a → c ← b, c → d, in a model of one network. */
function colliderStore() {
  // Without links and with a single network, the d-connection is worked out inside that network
  // rather than across the model.
  const { networks, dataSets, ...rest } = linkedModel({ links: [] });
  const nodes = ['a', 'b', 'c', 'd'].map((id) => yesNoNode(id, id));
  const links = ['ac', 'bc', 'cd'].map(([parent, child]) => ({ parent, child }));
  return storeWith({
    ...rest,
    networks: [{ ...networks[0], nodes, links }],
    dataSets: [{ ...dataSets[0], observations: [] }],
  });
}

// The start is part of its own relatives. The blanket of a is 'abc': its child c, and b as the
// other parent of c.
test.each([
  ['parents', 'c', 'abc'],
  ['children', 'c', 'cd'],
  ['blanket', 'a', 'abc'],
  ['ancestors', 'd', 'abcd'],
  ['descendants', 'a', 'acd'],
] as const)('the %s of %s', (relation, node, expected) => {
  const store = colliderStore();
  store.getState().highlightRelatives(node, relation);
  const { nodes, focus, nonce } = store.getState().highlight!;
  expect([nodes.sort().join(''), focus, nonce]).toEqual([expected, node, 1]);
});

test('the d-connection of a node follows the findings', () => {
  const store = colliderStore();
  const lit = () => store.getState().highlight?.nodes.sort().join('');
  store.getState().highlightDConnected('a');
  // With nothing known, the trail from a runs down through c to d, but the collider at c blocks
  // the way to b. The focus is not in the list, unlike with relatives.
  expect(lit()).toBe('cd');
  const { model } = store.getState();
  // A finding on d, a descendant of the collider c, opens the trail from a to b. The known d
  // itself is no longer lit.
  const observations = [{ node: 'd', entries: [{ value: 'Yes' }] }];
  store.setState({
    calculating: true,
    model: { ...model, dataSets: [{ ...model.dataSets[0], observations }] },
  });
  store.getState().recomputeDConnected();
  expect(lit()).toBe('bc');
  // The focus node is gone from the network, so recomputing drops both the focus and the
  // highlight.
  store.setState({ model: { ...model, networks: [{ ...model.networks[0], nodes: [] }] } });
  store.getState().recomputeDConnected();
  expect(store.getState()).toMatchObject({ dcFocus: null, highlight: null });
});

test('what is forced or told over time cuts the trails of a node', () => {
  const store = colliderStore();
  const { model } = store.getState();
  const lit = () => store.getState().highlight?.nodes.sort().join('');
  const [network] = model.networks;
  const table = { id: 't', name: 'T', columns: ['c'], rows: [['Yes'], ['No']] };
  store.setState({
    model: {
      ...model,
      networks: [{ ...network, kind: 'dynamic', dbn: { tableId: 't' } }],
      dataTables: [table],
    },
  });
  store.getState().highlightDConnected('a');
  // The table has a column for c, so c counts as known over time: that opens the collider towards
  // b and blocks the way on to d.
  expect(lit()).toBe('b');
  store.setState({
    model: { ...model, dataSets: [{ ...model.dataSets[0], interventions: [{ node: 'c', state: 'Yes' }] }] },
  });
  store.getState().recomputeDConnected();
  // Forcing c cuts the links that lead into it, so a reaches nothing, not even b.
  expect(lit()).toBe('');
});

test('across networks the reach tells the networks and links', () => {
  const store = linkedStore();
  store.getState().highlightDConnected('wet');
  expect(store.getState().dcReach).toEqual({
    networks: ['weather', 'road'],
    links: ['mpl|weather|wet|road|wet'],
    focus: 'weather',
  });
  store.getState().highlightNetworkRelatives('road', 'parents');
  expect(store.getState().highlight).toMatchObject({
    nodes: ['road', 'weather'],
    edges: ['mpl|weather|wet|road|wet'],
  });
});

test('networks that need calculating are lit with their groups until another highlight', () => {
  const { dataSets, ...model } = linkedModel({ groups: [{ id: 'g', label: 'G', members: ['road'] }] });
  // Only 'weather' keeps its results, which leaves 'road' in need of calculating, and with it the
  // group that holds it.
  const results = dataSets[0].results.filter(({ network }) => network === 'weather');
  const store = storeWith({ ...model, dataSets: [{ ...dataSets[0], results }] });
  store.getState().highlightNetworksNeedingCalc();
  expect(store.getState().highlight).toMatchObject({ nodes: ['road', 'group:g'], red: true });
  store.getState().highlightIo('input');
  expect(store.getState().needsCalcHighlight).toBe(false);
  store.getState().clearHighlight();
  const cleared = store.getState();
  store.getState().clearHighlight();
  // `toBe` compares the state object itself: clearing when nothing is lit must not write to the
  // store.
  expect(store.getState()).toBe(cleared);
});
