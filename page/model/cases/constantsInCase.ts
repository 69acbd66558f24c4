import type { Case, Network, Node } from '../../../common/document/documentTypes';
import { isNumberText } from '../tables/tableConstants';

/** Constant name → its value in a case. */
export type ConstantValues = ReadonlyMap<string, number | string>;

type Findings = Pick<Case, 'observations'> | undefined;

/** The node's constants as the case sets them. */
export function resolveNodeConstants(
  { id: networkId }: Pick<Network, 'id'>,
  { id, configuration }: Node,
  dataSet: Findings,
): ConstantValues {
  const values = new Map((configuration.variables ?? []).map(({ name, value }) => [name, value]));
  for (const { node, network, constantName, entries } of dataSet?.observations ?? []) {
    if (node !== id || !constantName || (network && network !== networkId)) continue;
    const value = entries[0]?.value;
    if (isNumberText(value)) values.set(constantName, Number(value));
  }
  return values;
}

/** The node with the case's values for its constants; the same one when the case sets none. */
export function nodeInCase(network: Pick<Network, 'id'>, node: Node, dataSet: Findings): Node {
  const { variables } = node.configuration;
  if (!variables?.length) return node;
  const values = resolveNodeConstants(network, node, dataSet);
  if (variables.every(({ name, value }) => values.get(name) === value)) return node;
  const set = variables.map(({ name, value }) => ({ name, value: values.get(name) ?? value }));
  return { ...node, configuration: { ...node.configuration, variables: set } };
}
