import { planCrossNetworkCalculation } from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { hasSummaryValue } from '../../../common/document/nodePredicates';
import { type StatisticKey, statisticNamed } from '../../../common/results/statistics';
import { networkById } from '../document/modelLookUps';

const TYPES = {
  mean: 'Mean',
  median: 'Median',
  mode: 'Mode',
  variance: 'Variance',
  standardDeviation: 'StandardDeviation',
} satisfies Partial<Record<StatisticKey, NetworkLinkType>>;

export type SummaryStatistic = keyof typeof TYPES | 'percentile';

/** The statistics that a link may pass in place of a distribution. */
export const SUMMARY_STATISTICS: readonly { value: SummaryStatistic; label: string }[] = [
  ...(Object.keys(TYPES) as (keyof typeof TYPES)[]).map((value) => {
    const { label, longLabel = label } = statisticNamed(value);
    return { value, label: longLabel };
  }),
  { value: 'percentile', label: 'Percentile' },
];

export const SUMMARY_STATISTIC_LABELS = Object.fromEntries(
  SUMMARY_STATISTICS.map(({ value, label }) => [value, label]),
) as Record<SummaryStatistic, string>;

/** The percentile counts for the statistic "percentile" only. */
export function linkTypeForSummary(statistic: string, percentile = 50): NetworkLinkType {
  if (statistic === 'percentile') return percentile <= 50 ? 'LowerPercentile' : 'UpperPercentile';
  return Object.hasOwn(TYPES, statistic) ? TYPES[statistic as keyof typeof TYPES] : 'Mean';
}

export function summaryOfLink({ summaryStat, type }: NetworkLink): SummaryStatistic {
  if (summaryStat) return summaryStat as SummaryStatistic;
  if (type === 'LowerPercentile' || type === 'UpperPercentile') return 'percentile';
  const found = Object.entries(TYPES).find(([, each]) => each === type);
  return found ? (found[0] as keyof typeof TYPES) : 'mean';
}

/** What a link out of a node can pass: a summary statistic, or the probability of one of its states. */
interface LinkSourceInfo {
  summary: boolean;
  state: boolean;
  states: string[];
}

export function linkSourceInfo(model: Model, networkId: string, nodeId: string): LinkSourceInfo {
  const network = networkById(model, networkId);
  const node = network?.nodes.find(({ id }) => id === nodeId);
  const states = node?.configuration.states ?? [];
  const summary = !!node && hasSummaryValue(node);
  return { summary, state: !summary && states.length > 0, states };
}

/** Some values are passed between networks, so that a network's sources are calculated before it. */
export function crossNetworkPassesValues(model: Model, particle: boolean): boolean {
  return !!model.links?.length && planCrossNetworkCalculation(model, particle).passes.length > 0;
}
