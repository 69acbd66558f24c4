/*
 * Derives how far a node's elicitation has come, with sentences that say why, from its table, its
 * stored record and the network as it is now. Nothing here is cached or written back, so undoing a
 * change also undoes its effect on the status. Acceptance is a fingerprint of parents, states,
 * expression and answers that `signOffRecord` puts on the record. `elicitationStatus` later builds
 * the same fingerprint again and words the differences. Without a sign-off it checks the table,
 * then the points not asked about, then the last fit.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { nodeParents } from '../../../common/document/parentCombinations';
import type { ElicitationLastFit, ElicitationRecord } from '../../../common/document/tableTypes';
import { counted } from '../../../common/text/countTexts';
import { answersFingerprint } from '../../model/elicitation/answersFingerprint';
import { today } from '../../model/elicitation/elicitationArchive';
import { alignElicitationParents, factorsNoAnswerMentions } from '../../model/elicitation/elicitationRecord';
import { firstExpression, tableMatchesElicitation } from '../../model/elicitation/elicitedTableMark';
import { unaskedStates, unreadParents } from '../../model/elicitation/unaskedStates';
import { answerProblem } from './answers';
import { factorNode } from './questionCases';
import { requiredAnswers } from './questionCounts';

export const ELICITATION_STATUS_LABELS = {
  notStarted: 'Not started',
  inProgress: 'In progress',
  written: 'Written',
  coherent: 'Coherent',
  signedOff: 'Accepted',
  needsReview: 'Needs review',
};

export interface ElicitationStatus {
  /**
   * Tied to the keys of the labels, so a new status needs its label there first.
   */
  status: keyof typeof ELICITATION_STATUS_LABELS;
  /** Sentences. */
  reasons: string[];
}

/** What the expert accepted: the node, its table and the answers as they were. */
interface SignOffFingerprint {
  /** State labels by parent. */
  parents: Record<string, string[]>;
  /**
   * Compared in order, so moving a state counts as a change too.
   */
  childStates: string[];
  /** The table's first expression, if any. */
  compiled: string;
  answers: string;
}

const TABLE_EDITED = 'The table has been edited since it was accepted.';

/** How far the elicitation of a node has come. */
export function elicitationStatus(network: Network, node: Node): ElicitationStatus {
  const stored = node.configuration.table?.elicitation;
  if (!stored) return { status: 'notStarted', reasons: [] };
  // The stored record may date from before a parent was added or removed, so it is brought in line
  // with the network first, and every check below uses the aligned one.
  const record = alignElicitationParents(network, node, stored);
  // A table whose every part always has one outcome needs no answers.
  if (!record.answers.length && requiredAnswers(network, node, record).minimum > 0)
    return { status: 'notStarted', reasons: [] };
  const { signOff, compiled, lastFit } = record;
  const matches = tableMatchesElicitation(node);
  if (signOff) {
    // A sign-off without a fingerprint is read as an empty one, so each present parent is then
    // reported as new.
    const accepted = (signOff.fingerprint ?? {}) as SignOffFingerprint;
    const changes = signOffChanges(network, node, accepted, signOffFingerprint(network, node, record));
    // Of a table that is a grid the fingerprint says nothing.
    const told = matches || changes.includes(TABLE_EDITED) ? changes : [...changes, TABLE_EDITED];
    // Points not asked about are told only where nothing differs from what was accepted; otherwise
    // a new parent would be reported by both.
    const reasons = told.length ? told : unaskedPoints(network, node, record);
    return { status: reasons.length ? 'needsReview' : 'signedOff', reasons };
  }
  // `compiled` tells a table that was written and then edited from one that was never written,
  // which gets no reason.
  if (!matches) {
    const edited = 'The table has been edited since it was written from the answers.';
    return { status: 'inProgress', reasons: compiled ? [edited] : [] };
  }
  const unasked = unaskedPoints(network, node, record);
  if (unasked.length) return { status: 'inProgress', reasons: unasked };
  // Comes after the check for unasked points, whose sentences say more precisely what is new. A
  // record without a last fit passes here and ends as written, without reasons.
  if (lastFit && lastFit.answers !== answersFingerprint(record))
    return { status: 'inProgress', reasons: ['Answers changed since the table was written.'] };
  if (isCoherentFit(lastFit)) return { status: 'coherent', reasons: [] };
  return { status: 'written', reasons: lastFit ? openPoints(lastFit) : [] };
}

/** What came after the answers that the node's table was written from: a sentence for each. */
export function unaskedPoints(network: Network, node: Node, record: ElicitationRecord): string[] {
  const { unfilled, expressions = [], partitions } = node.configuration.table ?? {};
  // A blank expression counts as open only in a partitioned table, where it stands for a part that
  // has not been filled in.
  const isOpen = !!unfilled?.length || (!!partitions?.length && expressions.some((text) => !text.trim()));
  const { answers } = record;
  // The length is checked because `every` is true for an empty list, and a record without answers
  // has none that could be outdated.
  const isOutdated =
    answers.length > 0 && answers.every((answer) => answerProblem(network, node, record, answer));
  const unnamed = factorsNoAnswerMentions(record);
  // A parent that no answer mentions already has its sentence, so it is not told again as unread.
  const unread = unreadParents(network, node).filter(({ id }) => !unnamed.includes(id));
  return [
    ...unnamed.map((id) => newParent(network, id)),
    ...unread.map(({ name }) => `The table does not read ${name} yet.`),
    ...unaskedStates(network, node).map(
      ({ parent, state }) => `${parent.name} has new state ${state}: the answers say nothing about it.`,
    ),
    ...(isOpen ? ['The table has cases that nobody was asked about.'] : []),
    ...(isOutdated && !unnamed.length
      ? ['No answer is about the node and its factors as they are now.']
      : []),
    ...unaskedOwnStates(node, record).map((state) => `${state} is a new state: the answers have 0 for it.`),
  ];
}

