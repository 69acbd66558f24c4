import type { ReadNode } from '../calculation/calculatedCase';
import { type Distribution, rangesDistribution, statesDistribution } from '../results/distribution';
import { exactDistribution } from '../results/exactForm';
import { drawsDistribution, sortDraws } from '../results/sortedDraws';

/** Whether the node's own law is computed, not drawn. */
export function isExact({ result }: Pick<ReadNode, 'result'>): boolean {
  return result.summaryStatistics?.exact === true;
}

/** The law of a node on the number line, as exactly as the case knows it. */
export function lawOfNode({ model, result, drawn, block, type }: ReadNode): Distribution {
  const whole = type === 'IntegerInterval';
  const { exactForm, exact } = result.summaryStatistics ?? {};
  if (exactForm) return exactDistribution(exactForm);
  if (model.states) {
    const shares = result.resultValues.map(({ value }) => value);
    return statesDistribution(model.states, shares, whole);
  }
  const [only] = result.resultValues;
  if (exact && result.resultValues.length === 1)
    return rangesDistribution({ lower: [Number(only.label)], upper: [Number(only.label)], shares: [1] });
  return drawsDistribution(sortDraws(drawn.column, block.weights), whole);
}
