/*
 * Checks that rolledUp recovers a step network from networks that repeat it, and what it reports
 * beside that network. Two of the tests start from a plan and let writtenOut make the copies, so
 * the result can be held against the plan itself; the other two build the chain of networks by
 * hand, with the links that pass values along it. The expectations centre on roles, lags and
 * steps, which folding has to infer from ids, links and tables.
 */
import { expect, test } from 'vitest';
import type { Case, Model } from '../../common/document/documentTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { rolledUp } from './rollUp';
import { writtenOut } from './unroll';

/**
 * One expression and no states, so a node made here is folded through its expressions and never as
 * a probability grid.
 */
const node = (id: string, expression: string) => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
  },
});

test('folds a written-out network back into the step that it came from', () => {
  const states = ['no', 'yes'];
  // A row for each state and a column for each state of the step before, so the columns sum to
  // one: 0.9 + 0.1 and 0.4 + 0.6.
  const probabilities = [
    [0.9, 0.4],
    [0.1, 0.6],
  ];
  const plan: DbnStepPlan = {
    nodes: [
      { id: 'a', role: 'static', expression: 'Normal(1, 2)' },
      { id: 'u', role: 'input' },
      { id: 'x', role: 'dynamic', expression: 'Normal(a*Previous(x) + u, 1)', initial: 'Normal(a, 3)' },
      {
        id: 's',
        role: 'dynamic',
        states,
        nodeType: 'Labelled',
        parents: ['Previous(s)'],
        probabilities,
        initial: [[0.5], [0.5]],
      },
    ],
    table: {
      columns: ['u', 'x'],
      rows: [
        [1, 2.5],
        [3, null],
        [2, 4],
      ],
    },
    horizon: 0,
  };
  // The model below has no links between networks, so u can come back as an input only if its
  // copies hold constants, while the cells of x can only come from the observations.
  const { subgraph, observations } = writtenOut(plan);
  const model = { networks: [{ id: 'w', name: 'W (unrolled)', ...subgraph }], links: [] } as unknown as Model;
  const { network, dataTable, steps, notReady, notes } = rolledUp(model, ['w'], {
    observations,
  } as unknown as Case);
  // Three rows and a horizon of 0 make three steps. Empty notes also mean that no finding was left
  // out and no later step differed in form from the last.
  expect([network.name, steps, notReady, notes]).toEqual(['W', 3, [], []]);
  const made = Object.fromEntries(network.nodes.map((each) => [each.id, each]));
  expect(Object.entries(made).map(([id, { timeRole }]) => [id, timeRole])).toEqual([
    ['a', 'static'],
    ['u', 'input'],
    ['x', 'dynamic'],
    ['s', 'dynamic'],
  ]);
  expect(made.x.configuration.table).toMatchObject({
    expressions: ['Normal(a*Previous(x) + u, 1)'],
    initialExpressions: ['Normal(a, 3)'],
  });
  expect(made.s.configuration.table).toMatchObject({ probabilities, initialProbabilities: [[0.5], [0.5]] });
  expect(network.links).toContainEqual({ parent: 's', child: 's', lag: 1 });
  // Cells are text and steps count from 1. The null of x in the second row returns as an empty
  // cell, and s has no column because nothing was found for it.
  expect(dataTable).toMatchObject({
    columns: ['step', 'u', 'x'],
    rows: [
      ['1', '1', '2.5'],
      ['2', '3', ''],
      ['3', '2', '4'],
    ],
  });
});

