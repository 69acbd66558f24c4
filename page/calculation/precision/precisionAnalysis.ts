/*
 * Weighs the sampling error of a case's figures against their own size and puts the outcome into
 * sentences. `precisionAnalysis` walks the networks of the model, and `weighNetwork` turns results
 * into relative half-widths while it writes counts, bands, offenders and unreached states into one
 * shared analysis object. Sorting and the case-wide quantiles follow once the networks are done,
 * so the analysis is complete only on return. The text functions further down read that finished
 * object. They may get a separate target, since a plain run asks for none although its figures are
 * still judged by one.
 */
import type { Case, Model, Network, NodeRef } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { NetworkDiagnostics, NodeResult, SummaryStatistics } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { Statistic } from '../../../common/results/statistics';
import { grouped } from '../../../common/text/countTexts';
import { intervalHalfWidth } from '../../engine/figures/figureAccuracy';
import { stateBoundOf, wilsonUpperBound } from '../../engine/figures/unreachedStates';
import { formatProbabilityPercent } from '../../widgets/charts/numberFormats';
import { percentWords } from './precisionWords';

/** Relative half-widths of 90 % intervals; wider figures fall in a fifth band. */
const PRECISION_BANDS = [0.01, 0.02, 0.05, 0.1];
/** A band wider than the figure itself: too uncertain to read. */
export const UNREADABLE_RATIO = 1;
/** A mean below this share of its standard deviation is near zero. */
const NEAR_ZERO_MEAN = 0.05;
/**
 * The comparison is strict: of 1,000 particles, 99 effective ones are few and 100 are not.
 */
const LOW_EVIDENCE_SHARE = 0.1;
/** The standard deviation is so many times the mean. */
const WIDE_SPREAD_RATIO = 3;
/**
 * Keeps floating-point rounding from turning a precision equal to the target into a miss.
 */
const MET_TOLERANCE = 1e-12;

/** How a network's particle count was settled, by its `accuracy`. */
export const NETWORK_PRECISION_WORDS: Record<string, string> = {
  met: 'as requested',
  ceiling: 'at the maximum you set',
  declined: 'as far as the draws of a dynamic network allow',
  exact: 'exact',
  fixed: 'as calculated',
  raised: 'run at the maximum to serve the networks it feeds',
};

/**
 * Folds the endings for Must-meet nodes into the ordinary ones. A kind not listed here gives no
 * verdict, and the network is then counted under none of the endings.
 */
const STOP_REASON_VERDICTS: Record<string, string> = {
  met: 'met',
  mustMeetMet: 'met',
  ceiling: 'ceiling',
  mustMeetCeiling: 'ceiling',
  attemptCeiling: 'attempts',
  exact: 'exact',
};

/** How precise the figures of one case are. */
export interface PrecisionAnalysis {
  /** The precision by which figures count as wide. */
  target: number;
  /**
   * In the model's order, and only networks whose diagnostics hold a particle count or an
   * effective count.
   */
  networks: NetworkPrecision[];
  /**
   * A state that the run was meant to sharpen is among the offenders instead.
   */
  unresolved: UnreachedState[];
  /** How many networks are listed, and how many of them ended in each way. */
  sampled: number;
  met: number;
  ceiling: number;
  /**
   * Networks that stopped because of the number of attempts; the verdict for them is called
   * `attempts`.
   */
  attemptLimit: number;
  exact: number;
  /** The largest and the smallest count of the networks. */
  particles: number;
  /**
   * Equal to `particles` when no network reports a count.
   */
  particlesMin: number;
  /** Figures weighed. */
  nodesConsidered: number;
  /** Figures wider than the target, the widest first. */
  offenders: PrecisionOffender[];
  /**
   * `bands` has one count for each width in PRECISION_BANDS and a fifth for wider figures. Their
   * sum can be less than `nodesConsidered`, as figures without a relative error are in no band.
   * The quantiles are missing when there is no finite width.
   */
  achieved: { median?: number; p90?: number; bands: number[] };
}

export interface NetworkPrecision {
  networkId: string;
  networkName: string;
  particles?: number;
  accuracy?: string;
  relCi?: number;
  ess?: number;
  /**
   * Figures that count towards `within` or the offenders. One without any size is left out here,
   * though `nodesConsidered` includes it.
   */
  nodes: number;
  /** Of these, how many are within the target. */
  within: number;
  stopReason?: { kind: string };
  /**
   * These three cover finite widths only and are missing when there are none. An infinite width
   * would hide what the other nodes achieved.
   */
  median?: number;
  p90?: number;
  worst?: number;
}

