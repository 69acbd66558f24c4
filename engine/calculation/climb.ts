import type { NodeRef } from '../../common/document/documentTypes';
import type { NodeResult, RunStopReason, SharpenedFigure } from '../../common/document/resultTypes';
import { type DrawCounts, relativeStateError } from '../../common/results/distinctDrawCounts';
import type { CaseSetting, EngineModel } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { intervalFactor } from '../results/errors';
import { highShare, relativeError, sharpenedFigure } from '../results/precision';

const MOST_ATTEMPTS = 7;
const FIRST_COUNT = 1000;
/** A target this small means: as many draws as allowed. */
const NO_TARGET = 1e-6;
/** A figure within its tolerance by less than rounding counts as within. */
const ROUNDING = 1e-12;

const NEARLY = 1.1;

/** Follows "Stopped: ". */
const RESTS_ON_DRAWS =
  'figures that hang on a dynamic network rest on the draws of its run, and more particles make them no more precise.';

/** How precise one network came out of one attempt. */
export interface NetworkWidth {
  network: string;
  particles: number;
  /** Relative half-widths that 9 in 10 sampled nodes stay within; 0 when nothing was sampled. */
  relCi: number;
  relSe: number;
  /** Of the widest node. */
  worstCi: number;
  /** The part of `relCi` that more particles leave. */
  lastingCi: number;
  /** The widest of the nodes that must meet the target. */
  requiredCi?: number;
  requiredNode?: string;
  sampled: number;
}

/** How many independent runs tell the errors of each network, by its id. */
export type Replicates = ReadonlyMap<string, number>;

/** `lasting`: by node, what remains of its error with any number of particles. */
export function networkWidths(
  model: EngineModel,
  setting: CaseSetting,
  results: readonly NodeResult[],
  lasting: DrawCounts,
  particles: number,
  replicates: Replicates,
): NetworkWidth[] {
  const { requiredNodes, ignoredNodes } = model.settings.particle;
  const listed = (refs: NodeRef[]) => new Set(refs.map(({ network, node }) => `${network}\0${node}`));
  const [required, ignored] = [listed(requiredNodes), listed(ignoredNodes)];
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const byNetwork = new Map<string, Widths>();
  for (const result of results) {
    const network = networks.get(result.network!)!;
    const own: Widths = byNetwork.get(network.id) ?? { errors: [], lasting: [] };
    byNetwork.set(network.id, own);
    const node = network.nodes[network.positions.get(result.node)!];
    const error = setting.findings.has(nodeKey(node)) ? undefined : relativeError(result);
    const name = `${network.id}\0${node.id}`;
    if (error === undefined || ignored.has(name)) continue;
    own.errors.push(error);
    own.lasting.push(lastingError(result, lasting.get(`${network.id}|${node.id}`)));
    if (required.has(name) && error >= (own.widest?.error ?? 0)) own.widest = { node: node.id, error };
  }
  return [...byNetwork].map(([network, { errors, lasting: remaining, widest }]) => {
    // A single run tells no errors, and what is exact has none.
    const runs = replicates.get(network) ?? 1;
    const factor = runs > 1 ? intervalFactor(runs) : 0;
    const relSe = highShare(errors, 0.9);
    return {
      network,
      particles,
      relSe,
      relCi: factor * relSe,
      worstCi: factor * Math.max(0, ...errors),
      lastingCi: factor * highShare(remaining, 0.9),
      sampled: errors.length,
      ...(widest && { requiredCi: factor * widest.error, requiredNode: widest.node }),
    };
  });
}

interface Widths {
  errors: number[];
  lasting: number[];
  widest?: { node: string; error: number };
}

/** Relative to the size of the figure, as its whole error is. */
function lastingError({ resultValues, summaryStatistics = {} }: NodeResult, distinct: number | undefined) {
  const { mean = 0, standardDeviation: sd } = summaryStatistics;
  if (!distinct) return 0;
  if (typeof sd !== 'number')
    return relativeStateError(
      resultValues.map(({ value }) => value),
      distinct,
    );
  return sd ? sd / Math.sqrt(distinct) / Math.max(Math.abs(mean ?? 0), sd) : 0;
}

/** A run that repeats a case with more draws until it is precise enough. */
export interface Climb {
  /** The number of draws to begin with. */
  first: number;
  /** Looks at an attempt: draws for the next one, or nothing when it was the last. */
  next(widths: NetworkWidth[], results: readonly NodeResult[], replicates: Replicates): number | undefined;
  /** The attempt after the last one would not fit into memory, for the reason given. */
  outOfMemory(text: string): void;
  attempts: NetworkWidth[][];
  stop?: RunStopReason;
  sharpen?: SharpenedFigure;
}

