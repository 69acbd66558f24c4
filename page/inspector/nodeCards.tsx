import type { ComponentType } from 'react';
import type { Node } from '../../common/document/documentTypes';
import { isSimulationNode } from '../../common/document/nodePredicates';
import { networkById } from '../model/document/modelLookUps';
import { useModelStore } from '../model/store/modelStore';
import {
  FLOATING_SECTION_FLAGS,
  type FloatingFlag,
  type FloatingSectionKind,
} from '../model/store/storeModelHelpers';
import { NodeConstantsEditor } from '../tables/NodeConstantsEditor';
import { useCurrentNetworkId } from '../widgets/NetworkContext';
import { MarginalsCard } from './node/MarginalsCard';
import { NodeChartSection } from './node/NodeChartSection';
import { NodeColorEditor } from './node/NodeColorEditor';
import { NodeDetailsCard } from './node/NodeDetailsCard';
import { NodeIoRoleEditor } from './node/NodeIoRoleEditor';
import { ObservationCard } from './node/ObservationCard';
import { StatisticsCard } from './node/StatisticsCard';
import { NodeStatesEditor } from './states/NodeStatesEditor';
import { NodeTableSection } from './table/NodeTableSection';
import { TableSummaryView } from './table/TableSummaryView';

export interface NodeCardRow {
  kind: FloatingSectionKind;
  title: string;
  card: ComponentType<{ node: Node }>;
  /** Changes the node, so it is not there for a node that is only looked at. */
  edits?: boolean;
  /** Stands in the inspector for a card that edits, where the node is only looked at. */
  reads?: boolean;
  applies?(node: Node): boolean;
}

/** The cards of a node from top to bottom, in the inspector and in windows of their own. */
export const NODE_CARDS: readonly NodeCardRow[] = [
  { kind: 'node', title: 'Node', card: NodeDetailsCard, edits: true },
  { kind: 'evidence', title: 'Observation', card: ObservationCard },
  {
    kind: 'states',
    title: 'States',
    card: ({ node }) => <NodeStatesEditor node={node} embedded />,
    edits: true,
    applies: (node) => !isSimulationNode(node),
  },
  { kind: 'npt', title: 'Probability table', card: NodeTableSection, edits: true },
  { kind: 'npt', title: 'Probability table', card: TableSummaryCard, reads: true },
  { kind: 'io', title: 'Connections', card: NodeIoRoleEditor, edits: true },
  { kind: 'constants', title: 'Constants', card: NodeConstantsEditor, edits: true },
  { kind: 'chart', title: 'Chart', card: NodeChartSection },
  { kind: 'statistics', title: 'Statistics', card: StatisticsCard },
  { kind: 'marginals', title: 'Marginals', card: MarginalsCard },
  { kind: 'appearance', title: 'Appearance', card: NodeColorEditor, edits: true },
];

function TableSummaryCard({ node }: { node: Node }) {
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  return network && <TableSummaryView node={node} network={network} />;
}

/** Takes a card out of the inspector into a window, or back. */
export function toggleFloating(kind: FloatingSectionKind): void {
  const flag = FLOATING_SECTION_FLAGS[kind];
  const toggle = `toggle${flag[0].toUpperCase()}${flag.slice(1)}` as `toggle${Capitalize<FloatingFlag>}`;
  useModelStore.getState()[toggle]();
}
