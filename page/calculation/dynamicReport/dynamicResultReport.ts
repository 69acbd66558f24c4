/*
 * Turns the raw result of a dynamic network's run into texts for the user: a headline, a list of
 * facts and a line per node. dbnHowCalculated assembles them. For a node, howWord first settles
 * how its figures came about, and nodeStepErrorText then branches on those exact words, as do
 * howKind and howText, so a change of wording must be made in all of them. Error sizes come from
 * stepErrorFigures, and the links in the model decide at which steps they matter. Engine values
 * are mostly checked for type before use, and what is absent is left out of the report.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { DbnDiagnostics } from '../../../common/document/dynamicRunTypes';
import { entryOf } from '../../../common/document/entryOf';
import { timeRoleOf } from '../../../common/document/nodePredicates';
import { nodeValueClass } from '../../../common/document/nodeTypeClasses';
import type { DbnResult } from '../../../common/document/resultTypes';
import { grouped } from '../../../common/text/countTexts';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { networkById } from '../../model/document/modelLookUps';
import { isPartlyExact } from '../../model/dynamic/dbnResult';
import {
  isSingleRun,
  precisionRecordOf,
  type StepError,
  type StepFigure,
  stepErrorFigures,
} from './stepPrecision';

/** How a dynamic network was calculated, for the user. */
interface DynamicReport {
  headline: string;
  method?: string;
  /** Why no exact route took the network, or all of it. */
  reason?: string;
  sampling?: string;
  writtenOut?: string;
  /**
   * Facts without a value are dropped, so the list differs in length from run to run.
   */
  facts: { label: string; value: string }[];
  nodes: DynamicNodeReport[];
}

interface DynamicNodeReport {
  id: string;
  name: string;
  /**
   * One of the phrases of howWord; howKind sorts nodes by how it begins.
   */
  how: string;
  /** How precise its figures are. */
  error?: string;
  /** `error` only says that there is no estimate. */
  noError?: true;
  /**
   * One figure per step, present only if at least one step has an error estimate.
   */
  steps?: StepFigure[];
}

/**
 * Keyed by the class in the result. A class with no entry here is shown by its bare name, or as
 * "Class ?" if there is none.
 */
const CLASS_SENTENCES: Record<string, string> = {
  A: 'Exact: the step is linear-Gaussian, solved by the Kalman filter and smoother',
  "A'": 'Exact given the parameters: a Kalman filter per particle of the nodes fixed for the run; those parameters are learned by particles',
  B: 'Exact: the step is discrete, solved by forward-backward over its joint state',
  "B'": 'Exact given the parameters: forward-backward per particle of the learned nodes fixed for the run',
  C: 'Regime switching: the regimes sampled per particle (smoothed by backward simulation), the linear nodes solved exactly by a Kalman filter given each sampled regime path - exact given the sampled regimes',
  series: 'Calculated as its time series (the series step left as written)',
  E: 'Written out: the steps unrolled into one network for the particle engine (no exact class took it); its routing is below',
};
const KALMAN_MIXTURE =
  'Exact: a mixture of Kalman filters, one per configuration of the discrete nodes fixed for the run';
const STEP_BY_STEP = 'Sampled step by step: a particle filter over the steps (no exact class took it)';

const PARTLY_EXACT = 'Partly exact: a part of the step is solved exactly, the other nodes are sampled';

/**
 * The special cases come before the table because they share a class with a more general sentence:
 * class E with the route "sequential" was not unrolled, so the table's sentence for E would be
 * untrue of it.
 */
function dbnClassSentence(result: DbnResult): string {
  const { class: kind = '', route } = result;
  if (isPartlyExact(result)) return PARTLY_EXACT;
  if (kind === 'A' && route === 'kalman mixture') return KALMAN_MIXTURE;
  if (kind === 'E' && route === 'sequential') return STEP_BY_STEP;
  return CLASS_SENTENCES[kind] ?? `Class ${kind || '?'}`;
}

