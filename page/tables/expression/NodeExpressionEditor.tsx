/*
 * Connects the expression editor to the model store for a node with a single expression. The first
 * stored expression, or an empty text if there is none, goes in, and a change is written back as a
 * list of one.
 */
import type { Node } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../shell/context/NetworkContext';
import { ExpressionTableEditor } from './ExpressionTableEditor';

/** Edits the one expression by which a node is defined. */
export function NodeExpressionEditor({ node }: { node: Node }) {
  // The change is stored under the current network, so the node must belong to it.
  const networkId = useCurrentNetworkId();
  const setNodeExpression = useModelStore((state) => state.setNodeExpression);
  return (
    <ExpressionTableEditor
      node={node}
      value={node.configuration.table?.expressions?.[0] ?? ''}
      showSemantics={false}
      onChange={(expression) => setNodeExpression(node.id, [expression], networkId)}
    />
  );
}
