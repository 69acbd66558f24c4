/*
 * Turns the stored answer of a dynamic network into ordinary node results, one node and one step
 * at a time, and settles what a link from or into such a network reads. A lookup tries the node's
 * forecast first, then its series over the steps, then its value for the whole run; states and
 * numbers then take separate ways. The link functions build on that lookup and treat observed
 * steps separately, since an observed number has no calculated figures. Steps count from 0 here,
 * whereas the step of a link counts from 1.
 */
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import type {
  DbnNodeSeries,
  DbnResult,
  NodeResult,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { networkById } from '../document/modelLookUps';
import { stateInCell } from '../document/stateNames';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { dbnStepCount } from './dbnResult';
import { isKnown, labelRange, type NumberFigures, numberResult, pointResult } from './numberResults';
import { resultOfNumber, roundedResult } from './numbersRead';
import { passedResult } from './passedNumber';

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
  // The order of the lookups decides. A forecast and a whole-run value have one set of figures, so
  // step and view make no difference to them; a forecast marked unavailable gives null and does
  // not fall through to the series.
  if (!result) return null;
  const forecast = entryOf(result.forecasts, nodeId);
  if (forecast)
    return forecast.unavailable
      ? null
      : summaryNodeResult(nodeId, {
          ...forecast,
          normal: forecast.normal || (hasNormalLaws(result) && forecast.exact),
        });
  const series = entryOf(result.nodes, nodeId);
  if (!series) return summaryNodeResult(nodeId, entryOf(result.parameters, nodeId));
  if (series.states) return statesAtStep(result, nodeId, series, step, view);
  return figuresAtStep(result, nodeId, series, step, view);
}

/** A linear run without anything to learn leaves normal laws where it is exact. */
export function hasNormalLaws({ route }: Pick<DbnResult, 'route'>): boolean {
  // The route must match exactly: "kalman mixture" also occurs as a route and must not be taken
  // for a single normal law.
  return route === 'kalman';
}

/** How many independent draws the sampled figures of a step, from 0, are worth. */
export function drawsAtStep({ diagnostics }: DbnResult, step: number): number {
  // The worth of the step itself goes first, then the count for the whole run; 0 means that
  // nothing is known about draws.
  return diagnostics?.trajectoriesWorth?.[step] ?? diagnostics?.trajectories ?? 0;
}

function statesAtStep(
  result: DbnResult,
  nodeId: string,
  series: DbnNodeSeries,
  step: number,
  view: DbnView,
): NodeResult | null {
  // Without filtered probabilities the smoothed ones are shown, and the view note below says so.
  // Unlike a number, a node with states still gives a result at an observed step.
  const filtered = view === 'filtered' && !!series.filtered;
  const probabilities = (filtered ? series.filtered : series.probabilities)?.[step];
  if (!probabilities) return null;
  // Only a list tells exactness per step; otherwise the text for the whole run decides, and it
  // must be precisely "exact".
  const exact = Array.isArray(series.exact) ? series.exact[step] : result.exact === 'exact';
  const isSeen = (series.observed?.[step] ?? null) !== null;
  // Sampling errors belong to the smoothed probabilities, so they are left out beside filtered
  // ones, and also where the step is exact or observed.
  const errors = !exact && !filtered && !isSeen && series.probabilitiesSe?.[step];
  const summaryStatistics: SummaryStatistics = {
    ...(exact && { exact }),
    ...(errors && { stateSamplingErrors: errors.map((error) => error ?? 0) }),
    ...(view === 'filtered' && !filtered && { viewNote: NO_FILTERED_ANSWER }),
  };
  return {
    node: nodeId,
    resultValues: series.states!.map((label, i) => ({ label, value: probabilities[i] ?? 0 })),
    ...(Object.keys(summaryStatistics).length > 0 && { summaryStatistics }),
  };
}

