import type { NodeConfiguration } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import { type Distribution, storedDistribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import { drawsDistribution, type SortedDraws } from './sortedDraws';

/** A calculated node on the number line, as exactly as its case knows it; nothing for states that are names. */
export function calculatedLaw(
  result: NodeResult,
  node: Pick<NodeConfiguration, 'type' | 'states'>,
  draws: () => SortedDraws,
): Distribution | undefined {
  const { exactForm, exact, percentiles } = result.summaryStatistics ?? {};
  if (exactForm) return exactDistribution(exactForm);
  // A discretised result tells no percentiles, and has no draws.
  if (exact || !percentiles || node.states?.length) return storedDistribution(result, node);
  return drawsDistribution(draws(), node.type === 'IntegerInterval');
}
