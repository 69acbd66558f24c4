/*
 * Checks which variables a prepared group ends up with when numeric nodes are read by tables,
 * formulas or both. Small builders describe nodes, `modelOf` turns them into a document model, and
 * `variablesOf` runs that through `readModel` and `preparedGroup` and writes each group as one
 * line of text. The cases compare these lines, so the order of variables and of their parents
 * counts as much as who reads whom.
 */
import { describe, expect, it } from 'vitest';
import type { Model, NetworkLink, NodeConfiguration } from '../../common/document/documentTypes';
import { nodeKey, type Variable } from './networkModel';
import { preparedGroup } from './preparedGroup';
import { readModel } from './readModel';

type Given = Partial<NodeConfiguration> & { parents?: string[] };

const RANGES = ['0 - 5', '5 - 10'];
/**
 * The default applies only when `states` is left out: an explicit empty list stays empty, which
 * `simulated` relies on.
 */
const number = (expression: string, parents: string[] = [], states = RANGES): Given => ({
  states,
  parents,
  table: { type: 'Expression', expressions: [expression] },
});
/**
 * One row per state and one entry per combination of parent states. The default counts two states
 * for each parent, so two parents give 2 ** 2 = 4 columns.
 */
const typed = (parents: string[] = [], columns = 2 ** parents.length): Given => ({
  states: RANGES,
  parents,
  table: { type: 'Manual', probabilities: [0.5, 0.5].map((share) => Array(columns).fill(share)) },
});
/**
 * Type and states come after the spread to replace those given; the table fits still, as both
 * lists have two states.
 */
const named = (given: Given): Given => ({ ...given, type: 'Boolean', states: ['False', 'True'] });
const simulated = (expression: string, parents: string[]): Given => ({
  ...number(expression, parents, []),
  simulated: true,
});

/**
 * `parents` is taken out of each configuration and becomes links within the network. A type in the
 * configuration wins over `ContinuousInterval`, because it is spread later.
 */
function modelOf(networks: Record<string, Record<string, Given>>, links: string[]): Model {
  return {
    id: 'm',
    networks: Object.entries(networks).map(([id, nodes]) => ({
      id,
      name: id,
      nodes: Object.entries(nodes).map(([node, { parents: _, ...configuration }]) => ({
        id: node,
        name: node,
        configuration: { type: 'ContinuousInterval', ...configuration } as NodeConfiguration,
      })),
      links: Object.entries(nodes).flatMap(([child, { parents = [] }]) =>
        parents.map((parent) => ({ parent, child })),
      ),
    })),
    links: links.map((link): NetworkLink => {
      // "A.a > B.b" becomes [["A", "a"], ["B", "b"]], so ids must contain neither a dot nor " > ".
      const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = link
        .split(' > ')
        .map((end) => end.split('.'));
      return { sourceNetwork, sourceNode, targetNetwork, targetNode, type: 'Marginals' };
    }),
    settings: { particle: { crossNetwork: 'sequential' } } as unknown as Model['settings'],
    dataSets: [],
  };
}

/** Each variable with those that it reads: "a" for a number or named states, "a's state" for the state of a number. */
function variablesOf(model: Model) {
  const read = readModel(model, true);
  return read.groups.map((_, place) => {
    const { group } = preparedGroup(read, place);
    const nameOf = ({ node, index, as }: Variable) => {
      // `hidden` turns index 0 into -1, so the key reads "0/-1" and "/-" marks a state kept apart
      // from its number. A variable that stands for no node has an empty `as`, which leaves only
      // its node's own index to go by.
      const isHidden = as.length ? nodeKey(as[0]).includes('/-') : node.index < 0;
      // Every node that a variable stands for must lead back to it through `positions`; with an
      // empty `as` this holds trivially.
      expect(as.every((each) => group.positions.get(nodeKey(each)) === index)).toBe(true);
      // Boolean nodes keep their bare name although they have states, since they have no number to
      // be confused with.
      return `${node.id}${isHidden || (node.type !== 'Boolean' && node.states) ? "'s state" : ''}`;
    };
    return group.variables
      .map((each) => [nameOf(each), ...each.parents.map((parent) => nameOf(group.variables[parent]))])
      .map(([name, ...parents]) => (parents.length ? `${name} < ${parents.join(', ')}` : name))
      .join('; ');
  });
}

const a = number('Normal(5, 4)');

describe('nodes that are numbers', () => {
  it.each<[string, Record<string, Given>, string]>([
    ['a law alone', { a }, 'a'],
    ['a typed table alone', { a: typed(), b: typed(['a']) }, "a's state; b's state < a's state"],
    ['a law that a table goes by', { a, b: named(typed(['a'])) }, "a; a's state < a; b < a's state"],
    ['a law that a formula reads', { a, b: number('Arithmetic(2 * a)', ['a']) }, 'a; b < a'],
    [
      'a typed table that a formula reads',
      { a: typed(), b: simulated('Arithmetic(2 * a)', ['a']), c: named(typed(['a'])) },
      "a's state; a < a's state; b < a; c < a's state",
    ],
    [
      'a choice by the state, and its number in the formulas',
      {
        a,
        b: {
          ...simulated('', ['a']),
          table: { type: 'Partitioned', partitions: ['a'], expressions: ['Normal(a, 1)', 'Normal(0, 1)'] },
        },
      },
      "a; a's state < a; b < a, a's state",
    ],
    [
      'a question for the state',
      { a: typed(), b: simulated('Arithmetic(Indicator(a, "0 - 5"))', ['a']) },
      "a's state; b < a's state",
    ],
    [
      'a question for the state beside the number',
      { a, b: simulated('Arithmetic(a * Indicator(a, "0 - 5"))', ['a']) },
      "a; a's state < a; b < a, a's state",
    ],
    [
      'states that are single numbers',
      { a: { ...number('Poisson(1)', [], ['0', '1', '2']), type: 'IntegerInterval' } },
      "a's state",
    ],
  ])('%s', (_, nodes, expected) => {
    // One network without links between networks makes one group, hence a single string.
    expect(variablesOf(modelOf({ A: nodes }, []))).toEqual([expected]);
  });

  it.each<[string, Record<string, Record<string, Given>>, string[]]>([
    [
      'typed on both sides of a link',
      { A: { a: typed() }, B: { b: typed(), c: named(typed(['b'])) } },
      ["a's state", "b's state; c < b's state"],
    ],
    [
      'typed, and read as a number behind the link',
      { A: { a: typed() }, B: { b: typed(), c: simulated('Arithmetic(b)', ['b']), d: named(typed(['b'])) } },
      ["a's state; a < a's state", "b; b's state < b; c < b; d < b's state"],
    ],
    [
      'a law that a table behind the link goes by',
      { A: { a }, B: { b: typed(), c: named(typed(['b'])) } },
      ['a', "b; b's state < b; c < b's state"],
    ],
  ])('over a One-way link: %s', (_, networks, expected) => {
    // One string per group, the source network A before B, which reads it.
    expect(variablesOf(modelOf(networks, ['A.a > B.b']))).toEqual(expected);
  });
});
