import type { Model, Network, Node, NodeChartSettings } from '../../../common/document/documentTypes';
import type { CurveShape, NodeResult, SummaryStatistics } from '../../../common/document/resultTypes';
import { focusRange } from '../../../common/results/binShapes';
import { chartBins } from '../../../common/results/chartBins';
import { type Curve, validatedDensityCurve } from '../../../common/results/densityCurves';
import { binsInRange, type MarginalBins } from '../../../common/results/marginalBins';
import { displayCurve } from '../../../common/results/resultCurves';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { modelValueBounds, structuralEntryBounds, type ValueBounds } from '../../rules/entries/valueBounds';
import type { MarginalChartProps } from './marginalChartScales';

/** A node's numeric result, ready to be drawn in little room. */
export interface NodeChartInput {
  bins: MarginalBins;
  smoothCurve?: Curve;
  summaryStatistics?: SummaryStatistics;
  axisBounds?: ValueBounds;
  curveShape?: CurveShape | null;
  chart?: NodeChartSettings;
  integer: boolean;
}

const latest = new WeakMap<NodeResult, NodeChartInput>();

/** Null for a result without numeric values. While nothing of it changes the same record comes back, so nothing is redrawn. */
export function nodeChartInput(
  model: Model,
  network: Network,
  node: Node,
  result: NodeResult | null | undefined,
): NodeChartInput | null {
  const integer = node.configuration.type === 'IntegerInterval';
  const bins = chartBins(result?.resultValues, result?.summaryStatistics, {
    integer,
    type: node.chart?.type,
  });
  if (!result || !bins) return null;
  const own = node.configuration.input ? null : structuralEntryBounds(node);
  const { min = null, max = null } = own ?? modelValueBounds(model, node, network) ?? {};
  const known = latest.get(result);
  const isSame =
    known?.integer === integer &&
    known.chart === node.chart &&
    (known.axisBounds?.min ?? null) === min &&
    (known.axisBounds?.max ?? null) === max;
  if (isSame) return known;
  const { summaryStatistics, curveShape, resultValues } = result;
  const input: NodeChartInput = {
    bins,
    smoothCurve: validatedDensityCurve(displayCurve(result, integer), resultValues, integer),
    summaryStatistics,
    axisBounds: min === null && max === null ? undefined : { min, max },
    curveShape,
    chart: node.chart,
    integer,
  };
  latest.set(result, input);
  return input;
}

/** How a node's charts look where its settings say nothing. */
export function chartLook(chart: NodeChartSettings = {}) {
  const { type = 'line', orientation = 'vertical', filled = true, logX, logY } = chart;
  return { mode: type, orientation, filled, logX, logY } satisfies Partial<MarginalChartProps>;
}

/** The result as its node's chart settings want it; without a fixed range a narrow mass is drawn close up. */
export function chartPropsFromInput({
  bins,
  smoothCurve,
  summaryStatistics,
  axisBounds,
  curveShape,
  chart,
  integer,
}: NodeChartInput): Omit<MarginalChartProps, 'width' | 'height'> {
  return {
    ...binsInRange(bins, chart?.domain ?? focusRange(bins)),
    ...{ summaryStatistics, integer, smoothCurve, shape: curveShape },
    ...chartLook(chart),
    color: chart?.color ?? BRAND_BLUE,
    // A fixed range is shown whole, also where no value can be.
    ...(!chart?.domain && {
      axisMin: axisBounds?.min ?? undefined,
      axisMax: axisBounds?.max ?? undefined,
    }),
  };
}