interface FigurePlace {
  networkId: string;
  networkName: string;
  nodeId: string;
  nodeName: string;
}

export interface PrecisionOffender extends FigurePlace {
  /** Of a node of states the largest probability. */
  mean: number;
  /** Half of the 90 % interval in the node's units; NaN for a node of states. */
  halfWidth: number;
  /** The same relative to the figure; infinite for a state that no particle reached. */
  rel: number;
  /**
   * Empty when nothing particular explains the width.
   */
  why: string;
  /**
   * A longer explanation, given only when the evidence leaves few effective particles.
   */
  whyTip?: string;
  unresolved?: boolean;
}

interface UnreachedState extends FigurePlace {
  state: string;
  /**
   * The count stored with the state, or else that of the network.
   */
  particles?: number;
  /** The largest probability that the particles could miss. */
  bound?: number;
}

/** The figure that a run sharpened. */
type SharpenedRef = NodeRef & { state?: string };

interface Options {
  /** A fraction; 0 for a run to the maximum. */
  target: number;
  ignored?: readonly NodeRef[];
  /**
   * Without a `state` it stands for whichever state of the node was not reached.
   */
  sharpened?: SharpenedRef | null;
}

/**
 * NaN and the infinities are refused too, so the arithmetic that follows starts from finite
 * values.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
/**
 * The null character keeps the two parts apart, so that `ab` with `c` and `a` with `bc` get
 * different keys. A missing network and an empty one share a key.
 */
const keyOf = (network: string | undefined, node: string) => `${network ?? ''}\0${node}`;

/**
 * Collects the precision of a case. `target` decides what counts as wide; at 0 every positive
 * width does. The inputs are only read, and without a case the answer is an analysis of zeros.
 */
export function precisionAnalysis(
  model: Pick<Model, 'networks'>,
  dataSet: Case | null | undefined,
  { target, ignored = [], sharpened }: Options,
): PrecisionAnalysis {
  const analysis: PrecisionAnalysis = {
    target,
    networks: [],
    unresolved: [],
    ...{ sampled: 0, met: 0, ceiling: 0, attemptLimit: 0, exact: 0 },
    ...{ particles: 0, particlesMin: 0, nodesConsidered: 0 },
    offenders: [],
    achieved: { bands: [0, 0, 0, 0, 0] },
  };
  if (!dataSet) return analysis;
  // An observed node has no sampled figure to judge. An observation without entries, or one that
  // sets a constant, does not take its node out.
  const leftOut = new Set([
    ...ignored.map(({ network, node }) => keyOf(network, node)),
    ...dataSet.observations
      .filter(({ entries, constantName }) => entries.length && !constantName)
      .map(({ network, node }) => keyOf(network, node)),
  ]);
  const results = new Map(dataSet.results.map((result) => [keyOf(result.network, result.node), result]));
  const widths: number[] = [];
  const counts: number[] = [];
  for (const network of model.networks) {
    const diagnostics = entryOf(dataSet.diagnostics, network.id);
    // Without either count the network shows no sign of sampling, so it is not listed or counted
    // in `sampled`.
    if (!diagnostics || (diagnostics.particles === undefined && diagnostics.ess === undefined)) continue;
    if (diagnostics.particles !== undefined) counts.push(diagnostics.particles);
    const verdict = networkVerdict(diagnostics, target);
    // These three verdicts are also names of counters. Others, such as `fixed` or `raised`, raise
    // no counter, so the counters need not add up to `sampled`.
    if (verdict === 'met' || verdict === 'ceiling' || verdict === 'exact') analysis[verdict]++;
    if (verdict === 'attempts') analysis.attemptLimit++;
    const weighed = weighNetwork(network, diagnostics, {
      target,
      sharpened,
      analysis,
      // An ignored node or observation may come without a network, so the key with an empty
      // network is tried as well. Either match hides the result, and the node is then skipped.
      resultOf: (nodeId) =>
        leftOut.has(keyOf(network.id, nodeId)) || leftOut.has(keyOf('', nodeId))
          ? undefined
          : results.get(keyOf(network.id, nodeId)),
    });
    widths.push(...weighed);
  }
  // `listQuantile` needs a rising list, and the widths arrive network by network.
  widths.sort((a, b) => a - b);
  analysis.sampled = analysis.networks.length;
  // The 0 guards the empty case, where `Math.max` alone would give minus infinity.
  analysis.particles = Math.max(0, ...counts);
  analysis.particlesMin = counts.length ? Math.min(...counts) : analysis.particles;
  // Equal widths are caught first because two infinite ones would subtract to NaN, which gives the
  // sort no valid order.
  analysis.offenders.sort((a, b) => (a.rel === b.rel ? 0 : b.rel - a.rel));
  if (widths.length)
    Object.assign(analysis.achieved, { median: listQuantile(widths, 0.5), p90: listQuantile(widths, 0.9) });
  return analysis;
}

