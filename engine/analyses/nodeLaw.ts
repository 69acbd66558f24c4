import { isComputed } from '../../common/results/isComputed';
import type { ReadNode } from '../calculation/caseForAnalyses';

/** Whether the node's own law is computed, not drawn. */
export function hasComputedLaw({ result }: Pick<ReadNode, 'result'>): boolean {
  return isComputed(result.summaryStatistics);
}

/** How answers name a node. */
export function named({ node, network, name }: ReadNode) {
  return { node, network, name };
}
