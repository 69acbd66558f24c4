/*
 * Checks what survives when a construct is built again in a model that somebody has worked on. The
 * helpers play the engine: from a list of plants they make the nodes and the matching spec.
 * rebuild() then calls rebuiltModel twice, first on an empty network and, after the user's
 * changes, on the result with another list or outcome. The tests compare the model before and
 * after, and read the sentences of goneWithRebuild about what was lost.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import type { ConstructSubgraph, LearningSpec, NodeRole } from '../../../common/document/learningTypes';
import { goneWithRebuild } from './goneWithRebuild';
import { rebuiltModel } from './rebuiltModel';

const law = (id: string, name: string, expression: string): Node => ({
  ...{ id, name },
  configuration: {
    ...{ type: 'ContinuousInterval', simulated: true, states: [] },
    table: { type: 'Expression', expressions: [expression] },
  },
});

/** Rates of plants that are drawn from one population, and the choice of one for the prediction. */
function subgraphOf(plants: string[], outcome = 'Events'): ConstructSubgraph {
  // Plants A and B give the states A, B and 'a new group', all with the same weight.
  const states = [...plants, 'a new group'];
  const choice: Node = {
    ...{ id: 'group_pred', name: 'Group (new case)' },
    configuration: {
      ...{ type: 'Labelled', states },
      table: { type: 'Manual', probabilities: states.map(() => [1]) },
    },
  };
  // The id carries the plant's name, so a plant that stays is found again under its id, while a
  // renamed one counts as a new node.
  const rates = plants.map((plant) => law(`rate_${plant}`, `rate (${plant})`, 'Gamma(mean, 1)'));
  const role = (name: string, changes?: Partial<NodeRole>): NodeRole => ({ role: name, ...changes });
  // The finding on x is the number of plants, which shows from which build it comes. As a working
  // node, x has its findings replaced at each rebuild.
  return {
    nodes: [
      law('mean', 'Mean rate', 'Uniform(0, 10)'),
      ...rates,
      ...[choice, law('x_pred', outcome, 'Poisson(mean)'), law('x', 'Data', 'Poisson(mean)')],
    ],
    links: [...rates.map(({ id }) => id), 'x', 'x_pred'].map((child) => ({ parent: 'mean', child })),
    observations: [{ node: 'x', entries: [{ value: `${plants.length}` }] }],
    nodeRoles: {
      mean: role('hyperparameter'),
      ...Object.fromEntries(rates.map(({ id }) => [id, role('parameter')])),
      ...{ group_pred: role('input'), x_pred: role('prediction') },
      x: role('likelihood', { working: true }),
    },
  };
}

/**
 * The values of y hang on the length of the outcome's name: 'events' gives 6 and 7 for two plants,
 * 'repairs' 7 and 8. Another outcome thus brings other values as well, and a prediction counts as
 * renewed only if both differ.
 */
const specOf = (plants: string[], valueName = 'events'): LearningSpec => ({
  ...{ pooling: 'perGroup', valueName },
  rows: plants.map((group) => ({ group, events: 1, exposure: 1 })),
  series: plants.map((_, i) => ({ y: valueName.length + i })),
});

const at = (node: string, value: string) => ({ network: 'net', node, entries: [{ value }] });

/** The network of some plants, changed by somebody, and built again. */
function rebuild(plants: string[], worked: (model: Model) => Model, now = ['A', 'B'], outcome = 'events') {
  // The construct names its network and has no node group, so all nodes of 'net' belong to it.
  // 'cost' stands outside and holds a reader for links.
  const empty: Model = {
    networks: [
      { id: 'net', name: 'Plants', nodes: [], links: [] },
      { id: 'cost', name: 'Cost', nodes: [law('reads', 'Repairs', 'Normal(0, 1)')], links: [] },
    ],
    dataSets: ['Dry', 'Wet'].map((id) => ({ id, observations: [], results: [] })),
    constructs: [{ id: 'c', kind: 'eventRate', network: 'net', group: '', spec: specOf(plants) }],
  };
  // The user's changes are made on a model that was itself built, so its nodes have the roles and
  // positions of a real one.
  const before = worked(rebuiltModel({ model: empty }, 'c', subgraphOf(plants), specOf(plants))!);
  const after = rebuiltModel({ model: before }, 'c', subgraphOf(now, outcome), specOf(now, outcome))!;
  const node = (id: string) => after.networks[0].nodes.find((each) => each.id === id)!;
  return { before, after, node, gone: goneWithRebuild(before, after) };
}

