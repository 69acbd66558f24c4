import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { NetworkLink, Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { rangesDistribution, storedDistribution } from '../../../common/results/distribution';
import { exactDistribution } from '../../../common/results/exactForm';
import { matchStateName } from '../document/stateNames';
import { isKnown, pointResult } from './numberResults';

/**
 * What the link passes of its source's result: all of it, or one number in the place of a distribution, and no values
 * where the source has no such number.
 */
export function passedResult(
  link: NetworkLink,
  source: Node | undefined,
  result: NodeResult | null | undefined,
): NodeResult | null | undefined {
  if (!result || !source || !isStatisticLink(link)) return result;
  const value = passedNumber(link, source, result);
  const { exact } = result.summaryStatistics ?? {};
  return isKnown(value)
    ? pointResult(source.id, value, { mean: value, ...(exact && { exact }) })
    : { node: source.id, resultValues: [] };
}

function passedNumber(
  { type, percentile, passState = '' }: NetworkLink,
  source: Node,
  result: NodeResult,
): number | undefined {
  if (type === 'State') {
    const state = matchStateName(source, passState) ?? passState;
    return result.resultValues.find(({ label }) => label === state)?.value;
  }
  const form = result.summaryStatistics?.exactForm;
  const law = form
    ? exactDistribution(form)
    : source.configuration.type === 'Ranked'
      ? rankedDistribution(result)
      : storedDistribution(result, source.configuration);
  switch (type) {
    case 'Median':
      return law?.quantile(0.5);
    case 'Mode':
      return law?.mode;
    case 'Variance':
      return law?.variance;
    case 'StandardDeviation':
      return law && Math.sqrt(law.variance);
    case 'LowerPercentile':
      return law?.quantile((percentile ?? 25) / 100);
    case 'UpperPercentile':
      return law?.quantile((percentile ?? 75) / 100);
    default:
      return law?.mean;
  }
}

/** The states share the numbers from 0 to 1 evenly. */
function rankedDistribution({ resultValues }: NodeResult) {
  const { length } = resultValues;
  return rangesDistribution({
    lower: resultValues.map((_, i) => i / length),
    upper: resultValues.map((_, i) => (i + 1) / length),
    shares: resultValues.map(({ value }) => value),
  });
}
