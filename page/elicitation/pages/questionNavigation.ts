import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { answerForKey } from '../record/answers';
import { sumOf } from '../record/outOf100';
import type { ElicitationQuestion } from '../record/questionCases';

type Questions = Pick<ElicitationQuestion, 'key'>[];

export function openQuestions<Question extends Pick<ElicitationQuestion, 'key'>>(
  plan: Question[],
  record: ElicitationRecord,
): Question[] {
  return plan.filter(({ key }) => !answerForKey(record, key));
}

/** Where the expert goes on: the next open question, from the start again after the last; else the next in order. */
export function nextQuestion<Question extends Pick<ElicitationQuestion, 'key'>>(
  plan: Question[],
  record: ElicitationRecord,
  current: string,
): Question | undefined {
  const at = plan.findIndex(({ key }) => key === current);
  const after = openQuestions(plan.slice(at + 1), record)[0];
  return after ?? openQuestions(plan.slice(0, Math.max(0, at)), record)[0] ?? plan[at + 1];
}

/** Where "Previous" leads, and the questions left before it: the one last left, else the one before in the plan. */
export function previousQuestion(
  plan: Questions,
  visited: string[],
  current: string,
): { key: string; visited: string[] } | undefined {
  const last = visited.findLastIndex((key) => key !== current && plan.some((each) => each.key === key));
  if (last >= 0) return { key: visited[last], visited: visited.slice(0, last) };
  const before = plan[plan.findIndex(({ key }) => key === current) - 1];
  return before && { key: before.key, visited: [] };
}

/** The shares being typed add to this; nothing while they are in balance or none is given. */
export function unbalancedSum(shares: readonly (number | undefined)[] | undefined): number | undefined {
  if (!shares?.some((share) => share !== undefined && share > 0)) return undefined;
  const sum = sumOf(shares);
  return Math.abs(sum - 1) > 5e-4 ? sum : undefined;
}