const withNode = (model: Model, id: string, change: (node: Node) => Partial<Node>): Model => ({
  ...model,
  networks: model.networks.map((network) => ({
    ...network,
    nodes: network.nodes.map((node) => (node.id === id ? { ...node, ...change(node) } : node)),
  })),
});
/**
 * The authored mark is what makes a law the user's; without it the rebuild would take the engine's
 * table. The cleared output gives the test a setting of the user's that differs from a newly built
 * node.
 */
const typed = (model: Model, id: string, expression: string) =>
  withNode(model, id, ({ configuration }) => ({
    configuration: {
      ...configuration,
      output: undefined,
      table: { type: 'Expression', expressions: [expression], authored: ['expression'] },
    },
  }));
const link = (sourceNode: string) => {
  return { sourceNetwork: 'net', sourceNode, targetNetwork: 'cost', targetNode: 'reads' };
};

// A third plant joins, while all that the user touched belongs to A, B and the choice between
// them.
test('typed laws, marks, groups of nodes and the findings of all cases stay', () => {
  const { after, node, gone } = rebuild(
    ['A', 'B'],
    (model) => ({
      ...typed(model, 'rate_A', 'Gamma(2, mean)'),
      nodeGroups: [{ id: 'ngrp-7', network: 'net', label: 'Mine', members: ['rate_B'] }],
      dataSets: model.dataSets.map((each) => ({
        ...each,
        observations: [...each.observations, at('rate_B', '2')],
        interventions: [{ network: 'net', node: 'group_pred', state: 'B' }],
      })),
    }),
    ['A', 'B', 'C'],
  );
  expect(node('rate_A').configuration).toMatchObject({ table: { expressions: ['Gamma(2, mean)'] } });
  expect(node('rate_A').configuration.output).toBeUndefined();
  // law() sets no output, so the true on the new node comes from the build, whereas rate_A keeps
  // its cleared one.
  expect(node('rate_C').configuration.output).toBe(true);
  // rate_C does not join: the group is one of the user's, not the construct's own.
  expect(after.nodeGroups).toEqual([{ id: 'ngrp-7', network: 'net', label: 'Mine', members: ['rate_B'] }]);
  for (const { observations, interventions } of after.dataSets) {
    // The finding on x went from 2 to 3 with the third plant and was put behind the user's.
    expect(observations).toEqual([at('rate_B', '2'), at('x', '3')]);
    expect(interventions).toHaveLength(1);
  }
  expect(gone).toEqual([]);
});

test('what has lost its place is told by name', () => {
  // Plant C is missing from the second build. Case “Dry” has chosen C and case “Wet” A, so just
  // one of them loses its finding on the choice, though both lose the one on rate_C.
  const { after, gone } = rebuild(['A', 'B', 'C'], (model) => ({
    ...withNode(typed(model, 'rate_C', 'Gamma(2, 1)'), 'rate_C', () => ({ description: 'Old pumps' })),
    links: [link('rate_A'), link('rate_C')],
    dataSets: model.dataSets.map((each, i) => ({
      ...each,
      observations: [...each.observations, at('rate_C', '2'), at('group_pred', i ? 'A' : 'C')],
    })),
  }));
  expect(gone).toEqual([
    'the link from “rate (C)” to “Repairs” in Cost',
    'what cases “Dry” and “Wet” say of “rate (C)”',
    'what case “Dry” says of “Group (new case)”',
    'the law typed for “rate (C)”',
    'the notes on “rate (C)”',
  ]);
  expect(after.links).toEqual([link('rate_A')]);
  expect(after.dataSets[1].observations).toContainEqual(at('group_pred', 'A'));
});

