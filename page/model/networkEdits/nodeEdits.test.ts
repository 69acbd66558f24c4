/*
 * Checks edits of nodes through the store: ids, types, states, visibility and position. Each test
 * builds a small model of two networks from the fixture, adjusts it before the store is made,
 * calls the store's actions and then reads the model back. In the first network rain is the parent
 * of wet, so an edit of rain also shows what happens to a child's table, to findings and to
 * expressions. The functions catalogue is shared between tests and has to be emptied after each.
 */
import { afterEach, expect, test } from 'vitest';
import type { NodeType } from '../../../common/document/documentTypes';
import { holdFunctionsMeta } from '../bridge/functionsCatalogue';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

// The catalogue lives outside the store, so one that a test holds would otherwise decide which
// expressions later tests may keep.
afterEach(() => holdFunctionsMeta(null));

const weatherOf = (store: ReturnType<typeof linkedStore>) => store.getState().model.networks[0];

test('a node’s new id goes everywhere, with its results; one that may not be used changes nothing', () => {
  const model = linkedModel();
  // The id appears as an identifier, as the start of a longer one and inside quotes; only the
  // first of these is a reference.
  const expressions = ['rain + rain_total + "rain"'];
  model.networks[0].nodes[1].configuration.table = { type: 'Expression', expressions };
  const store = storeWith(model);
  store.setState({ selectedNodeId: 'rain', selectedNodeIds: ['rain'] });
  const { changeNodeId } = store.getState();
  const before = store.getState().model;
  // ' rain ' is the old id once trimmed and so no change; 'WET' differs from the other node's id
  // by case alone.
  for (const refused of ['WET', 'if', '2rain', 'a b', ' rain ', '']) changeNodeId('rain', refused);
  // Compares by identity: a refused id must leave the very same model object, not an equal copy.
  expect(store.getState().model).toBe(before);

  changeNodeId('rain', ' shower ');
  expect(weatherOf(store)).toMatchObject({
    links: [{ parent: 'shower', child: 'wet' }],
    nodes: [
      { id: 'shower' },
      { configuration: { table: { expressions: ['shower + rain_total + "rain"'] } } },
    ],
  });
  // An array in toMatchObject has to have the same length, so the empty objects say that four
  // results are still there.
  expect(store.getState().model.dataSets[0]).toMatchObject({
    observations: [{ node: 'shower' }],
    results: [{ node: 'shower' }, {}, {}, {}],
  });
  expect(store.getState()).toMatchObject({
    selectedNodeId: 'shower',
    selectedNodeIds: ['shower'],
    modLog: {},
  });
});

test('another type starts the node anew, but a simulated node keeps an expression that it may have', () => {
  const model = linkedModel();
  const table = { type: 'Expression' as const, expressions: ['Poisson(3)'] };
  model.networks[0].nodes[0].configuration = {
    type: 'ContinuousInterval',
    states: [],
    simulated: true,
    table,
  };
  const store = storeWith(model);
  const { model: before, changeNodeType } = store.getState();
  // Giving a node the type it has already must not start it anew.
  changeNodeType('rain', 'ContinuousInterval');
  expect(store.getState().model).toBe(before);

  // No catalogue is held yet, so the expression counts as allowed and stays.
  changeNodeType('rain', 'IntegerInterval');
  expect(weatherOf(store).nodes[0].configuration).toMatchObject({ simulated: true, table });
  // From here on a ContinuousInterval node may have Normal and nothing else, so Poisson(3) cannot
  // follow it back to that type.
  holdFunctionsMeta({
    functions: { normal: { token: 'Normal', category: 'continuous', parameters: [] } },
    nodeTypes: { ContinuousInterval: { functions: ['normal'] } },
  });
  changeNodeType('rain', 'ContinuousInterval');
  expect(weatherOf(store).nodes[0].configuration.table).toMatchObject({ type: 'Manual' });

  changeNodeType('rain', 'Ranked');
  // Three default states share the chance evenly, one row of 1/3 for each.
  expect(weatherOf(store).nodes[0].configuration).toMatchObject({
    type: 'Ranked',
    states: ['Low', 'Medium', 'High'],
    table: { type: 'Manual', probabilities: Array(3).fill([1 / 3]) },
  });
  expect(weatherOf(store).nodes[0].configuration).not.toHaveProperty('simulated');
  // The node is neither simulated nor defined by an expression at this point, so both come back
  // from what was kept of its time as IntegerInterval.
  changeNodeType('rain', 'IntegerInterval');
  expect(weatherOf(store).nodes[0].configuration).toMatchObject({ simulated: true, table });
});

