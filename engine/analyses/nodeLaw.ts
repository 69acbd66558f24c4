import type { ReadNode } from '../calculation/calculatedCase';

/** Whether the node's own law is computed, not drawn. */
export function isExact({ result }: Pick<ReadNode, 'result'>): boolean {
  return result.summaryStatistics?.exact === true;
}

/** How answers name a node. */
export function named({ node, network, name }: ReadNode) {
  return { node, network, name };
}
