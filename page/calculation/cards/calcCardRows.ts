/*
 * Turns one network's results in one case into the rows of its calculation card. `calcCardFacts`
 * gathers settings, diagnostics and observed nodes first, and its result feeds both
 * `convergenceRows` and, with a chosen statistic and error display added, `nodeTable`. An
 * unobserved node ends up in the sampled, exact or remaining rows, or in none of them when its
 * states are precise enough. The chosen statistic and the state errors pass through `numberOf`
 * before they are compared, and `errorOf` converts errors for display.
 */
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { isCombineAll } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode, isSimulationNode } from '../../../common/document/nodePredicates';
import {
  DEFAULT_PARTICLE_COUNT,
  DEFAULT_REFINE_TARGET,
  refineMaxOf,
  refineTargetOf,
} from '../../../common/document/particleSettings';
import type {
  NetworkDiagnostics,
  NodeResult,
  ResultValue,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { formatStateLabel } from '../../../common/document/stateIntervals';
import { percentileStatistic, statisticNamed } from '../../../common/results/statistics';
import { grouped } from '../../../common/text/countTexts';
import { type AccuracyDisplay, displayedError } from '../../engine/figures/figureAccuracy';
import { formatProbability } from '../../engine/figures/figureTexts';
import { stateBoundOf, unreachedStateBound } from '../../engine/figures/unreachedStates';
import { networkHasResults } from '../../model/cases/caseCalcStatus';
import { exactMark, exactTooltip, figureExactness, isExactState } from '../../model/cases/figureExactness';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { networkById } from '../../model/document/modelLookUps';
import { formatProbabilityPercent } from '../../widgets/charts/numberFormats';
import {
  exactErrorText,
  fedOrObservedErrorText,
  stateErrorTooWide,
  stateSourceWords,
  unreachedStateText,
} from '../precision/figureErrorTexts';
import { statisticValueOf, UNREADABLE_RATIO } from '../precision/precisionAnalysis';
import { mergedRouting } from '../routing/routingRecords';
import { figureText } from './calcCardTexts';

/** "mean", or the key of a percentile. */
export type CardStatistic = 'mean' | `${number}`;

/**
 * The keys are looked up as they stand in `percentiles` and `percentileSamplingErrors`, so '5'
 * must not become '05' or 'P5'.
 */
export const CARD_STATISTICS: readonly (readonly [CardStatistic, string])[] = [
  ['mean', 'Mean'],
  ['1', 'P1'],
  ['5', 'P5'],
  ['10', 'P10'],
  ['25', 'P25'],
  ['50', 'Median (P50)'],
  ['75', 'P75'],
  ['90', 'P90'],
  ['95', 'P95'],
  ['99', 'P99'],
];

export function cardStatisticLabel(statistic: CardStatistic): string {
  return statistic === 'mean' ? 'mean' : statistic === '50' ? 'median' : `P${statistic}`;
}

/** How a network was calculated in a case, as every part of its card reads it. */
export interface CalcCardFacts {
  model: Model;
  network: Network;
  dataSet: Case | undefined;
  /**
   * Empty when the case has none for this network, so its fields can be read without a check.
   */
  diagnostics: NetworkDiagnostics;
  /** The engine of the results shown; nothing before the first calculation. */
  engine?: 'particle' | 'dd';
  particles: number;
  /** The run took more particles than a plain calculation would. */
  raised: boolean;
  /** The most that the run could take. */
  ceiling: number;
  /** Ids. */
  observed: ReadonlySet<string>;
}

/**
 * Works without a case: the count then comes from the settings or the default, no engine is set
 * and no node is observed.
 */
export function calcCardFacts(model: Model, network: Network, dataSet: Case | undefined): CalcCardFacts {
  const settings = model.settings?.particle;
  const count = settings?.count ?? DEFAULT_PARTICLE_COUNT;
  const diagnostics = entryOf(dataSet?.diagnostics, network.id) ?? {};
  const { particles = count, attempts } = diagnostics;
  // One of these signs is enough to mark a particle run. The case's own `engine` is only tested
  // for being there.
  const isParticle =
    isCombineAll(model) || diagnostics.ess !== undefined || diagnostics.particles !== undefined;
  // Recorded attempts count as raised even when the run ended at the plain count. Without them,
  // 40,000 particles against a count of 10,000 is raised and 10,000 is not.
  const raised = !!attempts?.length || particles > count;
  // An empty network misses no result, but nothing calculated it either.
  const calculated = !!dataSet?.engine && network.nodes.length > 0 && networkHasResults(network, dataSet);
  // An observation without a network is matched by node id alone, whichever network is shown. One
  // without entries leaves its node in the table.
  const observed = (dataSet?.observations ?? []).filter(
    (each) => !each.constantName && each.entries.length && (!each.network || each.network === network.id),
  );
  // Spreading `false` adds nothing, so `engine` is absent before there are results. A raised run's
  // ceiling is never below what it took: 50,000 particles with a maximum of 40,000 give 50,000.
  return {
    model,
    network,
    dataSet,
    diagnostics,
    ...(calculated && { engine: isParticle ? 'particle' : 'dd' }),
    particles,
    raised,
    ceiling: raised ? Math.max(particles, maximumOfRun(model)) : count,
    observed: new Set(observed.map(({ node }) => node)),
  };
}

/** The maximum is set for one run, and the settings may name another one by now. */
function maximumOfRun({ runHistory = [], settings }: Model): number {
  // Searches from the end of the history. If no run has a precision, or the one found has no
  // `max`, the settings decide.
  const run = runHistory.findLast(({ precision }) => precision);
  return run?.precision?.max ?? refineMaxOf(settings?.particle);
}

/** What a figure of the node table is read by. */
interface Reading extends CalcCardFacts {
  statistic: CardStatistic;
  display: AccuracyDisplay;
}

/** One line of the node table. */
export interface CardRow {
  id: string;
  name: string;
  value: string;
  valueTip?: string;
  error: string;
  errorTip?: string;
  /** How the error is drawn. */
  mark?: 'exact' | 'unreadable';
  /** Stands under the row. */
  warning?: string;
}

interface NodeTable {
  sampled: CardRow[];
  exact: CardRow[];
  remaining: CardRow[];
  /** Some sampled node has errors for its percentiles. */
  hasPercentileErrors: boolean;
}

/** The network's nodes: those with a sampled figure, the computed ones, and others whose states are not precise yet. */
export function nodeTable(reading: Reading): NodeTable {
  const { model, network, dataSet, engine, observed, statistic } = reading;
  const open = network.nodes
    .filter(({ id }) => !observed.has(id))
    .map((node) => {
      // A node without a result stays in the list with empty statistics, so later steps need no
      // check for it.
      const result = findObservationEntry(dataSet?.results, network.id, node.id);
      const statistics = result?.summaryStatistics ?? {};
      return { node, result, statistics, ...statisticOf(statistics, statistic) };
    });
  // Ranked nodes are left for the rest even when they have an error. The sort works on a new
  // array, so the network's node order is untouched, and the filter has removed missing errors,
  // which is why `se!` holds.
  const sampled = open
    .filter(({ node, se = 0 }) => node.configuration.type !== 'Ranked' && se > 0)
    .sort((a, b) => b.se! - a.se!);
  // `includes` compares objects, so this relies on `sampled` holding the same objects as `open`.
  const rest = open.filter((each) => !sampled.includes(each));
  // An empty array drops the node; a single entry keeps it together with the exactness that
  // `exactRow` needs. Under the 'dd' engine no node is listed as exact, and continuous ones go to
  // the remaining rows.
  const exact = rest.flatMap((each) => {
    if (engine !== 'particle' || !dataSet || !isContinuousNode(each.node)) return [];
    const exactness = figureExactness(model, dataSet, network.id, each.node.id, each.statistics);
    return isExactState(exactness) ? [{ ...each, exactness }] : [];
  });
  const computed = new Set(exact.map(({ node }) => node));
  return {
    sampled: sampled.map((each) => sampledRow(reading, each)),
    exact: exact.map((each) => exactRow(reading, each)),
    remaining: rest
      .filter(({ node }) => !computed.has(node))
      .flatMap((each) => remainingRow(reading, each) ?? []),
    hasPercentileErrors: sampled.some(({ statistics }) => statistics.percentileSamplingErrors),
  };
}

interface NodeFigure {
  node: Node;
  result?: NodeResult;
  statistics: SummaryStatistics;
  value?: number;
  se?: number;
}

/**
 * Value and error are converted separately, so a figure without a usable error can still be shown.
 * An infinite value is kept, but an infinite error is dropped, which keeps the node out of the
 * sampled rows.
 */
function statisticOf(
  statistics: SummaryStatistics,
  statistic: CardStatistic,
): Pick<NodeFigure, 'value' | 'se'> {
  const [value, se] =
    statistic === 'mean'
      ? [statistics.mean, statistics.particleSamplingError]
      : [statistics.percentiles?.[statistic], statistics.percentileSamplingErrors?.[statistic]];
  const error = numberOf(se);
  return { value: numberOf(value), se: Number.isFinite(error) ? error : undefined };
}

/** Some engines write numbers as text. */
function numberOf(value: unknown): number | undefined {
  // Blank text must be refused, since `Number('')` is 0 and would pass for a figure. '0.25'
  // becomes 0.25; null and 'abc' become undefined.
  if (typeof value === 'string' ? !value.trim() : typeof value !== 'number') return undefined;
  const number = Number(value);
  return Number.isNaN(number) ? undefined : number;
}

/** So few particles reach the percentile that more of them would hardly settle it. */
export function isDeepTail(statistic: CardStatistic, particles: number): boolean {
  if (statistic === 'mean') return false;
  const share = Number(statistic) / 100;
  // Counts the particles expected on the shorter side of the percentile. P99 of 4,000 particles
  // leaves 4,000 × 0.01 = 40, which is deep; of 10,000 it leaves 100, which is not.
  return particles > 0 && particles * Math.min(share, 1 - share) < 50;
}

const named = ({ id, name }: Node) => ({ id, name: name || id });

function errorOf({ display, diagnostics, particles }: Reading, error: number) {
  return displayedError(error, display, diagnostics.replicates, particles);
}

function sampledRow(reading: Reading, { node, statistics, value, se }: NodeFigure): CardRow {
  const error = errorOf(reading, se!);
  // The spread counts as well as the value, so a mean near zero is not judged by its own size:
  // mean 0.1, standard deviation 20 and error 1 give 1 / 20 = 0.05, not 10.
  const scale = Math.max(Math.abs(value ?? 0), statistics.standardDeviation ?? 0);
  // Deep percentiles keep a plain ±, and a scale of almost zero is excluded because dividing by it
  // would inflate the ratio. The error tested is the one displayed.
  const isUnreadable =
    !isDeepTail(reading.statistic, reading.particles) && scale > 1e-9 && error / scale > UNREADABLE_RATIO;
  const text = `±${figureText(error)}`;
  const row = { ...named(node), value: figureText(value) };
  if (!isUnreadable) return { ...row, error: text };
  return {
    ...row,
    error: `${text} · not yet readable`,
    errorTip: 'Not yet readable: the band is wider than the figure’s own scale at this particle count.',
    mark: 'unreadable',
  };
}

type ExactFigure = NodeFigure & { exactness: ReturnType<typeof figureExactness> };

function exactRow(
  { model, network, statistic }: Reading,
  { node, statistics, value, exactness }: ExactFigure,
): CardRow {
  const median = numberOf(statistics.median) ?? numberOf(statistics.percentiles?.['50']);
  // Only a missing mean is replaced by the median; a missing percentile shows as "—".
  const isMedian = value === undefined && statistic === 'mean' && median !== undefined;
  const { bound } = entryOf(mergedRouting(model, network.id).nodes, node.id) ?? {};
  const row = statistic === 'mean' ? statisticNamed(statistic) : percentileStatistic(Number(statistic));
  // A standard deviation of 10 gives 10 / 31.6 ≈ 0.32. Zero or none gives undefined rather than an
  // error of 0.
  const sampling = statistics.standardDeviation ? statistics.standardDeviation / Math.sqrt(1000) : undefined;
  return {
    ...named(node),
    value: isMedian ? `median ${figureText(median)} · no mean` : figureText(value),
    ...(isMedian && { valueTip: `${statistics.momentsReason ?? 'no finite mean'}: its median is shown.` }),
    error: exactMark(exactness),
    errorTip: exactErrorText(statisticValueOf(bound, row), sampling) ?? exactTooltip(exactness),
    mark: 'exact',
  };
}

/** Null for a node whose figures are precise enough. */
function remainingRow(reading: Reading, { node, result, statistics, value }: NodeFigure): CardRow | null {
  const { model, network, dataSet } = reading;
  const states = result?.resultValues ?? [];
  const isNumeric = isContinuousNode(node);
  const { top, rare } = isNumeric ? {} : shownState(states);
  const source = node.configuration.input ? sourceOf(model, network.id, node.id) : undefined;
  const errors = stateErrors(statistics, dataSet, source);
  const { unresolvedState: unresolved } = statistics;
  // With `||`, a target of 0 gives way to the default too.
  const target = refineTargetOf(model.settings?.particle) || DEFAULT_REFINE_TARGET;
  const probabilities = states.map((state) => state.value);
  // Only nodes with discrete states can be dropped here; a continuous node that gets this far
  // always has a row.
  if (!isNumeric && !stateErrorTooWide(probabilities, errors, !!unresolved, target)) return null;

  const known = errors.filter((error): error is number => error !== undefined && Number.isFinite(error));
  // Errors belong to states by position, and `rare` is one of the objects in `states`, so
  // `indexOf` finds its place.
  const rareError = rare && errors[states.indexOf(rare)];
  // The rare state's own error comes first. Otherwise the largest known one stands for the node:
  // 0.01 and 0.03 give 0.03. Undefined means that no error is known, which is not the same as 0.
  const worst =
    rare && Number.isFinite(rareError) ? rareError : known.length ? Math.max(...known) : undefined;
  const errorText = worst === undefined ? '' : `±${figureText(errorOf(reading, worst))}`;
  // An error of 0 is shown beside a rare state; elsewhere it gives way to the words about the
  // source.
  const hasError = worst !== undefined && (worst > 0 || !!rare);
  const bound = unresolved && stateBoundOf(statistics, unreachedStateBound(model, dataSet, network.id));
  const fedFrom = source?.words;
  const shown = rare ?? top;
  const row = {
    ...named(node),
    ...(unresolved && { warning: unreachedWarning(unresolved) }),
  };
  // An unreached state with a bound takes over the whole row. Without a bound only the warning
  // stays, and the usual value is shown.
  if (unresolved && bound !== undefined)
    return {
      ...row,
      value: `P(${stateName(unresolved.state)}) ≤ ${formatProbabilityPercent(bound)}`,
      error: 'bound',
      errorTip: unreachedStateText(unresolved.particles, worst ? errorText : undefined),
    };
  return {
    ...row,
    value: rare
      ? `P(${stateName(rare.label)}) ${formatProbabilityPercent(rare.value)}`
      : top
        ? `most probable: ${stateName(top.label)} ${formatProbability(top.value)}`
        : figureText(value),
    error: hasError ? errorText : stateSourceWords({ fedFrom }),
    errorTip: fedOrObservedErrorText({ rare: !!rare, top: shown, hasError, fedFrom }),
  };
}

const stateName = (label: string) => formatStateLabel(label, false, 4);

/** The most probable state, and the least probable one where the first is all but certain. */
function shownState(states: readonly ResultValue[]): { top?: ResultValue; rare?: ResultValue } {
  if (!states.length) return {};
  const top = states.reduce((most, state) => (state.value > most.value ? state : most));
  // Tests what four digits would show: 0.99996 rounds to 1.000 and leads on to a rare state, while
  // 0.9999 stops here.
  if (Number(top.value.toPrecision(4)) < 1) return { top };
  // States at 0 are left out: with 0.99996, 0.00003, 0.00001 and 0, the rare one is 0.00001.
  const others = states.filter((state) => state !== top && state.value > 0);
  return others.length
    ? { top, rare: others.reduce((least, state) => (state.value < least.value ? state : least)) }
    : { top };
}

interface Source {
  network: string;
  node: string;
  /** "<node> in <network>". */
  words: string;
}

function sourceOf(model: Model, networkId: string, nodeId: string): Source | undefined {
  // The first link into the node decides, even if there are several.
  const link = model.links?.find((each) => each.targetNetwork === networkId && each.targetNode === nodeId);
  if (!link) return undefined;
  const { sourceNetwork: network, sourceNode: node } = link;
  const home = networkById(model, network);
  const name = home?.nodes.find(({ id }) => id === node)?.name || node;
  return { network, node, words: `${name} in ${home?.name || network}` };
}

/** A fed node without errors of its own has those of its source. */
function stateErrors(statistics: SummaryStatistics, dataSet: Case | undefined, source: Source | undefined) {
  const own = statistics.stateSamplingErrors;
  const errors = own?.length
    ? own
    : source &&
      findObservationEntry(dataSet?.results, source.network, source.node)?.summaryStatistics
        ?.stateSamplingErrors;
  // Unreadable entries become undefined but keep their place, because `remainingRow` looks errors
  // up by the position of the state.
  return (errors ?? []).map(numberOf);
}

function unreachedWarning({ state, particles }: NonNullable<SummaryStatistics['unresolvedState']>) {
  return `${stateName(state)} never reached${particles ? ` in ${grouped(particles)} particles` : ''}`;
}

/** How far dynamic discretisation came with a node. */
export interface ConvergenceRow {
  id: string;
  name: string;
  target: number;
  entropyError?: number;
  entropy?: number;
}

/** The simulation nodes, the least settled first. */
export function convergenceRows({ model, network, dataSet, observed }: CalcCardFacts): ConvergenceRow[] {
  // The network's tolerance comes before the model's, and a node's own one, read below, overrides
  // both.
  const target = network.settings?.convergence ?? model.settings?.convergence ?? 0.01;
  // Nodes with neither figure get -1, which puts them behind those with a figure of zero or more.
  const size = ({ entropyError, entropy }: ConvergenceRow) => entropyError ?? entropy ?? -1;
  return network.nodes
    .filter((node) => isSimulationNode(node) && !observed.has(node.id))
    .map((node) => {
      const statistics = findObservationEntry(dataSet?.results, network.id, node.id)?.summaryStatistics;
      return {
        ...named(node),
        target: node.configuration.simulationConvergence ?? target,
        entropyError: numberOf(statistics?.entropyError),
        entropy: numberOf(statistics?.entropy),
      };
    })
    .sort((a, b) => size(b) - size(a));
}

/** The node's intervals could not be refined as far as asked. */
export function isUnconverged({ entropyError = 0, target }: ConvergenceRow): boolean {
  // Exactly twice the target still passes: with 0.01, an error of 0.02 is accepted and 0.021 is
  // not. A missing error counts as 0.
  return entropyError > 2 * target;
}