/**
 * Tells how a network ended. A stop reason from the routing goes before `accuracy`. Without one, a
 * network at its ceiling still counts as met if its `relCi` is within the target: 0.05 for a
 * target of 0.05 is met, 0.06 stays `ceiling`. A target of 0 can't be met this way.
 */
function networkVerdict(
  { routing, accuracy, relCi }: NetworkDiagnostics,
  target: number,
): string | undefined {
  if (routing?.stopReason) return STOP_REASON_VERDICTS[routing.stopReason.kind];
  const reached = target > 0 && relCi !== undefined && relCi <= target + MET_TOLERANCE;
  return accuracy === 'ceiling' && reached ? 'met' : accuracy;
}

interface Weighing {
  target: number;
  sharpened?: SharpenedRef | null;
  /** Takes what is found. */
  analysis: PrecisionAnalysis;
  /**
   * Undefined for a node that was left out or has no result; both are skipped alike.
   */
  resultOf(nodeId: string): NodeResult | undefined;
}

/** Weighs every figure of a network; the answer is their relative half-widths. */
function weighNetwork(network: Network, diagnostics: NetworkDiagnostics, weighing: Weighing): number[] {
  const { target, sharpened, analysis, resultOf } = weighing;
  const { particles, accuracy, relCi, ess, routing } = diagnostics;
  const networkName = network.name || network.id;
  const summary: NetworkPrecision = {
    ...{ networkId: network.id, networkName, particles, accuracy, relCi, ess, nodes: 0, within: 0 },
    ...(routing?.stopReason && { stopReason: routing.stopReason }),
  };
  // The summary joins the list before it is filled; the loop below goes on changing the same
  // object.
  analysis.networks.push(summary);
  const widths: number[] = [];
  for (const node of network.nodes) {
    const result = node.configuration.type === 'Ranked' ? undefined : resultOf(node.id);
    if (!result?.summaryStatistics) continue;
    const isSharpened = sharpened?.network === network.id && sharpened.node === node.id;
    // A finite mean marks a numeric node. Anything else is weighed by its states.
    const figure = isNumber(result.summaryStatistics.mean)
      ? meanFigure(result.summaryStatistics, diagnostics)
      : statesFigure(result, diagnostics, isSharpened ? sharpened : null);
    // No sampling error to weigh, as with an exact figure, so the node is not considered at all.
    if (!figure) continue;
    const { unreached, rel, ...offender } = figure;
    const place = { networkId: network.id, networkName, nodeId: node.id, nodeName: node.name || node.id };
    // Counted before the check for size, so a figure that can't be measured still belongs to the
    // total.
    analysis.nodesConsidered++;
    if (unreached) analysis.unresolved.push({ ...place, ...unreached });
    // A figure without any size has nothing to measure its error against.
    if (rel === undefined && !unreached) continue;
    summary.nodes++;
    if (rel !== undefined) {
      // The first width that holds the figure wins: 0.03 goes to the band up to 0.05, at index 2.
      // At 0.2 nothing is found, and the -1 is turned into index 4.
      const band = PRECISION_BANDS.findIndex((width) => rel <= width);
      analysis.achieved.bands[band < 0 ? PRECISION_BANDS.length : band]++;
      if (Number.isFinite(rel)) widths.push(rel);
    }
    // An unreached state without an error counts as within, since it is reported in the separate
    // list.
    if (rel === undefined || rel <= target) summary.within++;
    else analysis.offenders.push({ ...place, ...offender, rel });
  }
  const sorted = [...widths].sort((a, b) => a - b);
  if (sorted.length)
    Object.assign(summary, {
      median: listQuantile(sorted, 0.5),
      p90: listQuantile(sorted, 0.9),
      worst: sorted.at(-1),
    });
  return widths;
}