/** States of the node itself that came after the answers, none of which gives them anything yet. */
export function unaskedOwnStates(node: Node, { newStates = [], answers }: ElicitationRecord): string[] {
  const states = statesOf(node);
  // A probability of 0 and a missing one count alike. One answer that gives the state more than 0
  // is enough to take it off the list, and with no answers at all each new state stays on it.
  return newStates.filter((state) =>
    answers.every(({ probabilities }) => !probabilities?.[states.indexOf(state)]),
  );
}

/** The answers hold together and leave nothing open. */
function isCoherentFit(fit: ElicitationLastFit | undefined): boolean {
  return !!fit && (fit.status === 'exact' || fit.status === 'fitted') && !openPoints(fit).length;
}

function openPoints({ conflicts, missing, outside }: ElicitationLastFit) {
  const points: [number, string, string][] = [
    [conflicts, 'answer', 'in conflict'],
    [missing, 'effect', 'not yet pinned down'],
    [outside, 'check', 'outside the expert’s range'],
  ];
  // Counts of 0 or undefined are dropped. Two conflicts and one check outside give "2 answers in
  // conflict." and "1 check outside the expert’s range."
  return points.filter(([count]) => count).map(([count, noun, state]) => `${counted(count, noun)} ${state}.`);
}

/** The record as the expert accepts it. */
export function signOffRecord(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  date = today(),
): ElicitationRecord {
  // Returns a new record. The fingerprint also reads the node's table, so the table must be
  // written before this is called.
  return { ...record, signOff: { on: date, fingerprint: signOffFingerprint(network, node, record) } };
}

/**
 * Serves both signing off and checking, so the two sides always hold the same kind of values.
 */
function signOffFingerprint(network: Network, node: Node, record: ElicitationRecord): SignOffFingerprint {
  return {
    parents: Object.fromEntries(nodeParents(network, node).map((parent) => [parent.id, statesOf(parent)])),
    childStates: statesOf(node),
    compiled: firstExpression(node.configuration.table),
    answers: answersFingerprint(record),
  };
}

function statesOf({ configuration }: Node) {
  return configuration.states ?? [];
}

/** What an accepted node is no longer: a sentence for each change. */
function signOffChanges(
  network: Network,
  node: Node,
  accepted: SignOffFingerprint,
  current: SignOffFingerprint,
): string[] {
  const nameOf = (id: string) => factorNode(network, id)?.name ?? id;
  // Called for kept parents only, and these come from the current network, so the node is there.
  const isNumber = (id: string) => isContinuousNode(factorNode(network, id)!);
  const [before, now] = [accepted.parents ?? {}, current.parents];
  // Own keys only, so that an id such as "constructor" is not taken for an inherited property.
  const added = Object.keys(now).filter((id) => !Object.hasOwn(before, id));
  const removed = Object.keys(before).filter((id) => !Object.hasOwn(now, id));
  const kept = Object.keys(now).filter((id) => Object.hasOwn(before, id));
  return [
    ...added.map((id) => newParent(network, id)),
    ...removed.map((id) => `${nameOf(id)} is no longer a parent.`),
    ...kept.flatMap((id) => stateChanges(nameOf(id), before[id], now[id], isNumber(id))),
    ...(JSON.stringify(accepted.childStates) === JSON.stringify(current.childStates)
      ? []
      : [`${node.name}’s own states have changed.`]),
    ...(accepted.compiled === current.compiled ? [] : [TABLE_EDITED]),
    ...(accepted.answers === current.answers ? [] : ['The answers have changed since it was accepted.']),
  ];
}

/**
 * Shared by the sign-off check and the unasked points, so both word it alike.
 */
function newParent(network: Network, id: string) {
  return `${factorNode(network, id)?.name ?? id} is a new parent: the answers say nothing about it.`;
}

function stateChanges(parent: string, before: string[], now: string[], isNumber: boolean) {
  // The expert was asked about its values, and there may be dozens of intervals.
  if (isNumber) return before.join('\n') === now.join('\n') ? [] : [`${parent}’s states have changed.`];
  // Compared by label: dry, wet turned into dry, damp, icy gives "has new states damp, icy" and
  // "no longer has wet". A renamed state is thus told as one new and one gone, and a new order
  // alone gives no sentence.
  const fresh = now.filter((state) => !before.includes(state));
  const gone = before.filter((state) => !now.includes(state));
  return [
    ...(fresh.length ? [`${parent} has new state${fresh.length > 1 ? 's' : ''} ${fresh.join(', ')}.`] : []),
    ...(gone.length ? [`${parent} no longer has ${gone.join(', ')}.`] : []),
  ];
}
