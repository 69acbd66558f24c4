/*
 * Prepares the figures that set the factual outcome beside the counterfactual one: the contrasts
 * of their quantiles, and each one's chance of exceeding a shared threshold.
 */
import type { Node } from '../../../common/document/documentTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { typedNumber } from '../../kit/text/typedNumber';
import { useDistribution } from '../../tables/laws/useDistribution';
import { CONTRASTED, type CounterfactualRead, distributionContrasts } from './counterfactualEffects';
import { distributionOf, lawOf } from './outcomeLaws';

const PERCENTILES = { quantiles: CONTRASTED };

/** How the outcome's distributions differ, and how likely it is greater than a number that is typed. */
export function useCounterfactualContrasts(read: CounterfactualRead, node: Node, typed: string) {
  const [before, after] = [read.factualOutcome, read.counterfactualOutcome].map(lawOf);
  const median = distributionOf(before, node)?.quantile(0.5);
  // A typed number wins; failing that the factual median serves for both outcomes. With neither
  // finite, the threshold stays undefined.
  const threshold = [typedNumber(typed), median].find(isFiniteNumber);
  const factual = useDistribution(before, node.configuration, PERCENTILES);
  const counterfactual = useDistribution(after, node.configuration, PERCENTILES);
  // Without a threshold the list is empty rather than the calls skipped, since hooks must run in
  // the same order on each render.
  const asked = { exceed: threshold === undefined ? [] : [threshold] };
  const chances = [
    useDistribution(before, node.configuration, asked),
    useDistribution(after, node.configuration, asked),
  ];
  return {
    contrasts: distributionContrasts(factual, counterfactual),
    pending: [factual, counterfactual].some(({ status }) => status === 'pending'),
    threshold,
    chances,
  };
}
