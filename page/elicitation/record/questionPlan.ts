/*
 * Turns an elicitation record into the ordered list of cases to ask the expert about. A plain
 * record yields a baseline, one case for each asked value of each factor, the combinations of
 * interacting factors, optional checks and finally the cases already answered. A partitioned
 * record runs that same plan on the record of a single part and puts the part's states back into
 * each case. Both ways end in one step that drops repeated cases, so the order in which cases are
 * listed decides which role a case keeps.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { isPartFixed, isPartitionedRecord, partEffectsMode } from '../../model/elicitation/partitionFactors';
import {
  askedParts,
  type ElicitationPart,
  partElicitation,
  partKeyOf,
  partReferenceConfig,
} from './elicitationParts';
import { answerKey, askedValues, type ElicitationQuestion, referenceConfig } from './questionCases';
import { checksEnabled } from './questionCounts';

/**
 * Stored answers are passed along as this type too, since they carry a config and a role of their
 * own.
 */
type PlannedCase = Pick<ElicitationQuestion, 'config' | 'role'>;

/** The questions about the node's table, in the order in which they are asked. */
export function planAllQuestions(
  network: Network,
  node: Node,
  record: ElicitationRecord,
): ElicitationQuestion[] {
  return isPartitionedRecord(record)
    ? planPartitionedQuestions(network, node, record)
    : planQuestions(network, node, record);
}

/** As few cases as pin the table down, then the other cases that were answered. */
function planQuestions(network: Network, node: Node, record: ElicitationRecord): ElicitationQuestion[] {
  const reference = referenceConfig(record);
  // Looked up once for each factor, because singles, pairs and checks all draw on the same values.
  const asked = new Map(
    record.parents.map((factor) => [factor.id, askedValues(network, node, record, factor)]),
  );
  const effect = (changes: ElicitationCase): PlannedCase => ({
    config: { ...reference, ...changes },
    role: 'effect',
  });
  const singles = record.parents.flatMap(({ id }) => asked.get(id)!.map((value) => effect({ [id]: value })));
  // Two factors with two asked values each give 2 × 2 = 4 cases. An interaction that names a
  // factor outside the parents gives none.
  const pairs = record.interactions.flatMap(([first, second]) =>
    (asked.get(first) ?? []).flatMap((one) =>
      (asked.get(second) ?? []).map((other) => effect({ [first]: one, [second]: other })),
    ),
  );
  // Moves all factors at once, to their last or first asked value; a factor without asked values
  // stays at its reference.
  const allAt = (position: number): PlannedCase => ({
    config: Object.fromEntries(
      record.parents.map(({ id, reference }) => [id, asked.get(id)!.at(position) ?? reference]),
    ),
    role: 'check',
  });
  // With a single factor such a case would repeat one of the singles. With asked values b and c
  // for both factors the checks are c|c and b|b; with one asked value each they coincide, and one
  // remains.
  const checks =
    record.parents.length > 1 && checksEnabled(network, node, record) ? [allAt(-1), allAt(0)] : [];
  // The answers must come last: an answered case that is also planned then keeps its place and
  // role in the plan.
  return questionsOf(record, [
    { config: reference, role: 'baseline' },
    ...singles,
    ...pairs,
    ...checks,
    ...record.answers,
  ]);
}

/** Each part has its own questions; where effects are shared, the other parts only their baseline and a check. */
function planPartitionedQuestions(
  network: Network,
  node: Node,
  record: ElicitationRecord,
): ElicitationQuestion[] {
  const parts = askedParts(network, record);
  // Only asked parts get a list, so an answer that belongs to a part not asked is skipped by the
  // optional push below.
  const answers = new Map<string, ElicitationAnswer[]>(parts.map(({ key }) => [key, []]));
  for (const answer of record.answers) answers.get(partKeyOf(record, answer.config))?.push(answer);
  const planOf = (part: ElicitationPart): PlannedCase[] => {
    // The part's record no longer has the partition factors, so the planned configs lack them
    // until part.states is spread back in.
    const own = partElicitation({ ...record, answers: answers.get(part.key)! }, part);
    return planQuestions(network, node, own).map(({ config, role }) => ({
      config: { ...config, ...part.states },
      role,
    }));
  };
  const planned =
    partEffectsMode(record) === 'separate' ? parts.flatMap(planOf) : sharedPlan(record, parts, planOf);
  // Answers in a fixed part are left out of the plan, though they stay in the record.
  const answered = record.answers.filter(({ config }) => !isPartFixed(record, partKeyOf(record, config)));
  return questionsOf(record, [...planned, ...answered]);
}

/**
 * Plans the home part in full and borrows its first effect as the check of each other part. In a
 * split by q with home b, the effect p=b, q=b becomes the check p=b, q=a for part a.
 */
function sharedPlan(
  record: ElicitationRecord,
  parts: ElicitationPart[],
  planOf: (part: ElicitationPart) => PlannedCase[],
): PlannedCase[] {
  // The first asked part stands in when the record's home part is not set or is not asked.
  const home = parts.find(({ key }) => key === record.homePart) ?? parts[0];
  if (!home) return [];
  const plan = planOf(home);
  // A home part without an effect leaves the other parts with just their baseline.
  const effect = plan.find(({ role }) => role === 'effect');
  const others = parts
    .filter((part) => part !== home)
    .flatMap(({ states }): PlannedCase[] => [
      { config: { ...referenceConfig(record), ...states }, role: 'baseline' },
      ...(effect ? [{ config: { ...effect.config, ...states }, role: 'check' as const }] : []),
    ]);
  return [...plan, ...others];
}

/** Each case once, as it is first named. */
function questionsOf(record: ElicitationRecord, cases: PlannedCase[]): ElicitationQuestion[] {
  // A Map returns its entries in insertion order, which keeps the order of asking.
  const questions = new Map<string, ElicitationQuestion>();
  for (const { config, role } of cases) {
    const key = answerKey(config, record);
    if (questions.has(key)) continue;
    // The moved factors are worked out here against the full record; those found while planning a
    // single part were discarded.
    const usual = partReferenceConfig(record, config);
    const moved = record.parents
      .map(({ id }) => id)
      .filter((id) => entryOf(config, id) !== entryOf(usual, id));
    questions.set(key, { key, config, role, moved });
  }
  return [...questions.values()];
}
