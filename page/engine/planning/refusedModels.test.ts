/*
 * Builds small models and hands each one to both the rule checks and the engine, in two tables. A
 * row of the first table pairs an error code that the checks must report with a model that the
 * engine must reject; a row of the second must raise no error and yield one result per node. The
 * helpers build on one another: a single node is set beside six others, linked to the parents that
 * the row names, and wrapped into a model with one case.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Network, Node, NodeType } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { loadFunctionsMeta } from '../../model/bridge/functionsCatalogue';
import { findModelProblems } from '../../rules/problems/modelProblems';
import { calculateStream } from '../client/calculateStream';
import { engineForTests } from '../client/testing/realEngine';

// The checks and the engine must agree: what stops a calculation is refused by both, and no model that the
// engine calculates well is held back.

engineForTests();

/**
 * Types left out here, such as ContinuousInterval, get no states, which makes their nodes
 * simulated ones.
 */
const STATES: Partial<Record<NodeType, string[]>> = {
  Boolean: ['False', 'True'],
  Labelled: ['red', 'blue'],
  Ranked: ['Low', 'High'],
  DiscreteReal: ['1', '5'],
};

/**
 * A string stands for a table with that one expression. The default applies only when `states` is
 * left out: an empty list is kept and still counts as states, which is how the 'node.no-states'
 * row gets its node.
 */
function node(id: string, type: NodeType, table: NodeTable | string, states = STATES[type]): Node {
  const configuration = {
    type,
    ...(states ? { states } : { simulated: true }),
    table: typeof table === 'string' ? { type: 'Expression' as const, expressions: [table] } : table,
  };
  return { id, name: id, configuration };
}

/**
 * One row for each of two states, with every column adding up to 1: `grid()` is [[0.4], [0.6]].
 */
const grid = (columns = 1): NodeTable => ({
  type: 'Manual',
  probabilities: [0.4, 0.6].map((share) => Array<number>(columns).fill(share)),
});
/**
 * The split is on `flag`, which has two states, so two expressions fit. One expression gives the
 * 'part.size-mismatch' row, and two without a link from `flag` give 'part.stale-parent'.
 */
const partitioned = (...expressions: string[]): NodeTable => ({
  type: 'Partitioned',
  partitions: ['flag'],
  expressions,
});

/** A node "y" beside nodes of every type. */
function withNode(y: Node, parents: string[]): Partial<Network> {
  // These ids are the names that the expressions use. None of the six has a parent, so their own
  // tables never depend on the row.
  const others = [
    node('flag', 'Boolean', grid()),
    node('colour', 'Labelled', grid()),
    node('level', 'Ranked', grid()),
    node('size', 'DiscreteReal', grid()),
    node('x', 'ContinuousInterval', 'Normal(5, 4)'),
    node('n', 'IntegerInterval', 'Poisson(4)'),
  ];
  // Only the listed parents are linked to "y". That lets an expression name a node that exists but
  // is not linked, like `size` in 'expr.unlinked-parent', or one that does not exist at all, like
  // `lost`.
  return { nodes: [...others, y], links: parents.map((parent) => ({ parent, child: 'y' })) };
}

/**
 * Each observed node is given the value 5 in the only case. The members of `network` are spread
 * last, so they replace the empty defaults.
 */
function modelOf(network: Partial<Network>, observed: string[] = []): Model {
  const observations = observed.map((id) => ({ network: 'N', node: id, entries: [{ value: 5 }] }));
  const dataSets: Case[] = [{ id: 'Case 1', observations, results: [] }];
  const networks = [{ id: 'N', name: 'N', nodes: [], links: [], ...network }];
  return { id: 'M', networks, dataSets, settings: { engine: 'dd' } };
}

/**
 * Problems of any other severity are left out, so they neither satisfy the first table nor fail
 * the second.
 */
async function errorsOf(model: Model) {
  const problems = findModelProblems(model, await loadFunctionsMeta());
  return problems.filter(({ severity }) => severity === 'error').map(({ code }) => code);
}

const y = (type: NodeType, table: NodeTable | string, ...parents: string[]) =>
  modelOf(withNode(node('y', type, table), parents));

/**
 * `m` takes a figure of `x`, its mean, as its expression. Both tables use this pair, so the links
 * are left to the row.
 */
const reader = {
  nodes: [node('x', 'ContinuousInterval', 'Normal(5, 4)'), node('m', 'ContinuousInterval', 'mean(x)')],
};

