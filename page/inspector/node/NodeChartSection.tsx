/*
 * Shows a node's chart by passing its ID to the shared panel.
 */
import type { Node } from '../../../common/document/documentTypes';
import { NodeChartPanel } from '../../widgets/charts/NodeChartPanel';

export function NodeChartSection({ node }: { node: Node }) {
  return <NodeChartPanel nodeId={node.id} />;
}