export function dbnHowCalculated(network: Network, result: DbnResult, model: Model): DynamicReport {
  const { class: kind = '', exact, method, reason, writtenOut } = result;
  // For these two classes the sentence itself doesn't tell how much was exact, so the result's own
  // words are added in brackets. The type check keeps out an `exact` that is not text.
  const saysExact = ['E', 'series'].includes(kind) && typeof exact === 'string' && exact;
  return {
    headline: `${dbnClassSentence(result)}${saysExact ? ` (${exact})` : ''}.`,
    method,
    reason,
    sampling: samplingText(result),
    ...(writtenOut && {
      writtenOut: `${writtenOut.exact} of the written-out network's ${writtenOut.total} nodes exact`,
    }),
    facts: factsOf(network, result, model),
    nodes: network.nodes.map((node) => nodeReport(network, node, result, model)),
  };
}

/** "±1.2%" */
export function percentText(share: number): string {
  // Two significant digits; Number then removes trailing zeros and exponents. So 0.0312 gives
  // ±3.1%, 0.05 gives ±5% rather than ±5.0%, and 1.234 gives ±120%.
  return `±${Number((100 * share).toPrecision(2))}%`;
}

/** A member that an engine may have filled with something else. */
function numberIn<T extends object>(record: T | undefined, key: keyof T): number | undefined {
  const value: unknown = record?.[key];
  return isFiniteNumber(value) ? value : undefined;
}

/**
 * Each count is looked up by itself, first in the diagnostics and then in the paths, so the two
 * may come from different records.
 */
function trajectoriesOf(result: DbnResult) {
  const { diagnostics, paths } = result;
  return {
    count: numberIn(diagnostics, 'trajectories') ?? numberIn(paths, 'trajectories'),
    distinct: numberIn(diagnostics, 'distinctTrajectories') ?? numberIn(paths, 'distinct'),
  };
}

/**
 * A sentence from the engine takes precedence over the bare count. With 200 trajectories of which
 * 180 differ, and no such sentence, the text is "200 trajectories, 180 distinct."; with neither,
 * it is empty and the distinct count is not shown.
 */
function samplingText(result: DbnResult): string | undefined {
  const why = result.diagnostics?.trajectoriesWhy;
  const { count, distinct } = trajectoriesOf(result);
  const text = typeof why === 'string' ? why : count === undefined ? '' : `${count} trajectories`;
  return text && `${text}${distinct === undefined ? '' : `, ${distinct} distinct`}.`;
}

function factsOf(network: Network, result: DbnResult, model: Model): DynamicReport['facts'] {
  const { route, exact, schemes, ess, filters, diagnostics } = result;
  const precision = precisionRecordOf(result);
  const { count: trajectories, distinct } = trajectoriesOf(result);
  const of = (key: keyof DbnDiagnostics) => numberIn(diagnostics, key);
  // Booleans, objects and missing values become an empty text, which removes their row at the end.
  // A zero becomes "0" and stays.
  const text = (value: unknown) => (isFiniteNumber(value) || typeof value === 'string' ? String(value) : '');
  const figure = (value: number | undefined) => (value === undefined ? '' : grouped(value));
  // The precision record is preferred to the plain diagnostics, here and for the replicates below.
  const particles = precision.particles ?? of('particles');
  const { outer } = precision;
  const replicates = of('replicates');
  const each = of('trajectoriesEach');
  // The order here is the order shown. Joint draws are left out when the precision record has an
  // outer count, and that count is then added to the particles if it differs from them.
  const rows: [label: string, value: string][] = [
    ['Route', text(route)],
    ['Exact or sampled', text(exact)],
    ['Joint draws', outer === undefined ? figure(numberIn(schemes, 'draws')) : ''],
    ['Combined networks', text(numberIn(schemes, 'combined'))],
    ['Run nested per draw', text(numberIn(schemes, 'nested'))],
    [
      'Particles',
      figure(particles) &&
        figure(particles) + (outer && outer !== particles ? ` (${grouped(outer)} outer draws)` : ''),
    ],
    ['Replicates', text(precision.replicates ?? replicates)],
    ['Effective particles', figure(numberIn(result, 'ess') ?? of('parameterEss')) || text(ess)],
    [
      'Trajectories',
      figure(trajectories) &&
        figure(trajectories) +
          (replicates && each ? ` (${replicates} replicates of ${grouped(each)})` : '') +
          (distinct === undefined ? '' : `, ${grouped(distinct)} distinct`),
    ],
    ['Fixed for the run', staticsText(result)],
    ['Source networks', sourceNames(model, network.id).join(', ')],
    ['Filters', text(filters ?? schemes?.filters ?? diagnostics?.filters)],
    ['Precision', precisionText(precision)],
    ['Time', precision.elapsedMs === undefined ? '' : `${(precision.elapsedMs / 1000).toFixed(1)} s`],
  ];
  return rows.filter(([, value]) => value).map(([label, value]) => ({ label, value }));
}

