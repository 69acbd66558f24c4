import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { stateCount } from '../../../common/document/nodePredicates';
import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';
import { withOrderedAnswers } from '../../model/elicitation/elicitationRecord';
import { elicitationKind } from '../../model/elicitation/elicitationTypes';
import { answerKey, type ElicitationQuestion, factorNode, hasValue } from './questionCases';

/** The record with a question's answer changed, or taken away. */
export function setAnswer(
  record: ElicitationRecord,
  { key, role, config }: Pick<ElicitationQuestion, 'key' | 'role' | 'config'>,
  patch: Partial<ElicitationAnswer> | undefined,
): ElicitationRecord {
  const old = answerForKey(record, key);
  if (!patch) return old ? { ...record, answers: record.answers.filter((each) => each !== old) } : record;
  const before = old ?? { id: nextAnswerId(record), role, config: { ...config } };
  const answer = { ...before, ...(!isInRange(before, patch) && { range: undefined }), ...patch };
  const answers = old
    ? record.answers.map((each) => (each === old ? answer : each))
    : [...record.answers, answer];
  return withOrderedAnswers({ ...record, answers });
}

type Quantiles = Pick<ElicitationAnswer, 'low10' | 'typical' | 'high10'>;

/** Whether the three values rise, as far as they are given: while they are typed one by one they may not. */
export function isRising({ low10, typical, high10 }: Quantiles): boolean {
  const given = [low10, typical, high10].filter((value) => value !== undefined);
  return given.every((value, i) => i === 0 || value >= given[i - 1]);
}

/** What to say of values that don't. */
export const NOT_RISING = 'Not saved yet: these values must rise from “1 in 10 below” to “1 in 10 above”.';

/** A range was said of the probability that it is around; it says nothing of one that lies elsewhere. */
function isInRange(
  { range, probabilities: before = [] }: ElicitationAnswer,
  { probabilities }: Partial<ElicitationAnswer>,
) {
  if (!range || !probabilities) return true;
  const isWithin = (share: number) => share >= range[0] && share <= range[1];
  return isWithin(probabilities[before.findIndex(isWithin)]);
}

export function answerForKey(record: ElicitationRecord, key: string): ElicitationAnswer | undefined {
  return record.answers.find(({ config }) => answerKey(config, record) === key);
}

export function nextAnswerId({ answers }: ElicitationRecord): string {
  const taken = new Set(answers.map(({ id }) => id));
  let number = answers.length + 1;
  while (taken.has(`a${number}`)) number++;
  return `a${number}`;
}

/** Why an answer no longer says anything about the node as it is now; it stays, but is not fitted. */
export function answerProblem(
  network: Network,
  node: Node,
  { parents }: ElicitationRecord,
  { config, probabilities }: ElicitationAnswer,
): string | undefined {
  const unnamed = parents.find(({ id }) => !Object.hasOwn(config, id));
  if (unnamed) return `Says nothing about ${factorNode(network, unnamed.id)?.name ?? unnamed.id}.`;
  for (const factor of parents) {
    const value = entryOf(config, factor.id);
    const parent = factorNode(network, factor.id);
    if (parent && !hasValue(network, factor, value)) return `${parent.name} has no state ${value}.`;
  }
  const kind = elicitationKind(node);
  const hasStates = kind === 'binary' || kind === 'discrete' || kind === 'ranked';
  return hasStates && probabilities && probabilities.length !== stateCount(node)
    ? 'The node’s states have changed since this answer.'
    : undefined;
}
