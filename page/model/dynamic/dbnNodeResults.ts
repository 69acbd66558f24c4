import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import type {
  CurvePoint,
  DbnNodeSeries,
  DbnResult,
  NodeResult,
  ResultValue,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { networkById } from '../store/storeModelHelpers';
import { dbnStepCount } from './dbnResult';

/** "smoothed": every finding informs every step; "filtered": only those up to the step. */
export type DbnView = 'smoothed' | 'filtered';

/** The result of a node in the case that is asked about. */
export type NodeResultSource = (networkId: string, nodeId: string) => NodeResult | null | undefined;

const NO_FILTERED_ANSWER = 'smoothed: no filtered answer';

/** A node's figures at one step, from 0, as an ordinary result; null where it has none or was observed. */
export function nodeResultAtStep(
  result: DbnResult | null | undefined,
  nodeId: string,
  step: number,
  view: DbnView = 'smoothed',
): NodeResult | null {
  const forecast = result?.forecasts?.[nodeId];
  if (forecast) return forecast.unavailable ? null : summaryNodeResult(nodeId, forecast);
  const series = result?.nodes?.[nodeId];
  if (!series) return summaryNodeResult(nodeId, result?.parameters?.[nodeId]);
  if (series.states) return statesAtStep(result, nodeId, series, step, view);
  return figuresAtStep(nodeId, series, step, view);
}

function statesAtStep(
  result: DbnResult,
  nodeId: string,
  series: DbnNodeSeries,
  step: number,
  view: DbnView,
): NodeResult | null {
  const filtered = view === 'filtered' && !!series.filtered;
  const probabilities = (filtered ? series.filtered : series.probabilities)?.[step];
  if (!probabilities) return null;
  const exact = Array.isArray(series.exact) ? series.exact[step] : result.exact === 'exact';
  const summaryStatistics: SummaryStatistics = {
    ...(exact && { exact }),
    ...(view === 'filtered' && !filtered && { viewNote: NO_FILTERED_ANSWER }),
  };
  return {
    node: nodeId,
    resultValues: series.states!.map((label, i) => ({ label, value: probabilities[i] ?? 0 })),
    ...(Object.keys(summaryStatistics).length > 0 && { summaryStatistics }),
  };
}

function figuresAtStep(
  nodeId: string,
  series: DbnNodeSeries,
  step: number,
  view: DbnView,
): NodeResult | null {
  if ((series.observed?.[step] ?? null) !== null) return null;
  const smoothed = view === 'smoothed';
  const stored = smoothed && series.results?.[step];
  if (stored) return { ...stored, node: nodeId };

  const filtered = !smoothed && !!series.filteredMean;
  const [means, spreads, bandLists, densities] = filtered
    ? [series.filteredMean, series.filteredSd, series.filteredBands, series.filteredDensity]
    : [series.mean, series.sd, series.bands, series.density];
  const mean = means?.[step];
  if (!isFiniteNumber(mean)) return null;
  const sd = spreads?.[step];
  const bands = bandLists?.[step];
  const exact = Array.isArray(series.exact) && series.exact[step];
  const meanError = series.meanSe?.[step] ?? series.mcSe?.[step];
  const distinctDraws = series.distinct?.[step];
  const summary: SummaryStatistics = {
    mean,
    ...(!smoothed && !filtered && { viewNote: NO_FILTERED_ANSWER }),
    ...spreadFigures(sd),
    ...bandFigures(bands),
    ...(exact && { exact }),
    ...(smoothed && !exact && isFiniteNumber(meanError) && { particleSamplingError: meanError }),
    ...(smoothed && !exact && isFiniteNumber(distinctDraws) && { distinctDraws }),
  };
  if (isNearZero(mean, sd)) return pointResult(nodeId, mean, summary);

  const values = smoothed ? series.values?.[step] : undefined;
  if (values?.some(isPointMass)) return { node: nodeId, resultValues: values, summaryStatistics: summary };
  return continuousResult(nodeId, summary, bands, densities?.[step]);
}

/** A range of no width that holds some probability. */
function isPointMass({ label, value }: ResultValue) {
  const range = labelRange(label);
  return value > 0 && !!range && range[0] === range[1];
}

/** The figures of a node that has one value for the whole run, or of a forecast. */
interface NodeSummary {
  mean?: number;
  sd?: number;
  bands?: number[];
  exact?: boolean;
  particleSamplingError?: number;
  density?: [number[], number[]];
  result?: NodeResult;
}

export function summaryNodeResult(
  nodeId: string,
  figures: NodeSummary | null | undefined,
): NodeResult | null {
  if (!figures) return null;
  const { mean, sd, bands, exact, particleSamplingError, density, result } = figures;
  if (result) return { ...result, node: nodeId };
  if (!isFiniteNumber(mean)) return null;
  const summary: SummaryStatistics = {
    mean,
    ...spreadFigures(sd),
    ...bandFigures(bands),
    ...(exact && { exact }),
    ...(isFiniteNumber(particleSamplingError) && { particleSamplingError }),
  };
  if (isNearZero(mean, sd)) return pointResult(nodeId, mean, summary);
  return continuousResult(nodeId, summary, bands, density);
}

function continuousResult(
  node: string,
  summaryStatistics: SummaryStatistics,
  bands: number[] | null | undefined,
  density: [number[], number[]] | null | undefined,
): NodeResult {
  const [points = [], heights = []] = density ?? [];
  const resultValues = percentilesToBins(bands) ?? rangeToBin(points) ?? [];
  const curve = points.map((x, i): CurvePoint => [x, heights[i]]);
  const drawn = curve.length >= 2 && resultValues.length > 0;
  return { node, resultValues, summaryStatistics, ...(drawn && { smoothCurve: curve }) };
}

function spreadFigures(sd: number | null | undefined): SummaryStatistics {
  return isFiniteNumber(sd) ? { standardDeviation: sd, variance: sd ** 2 } : {};
}

const BAND_PERCENTS = ['5', '25', '50', '75', '95'];

function bandFigures(bands: number[] | null | undefined): SummaryStatistics {
  if (bands?.length !== BAND_PERCENTS.length) return {};
  return {
    median: bands[2],
    percentiles: Object.fromEntries(BAND_PERCENTS.map((percent, i) => [percent, bands[i]])),
  };
}

/** Ranges between the 5th, 25th, 50th, 75th and 95th percentile, with a short one for each tail. */
export function percentilesToBins(bands: readonly number[] | null | undefined): ResultValue[] | null {
  if (bands?.length !== 5 || !(bands[4] > bands[0])) return null;
  const [p5, p25, , p75, p95] = bands;
  const edges = [p5 - (p25 - p5) / 2, ...bands, p95 + (p95 - p75) / 2];
  return [0.05, 0.2, 0.25, 0.25, 0.2, 0.05].map((value, i) => ({
    label: `${edges[i]} - ${edges[i + 1]}`,
    value,
  }));
}

/** All probability in the one range that the points span. */
export function rangeToBin(points: readonly number[] | null | undefined): ResultValue[] | null {
  const [first, last] = [points?.[0], points?.at(-1)];
  return points && points.length >= 2 && last! > first! ? [{ label: `${first} - ${last}`, value: 1 }] : null;
}

const NUMBER = String.raw`[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?`;
const NUMBER_RANGE = new RegExp(`^(${NUMBER}|) - (${NUMBER}|)$`, 'i');

/** The two ends of a label such as "-1 - 2.5"; an end left out is 0. */
export function labelRange(label: string): [low: number, high: number] | null {
  const [found, low, high] = NUMBER_RANGE.exec(label) ?? [];
  return found === undefined ? null : [Number(low), Number(high)];
}

/** The 5th, 25th, 50th, 75th and 95th percentile of any result. */
export function resultPercentiles(result: NodeResult): number[] | null {
  const { mean, percentiles, standardDeviation, variance } = result.summaryStatistics ?? {};
  if (!isFiniteNumber(mean)) return null;
  const known = BAND_PERCENTS.map((percent) => percentiles?.[percent]);
  if (known.every(isFiniteNumber)) return known;

  const labelled = result.resultValues.map(({ label, value }) => ({ range: labelRange(label), value }));
  const ranges = (labelled.every(({ range }) => range) ? labelled : [])
    .filter(({ range, value }) => value > 0 && range![1] >= range![0])
    .map(({ range, value }) => ({ low: range![0], high: range![1], value }))
    .sort((a, b) => a.low - b.low);
  if (ranges.length) return BAND_PERCENTS.map((percent) => quantileOfRanges(ranges, Number(percent) / 100));
  const spread = standardDeviation ?? Math.sqrt(variance ?? 0);
  return spread > 0 ? null : BAND_PERCENTS.map(() => mean);
}

function quantileOfRanges(ranges: { low: number; high: number; value: number }[], q: number) {
  const total = ranges.reduce((sum, { value }) => sum + value, 0);
  let before = 0;
  for (const { low, high, value } of ranges) {
    const share = value / total;
    if (before + share >= q) return low + ((high - low) * (q - before)) / share;
    before += share;
  }
  return ranges.at(-1)!.high;
}

/** The spread is nothing but rounding. */
function isNearZero(mean: number, spread: number | null | undefined): boolean {
  return isFiniteNumber(spread) && (spread <= 1e-12 || spread <= 1e-6 * Math.abs(mean));
}

export function pointResult(node: string, value: number, summary: SummaryStatistics): NodeResult {
  return {
    node,
    resultValues: [{ label: String(value), value: 1 }],
    summaryStatistics: { ...summary, standardDeviation: 0, variance: 0 },
  };
}

export function observedAtStep(
  result: DbnResult | null | undefined,
  nodeId: string,
  step: number,
): number | string | null {
  return result?.nodes?.[nodeId]?.observed?.[step] ?? null;
}

/** The number that an input node is set to at a step, from 0: by the time table, then by the forecast's values. */
export function inputValueAtStep(
  model: Model,
  network: Network,
  nodeId: string,
  step: number,
): number | null {
  if (network.nodes.find(({ id }) => id === nodeId)?.timeRole !== 'input') return null;
  const table = timeTableOf(model, network);
  const rows = table?.rows ?? [];
  if (step >= rows.length) {
    const value = network.dbn?.futureInputs?.[nodeId]?.[step - rows.length];
    return isFiniteNumber(value) ? value : null;
  }
  const column = timeTableColumns(network, table).get(nodeId);
  const cell = column === undefined ? '' : (rows[step][table!.columns.indexOf(column)] ?? '').trim();
  return cell && Number.isFinite(Number(cell)) ? Number(cell) : null;
}

/** What a link into a dynamic network reads: a dynamic source at the link's step, else at the end of its run. */
export function sourceResult(
  model: Model,
  { sourceNetwork, sourceNode, step }: NetworkLink,
  resultOf: NodeResultSource | undefined,
): NodeResult | null | undefined {
  const source = networkById(model, sourceNetwork);
  if (source?.kind !== 'dynamic') return resultOf?.(sourceNetwork, sourceNode);
  const answer = source.dbnResult?.result;
  if (!answer) return null;
  const at = (step || dbnStepCount(answer)) - 1;
  // An observed step has no calculated figures: its value is known.
  const observed = observedAtStep(answer, sourceNode, at);
  const result =
    nodeResultAtStep(answer, sourceNode, at) ??
    (typeof observed === 'number' ? pointResult(sourceNode, observed, { mean: observed }) : null);
  return step ? result : withNormalLaw(answer, result);
}

/** A linear run that is exact leaves normal laws. */
function withNormalLaw({ route, nodes }: DbnResult, result: NodeResult | null): NodeResult | null {
  const { mean, variance } = result?.summaryStatistics ?? {};
  const exact = [nodes?.[result?.node ?? '']?.exact].flat().at(-1);
  if (route !== 'kalman' || !exact || typeof mean !== 'number' || !variance) return result;
  const components = [{ family: 'Normal', params: [mean, variance], weight: 1 }];
  const exactForm = { kind: 'mixture' as const, components };
  return { ...result!, summaryStatistics: { ...result!.summaryStatistics, exact: true, exactForm } };
}

/** The result that another network hands to the node at a step, from 0. */
export function linkedStepResult(
  model: Model,
  networkId: string,
  nodeId: string,
  step: number,
  resultOf: NodeResultSource,
): NodeResult | null {
  const links = (model.links ?? []).filter(
    ({ targetNetwork, targetNode }) => targetNetwork === networkId && targetNode === nodeId,
  );
  const stepped = links.some((link) => link.step !== undefined);
  const link = stepped ? links.find((each) => each.step === step + 1) : links[0];
  const result = link && sourceResult(model, link, resultOf);
  return result ? { ...result, network: networkId, node: nodeId } : null;
}

function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}
