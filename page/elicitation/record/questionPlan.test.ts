/*
 * These tests pin down which questions are planned for a node, in which order, and how many
 * answers the table needs. The helper turns a plan into short strings and adds the counts, so one
 * expected object checks the plan and the counting against each other. The later tests cover
 * answers already given, tables split into parts, the mode that asks for every case and the record
 * cut down to one part. The order of the strings matters, since arrays are compared position by
 * position.
 */
import { expect, test } from 'vitest';
import type { Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { answered, elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { everyCaseBlocker, partElicitation } from './elicitationParts';
import { requiredAnswers } from './questionCounts';
import { planAllQuestions } from './questionPlan';

const child = labelled('child', 'x', 'y');
const abc = (id: string) => labelled(id, 'a', 'b', 'c');
/**
 * One number factor is enough to leave the column count out of the result.
 */
const scale = nodeOfType('s', { type: 'ContinuousInterval', states: ['0 - 100'] });
const grade = nodeOfType('grade', { type: 'Ranked', states: ['Low', 'Mid', 'High'] });
const rank = (id: string) => nodeOfType(id, { type: 'Ranked', states: ['Low', 'Mid', 'High'] });

/** "baseline a|a, effect b|a": role and values of each question. */
function planned(node: Node, parents: Node[], changes: Partial<ElicitationRecord> = {}) {
  // The changes go into the record before planning, so a row can switch on interactions, checks or
  // parts.
  const { network, record } = elicitedFamily(node, parents, changes);
  // Values stand in the order of the record's parents. Without parents nothing follows the role,
  // and trim drops the space that would be left after "baseline".
  const questions = planAllQuestions(network, node, record).map(({ role, config }) =>
    `${role} ${record.parents.map(({ id }) => config[id]).join('|')}`.trim(),
  );
  return { questions, ...requiredAnswers(network, node, record) };
}

// The two numbers are the needed answers and the table columns. Two yes/no factors need 1 + 1 + 1
// = 3 answers for 4 columns, and 3 × 3 > 4 leaves the checks out; four need 5 for 16 columns, and
// 5 × 3 ≤ 16 brings them in. With an interaction of two three-state factors the count is 1 + 2 + 2
// + 2 × 2 = 9.
test.each<[string, ReturnType<typeof planned>, string, number, number?]>([
  ['no factor', planned(child, []), 'baseline', 1, 1],
  [
    'two yes/no factors',
    planned(child, [yesNo('p'), yesNo('q')]),
    'baseline False|False, effect True|False, effect False|True',
    3,
    4,
  ],
  [
    'checks that fall on one case',
    planned(child, ['p', 'q', 'r', 't'].map(yesNo)),
    'baseline False|False|False|False, effect True|False|False|False, effect False|True|False|False, effect False|False|True|False, effect False|False|False|True, check True|True|True|True',
    5,
    16,
  ],
  [
    'an interaction',
    planned(child, [abc('p'), abc('q')], { interactions: [['p', 'q']] }),
    'baseline a|a, effect b|a, effect c|a, effect a|b, effect a|c, effect b|b, effect b|c, effect c|b, effect c|c',
    9,
    9,
  ],
  [
    'checks asked for',
    planned(child, [abc('p'), abc('q')], { checks: true }),
    'baseline a|a, effect b|a, effect c|a, effect a|b, effect a|c, check c|c, check b|b',
    5,
    9,
  ],
  [
    'a grade',
    planned(grade, [rank('p'), rank('q')]),
    'baseline Low|Low, effect High|Low, effect Low|High, check High|High',
    3,
    9,
  ],
  ['a scale', planned(child, [scale]), 'baseline 50, effect 0, effect 100', 3],
])('the questions for %s', (_, plan, questions, minimum, columns) => {
  // The row for the scale gives no column count, so the key is left out of the expected object as
  // well.
  expect(plan).toEqual({ questions: questions.split(', '), minimum, ...(columns && { columns }) });
});

test('an answered case outside the plan comes after it; one of the plan adds nothing', () => {
  const { network, node, record } = elicitedFamily(child, [abc('p'), abc('q')]);
  // The first answer falls on the planned effect of p=b; the second moves both factors, which no
  // planned case does without an interaction.
  const full = answered(answered(record, { p: 'b' }, 0.1, 0.9), { p: 'c', q: 'c' }, 0.2, 0.8);
  const plan = planAllQuestions(network, node, full);
  // Five planned cases, 1 + 2 + 2, and one more for the answer outside them.
  expect(plan).toHaveLength(6);
  expect(plan.at(-1)).toMatchObject({ key: 'p=c|q=c', role: 'effect', moved: ['p', 'q'] });
});

test('effects shared by parts are asked once, and each other part by its baseline and a check', () => {
  const parts = { partitionBy: ['q'], homePart: 'b' };
  // Part b is asked in full, which takes 1 + 2 = 3 answers, and each of the two other parts adds
  // one, hence 5. The plan still holds seven questions, because the two checks are not counted as
  // needed. The columns are those of the whole table.
  expect(planned(child, [abc('p'), abc('q')], parts)).toEqual({
    questions: [
      'baseline a|b',
      'effect b|b',
      'effect c|b',
      'baseline a|a',
      'check b|a',
      'baseline a|c',
      'check b|c',
    ],
    minimum: 5,
    columns: 9,
  });
  const always = { fixed: { state: 'x' } };
  const separate = { partitionBy: ['q'], partEffects: 'separate' as const };
  // The fixed part b is not asked. Parts a and c each need a baseline and one effect, so 2 × 2 =
  // 4.
  expect(planned(child, [yesNo('p'), abc('q')], { ...separate, parts: { b: always } })).toMatchObject({
    questions: ['baseline False|a', 'effect True|a', 'baseline False|c', 'effect True|c'],
    minimum: 4,
  });
  // With each part fixed there is nothing left to ask, and the count falls to 0 rather than to the
  // usual 1 for a baseline.
  expect(
    planned(child, [yesNo('p'), abc('q')], { ...separate, parts: { a: always, b: always, c: always } }),
  ).toMatchObject({ questions: [], minimum: 0 });
});

test('every case is a baseline of its own, up to a limit', () => {
  const everyCase = planned(child, [yesNo('p'), yesNo('q')], { everyCase: true });
  expect(everyCase).toMatchObject({
    questions: ['baseline False|False', 'baseline False|True', 'baseline True|False', 'baseline True|True'],
    minimum: 4,
  });
  const states = (count: number) => Array.from({ length: count }, (_, i) => `s${i}`);
  const blocker = (...parents: Node[]) => {
    const { network, record } = elicitedFamily(child, parents);
    return everyCaseBlocker(network, child, record);
  };
  // These two lines hold the limit from both sides: 64 × 64 = 4096 cases pass, 64 × 65 = 4160 do
  // not.
  expect(blocker(labelled('p', ...states(64)), labelled('q', ...states(64)))).toBeUndefined();
  expect(blocker(labelled('p', ...states(64)), labelled('q', ...states(65)))).toContain('has 4160 cases');
  expect(blocker(yesNo('p'), scale)).toMatch(/^S is a number/);
  expect(blocker()).toMatch(/^CHILD has no factors/);
});

test('the record of a part speaks only of the other factors', () => {
  const { record } = elicitedFamily(child, [abc('p'), abc('q'), abc('r')], {
    partitionBy: ['q'],
    interactions: [
      ['p', 'q'],
      ['p', 'r'],
    ],
    constraints: [{ parent: 'q', direction: 'increasing' }],
  });
  // The first answer keeps the reference of q and so belongs to another part than b; the second
  // names q=b.
  const both = answered(answered(record, {}, 0.5, 0.5), { q: 'b', r: 'c' }, 0.1, 0.9);
  // What mentions q is gone: its parent, its interaction with p, its constraint and its value in
  // the answer's config. The answer keeps its id, so it can still be matched with the full record.
  expect(partElicitation(both, { key: 'b', states: { q: 'b' } })).toMatchObject({
    parents: [{ id: 'p' }, { id: 'r' }],
    interactions: [['p', 'r']],
    constraints: [],
    answers: [{ id: 'a2', config: { p: 'a', r: 'c' } }],
  });
});
