import type { Network, Node, NodeType, ParentLink } from '../../../../common/document/documentTypes';
import { parentStates, statePositions } from '../../../../common/document/parentCombinations';
import type { NodeTable } from '../../../../common/document/tableTypes';
import { evaluateFormula, type FormulaValue } from '../../../../common/expressions/evaluateFormula';
import { parseExpressionCall } from '../../../../common/expressions/expressionCall';
import { parseFormula } from '../../../../common/expressions/formula';
import { trueFalseStates } from '../booleanFunctions';

// Small networks for the tests of this folder, and what the expression of a node yields in each of its columns.

export function nodeOf(id: string, type: NodeType, states: string[], table?: NodeTable): Node {
  return { id, name: id, configuration: { type, states, ...(table && { table }) } };
}

/** A network whose last node is the child of the others, or of the listed parents. */
export function childNetwork(
  nodes: Node[],
  parents: (string | ParentLink)[] = nodes.slice(0, -1).map(({ id }) => id),
): Network {
  const child = nodes[nodes.length - 1].id;
  const links = parents.map((parent) => (typeof parent === 'string' ? { parent, child } : parent));
  return { id: 'net', name: 'net', nodes, links };
}

export function nodeIn(network: Network, id: string): Node {
  return network.nodes.find((node) => node.id === id)!;
}

/** The states of the node's parents in each column of its table, by parent id. */
export function columnsOf(network: Network, node: Node): Record<string, string>[] {
  const parents = parentStates(network, node);
  const total = parents.reduce((count, { states }) => count * states.length, 1);
  return Array.from({ length: total }, (_, column) => {
    const positions = statePositions(column, parents);
    return Object.fromEntries(parents.map(({ id, states }, i) => [id, states[positions[i]]]));
  });
}

/** What `Comparative(…)` yields in each column. */
export function yieldedValues(network: Network, node: Node, expression: string): FormulaValue[] {
  const formula = parseFormula(parseExpressionCall(expression)!.args.join(', '));
  return columnsOf(network, node).map((states) =>
    evaluateFormula(
      formula,
      Object.fromEntries(
        Object.entries(states).map(([id, state]) => [id, readsAs(nodeIn(network, id), state)]),
      ),
    ),
  );
}

function readsAs(parent: Node, state: string) {
  const { type } = parent.configuration;
  if (type === 'Boolean') return Number(state === trueFalseStates(parent)![0]);
  return type === 'DiscreteReal' ? Number(state) : state;
}