test('reads a chain of networks through the nodes that hand values on, and keeps what feeds single steps', () => {
  // Only the first year lacks before: it has no earlier stock to take in and starts from a law of
  // its own.
  const step = (number: number) => ({
    id: `year${number}`,
    name: `Year ${number}`,
    nodes: [
      node('stock', number === 1 ? 'Normal(100, 25)' : 'Normal(before + order, 4)'),
      node('order', 'Normal(0, 1)'),
      ...(number === 1 ? [] : [node('before', 'Normal(0, 1)')]),
    ],
    links: ['before', 'order'].map((parent) => ({ parent, child: 'stock' })),
  });
  const link = (sourceNetwork: string, sourceNode: string, targetNetwork: string, targetNode: string) => ({
    sourceNetwork,
    sourceNode,
    targetNetwork,
    targetNode,
  });
  // The years stand out of order here and in the call below, so a step cannot be taken from the
  // position in either list.
  const model = {
    networks: [
      step(2),
      step(1),
      step(3),
      { id: 'plan', name: 'Plan', nodes: [node('p', 'Normal(0, 1)')], links: [] },
    ],
    links: [
      link('year1', 'stock', 'year2', 'before'),
      link('year2', 'stock', 'year3', 'before'),
      ...[1, 2, 3].map((year) => link('plan', 'p', `year${year}`, 'order')),
    ],
  } as unknown as Model;
  const { network, links, notReady } = rolledUp(model, ['year2', 'year1', 'year3'], undefined);
  expect(notReady).toEqual([]);
  // No before is left, because each of its copies is fed by the previous year; stock now reads
  // itself one step back instead.
  expect(network.nodes.map(({ id }) => id)).toEqual(['stock', 'order']);
  expect(network.nodes[0].configuration.table).toMatchObject({
    expressions: ['Normal(Previous(stock) + order, 4)'],
    initialExpressions: ['Normal(100, 25)'],
  });
  // Plan feeds order in all three years. Were one of these links missing, notReady would tell of 2
  // of 3 steps.
  expect(network.nodes[1]).toMatchObject({ timeRole: 'input', perStepLink: true });
  expect(links.map(({ targetNetwork, targetNode, step: at }) => [targetNetwork, targetNode, at])).toEqual(
    [1, 2, 3].map((at) => [network.id, 'order', at]),
  );
});

test('folds a chain whose nodes carry their step in their ids, as written-out networks do', () => {
  const reads = (child: string, ...parents: string[]) => parents.map((parent) => ({ parent, child }));
  // Both x_0 and x_1 start from Normal(0, 3), and from x_2 on each node reads the two before it.
  // Received nodes have a law too, which must not show up in the result.
  const chain = [
    { id: 'fixed', nodes: [node('a', 'Normal(1, 2)')], links: [] },
    { id: 'n0', nodes: [node('x_0', 'Normal(0, 3)')], links: [] },
    {
      id: 'n1',
      nodes: [node('x_0', 'Normal(0, 1)'), node('x_0_carry', 'Arithmetic(x_0)'), node('x_1', 'Normal(0, 3)')],
      links: reads('x_0_carry', 'x_0'),
    },
    ...[2, 3].map((t) => {
      const [before, earlier] = [`x_${t - 1}`, `x_${t - 2}`];
      const own = node(`x_${t}`, `Normal(${before} + ${earlier} + a, 1)`);
      const carry = t === 2 ? [node('x_1_carry', 'Arithmetic(x_1)')] : [];
      const given = [before, earlier, 'a'].map((id) => node(id, 'Normal(0, 1)'));
      return { id: `n${t}`, nodes: [...given, ...carry, own], links: reads(own.id, before, earlier, 'a') };
    }),
  ];
  // n3 gets x_1 by way of n2, which passes it through x_1_carry, so its origin lies two links
  // back.
  const links = [
    ['fixed.a', 'n2.a'],
    ['fixed.a', 'n3.a'],
    ['n0.x_0', 'n1.x_0'],
    ['n1.x_0_carry', 'n2.x_0'],
    ['n1.x_1', 'n2.x_1'],
    ['n2.x_1_carry', 'n3.x_1'],
    ['n2.x_2', 'n3.x_2'],
    ['fixed.a', 'plan.p'],
    ['n2.x_1', 'plan.q'],
    ['n2.x_2', 'plan.r'],
  ].map(([source, target]) => {
    const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = [source.split('.'), target.split('.')];
    return { sourceNetwork, sourceNode, targetNetwork, targetNode };
  });
  const networks = chain.map((each) => ({ ...each, name: each.id }));
  const ids = networks.map(({ id }) => id);
  const plan = {
    id: 'plan',
    name: 'Plan',
    nodes: ['p', 'q', 'r'].map((id) => node(id, 'Normal(0, 1)')),
    links: [],
  };
  const model = { networks: [...networks, plan], links } as unknown as Model;
  // The order in which they were chosen tells nothing.
  const { network, steps, notReady, read } = rolledUp(model, ids.toReversed(), undefined);
  expect([steps, notReady]).toEqual([4, []]);
  // What plan reads is told by its origin: n2.x_1 was only received there and was made in n1 at
  // index 1, so it counts as step 2.
  expect(read!.map((each) => [each.node, each.step])).toEqual([
    ['a', 1],
    ['x', 2],
    ['x', 3],
  ]);
  expect(network.nodes.map(({ id, timeRole }) => [id, timeRole])).toEqual([
    ['a', 'static'],
    ['x', 'dynamic'],
  ]);
  // The last copy is Normal(x_2 + x_1 + a, 1) at index 3: x_2 lies one step back and x_1 two,
  // while a is fixed and keeps its plain name.
  expect(network.nodes[1].configuration.table).toMatchObject({
    expressions: ['Normal(Previous(x) + Previous(x, 2) + a, 1)'],
    initialExpressions: ['Normal(0, 3)'],
  });
});

