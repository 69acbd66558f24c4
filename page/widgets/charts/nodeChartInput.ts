/*
 * Turns a node's result into a plain record of picture, bins, statistics and axis bounds, then
 * into the props of a marginal chart. The record is remembered per result object, so an unchanged
 * node yields the identical reference. The second step only reads that record and fills in
 * defaults where the node's settings are silent.
 */
import type { Model, Network, Node, NodeChartSettings } from '../../../common/document/documentTypes';
import type { LawPicture, NodeResult, SummaryStatistics } from '../../../common/document/resultTypes';
import { type MarginalBins, numberBins } from '../../../common/results/marginalBins';
import { resultPicture } from '../../../common/results/resultPicture';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { modelValueBounds, structuralEntryBounds, type ValueBounds } from '../../rules/entries/valueBounds';
import type { MarginalChartProps } from './marginalChartScales';

/** A node's numeric result, ready to be drawn in little room. */
export interface NodeChartInput {
  picture: LawPicture;
  bins: MarginalBins;
  summaryStatistics?: SummaryStatistics;
  axisBounds?: ValueBounds;
  chart?: NodeChartSettings;
  integer: boolean;
}

/**
 * Holds one record for each result object, the latest, so another chart setting on the same result
 * replaces it; the entry does not keep its result alive.
 */
const latest = new WeakMap<NodeResult, NodeChartInput>();

/** Null for a result without numeric values. While nothing of it changes the same record comes back, so nothing is redrawn. */
export function nodeChartInput(
  model: Model,
  network: Network,
  node: Node,
  result: NodeResult | null | undefined,
): NodeChartInput | null {
  const integer = node.configuration.type === 'IntegerInterval';
  const bins = numberBins(result, integer);
  const picture = resultPicture(result, integer);
  if (!result || !bins || !picture) return null;
  const own = node.configuration.input ? null : structuralEntryBounds(node);
  // Without structural bounds, as for a node with input, the model's bounds apply; an end that
  // neither gives becomes null.
  const { min = null, max = null } = own ?? modelValueBounds(model, node, network) ?? {};
  const known = latest.get(result);
  // The chart is compared by reference, the bounds by number. Picture, bins and statistics need no
  // check, as they follow from the result, which is the key; a result altered in place would
  // therefore keep its old record.
  const isSame =
    known?.integer === integer &&
    known.chart === node.chart &&
    (known.axisBounds?.min ?? null) === min &&
    (known.axisBounds?.max ?? null) === max;
  if (isSame) return known;
  const input: NodeChartInput = {
    picture,
    bins,
    summaryStatistics: result.summaryStatistics,
    axisBounds: min === null && max === null ? undefined : { min, max },
    chart: node.chart,
    integer,
  };
  latest.set(result, input);
  return input;
}

/** How a node's charts look where its settings say nothing. */
export function chartLook(chart: NodeChartSettings = {}) {
  const { type = 'line', orientation = 'vertical', filled = true, logX, logY, domain: range } = chart;
  return { mode: type, orientation, filled, logX, logY, range } satisfies Partial<MarginalChartProps>;
}

/** The result as its node's chart settings want it. */
export function chartPropsFromInput({
  picture,
  bins,
  summaryStatistics,
  axisBounds,
  chart,
  integer,
}: NodeChartInput): Omit<MarginalChartProps, 'width' | 'height'> {
  return {
    ...{ picture, bins: bins.bins, summaryStatistics, integer },
    ...chartLook(chart),
    color: chart?.color ?? BRAND_BLUE,
    axisMin: axisBounds?.min ?? undefined,
    axisMax: axisBounds?.max ?? undefined,
  };
}
