/*
 * Lays the probabilities out over the node's own table and hands that layout, its column sums and
 * the columns in view to the grid. The layout is rebuilt whenever the array is a new object, even
 * with equal numbers.
 */
import { useMemo } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { columnSums, ProbabilityGrid, useColumnsInView } from '../../tables/grid/ProbabilityGrid';
import { tableGridWith } from './elicitedColumns';

interface ElicitedTableViewProps {
  network: Network;
  node: Node;
  probabilities: number[][];
}

/** Probabilities over the node's states and its parents', to read. */
export function ElicitedTableView({ network, node, probabilities }: ElicitedTableViewProps) {
  const layout = useMemo(() => tableGridWith(network, node, probabilities), [network, node, probabilities]);
  const sums = useMemo(() => columnSums(layout), [layout]);
  return <ProbabilityGrid layout={layout} sums={sums} view={useColumnsInView(layout)} />;
}