// In the 'npt.too-large' row, 21 Boolean parents with two states each make 2^21 = 2,097,152
// combinations for one table.
test.each<[string, Model]>([
  ['expr.unbalanced', y('ContinuousInterval', 'Arithmetic(x + (size)', 'x', 'size')],
  ['expr.malformed-number', y('ContinuousInterval', 'Arithmetic(1.2.3 + x)', 'x')],
  ['expr.comparative-boolean', y('Labelled', 'Comparative(x > 2)', 'x')],
  ['expr.dist-nested', y('ContinuousInterval', 'Arithmetic(2 * Sensitivity(10, 20))')],
  ['expr.fn-not-allowed', y('Boolean', 'Normal(4, 2)')],
  ['expr.unknown-fn', y('ContinuousInterval', 'foo(x)', 'x')],
  ['expr.dangling-parent', y('ContinuousInterval', 'Arithmetic(lost)')],
  ['expr.unlinked-parent', y('ContinuousInterval', 'Arithmetic(size)')],
  ['expr.discrete-parent-arithmetic', y('ContinuousInterval', 'Arithmetic(flag * 3)', 'flag')],
  ['expression.labelled-numeric', y('ContinuousInterval', 'Arithmetic(abs(colour))', 'colour')],
  ['expr.unknown-state', y('Labelled', 'Comparative(if(x > 2, "red", "green"))', 'x')],
  ['expr.compare-ordered-label', y('Boolean', 'Comparative(if(colour < "red", "True", "False"))', 'colour')],
  ['expr.compare-literal-first', y('Boolean', 'Comparative(if("red" == colour, "True", "False"))', 'colour')],
  [
    'expr.compare-two-nodes',
    y('Boolean', 'Comparative(if(colour == flag, "True", "False"))', 'colour', 'flag'),
  ],
  ['expr.empty-arg', y('ContinuousInterval', 'Arithmetic(max(x, , 2))', 'x')],
  ['expr.marginal-needs-node', y('ContinuousInterval', 'Arithmetic(mean(3))')],
  ['npt.no-expression', y('ContinuousInterval', '')],
  ['part.size-mismatch', y('ContinuousInterval', partitioned('Normal(1, 1)'), 'flag')],
  ['part.stale-parent', y('ContinuousInterval', partitioned('Normal(1, 1)', 'Normal(2, 1)'))],
  ['expr.partition-parent', y('ContinuousInterval', partitioned('Normal(flag, 1)', 'Normal(2, 1)'), 'flag')],
  ['node.no-states', modelOf({ nodes: [node('a', 'Boolean', grid(), [])] })],
  [
    'npt.too-large',
    modelOf({
      nodes: [
        ...Array.from({ length: 21 }, (_, i) => node(`p${i}`, 'Boolean', grid())),
        node('a', 'Boolean', grid()),
      ],
      links: Array.from({ length: 21 }, (_, i) => ({ parent: `p${i}`, child: 'a' })),
    }),
  ],
  [
    'reader.evidence-back-flow',
    modelOf(
      {
        nodes: [...reader.nodes, node('below', 'ContinuousInterval', 'Normal(m + x, 1)')],
        links: ['x>m', 'm>below', 'x>below'].map((ends) => {
          const [parent, child] = ends.split('>');
          return { parent, child };
        }),
      },
      ['below'],
    ),
  ],
])('%s stops a calculation, and the engine refuses the model', async (code, model) => {
  // Other errors may come with the expected one, as a single mistake can break more than one rule.
  expect(await errorsOf(model)).toContain(code);
  await expect(calculateStream(model)).rejects.toThrow();
});

// The text only names the row in the test's title; the model alone is checked.
test.each<[string, Model]>([
  ['Normal(x, 4, 0, 10)', y('ContinuousInterval', 'Normal(x, 4, 0, 10)', 'x')],
  ['a bare formula', y('ContinuousInterval', 'x + max(size, level) + n * pi', 'x', 'size', 'level', 'n')],
  ['a Boolean in if()', y('ContinuousInterval', 'Arithmetic(if(flag, 3, 4))', 'flag')],
  ['all parents at once', y('ContinuousInterval', 'Arithmetic(sumParents())', 'x', 'size')],
  [
    'Indicator',
    y('ContinuousInterval', 'Arithmetic(Indicator(colour, "red") + Indicator(size, 5))', 'colour', 'size'),
  ],
  ['Sensitivity', y('ContinuousInterval', 'Sensitivity(10, 20)')],
  ['a logit', y('Labelled', 'MultinomialLogit(x)', 'x')],
  ['even states', y('Labelled', 'Comparative(DecisionUniform())', 'flag')],
  ['noisyor', y('Boolean', 'Comparative(noisyor(flag, 0.3, 0.1))', 'flag')],
  ['a ranked mean', y('Ranked', 'TNormal(wmean(1, level), 0.01, 0, 1)', 'level')],
  ['states by number', y('DiscreteReal', 'Comparative(if(x > 2, 1, 5))', 'x')],
  ['a partition', y('ContinuousInterval', partitioned('Normal(x, 1)', 'Normal(2, 1)'), 'flag', 'x')],
  ['a figure of another node', modelOf({ ...reader, links: [{ parent: 'x', child: 'm' }] })],
])('%s is calculated, and nothing holds it back', async (_, model) => {
  expect(await errorsOf(model)).toEqual([]);
  // The model has one case, so the first item of the answer holds everything: seven results for a
  // row built with `y`, two for the one built from `reader`.
  const [{ results }] = await calculateStream(model);
  expect(results).toHaveLength(model.networks[0].nodes.length);
});
