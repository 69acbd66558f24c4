import type { Case, Model, Network, Node, NodeChartSettings } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { readFinding } from '../../../common/document/readFinding';
import type {
  LawPicture,
  NodeResult,
  ResultValue,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { type MarginalBins, marginalBins, pointResultValues } from '../../../common/results/marginalBins';
import { percentileAt, quantileAt } from '../../../common/results/percentileReading';
import { resultPicture } from '../../../common/results/resultPicture';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { findFindingEntry, findObservationEntry } from '../../model/cases/observationIndex';
import { caseIndex } from '../pickers/ColorSwatch';
import { automaticRange, fullRange, type ValueRange } from './chartAxis';
import type { DrawnResult } from './marginalChartScales';

/** How the panel shows a node, until it is saved with it. */
export interface ChartView {
  type: 'line' | 'histogram';
  orientation: 'vertical' | 'horizontal';
  showStats: boolean;
  showInterval: boolean;
  interval: readonly [number, number];
  showPercentile: boolean;
  showLegend: boolean;
  logX: boolean;
  logY: boolean;
  /** Ids of the cases compared. */
  cases: readonly string[];
  /** Absent: the median. */
  cursor?: number;
  /** Typed for the cursor, which then stands at it, whatever `cursor` says. */
  percentile?: number;
  /** Absent: everything. */
  range?: ChartRange;
}

/** Both ends as values, or as percentiles. */
export interface ChartRange {
  unit: 'value' | 'percentile';
  lo: number;
  hi: number;
}

export function storedChartView(
  chart: NodeChartSettings = {},
  caseIds: readonly string[],
  activeCase: string,
): ChartView {
  const { type = 'line', orientation = 'vertical', interval = [5, 95], showLegend = true, domain } = chart;
  const cases = (chart.cases ?? []).filter((id) => caseIds.includes(id));
  return {
    ...{ type, orientation, interval, showLegend, cursor: chart.cursor },
    showStats: !!chart.showStats,
    showInterval: !!chart.showInterval,
    showPercentile: !!chart.showPercentile,
    logX: !!chart.logX,
    logY: !!chart.logY,
    cases: cases.length ? cases : [activeCase],
    range: domain && { unit: 'value', lo: domain[0], hi: domain[1] },
  };
}

/** A case that has something to draw of the node. */
export interface ListedCase {
  id: string;
  color: string;
  values: readonly ResultValue[];
  /** Null where the values are no numbers. */
  bins: MarginalBins | null;
  picture: LawPicture | null;
  statistics?: SummaryStatistics;
  result?: NodeResult;
}

export function listedCases(model: Model, network: Network, node: Node): ListedCase[] {
  return model.dataSets.flatMap((dataSet, i) => {
    const listed = listedCase(dataSet, network, node);
    if (!listed) return [];
    const own = caseIndex(model, dataSet.id);
    return [{ ...listed, id: dataSet.id, color: paletteColor(own < 0 ? i : own) }];
  });
}

/** The same for a dynamic network at one of its steps, as it was answered for the case. */
export function listedStep(dataSet: Case, network: Network, node: Node, result: NodeResult): ListedCase[] {
  const results = [{ ...result, network: network.id }];
  const listed = listedCase({ ...dataSet, observations: [], interventions: [], results }, network, node);
  return listed ? [{ ...listed, id: dataSet.id, color: paletteColor(0) }] : [];
}

function listedCase(dataSet: Case, network: Network, node: Node): Omit<ListedCase, 'id' | 'color'> | null {
  const integer = isInteger(node);
  const result = findObservationEntry(dataSet.results, network.id, node.id);
  const observed = settledPoint(dataSet, network.id, node);
  // Where the node has intervals as its states, the result's figures are those of the whole interval.
  if (observed) {
    const picture = resultPicture({ resultValues: observed }, integer);
    return { values: observed, bins: marginalBins(observed, integer), picture, result };
  }
  const { resultValues: values, summaryStatistics: statistics } = result ?? {};
  if (!result || !values?.length) return null;
  const isNumeric = isContinuousNode(node);
  const bins = isNumeric ? marginalBins(result.numbers ?? values, integer) : null;
  return { values, bins, picture: isNumeric ? resultPicture(result, integer) : null, statistics, result };
}

export function isInteger({ configuration }: Node): boolean {
  return configuration.type === 'IntegerInterval';
}

const points = new WeakMap<object, ResultValue[] | null>();

/** A numeric node that is set to one number, or observed as one, has no other value. */
export function settledPoint(dataSet: Case, networkId: string, node: Node): ResultValue[] | null {
  if (!isContinuousNode(node)) return null;
  const forced = findObservationEntry(dataSet.interventions, networkId, node.id);
  const observation = findFindingEntry(dataSet.observations, networkId, node.id);
  const isValue = readFinding(node, observation)?.kind === 'value';
  const source = forced ?? (isValue ? observation!.entries[0] : undefined);
  if (!source) return null;
  // Kept, so that the same observation is not read anew at every redraw.
  if (!points.has(source)) points.set(source, pointResultValues(node, source.value));
  return points.get(source)!;
}

export interface ChartWindow {
  unit: ChartRange['unit'];
  /** The ends as the range fields show them. */
  shown: readonly [number, number];
  /** The same as values. */
  values: readonly [number, number];
  zoomed: boolean;
}

interface AxisView extends Pick<ChartView, 'type' | 'logX' | 'logY'> {
  integer: boolean;
}

/** A case whose values are numbers. */
export type DrawnCase = ListedCase & { bins: MarginalBins; picture: LawPicture };

export function isDrawn(listed: ListedCase): listed is DrawnCase {
  return !!listed.bins && !!listed.picture;
}

export function drawnResult({ picture, bins, statistics }: DrawnCase): DrawnResult {
  return { picture, bins: bins.bins, summaryStatistics: statistics };
}

/** The stretch of values that the cases are seen through; a range that misses them all counts as none. */
export function chartWindow(
  range: ChartRange | undefined,
  drawn: readonly DrawnCase[],
  { type, ...look }: AxisView,
): ChartWindow {
  const [lowest, highest] = fullRange(drawn.map(({ picture }) => picture));
  const own = automaticRange(drawn.map(drawnResult), { mode: type, ...look });
  const slack = 1e-9 * (highest - lowest);
  const valuesAt = (percent: number) => drawn.map((each) => quantileAt(percent, each).x);
  const valuesOf = ({ unit, lo, hi }: ChartRange): ValueRange => {
    const ends: ValueRange =
      unit === 'value'
        ? [lo, hi]
        : [lo > 0 ? Math.min(...valuesAt(lo)) : lowest, hi < 100 ? Math.max(...valuesAt(hi)) : highest];
    return ends[0] <= ends[1] ? ends : [ends[1], ends[0]];
  };
  const overlaps = ([lo, hi]: ValueRange) => hi > lowest + slack && lo < highest - slack;
  const used = range && overlaps(valuesOf(range)) ? range : undefined;
  const unit = range?.unit ?? 'value';
  const values = used ? valuesOf(used) : own;
  return {
    unit,
    shown: used ? [used.lo, used.hi] : unit === 'value' ? own : [0, 100],
    values,
    zoomed: [own, [lowest, highest]].every((each) =>
      each.some((end, i) => Math.abs(end - values[i]) > slack),
    ),
  };
}

/** The same stretch told in the other unit. Without a zoom there is none to make: rounded ends would cut a little off. */
export function convertedRange(
  unit: ChartRange['unit'],
  { values: [from, to], zoomed }: Pick<ChartWindow, 'values' | 'zoomed'>,
  focus: ListedCase,
): ChartRange | undefined {
  if (!zoomed) return unit === 'value' ? undefined : { unit, lo: 0, hi: 100 };
  const convert = (value: number) =>
    unit === 'value'
      ? Number(formatSignificant(value, 5))
      : Number(percentileAt(value, focus).pct.toFixed(1));
  return { unit, lo: convert(from), hi: convert(to) };
}

/** What is kept on the node of the panel's view. */
export function chartToStore(
  { range: _, percentile: __, interval, cases, ...options }: ChartView,
  cursor: number,
  { zoomed, values }: ChartWindow,
): NodeChartSettings {
  return {
    ...options,
    interval: [...interval],
    cases: [...cases],
    cursor,
    // Absent, so that a zoom saved before goes.
    domain: zoomed ? [...values] : undefined,
  };
}
