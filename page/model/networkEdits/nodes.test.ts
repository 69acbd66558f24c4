/*
 * Runs the node actions against small stores and checks the model, the selection, the log and the
 * results that each edit leaves behind. The stores come from fixtures with two networks, weather
 * and road, joined by a link between their wet nodes. Most expectations concern side effects:
 * which results an edit clears, which ids stay reserved, and which links or marks go and come
 * back. Steps within a test build on the state that earlier steps left, so their order matters.
 */
import { expect, test } from 'vitest';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { isAnalysisStale } from '../store/analysisStaleness';
import { linkedModel, linkedStore, storeWith, yesNoNode } from '../store/testing/storeFixture';

const weatherOf = (store: ReturnType<typeof linkedStore>) => store.getState().model.networks[0];
/**
 * One list per case, each result written as network.node, so that a test can see whose results
 * survived.
 */
const resultsOf = (store: ReturnType<typeof linkedStore>) =>
  store
    .getState()
    .model.dataSets.map(({ results }) => results.map(({ network, node }) => `${network}.${node}`));

test('a new node gets a free id and name, is selected, and clears what follows from its network', () => {
  const model = linkedModel();
  model.networks[0].nodes = [yesNoNode('node_1', 'One'), yesNoNode('node_3', 'Three')];
  model.networks[0].links = [];
  const store = storeWith(model);
  const { addNode, addSimulationNode } = store.getState();
  // Counting starts at the number of nodes plus one: two nodes give node_3, which is taken, so
  // node_4 is next. With three nodes the second call starts at node_4, finds it taken and answers
  // node_5. The blank name falls back to the default with the same count, "New node 3".
  expect(addNode({ name: ' ' })).toBe('node_4');
  expect(addSimulationNode({ name: ' Loss ', position: { x: 1, y: 2 } })).toBe('node_5');
  expect(weatherOf(store).nodes.slice(2)).toMatchObject([
    { name: 'New node 3', configuration: { type: 'Boolean', states: ['False', 'True'] } },
    { name: ' Loss ', configuration: { simulated: true }, graphics: { graph: { position: { x: 1, y: 2 } } } },
  ]);
  // Both additions ask for focus, hence nonce 2, but just the simulation node joins the pristine
  // expressions.
  expect(store.getState()).toMatchObject({
    selectedNodeId: 'node_5',
    focusRequest: { id: 'node_5', nonce: 2 },
    pristineExprNodeIds: ['node_5'],
    modLog: {},
  });
  expect(resultsOf(store)).toEqual([[], []]);

  // Two refusals that both answer an empty id: the store turns the update down while calculating,
  // and an unknown active network stops the action before any update.
  store.setState({ calculating: true });
  expect(addNode()).toBe('');
  store.setState({ calculating: false, activeNetworkId: 'nowhere' });
  expect(addNode()).toBe('');
});

test('a new node does not get what is left of a deleted one', () => {
  const model = linkedModel();
  model.networks[0].nodes = [yesNoNode('node_1', 'One'), yesNoNode('node_2', 'Two')];
  model.networks[0].links = [];
  model.networks[0].kind = 'dynamic';
  model.networks[0].dbn = { columns: { node_2: 'Level' }, futureInputs: { node_3: ['Yes'] } };
  const store = storeWith(model);
  store.getState().deleteNodes(['node_2']);
  // One node is left, so counting starts at node_2. That id is still a column of the dynamic
  // network and node_3 still has future inputs, so node_4 is the first free one.
  expect(store.getState().addNode()).toBe('node_4');
  const note = { id: 'note-1', position: { x: 0, y: 0 }, linkedNodeId: 'node_4' };
  store.getState().addAnnotation('weather', note);
  store.getState().deleteNodes(['node_4']);
  // The note still points at the deleted node_4, which keeps that id reserved as well.
  expect(store.getState().addNode()).toBe('node_5');
});

test('deleting a node refits its children, and clears all that was calculated with it', () => {
  const store = linkedStore({
    nodeGroups: [{ id: 'ngrp-1', network: 'weather', label: 'All', members: ['rain', 'wet'] }],
  });
  const answers = [{ id: 'a', role: 'baseline', config: {} }];
  // Elicited answers on the node to be deleted, so that the archive has something to keep.
  weatherOf(store).nodes[0].configuration.table!.elicitation = { answers } as unknown as ElicitationRecord;
  store.setState({ selectedNodeId: 'rain', selectedNodeIds: ['rain', 'wet'] });

  store.getState().deleteNodes(['rain']);
  const { model, modLog } = store.getState();
  expect(weatherOf(store)).toMatchObject({
    links: [],
    // It made no difference.
    nodes: [{ id: 'wet', configuration: { table: { type: 'Manual', probabilities: [[0.75], [0.25]] } } }],
  });
  expect(model.dataSets[0].observations).toEqual([]);
  expect(model.nodeGroups![0].members).toEqual(['wet']);
  expect(model.elicitationArchive).toMatchObject([{ network: 'weather', node: 'rain', why: 'deleted' }]);
  expect(store.getState()).toMatchObject({ selectedNodeId: null, selectedNodeIds: ['wet'] });
  // Wet was calculated with rain and road reads wet over the link, so the results of both networks
  // go in both cases.
  expect(resultsOf(store)).toEqual([[], []]);
  expect(modLog).toMatchObject({
    weather: [{ text: 'Node deleted: Rain' }],
    road: [{ text: 'Upstream change in Weather' }],
  });

  // Wet is the source of the link into road. Deleting it removes that link too, and the deletion
  // is then logged in road.
  store.getState().deleteNodes(['wet']);
  expect(store.getState().model.links).toEqual([]);
  expect(store.getState().modLog.road.at(-1)?.text).toBe('Node deleted: Wet');
});