/** A figure as it is weighed: without `rel` it has no error to compare. */
type WeighedFigure = Omit<PrecisionOffender, keyof FigurePlace | 'rel'> & {
  rel?: number;
  unreached?: Omit<UnreachedState, keyof FigurePlace>;
};

/**
 * Weighs a node of states by its largest probability. The stored error is already relative, so its
 * interval is used as it is and not divided by the probability. A state that the run was to
 * sharpen and still missed gets an infinite width, which puts it at the head of the offenders
 * whatever the target.
 */
function statesFigure(
  { resultValues, summaryStatistics: statistics = {} }: NodeResult,
  diagnostics: NetworkDiagnostics,
  sharpened: SharpenedRef | null,
): WeighedFigure | null {
  const { unresolvedState: unreached, particleRelativeError: error } = statistics;
  if (!unreached && !isNumber(error)) return null;
  const { particles, replicates } = diagnostics;
  // Without values the maximum would be minus infinity, so NaN stands for an unknown probability.
  const mean = resultValues.length ? Math.max(...resultValues.map(({ value }) => value)) : Number.NaN;
  const figure = { mean, halfWidth: Number.NaN };
  if (unreached && sharpened && (sharpened.state ?? unreached.state) === unreached.state) {
    const missed = unreached.particles ? ` in ${grouped(unreached.particles)} particles` : '';
    const why = `state ${unreached.state} never reached${missed} - not within precision`;
    return { ...figure, rel: Number.POSITIVE_INFINITY, unresolved: true, why };
  }
  const rel = isNumber(error) ? intervalHalfWidth(error, replicates, particles) : undefined;
  const why = 'a state probability: its error measured against the probability';
  return {
    ...figure,
    rel,
    ...(evidenceReason(diagnostics, rel) ?? { why }),
    ...(unreached && { unreached: unreachedState(statistics, particles) }),
  };
}

/**
 * Expects statistics with an `unresolvedState`, which the caller has checked. The fallback bound
 * is the one for no hit among the particles, about 0.0038 for 1,000 of them.
 */
function unreachedState(statistics: SummaryStatistics, networkParticles: number | undefined) {
  const { state, particles = networkParticles } = statistics.unresolvedState!;
  const fallback = particles === undefined ? undefined : wilsonUpperBound(0, particles);
  return { state, particles, bound: stateBoundOf(statistics, fallback) };
}

/**
 * Weighs a numeric figure. The half-width is divided by the larger of the mean's size and the
 * deviation, so a mean near zero does not blow up the ratio. With an error of 1, four replicates,
 * mean 10 and deviation 1, the half-width is about 2.35 and `rel` about 0.235.
 */
function meanFigure(statistics: SummaryStatistics, diagnostics: NetworkDiagnostics): WeighedFigure | null {
  const { particleSamplingError: error, standardDeviation } = statistics;
  if (!isNumber(error) || error <= 0) return null;
  const mean = statistics.mean!;
  const deviation = standardDeviation ?? 0;
  const halfWidth = intervalHalfWidth(error, diagnostics.replicates, diagnostics.particles);
  const scale = Math.max(Math.abs(mean), deviation);
  // The negated comparison also catches a NaN scale. The figure is then returned without `rel`, so
  // it is considered but gets no band.
  if (!(scale > 1e-9)) return { mean, halfWidth, why: '' };
  const rel = halfWidth / scale;
  // Few effective particles affect the whole network, so that reason goes before the ones that
  // look at this mean alone.
  const reason = evidenceReason(diagnostics, rel) ?? {
    why: meanReason(mean, deviation, rel, diagnostics.relCi),
  };
  return { mean, halfWidth, rel, ...reason };
}

/** Findings that leave few effective particles explain every wide figure of the network. */
function evidenceReason({ ess, particles }: NetworkDiagnostics, rel: number | undefined) {
  const isThin = ess !== undefined && particles !== undefined && ess < LOW_EVIDENCE_SHARE * particles;
  return isThin && rel !== undefined ? evidenceWeightReason(ess, particles, rel) : undefined;
}