test('numbers below a node come back with its type, whichever types it had meanwhile', () => {
  const model = linkedModel();
  const probabilities = [
    [0.8, 0.3],
    [0.2, 0.7],
  ];
  const [, wet] = model.networks[0].nodes;
  wet.configuration.table = { type: 'Manual', probabilities, manualEdited: true };
  const store = storeWith(model);
  // The changes add up on one store: every call goes on from the type that the previous one left,
  // and the child's grid is read after the last of them.
  const gridAs = (...types: NodeType[]) => {
    for (const type of types) store.getState().changeNodeType('rain', type);
    return weatherOf(store).nodes[1].configuration.table!.probabilities;
  };
  // Ranked has three states by default, so the child's grid of two columns no longer fits its
  // parent.
  expect(gridAs('Ranked')).not.toEqual(probabilities);
  expect(gridAs('DiscreteReal', 'Boolean')).toEqual(probabilities);
  // As many states leave it where it is.
  expect(gridAs('Labelled')).toEqual(probabilities);
  // A second round through Ranked shows that the grid is kept again, not just the first time.
  expect(gridAs('Ranked', 'Boolean')).toEqual(probabilities);
});

// The node starts as No, Yes with chances 0.1 and 0.9 and a finding of Yes. Replacing Yes by Dry
// keeps the order; swapping the labels swaps rows and the child's columns. A Boolean node puts its
// false state first whatever order is given, so True, False swaps nothing. No and ' No' count as
// one label, so that edit is refused.
test.each([
  { labels: ['No', 'Dry'], type: 'Labelled', rows: [[0.1], [0.9]], columns: [0.2, 0.6], finding: 'Dry' },
  { labels: ['Yes', 'No'], type: 'Labelled', rows: [[0.9], [0.1]], columns: [0.6, 0.2], finding: 'Yes' },
  { labels: ['True', 'False'], type: 'Boolean', rows: [[0.1], [0.9]], columns: [0.2, 0.6], finding: 'True' },
  { labels: ['No', ' No'], type: 'Labelled', rows: [[0.1], [0.9]], columns: [0.2, 0.6], finding: 'Yes' },
] as const)(
  'states $labels of a $type node keep their chances',
  ({ labels, type, rows, columns, finding }) => {
    const model = linkedModel();
    const [rain, wet] = model.networks[0].nodes;
    Object.assign(rain.configuration, { type, table: { type: 'Manual', probabilities: [[0.1], [0.9]] } });
    wet.configuration.table!.probabilities = [
      [0.2, 0.6],
      [0.8, 0.4],
    ];
    const store = storeWith(model);
    store.getState().setNodeStates('rain', [...labels]);
    const [now, child] = weatherOf(store).nodes;
    expect(now.configuration.table!.probabilities).toEqual(rows);
    // The first row is enough, as a swap of the parent's states shows as a swap within it.
    expect(child.configuration.table!.probabilities![0]).toEqual(columns);
    expect(store.getState().model.dataSets[0].observations[0].entries[0].value).toBe(finding);
  },
);

// One configuration has a type that does not exist, the other lacks states; neither has a table.
// The edits have to get through without throwing.
test.each([
  { type: 'Fuzzy' as NodeType, states: ['a', 'b'] },
  { type: 'ContinuousInterval' as const, simulated: true },
])('a node of a damaged file can be given another type, and so can its parent: %o', (configuration) => {
  // With wet the damaged node itself is retyped, with rain its parent, whose change has to bring
  // the damaged child's table into line.
  for (const changed of ['rain', 'wet']) {
    const model = linkedModel();
    model.networks[0].nodes[1].configuration = configuration;
    const store = storeWith(model);
    for (const type of ['Ranked', 'IntegerInterval', 'Boolean'] as const)
      store.getState().changeNodeType(changed, type);
    const { nodes } = weatherOf(store);
    expect(nodes.find(({ id }) => id === changed)!.configuration.type).toBe('Boolean');
  }
});

test('a Boolean node’s true state keeps its chance when its label and place change at once', () => {
  const model = linkedModel();
  const { configuration } = model.networks[0].nodes[0];
  configuration.states = ['Yes', 'No'];
  configuration.table = { type: 'Manual', probabilities: [[0.9], [0.1]] };
  const store = storeWith(model);
  // Neither old label is left, so the states are matched by which one means true: Yes was first
  // with 0.9, True is second and takes 0.9 along.
  store.getState().setNodeStates('rain', ['False', 'True']);
  expect(weatherOf(store).nodes[0].configuration).toMatchObject({
    states: ['False', 'True'],
    table: { probabilities: [[0.1], [0.9]] },
  });
  expect(store.getState().model.dataSets[0].observations[0].entries[0].value).toBe('True');
});

