import type { Distribution } from '../../common/results/distribution';
import type { ReadNode } from '../calculation/calculatedCase';
import { calculatedLaw } from '../results/calculatedLaw';
import { statesDistribution } from '../results/distribution';
import { sortDraws } from '../results/sortedDraws';

/** Whether the node's own law is computed, not drawn. */
export function isExact({ result }: Pick<ReadNode, 'result'>): boolean {
  return result.summaryStatistics?.exact === true;
}

/** How answers name a node. */
export function named({ node, network, name }: ReadNode) {
  return { node, network, name };
}

/** The law of a node on the number line, as exactly as the case knows it. */
export function lawOfNode({ model, result, drawn, block, type }: ReadNode): Distribution {
  const { numbers, resultValues } = result;
  if (model.states && !numbers) {
    const shares = resultValues.map(({ value }) => value);
    return statesDistribution(model.states, shares, type === 'IntegerInterval');
  }
  return calculatedLaw({ ...result, resultValues: numbers ?? resultValues }, { type }, () =>
    sortDraws(drawn.numbers ?? drawn.column, block.weights),
  )!;
}
