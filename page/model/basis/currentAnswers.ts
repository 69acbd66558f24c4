/*
 * Gives each dynamic network, case by case, a stored answer whose basis fits the model as it is
 * now. withOwnAnswers gathers candidates from the network, its version in the model before and the
 * memory; withFittingAnswers puts fitting ones into the case records, and leftovers that have a
 * basis go into the returned memory. When an edit changes no figures, renamedAnswers first moves
 * current answers to their new basis. The inputs are not altered, so a caller has to carry on with
 * the returned model and memory.
 */
import type { Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResultEntry } from '../../../common/document/resultTypes';
import { basesIn, exactPartOf, fitsBasis, isSampledBasis } from './basis';
import { answerFor } from './resultBases';

/** Dynamic network id → answers that it had, the newest first. */
export type AnswerMemory = Readonly<Record<string, readonly DbnResultEntry[]>>;

const MOST_KEPT = 6;

/**
 * The model whose dynamic networks show in each case the answer that is current there, wherever it is stored or
 * remembered. Without one they keep the outdated answer.
 */
export function withOwnAnswers(
  model: Model,
  before: { model?: Model; answers?: AnswerMemory },
  sameFigures = false,
): { model: Model; answers: AnswerMemory } {
  const { answers = {} } = before;
  const dynamic = model.networks.filter(isDynamicNetwork);
  if (!dynamic.length) return { model, answers };
  const known: Record<string, readonly DbnResultEntry[]> = { ...answers };
  const changed = new Map<Network, Network>();
  for (const given of dynamic) {
    const was = before.model?.networks.find(({ id }) => id === given.id);
    const network = sameFigures && was ? renamedAnswers(model, given, before.model!, was) : given;
    // The order decides which fitting answer wins and which are dropped first: the network's own,
    // then those of the model before, then the remembered ones. One object stored in several
    // places counts once.
    const stored = new Set([
      ...answersOf(network),
      ...(was && !sameFigures ? answersOf(was) : []),
      ...(entryOf(known, given.id) ?? []),
    ]);
    const found = withFittingAnswers(model, network, [...stored]);
    // Compared with the given network, so renamed bases count as a change even when no other
    // answer was put in.
    if (found !== given) changed.set(given, found);
    const inUse = new Set(answersOf(found));
    const others = [...stored].filter((answer) => answer.basis && !inUse.has(answer));
    // With eight answers left over, the last two are dropped. A list that existed is also written
    // when empty, so an answer back in use leaves the memory.
    if (others.length || entryOf(known, given.id)) known[given.id] = others.slice(0, MOST_KEPT);
  }
  if (!changed.size) return { model, answers: known };
  const networks = model.networks.map((network) => changed.get(network) ?? network);
  return { model: { ...model, networks }, answers: known };
}

function answersOf({ dbnResult, dbnCaseResults = {} }: Network): DbnResultEntry[] {
  return [...Object.values(dbnCaseResults), ...(dbnResult ? [dbnResult] : [])];
}

function withFittingAnswers(model: Model, network: Network, stored: DbnResultEntry[]): Network {
  const ofCases: Record<string, DbnResultEntry> = {};
  for (const each of model.dataSets) {
    const now = entryOf(basesIn(model, each), network.id);
    if (each.derivedFor || fitsBasis(answerFor(network, each.id)?.basis, now)) continue;
    const fitting = stored.find(({ basis }) => fitsBasis(basis, now));
    if (fitting) ofCases[each.id] = fitting;
  }
  if (!Object.keys(ofCases).length) return network;
  const { dbnResult = Object.values(ofCases)[0], dbnCaseResults } = network;
  return { ...network, dbnResult, dbnCaseResults: { ...dbnCaseResults, ...ofCases } };
}

/** Answers that were current keep being so, although what they rest on reads differently now. */
function renamedAnswers(model: Model, network: Network, modelBefore: Model, was: Network): Network {
  const bases = new Map<string, string>();
  for (const each of modelBefore.dataSets) {
    const { basis } = answerFor(was, each.id) ?? {};
    const then = entryOf(basesIn(modelBefore, each), was.id);
    const same = model.dataSets.find(({ id, uid }) => (uid ? uid === each.uid : id === each.id));
    // A case that is gone, or whose answer was already outdated, is skipped: renaming must not
    // make an outdated answer current.
    if (!same || !fitsBasis(basis, then)) continue;
    const now = basesIn(model, same)[network.id];
    bases.set(basis!, isSampledBasis(basis) ? now : exactPartOf(now));
  }
  const renamed = (answer: DbnResultEntry) => {
    const basis = bases.get(answer.basis ?? '');
    return basis && basis !== answer.basis ? { ...answer, basis } : answer;
  };
  const { dbnResult, dbnCaseResults } = network;
  // An answer that needs no new basis comes back as the same object, so an untouched network keeps
  // its identity and is not taken for changed.
  if (answersOf(network).every((answer) => renamed(answer) === answer)) return network;
  return {
    ...network,
    ...(dbnResult && { dbnResult: renamed(dbnResult) }),
    ...(dbnCaseResults && {
      dbnCaseResults: Object.fromEntries(
        Object.entries(dbnCaseResults).map(([id, answer]) => [id, renamed(answer)]),
      ),
    }),
  };
}