function figuresAtStep(
  result: DbnResult,
  nodeId: string,
  series: DbnNodeSeries,
  step: number,
  view: DbnView,
): NodeResult | null {
  // The comparison with null keeps an observed 0 as an observation. Callers that need the known
  // value ask observedAtStep for it.
  if ((series.observed?.[step] ?? null) !== null) return null;
  const smoothed = view === 'smoothed';
  const stored = smoothed && series.results?.[step];
  if (stored) return { ...stored, node: nodeId };

  const filtered = !smoothed && !!series.filteredMean;
  // All five lists switch together, so that a filtered mean never stands beside a smoothed spread
  // or density. A filtered list that is absent leaves its figure out.
  const [means, spreads, bandLists, densities, tables] = filtered
    ? [
        series.filteredMean,
        series.filteredSd,
        series.filteredBands,
        series.filteredDensity,
        series.filteredCumulative,
      ]
    : [series.mean, series.sd, series.bands, series.density, series.cumulative];
  const mean = means?.[step];
  if (!isKnown(mean)) return null;
  const sd = spreads?.[step];
  const bands = bandLists?.[step];
  const exact = Array.isArray(series.exact) ? series.exact[step] : series.exact;
  // Both errors describe the smoothed mean; the summary below takes them up for that view alone,
  // and only at steps that are not exact.
  const meanError = series.meanSe?.[step] ?? series.mcSe?.[step];
  const distinctDraws = series.distinct?.[step];
  const summary: SummaryStatistics = {
    ...(!smoothed && !filtered && { viewNote: NO_FILTERED_ANSWER }),
    ...(exact && { exact }),
    ...(smoothed && !exact && isKnown(meanError) && { particleSamplingError: meanError }),
    ...(smoothed && !exact && isKnown(distinctDraws) && { distinctDraws }),
  };
  const figures = {
    mean,
    sd,
    bands,
    density: densities?.[step],
    cumulative: tables?.[step],
    normal: series.normal || (exact && hasNormalLaws(result)),
  };
  const found = numberResult(nodeId, figures, summary);
  // Stored values replace the ranges made from the figures, except where a cumulative table
  // already describes the step.
  const values = smoothed && !figures.cumulative && series.values?.[step];
  return values ? { ...found, resultValues: values } : found;
}

/** The figures of a node that has one value for the whole run, or of a forecast. */
interface NodeSummary extends Omit<NumberFigures, 'mean'> {
  mean?: number;
  exact?: boolean;
  particleSamplingError?: number;
  result?: NodeResult;
}

/**
 * A ready result wins over the loose figures and only gets the node's id; without a known mean
 * there is nothing to show.
 */
export function summaryNodeResult(
  nodeId: string,
  figures: NodeSummary | null | undefined,
): NodeResult | null {
  if (!figures) return null;
  const { mean, exact, particleSamplingError, result } = figures;
  if (result) return { ...result, node: nodeId };
  if (!isKnown(mean)) return null;
  return numberResult(
    nodeId,
    { ...figures, mean },
    { ...(exact && { exact }), ...(isKnown(particleSamplingError) && { particleSamplingError }) },
  );
}

const BAND_PERCENTS = ['5', '25', '50', '75', '95'];

/** The 5th, 25th, 50th, 75th and 95th percentile of any result. */
export function resultPercentiles(result: NodeResult): number[] | null {
  const { mean, percentiles, standardDeviation, variance } = result.summaryStatistics ?? {};
  if (!isKnown(mean)) return null;
  const known = BAND_PERCENTS.map((percent) => percentiles?.[percent]);
  // One missing percentile is enough to drop the stored ones and work from the ranges instead.
  if (known.every(isKnown)) return known;

  const labelled = result.resultValues.map(({ label, value }) => ({ range: labelRange(label), value }));
  // A single label that is no range discards them all, as a partial set would shift the
  // percentiles. Ranges without probability go too, so that no share is 0 when the quantile
  // divides by it.
  const ranges = (labelled.every(({ range }) => range) ? labelled : [])
    .filter(({ range, value }) => value > 0 && range![1] >= range![0])
    .map(({ range, value }) => ({ low: range![0], high: range![1], value }))
    .sort((a, b) => a.low - b.low);
  if (ranges.length) return BAND_PERCENTS.map((percent) => quantileOfRanges(ranges, Number(percent) / 100));
  // With no spread given it counts as 0, and all five percentiles equal the mean; a positive
  // spread without ranges gives null.
  const spread = standardDeviation ?? Math.sqrt(variance ?? 0);
  return spread > 0 ? null : BAND_PERCENTS.map(() => mean);
}