// Taken as steps, 11 and 22 would stretch the run beyond its four steps or merge both nodes into
// one.
test('numbers in the names of fixed nodes are no steps', () => {
  const plan: DbnStepPlan = {
    nodes: [
      ...['q11', 'q22'].map((id) => ({ id, role: 'static' as const, expression: 'Gamma(2, 1)' })),
      { id: 'x', role: 'dynamic', expression: 'Normal(Previous(x) + q11, q22)', initial: 'Normal(0, q11)' },
    ],
    table: { columns: [], rows: [] },
    horizon: 4,
  };
  const { subgraph } = writtenOut(plan);
  const { nodes, links } = subgraph;
  const isFixed = ({ id }: { id: string }) => id.startsWith('q');
  const steps = nodes.filter((each) => !isFixed(each));
  // The same with a network for each step, which takes what it reads from the networks before it.
  const chain = steps.map((own) => {
    const read = links.filter(({ child }) => child === own.id);
    const given = read.map(({ parent }) => node(parent, 'Normal(0, 1)'));
    return { id: `w${own.id}`, name: own.id, nodes: [...given, own], links: read };
  });
  // Each received node is linked to the network that made it: the fixed one for the q nodes,
  // otherwise that of the earlier x.
  const passed = chain.flatMap(({ id, links: read }) =>
    read.map(({ parent }) => ({
      sourceNetwork: isFixed({ id: parent }) ? 'fixed' : `w${parent}`,
      sourceNode: parent,
      targetNetwork: id,
      targetNode: parent,
    })),
  );
  const fixed = { id: 'fixed', name: 'Fixed', nodes: nodes.filter(isFixed), links: [] };
  const models = [
    { networks: [{ id: 'w', name: 'W', ...subgraph }], links: [] },
    { networks: [fixed, ...chain], links: passed },
  ] as unknown as Model[];
  // One network with all copies and a chain of networks must fold to the same result.
  for (const model of models) {
    const ids = model.networks.map(({ id }) => id);
    const found = rolledUp(model, ids, undefined);
    expect([found.steps, found.notReady]).toEqual([4, []]);
    expect(found.network.nodes.map(({ id, timeRole }) => [id, timeRole])).toEqual([
      ['q11', 'static'],
      ['q22', 'static'],
      ['x', 'dynamic'],
    ]);
  }
});