test('a node that nothing was calculated with takes only its own results along', () => {
  const store = linkedStore();
  store.setState({ activeNetworkId: 'road' });
  const { addAnalysis, setAnalysisResult } = store.getState();
  const scope = { networkId: 'road', dataSetId: 'Case 1' };
  for (const targetNode of ['wet', 'slip']) {
    const id = addAnalysis({ kind: 'risk', title: targetNode, scope, settings: { targetNode } });
    setAnalysisResult(id, {}, 'dd', { from: store.getState().model });
  }
  // Slip is the parent of no node, and nothing found or measured reaches others through it. The
  // deletion therefore counts as leaving the figures alone: other results stay and nothing is
  // logged.
  store.getState().deleteNodes(['slip']);
  expect(resultsOf(store)[1]).toEqual(['weather.rain', 'weather.wet', 'road.wet']);
  const { model, modLog } = store.getState();
  expect(modLog).toEqual({});
  // The analysis of wet stays current, while the one whose target node has gone is stale.
  expect(model.analyses!.map((analysis) => isAnalysisStale(model, analysis))).toEqual([false, true]);
});

test('what a cut took from the rest of the model comes back with the nodes, and stays out of other models', () => {
  const store = linkedStore();
  const { addConfounder, setIntervention, cutNodes, pasteNodes } = store.getState();
  addConfounder('weather', 'rain', 'wet');
  setIntervention('wet', { state: 'Yes' }, 'Case 2');
  const { model } = store.getState();
  cutNodes(['wet']);
  const { model: without } = store.getState();
  // An emptied list of confounders becomes undefined and not an empty list.
  expect([without.links, without.networks[0].confounders]).toEqual([[], undefined]);
  pasteNodes({ offset: { x: 0, y: 0 } });
  // Wet gets its old id back, so the link, the confounder and the intervention in Case 2 return
  // with it.
  expect(store.getState().model).toEqual(model);
  // The second copy is another node.
  pasteNodes();
  expect(store.getState().model.links).toEqual(model.links);

  cutNodes(['rain']);
  const other = linkedStore({ id: 'model-2' });
  other.getState().deleteNodes(['rain']);
  other.setState({ nodeClipboard: store.getState().nodeClipboard });
  // The id rain is free here, so the pasted node keeps it. Its link to wet still stays away,
  // because the clipboard was filled in another opening.
  expect(other.getState().pasteNodes()).toEqual(['rain']);
  expect(weatherOf(other).links).toEqual([]);
});

test('a node is an input or an output, and its links between networks fit that', () => {
  const store = linkedStore();
  const { setNodeIO } = store.getState();
  // These flags are already set, so the link and the four results stay as they are.
  setNodeIO('weather', 'wet', { output: true });
  setNodeIO('road', 'wet', { input: true });
  expect(store.getState().model.links).toHaveLength(1);
  expect(resultsOf(store)[0]).toHaveLength(4);

  // With both flags set output wins. Wet in road is then no input any more, and the link that fed
  // it has to go.
  setNodeIO('road', 'wet', { input: true, output: true });
  const { model, modLog } = store.getState();
  expect(model.networks[1].nodes[0].configuration).toMatchObject({ output: true });
  expect(model.networks[1].nodes[0].configuration.input).toBeFalsy();
  expect(model.links).toEqual([]);
  expect(resultsOf(store)[0]).toHaveLength(2);
  expect(modLog.road.at(-1)?.text).toBe('Link removed into Road');
});

test('nodes are pasted at a place, from the text of another window too, but not from any text', () => {
  const store = linkedStore();
  const { copyNodes, pasteText } = store.getState();
  const text = copyNodes(['rain', 'wet'])!;
  expect(copyNodes(['nobody'])).toBeNull();

  const other = linkedStore();
  const newIds = other.getState().pasteText(text, { at: { x: 500, y: 300 } });
  // The other model has its own rain and wet, so the copies get new ids.
  expect(newIds).toEqual(['rain_1', 'wet_1']);
  const positions = weatherOf(other)
    .nodes.slice(2)
    .map(({ graphics }) => graphics?.graph?.position);
  // The top left corner lands on the given place and the distance between the nodes is kept, here
  // 250 across.
  expect(positions).toEqual([
    { x: 500, y: 300 },
    { x: 750, y: 300 },
  ]);
  expect(other.getState()).toMatchObject({
    selectedNodeId: 'wet_1',
    selectRequest: { ids: newIds, nonce: 1 },
  });

  // The prefix holds no brace, so all before the first one is the prefix. The bad texts cover a
  // missing or damaged prefix, cut off JSON, no list of nodes, and a null in place of a node.
  const prefix = text.slice(0, text.indexOf('{'));
  for (const bad of [
    '',
    'rain',
    text.slice(1),
    text.slice(0, -1),
    `${prefix}{}`,
    `${prefix}{"nodes":[null]}`,
  ])
    expect(pasteText(bad)).toEqual([]);
  // Neither copying nor a refused text leaves a step in the past.
  expect(store.getState().past).toEqual([]);
});

test('another name of a node goes into the expressions that read its value over a link', () => {
  const model = linkedModel();
  model.links![0].type = 'Mean';
  // The expression reads the linked value by a name made from the source node's name, with a space
  // turned into an underscore.
  const table = { type: 'Expression' as const, expressions: ['Normal(dynamic_Wet, 1)'] };
  model.networks[1].nodes[0].configuration.table = table;
  const store = storeWith(model);
  store.getState().renameNode('wet', 'Wet ground');
  expect(store.getState().model.networks[1].nodes[0].configuration.table!.expressions).toEqual([
    'Normal(dynamic_Wet_ground, 1)',
  ]);
});