/**
 * Needs ranges sorted by their low end and spreads each share evenly over its range. With 0 to 10
 * worth 0.2 and 10 to 20 worth 0.8, q = 0.5 gives 10 + 10 × 0.3 / 0.8 = 13.75.
 */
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

export function observedAtStep(
  result: DbnResult | null | undefined,
  nodeId: string,
  step: number,
): number | string | null {
  return entryOf(result?.nodes, nodeId)?.observed?.[step] ?? null;
}

/** The time table gives the node's value at the step, from 0, so that there is nothing to calculate. */
export function isGivenAtStep(
  { nodes }: Network,
  nodeId: string,
  result: DbnResult | null | undefined,
  step: number,
): boolean {
  const { timeRole } = nodes.find(({ id }) => id === nodeId) ?? {};
  return timeRole === 'input' || observedAtStep(result, nodeId, step) !== null;
}

/** What an input node is set to at a step, from 0: by the time table, then by the forecast's values. */
export function inputValueAtStep(
  model: Model,
  network: Network,
  nodeId: string,
  step: number,
): number | string | null {
  const node = network.nodes.find(({ id }) => id === nodeId);
  if (node?.timeRole !== 'input') return null;
  const table = timeTableOf(model, network);
  const rows = table?.rows ?? [];
  const column = timeTableColumns(network, table).get(nodeId);
  const cell = column === undefined ? undefined : rows[step]?.[table!.columns.indexOf(column)];
  // The future inputs start after the last row: with 2 rows, step 2 reads their entry 0. A blank
  // cell inside the table stays blank and does not fall back on them.
  const given = step < rows.length ? cell : entryOf(network.dbn?.futureInputs, nodeId)?.[step - rows.length];
  const text = String(given ?? '').trim();
  const state = isDiscreteNode(node) ? stateInCell(node, text) : null;
  // The check for empty text is needed because Number('') is 0, which would turn a blank cell into
  // a setting of 0.
  return state ?? (text && Number.isFinite(Number(text)) ? Number(text) : null);
}

/** What a link into a dynamic network reads: a dynamic source at the link's step, else at the end of its run. */
export function sourceResult(
  model: Model,
  link: NetworkLink,
  resultOf: NodeResultSource | undefined,
): NodeResult | null | undefined {
  const { sourceNetwork, sourceNode, targetNetwork, targetNode, step } = link;
  const source = networkById(model, sourceNetwork);
  const node = source?.nodes.find(({ id }) => id === sourceNode);
  const target = networkById(model, targetNetwork)?.nodes.find(({ id }) => id === targetNode);
  const isNumber = node && target && !isDiscreteNode(target) && !isStatisticLink(link);
  // The first step takes a normal law alone.
  const isRounded = isNumber && target.configuration.type === 'IntegerInterval' && step !== 0;
  const passed = (given: NodeResult | null | undefined) => {
    const result = given && isNumber ? resultOfNumber(node, given) : passedResult(link, node, given);
    return result && isRounded ? roundedResult(result) : result;
  };
  if (source?.kind !== 'dynamic') return passed(resultOf?.(sourceNetwork, sourceNode));
  const answer = source.dbnResult?.result;
  if (!answer) return null;
  // Step 3 of a link reads index 2; a missing step, or 0, reads the last step of the run.
  const at = (step || dbnStepCount(answer)) - 1;
  // An observed step has no calculated figures: its value is known.
  const observed = observedAtStep(answer, sourceNode, at);
  const known = typeof observed === 'number' ? pointResult(sourceNode, observed, { mean: observed }) : null;
  return passed(nodeResultAtStep(answer, sourceNode, at) ?? known);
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
  // As soon as one link names a step, each step takes only the link made for it: index 2 needs a
  // link with step 3, and a step without one gets null. Otherwise the first link serves every
  // step.
  const stepped = links.some((link) => link.step !== undefined);
  const link = stepped ? links.find((each) => each.step === step + 1) : links[0];
  const result = link && sourceResult(model, link, resultOf);
  return result ? { ...result, network: networkId, node: nodeId } : null;
}