/** Why a mean is less precise than asked for. */
function meanReason(mean: number, deviation: number, rel: number, relCi?: number) {
  const size = Math.abs(mean);
  // Has to come before the check for a wide spread, which a mean near zero would also pass: a mean
  // of 0.001 with deviation 1 would read as 1000×.
  if (deviation > 0 && size < NEAR_ZERO_MEAN * deviation)
    return 'mean near zero: error measured against the SD';
  if (size > 0 && deviation > WIDE_SPREAD_RATIO * size)
    return `wide spread: SD is ${Math.round(deviation / size)}× the mean (heavy tail or rare regime)`;
  // A width above the network's own `relCi` lies beyond what its p90 rule covers.
  if (relCi !== undefined && rel > relCi)
    return 'in the worst 10% of its network, which the p90 rule leaves alone: mark Must meet';
  return '';
}

/** The nearest-rank quantile of a rising list. */
export function listQuantile(sorted: readonly number[], q: number): number | undefined {
  // For ten values and q = 0.9 this picks index 8, the ninth value; for four and 0.5 it picks the
  // second. In an empty list the index becomes -1, which yields undefined.
  return sorted[Math.min(sorted.length - 1, Math.max(0, Math.ceil(q * sorted.length) - 1))];
}

function evidenceWeightReason(
  effective: number,
  particles: number,
  rel: number,
): { why: string; whyTip: string } {
  const isUnreadable = rel > UNREADABLE_RATIO;
  // 50 effective of 1,000 particles become 5%.
  const share = evidenceShareWords((100 * effective) / particles);
  return {
    why: `evidence weight: about ${grouped(effective)} effective of ${grouped(particles)} particles${isUnreadable ? ' - too few to read this figure yet' : ''}`,
    whyTip: `The observations in this case have about a ${share} probability under the model, so about that share of the particles carry them. The figures are correct; their ± is wider for it.${isUnreadable ? ' For this figure that is too few: its 90% band is wider than the figure itself.' : ''}`,
  };
}

function evidenceShareWords(percent: number): string {
  if (percent < 0.1) return 'less than 0.1%';
  return `${percent < 1 ? formatSignificant(percent, 1) : Math.round(percent)}%`;
}

/** A share as a percentage, with more decimals the smaller it is. */
function finePercent(share: number) {
  // 0.0024 reads ±0.24%, 0.034 reads ±3.4% and 0.235 reads ±24%.
  return `±${(100 * share).toFixed(share < 0.01 ? 2 : share < 0.1 ? 1 : 0)}%`;
}

/** What the offenders are wider than. */
export function widthAllowed({ target }: Pick<PrecisionAnalysis, 'target'>): string {
  return target > 0 ? percentWords(target) : 'their own spread';
}

/** How the counts grew from attempt to attempt, and the precision of the worst network with them. */
export function climbText({ diagnostics = {} }: Pick<Case, 'diagnostics'>): string {
  const runs = Object.values(diagnostics).map(({ attempts = [] }) => attempts);
  const length = Math.max(0, ...runs.map((attempts) => attempts.length));
  if (!length) return '';
  // Networks may have made different numbers of attempts. One that stopped early adds nothing to
  // later steps, and each step still has at least one entry because `length` is the longest climb.
  const steps = Array.from({ length }, (_, k) => runs.flatMap((attempts) => attempts[k] ?? []));
  const counts = steps.map((step) => grouped(Math.max(...step.map(({ particles }) => particles))));
  const worst = steps.map((step) => {
    // The worse of the general precision and that of the required nodes counts, and a missing one
    // counts as 0.
    const share = Math.max(...step.map(({ relCi = 0, requiredCi = 0 }) => Math.max(relCi, requiredCi)));
    return `${(100 * share).toFixed(share < 0.1 ? 1 : 0)}%`;
  });
  return `${counts.join(' → ')}: worst network's p90 node ${worst.join(' → ')}`;
}

/**
 * The sentence on what was achieved, empty when no finite width was found. `target` only decides
 * whether the requested precision is mentioned; the percentage shown is `analysis.target`, by
 * which the offenders were picked.
 */
