import { crossNetworkModeOf } from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { isValueLink } from '../../../common/document/linkedValueNames';
import { hasSummaryValue } from '../../../common/document/nodePredicates';

/** The statistics that a link may pass in place of a distribution. */
export const SUMMARY_STATISTICS = [
  { value: 'mean', label: 'Mean' },
  { value: 'median', label: 'Median' },
  { value: 'mode', label: 'Mode' },
  { value: 'variance', label: 'Variance' },
  { value: 'standardDeviation', label: 'Standard deviation' },
  { value: 'percentile', label: 'Percentile' },
] as const;

export type SummaryStatistic = (typeof SUMMARY_STATISTICS)[number]['value'];

export const SUMMARY_STATISTIC_LABELS = Object.fromEntries(
  SUMMARY_STATISTICS.map(({ value, label }) => [value, label]),
) as Record<SummaryStatistic, string>;

const TYPES: Record<Exclude<SummaryStatistic, 'percentile'>, NetworkLinkType> = {
  mean: 'Mean',
  median: 'Median',
  mode: 'Mode',
  variance: 'Variance',
  standardDeviation: 'StandardDeviation',
};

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
export interface LinkSourceInfo {
  summary: boolean;
  state: boolean;
  states: string[];
}

export function linkSourceInfo(model: Model, networkId: string, nodeId: string): LinkSourceInfo {
  const network = model.networks.find(({ id }) => id === networkId);
  const node = network?.nodes.find(({ id }) => id === nodeId);
  const states = node?.configuration.states ?? [];
  const summary = !!node && hasSummaryValue(node);
  return { summary, state: !summary && states.length > 0, states };
}

/** Some values are passed between networks, so that a network's sources are calculated before it. */
export function crossNetworkPassesValues(model: Model, particle: boolean): boolean {
  if (!model.links?.length) return false;
  if (!particle) return true;
  const mode = crossNetworkModeOf(model);
  return mode === 'automatic' ? model.links.some(isValueLink) : mode === 'passResults';
}