/**
 * Gives for example "met: ±3.1% (9 in 10 figures), target ±5%". Without a verdict nothing is
 * shown, even if a half-width or a target is there.
 */
function precisionText({ precision, relCi, target }: ReturnType<typeof precisionRecordOf>) {
  if (!precision) return '';
  const reached = relCi === undefined ? '' : `: ${percentText(relCi)} (9 in 10 figures)`;
  return `${precision}${reached}${target === undefined ? '' : `, target ${percentText(target)}`}`;
}

function staticsText({ diagnostics }: DbnResult) {
  const of = (key: keyof DbnDiagnostics) => numberIn(diagnostics, key);
  // Only these two counts show that nodes fixed for the run were handled by particles. The
  // particles per step alone don't bring up the row.
  if (of('staticsParticles') === undefined && of('parameterDraws') === undefined) return '';
  const parts: [value: number | undefined, words: string][] = [
    [of('staticsParticles'), 'particles of the nodes fixed for the run'],
    [of('parameterEss'), 'effective particles'],
    [of('parameterDraws'), 'parameter draws carried to the charts'],
    [of('particles'), 'particles per step'],
  ];
  // Missing counts are skipped, while a zero is kept. Rounding matters for the effective
  // particles, which need not be a whole number.
  return parts
    .flatMap(([value, words]) => (value === undefined ? [] : [`${Math.round(value)} ${words}`]))
    .join(', ');
}

/**
 * Links from other networks into this one, or into one node of it if an id is given. Links within
 * the network are not counted as sources.
 */
function linksInto({ links = [] }: Model, networkId: string, nodeId?: string) {
  return links.filter(
    ({ sourceNetwork, targetNetwork, targetNode }) =>
      targetNetwork === networkId &&
      sourceNetwork !== networkId &&
      (nodeId === undefined || targetNode === nodeId),
  );
}

/**
 * An unnamed or unknown network is shown by its id. Two links from the same network give its name
 * once.
 */
function sourceNames(model: Model, networkId: string, nodeId?: string): string[] {
  const names = linksInto(model, networkId, nodeId).map(
    ({ sourceNetwork }) => networkById(model, sourceNetwork)?.name || sourceNetwork,
  );
  return [...new Set(names)];
}

function nodeReport(network: Network, node: Node, result: DbnResult, model: Model): DynamicNodeReport {
  // Must come first: the error text below depends on these words.
  const how = howWord(network, node, result, model);
  const isInterval = nodeValueClass(node) === 'continuous';
  const precision = precisionRecordOf(result).precision;
  // Either verdict means that the run was made to reach a precision, so a missing error can't be
  // blamed on its being a single plain run.
  const wasReported = precision === 'met' || precision === 'not reached';
  const error = nodeStepErrorText(result, node.id, how, linkedSteps(model, network.id, node.id, result), {
    wasReported,
    isInterval,
  });
  const steps = stepFigures(result, node.id, isInterval);
  return {
    id: node.id,
    name: node.name || node.id,
    how,
    ...(error && { error }),
    ...((error === NO_ERROR_REPORTED || error === ONE_RUN) && { noError: true as const }),
    ...(steps && { steps }),
  };
}