test('linked copies that had the old name of a state follow it, with all that reads them', () => {
  const model = linkedModel();
  const [weather, road] = model.networks;
  const sky = { type: 'Labelled' as const, states: ['dry', 'wet', 'storm'] };
  weather.nodes[1].configuration = { ...sky, output: true };
  // The copy lists the same states in another order, so a rename by place would hit dry instead of
  // storm.
  road.nodes[0].configuration = { ...sky, states: ['storm', 'wet', 'dry'], input: true };
  const table = {
    type: 'Expression' as const,
    expressions: ['Comparative(if(wet == "storm", "Yes", "No"))'],
  };
  road.nodes[1].configuration.table = table;
  model.dataSets[0].observations = [{ network: 'road', node: 'wet', entries: [{ value: 'storm' }] }];
  const store = storeWith(model);
  store.getState().setNodeStates('wet', ['dry', 'wet', 'gale']);
  const { networks, dataSets } = store.getState().model;
  // Storm was third in the source and first in the copy; it is renamed where it stands.
  expect(networks[1].nodes[0].configuration.states).toEqual(['gale', 'wet', 'dry']);
  expect(networks[1].nodes[1].configuration.table!.expressions![0]).toContain('wet == "gale"');
  expect(dataSets[0].observations[0].entries).toEqual([{ value: 'gale' }]);
});

test('a renamed state is followed in every data table that names the node, but for cells that others read too', () => {
  const model = linkedModel({ links: [] });
  const rows = [
    ['1', 'yes'],
    ['2', ''],
    ['3', 'No'],
  ];
  const columns = ['step', 'rain'];
  // The first table belongs to the dynamic network, the second is named by an expression that
  // counts rows, and the third is named by nothing, so its cells must stay.
  model.dataTables = [
    { id: 't', name: 'T', columns, rows, levels: { rain: ['No', 'Yes'] } },
    { id: 'u', name: 'Houses', columns, rows },
    { id: 'v', name: 'Others', columns, rows },
  ];
  const [weather, road] = model.networks;
  Object.assign(weather, { kind: 'dynamic', dbn: { tableId: 't', futureInputs: { rain: ['Yes'] } } });
  weather.nodes[1].configuration.table!.expressions = ['AggregateCount("Houses", "step", rain, "Yes")'];
  // This network uses the first table too, but has no node rain so far and therefore does not
  // stand in the way.
  road.dbn = { tableId: 't' };
  // Makes a fresh store from the model as it is at the time, so the second call sees the node
  // added in between.
  const renamed = () => {
    const store = storeWith(model);
    store.getState().setNodeStates('rain', ['No', 'Pouring']);
    const { dataTables, networks } = store.getState().model;
    return { cells: dataTables!.map((table) => table.rows.map(([, cell]) => cell)), dataTables, networks };
  };
  const { cells, dataTables, networks } = renamed();
  // 'yes' is found although its case differs from the state's label; an empty cell stays empty.
  expect(cells).toEqual([
    ['Pouring', '', 'No'],
    ['Pouring', '', 'No'],
    ['yes', '', 'No'],
  ]);
  expect(dataTables![0].levels).toEqual({ rain: ['No', 'Pouring'] });
  expect(networks[0].dbn!.futureInputs).toEqual({ rain: ['Pouring'] });

  // Now a second network has a node rain that reads the same column with the old label, so the
  // cell keeps its text.
  road.nodes.push(structuredClone(weather.nodes[0]));
  expect(renamed().cells[0]).toEqual(['yes', '', 'No']);
});

test('hidden nodes come back in their order, and places are no reason to calculate', () => {
  const store = linkedStore();
  const { setNodeVisible, showAllNodes, setNodePosition } = store.getState();
  setNodeVisible('rain', false);
  setNodeVisible('wet', false);
  showAllNodes(1);
  // Rain is first in the node order and is shown; its flag is gone rather than true.
  expect(weatherOf(store).nodes.map(({ graphics }) => graphics?.visible)).toEqual([undefined, false]);
  showAllNodes();
  setNodePosition('wet', { x: 7, y: 8 });
  expect(weatherOf(store).nodes[1].graphics).toEqual({ graph: { position: { x: 7, y: 8 } } });
  // Hiding, showing and moving nodes have left the four results in place.
  expect(store.getState().model.dataSets[0].results).toHaveLength(4);
});
