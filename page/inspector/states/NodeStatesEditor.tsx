import type { ComponentType } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { type NodeTypeInfo, nodeTypeInfo } from '../../model/document/nodeTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { BooleanStatesEditor } from './BooleanStatesEditor';
import { ContinuousBinsEditor } from './ContinuousBinsEditor';
import { IntegerStatesEditor } from './IntegerStatesEditor';
import { StateListEditor } from './StateListEditor';

interface StatesEditorProps {
  node: Node;
  /** The section around it has the title already. */
  embedded?: boolean;
}

const EDITORS: Record<NodeTypeInfo['editor'], ComponentType<StatesEditorProps>> = {
  boolean: BooleanStatesEditor,
  labels: StateListEditor,
  ranked: StateListEditor,
  points: StateListEditor,
  bins: ({ node }) =>
    node.configuration.type === 'IntegerInterval' ? (
      <IntegerStatesEditor node={node} />
    ) : (
      <ContinuousBinsEditor node={node} />
    ),
};

/** The states of a node, edited as its type asks for. */
export function NodeStatesEditor({ node, embedded = false }: StatesEditorProps) {
  const historyTick = useModelStore((state) => state.historyTick);
  const modelId = useModelStore((state) => state.model.id);
  const networkId = useCurrentNetworkId();
  if (isSimulationNode(node)) return null;
  const { type } = node.configuration;
  const Editor = EDITORS[nodeTypeInfo(type).editor];
  // What was typed goes when another node shows, which may have the same id, and when undo or redo changes the states.
  const key = JSON.stringify([modelId, networkId, node.id, type, historyTick]);
  return <Editor key={key} node={node} embedded={embedded} />;
}