/** How the node's figures came about, in a few words. */
function howWord(network: Network, node: Node, result: DbnResult, model: Model): string {
  const { id } = node;
  const { class: kind = '', route, parameters } = result;
  const series = entryOf(result.nodes, id);
  // The first match wins, from the most specific knowledge to the least: the node's role as an
  // input, then a parameter, then its observations, then what the result says of this node, and
  // last what its class implies.
  if (timeRoleOf(node) === 'input') {
    const names = sourceNames(model, network.id, id).join(', ');
    if (!names) return 'input (from the time table)';
    // One link that names a step is enough for the whole input to count as fed step by step.
    const isStepped = linksInto(model, network.id, id).some(({ step }) => step !== undefined);
    return isStepped ? `input, fed step by step from ${names}` : `input, fed from ${names}`;
  }
  const parameter = entryOf(parameters, id);
  if (parameter) return parameter.exact ? 'fixed for the run (exact)' : 'fixed for the run';
  const observed = series?.observed ?? [];
  // Null and empty text are gaps in the time table: [1, null, 3] gives "observed at 2 of 3 steps".
  const known = observed.filter((value) => value !== null && value !== '').length;
  if (known)
    return known === observed.length
      ? 'observed (from the time table)'
      : `observed at ${known} of ${observed.length} steps`;
  const names = (list?: string[]) => Array.isArray(list) && list.includes(id);
  const givenWhat = kind === 'C' ? 'exact given the sampled regimes' : 'exact given the parameters';
  // What the result says of a node by name must precede the class rules, since in a partly exact
  // run the class alone would give every node the same word.
  if (names(result.sampled) || series?.sampled) return 'sampled';
  if (names(result.exactGiven)) return givenWhat;
  // With the route "sequential" class E was not written out, and its nodes fall through to
  // "sampled" at the end.
  if (kind === 'E' && route !== 'sequential') return 'written out';
  if (kind === 'A' || kind === 'B') return 'exact';
  if (kind === "A'" || kind === "B'") return givenWhat;
  // In regime switching the nodes with states are the sampled regimes, and the others are solved
  // given them. Any class not handled above counts as sampled.
  return kind === 'C' && !series?.states ? givenWhat : 'sampled';
}

export type HowKind = 'input' | 'observed' | 'exact' | 'exact given' | 'sampled';

export function howKind(how: string): HowKind {
  // Whole phrases are compared here because "exact given the parameters" also begins with "exact".
  // Phrases that match nothing, such as "written out" or "fixed for the run", end up as "sampled".
  if (how === 'exact' || how === 'fixed for the run (exact)') return 'exact';
  const begins = (['input', 'observed', 'exact given'] as const).find((word) => how.startsWith(word));
  return begins ?? 'sampled';
}

/** A sampled node with the scheme that sampled it. */
export function howText(how: string, result: DbnResult): string {
  if (how !== 'sampled') return how;
  if (isPartlyExact(result)) return 'sampled (beside the exact nodes)';
  // Class is asked before route, so the route's own name appears only if no better word is known.
  // Without a route the plain "sampled" remains.
  const { class: kind, route } = result;
  const scheme =
    kind === 'shared'
      ? 'shared draws'
      : kind === 'C'
        ? 'regime switching'
        : route === 'sequential'
          ? 'particle filter'
          : route;
  return scheme ? `sampled (${scheme})` : how;
}

/** The steps, from 0, at which other networks read the node. */
function linkedSteps({ links = [] }: Model, networkId: string, nodeId: string, { nodes = {} }: DbnResult) {
  // The index of the last step, taken from the longest mean of any node. If no node has means it
  // is -1, which matches no figure and is filtered out later.
  const last = Math.max(0, ...Object.values(nodes).map(({ mean = [] }) => mean.length)) - 1;
  const steps = links
    .filter(
      ({ sourceNetwork, sourceNode, targetNetwork }) =>
        sourceNetwork === networkId && sourceNode === nodeId && targetNetwork !== networkId,
    )
    .map(({ step }) => (step === undefined ? last : step - 1));
  // Links count steps from 1 and this list from 0, so links at steps 2, 1 and 2 give [0, 1]. The
  // length is later shown as the number of linked steps, hence no duplicates.
  return [...new Set(steps)].sort((a, b) => a - b);
}

function stepFigures(result: DbnResult, nodeId: string, isInterval: boolean): StepFigure[] | undefined {
  // `exact` is either one flag for the node or a list with a flag per step.
  const { exact, observed } = entryOf(result.nodes, nodeId) ?? {};
  const figures = stepErrorFigures(result, nodeId, isInterval).map((figure, step): StepFigure => {
    // Observation goes before exactness: a step with data is marked as data even if it is flagged
    // exact.
    if ((observed?.[step] ?? null) !== null) return 'data';
    return (Array.isArray(exact) ? exact[step] : exact) ? 'exact' : figure;
  });
  // A row of only "exact", "data" and null has no bar worth comparing, so it is withheld.
  return figures.some((figure) => typeof figure === 'object' && figure) ? figures : undefined;
}

/**
 * nodeReport compares the error text with these two constants to set `noError`, so they must be
 * returned unchanged.
 */
const NO_ERROR_REPORTED = 'no error reported by the engine for this route';
const ONE_RUN = 'one run: no error estimate - Run to precision gives one';