/** Nothing when the settings ask for no precision. */
export function climbOf({ settings }: EngineModel, caseId: string): Climb | undefined {
  const { targetSe, startCount, count: most, sharpen } = settings.particle;
  const figure = sharpen && (!sharpen.case || sharpen.case === caseId) ? sharpen : undefined;
  if (!targetSe && !figure) return undefined;
  const first = !figure && targetSe! <= NO_TARGET ? most : Math.min(most, startCount ?? FIRST_COUNT);
  const tried: NonNullable<SharpenedFigure['attempts']> = [];

  const climb: Climb = {
    first,
    attempts: [],
    outOfMemory(text) {
      const { length } = climb.attempts;
      climb.stop = {
        kind: 'memory',
        text,
        attempts: length,
        particles: climb.attempts[length - 1][0]?.particles,
        case: caseId,
      };
    },
    next(widths, results, replicates) {
      climb.attempts.push(widths);
      const particles = widths[0]?.particles ?? first;
      const reached = figure ? figureWidth(results, replicates, particles) : widestOf(widths, targetSe!);
      // A figure that the run does not have gets no more precise by it.
      if (!reached) return undefined;
      const { width, target, met, unreached, ...place } = reached;
      const attempts = climb.attempts.length;
      const must = place.node !== undefined && !figure;
      const sampled = widths.some((each) => each.sampled > 0);
      const lasting = figure ? 0 : Math.max(0, ...widths.map(({ lastingCi }) => lastingCi));
      const kind = !sampled
        ? 'exact'
        : met
          ? must
            ? 'mustMeetMet'
            : 'met'
          : particles >= most
            ? must
              ? 'mustMeetCeiling'
              : 'ceiling'
            : isSpent(width, lasting, target)
              ? 'declined'
              : attempts >= MOST_ATTEMPTS
                ? 'attemptCeiling'
                : undefined;
      if (!kind) {
        const wanted = Math.ceil(particles * (width / Math.max(target, lasting)) ** 2);
        return Math.min(most, 4 * particles, Math.max(Math.ceil(1.5 * particles), wanted || 0));
      }
      climb.stop = {
        kind,
        ...(kind === 'declined' && { text: RESTS_ON_DRAWS }),
        ...(sampled && { ...(unreached ? { unreached } : { figure: width }), ...place }),
        target,
        particles,
        attempts,
        case: caseId,
        decided: widths.map((each) => ({
          kind: verdict(each, target, most),
          network: each.network,
          case: caseId,
        })),
        ...(figure && { decidedBy: 'sharpen' }),
      };
      return undefined;
    },
  };
  return climb;

  /** The figure's half-width as a share of its value, and whether it is within its tolerance. */
  function figureWidth(results: readonly NodeResult[], replicates: Replicates, particles: number) {
    const { network, node, statistic, state, relative, tolerance = 0.05 } = figure!;
    const result = results.find((each) => each.network === network && each.node === node);
    const found = result && sharpenedFigure(result, figure!, intervalFactor(replicates.get(network!) ?? 1));
    if (!found) return undefined;
    const { value } = found;
    const allowed = relative ? tolerance * Math.abs(value) : tolerance;
    const { exact, unresolvedState, impossibleStates = [] } = result.summaryStatistics ?? {};
    const isState = statistic === 'state';
    const isUnreached = isState && !exact && value === 0 && !impossibleStates.includes(state!);
    const widthKnown = () => {
      if (exact) return 0;
      // Draws that all miss a state, or are all alike, don't tell how far off they are.
      if (isUnreached || (!isState && unresolvedState && !found.halfWidth)) return undefined;
      return isState && value === 1 ? (unresolvedState?.bound ?? found.halfWidth) : found.halfWidth;
    };
    const halfWidth = widthKnown();
    const met = halfWidth !== undefined && halfWidth <= allowed + ROUNDING;
    tried.push({ particles, halfWidth });
    climb.sharpen = {
      ...figure!,
      value,
      halfWidth,
      particles,
      status: exact ? 'exact' : met ? 'met' : 'ceiling',
      // A share of nothing yet is no tolerance.
      toleranceAbs: isUnreached && relative ? undefined : allowed,
      attempts: tried,
    };
    const scale = relative ? Math.abs(value) || 1 : 1;
    const width = halfWidth === undefined ? 1 : halfWidth / scale;
    return { width, target: tolerance, met, network, node, unreached: isUnreached ? state : undefined };
  }
}

/** So near to what any number of particles leaves, more of them are for nothing. */
export function isSpent(width: number, lasting: number, target: number): boolean {
  return lasting > target && width <= NEARLY * lasting;
}

function verdict({ relCi, requiredCi = 0, lastingCi, sampled }: NetworkWidth, target: number, most: number) {
  if (!sampled) return 'exact';
  if (Math.max(relCi, requiredCi) <= target + ROUNDING) return 'met';
  if (isSpent(relCi, lastingCi, target)) return 'declined';
  return most ? 'ceiling' : 'fixed';
}

/** The network, or the node that must meet the target, that is farthest from it. */
function widestOf(widths: readonly NetworkWidth[], target: number) {
  let widest: { width: number; network?: string; node?: string; unreached?: string } = { width: 0 };
  for (const { network, relCi, requiredCi = 0, requiredNode } of widths) {
    if (relCi > widest.width) widest = { width: relCi, network };
    if (requiredCi > widest.width && requiredCi > relCi)
      widest = { width: requiredCi, network, node: requiredNode };
  }
  return { ...widest, target, met: widest.width <= target + ROUNDING };
}