export function achievedText(analysis: PrecisionAnalysis, target: number, dataSet?: Case | null): string {
  const { achieved, nodesConsidered, offenders } = analysis;
  const { median, p90 = median, bands } = achieved;
  if (!nodesConsidered || median === undefined) return '';
  const nodes = `${grouped(nodesConsidered)} node${nodesConsidered === 1 ? '' : 's'}`;
  const within = nodesConsidered - offenders.length;
  const asked =
    target > 0 ? ` · ${grouped(within)} within the ${percentWords(analysis.target)} requested` : '';
  return `Achieved: median ${finePercent(median)}, p90 ${finePercent(p90!)} over ${nodes} · ${grouped(bands[0])} within ±1%${asked}.${replicateUncertaintyText(p90, dataSet)}`;
}

/** How much the figure itself hangs on the few replicates that it was estimated from. */
function replicateUncertaintyText(figure?: number, dataSet?: Case | null): string {
  const runs = Object.values(dataSet?.diagnostics ?? {});
  // The largest replicate count among the networks stands for the case. Fewer than two show no
  // spread, so nothing is said.
  const replicates = Math.max(0, ...runs.map((diagnostics) => diagnostics.replicates ?? 0));
  if (figure === undefined || replicates < 2) return '';
  // A standard deviation estimated from n values is itself uncertain by a share of about 1/√(2(n −
  // 1)). For a p90 of 0.05 and four replicates that is 5/√6, or ±2.0 points.
  const points = (100 * figure) / Math.sqrt(2 * (replicates - 1));
  return ` The figure is estimated from ${replicates} replicates and is itself uncertain by about ±${points.toFixed(points < 0.1 ? 2 : 1)} points: a rerun with a different seed or count will read differently by that much without the answer having changed.`;
}

/** The case's precision in a sentence. `stopText` says why the run ended, where that is known. */
export function precisionStatusLine(
  analysis: PrecisionAnalysis,
  target: number,
  maximum: number,
  stopText?: string,
): string {
  const { sampled, met, ceiling, particles, particlesMin, nodesConsidered, offenders } = analysis;
  if (!sampled) return 'No network ran under the particle engine.';
  const outOf = (part: number, of: number, noun: string) =>
    `${grouped(part)} of ${grouped(of)} ${noun}${of === 1 ? '' : 's'}`;
  const wide = outOf(offenders.length, nodesConsidered, 'node');
  const asked = percentWords(target);
  // Judged by `analysis.target`, which can be positive even where `target` is 0, as after a plain
  // calculation.
  const wider = `${wide} ${analysis.target > 0 ? '' : 'still '}wider than ${widthAllowed(analysis)}`;
  // The full stop goes because the sentence continues after it.
  if (stopText) return `${stopText.replace(/\.$/, '')} · ${wider}.`;
  if (target <= 0) {
    const networks = `${grouped(sampled)} network${sampled === 1 ? '' : 's'}`;
    return `Run to ${grouped(maximum)} particles on ${networks} · ${wider}.`;
  }
  // A single network left at the maximum is enough for this sentence, even if the others met the
  // target.
  if (ceiling)
    return `At the maximum you set (${grouped(maximum)} particles) with ${outOf(ceiling, sampled, 'network')} wider than ${asked} · ${wider}.`;
  const counts =
    particlesMin === particles
      ? `${grouped(particles)} particles`
      : `${grouped(particlesMin)}–${grouped(particles)} particles across networks`;
  return `Precision ${asked} as requested on ${outOf(met, sampled, 'network')} · ${counts} · ${wider}.`;
}

export function unreachedStateLine({ state, particles, bound }: UnreachedState): string {
  const missed = particles === undefined ? '' : ` in ${grouped(particles)} particles`;
  return `${state} never reached${missed}${bound === undefined ? '' : `: ≤ ${formatProbabilityPercent(bound)}`}`;
}

export const NO_ROUTE_BOUND_TEXT =
  'No exact route covers it: a larger maximum only tightens its bound (≤ 3/N).';

/** The numerical error that belongs to a statistic. */
export function statisticValueOf(
  bounds: { mean?: number; sd?: number; percentile?: number } | null | undefined,
  { error }: Pick<Statistic, 'error'>,
): number | undefined {
  // `error.exact` names the bound that belongs to the statistic. A statistic without an error
  // entry, or missing bounds, gives undefined.
  return error && bounds?.[error.exact];
}