interface ErrorContext {
  /** The run had a precision to reach. */
  wasReported: boolean;
  /**
   * The node has continuous values, so its error is that of its mean and not of its state
   * probabilities.
   */
  isInterval: boolean;
}

/** How precise the node is where it matters: at the steps that others read, else at the last one. */
function nodeStepErrorText(
  result: DbnResult,
  nodeId: string,
  how: string,
  linked: readonly number[],
  { wasReported, isInterval }: ErrorContext,
): string | undefined {
  // These have no sampling error to report. "exact given ..." passes on, because what it is
  // conditioned on may have been sampled.
  if (how === 'exact' || how === 'observed (from the time table)' || /^(input|fixed)/.test(how))
    return undefined;
  const series = entryOf(result.nodes, nodeId);
  // Certain means that one state has practically all probability at each step. The small tolerance
  // allows for rounding in the shares.
  const isCertain = series?.probabilities?.every((shares) => shares?.some((p) => p >= 1 - 1e-12));
  if (isCertain) return 'certain at every step: no sampling error';

  const observed = series?.observed ?? [];
  // With flags per step, each step that is not exact must be observed for the node to need no
  // error.
  const isExactOtherwise =
    Array.isArray(series?.exact) &&
    series.exact.every((exact, step) => exact || (observed[step] ?? null) !== null);
  if (isExactOtherwise) return undefined;

  const figures = stepErrorFigures(result, nodeId, isInterval);
  const fromRegimes = how === 'exact given the sampled regimes';
  // Null figures are skipped from the end, so errors at steps 1 and 2 of 3 give index 1, and none
  // at all gives -1.
  const lastWithError = figures.findLastIndex(Boolean);
  const linkedHere = linked.filter((step) => figures[step]);
  // Linked steps count only if they have a figure. If none has, the last step with an error stands
  // in; an empty list means that there is no figure at all.
  const candidates = linkedHere.length ? linkedHere : lastWithError < 0 ? [] : [lastWithError];
  if (candidates.length) {
    const step = widestOf(candidates, figures);
    // Candidates were picked for having a figure, so this one is not null.
    const { rel, state } = figures[step]!;
    const widest = widestOf([...figures.keys()], figures);
    // The worst step is added only if it tells something new: linked at step 2 with 3.3%, a step 3
    // with 8.2% is mentioned, but not if step 3 is itself linked.
    const isWorse = !candidates.includes(widest) && figures[widest]!.rel > rel;
    const where = linkedHere.length
      ? `at step ${step + 1}${linked.length > 1 ? ` (the widest of its ${linked.length} linked steps)` : ''}`
      : step === figures.length - 1
        ? 'at the end'
        : `at step ${step + 1}, the last with an error`;
    const worst = isWorse ? ` · worst ${percentText(figures[widest]!.rel)} at step ${widest + 1}` : '';
    return `${percentText(rel)}${state ? ` on ${state}` : ''} ${where}${worst}${fromRegimes ? ' - from the sampled regime paths' : ''}`;
  }
  if (fromRegimes) return 'its error comes from the sampled regime paths';
  // Reached when no step gave a usable figure. Looks for positive errors of any kind; flat() lets
  // the nested errors of the states be searched like the plain lists of the mean.
  const hasErrors =
    !isSingleRun(result) &&
    [series?.meanSe, series?.mcSe, series?.probabilitiesSe].some((errors) =>
      errors?.flat().some((error) => isFiniteNumber(error) && error > 0),
    );
  if (hasErrors) return isInterval ? 'the engine sent no error on its mean' : undefined;
  // The remaining texts suit only nodes that are sampled, fully or between observations. Others,
  // such as "written out", stay silent.
  if (how !== 'sampled' && !how.startsWith('observed')) return undefined;
  return wasReported ? NO_ERROR_REPORTED : ONE_RUN;
}

/** The first step with the largest error. */
function widestOf(steps: readonly number[], figures: readonly (StepError | null)[]) {
  const relAt = (step: number) => figures[step]?.rel ?? 0;
  // A strict comparison keeps the earlier of two equal steps, and a missing figure counts as 0.
  // The list must not be empty, as reduce has no start value and would throw.
  return steps.reduce((widest, step) => (relAt(step) > relAt(widest) ? step : widest));
}
