/*
 * Turns the recorded reason for the end of a run into sentences: for the whole run, for one case
 * and for one network. Each takes its figures from the same helper and then picks a sentence by
 * the kind of stop; kinds without a sentence of their own fall back to the recorded text or to a
 * few words. The view of one case hands over to the text of the whole run when that case decided
 * the stop itself. Nothing here keeps state; the model serves to find names and the networks that
 * are calculated together.
 */
import { planCrossNetworkCalculation } from '../../../common/document/crossNetworkPlan';
import type { Model } from '../../../common/document/documentTypes';
import type { RunStopReason } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { counted } from '../../../common/text/countTexts';
import { wilsonUpperBound } from '../../engine/figures/unreachedStates';
import { formatProbabilityPercent } from '../../widgets/charts/numberFormats';

/** Why a run to precision ended, in two to four words. */
const STOP_KIND_WORDS: Record<string, string> = {
  met: 'as requested',
  ceiling: 'at the maximum you set',
  attemptCeiling: 'at the attempt limit',
  exact: 'exact',
  fixed: 'as calculated',
  mustMeetMet: 'Must-meet met',
  mustMeetCeiling: 'Must-meet short at the maximum',
  declined: 'declined',
  memory: 'limited by memory',
  timeCeiling: 'at the time limit',
};

/** The kinds that leave a figure short of what was asked for. */
export const SHORT_STOP_KINDS: ReadonlySet<string> = new Set([
  'ceiling',
  'attemptCeiling',
  'mustMeetCeiling',
  'declined',
  'memory',
  'timeCeiling',
]);

export function stopKindWords({ kind }: RunStopReason): string {
  // A kind that the table lacks is shown as it is, so a new kind still gives some text.
  return STOP_KIND_WORDS[kind] ?? kind;
}

function precisionPercentText(precision: number | null | undefined): string {
  // Precisions are fractions: 0.0213 becomes 2.13 before it is formatted. A missing, NaN or
  // infinite one gives a dash.
  if (typeof precision !== 'number' || !Number.isFinite(precision)) return '—';
  return `±${formatSignificant(100 * precision, 3)}%`;
}

function particleCountText(count = 0): string {
  return count.toLocaleString('en-GB');
}

function timesText(count = 0): string {
  return counted(count, 'time');
}

/** The names of what decided the stop: its network, the node, and the network that the node lies in. */
function stopReasonNames(
  { networks }: Model,
  { network, nodeNetwork, node }: RunStopReason,
): { network: string; owner: string; node?: string } {
  const find = (id?: string) => networks.find((each) => each.id === id);
  // The node may lie in another network than the one that decided the stop, so it is looked up in
  // its own network first.
  const ownerId = nodeNetwork ?? network;
  const owner = find(ownerId);
  // `||` lets an empty name fall back to the id too, as does a network that is no longer in the
  // model.
  const nameOf = (id?: string) => find(id)?.name || id || '';
  return {
    network: nameOf(network),
    owner: nameOf(ownerId),
    ...(node && { node: owner?.nodes.find(({ id }) => id === node)?.name || node }),
  };
}

/** The figures that the sentences share. */
function figuresOf({ figure, target, particles, attempts, text }: RunStopReason) {
  // `text` stays undefined when nothing was recorded, which lets callers fall back with `??`.
  // `clause` loses one closing full stop, because the sentences around it add their own.
  return {
    figure: precisionPercentText(figure),
    target: precisionPercentText(target),
    count: `${particleCountText(particles)} particles`,
    attempts: attempts ?? 0,
    text,
    /** For the middle of a sentence. */
    clause: text?.replace(/\.$/, ''),
  };
}

/** Why the whole run stopped. `shortDbns`: how many dynamic networks did not reach the precision. */
export function precisionStopText(
  model: Model,
  reason: RunStopReason,
  caseId?: string | null,
  shortDbns = 0,
): string {
  const { kind } = reason;
  const { figure, target, count, attempts, text, clause } = figuresOf(reason);
  // A figure of 0 counts as a figure; only null and undefined mean that there is none.
  const hasFigure = reason.figure !== undefined && reason.figure !== null;
  if (kind === 'met' || kind === 'exact') {
    const short = `${shortDbns} dynamic network${shortDbns > 1 ? 's' : ''} did not reach`;
    // Dynamic networks that fell short come first, since otherwise the texts below would claim
    // success for the whole run.
    if (shortDbns > 0)
      return hasFigure
        ? `Stopped: the case networks met the precision, but ${short} it - see Messages.`
        : `Stopped: the case networks were exact, but ${short} the precision - see Messages.`;
    // From here on, 'exact' is dealt with and 'met' has a figure, so the switch below needs no
    // case for 'exact'.
    if (!hasFigure || kind === 'exact') return 'Stopped: every figure exact, nothing to climb.';
  }
  const { where, comma, others } = placeOfStop(model, reason, caseId);
  // A state that no particle reached has no useful spread to quote, so a bound on its probability
  // takes the place of figure and target.
  const against = reason.unreached
    ? `${unreachedText(reason, where)}${others}.`
    : `${where}${comma} at ${figure} against the ${target} asked for${others}.`;
  switch (kind) {
    case 'met':
      return `Stopped: precision met; the widest, ${where}, at ${figure} against ${target}.`;
    case 'ceiling':
      return `Stopped at the maximum you set (${count}): ${against}`;
    case 'attemptCeiling':
      return `Stopped after ${attempts} attempts, the engine's limit, below the maximum: ${against}`;
    case 'fixed':
      return `Run at a fixed ${count}: no precision asked for.`;
    case 'mustMeetMet':
      return `Stopped: every Must-meet node within ${target} after repeating the calculation ${timesText(attempts)}; the widest, ${where}, at ${figure}.`;
    case 'memory':
      return clause ? `Stopped by memory: ${clause}.` : `Stopped by memory at ${count}: ${against}`;
    case 'timeCeiling':
      return clause ? `Stopped at the time limit: ${clause}.` : `Stopped at the time limit: ${against}`;
    case 'mustMeetCeiling':
      return `Stopped at the maximum you set (${count}): Must-meet node ${where}${comma} still at ${figure} against ${target}${others} - raise the maximum.`;
    // Reached by 'declined' and by kinds that this switch does not know.
    default:
      return `Stopped: ${text ?? stopKindWords(reason)}`;
  }
}