test('a corrected name takes the findings on its state along', () => {
  // The rows differ in one text, Bee against B, which is taken as a correction. rate_Bee goes too,
  // but nothing was said of it, so there is nothing to tell.
  const { after, gone } = rebuild(['A', 'Bee'], (model) => ({
    ...model,
    dataSets: model.dataSets.map((each) => ({ ...each, observations: [at('group_pred', 'Bee')] })),
  }));
  expect(after.dataSets[0].observations).toContainEqual(at('group_pred', 'B'));
  expect(gone).toEqual([]);
});

test('with another outcome its readers go on, and what was found of the old one does not count', () => {
  // The id x_pred is made again, so the link holds. The node itself is taken as the engine makes
  // it, which is why even the name the user chose gives way, while the message still uses that
  // name.
  const { after, node, gone } = rebuild(
    ['A', 'B'],
    (model) => ({
      ...withNode(model, 'x_pred', () => ({ name: 'My events' })),
      links: [link('x_pred')],
      dataSets: model.dataSets.map((each) => ({ ...each, observations: [at('x_pred', '3')] })),
    }),
    ['A', 'B'],
    'repairs',
  );
  expect(after.links).toHaveLength(1);
  expect(node('x_pred').name).toBe('repairs');
  expect(gone).toEqual(['what cases “Dry” and “Wet” say of “My events”']);
});

test('cards that somebody has moved stay, with new ones below them; others follow the layout', () => {
  const place = ({ graphics }: Node) => graphics!.graph!.position!;
  const own = { x: 77, y: 555 };
  const moved = rebuild(
    ['A', 'B'],
    (model) => withNode(model, 'rate_A', () => ({ graphics: { graph: { position: own } } })),
    ['C', 'A', 'B'],
  );
  expect(place(moved.node('rate_A'))).toEqual(own);
  expect(place(moved.node('rate_C')).y).toBeGreaterThan(own.y);
  // With no card moved, adding C later must give the same networks as having C from the start.
  const followed = rebuild(['A', 'B'], (model) => model, ['C', 'A', 'B']);
  expect(followed.after.networks).toEqual(
    rebuild(['C', 'A', 'B'], (model) => model, ['C', 'A', 'B']).after.networks,
  );
});

test('what shows the network as it was before goes, unless an analysis asks about it', () => {
  // Owned by learning and made from 'net', both views count as former ones once 'net' is rebuilt.
  // Each has a time table of its own, so it can be seen which table goes along.
  const view = (id: string) => ({
    ...{ id, name: id, nodes: [], links: [], ownedBy: 'learning' as const },
    ...{ seriesViewOf: { network: 'net', key: '' }, dbn: { tableId: `dt_${id}` } },
  });
  const { after } = rebuild(['A', 'B'], (model) => ({
    ...model,
    networks: [...model.networks, view('shown'), view('asked')],
    dataTables: ['dt_shown', 'dt_asked'].map((id) => ({ id, name: id, columns: [], rows: [] })),
    analyses: [{ id: 'a', kind: 'dataFit', title: 'Fit', scope: { networkId: 'asked' }, settings: {} }],
  }));
  expect(after.networks.map(({ id }) => id)).toEqual(['net', 'cost', 'asked']);
  // The view that the analysis names stays as an ordinary network: it loses the mark that ties it
  // to the series, and keeps its table.
  expect(after.networks[2]).not.toHaveProperty('seriesViewOf');
  expect(after.dataTables!.map(({ id }) => id)).toEqual(['dt_asked']);
});
