import type { Network } from '../../../common/document/documentTypes';
import { conformChildTables } from '../document/childTables';
import { renamedStates, renameStatesInExpressions } from './stateRenames';
import { moveNodeStates } from './stateReorders';

/** The network with other states of a node: what its tables say of the states that stay is the same. */
export function withNodeStates(
  network: Network,
  nodeId: string,
  states: string[],
  typedOver = false,
): Network {
  const { type, states: before = [] } = network.nodes.find(({ id }) => id === nodeId)!.configuration;
  const renames = renamedStates(before, states, { boolean: type === 'Boolean', typedOver });
  const withOwn = (each: Network, labels: string[]): Network => ({
    ...each,
    nodes: each.nodes.map((node) =>
      node.id === nodeId ? { ...node, configuration: { ...node.configuration, states: labels } } : node,
    ),
  });
  // A Boolean node's true state may get another place and another label at once.
  const labels = before.map((label) => renames.get(label) ?? label);
  const renamed = renameStatesInExpressions(withOwn(network, labels), nodeId, renames);
  return conformChildTables(moveNodeStates(renamed, withOwn(renamed, states), nodeId), nodeId, network);
}
