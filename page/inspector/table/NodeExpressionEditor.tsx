/*
 * Connects the general expression editor to one node in the current network, and offers
 * elicitation beside it where nothing blocks that.
 */
import type { Node } from '../../../common/document/documentTypes';
import { ElicitationView } from '../../elicitation/pages/ElicitationView';
import { networkById } from '../../model/document/modelLookUps';
import { elicitationBlocker } from '../../model/elicitation/elicitationRecord';
import { tableMatchesElicitation } from '../../model/elicitation/elicitedTableMark';
import { useModelStore } from '../../model/store/modelStore';
import { ExpressionTableEditor } from '../../tables/expression/ExpressionTableEditor';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';

/** Edits the one expression by which a node is defined. */
export function NodeExpressionEditor({ node }: { node: Node }) {
  const networkId = useCurrentNetworkId();
  const setNodeExpression = useModelStore((state) => state.setNodeExpression);
  // The selector boils the model down to a yes or no, so model changes that leave the answer as it
  // was need no new render. An unknown network counts as no.
  const canElicit = useModelStore(({ model }) => {
    const network = networkById(model, networkId);
    return !!network && !elicitationBlocker(network, node, model);
  });
  // Only the first expression is shown, and a change hands the store a list of just one. A node
  // without any starts from an empty text.
  return (
    <ExpressionTableEditor
      node={node}
      value={node.configuration.table?.expressions?.[0] ?? ''}
      showSemantics={false}
      onChange={(expression) => setNodeExpression(node.id, [expression], networkId)}
      elicit={canElicit && <ElicitationView node={node} />}
      openOnElicit={tableMatchesElicitation(node)}
    />
  );
}