/** What a run says of a state that it was for and never saw, which may be impossible. */
function unreachedText({ unreached, particles = 0 }: RunStopReason, node = '—') {
  // No hits among a finite number of particles do not prove a probability of zero, so the upper
  // bound for 0 hits out of `particles` is given.
  const bound = formatProbabilityPercent(wilsonUpperBound(0, particles));
  return `no particle reached ${unreached} of ${node}, so its probability is at most ${bound}`;
}

/** Names the widest figure, and counts the other networks that fell short. */
function placeOfStop(model: Model, reason: RunStopReason, caseId: string | null | undefined) {
  const { network, owner, node } = stopReasonNames(model, reason);
  // The case is named only to a reader who looks at another one; without `caseId` it is left out.
  const suffix = caseId && reason.case && reason.case !== caseId ? `, case ${reason.case}` : '';
  // Looked up only when no node is named: then the joint group as a whole stands for the widest
  // figure.
  const together =
    !node && reason.network
      ? planCrossNetworkCalculation(model, true).groups.find(
          ({ joined, networkIds }) => joined && networkIds.includes(reason.network!),
        )
      : undefined;
  const short = (reason.decided ?? []).filter(({ kind }) => SHORT_STOP_KINDS.has(kind));
  // Closes the inserted ", case X" with a second comma; without a suffix it is empty.
  const place = { comma: suffix && ',' };
  if (!together) {
    // The list may include the network that decided the stop, hence "in all" and the limit of more
    // than one: three short entries give "; 3 networks short in all".
    const others = short.length > 1 ? `; ${short.length} networks short in all` : '';
    return { ...place, where: (node ? `${node} (${owner})` : network) + suffix, others };
  }
  const { networkIds, networkNames } = together;
  const names = networkNames.slice(0, 3).join(', ') + (networkNames.length > 3 ? ', …' : '');
  // Members of the group in the deciding case are already covered by `where`, so they are not
  // counted again. The same members in another case still count.
  const count = short.filter(
    (each) => !networkIds.includes(each.network) || each.case !== reason.case,
  ).length;
  return {
    ...place,
    where: `the ${networkIds.length} networks calculated together (${names})${suffix}`,
    others: count ? `; ${counted(count, 'other network')} short` : '',
  };
}

/** The same, seen from one case. */
export function caseStopText(model: Model, reason: RunStopReason, caseId: string): string {
  // Without a deciding case, or when it is this one, the text of the whole run fits as it stands.
  if (!reason.case || reason.case === caseId) return precisionStopText(model, reason, caseId);
  const { target, count, attempts } = figuresOf(reason);
  const together = 'The run stopped for every case together';
  const short = `${reason.case} was still short of ${target}`;
  switch (reason.kind) {
    case 'met':
    case 'mustMeetMet':
      return `${together}, once the last of them (${reason.case}) met ${target}.`;
    case 'ceiling':
    case 'mustMeetCeiling':
      return `${together} at the maximum you set (${count}); ${short}.`;
    case 'attemptCeiling':
      return `${together} after ${attempts} attempts, the engine's limit; ${short}.`;
    default:
      // The deciding case is passed on in place of the one looked at, so the sentence carries no
      // case suffix.
      return precisionStopText(model, reason, reason.case);
  }
}

/** Why one network stopped. */
export function networkStopText(model: Model, reason: RunStopReason): string {
  const { figure, target, count, attempts, text } = figuresOf(reason);
  const { node } = stopReasonNames(model, reason);
  // A sharpened figure takes precedence over a node, even when one is recorded.
  const subject =
    reason.decidedBy === 'sharpen' ? 'the sharpened figure' : (node ?? 'the 90th-percentile node');
  // An undefined `node` makes `unreachedText` use its dash.
  const against = reason.unreached
    ? unreachedText(reason, node)
    : `${subject} at ${figure} against the ${target} asked for`;
  switch (reason.kind) {
    case 'met':
      return `Within the ${target} asked for: ${subject} at ${figure} from ${count}.`;
    case 'ceiling':
      return `At the maximum you set (${count}): ${against}.`;
    case 'attemptCeiling':
      return `Stopped after ${attempts} attempts, the engine's limit, below the maximum (${count}): ${against}.`;
    case 'exact':
      return 'Exact: solved in closed form, nothing to sample.';
    case 'fixed':
      return `No precision asked for: run at ${count}.`;
    case 'mustMeetMet':
      return `Every Must-meet node within ${target} after repeating the calculation ${timesText(attempts)}; the widest, ${node ?? '—'}, at ${figure}.`;
    case 'mustMeetCeiling':
      return `Must-meet node ${node ?? '—'} still at ${figure} against ${target} at the maximum you set (${count}): raise the maximum.`;
    case 'memory':
      return text ?? `Limited by memory (${count}): ${against}.`;
    case 'timeCeiling':
      return text ?? `At the time limit: ${against}.`;
    default:
      return text ?? stopKindWords(reason);
  }
}
