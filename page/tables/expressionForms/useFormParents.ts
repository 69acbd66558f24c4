import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeParents } from '../../../common/document/parentCombinations';
import { networkById } from '../../model/document/modelLookUps';
import { latestEarlierSteps } from '../../model/dynamic/lagRules';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import type { ExpressionParent } from '../functions/parentInsertion';

/** What every form of an expression is given. */
export interface ExpressionFormProps {
  node: Node;
  value: string;
  onChange(expression: string): void;
  /** Parents that have one expression for each of their states. */
  excludeParentIds?: readonly string[];
}

/** The node's network, and the parents that a form may use. */
export function useFormParents({
  node,
  excludeParentIds = [],
}: Pick<ExpressionFormProps, 'node' | 'excludeParentIds'>): {
  network: Network | undefined;
  parents: ExpressionParent[];
} {
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  const steps = network && latestEarlierSteps(network, node.id);
  const parents = nodeParents(network, node)
    .filter(({ id }) => !excludeParentIds.includes(id))
    .map(({ id, name, configuration: { type, states } }) => ({
      id,
      name: name || id,
      type,
      states,
      lag: steps?.get(id),
    }));
  return { network, parents };
}
